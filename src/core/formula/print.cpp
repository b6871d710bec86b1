#include "core/formula/print.h"

#include "core/formula/expr.h"
#include "core/formula/function.h"
#include "core/formula/reference_text.h"
#include "core/style/format.h"

#include <glib.h>

QdlExprConventions *qdl_expr_conventions_default;

QdlExprConventions *qdl_expr_conventions_new()
{
    auto *convs = new QdlExprConventions;
    convs->output_cellref = cellref_as_string;
    convs->output_rangeref = rangeref_as_string;
    return convs;
}

void qdl_expr_conventions_free(QdlExprConventions *convs)
{
    delete convs;
}

void parse_util_init()
{
    QdlExprConventions *convs = qdl_expr_conventions_new();
    convs->range_sep_colon = true;
    convs->sheet_sep_exclamation = true;
    convs->dots_in_names = true;
    convs->ref_parser = rangeref_parse;
    qdl_expr_conventions_default = convs;
}

void parse_util_shutdown()
{
    qdl_expr_conventions_free(qdl_expr_conventions_default);
    qdl_expr_conventions_default = nullptr;
}

static void print(std::string &out, const QdlExpr *expr, const ParsePos *pp, int outer, const QdlExprConventions *convs)
{
    const QdlExprOperator &op = expr_operator(expr->oper);
    if (expr_op_is_binary(expr->oper)) {
        const bool parens = op.precedence <= outer;
        if (parens)
            out += '(';
        print(out, expr->binary.left, pp, op.precedence - op.left_associative, convs);
        out += op.text;
        print(out, expr->binary.right, pp, op.precedence - op.right_associative, convs);
        if (parens)
            out += ')';
        return;
    }
    switch (expr->oper) {
    case QDL_EXPR_OP_FUNCALL:
        out += qdl_func_get_name(expr->call.func);
        out += '(';
        for (int i = 0; i < expr->call.argc; ++i) {
            if (i)
                out += convs->output_argument_sep.empty() ? std::string(1, format_get_arg_sep())
                                                          : convs->output_argument_sep;
            print(out, expr->call.args[i], pp, 0, convs);
        }
        out += ')';
        break;
    case QDL_EXPR_OP_CONSTANT:
        if (expr->constant->type == VALUE_CELLRANGE)
            convs->output_rangeref(out, convs, &expr->constant->v_range, pp);
        else
            value_get_as_gstring(expr->constant, out, convs);
        break;
    case QDL_EXPR_OP_CELLREF:
        convs->output_cellref(out, convs, &expr->ref, pp, false);
        break;
    default:
        g_warn_if_reached();
    }
}

void qdl_expr_as_gstring(std::string &target, const QdlExpr *expr, const ParsePos *pp, const QdlExprConventions *convs)
{
    g_return_if_fail(expr != nullptr);
    g_return_if_fail(pp != nullptr);
    print(target, expr, pp, 0, convs);
}

std::string qdl_expr_as_string(const QdlExpr *expr, const ParsePos *pp, const QdlExprConventions *convs)
{
    std::string text;
    qdl_expr_as_gstring(text, expr, pp, convs);
    return text;
}
