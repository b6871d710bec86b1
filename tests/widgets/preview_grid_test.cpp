/*
 * Checks that a class derived from PreviewGrid decides what is painted on a canvas.
 * sample_get_type registers a class that overrides the width, style and value of cells, and the
 * test puts an item of it on a canvas. After each change of properties the window has to settle
 * before single pixels are read back.
 */
#include "widgets/preview_grid.h"

#include "support/canvas_window.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

static OwnedStyle filled(uint8_t red, uint8_t green, uint8_t blue)
{
    OwnedStyle style(mstyle_new_default());
    mstyle_set_pattern(style.get(), 1);
    mstyle_set_color(style.get(), MSTYLE_COLOR_BACK, style_color_new_i8(red, green, blue));
    return style;
}

namespace
{
// The style is a member so that get_style can hand out a bare pointer that lives as long as the
// item.
struct SampleFields {
    OwnedStyle red = filled(0xff, 0, 0);
};
struct Sample : PreviewGrid, SampleFields {};
} // namespace

// The first column is narrow, the second one red, and the third one has something in it.
static GType sample_get_type()
{
    // A static local, since GObject takes a type name only once.
    static const GType type = object_class_register<Sample, SampleFields, PreviewGridClass>(
        "Sample", preview_grid_get_type(), [](PreviewGridClass *klass) {
            klass->get_col_width = [](PreviewGrid *, int col) { return col == 0 ? 20 : -1; };
            // Null leaves the cell to the default style, which is why (10, 10) turns green further
            // down.
            klass->get_style = [](PreviewGrid *pg, int col, int) {
                return col == 1 ? static_cast<Sample *>(pg)->red.get() : nullptr;
            };
            klass->get_value = [](PreviewGrid *, int col, int) {
                return col == 2 ? value_new_string("\u2588\u2588") : nullptr;
            };
        });
    return type;
}

TEST(PreviewGrid, PaintsWhatItsClassSays)
{
    core_start();
    CanvasWindow window;
    ov_canvas_set_scroll_region(window.canvas, -1, -1, 200, 100);
    OvCanvasItem *grid = ov_canvas_item_new(window.root, sample_get_type(), "default-row-height", 30, nullptr);
    window.settle();
    EXPECT_EQ(window.colour(10, 10), 0xffffffu);
    // The first column is 20 wide, so x = 53 lies in the second, red one.
    EXPECT_EQ(window.colour(21 + 32, 10), 0xff0000u);
    EXPECT_EQ(window.colour(85 + 8, 22), 0x000000u) << "a text at the bottom left";
    EXPECT_EQ(window.colour(10, 31), 0xffffffu);
    const OwnedStyle green = filled(0, 0xff, 0);
    ov_canvas_item_set(grid, "default-style", green.get(), "render-gridlines", true, nullptr);
    window.settle();
    EXPECT_EQ(window.colour(10, 10), 0x00ff00u);
    // Back to a style without a fill: the pixel at y = 31, just below the 30 high first row, was
    // white before and now has the grey of a gridline.
    const OwnedStyle plain(mstyle_new_default());
    ov_canvas_item_set(grid, "default-style", plain.get(), nullptr);
    window.settle();
    EXPECT_EQ(window.colour(10, 31), 0xc7c7c7u);
}
