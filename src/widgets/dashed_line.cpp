/*
 * Draws a canvas line in one of the cell border styles. Setting a style stores it and hands its
 * width to the "width_pixels" property; drawing reads the style again and strokes the path once,
 * or twice with thin lines when the border is double.
 */
#include "widgets/dashed_line.h"

#include "canvas/path.h"

#include <cmath>

static void stroke(const QuadrelDashedCanvasLine *line, cairo_t *cr, const std::vector<double> &coords,
                   StyleBorderType type)
{
    // The shift is worked out for a width of at least 1, also where the style reports 0.
    canvas_path(cr, line, coords, paint_line_shift(std::max(style_border_get_width(type), 1)));
    style_border_set_gc_dash(cr, type);
    cairo_stroke(cr);
}

static void draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *)
{
    auto *line = static_cast<QuadrelDashedCanvasLine *>(item);
    const std::vector<double> &coords = line->coords;
    if (!line->fill.set || coords.empty())
        return;
    paint_set_source(cr, line->fill);
    if (line->dash_index == STYLE_BORDER_DOUBLE && coords.size() != 4) {
        // The fallback is stored in the line, so the warning doesn't come again with each redraw.
        g_warning("QuadrelDashedCanvasLine only supports a single line segment.");
        line->dash_index = STYLE_BORDER_MEDIUM;
    }
    if (line->dash_index != STYLE_BORDER_DOUBLE) {
        stroke(line, cr, coords, line->dash_index);
        return;
    }
    const double dx = coords[2] - coords[0], dy = coords[3] - coords[1], length = std::hypot(dx, dy);
    if (length == 0)
        return;
    // The unit normal of the segment. From (0,0) to (10,0) it is (0,1), so the two strokes run at
    // y = 1 and y = -1.
    const double x = -dy / length, y = dx / length;
    for (const int side : {1, -1})
        stroke(line, cr, {coords[0] + side * x, coords[1] + side * y, coords[2] + side * x, coords[3] + side * y},
               STYLE_BORDER_THIN);
}

GType quadrel_dashed_canvas_line_get_type()
{
    static const GType type =
        object_class_register<QuadrelDashedCanvasLine, QuadrelDashedCanvasLineFields, QuadrelDashedCanvasLineClass>(
            "QuadrelDashedCanvasLine", ov_canvas_line_get_type(),
            [](QuadrelDashedCanvasLineClass *klass) { klass->draw = draw; });
    return type;
}

void quadrel_dashed_canvas_line_set_dash_index(QuadrelDashedCanvasLine *line, StyleBorderType index)
{
    g_return_if_fail(object_is_a(line, quadrel_dashed_canvas_line_get_type()));
    line->dash_index = index;
    ov_canvas_item_set(line, "width_pixels", guint(style_border_get_width(index)), nullptr);
}
