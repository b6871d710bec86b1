// Rectangles and ellipses: items between two corners, with a fill and an outline.
//
// Properties: "x1", "y1", "x2", "y2", any two opposite corners; "fill_color", "fill_color_gdk", "fill_color_rgba" and
// "fill_stipple"; the same with "outline"; "width_pixels" or "width_units", the width of the outline. A fill or an
// outline is painted once it has been given a colour, and no more when the colour is set to none.

#pragma once

#include "canvas/item.h"
#include "canvas/paint.h"

struct OvCanvasREFields {
    double corner_x1 = 0, corner_y1 = 0, corner_x2 = 0, corner_y2 = 0; // as they were set, in the item's coordinates
    Brush fill, outline;
    LineWidth width; // of the outline
};
struct OvCanvasRE : OvCanvasItem, OvCanvasREFields {}; // for others to derive from
struct OvCanvasREClass : OvCanvasItemClass {};
GType ov_canvas_re_get_type();

// A rectangle; its fill shows what lies below it when the colour's alpha says so. One that moves or changes its size
// repaints only where it differs.
struct OvCanvasRectFields {
    Owned<cairo_region_t, cairo_region_destroy> last_fill, last_outline; // canvas pixels covered since the last update
};
struct OvCanvasRect : OvCanvasRE, OvCanvasRectFields {};
struct OvCanvasRectClass : OvCanvasREClass {};
GType ov_canvas_rect_get_type();

// The ellipse that touches the sides of the rectangle.
struct OvCanvasEllipseFields {};
struct OvCanvasEllipse : OvCanvasRE, OvCanvasEllipseFields {};
struct OvCanvasEllipseClass : OvCanvasREClass {};
GType ov_canvas_ellipse_get_type();
