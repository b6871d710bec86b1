// Windows on a screen that may be a palmtop's.

#pragma once

#include <gtk/gtk.h>

// Whether the screen is wider than high. Dialogs with much in them stand differently on either kind.
bool screen_is_wide(GtkWidget *widget);
// As a palmtop's: a part of it is no room to work in, and what is made for desktops doesn't fit.
bool screen_is_small(GtkWidget *widget);

// From now on the dialog is as high as all that it holds needs, as far as the screen has room; the rest scrolls, above buttons that
// stay in sight. It grows when a message comes, makes room for an on-screen keyboard and follows a screen that is turned. A size
// that somebody gave it comes back with the room for it. Those that are put over their parent need no call.
void dialog_fit_screen(GtkWindow *dialog);
// Its buttons alone: many are as wide as their own texts there, and stand below each other if that isn't enough.
void dialog_fit_buttons(GtkDialog *dialog);
void dialogs_fit_again(); // soon: those that are shown, where they need more or the screen has another room

// The size is asked for before the place: what the window manager answers to a move would take back a size that waits.
void window_resize_and_move(GtkWindow *window, int width, int height, int x, int y);
