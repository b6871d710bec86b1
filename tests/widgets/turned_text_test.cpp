/*
 * Checks that a text on a canvas turns anticlockwise around its anchor, by looking for black at
 * one point for each of four angles.
 */
#include "support/canvas_window.h"
#include "widgets/turned_text.h"

#include <gtest/gtest.h>

TEST(TurnedText, TurnsAgainstTheClockAroundItsPlace)
{
    CanvasWindow window;
    OvCanvasItem *text =
        ov_canvas_item_new(window.root, turned_text_get_type(), "text", "████", "size_points", 12.0, "x", 100.0, "y",
                           100.0, "anchor", GTK_ANCHOR_WEST, "fill_color", "black", nullptr);
    const struct {
        double angle;
        // The west anchor puts the text to the right of (100, 100). As y grows downwards, 90
        // degrees takes it up to (100, 85).
        int x, y;
    } cases[] = {{0, 115, 100}, {90, 100, 85}, {-90, 100, 115}, {180, 85, 100}};
    for (const auto &shown : cases) {
        ov_canvas_item_set(text, "angle", shown.angle, nullptr);
        window.settle();
        // Looks at all four points each time: just the one for the current angle may be black.
        for (const auto &[angle, x, y] : cases)
            EXPECT_EQ(window.colour(x, y) == 0, angle == shown.angle) << shown.angle << " at " << x << "," << y;
    }
}
