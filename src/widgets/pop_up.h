// Windows that open below a widget, let something be chosen, and go: what the lists of combos and of auto-filters share.
//
// Such a window holds the pointer and the keys while it is shown, so that a press anywhere else can close it.

#pragma once

#include <gtk/gtk.h>

#include <optional>

// False when another program holds the pointer: nothing could close the window then.
bool pop_up_grab(GtkWidget *window);
void pop_up_ungrab(GtkWidget *window);

// Whether the event presses a button, or puts a finger, outside the window.
bool pop_up_pressed_outside(GtkWidget *window, const GdkEvent *event);

// Whether a mouse button that is released over the contents chooses there. It doesn't when it only ends the press that
// opened them: near the bottom of the screen they cover the place. `opening_press` is that place on the screen, and is
// forgotten with the first release.
bool pop_up_release_chooses(GtkWidget *widget, std::optional<GdkPoint> *opening_press, const GdkEventButton *release);
bool pop_up_key_chooses(const GdkEventKey *event); // Enter or space

GdkRectangle monitor_of(GtkWidget *widget);   // the first one as long as the widget is nowhere
GdkRectangle work_area_of(GtkWidget *widget); // what panels and an on-screen keyboard leave of it

// Moves the window there, or as near to it as it is wholly on the monitor.
void move_within(const GdkRectangle &monitor, GtkWidget *window, int x, int y);
