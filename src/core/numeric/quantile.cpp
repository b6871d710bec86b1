#include "core/numeric/density.h"
#include "core/numeric/distribution.h"

#include <algorithm>

static const double pi = 3.14159265358979323846;
static const double epsilon = 2.220446049250313e-16;

static bool is_probability(double p, bool log)
{
    return log ? p <= 0 : 0 <= p && p <= 1;
}

// The probability of the lower tail, as exactly as that allows.
static double lower_probability(double p, bool lower, bool log)
{
    if (log)
        return lower ? std::exp(p) : -std::expm1(p);
    return lower ? p : 1 - p;
}

namespace
{
// The smaller of the two tails that a probability describes, which has all its digits.
struct SmallTail {
    bool lower;
    double log;
    double probability; // 0 where only the logarithm can tell
    double rest;        // of half the distribution: 1/2 - probability
};
} // namespace

static SmallTail small_tail_of(double p, bool lower, bool log)
{
    const double given = log ? std::exp(p) : p;
    // The logarithm of 2 in two parts: near -log 2 the sum is exact.
    const double rest = log ? -std::expm1(p + 0.6931471805599453 + 2.3190468138462996e-17) / 2 : 0.5 - p;
    if (rest >= 0)
        return {lower, log ? p : std::log(p), given, rest};
    const double other = log ? -std::expm1(p) : 1 - p;
    return {!lower, std::log(other), other, -rest};
}

double qnorm(double p, double mu, double sigma, gboolean lower, gboolean log_prob)
{
    if (any_nan(p, mu, sigma) || sigma < 0 || !is_probability(p, log_prob))
        return qdl_nan;
    if (sigma == 0)
        return mu;
    if (p == bottom_probability(lower, log_prob))
        return qdl_ninf;
    if (p == top_probability(lower, log_prob))
        return qdl_pinf;

    const SmallTail tail = small_tail_of(p, lower, log_prob);
    double z;
    if (tail.rest < 0.425) {
        // The first terms of the series, then two steps of Halley's method on the error function.
        const double first = tail.rest * std::sqrt(2 * pi), y = first * first;
        z = first * (1 + y * (1 / 6.0 + y * (7 / 120.0 + y * (127 / 5040.0 + y * 4369 / 362880))));
        for (int i = 0; i < 2; ++i) {
            const double step = (std::erf(z * M_SQRT1_2) / 2 - tail.rest) * std::sqrt(2 * pi) * std::exp(z * z / 2);
            z -= step / (1 + z * step / 2);
        }
    } else {
        // A well-known rational start, then the same on the logarithm of the tail, whose slope is the hazard.
        const double t = std::sqrt(-2 * tail.log);
        z = t - (2.515517 + t * (0.802853 + t * 0.010328)) / (1 + t * (1.432788 + t * (0.189269 + t * 0.001308)));
        for (int i = 0; i < 3; ++i) {
            const double log_tail = pnorm(z, 0, 1, false, true);
            const double hazard = z > 100 ? z + 1 / z : std::exp(dnorm(z, 0, 1, true) - log_tail);
            const double step = (tail.log - log_tail) / hazard;
            z -= step / (1 + (hazard - z) * step / 2);
        }
    }
    return mu + sigma * (tail.lower ? -z : z);
}

double qlnorm(double p, double logmean, double logsd, gboolean lower, gboolean log_prob)
{
    return std::exp(qnorm(p, logmean, logsd, lower, log_prob));
}

// The smallest whole number up to `most` at which the cumulative probability reaches `p`, found from the first terms of
// the Cornish-Fisher expansion. `skew` is the third central moment divided by the variance.
template <class Cumulative>
static double discrete_quantile(double p, double mean, double deviation, double skew, double most,
                                Cumulative cumulative)
{
    if (p >= 1)
        return most;
    const double z = qnorm(p, 0, 1, true, false), target = p * (1 - 64 * epsilon);
    const double start = std::floor(mean + deviation * z + skew * (z * z - 1) / 6 + 0.5);
    const auto reached = [&](double y) { return y >= most || cumulative(y) >= target; };

    // `low` has not reached the target and `high` has; both move away from the start in steps that double.
    double high = std::fmin(std::fmax(start, 0), most), low = high, step = 1;
    if (reached(high)) {
        do {
            high = low;
            low = high - step;
            step *= 2;
        } while (low >= 0 && reached(low));
        low = std::max(low, -1.0);
    } else {
        do {
            low = high;
            high = std::min(low + step, most);
            step *= 2;
        } while (!reached(high));
    }
    while (high - low > 1) {
        const double middle = std::floor(low + (high - low) / 2);
        if (middle <= low || middle >= high)
            break; // too large to tell neighbours apart
        (reached(middle) ? high : low) = middle;
    }
    return high;
}

double qbinom(double p, double n, double pr, gboolean lower, gboolean log_prob)
{
    if (any_nan(p, n, pr) || std::isinf(n) || !is_whole(n) || n < 0 || pr < 0 || pr > 1 || !is_probability(p, log_prob))
        return qdl_nan;
    n = whole_below(n);
    if (p == bottom_probability(lower, log_prob) || pr == 0 || n == 0)
        return 0;
    const double below = lower_probability(p, lower, log_prob);
    if (below + 1.01 * epsilon >= 1)
        return n;
    return discrete_quantile(below, n * pr, std::sqrt(n * pr * (1 - pr)), 1 - 2 * pr, n,
                             [&](double y) { return pbinom(y, n, pr, true, false); });
}

double qnbinom(double p, double n, double pr, gboolean lower, gboolean log_prob)
{
    if (any_nan(p, n, pr) || std::isinf(n) || n <= 0 || pr <= 0 || pr >= 1 || !is_probability(p, log_prob))
        return qdl_nan;
    if (p == bottom_probability(lower, log_prob))
        return 0;
    const double below = lower_probability(p, lower, log_prob);
    if (below + 1.01 * epsilon >= 1)
        return qdl_pinf;
    const double failures = (1 - pr) / pr; // for each success
    return discrete_quantile(below, n * failures, std::sqrt(n * failures / pr), 1 / pr + failures, qdl_pinf,
                             [&](double y) { return pnbinom(y, n, pr, true, false); });
}

double qpois(double p, double lambda, gboolean lower, gboolean log_prob)
{
    if (any_nan(p, lambda) || std::isinf(lambda) || lambda < 0 || !is_probability(p, log_prob))
        return qdl_nan;
    if (p == bottom_probability(lower, log_prob) || lambda == 0)
        return 0;
    return discrete_quantile(lower_probability(p, lower, log_prob), lambda, std::sqrt(lambda), 1, qdl_pinf,
                             [&](double y) { return ppois(y, lambda, true, false); });
}

// Hill's expansion for the two-sided probability `p`: right to some digits.
static double t_quantile_start(double p, double log_p, double n)
{
    const double a = 1 / (n - 0.5), b = 48 / (a * a);
    double c = ((20700 * a / b - 98) * a - 16) * a + 96.36;
    const double d = ((94.5 / (b + c) - 3) / b + 1) * std::sqrt(a * pi / 2) * n;
    const double log_y = (std::log(d) + log_p) * 2 / n;
    if (log_y < -50)
        return std::sqrt(n) * std::exp(-log_y / 2);
    double y = std::exp(log_y);
    if ((n < 2.1 && p > 0.5) || y > 0.05 + a) { // near the normal distribution
        const double x = qnorm(log_p - std::log(2.0), 0, 1, true, true);
        if (n < 5)
            c += 0.3 * (n - 4.5) * (x + 0.6);
        c += (((0.05 * d * x - 5) * x - 7) * x - 2) * x + b;
        y = x * x;
        y = (((((0.4 * y + 6.3) * y + 36) * y + 94.5) / c - y - 3) / b + 1) * x;
        y = std::expm1(a * y * y);
    } else {
        y = ((1 / (((n + 6) / (n * y) - 0.089 * d - 0.822) * (n + 2) * 3) + 0.5 / (n + 4)) * y - 1) * (n + 1) /
                (n + 2) +
            1 / y;
    }
    return std::sqrt(n * y);
}

double qt(double p, double n, gboolean lower, gboolean log_prob)
{
    if (any_nan(p, n) || n < 1 || !is_probability(p, log_prob))
        return qdl_nan;
    if (p == bottom_probability(lower, log_prob))
        return qdl_ninf;
    if (p == top_probability(lower, log_prob))
        return qdl_pinf;
    if (n > 1e20)
        return qnorm(p, 0, 1, lower, log_prob);

    const SmallTail tail = small_tail_of(p, lower, log_prob);
    double q;
    if (tail.rest == 0) {
        q = 0;
    } else if (std::fabs(n - 2) < 1e-12) {
        q = tail.probability > 0 ? tail.rest * std::sqrt(2 / (tail.probability * (1 - tail.probability)))
                                 : std::exp(-tail.log / 2) / std::sqrt(2);
    } else if (n < 1.000000000001) {
        q = tail.rest < 0.25 ? std::tan(pi * tail.rest) : 1 / std::tan(pi * tail.probability);
    } else {
        q = t_quantile_start(2 * tail.probability, tail.log + std::log(2.0), n);
        // Newton's method on whichever of the tail and the rest is small, each along the scale on which it is straight.
        double step = 1;
        for (int i = 0; i < 10 && std::isfinite(q) && std::fabs(step) > 1e-15; ++i) {
            if (tail.rest < 0.25) {
                const double rest = pbeta(q * q / (n + q * q), 0.5, n / 2, true, false) / 2;
                step = (tail.rest - rest) / (q * dt(q, n, false));
                q += q * step;
            } else {
                const double here = pt(q, n, false, true);
                const double error =
                    tail.probability > 1e-290 ? std::log(pt(q, n, false, false) / tail.probability) : here - tail.log;
                step = error / q * std::exp(here - dt(q, n, true));
                q *= std::exp(step);
            }
        }
    }
    return tail.lower ? -q : q;
}

// Finds x between two bounds from the logarithm of a tail there: Newton's method, held within what is known to be too
// small and too large. A lower tail is followed on the logarithmic scale, where it is nearly straight.
template <class Tail, class Density>
static double cumulative_inverter(const SmallTail &wanted, double low, double high, double x, Tail log_tail,
                                  Density log_density)
{
    if (!(low < x && x < high))
        x = std::isinf(high) ? low + 1 : (low + high) / 2;
    for (int i = 0; i < 100; ++i) {
        const double here = log_tail(x), error = here - wanted.log;
        const double step = error * std::exp(here - log_density(x));
        double next = wanted.lower ? x * std::exp(-step / x) : x + step;
        if (std::fabs(next - x) <= epsilon * x || std::fabs(error) <= epsilon * std::max(1.0, -wanted.log))
            return std::clamp(next, low, high);
        ((error > 0) == wanted.lower ? high : low) = x;
        if (!(low < next && next < high)) {
            if (std::isinf(high))
                next = 2 * x;
            else
                next = low == 0 ? high / 16 : high > 4 * low ? std::sqrt(low) * std::sqrt(high) : (low + high) / 2;
        }
        x = next;
    }
    return x;
}

double qgamma(double p, double alpha, double scale, gboolean lower, gboolean log_prob)
{
    if (any_nan(p, alpha, scale) || alpha <= 0 || !is_probability(p, log_prob))
        return qdl_nan;
    if (p == bottom_probability(lower, log_prob))
        return 0;
    if (p == top_probability(lower, log_prob) || std::isinf(alpha))
        return qdl_pinf;
    const SmallTail tail = small_tail_of(p, lower, log_prob);
    const double log_lower = tail.lower ? tail.log : std::log1p(-tail.probability);
    double start = std::exp((log_lower + lgamma1p(alpha)) / alpha); // the first term of the series
    if (start < 1e-17)
        return scale * start;
    if (2 * alpha >= -1.24 * log_lower) {
        const double w = 1 / (9 * alpha), z = qnorm(p, 0, 1, lower, log_prob);
        start = alpha * std::pow(z * std::sqrt(w) + 1 - w, 3);
    }
    return scale * cumulative_inverter(
                       tail, 0, qdl_pinf, start, [&](double x) { return pgamma(x, alpha, 1, tail.lower, true); },
                       [&](double x) { return dgamma(x, alpha, 1, true); });
}

double qchisq(double p, double df, gboolean lower, gboolean log_prob)
{
    return qgamma(p, df / 2, 2, lower, log_prob);
}

double qbeta(double p, double a, double b, gboolean lower, gboolean log_prob)
{
    if (any_nan(p, a, b) || a <= 0 || b <= 0 || !is_probability(p, log_prob))
        return qdl_nan;
    if (p == bottom_probability(lower, log_prob))
        return 0;
    if (p == top_probability(lower, log_prob))
        return 1;
    const SmallTail tail = small_tail_of(p, lower, log_prob);
    const double log_lower = tail.lower ? tail.log : std::log1p(-tail.probability);
    int sign;
    const double first = std::exp((log_lower + std::log(a) + lbeta3(a, b, &sign)) / a); // the first term of the series
    if (first * std::max(1.0, b) < 1e-17)
        return first;
    const double odds = std::exp((log_lower + (a + 2) * std::log(a)) / (a + 1)) / b;
    return cumulative_inverter(
        tail, 0, 1, odds / (1 + odds), [&](double x) { return pbeta(x, a, b, tail.lower, true); },
        [&](double x) { return dbeta(x, a, b, true); });
}

double qf(double p, double df1, double df2, gboolean lower, gboolean log_prob)
{
    if (any_nan(p, df1, df2) || df1 <= 0 || df2 <= 0 || !is_probability(p, log_prob))
        return qdl_nan;
    if (p == bottom_probability(lower, log_prob))
        return 0;
    if (p == top_probability(lower, log_prob))
        return qdl_pinf;
    if (std::isinf(df2))
        return qchisq(p, df1, lower, log_prob) / df1;
    if (std::isinf(df1))
        return df2 / qchisq(p, df2, !lower, log_prob);
    // The quantile of the share that the smaller of both sides has, so that its distance from 1 keeps its digits.
    const double share = qbeta(p, df2 / 2, df1 / 2, !lower, log_prob);
    if (share <= 0.5)
        return (1 / share - 1) * df2 / df1;
    const double other = qbeta(p, df1 / 2, df2 / 2, lower, log_prob);
    return other / (1 - other) * df2 / df1;
}
