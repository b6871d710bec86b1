// The properties by which items that have a colour, a stipple or a line width are dressed, each kind written once.

#pragma once

#include "base/property.h"
#include "canvas/item.h"
#include "canvas/paint.h"

#include <cairo-gobject.h>

#include <string>

// Goes with tables of properties that change how an item looks or where it is.
template <class Item>
void item_changed(Item *item)
{
    ov_canvas_item_request_update(item);
}

// "NAME_color", "NAME_color_gdk", "NAME_color_rgba" and "NAME_stipple" of a brush.
template <class Item, auto brush>
std::vector<Property<Item>> brush_properties(const std::string &name)
{
    // A colour moves nothing, so this asks for a redraw and not for an update. The writers below
    // pass in the result of the brush functions, which have run by then: a name that can't be
    // parsed leaves the brush black and unset, and so unpainted.
    static constexpr auto dressed = [](Item *item, bool set) {
        (item->*brush).set = set;
        ov_canvas_item_request_redraw(item);
    };
    return {
        {property_string((name + "_color").c_str()),
         [](Item *item, const GValue *value) {
             dressed(item, brush_set_name(item->*brush, g_value_get_string(value)));
         },
         [](Item *item, GValue *value) {
             char text[] = "#rrggbb";
             // The shift drops the alpha: 0xFF8000FF reads as "#ff8000". The 24 bits that are left
             // take six digits at most, so the text fits the array that the placeholder sized.
             g_snprintf(text, sizeof text, "#%06x", (item->*brush).rgba >> 8);
             g_value_set_string(value, text);
         }},
        {property_boxed((name + "_color_gdk").c_str(), GDK_TYPE_COLOR),
         [](Item *item, const GValue *value) {
             dressed(item, brush_set_gdk(item->*brush, static_cast<GdkColor *>(g_value_get_boxed(value))));
         },
         [](Item *item, GValue *value) {
             const GdkColor color = brush_get_gdk(item->*brush);
             g_value_set_boxed(value, &color);
         }},
        {property_uint((name + "_color_rgba").c_str()),
         [](Item *item, const GValue *value) {
             (item->*brush).rgba = g_value_get_uint(value);
             // Any number is a colour, even 0, so writing one turns the brush on.
             dressed(item, true);
         },
         [](Item *item, GValue *value) { g_value_set_uint(value, (item->*brush).rgba); }},
        {property_boxed((name + "_stipple").c_str(), CAIRO_GOBJECT_TYPE_SURFACE),
         [](Item *item, const GValue *value) {
             (item->*brush).stipple.reset(static_cast<cairo_surface_t *>(g_value_dup_boxed(value)));
             // The brush owns the reference taken here; null takes the stipple away. `set` goes
             // back in as it was, so a stipple alone doesn't make an unset brush paint.
             dressed(item, (item->*brush).set);
         },
         [](Item *item, GValue *value) { g_value_set_boxed(value, (item->*brush).stipple.get()); }},
    };
}

// "width_pixels" and "width_units".
template <class Item, auto width>
std::vector<Property<Item>> width_properties()
{
    return {
        {property_uint("width_pixels"),
         [](Item *item, const GValue *value) {
             // Both properties write the one LineWidth, so the one written last decides the unit.
             // These writers only store; a width also changes how far a line reaches, so asking
             // for an update is left to the table that they are put in.
             item->*width = {double(g_value_get_uint(value)), true};
         },
         [](Item *item, GValue *value) { g_value_set_uint(value, guint((item->*width).amount)); }},
        {property_double("width_units", 0),
         [](Item *item, const GValue *value) {
             item->*width = {g_value_get_double(value), false};
         },
         [](Item *item, GValue *value) { g_value_set_double(value, (item->*width).amount); }},
    };
}
