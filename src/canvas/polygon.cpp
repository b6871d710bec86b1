/*
 * Keeps a closed polygon as a flat list of x and y values and turns it into bounds, a painted path
 * and a distance for the pointer. write_points closes the ring on the way in, so the other
 * functions can take coords to be either empty or ending where it starts. The outline is centred
 * on the edge, which is why half its width is added to the bounds and taken off the distance.
 */
#include "canvas/polygon.h"

#include "canvas/canvas.h"
#include "canvas/look.h"
#include "canvas/path.h"

static constexpr auto parent_class = object_parent_class<OvCanvasPolygon, OvCanvasItemClass>;

static OvCanvasPolygon *as_polygon(OvCanvasItem *item)
{
    return static_cast<OvCanvasPolygon *>(item);
}

// A width given in pixels covers fewer units as the zoom grows, so it is worked out at each call
// rather than kept.
static double outline_units(const OvCanvasPolygon *polygon)
{
    return polygon->width.units(polygon->canvas->pixels_per_unit);
}

static void polygon_bounds(OvCanvasItem *item, double *x1, double *y1, double *x2, double *y2)
{
    const OvCanvasPolygon *polygon = as_polygon(item);
    // Without points the four results stay as the caller left them.
    if (polygon->coords.empty())
        return;
    // The box starts at the first point, not at zero, which would pull the origin into it. The
    // points (10,10), (20,10) and (20,30) with a width of 2 give 9, 9, 21, 31.
    const double half = outline_units(polygon) / 2;
    *x1 = *x2 = polygon->coords[0];
    *y1 = *y2 = polygon->coords[1];
    coords_widen(polygon->coords, x1, y1, x2, y2);
    *x1 -= half;
    *y1 -= half;
    *x2 += half;
    *y2 += half;
}

static void polygon_update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    parent_class()->update(item, i2w_dx, i2w_dy, flags);
    if (as_polygon(item)->coords.empty())
        ov_canvas_update_bbox(item, 0, 0, 0, 0);
    else
        canvas_path_update_bbox(item, i2w_dx, i2w_dy);
}

static void polygon_draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *)
{
    const OvCanvasPolygon *polygon = as_polygon(item);
    if (polygon->coords.empty())
        return;
    const int width = polygon->width.pixels(polygon->canvas->pixels_per_unit);
    canvas_path(cr, polygon, polygon->coords, polygon->outline.set ? paint_line_shift(width) : 0);
    cairo_close_path(cr);
    if (polygon->fill.set) {
        paint_set_source(cr, polygon->fill);
        // Where the polygon crosses itself, areas enclosed twice stay unpainted, such as the
        // middle of a five-pointed star drawn in one line.
        cairo_set_fill_rule(cr, CAIRO_FILL_RULE_EVEN_ODD);
        // Preserving keeps the path for the stroke below, which comes second so that the outline
        // covers the edge of the fill.
        cairo_fill_preserve(cr);
    }
    if (polygon->outline.set)
        paint_stroke(cr, polygon->outline, width, GDK_CAP_ROUND, GDK_JOIN_ROUND);
}

static double polygon_point(OvCanvasItem *item, double x, double y, int, int, OvCanvasItem **actual_item)
{
    const OvCanvasPolygon *polygon = as_polygon(item);
    *actual_item = item;
    const double distance = ov_canvas_polygon_to_point(polygon->coords.data(), int(polygon->coords.size() / 2), x, y);
    // With a width of 4, a point 5 units from the edge is 3 from the outline, and one 1 unit away
    // is on it.
    return polygon->outline.set ? std::max(0.0, distance - outline_units(polygon) / 2) : distance;
}

static void write_points(OvCanvasPolygon *polygon, const GValue *value)
{
    std::vector<double> &coords = polygon->coords;
    coords.clear();
    const auto *points = static_cast<OvCanvasPoints *>(g_value_get_boxed(value));
    if (!points)
        return;
    // The boxed value is only borrowed from the GValue, so its numbers are copied. The first point
    // is read straight after, so points that aren't null must hold at least one.
    coords = points->coords;
    const double x = coords[0], y = coords[1];
    // The comparison is exact. (0,0), (4,0), (4,3) gets another (0,0) and ends up as eight
    // numbers; a ring that is already closed is left alone.
    if (coords.end()[-2] != x || coords.end()[-1] != y)
        coords.insert(coords.end(), {x, y});
}

static void read_points(OvCanvasPolygon *polygon, GValue *value)
{
    // The GValue takes over the points made here and frees them.
    g_value_take_boxed(value, ov_canvas_points_from(polygon->coords));
}

static void polygon_class_fill(OvCanvasPolygonClass *klass)
{
    klass->update = polygon_update;
    klass->draw = polygon_draw;
    klass->point = polygon_point;
    klass->translate = [](OvCanvasItem *item, double dx, double dy) {
        coords_translate(as_polygon(item)->coords, dx, dy);
    };
    klass->bounds = polygon_bounds;
    using F = OvCanvasPolygonFields;
    object_class_properties<OvCanvasPolygon>(
        klass, {{property_boxed("points", ov_canvas_points_get_type()), write_points, read_points}},
        item_changed<OvCanvasPolygon>);
    object_class_properties(klass, brush_properties<OvCanvasPolygon, &F::fill>("fill"), item_changed<OvCanvasPolygon>);
    object_class_properties(klass, brush_properties<OvCanvasPolygon, &F::outline>("outline"),
                            item_changed<OvCanvasPolygon>);
    object_class_properties(klass, width_properties<OvCanvasPolygon, &F::width>(), item_changed<OvCanvasPolygon>);
}

GType ov_canvas_polygon_get_type()
{
    static const GType type = object_class_register<OvCanvasPolygon, OvCanvasPolygonFields, OvCanvasPolygonClass>(
        "OvCanvasPolygon", ov_canvas_item_get_type(), polygon_class_fill);
    return type;
}
