// What the grid's parts call on each other and nobody has built yet. The real functions take the place of these.

#include "gui/closing.h"
#include "gui/file_dialogs.h"
#include "gui/grid_canvas.h"
#include "gui/pane.h"
#include "gui/scrolling.h"
#include "gui/status_area.h"

#define NOT_YET [[gnu::weak]]

NOT_YET bool qdl_canvas_handle_motion(QdlCanvas *, OvCanvas *, const GdkEventMotion *, QdlSlideFlags, QdlCanvasSlideFunc, void *) { return true; }
NOT_YET void qdl_canvas_slide_init(QdlCanvas *) {}
NOT_YET void qdl_canvas_slide_stop(QdlCanvas *) {}
NOT_YET GdkGrabStatus qdl_simple_canvas_grab(OvCanvasItem *item, GdkEventMask mask, GdkCursor *cursor, guint32 etime)
{
    return ov_canvas_item_grab(item, mask, cursor, etime);
}
NOT_YET void qdl_simple_canvas_ungrab(OvCanvasItem *item, guint32 etime) { ov_canvas_item_ungrab(item, etime); }
NOT_YET void scg_colrow_resize_move(SheetControlGUI *, bool, int) {}
NOT_YET void scg_colrow_resize_start(SheetControlGUI *, bool, int) {}
NOT_YET void scg_colrow_resize_stop(SheetControlGUI *) {}
NOT_YET void scg_show_cursors(SheetControlGUI *, bool) {}
NOT_YET bool scg_special_cursor_bound_set(SheetControlGUI *, const Range *) { return false; }
NOT_YET void scg_special_cursor_start(SheetControlGUI *, ItemCursorStyle, int) {}
NOT_YET void scg_special_cursor_stop(SheetControlGUI *) {}
NOT_YET void scg_unant(SheetControlGUI *) {}
NOT_YET void qdl_pane_rangesel_start(QdlPane *, const Range *) {}
NOT_YET void qdl_pane_rangesel_bound_set(QdlPane *, const Range *) {}
NOT_YET void qdl_pane_rangesel_stop(QdlPane *) {}
NOT_YET void scg_edit_start(SheetControlGUI *) {}
NOT_YET void scg_edit_stop(SheetControlGUI *) {}
NOT_YET void scg_cursor_extend(SheetControlGUI *, int, bool, bool) {}
NOT_YET void scg_queue_movement(SheetControlGUI *scg, MovementFunction func, int count, bool jump, bool horizontal)
{
    func(scg, count, jump, horizontal);
}
NOT_YET void scg_run_queued_movement(SheetControlGUI *) {}
NOT_YET void wbcg_set_status_text(WorkbookControlGUI *, const char *) {}
NOT_YET void wbcg_set_end_mode(WorkbookControlGUI *wbcg, bool flag) { wbcg->end_mode = flag; }
NOT_YET void wbcg_toggle_end_mode(WorkbookControlGUI *wbcg) { wbcg->end_mode = !wbcg->end_mode; }
NOT_YET void scg_adjust_preferences(SheetControlGUI *) {}
NOT_YET bool gui_file_read(WorkbookControlGUI *, const char *, const QdlFileOpener *, const char *) { return false; }
NOT_YET ValidationStatus wbcg_validation_msg(WorkbookControl *, ValidationStyle, const char *, const char *)
{
    return VALIDATION_STATUS_INVALID_DISCARD;
}
