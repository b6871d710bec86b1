/*
 * Computes what thick lines and hit tests need from plain coordinates, and keeps the counted point
 * lists and the GLib types that carry such data in properties. A list starts with one reference;
 * boxed copies raise the count and share the same coordinates, and the last free deletes it. The
 * corner and distance functions keep no state and write only through their out pointers.
 */
#include "canvas/geometry.h"

#include <algorithm>
#include <iterator>
#include <numbers>

GType ov_canvas_points_get_type()
{
    static const GType type = g_boxed_type_register_static(
        "OvCanvasPoints",
        [](void *points) -> void * { return ov_canvas_points_ref(static_cast<OvCanvasPoints *>(points)); },
        [](void *points) { ov_canvas_points_free(static_cast<OvCanvasPoints *>(points)); });
    return type;
}

OvCanvasPoints *ov_canvas_points_new(int num_points)
{
    // A single point makes no line, so 0, 1 and negative counts give null. The coordinates start
    // as zeros.
    g_return_val_if_fail(num_points > 1, nullptr);
    return new OvCanvasPoints{std::vector<double>(2 * size_t(num_points)), num_points};
}

OvCanvasPoints *ov_canvas_points_from(const std::vector<double> &coords)
{
    // There is no minimum of two points here: {3, 4} gives a list of one.
    return coords.empty() ? nullptr : new OvCanvasPoints{coords, int(coords.size() / 2)};
}

OvCanvasPoints *ov_canvas_points_ref(OvCanvasPoints *points)
{
    g_return_val_if_fail(points != nullptr, nullptr);
    ++points->ref_count;
    return points;
}

void ov_canvas_points_free(OvCanvasPoints *points)
{
    g_return_if_fail(points != nullptr);
    if (--points->ref_count == 0)
        delete points;
}

// With the points (0,0), (10,0), (10,10) and width 2, the angle is 90 degrees, the distance 1 /
// sin 45 = 1.41, and the corners are (9,1) and (11,-1).
bool ov_canvas_get_miter_points(double x1, double y1, double x2, double y2, double x3, double y3, double width,
                                double *mx1, double *my1, double *mx2, double *my2)
{
    constexpr double pi = std::numbers::pi;
    // Below this angle the corners would lie more than about ten half widths from the joint.
    constexpr double sharpest = 11 * pi / 180;

    if ((x1 == x2 && y1 == y2) || (x2 == x3 && y2 == y3))
        return false;
    // Both angles look outward from the joint, so a straight line gives a difference of pi, not 0.
    const double theta1 = std::atan2(y1 - y2, x1 - x2);
    const double theta2 = std::atan2(y3 - y2, x3 - x2);
    double bend = theta1 - theta2;
    // Brings the difference back to a half turn at most: 350 degrees becomes -10, which the test
    // for sharp bends then catches.
    if (bend > pi)
        bend -= 2 * pi;
    else if (bend <= -pi)
        bend += 2 * pi;
    if (std::abs(bend) < sharpest)
        return false;

    // The corners lie on the line that halves the angle; the first one on its outer side.
    const double distance = std::abs(0.5 * width / std::sin(0.5 * bend));
    double middle = (theta1 + theta2) / 2;
    // Keeps the first corner on the same side of the line's run whichever way it bends, and on the
    // side of the first butt corner, so that outlines can join the two.
    if (std::sin(middle - theta1) > 0)
        middle += pi;
    const double dx = distance * std::cos(middle), dy = distance * std::sin(middle);
    *mx1 = x2 + dx;
    *my1 = y2 + dy;
    *mx2 = x2 - dx;
    *my2 = y2 - dy;
    return true;
}

void ov_canvas_get_butt_points(double x1, double y1, double x2, double y2, double width, bool project, double *bx1,
                               double *by1, double *bx2, double *by2)
{
    const double dx = x2 - x1, dy = y2 - y1, length = std::sqrt(dx * dx + dy * dy);
    *bx1 = *bx2 = x2;
    *by1 = *by2 = y2;
    // A line without length has no direction: both corners stay on the end point, and nothing is
    // divided by zero.
    if (length < 1e-10)
        return;
    // From (0,0) to (10,0) with width 4 this is (0,2): the corners are (10,2) and (10,-2), and
    // `project` moves both to x = 12.
    const double across_x = -width / 2 * dy / length, across_y = width / 2 * dx / length;
    *bx1 += across_x;
    *by1 += across_y;
    *bx2 -= across_x;
    *by2 -= across_y;
    if (project) {
        *bx1 += across_y;
        *bx2 += across_y;
        *by1 -= across_x;
        *by2 -= across_x;
    }
}

double ov_canvas_polygon_to_point(const double *poly, int num_points, double x, double y)
{
    double best = 1e36;
    bool inside = false; // flips at each edge that a ray toward larger y crosses
    for (int i = 0; i + 1 < num_points; ++i) {
        const double xa = poly[2 * i], ya = poly[2 * i + 1], xb = poly[2 * i + 2], yb = poly[2 * i + 3];
        const double dx = xb - xa, dy = yb - ya, square = dx * dx + dy * dy;
        // Where the foot of the perpendicular lies along the edge, from 0 to 1; an edge without
        // length counts as its first point.
        const double along = square > 0 ? std::clamp(((x - xa) * dx + (y - ya) * dy) / square, 0.0, 1.0) : 0;
        best = std::min(best, std::hypot(x - (xa + along * dx), y - (ya + along * dy)));
        // The left end counts and the right one does not, so a corner shared by two edges is not
        // crossed twice. Upright edges never pass this test, which also keeps `dx` from being zero
        // in the division.
        if (x >= std::min(xa, xb) && x < std::max(xa, xb) && ya + (x - xa) / dx * dy > y)
            inside = !inside;
    }
    return inside ? 0 : best;
}

GType gtk_anchor_type_get_type()
{
    // GLib keeps a pointer to this table, so it has to outlive the call. The empty row ends it.
    static const GEnumValue values[] = {
        {GTK_ANCHOR_CENTER, "GTK_ANCHOR_CENTER", "center"},
        {GTK_ANCHOR_NORTH, "GTK_ANCHOR_NORTH", "north"},
        {GTK_ANCHOR_NORTH_WEST, "GTK_ANCHOR_NORTH_WEST", "north-west"},
        {GTK_ANCHOR_NORTH_EAST, "GTK_ANCHOR_NORTH_EAST", "north-east"},
        {GTK_ANCHOR_SOUTH, "GTK_ANCHOR_SOUTH", "south"},
        {GTK_ANCHOR_SOUTH_WEST, "GTK_ANCHOR_SOUTH_WEST", "south-west"},
        {GTK_ANCHOR_SOUTH_EAST, "GTK_ANCHOR_SOUTH_EAST", "south-east"},
        {GTK_ANCHOR_WEST, "GTK_ANCHOR_WEST", "west"},
        {GTK_ANCHOR_EAST, "GTK_ANCHOR_EAST", "east"},
        {0, nullptr, nullptr},
    };
    static const GType type = g_enum_register_static("GtkAnchorType", values);
    return type;
}
