/*
 * Makes buttons and menu items around given contents. The button replaces GTK's handling of press,
 * release and keys with its own, and sends "clicked" itself when a release or key counts as a
 * choice.
 */
#include "widgets/choice_button.h"

#include "widgets/combo_box.h"
#include "widgets/compact.h"
#include "widgets/pop_up.h"

static gboolean released(GtkWidget *button, const GdkEventButton *event, void *)
{
    const bool over = event->x >= 0 && event->y >= 0 && event->x < gtk_widget_get_allocated_width(button) &&
                      event->y < gtk_widget_get_allocated_height(button);
    OvComboBox *combo = ov_combo_box_around(button);
    // Inside a combo, the combo also decides whether this release chooses; elsewhere it is enough
    // that the pointer is over the button.
    if ((!combo || ov_combo_box_release_chooses(combo, event)) && over)
        g_signal_emit_by_name(button, "clicked");
    // Stops GtkButton's own release handling in every case.
    return true;
}

static gboolean key_pressed(GtkWidget *button, const GdkEventKey *event, void *)
{
    // Other keys go on to GTK, for instance to move the focus.
    if (!pop_up_key_chooses(event))
        return false;
    g_signal_emit_by_name(button, "clicked");
    return true;
}

GtkWidget *choice_button_new(GtkWidget *contents, const char *tooltip)
{
    GtkWidget *button = gtk_button_new();
    gtk_container_add(GTK_CONTAINER(button), contents);
    gtk_button_set_relief(GTK_BUTTON(button), GTK_RELIEF_NONE);
    gtk_widget_set_tooltip_text(button, tooltip);
    g_signal_connect(button, "button-press-event", G_CALLBACK(gtk_true), nullptr); // it would wait for its release
    g_signal_connect(button, "button-release-event", G_CALLBACK(released), nullptr);
    g_signal_connect(button, "key-press-event", G_CALLBACK(key_pressed), nullptr);
    return button;
}

// Needs none of the handlers above, since a GTK menu itself activates items on release.
GtkWidget *choice_menu_item_new(GtkWidget *contents, const char *tooltip)
{
    GtkWidget *item = gtk_menu_item_new();
    gtk_container_add(GTK_CONTAINER(item), contents);
    gtk_widget_set_tooltip_text(item, tooltip);
    widget_add_css(item, "menuitem { min-width: 12px; }");
    return item;
}
