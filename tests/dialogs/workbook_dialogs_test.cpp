/*
 * Opens the workbook's dialogs over a real window, fills them in by widget name and checks what
 * reached the workbook, its sheets and its undo list. These dialogs don't wait for an answer: the
 * call that opens one returns, and OpenDialog then finds it by its key, so the call has to come
 * first. Several tests press a button more than once, because a dialog with a wrong entry stays
 * open and has to be usable afterwards.
 */
#include "core/command/command.h"
#include "core/formula/name.h"
#include "core/sheet/sheet.h"
#include "core/style/hyperlink.h"
#include "core/workbook/summary.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "dialogs/new_view.h"
#include "gui/sheet_control_gui.h"
#include "support/open_dialog.h"

TEST_F(DialogTest, WorkbookAttributesAreAppliedAndWrongNumbersAreNot)
{
    RealWindow window("1");
    dialog_workbook_attr(window.wbcg);
    const OpenDialog dialog(window, "workbook-attribute-dialog");
    dialog_workbook_attr(window.wbcg); // raises it
    EXPECT_TRUE(dialog.is_sensitive("iteration_table"));
    dialog.choose("iteration_enabled", false);
    EXPECT_FALSE(dialog.is_sensitive("iteration_table"));
    dialog.choose("WorkbookView::show_notebook_tabs", false);
    dialog.choose("recalc_manual");
    // A wrong number and a good one go in with the same press. The good one is taken, while the
    // wrong one is dropped and its field shows 100 again.
    dialog.type("max_iterations", "many");
    dialog.type("iteration_tolerance", "0.5");
    dialog.press("apply_button");
    const Workbook *wb = window.book.wb;
    EXPECT_FALSE(window.wbcg->wb_view->show_notebook_tabs);
    EXPECT_FALSE(wb->recalc_auto || wb->iteration.enabled);
    EXPECT_EQ(wb->iteration.max_number, 100);
    EXPECT_EQ(wb->iteration.tolerance, 0.5);
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(dialog["max_iterations"])), "100");
    dialog.type("iteration_tolerance", "little");
    dialog.press("ok_button"); // it stays, and says why
    // The text that was refused is replaced by the last tolerance that was accepted, so the next
    // press finds a number.
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(dialog["iteration_tolerance"])), "0.5");
    dialog.press("ok_button");
}

TEST_F(DialogTest, WhatHasWaitedIsComputedWithTheNewAttributes)
{
    RealWindow window("10");
    // With both switched off, the cells typed below are left waiting, and their circle isn't
    // resolved until the dialog changes that.
    workbook_autorecalc_enable(window.book.wb, false);
    workbook_iteration_enabled(window.book.wb, false);
    // The two cells depend on each other: A2 = A1 + A2/2, so A2 settles at twice A1. That is 20
    // for the 10 from the start and 2000 for the 1000 typed last.
    window.book.type("A2", "=A1+A3");
    window.book.type("A3", "=A2/2");
    window.book.type("A1", "1000");
    dialog_workbook_attr(window.wbcg);
    const OpenDialog dialog(window, "workbook-attribute-dialog");
    // Both settings arrive with one press. Iteration has to be on before the waiting cells are
    // computed, or the circle would not settle.
    dialog.choose("iteration_enabled");
    dialog.choose("recalc_auto");
    dialog.press("ok_button");
    // Iteration only comes near the limit, so the value is compared with some room.
    EXPECT_NEAR(value_get_as_float(window.book.cell("A2")->value), 2000, 0.01);
}

TEST_F(DialogTest, SummaryChangesWithOneCommand)
{
    RealWindow window("1");
    // Reads the workbook anew at each call, since commands change the title between the checks.
    const auto title = [&] { return summary_item_as_text_by_name("title", workbook_metadata(window.book.wb)); };
    dialog_summary_update(window.wbcg, true);
    const OpenDialog dialog(window, "summary-dialog");
    // Nothing was typed, so accepting must not leave an empty command behind to be undone.
    dialog.press("apply_button");
    EXPECT_TRUE(window.book.wb->undo_commands.empty());
    dialog.type("title", "Budget");
    dialog.type("company", "Ours");
    dialog.press("apply_button");
    EXPECT_EQ(title(), "Budget");
    // Two fields were changed, yet one undo has to take both back.
    EXPECT_EQ(window.book.wb->undo_commands.size(), 1u);
    command_undo(window.wbcg);
    EXPECT_EQ(title(), "");
    // The open dialog follows an undo. Otherwise the next press would bring the old title back.
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(dialog["title"])), "");
    dialog.type("title", "Plan");
    workbook_set_uri(window.book.wb, "file:///tmp/plan.quadrel"); // it is saved before the title is accepted
    // Brings back "Budget" and "Ours". The company's field follows, but the title typed meanwhile
    // is kept: the last check finds "Plan", not "Budget".
    command_redo(window.wbcg);
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(dialog["company"])), "Ours");
    dialog.press("ok_button");
    EXPECT_EQ(title(), "Plan");
}

TEST_F(DialogTest, AWordThatWasTypedIsLeftAloneByAutocorrect)
{
    RealWindow window("1");
    dialog_autocorrect(window.wbcg);
    const OpenDialog dialog(window, "AutoCorrect");
    dialog.type("init_caps_entry", "ABi");
    dialog.press("ok_button");
    // Both words begin with two capitals. Only "OEm" is corrected, because "ABi" was entered as an
    // exception.
    window.book.type("A1", "ABi and OEm");
    EXPECT_EQ(window.book.value("A1"), "ABi and Oem");
}

TEST_F(DialogTest, ZoomShowsThePresetAndChangesTheChosenSheets)
{
    const struct {
        double factor;
        const char *button;
        // What the spin button shows, in whole percent: 0.746 is 74.6, which rounds to 75 and so
        // also picks that preset. 0.8 matches no preset and falls to the custom button.
        int percent;
    } cases[] = {{0.75, "radio_75", 75}, {0.8, "radio_custom", 80}, {0.746, "radio_75", 75}};
    RealWindow window("[One]\n1\n[Two]\n2");
    Sheet *one = window.book.wb->sheets[0], *two = window.book.wb->sheets[1];
    for (const auto &[factor, button, percent] : cases) {
        sheet_set_zoom_factor(one, factor, false, true);
        dialog_zoom(window.wbcg, one);
        const OpenDialog dialog(window, "zoom-dialog");
        EXPECT_TRUE(gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(dialog[button]))) << factor;
        EXPECT_EQ(gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(dialog["zoom"])), percent);
        // Closed before the next round, so that each factor is shown by a dialog opened for it.
        gtk_widget_destroy(dialog.dialog);
    }
    dialog_zoom(window.wbcg, one);
    const OpenDialog dialog(window, "zoom-dialog");
    gtk_tree_selection_select_all(gtk_tree_view_get_selection(GTK_TREE_VIEW(dialog["sheet_list"])));
    dialog.choose("radio_200");
    dialog.press("ok_button");
    // Both sheets are at 2, hence the sum of 4, and a single command covers them.
    EXPECT_EQ(one->last_zoom_factor_used + two->last_zoom_factor_used, 4);
    EXPECT_EQ(window.book.wb->undo_commands.size(), 1u);
}

TEST_F(DialogTest, LongSheetNamesLeaveTheOtherColumnsInView)
{
    RealWindow window("[Quarterly sales of garden furniture by region and product 2026]\n1");
    // Takes a dialog that is already open, tells whether its list is wider than its view, and
    // closes it.
    const auto scrolls = [&](const char *key, const char *list) {
        const OpenDialog dialog(window, key);
        window.settle();
        GtkAdjustment *across = gtk_scrollable_get_hadjustment(GTK_SCROLLABLE(dialog[list]));
        // A list that hasn't been laid out has next to no width, and the comparison below would
        // then say nothing about names.
        EXPECT_GT(gtk_adjustment_get_page_size(across), 100) << key;
        // The upper bound is the width of the content and the page size the width in view. It is
        // read before the dialog goes, because the adjustment goes with it.
        const bool wider = gtk_adjustment_get_upper(across) > gtk_adjustment_get_page_size(across);
        gtk_widget_destroy(dialog.dialog);
        return wider;
    };
    dialog_sheet_order(window.wbcg);
    EXPECT_FALSE(scrolls("sheet-order-dialog", "sheets"));
    dialog_goto_cell(window.wbcg);
    EXPECT_FALSE(scrolls("goto-dialog", "names_view"));
    dialog_zoom(window.wbcg, window.book.sheet());
    EXPECT_FALSE(scrolls("zoom-dialog", "sheet_list"));
}

TEST_F(DialogTest, AnotherWindowOpensOnTheSameWorkbook)
{
    // A single screen needs no number. With two, each is numbered and the current one is marked.
    EXPECT_EQ(screen_label(0, 0, 1), "This screen");
    EXPECT_EQ(screen_label(0, 0, 2) + ", " + screen_label(1, 0, 2), "Screen 0 [This screen], Screen 1");

    RealWindow window("1");
    const size_t before = window.book.wb->wb_views.size();
    dialog_new_view(window.wbcg);
    const OpenDialog dialog(window, "view-dialog");
    dialog.choose("location_elsewhere");
    dialog.type("location_display_name", ":6553");
    dialog.press("ok_button");
    // The display can't be opened, so no view may be left behind, and the dialog has to stay for
    // another choice.
    EXPECT_EQ(window.book.wb->wb_views.size(), before);
    // Buttons of one group exclude each other, so turning on the group's first entry turns
    // location_elsewhere off.
    gtk_toggle_button_set_active(
        GTK_TOGGLE_BUTTON(gtk_radio_button_get_group(GTK_RADIO_BUTTON(dialog["location_elsewhere"]))->data), true);
    dialog.press("ok_button");
    EXPECT_EQ(window.book.wb->wb_views.size(), before + 1);
    window.settle();
}

TEST_F(DialogTest, ALinkToACellLeadsThereFromOtherSheets)
{
    RealWindow window("[Week 1]\nPlan\n[Two]\n");
    // There is no sheet in this position, so the name defined with it belongs to the whole
    // workbook.
    const ParsePos anywhere = {{0, 0}, nullptr, window.book.wb};
    // Columns and rows count from 0, so this is the single cell A3.
    const Range a3 = {{0, 2}, {0, 2}};
    Value *prices = value_new_cellrange_r(window.book.sheet("Two"), &a3);
    (void)expr_name_add(&anywhere, "prices", qdl_expr_new_constant(prices), nullptr, true);
    // A plain cell gets the sheet it was typed on, quoted because "Week 1" has a blank; without it
    // the link would lead to A20 of whichever sheet is shown. A name is found from everywhere and
    // stays as typed.
    for (const auto &[typed, target] : {std::pair("A20", "'Week 1'!A20"), {"prices", "prices"}}) {
        dialog_hyperlink(window.wbcg, wbcg_cur_scg(window.wbcg));
        const OpenDialog dialog(window, "hyperlink-dialog");
        gtk_combo_box_set_active(GTK_COMBO_BOX(dialog["link-type-menu"]), 0);
        // The entry is inside a compound widget. Giving that the focus passes it on to the entry,
        // which the next line then gets from the window.
        gtk_widget_grab_focus(gtk_grid_get_child_at(GTK_GRID(dialog["internal-link-box"]), 1, 0));
        gtk_entry_set_text(GTK_ENTRY(gtk_window_get_focus(GTK_WINDOW(dialog.dialog))), typed);
        dialog.press("ok_button");
        const CellPos here = {0, 0};
        const QdlHLink *link = sheet_hlink_find(window.book.sheet(), &here);
        EXPECT_STREQ(link ? qdl_hlink_get_target(link) : "none", target);
    }
}

TEST_F(DialogTest, AWebAddressIsCompletedAndLinksGoWhenTheyLeadNowhere)
{
    RealWindow window("1\n | 2");
    const CellPos here = {0, 0};
    // Returns the target at A1 wherever the cursor is. Calls made from another cell therefore
    // ignore the result and look at that cell themselves.
    const auto follow_up = [&](const char *typed) -> std::string {
        dialog_hyperlink(window.wbcg, wbcg_cur_scg(window.wbcg));
        const OpenDialog dialog(window, "hyperlink-dialog");
        dialog.type("url", typed);
        dialog.press("ok_button");
        const QdlHLink *link = sheet_hlink_find(window.book.sheet(), &here);
        return link ? qdl_hlink_get_target(link) : "none";
    };
    for (const auto &[typed, target] : {std::pair("www.example.org", "http://www.example.org"),
                                        {"example.org:8080/a", "http://example.org:8080/a"},
                                        {"https://example.org", "https://example.org"},
                                        {"", "none"}})
        EXPECT_EQ(follow_up(typed), target);
    EXPECT_EQ(window.book.wb->undo_commands.size(), 4u);
    // A cell that has a content keeps it; only its link changes.
    EXPECT_EQ(window.book.value("A1"), "1");
    window.click("B1"); // which would show nothing to click
    follow_up("example.org");
    EXPECT_EQ(window.book.value("B1"), "http://example.org");
    // The cell is empty again, so the next address is written into it as the first one was.
    window.key(GDK_KEY_Delete);
    follow_up("example.net");
    EXPECT_EQ(window.book.value("B1"), "http://example.net");
    const CellPos b1 = {1, 0}, b2 = {1, 1};
    // Selects B1 to B2, of which only B1 has a link.
    sv_selection_set(window.view(), &b1, 1, 0, 1, 1);
    dialog_hyperlink(window.wbcg, wbcg_cur_scg(window.wbcg));
    OpenDialog(window, "hyperlink-dialog").press("ok_button"); // what it shows is for both
    const QdlHLink *second = sheet_hlink_find(window.book.sheet(), &b2);
    EXPECT_STREQ(second ? qdl_hlink_get_target(second) : "none", "http://example.net");
    window.click("C1");
    dialog_hyperlink(window.wbcg, wbcg_cur_scg(window.wbcg));
    const OpenDialog mail(window, "hyperlink-dialog");
    gtk_combo_box_set_active(GTK_COMBO_BOX(mail["link-type-menu"]), 2);
    mail.type("email-subject", "Order");
    mail.press("ok_button"); // it waits for the address
    mail.type("email-address", "ann@example.org");
    mail.press("ok_button");
    // The cell shows only the address, without the subject.
    EXPECT_EQ(window.book.value("C1"), "ann@example.org");
    window.drag("A1", "C1"); // several people
    // A1 has no link and B1 and C1 lead to different places, so the empty field stands for no
    // common target. Accepting it must not remove them. Only the count shows this, as follow_up
    // looks at A1.
    const size_t commands = window.book.wb->undo_commands.size();
    EXPECT_EQ(follow_up(""), "none");
    EXPECT_EQ(window.book.wb->undo_commands.size(), commands);
}
