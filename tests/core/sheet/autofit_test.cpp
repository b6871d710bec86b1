// Columns and rows that fit what they hold, whichever way it came there.

#include "core/command/cmd_cell.h"
#include "core/command/cmd_colrow_size.h"
#include "core/command/cmd_format.h"
#include "core/command/cmd_merge.h"
#include "core/command/cmd_replace.h"
#include "core/command/cmd_sort.h"
#include "core/command/command.h"
#include "core/prefs/prefs.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/autofit.h"
#include "core/sheet/filter.h"
#include "core/sheet/merge.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/sort.h"
#include "core/style/sheet_style.h"
#include "core/value/cell_name.h"
#include "support/command_input.h"
#include "support/processor_time.h"

#include <gtest/gtest.h>

// Reads the width the sheet holds at the moment. sheet_col_size_fit_pixels is the other measure,
// what the contents would need, and it changes nothing here, so the tests can compare the two.
static int width(const TestBook &book, int col)
{
    return sheet_col_get_info(book.sheet(), col)->size_pixels;
}

static int height(const TestBook &book, int row)
{
    return sheet_row_get_info(book.sheet(), row)->size_pixels;
}

// The callback fills a fresh style, which is then handed to sheet_apply_style for the area;
// nothing releases it here. Row heights may change with it: the test of wrapped text relies on
// sheet_apply_style alone to make the row grow.
static void format(const TestBook &book, const char *place, auto &&set)
{
    QdlStyle *style = mstyle_new();
    set(style);
    const Range range = area(place);
    sheet_apply_style(book.sheet(), &range, style);
}

// The column is measured before and after the filter over A1:A2 is added, so the button is the
// only difference. Asking for more than 10 extra pixels keeps a rounding pixel from passing as
// room for a button.
TEST(Fitting, LeavesRoomForTheButtonOfAFilter)
{
    TestBook book("Insurer\nAB");
    const int wide = sheet_col_size_fit_pixels(book.sheet(), 0);
    const Range list = {{0, 0}, {0, 1}};
    qdl_filter_new(book.sheet(), &list);
    EXPECT_GT(sheet_col_size_fit_pixels(book.sheet(), 0), wide + 10);
}

TEST(Fitting, FitsWhatIsShownButNoMergedCell)
{
    TestBook book("a text that needs more than one column\nshort\n\n | merged");
    Sheet *sheet = book.sheet();
    // Ranges are written as {column, row} pairs counted from 0, so this is B4:C5, with the text in
    // B4. Nothing else stands in column B or row 4, which is why both are expected to fit to 0
    // further down.
    const Range merged = {{1, 3}, {2, 4}};
    sheet_merge_add(sheet, &merged, false, nullptr);
    const int wide = sheet_col_size_fit_pixels(sheet, 0);
    cell_render_value(book.cell("A1"), true);
    // The fitted width is that of the longest text, A1, plus five pixels. A1 is rendered first so
    // that there is a current width to read.
    EXPECT_EQ(wide, cell_rendered_width(book.cell("A1")) + 5);
    EXPECT_GT(wide, sheet_col_get_default_size_pixels(sheet));
    EXPECT_EQ(sheet_col_size_fit_pixels(sheet, 1), 0);
    // Column J is empty. 0 means that there is nothing to fit, so a caller can't take it for a
    // width.
    EXPECT_EQ(sheet_col_size_fit_pixels(sheet, 9), 0);
    // Hides row 1, which holds the long text. The column then has only "short" to fit, so this has
    // to come after the checks that use the long text.
    colrow_set_visibility(sheet, false, false, 0, 0);
    EXPECT_LT(sheet_col_size_fit_pixels(sheet, 0), wide);

    cell_render_value(book.cell("A2"), true);
    EXPECT_GT(sheet_row_size_fit_pixels(sheet, 1), cell_rendered_height(book.cell("A2"))) << "the grid line's pixel";
    EXPECT_EQ(sheet_row_size_fit_pixels(sheet, 3), 0);
    // The last argument is false, so the 50 pixels don't count as sized by a person and
    // rows_height_update may replace them. With true, as in the tests below, the height would
    // stay.
    sheet_row_set_size_pixels(sheet, 1, 50, false);
    const Range all = {{0, 0}, {255, 65535}};
    rows_height_update(sheet, &all, true);
    EXPECT_EQ(sheet_row_get(sheet, 1)->size_pixels, sheet_row_size_fit_pixels(sheet, 1));
}

// Justified text has to break into lines just as wrapped text does, so both styles go through the
// same check. The height of one line is measured before the style is applied, as afterwards the
// fit would already count several lines.
TEST(Fitting, GrowsWithTheLinesOfAWrappedText)
{
    for (const bool is_justified : {false, true}) {
        TestBook book("words that need several lines");
        Sheet *sheet = book.sheet();
        const int one_line = sheet_row_size_fit_pixels(sheet, 0);
        const Range a1 = {{0, 0}, {0, 0}};
        QdlStyle *wrapped = mstyle_new();
        if (is_justified)
            mstyle_set_align_h(wrapped, HALIGN_JUSTIFY);
        else
            mstyle_set_wrap_text(wrapped, true);
        sheet_apply_style(sheet, &a1, wrapped);
        EXPECT_GE(sheet_row_get(sheet, 0)->size_pixels, 3 * one_line);
    }
}

// A typed date that is answered with #### makes people stop. What a person has sized stays as it is.
TEST(Fitting, ATypedDateGetsItsRoom)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    const auto width = [&](int col) { return sheet_col_get_info(sheet, col)->size_pixels; };
    const int before = width(0);
    // Marks column B as sized by a person. B1 gets the same date as A1, yet the column has to stay
    // at 40 pixels while column A grows.
    sheet_col_set_size_pixels(sheet, 1, 40, true);
    for (const char *place : {"A1", "B1"})
        book.type(place, "12/24/2026");
    book.type("C1", "1.2345678901234567E+19"); // a plain number is written shorter
    book.type("D1", "4006381333931");          // but not the code of an article
    EXPECT_EQ(cell_get_rendered_text(book.cell("D1")), "4006381333931");
    EXPECT_GT(width(0), before);
    EXPECT_EQ(width(1), 40);
    EXPECT_EQ(width(2), before);
    // The text doesn't scale exactly with the zoom, so a width that fits at 100 % could be a pixel
    // short at another one. The date is rendered anew at each zoom and needs some pixels to spare.
    // 1.0 comes last because the widths below are compared with one taken at that zoom.
    for (const double zoom : {0.5, 0.75, 1.5, 2.0, 1.0}) {
        sheet_set_zoom_factor(sheet, zoom, true, true);
        cell_render_value(book.cell("A1"), false);
        EXPECT_LT(cell_rendered_width(book.cell("A1")) + 4, width(0)) << zoom;
    }
    // One undo for each of the four typed cells, A1 to D1. The size of column B was set directly
    // on the sheet, not by a command, so it takes no undo. Undoing the text has to take back the
    // width that came with it.
    for (int i = 0; i < 4; ++i)
        command_undo(book.wbc);
    EXPECT_EQ(width(0), before);

    cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "12/24/2026", false); // into the whole selection
    EXPECT_GT(width(0), before);
    command_undo(book.wbc);
    EXPECT_EQ(width(0), before);
}

// The size -1 asks for a fit to the contents. The columns are fitted once, at 100 %, and then only
// the zoom changes, so that one width has to show all digits at each zoom.
TEST(Fitting, AFittedColumnShowsItsNumbersWhole)
{
    TestBook book("-99.5 | -0.1 | 1234567890123 | 3.14159265358979");
    Sheet *sheet = book.sheet();
    (void)colrow_set_sizes(sheet, true, {{0, 3}}, -1);
    for (const double zoom : {1.0, 0.75, 1.5}) {
        sheet_set_zoom_factor(sheet, zoom, true, true);
        for (const char *place : {"A1", "B1", "C1", "D1"}) {
            EXPECT_EQ(cell_get_rendered_text(book.cell(place)), book.value(place)) << zoom;
            // Comparing the text alone isn't enough: it may be complete and still be wider than
            // the room in its cell.
            EXPECT_LE(cell_rendered_width(book.cell(place)), cell_text_room(book.cell(place))) << zoom;
        }
    }
    const ColRowIndexList last = {{3, 3}};
    // Setting a size returns the state the columns had before, here the fitted one. At 40 pixels
    // D1 can't show all its digits; restoring the state must bring them back without the test
    // rendering the cell itself.
    const ColRowStateGroup fitted = colrow_set_sizes(sheet, true, last, 40);
    EXPECT_NE(cell_get_rendered_text(book.cell("D1")), book.value("D1"));
    colrow_restore_state_group(sheet, true, last, fitted);
    EXPECT_EQ(cell_get_rendered_text(book.cell("D1")), book.value("D1"));
}

TEST(Fitting, ARowGrowsWithWhatIsTyped)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    const auto height = [&](int row) { return sheet_row_get_info(sheet, row)->size_pixels; };
    const int usual = height(0);
    // The title A2:F2 is merged across columns but lies in a single row, so its text still counts
    // for the height of that row. A merged cell that spans several rows, like B4:C5 above,
    // doesn't.
    const Range title = {{0, 1}, {5, 1}};
    (void)sheet_merge_add(sheet, &title, false, nullptr);
    QdlStyle *large = mstyle_new();
    mstyle_set_font_size(large, 20);
    sheet_style_apply_range(sheet, &title, large);
    sheet_row_set_size_pixels(sheet, 2, usual, true);
    for (const char *place : {"A1", "A2", "A3"})
        book.type(place, "two\nlines");
    EXPECT_GE(height(0), 2 * usual - 4);
    // The title's font is 20 points, twice the usual 10, and has two lines, so it needs about four
    // usual heights. The 8 pixels of slack are for spacing that doesn't double.
    EXPECT_GE(height(1), 4 * usual - 8);
    EXPECT_EQ(height(2), usual); // a person has sized it
    for (int i = 0; i < 3; ++i)
        command_undo(book.wbc);
    EXPECT_EQ(height(0), usual);
    EXPECT_EQ(height(1), usual);
}

// What breaks into two lines at 100 % does so when it is typed at another zoom, and has room for them later.
TEST(Fitting, RowsHaveRoomForBrokenWordsAtEveryZoom)
{
    for (const double zoom : {0.5, 0.75, 0.9, 1.5}) {
        TestBook book;
        Sheet *sheet = book.sheet();
        // The zoom is set before anything is typed, so the heights are worked out from text
        // measured at this zoom. The check comes after the return to 100 %, where the same words
        // may break differently.
        sheet_set_zoom_factor(sheet, zoom, true, true);
        format(book, "A1:A12", [](QdlStyle *style) { mstyle_set_wrap_text(style, true); });
        for (int row = 0; row < 12; ++row)
            book.type(cell_coord_name(0, row), std::string("Donaudampfschiff").substr(0, size_t(row) + 5).c_str());
        sheet_set_zoom_factor(sheet, 1, true, true);
        // The words grow by a letter per row, from "Donau" with 5 letters to the whole word with
        // 16, so some lengths come close to the column's edge, where rounding decides on a second
        // line. A row that missed a line would have about half the height it needs, far below the
        // 0.9 allowed.
        for (int row = 0; row < 12; ++row)
            EXPECT_GT(height(book, row), sheet_row_size_fit_pixels(sheet, row) * 0.9) << zoom << " " << row;
    }
}

// Typing ordinary text mustn't nudge a row by a pixel, or rows of a list would become uneven. The
// height is read back at 100 % each time, as pixel sizes at different zooms can't be compared.
TEST(Fitting, RowsStayAlikeWhateverIsTyped)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    const int usual = height(book, 0);
    for (const double zoom : {0.5, 0.75, 1.0}) {
        sheet_set_zoom_factor(sheet, zoom, true, true);
        book.type("A1", "word");
        sheet_set_zoom_factor(sheet, 1, true, true);
        EXPECT_EQ(height(book, 0), usual) << zoom;
    }
    format(book, "A1:C2", [](QdlStyle *style) { mstyle_set_font_size(style, 6); });
    book.type("A2", "word");
    (void)cmd_resize_colrow(book.wbc, sheet, false, {{0, 1}}, -1);
    // Both rows now have the lower height that 6 point text needs. Typing into B1 must not push
    // row 1 back to the usual height, and clearing A2, which leaves row 2 empty, must not do so
    // for row 2.
    const int fitted = height(book, 0);
    EXPECT_LT(fitted, usual);
    book.type("B1", "word");
    (void)cmd_clear(book.wbc, sheet, {area("A2")}, CLEAR_VALUES);
    EXPECT_EQ(height(book, 0), fitted);
    EXPECT_EQ(height(book, 1), fitted);

    // With a default of half the height, a row can't rely on the default to hold ordinary text.
    // Row 4 has to grow when A4 is typed.
    sheet_row_set_default_size_pixels(sheet, usual / 2);
    book.type("A4", "word");
    EXPECT_GE(height(book, 3), usual - 2); // it isn't cut off
}

TEST(Fitting, NewSheetsHoldTheDefaultFont)
{
    core_start();
    for (const double size : {20., 10.}) { // the last one is the usual one again
        // The font is set before the book is made, because the default sizes are checked on a new
        // sheet. The setting lives outside the book, so the loop has to end with 10 to leave it as
        // other tests expect.
        qdl_gconf_set_default_font_size(size);
        TestBook book("Ag | 1234.5");
        EXPECT_GE(sheet_row_get_default_size_pixels(book.sheet()), sheet_row_size_fit_pixels(book.sheet(), 0));
        // Comparing two truth values checks both directions: at 10 points the height must be
        // 12.75, and at 20 points it must be something else. The width below works the same way.
        EXPECT_EQ(sheet_row_get_default_size_pts(book.sheet()) == 12.75, size == 10);
        EXPECT_EQ(sheet_col_get_default_size_pts(book.sheet()) == 48, size == 10);
        EXPECT_EQ(cell_get_rendered_text(book.cell("B1")), "1234.5");
    }
}

// Renders the cell anew before measuring, so that no width from before a change is used. It
// compares widths only and doesn't tell which text is shown; where that matters, the caller checks
// the text too.
static bool is_readable(const TestBook &book, const char *place)
{
    Cell *cell = book.cell(place);
    cell_render_value(cell, true);
    return cell_rendered_width(cell) <= cell_text_room(cell);
}

// Each case has a change and a test of its result. The test must fail before the change, or it
// would prove nothing, and hold after it. Undo must then restore the very snapshot taken before,
// sizes included, and redo must make the test hold again. Each case gets its own book, and each
// change must be undone by a single command_undo.
TEST(Fitting, FollowsEveryWayThatContentsAndWidthsChange)
{
    const struct {
        const char *name;
        void (*change)(TestBook &);
        bool (*fits)(const TestBook &);
    } cases[] = {
        {"sorting",
         [](TestBook &book) {
             (void)cmd_sort(book.wbc, {book.sheet(), area("D1:D2"), {{0, true, false}}, true, false});
         },
         [](const TestBook &book) {
             // The two-line text moves from D2 to D1, so both rows have to change: row 1 grows and
             // row 2 shrinks back to one line.
             return book.value("D1") == "b\ntwo" && height(book, 0) > height(book, 1) + 5 && height(book, 1) < 20;
         }},
        {"a shorter text", [](TestBook &book) { book.type("D2", "b"); },
         [](const TestBook &book) { return height(book, 1) < 20; }},
        {"clearing", [](TestBook &book) { (void)cmd_clear(book.wbc, book.sheet(), {area("D2")}, CLEAR_VALUES); },
         [](const TestBook &book) { return height(book, 1) < 20; }},
        {"taking the text elsewhere",
         [](TestBook &book) {
             cut(book, "D2");
             paste(book, "D9");
         },
         [](const TestBook &book) { return height(book, 1) < 20 && height(book, 8) > 25; }},
        {"a narrower column",
         [](TestBook &book) {
             (void)cmd_resize_colrow(book.wbc, book.sheet(), true, {{0, 0}}, 60);
         },
         [](const TestBook &book) { return height(book, 4) > 50; }},
        {"the usual width",
         [](TestBook &book) {
             (void)cmd_resize_colrow(book.wbc, book.sheet(), true, {{0, 0}}, 0);
         },
         [](const TestBook &book) { return height(book, 4) > 50; }},
        {"another usual width for all",
         [](TestBook &book) { (void)cmd_colrow_std_size(book.wbc, book.sheet(), true, 20); },
         [](const TestBook &book) { return height(book, 5) > 30; }},
        {"splitting merged cells",
         [](TestBook &book) { (void)cmd_unmerge_cells(book.wbc, book.sheet(), {area("E5:H5")}); },
         [](const TestBook &book) { return height(book, 4) > 50; }},
        {"replacing",
         [](TestBook &book) { (void)cmd_search_replace(book.wbc, book.sheet(), request("100", "100000000")); },
         [](const TestBook &book) { return is_readable(book, "B5") && width(book, 1) > 70; }},
        {"a large font", [](TestBook &book) { book.type("C5", "12345"); },
         [](const TestBook &book) {
             // This also runs before the change, when C5 has no contents, so the pointer is tested
             // first. The text is compared as well because marks in place of the digits could fit
             // the width.
             return book.cell("C5") && cell_get_rendered_text(book.cell("C5")) == "12345" && is_readable(book, "C5");
         }},
    };
    for (const auto &[name, change, fits] : cases) {
        TestBook book(
            " | | | a\n | | | b\n\n\nwords in a wrapped sentence | $100.00 | | | words in a wrapped sentence\n"
            " | two ten");
        const Range merged = area("E5:H5");
        (void)sheet_merge_add(book.sheet(), &merged, false, nullptr);
        // Set on its own because a line break in the text given to TestBook begins a new row.
        sheet_cell_set_text(book.cell("D2"), "b\ntwo", nullptr);
        format(book, "A5:H6", [](QdlStyle *style) { mstyle_set_wrap_text(style, true); });
        format(book, "C5", [](QdlStyle *style) { mstyle_set_font_size(style, 20); });
        // At 400 pixels A5 needs few lines, so row 5 stays low until a case narrows the column. E5
        // likewise has the width of four merged columns until they are split.
        sheet_col_set_size_pixels(book.sheet(), 0, 400, true);
        const Range all = area("A1:D6");
        // The direct calls above needn't leave the heights up to date. Settling them before the
        // snapshot makes sure that later differences come from the command under test.
        rows_height_update(book.sheet(), &all, true);
        const std::string before = snapshot(book.wb);
        EXPECT_FALSE(fits(book)) << name;
        change(book);
        EXPECT_TRUE(fits(book)) << name;
        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before) << name;
        command_redo(book.wbc);
        EXPECT_TRUE(fits(book)) << name;
    }
}

// Thousands of formulas that each read all cells above share what they add up.
TEST(Fitting, TakesNoLongerForRunningTotals)
{
    // Row n adds up n cells, so reading them one by one would take 8000 * 8001 / 2, about 32
    // million reads, for 8000 rows, and four times that for twice as many. The last total must
    // equal the number of rows, which shows that the formulas were really calculated.
    EXPECT_TRUE(time_grows_with_size(8000, [](int rows) {
        TestBook book;
        sheet_fill(book.sheet(), {{0, 0}, {0, rows - 1}}, OwnedValue(value_new_int(1)).get());
        sheet_give_records(book.sheet(), {{0, 0}, {0, rows - 1}});
        book.type("B1", "=sum(A$1:A1)");
        copy(book, "B1");
        const PasteTarget target = {book.sheet(), {{1, 0}, {1, rows - 1}}, PASTE_ALL};
        cmd_paste(book.wbc, &target);
        EXPECT_EQ(value_get_as_int(sheet_cell_get_value(book.sheet(), 1, rows - 1)), rows);
    }));
}
