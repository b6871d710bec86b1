// Auto-filters: which rows each condition leaves, and what becomes of a filter when columns and rows come and go.

#include "core/command/cmd_cell.h"
#include "core/command/cmd_colrow_size.h"
#include "core/command/cmd_fill.h"
#include "core/command/cmd_format.h"
#include "core/command/cmd_group.h"
#include "core/command/cmd_hide.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_merge.h"
#include "core/command/cmd_move_cells.h"
#include "core/command/cmd_paste.h"
#include "core/command/cmd_replace.h"
#include "core/command/cmd_sort.h"
#include "core/command/command.h"
#include "core/formula/range_text.h"
#include "core/formula/rewrite.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/search.h"
#include "core/sheet/sort.h"
#include "core/style/sheet_style.h"
#include "core/style/style.h"
#include "core/value/cell_name.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "support/area.h"
#include "support/command_input.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <functional>

// The rows that are shown, of the first ones, as people number them: "1 3 4".
static std::string shown(const Sheet *sheet, int count)
{
    // A row counts as hidden here whether a filter, a closed group or a person hid it. Rows are
    // numbered from 0 inside and from 1 in the result, so with the second of three hidden this
    // gives "1 3".
    std::string rows;
    for (int row = 0; row < count; ++row)
        if (!sheet_row_is_hidden(sheet, row))
            rows += (rows.empty() ? "" : " ") + std::to_string(row + 1);
    return rows;
}

// The new filter is listed in the sheet's filters, so callers may drop the pointer. A test that
// takes a filter away has to call both qdl_filter_remove and qdl_filter_free.
static QdlFilter *filter_over(Sheet *sheet, const char *place)
{
    const Range r = area(place);
    return qdl_filter_new(sheet, &r);
}

// The operand is a text even where it looks like a number. It still finds numbers: text_is("10")
// passes both 10 and the text '10.
static OwnedFilterCondition text_is(const char *text, QdlFilterOp op = FILTER_OP_EQUAL)
{
    return qdl_filter_condition_new_single(op, value_new_string(text));
}

TEST(Filter, LeavesTheRowsThatPass)
{
    core_start(); // the operands are made before the first book
    const auto number = [](QdlFilterOp op, int n) { return qdl_filter_condition_new_single(op, value_new_int(n)); };
    // The rows include the header, which is row 1 and stays, so the first cell is row 2. Buckets
    // keep ties: the top 2 of 9, 9, 9 are all three. A bucket in percent goes by the span of the
    // values, not by their count: from 10 to 50 the lowest 25% reach up to 20, which leaves rows 2
    // and 3.
    struct {
        const char *cells; // below the header
        OwnedFilterCondition condition;
        const char *rows;
        // clang-format off
    } const cases[] = {
        {"apple\nbanana\nAvocado\n\n7", text_is("a*"), "1 2 4"},
        {"apple\nbanana\nAvocado\n\n7", text_is("a*", FILTER_OP_NOT_EQUAL), "1 3 5 6"},
        {"10\n'10\n100", text_is("10"), "1 2 3"}, // a number, or a text that reads as one
        {"'007\n'008\n7", text_is("007"), "1 2 4"},
        {"1\n5\n9", number(FILTER_OP_GT, 5), "1 4"},
        {"1\n5\n9", number(FILTER_OP_LTE, 5), "1 2 3"},
        {"1\n5\n9",
         qdl_filter_condition_new_double(FILTER_OP_LT, value_new_int(2), false, FILTER_OP_GT, value_new_int(8)), "1 2 4"},
        {"1\n5\n9",
         qdl_filter_condition_new_double(FILTER_OP_GT, value_new_int(2), true, FILTER_OP_LT, value_new_int(8)), "1 3"},
        {"$3\n$2.75\n$2.75\n$4", text_is("$2.75"), "1 3 4"}, // which would read as $3 in that cell
        {"8\n10\nx\nTRUE\n12", number(FILTER_OP_GT, 9), "1 3 6"}, // only numbers compare with numbers
        {"8\n10\nx\nTRUE\n12", number(FILTER_OP_LTE, 9), "1 2"},
        {"8\nb\nd\nTRUE", text_is("c", FILTER_OP_LT), "1 3"},
        {"8/14/1781\n12/21/1810\n2/2/1843\n7/6/1905", text_is("6/15/1850", FILTER_OP_LT), "1 2 3 4"},
        {"8/14/1781\n12/21/1810\n2/2/1843\n7/6/1905", number(FILTER_OP_LT, 2000), "1 2 3 4"}, // as the dialog reads a day
        {"1\n\n9", number(FILTER_OP_BLANKS, 0), "1 3"},
        {"1\n\n9", number(FILTER_OP_NON_BLANKS, 0), "1 2 4"},
        {"5\n9\n9\n9\n1", qdl_filter_condition_new_bucket(true, true, 3), "1 3 4 5"},
        {"9\n9\n9", qdl_filter_condition_new_bucket(true, true, 2), "1 2 3"},
        {"5\n9\n1\nx", qdl_filter_condition_new_bucket(false, true, 2), "1 2 4"},
        {"5\nx\n9\nTRUE\n7", qdl_filter_condition_new_bucket(true, true, 2), "1 4 6"},
        {"plum\napple\nsloe", qdl_filter_condition_new_bucket(true, true, 1), "1 4"}, // where there are no numbers
        {"10\n20\n30\n50\nx", qdl_filter_condition_new_bucket(true, false, 25), "1 5"},
        {"10\n20\n30\n50\nx", qdl_filter_condition_new_bucket(false, false, 25), "1 2 3"},
    };
    // clang-format on
    for (const auto &c : cases) {
        TestBook book((std::string("head\n") + c.cells).c_str());
        // The last line has no line break and the header is added, hence 2 more than the breaks:
        // "1\n5\n9" has two, which makes four rows and the range A1:A4.
        const int count = int(std::count(c.cells, c.cells + strlen(c.cells), '\n')) + 2;
        QdlFilter *filter = filter_over(book.sheet(), ("A1:A" + std::to_string(count)).c_str());
        qdl_filter_set_condition(filter, 0, std::move(const_cast<OwnedFilterCondition &>(c.condition)), true);
        EXPECT_EQ(shown(book.sheet(), count), c.rows) << c.cells;
    }
}

TEST(Filter, ComparesNumbersAsTheyAreShown)
{
    // Equality goes by what is shown, order by the value itself. With $0.00 both 277.4196 and
    // 277.4204 show as $277.42 and equal 277.42, yet the second also passes as greater and the
    // first as less. The operand is put into the format too, so 277.4196 finds both. Where the
    // format drops a sign or shows nothing, the value still decides: -5 is not 5 under "0;[Red]0",
    // and ";;" tells 1.5 from 2.5.
    const struct {
        const char *format, *cells; // below the header
        QdlFilterOp op;
        const char *operand, *rows;
    } cases[] = {
        {"$0.00", "277.4196\n277.4204\n277.43", FILTER_OP_EQUAL, "277.42", "1 2 3"},
        {"$0.00", "277.4196\n277.4204\n277.43", FILTER_OP_NOT_EQUAL, "277.42", "1 4"},
        {"$0.00", "277.4196\n277.4204\n277.43", FILTER_OP_GT, "277.42", "1 3 4"},
        {"$0.00", "277.4196\n277.4204\n277.43", FILTER_OP_LT, "277.42", "1 2"},
        {"$0.00", "277.4196\n277.4204\n277.43", FILTER_OP_GTE, "277.42", "1 3 4"},
        {"$0.00", "277.4196\n277.4204\n277.43", FILTER_OP_LTE, "277.42", "1 2"},
        {"$0.00", "277.4196\n277.4204\n277.43", FILTER_OP_GT, "277.42001", "1 3 4"}, // more exactly than they are shown
        {"$0.00", "277.4196\n277.4204\n277.43", FILTER_OP_EQUAL, "277.4196", "1 2 3"},
        {"General", "277.4196\n277.42\n=0.1+277.32", FILTER_OP_EQUAL, "277.42", "1 3 4"},
        {"0;[Red]0", "-5\n5", FILTER_OP_EQUAL, "5", "1 3"},
        {"0", "202612250000119\n202612250000121", FILTER_OP_EQUAL, "202612250000121", "1 3"},
        {"0%", "0.496\n0.504\n0.32", FILTER_OP_LT, "50%", "1 2 4"},
        {"0.0%", "0.12345\n0.1235\n0.1229", FILTER_OP_EQUAL, "12.3%", "1 2 4"},
        {"0.0E+00", "12340000\n12360000", FILTER_OP_EQUAL, "12000000", "1 2 3"},
        {"# ?/?", "5.51\n5.6", FILTER_OP_EQUAL, "5.5", "1 2"},
        {"yyyy-mm-dd", "46381.6\n46381\n46382", FILTER_OP_EQUAL, "2026-12-25", "1 2 3"},
        {"mmm yyyy", "46381\n46357\n46388", FILTER_OP_EQUAL, "2026-12-01", "1 2 3"},
        {"h:mm", "=9.51/24\n=9.52/24", FILTER_OP_EQUAL, "9:30", "1 2"},
        {"[h]:mm:ss", "=33.5/24+0.9/86400", FILTER_OP_EQUAL, "33:30:00", "1 2"},
        {";;", "1.5\n2.5", FILTER_OP_EQUAL, "1.5", "1 2"},
        {"0.00", "=5/3-1.67\n0\n=1.67-5/3", FILTER_OP_EQUAL, "0", "1 2 3 4"},
        {"d-mmm", "2004-03-05\n2004-03-06\n2003-03-05", FILTER_OP_GTE, "2004-03-05", "1 2 3"},
    };
    for (const auto &c : cases) {
        TestBook book((std::string("head\n") + c.cells).c_str());
        const Range column = area("A1:A4");
        // The format has to be on the cells before the condition is set, because setting it is
        // what judges the rows. The range is A1:A4 for each case; where there are fewer values the
        // last rows are blank, and an equality hides them.
        QdlStyle *style = mstyle_new();
        mstyle_set_format_text(style, c.format);
        sheet_apply_style(book.sheet(), &column, style);
        qdl_filter_set_condition(filter_over(book.sheet(), "A1:A4"), 0, text_is(c.operand, c.op), true);
        EXPECT_EQ(shown(book.sheet(), 4), c.rows) << c.format << " " << c.op << " " << c.operand;
    }
}

TEST(Filter, JoinsTheConditionsOfItsColumns)
{
    TestBook book("a | b\n1 | x\n2 | x\n1 | y\n2 | y");
    Sheet *sheet = book.sheet();
    QdlFilter *filter = filter_over(sheet, "A1:B5");
    // A row must pass the conditions of both columns. "1" and "x" leave row 2; with "2" in the
    // first column it is row 3; without the second condition rows 3 and 5 remain.
    qdl_filter_set_condition(filter, 0, text_is("1"), true);
    qdl_filter_set_condition(filter, 1, text_is("x"), true);
    EXPECT_EQ(shown(sheet, 5), "1 2");
    qdl_filter_set_condition(filter, 0, text_is("2"), true);
    EXPECT_EQ(shown(sheet, 5), "1 3");
    qdl_filter_set_condition(filter, 1, nullptr, true);
    EXPECT_EQ(shown(sheet, 5), "1 3 5");
    // Row 4 is hidden by the filter that is still active. Once the last condition has gone, the
    // mark must go from the row and is_active from the filter, not just the hiding.
    EXPECT_TRUE(sheet_row_get(sheet, 3)->in_filter);
    qdl_filter_set_condition(filter, 0, nullptr, true);
    EXPECT_EQ(shown(sheet, 5), "1 2 3 4 5");
    EXPECT_FALSE(sheet_row_get(sheet, 3)->in_filter || filter->is_active);
}

TEST(Filter, ReadsWhatIsNotYetRecalculated)
{
    const TestBook book("head | 1\n=B1\n2");
    // The value is put into B1 without a recalculation, so A2, which is =B1, was last worked out
    // as 1. The filter has to bring A2 up to date before it judges the row, or only row 3 would
    // pass.
    sheet_cell_set_value(book.cell("B1"), value_new_int(2));
    qdl_filter_set_condition(filter_over(book.sheet(), "A1:A3"), 0, text_is("2"), true);
    EXPECT_EQ(shown(book.sheet(), 3), "1 2 3");
}

// "B1:D10 -x-": the range, and which fields have a condition.
static std::string state(const Sheet *sheet)
{
    // Only the first filter of the sheet is described; places() further down lists them all.
    if (sheet->filters.empty())
        return "none";
    const QdlFilter *filter = sheet->filters.front();
    std::string text = std::string(range_name(&filter->r)) + " ";
    for (size_t i = 0; i < filter->fields.size(); ++i) {
        text += filter->fields[i]->cond ? "x" : "-";
        // A field is an object that sits on its column's header cell. Field i must lie i columns
        // from the start of the range, in its first row, or the button would be over the wrong
        // column after an insertion or deletion.
        EXPECT_EQ(sheet_object_get_range(filter->fields[i].get())->start,
                  (CellPos{filter->r.start.col + int(i), filter->r.start.row}));
    }
    return text;
}

TEST(Filter, FollowsColumnsAndRows)
{
    // A null state stands for the filter over all 256 columns, for which the number of fields is
    // checked instead of a long text. A deletion spares hidden rows: five rows from the fifth on
    // take only row 6 out of the list, so the range ends at row 5 and rows 3 to 5 stay hidden.
    const struct {
        const char *place;
        bool is_cols, is_insert;
        int at, count;
        const char *state, *shown;
    } cases[] = {
        {"A1:C6", true, true, 1, 1, "A1:D6 --x-", "1 2 6"},
        {"A1:C6", true, true, 0, 2, "C1:E6 -x-", "1 2 6"},
        {"A1:C6", true, false, 0, 1, "A1:B6 x-", "1 2 6"},
        {"A1:C6", true, false, 1, 1, "A1:B6 --", "1 2 3 4 5 6"}, // nothing stays hidden by a condition that is gone
        {"A1:C6", true, false, 0, 3, "none", "1 2 3 4 5 6"},
        {"A1:C6", false, true, 0, 1, "A2:C7 -x-", "1 2 3"},
        {"A1:C6", false, true, 0, SHEET_MAX_ROWS, "none", "1 2 3 4 5 6"},
        {"A1:C6", false, false, 0, 1, "none", "1 2 3 4 5 6"}, // the header: the rows are shown where they are now
        {"A1:C6", false, false, 1, 1, "A1:C5 -x-", "1 5 6"},
        {"A1:C6", false, false, 4, 5, "A1:C5 -x-", "1 2 6"}, // the hidden one stays
        {"A1:C65536", false, true, 8, 1, "A1:C65536 -x-", "1 2 6"},
        {"A1:IV6", true, true, 240, 10, nullptr, "1 2 6"},
    };
    for (const auto &c : cases) {
        TestBook book("a | b | c\n1 | 1\n2 | 2\n3 | 2\n4 | 2\n5 | 1");
        Sheet *sheet = book.sheet();
        // The condition is on the second field, and column b has 1 in rows 2 and 6 only. Each case
        // therefore starts from "1 2 6".
        qdl_filter_set_condition(filter_over(sheet, c.place), 1, text_is("1"), true);
        const std::string before = state(sheet);
        (c.is_insert ? (c.is_cols ? cmd_insert_cols : cmd_insert_rows)
                     : (c.is_cols ? cmd_delete_cols : cmd_delete_rows))(book.wbc, sheet, c.at, c.count);
        if (c.state)
            EXPECT_EQ(state(sheet), c.state) << c.place << " at " << c.at;
        else
            EXPECT_EQ(sheet->filters.front()->fields.size(), 256u);
        EXPECT_EQ(shown(sheet, 6), c.shown) << c.place << " at " << c.at;
        // The undo has to restore three things: the range with its conditions, the rows that were
        // hidden, and the mark on rows 2 to 6 that they belong to a filter, which the visible ones
        // carry as well.
        command_undo(book.wbc);
        EXPECT_EQ(state(sheet), before) << c.place << " at " << c.at;
        EXPECT_EQ(shown(sheet, 6), "1 2 6") << c.place << " at " << c.at;
        for (int row = 1; row < 6; ++row)
            EXPECT_TRUE(sheet_row_get(sheet, row)->in_filter) << c.place << " at " << c.at;
    }
}

TEST(Filter, FollowsCellsThatAreRowsOfItsTable)
{
    // The cells of the columns from first_col to last_col move from the row on, down by count or
    // up where it is negative. So row 3 with -1 moves row 4 and what is below it up over row 3,
    // which deletes A3:B3. The filter's range changes only where the moved columns cover the whole
    // width of the table; with column A alone it stays A1:B5.
    const struct {
        int first_col, last_col, row, count;
        const char *state;
    } cases[] = {
        {0, 1, 3, -1, "A1:B4 --"},                            // deletes A3:B3
        {0, 2, 5, -1, "A1:B4 --"},                            // the last one
        {0, 1, 1, 2, "A1:B7 --"},  {0, 0, 3, -1, "A1:B5 --"}, // a part of it
        {0, 1, 6, -1, "A1:B5 --"},                            // the total
    };
    for (const auto &c : cases) {
        TestBook book("a | b\n1 | 1\n2 | 2\n3 | 2\n4 | 2\nTotal | =sum(B2:B5)");
        Sheet *sheet = book.sheet();
        filter_over(sheet, "A1:B5");
        // The second round shows that the undo has left nothing behind that would make the same
        // command behave differently.
        for (int i = 0; i < 2; ++i) {
            (void)cmd_shift_cols(book.wbc, sheet, c.first_col, c.last_col, c.row, c.count);
            EXPECT_EQ(state(sheet), c.state) << c.row;
            command_undo(book.wbc);
            EXPECT_EQ(state(sheet), "A1:B5 --") << c.row;
        }
        // The filter has to work after all this, not just have the right range. Rows 3 to 5 hold 2
        // and go; the total in row 6 lies outside and stays in sight.
        qdl_filter_set_condition(sheet->filters.front(), 1, text_is("1"), true);
        EXPECT_EQ(shown(sheet, 6), "1 2 6") << c.row;
    }
}

// "List!A1:B4 -x Other!C1:C2 -": all filters.
static std::string places(const TestBook &book)
{
    // The filters come in the order in which the sheet lists them, not by their place, and the
    // expected texts depend on that order.
    std::string all;
    for (const Sheet *sheet : book.wb->sheets)
        for (const QdlFilter *filter : sheet->filters) {
            all += (all.empty() ? "" : " ") + sheet->name_unquoted + "!" + range_name(&filter->r) + " ";
            for (const Ref<QdlFilterField> &field : filter->fields)
                all += field->cond ? "x" : "-";
        }
    return all;
}

TEST(Filter, OfTheNextListGoesAndComesWithCellsInsertedAbove)
{
    TestBook book("a | b\n1 | 1\n2 | 2\n3 | 2\n\nc | d\n5 | 1\n6 | 2");
    Sheet *sheet = book.sheet();
    // Three rows of cells are put in at A3:B5. The upper filter grows from A1:B4 to A1:B7, and the
    // lower one moves from A6:B8 to A9:B11.
    filter_over(sheet, "A1:B4");
    filter_over(sheet, "A6:B8");
    (void)cmd_shift_cols(book.wbc, sheet, 0, 1, 2, 3);
    EXPECT_EQ(places(book), "Sheet1!A9:B11 -- Sheet1!A1:B7 --");
    command_undo(book.wbc);
    // The ranges are as before, but the lower filter is now listed first, as it was after the
    // insertion.
    EXPECT_EQ(places(book), "Sheet1!A6:B8 -- Sheet1!A1:B4 --");
}

TEST(Filter, IsLeftAloneByTheUndoOfWhatDidNotTouchIt)
{
    TestBook book("a | b\n1 | 1\n2 | 2");
    Sheet *sheet = book.sheet();
    // The row goes in far below the table and before there is a filter. Undoing it must not put
    // back a state of the sheet without one.
    cmd_insert_rows(book.wbc, sheet, 9, 1);
    qdl_filter_set_condition(filter_over(sheet, "A1:B3"), 1, text_is("1"), true);
    command_undo(book.wbc);
    EXPECT_EQ(state(sheet), "A1:B3 -x");
    EXPECT_EQ(shown(sheet, 3), "1 2");

    cmd_delete_cols(book.wbc, sheet, 1, 1); // with the condition
    QdlFilter *rest = sheet->filters.front();
    // The deletion remembers a filter with a condition on column b. As the filter is then removed
    // by hand, the undo brings back the column but neither the filter nor its hidden rows.
    qdl_filter_remove(rest);
    qdl_filter_free(rest);
    command_undo(book.wbc);
    EXPECT_EQ(state(sheet), "none") << "a person had removed it";
    EXPECT_EQ(shown(sheet, 3), "1 2 3");

    qdl_filter_set_condition(filter_over(sheet, "A1:B3"), 1, text_is("1"), true);
    cmd_delete_cols(book.wbc, sheet, 1, 1);
    // Two steps are undone here. The first empties A4 again, which the condition had taken into
    // the range, and the second brings back column b with its condition, so the range must end at
    // row 3.
    book.type("A4", "2");
    qdl_filter_set_condition(sheet->filters.front(), 0, text_is("2"), true); // which takes the new row in
    command_undo(book.wbc);
    command_undo(book.wbc);
    EXPECT_EQ(state(sheet), "A1:B3 -x");
    EXPECT_EQ(shown(sheet, 3), "1 2");
}

TEST(Filter, GoesWithItsTable)
{
    // The filter moves only when the cells that are cut cover its whole range. With A1:B3 out of
    // A1:B4 it stays behind, condition and all.
    const struct {
        const char *cells, *target, *place, *shown;
    } cases[] = {
        {"A1:B4", "D1", "D1:E4 -x", "1 2 4"}, // what is hidden stays so in its row
        {"A1:C65536", "B1", "B1:C4 -x", "1 2 4"},
        {"A1:B3", "D1", "A1:B4 -x", "1 2 4"}, // a part of it
    };
    for (const auto &c : cases) {
        TestBook book("a | b\n1 | 1\n2 | 2\n3 | 1");
        Sheet *sheet = book.sheet();
        qdl_filter_set_condition(filter_over(sheet, "A1:B4"), 1, text_is("1"), true);
        cut(book, c.cells);
        paste(book, c.target);
        EXPECT_EQ(state(sheet), c.place);
        EXPECT_EQ(shown(sheet, 4), c.shown);
        command_undo(book.wbc);
        EXPECT_EQ(state(sheet), "A1:B4 -x");
        EXPECT_EQ(shown(sheet, 4), "1 2 4");
    }

    // The condition is set after the move, so the filter takes in row 4. Undoing the typing and
    // the move must leave the newer condition in force and give the range its old size, A1:B3.
    TestBook grown("a | b\n1 | 1\n2 | 2");
    filter_over(grown.sheet(), "A1:B3");
    cut(grown, "A1:B3");
    paste(grown, "D1");
    grown.type("D4", "3");
    qdl_filter_set_condition(grown.sheet()->filters.front(), 0, text_is("1"), true);
    EXPECT_EQ(state(grown.sheet()), "D1:E4 x-");
    command_undo(grown.wbc);
    command_undo(grown.wbc); // the row that it has taken in is empty again
    EXPECT_EQ(state(grown.sheet()), "A1:B3 x-");

    // Here the table has no filter when it moves to the other sheet, and gets one there. The undo
    // must take that filter back with the cells: row 3 holds the 2 that it asks for, and no row of
    // the other sheet may stay hidden.
    TestBook book("[Sheet1]\na | b\n1 | 1\n2 | 2\n[Other]");
    cut(book, "A1:B3");
    const PasteTarget pt = {book.sheet("Other"), area("A5"), PASTE_ALL};
    cmd_paste(book.wbc, &pt);
    qdl_filter_set_condition(filter_over(book.sheet("Other"), "A5:B7"), 1, text_is("2"), true);
    command_undo(book.wbc); // the filter came later, and means this list
    EXPECT_EQ(state(book.sheet("Sheet1")), "A1:B3 -x");
    EXPECT_EQ(shown(book.sheet("Sheet1"), 3), "1 3");
    EXPECT_EQ(shown(book.sheet("Other"), 7), "1 2 3 4 5 6 7");

    // The cells land on a filter that was there before. That one must remain first in its sheet's
    // list, both after the paste and after the undo, while the table's own filter returns to the
    // first sheet.
    filter_over(book.sheet("Other"), "C1:C2"); // another that the cells cover
    cut(book, "A1:B3");
    const PasteTarget over = {book.sheet("Other"), area("C1"), PASTE_ALL};
    cmd_paste(book.wbc, &over);
    EXPECT_EQ(state(book.sheet("Other")), "C1:C2 -");
    command_undo(book.wbc);
    EXPECT_EQ(state(book.sheet("Other")), "C1:C2 -");
    EXPECT_EQ(state(book.sheet("Sheet1")), "A1:B3 -x");
}

TEST(Filter, ComesBackWithItsTable)
{
    // A name in brackets starts a sheet. Column b of List holds only 1, so its condition hides
    // nothing there; in Other row 3 holds the one 2, and is what a filter on "1" hides.
    const char *lists = "[List]\na | b\n1 | 1\n2 | 1\n3 | 1\n[Other]\nc\n1\n2\n1\n1\n1\n1\n1";
    // A paste passes over rows that are hidden where it lands. With row 3 of Other hidden, a
    // header and three rows pasted at D1 lie in rows 1, 2, 4 and 5, so the filter A1:B4 becomes
    // D1:E5. A case with one filter leaves the second place null.
    const struct {
        const char *what;
        struct {
            const char *place, *text; // that its last column is to hold
        } filters[2];
        const char *cells, *target, *places, *shown;
        const char *chosen; // the places after the next condition
        // clang-format off
    } cases[] = {
        {"with rows added since", {{"List!A1:B4", "1"}}, "A1:B6", "List!D1",
         "List!D1:E4 -x", "1 2 3 4 5 6 7 8", "List!D1:E6 xx"},
        {"to another sheet", {{"List!A1:B4", "1"}}, "A1:B6", "Other!D3",
         "Other!D3:E6 -x", "1 2 3 4 5 6 7 8", "Other!D3:E8 xx"},
        {"where another one lies", {{"List!A1:B4"}, {"List!E6:F8"}}, "A1:B9", "List!E1",
         "List!E1:F4 -- List!E6:F8 --", "1 2 3 4 5 6 7 8", "List!E1:F5 x- List!E6:F8 --"},
        {"from beside another one", {{"List!A1:B4", "1"}, {"List!D1:E4"}}, "D1:E4", "Other!D1",
         "List!A1:B4 -x Other!D1:E4 --", "1 2 3 4 5 6 7 8", "List!A1:B4 -x Other!D1:E4 x-"},
        {"among rows that another one hides", {{"List!A1:B4", "1"}, {"Other!A1:A8", "1"}}, "A1:B6", "Other!D1",
         "Other!D1:E5 -x Other!A1:A8 x", "1 2 4 5 6 7 8", "Other!D1:E7 xx Other!A1:A8 x"},
        {"onto a hidden row", {{"List!A1:B4"}, {"Other!A1:A8", "1"}}, "A1:B6", "Other!D3",
         "Other!D3:E6 -- Other!A1:A8 x", "1 2 4 5 6 7 8", "Other!D3:E8 x- Other!A1:A8 x"},
    };
    // clang-format on
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        TestBook book(lists);
        // "List!A1:B4" is parted at the exclamation mark into the sheet named List and the range
        // A1:B4.
        const auto split = [&](const std::string &place) {
            const size_t mark = place.find('!');
            return std::pair(book.sheet(place.substr(0, mark).c_str()), area(place.c_str() + mark + 1));
        };
        for (const auto &[place, text] : c.filters)
            if (place) {
                const auto [sheet, table] = split(place);
                QdlFilter *filter = qdl_filter_new(sheet, &table);
                if (text)
                    qdl_filter_set_condition(filter, unsigned(filter->fields.size()) - 1, text_is(text), true);
            }
        // These rows are typed once the filters exist, so they touch the table but aren't in the
        // range. A cut of A1:B6 carries them along, and the moved filter must still cover only its
        // own four rows.
        book.type("A5", "4");
        book.type("A6", "5");
        const std::string before = snapshot(book.wb);
        cut(book, c.cells);
        const auto [sheet, range] = split(c.target);
        const PasteTarget pt = {sheet, range, PASTE_ALL};
        cmd_paste(book.wbc, &pt);
        EXPECT_EQ(places(book), c.places);
        EXPECT_EQ(shown(sheet, 8), c.shown);
        const std::string after = snapshot(book.wb);
        // Two rounds, because an undo or redo may work once and yet use up or change what the next
        // one needs.
        for (int round = 0; round < 2; ++round) {
            command_undo(book.wbc);
            EXPECT_EQ(snapshot(book.wb), before);
            command_redo(book.wbc);
            EXPECT_EQ(snapshot(book.wb), after);
        }
        // Nothing equals 9, so this condition hides no further row. It is set for its other
        // effect: the filter takes in the rows typed below it, as D1:E4 becoming D1:E6 shows.
        // Where another filter starts at E6, it ends at row 5.
        qdl_filter_set_condition(sheet->filters.front(), 0, text_is("9", FILTER_OP_NOT_EQUAL), true);
        EXPECT_EQ(places(book), c.chosen);
    }
}

TEST(Filter, ComesBackFromAWorkbookThatIsClosed)
{
    TestBook book("a | b\n1 | 1\n2 | 1");
    qdl_filter_set_condition(filter_over(book.sheet(), "A1:B3"), 1, text_is("1"), true);
    // Rows 4 and 5 lie under the filter without belonging to it. They show later that the filter
    // which came back can still grow.
    book.type("B4", "1");
    book.type("B5", "2");
    const std::string before = snapshot(book.wb);
    {
        // The second workbook lives only within these braces. What the first one needs to undo the
        // move must not depend on the other's sheet or filter, which are gone by the time the undo
        // runs.
        TestBook other;
        cut(book, "A1:B5");
        paste(other, "C1");
        EXPECT_EQ(places(other), "Sheet1!C1:D3 -x");
        // Changed in the other workbook only. The snapshot taken before the move has the condition
        // on the second column, and the undo has to restore that one.
        qdl_filter_set_condition(other.sheet()->filters.front(), 0, text_is("2"), true);
    }
    const std::string after = snapshot(book.wb);
    for (int round = 0; round < 2; ++round) {
        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before);
        command_redo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), after);
    }
    // The rounds end with a redo, so one more undo is needed before the table is back. The
    // condition then takes in rows 4 and 5, and hides row 5 for its 2.
    command_undo(book.wbc);
    qdl_filter_set_condition(book.sheet()->filters.front(), 1, text_is("1"), true);
    EXPECT_EQ(places(book), "Sheet1!A1:B5 -x");
    EXPECT_EQ(shown(book.sheet(), 5), "1 2 3 4");
}

TEST(Filter, GuessesTheTableAroundACell)
{
    // Row 4 is blank and parts the table at B1 from the cell in B5. Column G has a gap in its
    // second row that doesn't end it: the guess from G1 reaches G3.
    const TestBook book(" | a | b | | empty | | gap\n | 1 | 2\n | 3 | | | | | 5\n\n | other");
    const struct {
        const char *selected, *table;
    } cases[] = {{"B1", "B1:C3"}, {"A1:D1", "B1:C3"}, {"C1", "B1:C3"}, {"E1", "E1"}, {"G1", "G1:G3"}, {"H9", "H9"}};
    for (const auto &c : cases) {
        Range r = area(c.selected);
        // The range is both the selection and the result: A1:D1 shrinks to the two columns that
        // are filled, H9 stays as it is because nothing is around it.
        sheet_filter_guess_region(book.sheet(), &r);
        EXPECT_STREQ(range_name(&r), c.table) << c.selected;
    }
    // These tell a total, which a filter should leave out, from an entry. A last row whose sum
    // runs over the rows above is left out, even if it misses the latest one, and so are the rows
    // that build on it. A subtotal with more entries after it stays in, as does a last row that
    // only refers to the cell above it.
    const struct {
        const char *contents, *table;
    } ends[] = {
        {"a | b\nx | 1\ny | 2\nz | 3\nall | =sum(B2:B4)", "A1:B4"},
        {"a | b\nx | 1\ny | 2\nall | =sum(B2:B3)", "A1:B3"},
        {"a | b\nx | 1\ny | 2\nz | 3\nall | =sum(B2:B3)", "A1:B4"}, // which misses the latest row
        {"a | b\nx | 1\ny | 2\nz | 3\nall | =sum(B2:B4)\nmean | =sum(B2:B4)/3\nin euros", "A1:B4"},
        {"a | b\nx | 1\ny | 2\nz | 3\nall | =sum(B2:B4)\n20% | =B5*A6\n | =B5+B6", "A1:B4"},
        {"a | b\nx | 1\ny | 2\nz | 3\n? | =sum(B2:B4)/3\n? | =sum(B3:B5)/3", "A1:B6"}, // forecasts
        {"a | b | c\nx | 1 | =B2\ny | 2 | =B3\nxy | | =sum(C2:C3)\nz | 3 | =B5\nz | | =sum(C5:C5)", "A1:C6"},
        {"a | b\nx | 1\ny | 2\nxy | =sum(B2:B3)\nz | 3\nall | =sum(B2:B5)-B4", "A1:B5"},
        {"a | b\nx | 1\ny | 2\nz | 3\nall | =B4+1", "A1:B5"},
        {"a | b | c\nx | 1\ny | 2\nz | 3 | =sum(B2:B4)", "A1:C4"}, // a sum beside the latest row
        {"n | b\n1 | x\n=sum(A$2:A2)+1 | y\n=sum(A$2:A3)+1 | z\n=sum(A$2:A4)+1 | x", "A1:B5"},
        {"n | b\n1 | x\n=sum(A$2:A2)+1 | y\n=sum(A$2:A3)+1 | z\n=sum(A$2:A4)+1 | =sum(B2:B4)", "A1:B4"},
        {"in | out | rest\n9 | | =A2\n | 2 | =C2+A3-B3\n=sum(A2:A3) | =sum(B2:B3) | =C3\n5 | | =C4+A5-B5", "A1:C5"},
        {"a | b\nx | 1\ny | 2\nall | =sum(B2:B3)\npaid | 2\nopen | =B4-B5", "A1:B6"}, // what is typed may be an entry
        {"a | b\n=D2 | =E2\n=D3 | =E3\n=D4 | =E4\n | =sum(B2:B4)", "A1:B4"},
        {"a | b | c\nx | | 1\n | y\nz | w | 2\nx | y | 3\n\nelse", "A1:C5"}, // each column has a gap
    };
    for (const auto &c : ends) {
        const TestBook table(c.contents);
        Range r = area("A1");
        sheet_filter_guess_region(table.sheet(), &r);
        EXPECT_STREQ(range_name(&r), c.table) << c.contents;
    }
}

// Clearing, filling and deleting leave alone what a filter hides, but not what a person hid.
TEST(Filter, KeepsWhatItHides)
{
    // Column a counts from 1 to 7, with a sum in A9. A condition "1" on column b hides rows 3, 5
    // and 8, whose values 2, 4 and 7 add up to 13. That is what the sum falls to when all that is
    // seen has been cleared.
    const char *table = "a | b\n1 | 1 | =A2*10\n2 | 2\n3 | 1\n4 | 2\n5 | 1\n6 | 1\n7 | 2\n=sum(A1:A8)";
    // The values of rows 1 to 9, with a space after each. An empty cell leaves just its space,
    // which is why the expected texts have runs of them.
    const auto column = [](const TestBook &book, char name) {
        std::string all;
        for (int row = 1; row <= 9; ++row)
            all += book.value((name + std::to_string(row)).c_str()) + " ";
        return all;
    };
    const auto select = [](const TestBook &book, const Range &r) {
        SheetView *sv = wb_view_cur_sheet_view(book.wbv);
        sv_go_to(sv, r);
        return sv;
    };
    // The expected columns follow from rows 2, 4, 6 and 7 being the ones in sight. Typing 9 gives
    // 4 times 9 and the hidden 13, so 49. Filling down counts seen rows only: 1, 2, 3, 4 go into
    // those four, and the sum is 10 and 13, so 23.
    const struct {
        const char *what;
        void (*change)(const TestBook &book, SheetView *sv);
        const char *a, *c;
    } cases[] = {
        {"clear", [](const TestBook &book, SheetView *) { (void)cmd_selection_clear(book.wbc, CLEAR_VALUES); },
         "a  2  4   7 13 ", " 0        "},
        {"type", [](const TestBook &book, SheetView *sv) { (void)cmd_area_set_text(book.wbc, sv, "9", false); },
         "a 9 2 9 4 9 9 7 49 ", " 90        "},
        {"paste",
         [](const TestBook &book, SheetView *) {
             const Range a8 = {{0, 7}, {0, 7}};
             const OwnedRegion copied(clipboard_copy_range(book.sheet(), &a8));
             const PasteTarget pt = {book.sheet(), {{0, 1}, {0, 6}}, PASTE_CONTENT};
             (void)cmd_paste_copy(book.wbc, &pt, copied.get());
         },
         "a 7 2 7 4 7 7 7 41 ", " 70        "},
        {"delete", [](const TestBook &book, SheetView *) { (void)cmd_delete_rows(book.wbc, book.sheet(), 1, 6); },
         "a 2 4 7 13     ", "         "},
        {"fill down",
         [](const TestBook &book, SheetView *) {
             (void)cmd_autofill(book.wbc, book.sheet(), true, 0, 1, 1, 1, 0, 6, false);
         },
         "a 1 2 2 4 3 4 7 23 ", " 10        "},
        {"fill to the right",
         [](const TestBook &book, SheetView *) {
             (void)cmd_autofill(book.wbc, book.sheet(), false, 0, 1, 1, 6, 2, 6, false);
         },
         "a 1 2 3 4 5 6 7 28 ", " 1  3  5 6   "},
    };
    for (const auto &c : cases) {
        TestBook book(table);
        qdl_filter_set_condition(filter_over(book.sheet(), "A1:B8"), 1, text_is("1"), true);
        EXPECT_EQ(shown(book.sheet(), 8), "1 2 4 6 7");
        const std::string before = snapshot(book.wb);
        // The selection A2:A7 runs across the hidden rows 3 and 5. The commands themselves have to
        // skip these.
        c.change(book, select(book, {{0, 1}, {0, 6}}));
        EXPECT_EQ(column(book, 'A'), c.a) << c.what;
        EXPECT_EQ(column(book, 'C'), c.c) << c.what;
        const std::string after = snapshot(book.wb);
        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before) << c.what;
        EXPECT_EQ(shown(book.sheet(), 8), "1 2 4 6 7") << c.what;
        command_redo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), after) << c.what;
    }
    TestBook book(table);
    // Now rows 3 and 4 are hidden by hand, with no filter. Clearing takes them too, and only the 7
    // in A8 is left for the sum.
    colrow_set_visibility(book.sheet(), false, false, 2, 3);
    select(book, {{0, 1}, {0, 6}});
    (void)cmd_selection_clear(book.wbc, CLEAR_VALUES);
    EXPECT_EQ(column(book, 'A'), "a       7 7 ");
}

TEST(Filter, HidesWhatIsNotMeant)
{
    const char *table = "Item | Qty | one\npear | 1 | two\nfig | 2\npear | 3\nfig | 4\npear | 5\nend | 6";
    // The rows A2:B6 of the table. The filter in the loop asks for "pear", so of these rows 2, 4
    // and 6 are seen, and 3 and 5 are hidden.
    const Range list = {{0, 1}, {1, 5}};
    // The cells of a row are joined by spaces and the rows end with "; ". Hidden rows are
    // included, so that a change to one would show.
    const auto text = [](const TestBook &book, const Range &r) {
        std::string all;
        for (int row = r.start.row; row <= r.end.row; ++row, all += "; ")
            for (int col = r.start.col; col <= r.end.col; ++col)
                all += (col > r.start.col ? " " : "") + book.value(cell_coord_name(col, row));
        return all;
    };
    const auto paste = [](const TestBook &book, const Range &from, const Range &to, PasteFlags flags) {
        const OwnedRegion copied(clipboard_copy_range(book.sheet(), &from));
        const PasteTarget pt = {book.sheet(), to, flags};
        (void)cmd_paste_copy(book.wbc, &pt, copied.get());
    };
    const auto bold = [](const TestBook &book) {
        std::string rows;
        for (int row = 0; row < 7; ++row)
            if (mstyle_get_font_bold(sheet_style_get(book.sheet(), 0, row)))
                rows += std::to_string(row + 1) + " ";
        return rows;
    };
    struct Case {
        const char *what;
        std::function<void(const TestBook &book)> change;
        std::function<std::string(const TestBook &book)> seen;
        const char *expected;
    };
    // The range is captured by value, because the function that is returned outlives this call.
    // The text lambda outlives the cases and can be held by reference.
    const auto in = [&](const Range &r) { return [&text, r](const TestBook &book) { return text(book, r); }; };
    const Case cases[] = {
        {"copied rows are closed up",
         [&](const TestBook &book) {
             // The target at E10 is below the filter, where no row is hidden. The three seen rows
             // therefore lie directly one after the other, and the remaining two rows of the
             // block's height stay empty.
             paste(book, list, {{4, 9}, {4, 9}}, PASTE_ALL);
         },
         in({{4, 9}, {5, 12}}), "pear 1; pear 3; pear 5;  ; "},
        {"as links",
         [&](const TestBook &book) {
             paste(book, list, {{4, 9}, {4, 9}}, PASTE_LINK);
         },
         in({{4, 9}, {5, 12}}), "pear 1; pear 3; pear 5;  ; "},
        {"and go on in the next row seen",
         [&](const TestBook &book) {
             // The same block beside the table, from E2. Rows 3 and 5 are hidden at the target as
             // well, so the three rows land in 2, 4 and 6.
             paste(book, list, {{4, 1}, {4, 1}}, PASTE_ALL);
         },
         in({{4, 1}, {5, 5}}), "pear 1;  ; pear 3;  ; pear 5; "},
        {"a paste goes on in the next row seen",
         [&](const TestBook &book) {
             // C1:C2 is pasted at A2. The first cell goes into row 2, the second passes over the
             // hidden row 3 into row 4, and both "fig" remain.
             paste(book, {{2, 0}, {2, 1}}, {{0, 1}, {0, 1}}, PASTE_ALL);
         },
         in({{0, 0}, {0, 5}}), "Item; one; fig; two; fig; pear; "},
        {"and turned around",
         [&](const TestBook &book) {
             // A1:C1 turned around becomes three rows, which again go into 2, 4 and 6. The
             // skipping has to be worked out for the turned block, not for the one row that was
             // copied.
             paste(book, {{0, 0}, {2, 0}}, {{0, 1}, {0, 1}}, PASTE_ALL | PASTE_TRANSPOSE);
         },
         in({{0, 1}, {0, 5}}), "Item; fig; Qty; fig; one; "},
        {"bold",
         [](const TestBook &book) {
             QdlStyle *style = mstyle_new();
             mstyle_set_font_bold(style, true);
             (void)cmd_selection_format(book.wbc, style, nullptr, nullptr);
         },
         bold, "2 4 6 "},
        {"moved rows are closed up, and go on in the next row seen",
         [&](const TestBook &book) {
             // The seen rows of A2:B6 move to E4 and go on in the next rows that are seen: 4, 6
             // and 7. The hidden rows 3 and 5 stay in columns A and B.
             const QdlExprRelocateInfo info = {.origin = list,
                                               .origin_sheet = book.sheet(),
                                               .target_sheet = book.sheet(),
                                               .col_offset = 4,
                                               .row_offset = 2};
             (void)cmd_paste_cut(book.wbc, &info, true, nullptr);
         },
         in({{0, 1}, {5, 7}}), "  two   ; fig 2    ;     pear 1; fig 4    ;     pear 3; end 6   pear 5;      ; "},
        {"moved down upon themselves",
         [&](const TestBook &book) {
             // Source and target overlap. Rows 2, 4 and 6 go to 4, 6 and 7, so "end" in A7 is
             // replaced and A2 is left empty. Writing a row before it has been read would lose a
             // value, which the three "pear" at the end rule out.
             const QdlExprRelocateInfo info = {.origin = {{0, 1}, {0, 5}},
                                               .origin_sheet = book.sheet(),
                                               .target_sheet = book.sheet(),
                                               .row_offset = 2};
             (void)cmd_paste_cut(book.wbc, &info, true, nullptr);
         },
         in({{0, 1}, {0, 7}}), "; fig; pear; fig; pear; pear; ; "},
        {"cells that come in from the side",
         [&](const TestBook &book) { (void)cmd_shift_rows(book.wbc, book.sheet(), 1, 1, 5, 1); }, in({{1, 0}, {2, 5}}),
         "Qty one;  1; 2 ;  3; 4 ;  5; "},
        {"rows that come in", [](const TestBook &book) { (void)cmd_insert_rows_seen(book.wbc, book.sheet(), 1, 5); },
         in({{0, 0}, {0, 4}}), "Item; ; ; ; pear; "},
        {"from above", [&](const TestBook &book) { (void)cmd_shift_cols(book.wbc, book.sheet(), 1, 1, 1, 1); },
         [](const TestBook &book) { return book.wbc->errors.empty() ? "" : book.wbc->errors.back(); },
         "A filter hides rows here. Show them first."},
        {"replacing",
         [](const TestBook &book) {
             // The pattern fits the texts in hidden rows too, and the scope is the whole sheet.
             // Only the cells in sight may change, so "fig" is still there in rows 3 and 5.
             SearchReplace sr;
             sr.curr_sheet = book.sheet();
             sr.search_text = "[a-z]+";
             sr.replace_text = "x";
             sr.is_regexp = true;
             sr.search_strings = true;
             sr.scope = SRS_SHEET;
             (void)search_replace_verify(sr, true);
             (void)cmd_search_replace(book.wbc, book.sheet(), sr);
         },
         in({{0, 1}, {0, 5}}), "x; fig; x; fig; x; "},
        {"heights",
         [](const TestBook &book) { (void)workbook_cmd_resize_selected_colrow(book.wbc, book.sheet(), false, 40); },
         [](const TestBook &book) {
             // The resizing goes by the selection A2:B6, and must leave the hidden rows 3 and 5 at
             // their own height.
             std::string rows;
             for (int row = 0; row < 7; ++row)
                 if (sheet_row_get_info(book.sheet(), row)->size_pixels == 40)
                     rows += std::to_string(row + 1) + " ";
             return rows;
         },
         "2 4 6 "},
        {"deleting what nobody sees", [](const TestBook &book) { (void)cmd_delete_rows(book.wbc, book.sheet(), 2, 1); },
         [](const TestBook &book) { return book.wbc->errors.empty() ? "" : book.wbc->errors.back(); },
         "A filter hides these cells. Show them first."},
        {"merging", [&](const TestBook &book) { (void)cmd_merge_cells(book.wbc, book.sheet(), {list}, false); },
         [](const TestBook &book) { return book.wbc->errors.empty() ? "" : book.wbc->errors.back(); },
         "A filter hides rows here. Show them first."},
    };
    for (const Case &c : cases) {
        TestBook book(table);
        qdl_filter_set_condition(filter_over(book.sheet(), "A1:B6"), 0, text_is("pear"), true);
        SheetView *sv = wb_view_cur_sheet_view(book.wbv);
        sv_go_to(sv, {{0, 1}, {1, 5}});
        const std::string before = snapshot(book.wb);
        c.change(book);
        EXPECT_EQ(c.seen(book), c.expected) << c.what;
        // A refused command puts nothing on the undo list. Its error message has been checked by
        // then, and an undo would have nothing to take back.
        if (book.wb->undo_commands.empty())
            continue;
        const std::string after = snapshot(book.wb);
        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before) << c.what;
        command_redo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), after) << c.what;
    }
}

TEST(Filter, TakesInRowsThatAreAddedBelow)
{
    // The two texts go into A4 and A5, each with an 8 beside it. A row that the filter takes in is
    // hidden unless it says "pear"; one that stays outside, like a total, remains in sight.
    const struct {
        const char *cells, *added[2], *shown;
    } cases[] = {
        {"Item | Qty\npear | 1\nfig | 2", {"fig", "pear"}, "1 2 5 6"},
        {"Item | Qty\npear | 1\nfig | 2", {"fig", "=sum(A2:A4)"}, "1 2 5 6"},    // a total
        {"Item | Qty\npear | 1\nfig | 2", {"fig", "=sum(A2:A3)"}, "1 2 5 6"},    // that doesn't know the latest row
        {"Item | Qty\npear | 1\nfig | 2\nfig | 3", {"fig", "fig"}, "1 2 4 5 6"}, // somebody chose where the table ends
        {"Item | Qty\npear | 1\nfig | 2\n\n\nfig | 3", {"fig", "fig"}, "1 2 6"}, // up to another table
    };
    for (const auto &c : cases) {
        TestBook book(c.cells);
        QdlFilter *filter = filter_over(book.sheet(), "A1:B3");
        // A condition that all the rows pass, so the filter is active while the rows are typed but
        // hides nothing. The rows below are taken in only when the next condition is set.
        qdl_filter_set_condition(filter, 1, qdl_filter_condition_new_single(FILTER_OP_NOT_EQUAL, value_new_int(9)),
                                 true);
        book.type("A4", c.added[0]);
        book.type("B4", "8");
        book.type("A5", c.added[1]);
        book.type("B5", "8");
        EXPECT_EQ(shown(book.sheet(), 6), "1 2 3 4 5 6") << c.cells;
        qdl_filter_set_condition(filter, 0, text_is("pear"), true);
        EXPECT_EQ(shown(book.sheet(), 6), c.shown) << c.added[1];
        // Taking the condition away must show the added rows as well, and setting it again must
        // give the same result, now that they may already be part of the range.
        qdl_filter_set_condition(filter, 0, nullptr, true);
        EXPECT_EQ(shown(book.sheet(), 6), "1 2 3 4 5 6") << c.cells;
        qdl_filter_set_condition(filter, 0, text_is("pear"), true);
        EXPECT_EQ(shown(book.sheet(), 6), c.shown) << "again: " << c.added[1];
    }
}

TEST(Filter, GoesOnWhereSomethingBelowItWas)
{
    // Two ways to get rid of "checked" in A5: by emptying the cell and by deleting its row. After
    // either, what is typed below the table counts as added to it.
    const std::function<void(TestBook &)> ways[] = {
        [](TestBook &book) { book.type("A5", ""); },
        [](TestBook &book) { (void)cmd_delete_rows(book.wbc, book.sheet(), 4, 1); },
    };
    for (const auto &remove : ways) {
        TestBook book("Item\npear\nfig\n\nchecked");
        QdlFilter *filter = filter_over(book.sheet(), "A1:A3");
        remove(book);
        for (const char *place : {"A4", "A5", "A6"})
            book.type(place, "fig");
        // The filter reaches down to row 6 now, through the place where "checked" was. The four
        // rows with "fig" are hidden, and row 7 is the first one after it.
        qdl_filter_set_condition(filter, 0, text_is("pear"), true);
        EXPECT_EQ(shown(book.sheet(), 7), "1 2 7");

        TestBook undone("Item\npear\nfig\n\nchecked");
        filter = filter_over(undone.sheet(), "A1:A3");
        remove(undone);
        command_undo(undone.wbc);
        // With the removal undone, "checked" is back in A5. The new row 4 is taken in and hidden,
        // but the range has to end there.
        undone.type("A4", "fig");
        qdl_filter_set_condition(filter, 0, text_is("pear"), true);
        EXPECT_EQ(shown(undone.sheet(), 7), "1 2 5 6 7") << "what an undo brings back was never added to the table";
    }
}

TEST(Filter, JudgesWhatUndoAndRedoBringBack)
{
    // These changes are made before the filter exists. Undoing one later brings back cells that
    // the filter has not yet judged.
    const std::pair<const char *, void (*)(TestBook & book)> cases[] = {
        {"sort",
         [](TestBook &book) {
             (void)cmd_sort(book.wbc, {book.sheet(), area("A2:A7"), {{0, false, false}}, true, false});
         }},
        {"type", [](TestBook &book) { book.type("A2", "fig"); }},
        {"delete rows", [](TestBook &book) { (void)cmd_delete_rows(book.wbc, book.sheet(), 1, 2); }},
    };
    for (const auto &[what, change] : cases) {
        TestBook book("Item\npear\nfig\npear\nfig\npear\nfig");
        change(book);
        qdl_filter_set_condition(filter_over(book.sheet(), "A1:A7"), 0, text_is("pear"), true);
        // What is seen depends on the change. With "fig" typed into A2 it is "1 4 6"; with rows 2
        // and 3 deleted it is "1 2 4", because the rows left blank at the end don't pass either.
        const std::string after = shown(book.sheet(), 7);
        command_undo(book.wbc);
        // The undo restores the first order, with "pear" in rows 2, 4 and 6. The filter must judge
        // these rows anew instead of keeping the old ones hidden.
        EXPECT_EQ(shown(book.sheet(), 7), "1 2 4 6") << what;
        command_redo(book.wbc);
        EXPECT_EQ(shown(book.sheet(), 7), after) << what;

        // What was typed under the filter stays in sight, whatever it is.
        book.type("A2", "plum");
        command_undo(book.wbc);
        command_redo(book.wbc);
        EXPECT_EQ(shown(book.sheet(), 7), after) << what;
    }
}

TEST(Filter, LeavesTheCursorWhereAnUndoneTextIsHidden)
{
    for (const char *typed : {"plum", "pear"}) { // hidden before the undo, and by it
        TestBook book("Item\npear\nfig\npear");
        SheetView *sv = wb_view_cur_sheet_view(book.wbv);
        book.type("A3", typed);
        qdl_filter_set_condition(filter_over(book.sheet(), "A1:A4"), 0, text_is("pear"), true);
        // The cursor is put into a row that stays in sight. An undo would usually go to the cell
        // it changes, but A3 is hidden once "fig" is back in it.
        sv_go_to(sv, area("A2"));
        command_undo(book.wbc);
        EXPECT_EQ(selection_to_string(sv, false), "$A$2") << typed;
    }
}

TEST(Filter, LeavesAnotherTablesConditionInForce)
{
    // Four ways for the first filter to stop hiding rows. Taking its conditions away must not show
    // rows that the second filter still hides, although both lie over the same rows.
    const std::pair<const char *, void (*)(TestBook & book, QdlFilter * other)> cases[] = {
        {"all", [](TestBook &, QdlFilter *other) { qdl_filter_set_condition(other, 0, nullptr, true); }},
        {"remove",
         [](TestBook &, QdlFilter *other) {
             qdl_filter_remove(other);
             qdl_filter_free(other);
         }},
        {"delete its column", [](TestBook &book, QdlFilter *) { (void)cmd_delete_cols(book.wbc, book.sheet(), 0, 1); }},
        {"undo",
         [](TestBook &book, QdlFilter *other) {
             command_undo(book.wbc);
             qdl_filter_set_condition(other, 0, text_is("fig", FILTER_OP_NOT_EQUAL), true);
         }},
    };
    for (const auto &[what, change] : cases) {
        TestBook book("Item | | Size\npear | | S\nplum | | L\npear | | L\nplum | | S");
        // Gives the case "undo" a step to take back that has nothing to do with either table.
        book.type("F1", "x");
        QdlFilter *other = filter_over(book.sheet(), "A1:A5"), *sizes = filter_over(book.sheet(), "C1:C5");
        // Size "L" is in rows 3 and 4, "pear" in rows 2 and 4, so both filters together leave row
        // 4. When the first one lets go, row 3 returns, but row 2 has size "S" and stays hidden.
        qdl_filter_set_condition(sizes, 0, text_is("L"), true);
        qdl_filter_set_condition(other, 0, text_is("pear"), true);
        EXPECT_EQ(shown(book.sheet(), 5), "1 4") << what;
        change(book, other);
        EXPECT_EQ(shown(book.sheet(), 5), "1 3 4") << what;
        // Row 2 must keep its mark as well, since a filter still covers it.
        EXPECT_TRUE(sheet_row_get(book.sheet(), 1)->in_filter) << what;
    }
}

TEST(Filter, LeavesWhatWasTypedSinceInSightWhereAnotherGoes)
{
    TestBook book("a | b\n1 | 1\n2 | 1\n1 | 1");
    qdl_filter_set_condition(filter_over(book.sheet(), "A1:A3"), 0, text_is("1"), true);
    qdl_filter_set_condition(filter_over(book.sheet(), "B1:B4"), 0, text_is("1"), true);
    // Row 4 no longer passes the second filter, but what is typed stays in sight until that filter
    // is applied again. Deleting column A takes the first filter away and shows row 3, and must
    // not make use of the occasion to hide row 4.
    book.type("B4", "2");
    (void)cmd_delete_cols(book.wbc, book.sheet(), 0, 1);
    EXPECT_EQ(shown(book.sheet(), 4), "1 2 3 4");
    command_undo(book.wbc);
    EXPECT_EQ(shown(book.sheet(), 4), "1 2 4");
}

TEST(Filter, GoesOnHidingInAGroupThatIsOpened)
{
    TestBook book("a\n1\n2\n1\n2\n1");
    qdl_filter_set_condition(filter_over(book.sheet(), "A1:A6"), 0, text_is("1"), true);
    const Range rows = {{0, 1}, {0, 3}};
    // Rows 2 to 4 are made a group and then closed by hiding them. Of these the filter hides row 3
    // by itself, so that row has two reasons to be hidden.
    sheet_colrow_group_ungroup(book.sheet(), &rows, false, true);
    colrow_set_visibility(book.sheet(), false, false, 1, 3);
    const std::string closed = snapshot(book.wb);
    (void)cmd_colrow_hide(book.wbc, book.sheet(), false, {}, {{1, 3}}, "");
    // Opening the group takes away only one of the two reasons. Row 3 remains hidden by the
    // filter, and the undo must close the group exactly as it was.
    EXPECT_EQ(shown(book.sheet(), 6), "1 2 4 6");
    command_undo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), closed);
}

TEST(Filter, LeavesTheButtonOfAGroupInUse)
{
    for (const int last : {4, 3}) { // the row below, which has the button, is seen or hidden
        TestBook book("a\n1\n2\n1\n2\n1");
        const Range rows = {{0, 1}, {0, last}};
        sheet_colrow_group_ungroup(book.sheet(), &rows, false, true);
        qdl_filter_set_condition(filter_over(book.sheet(), "A1:A6"), 0, text_is("1"), true);
        const std::string open = snapshot(book.wb);
        // With the group down to row 5 the button belongs in row 6, which is seen. With the group
        // down to row 4 it would belong in row 5, which the filter hides, so it has to be found in
        // row 6 here too.
        EXPECT_EQ(group_with_button_at(book.sheet(), false, 5), last);
        const auto click = [&] { (void)cmd_selection_outline_change(book.wbc, false, 5, 0); };
        click();
        // Rows 2 to 4 are folded in both cases. Row 5 is hidden by the group in the one and by the
        // filter in the other, so the result is the same.
        EXPECT_EQ(shown(book.sheet(), 6), "1 6");
        click();
        EXPECT_EQ(shown(book.sheet(), 6), "1 2 4 6");
        EXPECT_EQ(snapshot(book.wb), open);
    }
}

TEST(Filter, KeepsWhatItHidesOutOfTheSelectionsSum)
{
    TestBook book("a\n1\n2\n1\n2\n1");
    QdlFilter *filter = filter_over(book.sheet(), "A1:A6");
    SheetView *sv = wb_view_cur_sheet_view(book.wbv);
    sv_go_to(sv, {{0, 0}, {0, 5}});
    for (const char *number : {"1", "2"}) {
        qdl_filter_set_condition(filter, 0, text_is(number), true);
        sheet_update(book.sheet());
        // The sum is worked out by a timer. The loop lets GLib run its events, waiting for them,
        // until the view has no timer pending; only then is the text up to date.
        while (sv->auto_expr_timer)
            g_main_context_iteration(nullptr, true);
        // The selection A1:A6 has three ones and two twos. Asking for "1" leaves 1+1+1, asking for
        // "2" leaves 2+2.
        EXPECT_EQ(book.wbv->auto_expr_value_as_string, *number == '1' ? "Sum=3" : "Sum=4");
    }
    qdl_filter_set_condition(filter, 0, nullptr, true);
    qdl_filter_remove(filter);
    qdl_filter_free(filter);
    // Row 3, which holds a 2, is now hidden by hand with the filter gone. The selection's sum
    // leaves it out as well: 7 less 2 is 5.
    const ColRowVisList by_hand = {{2, 2}};
    (void)cmd_colrow_hide(book.wbc, book.sheet(), false, by_hand, {}, "");
    while (sv->auto_expr_timer)
        g_main_context_iteration(nullptr, true);
    EXPECT_EQ(book.wbv->auto_expr_value_as_string, "Sum=5");
}

TEST(Filter, ShowsNoRowsThatAPersonHasHidden)
{
    TestBook book("a\n1\n2\n1\n2\n1\n2");
    SheetView *sv = wb_view_cur_sheet_view(book.wbv);
    const auto hide = [&](const char *rows, bool visible) {
        sv_go_to(sv, area(rows));
        (void)cmd_selection_colrow_hide(book.wbc, false, visible);
    };
    // Rows 3 and 4 are hidden by hand before the filter. Row 4 holds a 1 and would pass, but the
    // filter must not show it, which leaves "1 2 6".
    hide("A3:A4", false);
    QdlFilter *filter = filter_over(book.sheet(), "A1:A7");
    qdl_filter_set_condition(filter, 0, text_is("1"), true);
    EXPECT_EQ(shown(book.sheet(), 7), "1 2 6");
    // Row 5 is already hidden by the filter, so only row 6 is marked as hidden by hand. That shows
    // further down, where the condition goes and row 5 returns but row 6 does not.
    hide("A5:A6", false); // of these, the one that is seen
    EXPECT_EQ(shown(book.sheet(), 7), "1 2");
    hide("A2:A4", true); // the filter goes on hiding the third one
    EXPECT_EQ(shown(book.sheet(), 7), "1 2 4");
    // Undoes the showing, so that rows 3 and 4 are hidden by hand again. With the condition gone,
    // rows 3, 4 and 6 are the ones that a person has hidden, and removing the filter changes
    // nothing about them.
    command_undo(book.wbc);
    qdl_filter_set_condition(filter, 0, nullptr, true);
    EXPECT_EQ(shown(book.sheet(), 7), "1 2 5 7");
    qdl_filter_remove(filter);
    qdl_filter_free(filter);
    EXPECT_EQ(shown(book.sheet(), 7), "1 2 5 7");
}

TEST(Filter, LeavesAGroupFolded)
{
    TestBook book("a\n1\n2\n1\n2\n1");
    const Range rows = {{0, 1}, {0, 3}};
    sheet_colrow_group_ungroup(book.sheet(), &rows, false, true);
    const auto click = [&] { (void)cmd_selection_outline_change(book.wbc, false, 4, 0); };
    // Folds rows 2 to 4 with the button in the row below them, which has index 4.
    click();
    const std::string folded = snapshot(book.wb);
    QdlFilter *filter = filter_over(book.sheet(), "A1:A6");
    qdl_filter_set_condition(filter, 0, text_is("1"), true);
    // Rows 2 and 4 pass the filter but stay folded. Row 5 is outside the group and is hidden for
    // its 2.
    EXPECT_EQ(shown(book.sheet(), 6), "1 6");
    qdl_filter_remove(filter);
    qdl_filter_free(filter);
    // Removing the filter must leave the group as it was, still folded, so that the click after it
    // opens the group with all its rows.
    EXPECT_EQ(snapshot(book.wb), folded);
    click();
    EXPECT_EQ(shown(book.sheet(), 6), "1 2 3 4 5 6");
}

TEST(Filter, TakesTheCursorFromWhatItHides)
{
    // From A3, which gets hidden, the cursor goes to the next row in sight, A4. The selection
    // A3:A5 has a row in sight and is kept. A5:B5 has none, and the cursor goes on to A6.
    for (const auto &[selected, left] : {std::pair("A3", "$A$4"), {"A3:A5", "$A$3:$A$5"}, {"A5:B5", "$A$6"}}) {
        TestBook book("a\n1\n2\n1\n2\n1");
        SheetView *sv = wb_view_cur_sheet_view(book.wbv);
        sv_go_to(sv, area(selected));
        qdl_filter_set_condition(filter_over(book.sheet(), "A1:A6"), 0, text_is("1"), true);
        sheet_update(book.sheet());
        EXPECT_EQ(selection_to_string(sv, false), left);
        EXPECT_FALSE(sheet_row_is_filtered(book.sheet(), sv->edit_pos.row));
        sv_go_to(sv, area("A3:A5"));
        // Selecting a range that begins in a hidden row puts the edit position on the first cell
        // that is seen, A4, while the range itself stays as asked for.
        EXPECT_EQ(sv->edit_pos, (CellPos{0, 3}));
        EXPECT_EQ(selection_to_string(sv, false), "$A$3:$A$5");
        (void)cmd_delete_rows(book.wbc, book.sheet(), 3, 3); // rows 4 and 6
        // After the deletion other rows lie where the cursor was, among them hidden ones, so its
        // place has to be checked again.
        EXPECT_FALSE(sheet_row_is_filtered(book.sheet(), sv->edit_pos.row));
    }
}

TEST(Filter, IsRememberedByWhatIsDoneAgain)
{
    // Each of these skips the rows that the filter hides at the time. When it is done again it
    // must go by those rows, not by what is hidden by then.
    const std::pair<const char *, void (*)(const TestBook &book)> cases[] = {
        {"fill",
         [](const TestBook &book) { (void)cmd_autofill(book.wbc, book.sheet(), true, 1, 1, 1, 1, 1, 5, false); }},
        {"paste",
         [](const TestBook &book) {
             const Range from = area("B2:B6");
             const OwnedRegion copied(clipboard_copy_range(book.sheet(), &from));
             const PasteTarget pt = {book.sheet(), area("A2"), PASTE_ALL};
             (void)cmd_paste_copy(book.wbc, &pt, copied.get());
         }},
        {"move",
         [](const TestBook &book) {
             const QdlExprRelocateInfo info = {
                 .origin = area("A2:B6"), .origin_sheet = book.sheet(), .target_sheet = book.sheet(), .row_offset = 2};
             (void)cmd_paste_cut(book.wbc, &info, true, nullptr);
         }},
        {"delete", [](const TestBook &book) { (void)cmd_delete_rows(book.wbc, book.sheet(), 1, 5); }},
    };
    for (const auto &[what, change] : cases) {
        TestBook book("Item | Qty\npear | 1\nfig | 2\npear | 3\nfig | 4\npear | 5\nend | 6");
        // Reads the cells by value, hidden or not, two rows further than the table, because the
        // move shifts rows down by two.
        const auto cells = [&] {
            std::string all;
            for (int row = 0; row < 9; ++row)
                for (int col = 0; col < 2; ++col)
                    all += book.value(cell_coord_name(col, row)) + " ";
            return all;
        };
        qdl_filter_set_condition(filter_over(book.sheet(), "A1:B6"), 0, text_is("pear"), true);
        const std::string before = cells();
        change(book);
        const std::string after = cells();
        // Makes sure that the command did something; if it had been refused, the comparisons below
        // would hold without testing anything.
        EXPECT_NE(after, before) << what;
        command_undo(book.wbc);
        QdlFilter *filter = book.sheet()->filters.front(); // another one, where rows had gone
        qdl_filter_remove(filter);
        qdl_filter_free(filter);
        // No row is hidden any more. A redo that looked at the sheet again would also change the
        // rows with "fig", and the cells would differ from the first time.
        command_redo(book.wbc);
        EXPECT_EQ(cells(), after) << what;
        command_undo(book.wbc);
        EXPECT_EQ(cells(), before) << what;
    }
}
