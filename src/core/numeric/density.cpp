/*
 * Computes densities, or their logarithms, by reducing most of them to two kernels:
 * binomial_density_raw and poisson_density_raw, which accept counts that are not whole. The
 * kernels split a density into Stirling corrections, deviances from the mean and a square root, so
 * that no huge factorials or powers have to cancel. The public functions check their arguments,
 * settle the ends of the range, and then multiply a kernel by a simple factor, or add its
 * logarithm. Discrete ones other than dhyper pass through at_whole_number first.
 */
#include "core/numeric/density.h"

#include "core/numeric/distribution.h"
#include "core/numeric/stirling.h"
#include "core/numeric/wide.h"

#include <algorithm>

static const double pi = 3.14159265358979323846;
static const double log_sqrt_2pi = 0.91893853320467274178;

// x log(x / mean) + mean - x, from the exact x - mean: the logarithm that a count of x is away from its mean.
static double binomial_deviance(double x, double mean, double excess)
{
    const double relative = -excess / x; // mean = x (1 + relative)
    // Near the mean the plain formula cancels: for x = 100 and mean = 101 it adds -0.99503 and 1
    // to get 0.00497. There the result is built from `relative` alone. x must not be 0, which the
    // callers see to.
    return relative > -0.5 && relative < 1 ? -x * log1pmx(relative) : x * std::log(x / mean) - excess;
}

double binomial_excess(double successes, double failures, double p, double q)
{
    const double n = successes + failures, lost = wide_sum_error(successes, failures, n);
    // fma rounds once, so the difference survives even when n * p is very close to the count;
    // `lost` puts back what rounding n dropped. With q the smaller, the same excess is found from
    // the failures with its sign turned.
    return p <= q ? -std::fma(n, p, -successes) - lost * p : std::fma(n, q, -failures) + lost * q;
}

double binomial_density_raw(double successes, double failures, double p, double q, bool log)
{
    if (successes < 0 || failures < 0)
        return zero_density(log);
    if (p == 0 || q == 0) {
        const bool certain = (p == 0 ? successes : failures) == 0;
        return certain ? top_probability(true, log) : zero_density(log);
    }
    const double n = successes + failures;
    if (successes == 0 || failures == 0) {
        // The density is q^n or p^n here. The logarithm is taken from the smaller of p and q,
        // because the larger one may have been rounded when it was formed as 1 minus the other.
        const double each =
            successes == 0 ? (p < q ? std::log1p(-p) : std::log(q)) : (q < p ? std::log1p(-q) : std::log(p));
        const double result = n == 0 ? 0 : n * each;
        return log ? result : std::exp(result);
    }
    const double excess = binomial_excess(successes, failures, p, q);
    const double result = stirling_error(n) - stirling_error(successes) - stirling_error(failures) -
                          binomial_deviance(successes, n * p, excess) - binomial_deviance(failures, n * q, -excess);
    // Dividing by one count after the other avoids the product of the two, which could overflow.
    const double spread = n / successes / failures / (2 * pi);
    return log ? result + 0.5 * std::log(spread) : std::exp(result) * std::sqrt(spread);
}

double poisson_density_raw(double x, double lambda, bool log)
{
    if (x < 0 || std::isinf(x) || std::isinf(lambda))
        return zero_density(log);
    // Must come before the logarithm of lambda is taken: x = 0 would otherwise multiply 0 by minus
    // infinity and give NaN.
    if (lambda == 0)
        return x == 0 ? top_probability(true, log) : zero_density(log);
    if (x < 1) {
        const double result = x * std::log(lambda) - lambda - lgamma1p(x);
        return log ? result : std::exp(result);
    }
    // For x = lambda = 4 the deviance is 0, and 1 / sqrt(8 pi) = 0.1995 shrinks by the Stirling
    // correction of about 0.0208 to 0.1954, which is exp(-4) 4^4 / 24.
    const double result = -stirling_error(x) - binomial_deviance(x, lambda, x - lambda);
    return log ? result - log_sqrt_2pi - 0.5 * std::log(x) : std::exp(result) / std::sqrt(2 * pi * x);
}

// A discrete density at x: `density` at the whole number nearby, and 0 with a warning where there is none.
template <class Density>
static double at_whole_number(double x, bool log, Density density)
{
    // Infinite x gives zero without a warning. Negative whole numbers do go on to `density`, so
    // each callback has to lead them to zero.
    if (std::isinf(x))
        return zero_density(log);
    if (!is_whole(x)) {
        g_warning("non-integer x = %f", x);
        return zero_density(log);
    }
    return density(whole_below(x));
}

double dnorm(double x, double mu, double sigma, gboolean log_density)
{
    if (any_nan(x, mu, sigma) || sigma < 0)
        return qdl_nan;
    if (std::isinf(sigma))
        return zero_density(log_density);
    if (std::isinf(x) && x == mu)
        return qdl_nan;
    if (sigma == 0)
        return x == mu ? qdl_pinf : zero_density(log_density);
    const double z = (x - mu) / sigma;
    if (std::isinf(z))
        return zero_density(log_density);
    return log_density ? -(log_sqrt_2pi + 0.5 * z * z + std::log(sigma))
                       : std::exp(-0.5 * z * z) / (std::sqrt(2 * pi) * sigma);
}

double dweibull(double x, double shape, double scale, gboolean log_density)
{
    if (any_nan(x, shape, scale) || shape <= 0 || scale <= 0)
        return qdl_nan;
    const double ratio = x / scale, power = std::pow(ratio, shape);
    // Without the test for an infinite power, an infinite x with shape above 1 would multiply
    // infinity by exp(-infinity) = 0 and give NaN. A negative x may have made `power` NaN already,
    // but it is not used then.
    if (x < 0 || std::isinf(power))
        return zero_density(log_density);
    if (!log_density)
        return shape / scale * std::pow(ratio, shape - 1) * std::exp(-power);
    // Shape 1 is set apart because at x = 0 the product would be 0 times minus infinity.
    return std::log(shape / scale) + (shape == 1 ? 0 : (shape - 1) * std::log(ratio)) - power;
}

double dexp(double x, double scale, gboolean log_density)
{
    if (any_nan(x, scale) || scale <= 0)
        return qdl_nan;
    if (x < 0)
        return zero_density(log_density);
    return log_density ? -x / scale - std::log(scale) : std::exp(-x / scale) / scale;
}

double dcauchy(double x, double location, double scale, gboolean log_density)
{
    if (any_nan(x, location, scale) || scale <= 0)
        return qdl_nan;
    const double y = (x - location) / scale;
    if (!log_density)
        return 1 / (pi * scale * (1 + y * y));
    // Above 1e8 the 1 no longer matters beside y^2 = 1e16, and doubling the logarithm avoids a
    // square that could overflow.
    return -std::log(pi * scale) - (std::fabs(y) > 1e8 ? 2 * std::log(std::fabs(y)) : std::log1p(y * y));
}

double dgamma(double x, double shape, double scale, gboolean log_density)
{
    if (any_nan(x, shape, scale) || shape <= 0 || scale <= 0)
        return qdl_nan;
    if (x < 0)
        return zero_density(log_density);
    if (x == 0) {
        if (shape != 1)
            return shape < 1 ? qdl_pinf : zero_density(log_density);
        return log_density ? -std::log(scale) : 1 / scale;
    }
    if (shape < 1) {
        // shape - 1 would be negative here, and the kernel answers negative counts with zero. So
        // the term for `shape` is taken and turned back by shape / x, since each step up in the
        // count multiplies by (x / scale) / count.
        const double term = poisson_density_raw(shape, x / scale, log_density);
        return log_density ? term + std::log(shape / x) : term * shape / x;
    }
    const double term = poisson_density_raw(shape - 1, x / scale, log_density);
    return log_density ? term - std::log(scale) : term / scale;
}

double dbeta(double x, double a, double b, gboolean log_density)
{
    if (any_nan(x, a, b) || a <= 0 || b <= 0)
        return qdl_nan;
    if (x < 0 || x > 1)
        return zero_density(log_density);
    if (x == 0 || x == 1) {
        const double here = x == 0 ? a : b, there = x == 0 ? b : a;
        if (here != 1)
            return here < 1 ? qdl_pinf : zero_density(log_density);
        return log_density ? std::log(there) : there;
    }
    // Shapes below 1 take the term one success or failure further on, where it is finite.
    const double y = 1 - x;
    double factor;
    if (a < 1)
        factor = b < 1 ? a * b / ((a + b) * x * y) : a / x;
    else
        factor = b < 1 ? b / y : a + b - 1;
    // With both shapes at least 1, a = b = 2 at x = 0.5 takes one success and one failure, 0.5,
    // times a + b - 1 = 3, which gives 1.5 = 6 x (1 - x).
    const double term = binomial_density_raw(a < 1 ? a : a - 1, b < 1 ? b : b - 1, x, y, log_density);
    return log_density ? term + std::log(factor) : term * factor;
}

double dt(double x, double n, gboolean log_density)
{
    if (any_nan(x, n) || n <= 0)
        return qdl_nan;
    if (std::isinf(x))
        return zero_density(log_density);
    if (std::isinf(n))
        return dnorm(x, 0, 1, log_density);
    // The logarithm of Gamma((n + 1) / 2) / (Gamma(n / 2) sqrt(n / 2)), without forming either
    // gamma function. The excess is passed as the exact -0.5, so it keeps its digits for large n,
    // where subtracting the two halves could not.
    const double t = -binomial_deviance(n / 2, (n + 1) / 2, -0.5) + stirling_error((n + 1) / 2) - stirling_error(n / 2);
    // Half of log(1 + x^2 / n), also where the square is too large.
    const double bend = std::fabs(x) > 1e100 ? std::log(std::fabs(x)) - std::log(n) / 2 : std::log1p(x * x / n) / 2;
    const double result = t - (n + 1) * bend;
    return log_density ? result - log_sqrt_2pi : std::exp(result) / std::sqrt(2 * pi);
}

double dbinom(double x, double n, double p, gboolean log_density)
{
    if (any_nan(x, n, p) || p < 0 || p > 1 || n < 0 || !is_whole(n))
        return qdl_nan;
    n = whole_below(n);
    // For p of at least 0.5 the difference 1 - p is exact, and below that p itself is the smaller
    // one. Either way binomial_excess gets the exact smaller probability it relies on.
    return at_whole_number(x, log_density,
                           [&](double k) { return binomial_density_raw(k, n - k, p, 1 - p, log_density); });
}

double dnbinom(double x, double n, double p, gboolean log_density)
{
    if (any_nan(x, n, p) || p < 0 || p > 1 || n <= 0)
        return qdl_nan;
    return at_whole_number(x, log_density, [&](double k) {
        if (k < 0)
            return zero_density(log_density);
        // The kernel counts all orders of n successes and k failures; `share` keeps those that end
        // in a success. For n = 2, k = 1, p = 0.5 that is 0.375 * 2/3 = 0.25.
        const double term = binomial_density_raw(n, k, p, 1 - p, log_density), share = n / (n + k);
        return log_density ? std::log(share) + term : share * term;
    });
}

double dgeom(double x, double p, gboolean log_density)
{
    if (any_nan(x, p) || p < 0 || p > 1)
        return qdl_nan;
    return at_whole_number(x, log_density, [&](double k) {
        if (k < 0 || p == 0)
            return zero_density(log_density);
        const double term = binomial_density_raw(0, k, p, 1 - p, log_density);
        return log_density ? std::log(p) + term : p * term;
    });
}

double dpois(double x, double lambda, gboolean log_density)
{
    if (any_nan(x, lambda) || lambda < 0)
        return qdl_nan;
    return at_whole_number(x, log_density, [&](double k) { return poisson_density_raw(k, lambda, log_density); });
}

double dhyper(double x, double r, double b, double n, gboolean log_density)
{
    if (any_nan(x, r, b, n) || std::min({r, b, n}) < 0 || !is_whole(r) || !is_whole(b) || !is_whole(n) || n > r + b)
        return qdl_nan;
    if (x < 0 || !is_whole(x))
        return zero_density(log_density);
    x = whole_below(x);
    r = whole_below(r);
    b = whole_below(b);
    n = whole_below(n);
    if (n == 0)
        return x == 0 ? top_probability(true, log_density) : zero_density(log_density);
    // The powers of p and q cancel between the three terms, so p could be chosen freely; the drawn
    // fraction puts `all` at its peak, away from underflow. With r = b = n = x = 1 the terms are
    // 0.5 * 0.5 / 0.5 = 0.5. Impossible draws make one of the counts negative and so give zero.
    const double p = n / (r + b), q = (r + b - n) / (r + b);
    const double white = binomial_density_raw(x, r - x, p, q, log_density);
    const double black = binomial_density_raw(n - x, b - n + x, p, q, log_density);
    const double all = binomial_density_raw(n, r + b - n, p, q, log_density);
    return log_density ? white + black - all : white * black / all;
}
