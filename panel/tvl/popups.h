// What the panel's programs lay over the screen for a moment.

#pragma once

#include <gtk/gtk.h>

// A short text that goes away by itself.
void tvl_popup_infoprint(const char *text);

// Pops a menu up under a button, or above it where the screen ends. `event` is what the person did.
void tvl_popup_menu_position(GtkMenu *menu, GtkWidget *button, const GdkEvent *event);

// A message that the person has to close. `parent` may be null.
void tvl_error_box(GtkWindow *parent, const char *text);
