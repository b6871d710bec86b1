/*
 * Takes input away from the other windows while pages are drawn, and shows a window with a Stop
 * button when that lasts. The constructor grabs input with an invisible widget that swallows
 * events and keeps the keys, and a timer calls show_window later. The destructor gives both back,
 * so input is held for as long as the object lives.
 */
#include "print/print_progress.h"

#include "base/text.h"
#include "widgets/dialog.h"

#include <glib/gi18n-lib.h>

PrintProgress::PrintProgress(GtkWindow *parent, GtkPrintOperation *operation)
    : parent(parent), operation(operation), grabber(Ref<GtkWidget>::sink(gtk_invisible_new())),
      text(_("Preparing the pages"))
{
    static constexpr auto keep = +[](GtkWidget *, GdkEvent *event, PrintProgress *progress) -> gboolean {
        if (event->type == GDK_KEY_PRESS || event->type == GDK_KEY_RELEASE)
            progress->typed.emplace_back(gdk_event_copy(event));
        return true;
    };
    g_signal_connect(grabber.get(), "event", G_CALLBACK(keep), this);
    gtk_widget_show(grabber.get());
    gtk_grab_add(grabber.get());
    constexpr guint SOON = 400; // milliseconds; a few pages are drawn before that
    soon = Timer(
        SOON,
        [](void *progress) -> gboolean {
            static_cast<PrintProgress *>(progress)->show_window();
            return G_SOURCE_REMOVE;
        },
        this);
}

PrintProgress::~PrintProgress()
{
    if (window)
        gtk_widget_destroy(window);
    gtk_grab_remove(grabber.get());
    gtk_widget_destroy(grabber.get());
    // Only after the grab is gone, or the grabber would be given the keys again.
    if (!typed.empty())
        put_events_first(gdk_window_get_display(typed.front()->any.window), typed);
}

void PrintProgress::show_window()
{
    window = gtk_dialog_new();
    gtk_window_set_title(GTK_WINDOW(window), _("Print"));
    // A modal window takes over the grab when it is shown, which is what lets its button be
    // pressed.
    gtk_window_set_modal(GTK_WINDOW(window), true);
    gtk_window_set_resizable(GTK_WINDOW(window), false);
    label = gtk_label_new(text.c_str());
    gtk_label_set_width_chars(GTK_LABEL(label), 30);
    g_object_set(label, "margin", 12, nullptr);
    gtk_container_add(GTK_CONTAINER(gtk_dialog_get_content_area(GTK_DIALOG(window))), label);
    // Enter that was pressed twice doesn't stop what it began: Escape does.
    gtk_widget_set_can_focus(quadrel_dialog_add_button(GTK_DIALOG(window), _("_Stop"), nullptr, GTK_RESPONSE_CANCEL),
                             false);
    g_signal_connect_swapped(window, "response", G_CALLBACK(gtk_print_operation_cancel), operation);
    g_signal_connect(window, "delete-event", G_CALLBACK(gtk_true), nullptr); // it goes with the last page
    if (parent)
        quadrel_set_transient(parent, GTK_WINDOW(window));
    gtk_widget_show_all(window);
}

void PrintProgress::show_page(int page, int count)
{
    // Kept even without a label: a window that comes later opens with the latest count.
    text = text_printf(_("Printing page %d of %d"), page, count);
    if (label)
        gtk_label_set_text(GTK_LABEL(label), text.c_str());
}
