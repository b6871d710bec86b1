// An action that chooses a text, from a list or typed: font names, sizes, zoom factors.

#pragma once

#include "widgets/combo_action.h"
#include "widgets/text_combo.h"

struct OvActionComboTextFields {
    Ref<GtkListStore> items;
    std::string largest_elem; // empty: the widest item
    std::string entry_txt;
};
struct OvActionComboText : GtkAction, OvActionComboTextFields {};
struct OvActionComboTextClass : GtkActionClass {};
GType ov_action_combo_text_get_type();
inline bool IS_OV_ACTION_COMBO_TEXT(const void *object)
{
    return object_is_a(object, ov_action_combo_text_get_type());
}

void ov_action_combo_text_add_item(OvActionComboText *action, const char *text);

// Takes its items from a list with one column of texts, which the actions of all windows can share: a long one is then
// filled and measured once.
void ov_action_combo_text_set_items(OvActionComboText *action, GtkListStore *items);

void ov_action_combo_text_set_width(OvActionComboText *action, const char *widest); // what its entries have room for

const char *ov_action_combo_text_get_entry(const OvActionComboText *action);
// Shows a text in all entries, and selects it in their lists, which are searched from `start` on. Doesn't activate the
// action.
void ov_action_combo_text_set_entry(OvActionComboText *action, const char *text, OvComboTextStart start);
