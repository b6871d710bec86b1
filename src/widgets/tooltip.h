// The small yellow windows that show a text next to the pointer while something on the grid is dragged or looked at.

#pragma once

#include "base/own.h"

#include <gtk/gtk.h>

// An empty label in a window of its own: set its text, position it, and show its toplevel.
GtkWidget *quadrel_create_tooltip();
void quadrel_destroy_tooltip(GtkWidget *tip);
using OwnedTip = Owned<GtkWidget, quadrel_destroy_tooltip>;

// Puts the tip above the pointer when `horizontal`, otherwise to its left.
void quadrel_position_tooltip(GtkWidget *tip, bool horizontal);

// Puts a window that has its contents below and right of the pointer; above it where the screen ends.
void position_below_pointer(GtkWidget *window);
