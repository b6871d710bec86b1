// A list for tree views whose rows aren't stored: it asks for a cell's value when the cell is drawn.
//
// Long lists are quick in a view with "fixed-height-mode" and columns of fixed sizing; otherwise GTK measures every
// row.

#pragma once

#include "base/object.h"

#include <gtk/gtk.h>

#include <functional>
#include <vector>

// Sets the value, which is of its column's type already.
using LazyListGetValue = std::function<void(int row, int column, GValue *value)>;

struct QuadrelLazyListFields {
    int rows = 0;
    std::vector<GType> column_types;
    LazyListGetValue get_value; // empty: so are the cells
};
struct QuadrelLazyList : GObject, QuadrelLazyListFields {};
struct QuadrelLazyListClass : GObjectClass {};
GType quadrel_lazy_list_get_type();
inline bool QUADREL_IS_LAZY_LIST(const void *object)
{
    return object_is_a(object, quadrel_lazy_list_get_type());
}

QuadrelLazyList *quadrel_lazy_list_new(LazyListGetValue get_value, const std::vector<GType> &column_types);
void quadrel_lazy_list_add_column(QuadrelLazyList *ll, int count, GType type);

// Rows come and go at the end. Views are told of each.
void quadrel_lazy_list_set_rows(QuadrelLazyList *ll, int rows);
