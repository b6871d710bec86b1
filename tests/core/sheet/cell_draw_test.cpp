/*
 * Checks where a cell's text is placed and what becomes of it when the room is too small, first
 * through the computed layout and finally through drawn pixels. DrawnCell builds a book with one
 * styled and rendered cell, and its place() runs the layout for a given area. That run can also
 * change the rendered value, turning a number into marks or repeating a text, so most tests call
 * place() first and then look at the text or the Pango layout.
 */
#include "core/sheet/autofit.h"
#include "core/sheet/cell_draw.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/style/sheet_style.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <map>

namespace
{
// A cell of 100 by 60 pixels.
struct DrawnCell {
    // Sizes and style are set before the text, and rendering comes last, so the rendered value
    // already reflects them all. The cell belongs to the book held beside it and is valid only as
    // long as this object lives.
    DrawnCell(const char *text, StyleHAlignFlags h, StyleVAlignFlags v, bool wrap = false)
    {
        Sheet *sheet = book.sheet();
        sheet_col_set_size_pixels(sheet, 0, 100, true);
        sheet_row_set_size_pixels(sheet, 0, 60, true);
        QdlStyle *style = mstyle_new();
        mstyle_set_align_h(style, h);
        mstyle_set_align_v(style, v);
        mstyle_set_wrap_text(style, wrap);
        const Range a1 = {{0, 0}, {0, 0}};
        sheet_style_apply_range(sheet, &a1, style);
        cell = sheet_cell_fetch(sheet, 0, 0);
        sheet_cell_set_text(cell, text, nullptr);
        cell_render_value(cell, false);
    }

    // Where the text begins, in pixels from the corner of the area for text.
    std::pair<int, int> place(int width, int height, int h_center = -1)
    {
        RGB16 color;
        int x = 0, y = 0;
        // The layout works in Pango units, 1024 to a pixel, so the sizes are scaled up here. A
        // negative h_center means that no centre is given and is passed as a plain -1.
        EXPECT_TRUE(cell_calc_layout(cell, cell->rendered_value, 1, width * PANGO_SCALE, height * PANGO_SCALE,
                                     h_center < 0 ? -1 : h_center * PANGO_SCALE, &color, &x, &y));
        // The layout counts from the corner of the cell. Taking off the margin and one more pixel
        // makes 0, 0 the corner of the area for text, so the tests needn't know the margins.
        const int left = int(cell_col_info(cell)->margin_a) + 1, top = int(cell_row_info(cell)->margin_a) + 1;
        return {pango_to_pixels(x) - left, pango_to_pixels(y) - top};
    }
    std::string text() const { return rendered_value_get_text(cell->rendered_value); }

    TestBook book;
    Cell *cell;
};
} // namespace

TEST(CellDraw, PlacesTheText)
{
    DrawnCell middle("abc", HALIGN_CENTER, VALIGN_CENTER);
    const int width = cell_rendered_width(middle.cell), height = cell_rendered_height(middle.cell);
    const auto expect_near = [](std::pair<int, int> at, int x, int y) {
        EXPECT_NEAR(at.first, x, 1);
        EXPECT_NEAR(at.second, y, 1);
    };
    expect_near(middle.place(95, 55), (95 - width) / 2, (55 - height) / 2);
    // With a centre given, the text is centred on pixel 70 and not on the middle of the area.
    expect_near(middle.place(95, 55, 70), 70 - width / 2, (55 - height) / 2);
    // The area is lower than the text, so plain centring would give a negative start and cut off
    // the top. The text begins at 0 instead.
    expect_near(middle.place(95, 5), (95 - width) / 2, 0);
    expect_near(DrawnCell("abc", HALIGN_RIGHT, VALIGN_BOTTOM).place(95, 55), 95 - width, 55 - height);
    expect_near(DrawnCell("abc", HALIGN_LEFT, VALIGN_TOP).place(95, 55), 0, 0);
    expect_near(DrawnCell("=abs()", HALIGN_GENERAL, VALIGN_TOP).place(95, 55), 0,
                0); // a long error is read from its start
    expect_near(DrawnCell("abc", HALIGN_CENTER_ACROSS_SELECTION, VALIGN_TOP).place(95, 55), (95 - width) / 2, 0);

    RGB16 color;
    int x, y;
    // An area without width has no room for text; the result false tells the caller that there is
    // nothing to draw.
    EXPECT_FALSE(cell_calc_layout(middle.cell, middle.cell->rendered_value, 1, 0, 100, -1, &color, &x, &y));
}

TEST(CellDraw, NumbersBecomeMarksAndTextsAreCut)
{
    DrawnCell number("12345.5", HALIGN_RIGHT, VALIGN_TOP), text("a long text", HALIGN_LEFT, VALIGN_TOP),
        formula("=1000000*2", HALIGN_LEFT, VALIGN_TOP);
    // The column is still 100 pixels wide here: the width handed to the layout decides, not that
    // of the column.
    number.place(20, 55);
    EXPECT_EQ(number.text(), "#######");
    sheet_col_set_size_pixels(number.book.sheet(), 0, 20, true);
    number.place(20, 55);
    // The marks were made for the narrow column. Widening it has to drop the rendered value, or
    // the marks would stay although the number fits again.
    sheet_col_set_size_pixels(number.book.sheet(), 0, 100, true); // as wide as it was before
    EXPECT_FALSE(cell_is_rendered(number.cell));
    text.place(20, 55);
    EXPECT_EQ(text.text(), "a long text");
    // The result, 2000000, is a number, but with formulas on display the cell shows a text, which
    // must not turn into marks. The flag is set after the cell was rendered, hence the second
    // rendering.
    formula.book.sheet()->display_formulas = true;
    cell_render_value(formula.cell, false);
    formula.place(20, 55);
    EXPECT_EQ(formula.text(), "=1000000*2");
}

TEST(CellDraw, FillsTheCell)
{
    DrawnCell repeated("ab", HALIGN_FILL, VALIGN_TOP);
    const int width = cell_rendered_width(repeated.cell);
    // Room for three and a half copies gives three whole ones. They are joined by zero-width
    // spaces, which take no room.
    repeated.place(width * 7 / 2, 55);
    EXPECT_EQ(repeated.text(), "ab\u200bab\u200bab");

    DrawnCell lines("a\nb\nc", HALIGN_LEFT, VALIGN_JUSTIFY);
    const int height = lines.cell->rendered_value->layout_natural_height;
    // Three lines have two gaps between them, so 20 spare pixels become 10 pixels of spacing each.
    // The natural height is in Pango units and has to be divided first.
    lines.place(95, height / PANGO_SCALE + 20);
    EXPECT_NEAR(pango_layout_get_spacing(lines.cell->rendered_value->layout.get()), 10 * PANGO_SCALE, PANGO_SCALE);

    DrawnCell wrapped("these words need more than a line", HALIGN_LEFT, VALIGN_TOP, true);
    wrapped.place(95, 55);
    EXPECT_GT(pango_layout_get_line_count(wrapped.cell->rendered_value->layout.get()), 1);
}

// Its end would be cut off without a word.
TEST(CellDraw, WrappedTextsBreakWordsThatAreLongerThanALine)
{
    // The first text breaks at its space, the second inside its only word, and the number stays on
    // one line even though it is wider than the area.
    const struct {
        const char *text;
        int lines;
    } cases[] = {{"pindakaas havermout", 2}, {"pindakaashavermoutontbijt", 2}, {"1.23456789012345e+29", 1}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.text);
        DrawnCell cell(c.text, HALIGN_LEFT, VALIGN_TOP, true);
        cell.place(95, 55);
        PangoLayout *layout = cell.cell->rendered_value->layout.get();
        EXPECT_EQ(pango_layout_get_line_count(layout), c.lines);
        int width;
        pango_layout_get_size(layout, &width, nullptr);
        EXPECT_EQ(width <= 95 * PANGO_SCALE, c.lines > 1);
        // A fitted column is made wide enough for the longest word. Only the two texts without a
        // space need more than the 100 pixels there are.
        EXPECT_EQ(sheet_col_size_fit_pixels(cell.book.sheet(), 0) > 100, !strchr(c.text, ' ')); // then it is whole
    }
}

TEST(CellDraw, AWordAloneOnItsLineIsNotSpread)
{
    DrawnCell cell("a b c d e f g h i j k l m n o p q r thelazydogs now", HALIGN_JUSTIFY, VALIGN_TOP);
    cell.place(80, 55);
    std::map<std::string, int> widths;
    PangoLayout *layout = cell.cell->rendered_value->layout.get();
    cell_each_line(layout, [&](const PangoLayoutLine *line, const PangoRectangle &area, int) {
        widths[cell.text().substr(size_t(line->start_index), size_t(line->length))] = area.width / PANGO_SCALE;
    });
    EXPECT_NEAR(widths["a b c d e f g "], 80, 1);
    // Looking up a missing key in the map would add it with width 0, which passes the next check.
    // So the line must be known to exist first.
    ASSERT_TRUE(widths.contains("thelazydogs "));
    EXPECT_LT(widths["thelazydogs "], 75);
    EXPECT_TRUE(pango_layout_get_justify(layout));
}

TEST(CellDraw, StaysInsideTheCell)
{
    DrawnCell cell("a text much longer than its cell", HALIGN_CENTER, VALIGN_CENTER);
    const Owned<cairo_surface_t, cairo_surface_destroy> surface(
        cairo_image_surface_create(CAIRO_FORMAT_RGB24, 140, 80));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(surface.get()));
    cairo_set_source_rgb(cr.get(), 1, 1, 1);
    cairo_paint(cr.get());
    cell_draw(cell.cell, cr.get(), 20, 10, -1, -1, -1);
    cairo_surface_flush(surface.get());
    // The bounds start the wrong way round, so the first pixel that isn't white sets both. If
    // nothing were drawn, they would stay at 140 and -1 and the checks would fail.
    int left = 140, right = -1;
    const auto *pixels = reinterpret_cast<const uint32_t *>(cairo_image_surface_get_data(surface.get()));
    // A pixel of this format takes four bytes, so the rows of 140 follow each other without
    // padding and i % 140 is the column. The top byte is unused and masked out.
    for (int i = 0; i < 140 * 80; ++i)
        if ((pixels[i] & 0xffffff) != 0xffffff) {
            left = std::min(left, i % 140);
            right = std::max(right, i % 140);
        }
    const ColRowInfo *col = cell_col_info(cell.cell);
    EXPECT_NEAR(left, 20 + int(col->margin_a) + 1, 3);
    EXPECT_GE(left, 20 + int(col->margin_a) + 1);
    // The cell begins at 20 and is 100 pixels wide, so its last pixel is 119. The text must come
    // close to the margin on both sides, which shows that it is cut there, but never cross it.
    EXPECT_NEAR(right, 119 - int(col->margin_b), 3);
    EXPECT_LE(right, 119 - int(col->margin_b));

    // Halves are rounded away from zero on both sides: 1536 units are 1.5 pixels and give 2, while
    // 1535 give 1.
    const int places[][2] = {{-1536, -2}, {-1535, -1}, {1535, 1}, {1536, 2}};
    for (const auto &[units, pixel] : places)
        EXPECT_EQ(pango_to_pixels(units), pixel);
}
