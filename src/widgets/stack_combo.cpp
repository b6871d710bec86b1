/*
 * Shows a stack as a button with a list, in which the marked rows run from the top down to one
 * row. That marking is the tree view's selection, which mark_down_to() sets for the pointer and
 * the arrows alike. Button, pointer and keys end in choose(), which closes the list and emits
 * "pop" with the key of the lowest row, or just closes it when there is no row. The `pressed` flag
 * ties a press in the list to a release that reaches the window instead.
 */
#include "widgets/stack_combo.h"

#include "widgets/pop_up.h"

#include <algorithm>

constexpr int LIST_HEIGHT = 200;

static gpointer key_at(GtkTreeModel *rows, GtkTreePath *path)
{
    GtkTreeIter iter;
    gpointer key = nullptr;
    if (gtk_tree_model_get_iter(rows, &iter, path))
        gtk_tree_model_get(rows, &iter, OV_STACK_KEY, &key, -1);
    return key;
}

// The row at a place of the list, or the last one above it; null when there is none.
static Owned<GtkTreePath, gtk_tree_path_free> row_at(GtkTreeView *list, double x, double y)
{
    GtkTreePath *path = nullptr;
    // Below the last row GTK finds no path. With 3 rows the answer there is row 2, and in an empty
    // list the path stays null.
    if (!gtk_tree_view_get_path_at_pos(list, int(x), int(y), &path, nullptr, nullptr, nullptr))
        if (const int count = gtk_tree_model_iter_n_children(gtk_tree_view_get_model(list), nullptr))
            path = gtk_tree_path_new_from_indices(count - 1, -1);
    return Owned<GtkTreePath, gtk_tree_path_free>(path);
}

static void mark_down_to(GtkTreeView *list, GtkTreePath *row) // null: none
{
    GtkTreeSelection *selection = gtk_tree_view_get_selection(list);
    // Selecting a range only adds to the selection. Without this, going back from row 4 to row 1
    // would leave rows 2 to 4 marked.
    gtk_tree_selection_unselect_all(selection);
    const Owned<GtkTreePath, gtk_tree_path_free> top(gtk_tree_path_new_first());
    if (row)
        gtk_tree_selection_select_range(selection, top.get(), row);
}

static gboolean pointer_moved(GtkWidget *widget, const GdkEventMotion *event, void *)
{
    auto *list = GTK_TREE_VIEW(widget);
    mark_down_to(list, row_at(list, event->x, event->y).get());
    // Keeps the event from the tree view's own handler.
    return true;
}

static gboolean pointer_left(GtkWidget *list, GdkEventCrossing *, void *)
{
    gtk_tree_selection_unselect_all(gtk_tree_view_get_selection(GTK_TREE_VIEW(list)));
    return false;
}

// Its cursor stays with a row, or goes to the last one when that is gone, and GTK shows and marks where it is.
static void opened(GtkWidget *widget, void *)
{
    auto *list = GTK_TREE_VIEW(widget);
    mark_down_to(list, nullptr);
    const Owned<GtkTreePath, gtk_tree_path_free> top(gtk_tree_path_new_first());
    gtk_tree_view_scroll_to_cell(list, top.get(), nullptr, true, 0, 0);
}

static void choose(OvComboStack *combo, GtkTreePath *row)
{
    // Read before anybody is told, since a handler of "pop" may take this very row out of the
    // store.
    const gpointer key = row ? key_at(gtk_tree_view_get_model(GTK_TREE_VIEW(combo->list)), row) : nullptr;
    const auto kept = Ref<OvComboStack>::share(combo); // whoever is told may destroy the combo
    ov_combo_box_popup_hide(combo);
    if (key)
        g_signal_emit_by_name(combo, "pop", key);
}

static gboolean released(GtkWidget *widget, const GdkEventButton *event, OvComboStack *combo)
{
    auto *list = GTK_TREE_VIEW(widget);
    // Cleared ahead of the returns below: the release has arrived here, and released_elsewhere()
    // must not take a later one for it.
    combo->pressed = false;
    if (!ov_combo_box_release_chooses(combo, event))
        return true;
    GdkWindow *window = gtk_tree_view_get_bin_window(list);
    // While the button is held, GTK goes on sending events to the list from outside, with
    // coordinates below 0 or beyond its size. row_at() would turn a place below the list into the
    // last row, so such a release has to be sorted out first. Another window's coordinates can't
    // be compared with this one's.
    const bool over = event->window == window && event->x >= 0 && event->y >= 0 &&
                      event->x < gdk_window_get_width(window) && event->y < gdk_window_get_height(window);
    choose(combo, over ? row_at(list, event->x, event->y).get() : nullptr);
    return true;
}

static gboolean pressed(GtkWidget *, GdkEvent *, OvComboStack *combo)
{
    combo->pressed = true;
    return true; // the list would choose one row
}

// The window has this one, because the button was dragged out of the list.
static gboolean released_elsewhere(GtkWidget *, GdkEvent *, OvComboStack *combo)
{
    // False if the press wasn't in the list, or if released() has dealt with it. Otherwise the
    // list closes without a choice.
    if (std::exchange(combo->pressed, false))
        choose(combo, nullptr);
    return false;
}

static gboolean key_pressed(GtkWidget *, const GdkEventKey *event, OvComboStack *combo)
{
    auto *list = GTK_TREE_VIEW(combo->list);
    const int count = gtk_tree_model_iter_n_children(gtk_tree_view_get_model(list), nullptr);
    // Marks begin at row 0, so their number gives the lowest one: 3 marked rows end at row 2.
    int marked = gtk_tree_selection_count_selected_rows(gtk_tree_view_get_selection(list));
    const auto last_marked = [&] {
        return Owned<GtkTreePath, gtk_tree_path_free>(marked > 0 ? gtk_tree_path_new_from_indices(marked - 1, -1)
                                                                 : nullptr);
    };
    if (pop_up_key_chooses(event)) {
        // With nothing marked this is null, and Enter just closes the list.
        choose(combo, last_marked().get());
        return true;
    }
    switch (event->keyval) {
    case GDK_KEY_Down:
        // Stops at the last row: of 3 rows, 3 stay marked. Up stops at 0, where last_marked() is
        // null and the marks go.
        marked = std::min(marked + 1, count);
        break;
    case GDK_KEY_Up:
        marked = std::max(marked - 1, 0);
        break;
    default:
        return false;
    }
    const auto row = last_marked();
    mark_down_to(list, row.get());
    if (row)
        gtk_tree_view_scroll_to_cell(list, row.get(), nullptr, false, 0, 0);
    return true;
}

static void clicked(GtkWidget *, OvComboStack *combo)
{
    // GTK emits "clicked" for a toggle button also when code switches it. That is no choice of the
    // user's.
    if (_ov_combo_is_updating(combo))
        return;
    // In an empty list this path leads to no row, so key_at() gives null and no "pop" is emitted.
    const Owned<GtkTreePath, gtk_tree_path_free> top(gtk_tree_path_new_first());
    choose(combo, top.get());
}

GType ov_combo_stack_get_type()
{
    static const GType type = object_class_register<OvComboStack, OvComboStackFields, OvComboStackClass>(
        "OvComboStack", ov_combo_box_get_type(), [](OvComboStackClass *klass) {
            g_signal_new("pop", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr, nullptr, G_TYPE_NONE,
                         1, G_TYPE_POINTER);
        });
    return type;
}

GtkWidget *ov_combo_stack_new(GtkListStore *rows, GtkWidget *image)
{
    auto *combo = static_cast<OvComboStack *>(g_object_new(ov_combo_stack_get_type(), nullptr));
    combo->image = image;
    GtkWidget *button = gtk_toggle_button_new();
    gtk_container_add(GTK_CONTAINER(button), image);
    gtk_widget_show_all(button);
    g_signal_connect(button, "clicked", G_CALLBACK(clicked), combo);

    GtkWidget *list = combo->list = gtk_tree_view_new_with_model(GTK_TREE_MODEL(rows));
    gtk_tree_view_set_headers_visible(GTK_TREE_VIEW(list), false);
    // Otherwise letters typed into the list would open GTK's own search field.
    gtk_tree_view_set_enable_search(GTK_TREE_VIEW(list), false);
    gtk_tree_view_append_column(GTK_TREE_VIEW(list),
                                gtk_tree_view_column_new_with_attributes(nullptr, gtk_cell_renderer_text_new(), "text",
                                                                         OV_STACK_LABEL, nullptr));
    // Selecting a range works in this mode only, and mark_down_to() rests on it.
    gtk_tree_selection_set_mode(gtk_tree_view_get_selection(GTK_TREE_VIEW(list)), GTK_SELECTION_MULTIPLE);
    g_signal_connect_after(list, "map", G_CALLBACK(opened), nullptr);
    g_signal_connect(list, "motion-notify-event", G_CALLBACK(pointer_moved), nullptr);
    g_signal_connect(list, "leave-notify-event", G_CALLBACK(pointer_left), nullptr);
    g_signal_connect(list, "button-press-event", G_CALLBACK(pressed), combo);
    g_signal_connect(list, "button-release-event", G_CALLBACK(released), combo);
    g_signal_connect(combo->toplevel.get(), "button-release-event", G_CALLBACK(released_elsewhere), combo);
    // In the popup the window gets a key before the list does. Where key_pressed() answers true,
    // the key ends there, so an arrow isn't counted twice.
    for (GtkWidget *widget : {combo->toplevel.get(), list}) // torn off, the list is in another window
        g_signal_connect(widget, "key-press-event", G_CALLBACK(key_pressed), combo);

    GtkWidget *scroll = gtk_scrolled_window_new(nullptr, nullptr);
    // Never scrolling sideways makes the list as wide as its texts need. Downwards it scrolls
    // within LIST_HEIGHT.
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scroll), GTK_POLICY_NEVER, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_overlay_scrolling(GTK_SCROLLED_WINDOW(scroll), false);
    gtk_widget_set_size_request(scroll, -1, LIST_HEIGHT);
    gtk_container_add(GTK_CONTAINER(scroll), list);
    ov_combo_box_construct(combo, button, scroll);
    return GTK_WIDGET(combo);
}
