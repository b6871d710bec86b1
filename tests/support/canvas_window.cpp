/*
 * Puts a canvas into a real GTK window, sends it pointer events and reads back what it paints. The
 * constructor shows the window and settles it, so a test starts with nothing waiting to be
 * painted. After a change, repaints() has to be asked before settle(), because painting uses up
 * the area that it reports. Pointer events go straight to the widget through send(), and colours
 * come from drawing the canvas anew, not from the screen.
 */
#include "support/canvas_window.h"

#include "base/text.h"

CanvasWindow::CanvasWindow(int width, int height)
{
    gtk_init(nullptr, nullptr);
    window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_decorated(GTK_WINDOW(window), FALSE);
    gtk_window_set_default_size(GTK_WINDOW(window), width, height);
    canvas = reinterpret_cast<OvCanvas *>(ov_canvas_new());
    root = ov_canvas_root(canvas);
    gtk_container_add(GTK_CONTAINER(window), GTK_WIDGET(canvas));
    ov_canvas_set_scroll_region(canvas, 0, 0, 1000, 1000);
    gtk_widget_show_all(window);
    settle();
}

CanvasWindow::~CanvasWindow()
{
    // The canvas is a child of the window and is destroyed with it.
    gtk_widget_destroy(window);
}

void CanvasWindow::settle()
{
    // A frame clock waits between two frames, so an empty queue alone doesn't mean that all is painted.
    bool painted = false;
    auto *clock = gtk_widget_get_frame_clock(window);
    const gulong handler =
        g_signal_connect_swapped(clock, "after-paint", G_CALLBACK(+[](bool *painted) { *painted = true; }), &painted);
    for (int frame = 0; frame < 2; ++frame) {
        painted = false;
        // Makes sure that a frame comes; without it the loop below could wait forever for
        // "after-paint".
        gtk_widget_queue_draw(window);
        while (!painted || gtk_events_pending())
            gtk_main_iteration();
    }
    // The handler writes to a local variable, so it must not outlive this call.
    g_signal_handler_disconnect(clock, handler);
}

std::string CanvasWindow::repaints()
{
    std::string text;
    // GDK hands over the area and clears it in the window, so a second call reports only what is
    // new. With nothing to repaint it is null.
    cairo_region_t *region = gdk_window_get_update_area(gtk_layout_get_bin_window(canvas));
    for (int i = 0; region && i < cairo_region_num_rectangles(region); ++i) {
        GdkRectangle part;
        cairo_region_get_rectangle(region, i, &part);
        text += text_printf("%s%d,%d,%d,%d", i ? " " : "", part.x, part.y, part.x + part.width, part.y + part.height);
    }
    cairo_region_destroy(region);
    return text;
}

guint32 CanvasWindow::colour(int cx, int cy)
{
    return canvas_colour(canvas, cx, cy);
}

guint32 canvas_colour(OvCanvas *canvas, int cx, int cy)
{
    int scroll_x, scroll_y;
    ov_canvas_get_scroll_offsets(canvas, &scroll_x, &scroll_y);
    cairo_surface_t *surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 1, 1);
    cairo_t *cr = cairo_create(surface);
    cairo_set_source_rgb(cr, 1, 1, 1);
    cairo_paint(cr);
    // Moves the wanted pixel to the only one of the image: scrolled by 100, canvas x 130 is 30 in
    // the widget, so all is shifted by -30.
    cairo_translate(cr, scroll_x - cx, scroll_y - cy);
    gtk_widget_draw(GTK_WIDGET(canvas), cr);
    cairo_surface_flush(surface);
    // The top byte of an RGB24 pixel is unused and may hold anything, so it is masked off.
    const guint32 colour = *reinterpret_cast<guint32 *>(cairo_image_surface_get_data(surface)) & 0xFFFFFF;
    cairo_destroy(cr);
    cairo_surface_destroy(surface);
    return colour;
}

void CanvasWindow::send(GdkEventType type, double cx, double cy, unsigned state)
{
    GdkEvent *event = gdk_event_new(type);
    // The event owns a reference to its window, which gdk_event_free releases.
    event->any.window = GDK_WINDOW(g_object_ref(gtk_layout_get_bin_window(canvas)));
    gdk_event_set_device(event, gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
    if (type == GDK_MOTION_NOTIFY) {
        int left, top;
        gdk_window_get_origin(event->any.window, &left, &top);
        event->motion.x = cx;
        event->motion.y = cy;
        event->motion.x_root = left + cx;
        event->motion.y_root = top + cy;
        event->motion.state = state;
    } else {
        event->button.x = cx;
        event->button.y = cy;
        event->button.state = state;
        event->button.button = 1;
    }
    // Handlers have run when this returns, without a turn of the main loop.
    gtk_widget_event(GTK_WIDGET(canvas), event);
    gdk_event_free(event);
}

void CanvasWindow::motion(double cx, double cy, unsigned state)
{
    send(GDK_MOTION_NOTIFY, cx, cy, state);
}
void CanvasWindow::press(double cx, double cy, unsigned state)
{
    send(GDK_BUTTON_PRESS, cx, cy, state);
}
void CanvasWindow::release(double cx, double cy, unsigned state)
{
    send(GDK_BUTTON_RELEASE, cx, cy, state);
}

std::string box_of(const OvCanvasItem *item)
{
    return text_printf("%g,%g,%g,%g", item->x1, item->y1, item->x2, item->y2);
}
