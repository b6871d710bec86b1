#include "gui/grid_canvas.h"

#include "core/sheet/colrow_store.h"
#include "gui/grid_keys.h"
#include "gui/scrolling.h"

#include <algorithm>

GType qdl_simple_canvas_get_type()
{
    static const GType type = object_class_register<QdlSimpleCanvas, QdlSimpleCanvasFields, QdlSimpleCanvasClass>(
        "QdlSimpleCanvas", ov_canvas_get_type(), nullptr);
    return type;
}

static void size_allocate(GtkWidget *widget, GtkAllocation *allocation)
{
    GTK_WIDGET_CLASS(g_type_class_peek(qdl_simple_canvas_get_type()))->size_allocate(widget, allocation);
    qdl_canvas_compute_visible_region(reinterpret_cast<QdlCanvas *>(widget), false);
}

GType qdl_canvas_get_type()
{
    static const GType type = object_class_register<QdlCanvas, QdlCanvasFields, QdlCanvasClass>(
        "QdlCanvas", qdl_simple_canvas_get_type(), [](QdlCanvasClass *klass) {
            GTK_WIDGET_CLASS(klass)->size_allocate = size_allocate;
            grid_keys_fill(klass);
        });
    return type;
}

QdlSimpleCanvas *qdl_simple_canvas_new(SheetControlGUI *scg)
{
    auto *canvas = static_cast<QdlSimpleCanvas *>(g_object_new(qdl_simple_canvas_get_type(), "visible", true, nullptr));
    canvas->scg = scg;
    return canvas;
}

QdlCanvas *qdl_canvas_new(SheetControlGUI *scg, QdlPane *pane)
{
    auto *gcanvas = static_cast<QdlCanvas *>(g_object_new(qdl_canvas_get_type(), "visible", true, nullptr));
    gcanvas->scg = scg;
    gcanvas->pane = pane;
    gtk_widget_set_can_focus(GTK_WIDGET(gcanvas), true);
    ov_canvas_set_scroll_region(gcanvas, 0, 0, 1000000, 6000000);
    for (OvCanvasGroup **layer : {&gcanvas->cell_layer, &gcanvas->object_layer, &gcanvas->handle_layer})
        *layer = static_cast<OvCanvasGroup *>(
            ov_canvas_item_new(ov_canvas_root(gcanvas), ov_canvas_group_get_type(), "visible", true, nullptr));
    return gcanvas;
}

// ---- Pixels and cells

static int shown_size(const Sheet *sheet, bool is_cols, int index)
{
    const ColRowInfo *info = sheet_colrow_get_info(sheet, index, is_cols);
    return info->visible ? info->size_pixels : 0;
}

static int find_index(const QdlCanvas *gcanvas, bool is_cols, int pixel, int *origin)
{
    const Sheet *sheet = gcanvas->scg->sheet;
    const int last = (is_cols ? SHEET_MAX_COLS : SHEET_MAX_ROWS) - 1;
    int index = is_cols ? gcanvas->top_left.col : gcanvas->top_left.row;
    int start = is_cols ? gcanvas->top_left_px.col : gcanvas->top_left_px.row;
    while (pixel < start && index > 0)
        start -= shown_size(sheet, is_cols, --index);
    for (int size; index < last && pixel > start + (size = shown_size(sheet, is_cols, index)); ++index)
        start += size;
    if (origin)
        *origin = index > 0 ? start : 0;
    return index;
}

int qdl_canvas_find_col(const QdlCanvas *gcanvas, int x, int *col_origin)
{
    return find_index(gcanvas, true, x, col_origin);
}

int qdl_canvas_find_row(const QdlCanvas *gcanvas, int y, int *row_origin)
{
    return find_index(gcanvas, false, y, row_origin);
}

static void last_visible(const Sheet *sheet, bool is_cols, int first, int size, int *whole, int *partial)
{
    const int last = (is_cols ? SHEET_MAX_COLS : SHEET_MAX_ROWS) - 1;
    int index = first;
    for (int end = 0; index <= last; ++index) {
        end += shown_size(sheet, is_cols, index);
        if (end >= size) {
            *partial = index;
            *whole = end == size || index == first ? index : index - 1;
            return;
        }
    }
    *whole = *partial = last;
}

void qdl_canvas_compute_visible_region(QdlCanvas *gcanvas, bool full_recompute)
{
    SheetControlGUI *scg = gcanvas->scg;
    if (full_recompute) {
        gcanvas->top_left_px = {scg_colrow_distance_get(scg, true, 0, gcanvas->top_left.col),
                                scg_colrow_distance_get(scg, false, 0, gcanvas->top_left.row)};
        ov_canvas_scroll_to(gcanvas, gcanvas->top_left_px.col, gcanvas->top_left_px.row);
    }
    GtkAllocation size;
    gtk_widget_get_allocation(GTK_WIDGET(gcanvas), &size);
    last_visible(scg->sheet, true, gcanvas->top_left.col, size.width, &gcanvas->last_whole.col, &gcanvas->last_partial.col);
    last_visible(scg->sheet, false, gcanvas->top_left.row, size.height, &gcanvas->last_whole.row,
                 &gcanvas->last_partial.row);
    if (gcanvas->pane->index == 0)
        scg_scrollbar_config(scg);
    qdl_pane_reposition_cursors(gcanvas->pane);
}

void qdl_canvas_redraw_range(QdlCanvas *gcanvas, const Range *r)
{
    const Range visible = {gcanvas->top_left, gcanvas->last_partial};
    Range shown;
    if (!range_intersection(&shown, r, &visible))
        return;
    const SheetControlGUI *scg = gcanvas->scg;
    const int x = gcanvas->top_left_px.col + scg_colrow_distance_get(scg, true, gcanvas->top_left.col, shown.start.col);
    const int y = gcanvas->top_left_px.row + scg_colrow_distance_get(scg, false, gcanvas->top_left.row, shown.start.row);
    const int width = scg_colrow_distance_get(scg, true, shown.start.col, shown.end.col + 1);
    const int height = scg_colrow_distance_get(scg, false, shown.start.row, shown.end.row + 1);
    ov_canvas_request_redraw(gcanvas, x - 2, y - 2, shown.end.col == SHEET_MAX_COLS - 1 ? G_MAXINT : x + width + 5,
                             shown.end.row == SHEET_MAX_ROWS - 1 ? G_MAXINT : y + height + 5);
}
