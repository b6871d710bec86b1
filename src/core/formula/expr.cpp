#include "core/formula/expr.h"

#include "core/base/record_pool.h"
#include "core/formula/function.h"
#include "core/formula/name.h"
#include "core/formula/print.h"
#include "core/sheet/cell_store.h"

#include <algorithm>
#include <cstring>

static QdlMemChunk *pool;

static const QdlExprOperator operators[] = {
    {"=", 1, true, false, false},  {">", 1, true, false, false},  {"<", 1, true, false, false},
    {">=", 1, true, false, false}, {"<=", 1, true, false, false}, {"<>", 1, true, false, false},
    {"+", 3, true, false, false},  {"-", 3, true, false, false},  {"*", 4, true, false, false},
    {"/", 4, true, false, false},  {"^", 5, false, true, false},  {"&", 2, true, false, false},
    {"", 0, false, false, false},  {"", 0, false, false, false},  {"", 0, false, false, false},
    {"", 0, false, false, false},  {"-", 7, false, false, true},  {"+", 7, false, false, true},
    {"%", 6, false, false, false}, {"", 0, false, false, false},  {"", 0, false, false, false},
    {":", 9, true, false, false},  {" ", 8, true, false, false}};

const QdlExprOperator &expr_operator(QdlExprOp op)
{
    return operators[op];
}

// ---- Making and releasing

static QdlExpr *expr_alloc(QdlExprOp oper)
{
    auto *expr = static_cast<QdlExpr *>(qdl_mem_chunk_alloc(pool));
    expr->oper = oper;
    expr->ref_count = 1;
    return expr;
}

static QdlExpr **as_array(const std::vector<QdlExpr *> &nodes)
{
    auto **array = g_new(QdlExpr *, nodes.size());
    std::copy(nodes.begin(), nodes.end(), array);
    return array;
}

QdlExpr *qdl_expr_new_constant(Value *value)
{
    QdlExpr *expr = expr_alloc(QDL_EXPR_OP_CONSTANT);
    expr->constant = value;
    return expr;
}

QdlExpr *qdl_expr_new_funcall(QdlFunc *func, std::vector<QdlExpr *> args)
{
    g_return_val_if_fail(func, nullptr);
    QdlExpr *expr = expr_alloc(QDL_EXPR_OP_FUNCALL);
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

QdlExpr *qdl_expr_new_set(std::vector<QdlExpr *> members)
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

// A tree may be as deep as a formula is long, so what is below a node waits on a list.
void qdl_expr_unref(QdlExpr *expr)
{
    g_return_if_fail(expr != nullptr);
    g_return_if_fail(expr->ref_count > 0);
    if (--expr->ref_count > 0)
        return;
    std::vector<QdlExpr *> dying = {expr};
    while (!dying.empty()) {
        QdlExpr *node = dying.back();
        dying.pop_back();
        for (QdlExpr *child : qdl_expr_children(node))
            if (--child->ref_count == 0)
                dying.push_back(child);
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
            break;
        case QDL_EXPR_OP_NAME:
            expr_name_unref(node->name.named_expr);
            break;
        default:
            break;
        }
        qdl_mem_chunk_free(pool, node);
    }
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
        return a->name.named_expr == b->name.named_expr && a->name.sheet_scope == b->name.sheet_scope &&
               a->name.workbook_scope == b->name.workbook_scope;
    case QDL_EXPR_OP_CONSTANT:
        return value_equal(a->constant, b->constant);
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
    std::vector<std::pair<const QdlExpr *, const QdlExpr *>> open = {{a, b}};
    while (!open.empty()) {
        std::tie(a, b) = open.back();
        open.pop_back();
        if (a == b)
            continue;
        if (a->oper != b->oper || !same_contents(a, b))
            return false;
        const std::span<QdlExpr *const> below_a = qdl_expr_children(a), below_b = qdl_expr_children(b);
        if (below_a.size() != below_b.size())
            return false;
        for (size_t i = 0; i < below_a.size(); ++i)
            open.emplace_back(below_a[i], below_b[i]);
    }
    return true;
}

std::vector<Sheet *> qdl_expr_referenced_sheets(const QdlExpr *expr)
{
    std::vector<Sheet *> sheets;
    auto meet = [&](Sheet *sheet) {
        if (sheet && std::find(sheets.begin(), sheets.end(), sheet) == sheets.end())
            sheets.insert(sheets.begin(), sheet);
    };
    qdl_expr_find(expr, [&](const QdlExpr *node) {
        if (node->oper == QDL_EXPR_OP_CELLREF)
            meet(node->ref.sheet);
        if (node->oper == QDL_EXPR_OP_CONSTANT && node->constant->type == VALUE_CELLRANGE) {
            meet(node->constant->v_range.a.sheet);
            meet(node->constant->v_range.b.sheet);
        }
        return false;
    });
    return sheets;
}

bool qdl_expr_is_err(const QdlExpr *expr, StandardError error)
{
    g_return_val_if_fail(expr != nullptr, false);
    return expr->oper == QDL_EXPR_OP_CONSTANT && value_error_classify(expr->constant) == error;
}

void expr_init()
{
    pool = qdl_mem_chunk_new("expression pool", sizeof(QdlExpr), 16 * 1024);
}

void expr_shutdown()
{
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
