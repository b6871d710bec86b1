// An action that can be done for several things at once, the latest first: undo and redo. It is sensitive as long as
// there is something.

#pragma once

#include "widgets/combo_action.h"

struct OvActionComboStackFields {
    Ref<GtkListStore> model;
    gpointer last_selection = nullptr; // while the action is activated from its list
};
struct OvActionComboStack : GtkAction, OvActionComboStackFields {};
struct OvActionComboStackClass : GtkActionClass {};
GType ov_action_combo_stack_get_type();
inline bool IS_OV_ACTION_COMBO_STACK(const void *object)
{
    return object_is_a(object, ov_action_combo_stack_get_type());
}

void ov_action_combo_stack_push(OvActionComboStack *action, const char *label, gpointer key);
void ov_action_combo_stack_pop(OvActionComboStack *action, int n);      // takes n from the top
void ov_action_combo_stack_truncate(OvActionComboStack *action, int n); // keeps n at the top

// The key down to which the action is to be done. Null when there is nothing.
gpointer ov_action_combo_stack_selection(const OvActionComboStack *action);
