/*
 * Works the dialogs for inserting and deleting cells and for column widths and row heights in a
 * real window, then looks at the sheet. A test fills the window from text, sets the selection with
 * select(), opens a dialog by its function and finds it again by its key as an OpenDialog. The
 * selection has to come before the dialog, since it decides which cells are acted on.
 */
#include "core/command/command.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/sheet.h"
#include "core/workbook/selection.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "dialogs/colrow_size.h"
#include "dialogs/dialogs.h"
#include "support/open_dialog.h"

// Columns and rows count from 0 and the end is included: 1, 1, 1, 2 selects B2:B3.
static void select(const RealWindow &window, int start_col, int start_row, int end_col, int end_row)
{
    sv_go_to(window.view(), {{start_col, start_row}, {end_col, end_row}});
}

TEST_F(DialogTest, CellsMoveAsideAndBackTheWayThatWasChosen)
{
    // Inserting at B2 with radio_0 pushes b right to C2 and leaves d alone; with radio_2 a whole
    // row goes in, so c leaves C2 too. The preselected way follows the shape of the selection:
    // down for B2 alone, right for B2:B3, which is taller than wide.
    static const struct {
        bool inserts;
        const char *choice; // null: as it was preselected
        int end_col, end_row;
        const char *b2, *c2, *b3; // where b, c and d, from B2, C2 and B3, are looked for
    } cases[] = {{true, nullptr, 1, 1, "", "c", "b"},    {true, "radio_0", 1, 1, "", "b", "d"},
                 {true, "radio_2", 1, 1, "", "", "b"},   {true, "radio_3", 1, 1, "", "b", ""},
                 {true, nullptr, 1, 2, "", "b", ""},     {false, nullptr, 1, 1, "d", "c", ""},
                 {false, "radio_0", 1, 1, "c", "", "d"}, {false, "radio_2", 1, 1, "d", "", ""},
                 {false, "radio_3", 1, 1, "c", "", ""}};
    for (const auto &c : cases) {
        SCOPED_TRACE(testing::Message() << c.inserts << " " << (c.choice ? c.choice : "preselected") << " "
                                        << c.end_row);
        RealWindow window("a\n | b | c\n | d");
        select(window, 1, 1, c.end_col, c.end_row);
        (c.inserts ? dialog_insert_cells : dialog_delete_cells)(window.wbcg);
        const OpenDialog dialog(window, c.inserts ? "insert-cells-dialog" : "delete-cells-dialog");
        if (c.choice)
            dialog.choose(c.choice);
        dialog.press("ok_button");
        EXPECT_EQ(window.book.value("B2"), c.b2);
        EXPECT_EQ(window.book.value("C2"), c.c2);
        EXPECT_EQ(window.book.value("B3"), c.b3);
        command_undo(window.wbcg);
        EXPECT_EQ(window.book.value("B2"), "b");
    }
}

TEST_F(DialogTest, CellsAtTheEdgeOfTheSheetMakeRoomAndGo)
{
    for (const bool inserts : {true, false})
        for (const bool at_edge : {true, false}) { // or one column before it
            RealWindow window("");
            const char *const cells[] = {"IT2", "IU2", "IV2"};
            for (const char *cell : cells)
                window.book.type(cell, cell);
            // With 256 columns, 256 - 2 = 254 is IU and 253 is IT. Inserting at IT2:IU2 moves IT2
            // to IV2 and pushes the other two off the sheet; deleting there brings IV2 to IT2.
            const int first = SHEET_MAX_COLS - (at_edge ? 2 : 3);
            select(window, first, 1, first + 1, 1);
            (inserts ? dialog_insert_cells : dialog_delete_cells)(window.wbcg);
            const OpenDialog dialog(window, inserts ? "insert-cells-dialog" : "delete-cells-dialog");
            dialog.choose("radio_0");
            dialog.press("ok_button");
            std::string left;
            for (const char *cell : cells)
                left += window.book.value(cell) + "|";
            EXPECT_EQ(left, at_edge ? "IT2|||" : inserts ? "||IT2|" : "IV2|||");
            command_undo(window.wbcg);
            // What was pushed over the edge has to come back as well.
            for (const char *cell : cells)
                EXPECT_EQ(window.book.value(cell), cell);
        }
}

TEST_F(DialogTest, WholeColumnsAreInsertedWithoutAsking)
{
    RealWindow window("a | b");
    // A and B are selected over their full height, so two columns go in and a moves from A1 to C1.
    select(window, 0, 0, 1, SHEET_MAX_ROWS - 1);
    dialog_insert_cells(window.wbcg);
    EXPECT_FALSE(quadrel_dialog_raise_if_exists(wbcg_toplevel(window.wbcg), "insert-cells-dialog"));
    EXPECT_EQ(window.book.value("C1"), "a");
}

TEST_F(DialogTest, ColumnsGetAWidthAndTheUsualOneBack)
{
    // 9 points are 9 * 96 / 72 = 12 pixels at 96 dots per inch, and 24 at a scale of 2.
    EXPECT_EQ(size_in_pixels(9, 2, 96), 24);
    RealWindow window("a");
    const Sheet *sheet = wbcg_cur_sheet(window.wbcg);
    select(window, 1, 0, 2, 0);
    dialog_col_width(window.wbcg, false);
    const OpenDialog dialog(window, "col-width-dialog");
    const auto is_default = [&] { return gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(dialog["default_check"])); };
    EXPECT_TRUE(is_default());
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(dialog["spin"]), 72);
    EXPECT_FALSE(is_default());
    dialog.press("apply_button");
    EXPECT_NEAR(sheet_col_get_info(sheet, 2)->size_pts, 72, 0.5);
    EXPECT_FALSE(is_default());
    dialog.choose("default_check");
    dialog.press("ok_button");
    EXPECT_EQ(sheet_col_get_info(sheet, 2)->size_pts, sheet_col_get_default_size_pts(sheet));
    EXPECT_EQ(selected_size(window.view(), true).is_default, true);
    // Column 2 is C, one of the two selected; one column off the default width is enough.
    sheet_col_set_size_pts(window.book.sheet(), 2, 100, false); // for a long number
    EXPECT_EQ(selected_size(window.view(), true).is_default, false);

    select(window, 2, 0, 2, 0);
    dialog_col_width(window.wbcg, false);
    OpenDialog(window, "col-width-dialog").press("ok_button"); // without a change
    // Pressing OK without a change must not turn this width into one set by hand.
    EXPECT_FALSE(sheet_col_get_info(sheet, 2)->hard_size);
}

TEST_F(DialogTest, ADialogEndsWithItsSheet)
{
    // Two sheets, so that the workbook still has one after the deletion.
    RealWindow window("[One]\n1\n[Two]\n2");
    dialog_row_height(window.wbcg, true);
    const OpenDialog dialog(window, "row-height-dialog");
    workbook_sheet_delete(wbcg_cur_sheet(window.wbcg));
    EXPECT_FALSE(quadrel_dialog_raise_if_exists(wbcg_toplevel(window.wbcg), "row-height-dialog"));
}
