/*
 * Draws chart markers as small pictures from a static table of shapes, whose lines lie in a square
 * from -1 to 1. The setters drop the cached picture when a value really changes, and
 * ov_marker_get_pixbuf draws it again when it is missing or the scale differs. The variant with a
 * size of its own goes through the same drawing function, which fills first and strokes the
 * outline on top. The table also supplies the names for files and the entries of the swatch list.
 */
#include "office/marker.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>
#include <numbers>

static OvMarkerPath closed(std::vector<std::pair<double, double>> points)
{
    return {{std::move(points), true}};
}

static OvMarkerPath circle()
{
    std::vector<std::pair<double, double>> points;
    for (int degrees = 0; degrees < 360; degrees += 10) {
        const double angle = degrees * std::numbers::pi / 180;
        // 36 points, ten degrees apart. Rounding to thousandths turns the tiny remainder of the
        // cosine of 90 degrees, about 6e-17, into a plain 0, so that the extremes lie on the axes.
        points.emplace_back(std::round(std::cos(angle) * 1000) / 1000, std::round(std::sin(angle) * 1000) / 1000);
    }
    return closed(std::move(points));
}

namespace
{
// One row of the table. The outline is also what gets filled, except for the shapes made of open
// strokes; see ov_marker_get_paths.
struct Shape {
    OvMarkerShape shape;
    const char *name;
    const char *label;
    OvMarkerPath outline;
};
} // namespace

// In the order in which they are offered.
static const Shape shapes[] = {
    {OV_MARKER_NONE, "none", N_("none"), {}},
    {OV_MARKER_TRIANGLE_UP, "triangle-up", N_("triangle up"), closed({{0, -1}, {1, 1}, {-1, 1}})},
    {OV_MARKER_BUTTERFLY, "butterfly", N_("butterfly"), closed({{-1, -1}, {-1, 1}, {0, 0}, {1, 1}, {1, -1}, {0, 0}})},
    {OV_MARKER_TRIANGLE_LEFT, "triangle-left", N_("triangle left"), closed({{1, -1}, {-1, 0}, {1, 1}})},
    {OV_MARKER_DIAMOND, "diamond", N_("diamond"), closed({{0, -1}, {1, 0}, {0, 1}, {-1, 0}})},
    {OV_MARKER_TRIANGLE_RIGHT, "triangle-right", N_("triangle right"), closed({{-1, -1}, {1, 0}, {-1, 1}})},
    {OV_MARKER_BAR, "bar", N_("bar"), closed({{-1, -0.2}, {1, -0.2}, {1, 0.2}, {-1, 0.2}})},
    {OV_MARKER_TRIANGLE_DOWN, "triangle-down", N_("triangle down"), closed({{-1, -1}, {1, -1}, {0, 1}})},
    {OV_MARKER_HOURGLASS, "hourglass", N_("hourglass"), closed({{-1, -1}, {1, -1}, {0, 0}, {1, 1}, {-1, 1}, {0, 0}})},
    {OV_MARKER_HALF_BAR, "half-bar", N_("half bar"), closed({{0, -0.2}, {1, -0.2}, {1, 0.2}, {0, 0.2}})},
    {OV_MARKER_SQUARE, "square", N_("square"), closed({{-1, -1}, {-1, 1}, {1, 1}, {1, -1}})},
    {OV_MARKER_CIRCLE, "circle", N_("circle"), circle()},
    {OV_MARKER_X, "x", N_("x"), {{{{1, 1}, {-1, -1}}, false}, {{{1, -1}, {-1, 1}}, false}}},
    {OV_MARKER_CROSS, "cross", N_("cross"), {{{{1, 0}, {-1, 0}}, false}, {{{0, 1}, {0, -1}}, false}}},
    {OV_MARKER_ASTERISK,
     "asterisk",
     N_("asterisk"),
     {{{{0.7, 0.7}, {-0.7, -0.7}}, false},
      {{{0.7, -0.7}, {-0.7, 0.7}}, false},
      {{{1, 0}, {-1, 0}}, false},
      {{{0, 1}, {0, -1}}, false}}},
};

// The table is in the order of display, not of the enum, so a shape has to be searched for. The
// search must succeed, so each new enum value below OV_MARKER_MAX needs a row.
static const Shape &shape_of(OvMarkerShape shape)
{
    return *std::ranges::find(shapes, shape, &Shape::shape);
}

static bool is_shape(int shape)
{
    return 0 <= shape && shape < OV_MARKER_MAX;
}

// The outline is a tenth of the marker's size wide.
static const double outline_width = 0.1;

GType ov_marker_get_type()
{
    static const GType type =
        object_class_register<OvMarker, OvMarkerFields, OvMarkerClass>("OvMarker", G_TYPE_OBJECT, nullptr);
    return type;
}

OvMarker *ov_marker_new()
{
    return static_cast<OvMarker *>(g_object_new(ov_marker_get_type(), nullptr));
}

OvMarker *ov_marker_dup(const OvMarker *src)
{
    OvMarker *marker = ov_marker_new();
    ov_marker_assign(marker, src);
    return marker;
}

void ov_marker_assign(OvMarker *dst, const OvMarker *src)
{
    g_return_if_fail(IS_OV_MARKER(src));
    g_return_if_fail(IS_OV_MARKER(dst));
    // Copies only the marker's own fields; the GObject part, with its type and reference count,
    // stays as it is. The cached picture comes along with the scale it was drawn at, so it still
    // fits.
    static_cast<OvMarkerFields &>(*dst) = *src;
}

OvMarkerShape ov_marker_get_shape(const OvMarker *marker)
{
    g_return_val_if_fail(IS_OV_MARKER(marker), OV_MARKER_NONE);
    return marker->shape;
}

OvColor ov_marker_get_outline_color(const OvMarker *marker)
{
    g_return_val_if_fail(IS_OV_MARKER(marker), 0);
    return marker->outline_color;
}

OvColor ov_marker_get_fill_color(const OvMarker *marker)
{
    g_return_val_if_fail(IS_OV_MARKER(marker), 0);
    return marker->fill_color;
}

int ov_marker_get_size(const OvMarker *marker)
{
    g_return_val_if_fail(IS_OV_MARKER(marker), 0);
    return marker->size;
}

double ov_marker_get_outline_width(const OvMarker *marker)
{
    g_return_val_if_fail(IS_OV_MARKER(marker), 0);
    return marker->size * outline_width;
}

template <class T>
static void change(OvMarker *marker, T &field, T value)
{
    // std::exchange stores the new value and yields the old one, so setting the same value again
    // keeps the picture.
    if (std::exchange(field, value) != value)
        marker->pixbuf = {};
}

void ov_marker_set_shape(OvMarker *marker, OvMarkerShape shape)
{
    g_return_if_fail(IS_OV_MARKER(marker));
    g_return_if_fail(is_shape(shape));
    change(marker, marker->shape, shape);
}

void ov_marker_set_outline_color(OvMarker *marker, OvColor color)
{
    g_return_if_fail(IS_OV_MARKER(marker));
    change(marker, marker->outline_color, color);
}

void ov_marker_set_fill_color(OvMarker *marker, OvColor color)
{
    g_return_if_fail(IS_OV_MARKER(marker));
    change(marker, marker->fill_color, color);
}

void ov_marker_set_size(OvMarker *marker, int size)
{
    g_return_if_fail(IS_OV_MARKER(marker));
    g_return_if_fail(size >= 0);
    change(marker, marker->size, size);
}

const char *ov_marker_shape_as_str(OvMarkerShape shape)
{
    // "pattern" names no row, so reading it back gives none.
    return is_shape(shape) ? shape_of(shape).name : "pattern";
}

OvMarkerShape ov_marker_shape_from_str(const char *name)
{
    g_return_val_if_fail(name != nullptr, OV_MARKER_NONE);
    for (const Shape &shape : shapes)
        if (g_ascii_strcasecmp(shape.name, name) == 0)
            return shape.shape;
    return OV_MARKER_NONE;
}

OvMarkerPaths ov_marker_get_paths(const OvMarker *marker)
{
    const OvMarkerShape shape = ov_marker_get_shape(marker);
    // These three consist of open lines with no inside to fill, so a shape behind them takes the
    // fill colour.
    const bool strokes = shape == OV_MARKER_X || shape == OV_MARKER_CROSS || shape == OV_MARKER_ASTERISK;
    // On a square of their own colour nobody would see them.
    const OvMarkerShape behind = marker->fill_color == marker->outline_color ? OV_MARKER_NONE : OV_MARKER_SQUARE;
    return {&shape_of(shape).outline, &shape_of(strokes ? behind : shape).outline};
}

void ov_marker_path_trace(const OvMarkerPath &path, cairo_t *cr)
{
    for (const OvMarkerLine &line : path) {
        // Leaves no current point, so the first cairo_line_to only moves there. Otherwise a stroke
        // would join this line to the end of the one before.
        cairo_new_sub_path(cr);
        for (const auto &[x, y] : line.points)
            cairo_line_to(cr, x, y);
        if (line.closed)
            cairo_close_path(cr);
    }
}

static GdkPixbuf *picture(const OvMarker *marker, int size)
{
    const double pixels = std::rint(marker->scale * size);
    // Written as a negation so that a NaN scale ends here too.
    if (!(pixels > 0) || marker->shape == OV_MARKER_NONE)
        return nullptr;
    // Half of the outline's width lies outside the shape, so each side gets that much room,
    // rounded up. Size 15 at scale 1: the outline is 1.5 wide, the margin is ceil(0.75) = 1 and
    // the side 15 + 2 + 1 = 18, with the centre at 1 + 7.5 + 0.5 = 9.
    const double margin = std::ceil(pixels * outline_width * 0.5);
    const double side = pixels + 2 * margin + 1;
    if (side > G_MAXINT16) // cairo's limit
        return nullptr;
    return ov_picture_new(int(side), int(side), [&](cairo_t *cr) {
        const auto trace = [&](const OvMarkerPath &path) {
            // The path is built in the scaled square but survives the restore, since it isn't part
            // of cairo's saved state. The line width set further down is thus in pixels, not in
            // units of the shape.
            cairo_save(cr);
            cairo_translate(cr, margin + pixels / 2 + 0.5, margin + pixels / 2 + 0.5);
            cairo_scale(cr, pixels / 2, pixels / 2);
            ov_marker_path_trace(path, cr);
            cairo_restore(cr);
        };
        const OvMarkerPaths paths = ov_marker_get_paths(marker);
        trace(*paths.fill);
        ov_color_set_source(marker->fill_color, cr);
        cairo_fill(cr);
        trace(*paths.outline);
        ov_color_set_source(marker->outline_color, cr);
        cairo_set_line_width(cr, pixels * outline_width);
        cairo_set_line_cap(cr, CAIRO_LINE_CAP_SQUARE);
        cairo_set_miter_limit(cr, 4);
        cairo_stroke(cr);
    });
}

GdkPixbuf *ov_marker_get_pixbuf(OvMarker *marker, double scale)
{
    g_return_val_if_fail(IS_OV_MARKER(marker), nullptr);
    if (!marker->pixbuf || marker->scale != scale) {
        marker->scale = scale;
        marker->pixbuf = Ref(picture(marker, marker->size));
    }
    return marker->pixbuf.get();
}

GdkPixbuf *ov_marker_get_pixbuf_with_size(const OvMarker *marker, int size)
{
    g_return_val_if_fail(IS_OV_MARKER(marker), nullptr);
    // Neither uses nor changes the cached picture; only the scale is shared with it.
    return picture(marker, size);
}

// What stands for no marker: a circle, struck through.
static void draw_none(cairo_t *cr)
{
    // The strike reaches 7 from the middle along the diagonal, hence 7 / sqrt(2) on each axis.
    constexpr double middle = 9, radius = 5, reach = 7 / std::numbers::sqrt2;
    cairo_arc(cr, middle, middle, radius, 0, 2 * std::numbers::pi);
    cairo_new_sub_path(cr);
    cairo_move_to(cr, middle - reach, middle + reach);
    cairo_line_to(cr, middle + reach, middle - reach);
    ov_color_set_source(0x888888ff, cr); // seen in every theme
    cairo_set_line_width(cr, 1);
    cairo_stroke(cr);
}

OvSwatchList ov_marker_swatches(OvColor outline, OvColor fill, OvMarkerShape automatic, int scale)
{
    g_return_val_if_fail(is_shape(automatic), OvSwatchList{});
    const Ref<OvMarker> marker(ov_marker_new());
    ov_marker_set_size(marker.get(), 15);
    ov_marker_set_outline_color(marker.get(), outline);
    ov_marker_set_fill_color(marker.get(), fill);
    // One marker serves for all swatches. Each picture is shared, because the next change of shape
    // drops the marker's own reference. A shape without a picture gets the struck circle, drawn on
    // 18 by 18 like a marker of size 15 at scale 1.
    const auto shown = [&](OvMarkerShape shape) {
        ov_marker_set_shape(marker.get(), shape);
        GdkPixbuf *pixbuf = ov_marker_get_pixbuf(marker.get(), scale);
        return pixbuf ? Ref<GdkPixbuf>::share(pixbuf) : Ref(ov_picture_new(18, 18, draw_none, scale));
    };
    OvSwatchList list{4, {}};
    for (const Shape &shape : shapes)
        list.swatches.push_back({shown(shape.shape), shape.shape, _(shape.label)});
    // The automatic entry carries its shape negated: -2 when it stands for the diamond, whose own
    // entry has 2.
    list.swatches.push_back({shown(automatic), -automatic, ov_automatic_label(_(shape_of(automatic).label))});
    return list;
}
