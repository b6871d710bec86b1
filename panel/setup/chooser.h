// The dialog of padrow-setup: the installed programs beside those that the button box starts.

#pragma once

#include <gtk/gtk.h>

// OK writes the list and makes every running padrow read it, then closes the dialog. When the list can't be written,
// the dialog says so and stays.
GtkWidget *launcher_chooser_new();
