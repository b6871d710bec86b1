/*
 * Drives the tabulate dialog of a real window: the fixture opens it over a small model, then each
 * test types input cells and their number ranges into its grid, names the result cell and presses
 * OK. The tests read back the sheets that were made and follow undo and redo. As the model is
 * 10*A1+A2+100*A3, a figure shows which inputs gave it: 715 is 5 + 10 + 700, from A1=0.5, A2=10
 * and A3=7.
 */
#include "base/text.h"
#include "core/command/command.h"
#include "core/style/sheet_style.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "support/open_dialog.h"
#include "tools/tools.h"

namespace
{
// A1 to A4 are inputs, B1 has the formula.
struct TabulateDialogTest : DialogTest {
    // The window is a member with its own initializer, so it exists before this body opens the
    // dialog on its sheet.
    TabulateDialogTest() { dialog_tabulate(window.wbcg, window.book.sheet()); }

    GtkWidget *field(int row, int col) const
    {
        // Column 0 holds an expression entry that wraps the real GtkEntry; it is unwrapped here,
        // so that texts and focus can be handled alike in all columns.
        GtkWidget *found =
            gtk_grid_get_child_at(GTK_GRID(OpenDialog(window, "tabulate-dialog")["source_table"]), col, row);
        return IS_QDL_EXPR_ENTRY(found) ? GTK_WIDGET(qdl_expr_entry_get_entry(QDL_EXPR_ENTRY(found))) : found;
    }
    void fill(int row, std::initializer_list<const char *> texts) const
    {
        // Starts at column 0; a list shorter than the grid row leaves the fields behind it as they
        // were.
        int col = 0;
        for (const char *text : texts)
            gtk_entry_set_text(GTK_ENTRY(field(row, col++)), text);
    }
    void tabulate(const char *result = "B1") const
    {
        const OpenDialog dialog(window, "tabulate-dialog");
        // The result entry has no id of its own here, so it is taken as the last child of its box.
        // Freeing the list leaves the widgets alone.
        GList *parts = gtk_container_get_children(GTK_CONTAINER(dialog["result_hbox"]));
        qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(g_list_last(parts)->data), result);
        g_list_free(parts);
        dialog.press("ok_button");
    }
    std::string row(const char *sheet, int row) const // columns A to D
    {
        // Each value is followed by a space, also an empty one, so a blank row reads as four
        // spaces.
        std::string all;
        for (const char col : {'A', 'B', 'C', 'D'})
            all += window.book.value(text_printf("%s!%c%d", sheet, col, row).c_str()) + " ";
        return all;
    }
    RealWindow window{"1 | =10*A1+A2+100*A3\n2\n0"};
};
} // namespace

TEST_F(TabulateDialogTest, OneInputGivesTwoColumns)
{
    const int sheets = workbook_sheet_count(window.book.wb);
    fill(1, {"A1", "0", "0.3", "0.1"});
    tabulate();
    // Row 1 shows no values, and the end of the range is included: 0.3 gives 10*0.3 + 2 = 5 in row
    // 5, and row 6 is blank.
    const char *expected[] = {"    ", "0 2   ", "0.1 3   ", "0.2 4   ", "0.3 5   ", "    "};
    for (int i = 0; i < 6; ++i)
        EXPECT_EQ(row("Tabulation", i + 1), expected[i]);
    EXPECT_EQ(window.book.value("A1") + " " + window.book.value("B1"), "1 12") << "the model is as it was";
    const Sheet *sheet = workbook_sheet_by_name(window.book.wb, "Tabulation");
    const auto line = [&](int col, int row, MStyleElementType side) {
        return mstyle_get_border(sheet_style_get(sheet, col, row), side)->line_type;
    };
    // Columns and rows count from zero: a line runs below B1 and to the right of A5, but C1,
    // outside the table, has none.
    EXPECT_EQ(line(1, 0, MSTYLE_BORDER_BOTTOM), STYLE_BORDER_MEDIUM);
    EXPECT_EQ(line(0, 4, MSTYLE_BORDER_RIGHT), STYLE_BORDER_MEDIUM);
    EXPECT_EQ(line(2, 0, MSTYLE_BORDER_BOTTOM), STYLE_BORDER_NONE);
    EXPECT_EQ(wb_control_cur_sheet(window.wbcg), sheet);
    command_undo(window.wbcg);
    EXPECT_EQ(workbook_sheet_count(window.book.wb), sheets);
    command_redo(window.wbcg);
    EXPECT_EQ(row("Tabulation", 5), expected[4]);
}

TEST_F(TabulateDialogTest, TwoInputsMakeATableAndTheThirdManySheets)
{
    fill(1, {"A1", "0", "1", "0.5"});
    fill(2, {"A2", "10", "30", "10"});
    // The step is left blank and counts as 1, so A3 takes 7 and 8, each on a sheet named after it.
    fill(4, {"A3", "7", "8", ""});
    tabulate();
    EXPECT_EQ(row("7", 1), " 10 20 30 ");
    EXPECT_EQ(row("7", 3), "0.5 715 725 735 ");
    EXPECT_EQ(row("8", 4), "1 820 830 840 ");
    EXPECT_EQ(row("8", 5), "    ");
    command_undo(window.wbcg);
    EXPECT_EQ(workbook_sheet_count(window.book.wb), 1);
}

TEST_F(TabulateDialogTest, CoordinatesTurnTheLastInputFastest)
{
    OpenDialog(window, "tabulate-dialog").choose("mode_coordinate");
    fill(1, {"A1", "1", "3"});
    fill(2, {"A2", "1", "4", "1"});
    tabulate();
    // There is no heading row: A2 runs through its four values for each A1, so row 12 is the last
    // of 3 * 4.
    EXPECT_EQ(row("Tabulation", 2), "1 2 12  ");
    EXPECT_EQ(row("Tabulation", 12), "3 4 34  ");
    EXPECT_EQ(row("Tabulation", 13), "    ");
}

TEST_F(TabulateDialogTest, DatesAreThoseOfTheWorkbook)
{
    workbook_set_1904(window.book.wb, true);
    window.book.type("A1", "2024-01-15");
    fill(1, {"A1", "2024-01-15", "2024-01-16"});
    tabulate();
    // The day is 45306 when counted from 1900, and 1462 less in the 1904 system.
    EXPECT_EQ(window.book.value("Tabulation!A2"), "43844");
}

TEST_F(TabulateDialogTest, SaysWhichFieldIsWrong)
{
    const struct {
        std::initializer_list<const char *> texts;
        const char *result;
        int wrong; // column of the field; -1: the result
    } cases[] = {
        {{"", "", "", ""}, "B1", 0},      {{"A1:A2", "1", "2", ""}, "B1", 0}, {{"B1", "1", "2", ""}, "B1", 0},
        {{"A1", "x", "2", ""}, "B1", 1},  {{"A1", "1", "", ""}, "B1", 2},     {{"A1", "2", "1", ""}, "B1", 2},
        {{"A1", "1", "2", "0"}, "B1", 3}, {{"A1", "1", "2", "x"}, "B1", 3},   {{"A1", "1", "2", ""}, "A2", -1}};
    // The dialog stays open between the cases, so each gives all four texts to replace those of
    // the case before.
    for (const auto &[texts, result, wrong] : cases) {
        fill(1, texts);
        tabulate(result);
        EXPECT_EQ(workbook_sheet_count(window.book.wb), 1) << result;
        GtkWidget *focus = gtk_window_get_focus(GTK_WINDOW(OpenDialog(window, "tabulate-dialog").dialog));
        // With -1 none of the four fields may have the focus.
        for (int col = 0; col < 4; ++col)
            EXPECT_EQ(focus == field(1, col), col == wrong) << *(texts.begin() + col);
    }
}
