/*
 * Drives the sort and auto filter dialogs in real windows, and calls the code below them for sort
 * keys and for reading a filter's comparison. A dialog test fills a sheet from text, selects or
 * types a range, works the widgets by their ids and then reads back cell values or which rows are
 * seen. Many sort tests type into whatever entry has the focus, so they also depend on where the
 * dialog puts it.
 */
#include "core/command/cmd_sheet.h"
#include "core/formula/name.h"
#include "core/formula/parser.h"
#include "core/formula/range_text.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/sheet.h"
#include "core/style/sheet_style.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "support/open_dialog.h"
#include "tools/filter_comparison.h"
#include "tools/sort_keys.h"
#include "tools/tools.h"

#include <numeric>

// Columns and rows count from 0 here, so 0, 0, 1, 3 selects A1:B4.
static void select(const RealWindow &window, int col, int row, int to_col, int to_row)
{
    sv_go_to(window.view(), {{col, row}, {to_col, to_row}});
}

TEST_F(DialogTest, SortTakesTheSelectionWithItsHeading)
{
    RealWindow window("name | age\nBea | 30\nAda | 30\nCy | 20");
    select(window, 0, 0, 1, 3);
    dialog_cell_sort(window.wbcg);
    const OpenDialog dialog(window, "cell-sort-dialog");
    EXPECT_TRUE(
        gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(dialog["cell_sort_header_check"]))); // texts above numbers
    // By age, then by name.
    const Owned<GtkTreePath, gtk_tree_path_free> second(gtk_tree_path_new_from_indices(1, -1));
    // The keys start in column order, name before age. With the cursor on the second one,
    // up_button puts age first; Bea and Ada, both 30, are then ordered by name.
    gtk_tree_view_set_cursor(GTK_TREE_VIEW(dialog["sort_list"]), second.get(), nullptr, false);
    dialog.press("up_button");
    dialog.press("ok_button");
    EXPECT_EQ(window.book.value("A1") + window.book.value("A2") + window.book.value("A3") + window.book.value("A4"),
              "nameCyAdaBea");
}

TEST_F(DialogTest, SortsRowsThatAreSelectedWhole)
{
    RealWindow window("30 | Bea\n20 | Ada\n10 | Cy");
    select(window, 0, 0, SHEET_MAX_COLS - 1, 2);
    dialog_cell_sort(window.wbcg);
    OpenDialog(window, "cell-sort-dialog").press("ok_button");
    EXPECT_EQ(window.book.value("B1") + window.book.value("B2") + window.book.value("B3"), "CyAdaBea");
}

TEST_F(DialogTest, SortsWithinASingleRowThatIsSelectedWhole)
{
    RealWindow window("3 | 1 | 2");
    select(window, 0, 0, SHEET_MAX_COLS - 1, 0);
    dialog_cell_sort(window.wbcg);
    const OpenDialog dialog(window, "cell-sort-dialog");
    // One row can only be sorted from left to right, so the dialog must choose that direction
    // itself for ok_button to be usable.
    ASSERT_TRUE(dialog.is_sensitive("ok_button"));
    dialog.press("ok_button");
    EXPECT_EQ(window.book.value("A1") + window.book.value("B1") + window.book.value("C1"), "123");
}

TEST_F(DialogTest, SortsByWhatIsTyped)
{
    // added is confirmed with the button, while last is only left in the entry when OK is pressed
    // and must count as a further key. For B and C, Ada has team 1, then Cy in Bonn comes before
    // Bea in Ulm.
    for (const auto &[added, last, names] :
         {std::tuple{"", "C", "CyAdaBea"}, {"B", "C", "AdaCyBea"}, {"B", "A", "AdaBeaCy"}, {"C", "", "CyAdaBea"}}) {
        RealWindow window("name | team | town\nCy | 2 | Bonn\nBea | 2 | Ulm\nAda | 1 | Kiel");
        select(window, 0, 0, 2, 3);
        dialog_cell_sort(window.wbcg);
        const OpenDialog dialog(window, "cell-sort-dialog");
        const auto type = [&](const char *text) {
            // Looks up the focus on each call. After add_button was pressed it has to be back in
            // an entry, or last would have nowhere to go.
            gtk_entry_set_text(GTK_ENTRY(gtk_window_get_focus(GTK_WINDOW(dialog.dialog))), text);
        };
        if (*added) {
            type(added);
            gtk_widget_grab_focus(dialog["add_button"]);
            dialog.press("add_button");
        }
        type(last);
        dialog.press("ok_button");
        EXPECT_EQ(window.book.value("A2") + window.book.value("A3") + window.book.value("A4"), names)
            << added << ", " << last;
    }
}

TEST_F(DialogTest, SortsByATypedHeading)
{
    // Several of these texts also name or address something else, and the heading inside the table
    // must win. Sorting by El gives 1, 3, 9 for Cy, Bea and Ada; by Sum it gives 5, 6, 7 for Ada,
    // Cy and Bea. The letter A means column A, not the cell List!B3 that bears the same name.
    for (const auto &[typed, names] : {std::pair{"El", "CyBeaAda"}, // the name of a cell on another sheet, too
                                       {" el", "CyBeaAda"},
                                       {"Q1", "BeaAdaCy"},       // a cell beside the table, too
                                       {"Sum", "AdaCyBea"},      // the name of a cell in another column, too
                                       {"A", "AdaBeaCy"},        // the same
                                       {"B2", "BeaAdaCy"},       // a cell in another column, too
                                       {"List!B2", "CyBeaAda"},  // what a click on that cell enters
                                       {"power", "CyBeaAda"}}) { // a name alone
        RealWindow window(
            "[List]\nBoat | El | Q1 | Sum | B2\nBea | 3 | 1 | 7 | 1\nAda | 9 | 2 | 5 | 2\nCy | 1 | 3 | 6 | 3\n"
            "[Prices]\n5");
        ParsePos pos;
        parse_pos_init(&pos, window.book.wb, nullptr, 0, 0);
        // The names exist before the dialog opens. El points to another sheet, while Sum and A
        // point into column B, so sorting by the named cell would give a different order.
        for (const auto &[name, cell] :
             {std::pair{"El", "Prices!$A$1"}, {"Sum", "List!$B$2"}, {"A", "List!$B$3"}, {"power", "List!$B$4"}})
            EXPECT_TRUE(expr_name_add(&pos, name, qdl_expr_parse_str_simple(cell, &pos), nullptr, true)) << name;
        select(window, 0, 0, 4, 3);
        dialog_cell_sort(window.wbcg);
        const OpenDialog dialog(window, "cell-sort-dialog");
        dialog.choose("cell_sort_col_rb"); // the table is wider than tall
        gtk_entry_set_text(GTK_ENTRY(gtk_window_get_focus(GTK_WINDOW(dialog.dialog))), typed);
        dialog.press("ok_button");
        EXPECT_EQ(window.book.value("A2") + window.book.value("A3") + window.book.value("A4"), names) << typed;
    }
}

TEST_F(DialogTest, WhatSortOffersForATextThatMeansNothingTakesItsPlace)
{
    // Item 1 of the menu is team. If size still stands in the entry, team replaces it, and Bea and
    // Ada keep their order in a tie. If town was typed meanwhile, it stays as a further key, and
    // Kiel comes before Ulm.
    for (const auto &[left, names] : {std::pair{"size", "CyBeaAda"}, {"town", "CyAdaBea"}}) {
        RealWindow window("name | team | town\nBea | 2 | Ulm\nAda | 2 | Kiel\nCy | 1 | Bonn");
        select(window, 0, 0, 2, 3);
        dialog_cell_sort(window.wbcg);
        const OpenDialog dialog(window, "cell-sort-dialog");
        auto *entry = GTK_ENTRY(gtk_window_get_focus(GTK_WINDOW(dialog.dialog)));
        dialog.press("clear_button");
        gtk_entry_set_text(entry, "size");
        dialog.press("add_button");
        gtk_entry_set_text(entry, left);
        const GList *menu = gtk_menu_get_for_attach_widget(dialog["add_button"]);
        ASSERT_TRUE(menu);
        const Owned<GList, g_list_free> items(gtk_container_get_children(GTK_CONTAINER(menu->data)));
        gtk_menu_item_activate(GTK_MENU_ITEM(g_list_nth_data(items.get(), 1)));
        dialog.press("ok_button");
        EXPECT_EQ(window.book.value("A2") + window.book.value("A3") + window.book.value("A4"), names) << left;
    }
}

TEST_F(DialogTest, SortWaitsForItsRangeWhenOnlyTheCursorStandsSomewhere)
{
    for (const bool is_typed : {false, true}) {
        RealWindow window("name | age\nBea | 30\nAda | 20");
        dialog_cell_sort(window.wbcg);
        const OpenDialog dialog(window, "cell-sort-dialog");
        for (const char *button :
             {"up_button", "down_button", "delete_button", "clear_button", "add_button", "ok_button"})
            EXPECT_FALSE(gtk_widget_get_sensitive(dialog[button])) << button;
        if (is_typed) {
            gtk_entry_set_text(GTK_ENTRY(gtk_window_get_focus(GTK_WINDOW(dialog.dialog))), "A1:B3");
        } else {
            // Dragging over the sheet while the dialog waits enters the range, just as typing it
            // does in the other pass.
            window.drag("A1", "B3");
            gtk_widget_grab_focus(dialog["sort_list"]);
            window.key(GDK_KEY_Down); // no range is being picked: the sheet's cursor stays, and so does the dialog
        }
        dialog.press("ok_button");
        EXPECT_EQ(window.book.value("A1") + window.book.value("A2") + window.book.value("A3"), "nameAdaBea");
    }
}

TEST_F(DialogTest, SortEndsWithTheSheetOfItsRange)
{
    for (const char *typed : {"", "Sheet2!A1:A3"}) {
        RealWindow window("[Sheet1]\n2\n1\n[Sheet2]\n2\n1\n3");
        window.drag("A1", "A2");
        dialog_cell_sort(window.wbcg);
        const OpenDialog dialog(window, "cell-sort-dialog");
        if (*typed)
            qdl_expr_entry_load_from_text(
                QDL_EXPR_ENTRY(gtk_grid_get_child_at(GTK_GRID(dialog["cell_sort_options_table"]), 1, 0)), typed);
        // Deletes the sheet that the range lies on: the first for the selection, the second once
        // Sheet2 was typed. The dialog must go with it, since its range no longer exists.
        SheetReorganisation change;
        change.sheets.push_back({.place = *typed ? 1 : 0, .is_deleted = true});
        cmd_reorganize_sheets(window.wbcg, std::move(change));
        EXPECT_FALSE(quadrel_dialog_raise_if_exists(wbcg_toplevel(window.wbcg), "cell-sort-dialog")) << typed;
    }
}

TEST_F(DialogTest, HeadingsFollowTheRangeUntilAPersonSaysOtherwise)
{
    RealWindow window("name | age\nBea | 30\nAda | 20");
    dialog_cell_sort(window.wbcg);
    const OpenDialog dialog(window, "cell-sort-dialog");
    auto *range = GTK_ENTRY(gtk_window_get_focus(GTK_WINDOW(dialog.dialog)));
    auto *header = GTK_TOGGLE_BUTTON(dialog["cell_sort_header_check"]);
    // Texts above a number count as a heading, a first row of Bea and 30 doesn't, and a row of
    // texts alone does.
    for (const auto &[cells, has_header] : {std::pair{"A1:B3", true}, {"A2:B3", false}, {"A1:B1", true}}) {
        gtk_entry_set_text(range, cells);
        EXPECT_EQ(gtk_toggle_button_get_active(header), int(has_header)) << cells;
    }
    EXPECT_FALSE(gtk_widget_get_sensitive(dialog["ok_button"])); // the heading alone
    // Changing the button here emits the same signal as a click. From then on the range no longer
    // decides: A1:B2 would have turned it on again.
    gtk_toggle_button_set_active(header, false);
    gtk_entry_set_text(range, "A1:B2");
    EXPECT_FALSE(gtk_toggle_button_get_active(header));
}

TEST(SortKeys, AreRowsThatAFilterLeaves)
{
    TestBook book("n\n1\n2\n1");
    const Range list = {{0, 0}, {0, 3}};
    qdl_filter_set_condition(qdl_filter_new(book.sheet(), &list), 0,
                             qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_int(1)), true);
    const SortTable rows = {book.sheet(), list, false}, columns = {book.sheet(), list, true};
    // Row 0 is the heading, and row 2 holds the 2 that the filter hides. In the other table the
    // same numbers stand for columns, which the filter doesn't hide, so all four remain.
    EXPECT_EQ(rows.keys(0, 3), std::vector({0, 1, 3}));
    EXPECT_EQ(columns.keys(0, 3), std::vector({0, 1, 2, 3}));
}

TEST(SortKeys, ManyOfThemStandInSubmenus)
{
    std::vector<int> columns(256);
    std::iota(columns.begin(), columns.end(), 0);
    const std::vector<SortKeyMenu> menu = sort_key_menu(columns);
    // 256 keys are split into 16 groups of 16, the first from 0 to 15. Three keys remain three
    // entries.
    EXPECT_EQ(menu.size(), 16u);
    EXPECT_EQ(menu.front().last, 15);
    EXPECT_EQ(sort_key_menu({0, 3, 4}).size(), 3u);
}

TEST(FilterComparisons, PatternsComeBackAsTheyWereChosen)
{
    TestBook book;
    const QdlDateConventions *dates = workbook_date_conv(book.wb);
    // Some choices put stars around the typed text: 7 gives *ab and 9 gives ab*. The field again
    // is the choice worked out from the operator and value alone. A star that is already there
    // isn't doubled, and x~* remains a plain comparison because ~ escapes its star. An empty text
    // makes no condition.
    const struct {
        int choice;
        const char *typed;
        QdlFilterOp op;
        const char *value;
        int again;
    } cases[] = {{1, "12", FILTER_OP_EQUAL, "12", 1},         {3, "12", FILTER_OP_GT, "12", 3},
                 {7, "ab", FILTER_OP_EQUAL, "*ab", 7},        {9, "ab", FILTER_OP_EQUAL, "ab*", 9},
                 {12, "ab", FILTER_OP_NOT_EQUAL, "*ab*", 12}, {9, "ab*", FILTER_OP_EQUAL, "ab*", 9},
                 {1, "x~*", FILTER_OP_EQUAL, "x~*", 1},       {1, "", FILTER_OP_NONE, nullptr, 0}};
    for (const auto &[choice, typed, op, value, again] : cases) {
        const FilterComparison read = filter_comparison_read(choice, typed, nullptr, dates);
        EXPECT_EQ(read.op, op) << typed;
        EXPECT_STREQ(read.value ? value_peek_string(read.value.get()) : nullptr, value);
        EXPECT_EQ(filter_comparison_choice(read.op, read.value.get()), again) << typed;
    }
    // The text form is 12 as well, so only the type shows that a number was read.
    EXPECT_NE(filter_comparison_read(3, "12", nullptr, dates).value->type, VALUE_STRING);
}

TEST_F(DialogTest, AFilterWritesDatesAsItsColumnDoes)
{
    RealWindow window("n\n46380\n46381");
    Sheet *sheet = window.book.sheet();
    const Range table = {{0, 0}, {0, 2}}, dates = {{0, 1}, {0, 2}};
    QdlStyle *style = mstyle_new();
    mstyle_set_format_text(style, "yyyy-mm-dd");
    // Only the two cells below the heading get the date format. 46381 is then shown as 2026-12-25,
    // and OK must read that text back as the same day, or its row would be hidden.
    sheet_apply_style(sheet, &dates, style);
    QdlFilter *filter = qdl_filter_new(sheet, &table);
    qdl_filter_set_condition(filter, 0, qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_int(46381)), true);
    dialog_auto_filter(window.wbcg, filter, 0, true, qdl_filter_get_condition(filter, 0));
    const OpenDialog dialog(window, "autofilter");
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(dialog["value0"])), "2026-12-25");
    dialog.press("ok_button");
    EXPECT_FALSE(sheet_row_get_info(sheet, 1)->is_seen());
    EXPECT_TRUE(sheet_row_get_info(sheet, 2)->is_seen());
}

// Whatever today is.
TEST_F(DialogTest, AFilterReadsAShortDayOrTimeLikeThoseOfTheColumn)
{
    // What the typed text leaves out comes from the column. 12/5 is taken as December 5, 2019,
    // between the two days, but 1/5 among December days as January 5, 2020, after both. 12:02
    // means 12 minutes and 2 seconds, like 11:45.3 in the column, and not two minutes past noon.
    const struct {
        const char *days;
        QdlFilterOp op;
        const char *typed;
        bool first_is_seen, last_is_seen;
    } cases[] = {
        {"due\n12/1/2019\n12/31/2019", FILTER_OP_LT, "12/5", true, false},
        {"due\n12/1/2019\n12/31/2019", FILTER_OP_LT, "1/5", true, true}, // of the next one
        {"paid\n7/14/2019\n12/22/2019", FILTER_OP_GTE, "1/1", true, true},
        {"paid\n7/14/2019\n12/22/2019", FILTER_OP_LTE, "9/30", true, false},
        {"paid\n1/5/2019\n4/12/2019", FILTER_OP_LTE, "12/31", true, true},
        {"paid\n1/8/2019\n12/22/2019", FILTER_OP_LTE, "1/7", false, false}, // nothing in the first week
        {"lap\n11:45.3\n12:20.8", FILTER_OP_LT, "12:02", true, false},
    };
    for (const auto &[days, op, typed, first_is_seen, last_is_seen] : cases) {
        RealWindow window(days);
        Sheet *sheet = window.book.sheet();
        const Range table = {{0, 0}, {0, 2}};
        QdlFilter *filter = qdl_filter_new(sheet, &table);
        dialog_auto_filter(window.wbcg, filter, 0, true, nullptr);
        const OpenDialog dialog(window, "autofilter");
        gtk_combo_box_set_active(GTK_COMBO_BOX(dialog["op0"]), filter_comparison_choice(op, nullptr));
        dialog.type("value0", typed);
        dialog.press("ok_button");
        EXPECT_EQ(sheet_row_get_info(sheet, 1)->is_seen(), first_is_seen) << typed;
        EXPECT_EQ(sheet_row_get_info(sheet, 2)->is_seen(), last_is_seen) << typed;
    }
}

TEST_F(DialogTest, ASecondConditionJoinsTheFirstAsItCanHold)
{
    RealWindow window("n\n1\n5\n9");
    const Range table = {{0, 0}, {0, 3}};
    QdlFilter *filter = qdl_filter_new(window.book.sheet(), &table);
    // "1" or "9", but from 5 up to a limit, and a text that contains two others.
    const struct {
        QdlFilterOp op;
        const char *value, *joined;
    } firsts[] = {{FILTER_OP_EQUAL, "5", "or_button"},
                  {FILTER_OP_GTE, "5", "and_button"},
                  {FILTER_OP_EQUAL, "*5*", "and_button"}};
    for (const auto &[op, value, joined] : firsts) {
        // Each round stores a single condition and opens the dialog on it, so the join shown is
        // the dialog's proposal for a second one.
        qdl_filter_set_condition(filter, 0, qdl_filter_condition_new_single(op, value_new_string(value)), true);
        dialog_auto_filter(window.wbcg, filter, 0, true, qdl_filter_get_condition(filter, 0));
        const OpenDialog dialog(window, "autofilter");
        EXPECT_TRUE(gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(dialog[joined]))) << joined;
        dialog.press("ok_button");
    }
    qdl_filter_set_condition(filter, 0, qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_int(5)), true);
    dialog_auto_filter(window.wbcg, filter, 0, true, qdl_filter_get_condition(filter, 0));
    const OpenDialog dialog(window, "autofilter");
    // Equal to 5 proposes or_button, as in the first round. Choosing another operator in the open
    // dialog must change that proposal.
    gtk_combo_box_set_active(GTK_COMBO_BOX(dialog["op0"]), 4); // at least 5, after all
    EXPECT_TRUE(gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(dialog["and_button"])));
}

TEST_F(DialogTest, AFilterOfTheLargestBeginsWithTheirNumber)
{
    RealWindow window("n\n1\n5\n9");
    const Range table = {{0, 0}, {0, 3}};
    // The false asks for the form that filters by a number of items, and a person can type that
    // number at once.
    dialog_auto_filter(window.wbcg, qdl_filter_new(window.book.sheet(), &table), 0, false, nullptr);
    const OpenDialog dialog(window, "autofilter");
    EXPECT_TRUE(gtk_widget_is_focus(dialog["item_count"]));
}

TEST_F(DialogTest, AFilterHidesWhatTheConditionRefuses)
{
    RealWindow window("n\n1\n5\n9");
    Sheet *sheet = window.book.sheet();
    const Range table = {{0, 0}, {0, 3}};
    QdlFilter *filter = qdl_filter_new(sheet, &table);
    dialog_auto_filter(window.wbcg, filter, 0, true, nullptr);
    const OpenDialog dialog(window, "autofilter");
    // Choice 3 is greater than, as in the table of patterns above: 1 is hidden and 5 is seen.
    gtk_combo_box_set_active(GTK_COMBO_BOX(dialog["op0"]), 3);
    dialog.type("value0", "4");
    dialog.press("ok_button");
    EXPECT_FALSE(sheet_row_get_info(sheet, 1)->is_seen());
    EXPECT_TRUE(sheet_row_get_info(sheet, 2)->is_seen());
}

TEST_F(DialogTest, AFilterFindsATextThatReadsOtherwise)
{
    // A leading apostrophe marks an entry as text and isn't part of the value, so '3-14 holds
    // 3-14, which would otherwise read as a date. ''t Hof keeps one apostrophe, and 't hof finds
    // it in spite of the small letter. The row with '1E5 must stay hidden each time.
    const std::pair<const char *, const char *> cases[] = {
        {"'3-14", "3-14"},
        {"''t Hof", "'t hof"},
        {"'t Hof", "'t Hof"}}; // where the second was typed, it lost its apostrophe
    for (const auto &[entered, typed] : cases) {
        RealWindow window(("part\n" + std::string(entered) + "\nK200\n'1E5").c_str());
        Sheet *sheet = window.book.sheet();
        const Range table = {{0, 0}, {0, 3}};
        dialog_auto_filter(window.wbcg, qdl_filter_new(sheet, &table), 0, true, nullptr);
        const OpenDialog dialog(window, "autofilter");
        gtk_combo_box_set_active(GTK_COMBO_BOX(dialog["op0"]), 1); // is equal to
        dialog.type("value0", typed);
        dialog.press("ok_button");
        EXPECT_TRUE(sheet_row_get_info(sheet, 1)->is_seen()) << entered;
        EXPECT_FALSE(sheet_row_get_info(sheet, 3)->is_seen());
    }
}
