/*
 * Builds a row of buttons and keeps it in step with the windows on the screen. Window signals
 * change the records in the panel's slots, and arrange then brings the buttons into line; without
 * that call a change of the slots stays unseen. A quick click on a group's button raises a window
 * or starts its program, and a longer hold opens a menu. The press in progress is kept in the
 * panel, so that the timer, the release and the end of the button agree on it. Timers and signal
 * handlers carry a plain pointer to the panel.
 */
#include "panel/panel.h"

#include "base/text.h"
#include "panel/tvl/application.h"
#include "panel/tvl/desktop_file.h"
#include "panel/tvl/popups.h"
#include "panel/tvl/tray.h"

#include <gtk/gtkx.h>
#include <glib/gi18n.h>

#include <algorithm>

static constexpr int first_slot_place = 2;
static constexpr guint hold_ms = 350, settle_ms = 250;
// Given to the file manager by docs_released and turned away by is_program_window, so that the
// Docs window takes no slot. Both must use the same text.
static constexpr const char *docs_class = "Tvl-filemanager-docs";

// The labels are small and light: they stand on coloured grounds, whatever the theme.
static constexpr const char *style = "#padrow { background: #22303c; color: white; font: 10px Sans; }";

static void activate_window(gulong window)
{
    tvl_send_root_message("_NET_ACTIVE_WINDOW", window, 0, SubstructureRedirectMask);
}

// Raises the program's window, or starts it when it has none and isn't starting.
static void raise_or_start(const Command &program, const char *name)
{
    // A program that was launched but has no window yet matches neither branch, so a second click
    // doesn't start a second copy.
    if (const gulong window = tvl_launch_get_window_for_binary(program)) {
        activate_window(window);
    } else if (!tvl_launch_startup_is_pending(program)) {
        if (name)
            tvl_popup_infoprint(text_printf(_("Starting %s"), name).c_str());
        tvl_launch_program(program);
    }
}

static void start_group(const ButtonGroup &group)
{
    if (group.exec.empty())
        g_printerr("no windows and nothing to exec!\n");
    else
        raise_or_start(group.exec, group.wm_class ? group.wm_class->c_str() : nullptr);
}

static std::string menu_label(const WindowRecord &window)
{
    std::optional<std::string> name = tvl_get_window_name(window.xid);
    if (!name && window.leader != window.xid)
        name = tvl_get_window_name(window.leader);
    return name.value_or("?");
}

static GtkWidget *add_item(GtkWidget *menu, const std::string &label, GdkPixbuf *icon)
{
    const Ref small(gdk_pixbuf_scale_simple(icon, 16, 16, GDK_INTERP_BILINEAR));
    GtkWidget *item = gtk_image_menu_item_new_with_label(label.c_str());
    gtk_image_menu_item_set_image(GTK_IMAGE_MENU_ITEM(item), gtk_image_new_from_pixbuf(small.get()));
    gtk_image_menu_item_set_always_show_image(GTK_IMAGE_MENU_ITEM(item), true);
    gtk_menu_shell_append(GTK_MENU_SHELL(menu), item);
    return item;
}

// Windows to raise, and below them launchers that have none and no place of their own.
static void popup_window_list(Panel &panel, GtkWidget *button, const GdkEvent *event,
                              const std::vector<WindowRecord *> &windows,
                              const std::vector<ButtonGroup *> &launchers = {})
{
    GtkWidget *menu = gtk_menu_new();
    // A window's row carries the id and not the record, because the record may be deleted while
    // the menu is open.
    for (const WindowRecord *window : windows)
        g_signal_connect(add_item(menu, menu_label(*window), window->icon.get()), "activate",
                         G_CALLBACK(+[](GtkWidget *, void *id) { activate_window(gulong(id)); }),
                         reinterpret_cast<void *>(window->xid));
    for (ButtonGroup *launcher : launchers)
        g_signal_connect(add_item(menu, launcher->label, launcher->icon.get()), "activate",
                         G_CALLBACK(+[](GtkWidget *, ButtonGroup *launcher) { start_group(*launcher); }), launcher);
    gtk_widget_show_all(menu);
    // The panel owns the new menu, and the one before it is destroyed here. A menu that was closed
    // therefore lives on until the next is opened or the panel goes.
    panel.menu.reset(menu);
    tvl_popup_menu_position(GTK_MENU(menu), button, event);
}

static void forget_press(Panel &panel)
{
    if (panel.press.timer)
        g_source_remove(panel.press.timer);
    panel.press = {};
}

// Whoever slides off a button before letting go has changed his mind.
static bool is_over(GtkWidget *button, const GdkEvent *event)
{
    // Root coordinates are needed because the release may have gone to the menu instead of the
    // button. With the button's left edge at 100, a release at 99 gives -1 and is outside, one at
    // 100 gives 0 and is inside. The far edges count as outside.
    int left, top;
    gdk_window_get_origin(gtk_widget_get_window(button), &left, &top);
    const double x = event->button.x_root - left, y = event->button.y_root - top;
    return x >= 0 && x < button_width && y >= 0 && y < button_height;
}

// The menu takes the release that ends the hold, and stays, to be chosen from; but a launcher without windows starts. Whoever
// has gone on to a row of the menu chooses it.
static gboolean hold_ended(GtkWidget *menu, GdkEvent *event, ButtonGroup *launcher)
{
    if (event->button.button != GDK_BUTTON_PRIMARY || GTK_IS_MENU_ITEM(gtk_get_event_widget(event)))
        return false;
    // Only the release that ends the hold is swallowed; later ones get the menu's usual treatment.
    // The function and the data must both be those that were connected in held.
    g_signal_handlers_disconnect_by_func(menu, reinterpret_cast<void *>(hold_ended), launcher);
    // The windows are looked at now, not when the menu opened. If one has come in meanwhile,
    // nothing is started and the menu stays.
    if (launcher && launcher->windows.empty()) {
        gtk_menu_shell_deactivate(GTK_MENU_SHELL(menu));
        if (launcher->button && is_over(launcher->button.get(), event)) // it may have lost its place meanwhile
            start_group(*launcher);
    }
    return true;
}

static gboolean held(void *data)
{
    Panel &panel = *static_cast<Panel *>(data);
    // The source ends through the return value below, so its id is dropped here. Otherwise
    // forget_press could later try to remove a source that is gone.
    panel.press.timer = 0;
    // Moving leaves the plain pointers behind, so the panel's record is cleared as well. A release
    // on the button then no longer counts as quick. The local copy keeps the event alive while the
    // menu is placed.
    const PendingPress press = std::move(panel.press);
    panel.press = {};
    panel_button_set_pressed(press.button, false);
    popup_window_list(panel, press.button, press.event.get(), press.group->windows);
    // Other groups may go while the menu is there.
    g_signal_connect(panel.menu.get(), "button-release-event", G_CALLBACK(hold_ended),
                     press.group->launcher ? press.group : nullptr);
    return G_SOURCE_REMOVE;
}

static gboolean group_pressed(GtkWidget *button, GdkEventButton *event, Panel *panel)
{
    // GDK adds events of their own type for double and triple clicks. They are swallowed here, so
    // that they don't start the timer again.
    if (event->type != GDK_BUTTON_PRESS || event->button != GDK_BUTTON_PRIMARY)
        return true;
    forget_press(*panel);
    panel_button_set_pressed(button, true);
    auto *group = static_cast<ButtonGroup *>(g_object_get_data(G_OBJECT(button), "group"));
    panel->press.button = button;
    panel->press.group = group;
    // The event belongs to GTK and is gone when the timer fires, but the menu needs it for its
    // position, so a copy is kept.
    panel->press.event.reset(gdk_event_copy(reinterpret_cast<GdkEvent *>(event)));
    panel->press.timer = g_timeout_add(hold_ms, held, panel);
    return true;
}

static gboolean group_released(GtkWidget *button, GdkEventButton *event, Panel *panel)
{
    if (event->button != GDK_BUTTON_PRIMARY)
        return true;
    // Must be read before forget_press clears the record. It is false once held has run, or when
    // the press began on another button.
    const bool quick = panel->press.button == button;
    forget_press(*panel);
    panel_button_set_pressed(button, false);
    if (!is_over(button, reinterpret_cast<GdkEvent *>(event)))
        return true;
    const auto *group = static_cast<ButtonGroup *>(g_object_get_data(G_OBJECT(button), "group"));
    if (group->windows.empty())
        start_group(*group);
    else if (quick)
        activate_window(group_next_window(*group, tvl_get_window_property(tvl_root_window(), "_NET_ACTIVE_WINDOW")));
    return true;
}

// A group can go while its button is held down. Without this, the timer would fire and use a
// button and a group that no longer exist.
static void group_button_gone(GtkWidget *button, Panel *panel)
{
    if (panel->press.button == button)
        forget_press(*panel);
}

static void desk_released(Panel &, GtkWidget *, const GdkEvent *)
{
    // While the desktop is already showing, one more message goes out first. The request after it
    // asks for 1 in both cases, so a second click doesn't ask for the windows back.
    if (tvl_get_window_property(tvl_root_window(), "_NET_SHOWING_DESKTOP"))
        tvl_send_root_message("_KETRAN_DESKTOP_SWIZZLE", 0, 1, PropertyChangeMask);
    tvl_send_root_message("_NET_SHOWING_DESKTOP", tvl_root_window(), 1, SubstructureRedirectMask);
}

static void docs_released(Panel &, GtkWidget *, const GdkEvent *)
{
    raise_or_start(tvl_launch_command(Command{"tvl-filemanager", "-p", std::string(g_get_home_dir()) + "/My Documents",
                                              "-t", "Docs", "--class", docs_class}),
                   nullptr);
}

static void other_released(Panel &panel, GtkWidget *button, const GdkEvent *event)
{
    // Overflow groups with 2, 0 and 1 windows give three window rows and then one launcher row.
    std::vector<WindowRecord *> windows;
    std::vector<ButtonGroup *> launchers;
    for (ButtonGroup *group : panel.slots.overflow) {
        windows.insert(windows.end(), group->windows.begin(), group->windows.end());
        if (group->windows.empty())
            launchers.push_back(group);
    }
    popup_window_list(panel, button, event, windows, launchers);
}

using Released = void (*)(Panel &, GtkWidget *button, const GdkEvent *event);

static GtkWidget *make_fixed_button(Panel &panel, const char *label, const char *icon, bool yellow, Released released)
{
    GtkWidget *button = make_button(label, tvl_find_icon(icon), yellow);
    g_object_set_data(G_OBJECT(button), "released", reinterpret_cast<void *>(released));
    g_signal_connect(button, "button-press-event", G_CALLBACK(+[](GtkWidget *button, GdkEvent *, Panel *) -> gboolean {
                         panel_button_set_pressed(button, true);
                         return true;
                     }),
                     &panel);
    g_signal_connect(
        button, "button-release-event", G_CALLBACK(+[](GtkWidget *button, GdkEvent *event, Panel *panel) -> gboolean {
            panel_button_set_pressed(button, false);
            if (is_over(button, event))
                reinterpret_cast<Released>(g_object_get_data(G_OBJECT(button), "released"))(*panel, button, event);
            return true;
        }),
        &panel);
    return button;
}

static int place_x(int place)
{
    return place * button_width;
}

// The label, picture and position given here are placeholders, which arrange replaces right after.
// The button keeps a plain pointer to its group, so the group must stay at its address for as long
// as the button lives.
static void make_group_button(Panel &panel, ButtonGroup &group)
{
    GtkWidget *button = make_button("", tvl_find_icon("other"), false);
    g_object_set_data(G_OBJECT(button), "group", &group);
    g_signal_connect(button, "button-press-event", G_CALLBACK(group_pressed), &panel);
    g_signal_connect(button, "button-release-event", G_CALLBACK(group_released), &panel);
    g_signal_connect(button, "destroy", G_CALLBACK(group_button_gone), &panel);
    gtk_fixed_put(GTK_FIXED(panel.box), button, 0, 0);
    gtk_widget_show(button);
    group.button.reset(button);
}

// Puts a button at each slot's place, which shows the first window of its group. After every change of the slots.
static void arrange(Panel &panel)
{
    for (ButtonGroup *group : panel.slots.class_slot) {
        if (!group)
            continue;
        if (!group->button)
            make_group_button(panel, *group);
        // A launcher keeps the name and picture from its desktop file even while it has windows. A
        // group without a launcher must have at least one window here, since the first one
        // supplies both.
        if (group->launcher)
            panel_button_show(group->button.get(), group->label, group->icon.get());
        else
            panel_button_show(group->button.get(), group->windows[0]->name, group->windows[0]->icon.get());
        // Done every time, because a group may have changed its slot. Slot 0 lands at place 2,
        // just right of Docs.
        gtk_fixed_move(GTK_FIXED(panel.box), group->button.get(), place_x(first_slot_place + group->slot), 0);
    }
    gtk_widget_set_visible(panel.other, panel.slots.other);
}

static void add_launcher(Panel &panel, const std::string &name)
{
    const std::string path = tvl_desktop_file_path((name + ".desktop").c_str());
    std::string error;
    const std::optional<DesktopFile> file = tvl_desktop_file_load(path.c_str(), error);
    if (!file) {
        g_printerr("couldn't read \"%s\": %s\n", path.c_str(), error.c_str());
        return;
    }
    if (!file->name || !file->icon || !file->exec)
        return;
    // panel_open adds the launchers before the windows, so this counts only the launchers taken so
    // far.
    if (panel.slots.groups.size() >= Slots::most) {
        g_printerr("no free slots available\n");
        return;
    }
    const std::optional<std::string> picture = tvl_icon_file(file->icon->c_str());
    ButtonGroup group;
    group.icon = Ref(picture ? gdk_pixbuf_new_from_file(picture->c_str(), nullptr) : nullptr);
    if (!group.icon) {
        g_printerr("couldn't load icon \"%s\"\n", file->icon->c_str());
        return;
    }
    group.wm_class = file->wm_class;
    // A command "top" that wants a terminal becomes "x-terminal-emulator -e top".
    group.exec = tvl_launch_command(((file->in_terminal ? "x-terminal-emulator -e " : "") + *file->exec).c_str());
    group.label = *file->name;
    slots_add_launcher(panel.slots, std::move(group));
}

static bool is_program_window(gulong window, const std::optional<std::string> &wm_class)
{
    // Docks, desktops, hidden, transient and override-redirect windows get no button, nor does a
    // window without a class. The class is checked before its text is compared, and add_window
    // relies on that check when it reads the class.
    const gulong type = tvl_get_window_property(window, "_NET_WM_WINDOW_TYPE");
    return type != tvl_atom("_NET_WM_WINDOW_TYPE_DOCK") && type != tvl_atom("_NET_WM_WINDOW_TYPE_DESKTOP") &&
           !tvl_get_window_property(window, "_NET_WM_STATE_HIDDEN") &&
           !tvl_get_window_property(window, "_NET_WM_SKIP_PAGER") && !tvl_window_is_transient(window) &&
           !tvl_window_is_override_redirect(window) && wm_class && *wm_class != docs_class;
}

static std::string short_name(gulong window, gulong leader)
{
    // The first text that is set wins. Unlike in menu_label, icon names come before titles, and
    // the leader's title comes before the window's own.
    const struct {
        std::optional<std::string> (*text_of)(gulong);
        gulong owner;
    } names[] = {{tvl_get_window_icon_name, window},
                 {tvl_get_window_icon_name, leader},
                 {tvl_get_window_name, leader},
                 {tvl_get_window_name, window}};
    for (const auto &name : names)
        if (const std::optional<std::string> text = name.text_of(name.owner))
            return *text;
    return "?";
}

static void add_window(Panel &panel, gulong xid)
{
    const std::optional<std::string> wm_class = tvl_get_wm_class(xid);
    if (!is_program_window(xid, wm_class))
        return;
    WindowRecord window;
    window.xid = xid;
    const gulong leader = tvl_get_wm_leader(xid);
    window.leader = leader ? leader : xid;
    window.wm_class = *wm_class;
    window.name = short_name(xid, window.leader);
    window.program = tvl_launch_get_binary_for_window(xid);
    window.icon = Ref(tvl_get_window_icon(xid));
    if (!window.icon)
        window.icon = Ref<GdkPixbuf>::share(tvl_find_icon("other"));
    slots_add_window(panel.slots, std::move(window));
}

namespace
{
// What a settle timer needs to know. It is allocated when a window appears, and the timer's
// destroy function deletes it, whether the timer ran or was removed early.
struct Arrival {
    Panel *panel;
    gulong window;
};
} // namespace

static void window_added(TvlWindowList *, gulong window, Panel *panel)
{
    panel->arriving[window] = g_timeout_add_full(
        G_PRIORITY_DEFAULT, settle_ms,
        [](void *data) -> gboolean {
            const auto [panel, window] = *static_cast<Arrival *>(data);
            // The entry goes before the timer ends, so that neither window_removed nor the
            // destructor removes a source that is already gone.
            panel->arriving.erase(window);
            add_window(*panel, window);
            arrange(*panel);
            return G_SOURCE_REMOVE;
        },
        new Arrival{panel, window}, [](void *data) { delete static_cast<Arrival *>(data); });
}

static void window_removed(TvlWindowList *, gulong window, Panel *panel)
{
    // A window that goes before it has settled is still in this map. Its timer is stopped, or it
    // would add a window that is no longer there.
    if (auto arrival = panel->arriving.extract(window))
        g_source_remove(arrival.mapped());
    delete_window_record(panel->slots, window);
    arrange(*panel);
}

static void window_renamed(TvlWindowList *, gulong xid, Panel *panel)
{
    // A window that is still settling has no record yet and isn't found; its name is read when it
    // is added.
    for (const auto &window : panel->slots.windows)
        if (window->xid == xid)
            window->name = short_name(window->xid, window->leader);
    arrange(*panel);
}

bool panel_load_icons()
{
    return tvl_load_icons({{"desktop", "padrow/show-desktop"},
                           {"other", "padrow/other-app"},
                           {"docs", "padrow/docs"},
                           {"yellow-down", "padrow/yellow_button_down"},
                           {"yellow-up", "padrow/yellow_button_up"},
                           {"blue-down", "padrow/blue_button_down"},
                           {"blue-up", "padrow/blue_button_up"},
                           {"separator", "padrow/separator"}});
}

// Maximized windows leave the room of the box free where it lies at the upper or the lower edge of the screen.
static void reserve_room(GtkWidget *widget)
{
    GdkWindow *window = gtk_widget_get_window(widget);
    GdkRectangle screen, box = {0, 0, gdk_window_get_width(window), gdk_window_get_height(window)};
    gdk_window_get_origin(window, &box.x, &box.y);
    gdk_monitor_get_geometry(gdk_display_get_monitor_at_window(gtk_widget_get_display(widget), window), &screen);
    // GDK measures in logical pixels, while the window manager reads these properties in device
    // pixels.
    const int scale = gtk_widget_get_scale_factor(widget);
    const long height = box.height * scale;
    // Left, right, top and bottom; then where each begins and ends.
    long room[12] = {};
    // 2 and 3 are the indices of top and bottom in the array; -1 means that the box touches
    // neither edge. A box that reaches both counts as being at the top.
    const int edge = box.y <= screen.y ? 2 : box.y + box.height >= screen.y + screen.height ? 3 : -1;
    // At the lower edge and at scale 2, a box at x = 0 that is 480 wide and 40 high gives room[3]
    // = 80, room[10] = 0 and room[11] = 959. The end is inclusive, hence the minus one.
    if (edge >= 0) {
        room[edge] = height;
        room[4 + 2 * edge] = box.x * scale;
        room[5 + 2 * edge] = (box.x + box.width) * scale - 1;
    }
    // Written even when the box is at no edge, so that zeros replace an earlier reservation. The
    // array is of long because Xlib takes 32-bit property values in that form, whatever the size
    // of long.
    for (const auto &[name, count] : {std::pair("_NET_WM_STRUT", 4), std::pair("_NET_WM_STRUT_PARTIAL", 12)})
        gdk_property_change(window, gdk_atom_intern_static_string(name), gdk_atom_intern_static_string("CARDINAL"), 32,
                            GDK_PROP_MODE_REPLACE, reinterpret_cast<const guchar *>(room), count);
}

// A window manager that is just starting moves the box about, and tells so in any order.
static gboolean box_moved(GtkWidget *, GdkEvent *, Panel *panel)
{
    // Each move starts the wait again, so the room is reserved once, after settle_ms without
    // another move.
    if (panel->moving)
        g_source_remove(panel->moving);
    panel->moving = g_timeout_add(
        settle_ms,
        [](void *data) -> gboolean {
            Panel &panel = *static_cast<Panel *>(data);
            panel.moving = 0;
            reserve_room(panel.window);
            return G_SOURCE_REMOVE;
        },
        panel);
    return false;
}

// The box is no wider than the screen: the last place has the windows that have no other.
static int places_on_screen()
{
    GdkDisplay *display = gdk_display_get_default();
    GdkMonitor *monitor = gdk_display_get_primary_monitor(display);
    GdkRectangle screen;
    gdk_monitor_get_geometry(monitor ? monitor : gdk_display_get_monitor(display, 0), &screen);
    // The division drops a button that would fit only in part. The lower limit keeps Desk, Docs
    // and one slot even on a very narrow screen.
    return std::clamp(screen.width / button_width, first_slot_place + 1, first_slot_place + Slots::most);
}

static void show(Panel &panel, PanelPlace place, const char *geometry)
{
    GtkWindow *window = GTK_WINDOW(panel.window);
    // The box is made visible before the geometry is parsed, because GTK needs the size of the
    // contents to work out a position measured from the right or lower edge.
    gtk_widget_show(panel.box);
    if (geometry)
        gtk_window_parse_geometry(window, geometry);
    gtk_widget_show(panel.window);
    if (place == PANEL_DOCKED) {
        gtk_window_move(window, -1, 0);
        tvl_system_tray_dock(panel.window);
    } else if (place == PANEL_TRAY)
        tvl_system_tray_own(panel.window);
}

void panel_open(Panel &panel, PanelPlace place, const char *geometry)
{
    const Ref provider(gtk_css_provider_new());
    gtk_css_provider_load_from_data(provider.get(), style, -1, nullptr);
    gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(provider.get()),
                                              GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);

    panel.window = place == PANEL_DOCKED ? gtk_plug_new(0) : gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_widget_set_name(panel.window, "padrow");
    gtk_window_set_title(GTK_WINDOW(panel.window), "padrow");
    if (place != PANEL_DOCKED) // part of the desktop: no frame, and no button for itself
        gtk_window_set_type_hint(GTK_WINDOW(panel.window), GDK_WINDOW_TYPE_HINT_DOCK);
    if (place == PANEL_WINDOW)
        g_signal_connect(panel.window, "configure-event", G_CALLBACK(box_moved), &panel);
    const int places = places_on_screen();
    panel.slots.count = places - first_slot_place;
    panel.box = gtk_fixed_new();
    gtk_widget_set_size_request(panel.box, places * button_width, button_height);
    gtk_container_add(GTK_CONTAINER(panel.window), panel.box);

    panel.windows = Ref(tvl_window_list_new());
    g_signal_connect(panel.windows.get(), "window-added", G_CALLBACK(window_added), &panel);
    g_signal_connect(panel.windows.get(), "window-removed", G_CALLBACK(window_removed), &panel);
    g_signal_connect(panel.windows.get(), "window-renamed", G_CALLBACK(window_renamed), &panel);

    GtkWidget *desk = make_fixed_button(panel, _("Desk"), "desktop", true, desk_released);
    GtkWidget *docs = make_fixed_button(panel, _("Docs"), "docs", true, docs_released);
    panel.other = make_fixed_button(panel, _("Other"), "other", false, other_released);
    gtk_fixed_put(GTK_FIXED(panel.box), desk, place_x(0), 0);
    gtk_fixed_put(GTK_FIXED(panel.box), docs, place_x(1), 0);
    // Other shares the place of the last slot: 8 places give 6 slots at places 2 to 7, and Other
    // is at 7 as well. It isn't shown here, as arrange decides that from the slots.
    gtk_fixed_put(GTK_FIXED(panel.box), panel.other, place_x(places - 1), 0);
    gtk_widget_show(desk);
    gtk_widget_show(docs);
    gtk_window_set_default_icon(tvl_find_icon("other"));

    for (const std::string &name : tvl_launcher_list_read())
        add_launcher(panel, name);
    tvl_launch_monitor_display(panel.windows.get());
    // Windows that are already open are added without the settling delay, and one arrange then
    // places the buttons for launchers and windows together.
    for (gulong window : tvl_window_list_get_clients(panel.windows.get()))
        add_window(panel, window);
    arrange(panel);
    show(panel, place, geometry);
}

Panel::~Panel()
{
    // These timers point to the panel, so they are stopped before it is taken apart. Removing one
    // also deletes its Arrival.
    for (const auto &[window, timer] : arriving)
        g_source_remove(timer);
    if (moving)
        g_source_remove(moving);
    slots = {}; // the groups destroy their buttons, which must still find the panel
    forget_press(*this);
    menu.reset();
    if (window)
        gtk_widget_destroy(window);
}
