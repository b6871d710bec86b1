/*
 * Draws the marks of a selected object in a pane, and turns events on them into drags, menus and
 * dialogs. The items of an object lie in pane->drag.ctrl_pts; qdl_pane_object_update_bbox makes
 * them when they are first needed and places them again whenever the edges change. Each item
 * carries its object and its index, by which object_handle_event knows what the pointer is on. The
 * drags themselves are run by the functions of object_drag, which share pane->drag with the code
 * here.
 */
#include "gui/object_handles.h"

#include "base/text.h"
#include "canvas/shape.h"
#include "gui/grid_canvas.h"
#include "gui/grid_item.h"
#include "gui/grid_objects.h"
#include "gui/object_drag.h"
#include "gui/object_menu.h"
#include "gui/workbook_control_gui.h"
#include "objects/drawing.h"
#include "widgets/images.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>

// ---- The size while it changes

void qdl_pane_size_tip_hide(QdlPane *pane)
{
    pane->size_tip.reset();
}

void qdl_pane_size_tip_show(QdlPane *pane, SheetObject *so)
{
    const SheetControlGUI *scg = pane_scg(pane);
    const auto selected = scg->selected_objects.find(so);
    g_return_if_fail(selected != scg->selected_objects.end());
    const bool opens = !pane->size_tip;
    // The tip is placed only when it opens; later calls change its text and leave it where it is.
    if (opens)
        pane->size_tip.reset(quadrel_create_tooltip());
    const ObjectCoords &c = selected->second.coords;
    // A copy: the object keeps its anchor, while the tip tells the size that the present edges
    // would give.
    SheetObjectAnchor anchor = so->anchor;
    scg_object_coords_to_anchor(scg, c, &anchor);
    double pts[4];
    sheet_object_anchor_to_pts(&anchor, scg->sheet, pts);
    // Height comes first: an object 120 wide and 40 high reads "40 x 120 pixels". The absolute
    // values are for edges that have passed each other, and adding 0.5 rounds to the nearest
    // pixel.
    gtk_label_set_text(GTK_LABEL(pane->size_tip.get()),
                       text_printf(_("%.1f x %.1f pts\n%d x %d pixels"), std::abs(pts[3] - pts[1]),
                                   std::abs(pts[2] - pts[0]), int(std::abs(c[3] - c[1]) + 0.5),
                                   int(std::abs(c[2] - c[0]) + 0.5))
                           .c_str());
    if (opens) {
        GtkWidget *window = gtk_widget_get_toplevel(pane->size_tip.get());
        position_below_pointer(window);
        gtk_widget_show_all(window);
    }
}

// ---- The invisible area of a selected object: a little larger than it, so that it is easily taken

namespace
{

// Nothing of its own to keep, as the object hangs on the item as its "so" data.
struct AcetateFields {};
struct Acetate : OvCanvasRect, AcetateFields {};

} // namespace

// In pixels. Most of the box around a line isn't the line.
static double distance_to_line(const OvCanvasItem *acetate, double x, double y, int cx, int cy)
{
    // The answer is 0, as if the point were on the object, for anything but a line and for a line
    // without a view in this pane. Otherwise the distance from the view is multiplied into pixels,
    // so that REACH means the same at every zoom.
    auto *so = static_cast<SheetObject *>(g_object_get_data(G_OBJECT(acetate), "so"));
    const auto *gcanvas = static_cast<const QdlCanvas *>(acetate->canvas);
    if (!object_is_a(so, qdl_so_line_get_type()))
        return 0;
    SheetObjectView *line = sheet_object_get_view(so, static_cast<ObjectPane *>(gcanvas->pane));
    OvCanvasItem *hit;
    return line ? ov_canvas_item_invoke_point(reinterpret_cast<OvCanvasItem *>(line), x, y, cx, cy, &hit) *
                      gcanvas->pixels_per_unit
                : 0;
}

static constexpr int REACH = 10; // pixels around the object

static GType acetate_get_type()
{
    static const GType type = object_class_register<Acetate, AcetateFields, OvCanvasRectClass>(
        "ItemAcetate", ov_canvas_rect_get_type(), [](OvCanvasRectClass *klass) {
            // It is asked about points within its box alone.
            klass->update = [](OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags) {
                static auto *const parent =
                    static_cast<OvCanvasItemClass *>(g_type_class_peek(ov_canvas_rect_get_type()));
                // The parent works out the bounds of the rectangle and has to go first; the reach
                // is then added to its result.
                parent->update(item, i2w_dx, i2w_dy, flags);
                item->x1 -= REACH;
                item->y1 -= REACH;
                item->x2 += REACH;
                item->y2 += REACH;
            };
            klass->point = [](OvCanvasItem *item, double x, double y, int cx, int cy, OvCanvasItem **actual_item) {
                // G_MAXDOUBLE means not hit, so the point can go to something else. For a diagonal
                // line this leaves most of its box free: a point 30 pixels from the line is inside
                // the box, but beyond REACH.
                if (cx < item->x1 || cx > item->x2 || cy < item->y1 || cy > item->y2 ||
                    distance_to_line(item, x, y, cx, cy) > REACH)
                    return G_MAXDOUBLE;
                *actual_item = item;
                return 0.0;
            };
        });
    return type;
}

// ---- Frame and handles

static constexpr int FRAME = 9; // after the handles and the object itself

static OvCanvasItem *control_item_new(QdlPane *pane, SheetObject *so, int index, GType type, const char *fill,
                                      const char *outline)
{
    // The frame gets no handler; the handles and the invisible area do. The object is stored as a
    // plain pointer without a reference, so the items mustn't outlive it: qdl_pane_object_unselect
    // destroys them.
    OvCanvasItem *item = ov_canvas_item_new(pane->gcanvas->handle_layer, type, "fill_color", fill, "outline_color",
                                            outline, "width_pixels", 1, nullptr);
    g_object_set_data(G_OBJECT(item), "so", so);
    g_object_set_data(G_OBJECT(item), "index", GINT_TO_POINTER(index));
    if (index != FRAME)
        g_signal_connect(item, "event", G_CALLBACK(object_handle_event), pane);
    return item;
}

static void place_item(OvCanvasItem *item, const ObjectCoords &c)
{
    ov_canvas_item_set(item, "x1", c[0], "y1", c[1], "x2", c[2], "y2", c[3], nullptr);
}

void qdl_pane_object_update_bbox(QdlPane *pane, SheetObject *so)
{
    const SheetControlGUI *scg = pane_scg(pane);
    const auto selected = scg->selected_objects.find(so);
    g_return_if_fail(selected != scg->selected_objects.end());
    const ObjectCoords &c = selected->second.coords, box = object_coords_box(c);
    ControlPoints &items = pane->drag.ctrl_pts[so];

    // Such an object follows the drag itself and needs no frame. For the others the frame shows
    // the new place, and the view stays behind until the commit.
    if (sheet_object_rubber_band_directly(so)) {
        if (SheetObjectView *view = sheet_object_get_view(so, static_cast<ObjectPane *>(pane)))
            sheet_object_view_set_bounds(view, c.data(), true);
    } else {
        if (!items[FRAME]) {
            items[FRAME] = control_item_new(pane, so, FRAME, ov_canvas_rect_get_type(), nullptr, "black");
            ov_canvas_item_lower_to_bottom(items[FRAME]);
        }
        place_item(items[FRAME], box);
    }
    if (!items[WHOLE_OBJECT])
        items[WHOLE_OBJECT] = control_item_new(pane, so, WHOLE_OBJECT, acetate_get_type(), nullptr, nullptr);
    place_item(items[WHOLE_OBJECT], {box[0] - 1, box[1] - 1, box[2] + 2, box[3] + 2});

    const double middle_x = (c[0] + c[2]) / 2, middle_y = (c[1] + c[3]) / 2;
    // On a side shorter than 6 the middle handle would lie on top of those at the corners, so it
    // is hidden.
    const bool wide = box[2] - box[0] >= 6, high = box[3] - box[1] >= 6;
    // In the order of ObjectHandle, as the index is the handle. The points come from the edges as
    // stored, not from the box, so a handle stays with its edge when the object is flipped.
    const struct {
        double x, y;
        bool shown;
    } points[] = {{c[0], c[1], true},     {middle_x, c[1], wide}, {c[2], c[1], true},     {c[0], middle_y, high},
                  {c[2], middle_y, high}, {c[0], c[3], true},     {middle_x, c[3], wide}, {c[2], c[3], true}};
    // Keeps the handles at 4 pixels whatever the zoom: with 2 pixels to a unit the radius is 2
    // units.
    const double radius = 4 / pane->gcanvas->pixels_per_unit;
    for (int i = 0; i < 8; ++i) {
        if (!items[i])
            items[i] = control_item_new(pane, so, i, ov_canvas_ellipse_get_type(), "white", "black");
        place_item(items[i], {points[i].x - radius, points[i].y - radius, points[i].x + radius, points[i].y + radius});
        points[i].shown ? ov_canvas_item_show(items[i]) : ov_canvas_item_hide(items[i]);
    }
}

void qdl_pane_object_unselect(QdlPane *pane, SheetObject *so)
{
    qdl_pane_size_tip_hide(pane);
    const auto found = pane->drag.ctrl_pts.find(so);
    if (found == pane->drag.ctrl_pts.end())
        return;
    // A copy, because the entry is erased before its items are destroyed.
    const ControlPoints items = found->second;
    // With the button at 0, later motions and the release no longer act on this drag. The pointer
    // has to be let go while the item that holds it still exists.
    if (pane->drag.so == so && pane->drag.button != 0) { // it goes while the pointer moves it
        pane->drag.button = 0;
        qdl_canvas_slide_stop(pane->gcanvas);
        qdl_simple_canvas_ungrab(items[size_t(pane->drag.handle)], GDK_CURRENT_TIME);
    }
    pane->drag.ctrl_pts.erase(found);
    // Some may be null: an object that follows the drag itself has no frame.
    for (int i = FRAME; i >= 0; --i)
        if (items[i])
            ov_canvas_item_destroy(items[i]);
}

void object_handle_set_pointer(const QdlPane *pane, SheetObject *so, ObjectHandle handle)
{
    static constexpr GdkCursorType shapes[3][3] = {{GDK_TOP_LEFT_CORNER, GDK_TOP_SIDE, GDK_TOP_RIGHT_CORNER},
                                                   {GDK_LEFT_SIDE, GDK_FLEUR, GDK_RIGHT_SIDE},
                                                   {GDK_BOTTOM_LEFT_CORNER, GDK_BOTTOM_SIDE, GDK_BOTTOM_RIGHT_CORNER}};
    const auto selected = pane_scg(pane)->selected_objects.find(so);
    if (selected == pane_scg(pane)->selected_objects.end())
        return;
    const ObjectCoords &c = selected->second.coords;
    // The places run row by row with the object itself in the middle, at 4, so the handles from
    // HANDLE_RIGHT on move up by one. HANDLE_RIGHT gets place 5, which is column 2 of row 1; if
    // the object is flipped sideways, column 0 and the arrow for the left side.
    const int place = handle == WHOLE_OBJECT ? 4 : handle < HANDLE_RIGHT ? handle : handle + 1; // of nine
    int col = place % 3, row = place / 3;
    if (c[0] > c[2])
        col = 2 - col;
    if (c[1] > c[3])
        row = 2 - row;
    qdl_widget_set_cursor_type(GTK_WIDGET(pane->gcanvas), shapes[row][col]);
}

// ---- Events

// Whether the pointer is within reach of a selected object, but not on it, nor on a thick line around it.
static bool is_beside(const OvCanvasItem *acetate, const SheetObject *so, const GdkEventButton &event)
{
    // The outer 7 pixels of the area count as beside, the rest as the object: with bounds that
    // begin at 100, a press at 106 is beside and one at 107 isn't. Lines are left out, since the
    // area answers only near the line anyway.
    constexpr int BOX = REACH - 3;
    int x, y;
    ov_canvas_w2c(acetate->canvas, event.x, event.y, &x, &y);
    return !object_is_a(so, qdl_so_line_get_type()) &&
           (x < acetate->x1 + BOX || x > acetate->x2 - BOX || y < acetate->y1 + BOX || y > acetate->y2 - BOX);
}

gboolean object_handle_event(OvCanvasItem *item, GdkEvent *event, QdlPane *pane)
{
    // While a guru is open the marks don't react at all.
    if (wbcg_edit_get_guru(scg_get_wbcg(pane_scg(pane))))
        return false;
    auto *so = static_cast<SheetObject *>(g_object_get_data(G_OBJECT(item), "so"));
    const auto handle = ObjectHandle(GPOINTER_TO_INT(g_object_get_data(G_OBJECT(item), "index")));
    const bool is_point = handle != WHOLE_OBJECT;
    switch (event->type) {
    case GDK_ENTER_NOTIFY:
        object_handle_set_pointer(pane, so, handle);
        if (is_point) {
            ov_canvas_item_set(item, "fill_color", "green", nullptr);
            qdl_pane_size_tip_show(pane, so);
        }
        return true;
    case GDK_LEAVE_NOTIFY:
        scg_set_display_cursor(pane_scg(pane));
        if (is_point) {
            ov_canvas_item_set(item, "fill_color", "white", nullptr);
            qdl_pane_size_tip_hide(pane);
        }
        return true;
    case GDK_BUTTON_PRESS:
        // Another button pressed during a drag is swallowed, so it can neither begin a second drag
        // nor open the menu.
        if (pane->drag.button != 0 || (!is_point && object_pressed_above(pane, so, &event->button)))
            return true;
        if (event->button.button == 1 || event->button.button == 2) {
            qdl_pane_object_start_resize(pane, &event->button, so, handle, false);
            // Has to follow the call, which resets it. The release reads it.
            pane->drag.is_beside = !is_point && is_beside(item, so, event->button);
            return true;
        }
        if (event->button.button != 3)
            return false;
        object_menu(pane_scg(pane), so, event);
        return true;
    case GDK_2BUTTON_PRESS:
        if (is_point || pane->drag.button != 1)
            return false;
        // Comes before the dialog, so that the pointer is free again and the edges are back in
        // place when it opens.
        object_drag_give_up(pane, event->button.time); // which the second press has begun
        object_configure(pane_scg(pane), so);
        return true;
    case GDK_MOTION_NOTIFY:
        if (pane->drag.button != 0)
            object_drag_motion(pane, &event->motion);
        return true;
    case GDK_BUTTON_RELEASE:
        // Only the button that began the drag ends it. If the drag was stopped meanwhile, the
        // stored button is 0 and matches none.
        if (pane->drag.button != int(event->button.button))
            return false;
        object_drag_end(pane, event->button.time);
        // object_drag_end leaves both values as they were, so they still describe the click.
        if (pane->drag.is_beside && !pane->drag.moved) { // the click means the cell below
            scg_mode_edit(pane_scg(pane));
            item_grid_click(pane->grid_item, &event->button);
        }
        return true;
    case GDK_KEY_PRESS: // Escape, during a drag
        if (pane->drag.button == 0)
            return false;
        object_drag_give_up(pane, event->key.time);
        return true;
    default:
        return false;
    }
}
