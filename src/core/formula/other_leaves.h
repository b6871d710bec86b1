// A tree in which others take the place of leaves, the nodes that have none below them.

#pragma once

#include "core/formula/expr.h"
#include "core/formula/function.h"

#include <algorithm>
#include <cstring>

struct OpenNode {
    const QdlExpr *node;
    size_t visited; // of the nodes below it
};

// The nodes above the leaf that is looked at. Kept between calls, because whole sheets are rewritten formula by formula.
inline std::vector<OpenNode> nodes_above;

// Whether all of them want one value of that leaf: of a column of cells, the formula reads its own row.
inline bool leaf_is_single()
{
    return std::ranges::all_of(nodes_above, [](const OpenNode &above) {
        const QdlExpr *node = above.node;
        return node->oper == QDL_EXPR_OP_FUNCALL
                   ? !strchr("rA?", function_def_get_arg_type(node->call.func, int(above.visited) - 1))
                   : node->oper <= QDL_EXPR_OP_CAT || expr_op_is_unary(node->oper);
    });
}

// A node like this one over what has become of the nodes below it; null where they all stay.
inline QdlExpr *rebuild(const QdlExpr *node, QdlExpr *const *changed)
{
    const std::span<QdlExpr *const> old = qdl_expr_children(node);
    if (std::all_of(changed, changed + old.size(), [](const QdlExpr *child) { return !child; }))
        return nullptr;
    std::vector<QdlExpr *> children(changed, changed + old.size());
    for (size_t i = 0; i < old.size(); ++i)
        if (!children[i])
            children[i] = qdl_expr_ref(old[i]);
    switch (node->oper) {
    case QDL_EXPR_OP_FUNCALL:
        return qdl_expr_new_funcall(node->call.func, std::move(children));
    case QDL_EXPR_OP_SET:
        return qdl_expr_new_set(std::move(children));
    case QDL_EXPR_OP_ARRAY:
        return qdl_expr_new_array(0, 0, node->array.cols, node->array.rows, children[0]);
    default:
        return expr_op_is_binary(node->oper) ? qdl_expr_new_binary(children[0], node->oper, children[1])
                                             : qdl_expr_new_unary(node->oper, children[0]);
    }
}

// Calls `leaf(node)` for each, in the order in which they are written. Null where all stay.
template <class Function>
QdlExpr *with_other_leaves(const QdlExpr *expr, Function &&leaf)
{
    static std::vector<QdlExpr *> results; // for each node that is done, what takes its place, or null
    nodes_above.assign(1, {expr, 0});
    results.clear();
    while (!nodes_above.empty()) {
        const auto [node, visited] = nodes_above.back();
        const std::span<QdlExpr *const> below = qdl_expr_children(node);
        if (visited < below.size()) {
            ++nodes_above.back().visited;
            nodes_above.push_back({below[visited], 0});
            continue;
        }
        nodes_above.pop_back();
        QdlExpr *result = below.empty() ? leaf(node) : rebuild(node, results.data() + results.size() - below.size());
        results.resize(results.size() - below.size());
        results.push_back(result);
    }
    return results.back();
}
