// Context menus, and the names of recent files in menus.

#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <string>
#include <string_view>
#include <vector>

// Opens the menu at the pointer and takes it over: it is destroyed once it has closed. Without an event, as when a key was
// pressed, it opens below the widget to which it is attached.
void quadrel_popup_menu(GtkMenu *menu, const GdkEvent *event);

// A row of a context menu.
struct PopupMenuElement {
    const char *name;     // a translatable label with its mnemonic; empty for a separator
    const char *pixmap;   // a stock id, or null
    int display_filter;   // shown when it shares a bit with the menu's; 0: always
    int sensitive_filter; // insensitive when it shares a bit with the menu's; 0: never
    int index;            // what the handler knows it by; 0: it does nothing
};

// Makes such a menu and opens it. The handler answers true when the menu is to be destroyed at once.
void quadrel_create_popup_menu(const std::vector<PopupMenuElement> &elements,
                               std::function<bool(const PopupMenuElement &element)> handler, int display_filter,
                               int sensitive_filter, const GdkEvent *event);

// For a label that has a mnemonic: there an underscore is no letter of its own.
std::string without_mnemonics(std::string_view text);
std::string file_name_in_menu(const std::string &name); // shortened in its middle, so that the menu fits the screen

// The label, with its mnemonic, under which a menu offers a recent file among others; `number` counts from 1.
std::string history_item_label(const char *uri, int number, const std::vector<std::string> &files);
