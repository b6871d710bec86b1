// The small yellow windows that show a text next to the pointer while something on the grid is dragged or looked at.

#pragma once

#include <gtk/gtk.h>

// An empty label in a window of its own: set its text, position it, and show its toplevel. Destroy the toplevel in the end.
GtkWidget *quadrel_create_tooltip();

// Puts the tip above the pointer when `horizontal`, otherwise to its left.
void quadrel_position_tooltip(GtkWidget *tip, bool horizontal);

// Puts a window that has its contents below and right of the pointer; above it where the screen ends.
void position_below_pointer(GtkWidget *window);
