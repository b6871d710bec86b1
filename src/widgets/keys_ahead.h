// What is typed while a window opens or closes. Whoever opens a dialog goes on typing at once: what reaches the window behind
// before the dialog has the keyboard is handed to it, and what is typed while it closes goes to the window behind.

#pragma once

#include <gtk/gtk.h>

// Both, for a dialog that was put over its parent: quadrel_set_transient does this.
void dialog_follow_keys(GtkWindow *dialog);
// For one that is open already and comes to the front.
void dialog_take_keys(GtkWindow *dialog);
// The same with a key that was pressed behind it; brings it to the front.
void dialog_take_key(GtkWindow *dialog, const GdkEventKey *event);

void window_take_keys(GtkWindow *window); // for a main window that will open in a moment
