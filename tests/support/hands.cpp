#include "support/hands.h"

#include "support/main_loop.h"
#include "support/private_display.h"

#include <X11/XKBlib.h>
#include <X11/extensions/XTest.h>
#include <gdk/gdkkeysyms.h>
#include <gtest/gtest.h>

#include <cmath>

Hands *Hands::current = nullptr;

static const char *watched()
{
    return getenv("QUADREL_WATCH");
}

void let_watch()
{
    if (const char *seconds = watched())
        run_for(g_ascii_strtod(seconds, nullptr));
}

static bool has_property(Display *display, Window window, const char *name)
{
    Atom type;
    int format;
    unsigned long count = 0, left;
    unsigned char *data = nullptr;
    XGetWindowProperty(display, window, XInternAtom(display, name, False), 0, 1, False, AnyPropertyType, &type, &format,
                       &count, &left, &data);
    XFree(data);
    return count > 0;
}

// A window manager tells that it is there long before it looks after windows: on a busy machine many seconds.
static bool looks_after_windows(Display *display)
{
    const Window window = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 9, 9, 0, 0, 0);
    XMapWindow(display, window);
    const gint64 latest = g_get_monotonic_time() + 60 * G_USEC_PER_SEC;
    while (!has_property(display, window, "WM_STATE") && g_get_monotonic_time() < latest)
        g_usleep(5000);
    const bool is_looked_after = has_property(display, window, "WM_STATE");
    XDestroyWindow(display, window);
    XSync(display, False);
    return is_looked_after;
}

static void start_window_manager()
{
    if (fork() != 0)
        return;
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    dup2(open("/dev/null", O_WRONLY), STDERR_FILENO);
    execlp("openbox", "openbox", "--sm-disable", "--config-file", "/etc/xdg/openbox/rc.xml", nullptr);
    _exit(1);
}

Hands::Hands()
{
    if (!gdk_display_get_default() && !watched())
        use_private_display();
    display = XOpenDisplay(nullptr);
    if (!display)
        abort();
    if (!has_property(display, DefaultRootWindow(display), "_NET_SUPPORTING_WM_CHECK"))
        start_window_manager();
    EXPECT_TRUE(looks_after_windows(display));
    current = this;
}

Hands::~Hands()
{
    hold(0);
    current = nullptr;
    XCloseDisplay(display);
}

// It does one thing after the other: when it has said how wide the frame of a window would be, it has done all that it was told
// before, such as giving the keyboard to a window that has opened. Openbox may sleep over what has come, until more comes.
static void wait_for_window_manager(Display *display)
{
    const Window root = DefaultRootWindow(display), window = XCreateSimpleWindow(display, root, 0, 0, 9, 9, 0, 0, 0);
    XEvent question = {};
    question.xclient.type = ClientMessage;
    question.xclient.window = window;
    question.xclient.message_type = XInternAtom(display, "_NET_REQUEST_FRAME_EXTENTS", False);
    question.xclient.format = 32;
    for (int looks = 0; !has_property(display, window, "_NET_FRAME_EXTENTS") && looks < 10000; ++looks) {
        if (looks % 100 == 0)
            XSendEvent(display, root, False, SubstructureNotifyMask | SubstructureRedirectMask, &question);
        g_usleep(1000);
    }
    XDestroyWindow(display, window);
}

static Window keyboard_owner(Display *display)
{
    Window window;
    int unused;
    XGetInputFocus(display, &window, &unused);
    return window;
}

void Hands::settle()
{
    XSync(display, False);
    if (!gdk_display_get_default() || watched()) // on somebody's own display any window manager may be at work
        return run_until_quiet();
    wait_for_window_manager(display); // clicks pass through it
    Window before;
    do {
        before = keyboard_owner(display);
        run_until_quiet(0.018); // a frame's time; tests may look for something every 20 ms
        wait_for_window_manager(display);
    } while (keyboard_owner(display) != before);
    run_until_quiet(0.003);
}

bool Hands::wait_for(const std::function<bool()> &holds)
{
    return run_until(holds);
}

// ---- The pointer

GdkPoint Hands::place() const
{
    int x, y, unused;
    unsigned state;
    Window other;
    XQueryPointer(display, DefaultRootWindow(display), &other, &other, &x, &y, &unused, &unused, &state);
    return {x, y};
}

// It comes from somewhere: programs are told of places on the way, too.
void Hands::point_in(GdkWindow *window, double x, double y)
{
    int left, top;
    gdk_window_get_origin(window, &left, &top);
    const int scale = gdk_window_get_scale_factor(window);
    const int to_x = int(std::floor((left + x) * scale)), to_y = int(std::floor((top + y) * scale));
    const auto [from_x, from_y] = place();
    for (const int part : {1, 2}) {
        XTestFakeMotionEvent(display, -1, from_x + (to_x - from_x) * part / 2, from_y + (to_y - from_y) * part / 2, 0);
        settle();
    }
    let_watch();
}

void Hands::point(GtkWidget *widget, double x, double y)
{
    GtkAllocation place;
    gtk_widget_get_allocation(widget, &place);
    GdkWindow *window = gtk_widget_get_window(widget);
    const bool within = !gtk_widget_get_has_window(widget); // then its place is one in its parent's window
    point_in(window, (within ? place.x : 0) + (x < 0 ? place.width + x : x),
             (within ? place.y : 0) + (y < 0 ? place.height + y : y));
}

void Hands::point(GtkWidget *widget)
{
    point(widget, gtk_widget_get_allocated_width(widget) / 2, gtk_widget_get_allocated_height(widget) / 2);
}

void Hands::nudge(int dx, int dy)
{
    XTestFakeRelativeMotionEvent(display, dx, dy, 0);
    settle();
    let_watch();
}

void Hands::press_apart()
{
    const auto [x, y] = place();
    if (std::abs(x - last_press.x) < 16 && std::abs(y - last_press.y) < 16) {
        int apart = 400;
        g_object_get(gtk_settings_get_default(), "gtk-double-click-time", &apart, nullptr);
        run_for(double(last_press.time - g_get_monotonic_time()) / 1e6 + 2.2 * apart / 1000); // three are one, too
    }
    last_press = {x, y, g_get_monotonic_time()};
}

void Hands::press(int button)
{
    press_apart();
    XTestFakeButtonEvent(display, unsigned(button), True, 0);
    settle();
    let_watch();
}

void Hands::release(int button)
{
    XTestFakeButtonEvent(display, unsigned(button), False, 0);
    settle();
    let_watch();
}

void Hands::click(int button)
{
    strike_button(button, 1);
}

void Hands::click(GtkWidget *widget)
{
    point(widget);
    click();
}

void Hands::double_click()
{
    strike_button(1, 2);
}

// At once: on a slow machine a click would become a long press, which chooses from the menu that it opens, and a double one two.
void Hands::strike_button(int button, int times)
{
    press_apart();
    for (; times > 0; --times)
        for (const int down : {True, False})
            XTestFakeButtonEvent(display, unsigned(button), down, 0);
    settle();
    let_watch();
}

// ---- The keys

void Hands::hold(unsigned modifiers)
{
    static constexpr struct {
        unsigned mask;
        KeySym key;
    } keys[] = {
        {GDK_SHIFT_MASK, GDK_KEY_Shift_L}, {GDK_CONTROL_MASK, GDK_KEY_Control_L}, {GDK_MOD1_MASK, GDK_KEY_Alt_L}};
    for (const auto &[mask, key] : keys)
        if ((held ^ modifiers) & mask)
            XTestFakeKeyEvent(display, XKeysymToKeycode(display, key), modifiers & mask ? True : False, 0);
    held = modifiers;
}

void Hands::strike(guint keyval, unsigned modifiers)
{
    const KeyCode code = XKeysymToKeycode(display, keyval);
    EXPECT_NE(code, 0) << "no key gives " << gdk_keyval_name(keyval);
    const bool shifted = XkbKeycodeToKeysym(display, code, 0, 0) != keyval;
    const unsigned before = held;
    hold(held | modifiers | (shifted ? GDK_SHIFT_MASK : 0));
    XTestFakeKeyEvent(display, code, True, 0);
    XTestFakeKeyEvent(display, code, False, 0);
    hold(before);
}

void Hands::key(guint keyval, unsigned modifiers)
{
    strike(keyval, modifiers);
    settle();
    let_watch();
}

static guint key_of(const char *c)
{
    return *c == '\n' ? GDK_KEY_Return : *c == '\t' ? GDK_KEY_Tab : gdk_unicode_to_keyval(g_utf8_get_char(c));
}

void Hands::type(const char *text)
{
    for (const char *c = text; *c; c = g_utf8_next_char(c))
        key(key_of(c));
}

void Hands::type_ahead(const char *text)
{
    for (const char *c = text; *c; c = g_utf8_next_char(c))
        strike(key_of(c));
    settle();
    let_watch();
}
