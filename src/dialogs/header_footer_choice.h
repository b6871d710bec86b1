// The choice of a header or a footer in a dialog: the menu of the known ones, a sample of the chosen one, and the window in
// which a person writes one.

#pragma once

#include "print/header_footer.h"

#include <gtk/gtk.h>

#include <functional>

std::string header_footer_title(const PrintHF &hf, const HFRenderInfo &sample); // in the menu

struct HeaderFooterChoice {
    HeaderFooterChoice() = default;
    HeaderFooterChoice(const HeaderFooterChoice &) = delete;
    ~HeaderFooterChoice();

    // The sample is drawn on an empty drawing area. After `others_changed` the menu of the other choice is to be shown again.
    void begin(const PrintHF &hf, bool is_header, const Sheet *sheet, GtkWidget *menu, GtkWidget *sample);
    void show_menu();
    void edit();

    PrintHF hf; // the chosen one
    std::function<void()> others_changed;

    bool is_header = true;
    const Sheet *sheet = nullptr;
    GtkComboBoxText *menu = nullptr;
    GtkWidget *sample = nullptr;
    Weak<GtkWidget> editor;
    Connection chosen;
};
