/*
 * Turns pointer motion and key steps into new places and sizes for the selected objects. A press
 * starts a drag, motions add their distance to the edges kept in selected_objects, and the release
 * fits form controls to the cells and hands the result to one command. The anchors of the objects
 * still tell the old place until that command, which is how a drag can be given up. pane->drag
 * carries the state from step to step: the object and handle held, the button, whether copies are
 * due and whether anything has moved.
 */
#include "gui/object_drag.h"

#include "core/command/cmd_object_move.h"
#include "core/prefs/prefs.h"
#include "gui/grid_canvas.h"
#include "gui/grid_objects.h"
#include "gui/object_handles.h"
#include "gui/scrolling.h"
#include "widgets/images.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>

// Changes the edges in selected_objects and what is drawn from them; the anchors wait for
// scg_objects_drag_commit. Edges may pass each other, so x0 can end up greater than x1, and the
// commit reads the direction of the object from that.
void scg_objects_drag(SheetControlGUI *scg, double dx, double dy, ObjectHandle handle, bool symmetric)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    // Which of x0, y0, x1 and y1 each one moves.
    static constexpr bool moves[][4] = {{1, 1, 0, 0}, {0, 1, 0, 0}, {0, 1, 1, 0}, {1, 0, 0, 0}, {0, 0, 1, 0},
                                        {1, 0, 0, 1}, {0, 0, 0, 1}, {0, 0, 1, 1}, {1, 1, 1, 1}};
    for (auto &[so, selected] : scg->selected_objects) {
        for (int i = 0; i < 4; ++i) {
            const double distance = i % 2 ? dy : dx;
            if (!moves[handle][i])
                continue;
            selected.coords[size_t(i)] += distance;
            // The opposite edge is two places on and goes the other way, so the middle stays: x1
            // from 50 to 60 takes x0 from 10 to 0.
            if (symmetric && handle != WHOLE_OBJECT)
                selected.coords[size_t((i + 2) % 4)] -= distance;
        }
        scg_each_pane(scg, [so = so](QdlPane *pane) { qdl_pane_object_update_bbox(pane, so); });
    }
}

// Nothing lies before the first cell: it would be cut off there, and its handles out of reach.
static void keep_on_sheet(SheetControlGUI *scg, ObjectHandle handle)
{
    // The lowest x and y in the whole selection, or 0 where none is negative.
    double beyond[] = {0, 0};
    for (const auto &[so, selected] : scg->selected_objects)
        for (size_t i = 0; i < 4; ++i)
            beyond[i % 2] = std::min(beyond[i % 2], selected.coords[i]);
    for (auto &[so, selected] : scg->selected_objects) {
        for (size_t i = 0; i < 4; ++i) {
            double &edge = selected.coords[i];
            // A move shifts the entire selection by one amount, so sizes and distances last: edges
            // at -12 and 30 become 0 and 42. Sizing cuts instead, which gives 0 and 30.
            edge = handle == WHOLE_OBJECT ? edge - beyond[i % 2] : std::max(edge, 0.0);
        }
        scg_each_pane(scg, [so = so](QdlPane *pane) { qdl_pane_object_update_bbox(pane, so); });
    }
}

// How far an edge is from the nearest line between two cells, when a hand can have meant that; otherwise 0. The line itself belongs
// to the cell before it.
static double way_to_line(SheetControlGUI *scg, bool is_cols, double edge, bool is_end)
{
    constexpr int farthest = 5;
    const QdlCanvas *gcanvas = scg_pane(scg, 0);
    const int pixel = int(std::lround(edge * gcanvas->pixels_per_unit));
    int origin;
    const int cell = (is_cols ? qdl_canvas_find_col : qdl_canvas_find_row)(gcanvas, pixel, &origin);
    const int next = origin + scg_colrow_distance_get(scg, is_cols, cell, cell + 1);
    const int line = pixel - origin < next - pixel ? origin : next;
    // With one pixel to a unit and a column from 100 to 164, an edge at 103 is nearest to 100. As
    // an end it gets -3, as a beginning -2, one pixel after the line. An edge at 110 is too far
    // from both and gets 0.
    return std::abs(line - pixel) <= farthest ? (line + !is_end) / gcanvas->pixels_per_unit - edge : 0;
}

// A control goes with its cells, as the check box of a task does. Drawn by hand it begins and ends a little beside them.
static void fit_controls(SheetControlGUI *scg, ObjectHandle handle)
{
    for (auto &[so, selected] : scg->selected_objects) {
        if (!(so->flags & SO_FLAG_FORM_CONTROL))
            continue;
        ObjectCoords &coords = selected.coords;
        // Kept because the loop changes coords while it still compares opposite edges, and to go
        // back to if the result is too small.
        const ObjectCoords drawn = coords;
        for (size_t i = 0; i < 4; ++i) {
            const size_t opposite = (i + 2) % 4;
            const bool is_end = drawn[i] > drawn[opposite], is_moved = handle == WHOLE_OBJECT; // and stays as large
            // In a move both edges take the way of the one where the object begins, so they shift
            // alike. Otherwise each goes to its own line, also those the handle doesn't hold.
            coords[i] += way_to_line(scg, i % 2 == 0, drawn[is_end && is_moved ? opposite : i], is_end && !is_moved);
        }
        // Take rows of 20 and a box from 96 to 104: its beginning goes to 101, its end to 100. The
        // 1 that is left is less than half of 8, so both edges return to where they were drawn.
        for (size_t i = 0; i < 2; ++i) // a low one across a line would be nothing but that line
            if (std::abs(coords[i] - coords[i + 2]) < std::abs(drawn[i] - drawn[i + 2]) / 2) {
                coords[i] = drawn[i];
                coords[i + 2] = drawn[i + 2];
            }
        scg_each_pane(scg, [so = so](QdlPane *pane) { qdl_pane_object_update_bbox(pane, so); });
    }
}

// Works on copies of the anchors, so the objects themselves still have the old ones when the
// command receives the new.
void scg_objects_drag_commit(SheetControlGUI *scg, ObjectHandle handle, bool created)
{
    keep_on_sheet(scg, handle);
    std::vector<SheetObject *> objects;
    std::vector<SheetObjectAnchor> anchors;
    for (const auto &[so, selected] : scg->selected_objects) {
        SheetObjectAnchor anchor = so->anchor;
        scg_object_coords_to_anchor(scg, selected.coords, &anchor);
        // Edges that have passed each other mean a flipped object: x0 at 80 and x1 at 20 leave
        // SO_DIR_RIGHT out.
        if (anchor.direction != SO_DIR_UNTRACKED)
            anchor.direction = (selected.coords[0] < selected.coords[2] ? SO_DIR_RIGHT : 0) |
                               (selected.coords[1] < selected.coords[3] ? SO_DIR_DOWN : 0);
        objects.push_back(so);
        anchors.push_back(anchor);
        // Where an object isn't rubber-banded directly, only its frame has followed the drag, so
        // its view gets the final bounds here. A pane without a view of it is passed over.
        scg_each_pane(scg, [so = so, &c = selected.coords](QdlPane *pane) {
            if (SheetObjectView *view = sheet_object_get_view(so, static_cast<ObjectPane *>(pane)))
                sheet_object_view_set_bounds(view, c.data(), true);
        });
    }
    // Copies are dragged as whole objects, a new object is drawn by a handle: that tells the two
    // kinds of creation apart.
    const bool whole = handle == WHOLE_OBJECT;
    (void)cmd_objects_move(scg->wbc, objects, std::move(anchors), created,
                           created ? (whole ? _("Duplicate Object") : _("Insert Object"))
                                   : (whole ? _("Move Object") : _("Resize Object")));
}

// Each key step is a drag with its own commit, and so a command of its own. Controls aren't fitted
// to the cells here; a step of one pixel would be pulled back to the line.
void scg_objects_nudge(SheetControlGUI *scg, ObjectHandle handle, int dx, int dy, bool symmetric)
{
    if (scg->selected_objects.empty()) // one waits for its place
        return;
    scg_objects_drag(scg, dx, dy, handle, symmetric);
    scg_objects_drag_commit(scg, handle, false);
}

static void drag_grab(QdlPane *pane, guint32 time)
{
    // The item that holds the pointer is found by drag.so and drag.handle, so both must be set
    // before.
    OvCanvasItem *item = pane->drag.ctrl_pts[pane->drag.so][size_t(pane->drag.handle)];
    constexpr int events = GDK_POINTER_MOTION_MASK | GDK_BUTTON_RELEASE_MASK | GDK_BUTTON_PRESS_MASK; // a double one
    qdl_simple_canvas_grab(item, GdkEventMask(events), nullptr, time);
}

void qdl_pane_object_start_resize(QdlPane *pane, const GdkEventButton *event, SheetObject *so, ObjectHandle handle,
                                  bool placing)
{
    g_return_if_fail(IS_SHEET_OBJECT(so));
    g_return_if_fail(pane->drag.ctrl_pts.contains(so));
    pane->drag.button = int(event->button);
    pane->drag.handle = handle;
    pane->drag.so = so;
    // Only noted here. The copies are made at the first motion, so a mere click with Ctrl leaves
    // none.
    pane->drag.duplicates = handle == WHOLE_OBJECT && event->state & GDK_CONTROL_MASK;
    pane->drag.is_creation = placing;
    // object_handle_event may set this once the call has returned.
    pane->drag.is_beside = false;
    pane->drag.moved = false;
    pane->drag.prev_x = event->x;
    pane->drag.prev_y = event->y;
    drag_grab(pane, event->time);
    qdl_canvas_slide_init(pane->gcanvas);
    qdl_widget_set_cursor_type(GTK_WIDGET(pane->gcanvas), GDK_HAND2);
}

// The copies take the places of the originals in the drag. Kinds that can't be copied stay where they are.
static void drag_duplicate(QdlPane *pane, guint32 time)
{
    SheetControlGUI *scg = pane_scg(pane);
    // Gathered before anything is selected, since that changes the map walked here.
    std::vector<std::pair<SheetObject *, Ref<SheetObject>>> copies;
    for (const auto &[so, selected] : scg->selected_objects)
        if (Ref copy(sheet_object_dup(so)); copy)
            copies.emplace_back(so, std::move(copy));
    // Cleared even if nothing can be copied, so that a drag tries this only once.
    pane->drag.duplicates = false;
    if (copies.empty())
        return;
    qdl_simple_canvas_ungrab(pane->drag.ctrl_pts[pane->drag.so][size_t(pane->drag.handle)], time);
    std::vector<SheetObject *> originals;
    for (const auto &[so, selected] : scg->selected_objects)
        originals.push_back(so);
    // Leads the drag if the object under the pointer has no copy itself.
    SheetObject *dragged = copies.front().second.get();
    for (const auto &[so, copy] : copies) {
        if (so == pane->drag.so)
            dragged = copy.get();
        (void)sheet_object_set_sheet(copy.get(), scg->sheet);
        scg_object_select(scg, copy.get());
    }
    // The drag must pass to a copy before the originals are unselected, for
    // qdl_pane_object_unselect stops a drag whose object it takes away. Being a creation now,
    // giving it up takes the copies off the sheet.
    pane->drag.so = dragged;
    pane->drag.is_creation = true;
    for (SheetObject *so : originals)
        scg_object_unselect(scg, so);
    drag_grab(pane, time);
}

static void drag_to(QdlPane *pane, double x, double y, bool symmetric)
{
    const double dx = x - pane->drag.prev_x, dy = y - pane->drag.prev_y;
    pane->drag.prev_x = x;
    pane->drag.prev_y = y;
    pane->drag.moved = true;
    scg_objects_drag(pane_scg(pane), dx, dy, pane->drag.handle, symmetric);
    if (pane->drag.handle != WHOLE_OBJECT)
        qdl_pane_size_tip_show(pane, pane->drag.so);
}

static bool drag_slide(QdlCanvas *gcanvas, int col, int row, void *)
{
    double x, y;
    // The slide tells a cell, not a pointer position, so the corner where that cell begins stands
    // for the pointer.
    ov_canvas_c2w(gcanvas, scg_colrow_distance_get(gcanvas->scg, true, 0, col),
                  scg_colrow_distance_get(gcanvas->scg, false, 0, row), &x, &y);
    drag_to(gcanvas->pane, x, y, false);
    return true;
}

void object_drag_motion(QdlPane *pane, const GdkEventMotion *event)
{
    // Before the first step is applied, so that the originals don't move at all.
    if (pane->drag.duplicates)
        drag_duplicate(pane, event->time);
    if (qdl_canvas_handle_motion(pane->gcanvas, pane->gcanvas, event,
                                 QDL_SLIDE_HORIZONTAL | QDL_SLIDE_VERTICAL | QDL_SLIDE_OUTSIDE_ONLY, drag_slide,
                                 nullptr))
        drag_to(pane, event->x, event->y, event->state & GDK_CONTROL_MASK && pane->drag.handle != WHOLE_OBJECT);
}

static void let_go(QdlPane *pane, guint32 time)
{
    // What follows needs the items of drag.so, so this function has to run before the object can
    // leave the sheet or the selection.
    pane->drag.button = 0;
    qdl_simple_canvas_ungrab(pane->drag.ctrl_pts[pane->drag.so][size_t(pane->drag.handle)], time);
    qdl_canvas_slide_stop(pane->gcanvas);
    object_handle_set_pointer(pane, pane->drag.so, pane->drag.handle);
    qdl_pane_size_tip_hide(pane);
}

void object_drag_give_up(QdlPane *pane, guint32 time)
{
    SheetControlGUI *scg = pane_scg(pane);
    let_go(pane, time);
    if (pane->drag.is_creation) {
        // A list of its own, with a reference to each object: taking one off the sheet can then
        // neither disturb the walk nor free the one in hand.
        std::vector<Ref<SheetObject>> unfinished;
        for (const auto &[so, selected] : scg->selected_objects)
            unfinished.push_back(Ref<SheetObject>::share(so));
        for (const Ref<SheetObject> &so : unfinished)
            (void)sheet_object_clear_sheet(so.get());
        return;
    }
    for (auto &[so, selected] : scg->selected_objects) {
        // The drag hasn't touched the anchors, so they still give the old edges.
        selected.coords = scg_object_anchor_to_coords(scg, sheet_object_get_anchor(so));
        scg_each_pane(scg, [so = so](QdlPane *pane) { qdl_pane_object_update_bbox(pane, so); });
    }
}

void object_configure(SheetControlGUI *scg, SheetObject *so)
{
    if (const auto open_dialog = object_class<SheetObjectClass>(so)->user_config)
        open_dialog(so, scg);
}

// As a new label.
static bool waits_for_text(SheetObject *so)
{
    char *text = nullptr;
    if (g_object_class_find_property(G_OBJECT_GET_CLASS(so), "text"))
        g_object_get(so, "text", &text, nullptr);
    const OwnedText owner(text);
    // No "text" property, or none set, means no; only an empty text waits.
    return text && !*text;
}

void object_drag_end(QdlPane *pane, guint32 time)
{
    SheetControlGUI *scg = pane_scg(pane);
    const ObjectHandle handle = pane->drag.handle;
    SheetObject *so = pane->drag.so;
    let_go(pane, time);
    // Copies are a creation too, but they are held by WHOLE_OBJECT and don't count as new here.
    const bool is_new = pane->drag.is_creation && handle == HANDLE_BOTTOM_RIGHT;
    if (pane->drag.moved) {
        fit_controls(scg, handle);
        scg_objects_drag_commit(scg, handle, pane->drag.is_creation);
    } else if (is_new) { // a click alone: as large as such objects usually are
        double width, height;
        sheet_object_default_size(so, &width, &height);
        width *= qdl_app_dpi_to_pixels();
        height *= qdl_app_dpi_to_pixels();
        // A photo may be larger than the window: its points shall be in reach.
        GtkWidget *grid = GTK_WIDGET(pane->gcanvas);
        // Never enlarges. With one pixel to a unit, an object of 2000 x 1000 in a grid of 800 x
        // 600 gets the least of 1, 0.4 and 0.6, and becomes 800 x 400.
        const double scale =
            std::min({1.0, gtk_widget_get_allocated_width(grid) / (width * pane->gcanvas->pixels_per_unit),
                      gtk_widget_get_allocated_height(grid) / (height * pane->gcanvas->pixels_per_unit)});
        scg_objects_drag(scg, width * scale, height * scale, handle, false);
        fit_controls(scg, handle);
        scg_objects_drag_commit(scg, handle, true);
    }
    // The selection is asked first, because so is a plain pointer and mustn't be followed if the
    // object is gone after the commit.
    if (is_new && scg->selected_objects.contains(so) && waits_for_text(so))
        object_configure(scg, so);
}
