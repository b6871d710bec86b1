/*
 * Evaluates gamma, beta and power functions, whole-number counts and fractions, often by rewriting
 * a formula so that its large parts cancel on paper before anything is rounded. The pieces build
 * on each other: lgamma1p leans on log1pmx, logfbit and lbeta3 on stirling_error, and beta
 * exponentiates what lbeta3 returns and puts the sign back. The quadrel functions hand their work
 * to the ov_ functions, so the tolerance is decided there. No call leaves changed state behind:
 * the tables are constant.
 */
#include "core/numeric/special.h"

#include "core/numeric/stirling.h"
#include "core/numeric/wide.h"
#include "office/maths.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>

// The extern declarations in the header give these three external linkage; without them, const
// would keep them local to this file.
const double qdl_pinf = ov_pinf;
const double qdl_ninf = ov_ninf;
const double qdl_nan = ov_nan;

static const double log_sqrt_2pi = 0.91893853320467274178;

void mathfunc_init()
{
    ov_math_init();
}

double quadrel_add_epsilon(double x)
{
    return ov_add_epsilon(x);
}

double quadrel_sub_epsilon(double x)
{
    return ov_sub_epsilon(x);
}

double quadrel_fake_floor(double x)
{
    return ov_fake_floor(x);
}

double quadrel_fake_ceil(double x)
{
    return ov_fake_ceil(x);
}

double quadrel_fake_round(double x)
{
    // Negative numbers are mirrored, so that -2.5 becomes -floor(3) = -3, just as 2.5 becomes 3.
    return x >= 0 ? ov_fake_floor(x + 0.5) : -ov_fake_floor(0.5 - x);
}

double quadrel_fake_trunc(double x)
{
    return ov_fake_trunc(x);
}

double qdl_trunc(double x)
{
    return std::trunc(x);
}

double swap_log_tail(double lp)
{
    // Near 0, expm1 keeps the digits that 1 - exp(lp) would cancel: for lp = -1e-20 the plain
    // difference rounds to 0. Far below 0, exp(lp) is the small part, and log1p keeps it.
    return lp > -1 / std::log(2.0) ? std::log(-std::expm1(lp)) : std::log1p(-std::exp(lp));
}

double log1pmx(double x)
{
    if (x < -0.79149064 || x > 1)
        return std::log1p(x) - x;
    // With r = x / (2 + x), log(1 + x) is 2 (r + r^3/3 + r^5/5 + ...) and x is r (2 + x). The 2r
    // cancels on paper, which leaves r (2y (1/3 + y/5 + ...) - x). For small x four terms of that
    // series are enough.
    const double r = x / (2 + x), y = r * r;
    if (std::fabs(x) < 0.01)
        return r * (y * (2 / 3.0 + y * (2 / 5.0 + y * (2 / 7.0 + y * 2 / 9.0))) - x);
    return r * (2 * y * log_continued_fraction(y, 3, 2) - x);
}

double lgamma1p(double a)
{
    // (zeta(k) - 1) / k for k = 2, 3, ...
    static const double coefficients[] = {
        0.3224670334241132,     0.0673523010531981,     0.020580808427784546,   0.007385551028673986,
        0.0028905103307415234,  0.001192753911703261,   0.0005096695247430425,  0.00022315475845357939,
        9.945751278180853e-05,  4.492623673813314e-05,  2.050721277567069e-05,  9.439488275268397e-06,
        4.374866789907488e-06,  2.039215753801366e-06,  9.55141213040742e-07,   4.492469198764566e-07,
        2.1207184805554665e-07, 1.0043224823968099e-07, 4.7698101693639804e-08, 2.2711094608943164e-08,
        1.0838659214896955e-08, 5.183475041970047e-09,  2.4836745438024785e-09, 1.1921401405860912e-09,
        5.731367241678862e-10,  2.7595228851242334e-10, 1.330476437424449e-10,  6.4229645638381e-11,
        3.1044247747322276e-11, 1.5021384080754142e-11, 7.275974480239079e-12,  3.527742476575915e-12,
        1.711991790559618e-12,  8.315385841420285e-13,  4.04220052528944e-13,   1.9664756310966165e-13,
        9.573630387838556e-14,  4.6640760264283744e-14, 2.2737369600659724e-14, 1.1091399470834522e-14,
    };
    const double euler = 0.5772156649015329, zeta_42 = 2.2737368458246524e-13; // the latter less 1

    if (a >= 0.5)
        return std::lgamma(a + 1);
    // The series of log(Gamma(1 + a)) has the terms zeta(k) (-a)^k / k. Taking 1 from each zeta
    // leaves small coefficients, and the ones taken out add up to -log1pmx(a). The table ends at k
    // = 41; beyond it zeta(k) - 1 about halves with each k, so the tail is a series in -a / 2 that
    // starts at 42.
    double sum = zeta_42 * log_continued_fraction(-a / 2, 42, 1);
    for (auto c = std::rbegin(coefficients); c != std::rend(coefficients); ++c)
        sum = *c - a * sum;
    return (a * sum - euler) * a - log1pmx(a);
}

double logfbit(double x)
{
    // log((x + 1)!) is log(x!) + log(x + 1), which turns the Stirling error at x + 1 into exactly
    // this function.
    return x <= -1 ? qdl_pinf : stirling_error(x + 1);
}

double pow1p(double x, double y)
{
    // Adding a small x to 1 would lose it: for x = 1e-17 and y = 1e17 the sum is 1 and its power
    // 1, while log1p leads to e.
    return std::fabs(x) <= 0.5 ? std::exp(y * std::log1p(x)) : std::pow(1 + x, y);
}

double pow1pm1(double x, double y)
{
    return x > -1 ? std::expm1(y * std::log1p(x)) : std::pow(1 + x, y) - 1;
}

// log(Gamma(x)) and the sign of Gamma(x), which std::lgamma keeps to itself.
static double lgamma_signed(double x, int *sign)
{
    *sign = x < 0 && std::fmod(std::floor(x), 2) != 0 ? -1 : 1;
    return std::lgamma(x);
}

static bool is_pole_of_gamma(double x)
{
    return x <= 0 && x == std::floor(x);
}

double lbeta3(double a, double b, int *sign)
{
    *sign = 1;
    if (std::isnan(a) || std::isnan(b))
        return qdl_nan;
    if (a > 0 && b > 0) {
        // The beta function is symmetric, so only the larger argument needs testing for size.
        const double p = std::min(a, b), q = std::max(a, b);
        if (std::isinf(q))
            return qdl_ninf;
        if (q < 10)
            return std::lgamma(p) + std::lgamma(q) - std::lgamma(p + q);
        // Gamma of the large arguments by Stirling's formula, whose main parts cancel.
        const double share = std::log1p(-p / (p + q)), correction = stirling_error(q) - stirling_error(p + q);
        // `share` is log(q / (p + q)). Here only q and p + q go through Stirling's formula, as p
        // is small enough for lgamma.
        if (p < 10)
            return std::lgamma(p) + correction + p - p * std::log(p + q) + (q - 0.5) * share;
        return -0.5 * std::log(q) + log_sqrt_2pi + correction + stirling_error(p) + (p - 0.5) * std::log(p / (p + q)) +
               q * share;
    }
    if (is_pole_of_gamma(a) || is_pole_of_gamma(b) || is_pole_of_gamma(a + b))
        return qdl_nan;
    int sign_a, sign_b, sign_ab;
    // For a = -0.5 and b = 2 the signs are -1, 1 and, for 1.5, 1: the result is log(4) with sign
    // -1, for a beta of -4.
    const double result = lgamma_signed(a, &sign_a) + lgamma_signed(b, &sign_b) - lgamma_signed(a + b, &sign_ab);
    *sign = sign_a * sign_b * sign_ab;
    return result;
}

double beta(double a, double b)
{
    int sign;
    const double magnitude = std::exp(lbeta3(a, b, &sign));
    return sign < 0 ? -magnitude : magnitude;
}

double fact(int n)
{
    static const auto table = [] {
        std::array<double, 100> factorials{1};
        for (size_t i = 1; i < factorials.size(); ++i)
            factorials[i] = factorials[i - 1] * i;
        return factorials;
    }();
    if (n < 0)
        return qdl_nan;
    // The table holds 0! to 99!. Above that the result is rounded to a whole number, and it
    // becomes infinite from 171! on.
    return n < int(table.size()) ? table[n] : std::floor(std::exp(std::lgamma(n + 1.0)) + 0.5);
}

// Multiplied out, so that every count below 2^53 is exact; past the largest number the loops end.
double combin(int n, int k)
{
    if (k < 0 || k > n)
        return qdl_nan;
    k = std::min(k, n - k);
    Wide result = 1;
    // After step i the result is the count for n - k + i and i, a whole number, because the
    // multiplication comes before the division. For n = 50 and k = 48, k becomes 2 and the steps
    // give 49, then 49 * 50 / 2 = 1225.
    for (int i = 1; i <= k && std::isfinite(result.high); ++i)
        result = result * double(n - k + i) / double(i);
    return double(result);
}

double permut(int n, int k)
{
    if (k < 0 || k > n)
        return qdl_nan;
    double result = 1;
    for (int i = 0; i < k && std::isfinite(result); ++i)
        result *= n - i;
    return result;
}

int gcd(int a, int b)
{
    return std::gcd(unsigned(a), unsigned(b));
}

double gpow2(int n)
{
    return std::ldexp(1, n);
}

double gpow10(int n)
{
    static const double table[] = {
        1e-20, 1e-19, 1e-18, 1e-17, 1e-16, 1e-15, 1e-14, 1e-13, 1e-12, 1e-11, 1e-10, 1e-9, 1e-8, 1e-7,
        1e-6,  1e-5,  1e-4,  1e-3,  1e-2,  1e-1,  1e0,   1e1,   1e2,   1e3,   1e4,   1e5,  1e6,  1e7,
        1e8,   1e9,   1e10,  1e11,  1e12,  1e13,  1e14,  1e15,  1e16,  1e17,  1e18,  1e19, 1e20,
    };
    return -20 <= n && n <= 20 ? table[n + 20] : std::pow(10, n);
}

void mmult(const double *A, const double *B, int n, int rows, int cols, double *C)
{
    // C must not overlap A or B, whose entries are still read while C is written.
    for (int c = 0; c < cols; ++c)
        for (int r = 0; r < rows; ++r) {
            double sum = 0;
            for (int k = 0; k < n; ++k)
                sum += A[size_t(k) * rows + r] * B[size_t(c) * n + k];
            C[size_t(c) * rows + r] = sum;
        }
}

void continued_fraction(double val, int max_denom, int *num, int *denom)
{
    const double largest = std::numeric_limits<int>::max();
    const int sign = val < 0 ? -1 : 1;
    // The convergents before the last and the last one, and what they leave of the number.
    double old_num = 1, old_denom = 0, last_num = std::floor(std::fmin(std::fabs(val), largest)), last_denom = 1;
    double divisor = 1, rest = std::fabs(val) - last_num;
    // A rest of 1 or more means that the number was cut down to the int range, and NaN fails both
    // tests; either way the loop is skipped. For 0.75 the convergents are 0/1, 1/1 and 3/4, where
    // nothing is left.
    while (rest > 1e-10 && rest < 1) {
        const double whole = std::floor(divisor / rest);
        const double next_num = whole * last_num + old_num, next_denom = whole * last_denom + old_denom;
        if (next_num > largest || next_denom > max_denom)
            break;
        divisor = std::exchange(rest, divisor - whole * rest);
        old_num = std::exchange(last_num, next_num);
        old_denom = std::exchange(last_denom, next_denom);
    }
    *num = sign * int(last_num);
    *denom = int(last_denom);
}

void stern_brocot(float val, int max_denom, int *num, int *denom)
{
    int low_num = 0, low_denom = 1, high_num = 1, high_denom = 1;
    // The limit is tested by subtraction, so that adding the denominators can't overflow. For 0.3
    // the mediants are 1/2, 1/3, 1/4, 2/7 and 3/10, which fits.
    while (val > 0 && val < 1 && low_denom <= max_denom - high_denom) {
        const int mid_num = low_num + high_num, mid_denom = low_denom + high_denom;
        const float error = val * mid_denom - mid_num, allowed = 1e-5f * mid_denom;
        if (error > allowed) {
            low_num = mid_num;
            low_denom = mid_denom;
        } else if (error < -allowed) {
            high_num = mid_num;
            high_denom = mid_denom;
        } else {
            *num = mid_num;
            *denom = mid_denom;
            return;
        }
    }
    // Reached when the denominators run out or the loop never ran: 0 then gives 0/1 and 1 gives
    // 1/1.
    const bool low = std::fabs(val * low_denom - low_num) <= std::fabs(val * high_denom - high_num);
    *num = low ? low_num : high_num;
    *denom = low ? low_denom : high_denom;
}
