/*
 * Types one value and follows it through formulas, undo and redo: 12 + 30 makes 42, and 12 + 30 +
 * 42 makes 84.
 */
#include "support/test_book.h"

#include <gtest/gtest.h>

TEST(Typing, ComputesUndoesAndRedoes)
{
    TestBook book("12\n\n=A1+A2\n=SUM(A1:A3)");
    const std::string before = snapshot(book.wb);

    book.type("A2", "30");
    EXPECT_EQ(book.value("A3"), "42");
    EXPECT_EQ(book.value("A4"), "84");
    const std::string after = snapshot(book.wb);

    command_undo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), before);
    command_redo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), after);
}
