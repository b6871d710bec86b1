// Icons by stock id. Each stands for a symbolic icon, which takes the colour of the text around it: of the theme, or in
// data/icons of our own.
//
// Ours are drawn on 16 by 16 pixels, and are made of areas: GTK colours no strokes.

#pragma once

#include <gtk/gtk.h>

void stock_icons_init(); // lets GTK find ours; needs a display

const char *stock_icon_name(const char *stock_id); // for an action's "icon-name", for example; null for an unknown id

// The name of an icon does as well. Null when there is none.
GtkWidget *stock_image_new(const char *stock_id, GtkIconSize size);
