/*
 * Both ends of the system tray protocol on screen 0, where the tray is whoever owns the selection
 * _NET_SYSTEM_TRAY_S0. A plug asks the present tray to take it in, or waits on the root window
 * until one announces itself. The other end claims the selection for a window and prints the
 * requests that arrive.
 */
#include "panel/tvl/tray.h"

#include "panel/tvl/windows.h"

#include <gtk/gtkx.h>

static constexpr long request_dock = 0;

static Window tray_owner()
{
    return XGetSelectionOwner(gdk_x11_get_default_xdisplay(), tvl_atom("_NET_SYSTEM_TRAY_S0"));
}

static bool dock(GtkWidget *plug)
{
    const Window tray = tray_owner();
    if (tray == None)
        return false;
    XEvent event = {};
    event.xclient.type = ClientMessage;
    event.xclient.message_type = tvl_atom("_NET_SYSTEM_TRAY_OPCODE");
    event.xclient.window = tray;
    event.xclient.format = 32;
    event.xclient.data.l[0] = CurrentTime;
    event.xclient.data.l[1] = request_dock;
    event.xclient.data.l[2] = gtk_plug_get_id(GTK_PLUG(plug));
    // The tray may vanish between the query and the message; untrapped, the X error would end the
    // program.
    gdk_x11_display_error_trap_push(gdk_display_get_default());
    XSendEvent(gdk_x11_get_default_xdisplay(), tray, False, NoEventMask, &event);
    gdk_x11_display_error_trap_pop_ignored(gdk_display_get_default());
    // Says that the request was sent, not that the tray has acted on it.
    return true;
}

// A new tray announces itself on the root window.
static GdkFilterReturn wait_for_tray(GdkXEvent *xevent, GdkEvent *, void *plug)
{
    const auto *event = static_cast<const XEvent *>(xevent);
    // The second value of a MANAGER message names the selection that got an owner. The filter
    // stays until a request could be sent.
    if (event->type == ClientMessage && event->xclient.message_type == tvl_atom("MANAGER") &&
        Atom(event->xclient.data.l[1]) == tvl_atom("_NET_SYSTEM_TRAY_S0") && dock(GTK_WIDGET(plug)))
        gdk_window_remove_filter(gdk_get_default_root_window(), wait_for_tray, plug);
    return GDK_FILTER_CONTINUE;
}

void tvl_system_tray_dock(GtkWidget *plug)
{
    GdkWindow *root = gdk_get_default_root_window();
    // The announcement reaches those who listen for structure events on the root window. The
    // events already chosen are kept, and listening starts before the first attempt so that a tray
    // arriving in between isn't missed.
    gdk_window_set_events(root, GdkEventMask(gdk_window_get_events(root) | GDK_STRUCTURE_MASK));
    if (!dock(plug))
        gdk_window_add_filter(root, wait_for_tray, plug);
}

static GdkFilterReturn report_request(GdkXEvent *xevent, GdkEvent *, void *)
{
    const auto *event = static_cast<const XEvent *>(xevent);
    if (event->type == ClientMessage && event->xclient.message_type == tvl_atom("_NET_SYSTEM_TRAY_OPCODE") &&
        event->xclient.data.l[1] == request_dock)
        g_printerr("window %x requests dock\n", unsigned(event->xclient.window));
    return GDK_FILTER_CONTINUE;
}

void tvl_system_tray_own(GtkWidget *window)
{
    // A tray that is already running keeps its place.
    if (tray_owner() != None)
        return;
    // The window has to be realized by now, as it has no X window before that.
    GdkWindow *owner = gtk_widget_get_window(window);
    XSetSelectionOwner(gdk_x11_get_default_xdisplay(), tvl_atom("_NET_SYSTEM_TRAY_S0"), GDK_WINDOW_XID(owner),
                       CurrentTime);
    gdk_window_add_filter(nullptr, report_request, nullptr); // a request may name the window that wants to dock
}
