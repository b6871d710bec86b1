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
    solver_shift(sheet, false, 2, 2);
    EXPECT_EQ(target, (CellPos{0, 6}));
    EXPECT_EQ(inputs, "Sheet1!A7:A9");
    sheet_rename(sheet, "Plan"); // the text keeps the old name, and means the same cells
    EXPECT_EQ(solver_input_range(sheet), (Range{{0, 6}, {0, 8}}));
    EXPECT_EQ(constraints[0].str, "A7 ≤ B1");
    EXPECT_EQ(constraints[1].str, "A1:A3 Int ");
    solver_shift(sheet, true, 1, 1);
    EXPECT_EQ(constraints[0].str, "A7 ≤ C1");
    solver_shift(sheet, false, 1, -3);
    EXPECT_EQ(constraints[0].str, "A4 ≤ C1");
    EXPECT_EQ(constraints.size(), 2u);
    solver_shift(sheet, false, 3, -1); // the target, the first of the inputs, and a side
    EXPECT_EQ(target, (CellPos{-1, -1}));
    EXPECT_EQ(inputs, "");
    ASSERT_EQ(constraints.size(), 1u);
    EXPECT_EQ(constraints[0].str, "A1:A3 Int ");
}
