#include "core/formula/call.h"

#include "core/formula/expr.h"
#include "core/formula/function.h"
#include "core/formula/recalc.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <memory>

Value *function_call_with_list(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv, QdlExprEvalFlags)
{
    QdlFunc *func = ei->func_call->call.func;
    if (func->fn_type == QDL_FUNC_TYPE_STUB)
        qdl_func_load_stub(func);
    if (func->fn_type == QDL_FUNC_TYPE_NODES)
        return func->fn_nodes(ei, argc, argv);
    if (func->fn_type != QDL_FUNC_TYPE_ARGS)
        return value_new_error_NAME(ei->pos);
    if (argc < func->min_args || argc > func->max_args)
        return value_new_error(ei->pos, _("Invalid number of arguments"));
    std::vector<OwnedValue> owned;
    std::vector<const Value *> args(func->max_args + 1);
    for (int i = 0; i < argc; ++i) {
        owned.emplace_back(qdl_expr_eval(argv[i], ei->pos, QDL_EXPR_EVAL_ALLOW_AREA));
        if (owned.back()->type == VALUE_ERROR && func->arg_types[i] != 'E' && func->arg_types[i] != '?')
            return owned.back().release();
        args[i] = owned.back().get();
    }
    return func->fn_args(ei, args.data());
}

Value *function_iterate_do_value(const EvalPos *ep, FunctionIterateCB callback, void *closure, const Value *value,
                                 bool strict, CellWalkFlags flags)
{
    if (value->type == VALUE_ERROR && strict)
        return value_dup(value);
    if (value->type != VALUE_CELLRANGE)
        return callback(ep, value, closure);
    return workbook_foreach_cell_in_range(ep, value, flags, [&](Sheet *sheet, int col, int row, Cell *cell) {
        const EvalPos here = {{col, row}, sheet, cell ? &cell->base : nullptr};
        if (cell) {
            cell_bring_up_to_date(cell);
            if (strict && cell->value->type == VALUE_ERROR)
                return value_new_error_str(&here, cell->value->v_err.mesg);
        }
        return callback(&here, cell ? cell->value : nullptr, closure);
    });
}

Value *function_iterate_argument_values(const EvalPos *ep, FunctionIterateCB callback, void *closure, int argc,
                                        QdlExpr *const *argv, bool strict, CellWalkFlags flags)
{
    for (int i = 0; i < argc; ++i) {
        OwnedValue value(qdl_expr_eval(argv[i], ep, QDL_EXPR_EVAL_ALLOW_AREA | QDL_EXPR_EVAL_ALLOW_EMPTY));
        if (value)
            if (Value *result = function_iterate_do_value(ep, callback, closure, value.get(), strict, flags))
                return result;
    }
    return nullptr;
}
