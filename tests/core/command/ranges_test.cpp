// Commands that change the contents and looks of ranges.

#include "core/command/cmd_cell.h"
#include "core/command/cmd_fill.h"
#include "core/command/cmd_fill_template.h"
#include "core/command/cmd_format.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_merge.h"
#include "core/command/cmd_move_cells.h"
#include "core/command/cmd_sheet.h"
#include "core/command/cmd_sort.h"
#include "core/command/command.h"
#include "core/prefs/prefs.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/sort.h"
#include "core/workbook/workbook.h"
#include "support/command_input.h"

#include <gtest/gtest.h>

// Runs commands that sort, format, clear, fill, merge and paste over ranges, and checks what undo
// and redo make of them. The tests select cells or name an area, call the command and then read
// single cells or compare snapshots of the whole workbook. Commands that would split an array
// formula have to be refused and leave the workbook as it was. Two tests look at the undo list
// itself: how much its steps say they keep, and how many of them stay within the limit in the
// preferences.
TEST(Sort, IsRepeatedAsItWas)
{
    TestBook book("3\n1\n2");
    cmd_sort(book.wbc, {book.sheet(), area("A1:A3"), {{0, false, false}}, true, false});
    command_undo(book.wbc);
    // Set on the cell directly and not by a command, so the step to redo is still there. Redo has
    // to repeat the old exchange of places: A2, A3, A1 gives 1, 2, 0. Sorting anew would give 0,
    // 1, 2.
    sheet_cell_set_value(book.cell("A1"), value_new_int(0));
    command_redo(book.wbc);
    EXPECT_EQ(book.value("A1") + book.value("A2") + book.value("A3"), "120");
}

TEST(Undo, GivesRowsTheirHeightBackWhereSeveralRangesShareThem)
{
    TestBook book("tall | low");
    QdlStyle *style = mstyle_new();
    mstyle_set_font_size(style, 40);
    select(book, {"A1"});
    cmd_selection_format(book.wbc, style, nullptr, nullptr);
    const std::string before = snapshot(book.wb);
    // Both ranges lie in row 1, whose height comes from the large font in A1. A height noted for
    // B1 after A1 was cleared would be the low one, and undo must not end with that.
    select(book, {"A1", "B1"});
    cmd_selection_clear(book.wbc, CLEAR_FORMATS);
    // Without a visible change here, the comparison after the undo would prove nothing.
    EXPECT_NE(snapshot(book.wb), before);
    command_undo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), before);
}

// Undoing a move that came before it has led the copied formula elsewhere.
TEST(Undo, PastesTheSameFormulaAgain)
{
    TestBook book("[Data]\n1 | =A1\n[Other]");
    cut(book, "A1");
    const PasteTarget pt = {book.sheet("Other"), area("A5"), PASTE_ALL};
    // B1 now reads Other!A5. Its copy in C2, one column and one row on, reads Other!B6.
    cmd_paste(book.wbc, &pt);
    copy(book, "B1");
    paste(book, "C2");
    EXPECT_EQ(book.entered("C2"), "=Other!B6");
    // Two undos, then two redos. In between B1 is back to =A1, and the paste must not take its
    // formula from there.
    for (const auto step : {command_undo, command_redo}) {
        step(book.wbc);
        step(book.wbc);
    }
    EXPECT_EQ(book.entered("C2"), "=Other!B6");
}

TEST(Undo, BringsBackWhatWasFilledAcrossAFilter)
{
    TestBook book("n | 7\n1 | 7\n1\n2\n1");
    Sheet *sheet = book.sheet();
    select(book, {"B4:B5"}); // the first row gets hidden
    (void)cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "=A4:A5", true);
    select(book, {"C1:C2"});
    (void)cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "=A1:A2", true);
    const Range table = area("A1:A5");
    // Of the rows below the heading, only row 4 differs from 1 and is hidden. It holds B4, the
    // upper half of the array in B4:B5.
    qdl_filter_set_condition(qdl_filter_new(sheet, &table), 0,
                             qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_int(1)), true);
    const std::string before = snapshot(book.wb);
    EXPECT_EQ(cmd_autofill(book.wbc, sheet, false, 1, 1, 1, 1, 1, 3, false), Outcome::REFUSED); // half of the array
    copy(book, "B2");
    paste(book, "B3:B4");
    EXPECT_EQ(snapshot(book.wb), before);
    // Row 4 is hidden, so rows pasted from C3 on among those seen would be C3 and C5, with a gap
    // inside the array.
    copy(book, "C1:C2"); // an array, whose rows would be parted
    paste(book, "C3");
    EXPECT_EQ(snapshot(book.wb), before);
    // This fill ends at B3, a row earlier than the refused one, and so touches no array.
    EXPECT_EQ(cmd_autofill(book.wbc, sheet, false, 1, 1, 1, 1, 1, 2, false), Outcome::DONE);
    command_undo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), before);
}

TEST(Undo, WeighsWhatItKeeps)
{
    static constexpr struct {
        const char *what;
        void (*run)(TestBook &book);
    } commands[] = {
        {"pasting",
         [](TestBook &book) {
             // F1:F2 are empty. What weighs here are the 300 cells that get overwritten.
             copy(book, "F1:F2");
             paste(book, "A1:C100");
         }},
        {"clearing", [](TestBook &book) { (void)cmd_selection_clear(book.wbc, CLEAR_VALUES); }},
        {"typing",
         [](TestBook &book) { (void)cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "7", false); }},
        {"merging", [](TestBook &book) { (void)cmd_merge_cells(book.wbc, book.sheet(), {area("A1:C100")}, false); }},
        {"deleting rows", [](TestBook &book) { (void)cmd_delete_rows(book.wbc, book.sheet(), 0, 100); }},
        {"deleting columns", [](TestBook &book) { (void)cmd_delete_cols(book.wbc, book.sheet(), 0, 3); }},
        {"moving cells over them", [](TestBook &book) { (void)cmd_shift_rows(book.wbc, book.sheet(), 3, 0, 99, -3); }},
        {"filling",
         [](TestBook &book) { (void)cmd_autofill(book.wbc, book.sheet(), false, 0, 0, 3, 1, 2, 100, true); }},
        {"deleting the sheet",
         [](TestBook &book) {
             SheetReorganisation change;
             change.sheets.push_back({.place = 0, .is_deleted = true});
             (void)cmd_reorganize_sheets(book.wbc, std::move(change));
         }},
    };
    std::string text = "[A]\n";
    for (int row = 0; row < 100; ++row)
        text += "1 | x | =1\n";
    for (const auto &command : commands) {
        SCOPED_TRACE(command.what);
        // With a second sheet, the command that deletes the first one leaves a sheet behind.
        TestBook book((text + "[B]").c_str());
        select(book, {"A1:C100"});
        command.run(book);
        ASSERT_FALSE(book.wb->undo_commands.empty());
        // A1:C100 has 300 cells with contents. The fill starts from row 1 and overwrites just the
        // 99 rows below it, 297 cells, hence the lower bound. The upper one allows a little over
        // two units a cell.
        EXPECT_GE(book.wb->undo_commands.front()->kept(), 297u);
        EXPECT_LT(book.wb->undo_commands.front()->kept(), 700u);
    }

    TestBook book(text.c_str()); // what many pastes share is there once
    copy(book, "A1:C100");
    for (int i = 0; i < 10; ++i)
        paste(book, "E1");
    // The first paste finds empty cells, the other nine overwrite 300 each. With the copied 300
    // counted once that is about 3000, between the bounds of 2700 and 3300. Counted for all ten
    // pastes, it would be 5700.
    size_t weight = 0;
    for (const auto &cmd : book.wb->undo_commands)
        weight += cmd->kept();
    EXPECT_GT(weight, 9 * 300u);
    EXPECT_LT(weight, 11 * 300u);
}

// A hundredth of a list of 10,000 rows, and of what the preferences allow.
TEST(Undo, ReachesTwentyStepsBackInLongLists)
{
    // The comma makes core_start() run before the pointer to the preferences is read.
    auto *prefs = const_cast<QdlAppPrefs *>((core_start(), qdl_app_prefs));
    // The preferences outlive this test, so the old limit is kept and put back in the last line.
    // An ASSERT in between could leave early and pass the small limit on to later tests.
    const int allowed = std::exchange(prefs->undo_size, prefs->undo_size / 100);
    TestBook book;
    const auto fill = [&](const char *text) {
        select(book, {"A1:D100"});
        (void)cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), text, false);
    };
    fill("first");
    for (int i = 0; i < 20; ++i)
        fill("=1+1");
    for (int i = 0; i < 20; ++i)
        command_undo(book.wbc);
    EXPECT_EQ(book.value("D100"), "first");
    for (int i = 0; i < 20; ++i)
        command_redo(book.wbc);
    // The first fill and the twenty after it: none may have been dropped.
    EXPECT_EQ(book.wb->undo_commands.size(), 21u);
    // Twenty more would make 41 steps. The list has to let go of old ones to stay under 30.
    for (int i = 0; i < 20; ++i)
        fill("last");
    EXPECT_LT(book.wb->undo_commands.size(), 30u); // and not for ever
    prefs->undo_size = allowed;
}

TEST(Merge, CentresWhatIsMergedAlready)
{
    TestBook book("title");
    const std::vector<Range> title = {area("A1:C1")};
    (void)cmd_merge_cells(book.wbc, book.sheet(), title, false);
    // The cells are merged already, but centring them is a change, so this is done and not
    // refused. Asked a third time, nothing is left to change.
    EXPECT_EQ(cmd_merge_cells(book.wbc, book.sheet(), title, true), Outcome::DONE);
    EXPECT_EQ(mstyle_get_align_h(cell_get_mstyle(book.cell("A1"))), HALIGN_CENTER);
    EXPECT_EQ(cmd_merge_cells(book.wbc, book.sheet(), title, true), Outcome::REFUSED); // there is nothing to do
}

TEST(MergeData, KeepsArrayFormulasWhole)
{
    for (const char *array : {"C1:C3", "A1:B1"}) { // across the edge of the zone, and over its field
        TestBook book(" | \n | \n5\n6");
        select(book, {array});
        cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "=A3+1", true);
        const std::string before = snapshot(book.wb);
        // The command takes over these values by move, so they are built afresh for each array.
        std::vector<OwnedValue> fields, data;
        fields.push_back(cells(book, "A1"));
        data.push_back(cells(book, "A3:A4"));
        EXPECT_TRUE(
            refused(cmd_merge_data(book.wbc, book.sheet(), cells(book, "A1:C2"), std::move(fields), std::move(data))));
        EXPECT_EQ(book.wbc->errors.size(), 1u) << array;
        EXPECT_EQ(snapshot(book.wb), before);
    }
}

TEST(Letters, AreWrittenForRowsSeenAndReadTheRestOfTheTemplate)
{
    // C1 multiplies by A5, which lies below the merged zone A1:D2 and is not copied into the
    // letters.
    TestBook book("[Template]\nname | due | =B1*$A$5 | =B1*2\n\n\n\n3\n"
                  "[Members]\nName | Due\nAnn | 2024-01-05\nBob | 2024-01-06\nCai | =B3+30");
    Sheet *members = book.sheet("Members");
    const Range table = area("A1:B4");
    qdl_filter_set_condition(qdl_filter_new(members, &table), 0,
                             qdl_filter_condition_new_single(FILTER_OP_NOT_EQUAL, value_new_string("Bob")), true);
    // Hides column C of the template, the one with the rate.
    colrow_set_visibility(book.sheet(), true, false, 2, 2);
    std::vector<OwnedValue> fields, data;
    for (const char *field : {"A1", "B1"})
        fields.push_back(cells(book, field));
    for (const Range &column : {area("A2:A4"), area("B2:B4")})
        data.emplace_back(value_new_cellrange_r(members, &column));
    ASSERT_FALSE(
        refused(cmd_merge_data(book.wbc, book.sheet(), cells(book, "A1:D2"), std::move(fields), std::move(data))));
    // Two sheets and two letters, for Ann and Cai. Bob's row is hidden by the filter and gets
    // none.
    ASSERT_EQ(workbook_sheet_count(book.wb), 4);
    EXPECT_EQ(wb_control_cur_sheet(book.wbc), workbook_sheet_by_index(book.wb, 2)) << "the first letter is shown";
    const Sheet *last = workbook_sheet_by_index(book.wb, 3);
    const auto text = [&](int col) { return cell_get_rendered_text(sheet_cell_get(last, col, 0)); };
    EXPECT_EQ(text(0), "Cai");
    EXPECT_EQ(text(1), cell_get_rendered_text(book.cell("Members!B4")));
    // 45297 is 2024-01-06, Bob's date. Cai's is 30 days later and is reckoned from it, though that
    // row is hidden. The 3 is from A5 of the template.
    EXPECT_EQ(value_get_as_float(sheet_cell_get_value(last, 2, 0)), 3 * (45297 + 30)) << "the rate beside the template";
    EXPECT_EQ(value_get_as_float(sheet_cell_get_value(last, 3, 0)), 2 * (45297 + 30));
    EXPECT_FALSE(sheet_colrow_get_info(last, 2, true)->is_seen()) << "nor is the rate for others to see";
}

TEST(Undo, RedoesAFormulaWhoseSheetHasAnotherName)
{
    TestBook prices("4"), reader("1 | 2");
    workbook_set_uri(prices.wb, "file:///a/prices.quadrel");
    // One formula is typed into a cell, the other set for a range, so both ways of entering are
    // redone.
    reader.type("A1", "=[file:///a/prices.quadrel]Sheet1!A1");
    select(reader, {"B1:B2"});
    cmd_area_set_text(reader.wbc, wb_control_cur_sheet_view(reader.wbc), "=[file:///a/prices.quadrel]Sheet1!$A$1",
                      false);
    command_undo(reader.wbc);
    command_undo(reader.wbc);
    // The sheet is renamed while the formulas exist only in the steps to redo. Reading their old
    // text again would look for a Sheet1 that is gone.
    cmd_rename_sheet(prices.wbc, prices.sheet(), "Sheet1", "List");
    command_redo(reader.wbc);
    command_redo(reader.wbc);
    for (const char *place : {"A1", "B1", "B2"})
        EXPECT_EQ(reader.value(place), "4") << reader.entered(place);
}
