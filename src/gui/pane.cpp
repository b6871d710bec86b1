#include "gui/pane.h"

#include "gui/context_menu.h"
#include "gui/edit_item.h"
#include "gui/grid_canvas.h"
#include "gui/grid_item.h"
#include "gui/grid_objects.h"
#include "gui/header_bar.h"
#include "gui/scrolling.h"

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
    header.bar = item_bar_new(ov_canvas_root(header.canvas), pane->gcanvas, is_cols);
    return header;
}

void qdl_pane_init(QdlPane *pane, SheetControlGUI *scg, bool col_headers, bool row_headers, int index)
{
    g_return_if_fail(!pane->is_active);
    pane->control = scg;
    pane->index = index;
    pane->is_active = true;
    pane->gcanvas = qdl_canvas_new(scg, pane);
    pane->grid_group = pane->gcanvas->cell_layer;
    pane->object_group = pane->gcanvas->object_layer;
    pane->grid_item = item_grid_new(pane->gcanvas->cell_layer, scg);
    pane->cursor.selection = item_cursor_new(pane->gcanvas->cell_layer, scg, ITEM_CURSOR_SELECTION);
    if (col_headers)
        pane->col_header = header_new(pane, true);
    if (row_headers)
        pane->row_header = header_new(pane, false);
    if (scg->sheet)
        for (size_t i = scg->sheet->sheet_objects.size(); i-- > 0;)
            sheet_object_new_view(scg->sheet->sheet_objects[i], pane);
}

void qdl_pane_release(QdlPane *pane)
{
    g_return_if_fail(pane->gcanvas != nullptr);
    g_return_if_fail(pane->is_active);
    gtk_widget_destroy(GTK_WIDGET(pane->gcanvas));
    for (QdlSimpleCanvas *canvas : {pane->col_header.canvas, pane->row_header.canvas})
        if (canvas)
            gtk_widget_destroy(GTK_WIDGET(canvas));
    *pane = {};
}

void qdl_pane_bound_set(QdlPane *pane, int start_col, int start_row, int end_col, int end_row)
{
    const Range bound = {{start_col, start_row}, {end_col, end_row}};
    item_grid_set_bound(pane->grid_item, &bound);
}

bool qdl_pane_cursor_bound_set(QdlPane *pane, const Range *r)
{
    return item_cursor_bound_set(pane->cursor.selection, r);
}

void qdl_pane_reposition_cursors(QdlPane *pane)
{
    item_cursor_reposition(pane->cursor.selection);
}
