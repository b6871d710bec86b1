/*
 * Carries out function calls in expressions and walks over the values that arguments hold. A call
 * arrives with its argument expressions; a stub is loaded first, and then the kind of function
 * decides whether it gets those expressions or an array of values. For the latter the arguments
 * are counted, evaluated, converted by the letters in `arg_types`, and, where an area stands in
 * place of a single value, spread so that the function runs once per element. The walks evaluate
 * one argument at a time, descend into sets, ranges and arrays, and stop at the first non-null
 * result.
 */
#include "core/formula/call.h"

#include "core/format/recognise.h"
#include "core/formula/area.h"
#include "core/formula/expr.h"
#include "core/formula/function.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

namespace
{
// The argument values of one call, a slot for each that is possible; null for those not given.
struct Arguments {
    explicit Arguments(int count) : slots(count) {}
    ~Arguments()
    {
        // Releases on each way out of `call_with_args`, early errors included; a value that is to
        // be returned must leave its slot first.
        for (Value *v : slots)
            if (v)
                value_release(v);
    }
    Arguments(const Arguments &) = delete;

    std::vector<Value *> slots;
};

struct IteratedArgument {
    int index;
    Area area;
};
} // namespace

static Value *wrong_count(const EvalPos *pos)
{
    return value_new_error(pos, _("Invalid number of arguments"));
}

// ---- Checking and converting

static bool is_area(const Value *v)
{
    return v && (v->type == VALUE_CELLRANGE || v->type == VALUE_ARRAY);
}

// An argument as a range where it is a reference, be it to a single cell, which isn't evaluated then.
static Value *area_argument(const QdlExpr *expr, const EvalPos *pos, QdlExprEvalFlags allow_empty = {})
{
    Value *v;
    if (expr->oper == QDL_EXPR_OP_CELLREF && (!expr->ref.sheet || IS_SHEET(expr->ref.sheet)))
        v = value_new_cellrange_unsafe(&expr->ref, &expr->ref);
    else
        v = qdl_expr_eval(expr, pos, QDL_EXPR_EVAL_ALLOW_AREA | allow_empty);
    // The function gets no offsets: a reference to the row above, used in row 10, leaves here as
    // row 9.
    if (v && v->type == VALUE_CELLRANGE)
        for (CellRef *corner : {&v->v_range.a, &v->v_range.b})
            cellref_make_abs(corner, corner, pos);
    return v;
}

// One value as the letter asks for it; an error value when the function can't be called with it. Takes over the value,
// which isn't null.
static Value *converted(char letter, Value *v, const EvalPos *pos, bool *failed)
{
    // `failed` is set when the returned value has to become the result of the whole call. Texts
    // aren't made here: for 's' a number passes as it is.
    switch (letter) {
    case 'f':
    case 'b': {
        if (v->type == VALUE_EMPTY)
            return value_new_int(0);
        bool valid;
        v = value_coerce_to_number(v, &valid, pos);
        *failed = !valid;
        return v;
    }
    case 's':
    case 'S':
        *failed = v->type == VALUE_ERROR;
        return v;
    case 'E':
        return v;
    default:
        g_warning("Unknown argument type '%c'", letter);
        return v;
    }
}

// The same for one element of an area, which may be missing.
static Value *converted_element(char letter, const Value *element, const EvalPos *pos, bool *failed)
{
    const bool missing = !element || element->type == VALUE_EMPTY;
    // `converted` takes over what it gets, so it works on a copy and the area keeps its element.
    if (letter == 'f' || letter == 'b')
        return missing ? value_new_int(0) : converted(letter, value_dup(element), pos, failed);
    // For the other letters errors go on to the function, so an error inside an area for 'S'
    // reaches it, whereas a single error value ends the call in `converted`.
    if (letter != 's')
        return element ? value_dup(element) : value_new_empty();
    if (missing)
        return value_new_string("");
    *failed = element->type != VALUE_STRING;
    // Stricter than for a single value: a number inside the area gives #VALUE!, while an error
    // stays itself.
    return element->type == VALUE_STRING || element->type == VALUE_ERROR ? value_dup(element)
                                                                         : value_new_error_VALUE(pos);
}

// ---- Calling

// Calls the function for each element of the areas that stand where it wants single values; the results form an array.
// The areas are of one size.
[[gnu::noinline]] static Value *call_for_each_element(FunctionEvalInfo *ei, const QdlFunc *func, Arguments &args,
                                                      const std::vector<IteratedArgument> &iterated)
{
    const int width = iterated[0].area.width, height = iterated[0].area.height;
    GrowingArray results(width, height);
    // Borrowed pointers: `args` still owns the values. The slots of areas are overwritten for each
    // element, the others stay the same throughout.
    std::vector<const Value *> slots(args.slots.begin(), args.slots.end());
    for (int x = width; x-- > 0;)
        for (int y = height; y-- > 0 && results.array;) {
            // Owns the converted copies for one place. They have to outlive the call of the
            // function, whose slots point to them.
            std::vector<OwnedValue> elements;
            bool failed = false;
            for (const auto &[index, area] : iterated) {
                elements.emplace_back(converted_element(func->arg_types[index], area.element(x, y), ei->pos, &failed));
                if (failed)
                    break;
                slots[index] = elements.back().get();
            }
            // After a failure the last element is the error; it fills this place alone and the
            // function isn't called for it.
            results.put(x, y, failed ? elements.back().release() : func->fn_args(ei, slots.data()));
        }
    return results.array ? results.array.release() : value_new_error_NUM(ei->pos);
}

static Value *call_with_args(FunctionEvalInfo *ei, const QdlFunc *func, std::span<QdlExpr *const> exprs,
                             QdlExprEvalFlags flags)
{
    const EvalPos *pos = ei->pos;
    // Checked first, as the loop reads a letter and a slot per argument, and nothing is evaluated
    // for a wrong count.
    if (int(exprs.size()) < func->min_args || int(exprs.size()) > func->max_args)
        return wrong_count(pos);
    const QdlExprEvalFlags allow_area = flags & QDL_EXPR_EVAL_ALLOW_AREA;
    Arguments args(func->max_args);
    std::vector<IteratedArgument> iterated;
    for (int i = 0; i < int(exprs.size()); ++i) {
        const char letter = func->arg_types[i];
        Value *&slot = args.slots[i];
        if (letter == 'r' || letter == 'A') {
            // Blanks are allowed from index `min_args` on, that is, for optional arguments.
            slot = area_argument(exprs[i], pos, i < func->min_args ? QdlExprEvalFlags{} : QDL_EXPR_EVAL_ALLOW_EMPTY);
            if (letter == 'r' && !is_area(slot))
                return value_new_error_VALUE(pos);
            continue;
        }
        slot = qdl_expr_eval(exprs[i], pos,
                             QDL_EXPR_EVAL_ALLOW_EMPTY | (letter == '?' ? QDL_EXPR_EVAL_ALLOW_AREA : allow_area));
        const bool empty = !slot || slot->type == VALUE_EMPTY;
        // With `min_args` 1 and two blank 'f' arguments, the first goes on and becomes 0, while
        // the second reaches the function as blank.
        if (letter == '?' || (empty && i >= func->min_args))
            continue;
        if (is_area(slot)) {
            iterated.push_back({i, Area(slot, pos)});
            // The areas must match the first in size: A1:A3 beside B1:B3 gives three calls, A1
            // with B1 and so on; beside B1:B2 it gives #VALUE!.
            const Area &first = iterated.front().area, &area = iterated.back().area;
            if (area.width != first.width || area.height != first.height)
                return value_new_error_VALUE(pos);
            continue;
        }
        bool failed = false;
        slot = converted(letter, slot ? slot : value_new_empty(), pos, &failed);
        // Emptying the slot hands the error to the caller; otherwise the destructor would release
        // it as well.
        if (failed)
            return std::exchange(slot, nullptr);
    }
    return iterated.empty() ? func->fn_args(ei, args.slots.data()) : call_for_each_element(ei, func, args, iterated);
}

Value *function_call_with_list(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv, QdlExprEvalFlags flags)
{
    g_return_val_if_fail(ei != nullptr, nullptr);
    g_return_val_if_fail(ei->func_call != nullptr, nullptr);
    QdlFunc *func = qdl_func_provided(ei->func_call->call.func);
    // Loading may change `fn_type`, so it comes before the switch.
    if (func->fn_type == QDL_FUNC_TYPE_STUB)
        qdl_func_load_stub(func);
    switch (func->fn_type) {
    case QDL_FUNC_TYPE_ARGS:
        return call_with_args(ei, func, {argv, size_t(argc)}, flags);
    case QDL_FUNC_TYPE_NODES:
        return func->fn_nodes(ei, argc, argv);
    default:
        return value_new_error(ei->pos, _("Function implementation not available."));
    }
}

Value *function_def_call_with_values(const EvalPos *ep, QdlFunc *func, int argc, const Value *const *values)
{
    // An expression on the stack names the function for `ei`; it lasts as long as this call.
    QdlExpr call = {QDL_EXPR_OP_FUNCALL, 1, {}};
    call.call.func = func;
    FunctionEvalInfo ei = {ep, &call};
    if (func->fn_type == QDL_FUNC_TYPE_STUB)
        qdl_func_load_stub(func);
    if (func->fn_type == QDL_FUNC_TYPE_ARGS) {
        if (argc < func->min_args || argc > func->max_args)
            return wrong_count(ep);
        // No conversion by letters here: the function gets the caller's values as they are, and
        // null for what wasn't given.
        std::vector<const Value *> slots(values, values + argc);
        slots.resize(func->max_args);
        return func->fn_args(&ei, slots.data());
    }
    // Functions that take expressions get each value wrapped as a constant. The vector has its
    // full size before addresses are taken, so they stay valid.
    std::vector<QdlExpr> constants(argc, {QDL_EXPR_OP_CONSTANT, 1, {}});
    std::vector<QdlExpr *> nodes;
    for (int i = 0; i < argc; ++i) {
        constants[i].constant = const_cast<Value *>(values[i]);
        nodes.push_back(&constants[i]);
    }
    return function_call_with_list(&ei, argc, nodes.data(), QDL_EXPR_EVAL_SCALAR);
}

Value *function_call_with_values(const EvalPos *ep, const char *fn_name, int argc, const Value *const *values)
{
    g_return_val_if_fail(ep != nullptr, nullptr);
    g_return_val_if_fail(fn_name != nullptr, nullptr);
    g_return_val_if_fail(ep->sheet != nullptr, nullptr);
    QdlFunc *func = qdl_func_lookup(fn_name, nullptr);
    return func ? function_def_call_with_values(ep, func, argc, values)
                : value_new_error(ep, _("Function does not exist"));
}

// ---- Walking over values

static Value *iterate_range(const EvalPos *ep, FunctionIterateCB callback, void *closure, const Value *range,
                            bool strict, CellWalkFlags flags)
{
    if (rangeref_is_gone(range->v_range))
        return value_new_error_REF(ep);
    const auto hand_on = [&](Sheet *sheet, int col, int row, Cell *cell) -> Value * {
        // The callback is told the position of the visited cell, not that of the formula.
        EvalPos here = {{col, row}, sheet, cell ? &cell->base : nullptr};
        if (!cell)
            return callback(&here, nullptr, closure);
        if (cell->base.flags & CELL_PASSING) [[unlikely]]
            here.dep = nullptr; // errors keep where they arose
        // A cell that itself holds a subtotal is passed over, before it is even calculated, so
        // that its amounts don't count twice.
        if (flags & CELL_WALK_SKIP_FILTERED && cell_has_expr(cell) &&
            qdl_expr_containts_subtotal(cell->base.expression))
            return nullptr;
        cell_bring_up_to_date(cell);
        if (strict && cell->value->type == VALUE_ERROR)
            return value_new_error_str(&here, cell->value->v_err.mesg);
        return callback(&here, cell->value, closure);
    };
    return workbook_foreach_cell_in_range(ep, range, flags | CELL_WALK_LOOK, hand_on);
}

Value *function_iterate_do_value(const EvalPos *ep, FunctionIterateCB callback, void *closure, const Value *value,
                                 bool strict, CellWalkFlags flags)
{
    switch (value->type) {
    case VALUE_ERROR:
        return strict ? value_dup(value) : callback(ep, value, closure);
    case VALUE_CELLRANGE:
        return iterate_range(ep, callback, closure, value, strict, flags);
    case VALUE_ARRAY:
        for (int row = 0; row < value->v_array.y; ++row)
            for (int col = 0; col < value->v_array.x; ++col) {
                // Room that `value_array_peek` may use for the element, gone after this turn of
                // the loop.
                Value number;
                const Value *element = value_array_peek(value, col, row, &number);
                // The recursion also covers an element that is an error or an array itself. A
                // missing one arrives as an empty value, not as null like a missing cell.
                if (Value *result =
                        function_iterate_do_value(ep, callback, closure, element ? element : value_new_empty(), strict,
                                                  CELL_WALK_EXISTING | CELL_WALK_SKIP_EMPTY))
                    return result;
            }
        return nullptr;
    default:
        return callback(ep, value, closure);
    }
}

Value *function_each_argument(const EvalPos *ep, int argc, QdlExpr *const *argv, CellWalkFlags flags,
                              const std::function<Value *(const Value *value)> &take)
{
    for (const QdlExpr *expr : std::span(argv, size_t(argc))) {
        // Members of a set count as arguments in their own right; a result from inside ends the
        // outer loop too.
        if (expr->oper == QDL_EXPR_OP_SET) {
            if (Value *result = function_each_argument(ep, expr->set.count, expr->set.members, flags, take))
                return result;
            continue;
        }
        if (flags & CELL_WALK_SKIP_FILTERED && qdl_expr_containts_subtotal(expr))
            continue;
        // Released at the end of each turn, so `take` must copy what it wants to keep.
        const OwnedValue value(flags & CELL_WALK_SKIP_FILTERED // which asks for the cells themselves
                                   ? area_argument(expr, ep, QDL_EXPR_EVAL_ALLOW_EMPTY)
                                   : qdl_expr_eval(expr, ep, QDL_EXPR_EVAL_ALLOW_AREA | QDL_EXPR_EVAL_ALLOW_EMPTY));
        if (value)
            if (Value *result = take(value.get()))
                return result;
    }
    return nullptr;
}

Value *function_iterate_argument_values(const EvalPos *ep, FunctionIterateCB callback, void *closure, int argc,
                                        QdlExpr *const *argv, bool strict, CellWalkFlags flags)
{
    return function_each_argument(ep, argc, argv, flags, [&](const Value *value) {
        return function_iterate_do_value(ep, callback, closure, value, strict, flags);
    });
}
