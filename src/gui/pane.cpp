/*
 * Sets up the canvases of a pane, places the cursors, the cell editor and the size lines on them,
 * and takes them away again. qdl_pane_init has to run before the rest, because the other functions
 * reach the grid through `control` and draw on `gcanvas`. Temporary items come in start and stop
 * pairs: a pointer that isn't null says that the item is shown, and the stop clears it so that the
 * next start is accepted. Functions named qdl_pane_ work on one pane, while those named scg_
 * repeat a step over the panes through scg_each_pane.
 */
#include "gui/pane.h"

#include "canvas/line.h"
#include "core/workbook/sheet_view.h"
#include "gui/comment_popup.h"
#include "gui/context_menu.h"
#include "gui/edit_item.h"
#include "gui/grid_canvas.h"
#include "gui/grid_item.h"
#include "gui/grid_objects.h"
#include "gui/header_bar.h"
#include "gui/object_handles.h"
#include "gui/object_menu.h"
#include "gui/range_selection.h"
#include "gui/scrolling.h"
#include "gui/workbook_control_gui.h"

#include <algorithm>

// ---- What objects know of a pane

int QdlPane::distance(bool is_cols, int from, int to) const
{
    return scg_colrow_distance_get(pane_scg(this), is_cols, from, to);
}

void QdlPane::comment_select(QdlComment *cc)
{
    scg_comment_select(pane_scg(this), cc);
}

void QdlPane::comment_display(QdlComment *cc)
{
    scg_comment_display(pane_scg(this), cc);
}

void QdlPane::comment_unselect(QdlComment *cc)
{
    scg_comment_unselect(pane_scg(this), cc);
}

// ---- A pane's life

static PaneHeader header_new(QdlPane *pane, bool is_cols)
{
    PaneHeader header;
    header.canvas = qdl_simple_canvas_new(pane_scg(pane));
    gtk_widget_set_can_focus(GTK_WIDGET(header.canvas), false); // what is typed belongs to cells
    // The bar is given the grid canvas too, which is why qdl_pane_init creates `gcanvas` before it
    // asks for headers.
    header.bar = item_bar_new(ov_canvas_root(header.canvas), pane->gcanvas, is_cols);
    ov_canvas_set_scroll_region(header.canvas, 0, 0, 1000000, 6000000);
    return header;
}

// The menu key opens the menu of a selected object, as other keys mean it, too, or else of what the pointer is on.
static gboolean menu_requested(GtkWidget *widget, QdlPane *pane)
{
    SheetControlGUI *scg = pane_scg(pane);
    if (!scg->selected_objects.empty()) {
        object_menu(scg, scg->selected_objects.begin()->first, nullptr);
        return true;
    }
    // The signal "popup-menu" carries no event and so no position; the pointer itself is asked
    // where it is.
    GdkDevice *pointer = gdk_seat_get_pointer(gdk_display_get_default_seat(gtk_widget_get_display(widget)));
    gpointer below = nullptr;
    // GDK gives null when the pointer is over no window that it knows, and `below` then stays
    // null. GTK keeps the widget of a window as its user data, which is what is compared below.
    if (GdkWindow *window = gdk_device_get_window_at_position(pointer, nullptr, nullptr))
        gdk_window_get_user_data(window, &below);
    // A pane without a header has a null canvas there. Without the test of `below`, null would
    // equal null and the menu would be taken for that of a header.
    scg_context_menu(scg, nullptr, below && below == pane->col_header.canvas,
                     below && below == pane->row_header.canvas);
    return true;
}

// Headers and cells get the same factor, otherwise the columns in the header would not line up
// with those below it. Canvases that this pane lacks are passed over.
void qdl_pane_set_zoom(QdlPane *pane)
{
    for (OvCanvas *canvas :
         std::initializer_list<OvCanvas *>{pane->col_header.canvas, pane->row_header.canvas, pane->gcanvas})
        if (canvas)
            ov_canvas_set_pixels_per_unit(canvas, pane_scg(pane)->sheet->last_zoom_factor_used);
}

void qdl_pane_init(QdlPane *pane, SheetControlGUI *scg, bool col_headers, bool row_headers, int index)
{
    g_return_if_fail(!pane->is_active);
    // This comes before the canvases, since header_new and qdl_pane_set_zoom find the grid through
    // it.
    pane->control = scg;
    pane->index = index;
    pane->is_active = true;
    pane->gcanvas = qdl_canvas_new(scg, pane);
    g_signal_connect(pane->gcanvas, "popup-menu", G_CALLBACK(menu_requested), pane);
    pane->grid_group = pane->gcanvas->cell_layer;
    pane->object_group = pane->gcanvas->object_layer;
    pane->grid_item = item_grid_new(pane->gcanvas->cell_layer, scg);
    pane->cursor.selection = item_cursor_new(pane->gcanvas->cell_layer, scg, ITEM_CURSOR_SELECTION);
    if (col_headers)
        pane->col_header = header_new(pane, true);
    if (row_headers)
        pane->row_header = header_new(pane, false);
    qdl_pane_set_zoom(pane); // before anything is placed
    // From the last object to the first: with three of them the indices are 2, 1, 0. The test
    // comes before the decrement, so an empty list ends the loop at once, although size_t can't go
    // below zero.
    for (size_t i = scg->sheet->sheet_objects.size(); i-- > 0;)
        sheet_object_new_view(scg->sheet->sheet_objects[i], pane);
}

// Leaves the record as if new, so that qdl_pane_init accepts it again. The final assignment also
// drops the pointers to items that went with the canvas.
void qdl_pane_release(QdlPane *pane)
{
    g_return_if_fail(pane->gcanvas != nullptr);
    g_return_if_fail(pane->is_active);
    // This needs the canvas and therefore comes before it is destroyed.
    qdl_canvas_slide_stop(pane->gcanvas);
    // Cleared first, so that whatever asks during the destruction finds the pane inactive already.
    pane->is_active = false;
    gtk_widget_destroy(GTK_WIDGET(pane->gcanvas)); // and with it every item
    for (QdlSimpleCanvas *canvas : {pane->col_header.canvas, pane->row_header.canvas})
        if (canvas)
            gtk_widget_destroy(GTK_WIDGET(canvas));
    *pane = {};
}

void qdl_pane_bound_set(QdlPane *pane, int start_col, int start_row, int end_col, int end_row)
{
    g_return_if_fail(pane != nullptr);
    g_return_if_fail(pane->gcanvas != nullptr);
    const Range bound = {{start_col, start_row}, {end_col, end_row}};
    item_grid_set_bound(pane->grid_item, &bound);
}

// ---- Cursors

template <class Item>
static void destroy_item(Item *&item)
{
    // The caller's pointer is null before the item goes, so no one can reach a dying item through
    // it, and the next start finds its place empty.
    ov_canvas_item_destroy(reinterpret_cast<OvCanvasItem *>(std::exchange(item, nullptr)));
}

bool qdl_pane_cursor_bound_set(QdlPane *pane, const Range *r)
{
    return item_cursor_bound_set(pane->cursor.selection, r);
}

void qdl_pane_reposition_cursors(QdlPane *pane)
{
    for (ItemCursor *cursor : {pane->cursor.selection, pane->cursor.rangesel, pane->cursor.special})
        if (cursor)
            item_cursor_reposition(cursor);
    // Unlike the three cursors above, marks aren't tested, so the list must not hold null.
    for (ItemCursor *mark : pane->cursor.marks)
        item_cursor_reposition(mark);
    for (const auto &[so, items] : pane->drag.ctrl_pts)
        qdl_pane_object_update_bbox(pane, so);
}

void qdl_pane_mouse_cursor_set(QdlPane *pane, GdkCursor *cursor)
{
    pane->mouse_cursor = Ref<GdkCursor>::share(cursor);
}

void qdl_pane_rangesel_start(QdlPane *pane, const Range *r)
{
    g_return_if_fail(pane->cursor.rangesel == nullptr);
    SheetControlGUI *scg = pane_scg(pane);
    if (scg->sheet != wb_control_cur_sheet(scg->wbc)) // the edited cell lies in another sheet
        item_cursor_set_visibility(pane->cursor.selection, false);
    pane->cursor.rangesel = item_cursor_new(pane->gcanvas->cell_layer, scg, ITEM_CURSOR_ANTED);
    item_cursor_bound_set(pane->cursor.rangesel, r);
    // qdl_pane_edit_start does the same for an editor that appears while a range is being picked,
    // so the order of the two doesn't matter.
    if (pane->editor)
        item_edit_disable_highlight(pane->editor);
}

void qdl_pane_rangesel_bound_set(QdlPane *pane, const Range *r)
{
    item_cursor_bound_set(pane->cursor.rangesel, r);
}

void qdl_pane_rangesel_stop(QdlPane *pane)
{
    g_return_if_fail(pane->cursor.rangesel != nullptr);
    destroy_item(pane->cursor.rangesel);
    if (pane->editor)
        item_edit_enable_highlight(pane->editor);
    // Shows the cursor again that the start may have hidden, but not while objects are selected.
    item_cursor_set_visibility(pane->cursor.selection, pane_scg(pane)->selected_objects.empty());
    qdl_canvas_slide_stop(pane->gcanvas);
}

void scg_special_cursor_start(SheetControlGUI *scg, ItemCursorStyle style, int button)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    scg_each_pane(scg, [&](QdlPane *pane) {
        // This returns from the lambda alone: a pane that has such a cursor already is left as it
        // is, and the others still get theirs.
        g_return_if_fail(pane->cursor.special == nullptr);
        pane->cursor.special = item_cursor_new(ov_canvas_root(pane->gcanvas), scg, style, button);
    });
}

bool scg_special_cursor_bound_set(SheetControlGUI *scg, const Range *r)
{
    g_return_val_if_fail(IS_SHEET_CONTROL_GUI(scg), false);
    bool moved = false;
    // The operator |= calls the function for each pane even when an earlier one has moved; with ||
    // the frames in later panes would stay behind.
    scg_each_pane(scg, [&](QdlPane *pane) { moved |= item_cursor_bound_set(pane->cursor.special, r); });
    return moved;
}

void scg_special_cursor_stop(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    scg_each_pane(scg, [](QdlPane *pane) {
        g_return_if_fail(pane->cursor.special != nullptr);
        destroy_item(pane->cursor.special);
    });
}

// ---- The cell editor

void qdl_pane_edit_start(QdlPane *pane)
{
    g_return_if_fail(pane->editor == nullptr);
    const QdlCanvas *gcanvas = pane->gcanvas;
    // Columns and rows that are partly in view count as visible here, so a cell at the edge gets
    // its editor too.
    const Range visible = {gcanvas->top_left, gcanvas->last_partial};
    const auto edited = wbcg_edited_cell(scg_get_wbcg(pane_scg(pane)));
    if (!edited || !range_contains(&visible, edited->range.start.col, edited->range.start.row))
        return;
    pane->editor = item_edit_new(ov_canvas_root(pane->gcanvas), pane_scg(pane), edited->range.start);
    if (pane->cursor.rangesel)
        item_edit_disable_highlight(pane->editor);
}

void qdl_pane_edit_stop(QdlPane *pane)
{
    if (pane->editor)
        destroy_item(pane->editor);
}

void scg_edit_start(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    scg_each_pane(scg, [](QdlPane *pane) {
        // Without this test the precondition of qdl_pane_edit_start would complain about such a
        // pane.
        if (!pane->editor) // it begins by itself where scrolling brings the cell into view
            qdl_pane_edit_start(pane);
    });
}

void scg_edit_stop(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    // Picking ends while the editors still exist, because its stop turns their highlighting on
    // again. The text that was picked stays in the entry.
    scg_rangesel_stop(scg, false);
    scg_each_pane(scg, qdl_pane_edit_stop);
}

// ---- The lines that show a new size: one where the column or row begins, one where it will end

static OvCanvasItem *guide_new(const QdlPane *pane)
{
    return ov_canvas_item_new(pane->gcanvas->handle_layer, ov_canvas_line_get_type(), "fill_color", "black",
                              "width_pixels", 1, nullptr);
}

// Draws the fixed line and prepares the moving one, which has no points until the first
// colrow_resize_move.
static void colrow_resize_start(QdlPane *pane, bool is_cols, int index)
{
    auto &resize = pane->colrow_resize;
    g_return_if_fail(resize.guide == nullptr);
    g_return_if_fail(resize.start == nullptr);
    g_return_if_fail(resize.points == nullptr);
    const QdlCanvas *gcanvas = pane->gcanvas;
    // Distances are in pixels but items are placed in canvas units: 120 pixels at 1.5 pixels per
    // unit give 80.
    const auto place = [&](bool along_cols, int to) {
        return scg_colrow_distance_get(pane_scg(pane), along_cols, 0, to) / gcanvas->pixels_per_unit;
    };
    const double at = place(is_cols, index);
    const double from = place(!is_cols, is_cols ? gcanvas->top_left.row : gcanvas->top_left.col);
    // One past the last index, because a distance reaches to where that index begins; so the line
    // covers the last row or column in full.
    const double to = place(!is_cols, (is_cols ? gcanvas->last_partial.row : gcanvas->last_partial.col) + 1);
    resize.points.reset(ov_canvas_points_from(is_cols ? std::vector{at, from, at, to} : std::vector{from, at, to, at}));
    resize.start = guide_new(pane);
    ov_canvas_item_set(resize.start, "points", resize.points.get(), nullptr);
    resize.guide = guide_new(pane);
}

static void colrow_resize_move(QdlPane *pane, bool is_cols, int position)
{
    auto &resize = pane->colrow_resize;
    const double at = position / pane->gcanvas->pixels_per_unit;
    // The points are x, y, x, y. A column's line moves in x, at 0 and 2, a row's in y, at 1 and 3;
    // the other two keep the extent that the start worked out.
    resize.points->coords[is_cols ? 0 : 1] = resize.points->coords[is_cols ? 2 : 3] = at;
    ov_canvas_item_set(resize.guide, "points", resize.points.get(), nullptr);
}

void scg_colrow_resize_start(SheetControlGUI *scg, bool is_cols, int index)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    scg_each_pane(scg, [&](QdlPane *pane) { colrow_resize_start(pane, is_cols, index); });
}

void scg_colrow_resize_move(SheetControlGUI *scg, bool is_cols, int position)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    scg_each_pane(scg, [&](QdlPane *pane) { colrow_resize_move(pane, is_cols, position); });
}

void scg_colrow_resize_stop(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    scg_each_pane(scg, [](QdlPane *pane) {
        for (OvCanvasItem *line : {pane->colrow_resize.guide, pane->colrow_resize.start})
            if (line)
                ov_canvas_item_destroy(line);
        // Frees the points and clears both pointers, as colrow_resize_start demands.
        pane->colrow_resize = {};
    });
}
