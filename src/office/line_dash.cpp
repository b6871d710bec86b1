/*
 * Translates line types to names and back, sets them as cairo's dashes, and draws a sample of
 * each. Everything rests on one table, which is searched by name and indexed by type.
 */
#include "office/line_dash.h"

#include <glib/gi18n-lib.h>

#include <cmath>
#include <cstring>

// Rows must stand in the order of the types, since line_dashes[type] is read directly. The lengths
// alternate between stroke and gap: "dash-dot" draws 9, skips 3, draws 6 and skips 3. N_ only
// marks the labels, which are translated when used.
const OvLineDash line_dashes[OV_LINE_MAX] = {
    {OV_LINE_NONE, N_("None"), "none", {}},
    {OV_LINE_SOLID, N_("Solid"), "solid", {}},
    {OV_LINE_DASH, N_("Dash"), "dash", {18, 6}},
    {OV_LINE_DOT, N_("Dot"), "dot", {3, 3}},
    {OV_LINE_DASH_DOT, N_("Dash dot"), "dash-dot", {9, 3, 6, 3}},
    {OV_LINE_DASH_DOT_DOT, N_("Dash dot dot"), "dash-dot-dot", {9, 3, 3, 3, 3, 3}},
};

static bool is_type(int type)
{
    return 0 <= type && type < OV_LINE_MAX;
}

const char *ov_line_dash_as_str(OvLineDashType type)
{
    return is_type(type) ? line_dashes[type].name : "none";
}

OvLineDashType ov_line_dash_from_str(const char *name)
{
    g_return_val_if_fail(name != nullptr, OV_LINE_NONE);
    for (const OvLineDash &dash : line_dashes)
        if (strcmp(dash.name, name) == 0)
            return dash.type;
    return OV_LINE_NONE;
}

// The result says whether there is a line to draw. Callers need it, because "none" and "solid"
// both leave cairo without dashes.
bool ov_line_dash_set(OvLineDashType type, double scale, cairo_t *cr)
{
    g_return_val_if_fail(is_type(type), false);
    std::vector<double> lengths;
    if (scale > 0) // cairo refuses to go on after dashes without length
        for (double length : line_dashes[type].lengths)
            lengths.push_back(length * scale);
    // An empty list turns dashing off, so that dashes set earlier don't linger. At scale 2, {18,
    // 6} becomes {36, 12}.
    cairo_set_dash(cr, lengths.data(), int(lengths.size()), 0.5);
    return type != OV_LINE_NONE;
}

OvSwatchList ov_line_dash_swatches(OvLineDashType automatic, int scale)
{
    g_return_val_if_fail(is_type(automatic), OvSwatchList{});
    const auto picture = [scale](OvLineDashType type) {
        constexpr int width = 60, height = 15;
        return Ref(ov_picture_new(
            width, height,
            [&](cairo_t *cr) {
                ov_color_set_source(OV_COLOR_WHITE, cr); // the paper, so that the line is seen in every theme
                cairo_paint(cr);
                ov_color_set_source(OV_COLOR_BLACK, cr);
                if (!ov_line_dash_set(type, 1, cr)) {
                    const char *label = _("None");
                    cairo_text_extents_t extents;
                    cairo_set_font_size(cr, 11);
                    cairo_text_extents(cr, label, &extents);
                    // Centres the word on a whole unit: an advance of 30 starts it at (60 - 30) /
                    // 2 = 15.
                    cairo_move_to(cr, std::rint((width - extents.x_advance) / 2), 11);
                    cairo_show_text(cr, label);
                    return;
                }
                cairo_set_line_width(cr, 1);
                cairo_set_line_cap(cr, CAIRO_LINE_CAP_ROUND);
                // At y = 7.5 a line one unit wide fills the row from 7 to 8 exactly; whole-number
                // division would give 7 and blur it over two rows.
                cairo_move_to(cr, 3.5, height / 2.0);
                cairo_line_to(cr, width - 3.5, height / 2.0);
                cairo_stroke(cr);
            },
            scale));
    };
    OvSwatchList list{1, {}};
    for (const OvLineDash &dash : line_dashes)
        list.swatches.push_back({picture(dash.type), dash.type, _(dash.label)});
    // The automatic choice comes last, with the picture of its type and that type's number
    // negated.
    list.swatches.push_back({picture(automatic), -automatic, ov_automatic_label(_(line_dashes[automatic].label))});
    return list;
}
