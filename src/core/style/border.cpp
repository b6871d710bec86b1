/*
 * Keeps one shared, counted record for each pair of colour and line type, so that equal borders
 * are the same pointer. Fetching finds or creates the record; the last unref takes it out of the
 * map and frees it. The empty border stands apart as a static record that carries the colour of
 * grid lines. Widths and dashes come from one table indexed by line type.
 */
#include "core/style/border.h"

#include <glib.h>

#include <algorithm>
#include <map>
#include <vector>

// The lines of each type. Width 0 is the thinnest line there is.
static const struct {
    int width;
    double dash_offset;
    std::vector<double> dashes; // on, off, on, ...
} line_types[STYLE_BORDER_MAX] = {
    {0, 0, {}},                  // none
    {0, 0, {}},                  // thin
    {2, 0, {}},                  // medium
    {1, 0, {3, 1}},              // dashed
    {1, 0, {2, 2}},              // dotted
    {3, 0, {}},                  // thick
    {0, 0, {}},                  // double
    {1, 0, {1, 1}},              // hair
    {2, 9, {9, 3}},              // medium dash
    {1, 0, {8, 3, 3, 3}},        // dash, dot
    {2, 17, {9, 3, 3, 3}},       // medium dash, dot
    {1, 0, {3, 3, 9, 3, 3, 3}},  // dash, dot, dot
    {2, 21, {3, 3, 3, 3, 9, 3}}, // medium dash, dot, dot
    {2, 6, {11, 1, 5, 1}},       // slanted dash, dot
    {3, 0, {1, 1}},              // inconsistent
};

// All borders but the empty one, by colour and type.
static std::map<std::pair<StyleColor *, StyleBorderType>, StyleBorder *> borders;

StyleBorder *style_border_fetch(StyleBorderType line_type, StyleColor *color, StyleBorderOrientation)
{
    // Owned from the start, so that the early returns, and a pair that is already known, drop the
    // caller's reference.
    OwnedColor own_color(color);
    g_return_val_if_fail(line_type >= STYLE_BORDER_NONE && line_type < STYLE_BORDER_MAX, nullptr);
    if (line_type == STYLE_BORDER_NONE)
        return style_border_ref(style_border_none());
    g_return_val_if_fail(color != nullptr, nullptr);
    // A new pair gets a null slot here, which the last statement fills.
    StyleBorder *&border = borders[{color, line_type}];
    if (border)
        return style_border_ref(border);
    const int width = style_border_get_width(line_type);
    const bool is_double = line_type == STYLE_BORDER_DOUBLE;
    // The margins are the room beside the line's own pixel: medium, 2 wide, takes one before it;
    // thick, 3 wide, one on each side. A double line has width 0 but needs one on each side for
    // its two strokes.
    return border = new StyleBorder{
               line_type, own_color.release(), width > 1 || is_double, width > 2 || is_double, width, 1};
}

StyleBorder *style_border_none()
{
    static StyleBorder none = {STYLE_BORDER_NONE, nullptr, 0, 0, 0, 1};
    // Fetched on first use, and again if the colour was set to null.
    if (!none.color)
        none.color = style_color_grid();
    return &none;
}

void style_border_none_set_color(StyleColor *color)
{
    OwnedColor old(std::exchange(style_border_none()->color, color));
}

StyleBorder *style_border_ref(StyleBorder *border)
{
    if (border)
        ++border->ref_count;
    return border;
}

void style_border_unref(StyleBorder *border)
{
    if (!border)
        return;
    g_return_if_fail(border->ref_count > 0);
    if (--border->ref_count > 0)
        return;
    // The empty border begins with a reference of its own, so balanced calls don't bring it here.
    // It is static and must not be deleted.
    g_return_if_fail(border != style_border_none());
    // A stale entry would hand out the freed record at the next fetch of this pair.
    borders.erase({border->color, border->line_type});
    style_color_unref(border->color);
    delete border;
}

int style_border_get_width(StyleBorderType line_type)
{
    g_return_val_if_fail(line_type >= STYLE_BORDER_NONE && line_type < STYLE_BORDER_MAX, 0);
    return line_types[line_type].width;
}

void style_border_set_gc_dash(cairo_t *cr, StyleBorderType line_type)
{
    g_return_if_fail(cr != nullptr);
    g_return_if_fail(line_type >= STYLE_BORDER_NONE && line_type < STYLE_BORDER_MAX);
    const auto &[width, dash_offset, dashes] = line_types[line_type];
    cairo_set_line_width(cr, std::max(width, 1));
    // The offset says how far into the pattern a line begins: medium dash, 9 on and 3 off, starts
    // at 9 and so with its gap. An empty list gives a solid line.
    cairo_set_dash(cr, dashes.data(), int(dashes.size()), dash_offset);
}

bool style_border_visible_in_blank(const StyleBorder *border)
{
    g_return_val_if_fail(border != nullptr, false);
    return border->line_type != STYLE_BORDER_NONE;
}

StyleBorderOrientation style_border_get_orientation(StyleBorderLocation location)
{
    switch (location) {
    case STYLE_BORDER_LEFT:
    case STYLE_BORDER_RIGHT:
        return STYLE_BORDER_VERTICAL;
    case STYLE_BORDER_REV_DIAG:
    case STYLE_BORDER_DIAG:
        return STYLE_BORDER_DIAGONAL;
    default:
        return STYLE_BORDER_HORIZONTAL;
    }
}
