/*
 * Marks what a change to cells or styles makes stale, asks the panes to draw the affected cells
 * again, and works off a sheet's pending updates in one pass. Text layout is put off: rows get
 * needs_respan, and rendered values are dropped where the change calls for it. Redraw requests go
 * to the controls of the views at once, widened first to the spans and merged cells they touch.
 * The larger updates wait as flags in the sheet's priv until sheet_update or
 * sheet_update_only_grid takes them, clearing each as it reads it. The order of those steps
 * matters, since some read or cancel the flags of later ones.
 */
#include "core/sheet/sheet_update.h"

#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/autofit.h"
#include "core/sheet/merge.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet_object.h"
#include "core/sheet/text_span.h"
#include "core/style/sheet_style.h"
#include "core/workbook/selection.h"
#include "core/workbook/sheet_control.h"
#include "core/workbook/workbook_control.h"

#include <algorithm>

// Every view, and every grid of every view; the last first. One may leave while it is told.
static void each_view(const Sheet *sheet, auto &&function)
{
    // The copy keeps the indexes valid when a call makes sheet_views shorter.
    const std::vector<SheetView *> views = sheet->sheet_views;
    for (size_t i = views.size(); i-- > 0;)
        function(views[i]);
}

static void each_control(const Sheet *sheet, auto &&function)
{
    each_view(sheet, [&](SheetView *sv) { sv_each_control(sv, function); });
}

// ---- Spans

void sheet_queue_respan(Sheet *sheet, int start_row, int end_row)
{
    colrow_foreach(sheet->rows, start_row, end_row, [](ColRowInfo *ri) {
        ri->needs_respan = true;
        return false;
    });
}

// Sets a flag only, so many calls cost one pass: sheet_update_only_grid turns it into needs_respan
// on the sheet's rows.
void sheet_flag_recompute_spans(Sheet *sheet)
{
    sheet->priv.recompute_spans = true;
}

static void widen(int &left, int &right, int from, int to)
{
    left = std::min(left, from);
    right = std::max(right, to);
}

// A row is marked when a span already covers the column or when a cell is found there. The first
// catches text that reaches in from another column, the second a cell that has no span.
void sheet_recompute_spans_for_col(Sheet *sheet, int col)
{
    PassingCell passing;
    colrow_foreach(sheet->rows, 0, SHEET_MAX_ROWS - 1, [&](ColRowInfo *ri) {
        if (row_span_get(ri, col) || sheet_cell_look(sheet, col, ri->pos, passing))
            ri->needs_respan = true;
        return false;
    });
}

void sheet_cell_calc_span(Cell *cell, SpanUpdateFlags flags)
{
    g_return_if_fail(cell != nullptr);
    if (flags & SPAN_UPDATE_RERENDER)
        cell_drop_rendered_value(cell);
    cell_row_info(cell)->needs_respan = true;
    sheet_redraw_cell(cell);
}

// Neither redraws nor marks the sheet as changed, unlike sheet_range_calc_spans. An empty stretch,
// such as rows 5 to 4, does nothing.
void sheet_forget_texts(Sheet *sheet, int first_row, int last_row)
{
    if (first_row > last_row)
        return;
    sheet_each_record(sheet, {{0, first_row}, {SHEET_MAX_COLS - 1, last_row}}, cell_drop_rendered_value);
    sheet_queue_respan(sheet, first_row, last_row);
}

void sheet_range_calc_spans(Sheet *sheet, const Range *range, SpanUpdateFlags flags)
{
    sheet_set_dirty(sheet, true);
    if (flags & SPAN_UPDATE_RERENDER)
        sheet_each_record(sheet, *range, cell_drop_rendered_value);
    // Whole rows are marked, because text outside the range may run into it or be stopped by it.
    sheet_queue_respan(sheet, range->start.row, range->end.row);
    sheet_redraw_range(sheet, range);
}

void sheet_apply_style(Sheet *sheet, const Range *range, QdlStyle *style)
{
    // Read before the style is handed on to sheet_style_apply_range.
    const SpanUpdateFlags flags = required_updates_for_style(style);
    sheet_style_apply_range(sheet, range, style);
    sheet_range_calc_spans(sheet, range, flags);
    if (flags & SPAN_UPDATE_ROW_HEIGHT)
        rows_height_update(sheet, range, true);
    sheet_redraw_range(sheet, range);
}

// ---- Redrawing

void sheet_redraw_all(const Sheet *sheet, bool headers)
{
    each_control(sheet, [&](SheetControl *sc) { sc_redraw_all(sc, headers); });
}

// Grows the range in place. Looking at its two edge columns is enough, since a span is one
// unbroken run and can't leave the range without covering an edge: columns 2 to 3 with a span over
// 1 to 5 become 1 to 5. Merged cells are sought over the full width of the given rows, so one at
// columns 5 to 6 and rows 0 to 2 stretches the single cell 0, 0 to columns 0 to 6 and rows 0 to 2.
void sheet_range_bounding_box(const Sheet *sheet, Range *bound)
{
    g_return_if_fail(range_is_sane(bound));
    // Both searches use the range as it came, while the bound grows.
    const Range given = *bound;
    colrow_foreach(sheet->rows, given.start.row, given.end.row, [&](const ColRowInfo *ri) {
        if (ri->spans)
            for (int col : {given.start.col, given.end.col})
                if (const CellSpanInfo *span = row_span_get(ri, col))
                    widen(bound->start.col, bound->end.col, span->left, span->right);
        return false;
    });
    const Range rows = {{0, given.start.row}, {SHEET_MAX_COLS - 1, given.end.row}};
    for (const Range &merged : sheet_merge_get_overlap(sheet, &rows))
        range_union(bound, bound, &merged);
}

void sheet_redraw_range(const Sheet *sheet, const Range *range)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(range != nullptr);
    sheet_redraw_region(sheet, range->start.col, range->start.row, range->end.col, range->end.row);
}

void sheet_redraw_region(const Sheet *sheet, int start_col, int start_row, int end_col, int end_row)
{
    g_return_if_fail(IS_SHEET(sheet));
    if (sheet->sheet_views.empty())
        return;
    Range bound = {{start_col, start_row}, {end_col, end_row}};
    sheet_range_bounding_box(sheet, &bound);
    each_control(sheet, [&](SheetControl *sc) { sc_redraw_range(sc, &bound); });
}

void sheet_redraw_cell(const Cell *cell)
{
    g_return_if_fail(cell != nullptr);
    const Sheet *sheet = cell->base.sheet;
    Range shown = {cell->pos, cell->pos};
    // A merged area takes precedence over a span, and counts only when the cell is its corner.
    if (const Range *merged = sheet_merge_is_corner(sheet, &cell->pos))
        shown = *merged;
    else if (const CellSpanInfo *span = row_span_get(cell_row_info(cell), cell->pos.col))
        widen(shown.start.col, shown.end.col, span->left, span->right);
    each_control(sheet, [&](SheetControl *sc) { sc_redraw_range(sc, &shown); });
}

void sheet_scrollbar_config(const Sheet *sheet)
{
    g_return_if_fail(IS_SHEET(sheet));
    each_control(sheet, sc_scrollbar_config);
}

// ---- The flush

static void reselect(SheetView *sv)
{
    // The request is cleared even when nothing is selected, so it can't take effect on a later
    // selection.
    if (!std::exchange(sv->reselect_pending, false) || sv->selections.empty())
        return;
    const CellPos edit = sv->edit_pos_real; // where cells were unmerged, the corner may be selected no longer
    sv_selection_set(sv, &edit, sv->base_corner.col, sv->base_corner.row, sv->move_corner.col, sv->move_corner.row);
}

void sheet_leave_hidden_cells(const Sheet *sheet)
{
    each_view(sheet, [&](SheetView *sv) {
        const auto [col, row] = sv->edit_pos;
        // One hidden direction is enough to make the cell invisible, so both must be shown for it
        // to stay.
        if (sv->selections.empty() || (!sheet_col_is_hidden(sheet, col) && !sheet_row_is_hidden(sheet, row)))
            return;
        const CellPos next = {colrow_find_adjacent_visible(sheet, true, col, true),
                              colrow_find_adjacent_visible(sheet, false, row, true)};
        if (next.col < 0 || next.row < 0)
            return;
        // Within the selection only the edit position moves and the selection survives; otherwise
        // the new cell becomes the whole selection.
        if (sv_is_pos_selected(sv, next.col, next.row))
            sv_set_edit_pos(sv, &next);
        else
            sv_selection_set(sv, &next, next.col, next.row, next.col, next.row);
    });
}

static void reposition_objects(Sheet *sheet)
{
    // The maximum in both directions means that nothing waits, being one past the last index. With
    // column 3 and SHEET_MAX_ROWS, only columns from 3 on have changed, and the work goes on.
    const CellPos from = std::exchange(sheet->priv.reposition_objects, {SHEET_MAX_COLS, SHEET_MAX_ROWS});
    if (from.col >= SHEET_MAX_COLS && from.row >= SHEET_MAX_ROWS)
        return;
    // With a resize pending, the caller resizes every control right afterwards. Otherwise only
    // views whose frozen columns or rows are affected need it.
    if (!sheet->priv.resize)
        each_view(sheet, [&](const SheetView *sv) {
            if (sv_is_frozen(sv) && (from.col < sv->unfrozen_top_left.col || from.row < sv->unfrozen_top_left.row))
                sv_each_control(sv, [](SheetControl *sc) { sc_resize(sc, false); });
        });
    for (SheetObject *so : std::vector(sheet->sheet_objects))
        sheet_object_update_bounds(so, &from);
}

void sheet_update_only_grid(Sheet *sheet)
{
    g_return_if_fail(IS_SHEET(sheet));
    SheetPrivate &pending = sheet->priv;
    if (std::exchange(pending.recompute_max_col_group, false))
        sheet_colrow_gutter(sheet, true, colrow_deepest_outline(sheet->cols));
    if (std::exchange(pending.recompute_max_row_group, false))
        sheet_colrow_gutter(sheet, false, colrow_deepest_outline(sheet->rows));
    each_view(sheet, reselect);
    if (std::exchange(pending.recompute_spans, false))
        sheet_queue_respan(sheet, 0, SHEET_MAX_ROWS - 1);
    reposition_objects(sheet);
    // Must follow reposition_objects, which reads this flag to decide whether to resize frozen
    // views itself.
    if (std::exchange(pending.resize, false))
        each_control(sheet, [](SheetControl *sc) { sc_resize(sc, false); });
    if (std::exchange(pending.recompute_visibility, false)) {
        // Dropped so that the scrollbars aren't configured separately after every control has
        // computed its visible region anew.
        pending.resize_scrollbar = false;
        each_control(sheet, [](SheetControl *sc) { sc_compute_visible_region(sc, true); });
        sheet_redraw_all(sheet, true);
    }
    if (std::exchange(pending.resize_scrollbar, false))
        sheet_scrollbar_config(sheet);
    // Comes before filters_changed is read, so that a change flagged here would be handled in the
    // same pass.
    sheet_filters_look_below(sheet);
    if (std::exchange(pending.filters_changed, false)) {
        // Filtering can hide the row of the edit position.
        sheet_leave_hidden_cells(sheet);
        each_control(sheet, [](SheetControl *sc) {
            wb_control_menu_state_update(sc_wbc(sc), WBC_MENU_AUTO_FILTER | WBC_MENU_CONSOLIDATE);
        });
    }
}

// The grid comes first, so that sv_update finds selections already restored and moved off cells
// hidden by a filter.
void sheet_update(Sheet *sheet)
{
    g_return_if_fail(IS_SHEET(sheet));
    sheet_update_only_grid(sheet);
    each_view(sheet, sv_update);
}
