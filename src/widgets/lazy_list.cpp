/*
 * Gives tree views a flat list that keeps only a row count, the column types and a callback. An
 * iterator carries nothing but its row number, so moving through the list is arithmetic checked
 * against that count. When GTK asks for a cell, the row number is taken out of the iterator again
 * and handed to the callback. Only quadrel_lazy_list_set_rows changes the count, and it tells the
 * views row by row.
 */
#include "widgets/lazy_list.h"

#include "base/own.h"

// Written into each iterator that set_iter fills; nothing here compares it.
constexpr int STAMP = 42;

static QuadrelLazyList *as_list(GtkTreeModel *model)
{
    return reinterpret_cast<QuadrelLazyList *>(model);
}

static int row_of(const GtkTreeIter *iter)
{
    return GPOINTER_TO_INT(iter->user_data);
}

// Whether there is such a row; `iter` stands for it then.
static gboolean set_iter(const QuadrelLazyList *ll, GtkTreeIter *iter, int row)
{
    *iter = {STAMP, GINT_TO_POINTER(row), nullptr, nullptr};
    // The iterator is filled even when the answer is false. With 3 rows, stepping on from row 2
    // leaves row 3 in it and ends the walk.
    return row >= 0 && row < ll->rows;
}

static void fill_interface(GtkTreeModelIface *iface)
{
    iface->get_flags = [](GtkTreeModel *) {
        // Iterators may persist because they hold a row number and rows only come and go at the
        // end: a row that stays keeps its number.
        return GtkTreeModelFlags(GTK_TREE_MODEL_ITERS_PERSIST | GTK_TREE_MODEL_LIST_ONLY);
    };
    iface->get_n_columns = [](GtkTreeModel *model) { return int(as_list(model)->column_types.size()); };
    iface->get_column_type = [](GtkTreeModel *model, int column) {
        const std::vector<GType> &types = as_list(model)->column_types;
        g_return_val_if_fail(column >= 0 && size_t(column) < types.size(), G_TYPE_INVALID);
        return types[size_t(column)];
    };
    iface->get_iter = [](GtkTreeModel *model, GtkTreeIter *iter, GtkTreePath *path) {
        return set_iter(as_list(model), iter, gtk_tree_path_get_indices(path)[0]);
    };
    iface->get_path = [](GtkTreeModel *, GtkTreeIter *iter) {
        return gtk_tree_path_new_from_indices(row_of(iter), -1);
    };
    iface->get_value = [](GtkTreeModel *model, GtkTreeIter *iter, int column, GValue *value) {
        const QuadrelLazyList *ll = as_list(model);
        // The value must have its type before the callback sets it. Without a callback it keeps
        // that type's initial value.
        g_value_init(value, ll->column_types[size_t(column)]);
        if (ll->get_value)
            ll->get_value(row_of(iter), column, value);
    };
    iface->iter_next = [](GtkTreeModel *model, GtkTreeIter *iter) {
        return set_iter(as_list(model), iter, row_of(iter) + 1);
    };
    iface->iter_children = [](GtkTreeModel *model, GtkTreeIter *iter, GtkTreeIter *parent) {
        return gboolean(!parent && set_iter(as_list(model), iter, 0));
    };
    iface->iter_has_child = [](GtkTreeModel *, GtkTreeIter *) { return gboolean(false); };
    // A null iterator asks for the number of top-level rows; a row itself has no children.
    iface->iter_n_children = [](GtkTreeModel *model, GtkTreeIter *iter) { return iter ? 0 : as_list(model)->rows; };
    iface->iter_nth_child = [](GtkTreeModel *model, GtkTreeIter *iter, GtkTreeIter *parent, int n) {
        return gboolean(!parent && set_iter(as_list(model), iter, n));
    };
    iface->iter_parent = [](GtkTreeModel *, GtkTreeIter *, GtkTreeIter *) { return gboolean(false); };
}

GType quadrel_lazy_list_get_type()
{
    static const GType type = [] {
        const GType type = object_class_register<QuadrelLazyList, QuadrelLazyListFields, QuadrelLazyListClass>(
            "QuadrelLazyList", G_TYPE_OBJECT, nullptr);
        object_class_implement<GtkTreeModelIface>(type, GTK_TYPE_TREE_MODEL, fill_interface);
        return type;
    }();
    return type;
}

QuadrelLazyList *quadrel_lazy_list_new(LazyListGetValue get_value, const std::vector<GType> &column_types)
{
    auto *ll = static_cast<QuadrelLazyList *>(g_object_new(quadrel_lazy_list_get_type(), nullptr));
    ll->get_value = std::move(get_value);
    ll->column_types = column_types;
    return ll;
}

void quadrel_lazy_list_add_column(QuadrelLazyList *ll, int count, GType type)
{
    g_return_if_fail(QUADREL_IS_LAZY_LIST(ll));
    if (count > 0)
        ll->column_types.insert(ll->column_types.end(), size_t(count), type);
}

void quadrel_lazy_list_set_rows(QuadrelLazyList *ll, int rows)
{
    // An equal count sends no signal, so this doesn't announce new values in rows that stay.
    g_return_if_fail(QUADREL_IS_LAZY_LIST(ll));
    g_return_if_fail(rows >= 0);
    auto *model = GTK_TREE_MODEL(ll);
    const auto path_of = [](int row) {
        return Owned<GtkTreePath, gtk_tree_path_free>(gtk_tree_path_new_from_indices(row, -1));
    };
    // The count drops before the signal, as GTK expects a deleted row to be gone by then. From 5
    // rows to 3, the paths sent are 4 and then 3.
    while (ll->rows > rows)
        gtk_tree_model_row_deleted(model, path_of(--ll->rows).get());
    while (ll->rows < rows) {
        GtkTreeIter iter;
        // The count rises first, so that a view which looks up the new row during the signal finds
        // it.
        const int row = ll->rows++;
        set_iter(ll, &iter, row);
        gtk_tree_model_row_inserted(model, path_of(row).get(), &iter);
    }
}
