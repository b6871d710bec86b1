/*
 * Answers spreadsheet functions that sum up lists of numbers: trimmed means, ranks from either
 * end, a z-test, counts, subtotals and Cronbach's alpha. Arguments are gathered into number lists,
 * and the range functions then write their result through a pointer and return nonzero on failure,
 * which becomes an error value. Functions steered by their last number share with_last, while
 * subtotal picks a handler from a table and passes on the remaining arguments. The alpha needs its
 * arguments matched point by point, so incomplete points are dropped from all of them before
 * anything is computed.
 */
#include "handlers.h"

#include "core/formula/eval.h"
#include "core/formula/expr.h"
#include "core/formula/value_area.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace statistics
{

bool numbers_of(const Value *value, FunctionEvalInfo *ei, CollectFlags flags, std::vector<double> &numbers,
                Value **error)
{
    // The list is freed on return, so its numbers are copied out. On failure numbers keeps what it
    // held.
    const OwnedNumbers list(number_list_of_value(value, ei->pos, flags, error));
    if (!list)
        return false;
    const double *first = number_list_peek(list.get());
    numbers.assign(first, first + number_list_count(list.get()));
    return true;
}

bool coordinates_of(const Value *value, FunctionEvalInfo *ei, std::vector<double> &numbers, Value **error)
{
    return numbers_of(value, ei, POINTS, numbers, error);
}

void leave_out_incomplete(const std::vector<std::vector<double> *> &coordinates)
{
    // There must be at least one list, and all must be equally long. Points are moved forward in
    // place, which is possible because kept never passes i: {1, NaN, 3} and {4, 5, 6} become {1,
    // 3} and {4, 6}.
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

int trimmed_mean(const double *xs, int n, double *res)
{
    const double fraction = n < 2 ? -1 : xs[n - 1];
    // The test is negated so that NaN is refused too, as is the -1 that stands for too few
    // numbers.
    if (!(fraction >= 0 && fraction <= 1))
        return 1;
    // The fraction is shared between both ends and rounded down: 10 numbers with 0.25 lose 1 at
    // each end and 8 are averaged. A fraction of 1 leaves the middle one of 9 numbers but nothing
    // of 10, which counts as failure.
    const int data = n - 1, cut = int(data * fraction * 0.5);
    if (data - 2 * cut == 0)
        return 1;
    std::vector<double> sorted(xs, xs + data);
    std::sort(sorted.begin(), sorted.end());
    return range_average(sorted.data() + cut, data - 2 * cut, res);
}

// ---- Functions whose last number says what is wanted of the others

// An array of them, as in SMALL(A1:A20,{1,2,3}), asks as often. Of a range its last number is meant.
template <class Work>
static Value *with_last(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv, StandardError failure, Work &&work)
{
    const OwnedValue last(argc > 1 ? qdl_expr_eval(argv[argc - 1], ei->pos, QDL_EXPR_EVAL_ALLOW_AREA) : nullptr);
    // For a range, or with a single argument, the wanted number is the last one in the collected
    // list. Otherwise the last argument is kept out of the list, so that in SMALL(A1:A20,3) the 3
    // isn't ranked among the data.
    const bool is_in_list = !last || last->type == VALUE_CELLRANGE;
    Value *error;
    const OwnedNumbers list(number_list_of_arguments(argc - !is_in_list, argv, ei->pos, NUMBERS, &error));
    if (!list)
        return error;
    const auto answer = [&](double wanted) {
        double result;
        return work(list.get(), wanted, number_list_count(list.get()), &result) ? value_new_float(result)
                                                                                : value_new_error_std(ei->pos, failure);
    };
    // The wanted number is taken off the list before answer counts it, so n covers the data alone.
    // With fewer than two numbers no data would remain.
    if (is_in_list)
        return number_list_count(list.get()) < 2 ? value_new_error_std(ei->pos, failure)
                                                 : answer(number_list_take_last(list.get()));
    const auto answer_value = [&](const Value *wanted) {
        return value_type_is_number(wanted->type) ? answer(value_get_as_float(wanted))
               : wanted->type == VALUE_ERROR      ? value_dup(wanted)
                                                  : value_new_error_VALUE(ei->pos);
    };
    if (last->type != VALUE_ARRAY)
        return answer_value(last.get());
    const int width = value_area_get_width(last.get(), ei->pos), height = value_area_get_height(last.get(), ei->pos);
    Value *answers = value_new_array(width, height);
    // Each element is answered by itself, so an error in one leaves the other answers intact.
    for (int x = 0; x < width; ++x)
        for (int y = 0; y < height; ++y)
            value_array_set(answers, x, y, answer_value(value_area_get_x_y(last.get(), x, y, ei->pos)));
    return answers;
}

// The k-th from an end, counted from 1.
template <bool from_largest>
static bool kth(NumberList *list, double k, int n, double *result)
{
    // NaN fails here, and a fraction is cut off, so 2.9 asks for the second. Of 5 numbers in
    // ascending order the second largest has index 3 and the second smallest index 1.
    if (!(k >= 1 && std::trunc(k) <= n))
        return false;
    *result = number_list_at(list, from_largest ? n - int(k) : int(k) - 1);
    return true;
}

Value *large(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    return with_last(ei, argc, argv, ERROR_NUM, kth<true>);
}

Value *small(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    return with_last(ei, argc, argv, ERROR_NUM, kth<false>);
}

Value *ztest(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    return with_last(ei, argc, argv, ERROR_DIV0, [](NumberList *list, double x, int n, double *result) {
        double mean[MOST_RESULTS], stddev[MOST_RESULTS];
        // The order matters: stddev is filled in by the second reduction, and a zero there would
        // leave no spread to compare with. With 9 numbers and a deviation of 3, the mean has a
        // deviation of 1.
        if (n < 2 || number_list_reduce(list, range_average, mean) ||
            number_list_reduce(list, range_stddev_est, stddev) || stddev[0] == 0)
            return false;
        *result = pnorm(x, mean[0], stddev[0] / std::sqrt(n), true, false);
        return true;
    });
}

// ---- Counting

constexpr CollectFlags COUNTED = NUMBERS | PAST_ERRORS;
constexpr CollectFlags COUNTED_ALL = ALL_VALUES | COLLECT_ZERO_ERRORS | COLLECT_PASS_ERRORS;

// The error isn't looked at, so the flags must be such that an error among the values doesn't stop
// the collecting.
template <CollectFlags flags>
static Value *counted(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    Value *error;
    const OwnedNumbers list(number_list_of_arguments(argc, argv, ei->pos, flags, &error));
    return value_new_int(number_list_count(list.get()));
}

Value *count(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    return counted<COUNTED>(ei, argc, argv);
}

Value *counta(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    return counted<COUNTED_ALL>(ei, argc, argv);
}

// ---- Subtotals: other subtotals in the same cells don't count

Value *subtotal(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    constexpr CollectFlags flags = NUMBERS | COLLECT_IGNORE_SUBTOTALS;
    // A function's place is its number less one, 1 being the average and 9 the sum, so the order
    // is fixed by the formulas that use it.
    static const NodesFunction *const functions[] = {
        collected<range_average, flags, ERROR_DIV0>,      counted<COUNTED | COLLECT_IGNORE_SUBTOTALS>,
        counted<COUNTED_ALL | COLLECT_IGNORE_SUBTOTALS>,  collected<range_max_or_zero, flags, ERROR_VALUE>,
        collected<range_min_or_zero, flags, ERROR_VALUE>, collected<range_product_or_zero, flags, ERROR_VALUE>,
        collected<range_stddev_est, flags, ERROR_DIV0>,   collected<range_stddev_pop, flags, ERROR_DIV0>,
        collected<range_sum, flags, ERROR_VALUE>,         collected<range_var_est, flags, ERROR_DIV0>,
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
    // Evaluating a reference to a cell would give its content, so a range with that cell at both
    // corners is built instead.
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

// Who has left out an item of a questionnaire counts for none.
Value *cronbach(FunctionEvalInfo *ei, int argc, QdlExpr *const *argv)
{
    std::vector<std::vector<double>> items(static_cast<size_t>(argc));
    std::vector<std::vector<double> *> all;
    for (size_t i = 0; i < items.size(); ++i) {
        const OwnedValue area(as_area(ei, argv[i]));
        Value *error = nullptr;
        if (!area || !coordinates_of(area.get(), ei, items[i], &error))
            return error ? error : value_new_error_VALUE(ei->pos);
        if (items[i].size() != items[0].size())
            return value_new_error_VALUE(ei->pos);
        all.push_back(&items[i]);
    }
    // This comes after the loop so that an error in a lone argument is reported first. It also
    // guards items[0] and the division by argc - 1 below.
    if (argc < 2)
        return value_new_error_NUM(ei->pos);
    leave_out_incomplete(all);
    const int count = int(items[0].size());
    double variances = 0, covariances = 0;
    for (size_t i = 0; i < items.size(); ++i) {
        double result;
        if (range_var_pop(items[i].data(), count, &result))
            return value_new_error_VALUE(ei->pos);
        variances += result;
        // Each pair is visited once, 3 pairs for 3 items, and its covariance is added in the loop
        // step, after the call has succeeded.
        for (size_t j = 0; j < i; covariances += result, ++j)
            if (range_covar(items[i].data(), items[j].data(), count, &result))
                return value_new_error_VALUE(ei->pos);
    }
    // The variance of the summed items is their variances plus twice the covariances. Two items
    // with variance 1 and covariance 0.5 give 2 * (1 - 2 / 3) / 1, about 0.67.
    return value_new_float(argc * (1 - variances / (variances + 2 * covariances)) / (argc - 1));
}

} // namespace statistics
