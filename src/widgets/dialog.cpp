#include "widgets/dialog.h"

#include "base/own.h"
#include "base/places.h"
#include "base/text.h"
#include "core/format/format.h"
#include "widgets/dialog_layout.h"
#include "widgets/pop_up.h"
#include "widgets/stock_image.h"
#include "widgets/waiting_events.h"

#include <gdk/gdkkeysyms.h>
#include <gdk/gdkx.h>
#include <glib/gi18n-lib.h>

#include <algorithm>

// ---- Escape, and the place on the screen

// Runs `action` when Escape is pressed and nothing inside the window has a use for it, such as an open list.
static void on_escape(GtkWindow *window, void (*action)(GtkWindow *))
{
    if (GTK_IS_DIALOG(window)) {
        // A dialog's own Escape acts as if its frame's button had been pressed.
        const auto close = [](GtkWindow *dialog, gpointer function) {
            g_signal_stop_emission_by_name(dialog, "close");
            reinterpret_cast<void (*)(GtkWindow *)>(function)(dialog);
        };
        g_signal_connect(window, "close", G_CALLBACK(+close), reinterpret_cast<gpointer>(action));
        return;
    }
    const auto key = [](GtkWindow *window, GdkEventKey *event, gpointer function) -> gboolean {
        if (event->keyval != GDK_KEY_Escape)
            return false;
        reinterpret_cast<void (*)(GtkWindow *)>(function)(window);
        return true;
    };
    g_signal_connect_after(window, "key-press-event", G_CALLBACK(+key), reinterpret_cast<gpointer>(action));
}

void keypad_writes_decimals(GtkWindow *window)
{
    const auto key = [](GtkWindow *, GdkEventKey *event) -> gboolean {
        if (event->keyval == GDK_KEY_KP_Decimal)
            event->keyval = gdk_unicode_to_keyval(g_utf8_get_char(format_get_decimal().c_str()));
        return false;
    };
    g_signal_connect(window, "key-press-event", G_CALLBACK(+key), nullptr);
}

static bool is_named(GtkWidget *widget, const char *id)
{
    return g_strcmp0(gtk_buildable_get_name(GTK_BUILDABLE(widget)), id) == 0;
}

// As Cancel does, which may have something to undo.
static void cancel_window(GtkWindow *window)
{
    if (GTK_IS_DIALOG(window)) {
        const Owned<GList, g_list_free> buttons(
            gtk_container_get_children(GTK_CONTAINER(gtk_dialog_get_action_area(GTK_DIALOG(window)))));
        for (GList *link = buttons.get(); link; link = link->next)
            if (GtkWidget *button = GTK_WIDGET(link->data); GTK_IS_BUTTON(button) && is_named(button, "cancel_button"))
                return gtk_button_clicked(GTK_BUTTON(button));
    }
    gtk_widget_destroy(GTK_WIDGET(window));
}

static void toplevel_mapped(GtkWindow *window, GtkWidget *toplevel)
{
    if (!gtk_widget_get_mapped(GTK_WIDGET(window)))
        return;
    gtk_window_present(window);
    g_signal_handlers_disconnect_by_data(toplevel, window);
}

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
    bool shows_bar; // so that people see that there is more; not when all has room until a message comes
};
} // namespace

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

// All but the buttons, and the words that say what keeps the first of them from being pressed.
static void let_scroll(GtkBox *area, const Scrolling &scrolling)
{
    if (g_object_get_data(G_OBJECT(area), "scrolls")) // since it was shown
        return;
    g_object_set_data(G_OBJECT(area), "scrolls", area);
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
    gtk_widget_set_margin_end(contents, scrolling.shows_bar ? 6 : 0);
    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), scrolling.sideways, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_overlay_scrolling(GTK_SCROLLED_WINDOW(scrolled), !scrolling.shows_bar);
    gtk_scrolled_window_set_propagate_natural_height(GTK_SCROLLED_WINDOW(scrolled), true);
    gtk_scrolled_window_set_propagate_natural_width(GTK_SCROLLED_WINDOW(scrolled), true);
    gtk_container_add(GTK_CONTAINER(scrolled), contents);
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

// The tabs stay in sight.
static void let_pages_scroll(GtkWidget *widget, gpointer scrolling)
{
    if (GTK_IS_BOX(widget))
        gtk_container_foreach(GTK_CONTAINER(widget), let_pages_scroll, scrolling);
    if (!GTK_IS_NOTEBOOK(widget) || !gtk_notebook_get_show_tabs(GTK_NOTEBOOK(widget)))
        return;
    for (int i = 0; i < gtk_notebook_get_n_pages(GTK_NOTEBOOK(widget)); ++i)
        if (GtkWidget *page = gtk_notebook_get_nth_page(GTK_NOTEBOOK(widget), i); GTK_IS_BOX(page))
            let_scroll(GTK_BOX(page), *static_cast<Scrolling *>(scrolling));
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

// On a small screen many buttons are as wide as their own texts, and stand below each other if that isn't enough.
static void fit_buttons(GtkDialog *dialog)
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

void dialog_fit_screen(GtkWindow *dialog)
{
    if (GTK_IS_DIALOG(dialog))
        fit_buttons(GTK_DIALOG(dialog));
    fit_titles(GTK_WIDGET(dialog), dialog);
    GtkWidget *window = GTK_WIDGET(dialog);
    constexpr int frame_width = 8, frame_height = 32; // of the window manager's
    GdkRectangle room;
    gdk_monitor_get_workarea(gdk_display_get_monitor(gtk_widget_get_display(window), 0), &room);
    const int screen_width = room.width;
    room.width -= frame_width;
    room.height -= frame_height;
    int least_width, width, least_height;
    const auto has_room = [&](int message_height) {
        gtk_widget_get_preferred_width(window, &least_width, &width);
        // Where texts wrap, it is the higher the narrower.
        gtk_widget_get_preferred_height_for_width(window, std::min(width, room.width), &least_height, nullptr);
        return least_width <= screen_width && least_height + message_height <= room.height;
    };
    // The list of files scrolls by itself, and chooser_mapped sees to the rest.
    if (constexpr int message_height = 64;
        GTK_IS_DIALOG(dialog) && !GTK_IS_FILE_CHOOSER(dialog) && !has_room(message_height)) {
        Scrolling scrolling = {least_width > screen_width ? GTK_POLICY_AUTOMATIC : GTK_POLICY_NEVER, !has_room(0)};
        GtkWidget *area = gtk_dialog_get_content_area(GTK_DIALOG(dialog)), *focus = gtk_window_get_focus(dialog);
        gtk_container_foreach(GTK_CONTAINER(area), hide_while_empty, nullptr);
        gtk_container_foreach(GTK_CONTAINER(area), let_pages_scroll, &scrolling);
        if (!has_room(message_height))
            let_scroll(GTK_BOX(area), scrolling);
        gtk_window_set_focus(dialog, focus); // what moved has lost it
    }
    GtkRequisition wanted;
    gtk_widget_get_preferred_size(window, nullptr, &wanted);
    const bool is_high = wanted.height > room.height, is_wide = wanted.width > room.width;
    if (!is_high && !is_wide)
        return;
    gtk_window_set_resizable(dialog, true); // others have all the room that they would like
    gtk_window_set_default_size(dialog, is_wide ? room.width : -1, is_high ? room.height : -1);
}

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

// From now on until it has the keyboard.
static void take_keys(GtkWindow *dialog)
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
    take_keys(dialog);
    hand_key(dialog, reinterpret_cast<const GdkEvent *>(event));
}

// ---- Over the parent

void quadrel_set_transient(GtkWindow *toplevel, GtkWindow *window)
{
    g_return_if_fail(GTK_IS_WINDOW(toplevel));
    g_return_if_fail(GTK_IS_WINDOW(window));
    if (!gtk_widget_get_visible(GTK_WIDGET(window)))
        dialog_fit_screen(window);
    keypad_writes_decimals(window);
    gtk_window_set_transient_for(window, toplevel);
    gtk_window_set_position(window, GTK_WIN_POS_CENTER_ON_PARENT);
    static const bool keeps_keys = (g_signal_override_class_handler("unmap", GTK_TYPE_WINDOW, G_CALLBACK(leave)), true);
    (void)keeps_keys;
    g_signal_connect_after(window, "map", G_CALLBACK(take_keys), nullptr);
    if (!gtk_widget_get_mapped(GTK_WIDGET(toplevel)))
        g_signal_connect_object(toplevel, "map", G_CALLBACK(toplevel_mapped), window,
                                GConnectFlags(G_CONNECT_AFTER | G_CONNECT_SWAPPED));
}

void quadrel_non_modal_dialog(GtkWindow *toplevel, GtkWindow *dialog)
{
    quadrel_set_transient(toplevel, dialog);
    gtk_window_set_destroy_with_parent(dialog, true);
    on_escape(dialog, cancel_window);
}

// ---- Texts to lose

void dialog_guard_text(GtkWindow *dialog, GtkTextView *text)
{
    GtkTextBuffer *buffer = gtk_text_view_get_buffer(text);
    gtk_text_buffer_set_modified(buffer, false);
    g_object_set_data_full(G_OBJECT(dialog), "guarded-text", g_object_ref(buffer), g_object_unref);
}

bool dialog_has_new_text(GtkWindow *dialog)
{
    auto *buffer = static_cast<GtkTextBuffer *>(g_object_get_data(G_OBJECT(dialog), "guarded-text"));
    return buffer && gtk_text_buffer_get_modified(buffer);
}

// ---- Running

int quadrel_dialog_run(GtkWindow *parent, GtkDialog *dialog)
{
    g_return_val_if_fail(GTK_IS_DIALOG(dialog), -1);
    fit_buttons(dialog);
    if (parent) {
        g_return_val_if_fail(GTK_IS_WINDOW(parent), -1);
        quadrel_set_transient(parent, GTK_WINDOW(dialog));
        gtk_window_set_destroy_with_parent(GTK_WINDOW(dialog), true);
    }
    on_escape(GTK_WINDOW(dialog),
              [](GtkWindow *window) { gtk_dialog_response(GTK_DIALOG(window), GTK_RESPONSE_CANCEL); });
    const Ref held = Ref<GtkDialog>::share(dialog); // it may end with its parent
    int response;
    do {
        response = gtk_dialog_run(dialog);
    } while (response >= 0);
    gtk_widget_destroy(GTK_WIDGET(dialog));
    return response;
}

static void hide_places(GtkWidget *widget, gpointer)
{
    if (GTK_IS_PLACES_SIDEBAR(widget))
        gtk_widget_hide(widget);
    else if (GTK_IS_CONTAINER(widget))
        gtk_container_forall(GTK_CONTAINER(widget), hide_places, nullptr);
}

// GTK's chooser is larger than the palmtop's screen. Upright it has to do without the list of places.
static void chooser_mapped(GtkWidget *chooser)
{
    const GdkRectangle monitor = monitor_of(chooser);
    if (monitor.width < 600) // how much it needs shows only once it has read its folder
        hide_places(chooser, nullptr);
    int width, height;
    gtk_window_get_size(GTK_WINDOW(chooser), &width, &height);
    constexpr int title = 30;
    if (width > monitor.width || height > monitor.height - title) {
        gtk_window_resize(GTK_WINDOW(chooser), std::min(width, monitor.width),
                          std::min(height, monitor.height - title));
        gtk_window_move(GTK_WINDOW(chooser), monitor.x, monitor.y);
    }
}

bool quadrel_dialog_file_selection(GtkWindow *parent, GtkFileChooser *chooser)
{
    g_return_val_if_fail(GTK_IS_FILE_CHOOSER(chooser) && GTK_IS_DIALOG(chooser), false);
    if (parent)
        quadrel_set_transient(parent, GTK_WINDOW(chooser));
    g_signal_connect_after(chooser, "map", G_CALLBACK(chooser_mapped), nullptr);
    if (gtk_dialog_run(GTK_DIALOG(chooser)) != GTK_RESPONSE_OK)
        return false;
    const OwnedText uri(gtk_file_chooser_get_uri(chooser));
    return bool(uri);
}

// ---- One dialog of a kind

// The parent knows its dialogs by their keys; a dialog that ends takes itself out.
static std::string data_key(const char *key)
{
    return std::string("KeyedDialog ") + key;
}

void quadrel_keyed_dialog(GtkWindow *parent, GtkWindow *dialog, const char *key)
{
    g_return_if_fail(GTK_IS_WINDOW(parent));
    g_return_if_fail(GTK_IS_WINDOW(dialog));
    g_return_if_fail(key != nullptr);
    quadrel_non_modal_dialog(parent, dialog);
    g_object_set_data_full(G_OBJECT(parent), data_key(key).c_str(), new Weak(dialog),
                           [](gpointer entry) { delete static_cast<Weak<GtkWindow> *>(entry); });
}

GtkWindow *quadrel_dialog_raise_if_exists(GtkWindow *parent, const char *key)
{
    g_return_val_if_fail(GTK_IS_WINDOW(parent), nullptr);
    g_return_val_if_fail(key != nullptr, nullptr);
    const auto *entry = static_cast<Weak<GtkWindow> *>(g_object_get_data(G_OBJECT(parent), data_key(key).c_str()));
    if (!entry || !*entry)
        return nullptr;
    if (gtk_widget_get_visible(GTK_WIDGET(entry->get()))) { // it may be waiting for another one
        gtk_window_present(entry->get());
        take_keys(entry->get());
    }
    return entry->get();
}

// ---- Messages

// A dialog with the icon of the message's kind beside its contents.
static GtkWidget *message_dialog(GtkWindow *parent, GtkDialogFlags flags, GtkMessageType type, GtkWidget *contents)
{
    const char *icon = "gtk-dialog-info", *title = N_("Information");
    switch (type) {
    case GTK_MESSAGE_INFO:
        break;
    case GTK_MESSAGE_WARNING:
        icon = "gtk-dialog-warning", title = N_("Warning");
        break;
    case GTK_MESSAGE_QUESTION:
        icon = "gtk-dialog-question", title = N_("Question");
        break;
    case GTK_MESSAGE_ERROR:
        icon = "gtk-dialog-error", title = N_("Error");
        break;
    default:
        g_warning("Unknown GtkMessageType %d", type);
    }
    GtkWidget *dialog = gtk_dialog_new_with_buttons(_(title), parent, flags, nullptr, nullptr);
    GtkWidget *image = stock_image_new(icon, GTK_ICON_SIZE_DIALOG);
    gtk_widget_set_valign(image, GTK_ALIGN_START);
    GtkWidget *row = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 12);
    gtk_box_pack_start(GTK_BOX(row), image, false, true, 0);
    gtk_box_pack_start(GTK_BOX(row), contents, true, true, 0);
    gtk_box_pack_start(GTK_BOX(gtk_dialog_get_content_area(GTK_DIALOG(dialog))), row, true, true, 0);
    dialog_dress(dialog);
    gtk_widget_show_all(row);
    return dialog;
}

GtkWidget *quadrel_message_dialog_new(GtkWindow *parent, GtkDialogFlags flags, GtkMessageType type, const char *primary,
                                      const char *secondary)
{
    std::string markup;
    if (primary)
        markup = "<b>" + std::string(OwnedText(g_markup_escape_text(primary, -1)).get()) + "</b>";
    if (primary && secondary)
        markup += "\n\n";
    if (secondary)
        markup += OwnedText(g_markup_escape_text(secondary, -1)).get();
    GtkWidget *label = gtk_label_new(nullptr);
    gtk_label_set_markup(GTK_LABEL(label), markup.c_str());
    gtk_label_set_line_wrap(GTK_LABEL(label), true);
    gtk_label_set_line_wrap_mode(GTK_LABEL(label), PANGO_WRAP_WORD_CHAR); // a file's name may be one long word
    gtk_label_set_max_width_chars(GTK_LABEL(label), 50);
    gtk_label_set_yalign(GTK_LABEL(label), 0);
    GtkWidget *dialog = message_dialog(parent, flags, type, label);
    gtk_window_set_resizable(GTK_WINDOW(dialog), false);
    return dialog;
}

static GtkWidget *notice_new(GtkWindow *parent, GtkMessageType type, const char *text)
{
    GtkWidget *dialog = quadrel_message_dialog_new(parent, GTK_DIALOG_DESTROY_WITH_PARENT, type, nullptr, text);
    gtk_dialog_add_button(GTK_DIALOG(dialog), _("_OK"), GTK_RESPONSE_OK);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog), GTK_RESPONSE_OK);
    return dialog;
}

void quadrel_notice(GtkWindow *parent, GtkMessageType type, const char *text)
{
    quadrel_dialog_run(parent, GTK_DIALOG(notice_new(parent, type, text)));
}

static void forget_slot(GtkWidget *notice)
{
    g_signal_handlers_disconnect_matched(notice, G_SIGNAL_MATCH_FUNC, 0, 0, nullptr,
                                         reinterpret_cast<gpointer>(gtk_widget_destroyed), nullptr);
}

void quadrel_notice_nonmodal(GtkWindow *parent, GtkWidget **slot, GtkMessageType type, const char *text)
{
    if (*slot)
        gtk_widget_destroy(*slot);
    *slot = notice_new(nullptr, type, text);
    g_signal_connect(*slot, "response", G_CALLBACK(gtk_widget_destroy), nullptr);
    g_signal_connect(*slot, "destroy", G_CALLBACK(gtk_widget_destroyed), slot);
    if (parent) {
        // The slot usually lies in the parent's own record, which is gone when the parent takes the notice along. So this
        // stands before the window becomes transient.
        g_signal_connect_object(parent, "destroy", G_CALLBACK(forget_slot), *slot, G_CONNECT_SWAPPED);
        quadrel_non_modal_dialog(parent, GTK_WINDOW(*slot));
    }
    gtk_widget_show(*slot);
}

bool quadrel_dialog_question_yes_no(GtkWindow *parent, const char *text, bool default_yes)
{
    GtkWidget *dialog =
        quadrel_message_dialog_new(parent, GTK_DIALOG_DESTROY_WITH_PARENT, GTK_MESSAGE_QUESTION, nullptr, text);
    gtk_dialog_add_buttons(GTK_DIALOG(dialog), _("_No"), GTK_RESPONSE_NO, _("_Yes"), GTK_RESPONSE_YES, nullptr);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog), default_yes ? GTK_RESPONSE_YES : GTK_RESPONSE_NO);
    return quadrel_dialog_run(parent, GTK_DIALOG(dialog)) == GTK_RESPONSE_YES;
}

GtkWidget *quadrel_button_new_with_stock_image(const char *text, const char *stock_id)
{
    GtkWidget *button = gtk_button_new_with_mnemonic(text);
    if (GtkWidget *image = stock_id ? stock_image_new(stock_id, GTK_ICON_SIZE_BUTTON) : nullptr)
        gtk_button_set_image(GTK_BUTTON(button), image); // seen where the desktop wants icons on buttons
    return button;
}

GtkWidget *quadrel_dialog_add_button(GtkDialog *dialog, const char *text, const char *stock_id, int response)
{
    g_return_val_if_fail(GTK_IS_DIALOG(dialog), nullptr);
    g_return_val_if_fail(text != nullptr, nullptr);
    GtkWidget *button = quadrel_button_new_with_stock_image(text, stock_id);
    gtk_widget_set_can_default(button, true);
    gtk_widget_show(button);
    gtk_dialog_add_action_widget(dialog, button, response);
    return button;
}

// ---- Trees of messages

enum { DEEPEST_TAG = 8, INDENT = 12 };

static void append_errors(GtkTextBuffer *buffer, const ErrorInfo *error, int depth)
{
    GtkTextIter end;
    gtk_text_buffer_get_end_iter(buffer, &end);
    const char *several = error->severity == QDL_WARNING ? _("Multiple warnings") : _("Multiple errors");
    const std::string line = error->msg.value_or(several) + "\n";
    gtk_text_buffer_insert_with_tags_by_name(buffer, &end, line.c_str(), -1,
                                             text_printf("errorinfotag%i", std::min(depth, int(DEEPEST_TAG))).c_str(),
                                             nullptr);
    for (const OwnedError &detail : error->details)
        append_errors(buffer, detail.get(), depth + 1);
}

GtkWidget *quadrel_error_info_dialog_new(const ErrorInfo *error)
{
    g_return_val_if_fail(error != nullptr, nullptr);
    GtkWidget *view = gtk_text_view_new();
    gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(view), GTK_WRAP_WORD);
    gtk_text_view_set_editable(GTK_TEXT_VIEW(view), false);
    gtk_text_view_set_cursor_visible(GTK_TEXT_VIEW(view), false);
    gtk_text_view_set_pixels_below_lines(GTK_TEXT_VIEW(view),
                                         gtk_text_view_get_pixels_inside_wrap(GTK_TEXT_VIEW(view)) + 3);
    GtkTextBuffer *buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(view));
    const int bold_levels = error->msg ? 1 : 2;
    for (int level = 0; level <= DEEPEST_TAG; ++level)
        gtk_text_buffer_create_tag(buffer, text_printf("errorinfotag%i", level).c_str(), "left-margin", INDENT * level,
                                   "right-margin", INDENT * level, "weight",
                                   level < bold_levels ? PANGO_WEIGHT_BOLD : PANGO_WEIGHT_NORMAL, nullptr);
    append_errors(buffer, error, 0);

    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(scrolled), GTK_SHADOW_ETCHED_IN);
    gtk_scrolled_window_set_min_content_width(GTK_SCROLLED_WINDOW(scrolled), 300); // on a small screen
    gtk_scrolled_window_set_min_content_height(GTK_SCROLLED_WINDOW(scrolled), 100);
    gtk_container_add(GTK_CONTAINER(scrolled), view);
    GtkWidget *dialog =
        message_dialog(nullptr, GTK_DIALOG_DESTROY_WITH_PARENT,
                       error->severity <= QDL_WARNING ? GTK_MESSAGE_WARNING : GTK_MESSAGE_ERROR, scrolled);
    const GdkRectangle screen = monitor_of(dialog);
    gtk_widget_set_size_request(dialog, screen.width / 3, screen.width / 4);
    gtk_dialog_add_button(GTK_DIALOG(dialog), _("_Close"), GTK_RESPONSE_CLOSE);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog), GTK_RESPONSE_CLOSE);
    return dialog;
}

void quadrel_error_info_dialog_show(GtkWindow *parent, const ErrorInfo *error)
{
    quadrel_dialog_run(parent, GTK_DIALOG(quadrel_error_info_dialog_new(error)));
}

// ---- Help

// The viewer stands beside this program, also where nothing is installed.
static std::string help_viewer()
{
    const OwnedText self(g_file_read_link("/proc/self/exe", nullptr));
    const OwnedText folder(g_path_get_dirname(self ? self.get() : ""));
    const std::string beside = std::string(folder.get()) + "/helpview";
    return g_file_test(beside.c_str(), G_FILE_TEST_IS_EXECUTABLE) ? beside : "helpview";
}

bool quadrel_help_display(const char *link, GError **error)
{
    g_return_val_if_fail(link != nullptr, false);
    std::string viewer = help_viewer(), page = qdl_help_file("quadrel.html");
    if (*link)
        page += std::string("#") + link;
    char *arguments[] = {viewer.data(), page.data(), nullptr};
    return g_spawn_async(nullptr, arguments, nullptr, G_SPAWN_SEARCH_PATH, nullptr, nullptr, nullptr, error);
}

static void open_help(GtkWidget *, const char *link)
{
    quadrel_help_display(link);
}

static void connect_help(GtkWidget *widget, const char *signal, const char *link)
{
    g_signal_connect_data(
        widget, signal, G_CALLBACK(open_help), g_strdup(link), [](gpointer text, GClosure *) { g_free(text); },
        GConnectFlags(0));
}

void quadrel_init_help_button(GtkWidget *button, const char *link)
{
    GtkWidget *box = gtk_widget_get_parent(button);
    if (GTK_IS_BUTTON_BOX(box))
        gtk_button_box_set_child_secondary(GTK_BUTTON_BOX(box), button, true);
    connect_help(button, "clicked", link);
}

void quadrel_pbox_init_help(GtkWidget *dialog, const char *link)
{
    connect_help(dialog, "help", link);
}
