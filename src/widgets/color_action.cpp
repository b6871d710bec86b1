/*
 * An action that keeps a current colour and makes its own toolbar combos and menu palettes. A
 * user's choice in one of them is stored in the action, which is then activated; a colour set by
 * the program goes the other way, from the action to its combos. Both kinds of chooser are
 * connected through the same function.
 */
#include "widgets/color_action.h"

#include "widgets/color_combo.h"

static void color_changed(GtkWidget *, OvColor color, gboolean, gboolean by_user, gboolean is_default,
                          OvActionComboColor *action)
{
    // Combos also report colours that the program sets; without this test
    // ov_action_combo_color_set_color could activate the action.
    if (!by_user)
        return;
    // Stored before the activation, so that handlers already read the new colour.
    action->current_color = is_default ? action->default_val : color;
    gtk_action_activate(action);
}

static void display_custom_dialog(GtkWidget *, GtkWidget *dialog, OvActionComboColor *action)
{
    g_signal_emit_by_name(action, "display-custom-dialog", dialog);
}

static void listen(OvActionComboColor *action, GtkWidget *chooser)
{
    // Tied to the action's lifetime: the handlers are disconnected when the action goes, even if
    // the chooser lives on.
    g_signal_connect_object(chooser, "color_changed", G_CALLBACK(color_changed), action, GConnectFlags(0));
    g_signal_connect_object(chooser, "display-custom-dialog", G_CALLBACK(display_custom_dialog), action,
                            GConnectFlags(0));
}

static GtkWidget *create_tool_item(GtkAction *base)
{
    auto *action = static_cast<OvActionComboColor *>(base);
    // The combo takes over a reference to the group, so it gets one of its own and the action
    // keeps its own.
    GtkWidget *widget = ov_combo_color_new(action->icon.c_str(), action->no_color_label.c_str(), action->default_val,
                                           static_cast<OvColorGroup *>(g_object_ref(action->color_group.get())));
    auto *combo = reinterpret_cast<OvComboColor *>(widget);
    // The combo starts out with the default, so only a different colour has to be set. This
    // happens before listening begins.
    if (action->current_color != action->default_val)
        ov_combo_color_set_color(combo, action->current_color);
    ov_combo_color_set_instant_apply(combo, true);
    listen(action, widget);
    return combo_action_tool_item(action, widget, combo->preview_image);
}

static GtkWidget *create_menu_item(GtkAction *base)
{
    auto *action = static_cast<OvActionComboColor *>(base);
    GtkWidget *menu =
        ov_color_palette_make_menu(action->no_color_label.c_str(), action->default_val, action->color_group.get(),
                                   gtk_action_get_label(action), action->current_color);
    listen(action, menu);
    return combo_action_menu_item(menu);
}

GType ov_action_combo_color_get_type()
{
    static const GType type =
        object_class_register<OvActionComboColor, OvActionComboColorFields, OvActionComboColorClass>(
            "OvActionComboColor", GTK_TYPE_ACTION, [](OvActionComboColorClass *klass) {
                klass->create_tool_item = create_tool_item;
                klass->create_menu_item = create_menu_item;
                g_signal_new("display-custom-dialog", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr,
                             nullptr, G_TYPE_NONE, 1, G_TYPE_OBJECT);
            });
    return type;
}

OvActionComboColor *ov_action_combo_color_new(const char *name, const char *icon_name, const char *no_color_label,
                                              OvColor default_color, const void *group_context)
{
    auto *action = static_cast<OvActionComboColor *>(
        g_object_new(ov_action_combo_color_get_type(), "name", name, "icon-name", icon_name, nullptr));
    // Both texts are kept as std::string, so neither may be null, although the combo itself would
    // accept null for them.
    action->icon = icon_name;
    action->no_color_label = no_color_label;
    action->color_group = Ref(ov_color_group_fetch(name, group_context));
    action->default_val = action->current_color = default_color;
    return action;
}

OvColor ov_action_combo_color_get_color(const OvActionComboColor *action, bool *is_default)
{
    g_return_val_if_fail(IS_OV_ACTION_COMBO_COLOR(action), OV_COLOR_BLACK);
    // Decided by comparing values: a colour that was picked from the palette and equals the
    // default counts as the default too.
    if (is_default)
        *is_default = action->current_color == action->default_val;
    return action->current_color;
}

void ov_action_combo_color_set_color(OvActionComboColor *action, OvColor color)
{
    g_return_if_fail(IS_OV_ACTION_COMBO_COLOR(action));
    action->current_color = color;
    combo_action_foreach<OvComboColor>(action, [&](OvComboColor *combo) { ov_combo_color_set_color(combo, color); });
}
