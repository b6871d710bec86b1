/*
 * Builds a popup with a framed label in it, and places popups beside the pointer on the monitor
 * where the pointer is. Callers hold the label, not the window: destroying and positioning climb
 * from it to the toplevel. The size is asked for at each placement, so a text has to be set before
 * the tip is positioned.
 */
#include "widgets/tooltip.h"

#include "widgets/compact.h"
#include "widgets/pop_up.h"

GtkWidget *quadrel_create_tooltip()
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_POPUP);
    gtk_window_set_type_hint(GTK_WINDOW(window), GDK_WINDOW_TYPE_HINT_TOOLTIP);
    gtk_window_set_resizable(GTK_WINDOW(window), false); // as large as the text, also when that becomes shorter
    GtkWidget *frame = gtk_frame_new(nullptr);
    gtk_frame_set_shadow_type(GTK_FRAME(frame), GTK_SHADOW_OUT);
    GtkWidget *tip = gtk_label_new("");
    gtk_container_add(GTK_CONTAINER(window), frame);
    gtk_container_add(GTK_CONTAINER(frame), tip);
    gtk_widget_set_margin_start(tip, 6);
    gtk_widget_set_margin_end(tip, 6);
    for (GtkWidget *widget : {window, frame, tip})
        widget_add_css(widget, "* { background: #ffffe0; color: black; }");
    // Starts at the frame, so the window itself stays hidden until the caller has placed it.
    gtk_widget_show_all(frame);
    return tip;
}

void quadrel_destroy_tooltip(GtkWidget *tip)
{
    gtk_widget_destroy(gtk_widget_get_toplevel(tip));
}

namespace
{

struct PointerPlace {
    int x, y;
    GdkRectangle monitor;
};

} // namespace

static PointerPlace pointer_place(GtkWidget *widget)
{
    PointerPlace at;
    GdkDisplay *display = gtk_widget_get_display(widget);
    gdk_device_get_position(gdk_seat_get_pointer(gdk_display_get_default_seat(display)), nullptr, &at.x, &at.y);
    gdk_monitor_get_geometry(gdk_display_get_monitor_at_point(display, at.x, at.y), &at.monitor);
    return at;
}

void quadrel_position_tooltip(GtkWidget *tip, bool horizontal)
{
    // With the pointer at (500, 300), a tip of 80 by 20 gets its corner at (460, 260) when
    // horizontal, otherwise at (400, 290).
    GtkWidget *window = gtk_widget_get_toplevel(tip);
    GtkRequisition size;
    gtk_widget_get_preferred_size(window, &size, nullptr);
    const PointerPlace at = pointer_place(tip);
    if (horizontal)
        move_within(at.monitor, window, at.x - size.width / 2, at.y - size.height - 20);
    else
        move_within(at.monitor, window, at.x - size.width - 20, at.y - size.height / 2);
}

void position_below_pointer(GtkWidget *window)
{
    constexpr int GAP = 10;
    GtkRequisition size;
    gtk_widget_get_preferred_size(window, nullptr, &size);
    const PointerPlace at = pointer_place(window);
    // On a monitor from 0 to 1000, a window 200 high still fits below a pointer at 790; at 791 it
    // goes above, to 581.
    const bool fits = at.y + GAP + size.height <= at.monitor.y + at.monitor.height;
    move_within(at.monitor, window, at.x + GAP, fits ? at.y + GAP : at.y - GAP - size.height);
}
