#include "widgets/screen_fit.h"

#include "base/own.h"
#include "base/toolkit_start.h"
#include "widgets/pop_up.h"
#include "widgets/rolled_dialog.h"

#include <gdk/gdkx.h>

#include <algorithm>

bool screen_is_wide(GtkWidget *widget)
{
    const GdkRectangle screen = monitor_of(widget);
    return screen.width > screen.height;
}

bool screen_is_small(GtkWidget *widget)
{
    const GdkRectangle screen = monitor_of(widget);
    return std::min(screen.width, screen.height) <= 600;
}

static bool is_named(GtkWidget *widget, const char *id)
{
    return g_strcmp0(gtk_buildable_get_name(GTK_BUILDABLE(widget)), id) == 0;
}

// Where there is little room, words that aren't there take none.
static void hide_while_empty(GtkWidget *widget, gpointer)
{
    if (!is_named(widget, "warnings") || g_object_get_data(G_OBJECT(widget), "hides")) // since it was shown
        return;
    g_object_set_data(G_OBJECT(widget), "hides", widget);
    static constexpr auto follow =
        +[](GtkWidget *label) { gtk_widget_set_visible(label, *gtk_label_get_text(GTK_LABEL(label)) != '\0'); };
    follow(widget);
    g_signal_connect(widget, "notify::label", G_CALLBACK(follow), nullptr);
}

namespace
{
struct Scrolling {
    GtkPolicyType sideways;
    bool shows_bar;         // so that people see that there is more; not when all has room until a message comes
    bool has_pages = false; // which scroll by themselves
};
} // namespace

static const char scrolls[] = "scrolls"; // on what does so since it was shown

static constexpr int BAR_GAP = 6, MESSAGE_HEIGHT = 64;

static int bar_width()
{
    const auto bar = Ref<GtkWidget>::sink(gtk_scrollbar_new(GTK_ORIENTATION_VERTICAL, nullptr));
    gtk_widget_show(bar.get()); // what is hidden has no width
    int width;
    gtk_widget_get_preferred_width(bar.get(), &width, nullptr);
    return BAR_GAP + width;
}

// The field with the keyboard has been brought into view as a whole, and its label out of it: where its beginning is
// enough, people see all lines from their start.
static gboolean scroll_to_start(void *data)
{
    auto *scrolled = static_cast<GtkWidget *>(data);
    if (!gtk_widget_get_mapped(scrolled)) // any more
        return false;
    GtkAdjustment *sideways = gtk_scrolled_window_get_hadjustment(GTK_SCROLLED_WINDOW(scrolled));
    GtkWidget *focus = gtk_window_get_focus(GTK_WINDOW(gtk_widget_get_toplevel(scrolled)));
    constexpr int some_letters = 48;
    int x = 0;
    if (!focus || !gtk_widget_is_ancestor(focus, scrolled) ||
        (gtk_widget_translate_coordinates(focus, scrolled, 0, 0, &x, nullptr) &&
         gtk_adjustment_get_value(sideways) + x + some_letters <= gtk_adjustment_get_page_size(sideways)))
        gtk_adjustment_set_value(sideways, 0);
    return false;
}

// The keyboard on the screen comes up for the field that is typed into.
static void keep_focus_in_sight(GtkWidget *scrolled)
{
    GtkWidget *window = gtk_widget_get_toplevel(scrolled), *contents = gtk_bin_get_child(GTK_BIN(scrolled));
    GtkWidget *focus = GTK_IS_WINDOW(window) ? gtk_window_get_focus(GTK_WINDOW(window)) : nullptr;
    int top;
    if (focus && gtk_widget_is_ancestor(focus, contents) &&
        gtk_widget_translate_coordinates(focus, gtk_bin_get_child(GTK_BIN(contents)), 0, 0, nullptr, &top))
        gtk_adjustment_clamp_page(gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scrolled)), top,
                                  top + gtk_widget_get_allocated_height(focus));
}

static void contents_changed(GtkWidget *scrolled);

static void set_bars(GtkScrolledWindow *scrolled, const Scrolling &scrolling)
{
    gtk_scrolled_window_set_policy(scrolled, scrolling.sideways, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_overlay_scrolling(scrolled, !scrolling.shows_bar);
    GtkWidget *contents = gtk_bin_get_child(GTK_BIN(gtk_bin_get_child(GTK_BIN(scrolled))));
    gtk_widget_set_margin_end(contents, scrolling.shows_bar ? BAR_GAP : 0);
}

// All but the buttons, and the words that say what keeps the first of them from being pressed.
static void let_scroll(GtkBox *area, const Scrolling &scrolling)
{
    if (g_object_get_data(G_OBJECT(area), scrolls))
        return;
    GtkWidget *contents = gtk_box_new(gtk_orientable_get_orientation(GTK_ORIENTABLE(area)), gtk_box_get_spacing(area));
    const Owned<GList, g_list_free> children(gtk_container_get_children(GTK_CONTAINER(area)));
    for (GList *link = children.get(); link; link = link->next) {
        const auto child = Ref<GtkWidget>::share(GTK_WIDGET(link->data));
        gboolean expand, fill;
        guint padding;
        GtkPackType pack;
        gtk_box_query_child_packing(area, child.get(), &expand, &fill, &padding, &pack);
        if (pack == GTK_PACK_END || is_named(child.get(), "warnings"))
            continue;
        gtk_container_remove(GTK_CONTAINER(area), child.get());
        gtk_box_pack_start(GTK_BOX(contents), child.get(), expand, fill, padding);
    }
    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    g_object_set_data(G_OBJECT(area), scrolls, scrolled);
    gtk_scrolled_window_set_propagate_natural_height(GTK_SCROLLED_WINDOW(scrolled), true);
    gtk_scrolled_window_set_propagate_natural_width(GTK_SCROLLED_WINDOW(scrolled), true);
    gtk_container_add(GTK_CONTAINER(scrolled), contents);
    set_bars(GTK_SCROLLED_WINDOW(scrolled), scrolling);
    g_signal_connect_object(gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scrolled)), "notify::page-size",
                            G_CALLBACK(keep_focus_in_sight), scrolled, G_CONNECT_SWAPPED);
    g_signal_connect_object(gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scrolled)), "notify::upper",
                            G_CALLBACK(contents_changed), scrolled, G_CONNECT_SWAPPED);
    if (scrolling.sideways != GTK_POLICY_NEVER) {
        const auto mapped = [](GtkWidget *scrolled) { // the keyboard's field is often chosen right after this
            g_idle_add_full(G_PRIORITY_HIGH_IDLE, scroll_to_start, g_object_ref(scrolled), g_object_unref);
        };
        g_signal_connect_after(scrolled, "map", G_CALLBACK(+mapped), nullptr);
    }
    gtk_widget_show(contents);
    gtk_widget_show(scrolled);
    gtk_box_pack_start(area, scrolled, true, true, 0);
    gtk_box_reorder_child(area, scrolled, 0);
}

// Of all that scrolls since the dialog was shown.
static void change_bars(GtkWidget *widget, gpointer scrolling)
{
    if (void *scrolled = g_object_get_data(G_OBJECT(widget), scrolls))
        set_bars(GTK_SCROLLED_WINDOW(scrolled), *static_cast<Scrolling *>(scrolling));
    if (GTK_IS_CONTAINER(widget))
        gtk_container_foreach(GTK_CONTAINER(widget), change_bars, scrolling);
}

// The tabs stay in sight.
static void let_pages_scroll(GtkWidget *widget, gpointer scrolling)
{
    if (GTK_IS_BOX(widget))
        gtk_container_foreach(GTK_CONTAINER(widget), let_pages_scroll, scrolling);
    if (!GTK_IS_NOTEBOOK(widget) || !gtk_notebook_get_show_tabs(GTK_NOTEBOOK(widget)))
        return;
    for (int i = 0; i < gtk_notebook_get_n_pages(GTK_NOTEBOOK(widget)); ++i)
        if (GtkWidget *page = gtk_notebook_get_nth_page(GTK_NOTEBOOK(widget), i); GTK_IS_BOX(page)) {
            let_scroll(GTK_BOX(page), *static_cast<Scrolling *>(scrolling));
            static_cast<Scrolling *>(scrolling)->has_pages = true;
        }
}

// What moves loses the focus. To set the window's focus alone wouldn't tell Tab where to go on from.
template <typename Move>
static void move_contents(GtkWindow *dialog, const Move &move)
{
    const Weak focus(gtk_window_get_focus(dialog)); // a row that is typed into ends
    move(gtk_dialog_get_content_area(GTK_DIALOG(dialog)));
    if (GTK_IS_ENTRY(focus.get()))
        gtk_entry_grab_focus_without_selecting(GTK_ENTRY(focus.get()));
    else if (focus)
        gtk_widget_grab_focus(focus.get());
}

// On a palmtop all can scroll from the start: to move it once a keyboard has come up would take the keys from the field for which
// it did.
static void dialog_mapped(GtkWindow *dialog)
{
    GtkWidget *window = GTK_WIDGET(dialog);
    if (screen_is_small(window) && GTK_IS_DIALOG(dialog) && !GTK_IS_FILE_CHOOSER(dialog) &&
        gtk_window_get_resizable(dialog))
        move_contents(dialog, [](GtkWidget *area) {
            Scrolling scrolling = {GTK_POLICY_NEVER, false};
            gtk_container_foreach(GTK_CONTAINER(area), let_pages_scroll, &scrolling);
            if (!scrolling.has_pages)
                let_scroll(GTK_BOX(area), scrolling);
        });
    dialogs_fit_again(); // it may have taken a while
}

static int title_width(GtkTreeView *list, GtkTreeViewColumn *column)
{
    int width;
    gtk_widget_get_preferred_width(gtk_tree_view_column_get_button(column), nullptr, &width);
    GtkTreeModel *rows = gtk_tree_view_get_model(list);
    GtkTreeIter first;
    if (*gtk_tree_view_column_get_title(column) || !rows || !gtk_tree_model_get_iter_first(rows, &first))
        return width;
    int icon; // or a check box, whose column needs no title
    gtk_tree_view_column_cell_set_cell_data(column, rows, &first, false, false);
    gtk_tree_view_column_cell_get_size(column, nullptr, nullptr, nullptr, &icon, nullptr);
    return std::max(width, icon);
}

// Lists are wide enough for the titles of their columns, however large the letters are, where the screen is.
static void fit_titles(GtkWidget *widget, gpointer dialog)
{
    GtkWidget *child = GTK_IS_SCROLLED_WINDOW(widget) ? gtk_bin_get_child(GTK_BIN(widget)) : nullptr;
    if (!GTK_IS_TREE_VIEW(child)) {
        if (GTK_IS_CONTAINER(widget))
            gtk_container_foreach(GTK_CONTAINER(widget), fit_titles, dialog);
        return;
    }
    auto *list = GTK_TREE_VIEW(child);
    auto *scrolled = GTK_SCROLLED_WINDOW(widget);
    if (!gtk_tree_view_get_headers_visible(list))
        return;
    int titles = 0;
    const Owned<GList, g_list_free> columns(gtk_tree_view_get_columns(list));
    for (const GList *link = columns.get(); link; link = link->next)
        if (auto *column = GTK_TREE_VIEW_COLUMN(link->data); gtk_tree_view_column_get_visible(column))
            titles += title_width(list, column);
    const int before = gtk_scrolled_window_get_min_content_width(scrolled);
    if (titles <= before)
        return;
    gtk_scrolled_window_set_min_content_width(scrolled, titles);
    int least_width;
    gtk_widget_get_preferred_width(GTK_WIDGET(dialog), &least_width, nullptr);
    if (const int beyond = least_width - monitor_of(GTK_WIDGET(dialog)).width; beyond > 0)
        gtk_scrolled_window_set_min_content_width(scrolled, std::max(titles - beyond, before));
}

void dialog_fit_buttons(GtkDialog *dialog)
{
    GtkWidget *buttons = gtk_dialog_get_action_area(dialog);
    const auto are_too_wide = [&] {
        constexpr int border = 12;
        int width;
        gtk_widget_get_preferred_width(buttons, &width, nullptr);
        return width + 2 * border > monitor_of(GTK_WIDGET(dialog)).width;
    };
    if (!are_too_wide())
        return;
    const Owned<GList, g_list_free> children(gtk_container_get_children(GTK_CONTAINER(buttons)));
    for (const GList *link = children.get(); link; link = link->next)
        gtk_button_box_set_child_non_homogeneous(GTK_BUTTON_BOX(buttons), GTK_WIDGET(link->data), true);
    if (are_too_wide())
        gtk_orientable_set_orientation(GTK_ORIENTABLE(buttons), GTK_ORIENTATION_VERTICAL);
}

// ---- Windows

namespace
{
struct Size {
    int width, height;
};
// For which room a window was made fit. It is as large as it wants to be when there is room again, unless somebody has given it
// another size.
struct Fit {
    GdkRectangle room;
    Size wanted, given;
};
} // namespace

static const char fit_key[] = "fits-screen"; // on the window

static void remember_fit(GtkWindow *dialog, const Fit &fit)
{
    g_object_set_data_full(G_OBJECT(dialog), fit_key, new Fit(fit),
                           [](gpointer fit) { delete static_cast<Fit *>(fit); });
}

void window_resize_and_move(GtkWindow *window, int width, int height, int x, int y)
{
    gtk_window_resize(window, width, height);
    gtk_container_check_resize(GTK_CONTAINER(window));
    gtk_window_move(window, x, y);
}

// An on-screen keyboard has come up or gone, or the screen was turned, while the dialog was shown.
static void fit_again(GtkWindow *dialog, const Fit &before)
{
    GtkWidget *window = GTK_WIDGET(dialog);
    GdkRectangle frame;
    gdk_window_get_frame_extents(gtk_widget_get_window(window), &frame);
    Size size;
    gtk_window_get_size(dialog, &size.width, &size.height);
    const int beside = frame.width - size.width, above = frame.height - size.height;
    const Size wanted = {size.width == before.given.width ? before.wanted.width : size.width,
                         size.height == before.given.height ? before.wanted.height : size.height};
    const GdkRectangle room = work_area_of(window);
    if (GTK_IS_FILE_CHOOSER(dialog))
        fit_chooser_to(window, room);
    dialog_fit_screen(dialog);
    GtkRequisition least;
    const int hidden = wanted.height - (room.height - above);
    // Where there is no width for the bar, the last line may hide while a message is there.
    for (Scrolling scrolling : {Scrolling{GTK_POLICY_NEVER, hidden > 0},
                                {GTK_POLICY_NEVER, hidden > MESSAGE_HEIGHT},
                                {GTK_POLICY_AUTOMATIC, hidden > 0}}) {
        change_bars(window, &scrolling);
        gtk_widget_get_preferred_size(window, &least, nullptr);
        if (least.width + beside <= room.width)
            break;
    }
    const Size given = {std::max(std::min(wanted.width, room.width - beside), least.width),
                        std::max(std::min(wanted.height, room.height - above), least.height)};
    remember_fit(dialog, {room, wanted, given});
    const int x = std::max(std::min(frame.x, room.x + room.width - given.width - beside), room.x),
              y = std::max(std::min(frame.y, room.y + room.height - given.height - above), room.y);
    if (given.width != size.width || given.height != size.height || x != frame.x || y != frame.y)
        window_resize_and_move(dialog, given.width, given.height, x, y);
}

// A message has come, or a choice has brought more fields: what scrolls doesn't make its dialog larger by itself.
static void contents_changed(GtkWidget *scrolled)
{
    GtkWidget *window = gtk_widget_get_toplevel(scrolled);
    auto *fit = static_cast<Fit *>(g_object_get_data(G_OBJECT(window), fit_key));
    GtkAdjustment *rows = gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scrolled));
    const int hidden = int(gtk_adjustment_get_upper(rows) - gtk_adjustment_get_page_size(rows));
    if (!fit || hidden <= 0 || !gtk_widget_get_mapped(window) || dialog_is_rolled_up(window))
        return;
    int height;
    gtk_window_get_size(GTK_WINDOW(window), nullptr, &height);
    if (height == fit->given.height && height + hidden <= fit->wanted.height) // there was no room for all of it
        return;
    fit->wanted.height = height + hidden;
    fit->given.height = height;
    fit->room = {}; // it fits none now
    dialogs_fit_again();
}

void dialogs_fit_again()
{
    static guint waiting;
    if (waiting)
        return;
    constexpr int ms = 100; // the window manager may have something to say, too
    static constexpr auto fit_all = +[](void *) -> gboolean {
        waiting = 0;
        const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
        for (const GList *link = windows.get(); link; link = link->next) {
            auto *window = static_cast<GtkWidget *>(link->data);
            const auto *fit = static_cast<Fit *>(g_object_get_data(G_OBJECT(window), fit_key));
            if (!fit || !gtk_widget_get_mapped(window) || dialog_is_rolled_up(window))
                continue;
            if (const GdkRectangle room = work_area_of(window); !gdk_rectangle_equal(&room, &fit->room))
                fit_again(GTK_WINDOW(window), Fit(*fit));
        }
        return G_SOURCE_REMOVE;
    };
    waiting = g_timeout_add(ms, fit_all, nullptr);
}

static GdkFilterReturn root_changed(GdkXEvent *event, GdkEvent *, void *)
{
    const auto *change = static_cast<XPropertyEvent *>(event);
    if (change->type == PropertyNotify && change->atom == gdk_x11_get_xatom_by_name("_NET_WORKAREA"))
        dialogs_fit_again();
    return GDK_FILTER_CONTINUE;
}

static void follow_work_area()
{
    static bool is_following;
    if (std::exchange(is_following, true))
        return;
    GdkWindow *root = gdk_get_default_root_window();
    gdk_window_set_events(root, GdkEventMask(gdk_window_get_events(root) | GDK_PROPERTY_CHANGE_MASK));
    gdk_window_add_filter(root, root_changed, nullptr);
    g_signal_connect(gdk_screen_get_default(), "monitors-changed", G_CALLBACK(dialogs_fit_again), nullptr);
}

void dialog_fit_screen(GtkWindow *dialog)
{
    follow_work_area();
    if (GTK_IS_DIALOG(dialog))
        dialog_fit_buttons(GTK_DIALOG(dialog));
    fit_titles(GTK_WIDGET(dialog), dialog);
    GtkWidget *window = GTK_WIDGET(dialog);
    constexpr int frame_width = 8, frame_height = 32; // of the window manager's
    const GdkRectangle screen = work_area_of(window);
    const Size room = {screen.width - frame_width, screen.height - frame_height};
    int least_width, width, least_height;
    const auto has_room = [&](int message_height) {
        gtk_widget_get_preferred_width(window, &least_width, &width);
        // Where texts wrap, it is the higher the narrower.
        gtk_widget_get_preferred_height_for_width(window, std::min(width, room.width), &least_height, nullptr);
        return least_width <= screen.width && least_height + message_height <= room.height;
    };
    // The list of files scrolls by itself, and start_toolkit has seen to the rest.
    if (GTK_IS_DIALOG(dialog) && !GTK_IS_FILE_CHOOSER(dialog) && !has_room(MESSAGE_HEIGHT)) {
        const bool shows_bar = !has_room(0);
        const bool is_too_wide = least_width + (shows_bar ? bar_width() : 0) > screen.width;
        Scrolling scrolling = {is_too_wide ? GTK_POLICY_AUTOMATIC : GTK_POLICY_NEVER, shows_bar};
        move_contents(dialog, [&](GtkWidget *area) {
            gtk_container_foreach(GTK_CONTAINER(area), hide_while_empty, nullptr);
            gtk_container_foreach(GTK_CONTAINER(area), let_pages_scroll, &scrolling);
            if (!has_room(MESSAGE_HEIGHT))
                let_scroll(GTK_BOX(area), scrolling);
        });
    }
    GtkRequisition wanted;
    gtk_widget_get_preferred_size(window, nullptr, &wanted);
    const bool is_high = wanted.height > room.height, is_wide = wanted.width > room.width;
    if (is_high || is_wide) {
        gtk_window_set_resizable(dialog, true); // others have all the room that they would like
        gtk_window_set_default_size(dialog, is_wide ? room.width : -1, is_high ? room.height : -1);
    }
    if (gtk_widget_get_mapped(window))
        return;
    if (!g_object_get_data(G_OBJECT(dialog), fit_key))
        g_signal_connect(dialog, "map", G_CALLBACK(dialog_mapped), nullptr);
    remember_fit(dialog, {screen,
                          {wanted.width, wanted.height},
                          {is_wide ? room.width : wanted.width, is_high ? room.height : wanted.height}});
}
