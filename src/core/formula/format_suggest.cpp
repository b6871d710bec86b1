#include "core/formula/format_suggest.h"

#include "core/format/format_render.h"
#include "core/format/quantity.h"
#include "core/format/recognise.h"
#include "core/format/typed_date.h"
#include "core/formula/eval_pos.h"
#include "core/formula/expr.h"
#include "core/formula/function.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/sheet.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <cmath>
#include <vector>

static constexpr int DEEPEST = 500;           // nested deeper than that, a formula suggests nothing
static constexpr int MOST_CELLS_READ = 30;    // of a range: they tell what the others are
static constexpr int MOST_AMOUNTS_READ = 300; // one in another currency may stand far below
static constexpr int MOST_CELLS_SEEN = 2000;  // with those that tell nothing

static Quantity suggest(const QdlExpr *expr, const EvalPos *epos, int depth);

// A constant of a formula, or what a text there stands for, such as "0:45".
static Quantity written_number(const Value *value, const EvalPos *epos)
{
    OwnedValue read;
    if (value && value->type == VALUE_STRING) {
        const Sheet *sheet = epos ? epos->sheet : nullptr;
        read.reset(
            format_match_number(value->v_str->str, nullptr, sheet ? workbook_date_conv(sheet->workbook) : nullptr));
        value = read.get();
    }
    if (!value || !value_type_is_number(value->type))
        return {};
    Quantity result = quantity_of(value->fmt, value);
    result.written = value_get_as_float(value);
    result.may_count_days = false;
    return result;
}

static const Cell *referenced_cell(const QdlExpr *expr, const EvalPos *epos) // or null
{
    const Sheet *sheet = expr->ref.sheet ? expr->ref.sheet : epos->sheet;
    if (!sheet)
        return nullptr;
    CellPos pos;
    cellref_get_abs_pos(&expr->ref, &epos->eval, &pos);
    return sheet_cell_get(sheet, pos.col, pos.row);
}

static Quantity suggest_cell(const QdlExpr *expr, const EvalPos *epos)
{
    const Cell *cell = referenced_cell(expr, epos);
    const bool is_blank = !cell || (cell_is_empty(cell) && !cell_has_expr(cell)); // whether it has a record or not
    return is_blank ? Quantity() : quantity_of(cell_get_format(cell), cell->value);
}

// "=A2-A1" in the first row of a list: it is meant for the rows below, where two alike are subtracted.
static bool subtracts_heading_above(const QdlExpr *expr, const EvalPos *epos)
{
    if (expr->oper != QDL_EXPR_OP_SUB || expr->binary.left->oper != QDL_EXPR_OP_CELLREF ||
        expr->binary.right->oper != QDL_EXPR_OP_CELLREF)
        return false;
    const Cell *left = referenced_cell(expr->binary.left, epos), *right = referenced_cell(expr->binary.right, epos);
    return left && right && left->pos.col == right->pos.col && right->value && right->value->type == VALUE_STRING;
}

// Noughts and texts tell nothing of the others.
static bool is_number_but_nought(const Value *value)
{
    return value && value_type_is_number(value->type) && value_get_as_float(value) != 0;
}

static Quantity suggest_range(const Value *range, const EvalPos *epos)
{
    Quantity result;
    if (!epos->sheet)
        return result;
    std::pair<StyleFormat *, bool> before; // counts may begin with a nought
    int cells = 0, seen_cells = 0;
    const auto read = [&](Sheet *, int, int, Cell *cell) -> Value * {
        StyleFormat *format = cell_get_format(cell);
        const std::pair seen(format, value_is_above_one(cell->value));
        const bool is_general = style_format_is_general(format);
        const bool has_digits = is_general && is_number_but_nought(cell->value);
        if (seen != before || has_digits)
            result = quantity_result(QuantityOperation::ALIKE, result, quantity_of(format, cell->value));
        before = seen;
        cells += !is_general || has_digits;
        const int most = result.kind == QuantityKind::AMOUNT ? MOST_AMOUNTS_READ : MOST_CELLS_READ;
        return cells < most && ++seen_cells < MOST_CELLS_SEEN ? nullptr : value_terminate_err;
    };
    workbook_foreach_cell_in_range(epos, range, CELL_WALK_EXISTING | CELL_WALK_SKIP_EMPTY | CELL_WALK_LOOK, read);
    result.are_days = result.kind == QuantityKind::DAY || result.kind == QuantityKind::MOMENT;
    return result;
}

// What comes out counts how much there is, or how far apart, rather than to be one of the arguments.
static bool measures(const QdlFunc *func)
{
    static constexpr const char *names[] = {"sum", "avedev", "differences", "stdev", "stdeva", "stdevp", "stdevpa"};
    return std::ranges::count(names, func->name) > 0;
}

// Such a result is one of the values. The mean of codes is none.
static bool chooses(const QdlFunc *func)
{
    static constexpr const char *names[] = {"max", "min", "large", "small", "mode"};
    return std::ranges::count(names, func->name) > 0;
}

// The last argument is none of the values: the 2 in "LARGE(A1:A9,2)", the 10% in "TRIMMEAN(A1:A9,10%)".
static bool ends_with_choice(const QdlFunc *func)
{
    static constexpr const char *names[] = {"large", "small", "trimmean"};
    return std::ranges::count(names, func->name) > 0;
}

// The function that SUBTOTAL applies to the arguments behind its first one; null when that isn't known yet.
static QdlFunc *function_of_subtotal(const QdlExpr *call)
{
    static constexpr const char *names[] = {"average", "count",  "counta", "max", "min", "product",
                                            "stdev",   "stdevp", "sum",    "var", "varp"};
    const QdlExpr *number = call->call.argc > 0 ? call->call.args[0] : nullptr;
    if (!number || number->oper != QDL_EXPR_OP_CONSTANT || !value_type_is_number(number->constant->type))
        return nullptr;
    const int which = value_get_as_int(number->constant);
    return which >= 1 && which <= int(std::size(names)) ? qdl_func_lookup(names[which - 1], nullptr) : nullptr;
}

static Quantity suggest_call(const QdlExpr *expr, const EvalPos *epos, int depth)
{
    Quantity result;
    const bool is_subtotal = expr->call.func->name == "subtotal";
    QdlFunc *func = is_subtotal ? function_of_subtotal(expr) : expr->call.func;
    if (func && func->fn_type == QDL_FUNC_TYPE_STUB) // a tool asks before it has been called
        qdl_func_load_stub(func);
    const int kind = func ? func->flags & QDL_FUNC_AUTO_MASK : 0;
    switch (kind) {
    case QDL_FUNC_AUTO_MONETARY:
        result.kind = QuantityKind::AMOUNT;
        break;
    case QDL_FUNC_AUTO_DATE:
        result.kind = QuantityKind::DAY;
        break;
    case QDL_FUNC_AUTO_TIME:
        result.kind = QuantityKind::TIME;
        break;
    case QDL_FUNC_AUTO_PERCENT:
        result.kind = QuantityKind::PERCENTAGE;
        break;
    case QDL_FUNC_AUTO_FIRST:
    case QDL_FUNC_AUTO_SECOND: {
        const auto operation = measures(func) ? QuantityOperation::TOTAL : QuantityOperation::ALIKE;
        const int first = is_subtotal || kind == QDL_FUNC_AUTO_SECOND;
        const int end = expr->call.argc - (ends_with_choice(func) && expr->call.argc > 1);
        for (int i = first; i < end; ++i)
            result = quantity_result(operation, result, suggest(expr->call.args[i], epos, depth + 1));
        if (!chooses(func))
            result.code = nullptr;
        break;
    }
    }
    return result;
}

static Quantity suggest_leaf(const QdlExpr *expr, const EvalPos *epos, int depth)
{
    Quantity result;
    switch (expr->oper) {
    case QDL_EXPR_OP_FUNCALL:
        return suggest_call(expr, epos, depth);
    case QDL_EXPR_OP_CONSTANT:
        return expr->constant->type == VALUE_CELLRANGE ? suggest_range(expr->constant, epos)
                                                       : written_number(expr->constant, epos);
    case QDL_EXPR_OP_CELLREF:
        return suggest_cell(expr, epos);
    case QDL_EXPR_OP_NAME: // it looks like the cells that it names
        if (const OwnedValue cells(qdl_expr_get_range(expr)); cells)
            return suggest_range(cells.get(), epos);
        return result;
    case QDL_EXPR_OP_PERCENTAGE:
        result.kind = QuantityKind::PERCENTAGE;
        return result;
    default:
        return result;
    }
}

static QuantityOperation operation_of(QdlExprOp oper)
{
    return oper == QDL_EXPR_OP_ADD    ? QuantityOperation::ADD
           : oper == QDL_EXPR_OP_SUB  ? QuantityOperation::SUBTRACT
           : oper == QDL_EXPR_OP_MULT ? QuantityOperation::MULTIPLY
                                      : QuantityOperation::DIVIDE;
}

static Quantity suggest(const QdlExpr *expr, const EvalPos *epos, int depth)
{
    if (depth > DEEPEST)
        return {};
    // Long formulas are deep on their left side: go down there first, then up again.
    std::vector<const QdlExpr *> spine;
    for (;;) {
        const QdlExprOp op = expr->oper;
        const bool is_sign = op == QDL_EXPR_OP_UNARY_NEG || op == QDL_EXPR_OP_UNARY_PLUS;
        if (!is_sign && (op < QDL_EXPR_OP_ADD || op > QDL_EXPR_OP_DIV))
            break;
        if (op != QDL_EXPR_OP_UNARY_PLUS)
            spine.push_back(expr);
        expr = is_sign ? expr->operand : expr->binary.left;
    }
    Quantity result = suggest_leaf(expr, epos, depth);
    for (; !spine.empty(); spine.pop_back())
        result = spine.back()->oper == QDL_EXPR_OP_UNARY_NEG
                     ? quantity_result(QuantityOperation::SUBTRACT, {}, result)
                     : quantity_result(operation_of(spine.back()->oper), result,
                                       subtracts_heading_above(spine.back(), epos)
                                           ? result
                                           : suggest(spine.back()->binary.right, epos, depth + 1));
    return result;
}

static StyleFormat *format_of_result(const QdlExpr *expr, Quantity result)
{
    // A range alone, as charts have it, looks as its cells do: nothing comes out of it. An axis counts in plain numbers.
    const bool is_range = expr->oper == QDL_EXPR_OP_CONSTANT && expr->constant->type == VALUE_CELLRANGE;
    if (is_range)
        result.code = nullptr;
    return is_range && result.format ? style_format_ref(result.format) : quantity_format(result);
}

StyleFormat *auto_style_format_suggest(const QdlExpr *expr, const EvalPos *epos)
{
    g_return_val_if_fail(expr != nullptr, nullptr);
    g_return_val_if_fail(epos != nullptr, nullptr);
    return format_of_result(expr, suggest(expr, epos, 0));
}

// The sum of a time and a telephone number is beyond all calendars.
static bool has_such_day(const Value *number, const StyleFormat *format)
{
    const double x = value_get_as_float(number);
    constexpr double FAR = 1e6;
    return std::abs(x) < FAR || !style_format_is_date_or_time(format) ||
           format_value(format, number, nullptr, -1, nullptr) != value_error_name(ERROR_VALUE, true);
}

// What is seen of a result may not be a part of it: 26:30 may stand far below 7:15, and two days and 5:30 are 53:30. A day less another
// one is no day, in whatever order they stand.
static Quantity as_seen(Quantity quantity, const Value *result)
{
    using enum QuantityKind;
    constexpr double YEAR = 366; // longer times are moments of which only the time is shown
    const double size = std::abs(value_get_as_float(result));
    const bool hides_days = (quantity.kind == TIME || quantity.kind == CLOCK) && quantity.may_have_days && size >= 1;
    const bool is_between_days = quantity.takes_day && (quantity.kind == DAY || quantity.kind == MOMENT);
    if (size < YEAR && (hides_days || is_between_days)) {
        quantity.kind = quantity.kind == DAY ? NUMBER : DURATION;
        quantity.format = nullptr;
    }
    return quantity;
}

static void set_look(Value *result, const OwnedFormat &format)
{
    value_set_fmt(result, format && has_such_day(result, format.get()) ? format.get() : nullptr);
    value_show_hours(result);
}

void value_look_like_operands(Value *result, const QdlExpr *expr, const EvalPos *epos)
{
    if (value_type_is_number(result->type))
        set_look(result, OwnedFormat(format_of_result(expr, as_seen(suggest(expr, epos, 0), result))));
}

void value_look_like_values(Value *result, QdlExprOp oper, const Value *value, const Value *second)
{
    if (!value_type_is_number(result->type))
        return;
    const Quantity there = value ? quantity_of(value->fmt, value) : Quantity();
    const Quantity quantity = quantity_result(operation_of(oper), there, written_number(second, nullptr));
    set_look(result, OwnedFormat(quantity_format(as_seen(quantity, result))));
}
