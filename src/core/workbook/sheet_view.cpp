/*
 * Keeps the state of one sheet as one workbook view shows it, and passes changes on to the grids
 * attached to it. Setters change the fields and tell the controls at once where something has to
 * be drawn, while the flagging functions just note what the edit line, the format display and the
 * status bar will need. sv_update later tells what was noted and clears the flags, so a flagged
 * change doesn't show there until somebody calls it. Freezing panes rewrites the top left corners
 * and then sends each attached control the whole state again through sv_init_control, the same
 * path that attaching takes.
 */
#include "core/workbook/sheet_view.h"

#include "core/formula/name.h"
#include "core/io/cmd_context.h"
#include "core/prefs/prefs.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/merge.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/sheet_update.h"
#include "core/value/cell_name.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/frozen_panes.h"
#include "core/workbook/selection.h"
#include "core/workbook/sheet_control.h"
#include "core/workbook/workbook_control.h"

#include <glib/gi18n-lib.h>

#include <cstdlib>

// Both pane corners hold this while nothing is frozen. It equals their defaults in
// SheetViewFields, so a new view starts thawed.
static constexpr CellPos nowhere = {-1, -1};

// ---- Life

static void sheet_view_end(SheetView *sv)
{
    sv_each_control(sv, [](SheetControl *sc) {
        sv_detach_control(sc);
        g_object_unref(sc);
    });
    sv->ants.clear();
    sv_selection_free(sv);
}

GType sheet_view_get_type()
{
    static const GType type = object_class_register<SheetView, SheetViewFields, SheetViewClass>(
        "SheetView", G_TYPE_OBJECT, nullptr, sheet_view_end);
    return type;
}

SheetView *sheet_view_new(Sheet *sheet, WorkbookView *wbv)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    auto *sv = static_cast<SheetView *>(g_object_new(sheet_view_get_type(), nullptr));
    // The list of selections must never be empty, since other functions take its front()
    // unchecked. It is therefore filled before the sheet learns of the view.
    sv_selection_add_pos(sv, 0, 0);
    sheet_attach_view(sheet, sv);
    sv->wbv = wbv;
    return sv;
}

Sheet *sv_sheet(const SheetView *sv)
{
    g_return_val_if_fail(IS_SHEET_VIEW(sv), nullptr);
    return sv->sheet;
}

WorkbookView *sv_wbv(const SheetView *sv)
{
    g_return_val_if_fail(IS_SHEET_VIEW(sv), nullptr);
    return sv->wbv;
}

// GLib calls this while the view is being disposed of, so the pointer serves for comparison and
// nothing more. A slot that holds another view by now is left alone.
static void view_ended(gpointer slot, GObject *view)
{
    auto *held = static_cast<SheetView **>(slot);
    g_return_if_fail(static_cast<GObject *>(*held) == view);
    *held = nullptr;
}

// The address of the slot is registered, not its content: the slot must stay where it is until
// sv_weak_unref is called or the view ends. A slot that still watches another view has to be
// released first, because it is overwritten here. A null view just empties the slot.
void sv_weak_ref(SheetView *sv, SheetView **slot)
{
    g_return_if_fail(slot != nullptr);
    *slot = sv;
    if (sv)
        g_object_weak_ref(sv, view_ended, slot);
}

// GLib finds the registration by function and address together, so this must be the same slot that
// was given to sv_weak_ref. An empty slot is accepted, which makes a second call do nothing.
void sv_weak_unref(SheetView **slot)
{
    g_return_if_fail(slot != nullptr);
    if (*slot)
        g_object_weak_unref(*slot, view_ended, slot);
    *slot = nullptr;
}

// ---- Controls

void sv_init_control(SheetControl *sc)
{
    g_return_if_fail(IS_SHEET_CONTROL(sc));
    const SheetView *sv = sc->view;
    // A copy, taken before the panes are set: a reference to the field would follow any scrolling
    // and lose the position to be restored.
    const CellPos top_left = sv->initial_top_left; // setting the panes may scroll
    sc_set_zoom_factor(sc);
    sc_set_panes(sc);
    sc_set_top_left(sc, top_left.col, top_left.row);
    sc_scrollbar_config(sc);
    sc_cursor_bound(sc, &sv->selections.front());
    sc_ant(sc);
}

// A control belongs to one view at a time and has to be detached before it can join another. Its
// view and sheet are set before sv_init_control, which reads the view back from the control.
void sv_attach_control(SheetView *sv, SheetControl *sc)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(IS_SHEET_CONTROL(sc));
    g_return_if_fail(sc->view == nullptr);
    sv->controls.push_back(sc);
    sc->view = sv;
    sc->sheet = sv->sheet;
    sv_init_control(sc);
}

void sv_detach_control(SheetControl *sc)
{
    g_return_if_fail(IS_SHEET_CONTROL(sc));
    g_return_if_fail(IS_SHEET_VIEW(sc->view));
    // This may run inside sv_each_control, which walks a copy of the list and so isn't disturbed
    // by the erasing.
    std::erase(sc->view->controls, sc);
    sc->view = nullptr;
}

void sv_redraw_range(SheetView *sv, const Range *r)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    if (!sv->sheet)
        return;
    // The bounding box is worked out on a copy, so that the caller's range stays as it was.
    Range bound = *r;
    sheet_range_bounding_box(sv->sheet, &bound);
    sv_each_control(sv, [&](SheetControl *sc) { sc_redraw_range(sc, &bound); });
}

void sv_redraw_headers(SheetView *sv, bool col, bool row, const Range *r)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    sv_each_control(sv, [&](SheetControl *sc) { sc_redraw_headers(sc, col, row, r); });
}

void sv_make_cell_visible(SheetView *sv, int col, int row, bool couple_panes)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    sv_each_control(sv, [&](SheetControl *sc) { sc_make_cell_visible(sc, col, row, couple_panes); });
}

void sv_ant(SheetView *sv, const std::vector<Range> &ranges)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(!ranges.empty());
    // The old borders go first, while sv->ants still says whether there are any. As this empties
    // sv->ants, the ranges passed in must not be that very vector.
    sv_unant(sv);
    sv->ants = ranges;
    sv_each_control(sv, sc_ant);
}

void sv_unant(SheetView *sv)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    // Without a border the controls aren't bothered, so this can be called at any time.
    if (sv->ants.empty())
        return;
    sv->ants.clear();
    sv_each_control(sv, sc_unant);
}

// ---- The clipboard

bool sv_selection_copy(SheetView *sv, WorkbookControl *wbc)
{
    const Range *selected = selection_first_range(sv, QDL_CMD_CONTEXT(wbc), _("Copy"));
    if (!selected)
        return false;
    qdl_app_clipboard_cut_copy(wbc, false, sv, selected, true);
    return true;
}

// Cutting has one more condition than copying: the range must not split a region, as the cells are
// to leave their place. Both checks get the command context to report to, and false means that the
// clipboard wasn't touched.
bool sv_selection_cut(SheetView *sv, WorkbookControl *wbc)
{
    const Range *selected = selection_first_range(sv, QDL_CMD_CONTEXT(wbc), _("Cut"));
    if (!selected || sheet_range_splits_region(sv_sheet(sv), selected, nullptr, QDL_CMD_CONTEXT(wbc)))
        return false;
    qdl_app_clipboard_cut_copy(wbc, true, sv, selected, true);
    return true;
}

// ---- The cursor

void sv_set_edit_pos(SheetView *sv, const CellPos *pos)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(pos != nullptr);
    g_return_if_fail(pos->col >= 0 && pos->col < SHEET_MAX_COLS);
    g_return_if_fail(pos->row >= 0 && pos->row < SHEET_MAX_ROWS);
    const CellPos old = sv->edit_pos, target = *pos;
    // The comparison is with the corner kept in edit_pos, not with edit_pos_real.
    if (old == target)
        return;
    sv->edit_pos_moved = sv->edit_content_changed = sv->edit_format_changed = true;
    const auto redraw = [&](const Range *merged, const CellPos &at) {
        const Range single = {at, at};
        sv_redraw_range(sv, merged ? merged : &single);
    };
    // The old place is redrawn before the fields change. If it was the corner of a merged region,
    // the whole region is redrawn, not the single cell.
    if (sv->sheet)
        redraw(sheet_merge_is_corner(sv->sheet, &old), old);
    // Two positions are kept: where the cursor went and which cell is edited. With B2:D4 merged,
    // going to C3 leaves C3 in edit_pos_real and puts B2 in edit_pos.
    sv->edit_pos_real = target;
    const Range *merged = sv->sheet ? sheet_merge_contains_pos(sv->sheet, &target) : nullptr;
    sv->edit_pos = merged ? merged->start : target;
    redraw(merged, target);
}

void sv_cursor_set(SheetView *sv, const CellPos *edit, int base_col, int base_row, int move_col, int move_row,
                   const Range *bound)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    sv_set_edit_pos(sv, edit);
    sv->base_corner = {base_col, base_row};
    sv->move_corner = {move_col, move_row};
    // The moving corner may lie above or left of the fixed one, so the pair is put in order for
    // the controls. Base (5, 7) and move (2, 3) give the range from (2, 3) to (5, 7), while
    // base_corner and move_corner keep their roles.
    Range corners = {sv->base_corner, sv->move_corner};
    if (!bound)
        bound = range_normalize(&corners);
    g_return_if_fail(range_is_sane(bound));
    sv_each_control(sv, [&](SheetControl *sc) { sc_cursor_bound(sc, bound); });
}

// ---- What changed, and telling it

bool sv_flag_status_update_pos(SheetView *sv, const CellPos *pos)
{
    g_return_val_if_fail(IS_SHEET_VIEW(sv), false);
    g_return_val_if_fail(pos != nullptr, false);
    const bool selected = sv_is_pos_selected(sv, pos->col, pos->row);
    if (selected)
        sv->selection_changed = true;
    if (*pos == sv->edit_pos)
        sv->edit_content_changed = sv->edit_format_changed = true;
    return selected;
}

void sv_flag_status_update_range(SheetView *sv, const Range *range)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    if (!range) {
        // A null range raises edit_pos_moved as well, which a given range never does here; the
        // name shown for the selection is then worked out again, too.
        sv->edit_pos_moved = sv->selection_changed = sv->edit_content_changed = sv->edit_format_changed = true;
        return;
    }
    if (sv_is_range_selected(sv, range))
        sv->selection_changed = true;
    if (range_contains(range, sv->edit_pos.col, sv->edit_pos.row))
        sv->edit_content_changed = sv->edit_format_changed = true;
}

void sv_flag_format_update_range(SheetView *sv, const Range *range)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(range != nullptr);
    if (sv_is_range_selected(sv, range)) // the status bar's figure looks like the cells
        sv->selection_changed = true;
    // Unlike a change of content this leaves edit_content_changed alone, so sv_update doesn't set
    // the edit line anew.
    if (range_contains(range, sv->edit_pos.col, sv->edit_pos.row))
        sv->edit_format_changed = true;
}

void sv_flag_selection_change(SheetView *sv)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    sv->selection_changed = true;
}

// Several views may belong to one workbook view, but the edit line and the status bar tell of the
// current one. A view without a workbook view is never current.
static bool is_current(const SheetView *sv)
{
    return sv->wbv && wb_view_cur_sheet_view(sv->wbv) == sv;
}

static gboolean recompute_auto_expr(gpointer data)
{
    auto *sv = static_cast<SheetView *>(data);
    // Cleared first, so that a change from here on can queue a new timer. Whether the view is
    // current is asked now and not when queueing, because another sheet may have come to the front
    // meanwhile.
    sv->auto_expr_timer = {};
    if (is_current(sv))
        wb_view_auto_expr_recalc(sv->wbv);
    return G_SOURCE_REMOVE;
}

// A negative lag begins anew with each change; with a positive one a timer that runs is left to run out.
void sv_queue_auto_expr(SheetView *sv)
{
    const int lag = qdl_app_auto_expr_recalc_lag();
    if (sv->auto_expr_timer && lag >= 0)
        return;
    // The sign of the lag just chooses the manner of waiting; its size is the delay. With -200,
    // changes at 0 and 150 lead to one run at 350, with 200 to one at 200.
    sv->auto_expr_timer = Timer(guint(std::abs(lag)), recompute_auto_expr, sv);
}

void sv_update(SheetView *sv)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    // The exchange stands before the test, so the flag is cleared even if the view isn't current.
    // As it is cleared before the call, a flag raised during the call remains for the next update.
    if (std::exchange(sv->edit_content_changed, false) && is_current(sv))
        wb_view_edit_line_set(sv->wbv, nullptr);
    if (std::exchange(sv->edit_format_changed, false) && is_current(sv))
        wb_view_format_feedback(sv->wbv, true);
    if (std::exchange(sv->edit_pos_moved, false) && is_current(sv)) {
        // A name defined for the current selection is preferred; otherwise the edited cell is
        // named by its position.
        const char *name = sheet_names_check(sv->sheet, &sv->selections.front());
        const std::string text = name ? name : cellpos_as_string(&sv->edit_pos);
        sv_each_control(sv, [&](SheetControl *sc) { wb_control_selection_descr_set(sc_wbc(sc), text.c_str()); });
    }
    // This isn't limited to the current view: the timer asks about that itself when it runs out.
    if (std::exchange(sv->selection_changed, false)) {
        sv_queue_auto_expr(sv);
        sv_each_control(sv, [](SheetControl *sc) { wb_control_menu_state_update(sc_wbc(sc), WBC_MENU_AUTO_FILTER); });
    }
}

// ---- Questions

QdlFilter *sv_first_selection_in_filter(const SheetView *sv)
{
    g_return_val_if_fail(IS_SHEET_VIEW(sv), nullptr);
    g_return_val_if_fail(!sv->selections.empty(), nullptr);
    // Judges the current selection, the front one, and leaves further selections out. The first
    // overlapping filter in the sheet's order wins.
    for (QdlFilter *filter : sv->sheet->filters)
        if (qdl_filter_overlaps_range(filter, &sv->selections.front()))
            return filter;
    return nullptr;
}

bool sv_is_region_empty_or_selected(SheetView *sv, const Range *r)
{
    g_return_val_if_fail(IS_SHEET_VIEW(sv), true);
    // The walk visits cells that exist and stops at the first one outside the selection, with a
    // result that isn't null. A null result therefore means that no such cell was found, be it
    // because all were selected or because there were none.
    return !sheet_foreach_cell_in_range(sv->sheet, CELL_WALK_EXISTING | CELL_WALK_LOOK, r->start.col, r->start.row,
                                        r->end.col, r->end.row, [&](Sheet *, int col, int row, Cell *) {
                                            return sv_is_pos_selected(sv, col, row) ? nullptr : value_terminate_err;
                                        });
}

// ---- Panes

bool sv_is_frozen(const SheetView *sv)
{
    // One coordinate from 0 up is enough, since a strip may run in one direction alone and the
    // other coordinate is then 0.
    g_return_val_if_fail(IS_SHEET_VIEW(sv), false);
    return sv->unfrozen_top_left.col >= 0 || sv->unfrozen_top_left.row >= 0;
}

void sv_freeze_panes(SheetView *sv, const CellPos *frozen, const CellPos *unfrozen)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    if (frozen) {
        g_return_if_fail(unfrozen != nullptr);
        g_return_if_fail(unfrozen->col >= frozen->col);
        g_return_if_fail(unfrozen->row >= frozen->row);
    } else {
        g_return_if_fail(unfrozen == nullptr);
    }
    // A boundary at the last column or row, or beyond, leaves no room to scroll; such a request is
    // treated as a thaw.
    if (frozen && unfrozen->col < SHEET_MAX_COLS - 1 && unfrozen->row < SHEET_MAX_ROWS - 1) {
        // Must come before the corners are overwritten, as it needs the old boundary. If the
        // boundary moves from column 3 to 5, a first scrolled column of 10 becomes 12.
        if (sv_is_frozen(sv)) { // columns or rows have come or gone: the same cells stay in sight beside them
            sv->initial_top_left.col += unfrozen->col - sv->unfrozen_top_left.col;
            sv->initial_top_left.row += unfrozen->row - sv->unfrozen_top_left.row;
        }
        sv->frozen_top_left = *frozen;
        sv->unfrozen_top_left = *unfrozen;
        // An empty strip means that nothing is frozen in that direction.
        if (sv->frozen_top_left.col == sv->unfrozen_top_left.col)
            sv->frozen_top_left.col = sv->unfrozen_top_left.col = 0;
        // Corners (4, 0) and (4, 3) thus become (0, 0) and (0, 3): three frozen rows and no frozen
        // columns.
        if (sv->frozen_top_left.row == sv->unfrozen_top_left.row)
            sv->frozen_top_left.row = sv->unfrozen_top_left.row = 0;
        // The scrolling part can't begin inside the frozen one. With a boundary at row 3, a first
        // row of 0 is raised to 3; sv_set_initial_top_left demands the same.
        sv->initial_top_left = {std::max(sv->initial_top_left.col, sv->unfrozen_top_left.col),
                                std::max(sv->initial_top_left.row, sv->unfrozen_top_left.row)};
        if (const CellPos pos = cell_in_reach(sv, sv->edit_pos_real); !(pos == sv->edit_pos_real)) {
            sv_selection_reset(sv); // what is typed next would change a cell that nobody sees
            sv_selection_add_pos(sv, pos.col, pos.row);
        }
    } else {
        if (sv->frozen_top_left == nowhere && sv->unfrozen_top_left == nowhere)
            return;
        // After a thaw the sheet is shown from where the frozen strip began. The return above
        // makes sure that the corner isn't (-1, -1) here.
        sv->initial_top_left = sv->frozen_top_left;
        sv->frozen_top_left = sv->unfrozen_top_left = nowhere;
    }
    sv_each_control(sv, sv_init_control);
    if (!sv->controls.empty()) // otherwise it may still be read from its file
        sv_update(sv);
    if (sv->wbv)
        wb_view_each_control(sv->wbv,
                             [](WorkbookControl *wbc) { wb_control_menu_state_update(wbc, WBC_MENU_FREEZE_PANES); });
}

void sv_panes_insdel_colrow(SheetView *sv, bool is_cols, bool is_insert, int start, int count)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    CellPos frozen = sv->frozen_top_left, unfrozen = sv->unfrozen_top_left;
    int &f = is_cols ? frozen.col : frozen.row, &u = is_cols ? unfrozen.col : unfrozen.row;
    // Nothing to do if this direction has no strip, or if the change starts at or after the
    // boundary.
    if (u <= f || u <= start)
        return;
    if (is_insert) {
        // With a strip from 2 to 5, inserting 3 at 3 makes it 2 to 8, and inserting 3 at 1 shifts
        // it to 5 to 8. At 2 itself the new ones join the strip, because its start doesn't move.
        u += count;
        if (f > start)
            f += count;
    } else {
        u = std::max(u - count, f + 1);
    }
    sv_freeze_panes(sv, &frozen, &unfrozen);
}

void sv_set_initial_top_left(SheetView *sv, int col, int row)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    g_return_if_fail(0 <= col && col < SHEET_MAX_COLS);
    g_return_if_fail(0 <= row && row < SHEET_MAX_ROWS);
    // While panes are frozen, the position must lie in the scrolling part. It is just recorded
    // here; controls learn of it through sv_init_control.
    g_return_if_fail(!sv_is_frozen(sv) || (sv->unfrozen_top_left.col <= col && sv->unfrozen_top_left.row <= row));
    sv->initial_top_left = {col, row};
}
