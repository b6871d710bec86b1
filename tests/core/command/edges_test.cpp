// What commands refuse, what they say, and what they do at the edges.

#include "core/command/cmd_cell.h"
#include "core/command/cmd_fill.h"
#include "core/command/cmd_format.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_merge.h"
#include "core/command/cmd_move_cells.h"
#include "core/command/cmd_paste.h"
#include "core/command/cmd_replace.h"
#include "core/command/command.h"
#include "core/command/select_related.h"
#include "core/format/captured_date.h"
#include "core/format/format.h"
#include "core/formula/recalc.h"
#include "core/formula/rewrite.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/comment.h"
#include "core/style/hyperlink.h"
#include "core/sheet/filter.h"
#include "core/sheet/merge.h"
#include "core/sheet/search.h"
#include "core/sheet/sheet.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "support/command_input.h"
#include "support/scratch_folder.h"
#include "support/comma_locale.h"
#include "support/test_book.h"

#include <gmock/gmock.h>

#include <functional>

// Leaves the range as the only selection. The edit position is given apart from it because
// formulas are typed as seen from there, and it need not be the first cell.
static void select(TestBook &book, const Range &range, const CellPos &edit)
{
    SheetView *sv = wb_control_cur_sheet_view(book.wbc);
    sv_selection_reset(sv);
    sv_selection_add_range(sv, edit.col, edit.row, range.start.col, range.start.row, range.end.col, range.end.row);
}

// Columns and rows count from 0, the column comes first, and the end belongs to the range: {{0,
// 0}, {1, 1}} is A1:B2.
static constexpr Range a1_b2 = {{0, 0}, {1, 1}}, b2_c3 = {{1, 1}, {2, 2}};

// One locked cell among four is enough to refuse the change, and the message names the whole range
// that was to be changed, not the cell that stands in the way.
TEST(LockedCells, AreNamedWithTheRange)
{
    TestBook book("1 | 2\n3 | 4");
    Range everything;
    QdlStyle *unlocked = mstyle_new(), *locked = mstyle_new();
    mstyle_set_content_locked(unlocked, false);
    mstyle_set_content_locked(locked, true);
    // The whole sheet has to be unlocked before B2 is locked; the other way round B2 would be
    // unlocked again.
    sheet_apply_style(book.sheet(), range_init_full_sheet(&everything), unlocked);
    const Range b2 = {{1, 1}, {1, 1}};
    sheet_apply_style(book.sheet(), &b2, locked);
    select(book, a1_b2, {0, 0});
    book.sheet()->is_protected = true;
    const std::string before = snapshot(book.wb);

    EXPECT_TRUE(refused(cmd_selection_clear(book.wbc, CLEAR_VALUES)));
    // The sheet stays protected too, yet the second message asks for the workbook to be
    // unprotected: its protection is named first when both apply.
    book.wbv->is_protected = true;
    EXPECT_TRUE(refused(cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "5", false)));
    EXPECT_EQ(book.wbc->errors,
              (std::vector<std::string>{"Sheet1!A1:B2 is locked. Unprotect the sheet to enable editing.",
                                        "Sheet1!A1:B2 is locked. Unprotect the workbook to enable editing."}));
    EXPECT_EQ(snapshot(book.wb), before);
    EXPECT_TRUE(book.wb->undo_commands.empty());
    // The new row goes in before row 3, below the locked B2, so only unlocked cells would move.
    EXPECT_FALSE(refused(cmd_insert_rows(book.wbc, book.sheet(), 2, 1))) << "above cells that aren't locked";
}

TEST(LockedCells, StayAsTheyAreWhateverWouldChangeThem)
{
    TestBook book("1 | 2\n3 | 4\n5 | 6"); // and every cell is locked
    // Saved while the sheet is still unprotected, so that a refusal below can only concern the
    // paste and not the copying.
    const OwnedRegion copied(cellregion_save(book.sheet(), &a1_b2));
    Sheet *sheet = book.sheet();
    sheet->is_protected = true;
    select(book, b2_c3, {1, 1});
    const std::string before = snapshot(book.wb);

    const PasteTarget target = {sheet, b2_c3, PASTE_ALL};
    // Without a row offset, A1:B2 would go three columns to the right, to D1:E2.
    const QdlExprRelocateInfo move = {.origin = a1_b2, .origin_sheet = sheet, .target_sheet = sheet, .col_offset = 3};
    SearchReplace replace;
    // Only B2 holds a 4, so the replacement would touch a single locked cell.
    replace.search_text = "4";
    replace.replace_text = "5";
    replace.search_other_values = true;
    EXPECT_EQ(search_replace_verify(replace, true), std::nullopt);
    // Each change is held back in a function so that it runs inside the loop, after the errors of
    // the one before have been cleared. The titles only serve to tell the cases apart in a
    // failure.
    const std::pair<const char *, std::function<Outcome()>> changes[] = {
        {"Pasting into B2:C3", [&] { return cmd_paste_copy(book.wbc, &target, copied.get()); }},
        {"Moving Sheet1!A1:B2", [&] { return cmd_paste_cut(book.wbc, &move, true, nullptr); }},
        {"Autofill", [&] { return cmd_autofill(book.wbc, sheet, false, 0, 0, 2, 1, 1, 2, false); }},
        {"Merging Sheet1!B2:C3", [&] { return cmd_merge_cells(book.wbc, sheet, {b2_c3}, false); }},
        {"Set Text", [&] { return cmd_set_text(book.wbc, sheet, &b2_c3.start, "7", nullptr); }},
        {"Search and Replace", [&] { return cmd_search_replace(book.wbc, sheet, replace); }},
        {"Inserting 1 row before 2", [&] { return cmd_insert_rows(book.wbc, sheet, 1, 1); }},
        {"Inserting 1 column before B", [&] { return cmd_insert_cols(book.wbc, sheet, 1, 1); }},
    };
    for (const auto &[title, change] : changes) {
        book.wbc->errors.clear();
        EXPECT_EQ(change(), Outcome::REFUSED) << title;
        // Ends the test if there is no message, since the next lines read the first one. Which
        // range it names differs from command to command, so only the two ends of the text are
        // compared.
        ASSERT_EQ(book.wbc->errors.size(), 1u) << title;
        EXPECT_TRUE(book.wbc->errors[0].starts_with("Sheet1!")) << title << ": " << book.wbc->errors[0];
        EXPECT_TRUE(book.wbc->errors[0].ends_with(" is locked. Unprotect the sheet to enable editing.")) << title;
    }
    // One comparison at the end covers all of the commands, as each of them should have left the
    // sheet alone.
    EXPECT_EQ(snapshot(book.wb), before);
}

// Cells that can be filled in must stay so after any of these edits: pasted cells bring the lock
// of their source along, and clearing formats would bring back the locked look that cells have by
// default. Otherwise a person could edit a cell of a form once and never again.
TEST(LockedCells, AreNotMadeOfThoseThatCanBeFilledIn)
{
    TestBook book("1 | 2\n3 | 4\n | | 5");
    Sheet *sheet = book.sheet();
    const OwnedRegion copied(cellregion_save(sheet, &a1_b2));
    // The form reaches from C1 to the last row of column J. A and B stay locked, and the copied
    // cells come from there.
    const Range form = {{2, 0}, {9, SHEET_MAX_ROWS - 1}}, target = {{4, 4}, {5, 5}};
    QdlStyle *unlocked = mstyle_new();
    mstyle_set_content_locked(unlocked, false);
    sheet_apply_style(sheet, &form, unlocked);
    sheet->is_protected = true;
    const std::string before = snapshot(book.wb);
    const PasteTarget paste = {sheet, target, PASTE_ALL};
    const QdlExprRelocateInfo move = {
        .origin = {{2, 2}, {2, 2}}, .origin_sheet = sheet, .target_sheet = sheet, .col_offset = 3};
    EXPECT_FALSE(refused(cmd_paste_copy(book.wbc, &paste, copied.get())));
    EXPECT_FALSE(refused(cmd_paste_cut(book.wbc, &move, true, nullptr)));
    EXPECT_FALSE(refused(cmd_clear(book.wbc, sheet, {target}, CLEAR_VALUES | CLEAR_FORMATS)));
    // Moves C and D down by one from row 2 on, which lies within the unlocked columns.
    EXPECT_FALSE(refused(cmd_shift_cols(book.wbc, sheet, 2, 3, 1, 1)));
    // This is true as soon as one cell in the range is locked, so a single call checks the entire
    // form after the four edits.
    EXPECT_FALSE(cmd_check_range_locked(sheet, &form, book.wbc));
    // Ends only if no undo is refused, because a refused one stays in the list.
    while (!book.wb->undo_commands.empty())
        command_undo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), before);
}

TEST(Typing, IntoTheSelectionIsSeenFromTheEditPosition)
{
    TestBook book;
    // Seen from C3, "=A1" means two columns to the left and two rows up. From B2 and B3 this
    // leaves the sheet at the left, and from C2 at the top, hence the three #REF!.
    select(book, b2_c3, {2, 2});
    cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "=A1", false);
    EXPECT_EQ(book.entered("C3"), "=A1");
    EXPECT_EQ(book.entered("B2") + book.entered("C2") + book.entered("B3"), "=#REF!=#REF!=#REF!");
}

TEST(Typing, AFormulaBringsItsFormatWhereThereIsNone)
{
    TestBook book("0.5");
    const auto format = [&](const char *place) { return cell_get_format(book.cell(place))->format; };
    const auto set_format = [&](int col, int row, const char *text) {
        QdlStyle *style = mstyle_new();
        mstyle_set_format_text(style, text);
        const Range here = {{col, row}, {col, row}};
        sheet_apply_style(book.sheet(), &here, style);
    };
    // Only A1 and B2 get a format of their own. B1 has none and takes the percent format of the
    // cell it reads, while B2 keeps its date format although it reads the same cell.
    set_format(0, 0, "0.00%");
    set_format(1, 1, "yyyy-mm-dd");
    book.type("B1", "=A1");
    book.type("B2", "=A1");
    EXPECT_EQ(format("B1"), "0.00%");
    EXPECT_EQ(format("B2"), "yyyy-mm-dd");
}

// An invoice that is made to read another currency: its net, its tax and its total.
TEST(Typing, ResultsLookLikeWhatTheyReadNow)
{
    // The dollar passes from A1 through B1 to the tax and to the total: 10 + 2 = 12. Once B1 reads
    // A2, which has no currency, the total is 20 + 4 and has to lose the sign, although B3 itself
    // was not typed again.
    TestBook book;
    sheet_col_set_size_pixels(book.sheet(), 1, 100, true);
    for (const auto &[place, text] :
         {std::pair("A1", "$5"), {"A2", "10"}, {"B1", "=A1*2"}, {"B2", "=B1*20%"}, {"B3", "=sum(B1:B2)"}})
        book.type(place, text);
    const auto shown = [&] { return cell_get_rendered_text(book.cell("B3")); };
    EXPECT_EQ(shown(), "$12.00");
    book.type("B1", "=A2*2");
    EXPECT_EQ(shown(), "24");
    // Only A2 is given the currency. The total reads it by way of B1 and B2, so the new look has
    // to travel the whole chain, and undo has to take it back along the same way.
    select(book, {{0, 1}, {0, 1}}, {0, 1});
    QdlStyle *style = mstyle_new();
    mstyle_set_format_text(style, "[$CHF] #,##0.00");
    (void)cmd_selection_format(book.wbc, style, nullptr, nullptr);
    EXPECT_EQ(shown(), "CHF 24.00");
    command_undo(book.wbc);
    EXPECT_EQ(shown(), "24");

    // C2 reads itself, so each calculation adds another 10. The format of A2 has to reach C2
    // without working it out again, or the count would go on because of a mere change of looks.
    book.wb->iteration.enabled = true; // what counts on whenever it is worked out
    book.type("C2", "=C2+A2");
    const std::string counted = book.value("C2");
    style = mstyle_new();
    mstyle_set_format_text(style, "[$CHF] #,##0.00");
    (void)cmd_selection_format(book.wbc, style, nullptr, nullptr);
    EXPECT_EQ(book.value("C2"), counted);
    EXPECT_EQ(cell_get_format(book.cell("C2"))->format, "[$CHF] #,##0.00");
}

// A price, and what is worked out from one, bring their look where formats are pasted alone.
TEST(Typing, LooksAreFormatsToPaste)
{
    // A1 has its format from the typed "$5" and A2 from the formula that reads it. Pasting formats
    // alone has to hand on both, while the 7 and the 8 stay.
    TestBook book;
    for (const auto &[place, text] : {std::pair("A1", "$5"), {"A2", "=A1*2"}, {"B1", "7"}, {"B2", "8"}})
        book.type(place, text);
    const Range column = {{0, 0}, {0, 1}};
    const OwnedRegion prices(clipboard_copy_range(book.sheet(), &column));
    const PasteTarget target = {book.sheet(), {{1, 0}, {1, 1}}, PASTE_FORMATS};
    cmd_paste_copy(book.wbc, &target, prices.get());
    EXPECT_EQ(cell_get_rendered_text(book.cell("B1")), "$7.00"); // another price may have cents
    EXPECT_EQ(cell_get_rendered_text(book.cell("B2")), "$8.00");
    command_undo(book.wbc);
    EXPECT_EQ(cell_get_rendered_text(book.cell("B1")), "7");
}

// A format that only came with a formula must go when the formula goes. Otherwise 17:45 - 9:00,
// worked out in hours as 8.75, would be shown as a time of day, and a plain 5 typed over a date
// would be shown as a date.
TEST(Typing, TakesAwayTheFormatThatTheOldFormulaHadSuggested)
{
    TestBook book;
    for (const auto &[place, text] : {std::pair("A1", "9:00"), {"A2", "17:45"}, {"A3", "12/24/2026"}, {"A4", "$5"}})
        book.type(place, text);
    const auto shown = [&] { return cell_get_rendered_text(book.cell("B1")); };
    const struct {
        const char *formula, *next, *shown;
    } cases[] = {{"=A2-A1", "=(A2-A1)*24", "8.75"},
                 {"=A3+7", "=A3-A3", "0"},
                 {"=A4", "=A3", "12/24/2026"},
                 {"=A3+7", "5", "5"},
                 {"=A2-A1", "0.5", "0.5"}};
    for (const auto &c : cases)
        for (const bool deletes : {false, true}) {
            // Typed anew in each round, so that the format suggested by the formula is there
            // before it is overwritten or deleted.
            book.type("B1", c.formula);
            const std::string before = shown();
            // The second round empties the cell first. Undo has to bring the suggested look back
            // with the formula, and redo has to take both away, so that the next entry finds no
            // leftover format.
            if (deletes) {
                cmd_clear(book.wbc, book.sheet(), {{{1, 0}, {1, 0}}}, CLEAR_VALUES);
                command_undo(book.wbc);
                EXPECT_EQ(shown(), before);
                command_redo(book.wbc);
            }
            book.type("B1", c.next);
            EXPECT_EQ(shown(), c.shown) << c.formula;
        }

    book.type("B1", "=A3+7"); // text from another program
    // A region without a source sheet whose only cell holds text instead of a value. It has to be
    // read as if it had been typed, and without the date format of the formula that it replaces.
    const OwnedRegion text(cellregion_new(nullptr));
    text->cols = text->rows = 1;
    text->content.push_back({0, 0, nullptr, "5"});
    const PasteTarget target = {book.sheet(), {{1, 0}, {1, 0}}, PASTE_ALL};
    cmd_paste_copy(book.wbc, &target, text.get());
    EXPECT_EQ(shown(), "5");

    // Here the format is set on top of the suggested one by a command of its own. It belongs to
    // the cell and not to the formula, so a 5 is shown as 5.000.
    book.type("B1", "=A2-A1"); // what a person has chosen stays
    select(book, {{1, 0}, {1, 0}}, {1, 0});
    QdlStyle *style = mstyle_new();
    mstyle_set_format_text(style, "0.000");
    (void)cmd_selection_format(book.wbc, style, nullptr, nullptr);
    book.type("B1", "5");
    EXPECT_EQ(shown(), "5.000");

    select(book, {{2, 0}, {2, SHEET_MAX_ROWS - 1}},
           {2, 0}); // also where the formulas in a column of prices suggest the same
    style = mstyle_new();
    mstyle_set_format_text(style, "$#,##0.00");
    (void)cmd_selection_format(book.wbc, style, nullptr, nullptr);
    // The formula in C3 suggests the very format that the column already has. When 8 replaces it,
    // the format must not be taken for a suggestion and removed.
    for (const auto &[place, text] :
         {std::pair("C1", "5"), {"C2", "=C1*2"}, {"C3", "=C1*3"}, {"C4", "=C1*4"}, {"C3", "8"}})
        book.type(place, text);
    EXPECT_EQ(cell_get_rendered_text(book.cell("C3")), "$8.00");
}

TEST(Typing, EachSelectedCellReadsATextByItsOwnFormat)
{
    TestBook book("1 | 2");
    // The text format in A1 keeps "1-2" as it was typed, while B1 reads it as a date, which is a
    // number. The edit position is B1, so its reading must not be applied to the whole selection.
    cell_set_format(book.cell("A1"), "@");
    select(book, {{0, 0}, {1, 0}}, {1, 0});
    cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "1-2", false);
    EXPECT_EQ(book.value("A1"), "1-2");
    EXPECT_TRUE(cell_is_number(book.cell("B1")));
}

// A number typed without a sign takes over the currency of the amount it replaces. The decimals
// follow the new number: over "$20", 13 is shown as $13, and 13.5 gets two decimals as $13.50.
TEST(Typing, APlainNumberOverAnAmountIsOne)
{
    TestBook book;
    const auto shown = [&](const char *place) { return cell_get_rendered_text(book.cell(place)); };
    for (const char *place : {"A1", "A2", "B1"})
        book.type(place, "$20");
    book.type("A1", "13");
    book.type("B1", "13.5");
    EXPECT_EQ(shown("A1") + " " + shown("B1"), "$13 $13.50");
    // Three of the four cells hold amounts and B2 is empty, so the same 4.25 is shown with a
    // dollar sign in A1 and A2 and without one in B2.
    select(book, a1_b2, {0, 0});
    cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "4.25", false);
    EXPECT_EQ(shown("A1") + " " + shown("A2") + " " + shown("B2"), "$4.25 $4.25 4.25");

    // Unlike a date or a time, an amount or a thousands separator suggested by a formula outlasts
    // it. A number that it would round away, such as 0.125, or a date brings its own look instead.
    for (const auto &[before, typed, expected] : {std::tuple("=A1*2", "8", "$8.00"),
                                                  {"1,250", "1300", "1,300"},
                                                  {"=C1*2", "1300", "1,300"},
                                                  {"=C1*2", "0.125", "0.125"},
                                                  {"=A1*2", "12/24/2026", "12/24/2026"}}) {
        book.type("C1", "1,250");
        // Emptied first, so that the look left by the case before doesn't mix with the one that is
        // tested.
        book.type("D1", "");
        book.type("D1", before);
        book.type("D1", typed);
        EXPECT_EQ(shown("D1"), expected) << before;
    }
}

TEST(Pasting, APlainNumberOverAnAmountIsOne)
{
    // Pasting values or contents acts like typing over the amounts and keeps their dollar signs.
    // PASTE_ALL brings the formats of the source, so there the plain numbers stay plain.
    for (const auto &[flags, expected] : {std::pair(PASTE_AS_VALUE, "$13 $4.25 x 12/24/2026 $9 9"),
                                          {PASTE_CONTENT, "$13 $4.25 x 12/24/2026 $9 9"},
                                          {PASTE_ALL, "13 4.25 x 12/24/2026 9 9"}}) {
        // The text and the date in column B show what takes no currency, and the empty A6 shows
        // that a 9 without an amount beneath it stays a 9.
        TestBook book("$20 | 13\n$7.50 | 4.25\n$5 | x\n$6 | 12/24/2026\n$8 | 9\n | 9");
        const Range from = {{1, 0}, {1, 5}};
        const OwnedRegion copied(clipboard_copy_range(book.sheet(), &from));
        const PasteTarget prices = {book.sheet(), {{0, 0}, {0, 5}}, flags};
        cmd_paste_copy(book.wbc, &prices, copied.get());
        std::string shown;
        for (const char *place : {"A1", "A2", "A3", "A4", "A5", "A6"})
            shown += (shown.empty() ? "" : " ") + cell_get_rendered_text(book.cell(place));
        EXPECT_EQ(shown, expected);
    }
}

TEST(Pasting, MultipliesAmountsToAmounts)
{
    TestBook book;
    for (const auto &[place, text] :
         {std::pair("A1", "$12.50"), {"A2", "$20"}, {"A3", "$7"}, {"B1", "1.1"}, {"B2", "10%"}})
        book.type(place, text);
    // Reaches down to row 65536, so that nearly all of the target is blank. Those cells have to
    // stay blank and not become 0.
    const PasteTarget amounts = {book.sheet(), {{0, 0}, {0, 65535}}, PASTE_CONTENT | PASTE_OPER_MULTIPLY};
    // The second factor works on the results of the first: $13.75 times 10% is 1.375, shown as
    // $1.38. The percent format of the factor doesn't replace the currency.
    for (const auto &[factor, result] :
         {std::pair(CellPos{1, 0}, "$13.75 $22.00 $7.70"), {{1, 1}, "$1.38 $2.20 $0.77"}}) {
        const Range from = {factor, factor};
        const OwnedRegion copied(clipboard_copy_range(book.sheet(), &from));
        cmd_paste_copy(book.wbc, &amounts, copied.get());
        std::string shown;
        for (const char *place : {"A1", "A2", "A3"})
            shown += (shown.empty() ? "" : " ") + cell_get_rendered_text(book.cell(place));
        EXPECT_EQ(shown, result);
        EXPECT_EQ(book.value("A4") + book.value("A60000"), ""); // not 0
    }
}

TEST(Pasting, WhatWasEmptiedIsAsBlankAsTheRest)
{
    for (const auto &[flags, result] :
         {std::pair(PASTE_CONTENT | PASTE_SKIP_BLANKS, "1 20 3"), {PASTE_CONTENT | PASTE_OPER_MULTIPLY, "10 20 90"}}) {
        TestBook book("10 | 1\n20 | 2\n30 | 3");
        // Leaves B2 emptied rather than never filled. It has to count as blank in both cases: 20
        // is neither overwritten nor multiplied by 0.
        book.type("B2", "");
        const Range from = area("B1:B3");
        const OwnedRegion copied(clipboard_copy_range(book.sheet(), &from));
        const PasteTarget target = {book.sheet(), area("A1:A3"), flags};
        (void)cmd_paste_copy(book.wbc, &target, copied.get());
        EXPECT_EQ(book.value("A1") + " " + book.value("A2") + " " + book.value("A3"), result);
    }
}

TEST(Pasting, SkippedBlanksBringNoLook)
{
    for (const PasteFlags flags : {PASTE_ALL, PASTE_FORMATS}) {
        TestBook book("0.19 | 0.2\n0.07 | \n0.05 | 0.06");
        const Range rates = area("A1:A3"), from = area("B1:B3");
        // Only column A has the percent format. The blank B2 would bring its plain look to A2 and
        // turn 7% into 0.07 if skipping applied to contents alone.
        sheet_style_apply_range(book.sheet(), &rates,
                                mstyle_new_with_format(OwnedFormat(style_format_new_XL("0%", false)).get()));
        const OwnedRegion copied(clipboard_copy_range(book.sheet(), &from));
        const PasteTarget target = {book.sheet(), rates, flags | PASTE_SKIP_BLANKS};
        (void)cmd_paste_copy(book.wbc, &target, copied.get());
        EXPECT_EQ(cell_get_rendered_text(book.cell("A2")), "7%");
        // A3 loses the percent format either way, as B3 is not blank. The value comes along with
        // PASTE_ALL only, hence 0.06 in one case and 0.05 in the other.
        EXPECT_EQ(cell_get_rendered_text(book.cell("A3")), flags == PASTE_ALL ? "0.06" : "0.05");
    }
}

// The target A1:B3 begins with a merged title, and so does the source D1:E3. Adding leaves the
// text "Total" as it is and reaches the four numbers below, for instance 1 + 10 = 11, while a link
// puts a reference to D1 in its place.
TEST(Pasting, AddsAndRefersToMergedCellsAsTheyAre)
{
    const struct {
        const char *from;
        PasteFlags flags;
        const char *result;
    } cases[] = {{"D1", PASTE_CONTENT | PASTE_OPER_ADD, "Total 6 7 8 9"},
                 {"D1:E3", PASTE_ALL | PASTE_OPER_ADD, "Total 11 22 33 44"},
                 {"D1:E3", PASTE_LINK, "5 10 20 30 40"}};
    for (const auto &c : cases) {
        TestBook book("Total | | | 5\n1 | 2 | | 10 | 20\n3 | 4 | | 30 | 40");
        const Range title = area("A1:B1"), other_title = area("D1:E1"), from = area(c.from);
        for (const Range &merged : {title, other_title})
            ASSERT_FALSE(refused(sheet_merge_add(book.sheet(), &merged, true, nullptr)));
        const OwnedRegion copied(clipboard_copy_range(book.sheet(), &from));
        const PasteTarget target = {book.sheet(), area("A1:B3"), c.flags};
        (void)cmd_paste_copy(book.wbc, &target, copied.get());
        // B1 is covered by the merged title. Joined to A1 without a blank, anything that was
        // wrongly put there would show up as "Total5".
        std::string found = book.value("A1") + book.value("B1");
        for (const char *cell : {"A2", "B2", "A3", "B3"})
            found += " " + book.value(cell);
        EXPECT_EQ(found, c.result);
        EXPECT_TRUE(book.wbc->errors.empty());
        // Both merged areas are still there, and the paste has added none.
        EXPECT_EQ(sheet_merge_get_all(book.sheet()).size(), 2u);
    }
}

TEST(Pasting, FormatsTakeNoRuleAway)
{
    TestBook book("4 | 5");
    const Range cell = area("A1"), other = area("B1");
    QdlStyle *style = mstyle_new();
    // The rule asks for a whole number above 3. It is kept in the style together with the formats,
    // which is why a paste of formats could wipe it out.
    mstyle_set_validation(style,
                          validation_new(VALIDATION_STYLE_STOP, VALIDATION_TYPE_AS_INT, VALIDATION_OP_GT, nullptr,
                                         nullptr, qdl_expr_new_constant(value_new_int(3)), nullptr, true, false));
    sheet_apply_style(book.sheet(), &cell, style);
    // The first round pastes a cell without the rule over A1, which has to keep it. The second
    // carries the rule to B1, and relies on A1 still having it after the first.
    for (const auto &[from, to] : {std::pair(other, cell), {cell, other}}) {
        const OwnedRegion copied(clipboard_copy_range(book.sheet(), &from));
        const PasteTarget target = {book.sheet(), to, PASTE_FORMATS};
        (void)cmd_paste_copy(book.wbc, &target, copied.get());
        EXPECT_TRUE(mstyle_get_validation(sheet_style_get(book.sheet(), to.start.col, 0)));
    }
}

// Repeating applies the same copied cells and flags to what is selected now and works with the
// contents found there: 10 and 20 times 2 give 20 and 40, and a skipped blank leaves the 20 in B2
// alone.
TEST(Pasting, IsRepeatedWithTheNextCells)
{
    const struct {
        const char *copied;
        PasteFlags flags;
        const char *next;
    } cases[] = {{"C1", PASTE_CONTENT | PASTE_OPER_MULTIPLY, "20 40"},
                 {"C1:C2", PASTE_CONTENT | PASTE_SKIP_BLANKS, "2 20"},
                 {"C1", PASTE_CONTENT, "2 2"}};
    for (const auto &c : cases) {
        TestBook book("1 | 10 | 2\n5 | 20");
        const Range from = area(c.copied);
        const OwnedRegion copied(clipboard_copy_range(book.sheet(), &from));
        const PasteTarget first = {book.sheet(), area("A1:A2"), c.flags};
        EXPECT_FALSE(refused(cmd_paste_copy(book.wbc, &first, copied.get())));
        select(book, {"B1:B2"});
        command_repeat(book.wbc);
        EXPECT_EQ(book.value("B1") + " " + book.value("B2"), c.next);
    }
}

// Saved and opened again, it is read from its text.
TEST(Pasting, IntoAFormulaGivesTheLookOfItsNewText)
{
    // Adding to a formula changes its text, and the look after the paste has to be the one that
    // this text would give by itself. A look taken from the pasted amount, time or date alone
    // would change on reopening.
    for (const char *added : {"$5", "17:00", "12/24/2026"}) {
        TestBook book("4 | =A1*2");
        book.type("C1", added);
        const Range from = {{2, 0}, {2, 0}};
        const OwnedRegion copied(clipboard_copy_range(book.sheet(), &from));
        const PasteTarget formula = {book.sheet(), {{1, 0}, {1, 0}}, PASTE_CONTENT | PASTE_OPER_ADD};
        cmd_paste_copy(book.wbc, &formula, copied.get());
        const std::string shown = cell_get_rendered_text(book.cell("B1"));
        // Types the text of the new formula into its own cell, which stands in for reading it from
        // a file.
        book.type("B1", book.entered("B1").c_str());
        EXPECT_EQ(cell_get_rendered_text(book.cell("B1")), shown) << added;
    }
}

TEST(Typing, AFullSecondAmongTimesWithTenthsIsNoHour)
{
    TestBook book("11:45.3 | 10:30\n12:20.8 | 10:45");
    // Among times with tenths, 12:02 means 12 minutes and 2 seconds. With 9:59 below it that makes
    // 722 + 599 = 1321 seconds; read as hours, the sum would be sixty times as much.
    book.type("A2", "12:02"); // over another one, and below them
    book.type("A3", "9:59");
    book.type("A4", "=SUM(A2:A3)*86400");
    workbook_recalc(book.wb);
    EXPECT_EQ(book.value("A4"), "1321");
    // Column B holds hours and minutes, so the same text is 722 minutes out of the 1440 of a day.
    book.type("B2", "12:02");
    EXPECT_EQ(cell_get_rendered_text(book.cell("B2")), "12:02");
    EXPECT_DOUBLE_EQ(value_get_as_float(book.cell("B2")->value), 722. / 1440);
    // Typing into several cells at once follows the same reading, here with A2 as the edit
    // position. 75:00 is then 75 minutes, and the hour has to appear in what is shown.
    select(book, {{0, 0}, {0, 1}}, {0, 1});
    cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "9:59", false);
    EXPECT_DOUBLE_EQ(value_get_as_float(book.cell("A1")->value), 599. / 86400);
    cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "75:00", false);
    EXPECT_EQ(std::string(cell_get_rendered_text(book.cell("A1"))), "1:15:00.0");

    book.type("A5", "59:48.2"); // but an hour is always seen
    book.type("A6", "59:50.1");
    book.type("A7", "65:00");
    EXPECT_EQ(std::string(cell_get_rendered_text(book.cell("A7"))), "1:05:00.0");
    book.type("A8", "1:02:10.5");
    book.type("A9", "58:30");
    EXPECT_EQ(std::string(cell_get_rendered_text(book.cell("A9"))), "58:30.0");
    book.type("C1", "45:12.5"); // a form: how long it took, and when it began
    // One time with tenths above is not enough to make a column of them, so 8:15 stays a time of
    // day. A3 had two above it.
    book.type("C2", "8:15");
    EXPECT_EQ(std::string(cell_get_rendered_text(book.cell("C2"))), "8:15");
}

// A sign in front makes a formula only if something behind it can be looked up. "+Helm" stays a
// remark, but "+A1*Rte" reads a real cell, so its unknown name is an error worth showing.
TEST(Typing, BehindASignOnlyNamesThatExistAreCalculated)
{
    TestBook book("3");
    for (const char *remark : {"-B2B", "+Helm", "-none"}) {
        book.type("B1", remark);
        EXPECT_EQ(book.value("B1"), remark);
    }
    book.type("B1", "-A1");
    EXPECT_EQ(book.value("B1"), "-3");
    book.type("B1", "+A1*Rte");
    EXPECT_EQ(book.value("B1"), "#NAME?");
}

TEST(Typing, ACurrencyBesideAYearIsAHeading)
{
    const SessionIn germany("de_DE");
    // Taken from the clock, since only a number that can pass for the present year is in doubt.
    const std::string year = std::to_string(present_year());
    // A1 holds a text, which makes the row beside it look like one of headings. B1 therefore stays
    // text, while the same entry in B3 stands below an amount and becomes a number.
    TestBook book("[Sheet]\nItem");
    book.type("B1", ("EUR " + year).c_str());
    book.type("B2", "EUR 950");
    book.type("B3", ("EUR " + year).c_str()); // a rent
    book.type("C1", "EUR1");                  // a pallet
    EXPECT_EQ(book.value("B1"), "EUR " + year);
    EXPECT_EQ(book.value("B3"), year);
    EXPECT_EQ(book.value("C1"), "EUR1");
}

// A list in minutes has grown by a row, or is corrected: nobody would see that one of its times is in hours.
TEST(Typing, ATimeAmongMinutesIsInMinutes)
{
    TestBook book;
    cell_set_format(sheet_cell_fetch(book.sheet(), 0, 0), "mm:ss");
    cell_set_format(sheet_cell_fetch(book.sheet(), 0, 1), "mm:ss");
    for (const auto &[place, typed] : {std::pair("A1", "10:00"), {"A2", "45:30"}, {"A3", "49:05"}, {"B1", "=A1"}})
        book.type(place, typed);
    // B1 needs the result and the look of its formula before it is typed over, because the minutes
    // format it is read by comes from A1.
    workbook_recalc(book.wb);
    book.type("B1", "49:05");
    // Corrects A1 and A2 in one go, so that the selection is tested as well as the single cells.
    select(book, {{0, 0}, {0, 1}}, {0, 1});
    cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "49:05", false);
    // 49 * 60 + 5 = 2945 seconds of a day. Read as hours, the value would be above 2.
    for (const char *place : {"A1", "A2", "A3", "B1"})
        EXPECT_DOUBLE_EQ(value_get_as_float(book.cell(place)->value), 2945. / 86400) << place;
}

TEST(Typing, AFractionOverAnotherOneIsNoDay)
{
    TestBook book("1 1/2");
    // Over a fraction, "3/4" is a number and not a date in March, and "10/16" is kept in its
    // lowest terms as 5/8. "007" and "1/2%" are no fractions and stay as they were typed.
    for (const auto &[typed, value, entered] : {std::tuple("3/4", "0.75", "3/4"),
                                                {"13/16", "0.8125", "13/16"},
                                                {"10/16", "0.625", "5/8"},
                                                {"007", "007", "007"},
                                                {"1/2%", "1/2%", "1/2%"},
                                                {"1.5", "1.5", "1.5"}}) {
        book.type("A1", typed);
        EXPECT_EQ(book.value("A1") + " " + book.entered("A1"), std::string(value) + " " + entered);
        // Brings back the 1 1/2, so that each entry is typed over a fraction and not over the
        // entry before it.
        command_undo(book.wbc);
    }
    // A denominator like 28 is not taken for a fraction even over one, and A2 has nothing beneath
    // it that would speak against a date.
    for (const auto &[place, typed] :
         {std::pair("A1", "12/28"), {"A2", "3/4"}}) { // not 3/7; and another entry of a form
        book.type(place, typed);
        EXPECT_TRUE(style_format_is_date(book.cell(place)->value->fmt)) << typed;
    }
}

// Else the mail would go to whom the cell named before.
TEST(Typing, AnAddressOverAnotherOneTakesItsLinkAlong)
{
    // A link follows the typed text only if the old text was its address or the cell was empty,
    // and only if the new text is an address too. "Ruth" is a label, so her link stays. Of a mail
    // address, the part from the question mark on is kept, and an apostrophe is compared decoded
    // and stored as %27.
    struct {
        GType type;
        const char *target, *text, *typed, *expected;
    } const cases[] = {
        {qdl_hlink_email_get_type(), "mailto:ruth@hall.org?subject=a", "ruth@hall.org", "tom@hall.org",
         "mailto:tom@hall.org?subject=a"},
        {qdl_hlink_email_get_type(), "mailto:ruth@hall.org", "Ruth", "tom@hall.org", "mailto:ruth@hall.org"},
        {qdl_hlink_email_get_type(), "mailto:o%27neill@hall.org", "o'neill@hall.org", "d'arcy@hall.org",
         "mailto:d%27arcy@hall.org"},
        {qdl_hlink_email_get_type(), "mailto:ruth@hall.org", "ruth@hall.org", "Ruth H. Hall", "mailto:ruth@hall.org"},
        {qdl_hlink_email_get_type(), "mailto:ruth@hall.org", "", "tom@hall.org", "mailto:tom@hall.org"},
        {qdl_hlink_url_get_type(), "http://hall.org", "hall.org", "https://hill.org", "https://hill.org"},
        {qdl_hlink_url_get_type(), "http://hall.org/a.pdf", "http://hall.org/a.pdf", "Menu.pdf",
         "http://hall.org/a.pdf"},
        {qdl_hlink_cur_wb_get_type(), "B.1", "B.1", "B.2", "B.1"},
    };
    for (const auto &[type, target, text, typed, expected] : cases) {
        TestBook book(text);
        auto *link = static_cast<QdlHLink *>(g_object_new(type, nullptr));
        qdl_hlink_set_target(link, target);
        QdlStyle *style = mstyle_new();
        mstyle_set_hlink(style, link);
        // All zeros, which is the cell A1.
        const Range a1 = {};
        sheet_apply_style(book.sheet(), &a1, style);
        book.type("A1", typed);
        EXPECT_STREQ(qdl_hlink_get_target(sheet_hlink_find(book.sheet(), &a1.start)), expected) << typed;
        // One undo has to bring back the link together with the text, since both were changed by
        // the same entry.
        command_undo(book.wbc);
        EXPECT_STREQ(qdl_hlink_get_target(sheet_hlink_find(book.sheet(), &a1.start)), target) << typed;
    }
}

TEST(Typing, IsRefusedInAPartOfAnArrayFormula)
{
    TestBook book("1\n2");
    // This selection stays in force to the end of the test. It covers the whole array B1:B2, which
    // is why the last entry is accepted, while the one into B2 alone is refused.
    select(book, {{1, 0}, {1, 1}}, {1, 0});
    cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "=A1:A2*2", true);
    EXPECT_EQ(book.value("B2"), "4");
    book.type("B2", "5");
    EXPECT_EQ(book.wbc->errors.size(), 1u);
    EXPECT_EQ(book.value("B2"), "4");
    // All of it can be replaced.
    cmd_area_set_text(book.wbc, wb_control_cur_sheet_view(book.wbc), "5", false);
    EXPECT_EQ(book.value("B2"), "5");
}

// Copies or cuts through the clipboard of the application and pastes in one step. The result is
// the first message of the paste, or an empty string if there was none. Errors are cleared after
// the copying so that only the paste is judged.
static std::string paste(TestBook &book, bool is_cut, const Range &from, const Range &to, PasteFlags flags = PASTE_ALL)
{
    qdl_app_clipboard_cut_copy(book.wbc, is_cut, wb_control_cur_sheet_view(book.wbc), &from, false);
    const PasteTarget pt = {book.sheet(), to, flags};
    book.wbc->errors.clear();
    cmd_paste(book.wbc, &pt);
    return book.wbc->errors.empty() ? "" : book.wbc->errors.front();
}

TEST(Links, BelongToTheTextAndNotToItsLook)
{
    TestBook book("ann@x.org\nbob@y.org");
    // Holds the reference that g_object_new returns until the end of the test, as the link is
    // given to the sheet by its plain pointer.
    const Ref link(static_cast<QdlHLink *>(g_object_new(qdl_hlink_email_get_type(), nullptr)));
    qdl_hlink_set_target(link.get(), "mailto:ann@x.org");
    const Range a1 = {};
    sheet_hlink_set(book.sheet(), a1, link.get());
    const auto target = [&](int col, int row) {
        const CellPos pos = {col, row};
        const QdlHLink *found = sheet_hlink_find(book.sheet(), &pos);
        return std::string(found ? qdl_hlink_get_target(found) : "");
    };
    cmd_insert_rows(book.wbc, book.sheet(), 1, 2);
    cmd_insert_cols(book.wbc, book.sheet(), 1, 1);
    // The targets are joined, so a link that had spread to one of the new cells would make the
    // text longer. New rows and columns copy the look of their neighbours, but the link must stay
    // with its text in A1.
    EXPECT_EQ(target(0, 0) + target(0, 1) + target(0, 2) + target(1, 0), "mailto:ann@x.org");
    command_undo(book.wbc);
    command_undo(book.wbc);
    // A paste of formats leaves the text of A2 alone, so the link of another address must not come
    // with it.
    EXPECT_EQ(paste(book, false, a1, {{0, 1}, {0, 1}}, PASTE_FORMATS), "");
    EXPECT_EQ(target(0, 1), "");
    command_undo(book.wbc);
    // The replacement changes the address in the text, and the link has to follow. This is an
    // assertion that stops the test, because the undo after it would otherwise take back some
    // other step.
    ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request("x.org", "z.org"))));
    EXPECT_EQ(target(0, 0), "mailto:ann@z.org");
    command_undo(book.wbc);
    ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request("ann@x.org", "https://x.org"))));
    command_undo(book.wbc);
    EXPECT_EQ(target(0, 0) + target(0, 1), "mailto:ann@x.org");
    // Replacing the whole text by nothing empties the cell and ends its link, just as clearing the
    // values does further on.
    ASSERT_FALSE(refused(cmd_search_replace(book.wbc, book.sheet(), request("ann@x.org", ""))));
    EXPECT_EQ(target(0, 0), "");
    command_undo(book.wbc);
    ASSERT_FALSE(refused(cmd_clear(book.wbc, book.sheet(), {a1}, CLEAR_VALUES)));
    EXPECT_EQ(target(0, 0), "");
    command_undo(book.wbc);
    EXPECT_EQ(target(0, 0), "mailto:ann@x.org");
    (void)cmd_merge_cells(book.wbc, book.sheet(), {{{0, 0}, {1, 0}}}, false);
    book.type("A1", "tom@x.org");
    // B1 is covered by the merged A1. It has to answer with the new link too, or a part of the
    // merged cell would still lead to the old address.
    EXPECT_EQ(target(1, 0), "mailto:tom@x.org");
}

// Also when an older step is undone, or cells beside them move.
TEST(Pasting, ACutTakesItsCellsFromWhereTheyAre)
{
    TestBook book("1\n2\n3");
    const Range a3 = {{0, 2}, {0, 2}}, a4 = {{0, 3}, {0, 3}}, c1 = {{2, 0}, {2, 0}};
    (void)cmd_insert_rows(book.wbc, book.sheet(), 0, 1);
    // What is cut here is the 3, which stands in A4 because of the row inserted above it.
    qdl_app_clipboard_cut_copy(book.wbc, true, wb_control_cur_sheet_view(book.wbc), &a4, true);
    command_undo(book.wbc);
    ASSERT_TRUE(qdl_app_clipboard_area_get());
    // Undoing that insertion moves the 3 back to A3. The area of the clipboard and the border
    // drawn around it have to follow, or the paste would take an empty cell.
    EXPECT_EQ(*qdl_app_clipboard_area_get(), a3);
    EXPECT_EQ(wb_control_cur_sheet_view(book.wbc)->ants, std::vector{a3});
    (void)cmd_shift_cols(book.wbc, book.sheet(), 0, 0, 1, 1);
    const PasteTarget pt = {book.sheet(), c1, PASTE_ALL};
    cmd_paste(book.wbc, &pt);
    EXPECT_EQ(book.value("C1") + book.value("A3") + book.value("A4"), "32");
    EXPECT_TRUE(qdl_app_clipboard_is_empty());

    // If both columns of A3:B3 move down, the cut moves with them. If only A does, its cells no
    // longer form one range, and the cut ends.
    for (const int last_col : {1, 0}) { // all of what was cut, or a part of it
        const Range a3_b3 = {{0, 2}, {1, 2}};
        qdl_app_clipboard_cut_copy(book.wbc, true, wb_control_cur_sheet_view(book.wbc), &a3_b3, true);
        (void)cmd_shift_cols(book.wbc, book.sheet(), 0, last_col, 1, 1);
        EXPECT_EQ(qdl_app_clipboard_is_cut(), last_col == 1);
    }
}

TEST(Pasting, ACopyEndsWhenOtherRowsComeAmongItsOwn)
{
    TestBook book("1\n2\n3\n=sum(A1:A3)");
    const Range rows = {{0, 0}, {SHEET_MAX_COLS - 1, 2}};
    qdl_app_clipboard_cut_copy(book.wbc, false, wb_control_cur_sheet_view(book.wbc), &rows, true);
    (void)cmd_insert_rows(book.wbc, book.sheet(), 2, 3);
    EXPECT_TRUE(qdl_app_clipboard_is_empty()) << "six rows would cover the last one and the total";
    command_undo(book.wbc);
    EXPECT_FALSE(qdl_app_clipboard_is_empty());
}

TEST(Pasting, LeavesAwayTheBorderThatEscapeHasTakenFromWhatWasCopied)
{
    TestBook book("1\n2");
    const Range a2 = {{0, 1}, {0, 1}};
    SheetView *view = wb_control_cur_sheet_view(book.wbc);
    qdl_app_clipboard_cut_copy(book.wbc, false, view, &a2, true);
    // Takes the border away. The insertion and its undo both move the copied area, and neither of
    // them may draw the border anew.
    qdl_app_clipboard_unant();
    (void)cmd_insert_rows(book.wbc, book.sheet(), 0, 1);
    command_undo(book.wbc);
    EXPECT_TRUE(view->ants.empty());
}

TEST(Pasting, SaysWhyItCannot)
{
    const Range ten = {{0, 0}, {9, 0}}, iq1 = {{250, 0}, {250, 0}}, e5 = {{4, 4}, {4, 4}}, e5_g7 = {{4, 4}, {6, 6}};
    TestBook book("1 | 2\n3 | 4");
    // IQ is column 250 counted from 0, and ten columns from there would end at 259, beyond the
    // last one, IV at 255.
    EXPECT_EQ(paste(book, false, ten, iq1), "Pasting into IQ1 would reach beyond the sheet.");
    // Cut cells are moved and can't be repeated to fill a larger area, so the target has to be a
    // single cell or have the same size.
    EXPECT_EQ(paste(book, true, a1_b2, e5_g7), "The selection has another shape (3Rx3C) than what was cut (2Rx2C).\n\n"
                                               "Try selecting a single cell or an area of the same shape and size.");
    // A paste that was refused must not use up the cut, so that a better target can be chosen.
    EXPECT_TRUE(qdl_app_clipboard_is_cut());
    EXPECT_TRUE(book.wb->undo_commands.empty());
    EXPECT_EQ(paste(book, true, a1_b2, a1_b2), ""); // nothing to move
    EXPECT_TRUE(qdl_app_clipboard_is_cut());

    // A single cell stands for the upper left corner, so the 4 of B2 arrives in F6. This time the
    // move succeeds, and the cut is spent.
    EXPECT_EQ(paste(book, true, a1_b2, e5), "");
    EXPECT_EQ(book.value("F6") + book.value("A1"), "4");
    EXPECT_TRUE(qdl_app_clipboard_is_empty());
}

TEST(Moving, OntoAPartOfItselfIsUndoneForThoseWhoReadTheRest)
{
    TestBook book("1 | 1\n2 | 2\n3 | 3\n\n | 100 | 200\n=SUM(B5:C5)");
    const std::string before = snapshot(book.wb);
    // The block lands on B3:C5 and so overlaps itself in B3. It also covers the 100 and 200 that
    // A6 adds up, and undo has to restore both of them, the formula and the cells that were in the
    // overlap.
    const QdlExprRelocateInfo move = {.origin = area("A1:B3"),
                                      .origin_sheet = book.sheet(),
                                      .target_sheet = book.sheet(),
                                      .col_offset = 1,
                                      .row_offset = 2};
    EXPECT_FALSE(refused(cmd_paste_cut(book.wbc, &move, true, nullptr)));
    command_undo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), before);
}

// The sheet from which the cells came may be gone by the time of the undo.
TEST(Moving, OutlivesTheOtherWorkbook)
{
    const ScratchFolder folder;
    TestBook target("old | =A1");
    const std::string before = snapshot(target.wb);
    {
        TestBook source("5 | =A1*2");
        const CellPos a1 = {0, 0};
        cell_set_comment(source.sheet(), &a1, "Ann", "moves along");
        const Range table = {{0, 0}, {1, 0}};
        qdl_filter_new(source.sheet(), &table);
        // Ties the source to a file, which is the only place where its cells can be found once the
        // workbook is closed.
        source.keep_in(folder.write("source", "has the cells"));
        const QdlExprRelocateInfo info = {
            .origin = table, .origin_sheet = source.sheet(), .target_sheet = target.sheet()};
        EXPECT_FALSE(refused(cmd_paste_cut(target.wbc, &info, true, nullptr)));
        EXPECT_EQ(source.cell("A1"), nullptr);
    }
    const std::string after = snapshot(target.wb);
    // Runs twice, because the second undo follows a redo that was itself made without the source.
    for (int round = 0; round < 2; ++round) {
        command_undo(target.wbc);
        EXPECT_EQ(snapshot(target.wb), before);
        command_redo(target.wbc);
        EXPECT_EQ(snapshot(target.wb), after);
    }
    EXPECT_EQ(target.value("B1"), "10");
    // From now on the file no longer holds what was moved. An undo would remove the cells from the
    // target with no other place left for them, so it is refused and the target stays as it is.
    folder.write("source", "was saved without them");
    command_undo(target.wbc);
    EXPECT_EQ(snapshot(target.wb), after);
    EXPECT_THAT(target.wbc->errors.back(), testing::HasSubstr("They would be lost."));
}

TEST(Clipboard, FollowsItsCells)
{
    TestBook book;
    const auto area = [] {
        const Range *range = qdl_app_clipboard_area_get();
        return std::string(range ? range_name(range) : "empty");
    };
    // The column counts from 0, so copy(2) takes C1. A new copy replaces the one before it.
    const auto copy = [&](int col) {
        const Range range = {{col, 0}, {col, 0}};
        qdl_app_clipboard_cut_copy(book.wbc, false, wb_control_cur_sheet_view(book.wbc), &range, true);
    };
    copy(2);
    cmd_insert_cols(book.wbc, book.sheet(), 1, 2);
    EXPECT_EQ(area(), "E1");
    command_undo(book.wbc);
    EXPECT_EQ(area(), "C1");
    // Deletes B to D and the copied C1 with them, so there is nothing left to paste until the undo
    // brings the cell back.
    cmd_delete_cols(book.wbc, book.sheet(), 1, 3);
    EXPECT_EQ(area(), "empty");
    command_undo(book.wbc);
    EXPECT_EQ(area(), "C1");
    // Deletes the columns again, so that the next copy is made while they are missing. H1 then has
    // to move three to the right, to K1, when they return.
    command_redo(book.wbc);
    copy(7);
    command_undo(book.wbc);
    EXPECT_EQ(area(), "K1");
}

TEST(Pasting, KnowsMergedCells)
{
    TestBook book("5 | 6\n7 | 8");
    const Range merged = {{4, 4}, {5, 4}}, one = {{0, 0}, {0, 0}};
    sheet_merge_add(book.sheet(), &merged, false, nullptr);
    // A single copied cell fills the merged area as one cell: the value goes to E5, the covered F5
    // gets no cell at all, and the area stays merged.
    paste(book, false, one, merged);
    EXPECT_EQ(book.value("E5"), "5");
    EXPECT_EQ(book.cell("F5"), nullptr);
    EXPECT_EQ(sheet_merge_get_all(book.sheet()).size(), 1u);
    paste(book, false, a1_b2, merged); // the target grows to the copied size
    EXPECT_EQ(book.value("E5") + book.value("F5") + book.value("E6") + book.value("F6"), "5678");
    // Four values need four cells, so the merged area had to give way to the second paste.
    EXPECT_TRUE(sheet_merge_get_all(book.sheet()).empty());
}

TEST(Pasting, LeavesTheButtonsOfFiltersBehind)
{
    TestBook book("a | b\n1 | 2");
    qdl_filter_new(book.sheet(), &a1_b2);
    // The filter has added its buttons as objects of the sheet. Copies of them beside D1 would
    // belong to no filter, so the number has to stay the same.
    const size_t buttons = book.sheet()->sheet_objects.size();
    paste(book, false, a1_b2, {{3, 0}, {3, 0}});
    EXPECT_EQ(book.value("E2"), "2");
    EXPECT_EQ(book.sheet()->sheet_objects.size(), buttons);
}

TEST(Shifting, MovesCellsAsideAndSavesThoseThatFallOff)
{
    TestBook book("\n1 | 2 | 3\n");
    book.type("IV2", "last");
    QdlStyle *bold = mstyle_new();
    mstyle_set_font_bold(bold, true);
    const Range b2 = {{1, 1}, {1, 1}};
    sheet_apply_style(book.sheet(), &b2, bold);
    const std::string before = snapshot(book.wb);
    // Moves rows 2 to 4 to the right by three from column C on. The 3 goes from C2 to F2, and the
    // text in IV2 falls off the sheet, from where undo has to bring it back.
    cmd_shift_rows(book.wbc, book.sheet(), 2, 1, 3, 3);
    // The cells that come in at C2 to E2 look like their left neighbour B2, while F2 keeps the
    // look that it brought from C2.
    for (const auto &[col, looks_like_b] : {std::pair{2, true}, {4, true}, {5, false}})
        EXPECT_EQ(mstyle_get_font_bold(sheet_style_get(book.sheet(), col, 1)), looks_like_b);
    EXPECT_EQ(book.value("F2") + book.value("B2") + book.value("IV2"), "32");
    EXPECT_EQ(book.wb->undo_commands.front()->descriptor, "Shift rows 2:4");
    command_undo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), before);
}

// Having nothing to do ends in two ways, but never in a message or in a step to undo. A copy from
// above the first row and a fill that ends where its base does count as done, while the others are
// refused silently.
TEST(Filling, WithNothingToDoMakesNoCommand)
{
    TestBook book("1 | 2");
    select(book, {{0, 0}, {0, 0}}, {0, 0});
    EXPECT_FALSE(refused(cmd_copyrel(book.wbc, 0, -1, "Copy down")));
    EXPECT_FALSE(refused(cmd_autofill(book.wbc, book.sheet(), false, 0, 0, 2, 1, 1, 0, false)));
    EXPECT_TRUE(refused(cmd_merge_cells(book.wbc, book.sheet(), {{{0, 0}, {0, 0}}}, false)));
    EXPECT_TRUE(refused(cmd_unmerge_cells(book.wbc, book.sheet(), {a1_b2})));
    EXPECT_TRUE(refused(cmd_shift_rows(book.wbc, book.sheet(), SHEET_MAX_COLS - 1, 0, 0, 1)));
    EXPECT_TRUE(book.wb->undo_commands.empty());
    EXPECT_TRUE(book.wbc->errors.empty());
}

// As typed ones do. The way back leaves the column as it was.
TEST(Columns, GetRoomForNumbersThatArrive)
{
    const Range b1 = {{1, 0}, {1, 0}}, c1 = {{2, 0}, {2, 0}};
    struct {
        // Each way brings a long date into C1, whose column is too narrow for it. The last one
        // makes two commands, typing and formatting, so the undo runs until the list is empty.
        const char *what;
        std::function<void(TestBook &)> arrive;
    } const cases[] = {
        {"series", [](TestBook &book) { cmd_autofill(book.wbc, book.sheet(), false, 1, 0, 1, 1, 2, 0, false); }},
        {"neighbour", [](TestBook &book) { cmd_copyrel(book.wbc, -1, 0, "Copy right"); }},
        {"copy", [&](TestBook &book) { paste(book, false, b1, c1); }},
        {"move", [&](TestBook &book) { paste(book, true, b1, c1); }},
        {"format",
         [](TestBook &book) {
             book.type("C1", "46380");
             QdlStyle *style = mstyle_new();
             mstyle_set_format_text(style, "dddd, mmmm d, yyyy");
             cmd_selection_format(book.wbc, style, nullptr, nullptr);
         }},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        TestBook book(" | 12/24/2026");
        select(book, c1, c1.start);
        const std::string before = snapshot(book.wb);
        // The width that C has before anything arrives. The snapshot is taken as early, to be
        // compared with the sheet after the undo.
        const int width = sheet_col_get_info(book.sheet(), 2)->size_pixels;
        c.arrive(book);
        EXPECT_GT(sheet_col_get_info(book.sheet(), 2)->size_pixels, width);
        while (!book.wb->undo_commands.empty())
            command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before);
    }
}

// A person's sizes come along, and fitted ones make room. What a person has sized where they arrive gives way to the former alone.
TEST(Columns, BringTheirWidthsWhenTheyArriveWhole)
{
    const Range a_c = {{0, 0}, {2, SHEET_MAX_ROWS - 1}}, few = {{0, 0}, {2, 3}},
                rows = {{0, 0}, {SHEET_MAX_COLS - 1, 1}};
    const Range e1 = {{4, 0}, {4, 0}}, e_j = {{4, 0}, {9, SHEET_MAX_ROWS - 1}}, a5 = {{0, 4}, {0, 4}};
    const struct {
        const char *what;
        bool is_cut;
        Range from, to;
        PasteFlags flags;
        // With "copy", E takes the 150 a person has set for A, and F widens to the fitted 90 of B.
        // C has no width of its own, so the 40 set for G stays. "tiles" fills six columns with
        // three, which repeats 150 and 90 in H and I.
        std::vector<int> widths; // from E on
        int height;              // of row 5
    } cases[] = {
        {"copy", false, a_c, e1, PASTE_ALL, {150, 90, 40, 64, 64, 64}, 17},
        {"move", true, a_c, e1, PASTE_ALL, {150, 90, 40, 64, 64, 64}, 17},
        {"tiles", false, a_c, e_j, PASTE_ALL, {150, 90, 40, 150, 90, 64}, 17},
        {"values", false, a_c, e1, PASTE_AS_VALUE, {64, 64, 40, 64, 64, 64}, 17},
        {"a part", false, few, e1, PASTE_ALL, {64, 64, 40, 64, 64, 64}, 17},
        {"rows", false, rows, a5, PASTE_ALL, {64, 64, 40, 64, 64, 64}, 50},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        TestBook book("a | b | c");
        Sheet *sheet = book.sheet();
        sheet_col_set_default_size_pixels(sheet, 64);
        sheet_row_set_default_size_pixels(sheet, 17);
        // The last argument tells a width that a person has set from one that was fitted to the
        // contents. A is of the first kind and B of the second.
        sheet_col_set_size_pixels(sheet, 0, 150, true);
        sheet_col_set_size_pixels(sheet, 1, 90, false);
        sheet_col_set_size_pixels(sheet, 6, 40, true);
        sheet_row_set_size_pixels(sheet, 0, 50, true);
        const std::string before = snapshot(book.wb);
        EXPECT_EQ(paste(book, c.is_cut, c.from, c.to, c.flags), "");
        const std::string after = snapshot(book.wb);
        for (int i = 0; i < 6; ++i)
            EXPECT_EQ(sheet_col_get_info(sheet, 4 + i)->size_pixels, c.widths[size_t(i)]) << i;
        EXPECT_EQ(sheet_row_get_info(sheet, 4)->size_pixels, c.height);
        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before);
        command_redo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), after);
    }
}

// Each direction fills what the base leaves free, and selects the base again when it is undone.
TEST(Filling, GoesInFourDirections)
{
    // With inverse, the start is the far end of the area, and the base lies at its other end: "up"
    // names C1 to C4 with C3:C4 as the base. The series 1, 2 runs backwards there through 0 to -1,
    // whereas a single 1 counts up to the left as well, through 2 to 3.
    struct {
        const char *what;
        int col, row, w, h, end_col, end_row;
        bool inverse;
        const char *descriptor, *place, *value;
    } const cases[] = {
        {"down", 2, 2, 1, 2, 2, 5, false, "Autofilling C5:C6", "C6", "4"},
        {"right", 2, 2, 1, 1, 4, 2, false, "Autofilling D3:E3", "E3", "3"},
        {"up", 2, 0, 1, 2, 2, 3, true, "Autofilling C1:C2", "C1", "-1"},
        {"left", 0, 2, 1, 1, 2, 2, true, "Autofilling A3:B3", "A3", "3"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        TestBook book("\n\n | | 1\n | | 2");
        const std::string before = snapshot(book.wb);
        EXPECT_FALSE(refused(
            cmd_autofill(book.wbc, book.sheet(), true, c.col, c.row, c.w, c.h, c.end_col, c.end_row, c.inverse)));
        EXPECT_EQ(book.wb->undo_commands.front()->descriptor, c.descriptor);
        EXPECT_EQ(book.value(c.place), c.value);
        command_undo(book.wbc);
        EXPECT_EQ(snapshot(book.wb), before);
        // C3 belongs to the base in each of the four cases, so one position serves to check them
        // all.
        EXPECT_TRUE(sv_is_pos_selected(wb_control_cur_sheet_view(book.wbc), 2, 2));
    }
}

TEST(Filling, RepeatedOnALargerBaseSavesAllThatItFills)
{
    TestBook book("1 | 2 | 3\n4 | 5 | 6 | old | text\n7 | 8 | 9 | more | text");
    // Fills D1:F1 from a base of one row. Repeated on A1:C3, the command fills D1:F3 and
    // overwrites the texts in rows 2 and 3, which were outside its first target and have to be
    // saved anew.
    EXPECT_FALSE(refused(cmd_autofill(book.wbc, book.sheet(), true, 0, 0, 3, 1, 5, 0, false)));
    const std::string before = snapshot(book.wb);
    select(book, {{0, 0}, {2, 2}}, {0, 0});
    command_repeat(book.wbc);
    EXPECT_EQ(book.value("F3"), "12");
    command_undo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), before);
}

TEST(Selecting, FindsReadersAndInputs)
{
    TestBook book("[Data]\n1 | =A1 | =A1\n2 | =A1 | =A1\n | | | =SUM(A1:A3)+Other!A1+E5\n[Other]\n=Data!A1");
    SheetView *sv = wb_control_cur_sheet_view(book.wbc);
    select(book, {{0, 0}, {0, 0}}, {0, 0});
    // The four formulas that touch each other are selected as one range, and D3 is found through
    // the sum that contains A1. The reader on the other sheet is left out, as a selection belongs
    // to one sheet.
    sv_select_cur_depends(sv);
    EXPECT_EQ(selection_to_string(sv, false), "$B$1:$C$2,$D$3");
    select(book, {{3, 2}, {3, 2}}, {3, 2});
    sv_select_cur_inputs(sv);
    // D3 reads A1:A3, E5 and a cell of the other sheet, which can't be selected here, so two
    // selections remain.
    EXPECT_EQ(sv->selections.size(), 2u);
    EXPECT_TRUE(sv_is_pos_selected(sv, 0, 2) && sv_is_pos_selected(sv, 4, 4));
}
