/*
 * Handles the input and the placing of windows that drop down from a widget. A caller grabs when
 * the window is shown, puts the events it gets to the tests here, and ungrabs when it closes.
 * Places are in root coordinates throughout, so presses, windows and monitors can be compared
 * directly.
 */
#include "widgets/pop_up.h"

#include <algorithm>
#include <utility>

static GdkSeat *seat_of(GtkWidget *widget)
{
    return gdk_display_get_default_seat(gtk_widget_get_display(widget));
}

bool pop_up_grab(GtkWidget *window)
{
    // Directs this program's events to the window, while the seat grab brings in those from
    // elsewhere. This first grab stays when the second fails, so `pop_up_ungrab` is needed even
    // after false.
    gtk_grab_add(window);
    return gdk_seat_grab(seat_of(window), gtk_widget_get_window(window), GDK_SEAT_CAPABILITY_ALL, true, nullptr,
                         nullptr, nullptr, nullptr) == GDK_GRAB_SUCCESS;
}

void pop_up_ungrab(GtkWidget *window)
{
    gtk_grab_remove(window);
    gdk_seat_ungrab(seat_of(window));
}

bool pop_up_pressed_outside(GtkWidget *window, const GdkEvent *event)
{
    if (event->type != GDK_BUTTON_PRESS && event->type != GDK_TOUCH_BEGIN)
        return false;
    int x, y;
    gdk_window_get_origin(gtk_widget_get_window(window), &x, &y);
    double press_x, press_y;
    gdk_event_get_root_coords(event, &press_x, &press_y);
    // The left and top edges belong to the window, the right and bottom ones don't: at x 100 and
    // 50 wide, it reaches from 100 to just below 150.
    return press_x < x || press_y < y || press_x >= x + gtk_widget_get_allocated_width(window) ||
           press_y >= y + gtk_widget_get_allocated_height(window);
}

bool pop_up_release_chooses(GtkWidget *widget, std::optional<GdkPoint> *opening_press, const GdkEventButton *release)
{
    const auto opening = std::exchange(*opening_press, std::nullopt);
    // Without a remembered press the release chooses; otherwise the pointer must have moved
    // farther than the threshold for a drag.
    return !opening ||
           gtk_drag_check_threshold(widget, opening->x, opening->y, int(release->x_root), int(release->y_root));
}

bool pop_up_key_chooses(const GdkEventKey *event)
{
    return event->keyval == GDK_KEY_Return || event->keyval == GDK_KEY_KP_Enter || event->keyval == GDK_KEY_space;
}

static GdkMonitor *monitor_at(GtkWidget *widget)
{
    GdkDisplay *display = gtk_widget_get_display(widget);
    GdkWindow *window = gtk_widget_get_window(widget);
    return window ? gdk_display_get_monitor_at_window(display, window) : gdk_display_get_monitor(display, 0);
}

GdkRectangle monitor_of(GtkWidget *widget)
{
    GdkRectangle monitor;
    gdk_monitor_get_geometry(monitor_at(widget), &monitor);
    return monitor;
}

GdkRectangle work_area_of(GtkWidget *widget)
{
    GdkRectangle area;
    gdk_monitor_get_workarea(monitor_at(widget), &area);
    return area;
}

void move_within(const GdkRectangle &monitor, GtkWidget *window, int x, int y)
{
    GtkRequisition size;
    // The natural size is asked for because a window that hasn't been shown has no allocation yet.
    gtk_widget_get_preferred_size(window, nullptr, &size);
    const auto fit = [](int at, int length, int start, int room) {
        // On a monitor from 0 to 1000, a window 300 long that is wanted at 900 goes to 700. One
        // 1200 long gets -200 from the inner bound, and the outer one puts it at 0, so that its
        // beginning is visible.
        return std::max(std::min(at, start + room - length), start);
    };
    gtk_window_move(GTK_WINDOW(window), fit(x, size.width, monitor.x, monitor.width),
                    fit(y, size.height, monitor.y, monitor.height));
}
