/*
 * Checks the dialog that formats cells, from the arithmetic behind clicks on its samples to its
 * effect on the sheet. The dialog tests give cells their styles, select a range, open the dialog
 * on a page, operate its widgets by name and then read the styles back. Most of them turn on what
 * counts as chosen, since untouched attributes must stay as they were, even where the selected
 * cells differ. Messages that hold up the dialog are answered by a helper, which has to be called
 * before the press that brings them up.
 */
#include "dialogs/cell_format.h"

#include "core/command/command.h"
#include "core/formula/expr.h"
#include "core/sheet/sheet.h"
#include "core/style/sheet_style.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook.h"
#include "dialogs/dialogs.h"
#include "gui/cell_editing.h"
#include "support/open_dialog.h"

#include <glib/gi18n-lib.h>

TEST(CellFormat, AClickOnTheSampleMeansTheNearestBorder)
{
    // The same point can mean different borders, depending on how much is selected. At 75,50 it is
    // the horizontal line between rows but the vertical one between columns, and at 100,30 the two
    // diagonals change places between one cell and several columns.
    const struct {
        int mask;
        double x, y;
        StyleBorderLocation place;
    } cases[] = {{SELECTED_CELL, 15, 90, STYLE_BORDER_LEFT},         {SELECTED_CELL, 100, 15, STYLE_BORDER_TOP},
                 {SELECTED_CELL, 100, 85, STYLE_BORDER_BOTTOM},      {SELECTED_CELL, 135, 50, STYLE_BORDER_RIGHT},
                 {SELECTED_CELL, 100, 30, STYLE_BORDER_DIAG},        {SELECTED_CELL, 100, 70, STYLE_BORDER_REV_DIAG},
                 {SELECTED_ROWS, 100, 60, STYLE_BORDER_DIAG},        {SELECTED_ROWS, 100, 70, STYLE_BORDER_REV_DIAG},
                 {SELECTED_ROWS, 75, 50, STYLE_BORDER_HORIZ},        {SELECTED_COLUMNS, 75, 50, STYLE_BORDER_VERT},
                 {SELECTED_COLUMNS, 100, 30, STYLE_BORDER_REV_DIAG}, {SELECTED_COLUMNS, 110, 30, STYLE_BORDER_DIAG},
                 {SELECTED_BOTH, 75, 50, STYLE_BORDER_VERT},         {SELECTED_BOTH, 60, 50, STYLE_BORDER_HORIZ},
                 {SELECTED_BOTH, 110, 60, STYLE_BORDER_DIAG}};
    for (const auto &[mask, x, y, place] : cases)
        EXPECT_EQ(border_under(mask, x, y), place) << mask << ": " << x << "," << y;
}

TEST(CellFormat, TextTurnsTowardsThePointer)
{
    // The numbers fit a pivot at 15,100 with y growing downwards. The point 65,50 lies 50 to the
    // right and 50 above, which makes 45 degrees. Points left of the pivot count as straight above
    // or below it, or as level with it.
    const struct {
        double x, y;
        int degrees;
    } cases[] = {{95, 100, 0}, {65, 50, 45}, {15, 180, -90}, {0, 20, 90}, {0, 100, 0}};
    for (const auto &[x, y, degrees] : cases)
        EXPECT_EQ(rotation_at(x, y), degrees) << x << "," << y;
}

namespace
{
void select(const RealWindow &window, const Range &range)
{
    sv_go_to(window.view(), range);
}

const QdlStyle *style_at(const RealWindow &window, int col, int row)
{
    return sheet_style_get(window.book.sheet(), col, row);
}
int line_at(const RealWindow &window, int col, int row, MStyleElementType side)
{
    return mstyle_get_border(style_at(window, col, row), side)->line_type;
}

// To the next message that is waited for.
void answer(int response)
{
    // This runs from the message's own main loop, since the press that opens the message doesn't
    // return until it is answered. Returning true keeps it waiting while there is no modal dialog
    // yet, and false ends it after one answer. The response travels in the data pointer because a
    // plain C callback can't capture it.
    const auto respond = [](void *response) -> gboolean {
        // The list belongs to the caller, the windows in it don't.
        const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
        for (const GList *link = windows.get(); link; link = link->next)
            if (GTK_IS_DIALOG(link->data) && gtk_window_get_modal(GTK_WINDOW(link->data))) {
                gtk_dialog_response(GTK_DIALOG(link->data), GPOINTER_TO_INT(response));
                return false;
            }
        return true;
    };
    g_idle_add(respond, GINT_TO_POINTER(response));
}
} // namespace

TEST_F(DialogTest, FormattingChangesOnlyWhatWasChosen)
{
    RealWindow window("1\n2");
    // A1 is bold and A2 isn't, so a dialog that applied more than the size would make them alike.
    QdlStyle *bold = mstyle_new();
    mstyle_set_font_bold(bold, true);
    const Range first = {{0, 0}, {0, 0}};
    sheet_style_apply_range(window.book.sheet(), &first, bold);
    select(window, {{0, 0}, {0, 1}});
    const std::string before = snapshot(window.book.wb);

    dialog_cell_format(window.wbcg, PAGE_FONT);
    const OpenDialog dialog("CellFormat");
    // Pending events run first, so that filling in the widgets can't pass for a choice unnoticed.
    window.settle();
    EXPECT_FALSE(dialog.is_sensitive("applybutton"));
    dialog.type("font-size-entry", "0");
    dialog.press("okbutton"); // it stays, and says why
    // A size of 0 is refused, so no command was recorded.
    EXPECT_TRUE(window.book.wb->undo_commands.empty());
    dialog.type("font-size-entry", "14");
    EXPECT_TRUE(dialog.is_sensitive("applybutton"));
    dialog.press("okbutton");
    for (const int row : {0, 1}) {
        EXPECT_EQ(mstyle_get_font_size(style_at(window, 0, row)), 14);
        EXPECT_EQ(mstyle_get_font_bold(style_at(window, 0, row)), row == 0);
    }
    // Both cells are changed by one command, and one undo must bring back exactly the earlier
    // state.
    EXPECT_EQ(window.book.wb->undo_commands.size(), 1u);
    command_undo(window.wbcg);
    EXPECT_EQ(snapshot(window.book.wb), before);
}

TEST_F(DialogTest, WhereCellsDifferWhateverIsChosenCounts)
{
    RealWindow window("1\n2");
    // A1 gets unusual values and A2 keeps the defaults, so the two differ in everything that is
    // chosen below. Choosing a default must then count as a change, although it would be none for
    // A2 alone.
    QdlStyle *unusual = mstyle_new();
    mstyle_set_format_text(unusual, "0%");
    mstyle_set_align_h(unusual, HALIGN_LEFT);
    mstyle_set_align_v(unusual, VALIGN_TOP);
    mstyle_set_indent(unusual, 3);
    mstyle_set_wrap_text(unusual, true);
    mstyle_set_font_strike(unusual, true);
    mstyle_set_pattern(unusual, 3);
    mstyle_set_content_locked(unusual, false);
    mstyle_set_validation(unusual,
                          validation_new(VALIDATION_STYLE_STOP, VALIDATION_TYPE_TEXT_LENGTH, VALIDATION_OP_LT, nullptr,
                                         nullptr, qdl_expr_new_constant(value_new_int(9)), nullptr, true, false));
    const Range first = {{0, 0}, {0, 0}};
    sheet_style_apply_range(window.book.sheet(), &first, unusual);
    select(window, {{0, 0}, {0, 1}});
    dialog_cell_format(window.wbcg, PAGE_ALIGNMENT);
    const OpenDialog dialog("CellFormat");
    auto *indent = GTK_SPIN_BUTTON(dialog["halign_indent"]);
    gtk_spin_button_update(indent); // as when it is left
    // The indents are 3 and 0, so the field stays empty. Leaving it that way must not turn into a
    // number.
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(indent)), "");
    EXPECT_FALSE(dialog.is_sensitive("applybutton"));

    const Owned<GtkTreePath, gtk_tree_path_free> general(gtk_tree_path_new_first());
    gtk_tree_selection_select_path(gtk_tree_view_get_selection(GTK_TREE_VIEW(dialog["format_menu"])), general.get());
    // Setting the text isn't enough: the update makes the spin button take it as its value.
    gtk_entry_set_text(GTK_ENTRY(indent), "0");
    gtk_spin_button_update(indent);
    for (const char *id : {"halign_general", "valign_center", "gp_solid", "protection_locked"})
        dialog.choose(id);
    // The buttons start out undecided. The first press settles them as on, and the second makes
    // off a real choice.
    for (const char *id : {"align_wrap", "strikethrough_button"}) {
        dialog.choose(id);
        EXPECT_FALSE(gtk_toggle_button_get_inconsistent(GTK_TOGGLE_BUTTON(dialog[id])));
        dialog.choose(id, false);
    }
    // Allowing any value has to remove the rule from A1, as A2 has none.
    gtk_combo_box_set_active(GTK_COMBO_BOX(dialog["validation_constraint_type"]), VALIDATION_TYPE_ANY);
    dialog.press("okbutton");
    // The whole styles are compared, so an attribute that was chosen but not applied to both cells
    // would show up.
    EXPECT_TRUE(mstyle_equal(style_at(window, 0, 0), style_at(window, 0, 1)));
    EXPECT_EQ(mstyle_get_align_v(style_at(window, 0, 0)), VALIGN_CENTER);
    EXPECT_EQ(mstyle_get_pattern(style_at(window, 0, 0)), 1);
}

TEST_F(DialogTest, BordersAreSetClearedAndLeftAlone)
{
    RealWindow window("1 | 2\n3 | 4");
    select(window, {{0, 0}, {1, 1}});
    dialog_cell_format(window.wbcg, PAGE_BORDER);
    const OpenDialog dialog("CellFormat");
    dialog.choose("line_pattern_medium");
    // The line patterns exclude each other.
    EXPECT_FALSE(gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(dialog["line_pattern_thin"])));
    dialog.press("outline_border");
    dialog.press("applybutton");
    EXPECT_EQ(line_at(window, 0, 0, MSTYLE_BORDER_TOP), STYLE_BORDER_MEDIUM);
    EXPECT_EQ(line_at(window, 1, 1, MSTYLE_BORDER_RIGHT), STYLE_BORDER_MEDIUM);
    // The outline touches the outer edges of A1:B2. The right edge of A1 lies inside.
    EXPECT_EQ(line_at(window, 0, 0, MSTYLE_BORDER_RIGHT), STYLE_BORDER_NONE);

    // A pressed edge takes another look first, and goes with the next press.
    dialog.choose("line_pattern_double");
    // The top edge is medium and the chosen line is double, so this press redraws the edge and
    // leaves the button down. A further press would release it.
    dialog.choose("top_border", false);
    EXPECT_TRUE(gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(dialog["top_border"])));
    dialog.press("applybutton");
    EXPECT_EQ(line_at(window, 0, 0, MSTYLE_BORDER_TOP), STYLE_BORDER_DOUBLE);
    // The other edges keep the line they were given before.
    EXPECT_EQ(line_at(window, 0, 0, MSTYLE_BORDER_LEFT), STYLE_BORDER_MEDIUM);
    dialog.press("no_border");
    dialog.press("okbutton");
    for (const MStyleElementType side : {MSTYLE_BORDER_TOP, MSTYLE_BORDER_LEFT})
        EXPECT_EQ(line_at(window, 0, 0, side), STYLE_BORDER_NONE);
}

TEST_F(DialogTest, AClearedBackgroundRemembersItsPattern)
{
    RealWindow window("1");
    dialog_cell_format(window.wbcg, PAGE_BACKGROUND);
    const OpenDialog dialog("CellFormat");
    const auto pattern_after = [&](auto choose) {
        // The colour button has no name of its own here and is found as the first child of its
        // box. Apply leaves the dialog open, so the calls build on one another.
        const Owned<GList, g_list_free> children(gtk_container_get_children(GTK_CONTAINER(dialog["back_color_hbox"])));
        choose(static_cast<OvComboColor *>(children->data));
        dialog.press("applybutton");
        return mstyle_get_pattern(style_at(window, 0, 0));
    };
    dialog.choose("gp_50grey");
    EXPECT_EQ(pattern_after([](OvComboColor *) {}), 3);
    // The default colour takes the fill away, so the pattern becomes 0. Choosing a colour
    // afterwards must bring back 3, the grey from before, and not a solid fill.
    EXPECT_EQ(pattern_after(ov_combo_color_set_color_to_default), 0);
    EXPECT_EQ(pattern_after([](OvComboColor *combo) { ov_combo_color_set_color(combo, 0xff0000ff); }), 3);
    // The colour is given as red, green, blue and opacity, so its green part is 0.
    EXPECT_EQ(mstyle_get_color(style_at(window, 0, 0), MSTYLE_COLOR_BACK)->color.green, 0);
    gtk_widget_destroy(dialog.dialog);
}

TEST_F(DialogTest, APatternLeavesColoursThatDiffer)
{
    RealWindow window("1\n2");
    const OvColor colours[] = {0xff0000ff, 0x0000ffff};
    for (const int row : {0, 1}) {
        QdlStyle *filled = mstyle_new();
        mstyle_set_pattern(filled, 1);
        // One cell is red and the other blue, so the dialog has no common colour to show and must
        // not write one when the pattern changes.
        mstyle_set_color(filled, MSTYLE_COLOR_BACK, style_color_new_ov(colours[row]));
        const Range cell = {{0, row}, {0, row}};
        sheet_style_apply_range(window.book.sheet(), &cell, filled);
    }
    select(window, {{0, 0}, {0, 1}});
    dialog_cell_format(window.wbcg, PAGE_BACKGROUND);
    const OpenDialog dialog("CellFormat");
    dialog.choose("gp_horiz");
    dialog.press("okbutton");
    for (const int row : {0, 1}) {
        EXPECT_EQ(mstyle_get_pattern(style_at(window, 0, row)), 7);
        EXPECT_EQ(style_color_as_ov(mstyle_get_color(style_at(window, 0, row), MSTYLE_COLOR_BACK)), colours[row]);
    }
}

TEST_F(DialogTest, AListOfAllowedValuesIsTyped)
{
    RealWindow window("1\n2\n3");
    select(window, {{2, 4}, {2, 4}});
    dialog_cell_format(window.wbcg, PAGE_VALIDATION);
    const OpenDialog dialog("CellFormat");
    const auto choose = [&](const char *id, int row) { gtk_combo_box_set_active(GTK_COMBO_BOX(dialog[id]), row); };
    const auto expression = [&](int row, const char *text) {
        // The entries are reached by their place in the grid. The first one is in grid row 2, the
        // second in row 3.
        GtkWidget *entry = gtk_grid_get_child_at(GTK_GRID(dialog["validation_criteria_table"]), 1, 2 + row);
        qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(entry), text);
    };
    choose("validation_constraint_type", VALIDATION_TYPE_IN_LIST);
    expression(0, "=A1:A3");
    dialog.press("applybutton");
    const Validation *v = mstyle_get_validation(style_at(window, 2, 4));
    ASSERT_TRUE(v);
    ParsePos pp;
    parse_pos_init_sheet(&pp, window.book.sheet());
    // The range was typed as A1:A3 but is kept absolute, so that all cells under the rule share
    // one list.
    EXPECT_EQ(qdl_expr_as_string(v->expr[0].get(), &pp, qdl_expr_conventions_default), "$A$1:$A$3");
    EXPECT_EQ(v->op, VALIDATION_OP_NONE);
    EXPECT_EQ(v->style, VALIDATION_STYLE_STOP); // else the rule would do nothing

    for (const char *unusable : {"Berlin", "$A$1,$A$3"}) { // would be a name, and were pointed at
        expression(0, unusable);
        answer(GTK_RESPONSE_NO);
        dialog.press("applybutton");
        // After the answer "no" the cell must still hold the very same rule object, not an equal
        // copy.
        EXPECT_EQ(mstyle_get_validation(style_at(window, 2, 4)), v);
    }
    // Commas and semicolons both separate the items. Amounts, percentages and times become
    // numbers, with 10:30 as 10.5 / 24 = 0.4375, while 5/6 stays text instead of turning into a
    // date. Quotation marks inside an item are escaped.
    for (const auto &[typed, values] :
         {std::pair("Berlin, Hamburg", "{\"Berlin\";\"Hamburg\"}"),
          {"A1;A2;B1", "{\"A1\";\"A2\";\"B1\"}"},
          {"$5;1000;7%;5/6;8\" wide;10:30", "{5;1000;0.07;\"5/6\";\"8\\\" wide\";0.4375}"}}) {
        expression(0, typed);
        dialog.press("applybutton");
        EXPECT_EQ(qdl_expr_as_string(mstyle_get_validation(style_at(window, 2, 4))->expr[0].get(), &pp,
                                     qdl_expr_conventions_default),
                  values);
    }

    // A limit moves along with the cells, as in a formula.
    choose("validation_constraint_type", VALIDATION_TYPE_AS_INT);
    choose("validation_operator", VALIDATION_OP_GT);
    expression(0, "=B5+$A$1");
    dialog.press("applybutton");
    // The rule was entered for C5 and is read as seen from C6. The relative B5 becomes B6, and
    // $A$1 stays.
    const CellPos below = {2, 5};
    EXPECT_EQ(qdl_expr_as_string(mstyle_get_validation(style_at(window, 2, 4))->expr[0].get(),
                                 parse_pos_init(&pp, nullptr, window.book.sheet(), below.col, below.row),
                                 qdl_expr_conventions_default),
              "B6+$A$1");

    // A range without its end is no rule. Whoever wants to mend it is led there, and nothing is applied.
    choose("validation_operator", VALIDATION_OP_BETWEEN);
    expression(0, "1");
    // Another page is opened first, because otherwise the return to the validation page couldn't
    // be seen.
    gtk_notebook_set_current_page(GTK_NOTEBOOK(dialog["notebook"]), PAGE_FONT);
    answer(GTK_RESPONSE_NO);
    dialog.press("okbutton");
    EXPECT_EQ(gtk_notebook_get_current_page(GTK_NOTEBOOK(dialog["notebook"])), PAGE_VALIDATION);
    EXPECT_TRUE(mstyle_get_validation(style_at(window, 2, 4)));
    // With "yes" the dialog goes ahead without the unfinished rule, which also removes the earlier
    // one.
    answer(GTK_RESPONSE_YES);
    dialog.press("okbutton");
    EXPECT_FALSE(mstyle_get_validation(style_at(window, 2, 4)));
}

TEST_F(DialogTest, OfTwoFormatDialogsTheFirstTakesRanges)
{
    RealWindow window("1");
    dialog_cell_format(window.wbcg, PAGE_ALIGNMENT);
    const OpenDialog first("CellFormat");
    gtk_notebook_set_current_page(GTK_NOTEBOOK(first["notebook"]), PAGE_PROTECTION);
    // The second dialog opens on the page that the first one was turned to, though the first is
    // still open.
    dialog_cell_format(window.wbcg, PAGE_SEEN_LAST);
    const OpenDialog second("CellFormat");
    // Both are looked up by the same name. If the lookup gave the first one again, it would be
    // destroyed twice below.
    ASSERT_NE(first.dialog, second.dialog);
    EXPECT_EQ(gtk_notebook_get_current_page(GTK_NOTEBOOK(second["notebook"])), PAGE_PROTECTION);
    // The window has one dialog that takes ranges. Closing the second must not take that place
    // from the first, and closing the first must free it.
    gtk_widget_destroy(second.dialog);
    EXPECT_EQ(wbcg_edit_get_guru(window.wbcg), first.dialog);
    gtk_widget_destroy(first.dialog);
    EXPECT_FALSE(wbcg_edit_get_guru(window.wbcg));
}

TEST_F(DialogTest, WhatLockedCellsRefuseStaysInTheDialog)
{
    RealWindow window("1");
    // A cell is locked unless told otherwise, so protection is enough to make it refuse a new
    // style.
    window.wbcg->wb_view->is_protected = true;
    dialog_cell_format(window.wbcg, PAGE_ALIGNMENT);
    const OpenDialog dialog("CellFormat");
    dialog.choose("halign_right");
    // Aligning to the right makes the indent available, even though nothing has been applied yet.
    EXPECT_TRUE(dialog.is_sensitive("halign_indent"));
    answer(GTK_RESPONSE_OK);
    dialog.press("okbutton");
    EXPECT_EQ(mstyle_get_align_h(style_at(window, 0, 0)), HALIGN_GENERAL);
    // The refused alignment is still waiting, so it can be tried again.
    EXPECT_TRUE(dialog.is_sensitive("applybutton"));
    // Now one press has to do both. The protection must go first, or the alignment would be
    // refused again.
    dialog.choose("protection_sheet_protected", false);
    dialog.press("okbutton");
    EXPECT_EQ(mstyle_get_align_h(style_at(window, 0, 0)), HALIGN_RIGHT);
    EXPECT_FALSE(window.wbcg->wb_view->is_protected);
}

TEST_F(DialogTest, CellsAreUnlockedBeforeTheRestIsProtected)
{
    RealWindow window("1");
    dialog_cell_format(window.wbcg, PAGE_PROTECTION);
    const OpenDialog dialog("CellFormat");
    // Here the order is the other way round: the cell has to be unlocked while the sheet is still
    // open, since a protected sheet would refuse it.
    dialog.choose("protection_locked", false);
    dialog.choose("protection_sheet_protected");
    dialog.press("okbutton");
    EXPECT_FALSE(mstyle_get_content_locked(style_at(window, 0, 0)));
    EXPECT_TRUE(window.wbcg->wb_view->is_protected);
}

TEST_F(DialogTest, AfterApplyNothingIsLeftForOk)
{
    RealWindow window("1");
    dialog_cell_format(window.wbcg, PAGE_PROTECTION);
    const OpenDialog dialog("CellFormat");
    dialog.choose("protection_sheet_protected");
    dialog.press("applybutton");
    // Applying the same changes again would meet the new protection and bring up a message that
    // nobody answers. The dialog therefore has to forget what was applied, and OK just closes it.
    dialog.press("okbutton"); // the cell is locked by now
    EXPECT_FALSE(wbcg_edit_get_guru(window.wbcg));
}
