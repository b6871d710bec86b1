// A combo that shows a colour and opens a palette of others. Its signals are those of the palette, color_palette.h:
// also "color_changed" when the program sets the colour.

#pragma once

#include "widgets/color_palette.h"
#include "widgets/combo_box.h"

struct StyleColor;

struct OvComboColorFields {
    OvColorPalette *palette = nullptr;
    GtkWidget *preview_button = nullptr, *preview_image = nullptr;
    bool preview_is_icon = false;
    bool instant_apply = false;
};
struct OvComboColor : OvComboBox, OvComboColorFields {};
struct OvComboColorClass : OvComboBoxClass {};
GType ov_combo_color_get_type();
inline bool IS_OV_COMBO_COLOR(const void *object)
{
    return object_is_a(object, ov_combo_color_get_type());
}

// With an icon, the colour is a strip below it; without (null) the colour is all that it shows. Without a label there
// is no button for no colour. Takes over the caller's reference to the group.
GtkWidget *ov_combo_color_new(const char *icon_name, const char *no_color_label, OvColor default_color,
                              OvColorGroup *group);

OvColor ov_combo_color_get_color(const OvComboColor *combo, bool *is_default); // `is_default` may be null
StyleColor *ov_combo_color_get_style_color(const OvComboColor *combo); // a reference; null for the automatic colour
void ov_combo_color_set_color(OvComboColor *combo, OvColor color);
void ov_combo_color_set_color_gdk(OvComboColor *combo, const GdkColor *color); // null: the default
void ov_combo_color_set_color_to_default(OvComboColor *combo);

// A click on the shown colour chooses it again instead of opening the palette.
void ov_combo_color_set_instant_apply(OvComboColor *combo, bool instant_apply);
void ov_combo_color_set_allow_alpha(OvComboColor *combo, bool allow_alpha);
