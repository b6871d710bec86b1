// Sheets that come, go, and get other names and places.

#include "core/command/cmd_filter_rows.h"
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_sheet.h"
#include "core/command/cmd_workbook.h"
#include "core/command/command.h"
#include "core/command/name_box.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/rows_seen.h"
#include "core/style/hyperlink.h"
#include "core/workbook/workbook.h"
#include "support/command_input.h"

#include <gtest/gtest.h>

// Puts sheet changes and name box entries through the command layer, then checks what formulas,
// names, filters and views hold after the change, its undo and its redo. A TestBook is built from
// text in which [Name] starts a sheet, a line is a row and | parts the columns; commands then go
// through its wbc. Workbooks keep separate undo and redo lists, so a test with two books has to
// step the right one. Results are compared as text: value gives what a cell shows, entered its
// formula.
TEST(ReorganizeSheets, ChangesSeveralThingsAtOnce)
{
    // D!A1 is 21 at first: A1 reads 7 from C, B is empty, so the sum over A to C is 14, and A!A1
    // adds 7 again.
    TestBook book("[A]\n=C!A1\n[B]\n[C]\n7\n[D]\n=SUM(A:C!A1)+A!A1");
    const auto names = [&] {
        std::string text;
        for (const Sheet *sheet : book.wb->sheets)
            text += sheet->name_unquoted;
        return text;
    };
    SheetReorganisation change;
    // Places count in the order before the change, so 2 still means C although A goes in the same
    // command. Place -1 brings in a new sheet, and B and D, which are not listed, stay as they
    // are: ABCD becomes B, X, D, N.
    change.sheets.push_back({.place = 0, .is_deleted = true});
    change.sheets.push_back({.place = 2, .name = "X"});
    change.sheets.push_back({.place = -1, .name = "N"});
    cmd_reorganize_sheets(book.wbc, std::move(change));
    EXPECT_EQ(book.wb->undo_commands.front()->descriptor, "Reorganizing Sheets");
    // The second round undoes a change that was itself redone, so redo must leave behind all that
    // undo needs.
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(names(), "BXDN");
        EXPECT_EQ(book.value("D!A1"), "#REF!");
        command_undo(book.wbc);
        EXPECT_EQ(names(), "ABCD");
        EXPECT_EQ(book.value("D!A1"), "21");
        EXPECT_EQ(wb_control_cur_sheet(book.wbc), book.sheet("A")); // where it was deleted
        command_redo(book.wbc);
    }
}

TEST(ReorganizeSheets, NumbersNewSheetsAndGoesBackFromThem)
{
    TestBook book("[Sheet1]\n[Sheet2]\n[Sheet3]");
    SheetReorganisation change;
    // No name is given, so the command has to find one: after Sheet1 to Sheet3 it is Sheet4.
    change.sheets.push_back({.place = -1});
    cmd_reorganize_sheets(book.wbc, std::move(change));
    EXPECT_EQ(book.wb->sheets.back()->name_unquoted, "Sheet4");
    command_undo(book.wbc);
    EXPECT_EQ(wb_control_cur_sheet(book.wbc), book.sheet("Sheet1"));
    // The sheet in view differs from the one that is cloned. Undo must lead back to Sheet3, where
    // the user was, and not to the source of the copy.
    wb_view_sheet_focus(book.wbv, book.sheet("Sheet3"));
    cmd_clone_sheet(book.wbc, book.sheet("Sheet1"));
    command_undo(book.wbc);
    EXPECT_EQ(wb_control_cur_sheet(book.wbc), book.sheet("Sheet3"));
}

// Formulas of other workbooks, what charts show, and what may be typed.
TEST(ReorganizeSheets, GivesBackWhatReadTheSheetFromOutside)
{
    TestBook book("[A]\n5\n[B]"), reader;
    static const DependentClass chart_data = {[](Dependent *) {}, nullptr, nullptr};
    // Static, so that the class is registered once per process even when the test is repeated.
    static const int type = dependent_type_register(&chart_data);
    Dependent chart = {};
    chart.flags = DependentFlags(type);
    // The chart stands for a reader that is no cell. It gets its sheet and its expression before
    // it is linked, since the link depends on the cells that the expression names.
    dependent_set_sheet(&chart, book.sheet("B"));
    ParsePos pp;
    parse_pos_init_sheet(&pp, book.sheet("B"));
    dependent_set_expr(&chart, OwnedExpr(qdl_expr_parse_str_simple("A!A1:A2", &pp)).get());
    dependent_link(&chart);
    // Positions are column, row and count from 0, so {1, 1} is B2, the cell that listed() looks
    // at.
    const Range b2 = {{1, 1}, {1, 1}};
    QdlStyle *style = mstyle_new();
    mstyle_set_validation(style,
                          validation_new(VALIDATION_STYLE_STOP, VALIDATION_TYPE_IN_LIST, VALIDATION_OP_NONE, "t",
                                         nullptr, qdl_expr_parse_str_simple("A!A1:A2", &pp), nullptr, true, true));
    sheet_style_apply_range(book.sheet("B"), &b2, style);
    // Fetches the style of B2 at the moment of the call instead of keeping a pointer, because
    // deleting and restoring sheet A may put another style there.
    const auto listed = [&] {
        const Validation *rule = mstyle_get_validation(sheet_style_get(book.sheet("B"), 1, 1));
        return qdl_expr_as_string(rule->expr[0].get(), &pp, qdl_expr_conventions_default);
    };
    const std::string from = "=[" + std::string(workbook_get_uri(book.wb)) + "]A!A1";
    reader.type("A1", (from + "*2").c_str());
    reader.type("A2", from.c_str());
    // Kept as the reader itself spells it, which may differ from the typed text, so that the
    // comparison after undo is exact.
    const std::string formula = reader.entered("A1");
    SheetReorganisation change;
    change.sheets.push_back({.place = 0, .is_deleted = true});
    cmd_reorganize_sheets(book.wbc, std::move(change));
    EXPECT_EQ(reader.value("A1"), "#REF!");
    EXPECT_EQ(qdl_expr_as_string(chart.expression, &pp, qdl_expr_conventions_default), "#REF!");
    reader.type("A2", "7"); // what was written since stays
    // Only the list of the first book is stepped back, yet it has to mend A1 in the reader as
    // well: 5 * 2 gives 10 again. A2 was typed over after the deletion and must keep its 7.
    command_undo(book.wbc);
    EXPECT_EQ(reader.entered("A1"), formula);
    EXPECT_EQ(reader.value("A1"), "10");
    EXPECT_EQ(reader.value("A2"), "7");
    EXPECT_EQ(qdl_expr_as_string(chart.expression, &pp, qdl_expr_conventions_default), "A!A1:A2");
    EXPECT_EQ(listed(), "A!A1:A2");
    // The chart was declared after the books and so dies before them. It gives up its expression
    // while both sides still exist, or the book could be left with a pointer to a dead dependent.
    dependent_set_expr(&chart, nullptr);
}

// A name of one reads the other one; and what was done before can still be undone.
TEST(ReorganizeSheets, BringsBackSheetsThatReferToEachOther)
{
    TestBook book("[Base]\n8\n[Work]\n[Third]");
    ParsePos pp;
    // The sheet in the parse position makes "half" a name of Work alone, so it goes and comes back
    // with that sheet.
    parse_pos_init_sheet(&pp, book.sheet("Work"));
    cmd_define_name(book.wbc, "half", &pp, qdl_expr_parse_str_simple("Base!$A$1/2", &pp));
    book.type("Work!A1", "=half");
    SheetReorganisation change;
    for (const int place : {0, 1})
        change.sheets.push_back({.place = place, .is_deleted = true});
    cmd_reorganize_sheets(book.wbc, std::move(change));
    // Both sheets must exist again before the name is tied to its cell: half reads Base!A1, and 8
    // / 2 gives 4. The two undos after this one take back the typing and then the definition,
    // which shows that older commands still find the restored Work.
    command_undo(book.wbc);
    EXPECT_EQ(book.value("Work!A1"), "4");
    command_undo(book.wbc);
    EXPECT_EQ(book.value("Work!A1"), "");
    command_undo(book.wbc);
    EXPECT_TRUE(book.wb->undo_commands.empty());
}

TEST(ReorganizeSheets, GivesBackTheirNamesForCellsThatWentMeanwhile)
{
    TestBook book("[Base]\n8\n[Work]");
    ParsePos pp;
    parse_pos_init_sheet(&pp, book.sheet("Work"));
    cmd_define_name(book.wbc, "half", &pp, qdl_expr_parse_str_simple("Base!$A$1/2", &pp));
    book.type("Work!A1", "=half");
    SheetReorganisation change;
    change.sheets.push_back({.place = 1, .is_deleted = true});
    cmd_reorganize_sheets(book.wbc, std::move(change));
    // Removes the cell that "half" reads while the name is away with its sheet. The first undo
    // brings the 8 back, the second the sheet Work, and the name must then read $A$1 as before.
    cmd_delete_rows(book.wbc, book.sheet("Base"), 0, 1);
    command_undo(book.wbc);
    command_undo(book.wbc);
    EXPECT_EQ(book.value("Work!A1"), "4");
}

TEST(ReorganizeSheets, GivesBackEachTimeWhatWasOverwrittenMeanwhile)
{
    TestBook book("[A]\n5\n[B]\n=A!A1*2");
    SheetReorganisation change;
    change.sheets.push_back({.place = 0, .is_deleted = true});
    cmd_reorganize_sheets(book.wbc, std::move(change));
    book.type("B!A1", "7");
    // Two commands are stepped each way: the typing of 7 and the deletion. Undoing both gives 10,
    // redoing both gives 7 again, and the last pair of undos must bring back the formula once
    // more, not only the first time.
    for (const bool is_undo : {true, false, true})
        for (int i = 0; i < 2; ++i)
            (is_undo ? command_undo : command_redo)(book.wbc);
    EXPECT_EQ(book.value("B!A1"), "10");
}

TEST(ReorganizeSheets, GivesBackNamesThatAreUsedOnOtherSheets)
{
    TestBook book("[A]\n5\n[B]");
    ParsePos pp;
    parse_pos_init_sheet(&pp, book.sheet("A"));
    // The name belongs to sheet A but is read from B, so deleting A breaks a formula on a sheet
    // that stays. Undo must restore the text with the name in it as well as the result.
    cmd_define_name(book.wbc, "own", &pp, qdl_expr_parse_str_simple("5", &pp));
    book.type("B!A1", "=A!own*2");
    SheetReorganisation change;
    change.sheets.push_back({.place = 0, .is_deleted = true});
    cmd_reorganize_sheets(book.wbc, std::move(change));
    EXPECT_EQ(book.value("B!A1"), "#REF!");
    command_undo(book.wbc);
    EXPECT_EQ(book.entered("B!A1"), "=A!own*2");
    EXPECT_EQ(book.value("B!A1"), "10");
}

TEST(ReorganizeSheets, BringsSumsOverSheetsUpToDate)
{
    TestBook book("[A]\n1\n[B]\n2\n[C]\n=SUM(A:B!A1)");
    // The copy is placed right after its source, between the ends of A:B, so the sum grows from 1
    // + 2 to 1 + 1 + 2.
    cmd_clone_sheet(book.wbc, book.sheet("A"));
    EXPECT_EQ(book.value("C!A1"), "4");
    SheetReorganisation change;
    // Each entry is the old place of the sheet that comes to stand there: A, B, C, then the copy.
    // The copy is now outside A:B, and the sum falls back to 3.
    change.new_order = {0, 2, 3, 1}; // the copy goes to the end
    cmd_reorganize_sheets(book.wbc, std::move(change));
    EXPECT_EQ(book.value("C!A1"), "3");
    command_undo(book.wbc);
    EXPECT_EQ(book.value("C!A1"), "4");
    command_undo(book.wbc);
    EXPECT_EQ(book.value("C!A1"), "3");
}

// What another workbook reads of it, what was moved there, and what spans it.
TEST(CloneSheet, ComesBackAsTheSameSheet)
{
    TestBook book("[A]\n5 | =A1*2\n[B]"), other("7");
    cmd_clone_sheet(book.wbc, book.sheet("A"));
    // Kept to compare the pointer itself: redo has to bring back the same Sheet object, not an
    // equal one, as other commands and formulas may still refer to it.
    const Sheet *made = book.wb->sheets[1];
    const std::string formula = "=[" + std::string(workbook_get_uri(book.wb)) + "]'A(2)'!B1";
    other.type("B1", formula.c_str());
    book.type("B!A1", "=SUM(A:'A(2)'!A1)");
    // The 7 is moved from one workbook to the other. Undo in the receiving book must therefore
    // also put it back in the source, which the loop checks with other.value("A1").
    cut(other, "A1");
    const PasteTarget pt = {book.wb->sheets[1], area("A2"), PASTE_ALL};
    cmd_paste(book.wbc, &pt);
    const auto expect_all = [&] {
        EXPECT_EQ(book.wb->sheets[1], made);
        EXPECT_EQ(other.value("B1"), "10");
        EXPECT_EQ(book.value("B!A1"), "10");
        EXPECT_EQ(other.value("A1"), "");
    };
    expect_all();
    for (int round = 0; round < 2; ++round) {
        // Three commands are in this book's list: the clone, the sum and the paste. They are
        // undone in reverse, so the copy has lost its moved cell and its reader in B before it
        // leaves.
        for (int i = 0; i < 3; ++i)
            command_undo(book.wbc);
        EXPECT_EQ(book.wb->sheets.size(), 2u);
        EXPECT_EQ(other.value("B1"), "#REF!");
        EXPECT_EQ(other.value("A1"), "7");
        command_redo(other.wbc); // first the other workbook must have its sheet again
        EXPECT_EQ(other.value("A1"), "7");
        for (int i = 0; i < 3; ++i)
            command_redo(book.wbc);
        expect_all();
    }
    for (int i = 0; i < 3; ++i)
        command_undo(book.wbc);
    // A new command empties the redo list, and with it goes the last way to get the copy back. The
    // formula in the other workbook now has to give up its reference for good, so its text becomes
    // =#REF! too.
    book.type("A!C1", "1"); // nobody can redo it any more
    EXPECT_EQ(other.value("B1"), "#REF!");
    EXPECT_EQ(other.entered("B1"), "=#REF!");
}

TEST(CloneSheet, NamesFindTheirCellsWhenAllIsRedone)
{
    TestBook book("[Data]\n5\n6\n[Sum]\n");
    (void)cmd_insert_rows(book.wbc, book.sheet("Data"), 1, 1);
    book.type("Data!A2", "77");
    // The sheet in the scope makes "total" a name of Sum, which the clone must then have for
    // itself.
    const ParsePos scope = {{0, 0}, book.sheet("Sum"), book.wb};
    (void)cmd_define_name(book.wbc, "total", &scope, qdl_expr_parse_str_simple("Data!$A$2", &scope));
    book.type("Sum!A1", "=total*2");
    cmd_clone_sheet(book.wbc, book.sheet("Sum"));
    const std::string before = snapshot(book.wb);
    while (!book.wb->undo_commands.empty())
        command_undo(book.wbc);
    // The row goes in before the name is defined, so replaying the insertion must not shift the
    // name off $A$2. It finds 77 there, and both Sum and its copy show 154.
    while (!book.wb->redo_commands.empty())
        command_redo(book.wbc);
    EXPECT_EQ(snapshot(book.wb), before);
    EXPECT_EQ(book.value("Sum(2)!A1"), "154");
}

TEST(CloneSheet, TakesFiltersAlong)
{
    TestBook book("Item\npear\nfig\npear\n\nx\ny");
    const Range table = area("A1:A4");
    // Leaves fig, row 2 counted from 0, out of sight. The command after it hides rows without such
    // a filter, so the copy has to take over both kinds.
    qdl_filter_set_condition(qdl_filter_new(book.sheet(), &table), 0,
                             qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_string("pear")), true);
    cmd_filter_rows(book.wbc, book.sheet(), 5, 6, {6});
    cmd_clone_sheet(book.wbc, book.sheet());
    Sheet *copy = book.wb->sheets[1];
    EXPECT_EQ(rows_count(sheet_rows_seen(copy, 0, 6)), 5);
    EXPECT_TRUE(copy->has_filtered_rows);
    // Without its condition the copy shows fig again. The source must keep it hidden, which proves
    // that the two sheets do not share a filter.
    qdl_filter_set_condition(copy->filters.front(), 0, nullptr, true);
    EXPECT_FALSE(sheet_row_is_hidden(copy, 2));
    EXPECT_TRUE(sheet_row_is_hidden(book.sheet(), 2));
}

TEST(CloneSheet, EachSheetHasItsOwnTotalWhoeverReadsIt)
{
    TestBook book("[Summary]\n\n[May]\n5 | =total");
    ParsePos scope;
    // No sheet is given, so "total" holds for the whole workbook, though it reads a cell of May.
    parse_pos_init(&scope, book.wb, nullptr, 0, 0);
    (void)cmd_define_name(book.wbc, "total", &scope, qdl_expr_parse_str_simple("May!$A$1", &scope));
    book.type("May!D1", "=May!total");
    (void)cmd_clone_sheet(book.wbc, book.sheet("May"));
    // The formula that came along in D1 must read the copy's own A1, hence 7, although the
    // original says May!total.
    book.type("May(2)!A1", "7");
    EXPECT_EQ(book.value("May(2)!D1"), "7");
    // Typed by hand on the copy, the same words mean May itself: the value is 5 and the text
    // stays. Both are joined into one string for a single check.
    book.type("May(2)!C1", "=May!total");
    EXPECT_EQ(book.value("May(2)!C1") + book.entered("May(2)!C1"), "5=May!total");
    // Copy comes before cut, since cutting takes B1 away from the sheet. Either way the formula
    // must go on reading the copy's 7 on Summary, and not the 5 of May.
    for (const auto take : {copy, cut}) {
        wb_view_sheet_focus(book.wbv, book.sheet("May(2)"));
        take(book, "B1");
        paste(book, "A1");
        EXPECT_EQ(book.value("Summary!A1"), "7");
    }
}

// Copied or moved, rows read their own quantities and prices, wherever they arrive, and the rate that holds there.
TEST(Names, GoAlongWithTheirCells)
{
    // Adds the name directly and not through a command, so the undo list stays empty and the
    // single undo further down meets the paste.
    const auto define = [](const TestBook &book, const char *name, const char *cells) {
        ParsePos scope;
        parse_pos_init(&scope, book.wb, nullptr, 0, 0);
        expr_name_add(&scope, name, qdl_expr_parse_str_simple(cells, &scope), nullptr, true);
    };
    for (const auto take : {copy, cut})
        for (const char *rows : {"A2:C2", "A1:C3"}) {
            SCOPED_TRACE(std::string(take == cut ? "cut " : "copied ") + rows);
            // The second row gives 3 * 20 * 2 = 120 in the shop. In the other workbook the rate is
            // 100, so 3 * 20 * 100 = 6000. That workbook also has a price of its own, over other
            // cells, which the arriving formula must not pick up.
            TestBook shop("[Done]\n\n[Shop]\n2 | 10 | =qty*price*rate\n3 | 20 | =qty*price*rate\n5 | 30\n[Set]\n2"),
                other("100\n4 | 5 | 6");
            define(shop, "qty", "Shop!$A$1:$A$3");
            define(shop, "price", "Shop!$B$1:$B$3");
            define(shop, "rate", "Set!$A$1");
            define(other, "price", "Sheet1!$A$2:$C$2");
            define(other, "rate", "Sheet1!$A$1");
            // The names were added after the formulas were read, so the results are brought up to
            // date before the snapshot is taken.
            workbook_recalc(shop.wb);
            const std::string before = snapshot(shop.wb);
            const bool is_row = !strcmp(rows, "A2:C2");
            for (TestBook *book : {&shop, &other}) {
                wb_view_sheet_focus(shop.wbv, shop.sheet("Shop"));
                take(shop, rows);
                paste(*book, "A4");
                // Pasted at A4, the second row of the shop lands in row 4 when taken alone and in
                // row 5 when taken with its neighbours. Both lie below rows 1 to 3, which qty and
                // price cover.
                EXPECT_EQ(book->value(is_row ? "C4" : "C5"), book == &shop ? "120" : "6000");
                command_undo(book->wbc);
                EXPECT_EQ(snapshot(shop.wb), before);
            }
        }
}

TEST(ReorganizeSheets, FreezesThePanesOfEachWindowAgain)
{
    TestBook book("[A]\n[B]");
    WorkbookView *second = workbook_view_new(book.wb);
    const CellPos top = {0, 0}, below = {0, 1};
    // Freezes the first row in the second window only, while the selection below is made in the
    // first. Undo must give each window its own state back.
    sv_freeze_panes(sheet_get_view(book.sheet("A"), second), &top, &below);
    select(book, {"C3:D4"});
    SheetReorganisation change;
    change.sheets.push_back({.place = 0, .is_deleted = true});
    cmd_reorganize_sheets(book.wbc, std::move(change));
    command_undo(book.wbc);
    EXPECT_EQ(sheet_get_view(book.sheet("A"), second)->unfrozen_top_left, below);
    EXPECT_FALSE(sv_is_frozen(sheet_get_view(book.sheet("A"), book.wbv)));
    EXPECT_EQ(sheet_get_view(book.sheet("A"), book.wbv)->selections, std::vector{area("C3:D4")});
    // With that window gone, the remaining view, found unfrozen just before, is expected to have
    // taken over the frozen row.
    g_object_unref(second); // its window was closed
    EXPECT_EQ(sheet_get_view(book.sheet("A"), book.wbv)->unfrozen_top_left, below);
}

TEST(CloneSheet, KeepsTheHeadingsInSight)
{
    TestBook book("Name\nAnn");
    const CellPos top = {0, 0}, below = {0, 1};
    sv_freeze_panes(book.sheet()->sheet_views.front(), &top, &below);
    cmd_clone_sheet(book.wbc, book.sheet());
    EXPECT_EQ(book.wb->sheets.back()->sheet_views.front()->unfrozen_top_left, below);
}

TEST(NameBox, LeadsToNoHiddenSheet)
{
    TestBook book("[One]\n5\n[Two]\n7");
    sheet_set_visibility(book.wb->sheets[1], false);
    const Ref<QdlHLink> link(static_cast<QdlHLink *>(g_object_new(qdl_hlink_cur_wb_get_type(), nullptr)));
    qdl_hlink_set_target(link.get(), "Two!A1");
    EXPECT_FALSE(wb_control_parse_and_jump(book.wbc, "Two!A1"));
    EXPECT_FALSE(qdl_hlink_activate(link.get(), book.wbc));
    EXPECT_EQ(wb_control_cur_sheet(book.wbc), book.wb->sheets[0]);
    // The same text works as soon as the sheet is shown, so the refusals above were due to its
    // being hidden.
    sheet_set_visibility(book.wb->sheets[1], true);
    EXPECT_TRUE(wb_control_parse_and_jump(book.wbc, "Two!A1"));
}

TEST(NameBox, SelectsSeveralAreas)
{
    const TestBook book("a");
    EXPECT_TRUE(wb_control_parse_and_jump(book.wbc, "A3:A15; D3:D15"));
    // The area given last stands first: D3:D15, then A3:A15.
    const std::vector<Range> selected = {{{3, 2}, {3, 14}}, {{0, 2}, {0, 14}}};
    EXPECT_EQ(wb_control_cur_sheet_view(book.wbc)->selections, selected);
}

TEST(NameBox, NamesTheSelectionForAllSheets)
{
    TestBook book("[One]\n5\n[Two]\n=R*2");
    // The text is neither a place nor a known name, so it becomes a name for the selected cell,
    // One!A1. The jump still reports false, but =R*2 on the other sheet now gives 10.
    EXPECT_FALSE(wb_control_parse_and_jump(book.wbc, "R")); // nowhere to go yet
    EXPECT_EQ(book.value("Two!A1"), "10");
    command_undo(book.wbc);
    EXPECT_EQ(book.value("Two!A1"), "#NAME?");
    // These read like places that do not exist, and must not be turned into names.
    for (const char *no_place : {"A70000", "zz5", "Three!A1"}) {
        EXPECT_FALSE(wb_control_parse_and_jump(book.wbc, no_place));
        EXPECT_TRUE(sheet_names_get_available(book.sheet()).empty()) << no_place;
    }
}
