/*
 * Clips paths to a box and thins out crowded lines before they are drawn. A line goes segment by
 * segment through a parametric cut, and a new part begins wherever a segment was cut short or
 * dropped. An area goes as one polygon through four half-planes in turn, so that it stays closed.
 * Clipping and thinning return a path of their own, a plain copy when there is nothing to do.
 */
#include "charts/path.h"

#include <algorithm>
#include <array>
#include <cmath>

OvgPathBox path_box(const OvgPath &path)
{
    const OvgPathPoint &first = path.points.front();
    OvgPathBox box = {first.x, first.y, first.x, first.y};
    for (const OvgPathPoint &point : path.points)
        box = {std::min(box.x0, point.x), std::min(box.y0, point.y), std::max(box.x1, point.x),
               std::max(box.y1, point.y)};
    return box;
}

// No page is as large, and cairo can still count that far in a printer's dots.
static const double far = 1e5;
static const OvgPathBox around_page = {-far, -far, far, far};

static bool is_number(const OvgPathPoint &point)
{
    return !std::isnan(point.x) && !std::isnan(point.y);
}

static bool is_within(const OvgPathPoint &point, const OvgPathBox &box)
{
    // The edges belong to the box. A comparison with NaN is false, so a point that is no number is
    // not within.
    return box.x0 <= point.x && point.x <= box.x1 && box.y0 <= point.y && point.y <= box.y1;
}

static bool is_near(const OvgPathPoint &point)
{
    return is_within(point, around_page);
}

// Cuts a line from `a` to `b` off at the four edges; false when nothing is left of it.
static bool cut_line(OvgPathPoint *a, OvgPathPoint *b, const OvgPathBox &box)
{
    // What is kept runs from share `from` to share `to` of the way, and each edge can just narrow
    // it. In a box that ends at x = 100000, a line from (0, 0) to (200000, 0) has room 100000 and
    // delta 200000 there: `to` becomes 0.5 and b moves to (100000, 0).
    double from = 0, to = 1;
    const double dx = b->x - a->x, dy = b->y - a->y;
    for (const auto &[delta, room] :
         {std::pair(-dx, a->x - box.x0), {dx, box.x1 - a->x}, {-dy, a->y - box.y0}, {dy, box.y1 - a->y}}) {
        // A line parallel to an edge doesn't cross it: it lies wholly beyond, or the edge has no
        // say and nothing is divided by zero.
        if (delta == 0 && room < 0)
            return false;
        if (delta < 0)
            from = std::max(from, room / delta);
        else if (delta > 0)
            to = std::min(to, room / delta);
    }
    if (from > to)
        return false;
    const OvgPathPoint start = *a;
    // An end that isn't cut keeps its exact value, since path_within compares it with the original
    // point.
    if (to < 1) {
        b->x = start.x + to * dx;
        b->y = start.y + to * dy;
    }
    if (from > 0) {
        a->x = start.x + from * dx;
        a->y = start.y + from * dy;
    }
    return true;
}

OvgPath path_near(const OvgPath &path)
{
    return path_within(path, around_page);
}

OvgPath path_within(const OvgPath &path, const OvgPathBox &box)
{
    if (std::ranges::all_of(path.points, [&](const OvgPathPoint &point) { return is_within(point, box); }))
        return path;
    OvgPath near;
    bool connected = false; // the last point kept is where the next line begins
    for (size_t i = 0; i < path.points.size(); ++i) {
        const OvgPathPoint &point = path.points[i];
        // The first point of a part isn't written here but by move_to, once a line from it is
        // kept.
        if (point.is_start || i == 0 || !is_number(point) || !is_number(path.points[i - 1])) {
            connected = false;
            continue;
        }
        OvgPathPoint a = path.points[i - 1], b = point;
        if (!cut_line(&a, &b, box)) {
            connected = false;
            continue;
        }
        if (!connected)
            near.move_to(a.x, a.y);
        near.line_to(b.x, b.y);
        // After a cut end the next line enters the box elsewhere and must begin a part of its own.
        connected = b.x == point.x && b.y == point.y;
    }
    return near;
}

// Keeps what lies on one side of an edge, where `room` is positive.
template <class Room>
static std::vector<OvgPathPoint> cut_area(const std::vector<OvgPathPoint> &points, Room room)
{
    std::vector<OvgPathPoint> kept;
    for (size_t i = 0; i < points.size(); ++i) {
        // The last point is followed by the first, which closes the area.
        const OvgPathPoint &a = points[i], &b = points[(i + 1) % points.size()];
        const double room_a = room(a), room_b = room(b);
        if (room_a >= 0)
            kept.push_back(a);
        if ((room_a >= 0) != (room_b >= 0)) { // counted from the near end: the other may be anywhere
            const OvgPathPoint &in = room_a >= 0 ? a : b, &out = room_a >= 0 ? b : a;
            // The share of the way at which the edge lies: with room 10 inside and -30 outside it
            // is 10 / 40 = 0.25.
            const double part = room(in) / (room(in) - room(out));
            kept.push_back({in.x + part * (out.x - in.x), in.y + part * (out.y - in.y), false});
        }
    }
    return kept;
}

OvgPath path_near_closed(const OvgPath &path)
{
    if (std::all_of(path.points.begin(), path.points.end(), is_near))
        return path;
    std::vector<OvgPathPoint> points;
    std::copy_if(path.points.begin(), path.points.end(), std::back_inserter(points), is_number);
    points = cut_area(points, [](const OvgPathPoint &point) { return point.x + far; });
    points = cut_area(points, [](const OvgPathPoint &point) { return far - point.x; });
    points = cut_area(points, [](const OvgPathPoint &point) { return point.y + far; });
    points = cut_area(points, [](const OvgPathPoint &point) { return far - point.y; });
    // The cuts may have dropped the old first point or put new ones before it, so the flags are
    // set afresh.
    for (size_t i = 0; i < points.size(); ++i)
        points[i].is_start = i == 0;
    return {points};
}

OvgPath path_thinned(const OvgPath &path, double column_width)
{
    const std::vector<OvgPathPoint> &points = path.points;
    if (points.size() < 1000)
        return path;
    // What is no number equals nothing, and so stays.
    const auto column = [=](const OvgPathPoint &point) {
        return is_number(point) ? std::floor(point.x / column_width) : std::nan("");
    };
    OvgPath thinned;
    for (size_t first = 0; first < points.size();) {
        // All that follows in the same column: where it begins and ends, and how far it reaches.
        size_t last = first, lowest = first, highest = first;
        while (last + 1 < points.size() && !points[last + 1].is_start &&
               column(points[last + 1]) == column(points[first])) {
            ++last;
            if (points[last].y < points[lowest].y)
                lowest = last;
            if (points[last].y > points[highest].y)
                highest = last;
        }
        // In the order of the line, so that equal places are neighbours for std::unique. Heights
        // 5, 9, 3, 1, 4 keep places 0, 1, 3, 4; a level run keeps its first and last.
        std::array<size_t, 4> kept = {first, std::min(lowest, highest), std::max(lowest, highest), last};
        for (auto place = kept.begin(), end = std::unique(kept.begin(), kept.end()); place != end; ++place)
            thinned.points.push_back(points[*place]);
        first = last + 1;
    }
    return thinned;
}
