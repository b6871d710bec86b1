#include "gui/grid_objects.h"

#include "canvas/paint.h"
#include "canvas/shape.h"
#include "core/base/text.h"
#include "core/command/cmd_object.h"
#include "core/io/cmd_context.h"
#include "core/prefs/prefs.h"
#include "core/workbook/application.h"
#include "core/workbook/selection.h"
#include "gui/grid_canvas.h"
#include "gui/scrolling.h"
#include "gui/workbook_control_gui.h"
#include "widgets/images.h"
#include "widgets/popup_menu.h"
#include "widgets/stock_image.h"
#include "widgets/tooltip.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>

static constexpr int FRAME = 9; // after the control points and the object itself

// ---- Anchors and coordinates

static int cell_pixels(const SheetControlGUI *scg, bool is_cols, int index)
{
    return scg_colrow_distance_get(scg, is_cols, index, index + 1);
}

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

static ObjectCoords normalised(const ObjectCoords &c)
{
    return {std::min(c[0], c[2]), std::min(c[1], c[3]), std::max(c[0], c[2]), std::max(c[1], c[3])};
}

void scg_object_coords_to_anchor(const SheetControlGUI *scg, const ObjectCoords &coords, SheetObjectAnchor *anchor)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    const QdlCanvas *gcanvas = scg->pane[0].gcanvas;
    const ObjectCoords edges = normalised(coords);
    int cells[4];
    for (int i = 0; i < 4; ++i) {
        const bool is_cols = i % 2 == 0;
        const double pixel = edges[i] * gcanvas->pixels_per_unit;
        int origin;
        cells[i] = is_cols ? qdl_canvas_find_col(gcanvas, int(std::floor(pixel + 0.5)), &origin)
                           : qdl_canvas_find_row(gcanvas, int(std::floor(pixel + 0.5)), &origin);
        const int size = std::max(cell_pixels(scg, is_cols, cells[i]), 1);
        const float offset = float((pixel - origin) / size);
        anchor->offset[i] = anchor->type[i] == SO_ANCHOR_FROM_END ? 1 - offset : offset;
    }
    anchor->cell_bound = {{cells[0], cells[1]}, {cells[2], cells[3]}};
}

// ---- The size while it changes

void qdl_pane_size_tip_hide(QdlPane *pane)
{
    if (GtkWidget *tip = std::exchange(pane->size_tip, nullptr))
        gtk_widget_destroy(gtk_widget_get_toplevel(tip));
}

static void size_tip_show(QdlPane *pane, SheetObject *so)
{
    const SheetControlGUI *scg = pane_scg(pane);
    const auto selected = scg->selected_objects.find(so);
    g_return_if_fail(selected != scg->selected_objects.end());
    const bool opens = !pane->size_tip;
    if (opens)
        pane->size_tip = quadrel_create_tooltip();
    const ObjectCoords &c = selected->second.coords;
    SheetObjectAnchor anchor = so->anchor;
    scg_object_coords_to_anchor(scg, c, &anchor);
    double pts[4];
    sheet_object_anchor_to_pts(&anchor, scg->sheet, pts);
    gtk_label_set_text(GTK_LABEL(pane->size_tip),
                       text_printf(_("%.1f x %.1f pts\n%d x %d pixels"), std::abs(pts[3] - pts[1]),
                                   std::abs(pts[2] - pts[0]), int(std::abs(c[3] - c[1]) + 0.5),
                                   int(std::abs(c[2] - c[0]) + 0.5))
                           .c_str());
    if (opens) {
        GtkWidget *window = gtk_widget_get_toplevel(pane->size_tip);
        position_below_pointer(window);
        gtk_widget_show_all(window);
    }
}

// ---- The invisible area of a selected object: a little larger than it, so that it is easily taken

namespace
{

struct AcetateFields {};
struct Acetate : OvCanvasRect, AcetateFields {};

} // namespace

static GType acetate_get_type()
{
    static const GType type = object_class_register<Acetate, AcetateFields, OvCanvasRectClass>(
        "ItemAcetate", ov_canvas_rect_get_type(), [](OvCanvasRectClass *klass) {
            klass->point = [](OvCanvasItem *item, double, double, int cx, int cy, OvCanvasItem **actual_item) {
                constexpr int reach = 10;
                if (cx < item->x1 - reach || cx > item->x2 + reach || cy < item->y1 - reach || cy > item->y2 + reach)
                    return G_MAXDOUBLE;
                *actual_item = item;
                return 0.0;
            };
        });
    return type;
}

// ---- Control points

static gboolean control_point_event(OvCanvasItem *item, GdkEvent *event, QdlPane *pane);

static OvCanvasItem *control_item_new(QdlPane *pane, SheetObject *so, int index, GType type, const char *fill,
                                      const char *outline)
{
    OvCanvasItem *item = ov_canvas_item_new(pane->gcanvas->handle_layer, type, "fill_color", fill, "outline_color",
                                            outline, "width_pixels", 1, nullptr);
    g_object_set_data(G_OBJECT(item), "so", so);
    g_object_set_data(G_OBJECT(item), "index", GINT_TO_POINTER(index));
    if (index != FRAME)
        g_signal_connect(item, "event", G_CALLBACK(control_point_event), pane);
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
    const ObjectCoords &c = selected->second.coords, box = normalised(c);
    ControlPoints &items = pane->drag.ctrl_pts[so];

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
    if (!items[DRAG_WHOLE_OBJECT])
        items[DRAG_WHOLE_OBJECT] = control_item_new(pane, so, DRAG_WHOLE_OBJECT, acetate_get_type(), nullptr, nullptr);
    place_item(items[DRAG_WHOLE_OBJECT], {box[0] - 1, box[1] - 1, box[2] + 2, box[3] + 2});

    const double middle_x = (c[0] + c[2]) / 2, middle_y = (c[1] + c[3]) / 2;
    const bool wide = box[2] - box[0] >= 6, high = box[3] - box[1] >= 6;
    const struct {
        double x, y;
        bool shown;
    } points[] = {{c[0], c[1], true},     {middle_x, c[1], wide}, {c[2], c[1], true},     {c[0], middle_y, high},
                  {c[2], middle_y, high}, {c[0], c[3], true},     {middle_x, c[3], wide}, {c[2], c[3], true}};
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
    const ControlPoints items = found->second;
    if (pane->drag.so == so && pane->drag.button != 0) { // it goes while the pointer moves it
        pane->drag.button = 0;
        qdl_canvas_slide_stop(pane->gcanvas);
        qdl_simple_canvas_ungrab(items[size_t(pane->drag.type)], GDK_CURRENT_TIME);
    }
    pane->drag.ctrl_pts.erase(found);
    for (int i = FRAME; i >= 0; --i)
        if (items[i])
            ov_canvas_item_destroy(items[i]);
}

static void set_pointer_shape(const QdlPane *pane, const OvCanvasItem *item)
{
    static constexpr GdkCursorType shapes[3][3] = {{GDK_TOP_LEFT_CORNER, GDK_TOP_SIDE, GDK_TOP_RIGHT_CORNER},
                                                   {GDK_LEFT_SIDE, GDK_FLEUR, GDK_RIGHT_SIDE},
                                                   {GDK_BOTTOM_LEFT_CORNER, GDK_BOTTOM_SIDE, GDK_BOTTOM_RIGHT_CORNER}};
    auto *object = reinterpret_cast<GObject *>(const_cast<OvCanvasItem *>(item));
    const int index = GPOINTER_TO_INT(g_object_get_data(object, "index"));
    const auto selected =
        pane_scg(pane)->selected_objects.find(static_cast<SheetObject *>(g_object_get_data(object, "so")));
    if (selected == pane_scg(pane)->selected_objects.end())
        return;
    const ObjectCoords &c = selected->second.coords;
    const int place = index == DRAG_WHOLE_OBJECT ? 4 : index < 4 ? index : index + 1; // of nine
    int col = place % 3, row = place / 3;
    if (c[0] > c[2])
        col = 2 - col;
    if (c[1] > c[3])
        row = 2 - row;
    qdl_widget_set_cursor_type(GTK_WIDGET(pane->gcanvas), shapes[row][col]);
}

// ---- Selecting

static void mode_clear(SheetControlGUI *scg)
{
    scg->new_object = {};
    scg_object_unselect(scg, nullptr);
    if (scg->wbc)
        wb_control_update_action_sensitivity(scg->wbc);
}

void scg_mode_edit(SheetControlGUI *scg)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    mode_clear(scg);
    if (scg->sheet && scg->view && scg->outer_table) {
        scg_set_display_cursor(scg);
        scg_show_cursors(scg, true);
    }
    WorkbookControlGUI *wbcg = scg_get_wbcg(scg);
    if (wbcg && wbcg_edit_get_guru(wbcg) && scg == wbcg_cur_scg(wbcg))
        wbcg_edit_finish(wbcg, WBC_EDIT_REJECT);
}

void scg_mode_create_object(SheetControlGUI *scg, SheetObject *so)
{
    g_return_if_fail(IS_SHEET_OBJECT(so));
    Ref<SheetObject> object(so);
    mode_clear(scg);
    scg->new_object = std::move(object);
    scg_show_cursors(scg, false);
    scg_take_focus(scg);
    scg_set_display_cursor(scg);
    wb_control_update_action_sensitivity(scg->wbc);
}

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

void scg_object_select(SheetControlGUI *scg, SheetObject *so)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    g_return_if_fail(!scg->selected_objects.contains(so));
    const Ref object = Ref<SheetObject>::share(so);
    if (scg->selected_objects.empty()) {
        if (wb_view_is_protected(scg->view->wbv, true) || !wbcg_edit_finish(scg_get_wbcg(scg), WBC_EDIT_ACCEPT))
            return;
        mode_clear(scg);
        scg_show_cursors(scg, false);
        scg_set_display_cursor(scg);
        scg_unant(scg);
    }
    static constexpr auto left_sheet = +[](SheetObject *, SheetControlGUI *scg) { scg_mode_edit(scg); };
    scg->selected_objects[so] = {object, scg_object_anchor_to_coords(scg, sheet_object_get_anchor(so)),
                                 Connection(so, "unrealized", G_CALLBACK(left_sheet), scg)};
    if (scg->selected_objects.size() == 1)
        wb_control_update_action_sensitivity(scg->wbc);
    scg_each_pane(scg, [&](QdlPane *pane) { qdl_pane_object_update_bbox(pane, so); });
}

void scg_object_unselect(SheetControlGUI *scg, SheetObject *so)
{
    if (scg->selected_objects.empty())
        return;
    g_return_if_fail(!so || scg->selected_objects.contains(so));
    decltype(scg->selected_objects) gone;
    if (so)
        gone.insert(scg->selected_objects.extract(so));
    else
        gone.swap(scg->selected_objects);
    for (const auto &[object, selected] : gone)
        scg_each_pane(scg, [&](QdlPane *pane) { qdl_pane_object_unselect(pane, object); });
    if (scg->selected_objects.empty())
        scg_mode_edit(scg);
}

// ---- Dragging

void scg_objects_drag(SheetControlGUI *scg, double dx, double dy, int drag_type, bool symmetric)
{
    g_return_if_fail(IS_SHEET_CONTROL_GUI(scg));
    // Which of x0, y0, x1 and y1 each control point moves.
    static constexpr bool moves[9][4] = {{1, 1, 0, 0}, {0, 1, 0, 0}, {0, 1, 1, 0}, {1, 0, 0, 0}, {0, 0, 1, 0},
                                         {1, 0, 0, 1}, {0, 0, 0, 1}, {0, 0, 1, 1}, {1, 1, 1, 1}};
    g_return_if_fail(0 <= drag_type && drag_type <= DRAG_WHOLE_OBJECT);
    for (auto &[so, selected] : scg->selected_objects) {
        for (int i = 0; i < 4; ++i) {
            const double distance = i % 2 ? dy : dx;
            if (!moves[drag_type][i])
                continue;
            selected.coords[size_t(i)] += distance;
            if (symmetric && drag_type != DRAG_WHOLE_OBJECT)
                selected.coords[size_t((i + 2) % 4)] -= distance;
        }
        scg_each_pane(scg, [so = so](QdlPane *pane) { qdl_pane_object_update_bbox(pane, so); });
    }
}

void scg_objects_drag_commit(SheetControlGUI *scg, int drag_type, bool created)
{
    std::vector<SheetObject *> objects;
    std::vector<SheetObjectAnchor> anchors;
    for (const auto &[so, selected] : scg->selected_objects) {
        SheetObjectAnchor anchor = so->anchor;
        scg_object_coords_to_anchor(scg, selected.coords, &anchor);
        if (anchor.direction != SO_DIR_UNTRACKED)
            anchor.direction = (selected.coords[0] < selected.coords[2] ? SO_DIR_RIGHT : 0) |
                               (selected.coords[1] < selected.coords[3] ? SO_DIR_DOWN : 0);
        objects.push_back(so);
        anchors.push_back(anchor);
        scg_each_pane(scg, [so = so, &c = selected.coords](QdlPane *pane) {
            if (SheetObjectView *view = sheet_object_get_view(so, static_cast<ObjectPane *>(pane)))
                sheet_object_view_set_bounds(view, c.data(), true);
        });
    }
    const bool whole = drag_type == DRAG_WHOLE_OBJECT;
    (void)cmd_objects_move(scg->wbc, objects, std::move(anchors), created,
                           created ? (whole ? _("Duplicate Object") : _("Insert Object"))
                                   : (whole ? _("Move Object") : _("Resize Object")));
}

void scg_objects_nudge(SheetControlGUI *scg, int drag_type, int dx, int dy, bool symmetric)
{
    if (scg->selected_objects.empty()) // one waits for its place
        return;
    scg_objects_drag(scg, dx, dy, drag_type, symmetric);
    scg_objects_drag_commit(scg, drag_type, false);
}

static void drag_grab(QdlPane *pane, guint32 time)
{
    OvCanvasItem *item = pane->drag.ctrl_pts[pane->drag.so][size_t(pane->drag.type)];
    qdl_simple_canvas_grab(item, GdkEventMask(GDK_POINTER_MOTION_MASK | GDK_BUTTON_RELEASE_MASK), nullptr, time);
}

void qdl_pane_object_start_resize(QdlPane *pane, const GdkEventButton *event, SheetObject *so, int drag_type,
                                  bool placing)
{
    g_return_if_fail(IS_SHEET_OBJECT(so));
    g_return_if_fail(0 <= drag_type && drag_type <= DRAG_WHOLE_OBJECT);
    g_return_if_fail(pane->drag.ctrl_pts.contains(so));
    pane->drag.button = int(event->button);
    pane->drag.type = drag_type;
    pane->drag.so = so;
    pane->drag.duplicates = drag_type == DRAG_WHOLE_OBJECT && event->state & GDK_CONTROL_MASK;
    pane->drag.is_creation = placing;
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
    std::vector<std::pair<SheetObject *, Ref<SheetObject>>> copies;
    for (const auto &[so, selected] : scg->selected_objects)
        if (Ref copy(sheet_object_dup(so)); copy)
            copies.emplace_back(so, std::move(copy));
    pane->drag.duplicates = false;
    if (copies.empty())
        return;
    qdl_simple_canvas_ungrab(pane->drag.ctrl_pts[pane->drag.so][size_t(pane->drag.type)], time);
    std::vector<SheetObject *> originals;
    for (const auto &[so, selected] : scg->selected_objects)
        originals.push_back(so);
    SheetObject *dragged = copies.front().second.get();
    for (const auto &[so, copy] : copies) {
        if (so == pane->drag.so)
            dragged = copy.get();
        (void)sheet_object_set_sheet(copy.get(), scg->sheet);
        scg_object_select(scg, copy.get());
    }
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
    scg_objects_drag(pane_scg(pane), dx, dy, pane->drag.type, symmetric);
    if (pane->drag.type != DRAG_WHOLE_OBJECT)
        size_tip_show(pane, pane->drag.so);
}

static bool drag_slide(QdlCanvas *gcanvas, int col, int row, void *)
{
    double x, y;
    ov_canvas_c2w(gcanvas, scg_colrow_distance_get(gcanvas->scg, true, 0, col),
                  scg_colrow_distance_get(gcanvas->scg, false, 0, row), &x, &y);
    drag_to(gcanvas->pane, x, y, false);
    return true;
}

static void drag_motion(QdlPane *pane, const GdkEventMotion *event)
{
    if (pane->drag.duplicates)
        drag_duplicate(pane, event->time);
    if (qdl_canvas_handle_motion(pane->gcanvas, pane->gcanvas, event,
                                 QDL_SLIDE_HORIZONTAL | QDL_SLIDE_VERTICAL | QDL_SLIDE_OUTSIDE_ONLY, drag_slide,
                                 nullptr))
        drag_to(pane, event->x, event->y, event->state & GDK_CONTROL_MASK && pane->drag.type != DRAG_WHOLE_OBJECT);
}

static void drag_end(QdlPane *pane, OvCanvasItem *item, guint32 time)
{
    SheetControlGUI *scg = pane_scg(pane);
    const int type = pane->drag.type;
    pane->drag.button = 0;
    qdl_simple_canvas_ungrab(item, time);
    qdl_canvas_slide_stop(pane->gcanvas);
    set_pointer_shape(pane, item);
    qdl_pane_size_tip_hide(pane);
    if (pane->drag.moved) {
        scg_objects_drag_commit(scg, type, pane->drag.is_creation);
    } else if (pane->drag.is_creation && type == 7) { // a click alone: as large as such objects usually are
        double width, height;
        sheet_object_default_size(pane->drag.so, &width, &height);
        const double pixels = qdl_app_dpi_to_pixels();
        scg_objects_drag(scg, width * pixels, height * pixels, type, false);
        scg_objects_drag_commit(scg, type, true);
    }
}

// ---- The object's menu

static void menu_chosen(GtkWidget *item, const std::pair<Ref<SheetObject>, Ref<SheetControlGUI>> *target)
{
    const auto func = reinterpret_cast<decltype(SheetObjectAction::func)>(g_object_get_data(G_OBJECT(item), "action"));
    if (func && target->first->sheet && target->second->wbc)
        func(target->first.get(), target->second.get());
}

static GtkWidget *menu_item_new(const SheetObjectAction &action)
{
    if (!action.icon && !action.label)
        return gtk_separator_menu_item_new();
    GtkStockItem stock = {};
    if (!action.label)
        gtk_stock_lookup(action.icon, &stock);
    const char *label = action.label ? g_dgettext(action.msg_domain ? action.msg_domain : GETTEXT_PACKAGE, action.label)
                        : stock.label ? g_dgettext(stock.translation_domain, stock.label)
                                      : action.icon;
    GtkWidget *item = gtk_image_menu_item_new_with_mnemonic(label);
    if (GtkWidget *image = action.icon ? stock_image_new(action.icon, GTK_ICON_SIZE_MENU) : nullptr) {
        gtk_image_menu_item_set_image(GTK_IMAGE_MENU_ITEM(item), image);
        gtk_image_menu_item_set_always_show_image(GTK_IMAGE_MENU_ITEM(item), true);
    }
    return item;
}

static void object_menu(QdlPane *pane, SheetObject *so, const GdkEvent *event)
{
    SheetControlGUI *scg = pane_scg(pane);
    if (!scg->selected_objects.contains(so))
        scg_object_select(scg, so);
    std::vector<SheetObjectAction> actions;
    object_class<SheetObjectClass>(so)->populate_menu(so, actions);
    if (actions.empty())
        return;
    using Target = std::pair<Ref<SheetObject>, Ref<SheetControlGUI>>;
    std::vector<GtkWidget *> menus = {gtk_menu_new()};
    if (!actions.front().icon && !actions.front().label) // nothing above it to part from
        actions.erase(actions.begin());
    for (const SheetObjectAction &action : actions) {
        if (action.submenu < 0) {
            if (menus.size() > 1)
                menus.pop_back();
            continue;
        }
        GtkWidget *item = menu_item_new(action);
        gtk_menu_shell_append(GTK_MENU_SHELL(menus.back()), item);
        if (action.submenu > 0) {
            menus.push_back(gtk_menu_new());
            gtk_menu_item_set_submenu(GTK_MENU_ITEM(item), menus.back());
        } else if (action.func) {
            g_object_set_data(G_OBJECT(item), "action", reinterpret_cast<void *>(action.func));
            g_signal_connect_data(
                item, "activate", G_CALLBACK(menu_chosen),
                new Target(Ref<SheetObject>::share(so), Ref<SheetControlGUI>::share(scg)),
                [](void *target, GClosure *) { delete static_cast<Target *>(target); }, GConnectFlags(0));
        }
    }
    gtk_widget_show_all(menus.front());
    quadrel_popup_menu(GTK_MENU(menus.front()), event);
}

// ---- Events

static gboolean control_point_event(OvCanvasItem *item, GdkEvent *event, QdlPane *pane)
{
    if (wbcg_edit_get_guru(scg_get_wbcg(pane_scg(pane))))
        return false;
    auto *so = static_cast<SheetObject *>(g_object_get_data(G_OBJECT(item), "so"));
    const int index = GPOINTER_TO_INT(g_object_get_data(G_OBJECT(item), "index"));
    const bool is_point = index != DRAG_WHOLE_OBJECT;
    switch (event->type) {
    case GDK_ENTER_NOTIFY:
        set_pointer_shape(pane, item);
        if (is_point) {
            ov_canvas_item_set(item, "fill_color", "green", nullptr);
            size_tip_show(pane, so);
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
        if (pane->drag.button != 0)
            return true;
        if (event->button.button == 1 || event->button.button == 2)
            qdl_pane_object_start_resize(pane, &event->button, so, index, false);
        else if (event->button.button == 3)
            object_menu(pane, so, event);
        else
            return false;
        return true;
    case GDK_MOTION_NOTIFY:
        if (pane->drag.button != 0)
            drag_motion(pane, &event->motion);
        return true;
    case GDK_BUTTON_RELEASE:
        if (pane->drag.button != int(event->button.button))
            return false;
        drag_end(pane, item, event->button.time);
        return true;
    default:
        return false;
    }
}

void qdl_pane_object_place(QdlPane *pane, const GdkEventButton *event)
{
    SheetControlGUI *scg = pane_scg(pane);
    g_return_if_fail(scg->new_object && scg->selected_objects.empty());
    if (wb_view_is_protected(scg->view->wbv, true)) {
        qdl_cmd_context_error_invalid(QDL_CMD_CONTEXT(scg->wbc), scg->sheet->name_unquoted.c_str(),
                                      _("Unprotect the sheet to enable editing."));
        scg_mode_edit(scg);
        return;
    }
    if (!wbcg_edit_finish(scg_get_wbcg(scg), WBC_EDIT_ACCEPT))
        return;
    const Ref so = scg->new_object;
    SheetObjectAnchor anchor;
    sheet_object_anchor_init(&anchor, nullptr, nullptr, nullptr, SO_DIR_DOWN_RIGHT);
    scg_object_coords_to_anchor(scg, {event->x, event->y, event->x, event->y}, &anchor);
    sheet_object_set_anchor(so.get(), &anchor);
    (void)sheet_object_set_sheet(so.get(), scg->sheet);
    scg_object_select(scg, so.get());
    qdl_pane_object_start_resize(pane, event, so.get(), 7, true);
}

static void object_pressed(QdlPane *pane, SheetObject *so, const GdkEventButton *event)
{
    SheetControlGUI *scg = pane_scg(pane);
    if (scg->new_object) { // which shall lie on this one
        qdl_pane_object_place(pane, event);
        return;
    }
    if (!scg->selected_objects.contains(so)) {
        if (!(event->state & GDK_SHIFT_MASK))
            scg_object_unselect(scg, nullptr);
        scg_object_select(scg, so);
    }
    if (!pane->drag.ctrl_pts.contains(so)) // the sheet is protected, or what is being typed was refused
        return;
    if (event->button < 3)
        qdl_pane_object_start_resize(pane, event, so, DRAG_WHOLE_OBJECT, false);
    else
        object_menu(pane, so, reinterpret_cast<const GdkEvent *>(event));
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
        object_pressed(pane, so, &event->button);
        return true;
    default:
        return false;
    }
}

// A press on a control's own window, where the cells below have it.
static GdkEvent as_on_canvas(const QdlPane *pane, const GdkEvent *event)
{
    int left, top;
    gdk_window_get_origin(gtk_layout_get_bin_window(GTK_LAYOUT(pane->gcanvas)), &left, &top);
    GdkEvent on_canvas = *event;
    ov_canvas_window_to_world(pane->gcanvas, event->button.x_root - left, event->button.y_root - top,
                              &on_canvas.button.x, &on_canvas.button.y);
    return on_canvas;
}

// A selected control covers the inner halves of its own points: what is pressed there is meant for them.
static bool covered_point_pressed(QdlPane *pane, SheetObject *so, GdkEvent *event)
{
    const auto selected = pane->drag.ctrl_pts.find(so);
    if (selected == pane->drag.ctrl_pts.end())
        return false;
    OvCanvasItem *item = ov_canvas_get_item_at(pane->gcanvas, event->button.x, event->button.y);
    const auto points_end = selected->second.begin() + DRAG_WHOLE_OBJECT;
    return item && std::find(selected->second.begin(), points_end, item) != points_end &&
           control_point_event(item, event, pane);
}

static gboolean control_event(GtkWidget *, GdkEvent *event, OvCanvasItem *item)
{
    if (event->type != GDK_BUTTON_PRESS)
        return false;
    SheetObjectView *view = reinterpret_cast<SheetObjectView *>(item);
    auto *pane = static_cast<QdlPane *>(object_view_pane(view));
    SheetObject *so = sheet_object_view_get_so(view);
    GdkEvent on_canvas = as_on_canvas(pane, event);
    if (pane_scg(pane)->new_object)
        qdl_pane_object_place(pane, &on_canvas.button);
    else if (event->button.button == 3)
        object_pressed(pane, so, &event->button);
    else
        return covered_point_pressed(pane, so, &on_canvas);
    return true;
}

// Parts of a control, such as the rows of a list, would keep the press for themselves.
static void listen(GtkWidget *widget, void *item)
{
    g_signal_connect(widget, "event", G_CALLBACK(control_event), item);
    if (GTK_IS_CONTAINER(widget))
        gtk_container_forall(GTK_CONTAINER(widget), listen, item);
}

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
        if (drag.button != 0)
            return;
        selected->second.coords = coords;
        qdl_pane_object_update_bbox(this, so);
    }
    sheet_object_view_set_bounds(view, coords.data(), so->flags & SO_FLAG_VISIBLE);
}
