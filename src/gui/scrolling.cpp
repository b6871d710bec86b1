#include "gui/scrolling.h"

#include "core/sheet/colrow_store.h"
#include "core/workbook/selection.h"
#include "gui/cell_editing.h"
#include "gui/grid_canvas.h"

#include <algorithm>

// ---- Distances

int scg_colrow_distance_get(const SheetControlGUI *scg, bool is_cols, int from, int to)
{
    if (from > to)
        return -scg_colrow_distance_get(scg, is_cols, to, from);
    const ColRowCollection &infos = is_cols ? scg->sheet->cols : scg->sheet->rows;
    const auto shown = [](const ColRowInfo *info) { return info->visible ? info->size_pixels : 0; };
    const int usual = shown(&infos.default_info);
    int distance = (to - from) * usual;
    colrow_foreach(infos, from, to - 1, [&](const ColRowInfo *info) {
        distance += shown(info) - usual;
        return false;
    });
    return distance;
}

// ---- One canvas

void qdl_canvas_set_origin(QdlCanvas *gcanvas, int col, int row, bool force_scroll)
{
    if (!force_scroll && gcanvas->top_left.col == col && gcanvas->top_left.row == row)
        return;
    gcanvas->top_left = {col, row};
    qdl_canvas_compute_visible_region(gcanvas, true);
    if (gcanvas->pane->index == 0)
        sv_set_initial_top_left(gcanvas->scg->view, col, row);
}

void qdl_canvas_set_left_col(QdlCanvas *gcanvas, int col)
{
    qdl_canvas_set_origin(gcanvas, col, gcanvas->top_left.row, false);
}

void qdl_canvas_set_top_row(QdlCanvas *gcanvas, int row)
{
    qdl_canvas_set_origin(gcanvas, gcanvas->top_left.col, row, false);
}

// The first column or row with which the target is seen.
static int first_for(const SheetControlGUI *scg, bool is_cols, int first, int last_whole, int target, int size)
{
    if (target < first)
        return target;
    if (target <= last_whole)
        return first;
    int index = target;
    while (index > 0 && scg_colrow_distance_get(scg, is_cols, index - 1, target + 1) <= size)
        --index;
    return index;
}

void qdl_canvas_make_cell_visible(QdlCanvas *gcanvas, int col, int row, bool force_scroll)
{
    if (!gtk_widget_get_realized(GTK_WIDGET(gcanvas)))
        return;
    GtkAllocation size;
    gtk_widget_get_allocation(GTK_WIDGET(gcanvas), &size);
    qdl_canvas_set_origin(
        gcanvas, first_for(gcanvas->scg, true, gcanvas->top_left.col, gcanvas->last_whole.col, col, size.width),
        first_for(gcanvas->scg, false, gcanvas->top_left.row, gcanvas->last_whole.row, row, size.height), force_scroll);
}

// ---- The grid

void scg_set_left_col(SheetControlGUI *scg, int col)
{
    qdl_canvas_set_left_col(scg->pane[0].gcanvas, std::clamp(col, 0, SHEET_MAX_COLS - 1));
}

void scg_set_top_row(SheetControlGUI *scg, int row)
{
    qdl_canvas_set_top_row(scg->pane[0].gcanvas, std::clamp(row, 0, SHEET_MAX_ROWS - 1));
}

void scg_make_cell_visible(SheetControlGUI *scg, int col, int row, bool force_scroll, bool)
{
    qdl_canvas_make_cell_visible(scg->pane[0].gcanvas, col, row, force_scroll);
}

static void configure(GtkAdjustment *adjustment, int first, int last_whole, int last_used)
{
    const int page = last_whole - first + 1;
    gtk_adjustment_configure(adjustment, first, 0, std::max(last_whole, last_used) + 1, 1, std::max(page - 3, 1), page);
}

void scg_scrollbar_config(SheetControlGUI *scg)
{
    const QdlCanvas *gcanvas = scg->pane[0].gcanvas;
    configure(scg->hadjustment, gcanvas->top_left.col, gcanvas->last_whole.col, scg->sheet->cols.max_used);
    configure(scg->vadjustment, gcanvas->top_left.row, gcanvas->last_whole.row, scg->sheet->rows.max_used);
}

void scg_scrollbars_connect(SheetControlGUI *scg)
{
    static constexpr auto scrolled = +[](GtkAdjustment *adjustment, SheetControlGUI *scg) {
        const int first = int(gtk_adjustment_get_value(adjustment));
        adjustment == scg->hadjustment ? scg_set_left_col(scg, first) : scg_set_top_row(scg, first);
    };
    g_signal_connect(scg->hadjustment, "value-changed", G_CALLBACK(scrolled), scg);
    g_signal_connect(scg->vadjustment, "value-changed", G_CALLBACK(scrolled), scg);
}

void scg_cursor_move(SheetControlGUI *scg, int count, bool, bool horizontal)
{
    if (!wbcg_edit_finish(scg_get_wbcg(scg), WBC_EDIT_ACCEPT))
        return;
    CellPos pos = scg->view->edit_pos_real;
    (horizontal ? pos.col : pos.row) += count;
    pos = {std::clamp(pos.col, 0, SHEET_MAX_COLS - 1), std::clamp(pos.row, 0, SHEET_MAX_ROWS - 1)};
    sv_selection_reset(scg->view);
    sv_selection_add_pos(scg->view, pos.col, pos.row);
    sv_make_cell_visible(scg->view, pos.col, pos.row, false);
}
