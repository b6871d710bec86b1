/*
 * Keeps one chosen id in the action and shows it in the toolbar widgets made for it. A choice in a
 * toolbar combo or in a menu arrives at chosen, which stores the id, brings the combos into line
 * and then activates the action. The program can set the id through
 * ov_action_combo_pixmaps_select_id, which does the same without activating.
 */
#include "widgets/pixmap_action.h"

#include "widgets/pixmap_combo.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

static void show_chosen(OvComboPixmaps *combo, const OvActionComboPixmaps *action)
{
    if (std::ranges::find(action->elements, action->selected_id, &OvActionComboPixmapsElement::id) !=
        action->elements.end())
        ov_combo_pixmaps_select_id(combo, action->selected_id);
    else
        ov_combo_pixmaps_select_none(combo);
}

// Connected to both the combo and the menu. The id is stored before the activation, so that
// handlers of "activate" can read the new one.
static void chosen(GtkWidget *, int id, OvActionComboPixmaps *action)
{
    ov_action_combo_pixmaps_select_id(action, id);
    gtk_action_activate(action);
}

static GtkWidget *create_tool_item(GtkAction *base)
{
    auto *action = static_cast<OvActionComboPixmaps *>(base);
    GtkWidget *widget = ov_combo_pixmaps_new(action->ncols);
    auto *combo = reinterpret_cast<OvComboPixmaps *>(widget);
    for (const OvActionComboPixmapsElement &element : action->elements)
        ov_combo_pixmaps_add_icon(combo, element.icon_name, element.id, _(element.tooltip));
    // Done before "changed" is connected, so showing the initial choice can't activate the action.
    show_chosen(combo, action);
    // Tied to the action's life: the handler is disconnected when the action goes, even if the
    // widget remains.
    g_signal_connect_object(widget, "changed", G_CALLBACK(chosen), action, GConnectFlags(0));
    return combo_action_tool_item(action, widget, combo->preview_image);
}

// The menu only offers the icons; it isn't told which one is chosen.
static GtkWidget *create_menu_item(GtkAction *base)
{
    auto *action = static_cast<OvActionComboPixmaps *>(base);
    GtkWidget *menu = ov_menu_pixmaps_new(action->ncols);
    for (const OvActionComboPixmapsElement &element : action->elements)
        ov_menu_pixmaps_add_icon(reinterpret_cast<OvMenuPixmaps *>(menu), element.icon_name, element.id,
                                 _(element.tooltip));
    g_signal_connect_object(menu, "changed", G_CALLBACK(chosen), action, GConnectFlags(0));
    return combo_action_menu_item(menu);
}

GType ov_action_combo_pixmaps_get_type()
{
    static const GType type =
        object_class_register<OvActionComboPixmaps, OvActionComboPixmapsFields, OvActionComboPixmapsClass>(
            "OvActionComboPixmaps", GTK_TYPE_ACTION, [](OvActionComboPixmapsClass *klass) {
                klass->create_tool_item = create_tool_item;
                klass->create_menu_item = create_menu_item;
            });
    return type;
}

// Copies the elements but not their texts, which are only pointed to. The list must not be empty,
// since its first element supplies both the action's icon and the initial id.
OvActionComboPixmaps *ov_action_combo_pixmaps_new(const char *name,
                                                  const std::vector<OvActionComboPixmapsElement> &elements, int ncols)
{
    g_return_val_if_fail(ncols > 0, nullptr);
    g_return_val_if_fail(!elements.empty(), nullptr);
    auto *action = static_cast<OvActionComboPixmaps *>(
        g_object_new(ov_action_combo_pixmaps_get_type(), "name", name, "icon-name", elements[0].icon_name, nullptr));
    action->elements = elements;
    action->ncols = ncols;
    action->selected_id = elements[0].id;
    return action;
}

int ov_action_combo_pixmaps_get_selected(const OvActionComboPixmaps *action)
{
    g_return_val_if_fail(IS_OV_ACTION_COMBO_PIXMAPS(action), 0);
    return action->selected_id;
}

void ov_action_combo_pixmaps_select_id(OvActionComboPixmaps *action, int id)
{
    g_return_if_fail(IS_OV_ACTION_COMBO_PIXMAPS(action));
    // Stored even if no element has this id: the combos then show none, while
    // ov_action_combo_pixmaps_get_selected still returns it.
    action->selected_id = id;
    combo_action_foreach<OvComboPixmaps>(action, [&](OvComboPixmaps *combo) { show_chosen(combo, action); });
}
