// Cells that move, also into another workbook, and back.

#include "core/command/command.h"
#include "core/sheet/filter.h"
#include "core/workbook/undo_list.h"
#include "core/workbook/workbook.h"
#include "support/command_input.h"

#include <gtest/gtest.h>

TEST(Undo, TakesCellsBackFromAnotherWorkbookInOrder)
{
    TestBook prices("1 | 2\n3 | 4"), orders("a");
    const std::string prices_before = snapshot(prices.wb), orders_before = snapshot(orders.wb);
    cut(prices, "B1:B2");
    paste(orders, "C1");
    prices.type("B1", "in its place");
    orders.type("C2", "5");
    const std::string prices_after = snapshot(prices.wb), orders_after = snapshot(orders.wb);

    for (int round = 0; round < 2; ++round) {
        command_undo(orders.wbc);
        command_undo(orders.wbc); // refused: the place is taken
        EXPECT_EQ(prices.value("B1"), "in its place");
        EXPECT_EQ(orders.wbc->errors.size(), size_t(round) + 1);
        command_undo(prices.wbc);
        command_undo(prices.wbc); // the same step, from the other side
        EXPECT_EQ(snapshot(prices.wb), prices_before);
        EXPECT_EQ(snapshot(orders.wb), orders_before);
        EXPECT_TRUE(prices.wb->undo_commands.empty() && orders.wb->undo_commands.empty());

        command_redo(prices.wbc);
        command_redo(prices.wbc);
        command_redo(orders.wbc);
        EXPECT_EQ(snapshot(prices.wb), prices_after);
        EXPECT_EQ(snapshot(orders.wb), orders_after);
    }
}

TEST(Undo, BringsCellsBackThatWentIntoAWorkbookThatIsClosed)
{
    TestBook prices("1 | 2 | =B1");
    const std::string before = snapshot(prices.wb);
    {
        TestBook orders;
        prices.type("A1", "3");
        cut(prices, "B1:C1");
        paste(orders, "C1");
    }
    EXPECT_EQ(prices.value("B1"), "");
    const std::string after = snapshot(prices.wb);
    for (int round = 0; round < 2; ++round) {
        command_undo(prices.wbc);
        EXPECT_EQ(prices.entered("C1"), "=B1");
        command_undo(prices.wbc);
        EXPECT_EQ(snapshot(prices.wb), before);
        command_redo(prices.wbc);
        command_redo(prices.wbc);
        EXPECT_EQ(snapshot(prices.wb), after);
    }
}

// One of the two workbooks no longer knows the step, and holds other cells by now.
TEST(Undo, LosesNothingInAWorkbookThatForgotAMove)
{
    TestBook prices("1 | 2"), orders;
    cut(prices, "A1:B1");
    paste(orders, "A1");
    prices.type("A1", "new");
    command_undo(prices.wbc);
    command_undo(prices.wbc);
    orders.type("C1", "3");
    EXPECT_TRUE(prices.wb->redo_commands.empty()); // "new" went into a cell that was empty then

    cut(prices, "A1:B1");
    paste(orders, "A1");
    prices.type("A1", "new");
    workbook_forget_commands(prices.wb, true);
    workbook_set_dirty(prices.wb, false);
    command_undo(orders.wbc);
    EXPECT_EQ(prices.value("A1"), "new");
    EXPECT_EQ(orders.value("A1"), "1");
    EXPECT_EQ(orders.wbc->errors.size(), 1u);
    prices.type("A1", "");
    workbook_set_dirty(prices.wb, false);
    command_undo(orders.wbc);
    EXPECT_EQ(prices.value("A1"), "1");
    prices.type("C1", "4");
    command_undo(prices.wbc);
    EXPECT_TRUE(workbook_is_dirty(prices.wb)); // the cells that came back aren't saved
}

// Whoever writes the name of a formula's own sheet finds it there after an undo.
TEST(Undo, LeavesTheSheetsNameInFormulasThatComeBack)
{
    for (const char *target : {"Data!C4", "Other!C4"}) {
        TestBook book("[Data]\n1 | =Data!$A$1 | =SUM(Data!A:A)\n[Other]");
        const std::string before = snapshot(book.wb);
        cut(book, "B1:C1");
        const PasteTarget pt = {book.sheet(std::string(target, strchr(target, '!')).c_str()), area("C4"), PASTE_ALL};
        cmd_paste(book.wbc, &pt);
        EXPECT_EQ(book.entered(target), "=Data!$A$1");
        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before);
    }
}

TEST(Moving, LeavesASumWithTheRowsThatAFilterHides)
{
    TestBook book("kind | n | =SUM(B2:B5) | =B4\na | 1\nb | 20\na | 3\nb | 40");
    const Range table = area("A1:B5");
    qdl_filter_set_condition(qdl_filter_new(book.sheet(), &table), 0,
                             qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_string("a")), true);
    cut(book, "B2:B5");
    paste(book, "B10");
    EXPECT_EQ(book.value("C1"), "60");
    EXPECT_EQ(book.entered("D1"), "=B11");
}
