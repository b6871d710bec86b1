#include "widgets/keys_ahead.h"

#include "base/toolkit_start.h"

#include <gdk/gdkkeysyms.h>
#include <gdk/gdkx.h>

#include <algorithm>

// The window that has the keyboard next.
static struct {
    Weak<GtkWindow> window;
    gint64 latest; // on the clock of this program: a window manager that hasn't given it by then won't do so; 0: it has
} next;

static gint64 last_key = G_MININT64; // on the same clock

static std::vector<HeldInput *> holding;

static std::vector<std::vector<OwnedEvent> *> keepers; // null: what is typed from now on is for none

static bool is_on_screen(GtkWindow *window)
{
    return window && gtk_widget_get_mapped(GTK_WIDGET(window));
}

static bool is_on_its_way()
{
    return is_on_screen(next.window.get()) && g_get_monotonic_time() < next.latest;
}

// A window passes Tab on among its buttons only while it knows that it has the keyboard.
static void tell_of_keyboard(GtkWindow *window)
{
    if (gtk_window_has_toplevel_focus(window))
        return;
    const OwnedEvent event(gdk_event_new(GDK_FOCUS_CHANGE));
    event->focus_change.in = true;
    event_set_window(event.get(), gtk_widget_get_window(GTK_WIDGET(window)));
    gtk_widget_event(GTK_WIDGET(window), event.get());
}

static void pass_on(GdkEvent *event, void *)
{
    GtkWidget *widget = gtk_get_event_widget(event), *toplevel = widget ? gtk_widget_get_toplevel(widget) : nullptr;
    GtkWindow *window = GTK_IS_WINDOW(toplevel) ? GTK_WINDOW(toplevel) : nullptr;
    if (event->type == GDK_KEY_PRESS)
        last_key = g_get_monotonic_time();
    if (std::ranges::any_of(holding, [&](HeldInput *held) { return held->takes(window, event); }))
        return;
    switch (event->type) {
    case GDK_FOCUS_CHANGE:
        if (event->focus_change.in && window == next.window.get())
            next.latest = 0;
        break;
    case GDK_BUTTON_PRESS: // who clicks goes on there
        next.latest = 0;
        if (keys_are_kept()) // and not in the cells that come next
            keepers.back() = nullptr;
        break;
    case GDK_KEY_PRESS:
    case GDK_KEY_RELEASE:
        if (is_on_screen(next.window.get()) && (window || !widget) &&
            (!is_on_screen(window) || (is_on_its_way() && gtk_window_get_window_type(window) == GTK_WINDOW_TOPLEVEL))) {
            event_set_window(event, gtk_widget_get_window(GTK_WIDGET(next.window.get())));
            if (is_on_its_way())
                tell_of_keyboard(next.window.get());
        }
        break;
    default:
        break;
    }
    do_event(event);
}

static void watch_events()
{
    static const bool is_watching = (gdk_event_handler_set(pass_on, nullptr, nullptr), true);
    (void)is_watching;
}

static void hand_over(GtkWindow *window)
{
    next = {Weak(window), g_get_monotonic_time() + 5 * G_USEC_PER_SEC};
}

// ---- Windows that open

static bool has_active_window()
{
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    for (const GList *link = windows.get(); link; link = link->next)
        if (gtk_window_is_active(GTK_WINDOW(link->data)))
            return true;
    return false;
}

void window_take_keys(GtkWindow *window)
{
    watch_events();
    if (!gtk_window_is_active(window) && gtk_window_get_accept_focus(window) &&
        (is_on_its_way() || has_active_window()))
        hand_over(window);
}

// ---- Dialogs that close

// Whether the display server sends the keys there. It may do so before we have heard of it.
static bool has_keyboard(GdkWindow *window)
{
    Display *display = GDK_WINDOW_XDISPLAY(window);
    Window focus, root, parent = None, *children = nullptr;
    int revert;
    unsigned count;
    gdk_x11_display_error_trap_push(gdk_window_get_display(window)); // another program's window may go at any time
    XGetInputFocus(display, &focus, &revert);
    if (focus > PointerRoot && focus != GDK_WINDOW_XID(window) &&
        XQueryTree(display, focus, &root, &parent, &children, &count))
        XFree(children);
    gdk_x11_display_error_trap_pop_ignored(gdk_window_get_display(window));
    return focus == GDK_WINDOW_XID(window) ||
           parent == GDK_WINDOW_XID(window); // GTK has a window for it in each window
}

static void give_keyboard(GtkWindow *window)
{
    GdkWindow *to = gtk_widget_get_window(GTK_WIDGET(window));
    GdkDisplay *display = gdk_window_get_display(to);
    gdk_x11_display_error_trap_push(display); // it may be minimised
    XSetInputFocus(GDK_DISPLAY_XDISPLAY(display), GDK_WINDOW_XID(to), RevertToParent, CurrentTime);
    gdk_x11_display_error_trap_pop_ignored(display);
}

// The window behind has the keyboard before the dialog is gone: until the window manager has chosen one, keys would reach none.
static void leave(GtkWidget *dialog)
{
    GtkWindow *window = GTK_WINDOW(dialog), *parent = gtk_window_get_transient_for(window);
    if (!is_on_screen(parent)) {
        g_signal_chain_from_overridden_handler(dialog);
        return;
    }
    const bool has_keys = has_keyboard(gtk_widget_get_window(dialog));
    const bool is_next = is_on_its_way() && next.window.get() == window;
    const bool goes_back = has_keys || is_next || gtk_window_is_active(window);
    if (has_keys)
        give_keyboard(parent);
    g_signal_chain_from_overridden_handler(dialog);
    if (!goes_back)
        return;
    hand_over(parent);
    // What was typed while the dialog did what it was asked for can be read as long as its window is known.
    GdkDisplay *display = gtk_widget_get_display(dialog);
    gdk_display_sync(display);
    put_events_first(display, take_waiting_events(display));
}

void dialog_follow_keys(GtkWindow *dialog)
{
    static const bool keeps_keys = (g_signal_override_class_handler("unmap", GTK_TYPE_WINDOW, G_CALLBACK(leave)), true);
    (void)keeps_keys;
    g_signal_connect_after(dialog, "map", G_CALLBACK(window_take_keys), nullptr);
}

// ---- What waits

bool somebody_types()
{
    return g_get_monotonic_time() < last_key + 3 * G_USEC_PER_SEC;
}

bool gives_letter(guint key)
{
    const bool is_dead = (key >= GDK_KEY_dead_grave && key <= GDK_KEY_dead_greek) || key == GDK_KEY_Multi_key;
    return is_dead || g_unichar_isprint(gdk_keyval_to_unicode(key));
}

bool begins_text(guint key)
{
    return key != GDK_KEY_space && gives_letter(key);
}

KeptKeys::KeptKeys(std::vector<OwnedEvent> &keys)
{
    keepers.push_back(&keys);
}

KeptKeys::~KeptKeys()
{
    keepers.pop_back();
}

bool keys_are_kept()
{
    return !keepers.empty();
}

void keep_key(const GdkEventKey *event)
{
    if (keys_are_kept() && keepers.back())
        keepers.back()->emplace_back(gdk_event_copy(reinterpret_cast<const GdkEvent *>(event)));
}

void drop_kept_word(std::vector<OwnedEvent> &keys, const std::string &word)
{
    std::string typed;
    for (const OwnedEvent &event : keys) {
        char letter[6];
        if (gives_letter(event->key.keyval))
            typed.append(letter, size_t(g_unichar_to_utf8(gdk_keyval_to_unicode(event->key.keyval), letter)));
        else if (event != keys.back())
            return;
    }
    if (typed == word)
        keys.clear();
}

bool bring_kept_keys(GtkWindow *window, std::vector<OwnedEvent> &keys)
{
    const std::vector<OwnedEvent> typed = std::exchange(keys, {});
    const auto text =
        std::ranges::find_if(typed, begins_text, [](const OwnedEvent &event) { return event->key.keyval; });
    if (typed.end() - text < 2)
        return false;
    for (const OwnedEvent &event : typed)
        event_set_window(event.get(), gtk_widget_get_window(GTK_WIDGET(window)));
    put_events_first(gtk_widget_get_display(GTK_WIDGET(window)), typed);
    return true;
}

HeldInput::HeldInput(GtkWindow *window) : window(window)
{
    watch_events();
    holding.push_back(this);
    limit = Timer(
        2000, [](void *held) -> gboolean { return static_cast<HeldInput *>(held)->end(), false; }, this);
}

static bool is_behind_dialog(GtkWindow *window)
{
    GtkWidget *grab = gtk_window_group_get_current_grab(gtk_window_get_group(window));
    return grab && gtk_widget_get_toplevel(grab) != GTK_WIDGET(window);
}

bool HeldInput::takes(GtkWindow *at, const GdkEvent *event)
{
    static constexpr GdkEventType input[] = {GDK_KEY_PRESS,     GDK_KEY_RELEASE,   GDK_BUTTON_PRESS,
                                             GDK_2BUTTON_PRESS, GDK_3BUTTON_PRESS, GDK_BUTTON_RELEASE,
                                             GDK_MOTION_NOTIFY, GDK_SCROLL};
    if (!at || at != window.get() || std::ranges::find(input, event->type) == std::end(input))
        return false;
    const auto count = [&](GdkEventType type) {
        return std::ranges::count(events, type, [](const OwnedEvent &held) { return held->type; });
    };
    const bool is_key = event->type == GDK_KEY_PRESS || event->type == GDK_KEY_RELEASE;
    const bool button_waits = count(GDK_BUTTON_PRESS) > count(GDK_BUTTON_RELEASE);
    if (!is_key && !button_waits && is_behind_dialog(at))
        return false; // a click there means nothing, later neither
    events.emplace_back(gdk_event_copy(event));
    return true;
}

bool HeldInput::has_keys() const
{
    return std::ranges::any_of(events, [](const OwnedEvent &event) { return event->type == GDK_KEY_PRESS; });
}

void HeldInput::end()
{
    std::erase(holding, this);
    if (window && !events.empty())
        put_events_first(gtk_widget_get_display(GTK_WIDGET(window.get())), std::exchange(events, {}));
    window = nullptr;
}
