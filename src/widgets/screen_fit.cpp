#include "widgets/screen_fit.h"

#include "base/object.h"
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

static std::vector<GtkWidget *> children_of(GtkWidget *widget)
{
    std::vector<GtkWidget *> children;
    if (GTK_IS_CONTAINER(widget)) {
        const Owned<GList, g_list_free> list(gtk_container_get_children(GTK_CONTAINER(widget)));
        for (const GList *link = list.get(); link; link = link->next)
            children.push_back(GTK_WIDGET(link->data));
    }
    return children;
}

// ---- What scrolls

namespace
{
struct DialogContentsFields {};
struct DialogContents : GtkScrolledWindow, DialogContentsFields {};
struct DialogContentsClass : GtkScrolledWindowClass {};
} // namespace

static GtkWidget *boxed(GtkWidget *scrolled)
{
    return gtk_bin_get_child(GTK_BIN(gtk_bin_get_child(GTK_BIN(scrolled)))); // in a viewport
}

// What scrolls is cut at its edge. It reaches a little further than its place, so that the frame around what has the keyboard
// is seen whole there, too.
static constexpr int FOCUS_ROOM = 2;

static void contents_allocate(GtkWidget *widget, GtkAllocation *place)
{
    GtkAllocation larger = {place->x - FOCUS_ROOM, place->y - FOCUS_ROOM, place->width + 2 * FOCUS_ROOM,
                            place->height + 2 * FOCUS_ROOM};
    object_parent_class<DialogContents, GtkWidgetClass>()->size_allocate(widget, &larger);
}

static void contents_get_width(GtkWidget *widget, int *least, int *natural)
{
    object_parent_class<DialogContents, GtkWidgetClass>()->get_preferred_width(widget, least, natural);
    *least -= 2 * FOCUS_ROOM;
    *natural -= 2 * FOCUS_ROOM;
}

// GTK's own wants the height that its contents need at their least width.
static void contents_get_height(GtkWidget *widget, int width, int *least, int *natural)
{
    object_parent_class<DialogContents, GtkWidgetClass>()->get_preferred_height(widget, least, natural);
    const int inner_width = width + 2 * FOCUS_ROOM;
    int least_width, bar = 0;
    gtk_widget_get_preferred_width(boxed(widget), &least_width, nullptr);
    gtk_widget_get_preferred_height_for_width(boxed(widget), inner_width, nullptr, natural);
    auto *scrolled = GTK_SCROLLED_WINDOW(widget);
    if (least_width > inner_width && !gtk_scrolled_window_get_overlay_scrolling(scrolled))
        gtk_widget_get_preferred_height(gtk_scrolled_window_get_hscrollbar(scrolled), nullptr, &bar);
    *natural += bar - 2 * FOCUS_ROOM;
    *least = std::min(*least - 2 * FOCUS_ROOM, *natural);
}

// The keys for moving sideways turn the pages of a notebook.
static gboolean contents_scroll(GtkScrolledWindow *scrolled, GtkScrollType way, gboolean is_sideways)
{
    return !is_sideways &&
           object_parent_class<DialogContents, GtkScrolledWindowClass>()->scroll_child(scrolled, way, is_sideways);
}

static GType dialog_contents_get_type()
{
    static const GType type = object_class_register<DialogContents, DialogContentsFields, DialogContentsClass>(
        "DialogContents", GTK_TYPE_SCROLLED_WINDOW, [](DialogContentsClass *klass) {
            auto *widget_class = reinterpret_cast<GtkWidgetClass *>(klass);
            widget_class->size_allocate = contents_allocate;
            widget_class->get_preferred_width = contents_get_width;
            widget_class->get_preferred_height_for_width = contents_get_height;
            widget_class->get_request_mode = [](GtkWidget *) { return GTK_SIZE_REQUEST_HEIGHT_FOR_WIDTH; };
            klass->scroll_child = contents_scroll;
        });
    return type;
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
    GtkWidget *window = gtk_widget_get_toplevel(scrolled), *contents = boxed(scrolled);
    GtkWidget *focus = GTK_IS_WINDOW(window) ? gtk_window_get_focus(GTK_WINDOW(window)) : nullptr;
    int top;
    if (focus && gtk_widget_is_ancestor(focus, contents) &&
        gtk_widget_translate_coordinates(focus, contents, 0, 0, nullptr, &top))
        gtk_adjustment_clamp_page(gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scrolled)), top,
                                  top + gtk_widget_get_allocated_height(focus));
}

static bool is_contents(GtkWidget *widget)
{
    return object_is_a(widget, dialog_contents_get_type());
}

static bool scrolls(GtkWidget *contents)
{
    GtkAdjustment *rows = gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(contents));
    return gtk_adjustment_get_upper(rows) > gtk_adjustment_get_page_size(rows);
}

// Where a dialog scrolls, the wheel does that alone: it would change the numbers and choices that come below the pointer.
static gboolean wheel_turned(GtkWidget *field, GdkEventScroll *event)
{
    for (GtkWidget *widget = field; widget; widget = gtk_widget_get_parent(widget))
        if (is_contents(widget) && scrolls(widget))
            return false;
    gboolean is_done = false;
    g_signal_chain_from_overridden_handler(field, event, &is_done);
    return is_done;
}

// All but the buttons, and the words that say what keeps the first of them from being pressed.
static void let_scroll(GtkBox *area)
{
    const auto children = children_of(GTK_WIDGET(area));
    if (std::ranges::any_of(children, is_contents)) // since it was shown before
        return;
    GtkWidget *contents = gtk_box_new(gtk_orientable_get_orientation(GTK_ORIENTABLE(area)), gtk_box_get_spacing(area));
    for (GtkWidget *child : children) {
        gboolean expand, fill;
        guint padding;
        GtkPackType pack;
        gtk_box_query_child_packing(area, child, &expand, &fill, &padding, &pack);
        if (pack == GTK_PACK_END || g_str_equal(gtk_buildable_get_name(GTK_BUILDABLE(child)) ?: "", "warnings"))
            continue;
        const auto held = Ref<GtkWidget>::share(child);
        gtk_container_remove(GTK_CONTAINER(area), child);
        gtk_box_pack_start(GTK_BOX(contents), child, expand, fill, padding);
    }
    auto *scrolled = static_cast<GtkWidget *>(g_object_new(dialog_contents_get_type(), "propagate-natural-height", true,
                                                           "propagate-natural-width", true, nullptr));
    gtk_container_add(GTK_CONTAINER(scrolled), contents);
    g_object_set(contents, "margin", FOCUS_ROOM, nullptr);
    g_signal_connect_object(gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scrolled)), "notify::page-size",
                            G_CALLBACK(keep_focus_in_sight), scrolled, G_CONNECT_SWAPPED);
    const auto mapped = [](GtkWidget *scrolled) { // the keyboard's field is often chosen right after this
        g_idle_add_full(G_PRIORITY_HIGH_IDLE, scroll_to_start, g_object_ref(scrolled), g_object_unref);
    };
    g_signal_connect_after(scrolled, "map", G_CALLBACK(+mapped), nullptr);
    gtk_widget_show(contents);
    gtk_widget_show(scrolled);
    gtk_box_pack_start(area, scrolled, true, true, 0);
    gtk_box_reorder_child(area, scrolled, 0);
}

// The tabs stay in sight.
static void let_pages_scroll(GtkWidget *widget)
{
    const bool has_tabs = GTK_IS_NOTEBOOK(widget) && gtk_notebook_get_show_tabs(GTK_NOTEBOOK(widget));
    if (!has_tabs && !GTK_IS_BOX(widget))
        return;
    for (GtkWidget *child : children_of(widget))
        if (!has_tabs)
            let_pages_scroll(child);
        else if (GTK_IS_BOX(child))
            let_scroll(GTK_BOX(child));
}

// To set the window's focus alone wouldn't tell Tab where to go on from.
static void let_dialog_scroll(GtkWindow *dialog)
{
    const Weak focus(gtk_window_get_focus(dialog)); // what moves loses it
    GtkWidget *area = gtk_dialog_get_content_area(GTK_DIALOG(dialog));
    let_pages_scroll(area);
    let_scroll(GTK_BOX(area));
    if (focus.get() == gtk_window_get_focus(dialog))
        return;
    if (GTK_IS_ENTRY(focus.get()))
        gtk_entry_grab_focus_without_selecting(GTK_ENTRY(focus.get()));
    else if (focus)
        gtk_widget_grab_focus(focus.get());
}

namespace
{
struct Bars {
    GtkPolicyType sideways, down;
    bool are_shown; // so that people see that there is more
};
} // namespace

// Answers whether something in the widget scrolls: the innermost does so first.
static bool set_bars(GtkWidget *widget, const Bars &bars)
{
    bool is_outer = false;
    for (GtkWidget *child : children_of(widget))
        is_outer |= set_bars(child, bars);
    if (!is_contents(widget))
        return is_outer;
    constexpr int gap = 6;
    const bool is_shown = bars.are_shown && !is_outer;
    auto *scrolled = GTK_SCROLLED_WINDOW(widget);
    gtk_scrolled_window_set_policy(scrolled, bars.sideways, bars.down);
    gtk_scrolled_window_set_overlay_scrolling(scrolled, !is_shown);
    gtk_widget_queue_resize(gtk_scrolled_window_get_vscrollbar(scrolled)); // it has another width now
    gtk_widget_set_margin_end(boxed(widget), FOCUS_ROOM + (is_shown ? gap : 0));
    return true;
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
    for (GtkWidget *button : children_of(buttons))
        gtk_button_box_set_child_non_homogeneous(GTK_BUTTON_BOX(buttons), button, true);
    if (are_too_wide())
        gtk_orientable_set_orientation(GTK_ORIENTABLE(buttons), GTK_ORIENTATION_VERTICAL);
}

// ---- Windows

namespace
{
struct Size {
    int width, height;
};
struct Fit {
    GdkRectangle room; // that the screen had for it
    int needed;        // the height of all that is in it
    Size wanted;       // when there is room: what it needs, or what somebody gave it by hand
    Size given;        // as far as there was
};
} // namespace

static const char fit_key[] = "fits-screen"; // on the window

void window_resize_and_move(GtkWindow *window, int width, int height, int x, int y)
{
    gtk_window_resize(window, width, height);
    gtk_container_check_resize(GTK_CONTAINER(window));
    gtk_window_move(window, x, y);
}

static int height_needed(GtkWidget *window, int width)
{
    int height;
    gtk_widget_get_preferred_height_for_width(window, width, nullptr, &height);
    return height;
}

static Fit *fit_of(void *window)
{
    return static_cast<Fit *>(g_object_get_data(G_OBJECT(window), fit_key));
}

static void make_fit(GtkWindow *dialog, Fit &fit)
{
    GtkWidget *window = GTK_WIDGET(dialog);
    const bool is_shown = gtk_widget_get_mapped(window);
    GdkRectangle frame = {};
    Size size, beside = {8, 32}; // as window managers have it
    gtk_window_get_size(dialog, &size.width, &size.height);
    if (is_shown) {
        gdk_window_get_frame_extents(gtk_widget_get_window(window), &frame);
        beside = {frame.width - size.width, frame.height - size.height};
    }
    const GdkRectangle room = work_area_of(window);
    const bool has_other_room = !gdk_rectangle_equal(&room, &fit.room);
    fit.room = room;
    const Size most = {room.width - beside.width, room.height - beside.height};
    GtkRequisition least;
    set_bars(window, {GTK_POLICY_NEVER, GTK_POLICY_NEVER, false});
    gtk_widget_get_preferred_height_for_width(window, std::min(fit.wanted.width, most.width), &least.height, nullptr);
    const bool is_short = least.height > most.height; // also when its lists are as low as they may be
    for (const Bars bars : {Bars{GTK_POLICY_NEVER, GTK_POLICY_AUTOMATIC, is_short},
                            {GTK_POLICY_NEVER, GTK_POLICY_AUTOMATIC, false},
                            {GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC, true}}) {
        set_bars(window, bars);
        gtk_widget_get_preferred_size(window, &least, nullptr);
        if (least.width <= room.width)
            break;
    }
    fit.given = {std::max(std::min(fit.wanted.width, most.width), least.width),
                 std::max(std::min(fit.wanted.height, most.height), least.height)};
    const bool is_wide = fit.wanted.width > most.width, is_high = fit.wanted.height > most.height;
    if (is_wide || is_high)
        gtk_window_set_resizable(dialog, true); // others have all the room that they would like
    if (!is_shown) {
        gtk_window_get_default_size(dialog, &size.width, &size.height);
        gtk_window_set_default_size(dialog, is_wide ? most.width : size.width, is_high ? most.height : size.height);
        return;
    }
    GdkRectangle place = room;
    if (!has_other_room) // somebody may have pushed it over the screen's edge, to see the cells
        gdk_rectangle_union(&room, &frame, &place);
    const int x = std::max(std::min(frame.x, place.x + place.width - beside.width - fit.given.width), place.x),
              y = std::max(std::min(frame.y, place.y + place.height - beside.height - fit.given.height), place.y);
    if (fit.given.width != size.width || fit.given.height != size.height || x != frame.x || y != frame.y)
        window_resize_and_move(dialog, fit.given.width, fit.given.height, x, y);
}

static void before_shown(GtkWindow *dialog, Fit &fit)
{
    GtkWidget *window = GTK_WIDGET(dialog);
    if (GTK_IS_DIALOG(dialog))
        dialog_fit_buttons(GTK_DIALOG(dialog));
    fit_titles(window, dialog);
    if (GTK_IS_DIALOG(dialog) && !GTK_IS_FILE_CHOOSER(dialog)) // the list of files scrolls by itself
        let_dialog_scroll(dialog);
    gtk_window_get_size(dialog, &fit.wanted.width, &fit.wanted.height);
    fit.needed = height_needed(window, fit.wanted.width);
    fit.wanted.height = std::max(fit.wanted.height, fit.needed);
    make_fit(dialog, fit);
    fit.needed = height_needed(window, fit.given.width); // with its bars
}

// A message may have come, a choice brought more fields, an on-screen keyboard taken room.
static void fit_again(GtkWindow *dialog, Fit &fit)
{
    GtkWidget *window = GTK_WIDGET(dialog);
    if (!gtk_widget_get_mapped(window) || dialog_is_rolled_up(window))
        return;
    Size size;
    gtk_window_get_size(dialog, &size.width, &size.height);
    const int before = std::exchange(fit.needed, height_needed(window, size.width));
    const GdkRectangle room = work_area_of(window);
    const bool has_other_room = !gdk_rectangle_equal(&room, &fit.room);
    if (fit.needed <= before && !has_other_room)
        return;
    if (gtk_window_get_resizable(dialog) && size.width != fit.given.width) // by somebody's hand
        fit.wanted.width = size.width;
    if (gtk_window_get_resizable(dialog) && size.height != fit.given.height)
        fit.wanted.height = size.height;
    const int grown = fit.wanted.height + std::max(fit.needed - before, 0); // it may have been made lower than it needs
    fit.wanted.height = std::max(fit.wanted.height, std::min(grown, fit.needed));
    if (has_other_room && GTK_IS_FILE_CHOOSER(dialog))
        fit_chooser_to(window, room);
    make_fit(dialog, fit);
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
        for (const GList *link = windows.get(); link; link = link->next)
            if (Fit *fit = fit_of(link->data))
                fit_again(GTK_WINDOW(link->data), *fit);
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

static void start_fitting()
{
    static bool has_started;
    if (std::exchange(has_started, true))
        return;
    for (const GType field : {GTK_TYPE_SPIN_BUTTON, GTK_TYPE_COMBO_BOX, GTK_TYPE_SCALE}) {
        g_type_class_ref(field); // brings its signals, and stays
        g_signal_override_class_handler("scroll-event", field, G_CALLBACK(wheel_turned));
    }
    static constexpr auto show = +[](GtkWidget *window) {
        if (Fit *fit = fit_of(window); fit && !gtk_widget_get_visible(window))
            before_shown(GTK_WINDOW(window), *fit);
        g_signal_chain_from_overridden_handler(window);
    };
    g_signal_override_class_handler("show", GTK_TYPE_WINDOW, G_CALLBACK(show));
    GdkWindow *root = gdk_get_default_root_window();
    gdk_window_set_events(root, GdkEventMask(gdk_window_get_events(root) | GDK_PROPERTY_CHANGE_MASK));
    gdk_window_add_filter(root, root_changed, nullptr);
    g_signal_connect(gdk_screen_get_default(), "monitors-changed", G_CALLBACK(dialogs_fit_again), nullptr);
}

void dialog_fit_screen(GtkWindow *dialog)
{
    if (fit_of(dialog))
        return;
    start_fitting();
    auto *fit = new Fit{};
    g_object_set_data_full(G_OBJECT(dialog), fit_key, fit, [](gpointer fit) { delete static_cast<Fit *>(fit); });
    g_signal_connect(dialog, "check-resize", G_CALLBACK(dialogs_fit_again), nullptr);
}
