/*
 * Gives densities, cumulative probabilities and quantiles of many distributions as spreadsheet
 * functions, along with a few related transforms. The handlers read their arguments through real,
 * whole and cumulative, test the ranges and then call a density (d), probability (p) or quantile
 * (q) routine or compute a formula. Where tests answer with different errors, their order decides
 * which one the cell shows. In the p and q calls the last two flags ask for the lower tail and for
 * logarithms, in the d calls the last one asks for logarithms, which are not wanted anywhere here.
 */
#include "handlers.h"

#include <climits>
#include <cmath>
#include <optional>

namespace statistics
{

// An optional argument that was left out arrives as null and takes the default.
static double real(const Value *v, double otherwise = 0)
{
    return v ? value_get_as_float(v) : otherwise;
}

// Towards zero. No int: a larger count would become another one.
static double whole(const Value *v, double otherwise = 0)
{
    // 2.9 becomes 2, and -0.5 becomes 0, which then passes a test for negative counts.
    return v ? std::trunc(value_get_as_float(v)) : otherwise;
}

// Whether the cumulative probability is wanted; none when the value doesn't say.
static std::optional<bool> cumulative(const Value *v)
{
    // The callers pick the error for an unreadable flag: binomdist and poisson answer NUM, the
    // others VALUE.
    bool error = false;
    const bool wanted = value_get_as_bool(v, &error);
    return error ? std::nullopt : std::optional(wanted);
}

static bool is_probability(double p)
{
    // NaN fails both comparisons and so is no probability.
    return p >= 0 && p <= 1;
}

Value *bernoulli(FunctionEvalInfo *ei, const Value *const *args)
{
    const double k = whole(args[0]);
    const double p = real(args[1]);
    if (!is_probability(p) || (k != 0 && k != 1))
        return value_new_error_NUM(ei->pos);
    // With p = 0.3, k = 1 gives 0.3 and k = 0 gives 0.7.
    return value_new_float(k ? p : 1 - p);
}

Value *betadist(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = real(args[0]), alpha = real(args[1]), beta = real(args[2]), a = real(args[3], 0),
                 b = real(args[4], 1);
    // Refusing a >= b here also keeps the width b - a from being zero in the division below.
    if (x < a || x > b || a >= b || alpha <= 0 || beta <= 0)
        return value_new_error_NUM(ei->pos);
    // x is moved from the range a to b onto 0 to 1: 3 between 2 and 6 becomes 0.25.
    return value_new_float(pbeta((x - a) / (b - a), alpha, beta, true, false));
}

Value *betainv(FunctionEvalInfo *ei, const Value *const *args)
{
    const double p = real(args[0]), alpha = real(args[1]), beta = real(args[2]), a = real(args[3], 0),
                 b = real(args[4], 1);
    if (!is_probability(p) || a >= b || alpha <= 0 || beta <= 0)
        return value_new_error_NUM(ei->pos);
    // The quantile lies between 0 and 1 and is stretched back onto a to b: 0.25 between 2 and 6
    // becomes 3.
    return value_new_float(a + (b - a) * qbeta(p, alpha, beta, true, false));
}

Value *binomdist(FunctionEvalInfo *ei, const Value *const *args)
{
    const double n = whole(args[0]), trials = whole(args[1]);
    const double p = real(args[2]);
    const std::optional cum = cumulative(args[3]);
    // Here n is the number of successes, which can't exceed the trials.
    if (n < 0 || trials < 0 || !is_probability(p) || n > trials || !cum)
        return value_new_error_NUM(ei->pos);
    return value_new_float(*cum ? pbinom(n, trials, p, true, false) : dbinom(n, trials, p, false));
}

// The cumulative form gives the upper tail.
Value *cauchy(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = real(args[0]), a = real(args[1]);
    const std::optional cum = cumulative(args[2]);
    // The scale is tested before the flag, so a negative scale with an unreadable flag gives NUM
    // and not VALUE.
    if (a < 0)
        return value_new_error_NUM(ei->pos);
    if (!cum)
        return value_new_error_VALUE(ei->pos);
    return value_new_float(*cum ? pcauchy(x, 0, a, false, false) : dcauchy(x, 0, a, false));
}

Value *chidist(FunctionEvalInfo *ei, const Value *const *args)
{
    const double dof = whole(args[1]);
    // This is the upper tail, the chance of a larger value. Degrees of freedom below 1 are cut to
    // 0 and refused.
    return dof <= 0 ? value_new_error_NUM(ei->pos) : value_new_float(pchisq(real(args[0]), dof, false, false));
}

Value *chiinv(FunctionEvalInfo *ei, const Value *const *args)
{
    const double p = real(args[0]);
    const double dof = whole(args[1]);
    // The upper tail is asked for here as well, so this undoes chidist.
    return !is_probability(p) || dof <= 0 ? value_new_error_NUM(ei->pos)
                                          : value_new_float(qchisq(p, dof, false, false));
}

Value *confidence(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = real(args[0]), stddev = real(args[1]), size = whole(args[2]);
    // A size of 0 has its own error, so it is tested before the other ranges.
    if (size == 0)
        return value_new_error_DIV0(ei->pos);
    if (!is_probability(x) || stddev < 0 || size < 0)
        return value_new_error_NUM(ei->pos);
    // x is split between both tails, and the sign is turned because the lower quantile is
    // negative. For x = 0.05, a deviation of 10 and a size of 25 this is 1.96 * 2, about 3.92.
    return value_new_float(-qnorm(x / 2, 0, 1, true, false) * (stddev / std::sqrt(size)));
}

Value *critbinom(FunctionEvalInfo *ei, const Value *const *args)
{
    const double trials = whole(args[0]);
    const double p = real(args[1]), alpha = real(args[2]);
    if (trials < 0 || !is_probability(p) || !is_probability(alpha))
        return value_new_error_NUM(ei->pos);
    // The quantile is the smallest count whose cumulative probability reaches alpha. For 6 trials
    // with p = 0.5 and alpha = 0.75 it is 4, since 3 reaches about 0.66 and 4 about 0.89.
    return value_new_float(qbinom(alpha, trials, p, true, false));
}

Value *expondist(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = real(args[0]), y = real(args[1]);
    const std::optional cum = cumulative(args[2]);
    if (x < 0 || y <= 0)
        return value_new_error_NUM(ei->pos);
    if (!cum)
        return value_new_error_VALUE(ei->pos);
    // y is a rate, while the routines take the mean, hence 1 / y. A rate of 4 means a mean of
    // 0.25.
    return value_new_float(*cum ? pexp(x, 1 / y, true, false) : dexp(x, 1 / y, false));
}

Value *fdist(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = real(args[0]);
    const double dof1 = whole(args[1]), dof2 = whole(args[2]);
    if (x < 0 || dof1 <= 0 || dof2 <= 0)
        return value_new_error_NUM(ei->pos);
    return value_new_float(pf(x, dof1, dof2, false, false));
}

Value *finv(FunctionEvalInfo *ei, const Value *const *args)
{
    const double p = real(args[0]);
    const double dof1 = whole(args[1]), dof2 = whole(args[2]);
    if (!is_probability(p) || dof1 <= 0 || dof2 <= 0)
        return value_new_error_NUM(ei->pos);
    // The upper tail matches the one in fdist, so each undoes the other.
    return value_new_float(qf(p, dof1, dof2, false, false));
}

Value *fisher(FunctionEvalInfo *ei, const Value *const *args)
{
    // Text is refused even if it reads as a number. A boolean passes: FALSE gives 0, but TRUE is 1
    // and fails the next test.
    if (args[0]->type != VALUE_INTEGER && args[0]->type != VALUE_FLOAT && args[0]->type != VALUE_BOOLEAN)
        return value_new_error_VALUE(ei->pos);
    const double x = real(args[0]);
    // At -1 and 1 the result would be infinite.
    if (x <= -1 || x >= 1)
        return value_new_error_NUM(ei->pos);
    // This is half the logarithm of (1 + x) / (1 - x), and log1p keeps the digits of a small x.
    // For 0.5 it gives about 0.549, which fisherinv turns back into 0.5.
    return value_new_float((std::log1p(x) - std::log1p(-x)) / 2);
}

Value *fisherinv(FunctionEvalInfo *, const Value *const *args)
{
    return value_new_float(std::tanh(real(args[0])));
}

Value *gammadist(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = real(args[0]), alpha = real(args[1]), beta = real(args[2]);
    if (x < 0 || alpha <= 0 || beta <= 0)
        return value_new_error_NUM(ei->pos);
    // The flag is read as a number, so 0.5 is cut to 0 and asks for the density.
    return value_new_float(whole(args[3]) ? pgamma(x, alpha, beta, true, false) : dgamma(x, alpha, beta, false));
}

Value *gammainv(FunctionEvalInfo *ei, const Value *const *args)
{
    const double p = real(args[0]), alpha = real(args[1]), beta = real(args[2]);
    if (!is_probability(p) || alpha <= 0 || beta <= 0)
        return value_new_error_NUM(ei->pos);
    return value_new_float(qgamma(p, alpha, beta, true, false));
}

Value *gammaln(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = real(args[0]);
    // The logarithm is computed directly, so it stays finite where the gamma function itself would
    // overflow. For 5 it is ln 24, about 3.18.
    return x <= 0 ? value_new_error_NUM(ei->pos) : value_new_float(std::lgamma(x));
}

Value *hypgeomdist(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = whole(args[0]), n = whole(args[1]), M = whole(args[2]), N = whole(args[3]);
    if (x < 0 || n < 0 || M < 0 || N < 0 || n > N || x > M)
        return value_new_error_NUM(ei->pos);
    // The routines want the successes and the failures in the population apart: M = 8 out of N =
    // 20 are passed as 8 and 12.
    return value_new_float(whole(args[4]) ? phyper(x, M, N - M, n, true, false) : dhyper(x, M, N - M, n, false));
}

Value *loginv(FunctionEvalInfo *ei, const Value *const *args)
{
    const double p = real(args[0]), stddev = real(args[2]);
    if (!is_probability(p) || stddev <= 0)
        return value_new_error_NUM(ei->pos);
    // The mean and the deviation are those of the logarithm, not of the value itself.
    return value_new_float(qlnorm(p, real(args[1]), stddev, true, false));
}

Value *lognormdist(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = real(args[0]), mean = real(args[1]), stddev = real(args[2]);
    // Zero is told apart from a negative deviation, which gives NUM below.
    if (stddev == 0)
        return value_new_error_DIV0(ei->pos);
    if (x <= 0 || stddev < 0)
        return value_new_error_NUM(ei->pos);
    return value_new_float(plnorm(x, mean, stddev, true, false));
}

Value *negbinomdist(FunctionEvalInfo *ei, const Value *const *args)
{
    const double f = whole(args[0]), t = whole(args[1]);
    const double p = real(args[2]);
    // At least two trials in all are asked for, so f = 0 with t = 1 is an error.
    if (f + t - 1 <= 0 || !is_probability(p))
        return value_new_error_NUM(ei->pos);
    return value_new_float(dnbinom(f, t, p, false));
}

Value *normdist(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = real(args[0]), mean = real(args[1]), stddev = real(args[2]);
    const std::optional cum = cumulative(args[3]);
    // A negative deviation gives DIV0 here just as zero does, unlike in lognormdist and norminv.
    if (stddev <= 0)
        return value_new_error_DIV0(ei->pos);
    if (!cum)
        return value_new_error_VALUE(ei->pos);
    return value_new_float(*cum ? pnorm(x, mean, stddev, true, false) : dnorm(x, mean, stddev, false));
}

Value *norminv(FunctionEvalInfo *ei, const Value *const *args)
{
    const double p = real(args[0]), stddev = real(args[2]);
    if (!is_probability(p) || stddev <= 0)
        return value_new_error_NUM(ei->pos);
    return value_new_float(qnorm(p, real(args[1]), stddev, true, false));
}

Value *normsdist(FunctionEvalInfo *, const Value *const *args)
{
    return value_new_float(pnorm(real(args[0]), 0, 1, true, false));
}

Value *normsinv(FunctionEvalInfo *ei, const Value *const *args)
{
    const double p = real(args[0]);
    return is_probability(p) ? value_new_float(qnorm(p, 0, 1, true, false)) : value_new_error_NUM(ei->pos);
}

Value *permut(FunctionEvalInfo *ei, const Value *const *args)
{
    const double n = whole(args[0]), k = whole(args[1]);
    // The limit on n is tested before the conversion to int, and k can't be larger than n. The
    // leading colons reach the global permut, not this handler. For 5 and 2 it gives 20.
    return k < 0 || k > n || n > INT_MAX ? value_new_error_NUM(ei->pos) : value_new_float(::permut(int(n), int(k)));
}

Value *poisson(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = whole(args[0]);
    const double mean = real(args[1]);
    const std::optional cum = cumulative(args[2]);
    if (x < 0 || mean <= 0 || !cum)
        return value_new_error_NUM(ei->pos);
    return value_new_float(*cum ? ppois(x, mean, true, false) : dpois(x, mean, false));
}

Value *standardize(FunctionEvalInfo *ei, const Value *const *args)
{
    const double stddev = real(args[2]);
    // A deviation of 0 gives DIV0 and a negative one NUM. For 74 with mean 70 and deviation 2 the
    // result is 2.
    if (stddev == 0)
        return value_new_error_DIV0(ei->pos);
    return stddev < 0 ? value_new_error_NUM(ei->pos) : value_new_float((real(args[0]) - real(args[1])) / stddev);
}

Value *tdist(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = real(args[0]);
    const double dof = whole(args[1]), tails = whole(args[2]);
    if (dof <= 0 || (tails != 1 && tails != 2))
        return value_new_error_NUM(ei->pos);
    // With two tails the upper tail of the absolute value is doubled, so -2 and 2 give the same.
    // With one tail the sign counts, and a negative x gives more than 0.5.
    return value_new_float(tails * pt(tails == 1 ? x : std::fabs(x), dof, false, false));
}

Value *tinv(FunctionEvalInfo *ei, const Value *const *args)
{
    const double p = real(args[0]);
    const double dof = whole(args[1]);
    // Half of p goes to the upper tail, so this undoes tdist with two tails.
    return !is_probability(p) || dof <= 0 ? value_new_error_NUM(ei->pos)
                                          : value_new_float(qt(p / 2, dof, false, false));
}

Value *weibull(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = real(args[0]), alpha = real(args[1]), beta = real(args[2]);
    const std::optional cum = cumulative(args[3]);
    if (x < 0 || alpha <= 0 || beta <= 0)
        return value_new_error_NUM(ei->pos);
    if (!cum)
        return value_new_error_VALUE(ei->pos);
    // alpha is the shape and beta the scale. With alpha = 1 this is the exponential distribution
    // with mean beta.
    return value_new_float(*cum ? pweibull(x, alpha, beta, true, false) : dweibull(x, alpha, beta, false));
}

Value *exppowdist(FunctionEvalInfo *ei, const Value *const *args)
{
    const double b = real(args[2]);
    return b <= 0 ? value_new_error_NUM(ei->pos) : value_new_float(random_exppow_pdf(real(args[0]), real(args[1]), b));
}

Value *geomdist(FunctionEvalInfo *ei, const Value *const *args)
{
    const double k = whole(args[0]), cum = whole(args[2]);
    const double p = real(args[1]);
    // Unlike elsewhere, a flag of 2 is an error, while 0.5 is cut to 0 and asks for the density.
    if (k < 0 || !is_probability(p) || (cum != 0 && cum != 1))
        return value_new_error_NUM(ei->pos);
    return value_new_float(cum ? pgeom(k, p, true, false) : dgeom(k, p, false));
}

Value *landau(FunctionEvalInfo *, const Value *const *args)
{
    return value_new_float(landau_density(real(args[0])));
}

Value *laplace(FunctionEvalInfo *ei, const Value *const *args)
{
    const double a = real(args[1]);
    return a <= 0 ? value_new_error_NUM(ei->pos) : value_new_float(random_laplace_pdf(real(args[0]), a));
}

Value *logistic(FunctionEvalInfo *ei, const Value *const *args)
{
    // The density is symmetric, so the absolute value gives the same result and keeps e at 1 or
    // below for a positive a, where a large negative x would overflow. For x = 0, e is 1 and the
    // density 1 / (4a). Nothing computed here is used if a is refused below.
    const double a = real(args[1]), e = std::exp(-std::fabs(real(args[0])) / a);
    return a <= 0 ? value_new_error_NUM(ei->pos) : value_new_float(e / (std::fabs(a) * (1 + e) * (1 + e)));
}

Value *pareto(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = real(args[0]), a = real(args[1]), b = real(args[2]);
    if (a <= 0 || b <= 0)
        return value_new_error_NUM(ei->pos);
    // Nothing lies below b. With a = 1 and b = 1, x = 2 gives 1 / 2², which is 0.25.
    return value_new_float(x < b ? 0 : a / b / std::pow(x / b, a + 1));
}

Value *rayleigh(FunctionEvalInfo *ei, const Value *const *args)
{
    // The division comes before the test of sigma, which is harmless for doubles, as u isn't used
    // when sigma is refused.
    const double x = real(args[0]), sigma = real(args[1]), u = x / sigma;
    if (sigma <= 0)
        return value_new_error_NUM(ei->pos);
    return value_new_float(x < 0 ? 0 : u / sigma * std::exp(-u * u / 2));
}

Value *rayleightail(FunctionEvalInfo *ei, const Value *const *args)
{
    const double x = real(args[0]), a = real(args[1]), sigma = real(args[2]), u = x / sigma, v = a / sigma;
    if (sigma <= 0)
        return value_new_error_NUM(ei->pos);
    // The exponent is half of v² - u², written as a product so that digits aren't lost when x is
    // close to a. At x = a the factor is 1, and with a = 0 the result equals that of rayleigh.
    return value_new_float(x < a ? 0 : u / sigma * std::exp((v + u) * (v - u) / 2));
}

} // namespace statistics
