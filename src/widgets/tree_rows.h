// How much room the rows of a list need. GTK itself knows it only once the list has been shown.

#pragma once

#include <gtk/gtk.h>

int tree_view_row_height(GtkTreeView *list); // with a text in its first column
