/*
 * Checks that a solver's target, inputs and constraints keep to their cells while rows and columns
 * are inserted and deleted. Each shift builds a relocation and hands it to the solver, and the
 * steps build on one another. Constraints are compared by their text, which has to be renewed with
 * the positions.
 */
#include "core/formula/rewrite.h"
#include "core/sheet/colrow_shift.h"
#include "core/sheet/sheet.h"
#include "core/sheet/solver_param.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

TEST(SolverParameters, FollowTheirCells)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    std::vector<SolverConstraint> &constraints = sheet->solver_parameters->constraints;
    constraints = {{{0, 4}, {1, 0}, 1, 1, SOLVER_LE, ""}, {{0, 0}, {0, 0}, 3, 1, SOLVER_INT, ""}};
    CellPos &target = sheet->solver_parameters->target_cell;
    std::string &inputs = sheet->solver_parameters->input_entry_str;
    target = {0, 4};
    inputs = "A5:A7";
    const auto shift = [&](bool is_cols, bool is_insert, const ColRowIndex &run) {
        const ColRowShift change(is_cols, is_insert, {run});
        solver_relocate(relocation_by_shift(sheet, change));
    };
    // Two rows come in above row 4, so A5 becomes A7, while A1:A3 lies above them and stays.
    shift(false, true, {3, 4});
    EXPECT_EQ(target, (CellPos{0, 6}));
    EXPECT_EQ(inputs, "Sheet1!A7:A9");
    sheet_rename(sheet, "Plan"); // the text keeps the old name, and means the same cells
    EXPECT_EQ(solver_input_range(sheet), (Range{{0, 6}, {0, 8}}));
    EXPECT_EQ(constraints[0].str, "A7 ≤ B1");
    EXPECT_EQ(constraints[1].str, "A1:A3 Int ");
    shift(true, true, {1, 1});
    EXPECT_EQ(constraints[0].str, "A7 ≤ C1");
    // Rows 2 to 4 go: A7 moves up to A4, and of A1:A3 only A1 is left.
    shift(false, false, {1, 3});
    EXPECT_EQ(constraints[0].str, "A4 ≤ C1");
    EXPECT_EQ(constraints[1].str, "A1 Int ");
    shift(false, false, {3, 3}); // the target, the first of the inputs, and a side
    EXPECT_EQ(target, (CellPos{-1, -1}));
    EXPECT_EQ(inputs, "Plan!A4:A5");
    ASSERT_EQ(constraints.size(), 1u);
    constraints = {{{0, 0}, {1, 4}, 3, 1, SOLVER_LE, ""}}; // A1:A3 with B5:B7, one by one
    // The new row parts A1 from A2 but leaves B5:B7 whole, so the pairs no longer form one block
    // and the constraint is split in two.
    shift(false, true, {1, 1});
    ASSERT_EQ(constraints.size(), 2u);
    EXPECT_EQ(constraints[0].str + ", " + constraints[1].str, "A1 ≤ B6, A3:A4 ≤ B7:B8");
}
