// How sheets are cut into pages. New columns are 48 points wide, new rows 12.75 high; an A4 page has room for 12 columns
// and 47 rows when only the top and bottom margins of 120 points are taken off.

#include "base/text.h"
#include "core/formula/reference_text.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/text_span.h"
#include "core/style/sheet_style.h"
#include "core/style/style.h"
#include "print/page_layout.h"
#include "support/area.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <ctime>

// The width is the whole paper's. 12 columns take 576 points and one more point for the edge,
// while 13 would take 624. Of the height 601.89 points are left, in which 47 rows take 599.25 and
// that point.
static constexpr double a4_width = 595.276, a4_height = 841.89 - 240;

// Writes the number 1 into each cell of the range, both ends included. Numbers keep to their own
// cell, so the pages in the results follow from the filled cells and not from texts that flow
// over.
static void fill(Sheet *sheet, const char *place)
{
    const Range r = area(place);
    for (int row = r.start.row; row <= r.end.row; ++row)
        for (int col = r.start.col; col <= r.end.col; ++col)
            sheet_cell_set_value(sheet_cell_fetch(sheet, col, row), value_new_int(1));
}

// "A1:L47 A48:L48", with ">" and "^" before a page on which columns and rows repeat.
static std::string pages(Sheet *sheet, const PrintInformation &pi, const char *range = nullptr, double width = a4_width,
                         double height = a4_height)
{
    // Without a range the layout gets a null pointer, not an empty range. Range{} would mean A1
    // alone.
    const Range part = range ? area(range) : Range{};
    std::string text;
    for (const PrintPage &page : print_lay_out_sheet(sheet, range ? &part : nullptr, pi, width, height))
        text += text_printf("%s%s%s%s", text.empty() ? "" : " ", page.repeat_cols ? ">" : "",
                            page.repeat_rows ? "^" : "", range_name(&page.range));
    return text;
}

TEST(PageLayout, CutsInTheChosenOrderAndLeavesOutEmptyPages)
{
    TestBook book;
    PrintInformation pi;
    // A sheet without cells has no pages at all, not a blank one.
    EXPECT_EQ(pages(book.sheet(), pi), "");
    // One column and one row more than a page holds, so a full page, two narrow strips and a
    // corner of a single cell come out.
    fill(book.sheet(), "A1:M48");
    EXPECT_EQ(pages(book.sheet(), pi), "A1:L47 A48:L48 M1:M47 M48");
    pi.print_order = PRINT_RIGHT_THEN_DOWN;
    EXPECT_EQ(pages(book.sheet(), pi), "A1:L47 M1:M47 A48:L48 M48");

    // Pages keep to the grid counted from A1: AW is the 49th column, after four pages of 12, and
    // row 988 follows 21 pages of 47. The pages between are empty and left out. M1:M47 has become
    // M1:X47, as the sheet now goes on to the right of it.
    fill(book.sheet(), "AZ1000");
    EXPECT_EQ(pages(book.sheet(), pi), "A1:L47 M1:X47 A48:L94 M48:X94 AW988:AZ1000");
}

TEST(PageLayout, CountsVisibleSizesAndAPointForTheEdge)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    fill(sheet, "A1:A10");
    for (int row = 0; row < 10; ++row)
        sheet_row_set_size_pts(sheet, row, 40, true);
    // Five rows of 40 points would fill the 200 exactly, but the point for the edge makes it 201,
    // so four rows stand on a page.
    EXPECT_EQ(pages(sheet, {}, nullptr, 500, 200), "A1:A4 A5:A8 A9:A10");
    // Indices count from 0, so rows 2 and 3 are hidden. Rows 1, 4, 5 and 6 then make up the 160
    // points of the first page.
    colrow_set_visibility(sheet, false, false, 1, 2);
    EXPECT_EQ(pages(sheet, {}, nullptr, 500, 200), "A1:A6 A7:A10");
    // Rows 1 and 4 are left to be seen, and 45 points have room for one of them with the edge
    // (41). Hidden rows go with the visible one before them: 2 and 3 with the first page, 5 to 10
    // with the second.
    colrow_set_visibility(sheet, false, false, 4, 9);
    EXPECT_EQ(pages(sheet, {}, nullptr, 500, 45), "A1:A3 A4:A10");

    sheet_col_set_size_pts(sheet, 0, 600, true); // wider than the paper
    fill(sheet, "B1");
    EXPECT_EQ(pages(sheet, {}), "A1:A10 B1:B10");
}

// What is larger than a page goes on on the next one, where there is something to show.
TEST(PageLayout, NothingIsLostOfWideColumnsAndHighRows)
{
    TestBook book("short | 1\n12345");
    Sheet *sheet = book.sheet();
    // Writes each page with the part of its column and row that it shows, as start+size in points.
    // 0+0 stands for columns or rows that aren't divided.
    const auto parts = [&] {
        std::string text;
        for (const PrintPage &page : print_lay_out_sheet(sheet, nullptr, {}, 501, 301))
            text += text_printf("%s %g+%g %g+%g, ", range_name(&page.range), page.across.from, page.across.size,
                                page.down.from, page.down.size);
        return text;
    };
    // 500 points are left beside the edge, but the first part ends at 438, so that the number in
    // A2 stands whole in the other 72. Column B doesn't join that rest; it starts a page of its
    // own.
    sheet_col_set_size_pts(sheet, 0, 510, true); // the number stands at the right, and isn't divided
    EXPECT_EQ(parts(), "A1:A2 0+438 0+0, A1:A2 438+72 0+0, B1:B2 0+0 0+0, ");
    // With A2 empty, nothing is left to show in the last 72 points, and their page goes. The first
    // part is still 438 points wide.
    book.type("A2", "");
    EXPECT_EQ(parts(), "A1 0+438 0+0, B1 0+0 0+0, ");

    sheet_col_set_size_pts(sheet, 0, 48, true);
    // 301 points less the edge give parts of 300. The first two are empty and left out, so the one
    // page that remains starts at 600 and has 100 points.
    sheet_row_set_size_pts(sheet, 0, 700, true); // its texts stand at the bottom
    EXPECT_EQ(parts(), "A1:B1 0+0 600+100, ");
    // Parts of 300 points would be far too many to visit one by one, so the layout must neither
    // walk through them nor return them.
    sheet_row_set_size_pts(sheet, 0, 1e30, true);
    EXPECT_LE(print_lay_out_sheet(sheet, nullptr, {}, 501, 301).size(), 100u);
}

// A note of many pages: each of them asks where it stands.
TEST(PageLayout, ALongTextIsLaidOutOnceForAllItsPages)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    std::string note;
    for (int i = 0; i < 5000; ++i)
        note += "word ";
    Cell *cell = sheet_cell_fetch(sheet, 0, 0);
    sheet_cell_set_value(cell, value_new_string(note.c_str()));
    QdlStyle *style = mstyle_new();
    // Wrapped in a column of 48 points, the 25000 characters become a very long run of lines,
    // which the row of 60000 points spreads over about a hundred pages.
    mstyle_set_wrap_text(style, true);
    const Range place = area("A1");
    sheet_style_apply_range(sheet, &place, style);
    sheet_row_set_size_pts(sheet, 0, 60000, true);

    // Processor time, not time on the clock, so that other programs on the machine hardly matter
    // to the comparison.
    const auto seconds = [](auto &&function) {
        const clock_t begin = clock();
        function();
        return double(clock() - begin) / CLOCKS_PER_SEC;
    };
    // The measure is one layout of the same text at the same width, taken on the same machine, so
    // the test needs no fixed limit in seconds.
    const double once = seconds([&] {
        const OwnedRendered rv(rendered_value_new(cell, cell_get_mstyle(cell), true, sheet->context.get()));
        rendered_value_wrap(rv.get(), rv->room * PANGO_SCALE);
    });
    size_t count = 0;
    const double all = seconds([&] { count = print_lay_out_sheet(sheet, nullptr, {}, a4_width, a4_height).size(); });
    EXPECT_GT(count, 50u);
    // There are more than 50 pages. A layout for each of them would cost over 50 times the
    // measure, while 15 leaves room for the other work and for chance.
    EXPECT_LT(all, 15 * once);
}

// Notes wider than a page, and the names to which they belong.
TEST(PageLayout, WhatRepeatsStandsBesideEachPartOfAWideColumn)
{
    TestBook book("Name | Note\nAnn | text\nBob | 5");
    PrintInformation pi;
    pi.repeat_left = {true, area("A1:A65536")};
    sheet_col_set_size_pts(book.sheet(), 1, 600, true);
    // A and B don't fit side by side, so A has the first page. Beside the repeated 48 points and
    // the edge, 452 are left for the 600 of column B, which makes two parts, each with the names
    // next to it.
    EXPECT_EQ(pages(book.sheet(), pi, nullptr, 501), "A1:A3 >B1:B3 >B1:B3");
    // 480 and the edge fit into 501, but not with another 48. The column then stays whole and A
    // isn't repeated, which is better than dividing it.
    sheet_col_set_size_pts(book.sheet(), 1, 480, true); // it has room alone
    EXPECT_EQ(pages(book.sheet(), pi, nullptr, 501), "A1:A3 B1:B3");
}

// A title is merged over more columns than a page has, and its words stand at the end.
TEST(PageLayout, ShowsTheWholeTextOfMergedCells)
{
    TestBook book("title\n1");
    const Range wide = area("A1:D1");
    ASSERT_EQ(sheet_merge_add(book.sheet(), &wide, false, nullptr), Outcome::DONE);
    // 100 points hold two columns. The word at the left ends within A and B, so C and D have
    // nothing to show, though they belong to the merged cells.
    EXPECT_EQ(pages(book.sheet(), {}, nullptr, 100), "A1:B2");
    QdlStyle *right = mstyle_new();
    mstyle_set_align_h(right, HALIGN_RIGHT);
    // Now the word stands in C and D and brings their page. A1:B2 remains because of the number in
    // A2.
    sheet_style_apply_range(book.sheet(), &wide, right);
    EXPECT_EQ(pages(book.sheet(), {}, nullptr, 100), "A1:B2 C1:D2");
}

// Helper cells in a hidden column reach further down than the table beside them.
TEST(PageLayout, HiddenCellsAskForNoRoom)
{
    TestBook book("1 | 2 | 3\n4 | 5 | 6");
    Sheet *sheet = book.sheet();
    PrintInformation pi;
    pi.scaling = {PRINT_SCALE_FIT_PAGES, {100, 100}, {1, 1}};
    fill(sheet, "E1:E200");
    fill(sheet, "A4:Z4");
    sheet_cell_set_text(sheet_cell_fetch(sheet, 4, 200), "a text that would flow over the next columns", nullptr);
    // Column E is hidden with its 200 numbers and its long text, then row 4 with its cells up to
    // Z. What shows is A1:C2, and that fits a page at full size.
    colrow_set_visibility(sheet, true, false, 4, 4);
    colrow_set_visibility(sheet, false, false, 3, 3);
    EXPECT_EQ(print_lay_out_sheet(sheet, nullptr, pi, a4_width, a4_height).front().scale_x, 1);
    EXPECT_EQ(pages(sheet, pi), "A1:E4");
    // With E shown again, about 200 rows of 12.75 points must go into 601.89, a scale of about
    // 0.24.
    colrow_set_visibility(sheet, true, true, 4, 4);
    EXPECT_LT(print_lay_out_sheet(sheet, nullptr, pi, a4_width, a4_height).front().scale_x, 0.3);
}

TEST(PageLayout, FitsIntoThePagesThatAreAskedFor)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    PrintInformation pi;
    pi.scaling.type = PRINT_SCALE_FIT_PAGES;
    const auto count = [&] { return print_lay_out_sheet(sheet, nullptr, pi, a4_width, a4_height).size(); };
    fill(sheet, "A1:A47");
    for (int row = 47; row < 300; ++row) {
        // The function takes a pointer, and the address of a temporary can't be taken. An array of
        // one gives data(), and it lives until the whole call of fill is over.
        fill(sheet, cellpos_as_string(std::array<CellPos, 1>{{{0, row}}}.data()));
        ASSERT_EQ(count(), 1u) << row;
    }
    // Two repeated rows take room on each page after the first, so the scale must count them too.
    // Fewer pages than asked for are allowed, more are not.
    pi.repeat_top = {true, area("A1:IV2")};
    for (pi.scaling.dim.rows = 2; pi.scaling.dim.rows < 8; ++pi.scaling.dim.rows)
        ASSERT_LE(count(), size_t(pi.scaling.dim.rows));
    pi.scaling.dim = {0, 0}; // any number
    EXPECT_EQ(print_lay_out_sheet(sheet, nullptr, pi, a4_width, a4_height).front().scale_x, 1);

    TestBook wide("1 | 2 | 3");
    for (int col = 0; col < 3; ++col)
        sheet_col_set_size_pts(wide.sheet(), col, 500, true);
    pi.scaling.dim = {1, 1};
    const auto page = print_lay_out_sheet(wide.sheet(), nullptr, pi, 500, 500);
    ASSERT_EQ(page.size(), 1u);
    // 500 / (3 * 500 + 1): the point for the edge is scaled with the columns.
    EXPECT_NEAR(page.front().scale_x, 0.333111, 1e-6);
    EXPECT_EQ(page.front().scale_x, page.front().scale_y);
}

TEST(PageLayout, RepeatsRowsAndColumns)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    fill(sheet, "A1:J100");
    PrintInformation pi;
    pi.repeat_left = {true, area("A1:A65536")};
    // Twice as wide and as high as before. A column takes 96 of the 451.276 points: four fit on
    // the first page, and after it the repeated A leaves room for three.
    pi.scaling.percentage = {200, 100};
    EXPECT_EQ(pages(sheet, pi, "A1:J10", a4_width - 144), "A1:D10 >E1:G10 >H1:J10");

    pi.scaling.percentage = {100, 100};
    pi.repeat_left = {true, area("A1:B65536")};
    // 47 rows less the two that repeat leave 45 for each later page: 48 to 92, then 93 to 100.
    pi.repeat_top = {true, area("A1:IV2")};
    EXPECT_EQ(pages(sheet, pi), "A1:J47 ^A48:J92 ^A93:J100");
    EXPECT_EQ(pages(sheet, pi, "D10:H40"), ">^D10:H40");
    EXPECT_EQ(pages(sheet, pi, "B2:J100"), ">^C3:J47 >^C48:J92 >^C93:J100"); // what repeats isn't there twice
    EXPECT_EQ(pages(sheet, pi, "B1:B5"), "B1:B5"); // and isn't lost when there is nothing else
}

TEST(PageLayout, LosesNothingToWhatRepeats)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    fill(sheet, "A1:T1");
    fill(sheet, "A4");
    PrintInformation pi;
    pi.repeat_left = {true, area("A1:M65536")}; // wider than the page
    // 13 columns take 625 points with the edge. As they can't stand on one page, they are cut like
    // others and nothing repeats.
    EXPECT_EQ(pages(sheet, pi), "A1:L4 M1:T4");

    TestBook few;
    sheet = few.sheet();
    pi.repeat_left = {true, area("A1:B65536")};
    fill(sheet, "B60");
    fill(sheet, "D1:E1");
    // C48:E94 has no filled cell of its own. It is printed since B60, which is in the chosen
    // range, shows there in the repeated columns.
    EXPECT_EQ(pages(sheet, pi, "B1:E65536"), ">C1:E47 >C48:E94"); // A and B stand on both
    // Together A and B are now too wide to repeat. A gets a page to itself, which is empty and
    // left out, and B begins the next one.
    for (int col = 0; col < 2; ++col)
        sheet_col_set_size_pts(sheet, col, 300, true);
    EXPECT_EQ(pages(sheet, pi, "A1:E60"), "B1:E47 B48:E60");
}

TEST(PageLayout, FitsWhatIsFilledAndRepeatsNothingBesideItself)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    fill(sheet, "A1:T10");
    PrintInformation pi;
    pi.scaling = {PRINT_SCALE_FIT_PAGES, {100, 100}, {1, 0}};
    pi.repeat_left = {true, area("A1:A65536")};
    const double scale = print_lay_out_sheet(sheet, nullptr, pi, a4_width, a4_height).front().scale_x;
    // The repeated column is one of the 20 and counts once. Counted twice it would make the scale
    // too small.
    EXPECT_NEAR(scale, a4_width / (20 * 48 + 1), 1e-9);

    pi.scaling.dim = {1, 1};
    const Range columns = area("A1:C65536");
    // Of the chosen 65536 rows ten are filled, and these decide. Fitting the whole range would
    // shrink the page to almost nothing.
    EXPECT_EQ(print_lay_out_sheet(sheet, &columns, pi, a4_width, a4_height).front().scale_x, 1);

    fill(sheet, "A1:A3000");
    // The largest limits must not overflow in the reckoning. 3000 rows make 64 pages, and M to T
    // one more beside the first. Further down there would be just the repeated A, which the first
    // pages already show.
    pi.scaling.dim = {G_MAXINT, G_MAXINT};
    EXPECT_EQ(print_lay_out_sheet(sheet, nullptr, pi, a4_width, a4_height).size(), 65u);
}

TEST(PageLayout, PrintsWhatShowsOnAPageWithoutCells)
{
    TestBook book(
        "a long text that takes more than two columns of the sheet, and three as well | | | | | | \n | | | | 1");
    Sheet *sheet = book.sheet();
    PrintInformation pi;
    // Row 1 has a cell with text in A1 alone, and E2 is the other filled cell. C1:D2 and G1:H2 are
    // printed for the text that passes through them.
    EXPECT_EQ(pages(sheet, pi, nullptr, 100), "A1:B2 C1:D2 E1:F2 G1:H2");
    // The text is found even if its own cell lies outside the chosen range.
    EXPECT_EQ(pages(sheet, pi, "C1:D1", 100), "C1:D1");

    TestBook styled("1");
    QdlStyle *red = mstyle_new();
    mstyle_set_pattern(red, 1);
    const Range b3 = area("B3");
    sheet_apply_style(styled.sheet(), &b3, red);
    // A coloured cell without a value asks for no page, until the setting below says so. Then B3
    // also draws the first page down to row 3.
    EXPECT_EQ(pages(styled.sheet(), pi, nullptr, 50), "A1");
    pi.print_even_if_only_styles = true;
    EXPECT_EQ(pages(styled.sheet(), pi, nullptr, 50), "A1:A3 B1:B3");
}

TEST(PageLayout, TextsFlowOverHiddenColumnsAndInEachPartOfATallRow)
{
    TestBook book("a long text that takes more than two columns of the sheet | 40");
    Sheet *sheet = book.sheet();
    colrow_set_visibility(sheet, true, false, 1, 1);
    // The paper is wide enough for one page, whose last column is where the text ends. The 40 in
    // the hidden column B doesn't stop it.
    const int last = print_lay_out_sheet(sheet, nullptr, {}, 10000, 1000).front().range.end.col;
    EXPECT_GE(last, 5);
    sheet_row_set_size_pts(sheet, 0, 1500, true);
    // 1500 points make three parts one above the other. The names don't tell the parts, so if the
    // empty upper two were kept, each range would appear again. A1:C1 has two visible columns like
    // the others.
    EXPECT_EQ(pages(sheet, {}, nullptr, 100), "A1:C1 D1:E1 F1:G1"); // the text is at its lower end
}

// A text of any length counts for as many columns as it covers on the screen.
TEST(PageLayout, KnowsHowFarATextReachesBeforeItIsShown)
{
    TestBook book("x");
    Sheet *sheet = book.sheet();
    std::string text;
    // Kerning, a ligature, an accent and digits: the width of such a text isn't the sum of its
    // letters' widths. The text grows piece by piece, so its end comes close to the columns' edges
    // at many lengths.
    for (const char *more : {"MMMM", "illi", "a fox ", "AVAVAV", "Tokyo, ", "W.", "fi", "é", "1234567", "ToToTo"})
        for (int i = 0; i < 6; ++i) {
            text += more;
            Cell *cell = sheet_cell_fetch(sheet, 0, 0);
            sheet_cell_set_value(cell, value_new_string(text.c_str()));
            ColRowInfo *row = sheet_row_get(sheet, 0);
            // What an earlier round has computed must be gone, or the layout could read the answer
            // instead of finding it.
            row->needs_respan = true;
            cell_drop_rendered_value(cell);
            // Must come before row_calc_spans, which works out the spans that are to be compared
            // with it.
            const int reached = print_lay_out_sheet(sheet, nullptr, {}, 10000, 1000).front().range.end.col;
            row_calc_spans(row, sheet);
            const CellSpanInfo *span = row_span_get(row, 0);
            // No span means that the text stays within its own column, 0.
            EXPECT_EQ(reached, span ? span->right : 0) << text;
        }
}
