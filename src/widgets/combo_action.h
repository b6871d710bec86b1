// What the actions have in common that put a combo into toolbars and a submenu into menus: color_action.h,
// pixmap_action.h, stack_action.h and text_action.h. Each keeps what was chosen last, shows it in all its toolbars, and
// activates itself when the user chooses; a handler of "activate" then asks it for the choice.
//
// They are made like any GtkAction: name, "label", "tooltip" and "icon-name" are its properties. Each needs a label:
// where a toolbar has no room for the combo, a menu names it.

#pragma once

#include "widgets/combo_box.h"

#include <functional>

// A tool item that holds the combo. `image` takes the size that the toolbar gives its icons; it may be null.
GtkWidget *combo_action_tool_item(GtkAction *action, GtkWidget *combo, GtkWidget *image);

// A menu item that opens the submenu, and does nothing else: GTK would activate the action, too. `fill`, if any, is
// called once, when the submenu is first wanted.
GtkWidget *combo_action_menu_item(GtkWidget *submenu, std::function<void()> fill = nullptr);

// Calls `act` (Combo *) for the combo of each toolbar that the action is in.
template <class Combo, class Act>
void combo_action_foreach(GtkAction *action, Act &&act)
{
    for (GSList *proxy = gtk_action_get_proxies(action); proxy; proxy = proxy->next)
        if (GTK_IS_TOOL_ITEM(proxy->data))
            act(reinterpret_cast<Combo *>(gtk_bin_get_child(GTK_BIN(proxy->data))));
}
