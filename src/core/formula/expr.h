// Expression trees.
//
// A node is counted by its holders and never changed once it is shared, so that every cell into which a formula is
// filled holds the same tree. A constructor takes over the caller's references to what it is given. Trees may be as deep
// as a formula is long: whoever walks them follows the left side in a loop.

#pragma once

#include "core/formula/descriptor.h"
#include "core/formula/owned_expr.h"

#include <cstdint>
#include <span>
#include <vector>

struct QdlNamedExpr;

// The numbers are stable: 0 to 5 are the comparisons, 0 to 11, 21 and 22 take two operands.
enum QdlExprOp : uint8_t {
    QDL_EXPR_OP_EQUAL,
    QDL_EXPR_OP_GT,
    QDL_EXPR_OP_LT,
    QDL_EXPR_OP_GTE,
    QDL_EXPR_OP_LTE,
    QDL_EXPR_OP_NOT_EQUAL,
    QDL_EXPR_OP_ADD,
    QDL_EXPR_OP_SUB,
    QDL_EXPR_OP_MULT,
    QDL_EXPR_OP_DIV,
    QDL_EXPR_OP_EXP,
    QDL_EXPR_OP_CAT,
    QDL_EXPR_OP_FUNCALL,
    QDL_EXPR_OP_NAME,
    QDL_EXPR_OP_CONSTANT,
    QDL_EXPR_OP_CELLREF,
    QDL_EXPR_OP_UNARY_NEG,
    QDL_EXPR_OP_UNARY_PLUS,
    QDL_EXPR_OP_PERCENTAGE,
    QDL_EXPR_OP_ARRAY,
    QDL_EXPR_OP_SET,
    QDL_EXPR_OP_RANGE_CTOR,
    QDL_EXPR_OP_INTERSECT
};

// Only the member that goes with `oper` has memory.
struct QdlExpr {
    QdlExprOp oper;
    int ref_count;
    union {
        struct {
            QdlExpr *left, *right;
        } binary;
        QdlExpr *operand; // of the unary operators
        struct {
            QdlFunc *func; // a use of it
            QdlExpr **args;
            int argc;
        } call;
        struct {
            QdlNamedExpr *named_expr; // a reference
            Sheet *sheet_scope;       // as written in front of the name, or null
            Workbook *workbook_scope; // null, or the name's own, which may have closed: the name knows it
        } name;
        struct {
            Value *constant; // also ranges and arrays
            // A broken reference: what stood here before a change of another workbook took cells from it, or their sheet
            // went; or null. Whoever undoes the change of this number repairs it, wherever the formula is by then.
            QdlExpr *original;
            uint64_t change;
        };
        CellRef ref;
        // What one cell of an array formula holds. Only the top-left cell's has the formula.
        struct {
            QdlExpr *corner_expr;
            int x, y, cols, rows;
        } array;
        struct {
            QdlExpr **members;
            int count;
        } set;
    };
};

constexpr bool expr_op_is_binary(QdlExprOp op)
{
    return op <= QDL_EXPR_OP_CAT || op >= QDL_EXPR_OP_RANGE_CTOR;
}
constexpr bool expr_op_is_unary(QdlExprOp op)
{
    return op >= QDL_EXPR_OP_UNARY_NEG && op <= QDL_EXPR_OP_PERCENTAGE;
}

// How an operator is written; all zero for kinds that are none.
struct QdlExprOperator {
    const char *text;
    int precedence;
    bool left_associative, right_associative, prefix;
};
const QdlExprOperator &expr_operator(QdlExprOp op);

QdlExpr *qdl_expr_new_constant(Value *value);
QdlExpr *qdl_expr_new_broken(Value *value, QdlExpr *original, uint64_t change); // what is left of a reference
QdlExpr *qdl_expr_new_funcall(QdlFunc *func, std::span<QdlExpr *const> args);
QdlExpr *qdl_expr_new_unary(QdlExprOp op, QdlExpr *operand);
QdlExpr *qdl_expr_new_binary(QdlExpr *left, QdlExprOp op, QdlExpr *right);
QdlExpr *qdl_expr_new_name(QdlNamedExpr *named_expr, Sheet *sheet_scope, Workbook *workbook_scope); // takes a new one
QdlExpr *qdl_expr_new_cellref(const CellRef *ref);
QdlExpr *qdl_expr_new_array(int x, int y, int cols, int rows, QdlExpr *expr); // `expr` null but in the corner
QdlExpr *qdl_expr_new_set(std::span<QdlExpr *const> members);

QdlExpr *qdl_expr_ref(QdlExpr *expr);
bool qdl_expr_is_shared(const QdlExpr *expr);
bool qdl_expr_equal(const QdlExpr *a, const QdlExpr *b);

// The nodes below one node, in the order in which they are written. Names and constants have none.
inline std::span<QdlExpr *const> qdl_expr_children(const QdlExpr *expr)
{
    if (expr_op_is_binary(expr->oper))
        return {reinterpret_cast<QdlExpr *const *>(&expr->binary), 2};
    if (expr_op_is_unary(expr->oper))
        return {&expr->operand, 1};
    switch (expr->oper) {
    case QDL_EXPR_OP_FUNCALL:
        return {expr->call.args, size_t(expr->call.argc)};
    case QDL_EXPR_OP_SET:
        return {expr->set.members, size_t(expr->set.count)};
    case QDL_EXPR_OP_ARRAY:
        return {&expr->array.corner_expr, size_t(expr->array.corner_expr ? 1 : 0)};
    default:
        return {};
    }
}

// The first node, from the top, for which the function answers true; or null.
template <class Function>
const QdlExpr *qdl_expr_find(const QdlExpr *expr, Function &&wanted)
{
    std::vector<const QdlExpr *> open = {expr};
    while (!open.empty()) {
        const QdlExpr *node = open.back();
        open.pop_back();
        if (wanted(node))
            return node;
        const std::span children = qdl_expr_children(node);
        open.insert(open.end(), children.rbegin(), children.rend());
    }
    return nullptr;
}

QdlFunc *qdl_expr_get_func_def(const QdlExpr *expr);
int qdl_expr_get_func_argcount(const QdlExpr *expr);
QdlExpr *qdl_expr_first_func(QdlExpr *expr);
std::vector<Sheet *> qdl_expr_referenced_sheets(const QdlExpr *expr); // each once, last met first
bool qdl_expr_containts_subtotal(const QdlExpr *expr);
// Narrows `range` to the cells in which the tree can stand without a reference leaving the sheet.
void qdl_expr_get_boundingbox(const QdlExpr *expr, Range *range);
Value *qdl_expr_get_range(const QdlExpr *expr);                // new, or null when it isn't a reference
std::vector<Value *> qdl_expr_get_ranges(const QdlExpr *expr); // new values
const Value *qdl_expr_get_constant(const QdlExpr *expr);       // or null
bool qdl_expr_is_rangeref(const QdlExpr *expr);                // it may give a range
bool qdl_expr_is_err(const QdlExpr *expr, StandardError error);
// The top-left cell of the array formula of which the cell at `pos` holds the part `expr`.
Cell *expr_array_corner(const QdlExpr *expr, const Sheet *sheet, const CellPos *pos);

// Finds equal trees and lets their holders share one.
struct ExprTreeSharer;
ExprTreeSharer *expr_tree_sharer_new();
QdlExpr *expr_tree_sharer_share(ExprTreeSharer *es, QdlExpr *e); // one reference for another
void expr_tree_sharer_destroy(ExprTreeSharer *es);
void expr_tree_sharer_counts(const ExprTreeSharer *es, int *nodes_in, int *nodes_stored);

void expr_init();
void expr_shutdown();
