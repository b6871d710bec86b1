/*
 * Evaluates expression trees into values. A public call goes through evaluate, which guards the
 * stack depth, to evaluate_tree, which walks down the first operands, evaluates the leaf there and
 * applies the waiting operators on the way back up. Second operands go through evaluate again, as
 * nested evaluations. Results travel as Result, so a chain of arithmetic on plain numbers creates
 * no value objects. The stack of open operators and the remembered name results are static and
 * unguarded, so evaluation belongs to one thread; the outermost evaluation clears the name results
 * when it ends.
 */
#include "core/formula/eval.h"

#include "core/format/format.h"
#include "core/format/recognise.h"
#include "core/formula/area.h"
#include "core/formula/call.h"
#include "core/formula/expr.h"
#include "core/formula/name.h"
#include "core/numeric/noise.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <climits>
#include <cmath>
#include <map>

namespace
{

// A result on its way up a tree. A plain number becomes a value only when somebody needs one.
struct Result {
    // The kinds of number share their values with ValueType, because array_of casts a kind
    // straight to the type of an array element.
    enum Kind { VALUE = 0, BOOLEAN = VALUE_BOOLEAN, INTEGER = VALUE_INTEGER, REAL = VALUE_FLOAT } kind;
    // Holds the result unless the kind is VALUE; a boolean is 0 or 1.
    double number;
    OwnedValue value; // null: empty

    Result(Kind kind, double number) : kind(kind), number(number) {}
    explicit Result(Value *value) : kind(VALUE), number(0), value(value) {}

    // Looks at the value object, so a plain number answers no even to its own type until get() has
    // turned it into a value.
    bool is(ValueType type) const { return value && value->type == type; }
    bool is_area() const { return is(VALUE_CELLRANGE) || is(VALUE_ARRAY); }
    // The caller owns what comes back. Afterwards a Result of kind VALUE holds null and reads as
    // empty.
    Value *release()
    {
        switch (kind) {
        case BOOLEAN:
            return value_new_bool(number != 0);
        case INTEGER:
            return value_new_int(int(number));
        case REAL:
            return value_new_float(number);
        default:
            return value.release();
        }
    }
    // The Result keeps ownership, so the pointer is good only while the Result lives and isn't
    // released or assigned to.
    const Value *get()
    {
        // A plain number is turned into a value in place and stays one, so a second call returns
        // the same pointer.
        if (kind != VALUE)
            *this = Result(release());
        return value.get();
    }
};

} // namespace

// A copy, which a number that carries no format doesn't need.
static Result copy(const Value *v)
{
    if (v && !v->fmt && v->type == VALUE_INTEGER)
        return {Result::INTEGER, double(v->v_int)};
    if (v && !v->fmt && v->type == VALUE_FLOAT)
        return {Result::REAL, v->v_float};
    return Result(value_dup(v));
}

// Applied where an operand or a function call may have come out empty: null or an empty value
// becomes null if the flags allow that, and the integer 0 otherwise. Anything else passes
// unchanged.
static Result empty_rule(Result result, QdlExprEvalFlags flags)
{
    if (result.kind != Result::VALUE || (result.value && result.value->type != VALUE_EMPTY))
        return result;
    return flags & QDL_EXPR_EVAL_ALLOW_EMPTY ? Result(nullptr) : Result(Result::INTEGER, 0);
}

// ---- Areas

// An array of what `element(x, y)` gives for each place. An operand that is an array of this size gives its memory, as
// each element is read before its place is taken.
template <class Function>
static Result array_of(const Area &size, Result *operand, const EvalPos *pos, Function &&element)
{
    // Taking over the operand's memory leaves its Result with null, but an Area made from it
    // before still reads the elements, which now live in the new array. The operand must have
    // exactly this size: a single column spread over three would have its element overwritten at x
    // = 0 and read again at x = 1.
    GrowingArray result = operand ? GrowingArray(std::move(operand->value)) : GrowingArray(size.width, size.height);
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width && result.array; ++x) {
            Result r = element(x, y);
            if (r.kind == Result::VALUE)
                result.put(x, y, r.release());
            else
                value_array_put_number(result.array.get(), x, y, ValueType(r.kind), r.number);
        }
    // Without an array, the loops do nothing and the result is #NUM!.
    return Result(result.array ? result.array.release() : value_new_error_NUM(pos));
}

// The one cell of a range, or element of an array, that belongs to the position.
[[gnu::noinline]] static Result implicit_intersection(const Value *v, const EvalPos *pos)
{
    // An array has no place on a sheet that could be matched with the position, so its first
    // element stands for it.
    if (v->type == VALUE_ARRAY)
        return copy(Area(v, pos).element(0, 0));
    Sheet *first, *last;
    Range range;
    rangeref_normalize(&v->v_range, pos, &first, &last, &range);
    CellPos place = range.start;
    // A range over several sheets has no one cell that belongs to the position.
    if (first != last)
        return Result(value_new_error_VALUE(pos));
    // A range one row high gives the cell in the position's column: B1:D1 seen from C7 gives C1,
    // and from F7 #VALUE!. A single cell also comes through here and gives itself from anywhere,
    // as its start and end columns are equal.
    if (range.start.row == range.end.row) {
        if (range.start.col <= pos->eval.col && pos->eval.col <= range.end.col)
            place.col = pos->eval.col;
        else if (range.start.col != range.end.col)
            return Result(value_new_error_VALUE(pos));
    } else if (range.start.col == range.end.col && range.start.row <= pos->eval.row && pos->eval.row <= range.end.row) {
        // A range one column wide gives the cell in the position's row: A1:A10 seen from C3 gives
        // A3.
        place.row = pos->eval.row;
    } else {
        // Left over are blocks of several rows and columns, and columns that don't reach the
        // position's row.
        return Result(value_new_error_VALUE(pos));
    }
    return copy(cell_content(first, place.col, place.row));
}

// Gives an area as it is, or the one value that is wanted.
static Result area_result(Value *area, const EvalPos *pos, QdlExprEvalFlags flags)
{
    // Takes ownership of the area in both cases: it is either handed on or freed here after the
    // one cell has been copied.
    if (flags & QDL_EXPR_EVAL_ALLOW_AREA)
        return Result(area);
    const OwnedValue owned(area);
    return empty_rule(implicit_intersection(area, pos), flags);
}

// ---- Operators between two single values

static Result compare(QdlExprOp op, const Value *left, const Value *right, const EvalPos *pos)
{
    const auto answer = [](bool yes) { return Result(Result::BOOLEAN, yes); };
    const ValueCompareResult order = value_compare(left, right, false);
    // Equality is settled before the mismatch is looked at: values that can't be ordered are
    // simply unequal, and only the ordering operators give #VALUE! for them.
    if (op == QDL_EXPR_OP_EQUAL)
        return answer(order == VALUE_COMPARE_EQUAL);
    if (op == QDL_EXPR_OP_NOT_EQUAL)
        return answer(order != VALUE_COMPARE_EQUAL);
    if (order == VALUE_COMPARE_MISMATCH)
        return Result(value_new_error_VALUE(pos));
    if (order == VALUE_COMPARE_EQUAL)
        return answer(op == QDL_EXPR_OP_GTE || op == QDL_EXPR_OP_LTE);
    const bool greater = op == QDL_EXPR_OP_GT || op == QDL_EXPR_OP_GTE;
    // Only less and greater are left here. For 2<3 both sides of the comparison are false, so the
    // answer is true; for 2>3 they differ.
    return answer(greater == (order == VALUE_COMPARE_GREATER));
}

// A null operand counts as an empty text. The limit is compared with the length in bytes.
static Value *concatenate(const Value *left, const Value *right, const EvalPos *pos)
{
    std::string text = left ? value_peek_string(left) : "";
    if (right)
        text += value_peek_string(right);
    return text.size() > VALUE_LONGEST_TEXT ? value_new_error_VALUE(pos) : value_new_string(text.c_str());
}

// `real` says that an operand was a floating-point number. Without one, a whole result in the
// range of int stays an integer: 6/3 gives the integer 2, while 7/2 gives 3.5 and 2147483647+1
// gives 2147483648 as a real number.
static Result calculate(QdlExprOp op, double a, double b, bool real, const EvalPos *pos)
{
    double d;
    switch (op) { // 2546.5-2502.8 is 43.7, from 9:00 to 17:00 it is a third of a day, and 3*1.1 is 1.1+1.1+1.1
    case QDL_EXPR_OP_ADD:
        d = sum_without_noise(a, b);
        break;
    case QDL_EXPR_OP_SUB:
        d = sum_without_noise(a, -b);
        break;
    case QDL_EXPR_OP_MULT:
        d = product_without_noise(a * b);
        break;
    case QDL_EXPR_OP_DIV:
        if (b == 0)
            return Result(value_new_error_DIV0(pos));
        d = product_without_noise(a / b);
        break;
    default:
        // 0^0, 0 to a negative power and a negative base with a fractional exponent, such as
        // (-8)^0.5, have no real result here and give #NUM!.
        if ((a == 0 && b <= 0) || (a < 0 && b != std::floor(b)))
            return Result(value_new_error_NUM(pos));
        d = product_without_noise(std::pow(a, b));
    }
    // Catches overflow, so that no infinity or NaN gets into a cell or into further arithmetic.
    if (!std::isfinite(d))
        return Result(value_new_error_NUM(pos));
    // A negative zero, as from 0*-5, compares equal to 0 and is replaced by the plain one.
    if (d == 0)
        d = 0; // which has no sign
    return {!real && d == std::floor(d) && d >= INT_MIN && d <= INT_MAX ? Result::INTEGER : Result::REAL, d};
}

// Between numbers, or null or an empty value, which counts as 0.
static Result calculate(QdlExprOp op, const Value *a, const Value *b, const EvalPos *pos)
{
    const bool real = (a && a->type == VALUE_FLOAT) || (b && b->type == VALUE_FLOAT);
    return calculate(op, value_get_as_float(a), value_get_as_float(b), real, pos);
}

// The workbook's date convention is needed because a text may be a date, whose number depends on
// it. What can't be read as a number gives #VALUE!.
static Value *text_as_number(const char *text, const EvalPos *pos)
{
    Value *number = format_match_number(text, nullptr, workbook_date_conv(pos->sheet->workbook));
    return number ? number : value_new_error_VALUE(pos);
}

// What an operand of arithmetic counts as: a number, nothing, or an error. `read` then owns what a text stands for.
static const Value *as_number(const Value *v, OwnedValue &read, const EvalPos *pos)
{
    // These come back as the caller's own pointer and leave `read` alone. Otherwise the result
    // points into `read`, which must therefore outlive it.
    if (!v || v->type == VALUE_EMPTY || value_is_numeric(v) || v->type == VALUE_ERROR)
        return v;
    read.reset(v->type == VALUE_STRING ? text_as_number(v->v_str->str, pos) : value_new_error_VALUE(pos));
    return read.get();
}

static Result combine(QdlExprOp op, const Value *left, const Value *right, const EvalPos *pos)
{
    // An error wins over any operator, and the left one over the right one.
    for (const Value *v : {left, right})
        if (v && v->type == VALUE_ERROR)
            return Result(value_dup(v));
    // Comparison and concatenation come before the conversion below, since they take texts as
    // texts. The test relies on the comparisons standing first in QdlExprOp.
    if (op <= QDL_EXPR_OP_NOT_EQUAL)
        return compare(op, left, right, pos);
    if (op == QDL_EXPR_OP_CAT)
        return Result(concatenate(left, right, pos));
    OwnedValue read[2];
    left = as_number(left, read[0], pos);
    right = as_number(right, read[1], pos);
    // Errors among the operands were returned above, so an error found here comes from the
    // conversion of a text or of something that is no number.
    for (OwnedValue &v : read)
        if (v && v->type == VALUE_ERROR)
            return Result(v.release());
    return calculate(op, left, right, pos);
}

// ---- Operators

static bool is_arithmetic(QdlExprOp op)
{
    // Relies on the arithmetic operators standing together in QdlExprOp, from ADD to EXP.
    return op >= QDL_EXPR_OP_ADD && op <= QDL_EXPR_OP_EXP;
}

static Result evaluate(const QdlExpr *expr, const EvalPos *pos, QdlExprEvalFlags flags);

// At least one of the two is an area. One column or row goes with each of the other's; otherwise, what has no counterpart is
// #N/A: a sum over lists of two lengths must not look right.
[[gnu::noinline]] static Result combine_areas(QdlExprOp op, Result &left, Result &right, const EvalPos *pos)
{
    const Area a(left.get(), pos), b(right.get(), pos);
    Area size = a;
    size.width = std::max(a.width, b.width);
    size.height = std::max(a.height, b.height);
    // Lent out by `element` for each place without a counterpart and copied by combine, so it has
    // to live until array_of is done.
    const OwnedValue missing(value_new_error_NA(pos));
    const auto element = [&](const Area &area, int x, int y) {
        // A single column or row is read again for each place: a row of three plus a column of two
        // gives an array three wide and two high. Lists of three and five give five elements, of
        // which the last two are #N/A.
        x = area.width == 1 ? 0 : x;
        y = area.height == 1 ? 0 : y;
        return area.is_scalar() || (x < area.width && y < area.height) ? area.element(x, y) : missing.get();
    };
    // Only an array of the full result size may be overwritten; a range has no elements of its own
    // to give.
    const auto gives_memory = [&](const Result &operand, const Area &area) {
        return operand.is(VALUE_ARRAY) && area.width == size.width && area.height == size.height;
    };
    return array_of(size,
                    gives_memory(left, a)    ? &left
                    : gives_memory(right, b) ? &right
                                             : nullptr,
                    pos, [&](int x, int y) { return combine(op, element(a, x, y), element(b, x, y), pos); });
}

// `left` is already evaluated; the right operand is evaluated here, with the same flags as the
// left one had.
static Result eval_binary(const QdlExpr *expr, Result left, const EvalPos *pos, QdlExprEvalFlags flags)
{
    const bool arithmetic = is_arithmetic(expr->oper);
    const auto prepared = [&](Result operand) {
        if (arithmetic && operand.is(VALUE_STRING))
            operand = Result(text_as_number(operand.value->v_str->str, pos));
        if (arithmetic && operand.is(VALUE_ERROR))
            value_error_set_pos(operand.value.get(), pos);
        return operand;
    };
    left = prepared(std::move(left));
    // The right operand isn't evaluated at all when the left one is an error.
    if (left.is(VALUE_ERROR))
        return left;
    Result right = prepared(evaluate(expr->binary.right, pos, flags));
    // The short way for plain numbers, which creates no values. In (2>1)+1, the comparison arrives
    // as the boolean 1 and the sum is the integer 2.
    if (arithmetic && left.kind != Result::VALUE && right.kind != Result::VALUE)
        return calculate(expr->oper, left.number, right.number, left.kind == Result::REAL || right.kind == Result::REAL,
                         pos);
    if (!left.is_area() && !right.is_area()) {
        if (right.is(VALUE_ERROR))
            return right;
        return combine(expr->oper, left.get(), right.get(), pos);
    }
    return right.is(VALUE_ERROR) ? Result(value_new_error_VALUE(pos)) : combine_areas(expr->oper, left, right, pos);
}

// Unary minus and percent.
static Result eval_sign(QdlExprOp op, const Value *v, const EvalPos *pos)
{
    if (!v || v->type == VALUE_EMPTY)
        return {Result::INTEGER, 0};
    OwnedValue read;
    v = as_number(v, read, pos);
    if (v->type == VALUE_ERROR)
        return Result(value_dup(v));
    const double d = value_get_as_float(v), negated = 0 - d; // a zero gets no sign
    // Negating -2147483648 gives 2147483648, which no int can hold, so it becomes a real number.
    // Other integers stay integers. A percentage is real even when it is whole.
    Result result = op == QDL_EXPR_OP_PERCENTAGE                  ? Result(Result::REAL, product_without_noise(d / 100))
                    : v->type == VALUE_FLOAT || negated > INT_MAX ? Result(Result::REAL, negated)
                                                                  : Result(Result::INTEGER, negated);
    StyleFormat *fmt = op == QDL_EXPR_OP_PERCENTAGE ? style_format_default_percentage() : v->fmt;
    if (!fmt || style_format_is_date(fmt)) // there is no day before the first one
        return result;
    Value *formatted = result.release();
    value_set_fmt(formatted, fmt);
    return Result(formatted);
}

// Unary plus gives its operand back untouched, even a text or an area. The other operators work on
// each element of an area, writing over an array operand but making a new array for a range.
[[gnu::noinline]] static Result eval_unary(QdlExprOp op, Result operand, const EvalPos *pos)
{
    if (op == QDL_EXPR_OP_UNARY_PLUS || operand.is(VALUE_ERROR))
        return operand;
    const Area area(operand.get(), pos);
    if (area.is_scalar())
        return eval_sign(op, operand.get(), pos);
    return array_of(area, operand.is(VALUE_ARRAY) ? &operand : nullptr, pos,
                    [&](int x, int y) { return eval_sign(op, area.element(x, y), pos); });
}

// ---- References

static Result eval_constant(const Value *v, const EvalPos *pos, QdlExprEvalFlags flags)
{
    if (v->type == VALUE_CELLRANGE && rangeref_is_gone(v->v_range))
        return Result(value_new_error_REF(pos));
    // The constant belongs to the expression, so area_result gets a copy that it may free or hand
    // on.
    if (v->type == VALUE_CELLRANGE || v->type == VALUE_ARRAY)
        return area_result(value_dup(v), pos, flags);
    return empty_rule(copy(v), flags);
}

static Result eval_cellref(const CellRef &ref, const EvalPos *pos, QdlExprEvalFlags flags)
{
    // A reference without a sheet means the sheet of the position; its relative parts are counted
    // from the position's cell.
    const Sheet *sheet = ref.sheet ? ref.sheet : pos->sheet;
    if (!IS_SHEET(sheet))
        return Result(value_new_error_REF(pos));
    CellPos place;
    cellref_get_abs_pos(&ref, &pos->eval, &place);
    return empty_rule(copy(cell_content(sheet, place.col, place.row)), flags);
}

// Sixty names, each of which uses the one before it twice, would take for ever. So when very many names are followed
// within one evaluation, it remembers what they gave.
static int names_followed;
constexpr int MOST_NAMES_FOLLOWED = 10000;
using NameUse = std::tuple<const QdlNamedExpr *, const Dependent *, const Sheet *, int, int, QdlExprEvalFlags>;
// The key holds the place and the flags as well as the name, since a name with relative references
// gives something else in another cell.
static std::map<NameUse, OwnedValue> name_results;

// evaluate_tree stands on the stack once for each level of a formula. So what it rarely needs isn't compiled into it.
[[gnu::noinline]] static Result eval_name_once(const QdlNamedExpr *nexpr, const EvalPos *pos, QdlExprEvalFlags flags)
{
    const NameUse use = {nexpr, pos->dep, pos->sheet, pos->eval.col, pos->eval.row, flags};
    if (const auto known = name_results.find(use); known != name_results.end())
        return copy(known->second.get());
    // While a recalculation starts over, nothing is evaluated and null stands in. It is asked
    // again below because the evaluation itself may have changed the answer, and such a passing
    // result must not be remembered.
    OwnedValue value(recalc_starts_over() ? nullptr : expr_name_eval(nexpr, pos, flags));
    Result result = copy(value.get());
    if (!recalc_starts_over())
        name_results.emplace(use, std::move(value));
    return result;
}

static Result eval_name(const QdlNamedExpr *nexpr, const EvalPos *pos, QdlExprEvalFlags flags)
{
    if (!nexpr->active)
        return Result(value_new_error_REF(pos));
    // The first 9999 names are evaluated directly, which spares ordinary formulas the map. Sixty
    // names that each use the one before twice would mean about 2^60 evaluations; from the 10000th
    // on, each name is looked up first.
    return empty_rule(++names_followed < MOST_NAMES_FOLLOWED ? Result(expr_name_eval(nexpr, pos, flags))
                                                             : eval_name_once(nexpr, pos, flags),
                      flags);
}

// What is evaluated now reads this range, though its expression doesn't name it.
static void depend_on(const Value *range, const EvalPos *pos)
{
    if (pos->dep)
        dependent_add_dynamic_dep(pos->dep, range);
}

// A range that a function returns is recorded as a dependency before it is reduced to one value,
// because the formula must be recalculated when those cells change. A computed array where one
// value is wanted gives #VALUE!, unlike an array constant, which gives its first element.
static Result eval_call(const QdlExpr *expr, const EvalPos *pos, QdlExprEvalFlags flags)
{
    FunctionEvalInfo ei = {pos, expr};
    Result result(function_call_with_list(&ei, expr->call.argc, expr->call.args, flags));
    if (!result.value)
        return empty_rule(std::move(result), flags);
    if (result.is(VALUE_CELLRANGE)) {
        depend_on(result.get(), pos);
        return area_result(result.release(), pos, flags);
    }
    if (result.is(VALUE_ARRAY) && !(flags & QDL_EXPR_EVAL_ALLOW_AREA))
        return Result(value_new_error_VALUE(pos));
    return result;
}

// The cells that an operand means, without their values.
static bool resolve(const QdlExpr *expr, const EvalPos *pos, RangeRef *ref)
{
    // Names are followed to their expressions instead of being evaluated, since evaluation could
    // replace a reference by the value of its cell.
    while (expr && expr->oper == QDL_EXPR_OP_NAME)
        expr = expr->name.named_expr->active ? expr->name.named_expr->expr : nullptr;
    if (!expr)
        return false;
    OwnedValue result;
    const Value *range = nullptr;
    if (expr->oper == QDL_EXPR_OP_CELLREF) {
        *ref = {expr->ref, expr->ref};
        return !rangeref_is_gone(*ref);
    }
    if (expr->oper == QDL_EXPR_OP_CONSTANT) {
        range = expr->constant;
    } else if (expr->oper == QDL_EXPR_OP_FUNCALL) {
        // Allowing an area keeps a returned range from being reduced to one cell. `result` owns it
        // until it has been copied into `ref`.
        result.reset(eval_call(expr, pos, QDL_EXPR_EVAL_ALLOW_AREA | QDL_EXPR_EVAL_ALLOW_EMPTY).release());
        range = result.get();
    }
    if (!range || range->type != VALUE_CELLRANGE || rangeref_is_gone(range->v_range))
        return false;
    *ref = range->v_range;
    return true;
}

// The range between two references, or what they have in common.
[[gnu::noinline]] static Result eval_range_operator(const QdlExpr *expr, const EvalPos *pos, QdlExprEvalFlags flags)
{
    RangeRef left, right;
    if (!resolve(expr->binary.left, pos, &left) || !resolve(expr->binary.right, pos, &right))
        return Result(value_new_error_REF(pos));
    Sheet *sheet, *ignored;
    Range a, b, range;
    rangeref_normalize(&right, pos, &ignored, &ignored, &b);
    rangeref_normalize(&left, pos, &sheet, &ignored, &a);
    // B2:C3 and D5 give the range B2:D5. The intersection of A1:C3 and B2:D4 is B2:C3; ranges with
    // no cell in common give #NULL!.
    if (expr->oper == QDL_EXPR_OP_RANGE_CTOR)
        range_union(&range, &a, &b);
    else if (range_overlap(&a, &b))
        range_intersection(&range, &a, &b);
    else
        return Result(value_new_error_NULL(pos));
    Value *result = value_new_cellrange_r(sheet, &range);
    // The expression names only the two operands, and the cells between them must count as read,
    // too.
    depend_on(result, pos);
    return area_result(result, pos, flags);
}

// ---- Array formulas

// One cell's part of an array formula. The corner evaluates the formula and keeps its result for the others.
[[gnu::noinline]] static Result eval_array_part(const QdlExpr *expr, const EvalPos *pos, QdlExprEvalFlags flags)
{
    const auto &[corner_expr, x, y, cols, rows] = expr->array;
    Cell *corner;
    if (x == 0 && y == 0) {
        corner = sheet_cell_get(pos->sheet, pos->eval.col, pos->eval.row);
        g_return_val_if_fail(corner != nullptr, empty_rule(Result(nullptr), flags));
        // An area is allowed whatever the caller's flags say, as the other cells of the block need
        // the whole result.
        cell_set_array_result(corner, qdl_expr_eval(corner_expr, pos, flags | QDL_EXPR_EVAL_ALLOW_AREA));
    } else {
        corner = expr_array_corner(expr, pos->sheet, &pos->eval);
        if (!corner)
            return empty_rule(Result(nullptr), flags);
        // The corner may not have been calculated yet, and its kept result is read below.
        cell_bring_up_to_date(corner);
    }
    EvalPos at_corner = *pos;
    // A range in the kept result was made at the corner, so relative references in it are counted
    // from there and not from this cell.
    at_corner.eval = corner->pos;
    const Area area(cell_array_result(corner), &at_corner);
    const int col = area.width == 1 ? 0 : x, row = area.height == 1 ? 0 : y; // one column or row fills the block
    // A result of two by two in a block of three by three leaves #N/A in the third column and row.
    // A single value fills the whole block.
    if (!area.is_scalar() && (col >= area.width || row >= area.height))
        return Result(value_new_error_NA(pos));
    return empty_rule(copy(area.element(col, row)), flags);
}

// ---- Trees

static Result eval_operand(const QdlExpr *expr, const EvalPos *pos, QdlExprEvalFlags flags)
{
    switch (expr->oper) {
    case QDL_EXPR_OP_CONSTANT:
        return eval_constant(expr->constant, pos, flags);
    case QDL_EXPR_OP_CELLREF:
        return eval_cellref(expr->ref, pos, flags);
    case QDL_EXPR_OP_NAME:
        return eval_name(expr->name.named_expr, pos, flags);
    case QDL_EXPR_OP_FUNCALL:
        return eval_call(expr, pos, flags);
    case QDL_EXPR_OP_ARRAY:
        return eval_array_part(expr, pos, flags);
    case QDL_EXPR_OP_SET:
        return Result(value_new_error_VALUE(pos));
    case QDL_EXPR_OP_RANGE_CTOR:
    case QDL_EXPR_OP_INTERSECT:
        return eval_range_operator(expr, pos, flags);
    default:
        return Result(value_new_error(pos, _("Unknown evaluation error")));
    }
}

// Operators whose first operand is being evaluated, each the first operand of the one before. Shared by evaluations
// within evaluations, each above the other's part.
static std::vector<std::pair<const QdlExpr *, QdlExprEvalFlags>> open;

// First operands are followed in a loop, so a sum of thousands of terms takes no more stack than a
// short one. For 1-2-3, the outer and then the inner minus are put on `open`, 1 is evaluated, and
// the operators come off in reverse: 1-2 gives -1, then -1-3 gives -4.
static Result evaluate_tree(const QdlExpr *expr, const EvalPos *pos, QdlExprEvalFlags flags)
{
    // An evaluation nested in this one starts above our entries and stops at its own bottom, so it
    // never takes operators that belong to us.
    const size_t bottom = open.size();
    while (expr->oper <= QDL_EXPR_OP_CAT || expr_op_is_unary(expr->oper)) {
        const bool empty_operands = expr->oper <= QDL_EXPR_OP_NOT_EQUAL || expr->oper == QDL_EXPR_OP_CAT;
        // Comparison and concatenation see an empty operand as empty. Arithmetic and unary
        // operators get 0 for it, a plain number that needs no value object. The permission for
        // areas is passed down as it came.
        flags = empty_operands ? flags | QDL_EXPR_EVAL_ALLOW_EMPTY : flags & ~QDL_EXPR_EVAL_ALLOW_EMPTY;
        open.emplace_back(expr, flags);
        expr = qdl_expr_children(expr)[0];
    }
    Result result = eval_operand(expr, pos, flags);
    while (open.size() > bottom) {
        // A copy, not a reference: evaluating the right operand may push onto `open` and move its
        // memory.
        const auto [node, operand_flags] = open.back();
        open.pop_back();
        result = expr_op_is_unary(node->oper) ? eval_unary(node->oper, std::move(result), pos)
                                              : eval_binary(node, std::move(result), pos, operand_flags);
    }
    return result;
}

// Formulas nest functions, functions read names, and names stand for formulas: what goes too deep is an error.
static Result evaluate(const QdlExpr *expr, const EvalPos *pos, QdlExprEvalFlags flags)
{
    static const char *outermost; // where the stack stood when the first of the evaluations under way began
    constexpr ptrdiff_t room = 5 * 1024 * 1024;
    const char *here = static_cast<const char *>(__builtin_frame_address(0));
    // The stack grows towards lower addresses, so the difference is the number of bytes used since
    // the outermost evaluation began. The thread's stack must be larger than `room`, with space
    // left for what runs at the deepest level.
    if (outermost)
        return outermost - here < room ? evaluate_tree(expr, pos, flags)
                                       : Result(value_new_error(pos, _("The formula is nested too deeply")));
    outermost = here;
    Result result = evaluate_tree(expr, pos, flags);
    outermost = nullptr;
    // Names are counted and remembered for one outermost evaluation only, since cells may change
    // before the next. Nested evaluations return above and leave both alone.
    names_followed = 0;
    name_results.clear();
    return result;
}

// Also called from within evaluations, as for array formulas; it then counts as nested. A null
// expression or position gives what an empty result would give under the flags.
Value *qdl_expr_eval(const QdlExpr *expr, const EvalPos *pos, QdlExprEvalFlags flags)
{
    const auto nothing = [flags] { return empty_rule(Result(nullptr), flags).release(); };
    g_return_val_if_fail(expr != nullptr, nothing());
    g_return_val_if_fail(pos != nullptr, nothing());
    return evaluate(expr, pos, flags).release();
}
