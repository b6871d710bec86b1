// An action that chooses a colour, for text or fill.
//
// Signal: "display-custom-dialog" (GtkDialog *), as in color_palette.h.

#pragma once

#include "widgets/color_group.h"
#include "widgets/combo_action.h"

struct OvActionComboColorFields {
    Ref<OvColorGroup> color_group;
    std::string icon, no_color_label;
    OvColor default_val = OV_COLOR_BLACK;
    OvColor current_color = OV_COLOR_BLACK;
};
struct OvActionComboColor : GtkAction, OvActionComboColorFields {};
struct OvActionComboColorClass : GtkActionClass {};
GType ov_action_combo_color_get_type();
inline bool IS_OV_ACTION_COMBO_COLOR(const void *object)
{
    return object_is_a(object, ov_action_combo_color_get_type());
}

// The colours that were mixed are shared with other actions of that name and context. The icon's lowest quarter is
// covered by the colour: "quadrel-font-color-symbolic".
OvActionComboColor *ov_action_combo_color_new(const char *name, const char *icon_name, const char *no_color_label,
                                              OvColor default_color, const void *group_context);

OvColor ov_action_combo_color_get_color(const OvActionComboColor *action, bool *is_default); // `is_default` may be null
void ov_action_combo_color_set_color(OvActionComboColor *action, OvColor color); // doesn't activate the action
