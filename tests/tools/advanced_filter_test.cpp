/*
 * Filters a small table through advanced_filter and its dialog, copying the matching records or
 * hiding the others. The fixture holds one workbook with the table in A1:B6 and criteria to the
 * right of it, and each test picks the part of the criteria it needs. Results are compared as
 * strings of cell values or visible rows, while snapshots of the workbook check undo, redo and
 * refusals. The dialog test works in a window with a table of its own.
 */
#include "core/command/command.h"
#include "core/formula/range_text.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/sheet.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "support/open_dialog.h"
#include "tools/advanced_filter.h"
#include "tools/tool_table.h"
#include "tools/tools.h"

namespace
{
struct AdvancedFilter : testing::Test {
    AdvancedFilterResult filter(const char *criteria, AnalysisOutputKind kind, bool unique_only = false,
                                const char *output = "H1")
    {
        auto dao = std::make_shared<AnalysisOutput>();
        dao->kind = kind;
        if (kind == DAO_RANGE)
            dao_load_from_value(dao.get(), OwnedValue(global_range_parse(book.sheet(), output)).get());
        return advanced_filter(book.wbc, dao, range("A1:B6"), range(criteria), unique_only);
    }
    GlobalRange range(const char *text) const
    {
        return tool_input(global_range_list_parse(book.sheet(), text), book.sheet()).front();
    }
    std::string column(const char *name) const // rows 1 to 6
    {
        std::string all;
        for (int row = 1; row <= 6; ++row)
            all += book.value((name + std::to_string(row)).c_str()) + " ";
        // An empty cell still adds its space, so the blanks at the end of an expected text count
        // the rows without a value.
        return all;
    }
    std::string visible_rows() const
    {
        std::string all;
        for (int row = 0; row < 7; ++row)
            all += sheet_row_is_hidden(book.sheet(), row) ? "-" : std::to_string(row + 1);
        // Row 7 lies below the table and should stay visible: 1-3--67 means that rows 2, 4 and 5
        // are hidden.
        return all;
    }
    void expect_undone_and_redone(const std::string &before)
    {
        const std::string after = snapshot(book.wb);
        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before);
        command_redo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), after);
    }
    TestBook book{"who | n |  | n | who | weight\nAda | =10+20 |  | >=40 | \nBea | 40 |  |  | Ada\nAda | 30 |  | "
                  ">99\nCy | 20\nDee | 50"};
};
} // namespace

TEST_F(AdvancedFilter, CopiesTheRecordsThatMeetAnAlternative)
{
    const std::string before = snapshot(book.wb);
    // The rows of criteria are alternatives: n of at least 40 brings Bea and Dee, who equal to Ada
    // brings both Adas. Unique records then drop the second Ada, as =10+20 and 30 are the same
    // value.
    EXPECT_EQ(filter("D1:E3", DAO_RANGE), FILTER_DONE);
    EXPECT_EQ(column("H"), "who Ada Bea Ada Dee  ");
    EXPECT_EQ(book.entered("I2"), "30");
    expect_undone_and_redone(before);
    command_undo(book.wbc);
    EXPECT_EQ(filter("D1:E3", DAO_RANGE, true), FILTER_DONE);
    EXPECT_EQ(column("H"), "who Ada Bea Dee   ");
}

TEST_F(AdvancedFilter, LeavesNothingOfALongerResultInTheChosenCells)
{
    EXPECT_EQ(filter("D1:E3", DAO_RANGE, false, "H1:I6"), FILTER_DONE);
    const std::string before = snapshot(book.wb);
    // Only Bea and Dee match now, so rows 4 and 5 of the earlier, longer result have to be
    // cleared.
    EXPECT_EQ(filter("D1:D2", DAO_RANGE, false, "H1:I6"), FILTER_DONE);
    EXPECT_EQ(column("H"), "who Bea Dee    ");
    expect_undone_and_redone(before);
}

TEST_F(AdvancedFilter, WholeColumnsOfCriteriaEndWithTheLastCondition)
{
    book.type("D3", "");
    book.type("D4", "");
    // Rows 3 to 65536 of the criteria are blank. Taken as alternatives without a condition they
    // would let every record through, Ada and Cy included.
    EXPECT_EQ(filter("D1:D65536", DAO_RANGE), FILTER_DONE);
    EXPECT_EQ(column("H"), "who Bea Dee    ");
}

TEST_F(AdvancedFilter, TakesNoTotalForARecord)
{
    book.type("A6", "Sum");
    book.type("B6", "=sum(B2:B5)");
    // The sum in B6 is 120 and would meet >=40, yet the row isn't copied. In place it stays
    // visible too, though 120 isn't below 40.
    EXPECT_EQ(filter("D1:D2", DAO_RANGE), FILTER_DONE);
    EXPECT_EQ(column("H"), "who Bea     ");
    book.type("D2", "<40");
    EXPECT_EQ(filter("D1:D2", DAO_IN_PLACE), FILTER_DONE);
    EXPECT_EQ(visible_rows(), "12-4567");
}

TEST_F(AdvancedFilter, RowsOfANewSheetFitTheirTexts)
{
    cell_set_value(book.cell("A3"), value_new_string("Bea\nof\nBath"));
    EXPECT_EQ(filter("D1:D2", DAO_NEW_SHEET), FILTER_DONE);
    const Sheet *copy = workbook_sheet_by_index(book.wb, workbook_sheet_count(book.wb) - 1);
    // Bea's text has three lines and Dee's has one, so the first copied row must be more than
    // twice as high.
    EXPECT_GT(sheet_row_get_info(copy, 1)->size_pixels, 2 * sheet_row_get_info(copy, 2)->size_pixels);
}

TEST_F(AdvancedFilter, HidesTheOthersUntilAllAreShown)
{
    const std::string before = snapshot(book.wb);
    EXPECT_EQ(filter("D1:D2", DAO_IN_PLACE), FILTER_DONE);
    EXPECT_EQ(visible_rows(), "1-3--67");
    EXPECT_TRUE(book.sheet()->has_filtered_rows);
    expect_undone_and_redone(before);
    // Clears the flag first, so that only filter_show_all can set it again.
    workbook_set_dirty(book.wb, false);
    filter_show_all(book.sheet());
    EXPECT_TRUE(workbook_is_dirty(book.wb)); // files know which rows are hidden
    EXPECT_EQ(visible_rows(), "1234567");
    EXPECT_FALSE(book.sheet()->has_filtered_rows);
}

TEST_F(AdvancedFilter, TakesTheRowsOverFromAnAutoFilter)
{
    const Range table = {{0, 0}, {1, 5}};
    QdlFilter *names = qdl_filter_new(book.sheet(), &table);
    qdl_filter_set_condition(names, 0, qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_string("Ada")), true);
    EXPECT_EQ(visible_rows(), "12-4--7");
    const std::string before = snapshot(book.wb);
    EXPECT_EQ(filter("D1:D2", DAO_IN_PLACE), FILTER_DONE);
    EXPECT_EQ(visible_rows(), "1-3--67");
    // The advanced filter takes the rows over by dropping the condition of the auto filter, and
    // undo must bring back both the condition and the rows it hid.
    EXPECT_FALSE(qdl_filter_get_condition(book.sheet()->filters.front(), 0));
    expect_undone_and_redone(before);
    command_undo(book.wbc);
    EXPECT_EQ(visible_rows(), "12-4--7");
    EXPECT_TRUE(qdl_filter_get_condition(book.sheet()->filters.front(), 0));
    command_redo(book.wbc);
    qdl_filter_set_condition(book.sheet()->filters.front(), 0, nullptr, true); // "(All)"
    EXPECT_EQ(visible_rows(), "1234567");
}

TEST_F(AdvancedFilter, ChangesNothingWhenItRefuses)
{
    const std::string before = snapshot(book.wb);
    EXPECT_EQ(filter("F1:F2", DAO_IN_PLACE), FILTER_INVALID_CRITERIA);
    EXPECT_EQ(filter("D1", DAO_RANGE, false, "A1:B6"), FILTER_OVERLAP);
    // Two columns copied to C2 would reach column D, where the criteria stand.
    EXPECT_EQ(filter("D1:E3", DAO_RANGE, false, "C2"), FILTER_OVERLAP);
    book.type("D2", ">99");
    const std::string without_match = snapshot(book.wb);
    EXPECT_EQ(filter("D1:D2", DAO_IN_PLACE), FILTER_NO_RECORDS);
    EXPECT_EQ(snapshot(book.wb), without_match);
    // One undo takes back the typing of D2, which shows that the refused filters left no command
    // of their own.
    command_undo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), before);
}

TEST_F(DialogTest, AdvancedFilterSaysWhatIsWrong)
{
    RealWindow window("n |  | n | m\n1 |  | 2\n2");
    window.drag("A3", "A1");
    dialog_advanced_filter(window.wbcg);
    const OpenDialog dialog(window, "advanced-filter-dialog");
    const auto warning = [&] { return gtk_label_get_text(GTK_LABEL(dialog["warnings"])); };
    EXPECT_STREQ(warning(), ""); // nobody has done anything wrong yet
    EXPECT_FALSE(dialog.is_sensitive("ok_button"));
    auto *criteria = QDL_EXPR_ENTRY(gtk_grid_get_child_at(GTK_GRID(dialog["input-table"]), 1, 1));
    qdl_expr_entry_load_from_text(criteria, "nonsense");
    EXPECT_STREQ(warning(), "The criteria range is invalid.");
    qdl_expr_entry_load_from_text(criteria, "D1:D2");
    EXPECT_STREQ(warning(), "");
    // D1 holds m, which isn't a heading of the table in A1:A3, so the dialog has to stay open for
    // the next attempt.
    dialog.press("ok_button"); // no such field
    qdl_expr_entry_load_from_text(criteria, "C1:C2");
    dialog.press("ok_button");
    EXPECT_EQ(window.book.value("Filtered (1)!A2"), "2");
    EXPECT_FALSE(quadrel_dialog_raise_if_exists(wbcg_toplevel(window.wbcg), "advanced-filter-dialog"));
}
