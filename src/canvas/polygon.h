// A closed polygon with a fill and an outline.
//
// Properties: "points" (OvCanvasPoints, copied; the last point needn't repeat the first, but does when read); the
// colours, stipples and widths of rectangles.

#pragma once

#include "canvas/item.h"
#include "canvas/paint.h"

struct OvCanvasPolygonFields {
    std::vector<double> coords; // x and y of each point in the item's coordinates; the last one repeats the first
    Brush fill, outline;
    LineWidth width; // of the outline
};
struct OvCanvasPolygon : OvCanvasItem, OvCanvasPolygonFields {};
struct OvCanvasPolygonClass : OvCanvasItemClass {};
GType ov_canvas_polygon_get_type();
