#include "support/test_book.h"

#include <gtest/gtest.h>

TEST(SolverParameters, FollowTheirCells)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    std::vector<SolverConstraint> &constraints = sheet->solver_parameters->constraints;
    constraints = {{{0, 4}, {1, 0}, 1, 1, SOLVER_LE, ""}, {{0, 0}, {0, 0}, 3, 1, SOLVER_INT, ""}};
    solver_insert_rows(sheet, 2, 2);
    EXPECT_EQ(constraints[0].str, "A7 ≤ B1");
    EXPECT_EQ(constraints[1].str, "A1:A3 Int ");
    solver_delete_rows(sheet, 0, 3);
    EXPECT_EQ(constraints[0].str, "A4 ≤ B1");
    solver_insert_cols(sheet, 1, 1);
    EXPECT_EQ(constraints[0].str, "A4 ≤ C1");
}
