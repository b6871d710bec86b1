/*
 * Checks the plane geometry under the canvas items against results worked out by hand: how long
 * shared points last, where the corners of thick lines fall, and how far a point is from a
 * polygon.
 */
#include "canvas/geometry.h"

#include <gtest/gtest.h>

TEST(CanvasGeometry, PointsLastAsLongAsTheirReferences)
{
    OvCanvasPoints *points = ov_canvas_points_new(2);
    EXPECT_EQ(points->coords.size(), 4u);
    // The new points come with one reference and this adds a second, so the first free leaves the
    // coordinates writable and the second lets them go.
    ov_canvas_points_ref(points);
    ov_canvas_points_free(points);
    points->coords[3] = 1;
    ov_canvas_points_free(points);
}

TEST(CanvasGeometry, MitersBendsThatAreNotTooSharp)
{
    // The line runs from 0, 0 over 10, 0 to x3, y3 and is 2 wide, so going to 10, 10 puts its
    // corners 1 to each side, at 9, 1 and 11, -1. Going back to the bend itself gives no direction
    // and no miter.
    struct {
        double x3, y3;
        bool mitered;
        double mx1, my1, mx2, my2;
    } const cases[] = {
        {10, 10, true, 9, 1, 11, -1},
        {20, 0, true, 10, 1, 10, -1},
        {0, 1, false},
        {0, 2, true, 0, 0, 20, 0},
        {10, 0, false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(testing::Message() << "to " << c.x3 << ", " << c.y3);
        double x1, y1, x2, y2;
        ASSERT_EQ(ov_canvas_get_miter_points(0, 0, 10, 0, c.x3, c.y3, 2, &x1, &y1, &x2, &y2), c.mitered);
        // This bend is about 11.3 degrees, which makes the miter about 2 / sin(5.65) = 20.3 long,
        // so its length is compared and the corners in the table are not used.
        if (c.y3 == 2) {
            EXPECT_GT(std::hypot(x1 - x2, y1 - y2), 20) << "a long point";
        } else if (c.mitered) {
            EXPECT_NEAR(x1, c.mx1, 1e-9);
            EXPECT_NEAR(y1, c.my1, 1e-9);
            EXPECT_NEAR(x2, c.mx2, 1e-9);
            EXPECT_NEAR(y2, c.my2, 1e-9);
        }
    }
}

TEST(CanvasGeometry, CutsTheEndsOfLines)
{
    double x1, y1, x2, y2;
    // A projecting end goes half the width further: 10 + 4 / 2 = 12, with corners 2 to each side.
    ov_canvas_get_butt_points(0, 0, 10, 0, 4, true, &x1, &y1, &x2, &y2);
    EXPECT_EQ(std::tuple(x1, y1, x2, y2), std::tuple(12, 2, 12, -2));
    // A line without length has no direction, so both corners stay on its end.
    ov_canvas_get_butt_points(5, 5, 5, 5, 4, true, &x1, &y1, &x2, &y2);
    EXPECT_EQ(std::tuple(x1, y1, x2, y2), std::tuple(5, 5, 5, 5));
}

TEST(CanvasGeometry, MeasuresHowFarAPolygonIs)
{
    // A point inside is at distance 0. From 0, 0 the nearest point of the diamond is the middle of
    // an edge, 2.5, 2.5, and not a corner.
    const double square[] = {0, 0, 10, 0, 10, 10, 0, 10, 0, 0}, diamond[] = {0, 5, 5, 0, 10, 5, 5, 10, 0, 5};
    struct {
        const double *polygon;
        int num_points;
        double x, y, distance;
    } const cases[] = {
        {square, 5, 5, 5, 0},   {square, 5, 15, 5, 5},
        {square, 5, -3, 5, 3},  {square, 4, -3, 5, std::hypot(3, 5)}, // the last edge is missing
        {diamond, 5, 5, 5, 0},  {diamond, 5, 0, 0, std::hypot(2.5, 2.5)},
        {diamond, 5, 5, 12, 2},
    };
    for (const auto &c : cases)
        EXPECT_NEAR(ov_canvas_polygon_to_point(c.polygon, c.num_points, c.x, c.y), c.distance, 1e-9)
            << c.num_points << " points, from " << c.x << ", " << c.y;
}
