/*
 * Turns brushes, widths and shapes in canvas pixels into cairo calls, and registers the line enums
 * with GLib so that properties can hold them. A colour is kept as one 32-bit number, written by
 * the brush setters and split again when paint_set_source makes it the source, plain or through a
 * stipple. The ellipse functions only lay a path for the caller to paint, while paint_stroke and
 * the rectangle functions paint at once. Rectangles use whatever source is current, so it has to
 * be set before them.
 */
#include "canvas/paint.h"

#include <numbers>

// GLib keeps the pointer to the values and doesn't copy them, so the callers' arrays are static.
// The empty entry at the end of each tells GLib where to stop.
template <size_t count>
static GType register_enum(const char *name, const GEnumValue (&values)[count])
{
    return g_enum_register_static(name, values);
}

GType gdk_cap_style_get_type()
{
    static const GEnumValue values[] = {{GDK_CAP_NOT_LAST, "GDK_CAP_NOT_LAST", "not-last"},
                                        {GDK_CAP_BUTT, "GDK_CAP_BUTT", "butt"},
                                        {GDK_CAP_ROUND, "GDK_CAP_ROUND", "round"},
                                        {GDK_CAP_PROJECTING, "GDK_CAP_PROJECTING", "projecting"},
                                        {}};
    // A type name can be registered only once in a process; the static runs this on the first call
    // alone, and later calls return the same type.
    static const GType type = register_enum("GdkCapStyle", values);
    return type;
}

GType gdk_join_style_get_type()
{
    static const GEnumValue values[] = {{GDK_JOIN_MITER, "GDK_JOIN_MITER", "miter"},
                                        {GDK_JOIN_ROUND, "GDK_JOIN_ROUND", "round"},
                                        {GDK_JOIN_BEVEL, "GDK_JOIN_BEVEL", "bevel"},
                                        {}};
    static const GType type = register_enum("GdkJoinStyle", values);
    return type;
}

GType gdk_line_style_get_type()
{
    static const GEnumValue values[] = {{GDK_LINE_SOLID, "GDK_LINE_SOLID", "solid"},
                                        {GDK_LINE_ON_OFF_DASH, "GDK_LINE_ON_OFF_DASH", "on-off-dash"},
                                        {GDK_LINE_DOUBLE_DASH, "GDK_LINE_DOUBLE_DASH", "double-dash"},
                                        {}};
    static const GType type = register_enum("GdkLineStyle", values);
    return type;
}

cairo_surface_t *paint_stipple_new(const unsigned char *bits, int width, int height)
{
    cairo_surface_t *stipple = cairo_image_surface_create(CAIRO_FORMAT_A8, width, height);
    unsigned char *pixels = cairo_image_surface_get_data(stipple);
    // Rows of bits are packed to whole bytes, so a width of 10 takes 2 of them, while cairo's rows
    // may be padded further: each side needs its own step.
    const int bytes = (width + 7) / 8, stride = cairo_image_surface_get_stride(stipple);
    // Pixel x is bit x % 8 of byte x / 8 in its row: for x = 10 that is bit 2 of the second byte.
    // A set bit becomes full coverage, 255.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            pixels[y * stride + x] = bits[y * bytes + x / 8] >> x % 8 & 1 ? 255 : 0;
    // Cairo has to be told that its pixels were written directly, or it may go on using what it
    // knew of them before.
    cairo_surface_mark_dirty(stipple);
    return stipple;
}

bool brush_set_gdk(Brush &brush, const GdkColor *color)
{
    const GdkColor black = {}, &used = color ? *color : black;
    // GDK's channels have 16 bits, of which the upper 8 are kept: 0x80FF becomes 0x80. The alpha
    // is always opaque.
    brush.rgba = guint32(used.red >> 8) << 24 | guint32(used.green >> 8) << 16 | guint32(used.blue >> 8) << 8 | 0xFF;
    return color;
}

bool brush_set_name(Brush &brush, const char *name)
{
    GdkColor color;
    // `color` is uninitialised until the parse succeeds, so it is passed on only then; a null name
    // is never parsed.
    return brush_set_gdk(brush, name && gdk_color_parse(name, &color) ? &color : nullptr);
}

GdkColor brush_get_gdk(const Brush &brush)
{
    // Multiplying by 257 repeats the byte, 0x80 to 0x8080 and 0xFF to 0xFFFF, so full stays full
    // and brush_set_gdk gets the same byte back.
    const auto part = [&](int shift) { return guint16((brush.rgba >> shift & 0xFF) * 257); };
    return {brush.rgba >> 8, part(24), part(16), part(8)};
}

static void set_colour(cairo_t *cr, guint32 rgba)
{
    cairo_set_source_rgb(cr, (rgba >> 24) / 255.0, (rgba >> 16 & 0xFF) / 255.0, (rgba >> 8 & 0xFF) / 255.0);
}

void paint_set_source(cairo_t *cr, const Brush &brush)
{
    // This plain colour stays the source when there is no stipple.
    set_colour(cr, brush.rgba);
    if (!brush.stipple)
        return;

    // One tile in the colour. Far down a sheet, its distance from pixel (0, 0) is more than cairo can count: it is laid
    // from the tile that the clip begins in.
    const int width = cairo_image_surface_get_width(brush.stipple.get());
    const int height = cairo_image_surface_get_height(brush.stipple.get());
    OwnedSurface tile(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height));
    Owned<cairo_t, cairo_destroy> on_tile(cairo_create(tile.get()));
    set_colour(on_tile.get(), brush.rgba);
    // The colour lands only where the stipple is set. The rest of the tile stays transparent, so
    // what was painted earlier shows through the gaps.
    cairo_mask_surface(on_tile.get(), brush.stipple.get(), 0, 0);
    double left, top;
    cairo_clip_extents(cr, &left, &top, nullptr, nullptr);
    // The origin is a whole number of tiles from 0, which keeps the pattern in step across
    // separate draws: with a clip from 1003 and a width of 8 it is 125 * 8 = 1000. The source
    // holds its own reference, so the tile may be released on return.
    cairo_set_source_surface(cr, tile.get(), std::floor(left / width) * width, std::floor(top / height) * height);
    cairo_pattern_set_extend(cairo_get_source(cr), CAIRO_EXTEND_REPEAT);
    cairo_pattern_set_filter(cairo_get_source(cr), CAIRO_FILTER_NEAREST);
}

// The part of an ellipse that is painted, pixel by pixel from the top: down on the right, up on the left.
static void tall_ellipse_path(cairo_t *cr, double x1, double y1, double x2, double y2)
{
    double top, bottom;
    cairo_clip_extents(cr, nullptr, &top, nullptr, &bottom);
    const double centre_x = (x1 + x2) / 2, centre_y = (y1 + y2) / 2, half = (y2 - y1) / 2;
    // Rows are limited to the clip and 100 pixels around it, which bounds the number of points and
    // keeps the flat cuts across the ellipse out of view.
    const double first = std::max(y1, std::floor(top) - 100), last = std::min(y2, std::ceil(bottom) + 100);
    // Half the ellipse's width at a row. If it is 200 wide, a row 0.6 of the way from the centre
    // to the top gives 100 * sqrt(1 - 0.36) = 80. Rounding could take the difference just below 0
    // at the tips, where the root would not be a number; hence the maximum.
    const auto reach = [&](double y) {
        const double part = (y - centre_y) / half;
        return (x2 - x1) / 2 * std::sqrt(std::max(0.0, 1 - part * part));
    };
    cairo_new_path(cr);
    for (double y = first; y <= last; y++)
        cairo_line_to(cr, centre_x + reach(y), y);
    for (double y = last; y >= first; y--)
        cairo_line_to(cr, centre_x - reach(y), y);
    cairo_close_path(cr);
}

void paint_ellipse_path(cairo_t *cr, int x1, int y1, int x2, int y2, double shift)
{
    // Converting first keeps the subtraction from overflowing an int.
    if (double(y2) - y1 > 1e6) // more than cairo can count
        return tall_ellipse_path(cr, x1 + shift, y1 + shift, x2 + shift, y2 + shift);
    // A unit circle is scaled to the box. The path survives the restore but the scale doesn't, so
    // a later stroke has the same width all round.
    cairo_save(cr);
    cairo_translate(cr, (x1 + x2) / 2.0 + shift, (y1 + y2) / 2.0 + shift);
    const double least = 0.01; // a scale of 0 would end all drawing
    cairo_scale(cr, std::max(least, (x2 - x1) / 2.0), std::max(least, (y2 - y1) / 2.0));
    cairo_new_path(cr);
    cairo_arc(cr, 0, 0, 1, 0, 2 * std::numbers::pi);
    cairo_close_path(cr);
    cairo_restore(cr);
}

void paint_stroke(cairo_t *cr, const Brush &brush, int width, GdkCapStyle cap, GdkJoinStyle join, GdkLineStyle style)
{
    cairo_set_line_width(cr, width);
    cairo_set_line_cap(cr, cap == GDK_CAP_ROUND        ? CAIRO_LINE_CAP_ROUND
                           : cap == GDK_CAP_PROJECTING ? CAIRO_LINE_CAP_SQUARE
                                                       : CAIRO_LINE_CAP_BUTT);
    cairo_set_line_join(cr, join == GDK_JOIN_ROUND   ? CAIRO_LINE_JOIN_ROUND
                            : join == GDK_JOIN_BEVEL ? CAIRO_LINE_JOIN_BEVEL
                                                     : CAIRO_LINE_JOIN_MITER);
    // Black goes along the path first, which is preserved for the second stroke; the dashes in the
    // brush's own colour then cover parts of it and leave the gaps black.
    if (style == GDK_LINE_DOUBLE_DASH) {
        cairo_set_source_rgb(cr, 0, 0, 0);
        cairo_stroke_preserve(cr);
    }
    // Lengths count in line widths: {3, 1} at a width of 2 becomes 6 and 2 pixels. A style other
    // than solid replaces them by a single 4, which cairo reads as 4 on and 4 off. An empty list
    // turns dashing off.
    std::vector<double> dashes = brush.dashes;
    for (double &length : dashes)
        length *= width;
    if (style != GDK_LINE_SOLID)
        dashes = {4};
    cairo_set_dash(cr, dashes.data(), int(dashes.size()), 0);
    paint_set_source(cr, brush);
    cairo_stroke(cr);
}

void paint_rectangle(cairo_t *cr, int x1, int y1, int x2, int y2)
{
    // With the longer side as thickness the inner rectangle comes out empty and nothing is left
    // open: 10 by 4 gives a thickness of 10.
    paint_frame(cr, x1, y1, x2, y2, std::max(x2 - x1, y2 - y1));
}

void paint_frame(cairo_t *cr, int x1, int y1, int x2, int y2, int thickness)
{
    // Edges far outside what is painted come nearer: cairo can't count as many pixels as a sheet is high.
    double left, top, right, bottom;
    cairo_clip_extents(cr, &left, &top, &right, &bottom);
    // Edges stop one pixel outside the clip, where moving them can't be seen. An empty rectangle
    // adds nothing to the path.
    const auto rectangle = [&](double x1, double y1, double x2, double y2) {
        x1 = std::clamp(x1, left - 1, right + 1);
        x2 = std::clamp(x2, left - 1, right + 1);
        y1 = std::clamp(y1, top - 1, bottom + 1);
        y2 = std::clamp(y2, top - 1, bottom + 1);
        if (x1 < x2 && y1 < y2)
            cairo_rectangle(cr, x1, y1, x2 - x1, y2 - y1);
    };
    rectangle(x1, y1, x2, y2);
    rectangle(double(x1) + thickness, double(y1) + thickness, double(x2) - thickness, double(y2) - thickness);
    // Even-odd leaves the area inside both rectangles unpainted. If the clip lies wholly in the
    // opening, both are cut to the same rectangle and nothing is painted.
    cairo_set_fill_rule(cr, CAIRO_FILL_RULE_EVEN_ODD);
    cairo_fill(cr);
}

void item_debug_cross(cairo_t *cr, int x1, int y1, int x2, int y2)
{
    cairo_move_to(cr, x1, y1);
    cairo_line_to(cr, x2, y2);
    cairo_move_to(cr, x1, y2);
    cairo_line_to(cr, x2, y1);
    cairo_stroke(cr);
}
