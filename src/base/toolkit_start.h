// How every program with windows starts GTK: one call at its beginning, in place of gtk_init. A header alone, so that the ground
// links no toolkit.

#pragma once

#include "base/own.h"

#include <gtk/gtk.h>

#include <algorithm>
#include <cmath>
#include <string_view>

// The handler stands in place of the toolkit's own, for each object of that type.
inline void take_over(GType type, const char *signal, GCallback handler)
{
    g_type_class_ref(type); // brings its signals, and stays
    g_signal_override_class_handler(signal, type, handler);
}

// And does what that would have done.
template <class Argument>
gboolean leave_to_toolkit(gpointer object, Argument *argument)
{
    gboolean is_done = false;
    g_signal_chain_from_overridden_handler(object, argument, &is_done);
    return is_done;
}

// GTK waits a quarter of a second before a button that a key pressed counts as clicked, and what is typed meanwhile goes into
// the dialog that should be gone. So it counts at once.
inline void let_buttons_answer_at_once()
{
    static constexpr auto click = +[](gpointer button) -> gboolean {
        if (gtk_widget_get_realized(GTK_WIDGET(button)))
            gtk_button_clicked(GTK_BUTTON(button));
        return G_SOURCE_REMOVE;
    };
    static constexpr auto activated = +[](GtkButton *button) {
        GtkWidget *window = gtk_widget_get_toplevel(GTK_WIDGET(button));
        if (!GTK_IS_FILE_CHOOSER(window)) {
            click(button);
            return;
        }
        // To save, it presses the button once more when it has looked at the folder, but takes any other one that has the keys,
        // such as a list of file types, instead.
        if (GTK_IS_BUTTON(gtk_window_get_focus(GTK_WINDOW(window))))
            gtk_widget_grab_focus(GTK_WIDGET(button));
        // A chooser of files looks at them once more after it has pressed its button, and must still be there. What it was
        // pressed for comes right after that, before the next key.
        g_idle_add_full(G_PRIORITY_HIGH, click, g_object_ref(button), g_object_unref);
    };
    take_over(GTK_TYPE_BUTTON, "activate", G_CALLBACK(activated));
}

// Whether a press makes a double click of the one before. To be asked about each press on the widget.
inline bool is_second_press(GtkWidget *widget, const GdkEventButton *event)
{
    static const char last_press[] = "last-press";
    const guint32 before = GPOINTER_TO_UINT(g_object_get_data(G_OBJECT(widget), last_press));
    g_object_set_data(G_OBJECT(widget), last_press, GUINT_TO_POINTER(event->time));
    guint double_click_time;
    g_object_get(gtk_widget_get_settings(widget), "gtk-double-click-time", &double_click_time, nullptr);
    return event->button == 1 && event->time - before <= double_click_time;
}

// A double click chooses a number, not the digits before its point: GTK would choose a word.
inline void let_double_clicks_choose_numbers()
{
    // A field's other windows are the arrows beside the number.
    static constexpr auto is_on_text = +[](GtkEntry *entry, GdkWindow *window) {
        GdkRectangle text;
        GtkAllocation place;
        int x, y;
        gtk_entry_get_text_area(entry, &text);
        gtk_widget_get_allocation(GTK_WIDGET(entry), &place);
        gdk_window_get_position(window, &x, &y);
        return x == place.x + text.x && gdk_window_get_width(window) == text.width;
    };
    static constexpr auto pressed = +[](GtkWidget *entry, GdkEventButton *event) -> gboolean {
        const std::string_view text = gtk_entry_get_text(GTK_ENTRY(entry));
        if (is_second_press(entry, event) && text.find_first_of("0123456789") != text.npos &&
            text.find_first_not_of("0123456789.,+-%") == text.npos && is_on_text(GTK_ENTRY(entry), event->window)) {
            gtk_widget_grab_focus(entry);
            gtk_editable_select_region(GTK_EDITABLE(entry), 0, -1);
            return true;
        }
        return leave_to_toolkit(entry, event);
    };
    take_over(GTK_TYPE_ENTRY, "button-press-event", G_CALLBACK(pressed));
}

// What stands on the page of a notebook stands on the window's own colour, as everything else does.
inline void let_pages_look_like_windows()
{
    GtkCssProvider *css = gtk_css_provider_new();
    gtk_css_provider_load_from_data(css, "notebook > stack:not(:only-child) { background: none; }", -1, nullptr);
    gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(css),
                                              GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
    g_object_unref(css);
}

// After a tap the pointer rests where the pen was, and the tip that comes up there lies on what is tapped next. Taps go through it.
inline void let_taps_go_through_tips()
{
    static constexpr auto mapped = +[](GtkWidget *window) {
        g_signal_chain_from_overridden_handler(window); // it would take the whole window for input again
        if (gtk_window_get_type_hint(GTK_WINDOW(window)) == GDK_WINDOW_TYPE_HINT_TOOLTIP) {
            cairo_region_t *nothing = cairo_region_create();
            gtk_widget_input_shape_combine_region(window, nothing);
            cairo_region_destroy(nothing);
        }
    };
    take_over(GTK_TYPE_WINDOW, "map", G_CALLBACK(mapped));
}

struct ButtonPress {
    double x, y;
    guint32 time;
    const GtkWidget *holder; // of the pointer, before anything opened
    bool is_at_rest;         // the pointer, until the button goes up
};
inline ButtonPress last_press = {};

// A pen slips a little while it taps. That is no drag yet: it would select a letter, which the next one typed replaces, or move what
// was to be chosen. Once the pointer has gone further, all its ways count, so that a drag can end as near as one likes.
inline bool is_slip(const GdkEvent *event)
{
    constexpr double farthest = 3;
    ButtonPress &press = last_press;
    if (event->type == GDK_BUTTON_PRESS)
        press = {event->button.x_root, event->button.y_root, event->button.time, gtk_grab_get_current(), true};
    else if (event->type == GDK_BUTTON_RELEASE)
        press.is_at_rest = false;
    else if (event->type == GDK_MOTION_NOTIFY && press.is_at_rest)
        press.is_at_rest = std::abs(event->motion.x_root - press.x) <= farthest &&
                           std::abs(event->motion.y_root - press.y) <= farthest;
    return event->type == GDK_MOTION_NOTIFY && press.is_at_rest;
}

// A menu may open right below the pen. GTK leaves it open when the pen goes up soon, but after half a second chooses what lies there,
// or closes it. A pen that has rested has chosen nothing, however slow it is.
inline void let_slow_taps_open_menus(GdkEventButton *release)
{
    const GtkWidget *holder = gtk_grab_get_current();
    if (last_press.is_at_rest && holder != last_press.holder && GTK_IS_MENU(holder))
        release->time = last_press.time;
}

// Whoever handles the program's events hands them on to this.
inline void do_event(GdkEvent *event, gpointer = nullptr)
{
    if (event->type == GDK_BUTTON_RELEASE)
        let_slow_taps_open_menus(&event->button);
    if (!is_slip(event))
        gtk_main_do_event(event);
}

// GTK's chooser of files is larger than the palmtop's screen. It may be as low as a few files are high, and upright it has to do
// without the list of places.
inline void fit_chooser(GtkWidget *widget, gpointer is_narrow)
{
    if (GTK_IS_PLACES_SIDEBAR(widget)) {
        static const auto hide = G_CALLBACK(gtk_widget_hide); // it shows itself as often as a disk or a bookmark comes
        g_signal_handlers_disconnect_matched(widget, G_SIGNAL_MATCH_FUNC, 0, 0, nullptr, gpointer(hide), nullptr);
        gtk_widget_set_visible(widget, !is_narrow);
        if (is_narrow)
            g_signal_connect(widget, "show", hide, nullptr);
        gtk_widget_set_size_request(widget, -1, -1);
        return;
    }
    if (GTK_IS_STACK(widget)) // what it says when there are no files needs more, and so does its list of servers
        gtk_stack_set_homogeneous(GTK_STACK(widget), false);
    if (GTK_IS_ENTRY(widget) && is_narrow) // 45 large letters are wider than the screen
        gtk_entry_set_width_chars(GTK_ENTRY(widget), 16);
    if (GTK_IS_CONTAINER(widget))
        gtk_container_forall(GTK_CONTAINER(widget), fit_chooser, is_narrow);
}

inline void fit_chooser_to(GtkWidget *chooser, const GdkRectangle &room)
{
    constexpr int least_width = 600; // how much it needs shows only once it has read its folder
    fit_chooser(chooser, GINT_TO_POINTER(room.width < least_width));
}

// A chooser's button is dead while there is no name, and lives again only a moment after the last letter. Enter comes sooner.
inline void let_choosers_take_names_at_once()
{
    static constexpr auto pressed = +[](GtkWidget *chooser, GdkEventKey *event) -> gboolean {
        GtkWidget *button = gtk_dialog_get_widget_for_response(GTK_DIALOG(chooser), GTK_RESPONSE_OK);
        if (const OwnedText name{gtk_file_chooser_get_uri(GTK_FILE_CHOOSER(chooser))}; name && button)
            gtk_widget_set_sensitive(button, true);
        return leave_to_toolkit(chooser, event);
    };
    take_over(GTK_TYPE_FILE_CHOOSER_DIALOG, "key-press-event", G_CALLBACK(pressed));
}

// When a chooser has read its folder it completes the name, also one that nobody has begun: what is new would be offered the place
// of the only file there.
inline void let_new_names_stay_as_typed()
{
    static constexpr auto insert = +[](GtkEntryCompletion *completion, const char *prefix) -> gboolean {
        GtkWidget *window = gtk_widget_get_toplevel(gtk_entry_completion_get_entry(completion));
        if (GTK_IS_FILE_CHOOSER(window) &&
            gtk_file_chooser_get_action(GTK_FILE_CHOOSER(window)) == GTK_FILE_CHOOSER_ACTION_SAVE)
            return true;
        return leave_to_toolkit(completion, prefix);
    };
    take_over(GTK_TYPE_ENTRY_COMPLETION, "insert-prefix", G_CALLBACK(insert));
}

inline void let_choosers_fit_the_screen()
{
    static constexpr auto mapped = +[](GtkWidget *chooser) {
        g_signal_chain_from_overridden_handler(chooser);
        GdkRectangle room; // beside the desktop's panels
        gdk_monitor_get_workarea(
            gdk_display_get_monitor_at_window(gtk_widget_get_display(chooser), gtk_widget_get_window(chooser)), &room);
        fit_chooser_to(chooser, room);
        int width, height;
        gtk_window_get_size(GTK_WINDOW(chooser), &width, &height);
        constexpr int title = 32;
        if (width > room.width || height > room.height - title) {
            gtk_window_resize(GTK_WINDOW(chooser), std::min(width, room.width), std::min(height, room.height - title));
            gtk_window_move(GTK_WINDOW(chooser), room.x, room.y);
        }
    };
    take_over(GTK_TYPE_FILE_CHOOSER_DIALOG, "map", G_CALLBACK(mapped));
}

// While another program holds the mouse, as window managers do for a moment, no menu opens. GTK goes into its rows all the same, and
// each key and click after that would go to a menu that nobody sees.
inline void let_menus_open_or_end()
{
    static constexpr auto end_unseen = +[](gpointer menu) -> gboolean {
        if (gtk_widget_get_mapped(GTK_WIDGET(menu)))
            return G_SOURCE_REMOVE;
        GtkWidget *title = gtk_menu_get_attach_widget(GTK_MENU(menu)),
                  *bar = title ? gtk_widget_get_parent(title) : nullptr;
        gtk_menu_shell_deactivate(GTK_MENU_SHELL(menu));
        if (GTK_IS_MENU_SHELL(bar))
            gtk_menu_shell_deactivate(GTK_MENU_SHELL(bar));
        return G_SOURCE_REMOVE;
    };
    static GtkMenuShellClass *const menus = GTK_MENU_SHELL_CLASS(g_type_class_ref(GTK_TYPE_MENU));
    static const auto select = menus->select_item;
    menus->select_item = [](GtkMenuShell *menu, GtkWidget *row) {
        select(menu, row);
        if (!gtk_widget_get_mapped(GTK_WIDGET(menu))) // before the next key
            g_idle_add_full(G_PRIORITY_HIGH, end_unseen, g_object_ref(menu), g_object_unref);
    };
}

// False when there is no display.
inline bool start_toolkit(int *argc = nullptr, char ***argv = nullptr)
{
    if (!gtk_init_check(argc, argv))
        return false;
    static const bool is_prepared =
        (gdk_event_handler_set(do_event, nullptr, nullptr), let_buttons_answer_at_once(),
         let_double_clicks_choose_numbers(), let_pages_look_like_windows(), let_taps_go_through_tips(),
         let_choosers_take_names_at_once(), let_new_names_stay_as_typed(), let_choosers_fit_the_screen(),
         let_menus_open_or_end(), true);
    return is_prepared;
}
