// What the grid's parts call on each other and nobody has built yet. Whoever builds one takes it out here.

#include "gui/cell_editing.h"
#include "gui/grid_canvas.h"
#include "gui/range_selection.h"
#include "gui/status_area.h"

bool qdl_canvas_handle_motion(QdlCanvas *, OvCanvas *, const GdkEventMotion *, QdlSlideFlags, QdlCanvasSlideFunc, void *) { return true; }
void qdl_canvas_slide_init(QdlCanvas *) {}
void qdl_canvas_slide_stop(QdlCanvas *) {}
GdkGrabStatus qdl_simple_canvas_grab(OvCanvasItem *item, GdkEventMask mask, GdkCursor *cursor, guint32 etime)
{
    return ov_canvas_item_grab(item, mask, cursor, etime);
}
void qdl_simple_canvas_ungrab(OvCanvasItem *item, guint32 etime) { ov_canvas_item_ungrab(item, etime); }
void scg_colrow_resize_move(SheetControlGUI *, bool, int) {}
void scg_colrow_resize_start(SheetControlGUI *, bool, int) {}
void scg_colrow_resize_stop(SheetControlGUI *) {}
bool scg_colrow_select(SheetControlGUI *, bool, int, unsigned) { return true; }
void scg_show_cursors(SheetControlGUI *, bool) {}
bool scg_special_cursor_bound_set(SheetControlGUI *, const Range *) { return false; }
void scg_special_cursor_start(SheetControlGUI *, ItemCursorStyle, int) {}
void scg_special_cursor_stop(SheetControlGUI *) {}
void scg_unant(SheetControlGUI *) {}
bool wbcg_edit_entry_redirect_p(const WorkbookControlGUI *wbcg) { return wbcg->edit_line.redirect_entry; }
GtkWidget *wbcg_edit_get_guru(const WorkbookControlGUI *wbcg) { return wbcg->edit_line.guru; }
void wbcg_set_status_text(WorkbookControlGUI *, const char *) {}
const PangoFontDescription *wbcg_get_font_desc(WorkbookControlGUI *wbcg)
{
    if (!wbcg->font_desc)
        wbcg->font_desc.reset(pango_font_description_from_string("sans 10"));
    return wbcg->font_desc.get();
}
