#include "handlers.h"

#include "base/memory.h"
#include "core/formula/eval.h"
#include "core/formula/expr.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace statistics
{

bool numbers_of(const Value *value, FunctionEvalInfo *ei, CollectFlags flags, std::vector<double> &numbers,
                Value **error)
{
    int n = 0;
    *error = nullptr;
    const Owned<double, g_free> collected(collect_floats_value(value, ei->pos, flags, &n, error));
    if (*error)
        return false;
    numbers.assign(collected.get(), collected.get() + n);
    return true;
}

bool coordinates_of(const Value *value, FunctionEvalInfo *ei, std::vector<double> &numbers, Value **error)
{
    const uint64_t count =
        uint64_t(value_area_get_width(value, ei->pos)) * uint64_t(value_area_get_height(value, ei->pos));
    if (count > 1'000'000 && !memory_suffices(3 * count * sizeof(double))) {
        *error = value_new_error_NUM(ei->pos);
        return false;
    }
    numbers.reserve(count);
    const FunctionIterateCB take = [](const EvalPos *, const Value *value, void *closure) -> Value * {
        const bool is_number = value_is_numeric(value) && value->type != VALUE_BOOLEAN;
        static_cast<std::vector<double> *>(closure)->push_back(is_number ? value_get_as_float(value) : NAN);
        return nullptr;
    };
    *error = function_iterate_do_value(ei->pos, take, &numbers, value, true, CELL_WALK_ALL);
    return !*error;
}

void leave_out_incomplete(const std::vector<std::vector<double> *> &coordinates)
{
    const size_t count = coordinates[0]->size();
    size_t kept = 0;
    for (size_t i = 0; i < count; ++i) {
        if (std::ranges::any_of(coordinates, [i](const auto *numbers) { return std::isnan((*numbers)[i]); }))
            continue;
        for (std::vector<double> *numbers : coordinates)
            (*numbers)[kept] = (*numbers)[i];
        ++kept;
    }
    for (std::vector<double> *numbers : coordinates)
        numbers->resize(kept);
}

int largest(const double *xs, int n, double *res)
{
    if (n > 0)
        return range_max(xs, n, res);
    *res = 0;
    return 0;
}

int smallest(const double *xs, int n, double *res)
{
    if (n > 0)
        return range_min(xs, n, res);
    *res = 0;
    return 0;
}

// The place k that stands behind the data, from 1; 0 when there is no such place.
static int place_of(const double *xs, int n)
{
    const double k = n < 2 ? 0 : std::trunc(xs[n - 1]);
    return k >= 1 && k <= n - 1 ? int(k) : 0;
}

int kth_largest(const double *xs, int n, double *res)
{
    const int k = place_of(xs, n);
    return k ? range_min_k(xs, n - 1, res, n - 1 - k) : 1;
}

int kth_smallest(const double *xs, int n, double *res)
{
    const int k = place_of(xs, n);
    return k ? range_min_k(xs, n - 1, res, k - 1) : 1;
}

int trimmed_mean(const double *xs, int n, double *res)
{
    const double fraction = n < 2 ? -1 : xs[n - 1];
    if (!(fraction >= 0 && fraction <= 1))
        return 1;
    const int data = n - 1, cut = int(data * fraction * 0.5);
    if (data - 2 * cut == 0)
        return 1;
    std::vector<double> sorted(xs, xs + data);
    std::sort(sorted.begin(), sorted.end());
    return range_average(sorted.data() + cut, data - 2 * cut, res);
}

int z_test(const double *xs, int n, double *res)
{
    double mean, stddev;
    if (n < 3 || range_average(xs, n - 1, &mean) || range_stddev_est(xs, n - 1, &stddev) || stddev == 0)
        return 1;
    *res = pnorm(xs[n - 1], mean, stddev / std::sqrt(n - 1), true, false);
    return 0;
}

// ---- Counting

static Value *count_number(const EvalPos *, const Value *value, void *closure)
{
    if (value && value_type_is_number(value->type))
        ++static_cast<Value *>(closure)->v_int;
    return nullptr;
}

static Value *count_any(const EvalPos *, const Value *value, void *closure)
{
    if (value && value->type != VALUE_EMPTY)
        ++static_cast<Value *>(closure)->v_int;
    return nullptr;
}

static Value *counted(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv, FunctionIterateCB counter,
                      CellWalkFlags more = {})
{
    Value *result = value_new_int(0);
    function_iterate_argument_values(ei->pos, counter, result, argc, argv, false,
                                     CELL_WALK_EXISTING | CELL_WALK_SKIP_EMPTY | more);
    return result;
}

Value *count(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    return counted(ei, argc, argv, count_number);
}

Value *counta(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    return counted(ei, argc, argv, count_any);
}

// ---- Subtotals: other subtotals in the same cells don't count

Value *subtotal(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    constexpr CollectFlags flags = NUMBERS | COLLECT_IGNORE_SUBTOTALS;
    static const NodesFunction *const functions[] = {
        collected<range_average, flags, ERROR_DIV0>,
        [](FunctionEvalInfo *info, int c, QdlExpr *const *v) {
            return counted(info, c, v, count_number, CELL_WALK_SKIP_FILTERED);
        },
        [](FunctionEvalInfo *info, int c, QdlExpr *const *v) {
            return counted(info, c, v, count_any, CELL_WALK_SKIP_FILTERED);
        },
        collected<largest, flags, ERROR_VALUE>,
        collected<smallest, flags, ERROR_VALUE>,
        collected<range_product_or_zero, flags, ERROR_VALUE>,
        collected<range_stddev_est, flags, ERROR_DIV0>,
        collected<range_stddev_pop, flags, ERROR_DIV0>,
        collected<range_sum, flags, ERROR_VALUE>,
        collected<range_var_est, flags, ERROR_DIV0>,
        collected<range_var_pop, flags, ERROR_DIV0>,
    };
    if (argc == 0)
        return value_new_error_NUM(ei->pos);
    OwnedValue which(qdl_expr_eval(argv[0], ei->pos, QDL_EXPR_EVAL_SCALAR));
    if (which->type == VALUE_ERROR)
        return which.release();
    const int number = value_get_as_int(which.get());
    if (number < 1 || number > int(std::size(functions)))
        return value_new_error_NUM(ei->pos);
    return functions[number - 1](ei, argc - 1, argv + 1);
}

// ---- Cronbach's alpha

// An argument as a range or an array, a single cell as a range of one; or null.
static Value *as_area(FunctionEvalInfo *ei, const QdlExpr *expr)
{
    const bool is_cell = expr->oper == QDL_EXPR_OP_CELLREF;
    OwnedValue value(is_cell ? value_new_cellrange_unsafe(&expr->ref, &expr->ref)
                             : qdl_expr_eval(expr, ei->pos, QDL_EXPR_EVAL_ALLOW_AREA));
    if (value->type == VALUE_CELLRANGE)
        for (CellRef *corner : {&value->v_range.a, &value->v_range.b}) {
            const CellRef relative = *corner;
            cellref_make_abs(corner, &relative, ei->pos);
        }
    return value->type == VALUE_CELLRANGE || value->type == VALUE_ARRAY ? value.release() : nullptr;
}

Value *cronbach(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    constexpr CollectFlags strict = {};
    double variances = 0, covariances = 0;
    std::vector<OwnedValue> areas;
    for (int i = 0; i < argc; ++i) {
        OwnedValue variance(float_range_function(1, argv + i, ei, range_var_pop, strict, ERROR_VALUE));
        if (!value_is_numeric(variance.get()))
            return variance.release();
        variances += value_get_as_float(variance.get());
    }
    for (int i = 0; i < argc; ++i) {
        areas.emplace_back(as_area(ei, argv[i]));
        if (!areas.back())
            return value_new_error_VALUE(ei->pos);
    }
    for (int i = 0; i < argc; ++i)
        for (int j = i + 1; j < argc; ++j) {
            OwnedValue covariance(
                float_range_function2(areas[i].get(), areas[j].get(), ei, range_covar, strict, ERROR_VALUE));
            if (!value_is_numeric(covariance.get()))
                return covariance.release();
            covariances += value_get_as_float(covariance.get());
        }
    if (argc < 2)
        return value_new_error_NUM(ei->pos);
    return value_new_float(argc * (1 - variances / (variances + 2 * covariances)) / (argc - 1));
}

} // namespace statistics
