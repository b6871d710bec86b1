// Inserting and deleting columns and rows, and taking it back.

#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_workbook.h"
#include "core/command/command.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/print_info.h"
#include "core/sheet/solver_param.h"
#include "core/workbook/workbook.h"
#include "support/command_input.h"

#include <gtest/gtest.h>

// Undoes insertions and deletions of rows and columns, and two moves, and checks what hangs on the
// cells besides their contents: scenarios, solver, repeated print rows, groups under a filter,
// frozen panes, and links from another workbook. A test fills a TestBook from text, changes it
// through the command functions, calls command_undo and compares with the state before. Several
// tests also change something between the command and its undo, which must then survive.
TEST(Undo, GivesDeletedCellsBackToScenariosAndTheSolver)
{
    TestBook book("1 | 2\n3 | 4\n5 | 6\n7 | 8");
    Scenario *best = scenario(book, "A1:A2");
    scenario_add(book.sheet(), best);
    SolverParameters *solver = book.sheet()->solver_parameters.get();
    solver->target_cell = {1, 1};
    solver->input_entry_str = "A1:A2";
    // Positions are column first and count from 0, so {0, 1} is A2 and {1, 2} is B3. Deleting rows
    // 1 and 2 takes the left side away but only moves the right one.
    solver->constraints.push_back({{0, 1}, {1, 2}, 1, 1, SOLVER_LE, "A2 <= B3"});
    cmd_delete_rows(book.wbc, book.sheet(), 0, 2);
    command_undo(book.wbc);
    EXPECT_EQ(solver->input_entry_str, "A1:A2");
    EXPECT_EQ(best->range, area("A1:A2"));
    EXPECT_EQ(best->cell_sel_str, "A1:A2");
    EXPECT_EQ(solver->target_cell, area("B2").start);
    EXPECT_EQ(solver->constraints[0].lhs, area("A2").start);
    EXPECT_EQ(solver->constraints[0].str, "A2 <= B3");

    cut(book, "A1:A2");
    paste(book, "B1"); // over the target
    command_undo(book.wbc);
    EXPECT_EQ(solver->target_cell, area("B2").start);
    EXPECT_EQ(best->range, area("A1:A2"));

    Scenario *worst = scenario(book, "A1:B2");
    worst->name = "Worst";
    scenario_add(book.sheet(), worst);
    cut(book, "D4");
    paste(book, "B1"); // over one of the cells, at no end of the range
    command_undo(book.wbc);
    ASSERT_EQ(worst->changing_cells.size(), 4u);
    EXPECT_TRUE(worst->changing_cells[1]);
}

TEST(Undo, TheRowsOnEveryPageFollowTheirCells)
{
    // The repeated rows start as 2 and 3. One row inserted above gives 3 to 4, two inserted
    // between them give 2 to 5, and one just below changes nothing. Deleting rows 1 and 2 leaves
    // the old row 3 as row 1; deleting both repeated rows switches the repeat off.
    const struct {
        Outcome (*change)(WorkbookControl *wbc, Sheet *sheet, int first, int count);
        int first, count;
        PrintRepeat expected;
    } cases[] = {
        {cmd_insert_rows, 0, 1, {true, area("A3:IV4")}},
        {cmd_insert_rows, 2, 2, {true, area("A2:IV5")}},
        {cmd_insert_rows, 3, 1, {true, area("A2:IV3")}},
        {cmd_delete_rows, 0, 2, {true, area("A1:IV1")}},
        {cmd_delete_rows, 1, 2, {}},
        {cmd_insert_cols, 0, 1, {true, area("A2:IV3")}},
    };
    for (const auto &c : cases) {
        TestBook book("title\nname\nyears\nAda");
        PrintRepeat &repeat = book.sheet()->print_info->repeat_top;
        repeat = {true, area("A2:IV3")};
        (void)c.change(book.wbc, book.sheet(), c.first, c.count);
        EXPECT_EQ(repeat.use, c.expected.use);
        // The range counts only while the repeat is in use. After the undo the whole struct is
        // compared instead.
        EXPECT_TRUE(!repeat.use || repeat.range == c.expected.range);
        command_undo(book.wbc);
        EXPECT_EQ(repeat, (PrintRepeat{true, area("A2:IV3")}));
    }
}

TEST(Undo, PutsGroupsBackThatAFilterHides)
{
    TestBook book("name | n\na | 1\nb | 2\nc | 3");
    Sheet *sheet = book.sheet();
    const Range group = {{0, 1}, {SHEET_MAX_COLS - 1, 2}}, table = {{0, 0}, {1, 3}};
    sheet_colrow_group_ungroup(sheet, &group, false, true);
    // The condition n > 2 hides the rows of a and b, which are just the two grouped ones. They are
    // hidden by the filter and not by a closed group, and the undo has to keep that apart when
    // column B comes back with its condition.
    qdl_filter_set_condition(qdl_filter_new(sheet, &table), 1,
                             qdl_filter_condition_new_single(FILTER_OP_GT, value_new_int(2)), true);
    sheet_row_fetch(sheet, 3)->is_collapsed = false; // opened before the filter came
    const std::string before = snapshot(book.wb);
    (void)cmd_delete_cols(book.wbc, sheet, 1, 1);
    command_undo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), before);
}

TEST(Undo, FreezesAsManyRowsAsBefore)
{
    TestBook book("1\n2\n3");
    SheetView *sv = wb_control_cur_sheet_view(book.wbc);
    const CellPos top = {0, 1}; // row 1 was scrolled away
    // The first case freezes only row 2, which the deletion takes away entirely; the second
    // freezes rows 2 to 4, of which two remain.
    for (const CellPos &below : {CellPos{1, 2}, CellPos{1, 4}}) {
        sv_freeze_panes(sv, &top, &below);
        cmd_delete_rows(book.wbc, book.sheet(), 0, 2);
        command_undo(book.wbc);
        EXPECT_EQ(sv->frozen_top_left, top);
        EXPECT_EQ(sv->unfrozen_top_left, below);
        EXPECT_EQ(sv->initial_top_left, below) << "no row is scrolled away";
    }
    cmd_delete_rows(book.wbc, book.sheet(), 0, 2);
    sv_freeze_panes(sv, nullptr, nullptr);
    command_undo(book.wbc);
    EXPECT_FALSE(sv_is_frozen(sv)) << "what was done since stays";
}

// Other workbooks have undo lists of their own, so anything may stand there by the time of the undo.
TEST(InsertDelete, GivesBackOnlyWhatIsUnchangedInOtherWorkbooks)
{
    TestBook book("4\n5"), reader("kept");
    const std::string formula =
        "=[" + std::string(workbook_get_uri(book.wb)) + "]" + book.sheet()->name_unquoted + "!$A$2";
    // A2 has the same position as the cell that is deleted in the other workbook, and C1 is typed
    // over before the undo.
    for (const char *place : {"A2", "B1", "C1"})
        reader.type(place, formula.c_str());
    const std::string before = reader.entered("B1");
    cmd_delete_rows(book.wbc, book.sheet(), 1, 1);
    EXPECT_EQ(reader.value("B1"), "#REF!");
    reader.type("C1", "7");
    command_undo(book.wbc);
    EXPECT_EQ(reader.entered("B1"), before);
    EXPECT_EQ(reader.value("B1"), "5");
    EXPECT_EQ(reader.value("C1"), "7");

    const ParsePos scope = {{0, 0}, nullptr, reader.wb};
    // The leading "=" is skipped, as the parser takes the bare expression.
    for (const char *name : {"same", "other"})
        cmd_define_name(reader.wbc, name, &scope, qdl_expr_parse_str_simple(formula.c_str() + 1, &scope));
    reader.type("E1", "=same");
    reader.type("F1", "=other");
    cmd_delete_rows(book.wbc, book.sheet(), 1, 1);
    cmd_define_name(reader.wbc, "other", &scope, qdl_expr_parse_str_simple("8", &scope));
    // The names' cells move from row 1 to row 2 before the undo. "same" must read 5 again there,
    // while "other" keeps the 8 that it was given since.
    cmd_insert_rows(reader.wbc, reader.sheet(), 0, 1);
    command_undo(book.wbc);
    EXPECT_EQ(reader.value("A2"), "kept");
    EXPECT_EQ(reader.value("E2"), "5");
    EXPECT_EQ(reader.value("F2"), "8");
}
