/*
 * Turns a wanted cell into a scroll position, carries it to the canvases of up to four panes and
 * their headers, and moves the cursor. Requests for the whole grid are split by pane and end in
 * qdl_canvas_set_origin, which keeps the first cell and its pixel offset in step. Pane 0 is the
 * main one, 1 holds frozen columns, 3 frozen rows, and 2 the corner of both. The scrollbars are
 * set from the main canvas and lead back to it. Movements may wait in a queue, and a cell asked
 * for before the grid has a size waits in `awaited`.
 */
#include "gui/scrolling.h"

#include "core/prefs/prefs.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/find_boundary.h"
#include "core/sheet/sheet_object.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/application.h"
#include "core/workbook/frozen_panes.h"
#include "core/workbook/selection.h"
#include "gui/cell_editing.h"
#include "gui/grid_canvas.h"
#include "gui/workbook_control_gui.h"

#include <algorithm>

int scg_colrow_distance_get(const SheetControlGUI *scg, bool is_cols, int from, int to)
{
    g_return_val_if_fail(IS_SHEET_CONTROL_GUI(scg), 1);
    return sheet_colrow_get_distance_pixels(scg->sheet, is_cols, from, to);
}

// ---- One canvas

static void step_to(QdlCanvas *gcanvas, bool is_cols, int new_first)
{
    // The offset grows by the distance from the old first cell to the new one, so it has to be
    // changed before `first` is overwritten. From column 5 to 8, at 60 pixels each, it grows by
    // 180; on the way back the distance is negative.
    int &first = is_cols ? gcanvas->top_left.col : gcanvas->top_left.row;
    int &pixel = is_cols ? gcanvas->top_left_px.col : gcanvas->top_left_px.row;
    pixel += scg_colrow_distance_get(gcanvas->scg, is_cols, first, new_first);
    first = new_first;
    const PaneHeader &header = is_cols ? gcanvas->pane->col_header : gcanvas->pane->row_header;
    if (header.canvas)
        ov_canvas_scroll_to(header.canvas, is_cols ? pixel : 0, is_cols ? 0 : pixel);
}

void qdl_canvas_set_origin(QdlCanvas *gcanvas, int col, int row, bool force_scroll)
{
    g_return_if_fail(gcanvas != nullptr);
    g_return_if_fail(0 <= col && col < SHEET_MAX_COLS);
    g_return_if_fail(0 <= row && row < SHEET_MAX_ROWS);
    if (force_scroll) {
        // From cell 0 at pixel 0 the whole way is measured again, which a running offset needs
        // once sizes before the first cell have changed. It also passes by the early return, so
        // the canvas is scrolled even if the cell stays the same.
        gcanvas->top_left = {0, 0};
        gcanvas->top_left_px = {0, 0};
    } else if (gcanvas->top_left.col == col && gcanvas->top_left.row == row) {
        return;
    }
    step_to(gcanvas, true, col);
    step_to(gcanvas, false, row);
    // Both steps come first, so that the region is computed from the new column and the new row
    // together.
    qdl_canvas_compute_visible_region(gcanvas, force_scroll);
    ov_canvas_scroll_to(gcanvas, gcanvas->top_left_px.col, gcanvas->top_left_px.row);
    if (gcanvas->pane->index == 0)
        sv_set_initial_top_left(gcanvas->scg->view, col, row);
    // An edit that began out of sight is seen once its cell is.
    if (const WorkbookControlGUI *wbcg = scg_get_wbcg(gcanvas->scg);
        !gcanvas->pane->editor && wbcg && wbcg_is_editing(wbcg) && wbcg->editing_sheet == gcanvas->scg->sheet)
        qdl_pane_edit_start(gcanvas->pane);
}

void qdl_canvas_set_left_col(QdlCanvas *gcanvas, int col)
{
    g_return_if_fail(gcanvas != nullptr);
    qdl_canvas_set_origin(gcanvas, col, gcanvas->top_left.row, false);
}

void qdl_canvas_set_top_row(QdlCanvas *gcanvas, int row)
{
    g_return_if_fail(gcanvas != nullptr);
    qdl_canvas_set_origin(gcanvas, gcanvas->top_left.col, row, false);
}

// The first column or row of the page at whose far edge the target stands, whole if it fits.
static int first_before(const QdlCanvas *gcanvas, bool is_cols, int target)
{
    GtkWidget *widget = GTK_WIDGET(const_cast<QdlCanvas *>(gcanvas));
    int room = is_cols ? gtk_widget_get_allocated_width(widget) : gtk_widget_get_allocated_height(widget);
    const auto size = [&](int index) { return scg_colrow_distance_get(gcanvas->scg, is_cols, index, index + 1); };
    // The target takes its room first. With 100 pixels and rows of 30, target 20 leaves 70; rows
    // 19 and 18 fit, 17 doesn't, and the result is 18. A target larger than the canvas makes the
    // room negative at once and is returned itself, so its beginning is seen.
    room -= size(target);
    while (target > 0 && room > 0 && (room -= size(target - 1)) >= 0)
        --target;
    return target;
}

// The first column or row with which the target is seen. What lies beyond the edge comes to stand there, whole if it fits.
static int first_with(const QdlCanvas *gcanvas, bool is_cols, int target)
{
    // If rows 10 to 30 are seen whole, target 7 gives 7, target 20 leaves 10, and target 31 goes
    // to first_before, which puts it at the bottom. A row cut off at the edge counts as not seen.
    const int first = is_cols ? gcanvas->top_left.col : gcanvas->top_left.row;
    if (target < first)
        return target;
    if (target <= (is_cols ? gcanvas->last_whole.col : gcanvas->last_whole.row))
        return first;
    return first_before(gcanvas, is_cols, target);
}

void qdl_canvas_make_cell_visible(QdlCanvas *gcanvas, int col, int row, bool force_scroll)
{
    g_return_if_fail(IS_QDL_CANVAS(gcanvas));
    g_return_if_fail(col >= 0 && col < SHEET_MAX_COLS);
    g_return_if_fail(row >= 0 && row < SHEET_MAX_ROWS);
    // An unrealized canvas has no size to measure against, so the request is dropped here.
    // scg_make_cell_visible checks the main canvas beforehand and keeps the cell for later.
    if (gtk_widget_get_realized(GTK_WIDGET(gcanvas)))
        qdl_canvas_set_origin(gcanvas, first_with(gcanvas, true, col), first_with(gcanvas, false, row), force_scroll);
}

// ---- All panes

static bool has_size(const SheetControlGUI *scg)
{
    GtkWidget *cells = GTK_WIDGET(scg->pane[0].gcanvas);
    // GTK reports a width of 1 for a widget that hasn't been given its size yet, so being realized
    // isn't enough.
    return cells && gtk_widget_get_realized(cells) && gtk_widget_get_allocated_width(cells) > 1;
}

// Pane 3 stands above the main pane and shows the same columns, so both are set. With frozen
// columns the main pane begins no earlier than the first unfrozen one: if columns 0 to 2 are
// frozen, 1 becomes 3. Otherwise a column would be seen twice.
void scg_set_left_col(SheetControlGUI *scg, int col)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    col = std::clamp(col, 0, SHEET_MAX_COLS - 1);
    if (scg->pane[1].is_active)
        col = std::max(col, scg->view->unfrozen_top_left.col);
    if (scg->pane[3].is_active)
        qdl_canvas_set_left_col(scg->pane[3].gcanvas, col);
    qdl_canvas_set_left_col(scg->pane[0].gcanvas, col);
}

// The counterpart for rows: pane 1 goes along with the main pane, and frozen rows set the lowest
// value.
void scg_set_top_row(SheetControlGUI *scg, int row)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    row = std::clamp(row, 0, SHEET_MAX_ROWS - 1);
    if (scg->pane[3].is_active)
        row = std::max(row, scg->view->unfrozen_top_left.row);
    if (scg->pane[1].is_active)
        qdl_canvas_set_top_row(scg->pane[1].gcanvas, row);
    qdl_canvas_set_top_row(scg->pane[0].gcanvas, row);
}

// What stands before the frozen cells can't be scrolled to. When the cursor is led there, the frozen part begins with it, or, where
// that would take too much of the window, ends. What is dragged or undone there changes no frozen part.
static void bring_cursor_into_reach(const SheetControlGUI *scg)
{
    SheetView *sv = scg->view;
    const CellPos frozen = sv->frozen_top_left, unfrozen = sv->unfrozen_top_left;
    // Each direction is taken by itself. With a frozen part that begins at column 2, row 4 and the
    // cursor at column 0, row 8, this gives column 0, row 4. A cursor that lies before it in
    // neither direction changes nothing.
    const CellPos first = {std::min(sv->edit_pos.col, frozen.col), std::min(sv->edit_pos.row, frozen.row)};
    if (first == frozen)
        return;
    GtkWidget *cells = GTK_WIDGET(scg->pane[0].gcanvas);
    // What is added may take up to half of the main canvas each way. If it is too much in one
    // direction, the panes are unfrozen in both.
    const bool has_room =
        scg_colrow_distance_get(scg, true, first.col, frozen.col) <= gtk_widget_get_allocated_width(cells) / 2 &&
        scg_colrow_distance_get(scg, false, first.row, frozen.row) <= gtk_widget_get_allocated_height(cells) / 2;
    sv_freeze_panes(sv, has_room ? &first : nullptr, has_room ? &unfrozen : nullptr);
}

void scg_make_cell_visible(SheetControlGUI *scg, int col, int row, bool force_scroll, bool couple_panes)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    if (!has_size(scg)) {
        // Only the latest cell is kept, without the two flags. scg_scrollbar_config_later asks for
        // it again with both false.
        scg->awaited = {col, row};
        return;
    }
    scg->awaited.reset();
    if (CellPos{col, row} == scg->view->edit_pos)
        bring_cursor_into_reach(scg);
    // Read only now, as the step before may have moved the frozen part or ended it, and the
    // canvases depend on that.
    const CellPos frozen = scg->view->frozen_top_left, unfrozen = scg->view->unfrozen_top_left;
    QdlCanvas *main = scg->pane[0].gcanvas, *cols = scg->pane[1].gcanvas, *corner = scg->pane[2].gcanvas,
              *rows = scg->pane[3].gcanvas; // null where nothing is frozen
    const bool in_cols = cols && col < unfrozen.col, in_rows = rows && row < unfrozen.row;

    if (in_cols && in_rows) {
        // A cell in the corner stays where it is, so only coupling leaves something to do. The
        // setters raise the value to the first unfrozen column or row, which brings the scrolled
        // part back beside the frozen one.
        if (couple_panes) {
            if (col < corner->top_left.col || col > corner->last_partial.col)
                scg_set_left_col(scg, col);
            else
                scg_set_top_row(scg, row);
        }
    } else if (in_cols) {
        // Frozen columns scroll only up and down. Their canvas finds the row first, and the main
        // canvas then takes it over, so the two stay level.
        qdl_canvas_set_origin(cols, frozen.col, first_with(cols, false, row), force_scroll);
        qdl_canvas_set_origin(main, couple_panes ? unfrozen.col : main->top_left.col, cols->top_left.row, force_scroll);
        if (couple_panes && rows)
            qdl_canvas_set_left_col(rows, unfrozen.col);
    } else if (in_rows) {
        // Frozen rows scroll only sideways: here the main canvas takes over the column.
        qdl_canvas_set_origin(rows, first_with(rows, true, col), frozen.row, force_scroll);
        qdl_canvas_set_origin(main, rows->top_left.col, couple_panes ? unfrozen.row : main->top_left.row, force_scroll);
        if (couple_panes && cols)
            qdl_canvas_set_top_row(cols, unfrozen.row);
    } else {
        // The main canvas goes first, because the frozen ones read its new first row or column to
        // stay in line with it.
        qdl_canvas_make_cell_visible(main, col, row, force_scroll);
        if (cols)
            qdl_canvas_set_origin(cols, frozen.col, main->top_left.row, force_scroll);
        if (rows)
            qdl_canvas_set_origin(rows, main->top_left.col, frozen.row, force_scroll);
    }
    // Scrolling doesn't move the corner, but a changed frozen part does, and `force_scroll` has to
    // reach it as well.
    if (corner)
        qdl_canvas_set_origin(corner, frozen.col, frozen.row, force_scroll);
}

// The last row of the page in which something is seen: cells, objects or the cursor.
static int last_occupied_row(const SheetControlGUI *scg)
{
    const Sheet *sheet = scg->sheet;
    const int first = scg->pane[0].gcanvas->top_left.row, last = scg->pane[0].gcanvas->last_whole.row;
    // The search goes up from the last whole row and stops at the first row of the page at the
    // latest. The cursor and objects can then only push the result down again: on a page of rows
    // 10 to 40 with cells down to 22 and the cursor in 30, it is 30.
    int row = last;
    const auto is_empty = [&](int row) {
        const Range cells = {{0, row}, {SHEET_MAX_COLS - 1, row}};
        return sheet_row_is_hidden(sheet, row) || sheet_is_region_empty(sheet, &cells);
    };
    while (row > first && is_empty(row))
        --row;
    // A cursor below the page doesn't count, and one above it loses against `row`.
    if (const int cursor = scg->view->edit_pos.row; cursor <= last)
        row = std::max(row, cursor);
    // An object that reaches beyond the page counts up to the page's last row.
    for (const SheetObject *so : sheet->sheet_objects)
        if (const Range &place = *sheet_object_get_range(so); place.start.row <= last && place.end.row >= first)
            row = std::max(row, std::min(place.end.row, last));
    return row;
}

void scg_fill_page(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    if (!has_size(scg) || !sheet_is_filtered(scg->sheet)) // the room below a list is for new rows
        return;
    const QdlCanvas *main = scg->pane[0].gcanvas;
    // The page is laid so that it ends with the last occupied row. If 20 equal rows fit, the page
    // begins with row 50 and row 60 is the last occupied, it would begin with 41, and the grid
    // scrolls back. A full page gives no earlier row and stays.
    int first = first_before(main, false, last_occupied_row(scg));
    // Hidden rows at the start would add nothing to what is seen. If the rows up to the present
    // first one are all hidden, there is nothing to scroll for.
    while (first < main->top_left.row && sheet_row_is_hidden(scg->sheet, first))
        ++first;
    if (first < main->top_left.row)
        scg_set_top_row(scg, first);
}

// ---- The scrollbars

static void configure(GtkAdjustment *adjustment, Connection &scrolled, int lowest, int first, int last_whole,
                      int last_used)
{
    // Counted in whole columns or rows: from 10 to 29 the page is 20 and a page step 17, so three
    // stay in sight. In a small window the step is at least 1.
    const int page = last_whole - first + 1;
    // Unblocked, setting the bar would count as scrolling and lead back to the grid it was set
    // from.
    scrolled.block();
    // GTK holds the value to at most the upper bound less the page. The bound therefore covers the
    // last whole cell even beyond what is used, or the bar would disagree with the grid.
    gtk_adjustment_configure(adjustment, first, std::max(lowest, 0), std::max(last_whole, last_used) + 1, 1,
                             std::max(page - 3, 1), page);
    scrolled.unblock();
}

void scg_scrollbar_config(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    if (!scg->vscrolled || !scg->pane[0].is_active) // the grid is being made, or ends
        return;
    const QdlCanvas *gcanvas = scg->pane[0].gcanvas;
    const Sheet *sheet = scg->sheet;
    // The range starts with the first unfrozen cell, so that the bar doesn't lead the main pane
    // into the frozen part. Objects that lie beyond the last used cell lengthen it.
    const CellPos lowest = scg->view->unfrozen_top_left, first = gcanvas->top_left, last = gcanvas->last_whole;
    configure(scg->vadjustment, scg->vscrolled, lowest.row, first.row, last.row,
              std::max(sheet->rows.max_used, sheet->max_object_extent.row));
    configure(scg->hadjustment, scg->hscrolled, lowest.col, first.col, last.col,
              std::max(sheet->cols.max_used, sheet->max_object_extent.col));
}

void scg_scrollbar_config_later(SheetControlGUI *scg)
{
    static constexpr auto laid_out = +[](void *data) -> gboolean {
        auto *scg = static_cast<SheetControlGUI *>(data);
        scg_scrollbar_config(scg);
        // Taken out before the call, since scg_make_cell_visible puts the cell back if the grid
        // still has no size.
        if (const auto awaited = std::exchange(scg->awaited, {}))
            scg_make_cell_visible(scg, awaited->col, awaited->row, false, false);
        return G_SOURCE_REMOVE;
    };
    // This priority comes before that of redrawing, so the awaited cell is in place when the
    // window is next drawn.
    scg->laying_out = Timer::idle(laid_out, scg, GTK_PRIORITY_RESIZE);
}

static void scroll_to_bar(SheetControlGUI *scg, GtkAdjustment *adjustment)
{
    // The bar counts columns or rows, not pixels. A drag leaves fractions, which are cut off: 12.7
    // gives 12.
    const int first = int(gtk_adjustment_get_value(adjustment));
    adjustment == scg->hadjustment ? scg_set_left_col(scg, first) : scg_set_top_row(scg, first);
}

static gboolean scroll_now(gpointer data)
{
    auto *scg = static_cast<SheetControlGUI *>(data);
    // Both the timer and a released button lead here; stopping the timer keeps it from scrolling a
    // second time.
    scg->scroll_delay.stop();
    const double col = gtk_adjustment_get_value(scg->hadjustment); // scrolling one way sets both
    scroll_to_bar(scg, scg->vadjustment);
    scg_set_left_col(scg, int(col));
    return G_SOURCE_REMOVE;
}

void scg_scrollbars_connect(SheetControlGUI *scg)
{
    // Who doesn't want the cells to follow at once sees them when the bar is released, or rests.
    static constexpr auto scrolled = +[](GtkAdjustment *adjustment, SheetControlGUI *scg) {
        // The delayed call reads the bars when it runs, so the timer carries no position and the
        // last one counts.
        if (qdl_app_live_scrolling())
            scroll_to_bar(scg, adjustment);
        else
            scg->scroll_delay = Timer(300, scroll_now, scg);
    };
    // The signal comes after the bar has dealt with the release itself, so its final value is
    // already in the adjustment.
    static constexpr auto event_after = +[](GtkWidget *, GdkEvent *event, SheetControlGUI *scg) {
        if (event->type == GDK_BUTTON_RELEASE && scg->scroll_delay)
            scroll_now(scg);
    };
    // Beyond the end of what is used the sheet goes on, up to its own end.
    static constexpr auto adjust_bounds = +[](GtkRange *bar, double value, SheetControlGUI *scg) {
        GtkAdjustment *adjustment = gtk_range_get_adjustment(bar);
        const double limit = colrow_count(adjustment == scg->hadjustment);
        const double upper = gtk_adjustment_get_upper(adjustment), page = gtk_adjustment_get_page_size(adjustment);
        if (upper < limit && value > upper - page)
            gtk_adjustment_set_upper(adjustment, std::min(value + page, limit));
    };
    scg->vscrolled = Connection(scg->vadjustment, "value-changed", G_CALLBACK(scrolled), scg);
    scg->hscrolled = Connection(scg->hadjustment, "value-changed", G_CALLBACK(scrolled), scg);
    for (GtkWidget *bar : {scg->vscrollbar, scg->hscrollbar}) {
        g_signal_connect(bar, "adjust-bounds", G_CALLBACK(adjust_bounds), scg);
        g_signal_connect(bar, "event-after", G_CALLBACK(event_after), scg);
    }
}

// ---- The cursor

void scg_cursor_move(SheetControlGUI *scg, int count, bool jump, bool horizontal)
{
    SheetView *sv = scg->view;
    // Taken before the edit is finished, so the count starts from this cell whatever finishing
    // does to the cursor. If the entry is refused, the cursor doesn't move.
    CellPos pos = sv->edit_pos_real;
    if (!wbcg_edit_finish(scg_get_wbcg(scg), WBC_EDIT_ACCEPT))
        return;
    if (const WorkbookControlGUI *wbcg = scg_get_wbcg(scg); wbcg && wbcg->edit_line.is_given_up)
        return;
    pos = cell_in_reach(sv, sheet_find_next_seen(scg->sheet, pos, count, jump, horizontal));
    // The old selection goes first, so that the cell added at the end is all that is selected. The
    // range begins and ends in that cell, from which scg_cursor_extend can go on.
    sv_selection_reset(sv);
    sv_cursor_set(sv, &pos, pos.col, pos.row, pos.col, pos.row, nullptr);
    sv_make_cell_visible(sv, pos.col, pos.row, false);
    sv_selection_add_pos(sv, pos.col, pos.row);
}

void scg_cursor_extend(SheetControlGUI *scg, int count, bool jump, bool horizontal)
{
    SheetView *sv = scg->view;
    // `shown` starts as the main pane's first cell and takes over only the direction of the
    // movement. Extending to the right thus keeps the first row, even if the moving corner lies
    // far below the window.
    CellPos moved = sv->move_corner, shown = scg->pane[0].gcanvas->top_left;
    if (!wbcg_edit_finish(scg_get_wbcg(scg), WBC_EDIT_ACCEPT))
        return;
    if (horizontal)
        moved.col = sheet_find_boundary_horizontal(scg->sheet, moved.col, moved.row, sv->base_corner.row, count, jump);
    else
        moved.row = sheet_find_boundary_vertical(scg->sheet, moved.col, moved.row, sv->base_corner.col, count, jump);
    moved = cell_in_reach(sv, moved);
    (horizontal ? shown.col : shown.row) = horizontal ? moved.col : moved.row;
    sv_selection_extend_to(sv, moved.col, moved.row);
    sv_make_cell_visible(sv, shown.col, shown.row, false);
}

// ---- Movements that wait

static void finish_movement(SheetControlGUI *scg)
{
    if (!scg->view || !IS_SHEET(scg->sheet)) // a message about what was typed let the person close the sheet
        return;
    // A movement can leave an edit open, as when a range is picked for a formula. Then only the
    // grid is brought up to date.
    const WorkbookControlGUI *wbcg = scg_get_wbcg(scg);
    if (wbcg && wbcg_is_editing(wbcg))
        sheet_update_only_grid(scg->sheet);
    else
        sheet_update(scg->sheet);
}

// What waits begins: the queue is empty from here on.
static void run_movement(SheetControlGUI *scg)
{
    auto &queue = scg->movement_queue;
    queue.timer.stop();
    // The function is taken out before it is called, so that a call back into the queue doesn't
    // run it twice. Jumps don't wait, hence the fixed false.
    std::exchange(queue.func, nullptr)(scg, queue.count, false, queue.horizontal);
}

void scg_run_queued_movement(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    if (!scg->movement_queue.func)
        return;
    // The movement may close the sheet; the reference keeps the grid alive until finish_movement
    // has looked at it.
    const auto kept = Ref<SheetControlGUI>::share(scg);
    run_movement(scg);
    finish_movement(scg);
}

void scg_queue_movement(SheetControlGUI *scg, MovementFunction func, int count, bool jump, bool horizontal)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    static constexpr int most_merged = 4;
    const auto kept = Ref<SheetControlGUI>::share(scg);
    auto &queue = scg->movement_queue;
    if (queue.func) {
        // Four single steps become one step of 4; a fifth runs them and begins a new wait. Merging
        // doesn't start the timer again, so a held key can't put off the movement for long.
        if (!jump && queue.merged < most_merged && queue.func == func && queue.horizontal == horizontal) {
            queue.count += count;
            ++queue.merged;
            return;
        }
        // Another kind or direction has to start from where the waiting movement ends. The update
        // is left to the movement that follows.
        run_movement(scg);
    }
    // The movement just run may have closed the sheet.
    if (!scg->view)
        return;
    if (jump) {
        func(scg, count, true, horizontal);
        finish_movement(scg);
        return;
    }
    static constexpr auto waited = +[](void *data) -> gboolean {
        scg_run_queued_movement(static_cast<SheetControlGUI *>(data));
        return G_SOURCE_REMOVE;
    };
    queue.func = func;
    queue.count = count;
    queue.merged = 1;
    queue.horizontal = horizontal;
    queue.timer = Timer(10, waited, scg);
}
