// What stands in grids of pictures and colours, in combos and in menus.

#pragma once

#include <gtk/gtk.h>

// A flat button among the contents of a combo. It is chosen where the mouse button is released, as in a menu, since the
// press may have been on the combo's arrow; with Enter or space; or by a finger. All of them send "clicked".
GtkWidget *choice_button_new(GtkWidget *contents, const char *tooltip); // the tooltip may be null

// For menus with columns: no wider than it must be.
GtkWidget *choice_menu_item_new(GtkWidget *contents, const char *tooltip);
