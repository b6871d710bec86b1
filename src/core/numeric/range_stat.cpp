/*
 * Results are accumulated in Wide, which holds a high and a low part, and rounded to a double at
 * the end. Where terms can cancel out, a measure of their magnitudes goes along, so that what
 * rounding leaves behind can be told from a real result. Variance, skewness, kurtosis, covariance
 * and correlation rest on codeviation, which needs at least one number, so its callers test `n`
 * first. Fractiles, ranks and the mode sort or partly sort with comes_before: the const functions
 * work on a copy, the _nonconst ones may reorder the caller's list.
 */
#include "core/numeric/range_stat.h"

#include "core/numeric/noise.h"
#include "core/numeric/wide.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <string>
#include <vector>

// Rounds only here and returns the status for success, so that a function can end in a single
// expression. An int or a double is converted to Wide on the way in.
static int give(const Wide &value, double *res)
{
    *res = double(value);
    return 0;
}

// Sums and products

int range_count(const double *xs, int n, double *res)
{
    return give(n, res);
}

static Wide sum(const double *xs, int n)
{
    return wide_sum(n, [=](int i) { return xs[i]; });
}

// Gives range_sum and range_average the scale for their totals: 1e16 and -1e16 add up to 0, but
// their magnitudes to 2e16, which shows how large a rounding error may be.
double sum_of_magnitudes(const double *xs, int n)
{
    double sums[4] = {}; // side by side, which is faster
    for (int i = 0; i < n; ++i)
        sums[i % 4] += std::fabs(xs[i]);
    return sums[0] + sums[1] + sums[2] + sums[3];
}

int range_sum(const double *xs, int n, double *res)
{
    *res = total_without_noise(double(sum(xs, n)), sum_of_magnitudes(xs, n));
    return 0;
}

int range_sumsq(const double *xs, int n, double *res)
{
    // One factor is widened before the multiplication, so that the square keeps the digits a
    // double would drop.
    return give(wide_sum(n, [=](int i) { return Wide(xs[i]) * xs[i]; }), res);
}

int range_hypot(const double *xs, int n, double *res)
{
    // One or two numbers go to std::hypot, which does not overflow on the way: 3e200 and 4e200
    // give 5e200, though their squares exceed a double. A missing number counts as 0, so an empty
    // list gives 0.
    if (n > 2) {
        range_sumsq(xs, n, res);
        *res = std::sqrt(*res);
    } else
        *res = std::hypot(n > 0 ? xs[0] : 0, n > 1 ? xs[1] : 0);
    return 0;
}

namespace
{
// mantissa * 2^exponent; the mantissa's magnitude lies between 0.5 and 1, or is 0.
struct Product {
    // The start is 0.5 * 2^1, which is 1 in the form required above, so an empty product is 1.
    Wide mantissa = 0.5;
    int64_t exponent = 1;
};
} // namespace

// Keeps the exponent apart from the mantissa, so that 1e300 * 1e300 * 1e-300 does not overflow
// midway.
static Product product(const double *xs, int n)
{
    Product result;
    for (int i = 0; i < n; i++) {
        int exponent;
        result.mantissa *= std::frexp(xs[i], &exponent);
        result.exponent += exponent;
        // Two magnitudes from 0.5 up to 1 multiply to at least 0.25, so one doubling restores the
        // range. For 3 and 5, the mantissa 0.75 with exponent 2 becomes 0.46875 with 5, then
        // 0.9375 with 4, which is 15. A 0 stays 0, whatever its exponent.
        if (std::fabs(result.mantissa.high) < 0.5) {
            result.mantissa *= 2;
            result.exponent--;
        }
    }
    return result;
}

static double scaled(double x, int64_t exponent)
{
    // The exponent is clamped before it is narrowed to int. A double ends near 2^1024 and 2^-1074,
    // so for mantissas near 1 the limit of 5000 still yields infinity or 0 where the full exponent
    // would.
    return std::ldexp(x, int(std::clamp<int64_t>(exponent, -5000, 5000)));
}

int range_product(const double *xs, int n, double *res)
{
    const Product all = product(xs, n);
    *res = product_without_noise(scaled(double(all.mantissa), all.exponent));
    return 0;
}

int range_product_or_zero(const double *xs, int n, double *res)
{
    if (n > 0)
        return range_product(xs, n, res);
    *res = 0;
    return 0;
}

int range_multinomial(const double *xs, int n, double *res)
{
    // Multiplies binomial coefficients instead of dividing factorials, which would overflow early.
    // For 2 and 3, the first number takes no steps; the second brings the total to 5 and takes
    // min(3, 2) steps, 5/1 * 4/2 = 10, which is 5! / (2! 3!).
    Wide result = 1;
    double total = 0;
    for (int i = 0; i < n; i++) {
        // Tested before the fraction is cut off, so -0.5 is refused as well.
        if (xs[i] < 0)
            return 1;
        const double k = std::floor(xs[i]);
        total += k;
        // Times the ways to choose k of the total: 2^steps at least, so that a result within range takes few steps.
        const double steps = std::min(k, total - k);
        // Once the result is infinite, more factors cannot bring it back, and stopping spares a
        // very long loop for huge numbers.
        for (double step = 1; step <= steps && std::isfinite(result.high); step++)
            result *= Wide(total - step + 1) / step;
    }
    return give(result, res);
}

// Means

int range_average(const double *xs, int n, double *res)
{
    if (n <= 0)
        return 1;
    *res = total_without_noise(double(sum(xs, n) / n), sum_of_magnitudes(xs, n) / n);
    return 0;
}

static bool all_positive(const double *xs, int n)
{
    // A NaN fails the comparison too, so a list that holds one has neither a harmonic nor a
    // geometric mean.
    return n > 0 && std::all_of(xs, xs + n, [](double x) { return x > 0; });
}

int range_harmonic_mean(const double *xs, int n, double *res)
{
    if (!all_positive(xs, n))
        return 1;
    // For 2 and 6 this is 2 / (1/2 + 1/6) = 3.
    return give(n / wide_sum(n, [=](int i) { return Wide(1) / xs[i]; }), res);
}

int range_geometric_mean(const double *xs, int n, double *res)
{
    if (!all_positive(xs, n))
        return 1;
    const Product all = product(xs, n);
    const double mantissa(all.mantissa);
    // Whole powers of 2 are taken out of the root, so that it is exact where it can be.
    const int64_t whole = all.exponent >= 0 ? all.exponent / n : -((n - 1 - all.exponent) / n);
    // `whole` is the exponent divided by n and rounded down, also below 0, which leaves `rest`
    // between 0 and n - 1. For 2 and 8, the product is 0.5 * 2^5: `whole` is 2, `rest` is 1, the
    // root of 0.5 * 2 is 1, and scaling by 2^2 gives exactly 4.
    const int rest = int(all.exponent - whole * n);
    // Below 1000 the remaining power of 2 fits a double together with the mantissa. Longer lists
    // can leave a larger rest, for which the root is taken through logarithms.
    const double root =
        rest < 1000 ? std::pow(std::ldexp(mantissa, rest), 1.0 / n) : std::exp2((std::log2(mantissa) + rest) / n);
    *res = scaled(root, whole);
    return 0;
}

// Extremes

int range_min(const double *xs, int n, double *res)
{
    return n > 0 ? give(*std::min_element(xs, xs + n), res) : 1;
}

int range_max(const double *xs, int n, double *res)
{
    return n > 0 ? give(*std::max_element(xs, xs + n), res) : 1;
}

// Turns the failure of an empty list into a result of 0 with the status of success.
static int or_zero(int status, double *res)
{
    return status ? give(0, res) : 0;
}

int range_min_or_zero(const double *xs, int n, double *res)
{
    return or_zero(range_min(xs, n, res), res);
}

int range_max_or_zero(const double *xs, int n, double *res)
{
    return or_zero(range_max(xs, n, res), res);
}

// Orders by magnitude but leaves the signs in place, so the callers still take the absolute value
// of the element they find.
static bool is_smaller(double a, double b)
{
    return std::fabs(a) < std::fabs(b);
}

int range_minabs(const double *xs, int n, double *res)
{
    return n > 0 ? give(std::fabs(*std::min_element(xs, xs + n, is_smaller)), res) : 1;
}

int range_maxabs(const double *xs, int n, double *res)
{
    return n > 0 ? give(std::fabs(*std::max_element(xs, xs + n, is_smaller)), res) : 1;
}

// Deviations

// The sum of terms of both signs. Where they cancel out, nothing is left of their rounding errors.
template <class Term>
static Wide balanced_sum(int n, Term &&term)
{
    // Gathered while wide_sum asks for the terms, which saves a second pass that would compute
    // them again.
    double size = 0;
    const Wide sum = wide_sum(n, [&](int i) {
        const Wide x = term(i);
        size += std::fabs(x.high);
        return x;
    });
    // An infinite size would make the limit infinite and turn an overflowed sum into 0, hence the
    // test for a finite one. With magnitudes adding up to 1e6, sums up to about 8e-19 count as 0.
    return std::isfinite(size) && std::fabs(sum.high) <= size * 0x1p-80 ? 0 : sum;
}

// The sum of (x - mean of xs) * (y - mean of ys).
static Wide codeviation(const double *xs, const double *ys, int n)
{
    // The means stay Wide; rounded to doubles, they would shift each deviation by an error that
    // large numbers lying close together could not hide. Passing the same list twice gives the sum
    // of squared deviations.
    const Wide x_mean = wide_mean(xs, n), y_mean = wide_mean(ys, n);
    return balanced_sum(n, [&](int i) { return (xs[i] - x_mean) * (ys[i] - y_mean); });
}

int range_avedev(const double *xs, int n, double *res)
{
    if (n <= 0)
        return 1;
    const Wide middle = wide_mean(xs, n);
    return give(wide_sum(n, [&](int i) { return wide_abs(xs[i] - middle); }) / n, res);
}

int range_devsq(const double *xs, int n, double *res)
{
    *res = n > 0 ? double(codeviation(xs, xs, n)) : 0;
    return 0;
}

int range_var_pop(const double *xs, int n, double *res)
{
    // For 1, 2, 3, 4 the mean is 2.5 and the squares sum up to 5, so this gives 1.25, while
    // range_var_est divides by 3 and gives about 1.67.
    return n > 0 ? give(codeviation(xs, xs, n) / n, res) : 1;
}

int range_var_est(const double *xs, int n, double *res)
{
    return n > 1 ? give(codeviation(xs, xs, n) / (n - 1), res) : 1;
}

int range_stddev_pop(const double *xs, int n, double *res)
{
    // `*res` first holds the variance and is then replaced by its root. If the variance fails, it
    // has not been written.
    return range_var_pop(xs, n, res) ? 1 : give(std::sqrt(*res), res);
}

int range_stddev_est(const double *xs, int n, double *res)
{
    return range_var_est(xs, n, res) ? 1 : give(std::sqrt(*res), res);
}

// The sum of ((x - mean) / s)^power, with s² the sum of squares divided by `degrees`. False when s is 0 or too large.
static bool standardized_sum(const double *xs, int n, int degrees, int power, Wide *res)
{
    // A deviation of 0 would make the factor below infinite, and an infinite one would make it 0,
    // so neither gives a shape.
    const Wide deviation = wide_sqrt(codeviation(xs, xs, n) / degrees);
    if (deviation.high == 0 || std::isinf(deviation.high))
        return false;
    const Wide middle = wide_mean(xs, n), factor = 1 / deviation;
    *res = balanced_sum(n, [&](int i) {
        const Wide x = (xs[i] - middle) * factor;
        return power == 3 ? x * x * x : (x * x) * (x * x);
    });
    // Fourth powers cannot cancel each other out, so only the cubes need the test that follows.
    if (power != 3)
        return true;
    // Decimal numbers are rounded when they are read. What that alone can make of balanced ones is nothing.
    double largest = 0;
    range_maxabs(xs, n, &largest);
    // An error e in a number moves its cube by about 3z²e / s, where z is the standardized number.
    // The squares z² add up to `degrees`, so errors of `rounding_noise` times the largest
    // magnitude move the sum by at most about this limit.
    if (std::abs(double(*res)) <= 3 * rounding_noise * degrees * largest / double(deviation))
        *res = 0;
    return true;
}

int range_skew_pop(const double *xs, int n, double *res)
{
    Wide cubes;
    if (n <= 0 || !standardized_sum(xs, n, n, 3, &cubes))
        return 1;
    return give(cubes / n, res);
}

int range_skew_est(const double *xs, int n, double *res)
{
    Wide cubes;
    // With fewer than three numbers, one of the divisors n - 1 and n - 2 would be 0.
    if (n <= 2 || !standardized_sum(xs, n, n - 1, 3, &cubes))
        return 1;
    return give(cubes * n / (n - 1) / (n - 2), res);
}

int range_kurtosis_m3_pop(const double *xs, int n, double *res)
{
    Wide fourths;
    if (n <= 0 || !standardized_sum(xs, n, n, 4, &fourths))
        return 1;
    return give(fourths / n - 3, res);
}

int range_kurtosis_m3_est(const double *xs, int n, double *res)
{
    Wide fourths;
    if (n <= 3 || !standardized_sum(xs, n, n - 1, 4, &fourths))
        return 1;
    // Counted in Wide, since the products of these factors would overflow an int from about 46,000
    // numbers on.
    const Wide count = n;
    const Wide common = (count - 2) * (count - 3);
    return give(fourths * count * (count + 1) / (count - 1) / common - 3 * (count - 1) * (count - 1) / common, res);
}

// Order

// NaN comes last, since a sort needs an order that holds for all numbers.
static bool comes_before(double a, double b)
{
    return a < b || (std::isnan(b) && !std::isnan(a));
}

// The two numbers around the place must stand where they would in order.
static int interpolate(const double *xs, int n, double *res, double f)
{
    // With 4 numbers and f = 0.5 the place is 1.5: halfway between xs[1] and xs[2]. When the place
    // is whole, the upper neighbour is not touched; at f = 1 there is none, and an infinite one
    // times 0 would give NaN.
    const double place = (n - 1) * f;
    const int below = int(place);
    const double rest = place - below;
    *res = rest == 0 || below + 1 >= n ? xs[below] : double(xs[below] + (Wide(xs[below + 1]) - xs[below]) * rest);
    return 0;
}

int range_fractile_inter_nonconst(double *xs, int n, double *res, double f)
{
    // Written as a negated test so that a NaN for `f` is refused too, before it is converted to an
    // index.
    if (n <= 0 || !(f >= 0 && f <= 1))
        return 1;
    std::sort(xs, xs + n, comes_before);
    return interpolate(xs, n, res, f);
}

int range_fractile_inter(const double *xs, int n, double *res, double f)
{
    if (n <= 0 || !(f >= 0 && f <= 1))
        return 1;
    std::vector<double> copy(xs, xs + n);
    // Must come to the same index as `below` in interpolate(), which reads this element and the
    // next.
    const auto below = copy.begin() + int((n - 1) * f), above = below + 1;
    // Avoids a full sort: nth_element puts the lower neighbour in place with nothing smaller after
    // it, so the least of the rest is the upper neighbour. At f = 1 there is no rest.
    std::nth_element(copy.begin(), below, copy.end(), comes_before);
    if (above != copy.end())
        std::iter_swap(above, std::min_element(above, copy.end(), comes_before));
    return interpolate(copy.data(), n, res, f);
}

int range_median_inter(const double *xs, int n, double *res)
{
    return range_fractile_inter(xs, n, res, 0.5);
}

int range_median_inter_nonconst(double *xs, int n, double *res)
{
    return range_fractile_inter_nonconst(xs, n, res, 0.5);
}

int range_min_k(const double *xs, int n, double *res, int k)
{
    if (k < 0 || k >= n)
        return 1;
    // The two ends need one pass and no copy.
    if (k == 0)
        return range_min(xs, n, res);
    if (k == n - 1)
        return range_max(xs, n, res);
    std::vector<double> copy(xs, xs + n);
    std::nth_element(copy.begin(), copy.begin() + k, copy.end(), comes_before);
    *res = copy[size_t(k)];
    return 0;
}

int range_min_k_nonconst(double *xs, int n, double *res, int k)
{
    // Leaves the ends and invalid ranks to range_min_k, in which case the list keeps its order.
    if (k <= 0 || k >= n - 1)
        return range_min_k(xs, n, res, k);
    std::sort(xs, xs + n, comes_before);
    *res = xs[k];
    return 0;
}

// Sorted, as a table of millions of different numbers would take far more room than the numbers.
int range_mode(const double *xs, int n, double *res)
{
    std::vector<double> sorted(xs, xs + std::max(n, 0)), modes; // ascending
    std::sort(sorted.begin(), sorted.end(), comes_before);
    // Starting at 2 keeps numbers that come once from counting as modes.
    ptrdiff_t most = 2;
    for (auto first = sorted.cbegin(), last = first; first != sorted.cend(); first = last) {
        // The search starts one past `first`, so each run has at least one element and the loop
        // advances. NaN differs from itself, so each NaN is a run of one and never a mode.
        last = std::find_if(first + 1, sorted.cend(), [&](double x) { return x != *first; });
        if (last - first < most)
            continue;
        if (last - first > most)
            modes.clear();
        most = last - first;
        modes.push_back(*first);
    }
    // Among several it is the one that came so often first.
    std::vector<ptrdiff_t> counts(modes.size());
    // Counts again in the caller's order, which sorting has lost. For 3, 1, 1, 3 both numbers come
    // twice, but 1 gets there first and is the result. The binary search relies on `modes` being
    // ascending, as the sorted runs left it.
    for (int i = 0; i < n && !modes.empty(); i++) {
        const auto mode = std::lower_bound(modes.begin(), modes.end(), xs[i]);
        if (mode != modes.end() && *mode == xs[i] && ++counts[size_t(mode - modes.begin())] == most)
            return give(xs[i], res);
    }
    return 1;
}

// Pairs

int range_covar(const double *xs, const double *ys, int n, double *res)
{
    return n > 0 ? give(codeviation(xs, ys, n) / n, res) : 1;
}

// The same for a population and for a sample: what the two divide by cancels out.
static bool correlation(const double *xs, const double *ys, int n, Wide *res)
{
    if (n <= 0)
        return false;
    // A list without variation has size 0 and would lead to a division by 0, so there is no
    // correlation.
    const Wide x_size = wide_sqrt(codeviation(xs, xs, n)), y_size = wide_sqrt(codeviation(ys, ys, n));
    if (x_size.high == 0 || y_size.high == 0)
        return false;
    *res = codeviation(xs, ys, n) / x_size / y_size;
    return true;
}

int range_correl_pop(const double *xs, const double *ys, int n, double *res)
{
    Wide r;
    if (!correlation(xs, ys, n, &r))
        return 1;
    return give(r, res);
}

int range_rsq_pop(const double *xs, const double *ys, int n, double *res)
{
    Wide r;
    if (!correlation(xs, ys, n, &r))
        return 1;
    // Squared before rounding, which is more exact than squaring the result of range_correl_pop.
    return give(r * r, res);
}

int range_correl_est(const double *xs, const double *ys, int n, double *res)
{
    return range_correl_pop(xs, ys, n, res);
}
int range_rsq_est(const double *xs, const double *ys, int n, double *res)
{
    return range_rsq_pop(xs, ys, n, res);
}

// No text may be null, as std::string cannot append a null pointer. An empty list gives an empty
// text.
int range_concatenate(const char *const *texts, int n, char **res)
{
    std::string all;
    for (int i = 0; i < n; i++)
        all += texts[i];
    *res = g_strdup(all.c_str());
    return 0;
}
