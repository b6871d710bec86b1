// A line through any number of points, with an arrowhead at either end if wanted.
//
// Properties: "points" (OvCanvasPoints, copied); "fill_color", "fill_color_gdk", "fill_color_rgba" and "fill_stipple";
// "width_pixels" or "width_units"; "cap_style", "join_style", "line_style"; "first_arrowhead" and "last_arrowhead" with
// their common shape: "arrow_shape_a" from the tip to the middle of the back, "arrow_shape_b" from the tip to the
// barbs, "arrow_shape_c" from the line's edge to the barbs. "smooth" and "spline_steps" are there for programs that set
// them, and do nothing.

#pragma once

#include "canvas/item.h"
#include "canvas/paint.h"

#include <array>
#include <optional>

// Six points, x and y of each; the first and the last are the tip.
using Arrowhead = std::array<double, 12>;

struct OvCanvasLineFields {
    // x and y of each point in the item's coordinates. An end with an arrowhead is drawn back into it.
    std::vector<double> coords;
    std::optional<Arrowhead> first_head, last_head; // computed by the update; the tip is the end as it was given
    Brush fill;
    LineWidth width;
    double shape_a = 0, shape_b = 0, shape_c = 0;
    GdkCapStyle cap = GDK_CAP_BUTT;
    GdkJoinStyle join = GDK_JOIN_MITER;
    GdkLineStyle line_style = GDK_LINE_SOLID;
    bool first_arrow = false, last_arrow = false;
};
struct OvCanvasLine : OvCanvasItem, OvCanvasLineFields {};
struct OvCanvasLineClass : OvCanvasItemClass {};
GType ov_canvas_line_get_type();
