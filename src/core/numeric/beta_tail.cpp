// The incomplete beta function, which is a tail of the binomial distribution continued to fractional counts: each case
// computes the tail that is small, from one term of the distribution and the sum of those beyond it relative to that
// term.

#include "core/numeric/density.h"
#include "core/numeric/distribution.h"
#include "core/numeric/stirling.h"

#include <algorithm>
#include <utility>

// (b(i) + b(i - 1) + ...) / b(i), where b(k) is the probability of k successes and i + j - k failures. `diff` is how
// far i lies below the mean.
static double terms_downwards(double i, double j, double p, double q, double diff)
{
    // Where terms fall slowly, near the mean, `steps` of them are added one by one; a continued fraction has the rest.
    const double width = std::floor(6 * std::sqrt(p + 0.5) * std::cbrt((i + j + 3) * p * q));
    const double steps = std::max(0.0, std::min(std::floor(width - diff), std::floor(i)));

    double a1 = 0, b1 = 1, a2 = (i - steps) * q, b2 = diff + steps + 1;
    double from = i - steps;
    for (double k = 1; std::fabs(a2 * b1 - a1 * b2) > 1e-15 * std::fabs(a2 * b1); ++k) {
        const double over = k * (from - k) * q, under = diff + steps + 1 + k * (q + 1);
        const double a3 = under * a2 + over * a1, b3 = under * b2 + over * b1;
        a1 = a2;
        b1 = b2;
        a2 = a3;
        b2 = b3;
        if (std::fabs(b2) > 0x1p256) {
            a1 *= 0x1p-256;
            b1 *= 0x1p-256;
            a2 *= 0x1p-256;
            b2 *= 0x1p-256;
        }
    }
    double sum = a2 / b2;
    for (double t = steps; t >= 1; --t)
        sum = (sum + 1) * (i - t + 1) * q / ((j + t) * p);
    return 1 + sum;
}

// The same for more than 500 of either kind, near the mean: the sum is an integral of a smooth, bell-shaped curve.
static double terms_downwards_by_integral(double i, double j, double p, double q, double diff)
{
    // Nodes and weights of Gauss's quadrature with 32 points on [-1, 1]; the others mirror these.
    static const struct {
        double node, weight;
    } gauss[] = {
        {0.04830766568773832, 0.0965400885147278},  {0.1444719615827965, 0.09563872007927486},
        {0.23928736225213706, 0.09384439908080457}, {0.33186860228212767, 0.09117387869576389},
        {0.42135127613063533, 0.08765209300440381}, {0.5068999089322294, 0.08331192422694675},
        {0.5877157572407623, 0.07819389578707031},  {0.6630442669302152, 0.0723457941088485},
        {0.7321821187402897, 0.06582222277636185},  {0.7944837959679424, 0.058684093478535544},
        {0.84936761373257, 0.050998059262376175},   {0.8963211557660521, 0.04283589802222668},
        {0.9349060759377397, 0.03427386291302143},  {0.9647622555875064, 0.02539206530926206},
        {0.9856115115452684, 0.01627439473090567},  {0.9972638618494816, 0.007018610009470096},
    };
    const double slope = (p - diff) / (p * q);
    const double deviation = std::sqrt(p * q / (i + j)), z = -slope * deviation;
    const double half = deviation * 50 / (z + std::sqrt(z * z + 100)); // the curve falls to exp(-40) within twice this
    const auto curve = [&](double u) { return std::exp(slope * u + i * log1pmx(u / p) + (j - 1) * log1pmx(-u / q)); };
    double sum = 0;
    for (const auto &g : gauss)
        sum += g.weight * (curve(half * (1 - g.node)) + curve(half * (1 + g.node)));
    return sum * half * j / q;
}

// The probability that the a-th success, among a + b - 1 trials, doesn't come; or, not `lower`, that it does.
static double binomial_tail_real(double a, double b, double p, double q, bool lower, bool log)
{
    double i = a - 1, j = b, diff = -binomial_excess(i, j, p, q);
    // Below one success the term is had from the next one up, which loses nothing of a small `a`.
    const double term = binomial_density_raw(a < 1 ? a : i, j, p, q, log);
    double factor = a < 1 ? a / ((a + b) * p) : 1;

    const bool lower_is_small = a < 1 || (p <= q ? (a + b + 2) * p > a + 1 : (a + b + 2) * q < b + 1);
    if (!lower_is_small) {
        factor = b * p / (a * q);
        std::swap(p, q);
        i = b - 1;
        j = a;
        diff = 1 - diff;
    }
    const double least = std::min(i, j);
    factor *= least > 500 && std::fabs(diff) < 0.01 * least ? terms_downwards_by_integral(i, j, p, q, diff)
                                                            : terms_downwards(i, j, p, q, diff);
    if (log)
        return from_log_tail(term + std::log(factor), lower == lower_is_small, true);
    return from_tail(term * factor, lower == lower_is_small, false);
}

// Shapes for which few successes are expected: the power series.
static double beta_small_a(double x, double y, double a, double b, bool lower, bool log)
{
    if (x > 0.5) {
        std::swap(x, y);
        std::swap(a, b);
        lower = !lower;
    }
    // Everything that goes to 0 with `a` is kept apart from 1.
    double difference; // logfbit(a + b) - logfbit(b)
    if (a > 0.03 * (a + b)) {
        difference = logfbit(a + b) - logfbit(b);
    } else {
        const double middle = b + a / 2, square = a * a;
        difference =
            a * (logfbit_derivative(middle, 1) +
                 square / 24 *
                     (logfbit_derivative(middle, 3) +
                      square / 80 * (logfbit_derivative(middle, 5) + square / 168 * logfbit_derivative(middle, 7))));
    }
    const double front = (a + b + 0.5) * log1pmx(a / (b + 1)) + a * (a - 0.5) / (b + 1) + difference +
                         a * std::log(x * (b + 1)) - lgamma1p(a);
    double power = x, sum = x / (a + 1);
    for (double k = 2; std::fabs(power) > 1e-17 * std::fabs(sum); ++k) {
        power *= x * (k - b) / k;
        sum += power / (a + k);
    }
    sum *= a * (b - 1);
    const double log_lower = front + std::log1p(-sum) + std::log(b / (a + b));
    if (log_lower < -1)
        return from_log_tail(log_lower, lower, log);
    const double whole = std::exp(front);
    const double upper = -std::expm1(front) + sum * whole + a / (a + b) * whole * (1 - sum);
    return from_tail(upper, !lower, log);
}

double pbeta(double x, double a, double b, gboolean lower, gboolean log_prob)
{
    if (any_nan(x, a, b) || a <= 0 || b <= 0 || (std::isinf(a) && std::isinf(b)))
        return qdl_nan;
    if (x <= 0 || std::isinf(a))
        return x >= 1 ? top_probability(lower, log_prob) : bottom_probability(lower, log_prob);
    if (x >= 1 || std::isinf(b))
        return top_probability(lower, log_prob);
    const double y = 1 - x;
    if (a < 1 && (b < 1 || (b + 1) * x <= 1))
        return beta_small_a(x, y, a, b, lower, log_prob);
    if (b < 1 && (a + 1) * y <= 1)
        return beta_small_a(y, x, b, a, !lower, log_prob);
    if (b < 1)
        return binomial_tail_real(b, a, y, x, lower, log_prob);
    return binomial_tail_real(a, b, x, y, !lower, log_prob);
}
