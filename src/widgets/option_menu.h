// A button that shows which item of a menu is chosen, and opens the menu over itself. The menu may have submenus; their
// items, not those that open them, are what can be chosen. Check items are marked when they are.
//
// Signal: "changed" (), when another item was chosen, by the user or the program; and when the menu closes, whatever
// came of it.

#pragma once

#include "base/object.h"
#include "base/own.h"

#include <gtk/gtk.h>

#include <vector>

struct QuadrelOptionMenuFields {
    Ref<GtkMenu> menu;
    Weak<GtkWidget> menu_item; // which is chosen and shown
    Weak<GtkWidget> label;     // in the button
    Connection menu_closed, item_sensitive, item_destroyed;
    bool marking = false;
};
struct QuadrelOptionMenu : GtkButton, QuadrelOptionMenuFields {};
struct QuadrelOptionMenuClass : GtkButtonClass {};
GType quadrel_option_menu_get_type();
inline bool QUADREL_IS_OPTION_MENU(const void *object)
{
    return object_is_a(object, quadrel_option_menu_get_type());
}

GtkWidget *quadrel_option_menu_new();

// Shows the menu's active item, which is the first one unless it says otherwise. The items must be in it by then.
void quadrel_option_menu_set_menu(QuadrelOptionMenu *option_menu, GtkMenu *menu);
GtkMenu *quadrel_option_menu_get_menu(const QuadrelOptionMenu *option_menu);

// Chooses an item by its place: the index of the item that opens its submenu, and so on, and then its own.
void quadrel_option_menu_set_history(QuadrelOptionMenu *option_menu, const std::vector<int> &path);
GtkWidget *quadrel_option_menu_get_history(const QuadrelOptionMenu *option_menu); // the chosen item, or null
