/*
 * Keeps a stack of labels and keys in a list store, the newest in row 0, which the combos of its
 * tool items show directly. A choice in a combo comes as "pop", and its key stays in
 * last_selection while the action is activated. Handlers read it with
 * ov_action_combo_stack_selection(), which falls back to the top row when the activation came from
 * elsewhere.
 */
#include "widgets/stack_action.h"

#include "widgets/stack_combo.h"

static int count(const OvActionComboStack *action)
{
    return gtk_tree_model_iter_n_children(GTK_TREE_MODEL(action->model.get()), nullptr);
}

static void popped(GtkWidget *, gpointer key, OvActionComboStack *action)
{
    // Set for the time of the activation alone. If it stayed, a later activation from a menu would
    // be done down to an old key.
    action->last_selection = key;
    gtk_action_activate(action);
    action->last_selection = nullptr;
}

static GtkWidget *create_tool_item(GtkAction *base)
{
    auto *action = static_cast<OvActionComboStack *>(base);
    GtkWidget *image = gtk_action_create_icon(action, GTK_ICON_SIZE_BUTTON);
    // The button needs a widget even if the action has no icon, so an empty image takes its place.
    GtkWidget *combo = ov_combo_stack_new(action->model.get(), image ? image : gtk_image_new());
    g_signal_connect_object(combo, "pop", G_CALLBACK(popped), action, GConnectFlags(0));
    return combo_action_tool_item(action, combo, image);
}

static void constructed(GObject *object)
{
    auto *action = reinterpret_cast<OvActionComboStack *>(object);
    object_parent_class<OvActionComboStack, GObjectClass>()->constructed(object);
    action->model = Ref(gtk_list_store_new(2, G_TYPE_STRING, G_TYPE_POINTER));
    gtk_action_set_sensitive(action, false);
}

GType ov_action_combo_stack_get_type()
{
    static const GType type =
        object_class_register<OvActionComboStack, OvActionComboStackFields, OvActionComboStackClass>(
            "OvActionComboStack", GTK_TYPE_ACTION, [](OvActionComboStackClass *klass) {
                G_OBJECT_CLASS(klass)->constructed = constructed;
                klass->create_tool_item = create_tool_item;
            });
    return type;
}

void ov_action_combo_stack_push(OvActionComboStack *action, const char *label, gpointer key)
{
    g_return_if_fail(IS_OV_ACTION_COMBO_STACK(action));
    gtk_list_store_insert_with_values(action->model.get(), nullptr, 0, OV_STACK_LABEL, label, OV_STACK_KEY, key, -1);
    gtk_action_set_sensitive(action, true);
}

static void remove_rows(OvActionComboStack *action, int from, int n)
{
    GtkTreeIter iter;
    // Removing a row moves the iterator to the next one and gives false at the end, so an n beyond
    // the last row takes what there is. A `from` behind the last row removes nothing.
    if (gtk_tree_model_iter_nth_child(GTK_TREE_MODEL(action->model.get()), &iter, nullptr, from))
        while (n-- > 0 && gtk_list_store_remove(action->model.get(), &iter))
            ;
    gtk_action_set_sensitive(action, count(action) > 0);
}

void ov_action_combo_stack_pop(OvActionComboStack *action, int n)
{
    g_return_if_fail(IS_OV_ACTION_COMBO_STACK(action));
    remove_rows(action, 0, n);
}

void ov_action_combo_stack_truncate(OvActionComboStack *action, int n)
{
    g_return_if_fail(IS_OV_ACTION_COMBO_STACK(action));
    // With 5 rows and n = 2, the 3 rows from row 2 on go, and rows 0 and 1 stay. With n = 5 there
    // is no row 5, and nothing goes.
    remove_rows(action, n, count(action) - n);
}

gpointer ov_action_combo_stack_selection(const OvActionComboStack *action)
{
    g_return_val_if_fail(IS_OV_ACTION_COMBO_STACK(action), nullptr);
    GtkTreeModel *model = GTK_TREE_MODEL(action->model.get());
    GtkTreeIter top;
    gpointer key = action->last_selection;
    if (!key && gtk_tree_model_get_iter_first(model, &top))
        gtk_tree_model_get(model, &top, OV_STACK_KEY, &key, -1);
    return key;
}
