#include "core/formula/eval.h"

#include "core/formula/call.h"
#include "core/formula/expr.h"
#include "core/formula/name.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/style/recognise.h"
#include "core/workbook/workbook.h"

#include <cmath>

static Value *empty_rule(Value *v, QdlExprEvalFlags flags)
{
    if (v && v->type != VALUE_EMPTY)
        return v;
    return flags & QDL_EXPR_EVAL_ALLOW_EMPTY ? nullptr : value_new_int(0);
}

static bool is_number(const Value *v)
{
    return v->type == VALUE_INTEGER || v->type == VALUE_FLOAT || v->type == VALUE_BOOLEAN;
}

static Value *integer_or_float(double d)
{
    return d == std::trunc(d) && std::fabs(d) <= G_MAXINT ? value_new_int(int(d)) : value_new_float(d);
}

static Value *arithmetic(QdlExprOp op, const Value *left, const Value *right, const EvalPos *pos)
{
    const bool real = left->type == VALUE_FLOAT || right->type == VALUE_FLOAT;
    const double a = value_get_as_float(left), b = value_get_as_float(right);
    double result;
    switch (op) {
    case QDL_EXPR_OP_ADD:
        result = a + b;
        break;
    case QDL_EXPR_OP_SUB:
        result = a - b;
        break;
    case QDL_EXPR_OP_MULT:
        result = a * b;
        break;
    case QDL_EXPR_OP_DIV:
        if (b == 0)
            return value_new_error_DIV0(pos);
        result = a / b;
        break;
    default:
        if (a == 0 && b <= 0)
            return value_new_error_NUM(pos);
        result = std::pow(a, b);
    }
    return real ? value_new_float(result) : integer_or_float(result);
}

static Value *number_operand(const QdlExpr *expr, const EvalPos *pos)
{
    Value *v = qdl_expr_eval(expr, pos, QDL_EXPR_EVAL_SCALAR);
    if (v->type == VALUE_ERROR)
        return value_error_set_pos(v, pos);
    bool valid;
    return value_coerce_to_number(v, &valid, pos);
}

static Value *eval_arithmetic(const QdlExpr *expr, const EvalPos *pos)
{
    OwnedValue left(number_operand(expr->binary.left, pos));
    if (!is_number(left.get()))
        return left.release();
    OwnedValue right(number_operand(expr->binary.right, pos));
    if (!is_number(right.get()))
        return right.release();
    return arithmetic(expr->oper, left.get(), right.get(), pos);
}

static Value *eval_cellref(const QdlExpr *expr, const EvalPos *pos)
{
    Sheet *sheet = expr->ref.sheet ? expr->ref.sheet : pos->sheet;
    if (!IS_SHEET(sheet))
        return value_new_error_REF(pos);
    CellPos place;
    cellref_get_abs_pos(&expr->ref, &pos->eval, &place);
    Cell *cell = sheet_cell_get(sheet, place.col, place.row);
    if (!cell)
        return nullptr;
    cell_bring_up_to_date(cell);
    return value_dup(cell->value);
}

Value *qdl_expr_eval(const QdlExpr *expr, const EvalPos *pos, QdlExprEvalFlags flags)
{
    g_return_val_if_fail(expr != nullptr, empty_rule(nullptr, flags));
    g_return_val_if_fail(pos != nullptr, empty_rule(nullptr, flags));
    switch (expr->oper) {
    case QDL_EXPR_OP_CONSTANT:
        return empty_rule(value_dup(expr->constant), flags);
    case QDL_EXPR_OP_CELLREF:
        return empty_rule(eval_cellref(expr, pos), flags);
    case QDL_EXPR_OP_FUNCALL: {
        FunctionEvalInfo ei = {pos, expr};
        return empty_rule(function_call_with_list(&ei, expr->call.argc, expr->call.args, flags), flags);
    }
    case QDL_EXPR_OP_ADD:
    case QDL_EXPR_OP_SUB:
    case QDL_EXPR_OP_MULT:
    case QDL_EXPR_OP_DIV:
    case QDL_EXPR_OP_EXP:
        return eval_arithmetic(expr, pos);
    default:
        return value_new_error_VALUE(pos);
    }
}
