// Icons by stock id. GTK's own ids stand for symbolic icons of the theme, which take the colour of the text around them;
// the program's ids begin with "Quadrel_".

#pragma once

#include <gtk/gtk.h>

const char *stock_icon_name(const char *stock_id); // the theme's name; null for the program's own icons and unknown ids

// The name of an icon in the theme does as well. Null when there is none.
GtkWidget *stock_image_new(const char *stock_id, GtkIconSize size);
