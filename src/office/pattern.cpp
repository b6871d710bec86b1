/*
 * Turns a pattern of two colours into a cairo source and offers all patterns as swatches. A table
 * of 8 by 8 bit cells is indexed by the pattern type and also searched for the names in files. A
 * pattern that comes down to one colour is set as a plain colour; otherwise its cell is drawn
 * pixel by pixel and repeated over the plane. The swatches are painted through the same function.
 */
#include "office/pattern.h"

#include <glib/gi18n-lib.h>

#include <cstring>

// The entries must keep the order of OvPatternType, which indexes them. As an example of the bits,
// the first row of the 25% grey is 0x22: bits 1 and 5 are set, so columns 1 and 5 get the fore
// colour.
static const struct {
    const char *label;
    const char *name;
    uint8_t rows[8]; // from the top; the lowest bit is the leftmost pixel, and is set for the fore colour
} patterns[OV_PATTERN_MAX] = {
    {N_("Solid"), "solid", {0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff}},
    {N_("75% Grey"), "grey75", {0xbb, 0xee, 0xbb, 0xee, 0xbb, 0xee, 0xbb, 0xee}},
    {N_("50% Grey"), "grey50", {0xaa, 0x55, 0xaa, 0x55, 0xaa, 0x55, 0xaa, 0x55}},
    {N_("25% Grey"), "grey25", {0x22, 0x88, 0x22, 0x88, 0x22, 0x88, 0x22, 0x88}},
    {N_("12.5% Grey"), "grey12.5", {0x88, 0x00, 0x22, 0x00, 0x88, 0x00, 0x22, 0x00}},
    {N_("6.25% Grey"), "grey6.25", {0x20, 0x00, 0x02, 0x00, 0x20, 0x00, 0x02, 0x00}},
    {N_("Horizontal Stripe"), "horiz", {0x00, 0x00, 0xff, 0xff, 0x00, 0x00, 0xff, 0xff}},
    {N_("Vertical Stripe"), "vert", {0x33, 0x33, 0x33, 0x33, 0x33, 0x33, 0x33, 0x33}},
    {N_("Reverse Diagonal Stripe"), "rev-diag", {0x33, 0x66, 0xcc, 0x99, 0x33, 0x66, 0xcc, 0x99}},
    {N_("Diagonal Stripe"), "diag", {0xcc, 0x66, 0x33, 0x99, 0xcc, 0x66, 0x33, 0x99}},
    {N_("Diagonal Crosshatch"), "diag-cross", {0x99, 0x66, 0x66, 0x99, 0x99, 0x66, 0x66, 0x99}},
    {N_("Thick Diagonal Crosshatch"), "thick-diag-cross", {0xff, 0x66, 0xff, 0x99, 0xff, 0x66, 0xff, 0x99}},
    {N_("Thin Horizontal Stripe"), "thin-horiz", {0x00, 0x00, 0xff, 0x00, 0x00, 0x00, 0xff, 0x00}},
    {N_("Thin Vertical Stripe"), "thin-vert", {0x22, 0x22, 0x22, 0x22, 0x22, 0x22, 0x22, 0x22}},
    {N_("Thin Reverse Diagonal Stripe"), "rev-diag", {0x11, 0x22, 0x44, 0x88, 0x11, 0x22, 0x44, 0x88}},
    {N_("Thin Diagonal Stripe"), "thin-diag", {0x88, 0x44, 0x22, 0x11, 0x88, 0x44, 0x22, 0x11}},
    {N_("Thin Horizontal Crosshatch"), "thin-horiz-cross", {0x22, 0x22, 0xff, 0x22, 0x22, 0x22, 0xff, 0x22}},
    {N_("Thin Diagonal Crosshatch"), "thin-diag-cross", {0x88, 0x55, 0x22, 0x55, 0x88, 0x55, 0x22, 0x55}},
    {N_("Foreground Solid"), "foreground-solid", {0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00}},
    {N_("Small Circles"), "small-circles", {0x99, 0x55, 0x33, 0xff, 0x99, 0x55, 0x33, 0xff}},
    {N_("Semi Circles"), "semi-circles", {0x10, 0x10, 0x28, 0xc7, 0x01, 0x01, 0x82, 0x7c}},
    {N_("Thatch"), "thatch", {0x22, 0x74, 0xf8, 0x71, 0x22, 0x17, 0x8f, 0x47}},
    {N_("Large Circles"), "large-circles", {0xc1, 0x80, 0x1c, 0x3e, 0x3e, 0x3e, 0x1c, 0x80}},
    {N_("Bricks"), "bricks", {0x20, 0x20, 0x20, 0xff, 0x02, 0x02, 0x02, 0xff}},
};

static bool is_type(int type)
{
    return 0 <= type && type < OV_PATTERN_MAX;
}

const char *ov_pattern_as_str(OvPatternType type)
{
    return is_type(type) ? patterns[type].name : "none";
}

OvPatternType ov_pattern_from_str(const char *name)
{
    g_return_val_if_fail(name != nullptr, OV_PATTERN_SOLID);
    // The search runs upwards, so the lowest type wins a name that two entries share. Letter case
    // counts here, unlike in the names of markers.
    for (int type = 0; type < OV_PATTERN_MAX; ++type)
        if (strcmp(patterns[type].name, name) == 0)
            return OvPatternType(type);
    return OV_PATTERN_SOLID;
}

bool ov_pattern_is_solid(const OvPattern *pat, OvColor *color)
{
    g_return_val_if_fail(pat != nullptr, false);
    if (pat->pattern != OV_PATTERN_SOLID && pat->pattern != OV_PATTERN_FOREGROUND_SOLID && pat->fore != pat->back)
        return false;
    // Solid shows the back colour and foreground solid the fore colour. For the other types both
    // colours are equal at this point, so either would do.
    if (color)
        *color = pat->pattern == OV_PATTERN_SOLID ? pat->back : pat->fore;
    return true;
}

void ov_pattern_set_solid(OvPattern *pat, OvColor color)
{
    // The colour goes to `back`, because that is what ov_pattern_is_solid reports for this type.
    g_return_if_fail(pat != nullptr);
    *pat = {OV_COLOR_BLACK, color, OV_PATTERN_SOLID};
}

void ov_pattern_set_source(const OvPattern *pat, double x0, cairo_t *cr)
{
    g_return_if_fail(pat != nullptr);
    g_return_if_fail(is_type(pat->pattern));
    OvColor solid;
    // Both solid types and equal colours end here, so the cells of the two solid types aren't
    // consulted.
    if (ov_pattern_is_solid(pat, &solid)) {
        ov_color_set_source(solid, cr);
        return;
    }

    const Owned<cairo_surface_t, cairo_surface_destroy> cell(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, 8, 8));
    const Owned<cairo_t, cairo_destroy> pixels(cairo_create(cell.get()));
    // Replaces pixels instead of blending, so that a half-transparent fore colour doesn't mix with
    // the back colour painted before it.
    cairo_set_operator(pixels.get(), CAIRO_OPERATOR_SOURCE);
    ov_color_set_source(pat->back, pixels.get());
    cairo_paint(pixels.get());
    ov_color_set_source(pat->fore, pixels.get());
    for (int row = 0; row < 8; ++row)
        for (int col = 0; col < 8; ++col)
            if (patterns[pat->pattern].rows[row] >> col & 1)
                cairo_rectangle(pixels.get(), col, row, 1, 1);
    // Fills all the squares collected by the loops in one go.
    cairo_fill(pixels.get());

    // The source holds a reference to the surface, so the cell outlives the owner that lets go of
    // it on return.
    cairo_set_source_surface(cr, cell.get(), x0, 0);
    // Extend and filter belong to the source just set, so they must come after it. The nearest
    // filter keeps the pixels sharp when the context is scaled.
    cairo_pattern_set_extend(cairo_get_source(cr), CAIRO_EXTEND_REPEAT);
    cairo_pattern_set_filter(cairo_get_source(cr), CAIRO_FILTER_NEAREST);
}

OvSwatchList ov_pattern_swatches(OvColor fore, OvColor back, OvPatternType automatic, int scale)
{
    g_return_val_if_fail(is_type(automatic), OvSwatchList{});
    const auto picture = [&](int type) {
        const OvPattern pattern = {fore, back, OvPatternType(type)};
        return Ref(ov_picture_new(
            20, 20,
            [&](cairo_t *cr) {
                ov_pattern_set_source(&pattern, 0, cr);
                cairo_paint(cr);
            },
            scale));
    };
    OvSwatchList list{5, {}};
    for (int type = 0; type < OV_PATTERN_MAX; ++type)
        list.swatches.push_back({picture(type), type, _(patterns[type].label)});
    // As with markers, the automatic entry carries its type negated.
    list.swatches.push_back({picture(automatic), -automatic, ov_automatic_label(_(patterns[automatic].label))});
    return list;
}
