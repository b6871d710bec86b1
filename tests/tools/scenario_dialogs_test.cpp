/*
 * Drives the dialogs that keep, show and summarise scenarios in a real window and checks what they
 * leave in the workbook. The fixture keeps two scenarios for A1:A2 and then types other contents
 * there, so that shown values differ from the original ones; B1 is calculated from both cells and
 * tells whether a change has reached the formulas. Tests that go round twice need the cancel or
 * undo of the first round to bring the starting state back.
 */
#include "core/command/cmd_insert_delete.h"
#include "core/command/command.h"
#include "core/sheet/cell.h"
#include "core/sheet/scenario.h"
#include "core/workbook/workbook.h"
#include "support/open_dialog.h"
#include "tools/scenario_summary.h"
#include "tools/tools.h"
#include "widgets/unaccepted.h"

// Keeps what A1:A2 hold after typing into them.
static void add_scenario(RealWindow &window, const char *a1, const char *a2, const char *name)
{
    window.book.type("A1", a1);
    window.book.type("A2", a2);
    dialog_scenario_add(window.wbcg);
    const OpenDialog dialog(window, "ScenarioAdd");
    qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(gtk_grid_get_child_at(GTK_GRID(dialog["input-table"]), 1, 0)),
                                  "A1:A2");
    dialog.type("name_entry", name);
    dialog.press("ok_button");
}

// Rows count from 0. The -1 isn't a row but ends the list of indices that GTK reads.
static void choose(const OpenDialog &dialog, int row)
{
    const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_path_new_from_indices(row, -1));
    gtk_tree_selection_select_path(gtk_tree_view_get_selection(GTK_TREE_VIEW(dialog["scenarios_treeview"])),
                                   path.get());
}

// A1 and A2 are read as entered and B1 as calculated, so a formula that came back as a mere number
// would show as "5" and not as "=2+3". An empty A2 leaves two blanks in a row, as in "=2+3  25".
static std::string cells(const RealWindow &window)
{
    return window.book.entered("A1") + " " + window.book.entered("A2") + " " + window.book.value("B1");
}

namespace
{
struct ScenarioDialogs : DialogTest {
    ScenarioDialogs()
    {
        // B1 is 1*1+2 = 3 for Low and 10*10+20 = 120 for High. What is typed after them gives
        // 5*5+0 = 25, which neither scenario does.
        add_scenario(window, "1", "2", "Low");
        add_scenario(window, "10", "20", "High");
        window.book.type("A1", "=2+3");
        window.book.type("A2", "");
    }
    RealWindow window{" | =A1*A1+A2"};
    ScenarioList &scenarios = window.book.sheet()->scenarios;
};
} // namespace

TEST_F(ScenarioDialogs, ANameIsUsedOnce)
{
    // A name that is taken and one of blanks are both refused: the dialog stays open with its
    // changes, and cancel has to close it before the next round opens another.
    for (const char *name : {"Low", "   "}) {
        add_scenario(window, "1", "2", name);
        const OpenDialog dialog(window, "ScenarioAdd");
        EXPECT_EQ(scenarios.size(), 2u) << name;
        EXPECT_TRUE(dialog_with_changes(wbcg_toplevel(window.wbcg)));
        dialog.press("cancel_button");
    }
}

TEST_F(ScenarioDialogs, ShownValuesStayOnlyWhenAccepted)
{
    // High is shown on top of Low in both rounds. Cancel brings back what stood there before Low,
    // not Low's values, and after OK a single undo does the same for both.
    for (const bool accepts : {false, true}) {
        dialog_scenarios(window.wbcg);
        const OpenDialog dialog(window, "Scenarios");
        choose(dialog, 0);
        dialog.press("show_button");
        EXPECT_EQ(cells(window), "1 2 3");
        choose(dialog, 1);
        dialog.press("show_button");
        EXPECT_EQ(cells(window), "10 20 120");
        dialog.press(accepts ? "ok_button" : "cancel_button");
        if (accepts) {
            EXPECT_EQ(cells(window), "10 20 120");
            command_undo(window.wbcg);
        }
        EXPECT_EQ(cells(window), "=2+3  25");
    }
}

TEST_F(ScenarioDialogs, ReplacedValuesComeBackWhereTheirCellsAre)
{
    dialog_scenarios(window.wbcg);
    const OpenDialog dialog(window, "Scenarios");
    choose(dialog, 0);
    dialog.press("show_button");
    (void)cmd_insert_rows(window.book.wbc, window.book.sheet(), 0, 1); // in another window
    dialog.press("cancel_button");
    // The new row has moved the two cells to A2:A3, and cancel follows them: A2 has its formula
    // again and A3 is empty instead of 2. A1 and B1 belong to the new row and are empty.
    EXPECT_EQ(cells(window) + window.book.entered("A3"), " =2+3 ");
    command_undo(window.book.wbc);
    EXPECT_EQ(cells(window), "=2+3  25");
}

// Rows can also be deleted in another window, while the dialog is open.
TEST_F(ScenarioDialogs, WhoseCellsAreGoneIsNotShown)
{
    // The rows go either while the dialog is open, and pressing the button finds out, or before it
    // opens, and choosing the scenario is enough to disable the button.
    for (const bool is_open : {true, false}) {
        if (!is_open)
            (void)cmd_delete_rows(window.book.wbc, window.book.sheet(), 0, 2);
        dialog_scenarios(window.wbcg);
        const OpenDialog dialog(window, "Scenarios");
        choose(dialog, 0);
        if (is_open) {
            (void)cmd_delete_rows(window.book.wbc, window.book.sheet(), 0, 2);
            dialog.press("show_button");
        }
        EXPECT_FALSE(dialog.is_sensitive("show_button")) << is_open;
        qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(gtk_grid_get_child_at(GTK_GRID(dialog["input-table"]), 1, 0)),
                                      "C9");
        dialog.press("summary_button");
        // With two changing cells the first result cell is listed in row 7, as in
        // SummaryComparesThem; with none left it moves up to row 5.
        EXPECT_EQ(window.book.value("Scenario Summary (1)!A5"), "C9");
        dialog.press("cancel_button");
        command_undo(window.book.wbc);
        EXPECT_EQ(cells(window), "=2+3  25");
    }
}

TEST_F(ScenarioDialogs, WhoDeletesOneIsAskedToSave)
{
    // The fixture has already changed the workbook, so without this the last check could pass even
    // if deleting didn't count as a change.
    workbook_set_dirty(window.book.wb, false);
    dialog_scenarios(window.wbcg);
    const OpenDialog dialog(window, "Scenarios");
    choose(dialog, 0);
    dialog.press("delete_button");
    dialog.press("ok_button");
    EXPECT_TRUE(workbook_is_dirty(window.book.wb));
}

TEST_F(ScenarioDialogs, SummaryComparesThem)
{
    const std::string before = snapshot(window.book.wb);
    // The cancelled round must leave both scenarios and no summary sheet behind, as the accepted
    // one looks for Low, High and the same sheet name again.
    for (const bool accepts : {false, true}) {
        dialog_scenarios(window.wbcg);
        const OpenDialog dialog(window, "Scenarios");
        qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(gtk_grid_get_child_at(GTK_GRID(dialog["input-table"]), 1, 0)),
                                      "B1");
        dialog.press("summary_button");
        const std::pair<const char *, const char *> expected[] = {{"A1", "Scenario Summary"},
                                                                  {"C2", "Low"},
                                                                  {"D2", "High"},
                                                                  {"A4", "A1"},
                                                                  {"B4", "5"},
                                                                  {"C4", "1"},
                                                                  {"D4", "10"},
                                                                  {"A5", "A2"},
                                                                  {"D5", "20"},
                                                                  {"A7", "B1"},
                                                                  {"B7", "25"},
                                                                  {"C7", "3"},
                                                                  {"D7", "120"}};
        for (const auto &[place, text] : expected)
            EXPECT_EQ(window.book.value(("Scenario Summary (1)!" + std::string(place)).c_str()), text) << place;
        EXPECT_EQ(cells(window), "=2+3  25");
        if (accepts) {
            dialog.press("ok_button");
            EXPECT_EQ(window.book.wb->sheets.size(), 2u);
        } else {
            choose(dialog, 0);
            dialog.press("delete_button");
            // High has moved up to row 0 now that Low is gone.
            choose(dialog, 0);
            dialog.press("delete_button");
            EXPECT_FALSE(dialog.is_sensitive("summary_button"));
            dialog.press("cancel_button");
            EXPECT_EQ(snapshot(window.book.wb), before);
        }
    }
}

TEST_F(DialogTest, ASummaryShowsNumbersAsTheirCellsDo)
{
    RealWindow window;
    add_scenario(window, "4%", "7%", "Low");
    // The format is set after the scenario was kept, so 7.00% can only come from the cell as it is
    // now; A1 still has the format that typing "4%" gave it.
    cell_set_format(window.book.cell("A2"), "0.00%");
    scenario_summary(window.wbcg, window.book.sheet(), {});
    EXPECT_EQ(cell_get_rendered_text(window.book.cell("Scenario Summary (1)!C4")), "4%");
    EXPECT_EQ(cell_get_rendered_text(window.book.cell("Scenario Summary (1)!C5")), "7.00%");
}
