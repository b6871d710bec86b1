/*
 * Translates between row numbers and GTK's paths and iterators, fills lists with columns and
 * texts, and lets a click or a letter begin editing. Row numbers are the first index of a path, so
 * they suit flat lists. The two editing handlers get the list's column as their data; both ask
 * can_edit first and then set the cursor with editing on.
 */
#include "widgets/tree_rows.h"

#include "base/own.h"

#include <algorithm>

int tree_view_row_height(GtkTreeView *list)
{
    int text, gap;
    gtk_tree_view_column_cell_get_size(gtk_tree_view_get_column(list, 0), nullptr, nullptr, nullptr, nullptr, &text);
    gtk_widget_style_get(GTK_WIDGET(list), "vertical-separator", &gap, nullptr);
    return text + gap;
}

bool qdl_tree_model_iter_prev(GtkTreeModel *model, GtkTreeIter *iter)
{
    GtkTreePath *path = gtk_tree_model_get_path(model, iter);
    // At the first row gtk_tree_path_prev fails, and the iterator isn't touched because the second
    // call is skipped.
    const bool moved = gtk_tree_path_prev(path) && gtk_tree_model_get_iter(model, iter, path);
    gtk_tree_path_free(path);
    return moved;
}

void tree_view_select_row(GtkTreeView *list, int row)
{
    // Row -1 becomes row 0 here: the cursor goes there, and the selection this makes is taken away
    // again below.
    const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_path_new_from_indices(std::max(row, 0), -1));
    gtk_tree_view_set_cursor(list, path.get(), nullptr, false);
    if (row < 0)
        gtk_tree_selection_unselect_all(gtk_tree_view_get_selection(list));
    else
        // GTK shows the rows below it when the list has no size yet, unless it is told where in the list the row shall be.
        gtk_tree_view_scroll_to_cell(list, path.get(), nullptr, gtk_widget_get_allocated_height(GTK_WIDGET(list)) <= 1,
                                     0.5, 0);
}

int tree_selection_get_row(GtkTreeSelection *selection)
{
    GtkTreeModel *model;
    GtkTreeIter iter;
    // GTK answers this only for selections of at most one row; a list with multiple selection
    // can't be asked this way.
    if (!gtk_tree_selection_get_selected(selection, &model, &iter))
        return -1;
    const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_model_get_path(model, &iter));
    return gtk_tree_path_get_indices(path.get())[0];
}

GtkTreeViewColumn *tree_view_add_text_column(GtkTreeView *list, const char *title, int column)
{
    GtkTreeViewColumn *added =
        gtk_tree_view_column_new_with_attributes(title, gtk_cell_renderer_text_new(), "text", column, nullptr);
    gtk_tree_view_column_set_sort_column_id(added, column);
    gtk_tree_view_append_column(list, added);
    return added;
}

GtkTreeViewColumn *tree_view_add_name_column(GtkTreeView *list, const char *title, int column, int least_width)
{
    GtkTreeViewColumn *added = tree_view_add_text_column(list, title, column);
    // Frees the list alone; the renderers in it stay the column's.
    const Owned<GList, g_list_free> cells(gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(added)));
    g_object_set(cells->data, "ellipsize", PANGO_ELLIPSIZE_MIDDLE, nullptr);
    gtk_tree_view_column_set_min_width(added, least_width);
    return added;
}

static bool can_edit(GtkTreeViewColumn *column, GtkTreePath *path)
{
    GtkTreeModel *rows = gtk_tree_view_get_model(GTK_TREE_VIEW(gtk_tree_view_column_get_tree_view(column)));
    GtkTreeIter iter;
    if (!gtk_tree_model_get_iter(rows, &iter, path))
        return false;
    // Whether a cell can be edited may differ from row to row, and the renderer holds the values
    // of the row it was last used for. It has to be loaded with this one before it is asked.
    gtk_tree_view_column_cell_set_cell_data(column, rows, &iter, false, false);
    const Owned<GList, g_list_free> renderers(gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(column)));
    gboolean editable;
    g_object_get(renderers->data, "editable", &editable, nullptr);
    return editable;
}

void tree_view_set_texts(GtkTreeView *list, const std::vector<std::string> &texts, const char *title)
{
    const Ref rows(gtk_list_store_new(1, G_TYPE_STRING));
    for (const std::string &text : texts)
        gtk_list_store_insert_with_values(rows.get(), nullptr, -1, 0, text.c_str(), -1);
    // The view takes a reference of its own, so the store outlives `rows`. It is set when filled,
    // which spares the view a signal for each row.
    gtk_tree_view_set_model(list, GTK_TREE_MODEL(rows.get()));
    if (gtk_tree_view_get_n_columns(list) == 0)
        gtk_tree_view_append_column(
            list, gtk_tree_view_column_new_with_attributes(title, gtk_cell_renderer_text_new(), "text", 0, nullptr));
}

static gboolean list_key(GtkWidget *list, const GdkEventKey *event)
{
    // True stops the key here, so the list's own handling of Enter runs only when nothing could be
    // activated.
    return (event->keyval == GDK_KEY_Return || event->keyval == GDK_KEY_KP_Enter) &&
           gtk_window_activate_default(GTK_WINDOW(gtk_widget_get_toplevel(list)));
}

void tree_view_enters(GtkTreeView *list)
{
    g_signal_connect(list, "key-press-event", G_CALLBACK(list_key), nullptr);
}

static gboolean row_pressed(GtkTreeView *list, GdkEventButton *event, GtkTreeViewColumn *column)
{
    GtkTreePath *path;
    GtkTreeViewColumn *pressed;
    // The position counts from the window that got the event, and GTK looks up rows by positions
    // in the bin window; a click on a header comes from another one. A path exists only when a row
    // was hit, so it is owned after this test.
    if (event->window != gtk_tree_view_get_bin_window(list) ||
        !gtk_tree_view_get_path_at_pos(list, int(event->x), int(event->y), &path, &pressed, nullptr, nullptr))
        return false;
    const Owned<GtkTreePath, gtk_tree_path_free> owned(path);
    if ((gtk_tree_view_get_reorderable(list) && pressed != column) || !can_edit(column, path))
        return false;
    gtk_widget_grab_focus(GTK_WIDGET(list));
    // Edits `column` even if another one was pressed, which can happen only in a list whose rows
    // can't be dragged.
    gtk_tree_view_set_cursor(list, path, column, true);
    return true;
}

// The editor gets the letter that opened it.
static gboolean row_typed(GtkTreeView *list, GdkEventKey *event, GtkTreeViewColumn *column)
{
    // Keys without a character, such as arrows, give 0 and drop out with the space and control
    // characters.
    const gunichar letter = gdk_keyval_to_unicode(event->keyval);
    if (letter <= ' ' || !g_unichar_isprint(letter) || event->state & (GDK_CONTROL_MASK | GDK_MOD1_MASK))
        return false;
    GtkTreePath *path;
    gtk_tree_view_get_cursor(list, &path, nullptr);
    const Owned<GtkTreePath, gtk_tree_path_free> owned(path);
    if (!path || !can_edit(column, path))
        return false;
    gtk_tree_view_set_cursor(list, path, column, true);
    // Starting to edit moves the focus to the editor, which is how it is found. If the focus is
    // still on the list, no editor opened and the key goes its usual way.
    GtkWidget *editor = gtk_window_get_focus(GTK_WINDOW(gtk_widget_get_toplevel(GTK_WIDGET(list))));
    if (!editor || editor == GTK_WIDGET(list))
        return false;
    const Owned<GdkEvent, gdk_event_free> again(gdk_event_copy(reinterpret_cast<GdkEvent *>(event)));
    // The copy still names the list's window. g_set_object drops that reference and takes one on
    // the editor's, which gdk_event_free releases.
    g_set_object(&again->key.window, gtk_widget_get_window(editor));
    return gtk_widget_event(editor, again.get());
}

void tree_view_edit_at_click(GtkTreeViewColumn *column)
{
    // The column must have been appended to its list already; before that it has no tree view to
    // connect to.
    GtkWidget *list = gtk_tree_view_column_get_tree_view(column);
    g_signal_connect(list, "button-press-event", G_CALLBACK(row_pressed), column);
    g_signal_connect(list, "key-press-event", G_CALLBACK(row_typed), column);
    // Otherwise letters that row_typed declines, as on a row that can't be edited, would open
    // GTK's own search box.
    gtk_tree_view_set_enable_search(GTK_TREE_VIEW(list), false);
    tree_view_enters(GTK_TREE_VIEW(list));
}
