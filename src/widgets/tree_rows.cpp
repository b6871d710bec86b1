#include "widgets/tree_rows.h"

#include "core/base/own.h"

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
    const bool moved = gtk_tree_path_prev(path) && gtk_tree_model_get_iter(model, iter, path);
    gtk_tree_path_free(path);
    return moved;
}

void tree_view_select_row(GtkTreeView *list, int row)
{
    const Owned<GtkTreePath, gtk_tree_path_free> path(gtk_tree_path_new_from_indices(std::max(row, 0), -1));
    gtk_tree_view_set_cursor(list, path.get(), nullptr, false);
    if (row < 0)
        gtk_tree_selection_unselect_all(gtk_tree_view_get_selection(list));
    else
        gtk_tree_view_scroll_to_cell(list, path.get(), nullptr, false, 0, 0);
}

int tree_selection_get_row(GtkTreeSelection *selection)
{
    GtkTreeModel *model;
    GtkTreeIter iter;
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
