// Geometry that the items share: lists of points, corners of thick lines, distances, anchors, and whole pixels.

#pragma once

#include <glib-object.h>

#include <cmath>
#include <vector>

// Points in the order in which a line runs through them. Counted: whoever takes a reference frees it.
struct OvCanvasPoints {
    std::vector<double> coords; // x and y of the first point, then of the second, and so on
    int num_points;
    int ref_count = 1;
};

GType ov_canvas_points_get_type();                    // boxed; copying takes a reference
OvCanvasPoints *ov_canvas_points_new(int num_points); // at least two; for the caller to fill
OvCanvasPoints *ov_canvas_points_ref(OvCanvasPoints *points);
void ov_canvas_points_free(OvCanvasPoints *points);

// A new list with these coordinates, or null when there are none.
OvCanvasPoints *ov_canvas_points_from(const std::vector<double> &coords);

// The two corners at (x2, y2) of a line of that width that bends there on its way from (x1, y1) to (x3, y3). False when
// the bend is too sharp for a pointed corner, or no bend at all because two points are the same.
bool ov_canvas_get_miter_points(double x1, double y1, double x2, double y2, double x3, double y3, double width,
                                double *mx1, double *my1, double *mx2, double *my2);

// The two corners of the end, at (x2, y2), of a line that comes from (x1, y1). `project` adds half the width to it.
void ov_canvas_get_butt_points(double x1, double y1, double x2, double y2, double width, bool project, double *bx1,
                               double *by1, double *bx2, double *by2);

// How far a point is from a polygon; 0 inside. The edge from the last point to the first counts only when the list
// repeats the first point at its end.
double ov_canvas_polygon_to_point(const double *poly, int num_points, double x, double y);

// Which point of a thing stands at its place: its centre, the middle of an edge, or a corner.
enum GtkAnchorType {
    GTK_ANCHOR_CENTER,
    GTK_ANCHOR_NORTH,
    GTK_ANCHOR_NORTH_WEST,
    GTK_ANCHOR_NORTH_EAST,
    GTK_ANCHOR_SOUTH,
    GTK_ANCHOR_SOUTH_WEST,
    GTK_ANCHOR_SOUTH_EAST,
    GTK_ANCHOR_WEST,
    GTK_ANCHOR_EAST,
};
GType gtk_anchor_type_get_type();

// How far the anchor is from the left, or top, edge of a thing of that size; half sizes of whole pixels are cut.
template <class Size>
Size anchor_from_left(GtkAnchorType anchor, Size width)
{
    switch (anchor) {
    case GTK_ANCHOR_NORTH_WEST:
    case GTK_ANCHOR_SOUTH_WEST:
    case GTK_ANCHOR_WEST:
        return 0;
    case GTK_ANCHOR_NORTH_EAST:
    case GTK_ANCHOR_SOUTH_EAST:
    case GTK_ANCHOR_EAST:
        return width;
    default:
        return width / 2;
    }
}

template <class Size>
Size anchor_from_top(GtkAnchorType anchor, Size height)
{
    switch (anchor) {
    case GTK_ANCHOR_NORTH:
    case GTK_ANCHOR_NORTH_WEST:
    case GTK_ANCHOR_NORTH_EAST:
        return 0;
    case GTK_ANCHOR_SOUTH:
    case GTK_ANCHOR_SOUTH_WEST:
    case GTK_ANCHOR_SOUTH_EAST:
        return height;
    default:
        return height / 2;
    }
}

// A position cut to a whole pixel, toward zero. No canvas reaches the limits, and pixels within them can be added up.
constexpr int PIXEL_LIMIT = 1 << 29;
inline int pixel_cut(double position)
{
    if (!(position < PIXEL_LIMIT))
        return PIXEL_LIMIT;
    return position > -PIXEL_LIMIT ? int(position) : -PIXEL_LIMIT;
}
inline int pixel_round(double position)
{
    return pixel_cut(std::floor(position + 0.5));
}
