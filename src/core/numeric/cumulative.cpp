/*
 * Turns a point of a distribution into the probability below or above it, plain or as a logarithm.
 * Arguments are checked first, then the ends of the range are answered, and the rest is mostly
 * computed as one tail and handed to from_tail or from_log_tail, whose `same` flag says whether
 * that tail is the wanted one. The normal and gamma numerics are worked out here; chi-square and
 * Poisson lead into pgamma, while t, F, binomial and negative binomial rest mainly on pbeta.
 */
#include "core/numeric/density.h"
#include "core/numeric/distribution.h"

#include <algorithm>
#include <utility>

static const double pi = 3.14159265358979323846;
static const double log_sqrt_2pi = 0.91893853320467274178;

// P[Z > z] of the standard normal distribution.
static double normal_tail(double z)
{
    if (z > 40)
        return 0;
    // The error function takes z / sqrt(2), whose rounding would cost digits in the far tail: `lost` makes up for it.
    const double t = z * M_SQRT1_2,
                 lost = (z * z / 2 - t * t + std::fma(z, z, -z * z) / 2 - std::fma(t, t, -t * t)) / 2;
    // The derivative of erfc is -2 / sqrt(pi) * exp(-t^2), so a t that came out too small by lost
    // / t is corrected by this product. Leaving it out up to z = 1 also keeps t = 0 out of the
    // division.
    return (std::erfc(t) - (z > 1 ? lost / t * M_2_SQRTPI * std::exp(-t * t) : 0)) / 2;
}

static double log_normal_tail(double z)
{
    // Below 0 the small tail on the other side is subtracted within log1p. From 30 on an
    // asymptotic series in 1 / z^2 takes over, because the plain tail underflows to 0 near z = 38
    // and would leave no logarithm.
    if (z < 0)
        return std::log1p(-normal_tail(-z));
    if (z < 30)
        return std::log(normal_tail(z));
    const double y = 1 / (z * z);
    return -0.5 * z * z - std::log(z) - log_sqrt_2pi + std::log1p(-y * (1 - y * (3 - y * (15 - y * (105 - y * 945)))));
}

double pnorm(double x, double mu, double sigma, gboolean lower, gboolean log_prob)
{
    if (any_nan(x, mu, sigma) || sigma < 0 || (std::isinf(x) && x == mu))
        return qdl_nan;
    const double z = (x - mu) / sigma;
    if (sigma == 0 || std::isinf(z))
        return x < mu ? bottom_probability(lower, log_prob) : top_probability(lower, log_prob);
    const double beyond = lower ? -z : z;
    if (log_prob)
        return log_normal_tail(beyond);
    // At -8.2924 the other tail is about 5.5e-17, half the gap between 1 and the next double below
    // it, so nothing but 1 can come out.
    return beyond >= 37.5193 ? 0 : beyond <= -8.2924 ? 1 : normal_tail(beyond);
}

double plnorm(double x, double logmean, double logsd, gboolean lower, gboolean log_prob)
{
    if (any_nan(x, logmean, logsd) || logsd <= 0)
        return qdl_nan;
    return x > 0 ? pnorm(std::log(x), logmean, logsd, lower, log_prob) : 0;
}

double pweibull(double x, double shape, double scale, gboolean lower, gboolean log_prob)
{
    if (any_nan(x, shape, scale) || shape <= 0 || scale <= 0)
        return qdl_nan;
    if (x <= 0)
        return bottom_probability(lower, log_prob);
    return from_log_tail(-std::pow(x / scale, shape), !lower, log_prob);
}

double pexp(double x, double scale, gboolean lower, gboolean log_prob)
{
    if (any_nan(x, scale) || scale < 0)
        return qdl_nan;
    if (x <= 0)
        return bottom_probability(lower, log_prob);
    return from_log_tail(-x / scale, !lower, log_prob);
}

double pcauchy(double x, double location, double scale, gboolean lower, gboolean log_prob)
{
    if (any_nan(x, location, scale) || scale <= 0)
        return qdl_nan;
    double y = (x - location) / scale;
    if (std::isnan(y))
        return qdl_nan;
    if (!lower)
        y = -y;
    if (std::fabs(y) <= 1) {
        const double probability = 0.5 + std::atan(y) / pi;
        return log_prob ? std::log(probability) : probability;
    }
    // For y far below 0 the sum 0.5 + atan(y) / pi would cancel, so the smaller tail comes from
    // the reciprocal: y = -2 gives atan(0.5) / pi = 0.148 directly, y = 2 gives 1 minus that.
    return from_tail(std::atan(1 / std::fabs(y)) / pi, y < 0, log_prob);
}

// The upper tail for alpha < 1 and x < 1: what is left of 1 goes to 0 with alpha, and keeps its digits there.
static double small_gamma_tail(double x, double alpha)
{
    // The logarithm of x^alpha / Gamma(alpha + 1), the leading term of the lower tail. expm1 then
    // takes its distance from 1 without rounding away a `front` close to 0.
    const double front = alpha * std::log(x) - lgamma1p(alpha);
    double power = 1, sum = 0;
    for (int k = 1; std::fabs(power) > 1e-18; ++k) {
        power *= -x / k;
        sum += power / (alpha + k);
    }
    return -std::expm1(front) - std::exp(front) * alpha * sum;
}

double pgamma(double x, double alpha, double scale, gboolean lower, gboolean log_prob)
{
    if (any_nan(x, alpha, scale) || alpha <= 0 || scale <= 0)
        return qdl_nan;
    x /= scale;
    if (x <= 0 || std::isinf(alpha))
        return bottom_probability(lower, log_prob);
    if (std::isinf(x))
        return top_probability(lower, log_prob);

    // These tests keep the expansions below from running too long. With alpha = x = 100000 the
    // first fails because 0.99 * 101000 = 99990 is not above x, the second because x is not above
    // alpha, so the approximation answers.
    const bool below = x < 0.99 * (alpha + 1000) && x < alpha + 10 && x < 10 * alpha;
    const bool above = alpha < x && alpha - 100 < 0.99 * x;
    if (!below && !above) {
        // Thousands of items, near the mean: the cube root is nearly normal.
        const double root = std::expm1(std::log(x / alpha) / 3);
        return pnorm(3 * std::sqrt(alpha) * (root + 1 / (9 * alpha)), 0, 1, lower, log_prob);
    }

    const double front = poisson_density_raw(alpha, x, true);
    if (x <= alpha || x < 1) {
        double term = 1, sum = 0;
        for (double k = alpha + 1; term > 1e-17 * sum; ++k)
            sum += term *= x / k;
        const double log_lower = front + std::log1p(sum);
        // Once the lower tail exceeds exp(-1) = 0.37 with x above alpha, the upper one is computed
        // afresh instead of by subtraction. At that point alpha < x < 1, which small_gamma_tail
        // needs.
        if (x <= alpha || log_lower < -1)
            return from_log_tail(log_lower, lower, log_prob);
        return from_tail(small_gamma_tail(x, alpha), !lower, log_prob);
    }

    // Legendre's continued fraction for the upper tail, evaluated forwards.
    double under = x + 1 - alpha, c = qdl_pinf, d = 1 / under, fraction = d, step = 0;
    // c starts infinite so that over / c vanishes in the first round. For alpha = 1 the first
    // `over` is 0, step becomes 1 and the loop stops with fraction = 1 / x, which leads to the
    // exact tail exp(-x).
    for (double k = 1; std::fabs(step - 1) > 2.3e-16; ++k) {
        const double over = -k * (k - alpha);
        under += 2;
        d = 1 / (over * d + under);
        c = under + over / c;
        fraction *= step = c * d;
    }
    return from_log_tail(front + std::log(alpha) + std::log(fraction), !lower, log_prob);
}

double pchisq(double x, double df, gboolean lower, gboolean log_prob)
{
    return pgamma(x, df / 2, 2, lower, log_prob);
}

double pt(double x, double n, gboolean lower, gboolean log_prob)
{
    if (any_nan(x, n) || n <= 0)
        return qdl_nan;
    if (std::isinf(x))
        return x < 0 ? bottom_probability(lower, log_prob) : top_probability(lower, log_prob);
    if (std::isinf(n))
        return pnorm(x, 0, 1, lower, log_prob);
    const double square = x * x;
    double both; // the probability of lying further out on either side
    if (square < n) {
        both = pbeta(square / (n + square), 0.5, n / 2, false, log_prob);
    } else if (std::fabs(x) < 1e100) {
        both = pbeta(n / (n + square), n / 2, 0.5, true, log_prob);
    } else {
        int sign;
        both = n * (std::log(n) / 2 - std::log(std::fabs(x))) - std::log(n / 2) - lbeta3(n / 2, 0.5, &sign);
        if (!log_prob)
            both = std::exp(both);
    }
    // both / 2 is the tail beyond |x|. For x <= 0 that is P[X <= x] itself, so the flag flips, and
    // from here on `lower` stands for the larger part.
    if (x <= 0)
        lower = !lower;
    if (log_prob)
        return lower ? std::log1p(-std::exp(both) / 2) : both - std::log(2.0);
    return lower ? 1 - both / 2 : both / 2;
}

double pf(double x, double df1, double df2, gboolean lower, gboolean log_prob)
{
    if (any_nan(x, df1, df2) || df1 <= 0 || df2 <= 0)
        return qdl_nan;
    if (x <= 0)
        return bottom_probability(lower, log_prob);
    if (std::isinf(df2))
        return pchisq(df1 * x, df1, lower, log_prob);
    // With df1 infinite, df2 / X follows a chi-square distribution; the reciprocal reverses the
    // order, hence !lower. An infinite x turns into 0 there and so ends up at the top.
    if (std::isinf(df1) || std::isinf(x))
        return pchisq(df2 / x, df2, !lower, log_prob);
    if (df1 * x > df2)
        return pbeta(df2 / (df2 + df1 * x), df2 / 2, df1 / 2, !lower, log_prob);
    return pbeta(df1 * x / (df2 + df1 * x), df1 / 2, df2 / 2, lower, log_prob);
}

double pbinom(double x, double n, double p, gboolean lower, gboolean log_prob)
{
    if (any_nan(x, n, p) || std::isinf(n) || !is_whole(n) || n < 0 || p < 0 || p > 1)
        return qdl_nan;
    n = whole_below(n);
    x = whole_below(x);
    if (x < 0)
        return bottom_probability(lower, log_prob);
    if (x >= n)
        return top_probability(lower, log_prob);
    // At most x successes is an upper beta tail at p. The checks above leave 0 <= x < n, so both
    // shapes are at least 1. For n = 1 and x = 0 this is 1 - p.
    return pbeta(p, x + 1, n - x, !lower, log_prob);
}

double pnbinom(double x, double n, double p, gboolean lower, gboolean log_prob)
{
    if (any_nan(x, n, p) || std::isinf(n) || n <= 0 || p <= 0 || p >= 1)
        return qdl_nan;
    x = whole_below(x);
    if (x < 0)
        return bottom_probability(lower, log_prob);
    if (std::isinf(x))
        return top_probability(lower, log_prob);
    return pbeta(p, n, x + 1, lower, log_prob);
}

double pgeom(double x, double p, gboolean lower, gboolean log_prob)
{
    if (any_nan(x, p) || p < 0 || p > 1)
        return qdl_nan;
    x = whole_below(x);
    if (x < 0 || p == 0)
        return bottom_probability(lower, log_prob);
    if (std::isinf(x) || p == 1)
        return top_probability(lower, log_prob);
    return from_log_tail(std::log1p(-p) * (x + 1), !lower, log_prob);
}

double ppois(double x, double lambda, gboolean lower, gboolean log_prob)
{
    if (any_nan(x, lambda) || lambda < 0)
        return qdl_nan;
    x = whole_below(x);
    if (x < 0)
        return bottom_probability(lower, log_prob);
    if (lambda == 0 || std::isinf(x))
        return top_probability(lower, log_prob);
    // At most x events means that event number x + 1 arrives later than lambda, and that waiting
    // time is gamma distributed with shape x + 1.
    return pgamma(lambda, x + 1, 1, !lower, log_prob);
}

// The probability of at most x white items, summed from x downwards.
static double few_white(double x, double r, double b, double n, bool log)
{
    const double density = x < 0 ? zero_density(log) : dhyper(x, r, b, n, log);
    if (density == zero_density(log))
        return density;
    double term = 1, sum = 0;
    for (; x > 0 && term > 0 && term >= 2.220446049250313e-16 * sum; --x) {
        // Steps from the probability of x white items to that of x - 1, relative to the starting
        // density. The factor b - (n - x) becomes 0 once the draw holds every black item, which
        // ends the sum at the smallest possible x.
        term *= x * (b - (n - x)) / ((n - x + 1) * (r - x + 1));
        sum += term;
    }
    return log ? density + std::log1p(sum) : density * (1 + sum);
}

double phyper(double x, double r, double b, double n, gboolean lower, gboolean log_prob)
{
    if (any_nan(x, r, b, n))
        return qdl_nan;
    x = whole_below(x);
    r = std::floor(r + 0.5);
    b = std::floor(b + 0.5);
    n = std::floor(n + 0.5);
    if (r < 0 || b < 0 || n < 0 || n > r + b || r + b > 0x1p53) // neighbouring counts must differ
        return qdl_nan;
    // Below the mean few white items are the smaller tail, but for very uneven numbers; else few black ones.
    if (x * (r + b) <= n * r) {
        const double tail = few_white(x, r, b, n, log_prob);
        if (tail <= (log_prob ? -0.7 : 0.5))
            return log_prob ? from_log_tail(tail, lower, true) : from_tail(tail, lower, false);
    }
    // More than x white items means at most n - x - 1 black ones: of n = 5, more than 3 white is
    // up to 1 black. So the colours swap places and the flag flips.
    const double tail = few_white(n - x - 1, b, r, n, log_prob);
    return log_prob ? from_log_tail(tail, !lower, true) : from_tail(tail, !lower, false);
}
