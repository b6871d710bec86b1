/*
 * Builds, counts, compares, searches and shares the nodes of formula trees. Constructors draw
 * nodes from one pool, which expr_init makes and expr_shutdown destroys, so a node may exist only
 * between the two. The last release of a node frees it and gives up its hold on the nodes below.
 * Searches keep a list of open nodes instead of recursing, and some follow names to what they
 * stand for. The sharer works from the leaves up, puts one node in place of equal ones, and holds
 * references of its own until it is destroyed.
 */
#include "core/formula/expr.h"

#include "base/record_pool.h"
#include "core/formula/function.h"
#include "core/formula/name.h"
#include "core/formula/print.h"
#include "core/sheet/cell_store.h"

#include <algorithm>
#include <cstring>
#include <unordered_map>
#include <unordered_set>

static QdlMemChunk *pool;

// Indexed by QdlExprOp, so the rows must keep the order of the enum: row 16 is the unary minus,
// row 7 the binary one. A higher precedence binds tighter: "*" with 4 goes before "+" with 3.
static const QdlExprOperator operators[] = {
    {"=", 1, true, false, false},  {">", 1, true, false, false},  {"<", 1, true, false, false},
    {">=", 1, true, false, false}, {"<=", 1, true, false, false}, {"<>", 1, true, false, false},
    {"+", 3, true, false, false},  {"-", 3, true, false, false},  {"*", 4, true, false, false},
    {"/", 4, true, false, false},  {"^", 5, false, true, false},  {"&", 2, true, false, false},
    {"", 0, false, false, false},  {"", 0, false, false, false},  {"", 0, false, false, false},
    {"", 0, false, false, false},  {"-", 7, true, false, true},   {"+", 7, true, false, true},
    {"%", 6, true, false, false},  {"", 0, false, false, false},  {"", 0, false, false, false},
    {":", 9, true, false, false},  {" ", 8, true, false, false}};

const QdlExprOperator &expr_operator(QdlExprOp op)
{
    return operators[op];
}

// ---- Making and releasing

static QdlExpr *expr_alloc(QdlExprOp oper)
{
    // Only the kind and the count are filled in here. The constructor must set the union member
    // that goes with the kind before anyone reads or releases the node.
    auto *expr = static_cast<QdlExpr *>(qdl_mem_chunk_alloc(pool));
    expr->oper = oper;
    expr->ref_count = 1;
    return expr;
}

// Copies the pointers without counting them: the caller's references move into the array. For no
// nodes g_new gives null, which g_free accepts later, so a call without arguments needs no special
// case.
static QdlExpr **as_array(std::span<QdlExpr *const> nodes)
{
    auto **array = g_new(QdlExpr *, nodes.size());
    std::copy(nodes.begin(), nodes.end(), array);
    return array;
}

QdlExpr *qdl_expr_new_constant(Value *value)
{
    // Goes through the broken form so that `original` and `change` are set in every constant;
    // releasing and comparing read them without asking further.
    return qdl_expr_new_broken(value, nullptr, 0);
}

QdlExpr *qdl_expr_new_broken(Value *value, QdlExpr *original, uint64_t change)
{
    QdlExpr *expr = expr_alloc(QDL_EXPR_OP_CONSTANT);
    expr->constant = value;
    expr->original = original;
    expr->change = change;
    return expr;
}

QdlExpr *qdl_expr_new_funcall(QdlFunc *func, std::span<QdlExpr *const> args)
{
    g_return_val_if_fail(func, nullptr);
    QdlExpr *expr = expr_alloc(QDL_EXPR_OP_FUNCALL);
    // The function is counted anew, while the references to the arguments are taken over. The
    // caller keeps its own use of the function.
    qdl_func_ref(func);
    expr->call = {func, as_array(args), int(args.size())};
    return expr;
}

QdlExpr *qdl_expr_new_unary(QdlExprOp op, QdlExpr *operand)
{
    QdlExpr *expr = expr_alloc(op);
    expr->operand = operand;
    return expr;
}

QdlExpr *qdl_expr_new_binary(QdlExpr *left, QdlExprOp op, QdlExpr *right)
{
    QdlExpr *expr = expr_alloc(op);
    expr->binary = {left, right};
    return expr;
}

QdlExpr *qdl_expr_new_name(QdlNamedExpr *named_expr, Sheet *sheet_scope, Workbook *workbook_scope)
{
    QdlExpr *expr = expr_alloc(QDL_EXPR_OP_NAME);
    // The node takes its own reference to the name, but holds both scopes as plain pointers
    // without counting them.
    expr->name = {expr_name_ref(named_expr), sheet_scope, workbook_scope};
    return expr;
}

QdlExpr *qdl_expr_new_cellref(const CellRef *ref)
{
    QdlExpr *expr = expr_alloc(QDL_EXPR_OP_CELLREF);
    expr->ref = *ref;
    return expr;
}

QdlExpr *qdl_expr_new_array(int x, int y, int cols, int rows, QdlExpr *corner)
{
    QdlExpr *expr = expr_alloc(QDL_EXPR_OP_ARRAY);
    expr->array = {corner, x, y, cols, rows};
    return expr;
}

QdlExpr *qdl_expr_new_set(std::span<QdlExpr *const> members)
{
    QdlExpr *expr = expr_alloc(QDL_EXPR_OP_SET);
    expr->set = {as_array(members), int(members.size())};
    return expr;
}

QdlExpr *qdl_expr_ref(QdlExpr *expr)
{
    g_return_val_if_fail(expr != nullptr, nullptr);
    g_return_val_if_fail(expr->ref_count > 0, expr);
    ++expr->ref_count;
    return expr;
}

// Gives up what a node holds beside its children. The original of a broken reference belongs here,
// because qdl_expr_children doesn't list it. The array of arguments or members goes too, so the
// children must have been dealt with before.
static void release_contents(const QdlExpr *node)
{
    switch (node->oper) {
    case QDL_EXPR_OP_FUNCALL:
        g_free(node->call.args);
        qdl_func_unref(node->call.func);
        break;
    case QDL_EXPR_OP_SET:
        g_free(node->set.members);
        break;
    case QDL_EXPR_OP_CONSTANT:
        value_release(node->constant);
        if (node->original)
            qdl_expr_unref(node->original);
        break;
    case QDL_EXPR_OP_NAME:
        expr_name_unref(node->name.named_expr);
        break;
    default:
        break;
    }
}

// Frees a node that nobody holds, and what it alone held below it.
static void expr_free(QdlExpr *node)
{
    // Recurses for all children but the first, which the loop takes up next. A sum of a thousand
    // terms is deep on its left side and so needs no deeper stack than a short one.
    while (node) {
        QdlExpr *first = nullptr;
        const std::span children = qdl_expr_children(node);
        for (size_t i = children.size(); i-- > 0;) {
            // Each place counts by itself. If both operands are the same node with a count of 2,
            // the right one takes it to 1 and the left one to 0, and it is freed once.
            if (--children[i]->ref_count > 0)
                continue;
            if (i > 0)
                expr_free(children[i]);
            else
                first = children[i];
        }
        release_contents(node);
        qdl_mem_chunk_free(pool, node);
        node = first;
    }
}

void qdl_expr_unref(QdlExpr *expr)
{
    g_return_if_fail(expr != nullptr);
    g_return_if_fail(expr->ref_count > 0);
    if (--expr->ref_count == 0)
        expr_free(expr);
}

bool qdl_expr_is_shared(const QdlExpr *expr)
{
    g_return_val_if_fail(expr != nullptr, false);
    return expr->ref_count > 1;
}

// ---- Questions

// What two nodes of the same kind hold beside the nodes below them.
static bool same_contents(const QdlExpr *a, const QdlExpr *b)
{
    switch (a->oper) {
    case QDL_EXPR_OP_FUNCALL:
        return a->call.func == b->call.func;
    case QDL_EXPR_OP_NAME:
        // Of the workbook scopes only their presence is compared: the name is the same, so its own
        // workbook is too, and the pointer may be to one that has closed.
        return a->name.named_expr == b->name.named_expr && a->name.sheet_scope == b->name.sheet_scope &&
               !a->name.workbook_scope == !b->name.workbook_scope;
    case QDL_EXPR_OP_CONSTANT:
        // Two broken references that look alike still differ if different changes broke them,
        // since undoing one change must repair only its own.
        return value_equal(a->constant, b->constant) && a->change == b->change &&
               (a->original == b->original || (a->original && b->original && qdl_expr_equal(a->original, b->original)));
    case QDL_EXPR_OP_CELLREF:
        return cellref_equal(&a->ref, &b->ref);
    case QDL_EXPR_OP_ARRAY:
        return a->array.x == b->array.x && a->array.y == b->array.y && a->array.cols == b->array.cols &&
               a->array.rows == b->array.rows;
    default:
        return true;
    }
}

bool qdl_expr_equal(const QdlExpr *a, const QdlExpr *b)
{
    g_return_val_if_fail(a != nullptr, false);
    g_return_val_if_fail(b != nullptr, false);
    std::vector<std::pair<const QdlExpr *, const QdlExpr *>> open = {{a, b}};
    while (!open.empty()) {
        std::tie(a, b) = open.back();
        open.pop_back();
        // The same node on both sides ends this branch at once, which makes comparing trees with
        // shared parts cheap.
        if (a == b)
            continue;
        if (a->oper != b->oper || !same_contents(a, b))
            return false;
        const std::span<QdlExpr *const> below_a = qdl_expr_children(a), below_b = qdl_expr_children(b);
        // The same function may have different numbers of arguments, as in SUM(A1) and SUM(A1,B1).
        // An array cell has a child only in the corner.
        if (below_a.size() != below_b.size())
            return false;
        for (size_t i = 0; i < below_a.size(); ++i)
            open.emplace_back(below_a[i], below_b[i]);
    }
    return true;
}

QdlFunc *qdl_expr_get_func_def(const QdlExpr *expr)
{
    g_return_val_if_fail(expr != nullptr, nullptr);
    g_return_val_if_fail(expr->oper == QDL_EXPR_OP_FUNCALL, nullptr);
    return expr->call.func;
}

int qdl_expr_get_func_argcount(const QdlExpr *expr)
{
    g_return_val_if_fail(expr != nullptr, 0);
    g_return_val_if_fail(expr->oper == QDL_EXPR_OP_FUNCALL, 0);
    return expr->call.argc;
}

// Finds the call that is written first, an outer one before those in its arguments: SUM in
// "1+SUM(MAX(A1),2)". Sets aren't entered.
QdlExpr *qdl_expr_first_func(QdlExpr *expr)
{
    g_return_val_if_fail(expr != nullptr, nullptr);
    std::vector<QdlExpr *> open = {expr};
    while (!open.empty()) {
        QdlExpr *node = open.back();
        open.pop_back();
        if (node->oper == QDL_EXPR_OP_FUNCALL)
            return node;
        if (node->oper == QDL_EXPR_OP_SET)
            continue;
        const std::span children = qdl_expr_children(node);
        // Pushed from the last to the first, so that the leftmost child is on top and is taken
        // next.
        open.insert(open.end(), children.rbegin(), children.rend());
    }
    return nullptr;
}

// Calls `func` for each reference in a tree: a cell is a range whose corners are the same.
template <class Function>
static void each_reference(const QdlExpr *expr, Function &&func)
{
    // The answer is always false, so the search never stops early and visits the whole tree. Names
    // aren't followed, nor are the originals of broken references.
    qdl_expr_find(expr, [&](const QdlExpr *node) {
        if (node->oper == QDL_EXPR_OP_CELLREF)
            func(node->ref, node->ref);
        else if (node->oper == QDL_EXPR_OP_CONSTANT && node->constant->type == VALUE_CELLRANGE)
            func(node->constant->v_range.a, node->constant->v_range.b);
        return false;
    });
}

std::vector<Sheet *> qdl_expr_referenced_sheets(const QdlExpr *expr)
{
    std::vector<Sheet *> sheets;
    g_return_val_if_fail(expr != nullptr, sheets);
    // A cell of an array formula answers with nothing, even the corner, whose formula the search
    // would otherwise enter.
    if (expr->oper == QDL_EXPR_OP_ARRAY)
        return sheets;
    each_reference(expr, [&](const CellRef &a, const CellRef &b) {
        // A reference without a sheet adds nothing. Both corners count, as a range may run from
        // one sheet to another. New sheets go in front: Sheet2!A1+Sheet3!A1 gives Sheet3, then
        // Sheet2.
        for (Sheet *sheet : {a.sheet, b.sheet})
            if (sheet && std::find(sheets.begin(), sheets.end(), sheet) == sheets.end())
                sheets.insert(sheets.begin(), sheet);
    });
    return sheets;
}

// What an active name stands for, through names that stand for names; any other node is itself. Null for a name that
// stands for nothing.
static const QdlExpr *follow_names(const QdlExpr *expr)
{
    while (expr && expr->oper == QDL_EXPR_OP_NAME)
        expr = expr->name.named_expr->active ? expr->name.named_expr->expr : nullptr;
    return expr;
}

bool qdl_expr_containts_subtotal(const QdlExpr *expr)
{
    g_return_val_if_fail(expr != nullptr, false);
    std::vector<const QdlExpr *> trees = {expr}; // this one, and those of the names in it
    // Goes by index because the search appends to `trees` while the loop runs. If a name stands
    // for SUBTOTAL(9,A1:A3), the first round adds that call and the second finds it. A tree is
    // added only once, so a name met again in its own formula doesn't start another round.
    for (size_t i = 0; i < trees.size(); ++i) {
        const auto is_subtotal = [&](const QdlExpr *node) {
            const QdlExpr *meant = follow_names(node);
            if (meant && meant != node && std::find(trees.begin(), trees.end(), meant) == trees.end())
                trees.push_back(meant);
            return node->oper == QDL_EXPR_OP_FUNCALL && strcmp(qdl_func_get_name(node->call.func), "subtotal") == 0;
        };
        if (qdl_expr_find(trees[i], is_subtotal))
            return true;
    }
    return false;
}

// Keeps position + offset within 0 and count - 1. With a count of 100, an offset of -3 moves
// `first` up to 3, and one of 5 moves `last` down to 94.
static void narrow(int offset, int count, int *first, int *last)
{
    if (offset < 0)
        *first = std::max(*first, -offset);
    else
        *last = std::min(*last, count - 1 - offset);
}

void qdl_expr_get_boundingbox(const QdlExpr *expr, Range *range)
{
    g_return_if_fail(expr != nullptr);
    // Starts from what the caller has put in `range` and only narrows it. Absolute columns and
    // rows don't matter, since they stay put wherever the tree goes. Offsets that can't be met
    // together leave a start behind the end.
    each_reference(expr, [&](const CellRef &a, const CellRef &b) {
        for (const CellRef *corner : {&a, &b}) {
            if (corner->col_relative)
                narrow(corner->col, SHEET_MAX_COLS, &range->start.col, &range->end.col);
            if (corner->row_relative)
                narrow(corner->row, SHEET_MAX_ROWS, &range->start.row, &range->end.row);
        }
    });
}

// The caller owns the result. A single cell comes back as a range with equal corners. Ranges that
// have yet to be calculated, such as those of the range and intersection operators, give null,
// though qdl_expr_is_rangeref says yes to them.
Value *qdl_expr_get_range(const QdlExpr *expr)
{
    g_return_val_if_fail(expr != nullptr, nullptr);
    const QdlExpr *meant = follow_names(expr);
    if (meant && meant->oper == QDL_EXPR_OP_CELLREF)
        return value_new_cellrange_unsafe(&meant->ref, &meant->ref);
    if (meant && meant->oper == QDL_EXPR_OP_CONSTANT && meant->constant->type == VALUE_CELLRANGE)
        return value_dup(meant->constant);
    return nullptr;
}

std::vector<Value *> qdl_expr_get_ranges(const QdlExpr *expr)
{
    std::vector<Value *> ranges;
    g_return_val_if_fail(expr != nullptr, ranges);
    if (expr->oper == QDL_EXPR_OP_ARRAY)
        return ranges;
    // In written order and with repeats: A1+A1 gives two values. A name counts if it stands for a
    // reference itself; references inside a longer formula behind it are left out.
    qdl_expr_find(expr, [&](const QdlExpr *node) {
        if (Value *range = qdl_expr_get_range(node))
            ranges.push_back(range);
        return false;
    });
    return ranges;
}

const Value *qdl_expr_get_constant(const QdlExpr *expr)
{
    g_return_val_if_fail(expr != nullptr, nullptr);
    return expr->oper == QDL_EXPR_OP_CONSTANT ? expr->constant : nullptr;
}

bool qdl_expr_is_rangeref(const QdlExpr *expr)
{
    g_return_val_if_fail(expr != nullptr, false);
    const QdlExpr *meant = follow_names(expr);
    // A name that stands for nothing has no node to ask, and is sent to the default as a name.
    switch (meant ? meant->oper : QDL_EXPR_OP_NAME) {
    case QDL_EXPR_OP_FUNCALL:
    case QDL_EXPR_OP_CELLREF:
    case QDL_EXPR_OP_SET:
    case QDL_EXPR_OP_RANGE_CTOR:
    case QDL_EXPR_OP_INTERSECT:
        return true;
    case QDL_EXPR_OP_CONSTANT:
        return meant->constant->type == VALUE_CELLRANGE;
    default:
        return false;
    }
}

bool qdl_expr_is_err(const QdlExpr *expr, StandardError error)
{
    g_return_val_if_fail(expr != nullptr, false);
    return expr->oper == QDL_EXPR_OP_CONSTANT && value_error_classify(expr->constant) == error;
}

Cell *expr_array_corner(const QdlExpr *expr, const Sheet *sheet, const CellPos *pos)
{
    // Each part knows its distance from the corner: from C5 with x 1 and y 2 that leads to B3. The
    // checks below make sure that a corner is really there, and give null otherwise.
    Cell *corner = sheet_cell_get(sheet, pos->col - expr->array.x, pos->row - expr->array.y);
    g_return_val_if_fail(corner != nullptr, nullptr);
    g_return_val_if_fail(cell_has_expr(corner), nullptr);
    g_return_val_if_fail(corner->base.expression->oper == QDL_EXPR_OP_ARRAY, nullptr);
    g_return_val_if_fail(corner->base.expression->array.x == 0, nullptr);
    g_return_val_if_fail(corner->base.expression->array.y == 0, nullptr);
    return corner;
}

// ---- Sharing

namespace
{
// Trees whose parts are shared already: equal parts are the same nodes.
struct SharedHash {
    size_t operator()(const QdlExpr *expr) const
    {
        switch (expr->oper) {
        case QDL_EXPR_OP_CONSTANT:
            return value_hash(expr->constant);
        case QDL_EXPR_OP_CELLREF:
            return cellref_hash(&expr->ref);
        case QDL_EXPR_OP_NAME:
            return std::hash<const void *>()(expr->name.named_expr);
        default:
            break;
        }
        size_t hash = expr->oper;
        // Children are hashed by address, which works only because they have been replaced by
        // their shared nodes before. The function isn't part of the hash: SUM(A1) and MAX(A1)
        // collide, and same_contents tells them apart.
        for (const QdlExpr *child : qdl_expr_children(expr))
            hash = hash * 3 ^ std::hash<const void *>()(child);
        return hash;
    }
};
struct SharedEqual {
    bool operator()(const QdlExpr *a, const QdlExpr *b) const
    {
        return a->oper == b->oper && same_contents(a, b) &&
               std::ranges::equal(qdl_expr_children(a), qdl_expr_children(b));
    }
};
} // namespace

// Each node in `stored` has a reference held by the table, and so has each key of `replaced`, so
// that no address is used again while it is being looked up. The values of `replaced` are borrowed
// from `stored`.
struct ExprTreeSharer {
    std::unordered_set<QdlExpr *, SharedHash, SharedEqual> stored;
    std::unordered_map<QdlExpr *, QdlExpr *> replaced; // what several holders had, and what it became
    int nodes_in = 0;
};

ExprTreeSharer *expr_tree_sharer_new()
{
    return new ExprTreeSharer;
}

// Takes over the reference to `e` and returns one to the shared tree. In A1+A1 the first A1 enters
// the table; the second finds it there and is released, so both operands become one node. Then the
// sum itself is looked up.
QdlExpr *expr_tree_sharer_share(ExprTreeSharer *es, QdlExpr *e)
{
    struct Open {
        QdlExpr **place; // that holds the node
        size_t visited;  // of the nodes below it
        bool has_others; // more than one holder
    };
    std::vector<Open> open = {{&e, 0, false}};
    while (!open.empty()) {
        auto &[place, visited, has_others] = open.back();
        QdlExpr *node = *place;
        if (visited == 0) {
            // Only a node with several holders can be met again. The reference that `replaced`
            // keeps holds the count above one even when the last of these holders comes, so it is
            // still looked up.
            has_others = node->ref_count > 1;
            const auto known = has_others ? es->replaced.find(node) : es->replaced.end();
            if (known != es->replaced.end()) {
                *place = qdl_expr_ref(known->second);
                qdl_expr_unref(node);
                open.pop_back();
                continue;
            }
            ++es->nodes_in;
            // Parts of array formulas are counted but neither stored nor entered, so each cell
            // keeps its own.
            if (node->oper == QDL_EXPR_OP_ARRAY) {
                open.pop_back();
                continue;
            }
        }
        if (const std::span children = qdl_expr_children(node); visited < children.size()) {
            // The place lies in the parent's own memory and is written when the child is done. A
            // parent with other holders may be changed like this, since they find an equal tree
            // there.
            auto *child = const_cast<QdlExpr **>(&children[visited++]);
            // This may move the entries of `open`, and the names bound to its last one are then
            // invalid: `visited` has to be raised before, and nothing may use them after.
            open.push_back({child, 0, false});
            continue;
        }
        const auto [equal, is_new] = es->stored.insert(node);
        *place = qdl_expr_ref(*equal); // for a new one this is the table's reference
        if (has_others)
            es->replaced.emplace(qdl_expr_ref(node), *equal);
        if (!is_new)
            qdl_expr_unref(node);
        open.pop_back();
    }
    return e;
}

void expr_tree_sharer_destroy(ExprTreeSharer *es)
{
    g_return_if_fail(es != nullptr);
    for (const auto &[node, replacement] : es->replaced)
        qdl_expr_unref(node);
    // Works on a copy, as the table reads the nodes themselves to hash and compare them. Trees
    // that callers have received live on by their own references.
    for (QdlExpr *node : std::vector(es->stored.begin(), es->stored.end()))
        qdl_expr_unref(node);
    delete es;
}

// A+A with two separate but equal leaves counts 3 in and 2 stored. A node with several holders is
// counted when it is first met, not when its replacement is looked up.
void expr_tree_sharer_counts(const ExprTreeSharer *es, int *nodes_in, int *nodes_stored)
{
    *nodes_in = es->nodes_in;
    *nodes_stored = int(es->stored.size());
}

// ---- The module

void expr_init()
{
    pool = qdl_mem_chunk_new("expression pool", sizeof(QdlExpr), 128 * 1024);
}

void expr_shutdown()
{
    // Has to come before the pool goes, since writing out a leaked node reads the nodes below it
    // from there.
    qdl_mem_chunk_foreach_leak(
        pool,
        [](void *record, void *) {
            const ParsePos nowhere = {};
            const auto *expr = static_cast<const QdlExpr *>(record);
            fprintf(stderr, "Leaking expression at %p: %s.\n", record,
                    qdl_expr_as_string(expr, &nowhere, qdl_expr_conventions_default).c_str());
        },
        nullptr);
    qdl_mem_chunk_destroy(pool, false);
    pool = nullptr;
}
