#include "panel/tvl/windows.h"

#include "base/object.h"
#include "base/own.h"

#include <cairo-xlib.h>
#include <gdk/gdkx.h>
#include <X11/Xatom.h>
#include <X11/Xutil.h>

#include <algorithm>

static Display *display()
{
    return gdk_x11_get_default_xdisplay();
}

gulong tvl_root_window()
{
    return gdk_x11_get_default_root_xwindow();
}

gulong tvl_atom(const char *name)
{
    return gdk_x11_get_xatom_by_name(name);
}

namespace
{
struct IgnoredErrors {
    IgnoredErrors() { gdk_x11_display_error_trap_push(gdk_display_get_default()); }
    ~IgnoredErrors() { gdk_x11_display_error_trap_pop_ignored(gdk_display_get_default()); }
};

// The items of a property of format 32, which arrive as longs. Empty when the window doesn't have it.
struct Items {
    Owned<unsigned char, XFree> data;
    gulong count = 0;

    const gulong *begin() const { return reinterpret_cast<const gulong *>(data.get()); }
    const gulong *end() const { return begin() + count; }
};
} // namespace

static Items read_items(gulong window, const char *property, long most)
{
    const IgnoredErrors ignored;
    Atom type = None;
    int format = 0;
    gulong count = 0, left = 0;
    unsigned char *data = nullptr;
    if (XGetWindowProperty(display(), window, tvl_atom(property), 0, most, False, AnyPropertyType, &type, &format,
                           &count, &left, &data) != Success)
        return {};
    Items items;
    items.data.reset(data);
    items.count = format == 32 ? count : 0;
    return items;
}

std::vector<gulong> tvl_get_client_windows()
{
    const Items items = read_items(tvl_root_window(), "_NET_CLIENT_LIST", 1 << 16);
    return {items.begin(), items.end()};
}

gulong tvl_get_window_property(gulong window, const char *property)
{
    const Items items = read_items(window, property, 1);
    return items.count ? *items.begin() : 0;
}

std::optional<std::string> tvl_get_wm_class(gulong window)
{
    const IgnoredErrors ignored;
    XClassHint hint = {};
    if (!XGetClassHint(display(), window, &hint))
        return std::nullopt;
    const Owned<char, XFree> name(hint.res_name), wm_class(hint.res_class);
    return wm_class ? std::optional<std::string>(wm_class.get()) : std::nullopt;
}

gulong tvl_get_wm_leader(gulong window)
{
    return tvl_get_window_property(window, "WM_CLIENT_LEADER");
}

// Windows say their texts twice, in UTF-8 and in the older form, which can't hold every letter.
static std::optional<std::string> window_text(gulong window, const char *in_utf8, Atom older)
{
    const IgnoredErrors ignored;
    for (Atom property : {tvl_atom(in_utf8), older}) {
        XTextProperty text = {};
        if (!XGetTextProperty(display(), window, &text, property))
            continue;
        const Owned<unsigned char, XFree> value(text.value);
        char **parts = nullptr;
        const int count =
            gdk_text_property_to_utf8_list_for_display(gdk_display_get_default(), gdk_x11_xatom_to_atom(text.encoding),
                                                       text.format, text.value, text.nitems, &parts);
        const Owned<char *, g_strfreev> owned(parts);
        if (count > 0)
            return parts[0];
    }
    return std::nullopt;
}

std::optional<std::string> tvl_get_window_name(gulong window)
{
    return window_text(window, "_NET_WM_NAME", XA_WM_NAME);
}

std::optional<std::string> tvl_get_window_icon_name(gulong window)
{
    return window_text(window, "_NET_WM_ICON_NAME", XA_WM_ICON_NAME);
}

// One icon after another: width, height, then a word of alpha, red, green and blue for each pixel.
static GdkPixbuf *icon_from_property(gulong window)
{
    constexpr gulong largest = 1024; // of a side
    const Items items = read_items(window, "_NET_WM_ICON", 4 * largest * largest);
    const gulong *best = nullptr;
    for (const gulong *icon = items.begin(); items.end() - icon > 2;) {
        const gulong width = icon[0], height = icon[1];
        if (width == 0 || height == 0 || width > largest || height > largest ||
            width * height > gulong(items.end() - icon - 2))
            break;
        if (!best || height > best[1])
            best = icon;
        icon += 2 + width * height;
    }
    if (!best)
        return nullptr;

    const int width = best[0], height = best[1];
    GdkPixbuf *picture = gdk_pixbuf_new(GDK_COLORSPACE_RGB, true, 8, width, height);
    const gulong *pixel = best + 2;
    for (int y = 0; y < height; y++) {
        guchar *to = gdk_pixbuf_get_pixels(picture) + y * gdk_pixbuf_get_rowstride(picture);
        for (int x = 0; x < width; x++, pixel++)
            for (int shift : {16, 8, 0, 24})
                *to++ = *pixel >> shift;
    }
    return picture;
}

using Surface = Owned<cairo_surface_t, cairo_surface_destroy>;

// A picture that another program keeps on the server. Empty when it can't be drawn here.
static Surface pixmap_surface(Pixmap pixmap)
{
    Window root;
    int x, y;
    unsigned width, height, border, depth;
    if (!XGetGeometry(display(), pixmap, &root, &x, &y, &width, &height, &border, &depth))
        return nullptr;
    Screen *screen = DefaultScreenOfDisplay(display());
    if (depth == 1)
        return Surface(cairo_xlib_surface_create_for_bitmap(display(), pixmap, screen, width, height));
    if (int(depth) != DefaultDepthOfScreen(screen))
        return nullptr;
    return Surface(cairo_xlib_surface_create(display(), pixmap, DefaultVisualOfScreen(screen), width, height));
}

// Older programs have a picture with a mask, both on the server.
static GdkPixbuf *icon_from_hints(gulong window)
{
    const IgnoredErrors ignored;
    const Owned<XWMHints, XFree> hints(XGetWMHints(display(), window));
    if (!hints || !(hints->flags & IconPixmapHint))
        return nullptr;
    const Surface picture = pixmap_surface(hints->icon_pixmap);
    if (!picture)
        return nullptr;
    const int width = cairo_xlib_surface_get_width(picture.get()),
              height = cairo_xlib_surface_get_height(picture.get());
    const Surface icon(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(icon.get()));
    const Surface mask = hints->flags & IconMaskHint ? pixmap_surface(hints->icon_mask) : nullptr;
    if (cairo_surface_get_content(picture.get()) == CAIRO_CONTENT_ALPHA) { // one bit: drawn in black
        cairo_mask_surface(cr.get(), picture.get(), 0, 0);
    } else {
        cairo_set_source_surface(cr.get(), picture.get(), 0, 0);
        if (mask)
            cairo_mask_surface(cr.get(), mask.get(), 0, 0);
        else
            cairo_paint(cr.get());
    }
    return gdk_pixbuf_get_from_surface(icon.get(), 0, 0, width, height);
}

GdkPixbuf *tvl_get_window_icon(gulong window)
{
    GdkPixbuf *icon = icon_from_property(window);
    return icon ? icon : icon_from_hints(window);
}

bool tvl_window_is_transient(gulong window)
{
    const IgnoredErrors ignored;
    Window owner = None;
    return XGetTransientForHint(display(), window, &owner) && owner != None;
}

bool tvl_window_is_override_redirect(gulong window)
{
    const IgnoredErrors ignored;
    XWindowAttributes attributes;
    return XGetWindowAttributes(display(), window, &attributes) && attributes.override_redirect;
}

std::vector<std::string> tvl_get_wm_command(gulong window)
{
    const IgnoredErrors ignored;
    char **arguments = nullptr;
    int count = 0;
    if (!XGetCommand(display(), window, &arguments, &count))
        return {};
    const Owned<char *, XFreeStringList> owned(arguments);
    return {arguments, arguments + count};
}

void tvl_send_root_message(const char *type, gulong window, long first_word, long event_mask)
{
    XEvent event = {};
    event.xclient.type = ClientMessage;
    event.xclient.message_type = tvl_atom(type);
    event.xclient.window = window;
    event.xclient.format = 32;
    event.xclient.data.l[0] = first_word;
    const IgnoredErrors ignored;
    XSendEvent(display(), tvl_root_window(), False, event_mask, &event);
}

static guint added_signal, removed_signal, renamed_signal;

static void follow_names(gulong window)
{
    const IgnoredErrors ignored;
    XWindowAttributes attributes; // the window may be this program's own
    if (XGetWindowAttributes(display(), window, &attributes))
        XSelectInput(display(), window, attributes.your_event_mask | PropertyChangeMask);
}

static GdkFilterReturn follow_clients(GdkXEvent *xevent, GdkEvent *, void *data)
{
    const auto *event = static_cast<const XEvent *>(xevent);
    if (event->type != PropertyNotify)
        return GDK_FILTER_CONTINUE;
    const Ref list = Ref<TvlWindowList>::share(static_cast<TvlWindowList *>(data));
    const Atom names[] = {XA_WM_NAME, XA_WM_ICON_NAME, tvl_atom("_NET_WM_NAME"), tvl_atom("_NET_WM_ICON_NAME")};
    if (std::ranges::count(names, event->xproperty.atom))
        g_signal_emit(list.get(), renamed_signal, 0, event->xproperty.window);
    if (event->xproperty.atom == XA_WM_CLASS && std::ranges::count(list->clients, event->xproperty.window)) {
        g_signal_emit(list.get(), removed_signal, 0, event->xproperty.window);
        g_signal_emit(list.get(), added_signal, 0, event->xproperty.window);
    }
    if (event->xproperty.atom != tvl_atom("_NET_CLIENT_LIST"))
        return GDK_FILTER_CONTINUE;
    const std::vector<gulong> now = tvl_get_client_windows();
    const std::vector<gulong> before = std::exchange(list->clients, now);
    for (gulong window : before)
        if (!std::ranges::count(now, window))
            g_signal_emit(list.get(), removed_signal, 0, window);
    for (gulong window : now)
        if (!std::ranges::count(before, window)) {
            follow_names(window);
            g_signal_emit(list.get(), added_signal, 0, window);
        }
    return GDK_FILTER_CONTINUE;
}

GType tvl_window_list_get_type()
{
    static const GType type = object_class_register<TvlWindowList, TvlWindowListFields, TvlWindowListClass>(
        "TvlWindowList", G_TYPE_OBJECT,
        [](TvlWindowListClass *klass) {
            const auto make = [&](const char *name) {
                return g_signal_new(name, G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr, nullptr,
                                    G_TYPE_NONE, 1, G_TYPE_ULONG);
            };
            added_signal = make("window-added");
            removed_signal = make("window-removed");
            renamed_signal = make("window-renamed");
        },
        [](TvlWindowList *list) { gdk_window_remove_filter(nullptr, follow_clients, list); });
    return type;
}

TvlWindowList *tvl_window_list_new()
{
    auto *list = static_cast<TvlWindowList *>(g_object_new(tvl_window_list_get_type(), nullptr));
    GdkWindow *root = gdk_get_default_root_window();
    gdk_window_set_events(root,
                          GdkEventMask(gdk_window_get_events(root) | GDK_PROPERTY_CHANGE_MASK | GDK_STRUCTURE_MASK));
    gdk_window_add_filter(nullptr, follow_clients, list); // others' windows are none of the toolkit's
    list->clients = tvl_get_client_windows();
    std::ranges::for_each(list->clients, follow_names);
    return list;
}

const std::vector<gulong> &tvl_window_list_get_clients(const TvlWindowList *list)
{
    return list->clients;
}
