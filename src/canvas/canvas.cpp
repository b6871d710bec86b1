/*
 * Runs the canvas widget: it maps a zoomed region of the world to the pixels of a GtkLayout,
 * gathers update requests, paints the items and follows the widget from construction to
 * destruction. Scrolling, zooming and resizing end in scroll_to, which settles the area's size,
 * the scroll position and the centring offset together. An update request sets need_update and
 * arranges an idle pass, which updates the tree from the root and then looks again for the item
 * under the pointer. Painting first updates what is outdated, then lets the background signal
 * draw, then draws the tree.
 */
#include "canvas/canvas.h"

#include "canvas/access.h"
#include "canvas/events.h"
#include "canvas/geometry.h"

#include <cairo-gobject.h>

#include <algorithm>

static constexpr auto parent_class = object_parent_class<OvCanvas, GtkWidgetClass>;
// Set when the class is filled. canvas_draw emits by this id.
static guint draw_background_signal;

// The cast checks nothing. It is meant for the class's own overrides, which GTK calls with a
// canvas.
static OvCanvas *as_canvas(GtkWidget *widget)
{
    return reinterpret_cast<OvCanvas *>(widget);
}

// The reference is floating, as with other new GTK widgets: the container that takes the canvas in
// sinks it.
GtkWidget *ov_canvas_new()
{
    return GTK_WIDGET(g_object_new(ov_canvas_get_type(), nullptr));
}

// Borrowed, and null once the widget has been destroyed, even if somebody still holds a reference
// to it.
OvCanvasGroup *ov_canvas_root(OvCanvas *canvas)
{
    g_return_val_if_fail(OV_IS_CANVAS(canvas), nullptr);
    return canvas->root;
}

// From the world to pixels and back

void ov_canvas_w2c_d(const OvCanvas *canvas, double wx, double wy, double *cx, double *cy)
{
    g_return_if_fail(OV_IS_CANVAS(canvas));
    // The region's corner falls on the centring offset. With scroll_x1 = -100, a zoom of 2 and an
    // offset of 0, the world's 50 becomes pixel (50 + 100) * 2 = 300.
    if (cx)
        *cx = (wx - canvas->scroll_x1) * canvas->pixels_per_unit + canvas->centre_dx;
    if (cy)
        *cy = (wy - canvas->scroll_y1) * canvas->pixels_per_unit + canvas->centre_dy;
}

void ov_canvas_w2c(const OvCanvas *canvas, double wx, double wy, int *cx, int *cy)
{
    // The zeros are what the caller gets if ov_canvas_w2c_d refuses the canvas and writes nothing.
    double x = 0, y = 0;
    ov_canvas_w2c_d(canvas, wx, wy, &x, &y);
    if (cx)
        *cx = pixel_round(x);
    if (cy)
        *cy = pixel_round(y);
}

// Reading and writing the same variables works because the world's values are passed by value
// before the results are stored. The zoom is positive, so the corners keep their order.
void ov_canvas_w2c_rect_d(const OvCanvas *canvas, double *x1, double *y1, double *x2, double *y2)
{
    ov_canvas_w2c_d(canvas, *x1, *y1, x1, y1);
    ov_canvas_w2c_d(canvas, *x2, *y2, x2, y2);
}

// Undoes ov_canvas_w2c_d in reverse order: offset off, zoom divided out, corner added. Pixel 300
// with the corner at -100 and a zoom of 2 gives 300 / 2 - 100 = 50. The division is one reason why
// the zoom must stay above zero.
void ov_canvas_window_to_world(const OvCanvas *canvas, double winx, double winy, double *worldx, double *worldy)
{
    g_return_if_fail(OV_IS_CANVAS(canvas));
    if (worldx)
        *worldx = (winx - canvas->centre_dx) / canvas->pixels_per_unit + canvas->scroll_x1;
    if (worldy)
        *worldy = (winy - canvas->centre_dy) / canvas->pixels_per_unit + canvas->scroll_y1;
}

// Needs a realized canvas, since both windows are asked for their place. Scrolling moves the bin
// window to negative positions: with the view at 200 on the screen and x = -1000, a root position
// of 250 becomes 250 - 200 + 1000 = 1050.
void ov_canvas_screen_to_window(const OvCanvas *canvas, double rootx, double rooty, double *winx, double *winy)
{
    g_return_if_fail(OV_IS_CANVAS(canvas));
    auto *layout = GTK_LAYOUT(const_cast<OvCanvas *>(canvas));
    int left, top, x, y; // of the view: the drawing window may begin farther away than the display can count
    gdk_window_get_origin(gtk_widget_get_window(GTK_WIDGET(layout)), &left, &top);
    gdk_window_get_position(gtk_layout_get_bin_window(layout), &x, &y);
    *winx = rootx - left - x;
    *winy = rooty - top - y;
}

void ov_canvas_c2w(const OvCanvas *canvas, int cx, int cy, double *wx, double *wy)
{
    ov_canvas_window_to_world(canvas, cx, cy, wx, wy);
}

void ov_canvas_world_to_window(const OvCanvas *canvas, double worldx, double worldy, double *winx, double *winy)
{
    ov_canvas_w2c_d(canvas, worldx, worldy, winx, winy);
}

// Scrolling and zooming

void ov_canvas_get_scroll_offsets(const OvCanvas *canvas, int *cx, int *cy)
{
    g_return_if_fail(OV_IS_CANVAS(canvas));
    auto *scrollable = GTK_SCROLLABLE(const_cast<OvCanvas *>(canvas));
    // The adjustments hold doubles and may rest between pixels; the rest of the canvas reckons
    // with whole ones.
    if (cx)
        *cx = pixel_cut(gtk_adjustment_get_value(gtk_scrollable_get_hadjustment(scrollable)));
    if (cy)
        *cy = pixel_cut(gtk_adjustment_get_value(gtk_scrollable_get_vadjustment(scrollable)));
}

namespace
{
// One direction of the view.
struct ViewSpan {
    int scroll; // the first visible pixel
    int size;   // of the scrollable area
    int centre; // where the region begins in it
};
} // namespace

// Fits one direction of the region to the window. A region of 500 units at a zoom of 2 is 1000
// pixels; in a window of 300 a wanted position of 900 is cut to 700, so that the view ends with
// the region.
static ViewSpan view_span(int wanted, double region_units, double pixels_per_unit, int window_size, bool center)
{
    const int region = std::max(0, pixel_round(region_units * pixels_per_unit));
    // This condition also keeps the upper bound of the clamp from falling below the lower one.
    if (region >= window_size)
        return {std::clamp(wanted, 0, region - window_size), region, 0};
    // A small region can't be scrolled. Centred, the area grows to the window: 200 pixels in 300
    // begin at pixel 50. Otherwise the area is as small as the region.
    return center ? ViewSpan{0, window_size, (window_size - region) / 2} : ViewSpan{0, region, 0};
}

// The one place that changes the layout's size, the adjustments' values and the centring offset.
// It reads the region, the zoom and the window size as they are now, so callers must store new
// values before they call it.
static void scroll_to(OvCanvas *canvas, int cx, int cy)
{
    const int width = gtk_widget_get_allocated_width(GTK_WIDGET(canvas));
    const int height = gtk_widget_get_allocated_height(GTK_WIDGET(canvas));
    const ViewSpan across = view_span(cx, canvas->scroll_x2 - canvas->scroll_x1, canvas->pixels_per_unit, width,
                                      canvas->center_scroll_region);
    const ViewSpan down = view_span(cy, canvas->scroll_y2 - canvas->scroll_y1, canvas->pixels_per_unit, height,
                                    canvas->center_scroll_region);

    // The offset is part of each item's place in canvas pixels, so a new one moves the whole tree
    // and outdates what is on the screen.
    if (across.centre != canvas->centre_dx || down.centre != canvas->centre_dy) {
        canvas->centre_dx = across.centre;
        canvas->centre_dy = down.centre;
        ov_canvas_item_request_deep_update(canvas->root);
        gtk_widget_queue_draw(GTK_WIDGET(canvas));
    }

    // The size comes first: a position beyond the old one would be cut. It also sets the page steps its own way.
    guint old_width, old_height;
    gtk_layout_get_size(canvas, &old_width, &old_height);
    if (int(old_width) != across.size || int(old_height) != down.size)
        gtk_layout_set_size(canvas, across.size, down.size);
    GtkAdjustment *const horizontal = gtk_scrollable_get_hadjustment(GTK_SCROLLABLE(canvas));
    GtkAdjustment *const vertical = gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(canvas));
    // Half a window for each page step. This must follow the change of size, which would overwrite
    // it.
    gtk_adjustment_set_page_increment(horizontal, width / 2);
    gtk_adjustment_set_page_increment(vertical, height / 2);
    // Compared in whole pixels, so an adjustment that already rests within the wanted pixel keeps
    // its fraction and tells its listeners nothing.
    if (pixel_cut(gtk_adjustment_get_value(horizontal)) != across.scroll)
        gtk_adjustment_set_value(horizontal, across.scroll);
    if (pixel_cut(gtk_adjustment_get_value(vertical)) != down.scroll)
        gtk_adjustment_set_value(vertical, down.scroll);
}

// For when something other than the position has changed: the same offsets are fitted again to the
// new region, window or centring.
static void scroll_to_current(OvCanvas *canvas)
{
    int cx, cy;
    ov_canvas_get_scroll_offsets(canvas, &cx, &cy);
    scroll_to(canvas, cx, cy);
}

void ov_canvas_scroll_to(OvCanvas *canvas, int cx, int cy)
{
    g_return_if_fail(OV_IS_CANVAS(canvas));
    scroll_to(canvas, cx, cy);
}

void ov_canvas_set_center_scroll_region(OvCanvas *canvas, bool center)
{
    g_return_if_fail(OV_IS_CANVAS(canvas));
    canvas->center_scroll_region = center;
    scroll_to_current(canvas);
}

void ov_canvas_set_scroll_region(OvCanvas *canvas, double x1, double y1, double x2, double y2)
{
    g_return_if_fail(OV_IS_CANVAS(canvas));
    // Setting the same region again would otherwise cost a deep update of the whole tree.
    if (canvas->scroll_x1 == x1 && canvas->scroll_y1 == y1 && canvas->scroll_x2 == x2 && canvas->scroll_y2 == y2)
        return;
    int cx, cy;
    double corner_x, corner_y;
    // The corner of the view must be found before the region changes, because the conversion uses
    // the old region.
    ov_canvas_get_scroll_offsets(canvas, &cx, &cy);
    ov_canvas_c2w(canvas, cx + canvas->centre_dx, cy + canvas->centre_dy, &corner_x, &corner_y);
    canvas->scroll_x1 = x1;
    canvas->scroll_y1 = y1;
    canvas->scroll_x2 = x2;
    canvas->scroll_y2 = y2;
    // The same point of the world in the new region. At a zoom of 2 with no centring, offset 100
    // from a left edge of 0 is the world's 50; if the edge moves to -20, the offset becomes (50 +
    // 20) * 2 = 140.
    ov_canvas_w2c(canvas, corner_x, corner_y, &cx, &cy);
    scroll_to(canvas, cx, cy);
    // The items' pixels depend on the region's corner, so another item may now lie below a pointer
    // that never moved.
    canvas->repick_needed = true;
    ov_canvas_item_request_deep_update(canvas->root);
}

void ov_canvas_get_scroll_region(const OvCanvas *canvas, double *x1, double *y1, double *x2, double *y2)
{
    g_return_if_fail(OV_IS_CANVAS(canvas));
    if (x1)
        *x1 = canvas->scroll_x1;
    if (y1)
        *y1 = canvas->scroll_y1;
    if (x2)
        *x2 = canvas->scroll_x2;
    if (y2)
        *y2 = canvas->scroll_y2;
}

void ov_canvas_set_pixels_per_unit(OvCanvas *canvas, double n)
{
    g_return_if_fail(OV_IS_CANVAS(canvas));
    // Conversions back to the world divide by the zoom. The test also turns away negative numbers
    // and NaN.
    g_return_if_fail(n > OV_CANVAS_EPSILON);
    const int half_width = gtk_widget_get_allocated_width(GTK_WIDGET(canvas)) / 2;
    const int half_height = gtk_widget_get_allocated_height(GTK_WIDGET(canvas)) / 2;
    const double left = gtk_adjustment_get_value(gtk_scrollable_get_hadjustment(GTK_SCROLLABLE(canvas)));
    const double top = gtk_adjustment_get_value(gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(canvas)));
    const double middle_x = (left + half_width) / canvas->pixels_per_unit + canvas->centre_dx;
    const double middle_y = (top + half_height) / canvas->pixels_per_unit + canvas->centre_dy;

    // Stored before scroll_to, which takes the region's size in pixels from it.
    canvas->pixels_per_unit = n;
    ov_canvas_item_request_deep_update(canvas->root);
    scroll_to(canvas, pixel_cut(middle_x * n - half_width + 0.5), pixel_cut(middle_y * n - half_height + 0.5));
    gtk_widget_queue_draw(GTK_WIDGET(canvas));
    canvas->repick_needed = true;
}

// Updates

// Brings the items up to date. False when that is already going on.
static bool update_items(OvCanvas *canvas)
{
    // Makes the call cheap for the frame clock and for painting, which call it whether or not
    // something is due.
    if (!canvas->need_update)
        return true;
    // need_update stays set while the tree is walked. A nested call therefore gets as far as this
    // check and fails, rather than reporting items as up to date that aren't yet.
    g_return_val_if_fail(!canvas->doing_update, false);
    canvas->doing_update = true;
    ov_canvas_item_invoke_update(canvas->root, 0, 0, OvCanvasUpdateFlags(0));
    canvas->doing_update = false;
    canvas->need_update = false;
    return true;
}

// Then the pointer may be over another item, and what that item does about it may call for another round.
static void run_update_pass(OvCanvas *canvas)
{
    // Handlers of items run in this pass and may drop the last outside reference to the canvas.
    // The members are still read after them.
    const auto kept = Ref<OvCanvas>::share(canvas);
    do {
        if (!update_items(canvas))
            return;
        // The flag is cleared before the pick, so that a handler that moves items can set it again
        // and get another pick. The root is tested each time because a handler may also destroy
        // the canvas.
        while (canvas->repick_needed && canvas->root) {
            canvas->repick_needed = false;
            ov_canvas_pick_current_item(canvas, canvas->last_pick_event.get());
        }
    } while (canvas->need_update && canvas->root);
}

// However many requests come, one idle call is pending at most. need_update is set in any case, so
// a frame that comes earlier can do the updating.
static void schedule_update(OvCanvas *canvas)
{
    canvas->need_update = true;
    if (!canvas->update_pass)
        canvas->update_pass = Timer::idle(
            [](void *data) -> gboolean {
                auto *canvas = static_cast<OvCanvas *>(data);
                // Emptied before the pass runs: a request made during the pass then finds no timer
                // and can arrange a new one.
                canvas->update_pass = {};
                run_update_pass(canvas);
                return G_SOURCE_REMOVE;
            },
            canvas);
}

void ov_canvas_update_now(OvCanvas *canvas)
{
    g_return_if_fail(OV_IS_CANVAS(canvas));
    if (canvas->need_update)
        run_update_pass(canvas);
}

// Painting

void ov_canvas_request_redraw(OvCanvas *canvas, int x1, int y1, int x2, int y2)
{
    g_return_if_fail(OV_IS_CANVAS(canvas));
    if (!gtk_widget_is_drawable(GTK_WIDGET(canvas)))
        return;
    int left, top;
    ov_canvas_get_scroll_offsets(canvas, &left, &top);
    // Cut to what the view shows. With the view at 500 and 300 wide, a request for 400 to 600
    // leaves 500 to 600; one for 100 to 200 leaves nothing and ends below.
    x1 = std::max(x1, left);
    y1 = std::max(y1, top);
    x2 = std::min(x2, left + gtk_widget_get_allocated_width(GTK_WIDGET(canvas)));
    y2 = std::min(y2, top + gtk_widget_get_allocated_height(GTK_WIDGET(canvas)));
    if (x1 >= x2 || y1 >= y2)
        return;
    // The ends are exclusive, so the differences are the sizes. The bin window's coordinates are
    // the canvas pixels and need no conversion.
    const GdkRectangle visible = {x1, y1, x2 - x1, y2 - y1};
    gdk_window_invalidate_rect(gtk_layout_get_bin_window(canvas), &visible, FALSE);
}

static void draw_background(OvCanvas *canvas, cairo_t *cr, int, int, int, int)
{
    // The whole view, clipped by `cr`: a picture in the style must not start anew at each repaint.
    int left, top;
    ov_canvas_get_scroll_offsets(canvas, &left, &top);
    gtk_render_background(gtk_widget_get_style_context(GTK_WIDGET(canvas)), cr, left, top,
                          gtk_widget_get_allocated_width(GTK_WIDGET(canvas)),
                          gtk_widget_get_allocated_height(GTK_WIDGET(canvas)));
}

// What a context is clipped to, in whole pixels of its user space.
static cairo_region_t *clip_region(cairo_t *cr)
{
    // The caller owns the result. It is empty when nothing is to be painted.
    cairo_region_t *region = cairo_region_create();
    Owned<cairo_rectangle_list_t, cairo_rectangle_list_destroy> clip(cairo_copy_clip_rectangle_list(cr));
    for (int i = 0; i < clip->num_rectangles; ++i) {
        // Rounded outwards, so that pixels touched only in part are included: x = 10.2 with a
        // width of 5.5 reaches 15.7 and becomes 10 to 16, a width of 6.
        const cairo_rectangle_t &part = clip->rectangles[i];
        const int x1 = pixel_cut(std::floor(part.x)), y1 = pixel_cut(std::floor(part.y));
        const GdkRectangle whole = {x1, y1, pixel_cut(std::ceil(part.x + part.width)) - x1,
                                    pixel_cut(std::ceil(part.y + part.height)) - y1};
        cairo_region_union_rectangle(region, &whole);
    }
    GdkRectangle extents;
    // Cairo reports an error for a clip that can't be told as rectangles, such as a rotated or
    // curved one. The box around it then takes its place, which may paint too much but never too
    // little.
    const bool no_rectangles = clip->status != CAIRO_STATUS_SUCCESS;
    if (no_rectangles && gdk_cairo_get_clip_rectangle(cr, &extents))
        cairo_region_union_rectangle(region, &extents);
    return region;
}

static gboolean canvas_draw(GtkWidget *widget, cairo_t *cr)
{
    OvCanvas *canvas = as_canvas(widget);
    GdkWindow *window = gtk_layout_get_bin_window(canvas);
    // GTK may call this for one window of the widget at a time. Items are painted only in the turn
    // of the bin window.
    if (!gtk_widget_is_drawable(widget) || !gtk_cairo_should_draw_window(cr, window))
        return FALSE;
    // Only the update, not the whole pass: the pick would run item handlers in the middle of
    // painting. A pending idle call stays in place and does the pick.
    update_items(canvas); // boxes may have been outdated since the frame began, by a new size

    cairo_save(cr);
    // From here on the context counts in canvas pixels, as the region, the signal and the items
    // expect.
    gtk_cairo_transform_to_window(cr, widget, window);
    Owned<cairo_region_t, cairo_region_destroy> region(clip_region(cr));
    if (!cairo_region_is_empty(region.get())) {
        GdkRectangle area;
        cairo_region_get_extents(region.get(), &area);
        // A handler may change the clip, the colour or the transformation; the items must not
        // inherit that.
        cairo_save(cr);
        g_signal_emit(canvas, draw_background_signal, 0, cr, area.x, area.y, area.width, area.height);
        cairo_restore(cr);
        if (canvas->root->item_state & OV_CANVAS_ITEM_MAPPED)
            object_class<OvCanvasItemClass>(canvas->root)->draw(canvas->root, cr, region.get());
    }
    cairo_restore(cr);
    return FALSE; // the widgets were drawn by their items
}

// The life of the widget

// What must not outlast the windows.
static void drop_transient_state(OvCanvas *canvas)
{
    // Ends the grab while the canvas still has the item on record.
    if (canvas->grab_item)
        ov_canvas_item_ungrab(canvas->grab_item, GDK_CURRENT_TIME);
    // Only the idle call is dropped. need_update stays as it is, so after the next mapping the
    // frame clock's handler does the work that was due.
    canvas->update_pass = {};
    canvas->frames = {};
}

static void canvas_constructed(GObject *object)
{
    G_OBJECT_CLASS(parent_class())->constructed(object);
    auto *canvas = reinterpret_cast<OvCanvas *>(object);
    gtk_widget_set_can_focus(GTK_WIDGET(canvas), TRUE);
    // A resize would otherwise repaint the whole canvas. scroll_to asks for that itself when the
    // centring moves the contents.
    gtk_widget_set_redraw_on_allocate(GTK_WIDGET(canvas), FALSE);
    guint width, height;
    gtk_layout_get_size(canvas, &width, &height);
    canvas->scroll_x2 = width;
    canvas->scroll_y2 = height;
    // There is no pointer position yet. A leave event makes the first pick find no item, and
    // spares the later code a test for null.
    canvas->last_pick_event.reset(gdk_event_new(GDK_LEAVE_NOTIFY));

    // Sinking the floating reference makes the canvas the owner. The root has no group above it
    // from which to learn its canvas, so it is set here.
    canvas->root = static_cast<OvCanvasGroup *>(g_object_ref_sink(g_object_new(ov_canvas_group_get_type(), nullptr)));
    canvas->root->canvas = canvas;
    // g_error ends the program: the other methods count on a root for as long as the widget lives.
    const auto destroyed = +[](OvCanvasItem *root, OvCanvas *canvas) {
        g_error("Eeeek, root item %p of canvas %p was destroyed!", static_cast<void *>(root),
                static_cast<void *>(canvas));
    };
    canvas->root_guard = Connection(canvas->root, "destroy", G_CALLBACK(destroyed), canvas);
}

static void canvas_destroy(GtkWidget *widget)
{
    OvCanvas *canvas = as_canvas(widget);
    // GTK may run destroy more than once. Later runs find no root and only chain up.
    if (canvas->root) {
        // The guard goes first, or destroying the root here would set it off.
        canvas->root_guard = {};
        ov_canvas_item_destroy(canvas->root);
        g_object_unref(std::exchange(canvas->root, nullptr));
        drop_transient_state(canvas);
    }
    parent_class()->destroy(widget);
}

static void canvas_realize(GtkWidget *widget)
{
    // The bin window exists only after the layout has been realized; its event mask and the items'
    // own realizing need it.
    parent_class()->realize(widget);
    OvCanvas *canvas = as_canvas(widget);
    GdkWindow *window = gtk_layout_get_bin_window(canvas);
    const int wanted = GDK_EXPOSURE_MASK | GDK_POINTER_MOTION_MASK | GDK_BUTTON_PRESS_MASK | GDK_BUTTON_RELEASE_MASK |
                       GDK_KEY_PRESS_MASK | GDK_KEY_RELEASE_MASK | GDK_ENTER_NOTIFY_MASK | GDK_LEAVE_NOTIFY_MASK |
                       GDK_FOCUS_CHANGE_MASK;
    gdk_window_set_events(window, GdkEventMask(gdk_window_get_events(window) | wanted));
    object_class<OvCanvasItemClass>(canvas->root)->realize(canvas->root);
}

static void canvas_unrealize(GtkWidget *widget)
{
    OvCanvas *canvas = as_canvas(widget);
    // The items let go of their resources before the parent's method, which destroys the windows.
    drop_transient_state(canvas);
    if (canvas->root)
        object_class<OvCanvasItemClass>(canvas->root)->unrealize(canvas->root);
    parent_class()->unrealize(widget);
}

static void canvas_map(GtkWidget *widget)
{
    // Not as the layout does it: that maps its children also where a hidden item holds them back.
    OvCanvas *canvas = as_canvas(widget);
    static_cast<GtkWidgetClass *>(g_type_class_peek(GTK_TYPE_CONTAINER))->map(widget);
    gdk_window_show(gtk_layout_get_bin_window(canvas));
    OvCanvasGroup *root = canvas->root;
    // Visible but not yet mapped: a hidden root stays unmapped, and a mapped one isn't mapped
    // twice.
    if ((root->item_state & (OV_CANVAS_ITEM_VISIBLE | OV_CANVAS_ITEM_MAPPED)) == OV_CANVAS_ITEM_VISIBLE)
        object_class<OvCanvasItemClass>(root)->map(root);

    // A frame may come before the idle handler. Updating first gets what the items want repainted into the same frame.
    canvas->frames = Connection(gtk_widget_get_frame_clock(widget), "before-paint", G_CALLBACK(update_items), canvas,
                                G_CONNECT_SWAPPED);
}

static void canvas_unmap(GtkWidget *widget)
{
    OvCanvas *canvas = as_canvas(widget);
    drop_transient_state(canvas);
    if (canvas->root && (canvas->root->item_state & OV_CANVAS_ITEM_MAPPED))
        object_class<OvCanvasItemClass>(canvas->root)->unmap(canvas->root);
    parent_class()->unmap(widget);
}

// Below this a widget can't lay out its parts: what is too much isn't drawn.
static int least_width(GtkWidget *widget)
{
    int least = 16;
    // The class's method is called directly because gtk_widget_get_preferred_width would count the
    // size request in, and here the widget's bare minimum is wanted.
    if (GTK_IS_CHECK_BUTTON(widget) || GTK_IS_SPIN_BUTTON(widget)) // parts in a row that GTK never makes shorter
        GTK_WIDGET_GET_CLASS(widget)->get_preferred_width(widget, &least, nullptr);
    return least;
}

// A widget may ask for more than its item gives it.
static void keep_size(GtkWidget *widget, void *)
{
    int width, height;
    gtk_widget_get_size_request(widget, &width, &height);
    GtkAllocation place;
    gtk_widget_get_allocation(widget, &place);
    // Only ever shrinks, and leaves the position alone. A place 200 wide with a request of 120
    // becomes 120; a request of 8 becomes 16 for a plain widget; an unset request reads as -1 and
    // gives way to the least width too.
    GtkAllocation given = {place.x, place.y, std::min(place.width, std::max(width, least_width(widget))),
                           std::min(place.height, std::max(height, 16))};
    if (gtk_widget_get_child_visible(widget) && !gdk_rectangle_equal(&given, &place))
        gtk_widget_size_allocate(widget, &given);
}

static void canvas_size_allocate(GtkWidget *widget, GtkAllocation *allocation)
{
    parent_class()->size_allocate(widget, allocation);
    // After the parent's method, because that is what gives the children the places to be trimmed.
    gtk_container_foreach(GTK_CONTAINER(widget), keep_size, nullptr);
    // A new window size changes how far the view can scroll and where a small region is centred.
    if (as_canvas(widget)->root)
        scroll_to_current(as_canvas(widget));
}

// Colours

bool ov_canvas_get_color(OvCanvas *canvas, const char *spec, GdkColor *color)
{
    g_return_val_if_fail(OV_IS_CANVAS(canvas), false);
    g_return_val_if_fail(color != nullptr, false);
    GdkColor parsed = {};
    if (spec && !gdk_color_parse(spec, &parsed))
        return false;
    // GdkColor has 16 bits for each channel, of which the upper 8 are kept. "#ff8000" is packed as
    // 0xff800000, and the pixel becomes 0xff8000.
    parsed.pixel = ov_canvas_get_color_pixel(canvas, guint32(parsed.red >> 8) << 24 | guint32(parsed.green >> 8) << 16 |
                                                         guint32(parsed.blue >> 8) << 8);
    *color = parsed;
    return spec;
}

guint32 ov_canvas_get_color_pixel(OvCanvas *canvas, guint32 rgba)
{
    g_return_val_if_fail(OV_IS_CANVAS(canvas), 0);
    return rgba >> 8;
}

static void canvas_class_fill(OvCanvasClass *klass)
{
    G_OBJECT_CLASS(klass)->constructed = canvas_constructed;
    auto *widget_class = GTK_WIDGET_CLASS(klass);
    widget_class->destroy = canvas_destroy;
    widget_class->realize = canvas_realize;
    widget_class->unrealize = canvas_unrealize;
    widget_class->map = canvas_map;
    widget_class->unmap = canvas_unmap;
    widget_class->size_allocate = canvas_size_allocate;
    widget_class->draw = canvas_draw;
    ov_canvas_class_fill_events(widget_class);
    gtk_widget_class_set_accessible_type(widget_class, canvas_accessible_get_type());
    klass->draw_background = draw_background;
    // A default that a derived class can replace to schedule its updates in another way.
    klass->request_update = schedule_update;
    // With G_SIGNAL_RUN_LAST the class's own painting comes after handlers connected the ordinary
    // way. What is to stay visible above the background has to be connected with
    // g_signal_connect_after.
    draw_background_signal =
        g_signal_new("draw_background", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST,
                     G_STRUCT_OFFSET(OvCanvasClass, draw_background), nullptr, nullptr, nullptr, G_TYPE_NONE, 5,
                     CAIRO_GOBJECT_TYPE_CONTEXT, G_TYPE_INT, G_TYPE_INT, G_TYPE_INT, G_TYPE_INT);
}

GType ov_canvas_get_type()
{
    // Registered at the first call; later calls return the stored type.
    static const GType type =
        object_class_register<OvCanvas, OvCanvasFields, OvCanvasClass>("OvCanvas", GTK_TYPE_LAYOUT, canvas_class_fill);
    return type;
}
