// Cells that move, also into another workbook, and back.

#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_move_cells.h"
#include "core/command/command.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/sheet/filter.h"
#include "core/style/hyperlink.h"
#include "core/workbook/undo_list.h"
#include "core/workbook/workbook.h"
#include "support/command_input.h"
#include "support/every_command.h"

#include <gtest/gtest.h>

// Moves cells by cutting and pasting, inside a workbook and into another one, and checks what
// undo, redo and formulas make of it. The books are built from text, where | parts columns, a line
// break parts rows and a name in brackets begins a sheet. Undo tests take a snapshot first, run
// the commands through a workbook's control and compare the state after undoing with that
// snapshot. A move between two workbooks stands in the undo lists of both and can be undone from
// either side, once later steps on that side are undone.
TEST(Undo, TakesCellsBackFromAnotherWorkbookInOrder)
{
    TestBook prices("1 | 2\n3 | 4"), orders("a");
    const std::string prices_before = snapshot(prices.wb), orders_before = snapshot(orders.wb);
    // The 2 and the 4 go to C1:C2 of orders. Both sides then get one more step on top of the move:
    // a text where the 2 was, and a 5 over the 4.
    cut(prices, "B1:B2");
    paste(orders, "C1");
    prices.type("B1", "in its place");
    orders.type("C2", "5");
    const std::string prices_after = snapshot(prices.wb), orders_after = snapshot(orders.wb);

    // The second round shows that undoing and redoing leaves both lists fit for the same again.
    for (int round = 0; round < 2; ++round) {
        command_undo(orders.wbc);
        command_undo(orders.wbc); // refused: the place is taken
        EXPECT_EQ(prices.value("B1"), "in its place");
        // One refusal a round: there is 1 error after the first and there are 2 after the second.
        EXPECT_EQ(orders.wbc->errors.size(), size_t(round) + 1);
        command_undo(prices.wbc);
        command_undo(prices.wbc); // the same step, from the other side
        EXPECT_EQ(snapshot(prices.wb), prices_before);
        EXPECT_EQ(snapshot(orders.wb), orders_before);
        // The move was undone through prices, yet it has to leave the list of orders too, or it
        // could be undone twice.
        EXPECT_TRUE(prices.wb->undo_commands.empty() && orders.wb->undo_commands.empty());

        // Redo runs forwards: prices repeats the move, then its own typing. That leaves orders
        // with just the 5 to redo.
        command_redo(prices.wbc);
        command_redo(prices.wbc);
        command_redo(orders.wbc);
        EXPECT_EQ(snapshot(prices.wb), prices_after);
        EXPECT_EQ(snapshot(orders.wb), orders_after);
    }
}

TEST(Undo, BringsCellsBackThatWentIntoAWorkbookThatIsClosed)
{
    // B1 is read by a formula that moves with it (C1), by one that stays (A2), through a range
    // (B2) and, from C2, through a name.
    TestBook prices("1 | 2 | =B1\n=A1+B1 | =SUM(B1:C1)");
    const ParsePos scope = {{0, 0}, nullptr, prices.wb};
    expr_name_add(&scope, "rate", qdl_expr_parse_str_simple("Sheet1!$B$1", &scope), nullptr, true);
    prices.type("C2", "=rate");
    comment(prices, "B1", "a guess");
    const std::string before = snapshot(prices.wb);
    {
        // The life of orders ends with this block, so the undo below has to manage without the
        // workbook that took the cells.
        TestBook orders;
        prices.type("A1", "3");
        cut(prices, "B1:C1");
        paste(orders, "C1");
    }
    EXPECT_EQ(prices.value("B1"), "");
    const std::string after = snapshot(prices.wb);
    for (int round = 0; round < 2; ++round) {
        command_undo(prices.wbc);
        // The first undo is that of the move, and C1 must read its own sheet again. The second
        // takes back the 3 in A1.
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
    // A new step in orders makes the undone move impossible to redo. Prices has to drop its redo
    // steps as well, the typing of "new" included.
    orders.type("C1", "3");
    EXPECT_TRUE(prices.wb->redo_commands.empty()); // "new" went into a cell that was empty then

    cut(prices, "A1:B1");
    paste(orders, "A1");
    prices.type("A1", "new");
    // From here on the move is known to orders alone, while A1 of prices is taken. Its undo has to
    // be refused, with the 1 still in orders.
    workbook_forget_commands(prices.wb, true);
    workbook_set_dirty(prices.wb, false);
    command_undo(orders.wbc);
    EXPECT_EQ(prices.value("A1"), "new");
    EXPECT_EQ(orders.value("A1"), "1");
    EXPECT_EQ(orders.wbc->errors.size(), 1u);
    // With the place empty again, the same undo goes through.
    prices.type("A1", "");
    workbook_set_dirty(prices.wb, false);
    command_undo(orders.wbc);
    EXPECT_EQ(prices.value("A1"), "1");
    // Undoing this step leads back to where prices counted as saved, but the move's undo has
    // changed it since. The workbook must not pass for unchanged.
    prices.type("C1", "4");
    command_undo(prices.wbc);
    EXPECT_TRUE(workbook_is_dirty(prices.wb)); // the cells that came back aren't saved
}

// Whoever writes the name of a formula's own sheet finds it there after an undo.
TEST(Undo, LeavesTheSheetsNameInFormulasThatComeBack)
{
    // In Data the sheet's name could be left out of the formula, in Other it is needed. Both must
    // read the same.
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

// In the other workbook the link's place was one of those that came with it.
TEST(Undo, LeavesLinksOfCellsThatComeBackAsTheyWere)
{
    TestBook menu("See below\n\nSoup"), other;
    const Ref link(static_cast<QdlHLink *>(g_object_new(qdl_hlink_cur_wb_get_type(), nullptr)));
    qdl_hlink_set_target(link.get(), "A3");
    sheet_hlink_set(menu.sheet(), area("A1"), link.get());
    // A3 lies outside the cut A1:B2, but inside the pasted A2:B3. An undo that moved the link's
    // target up a row with the cells would make it A2.
    cut(menu, "A1:B2");
    paste(other, "A2");
    command_undo(other.wbc);
    const CellPos first = {0, 0};
    EXPECT_STREQ(qdl_hlink_get_target(sheet_hlink_find(menu.sheet(), &first)), "A3");
}

TEST(Moving, LeavesASumWithTheRowsThatAFilterHides)
{
    TestBook book("kind | n | =SUM(B2:B5) | =B4\na | 1\nb | 20\na | 3\nb | 40");
    const Range table = area("A1:B5");
    qdl_filter_set_condition(qdl_filter_new(book.sheet(), &table), 0,
                             qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_string("a")), true);
    // The filter shows rows 2 and 4, so 1 and 3 go to B10 and B11. The hidden 20 and 40 stay,
    // which makes 60 in C1, and D1 follows the 3 from B4 to B11.
    cut(book, "B2:B5");
    paste(book, "B10");
    EXPECT_EQ(book.value("C1"), "60");
    EXPECT_EQ(book.entered("D1"), "=B11");
}

TEST(Moving, TakesATotalAlongWithTheRowsSeen)
{
    for (const char *target : {"Data!E10", "Other!A1"}) {
        TestBook book("[Data]\nkind | n\na | 1\nb | 20\na | 3\nb | 40\na | =B3\n | =SUM(B2:B$5)/SUM(B3)\n[Other]");
        const Range table = area("A1:B6");
        // The filter ends at row 6, so the total in row 7 is seen whatever its first column holds.
        qdl_filter_set_condition(qdl_filter_new(book.sheet(), &table), 0,
                                 qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_string("a")), true);
        const std::string before = snapshot(book.wb);
        cut(book, "A1:B7");
        const bool is_here = target[0] == 'D';
        const PasteTarget pt = {book.sheet(is_here ? "Data" : "Other"), area(strchr(target, '!') + 1), PASTE_ALL};
        cmd_paste(book.wbc, &pt);
        const std::string after = snapshot(book.wb);
        // Rows 1, 2, 4, 6 and 7 are seen and land one below the other, the total as the fifth. B2
        // and B4 become F11 and F12, where the range now ends because B5 is hidden. B3 is hidden
        // too and is still read where it was: (1 + 3) / 20 = 0.2.
        EXPECT_EQ(book.entered(is_here ? "Data!F14" : "Other!B5"),
                  is_here ? "=sum(F11:F$12)/sum(B3)" : "=sum(B2:B$3)/sum(Data!B3)");
        EXPECT_EQ(book.value(is_here ? "Data!F14" : "Other!B5"), "0.2");
        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before);
        command_redo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), after);
    }
}

// What people do to a list that has a total.
TEST(Move, LeavesTotalsWithTheirList)
{
    const struct {
        const char *what, *contents;
        std::function<void(TestBook &)> change;
        const char *cell, *formula, *value;
    } cases[] = {
        {"a forgotten amount is put into its place", "20\n30\n | 12.5\n=SUM(A1:A3)",
         [](TestBook &book) {
             // A3 is the end of the summed range. Putting a cell over it must not cut the range
             // short or break it.
             cut(book, "B3");
             paste(book, "A3");
         },
         "A4", "=sum(A1:A3)", "62.5"},
        {"the first item goes further down", "Item\n1\n2\n3\n4\n=SUM(A2:A5)",
         [](TestBook &book) {
             (void)cmd_insert_rows(book.wbc, book.sheet(), 3, 1);
             // Had the start of the sum gone along with the 1, the total would miss the 2 and come
             // to 8.
             cut(book, "A2:IV2");
             paste(book, "A4");
             (void)cmd_delete_rows(book.wbc, book.sheet(), 1, 1);
         },
         "A6", "=sum(A2:A5)", "10"},
        {"the last column goes behind the total", "1 | 2 | 3 | =SUM(A1:C1)",
         [](TestBook &book) {
             // If the end of the range followed column C to F, the sum in D1 would include itself.
             cut(book, "C1:C65536");
             paste(book, "F1");
         },
         "D1", "=sum(A1:C1)", "3"},
        {"cells go out of a column", "1\n2\n3\n=SUM(A1:A3)",
         [](TestBook &book) { (void)cmd_shift_cols(book.wbc, book.sheet(), 0, 0, 3, -1); }, "A3", "=sum(A1:A2)", "3"},
        {"a column of a filtered list moves", "Price\n10\n20\n30\n=SUM(A2:A4)",
         [](TestBook &book) {
             const Range list = {{0, 0}, {0, 3}};
             qdl_filter_set_condition(qdl_filter_new(book.sheet(), &list), 0,
                                      qdl_filter_condition_new_single(FILTER_OP_NOT_EQUAL, value_new_int(20)), true);
             // The cells keep their rows here, and the hidden 20 goes along, unlike in the
             // filtered moves above. So the total is in F5, not F4, and stays 60.
             cut(book, "A1:A5");
             paste(book, "F1");
         },
         "F5", "=sum(F2:F4)", "60"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        TestBook book(c.contents);
        c.change(book);
        EXPECT_EQ(book.entered(c.cell), c.formula);
        EXPECT_EQ(book.value(c.cell), c.value);
    }
}
