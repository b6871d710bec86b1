/*
 * Handles the objects that lie on a sheet: turns their anchors into canvas coordinates and back,
 * keeps the selection, places new objects, and sorts out who gets a mouse press. At most one
 * object waits in new_object; mode_clear() drops it together with the selection, which is how the
 * modes exclude each other. Presses come from the drawn views, or from the windows of controls,
 * whose events are first converted to canvas coordinates, and end in object_pressed() or
 * qdl_pane_object_place(). Selecting may be refused, so code that goes on with the object has to
 * check that it happened.
 */
#include "gui/grid_objects.h"

#include "base/text.h"
#include "canvas/widget.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/workbook/sheet_view.h"
#include "gui/grid_canvas.h"
#include "gui/keyboard.h"
#include "gui/object_drag.h"
#include "gui/object_handles.h"
#include "gui/object_menu.h"
#include "gui/scrolling.h"
#include "gui/workbook_control_gui.h"
#include "objects/graph_object.h"
#include "widgets/images.h"

#include <gdk/gdkkeysyms.h>
#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>

// ---- Anchors and coordinates

static int cell_pixels(const SheetControlGUI *scg, bool is_cols, int index)
{
    return scg_colrow_distance_get(scg, is_cols, index, index + 1);
}

// Gives two corners in canvas units, the one where the object starts first. Each edge is the start
// of its cell plus a share of the cell's size: in a column that begins at pixel 100 and is 80
// wide, an offset of 0.25 means 120, or 160 when it counts from the end. Edges are swapped when
// the direction isn't right or down, so the first corner may lie to the right of or below the
// second.
ObjectCoords scg_object_anchor_to_coords(const SheetControlGUI *scg, const SheetObjectAnchor *anchor)
{
    g_return_val_if_fail(IS_SHEET_CONTROL_GUI(scg), ObjectCoords());
    g_return_val_if_fail(anchor != nullptr, ObjectCoords());
    const auto &[start, end] = anchor->cell_bound;
    const int cells[] = {start.col, start.row, end.col, end.row};
    double edges[4]; // left, top, right, bottom; in pixels
    for (int i = 0; i < 4; ++i) {
        const bool is_cols = i % 2 == 0;
        const double offset = anchor->type[i] == SO_ANCHOR_FROM_END ? 1 - anchor->offset[i] : anchor->offset[i];
        edges[i] = scg_colrow_distance_get(scg, is_cols, 0, cells[i]) + cell_pixels(scg, is_cols, cells[i]) * offset;
    }
    const double scale = scg->pane[0].gcanvas->pixels_per_unit;
    const int direction = anchor->direction == SO_DIR_UNTRACKED ? SO_DIR_DOWN_RIGHT : anchor->direction;
    const bool right = direction & SO_DIR_RIGHT, down = direction & SO_DIR_DOWN;
    return {edges[right ? 0 : 2] / scale, edges[down ? 1 : 3] / scale, edges[right ? 2 : 0] / scale,
            edges[down ? 3 : 1] / scale};
}

// Sorts the corners into left, top, right and bottom: {50, 10, 20, 40} becomes {20, 10, 50, 40}.
ObjectCoords object_coords_box(const ObjectCoords &c)
{
    return {std::min(c[0], c[2]), std::min(c[1], c[3]), std::max(c[0], c[2]), std::max(c[1], c[3])};
}

// The reverse of scg_object_anchor_to_coords(), except for the direction, which the caller has to
// set, since the corners are sorted first. The types of the offsets are read from the anchor, so
// they must be set before. Pixel 150 in a column that begins at 100 and is 80 wide gives 50 / 80 =
// 0.625, or 0.375 counted from the end.
void scg_object_coords_to_anchor(const SheetControlGUI *scg, const ObjectCoords &coords, SheetObjectAnchor *anchor)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    const QdlCanvas *gcanvas = scg->pane[0].gcanvas;
    const ObjectCoords edges = object_coords_box(coords);
    int cells[4];
    for (int i = 0; i < 4; ++i) {
        const bool is_cols = i % 2 == 0;
        const double pixel = edges[i] * gcanvas->pixels_per_unit;
        int origin;
        // Rounded to the nearest pixel, so that an edge at 99.9999 is found in the cell that
        // begins at 100 and not in the one before.
        cells[i] = is_cols ? qdl_canvas_find_col(gcanvas, int(std::floor(pixel + 0.5)), &origin)
                           : qdl_canvas_find_row(gcanvas, int(std::floor(pixel + 0.5)), &origin);
        // A hidden column or row may have no size, and the offset is divided by it.
        const int size = std::max(cell_pixels(scg, is_cols, cells[i]), 1);
        const float offset = float((pixel - origin) / size);
        anchor->offset[i] = anchor->type[i] == SO_ANCHOR_FROM_END ? 1 - offset : offset;
    }
    anchor->cell_bound = {{cells[0], cells[1]}, {cells[2], cells[3]}};
}

// ---- Selecting

static void unselect(SheetControlGUI *scg, SheetObject *so)
{
    decltype(scg->selected_objects) gone;
    if (so)
        gone.insert(scg->selected_objects.extract(so));
    else
        gone.swap(scg->selected_objects);
    for (const auto &[object, selected] : gone)
        scg_each_pane(scg, [&](QdlPane *pane) { qdl_pane_object_unselect(pane, object); });
}

// Leaves neither a selection nor a waiting object, but doesn't bring the cursors back; that is up
// to scg_leave_objects(). It also runs when the window has gone, hence the checks of wbc.
static void mode_clear(SheetControlGUI *scg)
{
    if (std::exchange(scg->new_object, {}) && scg->wbc)
        cmd_context_progress_message_set(QDL_CMD_CONTEXT(scg->wbc), " ");
    unselect(scg, nullptr);
    if (scg->wbc)
        wb_control_update_action_sensitivity(scg->wbc);
}

void scg_leave_objects(SheetControlGUI *scg)
{
    mode_clear(scg);
    // While the sheet or the window is being taken down, there are no cursors left to show.
    if (scg->sheet && scg->view && scg->outer_table) {
        scg_set_display_cursor(scg);
        scg_show_cursors(scg, true);
    }
}

// Goes back to the cells, and also gives up an open dialog if this is the sheet in front. Callers
// that want to keep the dialog use scg_leave_objects().
void scg_mode_edit(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    scg_leave_objects(scg);
    WorkbookControlGUI *wbcg = scg_get_wbcg(scg);
    if (wbcg && wbcg_edit_get_guru(wbcg) && scg == wbcg_cur_scg(wbcg))
        wbcg_edit_finish(wbcg, WBC_EDIT_REJECT);
}

void scg_leave_for_cells(SheetControlGUI *scg)
{
    // Placing comes first, because scg_mode_edit() would drop the graph with the other things that
    // wait.
    if (IS_SHEET_OBJECT_GRAPH(scg->new_object.get())) // other objects are quickly chosen again
        scg_place_new_object(scg);
    scg_mode_edit(scg);
}

void scg_mode_create_object(SheetControlGUI *scg, SheetObject *so)
{
    g_return_if_fail(IS_SHEET_OBJECT(so));
    // Held before mode_clear(), which lets go of the object that waited until now.
    Ref<SheetObject> object(so);
    mode_clear(scg);
    scg->new_object = std::move(object);
    cmd_context_progress_message_set(QDL_CMD_CONTEXT(scg->wbc), _("Place it: click, drag or press Enter"));
    scg_show_cursors(scg, false);
    scg_take_focus(scg);
    scg_set_display_cursor(scg);
    wb_control_update_action_sensitivity(scg->wbc);
}

// Depends on new_object, so it has to be called again after each change of that.
void scg_set_display_cursor(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    scg_each_pane(scg, [&](QdlPane *pane) {
        GtkWidget *widget = GTK_WIDGET(pane->gcanvas);
        if (scg->new_object)
            qdl_widget_set_cursor_type(widget, GDK_CROSSHAIR);
        else
            qdl_widget_set_cursor(widget, pane->mouse_cursor.get());
    });
}

// The first object ends the work on the cells: on a protected view, or if the text being typed is
// refused, it returns with nothing selected and the mode unchanged. Further objects just join the
// selection.
void scg_object_select(SheetControlGUI *scg, SheetObject *so)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    g_return_if_fail(!scg->selected_objects.contains(so));
    // Keeps the object alive while mode_clear() drops new_object, which may be this very one.
    const Ref object = Ref<SheetObject>::share(so);
    if (scg->selected_objects.empty()) {
        if (wb_view_is_protected(scg->view->wbv, true) || !wbcg_edit_finish(scg_get_wbcg(scg), WBC_EDIT_ACCEPT))
            return;
        mode_clear(scg);
        scg_show_cursors(scg, false);
        scg_set_display_cursor(scg);
        scg_unant(scg);
    }
    // If a selected object leaves its sheet, the whole selection is given up, not only that
    // object.
    static constexpr auto left_sheet = +[](SheetObject *, SheetControlGUI *scg) { scg_mode_edit(scg); };
    scg->selected_objects[so] = {object, scg_object_anchor_to_coords(scg, sheet_object_get_anchor(so)),
                                 Connection(so, "unrealized", G_CALLBACK(left_sheet), scg)};
    if (scg->selected_objects.size() == 1)
        wb_control_update_action_sensitivity(scg->wbc);
    scg_each_pane(scg, [&](QdlPane *pane) { qdl_pane_object_update_bbox(pane, so); });
}

// Null means all of them. When the last one goes, the sheet returns to the cells; so whoever
// selects another afterwards starts as if from the cells.
void scg_object_unselect(SheetControlGUI *scg, SheetObject *so)
{
    if (scg->selected_objects.empty())
        return;
    g_return_if_fail(!so || scg->selected_objects.contains(so));
    unselect(scg, so);
    if (scg->selected_objects.empty())
        scg_mode_edit(scg);
}

// ---- Placing a new one

void qdl_pane_object_place(QdlPane *pane, const GdkEventButton *event)
{
    SheetControlGUI *scg = pane_scg(pane);
    g_return_if_fail(scg->new_object && scg->selected_objects.empty());
    if (wb_view_is_protected(scg->view->wbv, true)) {
        qdl_cmd_context_refuse(
            QDL_CMD_CONTEXT(scg->wbc),
            text_printf(_("%s is locked. Unprotect the sheet to enable editing."), scg->sheet->name_unquoted.c_str()));
        scg_mode_edit(scg);
        return;
    }
    // The object goes on waiting, and can be placed once the text has been corrected.
    if (!wbcg_edit_finish(scg_get_wbcg(scg), WBC_EDIT_ACCEPT))
        return;
    // scg_object_select() clears new_object on its way, so this function needs a reference of its
    // own.
    const Ref so = scg->new_object;
    SheetObjectAnchor anchor;
    sheet_object_anchor_init(&anchor, nullptr, nullptr, nullptr, SO_DIR_DOWN_RIGHT);
    // Both corners lie under the pointer, so the object starts without any size. The resizing
    // begun below pulls its bottom right corner.
    scg_object_coords_to_anchor(scg, {event->x, event->y, event->x, event->y}, &anchor);
    sheet_object_set_anchor(so.get(), &anchor);
    (void)sheet_object_set_sheet(so.get(), scg->sheet);
    scg_object_select(scg, so.get());
    qdl_pane_object_start_resize(pane, event, so.get(), HANDLE_BOTTOM_RIGHT, true);
}

// Acts as if the mouse had been pressed in the cell of the cursor. If that column begins at pixel
// 200 and a unit has 2 pixels, x is 201 / 2 = 100.5, which leads back to pixel 201, just inside
// the cell.
void scg_place_new_object(SheetControlGUI *scg)
{
    const QdlCanvas *gcanvas = scg_pane(scg, 0);
    const CellPos &cursor = scg->view->edit_pos;
    GdkEventButton press = {};
    press.type = GDK_BUTTON_PRESS;
    press.button = 1;
    press.x = (scg_colrow_distance_get(scg, true, 0, cursor.col) + 1) / gcanvas->pixels_per_unit; // behind the line
    press.y = (scg_colrow_distance_get(scg, false, 0, cursor.row) + 1) / gcanvas->pixels_per_unit;
    qdl_pane_object_place(gcanvas->pane, &press);
    // No button is really held, so no release will come to end the drag. If placing was refused,
    // none has begun.
    if (gcanvas->pane->drag.button != 0)
        object_drag_end(gcanvas->pane, press.time);
}

// ---- Presses on an object

static void object_pressed(QdlPane *pane, SheetObject *so, const GdkEventButton *event)
{
    SheetControlGUI *scg = pane_scg(pane);
    if (scg->new_object) { // which shall lie on this one
        qdl_pane_object_place(pane, event);
        return;
    }
    if (wbcg_edit_get_guru(scg_get_wbcg(scg))) // what was chosen there would be lost
        return;
    if (!scg->selected_objects.contains(so)) {
        if (!(event->state & GDK_SHIFT_MASK))
            scg_object_unselect(scg, nullptr);
        scg_object_select(scg, so);
    }
    if (!pane->drag.ctrl_pts.contains(so)) // the sheet is protected, or what is being typed was refused
        return;
    if (event->button < 3)
        qdl_pane_object_start_resize(pane, event, so, WHOLE_OBJECT, false);
    else
        object_menu(scg, so, reinterpret_cast<const GdkEvent *>(event));
}

static gboolean object_event(OvCanvasItem *item, GdkEvent *event, QdlPane *pane)
{
    SheetObject *so = sheet_object_view_get_so(reinterpret_cast<SheetObjectView *>(item));
    switch (event->type) {
    case GDK_ENTER_NOTIFY:
        if (!pane_scg(pane)->new_object)
            qdl_widget_set_cursor_type(GTK_WIDGET(pane->gcanvas),
                                       so->flags & SO_FLAG_FORM_CONTROL ? GDK_HAND2 : GDK_ARROW);
        return true;
    case GDK_BUTTON_PRESS:
        if (event->button.button > 3)
            return false;
        // The press counts as used even if nothing came of it, or the cells below would take it.
        object_pressed(pane, so, &event->button);
        return true;
    default:
        return false;
    }
}

// An event of a control's own window, where the cells below have it.
static GdkEvent as_on_canvas(const QdlPane *pane, const GdkEvent *event)
{
    double x, y;
    gdk_event_get_root_coords(event, &x, &y);
    GdkEvent on_canvas = *event;
    ov_canvas_screen_to_window(pane->gcanvas, x, y, &x, &y);
    ov_canvas_window_to_world(pane->gcanvas, x, y, &x, &y);
    if (event->type == GDK_SCROLL) {
        on_canvas.scroll.x = x;
        on_canvas.scroll.y = y;
    } else {
        on_canvas.button.x = x;
        on_canvas.button.y = y;
    }
    return on_canvas;
}

// A control covers the inner halves of the points of what is selected: what is pressed there is meant for them.
static bool covered_point_pressed(QdlPane *pane, GdkEvent *event)
{
    OvCanvasItem *item = ov_canvas_get_item_at(pane->gcanvas, event->button.x, event->button.y);
    return item && std::ranges::any_of(pane->drag.ctrl_pts, [&](const auto &selected) {
               // The entries before WHOLE_OBJECT are the points; the frame itself doesn't count,
               // or it would take the presses meant for the control.
               const auto points_end = selected.second.begin() + WHOLE_OBJECT;
               return std::find(selected.second.begin(), points_end, item) != points_end &&
                      object_handle_event(item, event, pane);
           });
}

// The view that is seen there; null when only cells are.
static OvCanvasItem *view_at(const QdlPane *pane, const GdkEvent *on_canvas)
{
    double x, y;
    gdk_event_get_coords(on_canvas, &x, &y);
    int cx, cy;
    ov_canvas_w2c(pane->gcanvas, x, y, &cx, &cy);
    OvCanvasItem *item = nullptr;
    ov_canvas_item_invoke_point(pane->object_group, x, y, cx, cy, &item);
    while (item && item->parent != pane->object_group)
        item = item->parent;
    return item;
}

// For a press on a selected object that another one may cover. False means that nothing else was
// hit, and the caller keeps the press. The event has to be in canvas coordinates.
bool object_pressed_above(QdlPane *pane, const SheetObject *selected, const GdkEventButton *event)
{
    OvCanvasItem *seen = view_at(pane, reinterpret_cast<const GdkEvent *>(event));
    SheetObject *so = seen ? sheet_object_view_get_so(reinterpret_cast<SheetObjectView *>(seen)) : nullptr;
    if (!so || so == selected || event->button > 3)
        return false;
    object_pressed(pane, so, event);
    return true;
}

static QdlPane *pane_of(OvCanvasItem *item)
{
    return static_cast<QdlPane *>(object_view_pane(reinterpret_cast<SheetObjectView *>(item)));
}

// ---- Typing into a spin button: it has the keys from a press on its number until that is done

static bool is_on_text(GtkWidget *spin, const GdkEvent *event)
{
    GdkRectangle text, place;
    gtk_entry_get_text_area(GTK_ENTRY(spin), &text);
    gtk_widget_get_allocation(spin, &place);
    int left, top;
    gdk_window_get_origin(gtk_widget_get_window(spin), &left, &top);
    const double x = event->button.x_root - left - place.x;
    return x >= text.x && x < text.x + text.width;
}

// The spin button can have the focus only while it is typed into; control_event() takes that away
// again when the focus leaves. False if a dialog is open or the edited cell refuses its text.
static bool take_keys(QdlPane *pane, GtkWidget *spin)
{
    WorkbookControlGUI *wbcg = scg_get_wbcg(pane_scg(pane));
    if (wbcg_edit_get_guru(wbcg) || !wbcg_edit_finish(wbcg, WBC_EDIT_ACCEPT))
        return false;
    gtk_widget_set_can_focus(spin, true);
    gtk_widget_grab_focus(spin);
    return true;
}

// Escape puts the old value back and then goes on like Return and Tab. Other keys are left to the
// spin button.
static bool number_key(SheetControlGUI *scg, GtkSpinButton *spin, const GdkEventKey *event)
{
    const guint key = plain_key(event->keyval);
    if (key == GDK_KEY_Escape) // it shows again what is so
        gtk_entry_set_text(GTK_ENTRY(spin), text_printf("%.0f", gtk_spin_button_get_value(spin)).c_str());
    else if (key != GDK_KEY_Return && key != GDK_KEY_Tab)
        return false;
    wbcg_return_keys(scg_get_wbcg(scg)); // upon which it takes what was typed
    return true;
}

// A control's own window lies above all that is drawn, and gets the events of what covers it.
static gboolean control_event(GtkWidget *widget, GdkEvent *event, OvCanvasItem *item)
{
    if (GTK_IS_SPIN_BUTTON(widget) && event->type == GDK_KEY_PRESS)
        return number_key(pane_scg(pane_of(item)), GTK_SPIN_BUTTON(widget), &event->key);
    if (GTK_IS_SPIN_BUTTON(widget) && event->type == GDK_FOCUS_CHANGE && !event->focus_change.in)
        gtk_widget_set_can_focus(widget, false);
    const bool is_press = event->type == GDK_BUTTON_PRESS;
    if (!is_press && event->type != GDK_2BUTTON_PRESS && event->type != GDK_TOUCH_BEGIN && event->type != GDK_SCROLL)
        return false;
    QdlPane *pane = pane_of(item);
    GdkEvent on_canvas = as_on_canvas(pane, event);
    if (is_press && pane_scg(pane)->new_object) {
        qdl_pane_object_place(pane, &on_canvas.button);
        return true;
    }
    if (is_press && event->button.button != 3 && covered_point_pressed(pane, &on_canvas))
        return true;
    OvCanvasItem *seen = view_at(pane, &on_canvas);
    // Nothing drawn was hit, so the control has the event for itself.
    if (!seen)
        seen = item;
    if (is_press && (seen != item || event->button.button == 3)) {
        object_pressed(pane, sheet_object_view_get_so(reinterpret_cast<SheetObjectView *>(seen)), &on_canvas.button);
        return true;
    }
    if (event->type == GDK_SCROLL) {
        // The wheel scrolls the sheet, also when that brings a slider under the pointer. Only lists have something to scroll.
        if (seen == item && GTK_IS_SCROLLED_WINDOW(static_cast<OvCanvasWidget *>(item)->widget))
            return false;
        gtk_widget_event(gtk_widget_get_toplevel(GTK_WIDGET(pane->gcanvas)), event);
        return true;
    }
    // If the keys can't be had, the press is swallowed, since the spin button would otherwise act
    // on it.
    if (is_press && seen == item && event->button.button == 1 && GTK_IS_SPIN_BUTTON(widget) &&
        is_on_text(widget, event))
        return !take_keys(pane, widget);
    return seen != item;
}

// Parts of a control, such as the rows of a list, would keep the press for themselves.
static void listen(GtkWidget *widget, void *item)
{
    g_signal_connect(widget, "event", G_CALLBACK(control_event), item);
    if (GTK_IS_CONTAINER(widget))
        gtk_container_forall(GTK_CONTAINER(widget), listen, item);
}

// Objects that are only drawn come without a widget; for them the events of the canvas item are
// enough.
void QdlPane::make_selectable(SheetObject *, OvCanvasItem *item, GtkWidget *widget)
{
    g_signal_connect(item, "event", G_CALLBACK(object_event), this);
    if (widget)
        listen(widget, item);
}

// A selected object's frame follows, too, unless the pointer is just moving it.
void QdlPane::place(SheetObjectView *view)
{
    SheetControlGUI *scg = pane_scg(this);
    SheetObject *so = sheet_object_view_get_so(view);
    const ObjectCoords coords = scg_object_anchor_to_coords(scg, sheet_object_get_anchor(so));
    if (const auto selected = scg->selected_objects.find(so); selected != scg->selected_objects.end()) {
        // During a drag the view stays as the drag has it; the anchor would pull it back.
        if (drag.button != 0)
            return;
        selected->second.coords = coords;
        qdl_pane_object_update_bbox(this, so);
    }
    sheet_object_view_set_bounds(view, coords.data(), so->flags & SO_FLAG_VISIBLE);
}
