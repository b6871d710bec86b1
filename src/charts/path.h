// Paths that renderers draw: lines from point to point, in one or more parts.

#pragma once

#include <vector>

struct OvgPathPoint {
    double x, y;
    bool is_start; // nothing leads here
};
struct OvgPath {
    std::vector<OvgPathPoint> points;

    void move_to(double x, double y) { points.push_back({x, y, true}); }
    void line_to(double x, double y) { points.push_back({x, y, false}); }
};

struct OvgPathBox {
    double x0, y0, x1, y1;
};
OvgPathBox path_box(const OvgPath &path); // around all points; there must be one

// The same drawing without what lies far off the page, where drawing libraries lose their way: values of an axis may be
// millions of its lengths away. Points that aren't numbers part a line in two.
OvgPath path_near(const OvgPath &path);                          // of a line
OvgPath path_near_closed(const OvgPath &path);                   // of an area with one part
OvgPath path_within(const OvgPath &path, const OvgPathBox &box); // a line without what lies beyond the box

// A line of many points, with no more than a few in each column of that width. It looks the same.
OvgPath path_thinned(const OvgPath &path, double column_width);
