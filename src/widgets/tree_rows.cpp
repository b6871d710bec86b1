#include "widgets/tree_rows.h"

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
