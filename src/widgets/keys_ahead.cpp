#include "widgets/keys_ahead.h"

#include "base/own.h"
#include "widgets/waiting_events.h"

#include <gdk/gdkx.h>

static bool is_key(const GdkEvent *event)
{
    return event->type == GDK_KEY_PRESS || event->type == GDK_KEY_RELEASE;
}

// ---- Keys that are typed while a dialog goes

static void focus(GtkWindow *window)
{
    GdkWindow *to = gtk_widget_get_window(GTK_WIDGET(window));
    GdkDisplay *display = gdk_window_get_display(to);
    gdk_x11_display_error_trap_push(display); // it may be minimised
    XSetInputFocus(GDK_DISPLAY_XDISPLAY(display), GDK_WINDOW_XID(to), RevertToParent,
                   gdk_x11_display_get_user_time(display));
    gdk_x11_display_error_trap_pop_ignored(display);
}

// What was typed while `left` did what it was asked for has reached it still.
static void hand_on_keys(GdkWindow *left, GtkWindow *window)
{
    GdkDisplay *display = gdk_window_get_display(left);
    gdk_display_sync(display); // it is hidden now, and gets no more
    const std::vector<OwnedEvent> waiting = take_waiting_events(display);
    for (const OwnedEvent &event : waiting)
        if (is_key(event.get()) && event->key.window == left)
            event_set_window(event.get(), gtk_widget_get_window(GTK_WIDGET(window)));
    put_events_first(display, waiting);
}

// They all belong to the window behind it. That has the keyboard before the dialog is gone: until the window manager has
// chosen a window, keys would reach none.
static void leave(GtkWidget *dialog)
{
    GtkWindow *parent = gtk_window_get_transient_for(GTK_WINDOW(dialog));
    const bool goes_back =
        parent && gtk_widget_get_mapped(GTK_WIDGET(parent)) && gtk_window_has_toplevel_focus(GTK_WINDOW(dialog));
    if (goes_back)
        focus(parent);
    g_object_set_data(G_OBJECT(dialog), "keys-ahead", nullptr);
    g_signal_chain_from_overridden_handler(dialog);
    if (goes_back)
        hand_on_keys(gtk_widget_get_window(dialog), parent);
}

// ---- Keys that come before a window has the keyboard

namespace
{
// What is typed behind a window that opens. Belongs to it.
struct KeysAhead {
    GtkWindow *window;
    gint64 since;                 // on the clock of this program
    std::vector<OwnedEvent> kept; // until it is on the screen
    Connection typed, activated;

    ~KeysAhead()
    {
        typed.disconnect();
        if (!kept.empty()) // it never came: they go where they were typed
            put_events_first(gdk_window_get_display(kept.front()->any.window), kept);
    }
};
} // namespace

static void hand_key(GtkWindow *window, const GdkEvent *event)
{
    const OwnedEvent key(gdk_event_copy(event));
    event_set_window(key.get(), gtk_widget_get_window(GTK_WIDGET(window)));
    gtk_widget_event(GTK_WIDGET(window), key.get());
}

static gboolean typed_behind(GtkWidget *, GdkEvent *event, KeysAhead *ahead)
{
    // A window manager that hasn't given it the keyboard by then won't do so.
    constexpr gint64 latest = 5 * G_USEC_PER_SEC;
    if (!is_key(event))
        return false;
    if (g_get_monotonic_time() > ahead->since + latest) {
        ahead->typed.disconnect();
        return false;
    }
    if (gtk_widget_get_mapped(GTK_WIDGET(ahead->window)))
        hand_key(ahead->window, event);
    else
        ahead->kept.emplace_back(gdk_event_copy(event));
    return true;
}

static void take_keys_from(GtkWindow *window, GtkWindow *behind)
{
    static constexpr auto activated = +[](GtkWindow *, GParamSpec *, KeysAhead *ahead) { ahead->typed.disconnect(); };
    auto *ahead = new KeysAhead{window, g_get_monotonic_time(), {}, {}, {}};
    ahead->typed = Connection(behind, "event", G_CALLBACK(typed_behind), ahead);
    ahead->activated = Connection(window, "notify::is-active", G_CALLBACK(activated), ahead);
    g_object_set_data_full(G_OBJECT(window), "keys-ahead", ahead,
                           [](gpointer ahead) { delete static_cast<KeysAhead *>(ahead); });
}

static GtkWindow *active_window()
{
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    for (const GList *link = windows.get(); link; link = link->next)
        if (gtk_window_is_active(GTK_WINDOW(link->data)))
            return GTK_WINDOW(link->data);
    return nullptr;
}

void dialog_take_keys(GtkWindow *dialog)
{
    GtkWindow *parent = gtk_window_get_transient_for(dialog);
    if (parent && active_window() && !gtk_window_is_active(dialog) && gtk_window_get_accept_focus(dialog))
        take_keys_from(dialog, parent);
}

static void take_kept_keys(GtkWindow *window)
{
    auto *ahead = static_cast<KeysAhead *>(g_object_get_data(G_OBJECT(window), "keys-ahead"));
    if (!ahead)
        return;
    ahead->since = g_get_monotonic_time();
    const std::vector<OwnedEvent> kept = std::exchange(ahead->kept, {});
    for (const OwnedEvent &event : kept)
        event_set_window(event.get(), gtk_widget_get_window(GTK_WIDGET(window)));
    put_events_first(gtk_widget_get_display(GTK_WIDGET(window)), kept);
}

void window_take_keys(GtkWindow *window)
{
    GtkWindow *behind = active_window();
    while (behind && gtk_window_get_transient_for(behind)) // a dialog that goes hands its keys on
        behind = gtk_window_get_transient_for(behind);
    if (!behind || behind == window)
        return;
    take_keys_from(window, behind);
    g_signal_connect_after(window, "map", G_CALLBACK(take_kept_keys), nullptr);
}

void dialog_take_key(GtkWindow *dialog, const GdkEventKey *event)
{
    gtk_window_present(dialog);
    dialog_take_keys(dialog);
    hand_key(dialog, reinterpret_cast<const GdkEvent *>(event));
}

void dialog_follow_keys(GtkWindow *dialog)
{
    static const bool keeps_keys = (g_signal_override_class_handler("unmap", GTK_TYPE_WINDOW, G_CALLBACK(leave)), true);
    (void)keeps_keys;
    g_signal_connect_after(dialog, "map", G_CALLBACK(dialog_take_keys), nullptr);
}
