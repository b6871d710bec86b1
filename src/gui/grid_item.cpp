/*
 * Paints the cells of a pane and turns the pointer's events on them into selections, picked
 * ranges, followed links, edits and menus. `event` hands motions, presses and releases to moved,
 * pressed and released; a drag runs between drag_begin and drag_end, which keep `drag_mode` and
 * the grab in step, and its motions go through qdl_canvas_handle_motion, which scrolls. The
 * pressed cell and its place on the screen are remembered, so that a small motion or a second
 * click still means that cell after a scroll. Without a drag, two timers choose the cursor and
 * show a link's tip. Links are looked up again when needed, from the last pointer position or the
 * selection.
 */
#include "gui/grid_item.h"

#include "core/sheet/sheet_update.h"
#include "core/sheet/text_span.h"
#include "core/style/hyperlink.h"
#include "core/style/sheet_style.h"
#include "core/style/style.h"
#include "core/workbook/selection.h"
#include "gui/context_menu.h"
#include "gui/grid_canvas.h"
#include "gui/grid_objects.h"
#include "gui/grid_painter.h"
#include "gui/range_selection.h"
#include "gui/scrolling.h"
#include "gui/workbook_control_gui.h"
#include "widgets/expr_entry.h"
#include "widgets/images.h"
#include "widgets/tooltip.h"

namespace
{

// Anything but NO_DRAG means that the item has asked for the pointer and owes one ungrab.
enum DragMode {
    NO_DRAG,
    DRAG_SELECTS, // cells
    DRAG_PICKS    // a range for what is being typed
};

} // namespace

struct ItemGridFields {
    SheetControlGUI *scg = nullptr; // not owned
    Range bound = whole_sheet;
    DragMode drag_mode = NO_DRAG;
    guint32 click_time = 0; // of the last press that began a drag
    CellPos pressed_cell = {};
    GdkRectangle pressed_place = {}; // of that cell on the screen, until a drag leaves it

    // What the pointer rests on. Links come and go: these are never looked into.
    double motion_x = 0, motion_y = 0; // in the world
    Timer shape_timer, rest_timer;
    // Kept to compare addresses and to tell a link from none. The link may be gone by now, so
    // link_below finds it anew before its text is read.
    const QdlHLink *cur_link = nullptr;
    OwnedTip tip;
};
struct ItemGrid : OvCanvasItem, ItemGridFields {};

static QdlCanvas *gcanvas_of(const ItemGrid *ig)
{
    // The cast relies on the item having been put on a QdlCanvas and no other kind of canvas.
    return reinterpret_cast<QdlCanvas *>(ig->canvas);
}

static constexpr auto parent_class = object_parent_class<ItemGrid, OvCanvasItemClass>;

static void update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    parent_class()->update(item, i2w_dx, i2w_dy, flags);
    // The item claims the whole canvas, so scrolling or new sizes don't change its bounds. Half of
    // G_MAXINT leaves room for adding offsets without an overflow.
    item->x1 = item->y1 = 0;
    item->x2 = item->y2 = G_MAXINT / 2;
    // What texts cover now, and no longer, is painted in the same frame.
    auto *ig = static_cast<ItemGrid *>(item);
    const QdlCanvas *gcanvas = gcanvas_of(ig);
    // An unmapped canvas shows nothing, so working out how far its texts reach would be wasted.
    if (gtk_widget_get_mapped(GTK_WIDGET(ig->canvas)))
        rows_calc_spans(ig->scg->sheet, gcanvas->top_left.row, gcanvas->last_partial.row);
}

static double point(OvCanvasItem *item, double, double, int, int, OvCanvasItem **actual_item)
{
    *actual_item = item;
    // A distance of 0 wherever the pointer is: the cells have no gaps that could miss it.
    return 0;
}

// Each part by itself: the four sides of a large frame touch few cells.
static void draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *region)
{
    const auto *ig = static_cast<ItemGrid *>(item);
    for (int i = 0; i < cairo_region_num_rectangles(region); ++i) {
        cairo_rectangle_int_t part;
        cairo_region_get_rectangle(region, i, &part);
        // A cairo clip can only shrink. Without the save and restore, the second part would be cut
        // down to what it shares with the first.
        cairo_save(cr);
        cairo_rectangle(cr, part.x, part.y, part.width, part.height);
        cairo_clip(cr);
        grid_paint(cr, gcanvas_of(ig), part, ig->bound);
        cairo_restore(cr);
    }
}

// World coordinates become canvas pixels, then a cell. Places outside the sheet give its first or
// last column or row, so the result is a cell in any case.
static CellPos cell_at(const ItemGrid *ig, double world_x, double world_y)
{
    int x, y;
    ov_canvas_w2c(ig->canvas, world_x, world_y, &x, &y);
    return {qdl_canvas_find_col(gcanvas_of(ig), x, nullptr), qdl_canvas_find_row(gcanvas_of(ig), y, nullptr)};
}

// ---- Links under the pointer

void item_grid_hide_tip(ItemGrid *ig)
{
    // The timer stops as well, or a tip that is still due would appear after it was hidden.
    ig->rest_timer.stop();
    ig->tip.reset();
}

static const QdlHLink *link_below(const ItemGrid *ig)
{
    // Looked up from the stored position, because cells may have scrolled or changed since the
    // pointer moved.
    const CellPos pos = cell_at(ig, ig->motion_x, ig->motion_y);
    return sheet_hlink_find(ig->scg->sheet, &pos);
}

static gboolean choose_shape(void *data)
{
    auto *ig = static_cast<ItemGrid *>(data);
    QdlPane *pane = gcanvas_of(ig)->pane;
    const QdlHLink *old_link = std::exchange(ig->cur_link, link_below(ig));
    // The cursor is set if the pane has none yet, or on the way between a link and no link. From
    // one link to the next the hand stays.
    if (!pane->mouse_cursor || !old_link != !ig->cur_link) {
        GdkDisplay *display = gtk_widget_get_display(GTK_WIDGET(ig->canvas));
        const Ref<GdkCursor> cursor =
            ig->cur_link ? Ref(gdk_cursor_new_for_display(display, GDK_HAND2)) : qdl_fat_cross_cursor(display);
        qdl_pane_mouse_cursor_set(pane, cursor.get());
        scg_set_display_cursor(ig->scg);
    }
    // A tip of the former link would be wrong even where the shape stays the same.
    if (old_link != ig->cur_link)
        item_grid_hide_tip(ig);
    return G_SOURCE_REMOVE;
}

static gboolean show_tip(void *data)
{
    auto *ig = static_cast<ItemGrid *>(data);
    const QdlHLink *link = link_below(ig);
    const char *text = link ? qdl_hlink_get_tip(link) : nullptr;
    if (!text || !*text || ig->tip)
        return G_SOURCE_REMOVE;
    // choose_shape has the shorter wait, so it should have recorded this link already. If it
    // hasn't, no tip is shown.
    g_return_val_if_fail(link == ig->cur_link, G_SOURCE_REMOVE);
    ig->tip.reset(quadrel_create_tooltip());
    gtk_label_set_text(GTK_LABEL(ig->tip.get()), text);
    quadrel_position_tooltip(ig->tip.get(), true);
    gtk_widget_show_all(gtk_widget_get_toplevel(ig->tip.get()));
    return G_SOURCE_REMOVE;
}

// ---- Drags

// What was pressed may be scrolled into view, which brings another cell below the pointer.
static GdkRectangle steady_place(const ItemGrid *ig, const GdkEventButton *event)
{
    // Gives the pressed cell's rectangle on the screen, taken before the press can scroll
    // anything. If the cell begins at canvas pixel 128 and was pressed at 150 with the pointer at
    // screen position 700, its left edge is at 700 - 22 = 678.
    const QdlCanvas *gcanvas = gcanvas_of(ig);
    int x, y, left, top;
    ov_canvas_w2c(ig->canvas, event->x, event->y, &x, &y);
    const int col = qdl_canvas_find_col(gcanvas, x, &left), row = qdl_canvas_find_row(gcanvas, y, &top);
    int right = left + scg_colrow_distance_get(ig->scg, true, col, col + 1),
        bottom = top + scg_colrow_distance_get(ig->scg, false, row, row + 1);
    int seen_x, seen_y; // beyond the pane's edge a drag scrolls
    ov_canvas_get_scroll_offsets(ig->canvas, &seen_x, &seen_y);
    // Cut off at the pane's visible edge. Otherwise a drag past the edge, from a cell that is
    // partly in view, would still count as resting on that cell and wouldn't scroll.
    right = std::min(right, seen_x + gtk_widget_get_allocated_width(GTK_WIDGET(ig->canvas)));
    bottom = std::min(bottom, seen_y + gtk_widget_get_allocated_height(GTK_WIDGET(ig->canvas)));
    return {int(event->x_root) - (x - left), int(event->y_root) - (y - top), right - left, bottom - top};
}

static bool still_on_pressed_cell(ItemGrid *ig, double x_root, double y_root)
{
    const auto [x, y, width, height] = ig->pressed_place;
    if (x_root >= x && x_root < x + width && y_root >= y && y_root < y + height)
        return true;
    // An empty rectangle holds no point, so once the pointer has left, coming back counts as a
    // motion like others, and a later press isn't taken for a second one on the same place.
    ig->pressed_place = {};
    return false;
}

static void drag_begin(ItemGrid *ig, DragMode mode, guint32 time)
{
    ig->drag_mode = mode;
    ig->click_time = time;
    // Has to precede the first motion, which needs to know whether the frozen panes adjoin.
    qdl_canvas_slide_init(gcanvas_of(ig));
    qdl_simple_canvas_grab(ig, GdkEventMask(GDK_POINTER_MOTION_MASK | GDK_BUTTON_RELEASE_MASK), nullptr, time);
}

static DragMode drag_end(ItemGrid *ig, guint32 time)
{
    qdl_canvas_slide_stop(gcanvas_of(ig));
    // Resetting the mode while reading it gives back the grab exactly once, so a press, a release
    // and an unmap may each call this without knowing whether a drag is on.
    const DragMode mode = std::exchange(ig->drag_mode, NO_DRAG);
    if (mode != NO_DRAG)
        qdl_simple_canvas_ungrab(ig, time);
    return mode;
}

static gboolean moved(ItemGrid *ig, const GdkEventMotion *event)
{
    if (ig->drag_mode == NO_DRAG) {
        ig->motion_x = event->x;
        ig->motion_y = event->y;
        // The shape timer isn't restarted while it is pending, so the cursor follows during a long
        // motion. The rest timer below is replaced at each motion and fires once the pointer has
        // stayed still.
        if (!ig->shape_timer)
            ig->shape_timer = Timer(100, choose_shape, ig);
        ig->rest_timer = Timer(500, show_tip, ig);
        return true;
    }
    // Small motions within the pressed cell are ignored. They could otherwise extend the selection
    // to a cell that was scrolled below the pointer.
    if (still_on_pressed_cell(ig, event->x_root, event->y_root))
        return true;
    // Neither lambda captures, so both convert to plain function pointers and reach the sheet
    // through `gcanvas`. Both return true, which lets the canvas scroll to the cell.
    static constexpr QdlCanvasSlideFunc select = [](QdlCanvas *gcanvas, int col, int row, void *) {
        sv_selection_extend_to(gcanvas->scg->view, col, row);
        return true;
    };
    static constexpr QdlCanvasSlideFunc pick = [](QdlCanvas *gcanvas, int col, int row, void *) {
        scg_rangesel_extend_to(gcanvas->scg, col, row);
        return true;
    };
    qdl_canvas_handle_motion(gcanvas_of(ig), ig->canvas, event, QDL_SLIDE_HORIZONTAL | QDL_SLIDE_VERTICAL,
                             ig->drag_mode == DRAG_SELECTS ? select : pick, nullptr);
    return true;
}

static bool is_double_click(const ItemGrid *ig, guint32 first, guint32 second)
{
    int time;
    g_object_get(gtk_widget_get_settings(GTK_WIDGET(ig->canvas)), "gtk-double-click-time", &time, nullptr);
    // The unsigned difference survives the wrap of the time stamps: from 4294967000 to 100 is 396
    // ms, a double click where the setting is 400. A second time before the first gives a huge
    // number and no double click.
    return second - first < guint32(time);
}

bool item_grid_makes_double_click(const ItemGrid *ig, const CellPos &pos)
{
    // The cell must be the one pressed last, and the event now being handled must come soon enough
    // after the press that began the last drag.
    return pos == ig->pressed_cell && is_double_click(ig, ig->click_time, gtk_get_current_event_time());
}

namespace
{
struct FollowedLink {
    const Sheet *sheet;
    CellPos pos;
    guint32 time;
    int x, y; // on the screen
};
} // namespace

// By the last click, where a second one would do harm: the link has led to another place of the workbook, or its cell is locked.
static std::optional<FollowedLink> followed_link;

static void follow_link(const SheetControlGUI *scg, const GdkEventButton *event)
{
    // A single selected cell is required, so a drag over several cells that ends on a link doesn't
    // follow it.
    const CellPos *pos = sv_is_singleton_selected(scg->view);
    QdlHLink *link = pos ? sheet_hlink_find(scg->sheet, pos) : nullptr;
    if (!link)
        return;
    const bool is_locked = (scg->sheet->is_protected || wb_control_view(scg->wbc)->is_protected) &&
                           mstyle_get_content_locked(sheet_style_get(scg->sheet, pos->col, pos->row));
    // Noted before the link is activated: that may show another sheet, and then `scg` would no
    // longer tell where the click was.
    if (is_locked || G_TYPE_CHECK_INSTANCE_TYPE(link, qdl_hlink_cur_wb_get_type()))
        followed_link = {scg->sheet, *pos, event->time, int(event->x_root), int(event->y_root)};
    qdl_hlink_activate(link, scg->wbc);
}

// Many people click twice on a link: the second click isn't meant for the cell to which the first one has led. But links may stand
// at the same place of every sheet, to page through them.
static bool clicks_link_again(const ItemGrid *ig, const GdkEventButton *event)
{
    constexpr int NEAR = 5;
    // Taking the record out clears it, so one press at most is swallowed and the next is an
    // ordinary one.
    const std::optional<FollowedLink> first = std::exchange(followed_link, {});
    const CellPos here = cell_at(ig, event->x, event->y);
    // The press is dropped within the double click time and 5 pixels of the first, if it hits the
    // same cell again or a cell without a link. A link at that place on another sheet still gets
    // its click.
    return first && event->button == 1 && is_double_click(ig, first->time, event->time) &&
           std::abs(int(event->x_root) - first->x) <= NEAR && std::abs(int(event->y_root) - first->y) <= NEAR &&
           ((ig->scg->sheet == first->sheet && here == first->pos) || !sheet_hlink_find(ig->scg->sheet, &here));
}

static gboolean released(ItemGrid *ig, const GdkEventButton *event)
{
    if (event->button != 1)
        return false;
    SheetControlGUI *scg = ig->scg;
    const DragMode mode = drag_end(ig, event->time);
    // The press began no drag, for instance because it opened an editor or placed an object, so
    // there is nothing to finish.
    if (mode == NO_DRAG)
        return true;
    wb_view_selection_desc(scg->view->wbv, true, nullptr);
    if (mode == DRAG_PICKS) {
        qdl_expr_entry_signal_update(wbcg_get_entry_logical(scg_get_wbcg(scg)), true);
    } else {
        // The press left the cell where it was, so a cell that was partly in view is brought in
        // now that the button is up.
        if (const CellPos pos = scg->view->move_corner; pos == scg->view->base_corner) // it was a click
            sv_make_cell_visible(scg->view, pos.col, pos.row, false);
        follow_link(scg, event);
    }
    return true;
}

// ---- Presses

// While the button is held the cells stay where they are: a drag means what it is seen to pass over.
static void select_cell(SheetView *sv, const CellPos &pos, const GdkEventButton *event, bool is_held)
{
    // With the first button Shift stretches the latest selection, Control adds a new one, and
    // without either the old ones go first. Shift with no selection to stretch adds the cell like
    // a plain click.
    const bool extends = event->button == 1 && event->state & GDK_SHIFT_MASK;
    if (!(event->state & (GDK_SHIFT_MASK | GDK_CONTROL_MASK)))
        sv_selection_reset(sv);
    if (extends && !sv->selections.empty()) {
        sv_selection_extend_to(sv, pos.col, pos.row);
    } else {
        sv_selection_add_pos(sv, pos.col, pos.row);
        if (!is_held)
            sv_make_cell_visible(sv, pos.col, pos.row, false);
    }
    sheet_update(sv->sheet);
}

static gboolean pressed(ItemGrid *ig, const GdkEventButton *event)
{
    SheetControlGUI *scg = ig->scg;
    WorkbookControlGUI *wbcg = scg_get_wbcg(scg);
    SheetView *sv = scg->view;
    // Movements still waiting are carried out first, so that the press meets the selection and
    // view they lead to.
    scg_run_queued_movement(scg);
    // A press during a drag, of another button for example, ends that drag before a new one can
    // begin, so grabs don't pile up.
    drag_end(ig, event->time);
    if (clicks_link_again(ig, event))
        return true;
    const bool is_second = is_double_click(ig, ig->click_time, event->time);
    // A quick second press on the same place of the screen keeps the cell of the first, even if
    // the first click has scrolled another cell below the pointer.
    if (!is_second || !still_on_pressed_cell(ig, event->x_root, event->y_root)) {
        ig->pressed_cell = cell_at(ig, event->x, event->y);
        ig->pressed_place = steady_place(ig, event);
    }
    const CellPos pos = ig->pressed_cell;
    gcanvas_of(ig)->pane->cells_pressed = true;

    if (scg->new_object) {
        qdl_pane_object_place(gcanvas_of(ig)->pane, event);
        return true;
    }
    // Pressing a cell leaves the selected objects and returns to the cells, unless a guru is open.
    if (scg->selected_objects.empty())
        wbcg_focus_cur_scg(wbcg);
    else if (!wbcg_edit_get_guru(wbcg))
        scg_mode_edit(scg);

    // While a range may be picked, the press goes to what is being typed: Shift stretches the
    // current range, Control starts a further one, and otherwise the pressed cell takes the
    // range's place. The edit isn't finished and the selection stays.
    if (event->button == 1 && (scg->rangesel.active || wbcg_rangesel_possible(wbcg))) {
        if (scg->rangesel.active && event->state & GDK_SHIFT_MASK) {
            scg_rangesel_extend_to(scg, pos.col, pos.row);
        } else {
            if (event->state & GDK_CONTROL_MASK)
                scg_rangesel_begin_another(scg);
            scg_rangesel_bound(scg, pos.col, pos.row, pos.col, pos.row);
        }
        drag_begin(ig, DRAG_PICKS, event->time);
        return true;
    }

    bool showed_dialog;
    // If the typed text can't be accepted, the edit goes on and the press has no further effect.
    if (wbcg_edit_get_guru(wbcg) || !wbcg_edit_finish(wbcg, WBC_EDIT_ACCEPT, &showed_dialog))
        return true;
    if (!gtk_widget_get_mapped(GTK_WIDGET(ig->canvas))) // the edited cell is on another page, which is shown again
        return true;
    // Asked before select_cell changes the answer. A press of another button inside the selection
    // keeps it, so that a menu applies to the whole of it.
    const bool was_selected = sv_is_pos_selected(sv, pos.col, pos.row);
    if (!was_selected || event->button == 1)
        select_cell(sv, pos, event, event->button == 1 && !showed_dialog);
    if (showed_dialog) // the button isn't held any more
        return true;
    if (event->button == 3) {
        scg_context_menu(scg, reinterpret_cast<const GdkEvent *>(event), false, false);
    } else if (event->button == 1) {
        // Editing takes a second press on a cell that was already selected. If no edit can start,
        // the press begins a drag like the first one.
        if (was_selected && is_second && wbcg_edit_start(wbcg, false, false))
            return true;
        drag_begin(ig, DRAG_SELECTS, event->time);
    }
    return true;
}

// A click that is complete in itself: no drag starts and no pressed cell is remembered, so the
// cell is brought into view at once. With another button a selection that holds the cell is kept.
void item_grid_click(ItemGrid *ig, const GdkEventButton *event)
{
    SheetControlGUI *scg = ig->scg;
    const CellPos pos = cell_at(ig, event->x, event->y);
    if (event->button != 1 && sv_is_pos_selected(scg->view, pos.col, pos.row))
        return;
    select_cell(scg->view, pos, event, false);
    if (event->button == 1)
        follow_link(scg, event);
}

static gboolean event(OvCanvasItem *item, GdkEvent *event)
{
    auto *ig = static_cast<ItemGrid *>(item);
    switch (event->type) {
    case GDK_MOTION_NOTIFY:
        return moved(ig, &event->motion);
    case GDK_BUTTON_PRESS:
        return pressed(ig, &event->button);
    case GDK_BUTTON_RELEASE:
        return released(ig, &event->button);
    case GDK_ENTER_NOTIFY:
        scg_set_display_cursor(ig->scg);
        return true;
    case GDK_LEAVE_NOTIFY:
        item_grid_hide_tip(ig);
        // Stopped too, or it would still choose a cursor for a place that the pointer has left.
        ig->shape_timer.stop();
        return true;
    default:
        return false;
    }
}

// ---- The item

GType item_grid_get_type()
{
    static const GType type = object_class_register<ItemGrid, ItemGridFields, OvCanvasItemClass>(
        "ItemGrid", ov_canvas_item_get_type(), [](OvCanvasItemClass *klass) {
            klass->update = update;
            klass->draw = draw;
            klass->point = point;
            klass->event = event;
            klass->unmap = [](OvCanvasItem *item) { // the page is left with the button held
                // The release may not reach an unmapped item. Without this the grab would stay
                // counted and the keys would go on waiting.
                drag_end(static_cast<ItemGrid *>(item), GDK_CURRENT_TIME);
                parent_class()->unmap(item);
            };
        });
    return type;
}

ItemGrid *item_grid_new(OvCanvasGroup *group, SheetControlGUI *scg)
{
    auto *ig = static_cast<ItemGrid *>(ov_canvas_item_new(group, item_grid_get_type(), "visible", true, nullptr));
    // Set after construction, so the item must not be asked to draw or update before this function
    // returns.
    ig->scg = scg;
    return ig;
}

void item_grid_set_bound(ItemGrid *ig, const Range *bound)
{
    g_return_if_fail(bound != nullptr);
    // The range is copied, so the caller's may go. Painting is limited to it from the next draw
    // on.
    ig->bound = *bound;
    ov_canvas_item_request_update(ig);
}

void item_grid_texts_changed(ItemGrid *ig)
{
    // The update works out again how far the texts of the visible rows reach. While the canvas is
    // in the middle of updating, no further one is requested.
    if (!ig->canvas->doing_update)
        ov_canvas_item_request_update(ig);
}
