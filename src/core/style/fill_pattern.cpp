/*
 * Sets the cairo source for the background of a cell from its style's pattern number and colours.
 * No pattern leaves the fill to the caller, solid sets a plain colour, and the others become a
 * small repeating image that is kept until a call needs another one. For paper, the first few
 * dotted patterns are replaced by a mixed colour, and the rest take the same way as on screen.
 */
#include "core/style/fill_pattern.h"

// The bits of one period, a byte for each row; the lowest bit is the left pixel. Set bits show the pattern colour.
static const struct {
    int size; // in both directions
    uint8_t rows[8];
} patterns[QUADREL_SHEET_PATTERNS + 1] = {
    {8, {}}, // none
    {8, {}}, // solid, in the background colour
    {8, {0xbb, 0xee, 0xbb, 0xee, 0xbb, 0xee, 0xbb, 0xee}},
    {8, {0xaa, 0x55, 0xaa, 0x55, 0xaa, 0x55, 0xaa, 0x55}},
    {8, {0x22, 0x88, 0x22, 0x88, 0x22, 0x88, 0x22, 0x88}},
    {8, {0x88, 0x00, 0x22, 0x00, 0x88, 0x00, 0x22, 0x00}},
    {8, {0x20, 0x00, 0x02, 0x00, 0x20, 0x00, 0x02, 0x00}},
    {8, {0x00, 0x00, 0xff, 0xff, 0x00, 0x00, 0xff, 0xff}},
    {8, {0x33, 0x33, 0x33, 0x33, 0x33, 0x33, 0x33, 0x33}},
    {8, {0xcc, 0x66, 0x33, 0x99, 0xcc, 0x66, 0x33, 0x99}},
    {8, {0x33, 0x66, 0xcc, 0x99, 0x33, 0x66, 0xcc, 0x99}},
    {8, {0x99, 0x66, 0x66, 0x99, 0x99, 0x66, 0x66, 0x99}},
    {8, {0xff, 0x66, 0xff, 0x99, 0xff, 0x66, 0xff, 0x99}},
    {8, {0x00, 0x00, 0xff, 0x00, 0x00, 0x00, 0xff, 0x00}},
    {8, {0x22, 0x22, 0x22, 0x22, 0x22, 0x22, 0x22, 0x22}},
    {8, {0x11, 0x22, 0x44, 0x88, 0x11, 0x22, 0x44, 0x88}},
    {8, {0x88, 0x44, 0x22, 0x11, 0x88, 0x44, 0x22, 0x11}},
    {8, {0x22, 0x22, 0xff, 0x22, 0x22, 0x22, 0xff, 0x22}},
    {8, {0x88, 0x55, 0x22, 0x55, 0x88, 0x55, 0x22, 0x55}},
    {8, {0x99, 0x55, 0x33, 0xff, 0x99, 0x55, 0x33, 0xff}},
    {8, {0x10, 0x10, 0x28, 0xc7, 0x01, 0x01, 0x82, 0x7c}},
    {8, {0x22, 0x74, 0xf8, 0x71, 0x22, 0x17, 0x8f, 0x47}},
    {8, {0xc1, 0x80, 0x1c, 0x3e, 0x3e, 0x3e, 0x1c, 0x80}},
    {8, {0x20, 0x20, 0x20, 0xff, 0x02, 0x02, 0x02, 0xff}},
    {8, {0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff}},
    {6, {0xfe, 0xef, 0xfb, 0xdf, 0xfd, 0xf7}},
};

static uint32_t pixel(const RGB16 &color)
{
    // Colours have 16 bits a channel, of which the upper eight are kept. The result is the layout
    // of CAIRO_FORMAT_RGB24: red above green above blue, with the top byte unused.
    return (color.red >> 8) << 16 | (color.green >> 8) << 8 | color.blue >> 8;
}

static void set_pattern(cairo_t *cr, int number, const RGB16 &fore, const RGB16 &back)
{
    // Neighbours mostly look the same.
    static struct {
        // Callers pass 2 or more, so 0 matches no request and the first call builds a tile.
        int number = 0;
        RGB16 fore, back;
        Owned<cairo_pattern_t, cairo_pattern_destroy> tiles;
    } last;
    if (last.number != number || last.fore != fore || last.back != back) {
        const auto &[size, rows] = patterns[number];
        const Owned<cairo_surface_t, cairo_surface_destroy> tile(
            cairo_image_surface_create(CAIRO_FORMAT_RGB24, size, size));
        // Cairo requires a flush before its pixels are written directly, and mark_dirty
        // afterwards.
        cairo_surface_flush(tile.get());
        for (int y = 0; y < size; ++y) {
            // Rows are a stride apart, which may be more than the width of the tile.
            auto *pixels = reinterpret_cast<uint32_t *>(cairo_image_surface_get_data(tile.get()) +
                                                        y * cairo_image_surface_get_stride(tile.get()));
            for (int x = 0; x < size; ++x)
                pixels[x] = pixel(rows[y] >> x & 1 ? fore : back);
        }
        cairo_surface_mark_dirty(tile.get());
        last.number = number;
        last.fore = fore;
        last.back = back;
        // The pattern holds its own reference to the surface, so the tile outlives `tile`.
        last.tiles.reset(cairo_pattern_create_for_surface(tile.get()));
        cairo_pattern_set_extend(last.tiles.get(), CAIRO_EXTEND_REPEAT);
        // Nearest keeps the dots sharp, where smoothing would blend the two colours if the drawing
        // is scaled.
        cairo_pattern_set_filter(last.tiles.get(), CAIRO_FILTER_NEAREST);
    }
    cairo_set_source(cr, last.tiles.get());
}

bool quadrel_background_set_gc(const QdlStyle *style, cairo_t *cr, bool is_selected)
{
    const int pattern = mstyle_get_pattern(style);
    if (pattern == 0) {
        // Without a selection the source stays as it was, so a caller must not fill after false
        // unless the cell is selected.
        if (is_selected)
            rgb16_set_source(gs_lavender, cr);
        return false;
    }
    const StyleColor *back = mstyle_get_color(style, MSTYLE_COLOR_BACK);
    g_return_val_if_fail(back != nullptr, false);
    // Selection changes only the background colour; the dots keep theirs.
    const RGB16 &back_color = is_selected ? back->selected_color : back->color;
    if (pattern == 1) {
        rgb16_set_source(back_color, cr);
        return true;
    }
    const StyleColor *fore = mstyle_get_color(style, MSTYLE_COLOR_PATTERN);
    g_return_val_if_fail(fore != nullptr, false);
    set_pattern(cr, pattern, fore->color, back_color);
    return true;
}

// Dots that fine are a shade on paper.
bool quadrel_background_set_pc(const QdlStyle *style, cairo_t *cr)
{
    // Indexed by pattern number. The first two entries only keep the places, since patterns 0 and
    // 1 are handled before they are read.
    static constexpr double shades[] = {0, 1, 0.3, 0.45, 0.6, 0.75, 0.9}; // how much of it is background
    const int pattern = mstyle_get_pattern(style);
    // Also taken by patterns from 7 on, which lie beyond the table and are drawn with their dots.
    if (pattern <= 1 || size_t(pattern) >= std::size(shades))
        return quadrel_background_set_gc(style, cr, false);
    const StyleColor *back = mstyle_get_color(style, MSTYLE_COLOR_BACK);
    const StyleColor *fore = mstyle_get_color(style, MSTYLE_COLOR_PATTERN);
    g_return_val_if_fail(back != nullptr && fore != nullptr, false);
    const auto mixed = [shade = shades[pattern]](double back, double fore) {
        // Dividing by 65535 gives cairo's range from 0 to 1. Pattern 2 with a white background and
        // black dots gives 0.3 * 65535 / 65535 = 0.3, a dark grey.
        return (shade * back + (1 - shade) * fore) / 65535;
    };
    cairo_set_source_rgb(cr, mixed(back->color.red, fore->color.red), mixed(back->color.green, fore->color.green),
                         mixed(back->color.blue, fore->color.blue));
    return true;
}
