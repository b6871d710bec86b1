// A widget of a layout, wherever it stands below another one; null when it isn't there.

#pragma once

#include <gtk/gtk.h>

inline GtkWidget *widget_by_id(GtkWidget *within, const char *id)
{
    struct Search {
        const char *id;
        GtkWidget *found;
    } search = {id, nullptr};
    static void (*const look)(GtkWidget *, void *) = [](GtkWidget *widget, void *data) {
        auto *search = static_cast<Search *>(data);
        if (search->found)
            return;
        if (!g_strcmp0(gtk_buildable_get_name(GTK_BUILDABLE(widget)), search->id))
            search->found = widget;
        else if (GTK_IS_CONTAINER(widget))
            gtk_container_forall(GTK_CONTAINER(widget), look, data);
    };
    look(within, &search);
    return search.found;
}
