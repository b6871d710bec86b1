/*
 * Works the dialogs as a user would and checks what becomes of the workbook. Most tests lay out
 * cells from text, in which bars part columns, line ends part rows and a bracketed name starts a
 * sheet. They call a dialog's function and then wrap the dialog in an OpenDialog, which finds
 * widgets by name, so the call has to come first. The outcome is read from cells, styles, the
 * selection or the undo list. Several tests change the view, the sheets or the rows between
 * opening and accepting, since an open dialog doesn't stop other work.
 */
#include "core/command/cmd_insert_delete.h"
#include "core/command/cmd_merge.h"
#include "core/command/cmd_sheet.h"
#include "core/command/command.h"
#include "core/formula/name.h"
#include "core/sheet/comment.h"
#include "core/sheet/filter.h"
#include "core/sheet/search.h"
#include "core/sheet/sheet.h"
#include "core/style/sheet_style.h"
#include "core/workbook/selection.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "dialogs/sheet_manager.h"
#include "gui/cell_editing.h"
#include "gui/sheet_control_gui.h"
#include "gui/sheet_tabs.h"
#include "support/open_dialog.h"
#include "widgets/text_combo.h"
#include "widgets/unaccepted.h"

// The copied 1 and 2 are added to the 5 and 6 beside them, which gives 6 and 8. A plain paste
// would leave 1 and 2, so the chosen operation must have counted.
TEST_F(DialogTest, PasteSpecialPastesWhatWasChosen)
{
    RealWindow window("1 | 5\n2 | 6");
    // Here rows is a count, so the last row is rows - 1: select(1, 2) marks B1:B2.
    const auto select = [&](int col, int rows) { sv_go_to(window.view(), {{col, 0}, {col, rows - 1}}); };
    select(0, 2);
    sv_selection_copy(window.view(), window.wbcg);
    select(1, 2);
    dialog_paste_special(window.wbcg);
    const OpenDialog dialog(window, "qdl-paste-special");
    // A link can be pasted only as long as no operation is chosen; choosing one turns the button
    // off.
    EXPECT_TRUE(dialog.is_sensitive("link_button"));
    dialog.choose("oper_add");
    EXPECT_FALSE(dialog.is_sensitive("link_button"));
    dialog.press("ok_button");
    EXPECT_EQ(window.book.value("B1") + " " + window.book.value("B2"), "6 8");
    // Accepting also has to end the dialog's hold on the window as its guru.
    EXPECT_FALSE(wbcg_edit_get_guru(window.wbcg));
}

// Each dialog is opened on One and accepted while Two is in view. The change has to land on One,
// and the view has to be back there afterwards.
TEST_F(DialogTest, WhatIsSelectedIsMeantThoughAnotherSheetWasLookedAt)
{
    RealWindow window("[One]\n1\n[Two]\n7");
    const auto look_at = [&](const char *name) {
        wb_view_sheet_focus(window.wbcg->wb_view, window.book.sheet(name));
        window.settle();
    };
    // Tells which sheets have an A1 that no longer looks plain, then undoes one command. Each part
    // below must therefore make exactly one undoable change, or the next part starts from a styled
    // cell.
    const auto changed = [&] { // and makes it as it was
        window.settle();
        EXPECT_EQ(wbcg_cur_sheet(window.wbcg), window.book.sheet("One"));
        // The names are joined without a gap: a change to both sheets gives "OneTwo" and a change
        // to neither gives an empty string, so both fail against "One".
        std::string where;
        for (const Sheet *sheet : window.book.wb->sheets)
            if (const QdlStyle *style = sheet_style_get(sheet, 0, 0);
                mstyle_get_font_uline(style) || mstyle_get_font_size(style) != 10 || mstyle_get_pattern(style))
                where += sheet->name_unquoted;
        command_undo(window.wbcg);
        return where;
    };
    look_at("One");
    dialog_cell_format(window.wbcg, 2);
    const OpenDialog format("CellFormat");
    // Any size other than 10 would do, as that is what changed() takes for plain.
    format.type("font-size-entry", "14");
    look_at("Two");
    format.press("okbutton");
    EXPECT_EQ(changed(), "One");

    // A link shows in the style of its cell, so changed() can find it in the same way as the font
    // size.
    dialog_hyperlink(window.wbcg, wbcg_cur_scg(window.wbcg));
    const OpenDialog link(window, "hyperlink-dialog");
    link.type("url", "http://example.org");
    look_at("Two");
    link.press("ok_button");
    EXPECT_EQ(changed(), "One");

    dialog_hyperlink(window.wbcg, wbcg_cur_scg(window.wbcg));
    const OpenDialog picked(window, "hyperlink-dialog");
    gtk_combo_box_set_active(GTK_COMBO_BOX(picked["link-type-menu"]), 0);
    // The sheet is changed by its tab while the reference field has the focus, as when a target is
    // picked with the mouse. The text then goes to whatever has the focus in the dialog, so the
    // field must have kept it or got it back.
    gtk_widget_grab_focus(gtk_grid_get_child_at(GTK_GRID(picked["internal-link-box"]), 1, 0));
    gtk_notebook_set_current_page(GTK_NOTEBOOK(window.wbcg->notebook), 1);
    window.settle();
    gtk_entry_set_text(GTK_ENTRY(gtk_window_get_focus(GTK_WINDOW(picked.dialog))), "Two!A4");
    picked.press("ok_button");
    EXPECT_EQ(changed(), "One");

    // A1 of One is copied and added to itself, 1 + 1 = 2, and Two keeps its 7. If the paste went
    // by the sheet in view, One would still hold 1 and Two would hold 8.
    sv_selection_copy(window.view(), window.wbcg);
    dialog_paste_special(window.wbcg);
    const OpenDialog paste(window, "qdl-paste-special");
    paste.choose("oper_add");
    look_at("Two");
    paste.press("ok_button");
    EXPECT_EQ(window.book.value("One!A1") + " " + window.book.value("Two!A1"), "2 7");
}

// B1 refers to a name that doesn't exist yet, so its value shows at each step what the name stands
// for: twice the content of A1, twice a typed number, or #NAME? when there is no such name.
TEST_F(DialogTest, NamesCanBeDefinedMovedAndRemovedAndComeBack)
{
    RealWindow window("7 | =rate*2");
    dialog_define_names(window.wbcg);
    const OpenDialog dialog(window, "define-names-dialog");
    dialog.type("name", "rate");
    // Gives the first row's name, or "none" for an empty list. It isn't a mere look: it also
    // selects that row, which is what the update and delete buttons then work on.
    const auto row_is = [&] {
        GtkTreeIter iter;
        GtkTreeModel *model = gtk_tree_view_get_model(GTK_TREE_VIEW(dialog["name_list"]));
        if (!gtk_tree_model_get_iter_first(model, &iter))
            return std::string("none");
        char *name;
        // GTK hands out a copy of the text, which the caller has to free; OwnedText sees to that
        // below.
        gtk_tree_model_get(model, &iter, 0, &name, -1);
        gtk_tree_selection_select_iter(gtk_tree_view_get_selection(GTK_TREE_VIEW(dialog["name_list"])), &iter);
        return std::string(OwnedText(name).get());
    };
    // The range field is the second one of the table.
    GtkWidget *range = gtk_grid_get_child_at(GTK_GRID(dialog["definition_table"]), 1, 1);
    qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(range), "=$A$1");
    // A1 reads as a cell, 5x starts with a digit and the last one has a space in it. The range is
    // already filled in, so the name alone can be what keeps the list empty.
    for (const char *name : {"A1", "5x", "my rate"}) { // which no formula could use
        dialog.type("name", name);
        dialog.press("add_button");
        EXPECT_EQ(row_is(), "none") << name;
    }
    dialog.type("name", ""); // neither half of a name is dropped
    // OK is refused twice, first for a range without a name and then for a name without a range.
    // The dialog has to stay open both times, as the steps below go on using it.
    dialog.press("ok_button");
    dialog.type("name", "rate");
    qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(range), "");
    dialog.press("ok_button");
    qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(range), "=$A$1");
    dialog.press("add_button");
    EXPECT_EQ(row_is(), "rate");
    // The name now stands for A1, so B1 is 7 * 2.
    EXPECT_EQ(window.book.value("B1"), "14");
    // The scope of the selected name changes as soon as the other button is chosen, without a
    // press on update. A name that belongs to a sheet is listed with the sheet before it.
    dialog.choose("sheet_scope");
    EXPECT_EQ(row_is(), "Sheet1!rate");
    qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(range), "8");
    dialog.choose("workbook_scope"); // what is typed stays, and counts
    dialog.press("update_button");
    EXPECT_EQ(row_is(), "rate");
    EXPECT_EQ(window.book.value("B1"), "16");
    // Before the loop the name stands for 8 and B1 shows 16. The first text is turned down, so 16
    // stays; read as a division it would give a tiny fraction. The second is taken as 1250 and
    // doubled to 2500. The third is a formula, 16/2 = 8, and brings B1 back to 16, which shows
    // that it was taken.
    for (const auto &[typed, result] : {std::pair("3/12/2026", "16"), {"1,250", "2500"}, {"=16/2", "16"}}) {
        qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(range), typed); // a day is no division
        dialog.press("update_button");
        EXPECT_EQ(row_is(), "rate");
        EXPECT_EQ(window.book.value("B1"), result) << typed;
    }
    dialog.press("delete_button");
    EXPECT_EQ(row_is(), "none");
    EXPECT_EQ(window.book.value("B1"), "#NAME?");
    dialog.press("close_button");
    // One undo takes back the deletion alone. If the whole visit to the dialog were a single step,
    // the name would be gone as it was at the start, and B1 would still show #NAME?.
    command_undo(window.wbcg);
    EXPECT_EQ(window.book.value("B1"), "16");
    // Nothing is selected at first, so that what is typed then is a new name.
    dialog_define_names(window.wbcg);
    const OpenDialog again(window, "define-names-dialog");
    window.settle();
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(again["name"])), "");
    again.press("close_button");
}

// A button's letter leaves the focus in the field.
TEST_F(DialogTest, WhatIsBeingTypedCountsWhenAButtonIsPressed)
{
    RealWindow window("1");
    dialog_sheet_order(window.wbcg);
    const OpenDialog manager(window, "sheet-order-dialog");
    auto *list = GTK_TREE_VIEW(manager["sheets"]);
    const Owned<GtkTreePath, gtk_tree_path_free> first(gtk_tree_path_new_first());
    // Passing true starts editing the cell, which puts the focus in its entry, so the new name is
    // typed into the focus widget. Nothing here ends the editing before OK is pressed: the dialog
    // has to take over the unfinished text.
    gtk_tree_view_set_cursor(list, first.get(), gtk_tree_view_get_column(list, 3), true);
    gtk_entry_set_text(GTK_ENTRY(gtk_window_get_focus(GTK_WINDOW(manager.dialog))), "Budget");
    manager.press("ok_button");
    EXPECT_STREQ(window.book.sheet()->name_unquoted.c_str(), "Budget");

    dialog_cell_format(window.wbcg, PAGE_FONT);
    const OpenDialog format("CellFormat");
    GtkWidget *underline = ov_combo_text_get_entry(reinterpret_cast<OvComboText *>(format["underline_combo"]));
    gtk_widget_grab_focus(underline);
    // The text is set without Enter and without a choice from the list, so it must be read when
    // the button is pressed.
    gtk_entry_set_text(GTK_ENTRY(underline), "Single");
    format.press("okbutton");
    EXPECT_EQ(mstyle_get_font_uline(sheet_style_get(window.book.sheet(), 0, 0)), UNDERLINE_SINGLE);
}

TEST_F(DialogTest, SearchListsPlacesAndGoesThere)
{
    RealWindow window("[One]\napple | =\"ap\"&\"ple\"\n[Two]\n1 | apple");
    dialog_search(window.wbcg);
    const OpenDialog dialog(window, "search-dialog");
    GtkWidget *text = gtk_grid_get_child_at(GTK_GRID(dialog["search_table"]), 1, 0);
    gtk_entry_set_text(GTK_ENTRY(text), "apple");
    dialog.choose("scope_workbook");
    dialog.press("search_button");
    // The matches are A1 and B1 of One and B1 of Two. The search itself goes to the first, so one
    // press on next leads to the second and another crosses over to the other sheet.
    EXPECT_EQ(gtk_tree_model_iter_n_children(gtk_tree_view_get_model(GTK_TREE_VIEW(dialog["matches"])), nullptr), 3);
    dialog.press("next_button"); // what a formula gives counts as what is typed
    EXPECT_EQ(window.selection(), "$B$1");
    dialog.press("next_button");
    EXPECT_STREQ(wbcg_cur_sheet(window.wbcg)->name_unquoted.c_str(), "Two");
    EXPECT_EQ(window.selection(), "$B$1");
    // Searching leaves the dialog open, so the test takes it down itself.
    gtk_widget_destroy(dialog.dialog);
}

TEST_F(DialogTest, SearchLeavesTheCursorOutOfHiddenRows)
{
    RealWindow window("n\nfig\npear");
    // The filter covers A1:A3, with n as its heading, and lets only pear through. Row 2, which
    // holds fig, is therefore hidden.
    const Range list = {{0, 0}, {0, 2}};
    qdl_filter_set_condition(qdl_filter_new(window.book.sheet(), &list), 0,
                             qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_string("pear")), true);
    // More than one cell is selected before the dialog opens, so the first search is confined to
    // B1:C3 and can't find the fig in column A.
    window.drag("B1", "C3");
    dialog_search(window.wbcg);
    const OpenDialog dialog(window, "search-dialog");
    gtk_entry_set_text(GTK_ENTRY(gtk_window_get_focus(GTK_WINDOW(dialog.dialog))), "fig");
    dialog.press("search_button");
    EXPECT_STREQ(gtk_label_get_text(GTK_LABEL(dialog["nothing_found"])), "Nothing was found in B1:C3.");
    dialog.choose("scope_sheet");
    dialog.press("search_button");
    EXPECT_EQ(gtk_tree_model_iter_n_children(gtk_tree_view_get_model(GTK_TREE_VIEW(dialog["matches"])), nullptr), 1);
    // The match is listed, but the selection stays where it was, since the cursor would end up in
    // a row that nobody sees. The label says why.
    EXPECT_EQ(window.selection(), "$B$1:$C$3");
    EXPECT_STREQ(gtk_label_get_text(GTK_LABEL(dialog["not_shown"])), "A filter hides row 2.");
    gtk_widget_destroy(dialog.dialog);
}

// The dialog stays open beside the work: what is seen or selected then is what the next search looks at.
TEST_F(DialogTest, TheNextSearchLooksWherePeopleAre)
{
    RealWindow window("[One]\ntea | milk\ntea | milk\n[Two]\nhoney");
    window.drag("B1", "B2");
    dialog_search(window.wbcg);
    const OpenDialog dialog(window, "search-dialog");
    auto *text = GTK_ENTRY(gtk_grid_get_child_at(GTK_GRID(dialog["search_table"]), 1, 0));
    // Gives the number of matches for a word. It turns to the first page of the dialog before it
    // types, as somebody would who starts another search.
    const auto found = [&](const char *word) {
        gtk_notebook_set_current_page(GTK_NOTEBOOK(dialog["notebook"]), 0);
        gtk_entry_set_text(text, word);
        dialog.press("search_button");
        return gtk_tree_model_iter_n_children(gtk_tree_view_get_model(GTK_TREE_VIEW(dialog["matches"])), nullptr);
    };
    // The range B1:B2 holds both milks and no tea, so the two counts tell whether a search keeps
    // to it or takes in the whole sheet.
    EXPECT_EQ(found("milk"), 2);
    EXPECT_EQ(found("tea"), 0); // still in the column
    window.drag("B2", "B2");    // where a match was corrected
    EXPECT_EQ(found("tea"), 0);
    // A1 lies outside B1:B2, and the search before it listed nothing. Clicking there gives up the
    // range, so both teas are found.
    window.drag("A1", "A1");
    EXPECT_EQ(found("tea"), 2);
    gtk_notebook_set_current_page(GTK_NOTEBOOK(dialog["notebook"]), 0);
    // Page 1 is Two. No cell is selected there: looking at the sheet is enough to have it
    // searched.
    gtk_notebook_set_current_page(GTK_NOTEBOOK(window.wbcg->notebook), 1);
    EXPECT_EQ(found("honey"), 1);
    gtk_notebook_set_current_page(GTK_NOTEBOOK(window.wbcg->notebook), 0);
    const CellPos b1 = {1, 0};
    // This selects column B from its first row to the last one a sheet can have, with the cursor
    // in B1.
    sv_selection_set(window.view(), &b1, 1, 0, 1, SHEET_MAX_ROWS - 1);
    EXPECT_EQ(found("milk"), 2);
    // Unlike the click on A1 further up, this one follows a search that listed B1, the cell next
    // to it. The range stays column B, and tea isn't found.
    window.drag("A1", "A1"); // what stands beside a match
    EXPECT_EQ(found("tea"), 0);
    gtk_widget_destroy(dialog.dialog);
}

TEST_F(DialogTest, ReplacesWhereCellsAreSelected)
{
    // The callback below captures nothing, yet it may name a static variable, so the request is
    // handed out that way. No cell is changed, as the callback only keeps what it was asked.
    static SearchReplace asked;
    RealWindow window("x | x\nx | x\nx | x");
    (void)cmd_merge_cells(window.book.wbc, window.book.sheet(), {{{0, 2}, {1, 2}}}, false);
    // A single cell means the whole sheet and A2:B2 means just that range. A3 is merged with B3,
    // so clicking it selects two cells, but it still counts as one and the scope is the sheet.
    for (const auto &[from, to, scope] :
         {std::tuple("A1", "A1", SRS_SHEET), {"A2", "B2", SRS_RANGE}, {"A3", "A3", SRS_SHEET}}) {
        window.drag(from, to);
        dialog_search_replace(window.wbcg, [](WorkbookControlGUI *, SearchReplace &request) { asked = request; });
        const OpenDialog dialog(window, "search-replace-dialog");
        gtk_entry_set_text(GTK_ENTRY(gtk_window_get_focus(GTK_WINDOW(dialog.dialog))), "x");
        dialog.press("ok_button");
        EXPECT_EQ(asked.scope, scope) << to;
    }
}

// Tries the rules of the manager on its rows alone, without opening the dialog. The changes to the
// rows add up from one check to the next, so their order matters.
TEST_F(DialogTest, SheetManagerAsksForWhatItsRowsSay)
{
    TestBook book("[Sheet1]\n1\n[Sheet2]\n2\n[Sheet3]\n3");
    std::vector<SheetRow> rows;
    for (Sheet *sheet : book.wb->sheets)
        rows.push_back(sheet_row(sheet));
    // Gives the text of a refusal, "nothing" if the rows ask for no change, or an empty string if
    // there is something to do. The call that fills change is evaluated before the argument of
    // value_or, so the test for emptiness sees the filled one.
    const auto reason = [&] {
        SheetReorganisation change;
        return sheet_rows_changes(rows, 3, change).value_or(sheet_reorganisation_is_empty(change) ? "nothing" : "");
    };
    EXPECT_EQ(reason(), "nothing");
    rows[0].new_name = "Sheet4";
    // A name that is only typed so far counts as taken: Sheet1 to Sheet3 exist and Sheet4 is in a
    // row, so the next one is Sheet5.
    EXPECT_EQ(sheet_rows_free_name(rows), "Sheet5");
    rows[0].new_name = rows[0].name;
    EXPECT_EQ(reason(), "nothing");
    for (SheetRow &row : rows)
        row.is_visible = false;
    EXPECT_EQ(reason(), "At least one sheet must remain visible!");
    // The rows are still hidden as well, so this also shows that the refusal to delete everything
    // comes before the one about visible sheets.
    for (SheetRow &row : rows)
        row.is_deleted = true;
    EXPECT_EQ(reason(), "You may not delete all sheets in a workbook!");
    // A new sheet doesn't make up for deleting all the old ones; that is refused too, with a text
    // of its own.
    rows.insert(rows.begin(), SheetRow{.new_name = "New"});
    EXPECT_EQ(reason().substr(0, 14), "To replace all");
}

// Sheets come and go by their tabs, too, while the manager is open.
TEST_F(DialogTest, SheetManagerFollowsTheWorkbook)
{
    RealWindow window("[One]\n1\n[Two]\n2\n[Three]\n3");
    Workbook *wb = window.book.wb;
    dialog_sheet_order(window.wbcg);
    const OpenDialog manager(window, "sheet-order-dialog");
    auto *list = GTK_TREE_VIEW(manager["sheets"]);
    // Gives the name in the selected row, or "none". The string is built before the temporary
    // OwnedText frees the copy from GTK.
    const auto selected = [&] {
        GtkTreeIter row;
        GtkTreeModel *model;
        char *name = nullptr;
        if (gtk_tree_selection_get_selected(gtk_tree_view_get_selection(list), &model, &row))
            gtk_tree_model_get(model, &row, 4, &name, -1);
        return std::string(name ? OwnedText(name).get() : "none");
    };
    // The row of the current sheet is selected at first. Moving it makes the list Two, One, Three,
    // but only in the dialog: the workbook keeps its order until OK, so sheets[1] below is still
    // Two.
    manager.press("down_button");
    EXPECT_EQ(selected(), "One");
    workbook_sheet_add(wb, nullptr, false);
    workbook_sheet_delete(wb->sheets[1]);
    EXPECT_EQ(gtk_tree_model_iter_n_children(gtk_tree_view_get_model(list), nullptr), 3);
    EXPECT_EQ(selected(), "One");
    // The list is now One, Three, Sheet1, and moving One down gives the order that is checked at
    // the end.
    manager.press("down_button");
    manager.press("ok_button");
    std::string order;
    for (const Sheet *sheet : wb->sheets)
        order += sheet->name_unquoted.c_str() + std::string(" ");
    EXPECT_EQ(order, "Three One Sheet1 ");
}

TEST_F(DialogTest, SheetManagerFollowsWhatIsDoneWithTheTabs)
{
    RealWindow window("[One]\n1\n[Two]\n2\n[Three]\n3");
    const Workbook *wb = window.book.wb;
    dialog_sheet_order(window.wbcg);
    const OpenDialog manager(window, "sheet-order-dialog");
    // One goes by its tab while the manager still has a row for it.
    scg_delete_sheet_if_possible(wbcg_cur_scg(window.wbcg));
    window.settle();
    manager.press("delete_button"); // Two, which is shown now
    (void)cmd_clone_sheet(window.wbcg, window.book.sheet("Three"));
    manager.press("ok_button");
    ASSERT_EQ(wb->sheets.size(), 2u);
    EXPECT_STREQ(wb->sheets[0]->name_unquoted.c_str(), "Three");
    dialog_sheet_order(window.wbcg);
    const OpenDialog again(window, "sheet-order-dialog");
    // This brings Two back, and the next line protects it behind the manager's back. A row that
    // still says otherwise must not be written over the sheet when OK is pressed, nor may an empty
    // step be added to the undo list.
    command_undo(window.wbcg);
    window.book.sheet("Two")->is_protected = true; // in another window
    const size_t steps = wb->undo_commands.size();
    again.press("ok_button"); // nobody has changed anything in it
    EXPECT_EQ(wb->undo_commands.size(), steps);
    EXPECT_TRUE(window.book.sheet("Two")->is_protected);
}

// Closing the window asks first, and may take it along.
TEST_F(DialogTest, KnowWhatTheyHoldUntilTheyAreAccepted)
{
    RealWindow window("[One]\n1\n[Two]\n2");
    WorkbookControlGUI *wbcg = window.wbcg;
    // Each case opens a dialog, names it and makes one change in it, which is enough for the
    // dialog to count as holding something.
    const struct {
        std::function<void()> open;
        const char *id;
        std::function<void(const OpenDialog &)> change;
    } cases[] = {
        {[&] { dialog_sheet_order(wbcg); }, "sheet-order-dialog", [](const auto &it) { it.press("down_button"); }},
        {[&] { dialog_summary_update(wbcg, true); }, "SummaryInformation",
         [](const auto &it) { it.type("title", "Budget"); }},
        {[&] { dialog_workbook_attr(wbcg); }, "WorkbookAttr",
         [](const auto &it) { it.choose("WorkbookView::show_horizontal_scrollbar", false); }},
        {[&] { dialog_printer_setup(wbcg, wbcg_cur_sheet(wbcg)); }, "print-setup",
         [](const auto &it) { it.choose("center-vertically"); }},
        {[&] { dialog_hyperlink(wbcg, wbcg_cur_scg(wbcg)); }, "hyperlink-dialog",
         [](const auto &it) {
             gtk_combo_box_set_active(GTK_COMBO_BOX(it["link-type-menu"]), 3);
             it.type("url", "example.org");
         }},
        {[&] { dialog_cell_format(wbcg, PAGE_PROTECTION); }, "CellFormat",
         [](const auto &it) { it.choose("protection_locked", false); }},
    };
    GtkWindow *toplevel = wbcg_toplevel(wbcg);
    for (const auto &[open, id, change] : cases) {
        open();
        const OpenDialog dialog(id);
        // Filling in the fields on opening must not count as a change, so everything pending is
        // dealt with before the first check.
        window.settle();
        EXPECT_FALSE(dialog_with_changes(toplevel)) << id;
        change(dialog);
        EXPECT_EQ(dialog_with_changes(toplevel), GTK_WINDOW(dialog.dialog)) << id;
        dialog_accept(GTK_WINDOW(dialog.dialog));
        window.settle();
        EXPECT_FALSE(dialog_with_changes(toplevel)) << id;
        EXPECT_TRUE(workbook_is_dirty(window.book.wb)) << id;
        // The flag is cleared so that the next dialog has to set it again by its own change.
        workbook_set_dirty(window.book.wb, false);
    }
}

// Positions give the column first, so {0, 1} is A2. Inserting one row at the top moves the cell
// with 2 to A3, and the comment has to follow it instead of going to the place the dialog was
// opened for.
TEST_F(DialogTest, ACommentGoesWhereItsCellHasGone)
{
    RealWindow window("1\n2");
    const CellPos a2 = {0, 1}, a3 = {0, 2};
    dialog_cell_comment(window.wbcg, window.book.sheet(), &a2);
    const OpenDialog dialog(window, "cell-comment-dialog");
    gtk_text_buffer_set_text(gtk_text_view_get_buffer(GTK_TEXT_VIEW(dialog["textview"])), "my note", -1);
    (void)cmd_insert_rows(window.book.wbc, window.book.sheet(), 0, 1); // in another window
    dialog.press("ok_button");
    EXPECT_FALSE(cell_has_comment_pos(window.book.sheet(), &a2));
    EXPECT_TRUE(cell_has_comment_pos(window.book.sheet(), &a3));
}
