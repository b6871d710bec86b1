// Scenarios and the solver, whose results can be taken back.

#include "core/command/cmd_what_if.h"
#include "core/command/command.h"
#include "core/workbook/workbook.h"
#include "support/command_input.h"

#include <gtest/gtest.h>

// Undo has to remove the scenario from the sheet's list, and redo has to put back exactly one.
TEST(Scenario, IsAddedAndTakenAway)
{
    TestBook book("12\n5");
    cmd_scenario_add(book.wbc, scenario(book, "A1:A2"), book.sheet());
    EXPECT_NE(scenario_by_name(book.sheet()->scenarios, "Best", nullptr), nullptr);
    command_undo(book.wbc);
    EXPECT_TRUE(book.sheet()->scenarios.empty());
    command_redo(book.wbc);
    EXPECT_EQ(book.sheet()->scenarios.size(), 1u);
}

TEST(Solver, UndoKeepsEveryDigitAndDatesWhatTheyAre)
{
    TestBook book("7 | 2004-01-05");
    // A third has no finite binary or decimal form, so an undo that went through displayed text
    // would lose digits and fail the exact compare below.
    const double exact = 1.0 / 3;
    sheet_cell_set_value(book.cell("A1"), value_new_float(exact));
    const std::string before = snapshot(book.wb);
    const Range inputs = area("A1:B1");
    // The old contents are copied before the loop overwrites both cells, as the command is handed
    // them by its caller and runs when the 2s are already in place.
    std::vector<OwnedRegion> saved;
    saved.emplace_back(cellregion_save(book.sheet(), &inputs));
    for (const char *place : {"A1", "B1"})
        sheet_cell_set_value(book.cell(place), value_new_int(2));
    cmd_solver(book.wbc, book.sheet(), saved);
    command_undo(book.wbc);
    EXPECT_EQ(value_get_as_float(book.cell("A1")->value), exact);
    EXPECT_EQ(snapshot(book.wb), before);
}
