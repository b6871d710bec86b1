/*
 * Picks ranges for the formula being edited, by pointer, keys or headers, and selects whole
 * columns, rows or the sheet when nothing is being picked. `scg->rangesel` holds the two corners
 * and the range shown, and `wbcg->rangesel` names the grid that is picking; start and stop set and
 * clear both together. scg_rangesel_bound is the usual way in: it starts picking if need be, and
 * rangesel_changed then writes the range into the entry and moves the frames.
 */
#include "gui/range_selection.h"

#include "core/format/format.h"
#include "core/sheet/find_boundary.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/frozen_panes.h"
#include "core/workbook/selection.h"
#include "gui/grid_canvas.h"
#include "gui/grid_objects.h"
#include "gui/scrolling.h"
#include "gui/workbook_control_gui.h"

#include <algorithm>

static QdlExprEntry *entry_of(const SheetControlGUI *scg)
{
    return wbcg_get_entry_logical(scg_get_wbcg(scg));
}

// The corners may come in any order: column 5, row 1 and column 2, row 4 span columns 2 to 5 and
// rows 1 to 4.
static Range spanned(const CellPos &a, const CellPos &b)
{
    return {{std::min(a.col, b.col), std::min(a.row, b.row)}, {std::max(a.col, b.col), std::max(a.row, b.row)}};
}

// Writes the range into the entry, which may make more of it, and so may merged regions.
static void rangesel_changed(SheetControlGUI *scg, int base_col, int base_row, int move_col, int move_row)
{
    scg_get_wbcg(scg)->edit_line.word_is_refused = false; // Enter is about this range now
    auto &rangesel = scg->rangesel;
    // The corners stay as they were given, while `shown` may grow below. Extending goes on from
    // the corners, so a merged region crossed on the way doesn't enlarge the range for good.
    rangesel.fixed_corner = {base_col, base_row};
    rangesel.moving_corner = {move_col, move_row};
    rangesel.shown = spanned(rangesel.fixed_corner, rangesel.moving_corner);

    QdlExprEntry *entry = entry_of(scg);
    // Held until the end, because the text may be written twice.
    qdl_expr_entry_freeze(entry);
    if (qdl_expr_entry_load_from_range(entry, scg->sheet, &rangesel.shown))
        qdl_expr_entry_get_rangesel(entry, &rangesel.shown, nullptr);
    // If a merged region sticks out of the range, the range grows to hold it and the text is
    // written again; a cell in a merge over columns 2 to 3 becomes both columns.
    const Range before = rangesel.shown;
    sheet_merge_find_container(scg->sheet, &rangesel.shown);
    if (!range_equal(&before, &rangesel.shown))
        qdl_expr_entry_load_from_range(entry, scg->sheet, &rangesel.shown);
    qdl_expr_entry_thaw(entry);
    scg_each_pane(scg, [&](QdlPane *pane) { qdl_pane_rangesel_bound_set(pane, &rangesel.shown); });
}

void scg_rangesel_start(SheetControlGUI *scg, int base_col, int base_row, int move_col, int move_row)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    WorkbookControlGUI *wbcg = scg_get_wbcg(scg);
    if (scg->rangesel.active)
        return;
    if (wbcg->rangesel)
        g_warning("mis configed rangesel");
    scg->rangesel.active = true;
    wbcg->rangesel = scg;
    qdl_expr_expr_find_range(entry_of(scg));
    const Range r = spanned({base_col, base_row}, {move_col, move_row});
    // Creates the frames, which must exist before rangesel_changed sets their bounds.
    scg_each_pane(scg, [&](QdlPane *pane) { qdl_pane_rangesel_start(pane, &r); });
    rangesel_changed(scg, base_col, base_row, move_col, move_row);
}

void scg_rangesel_stop(SheetControlGUI *scg, bool clear_text)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    WorkbookControlGUI *wbcg = scg_get_wbcg(scg);
    // Returning quietly lets scg_edit_stop call this whether or not a range was being picked.
    if (!scg->rangesel.active)
        return;
    if (wbcg->rangesel != scg)
        g_warning("mis configed rangesel");
    scg->rangesel.active = false;
    wbcg->rangesel = nullptr;
    scg_each_pane(scg, qdl_pane_rangesel_stop);
    qdl_expr_entry_rangesel_stop(entry_of(scg), clear_text);
}

// Both functions take the same arguments. The choice matters, since a start while picking is
// active returns without looking at the new corners.
void scg_rangesel_bound(SheetControlGUI *scg, int base_col, int base_row, int move_col, int move_row)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    (scg->rangesel.active ? rangesel_changed : scg_rangesel_start)(scg, base_col, base_row, move_col, move_row);
}

void scg_rangesel_extend_to(SheetControlGUI *scg, int col, int row)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    const CellPos base = scg->rangesel.active ? scg->rangesel.fixed_corner : scg->view->edit_pos_real;
    // A negative column stands for whole rows, a negative row for whole columns. With the fixed
    // corner in row 3, column -1 and row 7 give rows 3 to 7 from the first column to the last.
    scg_rangesel_bound(scg, col < 0 ? 0 : base.col, row < 0 ? 0 : base.row, col < 0 ? SHEET_MAX_COLS - 1 : col,
                       row < 0 ? SHEET_MAX_ROWS - 1 : row);
}

void scg_rangesel_begin_another(SheetControlGUI *scg)
{
    const WorkbookControlGUI *wbcg = scg_get_wbcg(scg);
    const QdlExprEntry *entry = entry_of(scg);
    if (!wbcg_is_editing(wbcg) || entry->flags & QDL_EE_SINGLE_RANGE) // a dialog's field mostly takes one
        return;
    // Ended without clearing the text, so the range picked before stays in the formula and the
    // next one is written behind the separator.
    if (SheetControlGUI *picking = wbcg->rangesel) // perhaps on another sheet
        scg_rangesel_stop(picking, false);
    GtkEditable *text = GTK_EDITABLE(qdl_expr_entry_get_entry(entry));
    int place = gtk_editable_get_position(text);
    // At position 0 this is an empty text, whose terminating zero fails the test below like any
    // other character that can't end a reference.
    const OwnedText before(gtk_editable_get_chars(text, std::max(place - 1, 0), place)),
        behind(gtk_editable_get_chars(text, place, -1));
    if (!g_ascii_isalnum(*before.get())) // it stands at no reference
        return;
    // With the cursor behind "A5" in "A5:B7", this takes three steps to the end. The characters
    // accepted are ASCII, so a byte is also one character of the position.
    for (const char *rest = behind.get(); g_ascii_isalnum(*rest) || *rest == '$' || *rest == ':'; ++rest)
        ++place; // to its end
    const char separator[] = {format_get_arg_sep(), '\0'};
    // GTK moves `place` past what it inserts, so the cursor is set behind the separator.
    gtk_editable_insert_text(text, separator, 1, &place);
    gtk_editable_set_position(text, place);
}

// ---- With the keys

// Behind "A5:" the other corner is pointed at, from the first one on.
static CellPos place_to_point_from(const SheetControlGUI *scg)
{
    const QdlExprEntry *gee = entry_of(scg);
    const char *text = qdl_expr_entry_get_text(gee);
    const int cursor = gtk_editable_get_position(GTK_EDITABLE(qdl_expr_entry_get_entry(gee)));
    ReferenceSpan corner;
    // The cursor counts characters, not bytes, so the text can't be indexed with it directly. If
    // no valid reference is found before the colon, the edit position is used.
    if (cursor > 0 && *g_utf8_offset_to_pointer(text, cursor - 1) == ':')
        reference_span_find(&corner, text, cursor - 1, gee->flags, scg->sheet);
    return corner.is_valid ? CellPos{corner.ref.b.col, corner.ref.b.row} : scg->view->edit_pos_real;
}

void scg_rangesel_move(SheetControlGUI *scg, int count, bool jump, bool horizontal)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    const CellPos from = scg->rangesel.active ? scg->rangesel.fixed_corner : place_to_point_from(scg);
    const auto [col, row] = cell_in_reach(scg->view, sheet_find_next_seen(scg->sheet, from, count, jump, horizontal));
    // Both corners are the same cell: moving drops any extent that the range had.
    scg_rangesel_bound(scg, col, row, col, row);
    scg_make_cell_visible(scg, col, row, false, false);
    qdl_expr_entry_signal_update(entry_of(scg), false);
}

void scg_rangesel_extend(SheetControlGUI *scg, int count, bool jump, bool horizontal)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    // With nothing picked yet there is no corner to extend from, so the first key picks a single
    // cell.
    if (!scg->rangesel.active) {
        scg_rangesel_move(scg, count, jump, horizontal);
        return;
    }
    const CellPos base = scg->rangesel.fixed_corner;
    CellPos moved = scg->rangesel.moving_corner;
    if (horizontal)
        moved.col = sheet_find_boundary_horizontal(scg->sheet, moved.col, moved.row, base.row, count, jump);
    else
        moved.row = sheet_find_boundary_vertical(scg->sheet, moved.col, moved.row, base.col, count, jump);
    const auto [col, row] = cell_in_reach(scg->view, moved);
    rangesel_changed(scg, base.col, base.row, col, row);
    scg_make_cell_visible(scg, col, row, false, true);
    qdl_expr_entry_signal_update(entry_of(scg), false);
}

// ---- With the headers and the corner

// The edit position of a whole column is its first row that can be seen, and of a row likewise.
static void select_whole(SheetControlGUI *scg, bool is_cols, int index, bool add)
{
    // With frozen panes the scrolled part lies in another pane, whose first cell counts; if there
    // is none, pane 0 is used.
    const QdlCanvas *beside = scg_pane(scg, is_cols ? 3 : 1);
    const CellPos first = (beside ? beside : scg_pane(scg, 0))->top_left;
    if (!add)
        sv_selection_reset(scg->view);
    if (is_cols)
        sv_selection_add_range(scg->view, index, first.row, index, 0, index, SHEET_MAX_ROWS - 1);
    else
        sv_selection_add_range(scg->view, first.col, index, 0, index, SHEET_MAX_COLS - 1, index);
    sheet_leave_hidden_cells(scg->sheet);
}

bool scg_colrow_select(SheetControlGUI *scg, bool is_cols, int index, unsigned modifiers)
{
    g_return_val_if_fail(IS_SHEET_CONTROL_GUI(scg), false);
    const bool picks = wbcg_rangesel_possible(scg_get_wbcg(scg));
    // An edit that can't be finished keeps the selection as it is, and the caller learns of it by
    // false.
    if (!picks && !wbcg_edit_finish(scg_get_wbcg(scg), WBC_EDIT_ACCEPT))
        return false;
    // The -1 tells both functions for extending that the whole length is meant.
    const int col = is_cols ? index : -1, row = is_cols ? -1 : index;
    // Control alone begins another reference. Together with Shift, the present range is extended
    // instead.
    if (picks && (modifiers & (GDK_SHIFT_MASK | GDK_CONTROL_MASK)) == GDK_CONTROL_MASK)
        scg_rangesel_begin_another(scg);
    if (modifiers & GDK_SHIFT_MASK)
        picks ? scg_rangesel_extend_to(scg, col, row) : sv_selection_extend_to(scg->view, col, row);
    else if (picks && is_cols)
        scg_rangesel_bound(scg, index, 0, index, SHEET_MAX_ROWS - 1);
    else if (picks)
        scg_rangesel_bound(scg, 0, index, SHEET_MAX_COLS - 1, index);
    else
        select_whole(scg, is_cols, index, modifiers & GDK_CONTROL_MASK);
    // Picking changes the entry and its frames, not the sheet's selection, so no update is needed
    // then.
    if (!picks)
        sheet_update(scg->sheet);
    return true;
}

void scg_select_all(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    WorkbookControlGUI *wbcg = scg_get_wbcg(scg);
    if (wbcg_rangesel_possible(wbcg)) {
        scg_rangesel_bound(scg, 0, 0, SHEET_MAX_COLS - 1, SHEET_MAX_ROWS - 1);
        // Sent after the range is in the entry, so that those who listen find the new text.
        qdl_expr_entry_signal_update(entry_of(scg), true);
    } else if (!wbcg_edit_get_guru(wbcg)) {
        scg_leave_for_cells(scg);
        if (!wbcg_edit_finish(wbcg, WBC_EDIT_ACCEPT))
            return;
        sv_selection_reset(scg->view);
        sv_selection_add_range(scg->view, 0, 0, 0, 0, SHEET_MAX_COLS - 1, SHEET_MAX_ROWS - 1);
        sheet_leave_hidden_cells(scg->sheet);
    }
    sheet_update(scg->sheet);
}
