// Forty colours with names, the last ones that a person mixed, a button to mix another, and one for no colour at all:
// as a palette, for combos and dialogs, and as a menu.
//
// Signals of both:
//     "color_changed" (OvColor, gboolean is_custom, gboolean by_user, gboolean is_default)
//         also when the program set the colour, then with by_user false
//     "display-custom-dialog" (GtkDialog *), when a colour is about to be mixed there; it can still be put over a
//     window.
//         It closes with the palette or the menu.

#pragma once

#include "base/own.h"
#include "widgets/color_group.h"

#include <gtk/gtk.h>

#include <optional>

struct OvColorChooserFields { // what the palette and the menu have in common
    OvColor current_color = OV_COLOR_BLACK;
    OvColor default_color = OV_COLOR_BLACK; // what no colour stands for
    bool allow_alpha = false;               // colours may be mixed translucent
    std::optional<std::string> title;       // of the dialog in which they are
    Weak<GtkWidget> dialog;
};

void color_chooser_signals(void *klass); // gives a class those signals

struct OvColorPaletteFields : OvColorChooserFields {
    Ref<OvColorGroup> group;
    Connection group_changed;
    bool current_is_custom = false;
    bool current_is_default = true;
    std::array<GtkWidget *, 8> swatches = {}; // of the group's colours
};
struct OvColorPalette : GtkBox, OvColorPaletteFields {};
struct OvColorPaletteClass : GtkBoxClass {};
GType ov_color_palette_get_type();
inline bool IS_OV_COLOR_PALETTE(const void *object)
{
    return object_is_a(object, ov_color_palette_get_type());
}

// Takes over the caller's reference to the group. Without a label there is no button for no colour.
GtkWidget *ov_color_palette_new(const char *no_color_label, OvColor default_color, OvColorGroup *group);
void ov_color_palette_set_title(OvColorPalette *palette, const char *title);
void ov_color_palette_set_group(OvColorPalette *palette, OvColorGroup *group); // likewise; may be null
void ov_color_palette_set_allow_alpha(OvColorPalette *palette, bool allow_alpha);

void ov_color_palette_set_color_to_default(OvColorPalette *palette);
void ov_color_palette_set_current_color(OvColorPalette *palette, OvColor color);
// Either result may be null.
OvColor ov_color_palette_get_current_color(const OvColorPalette *palette, bool *is_default, bool *is_custom);

struct OvMenuColor : GtkMenu, OvColorChooserFields {};
struct OvMenuColorClass : GtkMenuClass {};
GType ov_menu_color_get_type();

// A menu with the colours that the group has now.
GtkWidget *ov_color_palette_make_menu(const char *no_color_label, OvColor default_color, const OvColorGroup *group,
                                      const char *title, OvColor current);
