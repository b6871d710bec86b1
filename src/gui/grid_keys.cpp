/*
 * Decides what a key press on the grid does, and puts the handlers for keys and focus into the
 * canvas class. While grab_depth is above zero a press goes straight to the parent class, while
 * the sheet is among its objects to object_key(), and otherwise first to the input method and then
 * to a SheetKey made for that one event. SheetKey::handle() runs the movements still queued, lets
 * dispatch() choose the action, and brings the sheet up to date if the answer asks for it. Whether
 * arrows pick cells for a formula or move the cursor is settled once, when the SheetKey is made.
 */
#include "gui/grid_keys.h"

#include "core/command/cmd_cell.h"
#include "core/command/cmd_object_delete.h"
#include "core/command/cmd_paste.h"
#include "core/prefs/prefs.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/application.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/selection.h"
#include "gui/comment_popup.h"
#include "gui/grid_item.h"
#include "gui/grid_objects.h"
#include "gui/input_method.h"
#include "gui/keyboard.h"
#include "gui/object_drag.h"
#include "gui/object_handles.h"
#include "gui/range_selection.h"
#include "gui/scrolling.h"
#include "gui/status_area.h"
#include "gui/workbook_control_gui.h"
#include "widgets/reference_span.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>

static QdlCanvas *canvas_of(GtkWidget *widget)
{
    return reinterpret_cast<QdlCanvas *>(widget);
}

// The handlers below replace the inherited ones, so what they don't keep has to be passed on
// through this, or the parent's own handling of keys and focus would be lost.
static constexpr auto parent_class = object_parent_class<QdlCanvas, GtkWidgetClass>;

static WorkbookControlGUI *window_of(const QdlCanvas *gcanvas)
{
    return scg_get_wbcg(gcanvas->scg);
}

static GtkEntry *entry_of(const QdlCanvas *gcanvas)
{
    return qdl_expr_entry_get_entry(wbcg_get_entry_logical(window_of(gcanvas)));
}

// Modifiers are treated apart: they leave queued movements and the input method's state alone, and
// key_press() hands them to the parent class even if they were handled.
static bool is_modifier(guint key)
{
    static constexpr guint modifiers[] = {GDK_KEY_Shift_L,   GDK_KEY_Shift_R, GDK_KEY_Control_L,
                                          GDK_KEY_Control_R, GDK_KEY_Alt_L,   GDK_KEY_Alt_R};
    return std::ranges::find(modifiers, key) != std::end(modifiers);
}

// ---- While an object is drawn or selected

// To the next object of the sheet; with Shift to the one before it. The list begins with the newest. The buttons of filters are
// pressed, not selected: a filter that lost one couldn't go on.
static bool select_neighbour(SheetControlGUI *scg, bool back)
{
    // A copy, as the filter buttons are taken out of it while the sheet has to keep them.
    std::vector<SheetObject *> objects = scg->sheet->sheet_objects;
    std::erase_if(objects, [](const SheetObject *so) { return object_is_a(so, qdl_filter_field_get_type()); });
    for (size_t i = 0; i < objects.size(); ++i) {
        if (!scg->selected_objects.contains(objects[i]))
            continue;
        // Adding size - 1 before the modulo steps back by one without going below zero. With four
        // objects and the first selected, (0 + 3) % 4 gives the last one, and with Shift (0 + 1) %
        // 4 the second. A neighbour that is selected, too, is passed over. A lone object is its
        // own neighbour, so nothing changes and Tab stays unhandled.
        SheetObject *next = objects[(i + (back ? 1 : objects.size() - 1)) % objects.size()];
        if (scg->selected_objects.contains(next))
            continue;
        // The order matters: emptying the selection goes back to the cells, and selecting the
        // first object leaves them again.
        scg_object_unselect(scg, nullptr);
        scg_object_select(scg, next);
        return true;
    }
    return false;
}

// Returns whether the key meant something to the objects. After false, key_press() turns to the
// parent class and not to the cells, so a typed letter doesn't start editing here.
static bool object_key(SheetControlGUI *scg, guint key, unsigned state)
{
    const bool control = state & GDK_CONTROL_MASK, alt = state & GDK_MOD1_MASK;
    const int delta = state & GDK_SHIFT_MASK ? 15 : 1;
    // Without a modifier the whole object moves; Alt takes the right or bottom edge, Control the
    // left or top one. With both, the far edge is passed and the last argument is true.
    // Shift+Alt+Left, for instance, passes HANDLE_RIGHT with a dx of -15.
    const auto nudge = [&](ObjectHandle far_edge, ObjectHandle near_edge, int dx, int dy) {
        scg_objects_nudge(scg, alt ? far_edge : control ? near_edge : WHOLE_OBJECT, dx, dy, control && alt);
        return true;
    };
    switch (key) {
    case GDK_KEY_Escape:
        scg_mode_edit(scg);
        qdl_app_clipboard_unant();
        return true;
    case GDK_KEY_Delete:
    case GDK_KEY_BackSpace: {
        std::vector<SheetObject *> objects;
        for (const auto &[so, selected] : scg->selected_objects)
            objects.push_back(so);
        // Nothing is selected while a new object waits for its place; going back to the cells
        // drops that object.
        if (objects.empty())
            scg_mode_edit(scg);
        else
            (void)cmd_objects_delete(scg->wbc, objects, nullptr);
        return true;
    }
    case GDK_KEY_Return:
        if (scg->new_object)
            scg_place_new_object(scg);
        else if (scg->selected_objects.size() == 1)
            object_configure(scg, scg->selected_objects.begin()->first);
        return true;
    case GDK_KEY_Tab:
        return select_neighbour(scg, state & GDK_SHIFT_MASK);
    case GDK_KEY_Left:
        return nudge(HANDLE_RIGHT, HANDLE_LEFT, -delta, 0);
    case GDK_KEY_Right:
        return nudge(HANDLE_RIGHT, HANDLE_LEFT, delta, 0);
    case GDK_KEY_Up:
        return nudge(HANDLE_BOTTOM, HANDLE_TOP, 0, -delta);
    case GDK_KEY_Down:
        return nudge(HANDLE_BOTTOM, HANDLE_TOP, 0, delta);
    default:
        return false;
    }
}

// ---- On the cells

namespace
{

// Whether arrows point at cells. Behind a reference that was typed to its end they store the formula and move on, as they do
// behind a number; a mouse click still picks another cell in its place.
bool arrows_point(const WorkbookControlGUI *wbcg, const SheetControlGUI *scg)
{
    if (!wbcg_rangesel_possible(wbcg))
        return false;
    // Each of these settles it without a look at the text, which decides only in the plain case:
    // the edited sheet is shown, and no range is being picked yet. Then selected text will do, or
    // a cursor where a reference may follow.
    if (wbcg->rangesel || wbcg_edit_get_guru(wbcg) || wbcg->edit_line.points || scg->sheet != wbcg->editing_sheet)
        return true;
    GtkEntry *entry = wbcg_get_entry(wbcg);
    return gtk_editable_get_selection_bounds(GTK_EDITABLE(entry), nullptr, nullptr) ||
           reference_may_follow(gtk_entry_get_text(entry), gtk_editable_get_position(GTK_EDITABLE(entry)));
}

// Lives for one key press. picks is worked out for the sheet that is shown, before the
// constructor's body may replace scg by the one of the edited cell. Members are initialised in the
// order of their declaration, so picks has to stay behind scg and wbcg.
class SheetKey {
public:
    SheetKey(QdlCanvas *gcanvas, GdkEventKey *event)
        : gcanvas(gcanvas), scg(gcanvas->scg), wbcg(window_of(gcanvas)), event(event), key(plain_key(event->keyval)),
          state(event->state & ~unsigned(GDK_LOCK_MASK | GDK_MOD2_MASK | GDK_MOD5_MASK)),
          control(event->state & GDK_CONTROL_MASK), shift(event->state & GDK_SHIFT_MASK),
          alt(event->state & GDK_MOD1_MASK), picks(arrows_point(wbcg, scg))
    {
        if (wbcg_is_editing(wbcg) && !picks) // the edited cell may be on another page than the one that is shown
            scg = wbcg_cur_scg(wbcg);
    }
    bool handle();

private:
    // The caller sees true for both HANDLED and DONE; they differ in what handle() does
    // afterwards. An action that has to keep END mode, or whose key went to an entry, answers
    // DONE.
    enum Answer {
        UNHANDLED,
        HANDLED, // and END is over, and the sheet brought up to date
        DONE     // all is done that has to be
    };
    Answer dispatch();
    Answer arrow(int count, bool horizontal);
    Answer page(int direction, bool horizontal);
    Answer home();
    Answer end_key();
    Answer insert();
    Answer clear();
    Answer type();

    // To the entry that takes what is typed.
    bool forward() { return gtk_widget_event(GTK_WIDGET(entry_of(gcanvas)), reinterpret_cast<GdkEvent *>(event)); }
    // True whenever a dialog is open, even if its entry had no use for the key, so that the key
    // doesn't act on the cells as well.
    bool to_guru() { return wbcg_edit_get_guru(wbcg) && (forward(), true); }
    MovementFunction movement() const
    {
        if (!picks && wbcg_edit_get_guru(wbcg)) // a move would end the dialog; a click moves nothing, either
            return [](SheetControlGUI *, int, bool, bool) {};
        return picks ? (shift ? scg_rangesel_extend : scg_rangesel_move)
                     : (shift ? scg_cursor_extend : scg_cursor_move);
    }
    CellPos movement_start() const;
    void to_last_used();

    QdlCanvas *gcanvas;
    SheetControlGUI *scg;
    WorkbookControlGUI *wbcg;
    GdkEventKey *event;
    guint key;
    // With the locks left in, comparisons such as state == GDK_SHIFT_MASK would fail while Caps
    // Lock is on.
    unsigned state; // without the locks
    bool control, shift, alt, picks;
};

bool scroll_lock(const QdlCanvas *gcanvas)
{
    return gdk_keymap_get_scroll_lock_state(gdk_keymap_get_for_display(gtk_widget_get_display(GTK_WIDGET(gcanvas))));
}

// A page is the distance from the first column or row in view to the last one that shows at least
// in part: with rows 10 to 34 it is 24. A pane filled by a single row would give 0, hence the
// minimum of 1. The movement is queued, not done here, so the answer is DONE, and END mode has to
// be ended by hand.
SheetKey::Answer SheetKey::page(int direction, bool horizontal)
{
    const int visible = horizontal ? gcanvas->last_partial.col - gcanvas->top_left.col
                                   : gcanvas->last_partial.row - gcanvas->top_left.row;
    scg_queue_movement(scg, movement(), direction * std::max(visible, 1), false, horizontal);
    wbcg_set_end_mode(wbcg, false);
    return DONE;
}

// With Scroll Lock the view moves by one column or row and the cursor stays. Otherwise END mode
// acts like a held Control, except that with transition keys Control turns whole pages, for which
// count serves as the direction.
SheetKey::Answer SheetKey::arrow(int count, bool horizontal)
{
    if (scroll_lock(gcanvas)) {
        horizontal ? scg_set_left_col(scg, gcanvas->top_left.col + count)
                   : scg_set_top_row(scg, gcanvas->top_left.row + count);
        return HANDLED;
    }
    if (qdl_app_use_transition_keys() && control)
        return page(count, horizontal);
    movement()(scg, count, control || wbcg->end_mode, horizontal);
    return HANDLED;
}

// Where the function chosen by movement() starts from; the two have to agree, or the distances in
// to_last_used() would be wrong.
CellPos SheetKey::movement_start() const
{
    const auto &rangesel = scg->rangesel;
    if (picks && rangesel.active)
        return shift ? rangesel.moving_corner : rangesel.fixed_corner;
    return shift && !picks ? scg->view->move_corner : scg->view->edit_pos_real;
}

// Goes to the last used row, then to the last used column, or to the nearest visible ones before
// them, but not below 0. From row 4 to row 20 the first turn moves by 16. Should that end on row
// 22, the second moves by -2; if it ended on row 20, the count is 0 and nothing is left to do.
void SheetKey::to_last_used()
{
    const CellPos used = sheet_get_extent(scg->sheet, false).end;
    const auto go = [&](bool horizontal, int last) {
        const int to = std::max(colrow_find_adjacent_visible(scg->sheet, horizontal, last, false), 0);
        for (int turn = 0; turn < 2; ++turn) { // the first counts from the edge of merged cells
            const CellPos pos = movement_start();
            if (const int count = to - (horizontal ? pos.col : pos.row))
                movement()(scg, count, false, horizontal);
        }
    };
    go(false, used.row);
    go(true, used.col);
}

SheetKey::Answer SheetKey::home()
{
    const CellPos pos = scg->view->edit_pos_real;
    if (scroll_lock(gcanvas)) {
        scg_set_left_col(scg, pos.col);
        scg_set_top_row(scg, pos.row);
    } else if (wbcg->end_mode) {
        to_last_used();
    } else {
        // No column is further from the edge than this count, so it needn't be known where the
        // movement starts.
        movement()(scg, -SHEET_MAX_COLS, false, true);
        scg_set_left_col(scg, 0); // what scrolls beside frozen cells, too, which are always in view
        if (control || qdl_app_use_transition_keys()) {
            movement()(scg, -SHEET_MAX_ROWS, false, false);
            scg_set_top_row(scg, 0);
        }
    }
    return HANDLED;
}

SheetKey::Answer SheetKey::end_key()
{
    const CellPos pos = scg->view->edit_pos_real;
    if (scroll_lock(gcanvas)) {
        // Scrolls so that the cell comes about where the last whole column and row are now: with
        // columns 5 to 14 in view and the cell in 30, the view begins at 30 - 9 = 21.
        scg_set_left_col(scg, pos.col - (gcanvas->last_whole.col - gcanvas->top_left.col));
        scg_set_top_row(scg, pos.row - (gcanvas->last_whole.row - gcanvas->top_left.row));
    } else if (control) {
        to_last_used();
    } else {
        // HANDLED would make handle() end the mode that has just begun.
        wbcg_toggle_end_mode(wbcg);
        return DONE;
    }
    return HANDLED;
}

SheetKey::Answer SheetKey::insert()
{
    if (to_guru())
        return HANDLED;
    if (wbcg_is_editing(wbcg))
        return forward() ? DONE : UNHANDLED;
    if (state == GDK_CONTROL_MASK)
        sv_selection_copy(scg->view, wbcg);
    else if (state == GDK_SHIFT_MASK)
        cmd_paste_to_selection(wbcg, scg->view, PASTE_ALL);
    return HANDLED;
}

SheetKey::Answer SheetKey::clear()
{
    if (to_guru())
        return HANDLED;
    if (wbcg_is_editing(wbcg))
        return forward() ? DONE : UNHANDLED;
    if (state == GDK_SHIFT_MASK) {
        scg_mode_edit(scg);
        sv_selection_cut(scg->view, wbcg);
    } else {
        (void)cmd_selection_clear(wbcg, CLEAR_VALUES);
    }
    return HANDLED;
}

// The first character starts editing, and then goes to the entry like those that follow. Control,
// Alt and keys without a character start nothing. Typing also ends the picking of a range, so that
// the text goes behind the reference.
SheetKey::Answer SheetKey::type()
{
    if (!wbcg_is_editing(wbcg) && !wbcg_edit_get_guru(wbcg)) {
        if (control || alt || gdk_keyval_to_unicode(event->keyval) == 0 || !wbcg_edit_start(wbcg, true, true))
            return UNHANDLED;
        wbcg->edit_line.is_changed = true; // Backspace, too, replaces what the cell holds
    }
    scg_rangesel_stop(scg, false);
    return forward() ? DONE : UNHANDLED;
}

SheetKey::Answer SheetKey::dispatch()
{
    switch (key) {
    case GDK_KEY_Tab:
    case GDK_KEY_Return:
    case GDK_KEY_Escape:
        if (state == GDK_MOD1_MASK && wbcg_is_editing(wbcg)) // a new line
            return forward() ? DONE : UNHANDLED;
        wbcg_take_end_key(wbcg, event);
        return HANDLED;
    case GDK_KEY_BackSpace:
        if (wbcg_is_editing(wbcg) || !control)
            return type();
        scg_make_cell_visible(scg, scg->view->edit_pos.col, scg->view->edit_pos.row, false, true);
        return HANDLED;
    case GDK_KEY_F2:
        if (to_guru())
            return HANDLED;
        return wbcg_edit_start(wbcg, false, false) ? DONE : UNHANDLED;
    // Kept from the parent class even when there is no entry to send it to.
    case GDK_KEY_F4:
        if (wbcg_is_editing(wbcg) || wbcg_edit_get_guru(wbcg))
            forward();
        return DONE;
    case GDK_KEY_Left:
        return arrow(-1, true);
    case GDK_KEY_Right:
        return arrow(1, true);
    case GDK_KEY_Up:
        return arrow(-1, false);
    case GDK_KEY_Down:
        return arrow(1, false);
    case GDK_KEY_Page_Up:
    case GDK_KEY_Page_Down: {
        const bool up = key == GDK_KEY_Page_Up;
        if (control) {
            (up ? gtk_notebook_prev_page : gtk_notebook_next_page)(GTK_NOTEBOOK(wbcg->notebook));
            return HANDLED;
        }
        return page(up ? -1 : 1, alt);
    }
    case GDK_KEY_Home:
        return home();
    case GDK_KEY_End:
        return end_key();
    case GDK_KEY_Insert:
        return insert();
    case GDK_KEY_Delete:
        return clear();
    default:
        return type();
    }
}

bool SheetKey::handle()
{
    if (picks && is_modifier(key))
        return false;
    // Page keys only add to the queue. Other keys have to start from where the queued movements
    // lead, so these are run first.
    if (key != GDK_KEY_Page_Up && key != GDK_KEY_Page_Down && !is_modifier(key))
        scg_run_queued_movement(scg);
    const Ref<SheetControlGUI> alive = Ref<SheetControlGUI>::share(scg); // the key may end the window
    const Answer answer = dispatch();
    if (answer != HANDLED)
        return answer == DONE;
    // Only now is it known whether the window outlived the key. Without scg->wbc, neither wbcg nor
    // the sheet may be touched, though the key still counts as handled.
    if (scg->wbc)
        wbcg_set_end_mode(wbcg, false);
    if (!scg->wbc || !IS_SHEET(scg->sheet))
        return true;
    wbcg_is_editing(wbcg) ? sheet_update_only_grid(wbcg->editing_sheet) : sheet_update(scg->sheet);
    return true;
}

} // namespace

static gboolean key_press(GtkWidget *widget, GdkEventKey *event)
{
    QdlCanvas *gcanvas = canvas_of(widget);
    SheetControlGUI *scg = gcanvas->scg;
    WorkbookControlGUI *wbcg = window_of(gcanvas);
    if (scg->grab_depth > 0)
        return parent_class()->key_press_event(widget, event);
    const guint key = plain_key(event->keyval);
    bool handled = false;
    // An open dialog keeps the keys with the cells even if an object is selected. On the cells,
    // the space bar with Shift or Control goes past the input method to the parent class, unless a
    // cell is being edited.
    if (!wbcg_edit_get_guru(wbcg) && scg_is_among_objects(scg)) {
        handled = object_key(scg, key, event->state);
    } else if (wbcg_is_editing(wbcg) || event->keyval != GDK_KEY_space ||
               !(event->state & (GDK_SHIFT_MASK | GDK_CONTROL_MASK))) {
        if (gtk_im_context_filter_keypress(gcanvas->input_method.get(), event))
            return true;
        // A key the input method didn't want ends what was being composed, before the key acts on
        // the cells.
        if (!is_modifier(key))
            gtk_im_context_reset(gcanvas->input_method.get());
        handled = SheetKey(gcanvas, event).handle();
    }
    return (handled && !is_modifier(key)) || parent_class()->key_press_event(widget, event);
}

static gboolean key_release(GtkWidget *widget, GdkEventKey *event)
{
    const QdlCanvas *gcanvas = canvas_of(widget);
    if (gcanvas->scg->grab_depth > 0)
        return parent_class()->key_release_event(widget, event);
    if (gtk_im_context_filter_keypress(gcanvas->input_method.get(), event))
        return true;
    // While Shift was held, the size of the growing selection was shown.
    if (gcanvas->scg->selected_objects.empty() &&
        (event->keyval == GDK_KEY_Shift_L || event->keyval == GDK_KEY_Shift_R))
        wb_view_selection_desc(gcanvas->scg->wbc->wb_view, true, nullptr);
    return parent_class()->key_release_event(widget, event);
}

// Has to run while the canvas class is set up, as it writes into the class and not into a single
// canvas.
void grid_keys_fill(QdlCanvasClass *klass)
{
    GtkWidgetClass *widget_class = GTK_WIDGET_CLASS(klass);
    input_method_fill(klass);
    widget_class->key_press_event = key_press;
    widget_class->key_release_event = key_release;
    widget_class->focus_in_event = [](GtkWidget *widget, GdkEventFocus *event) {
        gtk_im_context_focus_in(canvas_of(widget)->input_method.get());
        return parent_class()->focus_in_event(widget, event);
    };
    widget_class->focus_out_event = [](GtkWidget *widget, GdkEventFocus *event) {
        gtk_im_context_focus_out(canvas_of(widget)->input_method.get());
        QdlPane *pane = canvas_of(widget)->pane; // whose tips would lie on the dialog that has the keys now
        qdl_pane_size_tip_hide(pane);
        if (pane->grid_item) // the window isn't being closed
            item_grid_hide_tip(pane->grid_item);
        if (QdlComment *shown = pane_scg(pane)->comment.current)
            scg_comment_unselect(pane_scg(pane), shown);
        return parent_class()->focus_out_event(widget, event);
    };
}
