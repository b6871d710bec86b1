// Lines between cells, as previews show them.

#include "canvas/geometry.h"
#include "support/canvas_window.h"
#include "widgets/dashed_line.h"

#include <gtest/gtest.h>

// Draws a horizontal line on a canvas and reads pixels across its middle, once as created and then
// after each change of the dash index, which has to show without making a new line.
TEST(DashedLine, LooksLikeABorder)
{
    CanvasWindow window;
    const Owned<OvCanvasPoints, ov_canvas_points_free> points(ov_canvas_points_from({10, 50, 150, 50}));
    auto *line = static_cast<QuadrelDashedCanvasLine *>(ov_canvas_item_new(
        window.root, quadrel_dashed_canvas_line_get_type(), "points", points.get(), "fill_color", "black", nullptr));
    const auto column = [&] { // what is painted at and around the line
        window.settle();
        std::string pixels;
        // Seven pixels from top to bottom, with the line's own y of 50 as the fourth: "..#.#.." is
        // paint at 49 and 51.
        for (int y = 47; y <= 53; ++y)
            pixels += window.colour(80, y) == 0 ? '#' : '.';
        return pixels;
    };
    EXPECT_EQ(column(), "...#...");
    quadrel_dashed_canvas_line_set_dash_index(line, STYLE_BORDER_DOUBLE);
    EXPECT_EQ(column(), "..#.#..");
    quadrel_dashed_canvas_line_set_dash_index(line, STYLE_BORDER_THICK);
    EXPECT_EQ(column(), "..###..");
}
