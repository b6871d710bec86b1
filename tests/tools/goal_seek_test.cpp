/*
 * Tests the root finder on plain functions, and then the dialog that applies it to cells. In the
 * dialog tests a pressed OK writes the found number into the cell as a trial. Closing by the close
 * button accepts it as one undoable step, while cancelling, Escape or the loss of the sheet puts
 * the old number back. The later tests disturb the dialog in between, by autosaving, inserting
 * rows, switching pages and deleting its sheet or window, and check that no trial value survives
 * unaccepted.
 */
#include "tools/goal_seek.h"

#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_sheet.h"
#include "core/command/command.h"
#include "core/file/open_save.h"
#include "core/io/io_context.h"
#include "core/sheet/sheet.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "gui/status_area.h"
#include "support/open_dialog.h"
#include "support/scratch_folder.h"
#include "tools/tools.h"

#include <cmath>

// A root of NAN means that the search must fail, and a start of NAN that none is given. A change
// of sign isn't enough for a root: "pole" and "jump" change theirs without passing 0. Nor is it
// required: "the highest profit" just touches 0 at its top, x = 201 / 10 = 20.1. "line" has its
// root at 20, outside the bounds of 0 and 10.
TEST(GoalSeek, FindsRootsAndNoPoles)
{
    const struct {
        const char *name;
        double (*f)(double);
        double low, high, start, root;
    } cases[] = {{"square", [](double x) { return x * x - 4; }, -1e24, 1e24, 1, 2},
                 {"line", [](double x) { return x - 20; }, 0, 10, 5, NAN},
                 {"never", [](double x) { return x * x + 1; }, -1e24, 1e24, 1, NAN},
                 {"pole", [](double x) { return 1 / (x - 5); }, 0, 10, 4, NAN},
                 {"flat start", [](double x) { return x < 3 ? -1 : x - 3.5; }, 0, 10, 1, 3.5},
                 {"loan", [](double r) { return 100000 * r / (1 - std::pow(1 + r, -240)) - 700; }, 0.0001, 0.1, 0.01,
                  0.0047612297},
                 {"rate, from nothing",
                  [](double r) { return 10000 * r * std::pow(1 + r, 12) / (std::pow(1 + r, 12) - 1) - 900; }, -1e24,
                  1e24, NAN, 0.0120431},
                 {"the nearer of two", [](double x) { return 200 * x - 5 * x * x - 1500; }, -1e24, 1e24, NAN, 10},
                 {"the highest profit", [](double x) { return 201 * x - 5 * x * x - 2020.05; }, -1e24, 1e24, 1, 20.1},
                 {"beside a pole", [](double x) { return 100 / (8 - x) - 25; }, -1e24, 1e24, NAN, 4},
                 {"jump", [](double x) { return x < 3 ? -1.0 : 1.0; }, -1e24, 1e24, 1, NAN}};
    // Without a start the search favours the root nearer to 0: 200x - 5x² - 1500 is 0 at 10 and at
    // 30, and 10 is wanted.
    for (const auto &[name, f, low, high, start, root] : cases) {
        SeekData data;
        data.xmin = low;
        data.xmax = high;
        const SeekStatus status = goal_seek(
            [f = f](double x, double *y) {
                *y = f(x);
                // Reports points where the function has no value, such as 0 for the "rate" case,
                // where it is 0 / 0. The search has to get past them and still find the root.
                return std::isfinite(*y) ? SEEK_OK : SEEK_ERROR;
            },
            &data, start);
        EXPECT_EQ(status, std::isnan(root) ? SEEK_ERROR : SEEK_OK) << name;
        if (status == SEEK_OK) {
            EXPECT_NEAR(data.root, root, 1e-6) << name;
        }
    }
}

// The entries are reached by their place in the grid: row 0 names the cell with the formula, row 2
// the cell to change.
static void change_a1_for_b1(const OpenDialog &dialog)
{
    for (const auto &[row, text] : {std::pair(0, "B1"), {2, "A1"}})
        qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(gtk_grid_get_child_at(GTK_GRID(dialog["goal-table"]), 1, row)),
                                      text);
}

// A1 holds 1, shown as 100%. Several attempts in one dialog must end up as a single undo step,
// back to the 1 from before the first of them.
TEST_F(DialogTest, GoalSeekChangesTheCellInOneStep)
{
    RealWindow window("100% | =A1*A1");
    dialog_goal_seek(window.wbcg, window.book.sheet());
    const OpenDialog dialog(window, "goal-seek-dialog");
    change_a1_for_b1(dialog);
    dialog.type("to_value-entry", "9");
    // A bound that isn't a number stops the search before A1 changes, and the text stays in its
    // entry to be corrected.
    dialog.type("at_most-entry", "ten");
    dialog.press("ok_button");
    EXPECT_EQ(window.book.value("A1"), "1");
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(dialog["at_most-entry"])), "ten");
    dialog.type("at_most-entry", "");
    dialog.press("ok_button");
    EXPECT_EQ(window.book.value("A1"), "3");
    EXPECT_EQ(cell_get_rendered_text(window.book.cell("A1")), "300%"); // as the number before
    EXPECT_STREQ(gtk_label_get_text(GTK_LABEL(dialog["solution"])), "300%");
    // No square is -1, so the search fails. A1 must then show its original 1 and not the 3 of the
    // attempt before.
    dialog.type("to_value-entry", "-1");
    dialog.press("ok_button");
    EXPECT_EQ(window.book.value("A1"), "1");
    dialog.type("to_value-entry", "4");
    dialog.press("ok_button");
    dialog.press("close_button");
    EXPECT_EQ(window.book.value("A1"), "2");
    // One undo leads from 2 straight to 1; the 3 in between was never a step of its own.
    command_undo(window.wbcg);
    EXPECT_EQ(window.book.value("A1"), "1");
}

// The file is saved while A1 is 1, and the autosave comes while the dialog shows an unaccepted 3.
// The file must keep the old state, and the book must stay dirty and keep the 3 on screen.
TEST_F(DialogTest, WhatGoalSeekTriesIsNotSavedByItself)
{
    RealWindow window("1 | =A1*A1");
    const ScratchFolder folder;
    const std::string uri = "file://" + (folder / "plan.quadrel");
    QdlCmdContext *cc = QDL_CMD_CONTEXT(window.wbcg);
    EXPECT_TRUE(wb_view_save_as(window.book.wbv, qdl_file_saver_get_default(), uri.c_str(), cc));
    dialog_goal_seek(window.wbcg, window.book.sheet());
    const OpenDialog dialog(window, "goal-seek-dialog");
    change_a1_for_b1(dialog);
    dialog.type("to_value-entry", "9");
    dialog.press("ok_button");
    wbcg_autosave_set(window.wbcg, 10, false);
    wbcg_autosave(window.wbcg);
    EXPECT_EQ(window.book.value("A1"), "3");
    EXPECT_TRUE(workbook_is_dirty(window.book.wb));
    const Ref context(quadrel_io_context_new(cc));
    const WorkbookView *opened = wb_view_new_from_uri(uri.c_str(), nullptr, context.get(), nullptr);
    // Reads B1, which would be 9 if the trial value had reached the file.
    EXPECT_EQ(value_get_as_float(sheet_cell_get_value(opened->wb->sheets.front(), 1, 0)), 1);
    // The reopened book belongs to this test and has to be released here.
    workbook_unref(opened->wb);
    dialog.press("cancel_button");
}

// B1 is a tenth of A1, and 0.7 / 0.1 in doubles falls just short of 7, so the solution has to be
// rounded for display.
TEST_F(DialogTest, GoalSeekShowsNoDigitsThatTheComputerAdded)
{
    RealWindow window("3 | =A1*0.1");
    dialog_goal_seek(window.wbcg, window.book.sheet());
    const OpenDialog dialog(window, "goal-seek-dialog");
    change_a1_for_b1(dialog);
    dialog.type("to_value-entry", "0.7");
    dialog.press("ok_button");
    EXPECT_STREQ(gtk_label_get_text(GTK_LABEL(dialog["solution"])), "7"); // and not 6.999999999999999
    dialog.press("close_button");
}

// The formula cell isn't typed in, as the dialog takes it from the selected cell of Plan. The cell
// to change is on Rates, where 20 / 5 = 4 must appear, and undo must leave it empty again, not 0.
TEST_F(DialogTest, GoalSeekChangesACellOfAnotherSheet)
{
    RealWindow window("[Plan]\n=Rates!A1*5\n[Rates]\n");
    dialog_goal_seek(window.wbcg, window.book.sheet());
    const OpenDialog dialog(window, "goal-seek-dialog");
    GtkWidget *table = dialog["goal-table"];
    qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(gtk_grid_get_child_at(GTK_GRID(table), 1, 2)), "Rates!A1");
    dialog.type("to_value-entry", "20");
    dialog.press("ok_button");
    EXPECT_EQ(window.book.value("Rates!A1"), "4");
    dialog.press("close_button");
    command_undo(window.wbcg);
    EXPECT_EQ(window.book.value("Rates!A1"), "");
}

// The row inserted above moves the changed cell from A1 to A2 while the dialog is open. Putting
// back the 1 has to follow the cell: the joined text "1" shows that one of the two is empty.
TEST_F(DialogTest, EscapeInTheDialogPutsBackWhatItChanged)
{
    RealWindow window("1 | =A1*A1");
    window.click("B1");
    dialog_goal_seek(window.wbcg, window.book.sheet());
    const OpenDialog dialog(window, "goal-seek-dialog");
    qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(gtk_grid_get_child_at(GTK_GRID(dialog["goal-table"]), 1, 2)), "A1");
    dialog.type("to_value-entry", "9");
    dialog.press("ok_button");
    EXPECT_EQ(window.book.value("A1"), "3");
    (void)cmd_insert_rows(window.book.wbc, window.book.sheet(), 0, 1); // in another window
    // GtkDialog emits this signal when Escape is pressed.
    g_signal_emit_by_name(dialog.dialog, "close");
    EXPECT_EQ(window.book.value("A1") + window.book.value("A2"), "1");
    // Just the inserted row remains to be undone, since a rejected search is no command.
    EXPECT_EQ(window.book.wb->undo_commands.size(), 1u);
}

// Two windows show one workbook. Destroying the second must end its goal seek dialog, while the
// sort dialog of the first goes on working.
TEST_F(DialogTest, DialogsEndWithTheirWindow)
{
    RealWindow window("1");
    dialog_cell_sort(window.wbcg);
    GtkWidget *second = workbook_control_gui_new(workbook_view_new(window.book.wb), nullptr)->toplevel;
    window.settle();
    dialog_goal_seek(WORKBOOK_CONTROL_GUI(window.book.wb->wb_views.back()->controls.front()), window.book.sheet());
    gtk_widget_destroy(second);
    window.settle();
    const OpenDialog dialog(window, "cell-sort-dialog");
    dialog.press("cancel_button");
}

// The dialog was opened from the first sheet, but the user has turned to the second. Rejecting the
// edit ends the dialog and must not jump back to the first page.
TEST_F(DialogTest, EscapeOnTheSheetLeavesTheDialogAndWorksWithThePageThatIsShown)
{
    RealWindow window("1");
    Sheet *other = workbook_sheet_add(window.book.wb, nullptr, false);
    dialog_goal_seek(window.wbcg, window.book.sheet());
    gtk_notebook_set_current_page(GTK_NOTEBOOK(window.wbcg->notebook), 1); // to pick a cell there
    wbcg_edit_finish(window.wbcg, WBC_EDIT_REJECT);
    EXPECT_FALSE(wbcg_edit_get_guru(window.wbcg));
    EXPECT_EQ(wbcg_cur_sheet(window.wbcg), other);
}

// The sheet goes once by an undoable command and once directly. In both cases the dialog has to go
// with it, and the trial value must not come back with the sheet.
TEST_F(DialogTest, GoalSeekEndsWithItsSheet)
{
    for (const bool with_command : {true, false}) {
        RealWindow window("1 | =A1*A1");
        // A second sheet, so that the workbook still has one after the deletion.
        workbook_sheet_add(window.book.wb, nullptr, false);
        dialog_goal_seek(window.wbcg, window.book.sheet());
        const OpenDialog dialog(window, "goal-seek-dialog");
        change_a1_for_b1(dialog);
        dialog.type("to_value-entry", "9");
        dialog.press("ok_button");
        if (with_command) {
            SheetReorganisation change;
            change.sheets.push_back({.place = 0, .is_deleted = true});
            cmd_reorganize_sheets(window.wbcg, std::move(change));
            EXPECT_EQ(workbook_sheet_count(window.book.wb), 1);
            command_undo(window.wbcg);
            EXPECT_EQ(window.book.value("A1"), "1") << "nobody had accepted the 3";
        } else {
            workbook_sheet_delete(window.book.sheet());
        }
        window.settle();
        EXPECT_FALSE(quadrel_dialog_raise_if_exists(wbcg_toplevel(window.wbcg), "goal-seek-dialog"));
        // Undoes whatever is left, so a command that still relied on the closed dialog would show
        // up here.
        while (!window.book.wb->undo_commands.empty())
            command_undo(window.wbcg);
    }
}
