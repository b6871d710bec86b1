/*
 * Shows a passing text, a menu at a button, or an error box. The passing text is removed by a
 * timer and so needs a running main loop, whereas the error box runs a loop of its own and returns
 * when it is answered.
 */
#include "panel/tvl/popups.h"

#include "base/own.h"

static constexpr int infoprint_seconds = 3;

void tvl_popup_infoprint(const char *text)
{
    // Shared by later calls and the timer: while `shown` is set, `end` is the timer that will
    // remove it.
    static GtkWidget *shown;
    static guint end;
    if (shown) {
        // The old timer would otherwise take the new text away too early.
        g_source_remove(end);
        gtk_widget_destroy(shown);
    }

    shown = gtk_window_new(GTK_WINDOW_POPUP);
    gtk_window_set_type_hint(GTK_WINDOW(shown), GDK_WINDOW_TYPE_HINT_NOTIFICATION);
    gtk_window_set_position(GTK_WINDOW(shown), GTK_WIN_POS_CENTER_ALWAYS);
    gtk_window_set_resizable(GTK_WINDOW(shown), false); // as high as the text at its full width
    const Ref look(gtk_css_provider_new());
    gtk_css_provider_load_from_data(look.get(), "* { background: #22303c; color: white; border: 1px solid #4f7fb3; }",
                                    -1, nullptr);
    gtk_style_context_add_provider(gtk_widget_get_style_context(shown), GTK_STYLE_PROVIDER(look.get()),
                                   GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
    GtkWidget *label = gtk_label_new(text);
    gtk_label_set_line_wrap(GTK_LABEL(label), true);
    gtk_label_set_max_width_chars(GTK_LABEL(label), 50);
    g_object_set(label, "margin", 16, nullptr);
    gtk_container_add(GTK_CONTAINER(shown), label);
    gtk_widget_show_all(shown);

    end = g_timeout_add_seconds(
        infoprint_seconds,
        [](void *) -> gboolean {
            gtk_widget_destroy(shown);
            // Tells the next call that there is no window to destroy and no timer to remove.
            shown = nullptr;
            return G_SOURCE_REMOVE;
        },
        nullptr);
}

void tvl_popup_menu_position(GtkMenu *menu, GtkWidget *button, const GdkEvent *event)
{
    const GdkRectangle whole{0, 0, gtk_widget_get_allocated_width(button), gtk_widget_get_allocated_height(button)};
    gtk_menu_popup_at_rect(menu, gtk_widget_get_window(button), &whole, GDK_GRAVITY_SOUTH_WEST, GDK_GRAVITY_NORTH_WEST,
                           event);
}

void tvl_error_box(GtkWindow *parent, const char *text)
{
    // The text goes through "%s" so that a percent sign in it isn't taken for a format.
    GtkWidget *box = gtk_message_dialog_new(parent, GTK_DIALOG_MODAL, GTK_MESSAGE_ERROR, GTK_BUTTONS_OK, "%s", text);
    gtk_dialog_run(GTK_DIALOG(box));
    // gtk_dialog_run leaves the box in place after the answer.
    gtk_widget_destroy(box);
}
