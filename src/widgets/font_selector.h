// Choosing a font: family, style and size, and a preview.
//
// The selector keeps the whole style that the preview shows, with underline, strikethrough and colour, which its owner
// sets.
//
// Signal: "font_changed" (const QdlStyle *change), after each choice and each call below that sets something. Only what
// changed is set in it.

#pragma once

#include "base/object.h"
#include "core/style/style.h"
#include "core/value/value.h"

#include <gtk/gtk.h>

struct FontSelectorFields {
    Ref<GtkBuilder> gui;
    OwnedStyle mstyle;
    OwnedValue value;
    bool updating = false;         // the lists follow the entry
    double size_before_typing = 0; // 0: nobody has typed one
};
struct FontSelector : GtkBox, FontSelectorFields {};
struct FontSelectorClass : GtkBoxClass {};
GType font_selector_get_type();
inline bool IS_FONT_SELECTOR(const void *object)
{
    return object_is_a(object, font_selector_get_type());
}

GtkWidget *font_selector_new();

void font_selector_set_name(FontSelector *fs, const char *font_name); // also one that isn't installed
void font_selector_set_style(FontSelector *fs, bool is_bold, bool is_italic);
void font_selector_set_points(FontSelector *fs, double point_size);
void font_selector_set_underline(FontSelector *fs, StyleUnderlineType underline);
void font_selector_set_strike(FontSelector *fs, bool strikethrough);
void font_selector_set_color(FontSelector *fs, StyleColor *color); // takes over the reference

void font_selector_set_from_pango(FontSelector *fs, const PangoFontDescription *desc);
void font_selector_get_pango(const FontSelector *fs, PangoFontDescription *desc); // fills it in

void font_selector_set_value(FontSelector *fs, const Value *value); // for the preview; null: letters and digits

bool font_selector_check(FontSelector *fs); // false, after saying so beside it, when the size that was typed is none
