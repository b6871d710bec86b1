/*
 * Tests rectangles, ellipses, polygons and lines: the areas they ask to repaint, the pixels they
 * colour and their distance from a point. The helpers make an item from corners or coordinates,
 * and the tests then dress it with colours, widths and styles. Colours are read from the part of
 * the canvas in view, so tests on long canvases scroll there first. Distances are asked of the
 * item directly, 0 meaning that the point is on it.
 */
#include "canvas/line.h"
#include "canvas/polygon.h"
#include "canvas/shape.h"
#include "support/canvas_window.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

// The caller owns the points and frees them, which it may do as soon as an item has been given
// them.
static OvCanvasPoints *points_of(std::initializer_list<double> coords)
{
    return ov_canvas_points_from(coords);
}

// An item between two corners, placed but not dressed.
static OvCanvasRE *between(OvCanvasGroup *group, GType type, double x1, double y1, double x2, double y2)
{
    return static_cast<OvCanvasRE *>(ov_canvas_item_new(group, type, "x1", x1, "y1", y1, "x2", x2, "y2", y2, nullptr));
}

static double distance(OvCanvasItem *item, double x, double y)
{
    // The item that was hit has to be received, but the tests use the distance alone.
    OvCanvasItem *hit = nullptr;
    return ov_canvas_item_invoke_point(item, x, y, 0, 0, &hit);
}

TEST(CanvasRect, RepaintsOnlyWhereItChanged)
{
    // Areas are left, top, right and bottom, the last two just past the area. A move by 3 to the
    // right repaints the strip left behind, 20 to 23, and the strip newly covered, 30 to 33, but
    // not the overlap. Without an overlap, both places are repainted whole.
    struct {
        const char *what;
        double dx, dy;
        const char *repaints;
    } const cases[] = {
        {"to the right", 3, 0, "20,20,23,30 30,20,33,30"},
        {"down and to the right", 3, 3, "20,20,30,23 20,23,23,30 30,23,33,30 23,30,33,33"},
        {"far away", 50, 0, "20,20,30,30 70,20,80,30"},
        {"not at all", 0, 0, ""},
    };
    CanvasWindow seen;
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        OvCanvasRE *rect = between(seen.root, ov_canvas_rect_get_type(), 20, 20, 29, 29);
        ov_canvas_item_set(rect, "fill_color", "red", nullptr);
        seen.settle();
        // Taking the repaints empties the record, so what making the item caused is dropped and
        // the next call returns those of the move.
        seen.repaints();
        ov_canvas_item_move(rect, c.dx, c.dy);
        ov_canvas_update_now(seen.canvas);
        EXPECT_EQ(seen.repaints(), c.repaints);
        ov_canvas_item_destroy(rect);
    }

    OvCanvasRE *frame = between(seen.root, ov_canvas_rect_get_type(), 20, 20, 60, 60);
    ov_canvas_item_set(frame, "outline_color", "red", "width_units", 1.0, nullptr);
    // At this zoom the frame runs from 5 to 15 and its outline would be a quarter of a pixel wide.
    ov_canvas_set_pixels_per_unit(seen.canvas, 0.25);
    seen.settle();
    EXPECT_EQ(seen.colour(5, 10), 0xFF0000u) << "a thin outline is still a pixel wide";
    seen.repaints();
    ov_canvas_item_move(frame, 80, 0);
    ov_canvas_update_now(seen.canvas);
    // The old place is repainted up to 16, a pixel past 15, because the outline was painted wider
    // than its nominal width.
    EXPECT_THAT(seen.repaints(), testing::StartsWith("5,5,16,16")) << "and leaves nothing behind";
}

TEST(CanvasRect, PaintsItsFillAndOutline)
{
    CanvasWindow seen;
    OvCanvasRE *rect = between(seen.root, ov_canvas_rect_get_type(), 40, 40, 20, 20); // from any corner
    // The fill colour is RGBA with an alpha of 0x80, 128 of 255, so the background shows through.
    ov_canvas_item_set(rect, "fill_color_rgba", 0xFF000080, "outline_color", "blue", "width_pixels", 3, nullptr);
    seen.settle();
    const guint32 background = seen.colour(10, 10);
    // What the background adds to a channel under the half-opaque fill: its value times 127 / 255,
    // rounded. A white background gives 127, which with 128 from the fill makes 255 in red.
    const auto half_red = [&](int shift) { return ((background >> shift & 0xFF) * 127 + 127) / 255; };
    const guint32 inside = seen.colour(30, 30);
    EXPECT_NEAR(inside >> 16, 128 + half_red(16), 2);
    EXPECT_NEAR(inside & 0xFF, half_red(0), 2);
    // Three pixels centred on the edges at 20 and 40 cover 19 to 21 and 39 to 41, so 18 and 42 are
    // the first pixels outside.
    EXPECT_EQ(seen.colour(19, 30), 0x0000FFu);
    EXPECT_EQ(seen.colour(41, 30), 0x0000FFu);
    EXPECT_EQ(seen.colour(18, 30), background);
    EXPECT_EQ(seen.colour(42, 30), background);

    // A name that is no colour takes the fill away instead of keeping the earlier one.
    ov_canvas_item_set(rect, "fill_color", "nosuch", nullptr);
    EXPECT_EQ(seen.colour(30, 30), background);
}

TEST(CanvasRect, StipplesBeginAtTheSamePlaceEverywhereOnTheCanvas)
{
    CanvasWindow seen;
    const unsigned char columns[] = {0x01, 0x01}; // the leftmost of each eight pixels
    OwnedSurface stipple(paint_stipple_new(columns, 8, 2));
    ov_canvas_set_scroll_region(seen.canvas, 0, 0, 100, 30000000);
    const int far = 29999990;
    ov_canvas_scroll_to(seen.canvas, 0, far);
    // The same columns must be painted near the top and millions of pixels further down.
    for (int top : {10, far}) {
        OvCanvasRE *rect = between(seen.root, ov_canvas_rect_get_type(), 3, top, 50, top + 5);
        ov_canvas_item_set(rect, "fill_color", "red", "fill_stipple", stipple.get(), nullptr);
        ov_canvas_scroll_to(seen.canvas, 0, top);
        seen.settle();
        // The pattern counts from column 0 of the canvas: 16 is a multiple of 8 and painted, 17 is
        // not. Counted from the rectangle's left edge at 3, the painted columns would be 3, 11 and
        // 19.
        EXPECT_EQ(seen.colour(16, top + 2), 0xFF0000u) << top;
        EXPECT_NE(seen.colour(17, top + 2), 0xFF0000u) << top;
    }
}

TEST(CanvasShapes, AreHitWhereTheyArePainted)
{
    CanvasWindow seen;
    // The outline is 2 wide, 1 to each side of the edge. Without a fill, the middle is 10 - 1 = 9
    // from its inner side, and a point at 24 is 24 - 21 = 3 from its outer side. An item with
    // neither fill nor outline is hit inside as if it were filled.
    struct {
        GType type;
        const char *fill, *outline;
        double x, y, distance;
    } const cases[] = {
        {ov_canvas_rect_get_type(), nullptr, "black", 10, 10, 9},
        {ov_canvas_rect_get_type(), nullptr, "black", 1.5, 10, 0.5},
        {ov_canvas_rect_get_type(), nullptr, "black", 10, 24, 3},
        {ov_canvas_rect_get_type(), "red", "black", 10, 10, 0},
        {ov_canvas_rect_get_type(), nullptr, nullptr, 10, 10, 0},
        {ov_canvas_ellipse_get_type(), "red", nullptr, 10, 10, 0},
        {ov_canvas_ellipse_get_type(), "red", nullptr, 25, 10, 5},
        {ov_canvas_ellipse_get_type(), nullptr, "black", 10, 10, 9},
        {ov_canvas_ellipse_get_type(), nullptr, "black", 10, 0.5, 0},
    };
    for (const auto &c : cases) {
        OvCanvasRE *item = between(seen.root, c.type, 0, 0, 20, 20);
        ov_canvas_item_set(item, "fill_color", c.fill, "outline_color", c.outline, "width_units", 2.0, nullptr);
        // The message is the index of the case in the table.
        EXPECT_NEAR(distance(item, c.x, c.y), c.distance, 1e-9) << &c - cases;
    }
}

TEST(CanvasPolygon, IsAlwaysClosed)
{
    CanvasWindow seen;
    auto *polygon = static_cast<OvCanvasPolygon *>(
        ov_canvas_item_new(seen.root, ov_canvas_polygon_get_type(), "fill_color", "red", nullptr));
    seen.settle();
    // Without points there is nothing to bound, and the box has to be empty rather than undefined.
    EXPECT_EQ(box_of(polygon), "0,0,0,0");
    // The first triangle is open and gets its first point appended. The second is closed already
    // and must not get another, so both end with the same eight numbers.
    for (OvCanvasPoints *points : {points_of({0, 0, 10, 0, 0, 10}), points_of({0, 0, 10, 0, 0, 10, 0, 0})}) {
        ov_canvas_item_set(polygon, "points", points, nullptr);
        ov_canvas_points_free(points);
        EXPECT_THAT(polygon->coords, testing::ElementsAre(0, 0, 10, 0, 0, 10, 0, 0));
    }
    seen.settle();
    // The slanted edge is where x + y = 10: 2, 2 is inside it and 8, 8 is beyond.
    EXPECT_EQ(seen.colour(2, 2), 0xFF0000u);
    EXPECT_NE(seen.colour(8, 8), 0xFF0000u);
    ov_canvas_item_set(polygon, "outline_color", "black", "width_units", 4.0, nullptr);
    // The outline reaches 4 / 2 = 2 beyond the edge, so a point 1 away is on it and a point 3 away
    // is 1 off.
    EXPECT_EQ(distance(polygon, 5, -1), 0);
    EXPECT_EQ(distance(polygon, 5, -3), 1);
}

static OvCanvasLine *line_new(CanvasWindow &seen, std::initializer_list<double> coords)
{
    OvCanvasPoints *points = points_of(coords);
    auto *line = static_cast<OvCanvasLine *>(
        ov_canvas_item_new(seen.root, ov_canvas_line_get_type(), "points", points, "fill_color", "red", nullptr));
    // The line holds what it needs of the points, so the reference made here can go.
    ov_canvas_points_free(points);
    return line;
}

TEST(CanvasLine, HidesItsEndsInArrowheads)
{
    CanvasWindow seen;
    OvCanvasLine *line = line_new(seen, {0, 0, 100, 0});
    ov_canvas_item_set(line, "arrow_shape_a", 8.0, "arrow_shape_b", 10.0, "arrow_shape_c", -3.0, "first_arrowhead",
                       TRUE, nullptr);
    ov_canvas_item_move(line, 0, 0);
    seen.settle();
    // The head is a closed outline from the tip: the wings end at b along the line and c to its
    // sides, and the head meets the line at a. Each length is 0.001 longer than given, and the
    // sign of c is dropped.
    const double head[] = {0, 0, 10.001, 3.001, 8.001, 0, 8.001, 0, 10.001, -3.001, 0, 0};
    EXPECT_THAT(*line->first_head, testing::Pointwise(testing::DoubleNear(1e-9), head));
    // The line's end is drawn back to half of a, 8.001 / 2 = 4.0005, so it is hidden inside the
    // head and doesn't show at the tip.
    EXPECT_NEAR(line->coords[0], 4.0005, 1e-9);
    // The point is beside the thin line but within the head, which counts as part of the item.
    EXPECT_EQ(distance(line, 8, 1), 0);

    OvCanvasPoints *given;
    g_object_get(line, "points", &given, nullptr);
    // The property gives the points as they were set, not the end that was drawn back for the
    // head. The caller frees the copy.
    EXPECT_THAT(given->coords, testing::ElementsAre(0, 0, 100, 0));
    ov_canvas_points_free(given);
    ov_canvas_item_set(line, "first_arrowhead", FALSE, nullptr);
    seen.settle();
    // Without its head the line gets its own end back, which it couldn't if the shortened one had
    // replaced it.
    EXPECT_EQ(line->coords[0], 0);
}

TEST(CanvasLine, IsHitWithItsWidthAndEnds)
{
    CanvasWindow seen;
    // The line goes right and then down from 20, 0, reaching 2 to each side. Beyond a round end,
    // -3, -4 is 5 from the end point and so 5 - 2 = 3 away. A mitered corner reaches out to 22,
    // -2, but a bevel cuts from 20, -2 to 22, 0, which leaves that point sqrt(2) away.
    struct {
        const char *what;
        GdkCapStyle cap;
        GdkJoinStyle join;
        double x, y, distance;
    } const cases[] = {
        {"beside it", GDK_CAP_BUTT, GDK_JOIN_MITER, 5, -5, 3},
        {"on it", GDK_CAP_BUTT, GDK_JOIN_MITER, 5, 1, 0},
        {"beyond a cut end", GDK_CAP_BUTT, GDK_JOIN_MITER, -2, 0, 2},
        {"beyond an extended end", GDK_CAP_PROJECTING, GDK_JOIN_MITER, -5, 0, 3},
        {"beyond a round end", GDK_CAP_ROUND, GDK_JOIN_MITER, -3, -4, 3},
        {"in a pointed corner", GDK_CAP_BUTT, GDK_JOIN_MITER, 21.9, -1.9, 0},
        {"beside a cut corner", GDK_CAP_BUTT, GDK_JOIN_BEVEL, 22, -2, std::sqrt(2)},
        {"beside a round corner", GDK_CAP_BUTT, GDK_JOIN_ROUND, 23, -4, 3},
    };
    for (const auto &c : cases) {
        OvCanvasLine *line = line_new(seen, {0, 0, 20, 0, 20, 20});
        ov_canvas_item_set(line, "width_units", 4.0, "cap_style", c.cap, "join_style", c.join, nullptr);
        EXPECT_NEAR(distance(line, c.x, c.y), c.distance, 1e-9) << c.what;
    }
}

TEST(CanvasLine, CoversThePixelsThatItRunsThrough)
{
    CanvasWindow seen;
    OvCanvasLine *line = line_new(seen, {0, 10, 100, 10});
    ov_canvas_item_set(line, "width_pixels", 1, nullptr);
    seen.settle();
    EXPECT_EQ(box_of(line), "-2,8,102,12");
    EXPECT_EQ(seen.colour(50, 10), 0xFF0000u);
    // One pixel of width must fill one row, not spread over rows 9 and 10 or 10 and 11 in a paler
    // colour.
    EXPECT_NE(seen.colour(50, 9), 0xFF0000u);
    EXPECT_NE(seen.colour(50, 11), 0xFF0000u);
    EXPECT_EQ(seen.colour(99, 10), 0xFF0000u) << "its ends aren't blurred";
    // The line ends at 100, so pixel 100 must already look like the background at 101.
    EXPECT_EQ(seen.colour(100, 10), seen.colour(101, 10));
}

// An object over a whole column at a large zoom is longer than the library can count pixels.
TEST(CanvasShapes, ArePaintedAtAnyLength)
{
    constexpr double bottom = 20e6;
    for (const char *kind : {"line", "polygon", "ellipse"}) {
        SCOPED_TRACE(kind);
        CanvasWindow seen;
        ov_canvas_set_scroll_region(seen.canvas, 0, 0, 400, bottom);
        if (*kind == 'l') {
            const Owned<OvCanvasPoints, ov_canvas_points_free> points(points_of({30, 0, 30, bottom}));
            ov_canvas_item_new(seen.root, ov_canvas_line_get_type(), "points", points.get(), "fill_color", "red",
                               "width_pixels", 5, nullptr);
        } else if (*kind == 'p') {
            const Owned<OvCanvasPoints, ov_canvas_points_free> points(
                points_of({20, 0, 40, 0, 40, bottom, 20, bottom}));
            ov_canvas_item_new(seen.root, ov_canvas_polygon_get_type(), "points", points.get(), "fill_color", "red",
                               nullptr);
        } else {
            OvCanvasRE *ellipse = between(seen.root, ov_canvas_ellipse_get_type(), 20, 0, 40, bottom);
            ov_canvas_item_set(ellipse, "fill_color", "red", nullptr);
        }
        // Looks at the top and at 10000000, the middle of the object. Column 30 is in the middle
        // of all three shapes.
        for (const int y : {0, 10000000}) {
            ov_canvas_scroll_to(seen.canvas, 0, y);
            seen.settle();
            // The ellipse is left out at the top, where it is still a thin tip: 50 pixels down, it
            // reaches only about 0.03 to either side of column 30.
            if (y || *kind != 'e') {
                EXPECT_EQ(seen.colour(30, y + 50), 0xFF0000u) << y;
            }
        }
    }
}
