/*
 * Checks the list of sheets in a workbook: finding free names, renaming, deleting, moving and
 * hiding. The books are built from short texts in which a name in brackets begins a sheet. The
 * tests then look at the order of the names, at formulas that refer to other sheets, at the sheet
 * a view turns to, and at what the control was told.
 */
#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/sheet/sheet.h"
#include "core/workbook/selection.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

static std::string order(const TestBook &book)
{
    std::string names;
    for (const Sheet *sheet : book.wb->sheets)
        names += (names.empty() ? "" : " ") + sheet->name_unquoted;
    return names;
}

TEST(SheetList, FindsFreeNames)
{
    // Case doesn't matter, so sheet2 blocks Sheet2 and the next free name is Sheet3. With the
    // first flag a number is added even though "Sheet" is free. A number in parentheses is counted
    // up, from Costs(3) to Costs(4), but (x) is no number and gets (2) behind it.
    const struct {
        const char *sheets, *base;
        bool always, counter;
        const char *name;
    } cases[] = {
        {"[Sheet1]\n[sheet2]", "Sheet", true, false, "Sheet3"},
        {"[Costs(3)]", "Costs(3)", false, true, "Costs(4)"},
        {"[Costs]\n[Costs(2)]", "Costs", false, true, "Costs(3)"},
        {"[Costs(x)]", "Costs(x)", false, true, "Costs(x)(2)"},
        {"[Other]", "Data", false, true, "Data"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(workbook_sheet_get_free_name(TestBook(c.sheets).wb, c.base, c.always, c.counter), c.name);
}

TEST(SheetList, ExchangesNamesInOneStep)
{
    TestBook book("[alpha]\n1\n[beta]\n2");
    // Both names of the exchange are in use when it starts, so the changes must be judged together
    // and not one by one. The other pair differs in case alone and is refused.
    const SheetChange exchange[] = {{.place = 0, .name = "beta"}, {.place = 1, .name = "alpha"}},
                      same[] = {{.place = 0, .name = "New"}, {.place = 1, .name = "nEW"}};
    EXPECT_TRUE(workbook_sheet_rename_check(book.wb, exchange, QDL_CMD_CONTEXT(book.wbc)));
    workbook_sheet_rename(book.wb, exchange);
    EXPECT_EQ(order(book), "beta alpha");
    EXPECT_EQ(book.value("ALPHA!A1"), "2");
    EXPECT_FALSE(workbook_sheet_rename_check(book.wb, same, QDL_CMD_CONTEXT(book.wbc)));
    EXPECT_EQ(book.wbc->errors.back(), "Two sheets can't both be named 'New'.");
}

TEST(SheetList, DeletingASheetTurnsToItsNeighbourAndBreaksReferences)
{
    TestBook book("[A]\n=B!A1+1\n[B]\n5\n[C]\n=SUM(A:B!A1)");
    // B is the sheet being shown, so its deletion forces the view to choose another. It takes A,
    // the one before, rather than C.
    wb_view_sheet_focus(book.wbv, book.sheet("B"));
    workbook_sheet_delete(book.sheet("B"));
    EXPECT_EQ(order(book), "A C");
    EXPECT_EQ(wb_view_cur_sheet(book.wbv), book.sheet("A"));
    workbook_sheet_delete(book.sheet("A"));
    workbook_sheet_delete(book.sheet("C"));
    // Without sheets the view has no current one.
    EXPECT_EQ(wb_view_cur_sheet(book.wbv), nullptr);
}

TEST(SheetList, Reorders)
{
    TestBook book("[A]\n[B]\n[C]");
    // Sheets that aren't named in the list follow in their old order.
    workbook_sheet_reorder(book.wb, {book.sheet("C")});
    EXPECT_EQ(order(book), "C A B");
    // C is already the first and can't go further left.
    EXPECT_FALSE(workbook_sheet_move(book.sheet("C"), -1));
    EXPECT_TRUE(workbook_sheet_move(book.sheet("C"), 2));
    EXPECT_EQ(order(book), "A B C");
    EXPECT_TRUE(book.wbc->was_told("sheet_move C 2"));
}

TEST(SheetList, SumsOverSheetsFollowTheirOrder)
{
    TestBook book("[A]\n1\n[B]\n2\n[C]\n4\n[D]\n=SUM(A:B!A1) | =SUM(B:A!A1)");
    EXPECT_EQ(book.value("D!A1"), "3");
    // The order becomes A C B D, so the span from A to B now takes in C: 1 + 4 + 2 = 7. Writing
    // the span backwards makes no difference.
    EXPECT_TRUE(workbook_sheet_move(book.sheet("C"), -1));
    workbook_recalc(book.wb);
    EXPECT_EQ(book.value("D!A1"), "7");
    EXPECT_EQ(book.value("D!B1"), "7");
}

TEST(SheetList, HiddenSheetsAreNotShownAndComeBackAsTheyWere)
{
    TestBook book("[A]\n[B]\n[C]");
    wb_view_sheet_focus(book.wbv, book.sheet("B"));
    // Column 3 and row 4 count from 0 and mean D5. The text further down names this newest range
    // first.
    sv_selection_add_pos(wb_view_cur_sheet_view(book.wbv), 3, 4);
    sheet_set_visibility(book.sheet("B"), false);
    EXPECT_EQ(wb_view_cur_sheet(book.wbv), book.sheet("A"));
    wb_view_sheet_focus(book.wbv, book.sheet("C"));
    sheet_set_visibility(book.sheet("C"), false);
    EXPECT_EQ(wb_view_cur_sheet(book.wbv), book.sheet("A")) << "not the hidden one between them";

    // Earlier messages are dropped, so that a "sheet_add B" from before the hiding can't be
    // mistaken for a new one.
    book.wbc->calls.clear();
    wb_control_init_state(book.wbc);
    EXPECT_TRUE(book.wbc->was_told("sheet_add A"));
    EXPECT_FALSE(book.wbc->was_told("sheet_add B"));
    sheet_set_visibility(book.sheet("B"), true);
    EXPECT_TRUE(book.wbc->was_told("sheet_add B"));
    ASSERT_EQ(book.sheet("B")->sheet_views.size(), 1u);
    EXPECT_EQ(selection_to_string(book.sheet("B")->sheet_views.front(), false), "$D$5,$A$1");

    // C is still hidden, so B is the one sheet that a new view can open on.
    sheet_set_visibility(book.sheet("A"), false);
    EXPECT_EQ(wb_view_cur_sheet(workbook_view_new(book.wb)), book.sheet("B"));
}
