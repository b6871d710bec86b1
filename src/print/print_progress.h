// What a person sees while pages are drawn: a small window that says how far it is, with a button that stops it. From the beginning
// on, no other window takes a command: paper shows the sheet as it was when it was asked for. What is typed before the small
// window is there counts when all pages are drawn.

#pragma once

#include "widgets/waiting_events.h"

#include <gtk/gtk.h>

class PrintProgress {
public:
    PrintProgress(GtkWindow *parent, GtkPrintOperation *operation); // `parent` may be null
    PrintProgress(const PrintProgress &) = delete;
    ~PrintProgress();

    void show_page(int page, int count); // from 1

private:
    void show_window();

    GtkWindow *parent;
    GtkPrintOperation *operation;
    Ref<GtkWidget> grabber;
    std::vector<OwnedEvent> typed;
    GtkWidget *window = nullptr, *label = nullptr;
    std::string text;
    Timer soon;
};
