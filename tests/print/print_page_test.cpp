// What stands on a printed page, and where. Pages are drawn into a script, in which texts and places can be read.

#include "base/text.h"
#include "core/command/cmd_object_raise.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/autofit.h"
#include "core/sheet/merge.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/sheet_object.h"
#include "core/style/sheet_style.h"
#include "core/style/style.h"
#include "core/workbook/workbook.h"
#include "print/print_cells.h"
#include "print/print_job.h"
#include "support/area.h"
#include "support/paper.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

namespace
{
// A book with a form for paper of A4 size and a job that prints it. Tests change pi, which is the
// form's own setting and not a copy, and read what page() draws. The order of the members matters:
// form is made from the sheet's settings, and pi refers into it.
struct PrintedBook : TestBook {
    explicit PrintedBook(const char *text) : TestBook(text)
    {
        pi.header = pi.footer = {};
        pi.print_grid_lines = true; // the cells begin exactly a point after the margins
    }
    // Lays out the sheets the first time and then draws from the same pages. A test that has added
    // pages of its own keeps them. Later changes to pi show in the drawing, but where pages are
    // cut changes only after job.pages is cleared.
    std::string page(size_t index = 0)
    {
        if (job.pages.empty())
            for (Sheet *sheet : wb->sheets)
                print_job_add(&job, sheet, nullptr, form);
        EXPECT_LT(index, job.pages.size());
        return script_of([&](cairo_t *cr) { print_one_page(&job, cr, index); });
    }
    std::shared_ptr<PrintForm> form = std::make_shared<PrintForm>(*sheet()->print_info, 595.276, 841.89);
    PrintInformation &pi = form->pi;
    SheetPrintJob job;
};
} // namespace

TEST(PrintPage, PlacesHeadersAndFooters)
{
    PrintedBook book("[One]\nfirst\n[Two]\nsecond");
    PrintInformation &pi = book.pi;
    pi.header = {"&[TAB]", "", ""};
    pi.footer = {"", "", "Page &[PAGE] of &[PAGES]"};
    pi.margins.header = 36;
    pi.margins.footer = 30;
    pi.margins.left = 50;
    pi.margins.top.points = 72;
    // The second sheet's page. Its number goes on from the first sheet's, so it is 2 of 2.
    const std::string page = book.page(1);
    // The band begins one point left of the margin of 50 and one above the header's 36.
    EXPECT_NE(page.find("n 49 35 "), std::string::npos); // the header's band
    EXPECT_TRUE(texts(page).starts_with("Two@50,45 Page 2 of 2@")) << texts(page);
    // 4 points right of the margin of 50 and 11 below that of 72. The other tests have the same
    // distances from their margins of 0 and 120.
    EXPECT_TRUE(texts(page).ends_with(" second@54,83")) << texts(page);

    // The page isn't laid out anew; the drawing reads the margin. The footer is now the first
    // text, as the header is left out rather than drawn over the cells.
    pi.margins.top.points = 36; // no room between the header and the cells
    EXPECT_TRUE(texts(book.page(0)).starts_with("Page 1 of 2@")) << texts(book.page(0));
}

TEST(PrintPage, RepeatsRowsAndColumnsOnce)
{
    PrintedBook book("corner | | | top\n\n\n\nleft | | | own");
    book.pi.repeat_top = {true, area("A1:IV2")};
    book.pi.repeat_left = {true, area("A1:B65536")};
    const Range own = area("D5:D9");
    print_job_add(&book.job, book.sheet(), &own, book.form);
    // Two columns of 48 points and two rows of 12.75 stand before the page's own.
    EXPECT_EQ(texts(book.page()), "corner@4,131 top@100,131 left@4,157 own@100,157");
    // Places are in the scaled units. The margin and the point after it keep their size on paper
    // and become 240 and 2, so 120 + 1 + 10 turns into 240 + 2 + 10, and 1 + 3 into 2 + 3. The
    // columns are still 48 units wide, which gives 5 + 96 for D.
    book.job.pages[0].scale_x = book.job.pages[0].scale_y = 0.5;
    EXPECT_TRUE(texts(book.page()).starts_with("corner@5,252 top@101,252 ")); // under a scale of one half
}

// Columns that repeat and the page's own have 48 points each.
TEST(PrintPage, ATextFromColumnsThatRepeatFlowsOverThePagesOwn)
{
    // The text begins in A1, and "five" stands in E2. A text listed twice is drawn once for the
    // repeated columns and once for the page's own. In the third case it starts at 4 - 48, one
    // column further left, and "five" has moved right, as C now stands before D and E. In the last
    // case A isn't on the page, so the text isn't either.
    const struct {
        const char *repeated;
        bool goes_on; // the columns between stand on an earlier page
        const char *own, *texts;
    } cases[] = {
        {"A1:A65536", false, "D1:H2",
         "Sales and costs of both years@4,131 Sales and costs of both years@4,131 five@100,144"}, // in two parts
        {"A1:A65536", true, "D1:H2",
         "Sales and costs of both years@4,131 Sales and costs of both years@4,131 five@100,144"},
        {"A1:A65536", true, "C1:H2",
         "Sales and costs of both years@-44,131 five@148,144"}, // what the page before has no room for
        {"B1:B65536", true, "D1:H2", "five@100,144"},           // never without its beginning
    };
    for (const auto &c : cases) {
        PrintedBook book("Sales and costs of both years\n | | | | five");
        book.pi.repeat_left = {true, area(c.repeated)};
        const Range own = area(c.own);
        print_job_add(&book.job, book.sheet(), &own, book.form);
        // Set by hand, since a job of one range has no earlier page from which it could follow.
        book.job.pages[0].cols_go_on = c.goes_on;
        EXPECT_EQ(texts(book.page()), c.texts) << c.repeated << " " << c.own;
    }
}

// Whether red is seen anywhere in a part of the page.
static bool has_red(const SheetPrintJob &job, int left, int top, int width, int height, size_t page = 0)
{
    constexpr int scale = 4; // so that some pixels are of one colour
    width *= scale;
    height *= scale;
    const Owned<cairo_surface_t, cairo_surface_destroy> surface(
        cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(surface.get()));
    // A new picture is black. It gets the white of paper first.
    cairo_set_source_rgb(cr.get(), 1, 1, 1);
    cairo_paint(cr.get());
    cairo_scale(cr.get(), scale, scale);
    // After the scale, so that left and top are in points like the page, and its chosen part comes
    // to the picture's corner.
    cairo_translate(cr.get(), -left, -top);
    print_one_page(&job, cr.get(), page);
    // Drawing may still be pending. Cairo asks for this before the pixels are read directly.
    cairo_surface_flush(surface.get());
    for (int y = 0; y < height; ++y) {
        // A row of the picture may have padding at its end, so the stride counts, in bytes, and
        // not the width.
        const uint8_t *row =
            cairo_image_surface_get_data(surface.get()) + y * cairo_image_surface_get_stride(surface.get());
        for (int x = 0; x < width; ++x) {
            const uint32_t pixel = reinterpret_cast<const uint32_t *>(row)[x];
            // Red is in bits 16 to 23 and blue in the lowest 8. White, grey and black have as much
            // blue as red and don't count, nor does the pale edge of a red line: 255 against 127
            // is too little.
            if ((pixel >> 16 & 255) > (pixel & 255) + 200)
                return true;
        }
    }
    return false;
}

TEST(PrintPage, WhatRepeatsKeepsItsLinesBesideTheGrid)
{
    PrintedBook book("corner | | | top\n\n\n\nleft | | | own");
    // One line runs below row 2 and one beside column B, just where the repeated part meets the
    // page's own cells and their grid.
    for (const auto &[element, orientation, range] :
         {std::tuple(MSTYLE_BORDER_BOTTOM, STYLE_BORDER_HORIZONTAL, "A2:F2"),
          std::tuple(MSTYLE_BORDER_RIGHT, STYLE_BORDER_VERTICAL, "B1:B9")}) {
        QdlStyle *line = mstyle_new();
        mstyle_set_border(line, element,
                          style_border_fetch(STYLE_BORDER_THIN, style_color_new_i8(255, 0, 0), orientation));
        const Range cells = area(range);
        sheet_style_apply_range(book.sheet(), &cells, line);
    }
    book.pi.repeat_top = {true, area("A1:IV2")};
    book.pi.repeat_left = {true, area("A1:B65536")};
    const Range own = area("D5:D9");
    print_job_add(&book.job, book.sheet(), &own, book.form);
    // The repeated rows end at 121 + 25.5 = 146.5, and the columns at 1 + 96 = 97. Each of the two
    // areas lies around one of these edges, beyond the corner.
    EXPECT_TRUE(has_red(book.job, 110, 140, 20, 12)) << "below the rows";
    EXPECT_TRUE(has_red(book.job, 90, 155, 14, 20)) << "beside the columns";
}

// The line at a page's edge may belong to a cell on another page, or beside what is printed.
TEST(PrintPage, ATableIsClosedOnEachPage)
{
    // Each line is set on cells just outside B3:C4, on the side that touches it: from below,
    // above, right and left.
    const struct {
        MStyleElementType element;
        StyleBorderOrientation orientation;
        const char *cells;
    } edges[] = {{MSTYLE_BORDER_TOP, STYLE_BORDER_HORIZONTAL, "B5:C5"},
                 {MSTYLE_BORDER_BOTTOM, STYLE_BORDER_HORIZONTAL, "B2:C2"},
                 {MSTYLE_BORDER_LEFT, STYLE_BORDER_VERTICAL, "D3:D4"},
                 {MSTYLE_BORDER_RIGHT, STYLE_BORDER_VERTICAL, "A3:A4"}};
    for (const auto &edge : edges) {
        PrintedBook book("\n\n | 1");
        QdlStyle *line = mstyle_new();
        mstyle_set_border(line, edge.element,
                          style_border_fetch(STYLE_BORDER_THIN, style_color_new_i8(255, 0, 0), edge.orientation));
        const Range cells = area(edge.cells);
        sheet_style_apply_range(book.sheet(), &cells, line);
        const Range own = area("B3:C4");
        print_job_add(&book.job, book.sheet(), &own, book.form);
        // The area holds the whole printed table, which reaches from 1 to 97 across and from 121
        // to 146.5 down.
        EXPECT_TRUE(has_red(book.job, 0, 110, 120, 50)) << edge.cells;
    }
}

// As in a filtered list: the line between two cells belongs to one of them, which may be hidden. Something may follow or not.
TEST(PrintPage, ATableIsClosedBesideWhatIsHidden)
{
    // With rows 2 and 3 and columns B and C hidden, these are the lines around A1. Some belong to
    // a hidden cell, and those of A3 and C1 are on the far side of what is hidden.
    const struct {
        MStyleElementType element;
        StyleBorderOrientation orientation;
        const char *cell;
    } edges[] = {{MSTYLE_BORDER_TOP, STYLE_BORDER_HORIZONTAL, "A2"},
                 {MSTYLE_BORDER_BOTTOM, STYLE_BORDER_HORIZONTAL, "A3"},
                 {MSTYLE_BORDER_RIGHT, STYLE_BORDER_VERTICAL, "A1"},
                 {MSTYLE_BORDER_RIGHT, STYLE_BORDER_VERTICAL, "C1"},
                 {MSTYLE_BORDER_LEFT, STYLE_BORDER_VERTICAL, "B1"}};
    // In the first text D4 follows behind the hidden cells, in the second the filled cells end
    // with hidden ones, and in the third there is nothing but A1.
    for (const char *text : {"1\n\n\n | | | 4", "1 | 2 | 3\n4 | 5 | 6\n7 | 8 | 9", "1"})
        for (const auto &edge : edges) {
            PrintedBook book(text);
            QdlStyle *line = mstyle_new();
            mstyle_set_border(line, edge.element,
                              style_border_fetch(STYLE_BORDER_THIN, style_color_new_i8(255, 0, 0), edge.orientation));
            const Range cell = area(edge.cell);
            sheet_style_apply_range(book.sheet(), &cell, line);
            colrow_set_visibility(book.sheet(), false, false, 1, 2);
            // Called to lay out the pages, which has_red needs.
            colrow_set_visibility(book.sheet(), true, false, 1, 2);
            (void)book.page();
            EXPECT_TRUE(has_red(book.job, 0, 110, 60, 30)) << edge.cell << " of " << text;
        }
}

// Where a page ends within merged cells or a high row, each line of their text stands whole on one page.
TEST(PrintPage, NoLineOfATextIsCutByAPagesEnd)
{
    PrintedBook book("WWW\n\nbelow");
    Sheet *sheet = book.sheet();
    QdlStyle *red = mstyle_new();
    mstyle_set_color(red, MSTYLE_COLOR_FORE, style_color_new_i8(255, 0, 0));
    mstyle_set_align_v(red, VALIGN_CENTER);
    const Range both = area("A1:A2");
    sheet_style_apply_range(sheet, &both, red);
    ASSERT_EQ(sheet_merge_add(sheet, &both, false, nullptr), Outcome::DONE);
    // 603 points in two rows are more than the 601.89 of a page, so it ends between them, at 300.
    // The middle of the merged cells is at 301.5, so the centred letters reach over that end.
    sheet_row_set_size_pts(sheet, 0, 300, true);
    sheet_row_set_size_pts(sheet, 1, 303, true); // the letters' middle is at the end of the first page
    const int top = int(book.pi.margins.top.points) + 1;
    (void)book.page();
    ASSERT_EQ(book.job.pages.size(), 2u);
    // The letters are finished below the last row of the first page, and the second page doesn't
    // draw them again. Both areas are measured from the top of the cells.
    EXPECT_TRUE(has_red(book.job, 0, top + 301, 60, 12, 0)) << "the letters' feet";
    EXPECT_FALSE(has_red(book.job, 0, top - 12, 60, 24, 1));

    book.pi.repeat_top = {true, area("A1:IV1")}; // only half of what is merged: the rest isn't drawn over other cells
    const Range own = area("A3:A4");
    // The pages were cut under the old settings and have to be made again.
    book.job.pages.clear();
    print_job_add(&book.job, sheet, &own, book.form);
    // The upper part of the letters shows in the repeated row, which ends at 300. Below it the
    // cells of row 3 begin, and no red may reach into them.
    EXPECT_TRUE(has_red(book.job, 0, top + 288, 60, 12));
    EXPECT_FALSE(has_red(book.job, 0, top + 303, 60, 12));
}

TEST(PrintPage, LongHeadersStandBesideEachOther)
{
    PrintedBook book("1");
    PrintInformation &pi = book.pi;
    pi.margins.header = 36;
    pi.margins.top.points = 72;
    const std::string text(60, 'm');
    // The cell's own text is counted too and taken off again. The header is read at each drawing,
    // so one layout serves for the three calls.
    const auto pieces = [&](const PrintHF &header) { // a text that is cut, and the dots behind it, are two
        pi.header = header;
        const std::string page = texts(book.page());
        return std::ranges::count(page, '@') - 1;
    };
    // A text that is cut counts twice, so three of them make six and two make four.
    EXPECT_EQ(pieces({text, text, text}), 6);
    EXPECT_EQ(pieces({text, "", text}), 4);
    EXPECT_EQ(pieces({"short", text, ""}), 2);
}

TEST(PrintPage, TextsThatNoWindowShowsAreForgotten)
{
    PrintedBook book("a long text that flows over | | \nanother one");
    // True as long as one of the two texts is still kept by its cell.
    const auto is_rendered = [&] { return cell_is_rendered(book.cell("A1")) || cell_is_rendered(book.cell("A2")); };
    // Printing has to render the texts, and this shows that it did. Otherwise the next check would
    // hold for cells that were never drawn.
    EXPECT_NE(texts(book.page()).find("flows"), std::string::npos);
    EXPECT_FALSE(is_rendered());
}

// The columns, counted from 0, at whose left edge the grid has a line in a row that begins at y.
static std::string verticals(const std::string &page, double y)
{
    std::string result;
    for (int col = 0; col < 10; ++col)
        for (const double start : {y, y + 1}) // where no line is above it, it begins below the horizontal one
            if (page.find(text_printf("%g %g m ", 1.5 + 48 * col, start)) != page.npos)
                result += std::to_string(col);
    return result;
}

TEST(PrintPage, TextsFlowOverAndMergedCellsAreOne)
{
    PrintedBook book("a text over more than two columns\nx | y\nall |\n | | end");
    const Range region = area("A3:B4");
    sheet_merge_add(book.sheet(), &region, true, nullptr);
    const std::string page = book.page();
    // The text of merged cells stands at their lower end: 169 is the line of row 4, 131 + 3 *
    // 12.75, though the text belongs to A3.
    EXPECT_TRUE(texts(page).starts_with("all@4,169 a text over more than two columns@4,131 x@4,")) << texts(page);
    EXPECT_EQ(verticals(page, 121).find_first_of("12"), std::string::npos) << verticals(page, 121);
    EXPECT_TRUE(verticals(page, 133.75).starts_with("0123"));
    // The merged A3:B4 has no line between A and B in either of its rows, which begin at 146.5 and
    // 159.25.
    EXPECT_TRUE(verticals(page, 146.5).starts_with("023"));
    EXPECT_TRUE(verticals(page, 159.25).starts_with("023"));
}

namespace
{
// Prints a cell of the given width, made from a text that has a style.
struct PrintedCell : PrintedBook {
    PrintedCell(const char *text, double width, const std::function<void(QdlStyle *)> &set_style) : PrintedBook(text)
    {
        // An empty Range starts and ends at 0, which is A1.
        const Range a1 = {};
        QdlStyle *style = mstyle_new();
        set_style(style);
        sheet_apply_style(sheet(), &a1, style);
        sheet_col_set_size_pts(sheet(), 0, width, true);
    }
};
} // namespace

TEST(PrintPage, NumbersThatDoNotFitBecomeMarksAndOthersStay)
{
    const auto money = [](QdlStyle *style) { mstyle_set_format_text(style, "0.00"); };
    const auto count = [](const std::string &text) { return std::ranges::count(text, '#'); };
    // What doesn't fit must not be cut, as 1234 would pass for the number. Marks fill the 30
    // points instead; how many depends on the font, hence the range.
    const std::string marks = texts(PrintedCell("1234567", 30, money).page());
    EXPECT_TRUE(count(marks) >= 2 && count(marks) <= 4) << marks;
    // The format adds 1000 letters to the digit, so that even a column of 6000 points is too
    // narrow.
    const auto very_long = [](QdlStyle *style) {
        mstyle_set_format_text(style, ("0\"" + std::string(1000, 'm') + "\"").c_str());
    };
    PrintedCell wide("1", 6000, very_long);
    // Before page() lays out the sheet, so that the wide column has room on one page.
    wide.form->width = 7000;
    // The marks end at 512, however wide the cell is.
    EXPECT_EQ(count(texts(wide.page())), 512);

    // A column that fits its number on the screen fits it on paper, whose digits are wider.
    for (const char *number : {"5", "-12", "211.5", "1234567.25"}) {
        PrintedCell fitted(number, 30, [](QdlStyle *) {});
        // The width comes from the digits on the screen. On paper they may need a little more, and
        // the number must still not turn into marks.
        sheet_col_set_size_pixels(fitted.sheet(), 0, sheet_col_size_fit_pixels(fitted.sheet(), 0), true);
        cell_render_value(fitted.cell("A1"), true); // as a window has it
        EXPECT_TRUE(texts(fitted.page()).starts_with(number + std::string("@"))) << texts(fitted.page());
        // Printing leaves the cell as the window had it: its rendered value is still there and
        // isn't marked as too wide by the paper's measures.
        EXPECT_EQ(fitted.cell("A1")->rendered_value->numeric_overflow, false);
    }
}

TEST(PrintPage, BreaksLinesAfterHyphensAndAtBlanks)
{
    PrintedCell book("well-known fact", 48, [](QdlStyle *style) {
        // Letters of one width, so that where the lines break depends less on the font.
        mstyle_set_font_name(style, "Monospace");
        mstyle_set_wrap_text(style, true);
    });
    const std::string lines = texts(book.page());
    // The hyphen stays at the end of the first line, and what follows it is a text of its own.
    EXPECT_TRUE(lines.starts_with("well-@4,") && lines.find(" known") != lines.npos &&
                lines.find(" fact") != lines.npos)
        << lines;
}

TEST(PrintPage, InBlackAndWhiteOnlyInkIsLeft)
{
    // Letters, background and border have a pure colour each, which appears in the script as three
    // numbers before "rgb". One of them left over is enough to fail below.
    PrintedCell book("text", 48, [](QdlStyle *style) {
        mstyle_set_color(style, MSTYLE_COLOR_FORE, style_color_new_i8(255, 0, 0));
        mstyle_set_color(style, MSTYLE_COLOR_BACK, style_color_new_i8(0, 255, 0));
        mstyle_set_pattern(style, 1);
        mstyle_set_border(
            style, MSTYLE_BORDER_TOP,
            style_border_fetch(STYLE_BORDER_THIN, style_color_new_i8(0, 0, 255), STYLE_BORDER_HORIZONTAL));
    });
    const auto has_colour = [&] {
        const std::string page = book.page();
        return page.find("1 0 0 rgb") != page.npos || page.find("0 1 0 rgb") != page.npos ||
               page.find("0 0 1 rgb") != page.npos;
    };
    // Shows that the search finds colours at all, without which the check for black and white
    // would prove nothing.
    EXPECT_TRUE(has_colour());
    book.pi.print_black_and_white = true;
    EXPECT_FALSE(has_colour());

    // This format tells a negative number by its red colour alone and shows -5 as 5. Without
    // colours the sign has to come back.
    PrintedCell loss("-5", 48, [](QdlStyle *style) { mstyle_set_format_text(style, "0;[Red]0"); });
    EXPECT_TRUE(texts(loss.page()).starts_with("5@"));
    loss.pi.print_black_and_white = true;
    EXPECT_TRUE(texts(loss.page()).starts_with("-5@")) << "else it is a gain";
}

// ---- Objects

namespace
{
// The fields of Ink itself stand apart from those of SheetObject, as the registration of the class
// takes them as a type of their own.
struct InkFields {
    double red = 0;
};
struct Ink : SheetObject, InkFields {};
} // namespace

static GType ink_get_type()
{
    // The type is registered at the first call, and later calls return the same one. GObject knows
    // a type by its name, which can't be registered twice.
    static const GType type = object_class_register<Ink, InkFields, SheetObjectClass>(
        "Ink", sheet_object_get_type(), [](SheetObjectClass *klass) {
            // Fills the rectangle from its own corner at 0, 0 in the size it is given; the caller
            // has moved the origin there. The red tells one object from another in the script, as
            // in "0.25 0 0.5 rgb".
            klass->print = [](const SheetObject *so, cairo_t *cr, double width, double height) {
                cairo_set_source_rgb(cr, static_cast<const Ink *>(so)->red, 0, 0.5);
                cairo_rectangle(cr, 0, 0, width, height);
                cairo_fill(cr);
            };
        });
    return type;
}

// Over B2:D4.
static void add_ink(Sheet *sheet, double red)
{
    // Ref gives up its reference at the end of the function. The object lives on with the sheet,
    // which prints it later.
    const Ref ink(static_cast<Ink *>(g_object_new(ink_get_type(), nullptr)));
    ink->red = red;
    SheetObjectAnchor anchor;
    const Range place = area("B2:D4");
    sheet_object_anchor_init(&anchor, &place, nullptr, nullptr, SO_DIR_UNTRACKED);
    sheet_object_set_anchor(ink.get(), &anchor);
    sheet_object_set_sheet(ink.get(), sheet);
}

TEST(PrintPage, ObjectsCoverEachOtherAsOnTheScreen)
{
    PrintedBook book("1");
    for (const double red : {0.25, 0.75})
        add_ink(book.sheet(), red);
    const std::string page = book.page();
    // What is drawn later covers what is before it, so the object added first must come first in
    // the script.
    const size_t lower = page.find("0.25 0 0.5 rgb"), upper = page.find("0.75 0 0.5 rgb");
    EXPECT_TRUE(lower != page.npos && upper != page.npos && lower < upper);
    // It begins at B2, 1 + 48 and 121 + 12.75, and ends at the upper left corner of D4: two
    // columns and two rows, 96 by 25.5.
    EXPECT_NE(page.find("49 133.75 96 25.5 rectangle"), std::string::npos) << page.substr(page.size() - 1000);
    // The last in the sheet's list is the lowest, here the one with 0.25, which was added first.
    // Once raised it is drawn after the other.
    cmd_object_raise(book.wbc, {book.sheet()->sheet_objects.back()}, CMD_OBJECT_PULL_TO_FRONT);
    const std::string raised = book.page();
    EXPECT_GT(raised.find("0.25 0 0.5 rgb"), raised.find("0.75 0 0.5 rgb"));
}

// A slice of a chart would cover the headings below it.
TEST(PrintPage, ObjectsAreRepeatedWholeOrNotAtAll)
{
    // The object is anchored to rows 2 to 4. It shows if these are on the page, be it that they
    // repeat or that row 4 is the page's own. With rows 1 to 3 or 3 to 5 a part is missing, and
    // nothing of it is drawn.
    const struct {
        const char *rows, *own;
        bool is_shown;
    } cases[] = {{"A1:IV4", "A9:F12", true},
                 {"A1:IV3", "A9:F12", false},
                 {"A3:IV5", "A9:F12", false},
                 {"A1:IV3", "A4:F12", true}}; // both parts, one below the other
    for (const auto &c : cases) {
        // The number is in A10, so each of the pages has a filled cell of its own.
        PrintedBook book("\n\n\n\n\n\n\n\n\n1");
        add_ink(book.sheet(), 0.25);
        book.pi.repeat_top = {true, area(c.rows)};
        const Range own = area(c.own);
        print_job_add(&book.job, book.sheet(), &own, book.form);
        EXPECT_EQ(book.page().find("0.25 0 0.5 rgb") != std::string::npos, c.is_shown) << c.rows;
    }
}
