// Style rules for a single widget, where the theme leaves more room than there is.

#pragma once

#include <gtk/gtk.h>

void widget_add_css(GtkWidget *widget, const char *rules); // the same rules are read once
