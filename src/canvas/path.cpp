/*
 * Turns lists of coordinates into cairo paths and keeps the boxes of items made of points.
 * canvas_path takes each point from the item through the world to whole canvas pixels, drops
 * repeats, adjusts the ends and cuts away what is too far off before cairo sees it. Coordinates
 * come in pairs, so the functions that walk them need an even count.
 */
#include "canvas/path.h"

#include "canvas/canvas.h"
#include "canvas/geometry.h"

#include <algorithm>

namespace
{
struct Point {
    double x, y;
    bool operator==(const Point &) const = default;
};
} // namespace

// Cuts a line at a straight border: what lies beyond becomes a way along it. `inside` is positive on the near side.
template <class Inside>
static std::vector<Point> cut_at(const std::vector<Point> &points, Inside inside)
{
    std::vector<Point> result;
    // Where two neighbours lie on different sides, the crossing is added. A line that leaves and
    // returns thus gets two points on the border, and the way between them runs along it. If all
    // points lie beyond, nothing is left.
    for (size_t i = 0; i < points.size(); i++) {
        const Point &p = points[i];
        const double here = inside(p);
        if (i > 0) {
            const Point &before = points[i - 1];
            // The share of the way to the border: from 10 inside to 30 beyond it is 10 / (10 + 30)
            // = 0.25. Equal distances would divide by 0, but then the signs agree and the result
            // goes unused.
            const double there = inside(before), part = there / (there - here);
            if ((there < 0) != (here < 0))
                result.push_back({before.x + (p.x - before.x) * part, before.y + (p.y - before.y) * part});
        }
        if (here >= 0)
            result.push_back(p);
    }
    return result;
}

// Cairo can't count as many pixels as a sheet is high: what lies far outside the area that is painted comes nearer.
static void bring_near(cairo_t *cr, std::vector<Point> &points)
{
    constexpr double far = 1e6;
    double left, top, right, bottom;
    cairo_clip_extents(cr, &left, &top, &right, &bottom);
    left -= far;
    top -= far;
    right += far;
    bottom += far;
    const auto is_near = [&](const Point &p) { return p.x >= left && p.x <= right && p.y >= top && p.y <= bottom; };
    // Nearly all paths end here, unchanged.
    if (std::ranges::all_of(points, is_near))
        return;
    // Each cut works on the result of the one before, so after the fourth all points lie within
    // the four borders.
    points = cut_at(points, [&](const Point &p) { return p.x - left; });
    points = cut_at(points, [&](const Point &p) { return right - p.x; });
    points = cut_at(points, [&](const Point &p) { return p.y - top; });
    points = cut_at(points, [&](const Point &p) { return bottom - p.y; });
}

void canvas_path(cairo_t *cr, const OvCanvasItem *item, std::span<const double> coords, double shift, bool whole_ends)
{
    double dx = 0, dy = 0;
    // Starting from 0, this yields the item's offset in the world, which then serves for all the
    // points.
    ov_canvas_item_i2w(item, &dx, &dy);
    std::vector<Point> points;
    points.reserve(coords.size() / 2);
    for (size_t i = 0; i < coords.size(); i += 2) {
        int x, y;
        ov_canvas_w2c(item->canvas, coords[i] + dx, coords[i + 1] + dy, &x, &y);
        // Different coordinates can fall on one pixel. Repeats are dropped because a segment
        // without length has no direction, and the ends below are judged by their neighbours.
        if (const Point point = {x + shift, y + shift}; points.empty() || point != points.back())
            points.push_back(point);
    }
    if (whole_ends && points.size() > 1) {
        // With a shift of 0.5, the end of a horizontal line goes back from 10.5 to 10 along the
        // line, while its y stays in the middle of the pixel. Slanted ends are left alone.
        const auto straighten = [shift](Point &end, const Point &next) {
            if (end.y == next.y)
                end.x -= shift;
            else if (end.x == next.x)
                end.y -= shift;
        };
        // The neighbours are copied before anything moves: in a line of two points each end is the
        // other's neighbour.
        const Point second = points[1], before_last = points[points.size() - 2];
        straighten(points.front(), second);
        straighten(points.back(), before_last);
    }
    bring_near(cr, points);

    cairo_new_path(cr);
    // With no current point, cairo takes the first of these as a move.
    for (const Point &point : points)
        cairo_line_to(cr, point.x, point.y);
}

void coords_widen(std::span<const double> coords, double *x1, double *y1, double *x2, double *y2)
{
    // The extent has to hold something meaningful beforehand, since it is only ever widened;
    // without points it stays as it is.
    for (size_t i = 0; i < coords.size(); i += 2) {
        *x1 = std::min(*x1, coords[i]);
        *x2 = std::max(*x2, coords[i]);
        *y1 = std::min(*y1, coords[i + 1]);
        *y2 = std::max(*y2, coords[i + 1]);
    }
}

void coords_translate(std::span<double> coords, double dx, double dy)
{
    for (size_t i = 0; i < coords.size(); i += 2) {
        coords[i] += dx;
        coords[i + 1] += dy;
    }
}

void canvas_path_update_bbox(OvCanvasItem *item, double i2w_dx, double i2w_dy)
{
    double x1, y1, x2, y2;
    ov_canvas_item_get_bounds(item, &x1, &y1, &x2, &y2);
    // Bounds are in the item's system, and the offset takes them to the world before they become
    // canvas pixels.
    x1 += i2w_dx;
    x2 += i2w_dx;
    y1 += i2w_dy;
    y2 += i2w_dy;
    ov_canvas_w2c_rect_d(item->canvas, &x1, &y1, &x2, &y2);
    ov_canvas_update_bbox(item, pixel_cut(x1 - 1), pixel_cut(y1 - 1), pixel_cut(x2 + 1), pixel_cut(y2 + 1));
}
