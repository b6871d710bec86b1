/*
 * Calculates spreadsheet functions over samples: tests of variances and means, ranks and
 * fractiles, counts by class, and the scatter about a fitted line. A handler reads its arguments
 * into numbers, checks them, and returns a Value that holds either the result or an error. The
 * numbers arrive as a running Sample, as a vector, or as a number list that is asked for counts
 * and positions. The fill helpers return null on success, so their result must be tested before
 * what they filled is used. Nothing is kept from one call to the next.
 */
#include "handlers.h"

#include "base/memory.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cfloat>
#include <climits>
#include <cmath>

namespace statistics
{

constexpr CellWalkFlags FILLED = CELL_WALK_EXISTING | CELL_WALK_SKIP_EMPTY;

// ---- Mean and variance of one sample, in one pass

struct Sample {
    // Must reach two before variance() is asked for, since that divides by count - 1;
    // fill_sample() and the paired branch of ttest() check it.
    int count = 0;
    double mean = 0, M2 = 0; // the sum of the squared distances from the mean
    // ttest() takes its means from sum / count; the running mean only serves to update M2.
    double sum = 0;

    void take(double x)
    {
        // Measured from the old mean, so it must be read before the mean moves. Taking 1 and then
        // 3, the second distance is 2, before is 1 and count is 2: the mean goes from 1 to 2, and
        // M2 grows by 1 * 2 * 2 / 2 = 2.
        const double distance = x - mean;
        const double before = count++;
        mean += distance / count;
        M2 += before * distance * distance / count;
        sum += x;
    }
    double variance() const { return M2 / (count - 1); }
};

// An error, or null when the sample is filled.
static Value *fill_sample(FunctionEvalInfo *ei, const Value *value, Sample &sample)
{
    Value *error;
    const OwnedNumbers list(number_list_of_value(value, ei->pos, NUMERIC, &error));
    if (!list)
        return error;
    const double *xs = number_list_peek(list.get());
    for (int i = 0; i < number_list_count(list.get()); ++i)
        sample.take(xs[i]);
    return sample.count <= 1 ? value_new_error_VALUE(ei->pos) : nullptr;
}

// ---- Tests

Value *chitest(FunctionEvalInfo *ei, const Value *const *args)
{
    const int width = value_area_get_width(args[0], ei->pos), height = value_area_get_height(args[0], ei->pos);
    if (width != value_area_get_width(args[1], ei->pos) || height != value_area_get_height(args[1], ei->pos))
        return value_new_error_NUM(ei->pos);

    constexpr CollectFlags numbers_alone = COLLECT_BOOLS_AS_NUMBERS | COLLECT_IGNORE_BLANKS;
    std::vector<double> actual, expected;
    Value *error;
    if (!numbers_of(args[0], ei, numbers_alone, actual, &error) ||
        !numbers_of(args[1], ei, numbers_alone, expected, &error)) {
        // Whatever went wrong in reading comes out as NUM. The || stops at the first failure, so
        // there is one error value to release.
        value_release(error);
        return value_new_error_NUM(ei->pos);
    }
    // Blanks are left out, so tables of one shape can still give different numbers of values, and
    // the loop reads both vectors by one index.
    if (actual.size() != expected.size())
        return value_new_error_NUM(ei->pos);

    double statistic = 0;
    for (size_t i = 0; i < actual.size(); ++i) {
        if (expected[i] == 0)
            return value_new_error_NUM(ei->pos);
        statistic += (actual[i] - expected[i]) * (actual[i] - expected[i]) / expected[i];
    }
    // A single row or column loses one degree of freedom, a table one in each direction: 1 by 5
    // cells give 4, 3 by 4 cells give 2 * 3 = 6.
    const int freedom = width == 1 || height == 1 ? width * height - 1 : (width - 1) * (height - 1);
    return value_new_float(pchisq(statistic, freedom, false, false));
}

Value *ftest(FunctionEvalInfo *ei, const Value *const *args)
{
    Sample a, b;
    if (Value *error = fill_sample(ei, args[0], a))
        return error;
    if (Value *error = fill_sample(ei, args[1], b))
        return error;
    // Only the second variance is a divisor. If the first is 0, f is 0, the upper tail is 1 and
    // the result is 0.
    if (b.variance() == 0)
        return value_new_error_VALUE(ei->pos);
    const double f = a.variance() / b.variance();
    const double upper = pf(f, a.count - 1, b.count - 1, false, false);
    // Doubles the smaller tail. The lower one is calculated directly, as 1 - upper would lose
    // digits when upper is close to 1. An upper tail of 0.98 gives 2 * 0.02 = 0.04.
    return value_new_float(2 * (upper > 0.5 ? pf(f, a.count - 1, b.count - 1, true, false) : upper));
}

// NaN survives the subtraction in fill_differences(), so one test of the difference finds a
// missing number on either side.
static double number_or_nan(const Value *v)
{
    return value_is_numeric(v) ? value_get_as_float(v) : NAN;
}

// Of samples that belong together, place by place. A place where one of them holds no number has no difference. Gives an
// error, or null.
static Value *fill_differences(FunctionEvalInfo *ei, const Value *const *args, std::vector<double> &differences)
{
    // Both walks reach this state through the closure pointer. The first fills the list that the
    // second reads by place, so their order matters.
    struct Pairs {
        std::vector<double> &differences;
        std::vector<double> first; // NaN where there is no number
        size_t place = 0;          // of the second one's next value
    } pairs = {differences, {}};
    const uint64_t count =
        uint64_t(value_area_get_width(args[0], ei->pos)) * uint64_t(value_area_get_height(args[0], ei->pos));
    // A reservation that can't be met would throw; a large one is therefore checked first and
    // refused with an error value.
    if (count > 1'000'000 && !memory_suffices(count * sizeof(double)))
        return value_new_error_NUM(ei->pos);
    pairs.first.reserve(count);
    const FunctionIterateCB take_first = [](const EvalPos *, const Value *value, void *closure) -> Value * {
        static_cast<Pairs *>(closure)->first.push_back(number_or_nan(value));
        return nullptr;
    };
    const FunctionIterateCB take_second = [](const EvalPos *ep, const Value *value, void *closure) -> Value * {
        auto *all = static_cast<Pairs *>(closure);
        // More values in the second argument than in the first would otherwise be read past the
        // end of the list.
        if (all->place == all->first.size())
            return value_new_error_NUM(ep);
        // The place moves on even where a number is missing, which keeps the two sides in step: 5,
        // a text, 9 against 3, 4, 8 gives 2 and 1.
        if (const double difference = all->first[all->place++] - number_or_nan(value); !std::isnan(difference))
            all->differences.push_back(difference);
        return nullptr;
    };
    if (Value *error = function_iterate_do_value(ei->pos, take_first, &pairs, args[0], true, CELL_WALK_ALL))
        return error;
    return function_iterate_do_value(ei->pos, take_second, &pairs, args[1], true, CELL_WALK_ALL);
}

Value *differences(FunctionEvalInfo *ei, const Value *const *args)
{
    std::vector<double> all;
    if (value_area_get_width(args[0], ei->pos) != value_area_get_width(args[1], ei->pos) ||
        value_area_get_height(args[0], ei->pos) != value_area_get_height(args[1], ei->pos))
        return value_new_error_NA(ei->pos);
    if (Value *error = fill_differences(ei, args, all))
        return error;
    if (all.empty())
        return value_new_error_NA(ei->pos);
    // As the array starts without values, the loop has to set every row. There can be fewer rows
    // than pairs of cells.
    Value *result = value_new_array_non_init(1, int(all.size()));
    for (size_t i = 0; i < all.size(); ++i)
        value_array_set(result, 0, int(i), value_new_float(all[i]));
    return result;
}

// Type 1 tests the differences of pairs, type 2 two samples with a common variance, type 3 two
// samples whose variances may differ. Each branch sets t and freedom, from which the last line
// gets the probability.
Value *ttest(FunctionEvalInfo *ei, const Value *const *args)
{
    const int tails = value_get_as_int(args[2]), type = value_get_as_int(args[3]);
    if ((tails != 1 && tails != 2) || type < 1 || type > 3)
        return value_new_error_NUM(ei->pos);

    double t, freedom;
    if (type == 1) {
        std::vector<double> all;
        if (Value *error = fill_differences(ei, args, all))
            return error;
        if (all.size() <= 1)
            return value_new_error_NUM(ei->pos);
        Sample d;
        for (const double difference : all)
            d.take(difference);
        freedom = d.count - 1;
        // The mean difference over its standard error: 1, 2 and 3 have mean 2 and variance 1, so t
        // is 2 * sqrt(3), about 3.46.
        t = d.sum / d.count / (std::sqrt(d.variance()) / std::sqrt(d.count));
    } else {
        Sample a, b;
        if (Value *error = fill_sample(ei, args[0], a))
            return error;
        if (Value *error = fill_sample(ei, args[1], b))
            return error;
        double var_a = a.variance() / a.count, var_b = b.variance() / b.count; // of the means
        if (type == 2) {
            freedom = double(a.count) + b.count - 2;
            const double common = (a.M2 + b.M2) / freedom;
            var_a = common / a.count;
            var_b = common / b.count;
        } else {
            // The first sample's share of the combined variance. Equal shares and 5 values on each
            // side give 1 / (0.25 / 4 + 0.25 / 4) = 8 degrees of freedom, as type 2 would; the
            // result needn't be whole.
            const double c = var_a / (var_a + var_b);
            freedom = 1 / (c * c / (a.count - 1) + (1 - c) * (1 - c) / (b.count - 1));
        }
        t = (a.sum / a.count - b.sum / b.count) / std::sqrt(var_a + var_b);
    }
    return value_new_float(tails * pt(std::fabs(t), freedom, false, false));
}

Value *prob(FunctionEvalInfo *ei, const Value *const *args)
{
    std::vector<double> xs, ps;
    Value *error;
    if (!numbers_of(args[0], ei, NUMBERS, xs, &error) || !numbers_of(args[1], ei, NUMBERS, ps, &error))
        return error;
    if (xs.size() != ps.size())
        return value_new_error_NA(ei->pos);
    // Without an upper limit, only values equal to the lower one count.
    const double lower = value_get_as_float(args[2]), upper = args[3] ? value_get_as_float(args[3]) : lower;
    double total = 0, wanted = 0;
    for (size_t i = 0; i < xs.size(); ++i) {
        if (!(ps[i] > 0 && ps[i] <= 1))
            return value_new_error_NUM(ei->pos);
        total += ps[i];
        if (xs[i] >= lower && xs[i] <= upper)
            wanted += ps[i];
    }
    // The margin for rounding grows with the number of terms: with 10 of them the total may miss 1
    // by about 4.4e-15.
    if (std::fabs(total - 1) > 2 * double(xs.size()) * DBL_EPSILON)
        return value_new_error_NUM(ei->pos);
    return value_new_float(wanted);
}

// ---- Places within a sample

Value *rank(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = value_get_as_float(args[0]);
    const bool ascending = args[2] && value_get_as_int(args[2]) != 0;
    Value *error;
    const OwnedNumbers list(number_list_of_value(args[1], ei->pos, NUMERIC | PAST_ERRORS, &error));
    // One more than the count of numbers that come before x, so equal numbers share a rank. In 10,
    // 20, 20, 30 the rank of 20 is 1 + 4 - 3 = 2 from the top and 1 + 1 = 2 from the bottom.
    return value_new_int(1 + (ascending ? number_list_count_below(list.get(), x)
                                        : number_list_count(list.get()) - number_list_count_up_to(list.get(), x)));
}

static Value *fractile(FunctionEvalInfo *ei, const Value *array, double f)
{
    Value *error;
    const OwnedNumbers list(number_list_of_value(array, ei->pos, NUMBERS, &error));
    if (!list)
        return error;
    double result;
    return number_list_fractile(list.get(), f, &result) ? value_new_error_NUM(ei->pos) : value_new_float(result);
}

Value *percentile(FunctionEvalInfo *ei, const Value *const *args)
{
    return fractile(ei, args[0], value_get_as_float(args[1]));
}

Value *quartile(FunctionEvalInfo *ei, const Value *const *args)
{
    // Quarters become a fraction, 3 giving 0.75; a nonzero return of number_list_fractile() then
    // ends in a NUM error.
    return fractile(ei, args[0], value_get_as_int(args[1]) * 0.25);
}

Value *percentrank(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = value_get_as_float(args[1]);
    const int significance = args[2] ? value_get_as_int(args[2]) : 3;
    constexpr CollectFlags numbers_alone = COLLECT_BOOLS_AS_NUMBERS | COLLECT_IGNORE_BLANKS;
    Value *error = nullptr;
    // A significance below 1 leaves the list null with no error set, so both kinds of failure
    // leave by the same branch.
    const OwnedNumbers list(significance < 1 ? nullptr : number_list_of_value(args[0], ei->pos, numbers_alone, &error));
    if (!list) {
        const OwnedValue unwanted(error);
        return value_new_error_NUM(ei->pos);
    }
    const int n = number_list_count(list.get()), n_below = number_list_count_below(list.get(), x);
    const int n_equal = number_list_count_up_to(list.get(), x) - n_below, n_above = n - n_below - n_equal;
    // Refuses an x outside the data, and an empty list with it. So when x falls between two
    // numbers, both neighbours exist.
    if (n_below + n_equal == 0 || n_above + n_equal == 0)
        return value_new_error_NUM(ei->pos);

    double place;
    if (n_equal == 1) {
        place = double(n_below) / (n_below + n_above);
    } else if (n_equal == 0) {
        const double below = number_list_at(list.get(), n_below - 1), above = number_list_at(list.get(), n_below);
        // Goes on in proportion between the neighbours: for 2.5 in 1, 2, 3, 4 this is (1 + 0.5) /
        // 3 = 0.5.
        place = (n_below - 1 + (x - below) / (above - below)) / (n_below + n_above - 1);
    } else {
        // Half of the equal numbers count as below: for 2 in 1, 2, 2, 3 this is (1 + 1) / 4 = 0.5.
        place = (n_below + n_equal / 2.0) / n;
    }
    const double unit = gpow10(significance);
    return value_new_float(quadrel_fake_trunc(place * unit) / unit);
}

Value *frequency(FunctionEvalInfo *ei, const Value *const *args)
{
    std::vector<double> bins;
    Value *error;
    const OwnedNumbers data(number_list_of_value(args[0], ei->pos, NUMBERS, &error));
    if (!data || !numbers_of(args[1], ei, NUMBERS, bins, &error))
        return error;
    const int n = number_list_count(data.get());
    if (bins.empty())
        return value_new_int(n);
    std::sort(bins.begin(), bins.end());
    Value *result = value_new_array(1, int(bins.size()) + 1);
    int counted = 0;
    for (size_t i = 0; i <= bins.size(); ++i) {
        const int up_to = i < bins.size() ? number_list_count_up_to(data.get(), bins[i]) : n;
        // Each class is the growth of a running count, which is why the bins are sorted. For 1, 2,
        // 3, 4 and bins 2 and 3 the running counts 2, 3, 4 give 2, 1, 1; the last row holds what
        // exceeds the largest bin. A repeated bin gets 0.
        value_array_set(result, 0, int(i), value_new_float(up_to - std::exchange(counted, up_to)));
    }
    return result;
}

// The median of data that were rounded to classes of a width: it lies within the middle class.
Value *ssmedian(FunctionEvalInfo *ei, const Value *const *args)
{
    Value *error;
    const OwnedNumbers list(number_list_of_value(args[0], ei->pos, NUMBERS, &error));
    if (!list)
        return error;
    const double interval = args[1] ? value_get_as_float(args[1]) : 1;
    const int n = number_list_count(list.get());
    if (interval <= 0 || n == 0)
        return value_new_error_NUM(ei->pos);
    const double middle = number_list_at(list.get(), n / 2);
    const double other = n % 2 ? middle : number_list_at(list.get(), n / 2 - 1);
    if (middle != other)
        return value_new_float((middle + other) / 2);
    if (n <= 2)
        return value_new_float(middle);
    const double lower = middle - interval / 2, upper = middle + interval / 2;
    const int first = number_list_count_below(list.get(), lower), last = number_list_count_up_to(list.get(), upper);
    // Goes into the class as far as the numbers still needed to reach half of n. For 2, 2, 2, 3
    // and a width of 1, the class from 1.5 to 2.5 holds 3 numbers: 1.5 + (2 - 0) / 3 is about
    // 2.17. The middle number itself lies in the class, so the divisor isn't 0.
    return value_new_float(lower + interval * (double(n) / 2 - first) / (last - first));
}

// ---- The error of a fitted line

static int line_error(const double *xs, const double *ys, int n, double *result)
{
    // For (0, 0), (1, 1), (2, 5) the sums are sxx = 2, syy = 14 and sxy = 5, which leaves 14 - 25
    // / 2 = 1.5 unexplained by the line; over 3 - 2 its root is about 1.22. Rounding could push
    // this rest just below 0, hence the max.
    double mean_x = 0, mean_y = 0, sxx = 0, syy = 0, sxy = 0;
    range_average(xs, n, &mean_x);
    range_average(ys, n, &mean_y);
    for (int i = 0; i < n; ++i) {
        const double dx = xs[i] - mean_x, dy = ys[i] - mean_y;
        sxx += dx * dx;
        syy += dy * dy;
        sxy += dx * dy;
    }
    // With all x equal no slope exists, and sxx would be a zero divisor.
    if (sxx == 0)
        return 1;
    *result = std::sqrt(std::max(0.0, syy - sxy * sxy / sxx) / (double(n) - 2));
    return 0;
}

Value *steyx(FunctionEvalInfo *ei, const Value *const *args)
{
    if (args[0]->type != VALUE_CELLRANGE || args[1]->type != VALUE_CELLRANGE)
        return value_new_error(ei->pos, _("Array version not implemented!"));
    // Point i is made of xs[i] and ys[i], so both lists must keep their places. The y values are
    // the first argument, the x values the second.
    constexpr CollectFlags flags = NUMERIC | PAST_ERRORS | COLLECT_KEEP_PLACES;
    Value *error;
    const OwnedNumbers xs(number_list_of_value(args[1], ei->pos, flags, &error));
    const OwnedNumbers ys(number_list_of_value(args[0], ei->pos, flags, &error));
    if (number_list_count(xs.get()) != number_list_count(ys.get()))
        return value_new_error_NA(ei->pos);
    double results[MOST_RESULTS];
    return number_lists_reduce(xs.get(), ys.get(), line_error, results) ? value_new_error_NUM(ei->pos)
                                                                        : value_new_float(results[0]);
}

} // namespace statistics
