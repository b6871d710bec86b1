// Entries as wide as a text: GTK's own ask for room for twenty letters.

#pragma once

#include <gtk/gtk.h>

int text_width(GtkWidget *widget, const char *text); // in pixels; that of the longest of several lines

void entry_set_text_width(GtkWidget *entry, int width); // what is inside its border is that wide
