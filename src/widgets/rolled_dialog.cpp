/*
 * Shrinks a dialog to one field by climbing from that field to the window and hiding what stands
 * beside the path at each level. What was changed is kept in a record attached to the window,
 * which also marks it as rolled up, and unrolling replays that record and drops it. One roll-up
 * has to be undone before the next, as the record alone knows what to bring back.
 */
#include "widgets/rolled_dialog.h"

#include "base/own.h"
#include "widgets/pop_up.h"
#include "widgets/screen_fit.h"

#include <vector>

namespace
{
struct Rolled {
    std::vector<Weak<GtkWidget>> hidden;
    std::vector<Weak<GtkNotebook>> notebooks; // without their tabs
    Weak<GtkWidget> default_button;           // the window forgets a hidden one
    int x, y, width, height;                  // of the window before
};
} // namespace

static const char rolled_key[] = "rolled-dialog"; // on the window

static int grid_row(GtkWidget *grid, GtkWidget *child)
{
    int row;
    gtk_container_child_get(GTK_CONTAINER(grid), child, "top-attach", &row, nullptr);
    return row;
}

// Except for what stands beside it in a grid, such as its label.
static void hide_siblings(GtkWidget *widget, GtkWidget *parent, Rolled *rolled)
{
    const Owned<GList, g_list_free> children(gtk_container_get_children(GTK_CONTAINER(parent)));
    for (GList *link = children.get(); link; link = link->next) {
        auto *child = GTK_WIDGET(link->data);
        // Only the top row counts: with the field in row 3, a label in row 3 stays, but a child
        // that starts in row 2 and reaches into row 3 goes.
        const bool is_beside = GTK_IS_GRID(parent) && grid_row(parent, child) == grid_row(parent, widget);
        // What was hidden already isn't recorded, or unrolling would show it.
        if (is_beside || child == widget || !gtk_widget_get_visible(child))
            continue;
        rolled->hidden.emplace_back(child);
        gtk_widget_hide(child);
    }
}

void dialog_roll_up(GtkWidget *field)
{
    auto *window = GTK_WINDOW(gtk_widget_get_toplevel(field));
    auto *rolled = new Rolled;
    g_object_set_data_full(G_OBJECT(window), rolled_key, rolled,
                           [](gpointer rolled) { delete static_cast<Rolled *>(rolled); });
    rolled->default_button = gtk_window_get_default_widget(window);
    // Size and place have to be read before anything is hidden or moved.
    gtk_window_get_size(window, &rolled->width, &rolled->height);
    gtk_window_get_position(window, &rolled->x, &rolled->y);
    // `field` climbs with the loop, which ends at the window, as that has no parent.
    for (GtkWidget *parent; (parent = gtk_widget_get_parent(field)); field = parent) {
        if (GTK_IS_NOTEBOOK(parent) && gtk_notebook_get_show_tabs(GTK_NOTEBOOK(parent))) {
            gtk_notebook_set_show_tabs(GTK_NOTEBOOK(parent), false);
            rolled->notebooks.emplace_back(GTK_NOTEBOOK(parent));
        }
        hide_siblings(field, parent, rolled);
    }
    int height;
    // Measured after the hiding, so this is the natural height of what is left.
    gtk_widget_get_preferred_height(GTK_WIDGET(window), nullptr, &height);
    int top = monitor_of(GTK_WIDGET(window)).y;
    if (GtkWindow *parent = gtk_window_get_transient_for(window))
        gtk_window_get_position(parent, nullptr, &top);
    window_resize_and_move(window, rolled->width, height, rolled->x, top); // off the cells, over the menus and buttons
}

// `fit_again` asks this and leaves a rolled-up dialog as small as it is.
bool dialog_is_rolled_up(GtkWidget *dialog)
{
    return g_object_get_data(G_OBJECT(dialog), rolled_key);
}

bool dialog_unroll(GtkWidget *field)
{
    GtkWidget *window = gtk_widget_get_toplevel(field);
    auto *rolled = static_cast<Rolled *>(g_object_get_data(G_OBJECT(window), rolled_key));
    if (!rolled)
        return false;
    // Widgets may have been destroyed in the meantime; their weak references are then empty.
    for (const Weak<GtkWidget> &widget : rolled->hidden)
        if (widget)
            gtk_widget_show(widget.get());
    for (const Weak<GtkNotebook> &notebook : rolled->notebooks)
        if (notebook)
            gtk_notebook_set_show_tabs(notebook.get(), true);
    gtk_window_set_default(GTK_WINDOW(window), rolled->default_button.get());
    window_resize_and_move(GTK_WINDOW(window), rolled->width, rolled->height, rolled->x, rolled->y);
    // This only starts a timer, so the record is gone by the time the dialog is fitted.
    dialogs_fit_again(); // the screen may have less room now
    // Deletes `rolled`, which can't be used from here on.
    g_object_set_data(G_OBJECT(window), rolled_key, nullptr);
    gtk_window_present(GTK_WINDOW(window));
    return true;
}
