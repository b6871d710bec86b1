/*
 * Handles rectangles and ellipses that lie between two opposite corners, on an abstract base that
 * gives them their properties, translation and bounds. The corners stay as they were set and are
 * put in order whenever box_of reads them; pixels_of takes that box on to canvas pixels for
 * updating and drawing, while the pointer's distance is worked out in units. A rectangle remembers
 * the pixels of its last update, so that the next one asks to repaint only the difference. An
 * ellipse passes its whole box to ov_canvas_update_bbox instead.
 */
#include "canvas/shape.h"

#include "canvas/canvas.h"
#include "canvas/look.h"

static constexpr auto parent_class = object_parent_class<OvCanvasRE, OvCanvasItemClass>; // it has no update itself

using Region = Owned<cairo_region_t, cairo_region_destroy>;

namespace
{
// Holds doubles for the item's or the world's coordinates and ints for canvas pixels. Whether x2
// and y2 are still inside or just past the end depends on the function that made it.
template <class T>
struct Box {
    T x1, y1, x2, y2;
};
} // namespace

// In the item's coordinates, with the corners in order, and larger by `margin` on every side.
static Box<double> box_of(const OvCanvasRE *re, double margin = 0)
{
    // Corners at 30 and 10 with a margin of 2 give 8 and 32. The fields themselves are not
    // swapped, so "x1" reads back as it was written.
    const auto [x1, x2] = std::minmax(re->corner_x1, re->corner_x2);
    const auto [y1, y2] = std::minmax(re->corner_y1, re->corner_y2);
    return {x1 - margin, y1 - margin, x2 + margin, y2 + margin};
}

static Box<int> pixels_of(const OvCanvasRE *re, double margin = 0)
{
    // The margin is added in units, before the zoom is applied, so it grows on the screen along
    // with the shape. The conversion to world coordinates then overwrites each corner in place.
    Box<double> box = box_of(re, margin);
    ov_canvas_item_i2w(re, &box.x1, &box.y1);
    ov_canvas_item_i2w(re, &box.x2, &box.y2);
    Box<int> pixels;
    ov_canvas_w2c(re->canvas, box.x1, box.y1, &pixels.x1, &pixels.y1);
    ov_canvas_w2c(re->canvas, box.x2, box.y2, &pixels.x2, &pixels.y2);
    return pixels;
}

static double outline_units(const OvCanvasRE *re)
{
    return re->width.units(re->canvas->pixels_per_unit);
}

// What both have in common

static void re_translate(OvCanvasItem *item, double dx, double dy)
{
    auto *re = static_cast<OvCanvasRE *>(item);
    // Both corners move by the same amount, which keeps the size and also which of them is the
    // smaller.
    re->corner_x1 += dx;
    re->corner_x2 += dx;
    re->corner_y1 += dy;
    re->corner_y2 += dy;
}

static void re_bounds(OvCanvasItem *item, double *x1, double *y1, double *x2, double *y2)
{
    auto *re = static_cast<OvCanvasRE *>(item);
    // Half of the outline lies outside the edge: sides at 10 and 20 with a width of 2 give 9 and
    // 21.
    const Box<double> box = box_of(re, outline_units(re) / 2);
    *x1 = box.x1;
    *y1 = box.y1;
    *x2 = box.x2;
    *y2 = box.y2;
}

static void re_class_fill(OvCanvasREClass *klass)
{
    klass->translate = re_translate;
    klass->bounds = re_bounds;
    using P = Property<OvCanvasRE>;
    using F = OvCanvasREFields;
    object_class_properties<OvCanvasRE>(
        klass,
        {P::field<&F::corner_x1>(property_double("x1")), P::field<&F::corner_y1>(property_double("y1")),
         P::field<&F::corner_x2>(property_double("x2")), P::field<&F::corner_y2>(property_double("y2"))},
        item_changed<OvCanvasRE>);
    object_class_properties(klass, brush_properties<OvCanvasRE, &F::fill>("fill"), item_changed<OvCanvasRE>);
    object_class_properties(klass, brush_properties<OvCanvasRE, &F::outline>("outline"), item_changed<OvCanvasRE>);
    object_class_properties(klass, width_properties<OvCanvasRE, &F::width>(), item_changed<OvCanvasRE>);
}

GType ov_canvas_re_get_type()
{
    // Being abstract, the type can't be instantiated. The rectangle and the ellipse name it as
    // their parent and so start with its translate and bounds.
    static const GType type = object_class_register<OvCanvasRE, OvCanvasREFields, OvCanvasREClass>(
        "OvCanvasRE", ov_canvas_item_get_type(), re_class_fill, nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

// The rectangle

// Both corners' pixels belong to it.
static Region filled_pixels(const Box<int> &box)
{
    // A box from 10 to 14 is 5 pixels wide, hence the 1 that is added.
    const GdkRectangle area = {box.x1, box.y1, box.x2 - box.x1 + 1, box.y2 - box.y1 + 1};
    return Region(cairo_region_create_rectangle(&area));
}

// The outer edge of an outline that runs through the corners' pixels.
static Box<int> outer_edge(const Box<int> &box, int thickness)
{
    // The left and top results are the first pixels covered, the right and bottom ones are just
    // past the last. For sides at 10 and 20 and a thickness of 3 this gives 9 and 22: pixels 9 to
    // 11 and 19 to 21, centred on the corners. An odd thickness needs the larger half after, as
    // the corner's own pixel counts too.
    const int before = thickness / 2, after = (thickness + 1) / 2;
    return {box.x1 - before, box.y1 - before, box.x2 + after, box.y2 + after};
}

static Region frame_pixels(const Box<int> &outer, int thickness)
{
    const int width = outer.x2 - outer.x1, height = outer.y2 - outer.y1;
    const GdkRectangle whole = {outer.x1, outer.y1, width, height};
    // An outline thicker than half the box leaves no inside: a width of 10 and a thickness of 6
    // would give -2, so 0 is used and the whole area stays. With a thickness of 0 the inside
    // equals the whole, and the frame is empty.
    const GdkRectangle inside = {outer.x1 + thickness, outer.y1 + thickness, std::max(0, width - 2 * thickness),
                                 std::max(0, height - 2 * thickness)};
    Region frame(cairo_region_create_rectangle(&whole));
    cairo_region_subtract_rectangle(frame.get(), &inside);
    return frame;
}

// Takes the new area for the old one, and repaints the pixels that belong to only one of them.
static void repaint_difference(OvCanvasItem *item, Region &area, Region changed)
{
    // After the swap `area` holds the new pixels and `changed` the old ones, or null at the first
    // update, when the new area is repainted whole. Otherwise the exclusive or leaves what
    // differs: a box moved 3 pixels to the right, and wider than that, gives a strip of 3 at each
    // side.
    std::swap(area, changed);
    if (changed)
        cairo_region_xor(changed.get(), area.get());
    const cairo_region_t *repaint = changed ? changed.get() : area.get();
    // This comes after the swap so that the remembered area stays current even while the item
    // isn't mapped.
    if (!(item->item_state & OV_CANVAS_ITEM_MAPPED))
        return;
    for (int i = 0; i < cairo_region_num_rectangles(repaint); ++i) {
        GdkRectangle part;
        cairo_region_get_rectangle(repaint, i, &part);
        ov_canvas_request_redraw(item->canvas, part.x, part.y, part.x + part.width, part.y + part.height);
    }
}

static void rect_update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    auto *rect = static_cast<OvCanvasRect *>(item);
    parent_class()->update(item, i2w_dx, i2w_dy, flags);
    // A thickness of 0 makes the new frame empty, so switching the outline off repaints the pixels
    // that the old one covered.
    const int thickness = rect->outline.set ? rect->width.pixels(rect->canvas->pixels_per_unit) : 0;
    const Box<int> box = pixels_of(rect), outer = outer_edge(box, thickness);
    repaint_difference(rect, rect->last_fill, filled_pixels(box));
    repaint_difference(rect, rect->last_outline, frame_pixels(outer, thickness));
    // The box is stored directly, because the redraws have been asked for above. The extra 1 is
    // needed when there is no outline: outer.x2 is then the fill's last pixel, not the one after
    // it.
    rect->x1 = outer.x1;
    rect->y1 = outer.y1;
    rect->x2 = outer.x2 + 1;
    rect->y2 = outer.y2 + 1;
}

static void rect_draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *)
{
    auto *rect = static_cast<OvCanvasRect *>(item);
    const Box<int> box = pixels_of(rect);
    if (rect->fill.set && rect->fill.fill_path) {
        cairo_rectangle(cr, box.x1, box.y1, box.x2 + 1 - box.x1, box.y2 + 1 - box.y1);
        rect->fill.fill_path(cr, box.x1, box.y1, box.x2 + 1, box.y2 + 1);
    } else if (rect->fill.set) {
        const guint32 rgba = rect->fill.rgba;
        // Alpha is in the lowest byte. 0xFF800080 is taken apart into 1.0, 0.502, 0 and 0.502; the
        // shift binds tighter than the mask, so no brackets are needed.
        if ((rgba & 0xFF) == 0xFF)
            paint_set_source(cr, rect->fill);
        else
            cairo_set_source_rgba(cr, (rgba >> 24) / 255.0, (rgba >> 16 & 0xFF) / 255.0, (rgba >> 8 & 0xFF) / 255.0,
                                  (rgba & 0xFF) / 255.0);
        paint_rectangle(cr, box.x1, box.y1, box.x2 + 1, box.y2 + 1);
    }
    if (rect->outline.set) {
        const int thickness = rect->width.pixels(rect->canvas->pixels_per_unit);
        if (!rect->outline.dashes.empty()) {
            // Dashes are stroked along the middle of the line, through the corners' pixels. The
            // path is therefore x2 - x1 wide, without the 1 that the fill adds.
            const double shift = paint_line_shift(thickness);
            cairo_rectangle(cr, box.x1 + shift, box.y1 + shift, box.x2 - box.x1, box.y2 - box.y1);
            return paint_stroke(cr, rect->outline, thickness, GDK_CAP_BUTT, GDK_JOIN_MITER);
        }
        // This is the same edge that rect_update used, so the frame painted here matches the
        // pixels in last_outline.
        const Box<int> outer = outer_edge(box, thickness);
        paint_set_source(cr, rect->outline);
        paint_frame(cr, outer.x1, outer.y1, outer.x2, outer.y2, thickness);
    }
}

static double rect_point(OvCanvasItem *item, double x, double y, int, int, OvCanvasItem **actual_item)
{
    auto *rect = static_cast<OvCanvasRect *>(item);
    *actual_item = item;
    const double width = outline_units(rect);
    // The box reaches to the outline's outer edge, if there is one, so a point on the outline
    // counts as inside it.
    const Box<double> box = box_of(rect, rect->outline.set ? width / 2 : 0);
    // Each is 0 when the point lies between the two sides. A point 3 to the left and 4 above is 5
    // away.
    const double dx = std::max({box.x1 - x, x - box.x2, 0.0}), dy = std::max({box.y1 - y, y - box.y2, 0.0});
    if (dx > 0 || dy > 0)
        return std::hypot(dx, dy);
    // A rectangle with neither fill nor outline is also hit anywhere inside.
    if (rect->fill.set || !rect->outline.set)
        return 0;
    // In a hollow rectangle the distance runs from the nearest outer side, less the full width: 7
    // units in, with a width of 2, the outline is 5 away. On the outline itself the difference is
    // negative and becomes 0.
    return std::max(0.0, std::min({x - box.x1, box.x2 - x, y - box.y1, box.y2 - y}) - width);
}

GType ov_canvas_rect_get_type()
{
    static const GType type = object_class_register<OvCanvasRect, OvCanvasRectFields, OvCanvasRectClass>(
        "OvCanvasRect", ov_canvas_re_get_type(), [](OvCanvasRectClass *klass) {
            klass->update = rect_update;
            klass->draw = rect_draw;
            klass->point = rect_point;
        });
    return type;
}

// The ellipse

static void ellipse_update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    auto *ellipse = static_cast<OvCanvasEllipse *>(item);
    parent_class()->update(item, i2w_dx, i2w_dy, flags);
    const Box<int> box = pixels_of(ellipse, outline_units(ellipse) / 2);
    // Two more pixels on each side leave room for what rounding and smoothing put just outside the
    // box.
    ov_canvas_update_bbox(item, box.x1 - 2, box.y1 - 2, box.x2 + 2, box.y2 + 2);
}

static void ellipse_draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *)
{
    auto *ellipse = static_cast<OvCanvasEllipse *>(item);
    const int width = ellipse->width.pixels(ellipse->canvas->pixels_per_unit);
    const Box<int> box = pixels_of(ellipse);
    const auto trace = [&] {
        paint_ellipse_path(cr, box.x1, box.y1, box.x2, box.y2, ellipse->outline.set ? paint_line_shift(width) : 0);
    };
    trace();
    if (ellipse->fill.set && ellipse->fill.fill_path) {
        ellipse->fill.fill_path(cr, box.x1, box.y1, box.x2, box.y2);
        // The stroke needs a path, and what fill_path leaves of it isn't relied on, so it is
        // traced again. The plain fill keeps the path instead.
        trace();
    } else if (ellipse->fill.set) {
        paint_set_source(cr, ellipse->fill);
        cairo_fill_preserve(cr);
    }
    // Projecting caps would lengthen each dash by half the width at both ends and so eat into the
    // gaps, hence the butt caps for dashes.
    if (ellipse->outline.set)
        paint_stroke(cr, ellipse->outline, width, ellipse->outline.dashes.empty() ? GDK_CAP_PROJECTING : GDK_CAP_BUTT,
                     GDK_JOIN_MITER);
}

static double ellipse_point(OvCanvasItem *item, double x, double y, int, int, OvCanvasItem **actual_item)
{
    auto *ellipse = static_cast<OvCanvasEllipse *>(item);
    *actual_item = item;
    const double width = ellipse->outline.set ? outline_units(ellipse) : 0;
    const Box<double> box = box_of(ellipse);
    const double dx = x - (box.x1 + box.x2) / 2, dy = y - (box.y1 + box.y2) / 2;
    // The radius reaches to the outline's outer edge: a box 20 wide with a width of 2 gives 11.
    // The lower limit prevents a division by zero when the ellipse is flat.
    const double radius_x = std::max(1e-10, (box.x2 + width - box.x1) / 2);
    const double radius_y = std::max(1e-10, (box.y2 + width - box.y1) / 2);

    // How far out the point is: 1 is on the outline's outer edge.
    const double scaled = std::hypot(dx / radius_x, dy / radius_y), from_centre = std::hypot(dx, dy);
    // from_centre / scaled is how far the edge is from the centre in the point's direction. With a
    // radius of 10 and a point 15 out, scaled is 1.5 and the distance 10 * 0.5 = 5. It is measured
    // along the line through the centre, so for a long ellipse it can exceed the shortest
    // distance.
    if (scaled > 1)
        return from_centre / scaled * (scaled - 1);
    if (ellipse->fill.set)
        return 0;
    // From inside, the outline's full width is taken off as well: an outer radius of 11, a width
    // of 2 and a point 5 from the centre give 6 - 2 = 4. At the centre there is no direction and
    // scaled would divide by zero, so half of the shorter side is used.
    const double to_edge = scaled > 1e-10 ? from_centre / scaled * (1 - scaled) - width
                                          : (std::min(box.x2 - box.x1, box.y2 - box.y1) - width) / 2;
    return std::max(0.0, to_edge);
}

GType ov_canvas_ellipse_get_type()
{
    static const GType type = object_class_register<OvCanvasEllipse, OvCanvasEllipseFields, OvCanvasEllipseClass>(
        "OvCanvasEllipse", ov_canvas_re_get_type(), [](OvCanvasEllipseClass *klass) {
            klass->update = ellipse_update;
            klass->draw = ellipse_draw;
            klass->point = ellipse_point;
        });
    return type;
}
