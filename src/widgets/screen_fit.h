// Windows on a screen that may be a palmtop's.

#pragma once

#include <gtk/gtk.h>

// Whether the screen is wider than high. Dialogs with much in them stand differently on either kind.
bool screen_is_wide(GtkWidget *widget);
// As a palmtop's: a part of it is no room to work in, and what is made for desktops doesn't fit.
bool screen_is_small(GtkWidget *widget);

// A dialog that would like to be larger than the screen begins as large as that allows, with its buttons in sight: what has no
// room above them scrolls. Those that are complete when they are put over their parent need no call. One that has grown while
// it is shown stays on the screen, too, and it fits anew by itself when an on-screen keyboard comes up or the screen is turned.
void dialog_fit_screen(GtkWindow *dialog);
// Its buttons alone: many are as wide as their own texts there, and stand below each other if that isn't enough.
void dialog_fit_buttons(GtkDialog *dialog);
void dialogs_fit_again(); // soon: those that are shown, when one of them has another size than before

// The size is asked for before the place: what the window manager answers to a move would take back a size that waits.
void window_resize_and_move(GtkWindow *window, int width, int height, int x, int y);
