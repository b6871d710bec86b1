// A button of the box: a picture over a short label, on a yellow or blue ground that looks pressed or not.

#pragma once

#include "base/own.h"

#include <gtk/gtk.h>

#include <string>

constexpr int button_width = 64, button_height = 48;

struct PanelButtonFields {
    std::string label;
    Ref<GdkPixbuf> icon;
    Ref<GdkPixbuf> picture; // the icon at the size at which it is drawn
    bool yellow = false;
    bool pressed = false;
};
struct PanelButton : GtkDrawingArea, PanelButtonFields {};
struct PanelButtonClass : GtkDrawingAreaClass {};

GtkWidget *make_button(const char *label, GdkPixbuf *icon, bool yellow);
void panel_button_show(GtkWidget *button, const std::string &label, GdkPixbuf *icon);
void panel_button_set_pressed(GtkWidget *button, bool pressed);
void panel_button_destroy(GtkWidget *button);
