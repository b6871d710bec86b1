/*
 * Builds a two-level menu and translates between its items and names. Filling sorts groups and
 * names, then hangs the name on each item that can be chosen. Reading takes the name from the
 * chosen item; choosing by name searches the menu for a path of positions, so both rest on what
 * filling attached. The menu has to be filled before a name can be found.
 */
#include "widgets/grouped_menu.h"

#include <algorithm>
#include <cstring>
#include <numeric>
#include <tuple>

static const char name_key[] = "name";

static GtkWidget *item_new(const char *title, const char *name, bool is_bold)
{
    GtkWidget *item = gtk_check_menu_item_new_with_label(title);
    gtk_check_menu_item_set_draw_as_radio(GTK_CHECK_MENU_ITEM(item), true);
    if (is_bold) {
        const Owned<PangoAttrList, pango_attr_list_unref> bold(pango_attr_list_new());
        pango_attr_list_insert(bold.get(), pango_attr_weight_new(PANGO_WEIGHT_BOLD));
        gtk_label_set_attributes(GTK_LABEL(gtk_bin_get_child(GTK_BIN(item))), bold.get());
    }
    // Only the pointer is kept, so the name must live as long as the menu. The item for the user's
    // own locale has null here.
    g_object_set_data(G_OBJECT(item), name_key, const_cast<char *>(name));
    return item;
}

static int compare(const GroupedName &a, const GroupedName &b)
{
    // Important names come first: for an unimportant a and an important b this gives 1, so a goes
    // after b.
    return a.is_important != b.is_important ? b.is_important - a.is_important : g_utf8_collate(a.title, b.title);
}

void grouped_menu_fill(QuadrelOptionMenu *option_menu, const std::vector<const char *> &groups,
                       std::vector<GroupedName> names, const std::string &own_title)
{
    std::vector<int> order(groups.size());
    std::iota(order.begin(), order.end(), 0);
    // The last group stays out of the sorting. There must be at least one group, or end() - 1 is
    // invalid.
    std::sort(order.begin(), order.end() - 1,
              [&](int a, int b) { return g_utf8_collate(groups[size_t(a)], groups[size_t(b)]) < 0; });
    std::ranges::stable_sort(names, [](const GroupedName &a, const GroupedName &b) { return compare(a, b) < 0; });

    auto *menu = GTK_MENU_SHELL(gtk_menu_new());
    int shown = 0;
    for (const int group : order) {
        GtkWidget *submenu = nullptr;
        for (const GroupedName &name : names) {
            if (name.group != group)
                continue;
            // The submenu is made at the group's first name, so a group without names gets no
            // item.
            if (!submenu) {
                GtkWidget *item = gtk_menu_item_new_with_label(groups[size_t(group)]);
                gtk_menu_item_set_submenu(GTK_MENU_ITEM(item), submenu = gtk_menu_new());
                gtk_menu_shell_append(menu, item);
                ++shown;
            }
            gtk_menu_shell_append(GTK_MENU_SHELL(submenu), item_new(name.title, name.name, name.is_important));
        }
    }
    gtk_menu_shell_append(menu, gtk_separator_menu_item_new());
    gtk_menu_shell_append(menu, item_new(own_title.c_str(), nullptr, true));
    gtk_widget_show_all(GTK_WIDGET(menu));
    quadrel_option_menu_set_menu(option_menu, GTK_MENU(menu));
    // Positions count from 0 and include the separator: with 3 groups shown it is at 3 and the own
    // title at 4.
    quadrel_option_menu_set_history(option_menu, {shown + 1});
}

const char *grouped_menu_get_name(const QuadrelOptionMenu *option_menu)
{
    GtkWidget *item = quadrel_option_menu_get_history(option_menu);
    return item ? static_cast<const char *>(g_object_get_data(G_OBJECT(item), name_key)) : nullptr;
}

// Where the name stands, or nothing.
static std::vector<int> find(GtkWidget *menu, const char *name)
{
    const Owned<GList, g_list_free> items(gtk_container_get_children(GTK_CONTAINER(menu)));
    int index = 0;
    for (GList *item = items.get(); item; item = item->next, ++index) {
        if (GtkWidget *submenu = gtk_menu_item_get_submenu(GTK_MENU_ITEM(item->data))) {
            std::vector<int> path = find(submenu, name);
            if (!path.empty()) {
                // Each level puts its position in front: the second name in the third submenu
                // gives {2, 1}.
                path.insert(path.begin(), index);
                return path;
            }
        } else if (const void *its = g_object_get_data(G_OBJECT(item->data), name_key);
                   its && !strcmp(static_cast<const char *>(its), name)) {
            return {index};
        }
    }
    return {};
}

// A name that isn't found leaves the choice as it was. Null can't be used to choose the user's own
// locale, since names are compared with strcmp.
bool grouped_menu_set_name(QuadrelOptionMenu *option_menu, const char *name)
{
    const std::vector<int> path = find(GTK_WIDGET(quadrel_option_menu_get_menu(option_menu)), name);
    if (path.empty())
        return false;
    quadrel_option_menu_set_history(option_menu, path);
    return true;
}
