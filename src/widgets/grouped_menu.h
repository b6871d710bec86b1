// An option menu of names in groups, each with a submenu: encodings by language, locales by region. Below the groups
// stands what the user's own locale has; it is chosen to begin with.

#pragma once

#include "widgets/option_menu.h"

#include <string>

struct GroupedName {
    const char *title; // translated
    int group;
    const char *name;  // what is chosen with it; not copied
    bool is_important; // stands first and in bold
};

// Groups and titles are sorted as a person expects them; the last group, for what belongs to no other, stays last.
// Groups without names are left out.
void grouped_menu_fill(QuadrelOptionMenu *option_menu, const std::vector<const char *> &groups,
                       std::vector<GroupedName> names, const std::string &own_title);

const char *grouped_menu_get_name(const QuadrelOptionMenu *option_menu); // null: the user's own
// False when there is no such name in the menu.
bool grouped_menu_set_name(QuadrelOptionMenu *option_menu, const char *name);
