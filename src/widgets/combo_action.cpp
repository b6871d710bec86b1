/*
 * Wraps a combo in a tool item and a submenu in a menu item, for actions that offer both. The tool
 * item takes over the action's label as title and accessible name. The menu item keeps a function
 * that fills its submenu, and runs it when the item is selected for the first time.
 */
#include "widgets/combo_action.h"

#include <glib/gi18n-lib.h>

// What the window of torn-off contents is called.
static std::string title_of(GtkAction *action)
{
    const char *label = gtk_action_get_label(action);
    // Without a label the translated name of the action serves. Underscores mark mnemonics and
    // would be seen in a title: "_Fill" becomes "Fill".
    std::string title = label ? label : _(gtk_action_get_name(action));
    std::erase(title, '_');
    return title;
}

static void follow_toolbar(GtkToolItem *item, GtkWidget *image)
{
    g_object_set(image, "icon-size", gtk_tool_item_get_icon_size(item), nullptr);
}

GtkWidget *combo_action_tool_item(GtkAction *action, GtkWidget *widget, GtkWidget *image)
{
    auto *combo = reinterpret_cast<OvComboBox *>(widget);
    ov_combo_box_set_relief(combo, GTK_RELIEF_NONE);
    ov_combo_box_set_title(combo, title_of(action).c_str());
    for (GtkWidget *part : {combo->display_widget, combo->arrow_button})
        atk_object_set_name(gtk_widget_get_accessible(part), title_of(action).c_str());
    if (GTK_IS_BUTTON(combo->display_widget)) // who clicks there goes on in the sheet
        gtk_widget_set_can_focus(combo->display_widget, false);
    GtkToolItem *item = gtk_tool_item_new();
    gtk_container_add(GTK_CONTAINER(item), widget);
    if (image)
        g_signal_connect(item, "toolbar-reconfigured", G_CALLBACK(follow_toolbar), image);
    gtk_widget_show_all(GTK_WIDGET(item));
    return GTK_WIDGET(item);
}

namespace
{
struct ComboActionMenuItemFields {
    std::function<void()> fill;
};
struct ComboActionMenuItem : GtkImageMenuItem, ComboActionMenuItemFields {};
struct ComboActionMenuItemClass : GtkImageMenuItemClass {};
} // namespace

static constexpr auto parent_class = object_parent_class<ComboActionMenuItem, GtkMenuItemClass>;

static void select(GtkMenuItem *item)
{
    // The function is taken out before it is called, so it can't run twice, even if filling
    // selects the item again. It runs before GTK's own handler, so that the submenu has its
    // contents by the time it opens.
    if (const auto fill = std::exchange(reinterpret_cast<ComboActionMenuItem *>(item)->fill, nullptr))
        fill();
    parent_class()->select(item);
}

GtkWidget *combo_action_menu_item(GtkWidget *submenu, std::function<void()> fill)
{
    static const GType type =
        object_class_register<ComboActionMenuItem, ComboActionMenuItemFields, ComboActionMenuItemClass>(
            "ComboActionMenuItem", GTK_TYPE_IMAGE_MENU_ITEM, [](ComboActionMenuItemClass *klass) {
                GTK_MENU_ITEM_CLASS(klass)->select = select;
                // Replaces the handler of GtkImageMenuItem without calling it.
                GTK_MENU_ITEM_CLASS(klass)->activate = [](GtkMenuItem *) {};
            });
    auto *item = static_cast<ComboActionMenuItem *>(g_object_new(type, nullptr));
    item->fill = std::move(fill);
    gtk_menu_item_set_submenu(GTK_MENU_ITEM(item), submenu);
    return GTK_WIDGET(item);
}
