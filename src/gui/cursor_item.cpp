#include "gui/cursor_item.h"

#include "canvas/paint.h"
#include "core/sheet/merge.h"
#include "gui/context_menu.h"
#include "gui/grid_canvas.h"
#include "gui/grid_item.h"
#include "gui/range_drag.h"
#include "gui/scrolling.h"
#include "gui/status_area.h"
#include "gui/workbook_control_gui.h"
#include "widgets/images.h"

#include <algorithm>

namespace
{
enum HandlePlace { HANDLE_NONE, HANDLE_AT_BOTTOM, HANDLE_AT_TOP, HANDLE_AT_TOP_EDGE };

// Of the pointer, on the frame.
struct Click {
    Range bound; // what the frame was around
    GdkPoint press;
    guint32 time;
    bool on_handle;
};

struct ItemCursorFields {
    SheetControlGUI *scg = nullptr;
    ItemCursorStyle style = ITEM_CURSOR_SELECTION;
    Range bound = {};
    cairo_rectangle_int_t place = {}; // in canvas pixels; what lies far outside the pane is left out
    bool handle_at_top = false;
    int held_button = 0;
    GdkPoint press = {}; // where the button went down, in canvas pixels
    guint32 press_time = 0;
    bool goes_on_from_cells = false; // the press before this one was on a cell
    std::optional<Click> clicked;    // last
    std::optional<GdkRGBA> color;

    int phase = 0; // of the marching dashes
    Timer animation;

    std::unique_ptr<RangeDrag> drag;  // which this frame follows, in the pane where it began
    GdkPoint grip = {};               // from the pointer to the nearest pixel of the cells that it took
    cairo_rectangle_int_t taken = {}; // the place of these cells
    GdkPoint slack = {};              // so far beyond them, a fill is still on them
};
} // namespace

struct ItemCursor : OvCanvasItem, ItemCursorFields {};

static QdlCanvas *gcanvas_of(const OvCanvasItem *item)
{
    return reinterpret_cast<QdlCanvas *>(item->canvas);
}

// ---- Its place

static void redraw_outline(const ItemCursor *ic)
{
    const auto [x, y, w, h] = ic->place;
    ov_canvas_request_redraw(ic->canvas, x - 2, y - 2, x + 3, y + h + 3);
    ov_canvas_request_redraw(ic->canvas, x - 2, y - 2, x + w + 5, y + 5);
    ov_canvas_request_redraw(ic->canvas, x + w - 3, y - 4, x + w + 5, y + h + 5);
    ov_canvas_request_redraw(ic->canvas, x - 2, y + h - 3, x + w + 5, y + h + 5);
}

static void update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    auto *ic = static_cast<ItemCursor *>(item);
    const QdlCanvas *gcanvas = gcanvas_of(item);
    const CellPos first = gcanvas->top_left, last = gcanvas->last_partial;
    redraw_outline(ic);
    const int col = std::max(ic->bound.start.col, first.col - 1), row = std::max(ic->bound.start.row, first.row - 1);
    ic->place = {
        gcanvas->top_left_px.col + scg_colrow_distance_get(ic->scg, true, first.col, col),
        gcanvas->top_left_px.row + scg_colrow_distance_get(ic->scg, false, first.row, row),
        std::max(0, scg_colrow_distance_get(ic->scg, true, col, std::min(ic->bound.end.col, last.col + 1) + 1)),
        std::max(0, scg_colrow_distance_get(ic->scg, false, row, std::min(ic->bound.end.row, last.row + 1) + 1))};
    const int extra = ic->style == ITEM_CURSOR_SELECTION ? 2 : 0;
    item->x1 = ic->place.x - 1;
    item->y1 = ic->place.y - 1;
    item->x2 = ic->place.x + ic->place.width + extra + 3;
    item->y2 = ic->place.y + ic->place.height + extra + 3;
    redraw_outline(ic);
    object_parent_class<ItemCursor, OvCanvasItemClass>()->update(item, i2w_dx, i2w_dy, flags);
}

bool item_cursor_bound_set(ItemCursor *ic, const Range *bound)
{
    g_return_val_if_fail(ic != nullptr, false);
    g_return_val_if_fail(range_is_sane(bound), false);
    if (range_equal(&ic->bound, bound))
        return false;
    ic->bound = *bound;
    ov_canvas_item_request_update(ic);
    return true;
}

void item_cursor_reposition(ItemCursor *ic)
{
    ov_canvas_item_request_update(ic);
}

void item_cursor_set_visibility(ItemCursor *ic, bool visible)
{
    visible ? ov_canvas_item_show(ic) : ov_canvas_item_hide(ic);
}

// ---- Drawing

// Where the handle is that fills the neighbours: at the bottom, unless only the top can be seen.
static HandlePlace handle_place(const ItemCursor *ic)
{
    const QdlCanvas *gcanvas = gcanvas_of(ic);
    const int last = ic->bound.end.row, first = ic->bound.start.row;
    if (last <= gcanvas->last_whole.row)
        return HANDLE_AT_BOTTOM;
    if (const QdlCanvas *main = scg_pane(ic->scg, 0);
        gcanvas->pane->index >= 2 && main->top_left.row <= last && last <= main->last_whole.row)
        return HANDLE_AT_BOTTOM;
    return first < gcanvas->top_left.row    ? HANDLE_NONE
           : first == gcanvas->top_left.row ? HANDLE_AT_TOP_EDGE
                                            : HANDLE_AT_TOP;
}

static void lines(cairo_t *cr, std::initializer_list<GdkPoint> points)
{
    for (const GdkPoint &p : points)
        cairo_line_to(cr, p.x + 0.5, p.y + 0.5);
    cairo_stroke(cr);
}

// A frame that leaves a gap where the handle is; `out`: how far it lies outside the range.
static void frame(cairo_t *cr, const GdkRectangle &r, int out, HandlePlace handle)
{
    const int gap = handle == HANDLE_AT_BOTTOM || handle == HANDLE_AT_TOP ? 4 : 0;
    const int left = r.x - out, top = r.y - out, right = r.x + r.width + out, bottom = r.y + r.height + out;
    const int stop_x = r.x + r.width + 1 - gap;
    if (handle == HANDLE_AT_TOP || handle == HANDLE_AT_TOP_EDGE)
        lines(cr, {{right, r.y + 3}, {right, bottom}, {left, bottom}, {left, top}, {stop_x, top}});
    else
        lines(cr, {{right, r.y + r.height + 1 - gap}, {right, top}, {left, top}, {left, bottom}, {stop_x, bottom}});
}

static void draw_handle(cairo_t *cr, int x, int y, HandlePlace handle)
{
    if (handle == HANDLE_NONE)
        return;
    const int above = handle == HANDLE_AT_TOP_EDGE ? -1 : 2; // of the sheet's first visible row nothing is seen above
    cairo_set_source_rgb(cr, 1, 1, 1);
    cairo_rectangle(cr, x - 3, y - above - 1, 7, above + 5);
    cairo_fill(cr);
    cairo_set_source_rgb(cr, 0, 0, 0);
    if (handle == HANDLE_AT_TOP_EDGE) {
        cairo_rectangle(cr, x - 2, y + 1, 2, 4);
        cairo_rectangle(cr, x + 1, y + 1, 2, 4);
    } else {
        for (const int dx : {-2, 1})
            for (const int dy : {-2, 1})
                cairo_rectangle(cr, x + dx, y + dy, 2, 2);
    }
    cairo_fill(cr);
}

// Black with white between, so that it is seen on every background.
static void draw_selection(ItemCursor *ic, cairo_t *cr, const GdkRectangle &r)
{
    const HandlePlace handle = handle_place(ic);
    ic->handle_at_top = handle == HANDLE_AT_TOP || handle == HANDLE_AT_TOP_EDGE;
    cairo_set_line_width(cr, 1);
    for (const int out : {0, 1, -1}) {
        cairo_set_source_rgb(cr, out == 0, out == 0, out == 0);
        frame(cr, r, out, handle);
    }
    const int corner = ic->handle_at_top ? r.y : r.y + r.height;
    draw_handle(cr, r.x + r.width, corner, handle);
}

static void draw_frame(const ItemCursor *ic, cairo_t *cr, const GdkRectangle &r)
{
    const int width = ic->style == ITEM_CURSOR_ANTED ? 2 : 3;
    const double shift = width % 2 ? 0.5 : 1;
    cairo_set_line_width(cr, width);
    cairo_rectangle(cr, r.x + shift, r.y + shift, r.width, r.height);
    static constexpr unsigned char checkers[] = {0x55, 0xaa, 0x55, 0xaa, 0x55, 0xaa, 0x55, 0xaa};
    static constexpr double dash = 4;
    switch (ic->style) {
    case ITEM_CURSOR_AUTOFILL:
    case ITEM_CURSOR_DRAG: {
        static const OwnedSurface stipple(paint_stipple_new(checkers, 8, 8));
        cairo_set_source_surface(cr, stipple.get(), 0, 0);
        cairo_pattern_set_extend(cairo_get_source(cr), CAIRO_EXTEND_REPEAT);
        cairo_pattern_set_filter(cairo_get_source(cr), CAIRO_FILTER_NEAREST);
        break;
    }
    case ITEM_CURSOR_EXPR_RANGE:
        if (ic->color)
            gdk_cairo_set_source_rgba(cr, &*ic->color);
        break;
    default:
        cairo_set_source_rgb(cr, 0.78, 0.78, 0.78);
        cairo_stroke_preserve(cr);
        cairo_set_source_rgb(cr, 0.2, 0.2, 0.2);
        cairo_set_dash(cr, &dash, 1, ic->phase * dash);
    }
    cairo_stroke(cr);
}

// The dashes take their next step when this one has been seen: nothing wakes up for a frame that nobody sees.
static void march(ItemCursor *ic)
{
    static constexpr auto step = +[](void *data) -> gboolean {
        auto *ic = static_cast<ItemCursor *>(data);
        ic->phase = !ic->phase;
        redraw_outline(ic);
        return false;
    };
    if (!ic->animation)
        ic->animation = Timer(150, step, ic);
}

static void draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *region)
{
    auto *ic = static_cast<ItemCursor *>(item);
    const Range seen = {gcanvas_of(ic)->top_left, gcanvas_of(ic)->last_partial};
    if (!range_overlap(&seen, &ic->bound)) // it is beside the pane, or hidden beyond its edge
        return;
    if (ic->style == ITEM_CURSOR_ANTED)
        march(ic);
    cairo_rectangle_int_t area;
    cairo_region_get_extents(region, &area);
    // Frames can be millions of pixels long; what lies outside the area isn't drawn, but its dashes stay where they are.
    const int margin = 16;
    const int x0 = std::max(ic->place.x, ic->place.x + (area.x - margin - ic->place.x) / 8 * 8);
    const int y0 = std::max(ic->place.y, ic->place.y + (area.y - margin - ic->place.y) / 8 * 8);
    const int x1 = std::min(ic->place.x + ic->place.width, area.x + area.width + margin);
    const int y1 = std::min(ic->place.y + ic->place.height, area.y + area.height + margin);
    const GdkRectangle r = {x0, y0, std::max(x1 - x0, 0), std::max(y1 - y0, 0)};
    cairo_set_antialias(cr, CAIRO_ANTIALIAS_NONE);
    ic->style == ITEM_CURSOR_SELECTION ? draw_selection(ic, cr, r) : draw_frame(ic, cr, r);
}

// ---- Events

// A press means the cell below it, also at the edge of a selected one. What is seen of the frame and its handle is caught, and a
// pixel or two around; less in a small cell, which is to be reached, too.
static GdkPoint reach(const ItemCursor *ic, const GdkPoint &p, int most, int part)
{
    const QdlCanvas *gcanvas = gcanvas_of(ic);
    const auto size = [&](bool is_cols, int index) {
        return scg_colrow_distance_get(ic->scg, is_cols, index, index + 1);
    };
    return {std::min(size(true, qdl_canvas_find_col(gcanvas, p.x, nullptr)) / part, most),
            std::min(size(false, qdl_canvas_find_row(gcanvas, p.y, nullptr)) / part, most)};
}

static bool is_by_handle(const ItemCursor *ic, const GdkPoint &p, const GdkPoint &near)
{
    const auto [x, y, width, height] = ic->place;
    return std::abs(p.x - (x + width)) <= near.x && std::abs(p.y - (ic->handle_at_top ? y : y + height)) <= near.y;
}

static bool on_handle(const ItemCursor *ic, const GdkPoint &p)
{
    return is_by_handle(ic, p, reach(ic, p, 4, 4));
}

static bool is_one_cell(const ItemCursor *ic, const Range &bound)
{
    const Range *merged = sheet_merge_is_corner(ic->scg->sheet, &bound.start);
    return merged ? range_equal(merged, &bound) : bound.start == bound.end;
}

// One cell is edited and selected from inside up to its edge: its frame is caught from outside.
static bool on_frame(const ItemCursor *ic, const GdkPoint &p)
{
    const auto [x, y, width, height] = ic->place;
    const GdkPoint outside = reach(ic, p, 2, 8), inside = is_one_cell(ic, ic->bound) ? GdkPoint{0, 0} : outside;
    const auto within = [&](int dx, int dy) {
        return p.x >= x - dx && p.x <= x + width + dx && p.y >= y - dy && p.y <= y + height + dy;
    };
    return within(outside.x, outside.y) && !within(-inside.x - 1, -inside.y - 1);
}

// A drag fills also from the frame beside the handle: who misses that by a few pixels doesn't mean to move the cells.
static bool drag_fills(const ItemCursor *ic, const GdkPoint &p)
{
    return on_handle(ic, p) || (on_frame(ic, p) && is_by_handle(ic, p, reach(ic, p, 8, 2)));
}

// The first click may have moved the frame away: the second one still belongs to it.
static bool makes_double_click(const ItemCursor *ic, const GdkPoint &p)
{
    if (!ic->clicked)
        return false;
    int time, distance;
    g_object_get(gtk_widget_get_settings(GTK_WIDGET(ic->canvas)), "gtk-double-click-time", &time,
                 "gtk-double-click-distance", &distance, nullptr);
    const auto &[bound, press, pressed_at, on_handle] = *ic->clicked;
    return gtk_get_current_event_time() - pressed_at < guint32(time) && std::abs(p.x - press.x) <= distance &&
           std::abs(p.y - press.y) <= distance;
}

static double point(OvCanvasItem *item, double, double, int cx, int cy, OvCanvasItem **actual_item)
{
    const auto *ic = static_cast<ItemCursor *>(item);
    const WorkbookControlGUI *wbcg = scg_get_wbcg(ic->scg);
    if (ic->style == ITEM_CURSOR_ANTED || ic->style == ITEM_CURSOR_EXPR_RANGE || !wbcg || wbcg_edit_get_guru(wbcg) ||
        wbcg_is_editing(wbcg))
        return G_MAXDOUBLE;
    if (!on_frame(ic, {cx, cy}) && !on_handle(ic, {cx, cy}) && !makes_double_click(ic, {cx, cy}))
        return G_MAXDOUBLE;
    *actual_item = item;
    return 0;
}

static GdkPoint pixel_at(const OvCanvasItem *item, double x, double y)
{
    GdkPoint p;
    ov_canvas_w2c(item->canvas, x, y, &p.x, &p.y);
    return {std::max(p.x, 0), std::max(p.y, 0)};
}

static constexpr GdkEventMask DRAG_EVENTS =
    GdkEventMask(GDK_POINTER_MOTION_MASK | GDK_BUTTON_RELEASE_MASK | GDK_BUTTON_PRESS_MASK);

// A little beyond the cells that were taken counts as on them.
static int held_back(int p, int first, int last, int slack)
{
    return p > last && p <= last + slack ? last : p < first && p >= first - slack ? first : p;
}

// Frame and handle lie half on the neighbours: the cells go as far as the hand does, wherever it took them. Who fills a column down
// may drift a little to the side.
static void follow_pointer(ItemCursor *ic, const GdkEventMotion *event)
{
    GdkPoint grip = ic->grip;
    if (ic->style == ITEM_CURSOR_AUTOFILL) {
        const auto [x, y, width, height] = ic->taken;
        const GdkPoint p = pixel_at(ic, event->x, event->y);
        grip = {held_back(p.x, x + 1, x + width - 1, ic->slack.x) - p.x,
                held_back(p.y, y + 1, y + height - 1, ic->slack.y) - p.y};
    }
    GdkEventMotion motion = *event;
    motion.x += grip.x / ic->canvas->pixels_per_unit;
    motion.y += grip.y / ic->canvas->pixels_per_unit;
    static constexpr auto follow = +[](QdlCanvas *, int col, int row, void *data) {
        static_cast<ItemCursor *>(data)->drag->follow(col, row);
        return false;
    };
    qdl_canvas_handle_motion(gcanvas_of(ic), ic->canvas, &motion, QDL_SLIDE_HORIZONTAL | QDL_SLIDE_VERTICAL, follow,
                             ic);
}

// A hand that slips within half a cell moves and fills nothing.
static bool is_still_click(const ItemCursor *ic, const GdkPoint &p)
{
    const GdkPoint slip = reach(ic, ic->press, 8, 2);
    return std::abs(p.x - ic->press.x) <= slip.x && std::abs(p.y - ic->press.y) <= slip.y;
}

// The drag begins: a frame of its own follows the pointer from here on. What was pressed decides what the drag does: the
// first motion of a quick hand can be reported far from there.
static void drag_begin(ItemCursor *ic, const GdkEventMotion *event)
{
    SheetControlGUI *scg = ic->scg;
    QdlCanvas *gcanvas = gcanvas_of(ic);
    const GdkPoint p = ic->press;
    const int button = std::exchange(ic->held_button, 0);
    const bool fills = button != 3 && drag_fills(ic, p);
    qdl_simple_canvas_ungrab(ic, event->time);
    scg_special_cursor_start(scg, fills ? ITEM_CURSOR_AUTOFILL : ITEM_CURSOR_DRAG, button);

    ItemCursor *special = gcanvas->pane->cursor.special;
    const Range bound = ic->bound;
    const auto [x, y, width, height] = ic->place;
    // The last pixel may be the first one of another pane.
    const GdkPoint held = {std::max(x + 1, std::min(p.x, x + width - 1)),
                           std::max(y + 1, std::min(p.y, y + height - 1))};
    const CellPos taken = {qdl_canvas_find_col(gcanvas, held.x, nullptr),
                           qdl_canvas_find_row(gcanvas, held.y, nullptr)};
    special->grip = {held.x - p.x, held.y - p.y};
    special->taken = ic->place;
    special->slack = reach(ic, p, 8, 2);
    special->held_button = button;
    special->drag = fills ? fill_drag_new(gcanvas, bound) : move_drag_new(gcanvas, bound, taken);
    if (scg_special_cursor_bound_set(scg, &bound))
        ov_canvas_update_now(gcanvas);
    qdl_simple_canvas_grab(special, DRAG_EVENTS, nullptr, event->time);
    qdl_canvas_slide_init(gcanvas);
    follow_pointer(special, event);
}

// The button went up where it went down. The frame lies half on its neighbours, and a click means what is below it.
static void clicked(ItemCursor *ic, GdkEvent *event)
{
    ic->clicked = {ic->bound, ic->press, ic->press_time, on_handle(ic, ic->press)};
    if (!ic->clicked->on_handle)
        item_grid_click(gcanvas_of(ic)->pane->grid_item, &event->button);
    if (event->button.button == 3) // which may also drag: then there is another menu where it ends
        scg_context_menu(ic->scg, event, false, false);
}

// What the double click began on counts: its first click may have moved the frame below the pointer, or away from it. Beside the
// handle it edits the cell below it, but for the frame of several cells, which fills what is empty.
static void double_clicked(ItemCursor *ic, const GdkEventButton &event)
{
    const auto first = std::exchange(ic->clicked, {});
    const bool is_on_frame = !ic->goes_on_from_cells && event.button != 3 && first;
    const bool fills = is_on_frame && (first->on_handle || !is_one_cell(ic, first->bound));
    if (fills && fill_along_neighbours(ic->scg, first->bound, !(event.state & GDK_MOD1_MASK), first->on_handle))
        return;
    if (ic->goes_on_from_cells || (is_on_frame && !first->on_handle))
        wbcg_edit_start(scg_get_wbcg(ic->scg), false, false);
}

static gboolean selection_event(ItemCursor *ic, GdkEvent *event)
{
    const auto shape = [&](double x, double y) {
        qdl_widget_set_cursor_type(GTK_WIDGET(ic->canvas),
                                   drag_fills(ic, pixel_at(ic, x, y)) ? GDK_CROSSHAIR : GDK_ARROW);
        return true;
    };
    const auto let_go = [&](guint32 time) {
        ic->held_button = 0;
        qdl_simple_canvas_ungrab(ic, time);
    };
    const GdkEventButton &button = event->button;
    switch (event->type) {
    case GDK_ENTER_NOTIFY:
        return shape(event->crossing.x, event->crossing.y);
    case GDK_MOTION_NOTIFY:
        if (!ic->held_button)
            return shape(event->motion.x, event->motion.y);
        if (is_still_click(ic, pixel_at(ic, event->motion.x, event->motion.y)))
            return true;
        drag_begin(ic, &event->motion);
        return true;
    case GDK_BUTTON_PRESS:
        if (button.button > 3)
            return false;
        if (ic->held_button)
            return true;
        ic->held_button = int(button.button);
        ic->press = pixel_at(ic, button.x, button.y);
        ic->press_time = button.time;
        if (!makes_double_click(ic, ic->press))
            ic->clicked.reset();
        ic->goes_on_from_cells = std::exchange(gcanvas_of(ic)->pane->cells_pressed, false);
        wbcg_focus_cur_scg(scg_get_wbcg(ic->scg));
        qdl_simple_canvas_grab(ic, DRAG_EVENTS, nullptr, button.time);
        return true;
    case GDK_2BUTTON_PRESS:
        if (ic->held_button != int(button.button))
            return true;
        let_go(button.time);
        double_clicked(ic, button);
        return true;
    case GDK_BUTTON_RELEASE:
        if (ic->held_button == int(button.button)) {
            let_go(button.time);
            clicked(ic, event);
        }
        return true;
    default:
        return false;
    }
}

// What it is dropped for is still to come.
static std::unique_ptr<RangeDrag> drag_end(ItemCursor *ic, guint32 time)
{
    qdl_canvas_slide_stop(gcanvas_of(ic));
    qdl_simple_canvas_ungrab(ic, time);
    wbcg_set_status_text(scg_get_wbcg(ic->scg), "");
    return std::move(ic->drag);
}

static gboolean drag_event(ItemCursor *ic, GdkEvent *event)
{
    if (!ic->drag) // the cells were dropped, and a question is open
        return false;
    switch (event->type) {
    case GDK_BUTTON_PRESS:
        return true;
    case GDK_MOTION_NOTIFY:
        follow_pointer(ic, &event->motion);
        return true;
    case GDK_BUTTON_RELEASE:
        if (int(event->button.button) == ic->held_button)
            drag_end(ic, event->button.time)->drop(event->button);
        return true;
    case GDK_KEY_PRESS: // Escape, during the drag
        if (ic->canvas->grab_item != ic)
            return false;
        drag_end(ic, event->key.time);
        scg_special_cursor_stop(ic->scg);
        return true;
    default:
        return false;
    }
}

static gboolean event(OvCanvasItem *item, GdkEvent *event)
{
    auto *ic = static_cast<ItemCursor *>(item);
    switch (ic->style) {
    case ITEM_CURSOR_SELECTION:
        return selection_event(ic, event);
    case ITEM_CURSOR_AUTOFILL:
    case ITEM_CURSOR_DRAG:
        return drag_event(ic, event);
    default:
        return false;
    }
}

// ---- The item

GType item_cursor_get_type()
{
    static const GType type = object_class_register<ItemCursor, ItemCursorFields, OvCanvasItemClass>(
        "ItemCursor", ov_canvas_item_get_type(), [](OvCanvasItemClass *klass) {
            klass->update = update;
            klass->draw = draw;
            klass->point = point;
            klass->event = event;
            klass->destroy = [](OvCanvasItem *item) {
                static_cast<ItemCursor *>(item)->animation.stop();
                object_parent_class<ItemCursor, OvCanvasItemClass>()->destroy(item);
            };
        });
    return type;
}

ItemCursor *item_cursor_new(OvCanvasGroup *group, SheetControlGUI *scg, ItemCursorStyle style, int button,
                            const char *color)
{
    auto *ic = static_cast<ItemCursor *>(ov_canvas_item_new(group, item_cursor_get_type(), "visible", true, nullptr));
    ic->scg = scg;
    ic->style = style;
    ic->held_button = button;
    GdkRGBA parsed;
    if (color && gdk_rgba_parse(&parsed, color))
        ic->color = parsed;
    return ic;
}
