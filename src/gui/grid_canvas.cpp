/*
 * Gives the panes of a sheet their canvases, finds the column or row at a canvas pixel, and
 * scrolls the cells while a drag is beyond their edge. The walks between pixels and cells start at
 * `top_left` and `top_left_px`, so these two must agree: recompute_origin sets the pixels anew
 * after sizes change, and find_visible_region derives the last visible cells, which redraws and
 * drags read. A drag begins with qdl_canvas_slide_init; qdl_canvas_handle_motion stores in `slide`
 * how far the pointer is outside, and slide_tick turns that into steps until
 * qdl_canvas_slide_stop. The canvases of a SheetControlGUI share its `grab_depth`, which makes
 * keys wait while an item holds the pointer.
 */
#include "gui/grid_canvas.h"

#include "core/sheet/colrow_store.h"
#include "core/sheet/sheet_update.h"
#include "gui/grid_item.h"
#include "gui/grid_keys.h"
#include "gui/scrolling.h"
#include "widgets/waiting_events.h"

#include <algorithm>
#include <cmath>

// The allocated size, which may be less than the one asked for. The const_cast is there because
// GTK's getters take a widget that isn't const.
static int size_of(const QdlCanvas *gcanvas, bool is_cols)
{
    GtkWidget *widget = GTK_WIDGET(const_cast<QdlCanvas *>(gcanvas));
    return is_cols ? gtk_widget_get_allocated_width(widget) : gtk_widget_get_allocated_height(widget);
}

// ---- The canvas of a header

static void preferred_size(int wanted, int *minimum, int *natural)
{
    *minimum = 1; // frozen panes must not make the window larger than the screen
    *natural = std::max(wanted, 1);
}

void qdl_simple_canvas_set_size(QdlSimpleCanvas *canvas, int width, int height)
{
    // An unchanged size ends here, since gtk_widget_queue_resize would start a new layout for
    // nothing.
    if (canvas->width == width && canvas->height == height)
        return;
    canvas->width = width;
    canvas->height = height;
    gtk_widget_queue_resize(GTK_WIDGET(canvas));
}

// What holds the pointer gives up its drag, as if that had never begun.
static void give_up_drag(SheetControlGUI *scg, GdkEventKey *escape)
{
    // The item is searched first and told afterwards. The reference keeps it alive until the
    // signal is through, whatever its handler does. Headers are searched too, as a drag may have
    // begun on one of them.
    Ref<OvCanvasItem> holder;
    scg_each_pane(scg, [&](QdlPane *pane) {
        for (OvCanvas *canvas :
             {static_cast<OvCanvas *>(pane->gcanvas), static_cast<OvCanvas *>(pane->col_header.canvas),
              static_cast<OvCanvas *>(pane->row_header.canvas)})
            if (canvas && canvas->grab_item)
                holder = Ref<OvCanvasItem>::share(canvas->grab_item);
    });
    // The signal returns a value, so GLib needs a place to store it. Nothing here reads it.
    gboolean answered;
    if (holder)
        g_signal_emit_by_name(holder.get(), "event", escape, &answered);
}

// While an item holds the pointer, what the keys would do doesn't fit what it is doing: they wait.
template <gboolean (*GtkWidgetClass::*handler)(GtkWidget *, GdkEventKey *)>
static gboolean key_event(GtkWidget *widget, GdkEventKey *event)
{
    SheetControlGUI *scg = reinterpret_cast<QdlSimpleCanvas *>(widget)->scg;
    // Without a grab the key goes to the parent class. The template argument names the slot, so
    // one function serves both press and release.
    if (scg->grab_depth == 0)
        return (object_parent_class<QdlSimpleCanvas, GtkWidgetClass>()->*handler)(widget, event);
    // A press of Escape reaches the item at once. What else arrives is copied, because the event
    // belongs to GTK and is gone after the handler returns, and waits in order of arrival for
    // qdl_simple_canvas_ungrab.
    if (event->type == GDK_KEY_PRESS && event->keyval == GDK_KEY_Escape)
        give_up_drag(scg, event);
    else
        scg->waiting_keys.emplace_back(gdk_event_copy(reinterpret_cast<GdkEvent *>(event)));
    // True tells GTK that the key is dealt with, so it isn't passed on to another widget while it
    // waits.
    return true;
}

GType qdl_simple_canvas_get_type()
{
    // The static registers the type at the first call; later calls get the same GType back.
    static const GType type = object_class_register<QdlSimpleCanvas, QdlSimpleCanvasFields, QdlSimpleCanvasClass>(
        "QdlSimpleCanvas", ov_canvas_get_type(), [](QdlSimpleCanvasClass *klass) {
            GtkWidgetClass *widget_class = GTK_WIDGET_CLASS(klass);
            widget_class->key_press_event = key_event<&GtkWidgetClass::key_press_event>;
            widget_class->key_release_event = key_event<&GtkWidgetClass::key_release_event>;
            widget_class->get_preferred_width = [](GtkWidget *widget, int *minimum, int *natural) {
                preferred_size(reinterpret_cast<QdlSimpleCanvas *>(widget)->width, minimum, natural);
            };
            widget_class->get_preferred_height = [](GtkWidget *widget, int *minimum, int *natural) {
                preferred_size(reinterpret_cast<QdlSimpleCanvas *>(widget)->height, minimum, natural);
            };
        });
    return type;
}

QdlSimpleCanvas *qdl_simple_canvas_new(SheetControlGUI *scg)
{
    auto *canvas = static_cast<QdlSimpleCanvas *>(g_object_new(qdl_simple_canvas_get_type(), "visible", true, nullptr));
    // Set after g_object_new has returned: what runs during construction still finds null here.
    canvas->scg = scg;
    return canvas;
}

GdkGrabStatus qdl_simple_canvas_grab(OvCanvasItem *item, GdkEventMask event_mask, GdkCursor *cursor, guint32 etime)
{
    g_return_val_if_fail(object_is_a(item->canvas, qdl_simple_canvas_get_type()), GDK_GRAB_ALREADY_GRABBED);
    // Counted before the grab and whatever its status, so a call needs its
    // qdl_simple_canvas_ungrab even if the grab was refused. Otherwise the count stays above 0 and
    // the keys keep waiting.
    ++reinterpret_cast<QdlSimpleCanvas *>(item->canvas)->scg->grab_depth;
    const GdkGrabStatus status = ov_canvas_item_grab(item, event_mask, cursor, etime);
    // Sends the request to the display now instead of leaving it in the output buffer.
    gdk_display_flush(gtk_widget_get_display(GTK_WIDGET(item->canvas)));
    return status;
}

void qdl_simple_canvas_ungrab(OvCanvasItem *item, guint32 etime)
{
    g_return_if_fail(object_is_a(item->canvas, qdl_simple_canvas_get_type()));
    // `scg` and `display` are fetched while the item still holds the pointer, so that nothing
    // after the ungrab has to go through the item.
    SheetControlGUI *scg = reinterpret_cast<QdlSimpleCanvas *>(item->canvas)->scg;
    GdkDisplay *display = gtk_widget_get_display(GTK_WIDGET(item->canvas));
    ov_canvas_item_ungrab(item, etime);
    gdk_display_flush(display);
    // Nested grabs release the keys together: a depth of 2 falls to 1 and nothing happens, then
    // the next call reaches 0. The exchange empties the queue before the keys are handed on, so
    // the same key isn't delivered twice.
    if (--scg->grab_depth == 0 && !scg->waiting_keys.empty())
        put_events_first(display, std::exchange(scg->waiting_keys, {}));
}

// ---- The canvas of the cells

static void find_visible_region(QdlCanvas *gcanvas);

static void size_allocate(GtkWidget *widget, GtkAllocation *allocation)
{
    // The parent class stores the new allocation, which find_visible_region reads back through
    // size_of. In the other order it would work with the old size.
    object_parent_class<QdlCanvas, GtkWidgetClass>()->size_allocate(widget, allocation);
    auto *gcanvas = reinterpret_cast<QdlCanvas *>(widget);
    if (!gcanvas->pane->is_active)
        return;
    find_visible_region(gcanvas);
    // Pane 0 speaks for the scrollbars. They are set up later, because changing other widgets in
    // the middle of an allocation could ask for yet another layout.
    if (gcanvas->pane->index == 0)
        scg_scrollbar_config_later(gcanvas->scg);
}

// A sheet is white paper in every theme.
static void draw_background(OvCanvas *, cairo_t *cr, int x, int y, int width, int height)
{
    cairo_set_source_rgb(cr, 1, 1, 1);
    cairo_rectangle(cr, x, y, width, height);
    cairo_fill(cr);
}

GType qdl_canvas_get_type()
{
    static const GType type = object_class_register<QdlCanvas, QdlCanvasFields, QdlCanvasClass>(
        "QdlCanvas", qdl_simple_canvas_get_type(), [](QdlCanvasClass *klass) {
            GTK_WIDGET_CLASS(klass)->size_allocate = size_allocate;
            klass->draw_background = draw_background;
            grid_keys_fill(klass);
        });
    return type;
}

QdlCanvas *qdl_canvas_new(SheetControlGUI *scg, QdlPane *pane)
{
    g_return_val_if_fail(IS_SHEET_CONTROL_GUI(scg), nullptr);
    auto *gcanvas = static_cast<QdlCanvas *>(g_object_new(qdl_canvas_get_type(), "visible", true, nullptr));
    gcanvas->scg = scg;
    gcanvas->pane = pane;
    gtk_widget_set_can_focus(GTK_WIDGET(gcanvas), true);
    gtk_widget_set_can_default(GTK_WIDGET(gcanvas), true);
    // The usual lengths of scroll_length, here without a zoom. They hold until recompute_origin
    // sets those that fit the sheet.
    ov_canvas_set_scroll_region(gcanvas, 0, 0, 1000000, 6000000);
    for (OvCanvasGroup **layer : {&gcanvas->cell_layer, &gcanvas->object_layer, &gcanvas->handle_layer})
        *layer = static_cast<OvCanvasGroup *>(
            ov_canvas_item_new(ov_canvas_root(gcanvas), ov_canvas_group_get_type(), "visible", true, nullptr));
    return gcanvas;
}

// ---- Pixels and cells

static int shown_size(const Sheet *sheet, bool is_cols, int index)
{
    // A hidden column or row counts as 0 pixels, so the walks that add up sizes pass over it
    // without moving.
    const ColRowInfo *info = sheet_colrow_get_info(sheet, index, is_cols);
    return info->is_seen() ? info->size_pixels : 0;
}

// The pixel between two columns belongs to the left one.
static int find_index(const QdlCanvas *gcanvas, bool is_cols, int pixel, int *origin)
{
    // The walk starts at the top left cell and not at the sheet's start, so its cost grows with
    // the distance from the view, however far down that is.
    const Sheet *sheet = gcanvas->scg->sheet;
    const int last = colrow_count(is_cols) - 1;
    int index = is_cols ? gcanvas->top_left.col : gcanvas->top_left.row;
    int start = is_cols ? gcanvas->top_left_px.col : gcanvas->top_left_px.row;
    // Before the view, sizes are taken off until a cell begins at or before the pixel. A pixel
    // before the sheet ends the walk at index 0.
    if (pixel < start) {
        while (index > 0 && pixel < start)
            start -= shown_size(sheet, is_cols, --index);
    } else {
        // With columns of 64 pixels and the view at column 0, pixel 64 still gives column 0 and
        // pixel 65 gives column 1. Asking for a size above 0 keeps the loop from stopping at a
        // hidden column. A pixel past the sheet's end gives the last index.
        for (; index < last; ++index) {
            const int size = shown_size(sheet, is_cols, index);
            if (size > 0 && pixel <= start + size)
                break;
            start += size;
        }
    }
    if (origin)
        *origin = index > 0 ? start : 0;
    return index;
}

int qdl_canvas_find_col(const QdlCanvas *gcanvas, int x, int *col_origin)
{
    return find_index(gcanvas, true, x, col_origin);
}

int qdl_canvas_find_row(const QdlCanvas *gcanvas, int y, int *row_origin)
{
    return find_index(gcanvas, false, y, row_origin);
}

// How far the canvases scroll, in units of their world: at least as far as the sheet reaches.
static double scroll_length(const SheetControlGUI *scg, bool is_cols)
{
    // Any cell can come to the top left corner of the largest window. The usual length seldom has to change.
    static constexpr int largest_window = 32767;
    // This distance is in pixels at the current zoom, and the division makes world units of it. A
    // sheet 1,500,000 pixels wide at zoom 2 gives (1,500,000 + 32,767) / 2 = 766,383.5.
    const int sheet = scg_colrow_distance_get(scg, is_cols, 0, colrow_count(is_cols));
    return std::max(sheet + largest_window, is_cols ? 1000000 : 6000000) / scg->sheet->last_zoom_factor_used;
}

// Adds up sizes from `first` until they fill `size`. With columns of 64 and a size of 200, the
// sums from column 0 are 64, 128, 192 and 256: column 3 is partly visible and column 2 is the last
// whole one. With a size of 192 both are column 2. A first column wider than the window counts as
// whole, so `whole` doesn't fall below `first`. If the sheet ends before the window does, both are
// its last index.
static void last_visible(const Sheet *sheet, bool is_cols, int first, int size, int *whole, int *partial)
{
    const int last = colrow_count(is_cols) - 1;
    int index = first;
    for (int end = 0; index <= last; ++index) {
        end += shown_size(sheet, is_cols, index);
        if (end >= size) {
            *partial = index;
            *whole = end == size || index == first ? index : index - 1;
            return;
        }
    }
    *whole = *partial = last;
}

// The sizes of columns or rows have changed.
static void recompute_origin(QdlCanvas *gcanvas)
{
    // The distances are summed from the sheet's start again: a change before `top_left` moves its
    // pixel though the cell stays the same. The headers get the same origin, or they would no
    // longer line up with the cells.
    const SheetControlGUI *scg = gcanvas->scg;
    const double width = scroll_length(scg, true), height = scroll_length(scg, false);
    const int x = scg_colrow_distance_get(scg, true, 0, gcanvas->top_left.col);
    const int y = scg_colrow_distance_get(scg, false, 0, gcanvas->top_left.row);
    gcanvas->top_left_px = {x, y};
    ov_canvas_set_scroll_region(gcanvas, 0, 0, width, height);
    ov_canvas_scroll_to(gcanvas, x, y);
    if (QdlSimpleCanvas *header = gcanvas->pane->col_header.canvas) {
        ov_canvas_set_scroll_region(header, 0, 0, width, header->scroll_y2);
        ov_canvas_scroll_to(header, x, 0);
    }
    if (QdlSimpleCanvas *header = gcanvas->pane->row_header.canvas) {
        ov_canvas_set_scroll_region(header, 0, 0, header->scroll_x2, height);
        ov_canvas_scroll_to(header, 0, y);
    }
}

// A million laid out texts take a gigabyte: only those of a few pages around the view are kept.
static void forget_distant_texts(SheetControlGUI *scg, int first, int last)
{
    // Rows 1000 to 1029 in view give a margin of 120, so rows 880 to 1149 may keep their texts. If
    // 900 to 1300 were laid out, 1150 to 1300 are forgotten and `laid_out` becomes 900 to 1149.
    // The first call then gets 900 to 879, an empty range.
    const int margin = 4 * (last - first + 1);
    auto &laid_out = scg->laid_out;
    sheet_forget_texts(scg->sheet, laid_out.first, std::min(laid_out.last, first - margin - 1));
    sheet_forget_texts(scg->sheet, std::max(laid_out.first, last + margin + 1), laid_out.last);
    // When the view has jumped beyond the margin, the old rows have just been forgotten as a
    // whole, and `laid_out` starts again with the rows in view.
    const bool is_near = laid_out.first <= last + margin && laid_out.last >= first - margin;
    laid_out = {is_near ? std::clamp(laid_out.first, first - margin, first) : first,
                is_near ? std::clamp(laid_out.last, last, last + margin) : last};
}

static void find_visible_region(QdlCanvas *gcanvas)
{
    SheetControlGUI *scg = gcanvas->scg;
    const auto &[col, row] = gcanvas->top_left;
    // Has to run after `top_left` or the allocated size has changed. Until then redraws and drags
    // go by the old last cells.
    last_visible(scg->sheet, true, col, size_of(gcanvas, true), &gcanvas->last_whole.col, &gcanvas->last_partial.col);
    last_visible(scg->sheet, false, row, size_of(gcanvas, false), &gcanvas->last_whole.row, &gcanvas->last_partial.row);
    if (gcanvas->pane->index == 0)
        forget_distant_texts(scg, row, gcanvas->last_partial.row);
    item_grid_texts_changed(gcanvas->pane->grid_item);
    qdl_pane_reposition_cursors(gcanvas->pane);
}

void qdl_canvas_compute_visible_region(QdlCanvas *gcanvas, bool full_recompute)
{
    if (full_recompute)
        recompute_origin(gcanvas);
    find_visible_region(gcanvas);
    if (gcanvas->pane->index == 0)
        scg_scrollbar_config(gcanvas->scg);
}

void qdl_canvas_redraw_range(QdlCanvas *gcanvas, const Range *r)
{
    g_return_if_fail(IS_QDL_CANVAS(gcanvas));
    const Range visible = {gcanvas->top_left, gcanvas->last_partial};
    // Rows are tested by themselves, before the columns, because a change anywhere in a visible
    // row can alter how far its texts reach.
    if (r->end.row < visible.start.row || r->start.row > visible.end.row)
        return;
    item_grid_texts_changed(gcanvas->pane->grid_item); // a text may reach into view from beside it
    if (!range_overlap(r, &visible))
        return;
    Range shown;
    range_intersection(&shown, r, &visible);
    const SheetControlGUI *scg = gcanvas->scg;
    // Counted from the pixel of `top_left`, which spares a sum from the sheet's start.
    const int x = gcanvas->top_left_px.col + scg_colrow_distance_get(scg, true, gcanvas->top_left.col, shown.start.col);
    const int y =
        gcanvas->top_left_px.row + scg_colrow_distance_get(scg, false, gcanvas->top_left.row, shown.start.row);
    // The end of a distance isn't included, hence the + 1. When the range holds the sheet's last
    // column or row, the redraw below runs on without limit, so that the area past the sheet is
    // painted too.
    const int width = scg_colrow_distance_get(scg, true, shown.start.col, shown.end.col + 1);
    const int height = scg_colrow_distance_get(scg, false, shown.start.row, shown.end.row + 1);
    // With what the cursor draws around its cells.
    ov_canvas_request_redraw(gcanvas, x - 2, y - 2, shown.end.col == SHEET_MAX_COLS - 1 ? G_MAXINT : x + width + 5,
                             shown.end.row == SHEET_MAX_ROWS - 1 ? G_MAXINT : y + height + 5);
}

// ---- Drags beyond the edge

namespace
{

// One direction of a drag. The panes that are frozen in this direction lie before those that scroll, and a drag that passes
// the line between them where no cells are hidden goes on on the other side without scrolling.
struct Direction {
    // Pane 0 scrolls both ways, panes 1 and 2 have frozen columns, panes 2 and 3 frozen rows.
    // `beyond` and `crosses` refer into the canvas's `slide`, so what measure and step assign
    // outlives this short-lived object and is found by the next tick.
    Direction(QdlCanvas *gcanvas, bool is_cols)
        : gcanvas(gcanvas), is_cols(is_cols), beyond(is_cols ? gcanvas->slide.beyond_x : gcanvas->slide.beyond_y),
          crosses(is_cols ? gcanvas->slide.cross_h : gcanvas->slide.cross_v), main(gcanvas->scg->pane[0].gcanvas),
          frozen(gcanvas->scg->pane[is_cols ? 1 : 3].gcanvas),
          in_frozen(is_cols ? gcanvas->pane->index == 1 || gcanvas->pane->index == 2 : gcanvas->pane->index >= 2)
    {
    }

    int start(const QdlCanvas *canvas) const { return is_cols ? canvas->top_left_px.col : canvas->top_left_px.row; }
    int size(const QdlCanvas *canvas) const { return size_of(canvas, is_cols); }
    int first(const QdlCanvas *canvas) const { return is_cols ? canvas->top_left.col : canvas->top_left.row; }
    int last_whole(const QdlCanvas *canvas) const { return is_cols ? canvas->last_whole.col : canvas->last_whole.row; }
    int last_partial(const QdlCanvas *canvas) const
    {
        return is_cols ? canvas->last_partial.col : canvas->last_partial.row;
    }
    int find(const QdlCanvas *canvas, int pixel) const { return find_index(canvas, is_cols, pixel, nullptr); }

    // How far the pointer is outside. `pixel` moves along when the pointer is over the neighbour.
    int measure(int &pixel, bool may_scroll) const;

    struct Step {
        int index = -1; // the column or row to go to; -1: the one under the pointer
        bool goes_on = false;
    };
    Step step() const;

    QdlCanvas *gcanvas;
    bool is_cols;
    int &beyond;
    bool &crosses;
    QdlCanvas *main, *frozen; // the latter may be null
    bool in_frozen;
};

int Direction::measure(int &pixel, bool may_scroll) const
{
    const int begin = start(gcanvas), end = begin + size(gcanvas);
    // Negative before the pane, positive from its end on, and 0 inside or where this direction
    // mustn't scroll. The end itself belongs to the outside, though its distance is 0.
    const int outside = !may_scroll ? 0 : pixel < begin ? pixel - begin : pixel >= end ? pixel - end : 0;
    if (!crosses || !frozen)
        return outside;
    if (!in_frozen) {
        // The drag is inside the scrolling pane or past its far edge. From here on the way back
        // into the frozen pane is left to step.
        if (outside >= 0) {
            crosses = false;
            return outside;
        }
        // With a frozen pane 100 pixels wide that begins at 0, a pointer 30 before this pane
        // becomes pixel 70 there. Farther away than 100 it stays at the frozen pane's first pixel.
        pixel = start(frozen) + std::max(size(frozen) + outside, 0);
        return 0;
    }
    if (outside > 0) {
        // 40 pixels past the frozen pane are 40 pixels into the scrolling one. If that is 500
        // wide, 520 pixels leave 20 beyond its far edge, and those scroll.
        pixel = start(main) + outside;
        return std::max(outside - size(main), 0);
    }
    // Cells are hidden between the panes, so the distance to the frozen pane's end is returned as
    // a negative one, which step takes as the order to scroll back.
    if (outside == 0 && last_partial(frozen) + 1 != first(main)) // the others scroll back first
        return pixel - end;
    return 0;
}

// The farther outside, the faster.
static int slide_step(int distance, double slowest, double doubling, int most)
{
    // For columns, 30 pixels outside make 1 column a tick, 60 make 2, 90 make 4, and 17 is the
    // most. Rows start at 22 pixels and double with each further 11.25, so 67 pixels make 2^4 = 16
    // rows.
    return int(std::clamp(std::exp2((distance - slowest) / doubling), 1.0, double(most)));
}

Direction::Step Direction::step() const
{
    const auto per_tick = [&](int distance) {
        return is_cols ? slide_step(distance, 30, 30, 17) : slide_step(distance, 22, 11.25, 4369);
    };
    if (beyond < 0) {
        // Steps count from the first cell of the scrolling pane, also for a drag that began in the
        // frozen one, since that is the pane that moves.
        Step step = {first(main) - per_tick(-beyond), true};
        int lowest = 0;
        if (frozen) {
            lowest = first(frozen);
            // The pointer is over the frozen pane and the next step would enter it: the drag goes
            // to the frozen cell under the pointer and the scrolling ends.
            if (!in_frozen && -size(frozen) < beyond && step.index <= last_partial(frozen))
                step = {find(frozen, start(frozen) + size(frozen) + beyond), false};
        }
        return step.index <= lowest ? Step{lowest, false} : step;
    }
    if (beyond > 0) {
        const QdlCanvas *base = gcanvas;
        if (!in_frozen) {
            crosses = false;
        } else if (crosses) {
            // Here measure has given the distance past the scrolling pane, so the steps count from
            // that pane's last whole cell.
            base = main;
        } else {
            // The frozen pane's pixels are followed past its end, through the cells that are
            // hidden behind the scrolling pane. As long as that finds none past the last whole
            // cell there, the cell found is the goal and no further tick is needed.
            const int index = find(gcanvas, start(gcanvas) + size(gcanvas) + beyond);
            if (index <= last_whole(main))
                return {index, false};
            // Later ticks count from the scrolling pane. This one still starts at the frozen
            // pane's last whole cell and, with a distance of 1, goes one cell on.
            crosses = true;
            beyond = 1;
        }
        const int index = last_whole(base) + per_tick(beyond), last = colrow_count(is_cols) - 1;
        return index >= last ? Step{last, false} : Step{index, true};
    }
    return {};
}

} // namespace

void qdl_canvas_slide_init(QdlCanvas *gcanvas)
{
    const auto adjoins = [&](bool is_cols) {
        // The last whole frozen cell has the first scrolling one right after it, so nothing is
        // hidden between them. Has to be asked before the first motion of a drag, as measure goes
        // by the answer.
        const Direction d(gcanvas, is_cols);
        return d.frozen && d.last_whole(d.frozen) + 1 == d.first(d.main);
    };
    gcanvas->slide.cross_h = adjoins(true);
    gcanvas->slide.cross_v = adjoins(false);
}

void qdl_canvas_slide_stop(QdlCanvas *gcanvas)
{
    if (!gcanvas->slide.timer)
        return;
    // The handler and its data go with the timer, so that neither is kept after the drag.
    gcanvas->slide.timer.stop();
    gcanvas->slide.handler = nullptr;
    gcanvas->slide.user_data = nullptr;
}

static gboolean slide_tick(gpointer data)
{
    auto *gcanvas = static_cast<QdlCanvas *>(data);
    // Both directions are worked out before the handler runs, because scrolling changes the cells
    // they count from.
    const Direction::Step across = Direction(gcanvas, true).step(), down = Direction(gcanvas, false).step();
    if (across.index < 0 && down.index < 0) {
        qdl_canvas_slide_stop(gcanvas);
        return G_SOURCE_REMOVE;
    }
    const auto &slide = gcanvas->slide;
    // A direction without a step of its own follows the pointer at its last known place.
    const int col = across.index >= 0 ? across.index : qdl_canvas_find_col(gcanvas, slide.last_x, nullptr);
    const int row = down.index >= 0 ? down.index : qdl_canvas_find_row(gcanvas, slide.last_y, nullptr);
    if (!slide.handler || slide.handler(gcanvas, col, row, slide.user_data)) {
        // It scrolls the way that the pointer has left, and no other: a cell that is partly in view stays below it.
        const CellPos whole = scg_pane(gcanvas->scg, 0)->last_whole;
        scg_make_cell_visible(gcanvas->scg, across.index >= 0 ? col : std::min(col, whole.col),
                              down.index >= 0 ? row : std::min(row, whole.row), false, true);
    }
    if (across.goes_on || down.goes_on) {
        // The first tick comes straight from qdl_canvas_handle_motion and starts the timer here.
        // Later ones are the timer's own and keep it going by their return value.
        if (!gcanvas->slide.timer)
            gcanvas->slide.timer = Timer(300, slide_tick, gcanvas);
        return G_SOURCE_CONTINUE;
    }
    qdl_canvas_slide_stop(gcanvas);
    return G_SOURCE_REMOVE;
}

bool qdl_canvas_handle_motion(QdlCanvas *gcanvas, OvCanvas *canvas, const GdkEventMotion *event, QdlSlideFlags flags,
                              QdlCanvasSlideFunc handler, void *user_data)
{
    g_return_val_if_fail(IS_QDL_CANVAS(gcanvas), false);
    g_return_val_if_fail(OV_IS_CANVAS(canvas), false);
    g_return_val_if_fail(event != nullptr, false);
    g_return_val_if_fail(handler != nullptr, false);
    int x, y;
    ov_canvas_w2c(canvas, event->x, event->y, &x, &y);
    // A drag along a header goes one way. The other way everything stays where it is.
    if (!(flags & QDL_SLIDE_HORIZONTAL))
        x = gcanvas->top_left_px.col;
    if (!(flags & QDL_SLIDE_VERTICAL))
        y = gcanvas->top_left_px.row;
    // With its flag missing a direction measures 0 for a pane without a neighbour, so it can't
    // start a scroll.
    const int beyond_x = Direction(gcanvas, true).measure(x, flags & QDL_SLIDE_HORIZONTAL);
    const int beyond_y = Direction(gcanvas, false).measure(y, flags & QDL_SLIDE_VERTICAL);
    auto &slide = gcanvas->slide;
    slide.beyond_x = beyond_x;
    slide.beyond_y = beyond_y;
    if (beyond_x == 0 && beyond_y == 0) {
        // Inside, the cell is reported directly and the handler's answer isn't needed, as there is
        // nothing to scroll to.
        if (!(flags & QDL_SLIDE_OUTSIDE_ONLY))
            handler(gcanvas, qdl_canvas_find_col(gcanvas, x, nullptr), qdl_canvas_find_row(gcanvas, y, nullptr),
                    user_data);
        qdl_canvas_slide_stop(gcanvas);
        return true;
    }
    slide.last_x = x;
    slide.last_y = y;
    slide.handler = handler;
    slide.user_data = user_data;
    // While the timer runs, a motion just leaves new distances for the next tick. Ticking here as
    // well would make the scrolling faster the more the pointer is shaken.
    if (!slide.timer)
        slide_tick(gcanvas);
    return false;
}
