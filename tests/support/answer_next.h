// Answers the question that comes next, which waits in a loop of its own.

#pragma once

#include "base/own.h"

#include <gtk/gtk.h>

inline GtkDialog *modal_dialog() // that is seen now, or null
{
    const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
    for (const GList *node = windows.get(); node; node = node->next)
        if (GTK_IS_DIALOG(node->data) && gtk_window_get_modal(GTK_WINDOW(node->data)) &&
            gtk_widget_get_mapped(GTK_WIDGET(node->data)))
            return GTK_DIALOG(node->data);
    return nullptr;
}

inline void answer_next(int response)
{
    g_timeout_add(
        50, // seldom enough for run_until_quiet
        [](void *response) -> gboolean {
            GtkDialog *dialog = modal_dialog();
            if (dialog)
                gtk_dialog_response(dialog, GPOINTER_TO_INT(response));
            return dialog ? G_SOURCE_REMOVE : G_SOURCE_CONTINUE;
        },
        GINT_TO_POINTER(response));
}
