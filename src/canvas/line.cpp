/*
 * Draws, measures and hit-tests a polyline with an optional arrowhead at either end. `coords` is a
 * flat list of x, y pairs. While a head exists, the line's end in `coords` is drawn back beneath
 * it, and the head's first point keeps the end as it was given. Whatever reads, replaces or moves
 * the points must therefore treat the ends and heads together. An update renews the heads before
 * taking the box; drawing uses them as they stand, while picking builds any that are absent.
 */
#include "canvas/line.h"

#include "canvas/canvas.h"
#include "canvas/look.h"
#include "canvas/path.h"

static constexpr auto parent_class = object_parent_class<OvCanvasLine, OvCanvasItemClass>;

// The cast is unchecked. It holds because the operations that use it are installed only in the
// line's own class.
static OvCanvasLine *as_line(OvCanvasItem *item)
{
    return static_cast<OvCanvasLine *>(item);
}

// Arrowheads

namespace
{
struct HeadShape {
    double a, b, c;   // as in the properties, in units, c from the line's middle
    double line_part; // the part of the back that the line covers
    double backup;    // how far the line's end is drawn back, so that it is hidden
};
} // namespace

// Builds the head whose tip is the end (x, y) of a line that comes from (from_x, from_y), and draws the end back.
static Arrowhead make_head(const HeadShape &shape, double &x, double &y, double from_x, double from_y)
{
    const double dx = x - from_x, dy = y - from_y, length = std::sqrt(dx * dx + dy * dy);
    // Two coinciding points give no direction. Both factors are then 0, so the head collapses onto
    // the tip and the end stays where it is.
    const double sin = length < 1e-10 ? 0 : dy / length, cos = length < 1e-10 ? 0 : dx / length;
    // With the tip at (10, 0), a line from (0, 0), a = 8, b = 10 and c = 3, the middle of the back
    // is (2, 0) and the barbs are (0, -3) and (0, 3).
    const double middle_x = x - shape.a * cos, middle_y = y - shape.a * sin;
    const double barb_x = x - shape.b * cos + shape.c * sin, barb_y = y - shape.b * sin - shape.c * cos;
    const double other_x = barb_x - 2 * shape.c * sin, other_y = barb_y + 2 * shape.c * cos;
    const auto toward_middle = [&](double barb, double middle) {
        return barb * shape.line_part + middle * (1 - shape.line_part);
    };
    const double inner_x = toward_middle(barb_x, middle_x), inner_y = toward_middle(barb_y, middle_y);
    const double other_inner_x = toward_middle(other_x, middle_x), other_inner_y = toward_middle(other_y, middle_y);
    // Six points in order around the outline, with the tip repeated to close it. The tip must stay
    // first, because restore_end and read_points take the given end from there.
    const Arrowhead head = {x,       y,       barb_x, barb_y, inner_x, inner_y, other_inner_x, other_inner_y,
                            other_x, other_y, x,      y};
    // The head already holds the tip, so the caller's coordinates can be overwritten now.
    x -= shape.backup * cos;
    y -= shape.backup * sin;
    return head;
}

// Gives an end back its place as it was given.
static void restore_end(std::optional<Arrowhead> &head, double *end)
{
    if (head)
        std::copy_n(head->begin(), 2, end);
    head.reset();
}

// Rebuilds both heads from the ends as given. It can run any number of times with the same result,
// and without arrows it only restores the ends.
static void compute_heads(OvCanvasLine *line)
{
    std::vector<double> &coords = line->coords;
    if (coords.empty())
        return;
    double *const first = coords.data(), *const last = first + coords.size() - 2;
    // Without this, each run would draw an end back further: an end at 10 with a backup of 6 would
    // go to 4, then to -2.
    restore_end(line->first_head, first);
    restore_end(line->last_head, last);
    if (!line->first_arrow && !line->last_arrow)
        return;

    const double zoom = line->canvas->pixels_per_unit;
    // With a width in pixels, `shape_a` and `shape_b` count as pixels too: 8 at a zoom of 2
    // becomes 4 units. Heads thus depend on the zoom and must be rebuilt when it changes.
    const double scale = line->width.in_pixels ? 1 / zoom : 1;
    HeadShape shape;
    shape.a = line->shape_a * scale + 0.001;
    shape.b = line->shape_b * scale + 0.001;
    // The added 0.001 keeps c above zero when both `shape_c` and the width are 0; the next step
    // divides by it.
    shape.c = (line->shape_c + line->width.units(zoom) / 2) * scale + 0.001;
    shape.line_part = line->width.amount / 2 / shape.c;
    // Less than the distance to the inner points, so the line ends inside the head. With a = 8, b
    // = 10 and a `line_part` of 0.25, the inner points are 8.5 behind the tip and the end is 5.5
    // behind it.
    shape.backup = shape.line_part * shape.b + shape.a * (1 - shape.line_part) / 2;
    if (line->first_arrow)
        line->first_head = make_head(shape, first[0], first[1], first[2], first[3]);
    if (line->last_arrow)
        line->last_head = make_head(shape, last[0], last[1], last[-2], last[-1]);
}

// Geometry

// No line is thinner than a pixel, wherever it is drawn, measured or hit.
static double line_units(const OvCanvasLine *line)
{
    const double zoom = line->canvas->pixels_per_unit;
    // For example, a width of 0.1 units at a zoom of 4 counts as 0.25, which is one pixel.
    return std::max(line->width.units(zoom), 1 / zoom);
}

static void line_bounds(OvCanvasItem *item, double *x1, double *y1, double *x2, double *y2)
{
    const OvCanvasLine *line = as_line(item);
    const std::vector<double> &coords = line->coords;
    // The results are left untouched for a line without points, so the caller's values remain.
    if (coords.empty())
        return;
    // A margin of the whole width, not half, also covers projecting caps, whose corners reach
    // about 0.71 widths from the end point.
    const double width = line_units(line);
    *x1 = *x2 = coords[0];
    *y1 = *y2 = coords[1];
    coords_widen(coords, x1, y1, x2, y2);
    *x1 -= width;
    *y1 -= width;
    *x2 += width;
    *y2 += width;
    // Pointed corners can reach beyond that margin. Each step looks at three successive points, so
    // four points (8 numbers) give two steps, one for each inner point.
    if (line->join == GDK_JOIN_MITER)
        for (size_t i = 0; i + 6 <= coords.size(); i += 2) {
            double corner[4];
            const double *p = &coords[i];
            if (ov_canvas_get_miter_points(p[0], p[1], p[2], p[3], p[4], p[5], width, &corner[0], &corner[1],
                                           &corner[2], &corner[3]))
                coords_widen(corner, x1, y1, x2, y2);
        }
    // The barbs can stick out sideways, and the tips are no longer in `coords` once the ends are
    // drawn back.
    for (const auto &head : {line->first_head, line->last_head})
        if (head)
            coords_widen(*head, x1, y1, x2, y2);
}

static void line_update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    parent_class()->update(item, i2w_dx, i2w_dy, flags);
    // This must precede the box, since it moves the line's ends and depends on the current zoom.
    compute_heads(as_line(item));
    if (as_line(item)->coords.empty())
        ov_canvas_update_bbox(item, 0, 0, 0, 0);
    else
        canvas_path_update_bbox(item, i2w_dx, i2w_dy);
}

static void line_translate(OvCanvasItem *item, double dx, double dy)
{
    OvCanvasLine *line = as_line(item);
    coords_translate(line->coords, dx, dy);
    // The heads move along because they hold the given ends. Otherwise the next compute_heads
    // would put the ends back at their old place.
    for (auto *head : {&line->first_head, &line->last_head})
        if (*head)
            coords_translate(**head, dx, dy);
}

static void line_draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *)
{
    const OvCanvasLine *line = as_line(item);
    if (line->coords.empty())
        return;
    const int width = line->width.pixels(line->canvas->pixels_per_unit);
    const double shift = paint_line_shift(width);
    // With an arrow, both ends are cut flat, whatever the cap style.
    const GdkCapStyle cap = line->first_arrow || line->last_arrow ? GDK_CAP_BUTT : line->cap;
    canvas_path(cr, line, line->coords, shift, cap == GDK_CAP_BUTT || cap == GDK_CAP_NOT_LAST);
    paint_stroke(cr, line->fill, width, cap, line->join, line->line_style);
    // The heads come after the stroke: cairo_fill paints with the source current in `cr`, and
    // nothing here sets one separately. They share the line's shift so that the two stay aligned.
    for (const auto &head : {line->first_head, line->last_head})
        if (head) {
            canvas_path(cr, line, *head, shift);
            cairo_fill(cr);
        }
}

// The distance to the line as it is drawn: segment by segment, each a polygon whose ends are cut as the joins ask.
static double line_point(OvCanvasItem *item, double x, double y, int, int, OvCanvasItem **actual_item)
{
    OvCanvasLine *line = as_line(item);
    *actual_item = item;
    // New points or a newly set arrow may be waiting for the next update pass, so a pick in
    // between builds the heads here.
    if ((line->first_arrow && !line->first_head) || (line->last_arrow && !line->last_head))
        compute_heads(line);

    if (line->coords.empty())
        return 1e36;

    const double width = line_units(line);
    const bool project = line->cap == GDK_CAP_PROJECTING;
    double best = 1e36;
    const auto round_end = [&](const double *point) {
        best = std::min(best, std::hypot(x - point[0], y - point[1]) - width / 2);
    };
    const auto area = [&](const double *polygon, int num_points) {
        best = std::min(best, ov_canvas_polygon_to_point(polygon, num_points, x, y));
    };

    double corners[10]; // two where the segment begins, two where it ends, the first once more
    const auto close_and_measure = [&] {
        std::copy_n(corners, 2, corners + 8);
        area(corners, 5);
    };
    // The points are passed in reverse so that the cut falls at `from`. The reversal also orders
    // the corners so that begin and end together form a ring that does not cross itself.
    const auto begin = [&](const double *from, const double *to, bool project) {
        ov_canvas_get_butt_points(to[0], to[1], from[0], from[1], width, project, &corners[0], &corners[1], &corners[2],
                                  &corners[3]);
    };
    const auto end = [&](const double *from, const double *to, bool project) {
        ov_canvas_get_butt_points(from[0], from[1], to[0], to[1], width, project, &corners[4], &corners[5], &corners[6],
                                  &corners[7]);
    };

    const double *const first = line->coords.data(), *const last = first + line->coords.size() - 2;
    bool mitered = false; // the last segment ended in a pointed corner
    for (const double *from = first; from < last && best >= 1e-10; from += 2) {
        const double *const to = from + 2;
        if (from == first ? line->cap == GDK_CAP_ROUND : line->join == GDK_JOIN_ROUND)
            round_end(from);

        if (from == first) {
            begin(from, to, project);
        } else if (mitered) {
            // The pointed corner is shared by both segments. Its two points change places because
            // what closed the last polygon now opens the next one.
            std::swap_ranges(corners + 4, corners + 6, corners + 6);
            std::copy_n(corners + 4, 4, corners);
        } else {
            begin(from, to, false);
            // At this moment the first two corners belong to this segment and the other two still
            // to the last one, so the polygon fills the gap at the join. A round join is covered
            // by its disc instead.
            if (line->join != GDK_JOIN_ROUND)
                close_and_measure(); // the wedge between the two segments
        }

        // The test for the last point comes first, because `to[2]` and `to[3]` do not exist there.
        // A corner that yields no miter points is cut flat and gets the wedge in the next step.
        mitered = to != last && line->join == GDK_JOIN_MITER &&
                  ov_canvas_get_miter_points(from[0], from[1], to[0], to[1], to[2], to[3], width, &corners[4],
                                             &corners[5], &corners[6], &corners[7]);
        if (!mitered)
            end(from, to, to == last && project);
        close_and_measure();
    }
    if (line->cap == GDK_CAP_ROUND)
        round_end(last);
    for (const auto &head : {line->first_head, line->last_head})
        if (head)
            area(head->data(), 6);
    return best < 1e-10 ? 0 : best;
}

// Properties

static void write_points(OvCanvasLine *line, const GValue *value)
{
    const auto *points = static_cast<OvCanvasPoints *>(g_value_get_boxed(value));
    line->coords = points ? points->coords : std::vector<double>();
    // The heads are dropped, not restored: restore_end would write the old tips over the new
    // points.
    line->first_head.reset();
    line->last_head.reset();
}

static void read_points(OvCanvasLine *line, GValue *value)
{
    // Works on a copy, so the line keeps its drawn-back ends while the reader gets the points as
    // they were set.
    std::vector<double> given = line->coords;
    if (line->first_head)
        std::copy_n(line->first_head->begin(), 2, given.begin());
    if (line->last_head)
        std::copy_n(line->last_head->begin(), 2, given.end() - 2);
    g_value_take_boxed(value, ov_canvas_points_from(given));
}

template <double OvCanvasLineFields::*length>
static Property<OvCanvasLine> length_property(const char *name)
{
    Property<OvCanvasLine> property = Property<OvCanvasLine>::field<length>(property_double(name));
    // Only the sign is lost: -8 is stored as 8. compute_heads relies on lengths that are not
    // negative.
    property.write = [](OvCanvasLine *line, const GValue *value) {
        line->*length = std::abs(g_value_get_double(value));
    };
    return property;
}

static void line_class_fill(OvCanvasLineClass *klass)
{
    klass->update = line_update;
    klass->draw = line_draw;
    klass->point = line_point;
    klass->translate = line_translate;
    klass->bounds = line_bounds;

    using P = Property<OvCanvasLine>;
    using F = OvCanvasLineFields;
    // For properties that can be set without effect: "smooth" still reads as FALSE and
    // "spline_steps" as 12 after any write.
    const auto ignored = [](OvCanvasLine *, const GValue *) {};
    object_class_properties<OvCanvasLine>(
        klass,
        {{property_boxed("points", ov_canvas_points_get_type()), write_points, read_points},
         P::field<&F::cap>(property_enum("cap_style", gdk_cap_style_get_type(), GDK_CAP_BUTT)),
         P::field<&F::join>(property_enum("join_style", gdk_join_style_get_type(), GDK_JOIN_MITER)),
         P::field<&F::line_style>(property_enum("line_style", gdk_line_style_get_type(), GDK_LINE_SOLID)),
         P::field<&F::first_arrow>(property_boolean("first_arrowhead")),
         P::field<&F::last_arrow>(property_boolean("last_arrowhead")),
         {property_boolean("smooth"), ignored,
          [](OvCanvasLine *, GValue *value) { g_value_set_boolean(value, FALSE); }},
         {property_uint("spline_steps", 12), ignored,
          [](OvCanvasLine *, GValue *value) { g_value_set_uint(value, 12); }},
         length_property<&F::shape_a>("arrow_shape_a"),
         length_property<&F::shape_b>("arrow_shape_b"),
         length_property<&F::shape_c>("arrow_shape_c")},
        item_changed<OvCanvasLine>);
    object_class_properties(klass, brush_properties<OvCanvasLine, &F::fill>("fill"), item_changed<OvCanvasLine>);
    object_class_properties(klass, width_properties<OvCanvasLine, &F::width>(), item_changed<OvCanvasLine>);
}

GType ov_canvas_line_get_type()
{
    // Registration runs once, on the first call; later calls return the same type.
    static const GType type = object_class_register<OvCanvasLine, OvCanvasLineFields, OvCanvasLineClass>(
        "OvCanvasLine", ov_canvas_item_get_type(), line_class_fill);
    return type;
}
