/*
 * Follows borders and fills from the cells of a sheet to what is seen of them. A StyleRow is
 * filled with one row, stepped and filled with the next; only then are the lines of the first row
 * settled, because a line between two cells may belong to either. The tests read these lines as
 * text, paint them and look at the pixels, or ask the sheet what a range has in common and how far
 * its visible styles reach.
 */
#include "base/text.h"
#include "core/sheet/sheet.h"
#include "core/style/border_draw.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

static void set_borders(Sheet *sheet, const Range &r, StyleBorderType line_type,
                        std::initializer_list<StyleBorderLocation> places)
{
    // Places that aren't named stay null; the named ones share a single border object.
    StyleBorder *borders[STYLE_BORDER_EDGE_MAX] = {};
    const OwnedBorder border(style_border_fetch(line_type, style_color_black(), STYLE_BORDER_HORIZONTAL));
    for (const StyleBorderLocation place : places)
        borders[place] = border.get();
    sheet_style_apply_border(sheet, &r, borders);
}

static void set_pattern(Sheet *sheet, const Range &r, int pattern)
{
    QdlStyle *pstyle = mstyle_new();
    mstyle_set_pattern(pstyle, pattern);
    sheet_style_apply_range(sheet, &r, pstyle);
}

// "g" for a grid line, "." for none, otherwise the number of the line type.
static std::string shown(const StyleBorder *line)
{
    // The line that stands for the grid is an object of its own and has to be told apart before
    // its type is read.
    return !line ? "." : line == style_border_none() ? "g" : std::to_string(line->line_type);
}

TEST(StyleRows, JoinTheLinesOfNeighbours)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    set_pattern(sheet, {{1, 0}, {1, 0}}, 1);                                         // B1
    set_borders(sheet, {{3, 0}, {3, 0}}, STYLE_BORDER_THICK, {STYLE_BORDER_BOTTOM}); // D1, which takes D2's own line
    const auto fetch = [&](bool hide_grid) {
        StyleRow sr(0, 4, hide_grid);
        sheet_style_get_row(sheet, 0, &sr);
        style_row_step(&sr);
        sheet_style_get_row(sheet, 1, &sr);
        std::string lines;
        for (int col = 0; col <= 5; ++col)
            lines += shown(sr.vertical[col]);
        lines += " ";
        for (int col = 0; col <= 4; ++col)
            lines += shown(sr.bottom[col]);
        return lines;
    };
    // Six vertical lines, then five bottom lines, of the first row. The fill of B1 hides the grid
    // on both its sides and below it, and D1 shows its thick line, number 5.
    EXPECT_EQ(fetch(false), "g..ggg g.g5g");
    EXPECT_EQ(fetch(true), "...... ...5.");
}

// The black pixels of the cell B2 and around it: the cell reaches from (100, 20) to (150, 40), its neighbours are
// empty.
static std::string drawn(StyleBorderType line_type)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    sheet->hide_grid = true;
    set_borders(sheet, {{1, 1}, {1, 1}}, line_type,
                {STYLE_BORDER_TOP, STYLE_BORDER_BOTTOM, STYLE_BORDER_LEFT, STYLE_BORDER_RIGHT});
    const Owned<cairo_surface_t, cairo_surface_destroy> surface(
        cairo_image_surface_create(CAIRO_FORMAT_RGB24, 200, 60));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(surface.get()));
    cairo_set_source_rgb(cr.get(), 1, 1, 1);
    cairo_paint(cr.get());
    // Three columns of 50 that start at x 50, which puts the left edge of B at 100.
    ByColumn<double> widths(0, 2, 50);
    StyleRow sr(0, 2, true);
    sheet_style_get_row(sheet, 0, &sr);
    for (int row = 0; row <= 2; ++row) {
        style_row_step(&sr);
        sheet_style_get_row(sheet, row + 1, &sr);
        style_borders_row_draw(sr, cr.get(), 50, row * 20, row * 20 + 20, widths, true);
    }
    cairo_surface_flush(surface.get());
    const auto is_black = [&](int x, int y) {
        // The index counts pixels of four bytes, which fits a row of 200 without padding; the mask
        // drops the unused top byte.
        return (reinterpret_cast<uint32_t *>(cairo_image_surface_get_data(surface.get()))[y * 200 + x] & 0xffffff) == 0;
    };
    std::string runs;
    for (const int y : {18, 19, 20, 21, 22, 30}) {
        runs += text_printf("%d:", y);
        // Notes where black begins and the last black pixel before it ends: black from 100 to 150
        // gives " 100-150".
        for (int x = 1; x < 200; ++x)
            if (is_black(x, y) != is_black(x - 1, y))
                runs += text_printf(is_black(x, y) ? " %d" : "-%d", is_black(x, y) ? x : x - 1);
        runs += "\n";
    }
    return runs;
}

TEST(StyleRows, LinesMeetAtTheCorners)
{
    EXPECT_EQ(drawn(STYLE_BORDER_THIN), "18:\n19:\n20: 100-150\n21: 100-100 150-150\n22: 100-100 150-150\n"
                                        "30: 100-100 150-150\n");
    // Two lines with a gap between them: the outer frame runs at 99 and 151, the inner at 101 and
    // 149, and at y 20 only the outer sides are black.
    EXPECT_EQ(drawn(STYLE_BORDER_DOUBLE), "18:\n19: 99-151\n20: 99-99 151-151\n21: 99-99 101-149 151-151\n"
                                          "22: 99-99 101-101 149-149 151-151\n30: 99-99 101-101 149-149 151-151\n");
    EXPECT_EQ(drawn(STYLE_BORDER_MEDIUM), "18:\n19: 99-150\n20: 99-150\n21: 99-100 149-150\n22: 99-100 149-150\n"
                                          "30: 99-100 149-150\n");
}

TEST(UniformStyles, TellWhatDiffers)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    sheet_style_update_grid_color(sheet);
    const auto uniform = [&](const Range &r) {
        QdlStyle *style = nullptr;
        StyleBorder *borders[STYLE_BORDER_EDGE_MAX];
        // Hands out references to the style and the borders, so both are released below. A null
        // border means that the lines differ within the range.
        sheet_style_get_uniform(sheet, &r, &style, borders);
        std::string facts = mstyle_is_element_conflict(style, MSTYLE_PATTERN) ? "pattern differs; " : "";
        for (StyleBorder *border : borders) {
            facts += shown(border);
            style_border_unref(border);
        }
        mstyle_unref(style);
        return facts;
    };
    // top bottom left right, diagonals, inside lines
    set_borders(sheet, {{0, 0}, {0, 0}}, STYLE_BORDER_THIN, {STYLE_BORDER_TOP});
    EXPECT_EQ(uniform({{0, 0}, {0, 0}}), "1ggggggg");
    EXPECT_EQ(uniform({{0, 0}, {1, 0}}), ".ggggggg");

    const Range table = {{2, 10}, {6, 50000}};
    set_borders(sheet, table, STYLE_BORDER_THICK, {STYLE_BORDER_BOTTOM, STYLE_BORDER_LEFT, STYLE_BORDER_HORIZ});
    EXPECT_EQ(uniform(table), "g55ggg5g");
    set_pattern(sheet, {{3, 40000}, {3, 40000}}, 2);
    // One row with another line on top is enough to end the agreement of the inner horizontal
    // lines, the seventh place.
    set_borders(sheet, {{2, 30000}, {6, 30000}}, STYLE_BORDER_DASHED, {STYLE_BORDER_TOP});
    EXPECT_EQ(uniform(table), "pattern differs; g55ggg.g");
}

TEST(StyleExtent, CoversWhatShowsInEmptyCells)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    const auto extent = [&](bool by_column) {
        Range r = {{0, 0}, {0, 0}};
        // One entry per column. With it, a style that fills a column no longer stretches the
        // extent down: D still adds its width, but the rows end at 10.
        std::vector<const QdlStyle *> common(SHEET_MAX_COLS);
        sheet_style_get_extent(sheet, &r, by_column ? common.data() : nullptr);
        return std::string(range_name(&r));
    };
    const Range cell = {{2, 9}, {2, 9}}, column = {{3, 0}, {3, SHEET_MAX_ROWS - 1}};
    QdlStyle *red = mstyle_new();
    mstyle_set_color(red, MSTYLE_COLOR_BACK, style_color_new_name("red"));
    sheet_style_apply_range(sheet, &cell, red);
    // A background color without a pattern paints nothing, so the extent stays at A1.
    EXPECT_EQ(extent(false), "A1");
    set_pattern(sheet, cell, 1);
    EXPECT_EQ(extent(false), "A1:C10");
    set_pattern(sheet, column, 1);
    EXPECT_EQ(extent(false), "A1:D65536");
    EXPECT_EQ(extent(true), "A1:D10");
}
