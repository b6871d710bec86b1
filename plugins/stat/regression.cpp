/*
 * Fits lines and curves to known points and returns coefficients or fitted values to the
 * worksheet. One path reads y and one or more predictors, drops incomplete points, fits, and lays
 * out the coefficients with optional statistics as an array. A second path fits a curve with one
 * predictor through number lists and evaluates it at new places. The remaining functions take
 * single numbers from a straight line, or hand their points to a logarithmic fit. Throughout,
 * lists are matched by position, so lengths are compared and incomplete points removed only once
 * places are settled.
 */
#include "handlers.h"

#include "core/value/array.h"

#include <cmath>
#include <numeric>

namespace statistics
{

using Fit = RegressionStatus(const double *const *xss, int dim, const double *ys, int n, bool affine, double *res,
                             RegressionStat *stat);

// 1, 2, ..., n: what stands for the x values when none are given.
static std::vector<double> counted_up(size_t n)
{
    std::vector<double> xs(n);
    std::iota(xs.begin(), xs.end(), 1);
    return xs;
}

// An optional yes or no. False when it says neither.
static bool read_choice(const Value *v, bool &choice)
{
    // A missing argument leaves choice as it was, so the caller must set the default first.
    bool error = false;
    if (v)
        choice = value_get_as_bool(v, &error);
    return !error;
}

// Predictors far from 0 that lie close together, such as the days of a week, are nearly singular: the fit still holds.
static bool has_fit(RegressionStatus status)
{
    return status == REGRESSION_OK || status == REGRESSION_NEARLY_SINGULAR;
}

// A fit with one predictor.
static bool fit_line(Fit *fit, const std::vector<double> &xs, const std::vector<double> &ys, bool affine, double res[2])
{
    const double *predictors[] = {xs.data()};
    // An empty list counts as a failed fit and never reaches the fit function. On success res
    // holds the constant, then the coefficient of x.
    return !ys.empty() && has_fit(fit(predictors, 1, ys.data(), int(ys.size()), affine, res, nullptr));
}

// ---- linest, logest, logreg

// One column or one row of a range or an array, as a value of its own.
static Value *part_of(FunctionEvalInfo *ei, const Value *area, int index, bool is_col)
{
    if (area->type == VALUE_CELLRANGE) {
        // The corners may be relative to the cell of the formula and may stand in either order, so
        // they are made absolute and the smaller one is the start. Column 1 of B2:D9 becomes
        // C2:C9.
        CellRef a, b;
        cellref_make_abs(&a, &area->v_range.a, ei->pos);
        cellref_make_abs(&b, &area->v_range.b, ei->pos);
        (is_col ? a.col : a.row) = (is_col ? b.col : b.row) =
            (is_col ? std::min(a.col, b.col) : std::min(a.row, b.row)) + index;
        return value_new_cellrange_unsafe(&a, &b);
    }
    const int length = is_col ? value_area_get_height(area, ei->pos) : value_area_get_width(area, ei->pos);
    Value *part = value_new_array(is_col ? 1 : length, is_col ? length : 1);
    Value number;
    for (int i = 0; i < length; ++i) {
        // What is neither a range nor an array stands for its own single element. An element that
        // is null becomes 0, so that the part keeps its full length.
        const Value *element =
            area->type == VALUE_ARRAY ? value_array_peek(area, is_col ? index : i, is_col ? i : index, &number) : area;
        value_array_set(part, is_col ? 0 : i, is_col ? i : 0, element ? value_dup(element) : value_new_int(0));
    }
    return part;
}

// With the known y in a column, each column of the known x is a predictor; with a row, each row; a block of y has all x
// as its one predictor.
static bool read_predictors(FunctionEvalInfo *ei, const Value *known_y, const Value *known_x, size_t n,
                            std::vector<std::vector<double>> &predictors, Value **error)
{
    *error = nullptr;
    if (!known_x) {
        predictors.push_back(counted_up(n));
        return true;
    }
    // A single cell of y is one wide and one high and counts as a column. With y in A1:A9 and x in
    // B1:D9 there are three predictors of nine values each.
    const bool by_cols = value_area_get_width(known_y, ei->pos) == 1;
    const bool by_rows = !by_cols && value_area_get_height(known_y, ei->pos) == 1;
    const int count = by_cols   ? value_area_get_width(known_x, ei->pos)
                      : by_rows ? value_area_get_height(known_x, ei->pos)
                                : 1;
    for (int i = 0; i < count; ++i) {
        // The part lives for one round only, which is enough because the numbers are copied out of
        // it. It stays null for a block, where known_x is read whole.
        const OwnedValue part(by_cols || by_rows ? part_of(ei, known_x, i, by_cols) : nullptr);
        if (!coordinates_of(part ? part.get() : known_x, ei, predictors.emplace_back(), error))
            return false;
        // Places without a number still count here, so this compares the shapes. Equal lengths are
        // what leaving out incomplete points relies on.
        if (predictors.back().size() != n) {
            *error = value_new_error_NUM(ei->pos);
            return false;
        }
    }
    return true;
}

static Value *fit_many(FunctionEvalInfo *ei, const Value *const *args, Fit *fit)
{
    std::vector<double> ys;
    std::vector<std::vector<double>> predictors;
    Value *error;
    if (!coordinates_of(args[0], ei, ys, &error) ||
        !read_predictors(ei, args[0], args[1], ys.size(), predictors, &error))
        return error;
    // The defaults when the arguments are missing: a constant is fitted, and only the coefficients
    // are returned.
    bool affine = true, with_statistics = false;
    if (!read_choice(args[2], affine) || !read_choice(args[3], with_statistics))
        return value_new_error_VALUE(ei->pos);
    // y and all predictors go through together, so a point that lacks one value disappears from
    // each list. This has to come before the pointers and the count are taken below.
    std::vector<std::vector<double> *> coordinates = {&ys};
    for (std::vector<double> &xs : predictors)
        coordinates.push_back(&xs);
    leave_out_incomplete(coordinates);
    if (ys.empty())
        return value_new_error_NUM(ei->pos);

    const int dim = int(predictors.size());
    std::vector<const double *> xss;
    for (const std::vector<double> &xs : predictors)
        xss.push_back(xs.data());
    // The constant comes first, followed by one coefficient for each predictor.
    std::vector<double> coefficients(size_t(dim) + 1);
    const Owned<RegressionStat, regression_stat_destroy> stat(regression_stat_new());
    if (!has_fit(fit(xss.data(), dim, ys.data(), int(ys.size()), affine, coefficients.data(), stat.get())))
        return value_new_error_NUM(ei->pos);

    // One column for each predictor and one for the constant. With two predictors, coefficients 0,
    // 1 and 2 go to columns 2, 1 and 0.
    Value *result = value_new_array(dim + 1, with_statistics ? 5 : 1);
    const auto put = [&](int col, int row, double x) { value_array_set(result, col, row, value_new_float(x)); };
    for (int k = 0; k <= dim; ++k) // the last predictor first, the constant last
        put(dim - k, 0, coefficients[size_t(k)]);
    if (!with_statistics)
        return result;
    // The standard errors begin with that of the constant only if one was fitted. For two
    // predictors, columns 1 and 0 get entries 1 and 2 with a constant, but 0 and 1 without.
    for (int k = 0; k < dim; ++k)
        put(dim - 1 - k, 1, stat->std_errors[affine ? k + 1 : k]);
    if (affine)
        put(dim, 1, stat->std_errors[0]);
    // The remaining rows use just the first two columns, whatever the number of predictors.
    put(0, 2, stat->r_squared);
    put(1, 2, std::sqrt(stat->residual_variance));
    put(0, 3, stat->f_statistic);
    put(1, 3, stat->df_residual);
    put(0, 4, stat->ss_regression);
    put(1, 4, stat->ss_residual);
    return result;
}

Value *linest(FunctionEvalInfo *ei, const Value *const *args)
{
    return fit_many(ei, args, linear_regression);
}

Value *logest(FunctionEvalInfo *ei, const Value *const *args)
{
    // The coefficients of this fit are factors, not addends: growth evaluates the same fit as
    // res[0] * res[1]^x.
    return fit_many(ei, args, exponential_regression);
}

Value *logreg(FunctionEvalInfo *ei, const Value *const *args)
{
    return fit_many(ei, args, logarithmic_regression);
}

// ---- trend, growth, forecast

// A curve through points, of which both coordinates are known. Where it may have a constant, x is counted from where the
// points lie: on days since 1900 an exponential curve has a constant too small for a number. Gives that start behind the
// coefficients.
template <Fit *fit, bool affine>
static int curve_through(const double *xs, const double *ys, int n, double *results)
{
    // Without a constant the start has to stay 0, as moving x would move the point the curve is
    // tied to. With one, the days 45000, 45001 and 45002 get the start 45001 and become -1, 0 and
    // 1.
    double start = 0;
    if (affine && range_average(xs, n, &start) == 0)
        start = std::floor(start);
    std::vector<double> places(xs, xs + n);
    for (double &x : places)
        x -= start;
    results[2] = start;
    // The reducers take 0 for success, hence the negation.
    return !fit_line(fit, places, {ys, ys + n}, affine, results);
}

// The same for points that are counted up.
template <Fit *fit, bool affine>
static int curve_along(const double *ys, int n, double *results)
{
    // Counting precedes the leaving out, so a gap keeps its number: heights of 5, NaN, 9 are
    // fitted at 1 and 3.
    std::vector<double> places = counted_up(size_t(n)), heights(ys, ys + n);
    leave_out_incomplete({&places, &heights});
    return curve_through<fit, affine>(places.data(), heights.data(), int(places.size()), results);
}

// The fitted values at new points. Without new points the constant is always fitted.
template <Fit *fit>
static Value *fitted(FunctionEvalInfo *ei, const Value *const *args, double (*curve)(const double *res, double x))
{
    Value *error;
    const OwnedNumbers ys(number_list_of_value(args[0], ei->pos, POINTS, &error));
    if (!ys)
        return error;
    // A null list can mean that no x were given or that reading them failed, so the argument is
    // tested along with it.
    const OwnedNumbers xs(args[1] ? number_list_of_value(args[1], ei->pos, POINTS, &error) : nullptr);
    if (args[1] && !xs)
        return error;
    std::vector<double> new_xs;
    // The curve is evaluated at the new x, else at the known x, else at 1, 2, 3 and so on for as
    // many places as y has.
    if (const Value *places = args[2] ? args[2] : args[1]; !places)
        new_xs = counted_up(size_t(number_list_count(ys.get())));
    else if (!numbers_of(places, ei, PLACES, new_xs, &error))
        return error;
    bool affine = true;
    if (args[2] && !read_choice(args[3], affine))
        return value_new_error_VALUE(ei->pos);

    double res[MOST_RESULTS];
    // The reducers call a plain function that has no parameter for the constant, so the choice is
    // made between two instances of the template.
    const int status =
        xs ? number_lists_reduce(xs.get(), ys.get(), affine ? curve_through<fit, true> : curve_through<fit, false>, res)
           : number_list_reduce(ys.get(), affine ? curve_along<fit, true> : curve_along<fit, false>, res);
    if (status || new_xs.empty())
        return value_new_error_NUM(ei->pos);
    Value *result = value_new_array(1, int(new_xs.size()));
    // The coefficients hold for x counted from the start in res[2]. With a start of 45001, the new
    // x 45003 is evaluated at 2.
    for (size_t i = 0; i < new_xs.size(); ++i)
        value_array_set(result, 0, int(i), value_new_float(curve(res, new_xs[i] - res[2])));
    return result;
}

static double on_line(const double *res, double x)
{
    return res[0] + res[1] * x;
}

Value *trend(FunctionEvalInfo *ei, const Value *const *args)
{
    return fitted<linear_regression>(ei, args, on_line);
}

Value *growth(FunctionEvalInfo *ei, const Value *const *args)
{
    return fitted<exponential_regression>(ei, args,
                                          [](const double *res, double x) { return res[0] * std::pow(res[1], x); });
}

// The constant and the slope.
static int line_through(const double *xs, const double *ys, int n, double *results)
{
    // Takes the raw arrays as the reducers pass them, with &xs as the list of one predictor. x
    // isn't moved here, so the constant belongs to x = 0. Anything but 0 reports failure, also for
    // no points.
    return n == 0 || !has_fit(linear_regression(&xs, 1, ys, n, true, results, nullptr));
}

Value *forecast(FunctionEvalInfo *ei, const Value *const *args)
{
    Value *error;
    const OwnedNumbers ys(number_list_of_value(args[1], ei->pos, POINTS, &error));
    // If y can't be read, x isn't tried and stays null, so the one test below returns the error of
    // whichever failed.
    const OwnedNumbers xs(ys ? number_list_of_value(args[2], ei->pos, POINTS, &error) : nullptr);
    if (!xs)
        return error;
    double res[MOST_RESULTS];
    if (number_lists_reduce(xs.get(), ys.get(), line_through, res))
        return value_new_error_NUM(ei->pos);
    return value_new_float(on_line(res, value_get_as_float(args[0])));
}

// ---- One coefficient of a line

template <int coefficient>
static int line_coefficient(const double *xs, const double *ys, int n, double *result)
{
    // A local array takes both coefficients, since result has room for one number and is written
    // only after a successful fit.
    double res[2];
    if (line_through(xs, ys, n, res))
        return 1;
    *result = res[coefficient];
    return 0;
}

Value *intercept(FunctionEvalInfo *ei, const Value *const *args)
{
    // The worksheet passes y before x, while line_through expects x first, so the arguments are
    // swapped.
    return float_range_function2(args[1], args[0], ei, line_coefficient<0>, NUMBERS, ERROR_VALUE);
}

Value *slope(FunctionEvalInfo *ei, const Value *const *args)
{
    return float_range_function2(args[1], args[0], ei, line_coefficient<1>, NUMBERS, ERROR_VALUE);
}

// ---- logfit

Value *logfit(FunctionEvalInfo *ei, const Value *const *args)
{
    std::vector<double> ys, xs;
    Value *error;
    if (!coordinates_of(args[0], ei, ys, &error) || !coordinates_of(args[1], ei, xs, &error))
        return error;
    // The lengths are compared before incomplete points go, because the two lists are paired by
    // position. At least three complete points must then remain.
    if (xs.size() != ys.size())
        return value_new_error_VALUE(ei->pos);
    leave_out_incomplete({&xs, &ys});
    if (xs.size() <= 2)
        return value_new_error_VALUE(ei->pos);
    double res[5];
    // Stricter than has_fit: a nearly singular result is an error here too.
    if (logarithmic_fit(xs.data(), ys.data(), int(xs.size()), res) != REGRESSION_OK)
        return value_new_error_NUM(ei->pos);
    // The five results lie side by side in one row, in the order in which the fit gives them.
    Value *result = value_new_array(5, 1);
    for (int i = 0; i < 5; ++i)
        value_array_set(result, i, 0, value_new_float(res[i]));
    return result;
}

} // namespace statistics
