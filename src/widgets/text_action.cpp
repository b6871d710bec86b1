/*
 * Holds one current text for the combos that an action has in toolbars, and offers the same items
 * as a menu. A choice in either goes to text_chosen(), which stores the text and activates the
 * action. Handlers read it with ov_action_combo_text_get_entry() and may replace it with
 * ov_action_combo_text_set_entry(), which writes to the combos without another activation. Items
 * and their measured width belong to the list store, so actions that share the store share both.
 */
#include "widgets/text_action.h"

#include "widgets/entry_width.h"
#include "widgets/fields.h"

// Whoever handles the action may correct the text.
static gboolean text_chosen(GtkWidget *, const char *text, OvActionComboText *action)
{
    // Stored before the activation, since handlers ask the action for it.
    action->entry_txt = text;
    gtk_action_activate(action);
    // True means that the text is taken. The combo then reads its entry again and so keeps a
    // correction.
    return true;
}

static std::vector<std::string> texts_of(GtkListStore *items)
{
    std::vector<std::string> texts;
    GtkTreeIter iter;
    for (bool more = gtk_tree_model_get_iter_first(GTK_TREE_MODEL(items), &iter); more;
         more = gtk_tree_model_iter_next(GTK_TREE_MODEL(items), &iter)) {
        // GTK gives a copy, which OwnedText frees. A row without a text would give null, which a
        // std::string can't be made from.
        char *text;
        gtk_tree_model_get(GTK_TREE_MODEL(items), &iter, 0, &text, -1);
        texts.emplace_back(OwnedText(text).get());
    }
    return texts;
}

static const char width_key[] = "width";

// Measured once for all entries with these items.
static int widest_item(GtkWidget *entry, GtkListStore *items)
{
    // Missing data reads as 0, so 0 stands for a width not yet measured.
    int width = GPOINTER_TO_INT(g_object_get_data(G_OBJECT(items), width_key));
    if (width)
        return width;
    // The items become the lines of one text, "8\n10\n" for 8 and 10, so that one measurement does
    // for a long list.
    std::string lines;
    for (const std::string &text : texts_of(items))
        lines += text + "\n";
    width = text_width(entry, lines.c_str());
    g_object_set_data(G_OBJECT(items), width_key, GINT_TO_POINTER(width));
    return width;
}

static GtkWidget *create_tool_item(GtkAction *base)
{
    auto *action = static_cast<OvActionComboText *>(base);
    GtkWidget *widget = ov_combo_text_new(nullptr);
    auto *combo = reinterpret_cast<OvComboText *>(widget);
    // Items come before the text, because setting the text looks for its row and selects it.
    ov_combo_text_set_items(combo, action->items.get());
    ov_combo_text_set_text(combo, action->entry_txt.c_str(), OV_COMBO_TEXT_FROM_TOP);

    // Worked out when the tool item is made. Entries that exist already don't follow a later
    // change of the items or of largest_elem.
    const int width = action->largest_elem.empty() ? widest_item(combo->entry, action->items.get())
                                                   : text_width(combo->entry, action->largest_elem.c_str());
    entry_set_text_width(combo->entry, width);
    entry_is_replaced(combo->entry);

    g_signal_connect_object(widget, "entry_changed", G_CALLBACK(text_chosen), action, GConnectFlags(0));
    GtkWidget *item = combo_action_tool_item(action, widget, nullptr);
    // An entry is too wide for a toolbar that stands upright.
    gtk_tool_item_set_visible_vertical(GTK_TOOL_ITEM(item), false);
    return item;
}

static void item_activated(GtkMenuItem *item, OvActionComboText *action)
{
    // The label is the item's text itself. The widget may be null, as text_chosen() doesn't use
    // it.
    text_chosen(nullptr, gtk_menu_item_get_label(item), action);
}

// For toolbars that have no room for the entry.
static GtkWidget *create_menu_item(GtkAction *base)
{
    auto *action = static_cast<OvActionComboText *>(base);
    GtkWidget *menu = gtk_menu_new();
    return combo_action_menu_item(menu, [action, menu] {
        // Items are read when this function is called, not when the menu is made.
        for (const std::string &text : texts_of(action->items.get())) {
            // Without mnemonics, so that an underscore stays part of the text and comes back
            // unchanged from the label.
            GtkWidget *item = gtk_menu_item_new_with_label(text.c_str());
            g_signal_connect_object(item, "activate", G_CALLBACK(item_activated), action, GConnectFlags(0));
            gtk_menu_shell_append(GTK_MENU_SHELL(menu), item);
            gtk_widget_show(item);
        }
    });
}

GType ov_action_combo_text_get_type()
{
    static const GType type = object_class_register<OvActionComboText, OvActionComboTextFields, OvActionComboTextClass>(
        "OvActionComboText", GTK_TYPE_ACTION, [](OvActionComboTextClass *klass) {
            G_OBJECT_CLASS(klass)->constructed = [](GObject *object) {
                object_parent_class<OvActionComboText, GObjectClass>()->constructed(object);
                reinterpret_cast<OvActionComboText *>(object)->items = Ref(gtk_list_store_new(1, G_TYPE_STRING));
            };
            klass->create_tool_item = create_tool_item;
            klass->create_menu_item = create_menu_item;
        });
    return type;
}

void ov_action_combo_text_add_item(OvActionComboText *action, const char *text)
{
    g_return_if_fail(IS_OV_ACTION_COMBO_TEXT(action));
    gtk_list_store_insert_with_values(action->items.get(), nullptr, -1, 0, text, -1);
    // The new item may be wider than those measured, so the next tool item has to measure again.
    g_object_set_data(G_OBJECT(action->items.get()), width_key, nullptr);
}

void ov_action_combo_text_set_items(OvActionComboText *action, GtkListStore *items)
{
    g_return_if_fail(IS_OV_ACTION_COMBO_TEXT(action));
    // For combos made from now on: those that exist keep the store they were given.
    action->items = Ref<GtkListStore>::share(items);
}

void ov_action_combo_text_set_width(OvActionComboText *action, const char *widest)
{
    g_return_if_fail(IS_OV_ACTION_COMBO_TEXT(action));
    action->largest_elem = widest;
}

const char *ov_action_combo_text_get_entry(const OvActionComboText *action)
{
    g_return_val_if_fail(IS_OV_ACTION_COMBO_TEXT(action), nullptr);
    // Points into the action's own string, and is good until the text changes.
    return action->entry_txt.c_str();
}

void ov_action_combo_text_set_entry(OvActionComboText *action, const char *text, OvComboTextStart start)
{
    g_return_if_fail(IS_OV_ACTION_COMBO_TEXT(action));
    // Kept here too, so that a combo made later begins with this text.
    action->entry_txt = text;
    combo_action_foreach<OvComboText>(
        action, [&](OvComboText *combo) { ov_combo_text_set_text(combo, action->entry_txt.c_str(), start); });
}
