// What GTK doesn't tell about the rows of a list.

#pragma once

#include <gtk/gtk.h>

#include <string>
#include <vector>

int tree_view_row_height(GtkTreeView *list); // with a text in its first column, also before the list has been shown

// Moves to the row before; false, and nothing moves, at the first one.
bool qdl_tree_model_iter_prev(GtkTreeModel *model, GtkTreeIter *iter);

// Selects a row and shows it; -1: none. A list without a cursor would select its first row as soon as it gets the focus.
void tree_view_select_row(GtkTreeView *list, int row);
int tree_selection_get_row(GtkTreeSelection *selection); // -1 when none is selected

// Enter in the list, which GTK keeps for the list itself, does what the dialog is for.
void tree_view_enters(GtkTreeView *list);

// The list shows these texts and no others, in one column, which it is given when it has none. Their model is a list store.
void tree_view_set_texts(GtkTreeView *list, const std::vector<std::string> &texts, const char *title = nullptr);

// Appends a column that shows texts of the model, and sorts by them when its header is clicked.
GtkTreeViewColumn *tree_view_add_text_column(GtkTreeView *list, const char *title, int column);

// One for names, which are shortened in their middle where they are too long: they often differ in their ends.
GtkTreeViewColumn *tree_view_add_name_column(GtkTreeView *list, const char *title, int column, int least_width);

// A click on a row (where rows can be dragged, on this column), or what is typed there, begins to edit its text in this column
// of a list, where that can be edited. Enter is for the dialog.
void tree_view_edit_at_click(GtkTreeViewColumn *column);
