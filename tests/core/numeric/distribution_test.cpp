/*
 * Compares densities, cumulative probabilities and quantiles with tables of exact values, then
 * tries limits, invalid parameters and fractional counts. The tabulated functions are called
 * through one common form: an array with the argument and the parameters, then a flag for the
 * lower tail and one for logarithms. The last test needs no table, since it checks discrete
 * quantiles against the cumulative functions they invert.
 */
#include "core/numeric/distribution.h"

#include "core/numeric/distribution_values.h"
#include "core/numeric/special.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

using testing::PrintToString;

static const double inf = std::numeric_limits<double>::infinity();

// Whether two numbers share 13 digits.
static void expect_digits(double value, double wanted)
{
    // The plain comparison comes first because of infinities: their difference is not a number,
    // and the second condition would fail for two equal ones. A wanted 0 has no tolerance, as the
    // allowed error is relative.
    EXPECT_TRUE(value == wanted || std::fabs(value - wanted) <= 1e-13 * std::fabs(wanted))
        << value << " instead of " << wanted;
}

TEST(Distributions, AgreeWithExactArithmeticInBothTailsAndInLogarithms)
{
    for (const auto &row : densities) {
        SCOPED_TRACE("density " + PrintToString(row.numbers));
        expect_digits(row.density(row.numbers.data(), true, false), row.value);
        expect_digits(row.density(row.numbers.data(), true, true), row.log);
    }
    // Both tails are asked for directly, because one cannot be had from the other without loss: an
    // upper tail of 1e-20 would vanish in 1 minus the lower one.
    for (const auto &row : tails) {
        SCOPED_TRACE("tails " + PrintToString(row.numbers));
        expect_digits(row.cumulative(row.numbers.data(), true, false), row.lower);
        expect_digits(row.cumulative(row.numbers.data(), false, false), row.upper);
        expect_digits(row.cumulative(row.numbers.data(), true, true), row.log_lower);
        expect_digits(row.cumulative(row.numbers.data(), false, true), row.log_upper);
    }
    // Here each row says for itself which tail its probability belongs to and whether it is a
    // logarithm.
    for (const auto &row : quantiles) {
        SCOPED_TRACE("quantile " + PrintToString(row.numbers));
        expect_digits(row.quantile(row.numbers.data(), row.lower, row.log), row.value);
    }
}

TEST(Distributions, HaveTheirLimits)
{
    // Most of these lie where a formula would divide by 0, overflow or subtract infinities. The
    // density at 2.00000001 is that at 2: 10 of the 32 equally likely outcomes, or 0.3125.
    const struct {
        const char *what;
        double value, wanted;
    } cases[] = {
        {"normal, far above", pnorm(40, 0, 1, true, false), 1},
        {"normal, far below", pnorm(-40, 0, 1, true, false), 0},
        {"normal without spread, at its mean", pnorm(3, 3, 0, true, false), 1},
        {"its density there", dnorm(3, 3, 0, false), inf},
        {"normal, the middle", qnorm(0.5, 1.7, 3, true, false), 1.7},
        {"normal, the top", qnorm(1, 0, 1, true, false), inf},
        {"normal, the top by logarithm of the upper tail", qnorm(-inf, 0, 1, false, true), inf},
        {"lognormal at 0, even the upper tail", plnorm(0, 0, 1, false, false), 0},
        {"a sure success", pgeom(3, 1, true, false), 1},
        {"a sure success, upper tail", pgeom(3, 1, false, false), 0},
        {"no successes", qbinom(0.3, 10, 0, true, false), 0},
        {"only successes", qbinom(0.3, 10, 1, true, false), 10},
        {"no events", qpois(0.3, 0, true, false), 0},
        {"events, the top", qpois(1, 3, true, false), inf},
        {"Student's t at 0", pt(0, 0.3, true, false), 0.5},
        {"Student's t with infinite freedom", pt(1, inf, false, false), pnorm(1, 0, 1, false, false)},
        {"more white items than there are", phyper(20, 7, 30, 12, true, false), 1},
        {"the same by logarithm, upper tail", phyper(7, 7, 30, 12, false, true), -inf},
        {"almost whole counts as whole", dbinom(2.00000001, 5, 0.5, false), 0.3125},
        {"gamma at infinity", pgamma(inf, 2, 1, false, true), -inf},
        {"gamma density at infinity", dgamma(inf, 2, 1, false), 0},
        {"Weibull density where its powers are too large", dweibull(10, 400, 1, false), 0},
        {"nothing but white items", phyper(1e9, 1e9, 0, 1e9, true, false), 1},
        {"beta with an infinite shape", pbeta(0.5, 2, inf, true, false), 1},
        {"a quantile too small for a number", qgamma(0.5, 1e-5, 1, true, false), 0},
    };
    for (const auto &c : cases)
        EXPECT_DOUBLE_EQ(c.value, c.wanted) << c.what;

    // Probabilities above 1, logarithms above 0, parameters outside their range and NaN all have
    // to give NaN, not an ordinary number.
    const double wrong[] = {
        qnorm(1.5, 0, 1, true, false),    qnorm(0.1, 0, 1, true, true),  dnorm(0, 0, -1, false),
        pgamma(1, 0, 1, true, false),     qbeta(0.5, 0, 1, true, false), dbinom(1, 2.5, 0.5, false),
        pbinom(1, inf, 0.5, true, false), qt(0.5, 0.9, true, false),     phyper(1, 2, 3, 6, true, false),
        pnorm(NAN, 0, 1, true, false),    qf(0.5, NAN, 1, true, false),  pbeta(0.5, inf, inf, true, false),
    };
    // Has to be a reference: the message finds the index from the address of the element, which a
    // copy would not have.
    for (const double &value : wrong)
        EXPECT_TRUE(std::isnan(value)) << "number " << &value - wrong;
}

TEST(Distributions, WarnBetweenWholeNumbers)
{
    testing::internal::CaptureStderr();
    EXPECT_EQ(dbinom(2.5, 5, 0.5, false), 0);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("non-integer x = 2.500000"));
    // The density is 0 here too, and its logarithm is minus infinity.
    EXPECT_EQ(dhyper(2.5, 5, 5, 5, true), -inf);
}

TEST(Distributions, DiscreteQuantilesAreTheFirstToReachTheProbability)
{
    // Large counts and very small probabilities place the quantile far from any simple first
    // guess, so the search for it is tested as well.
    const struct {
        Distribution quantile, cumulative;
        std::vector<double> parameters;
    } cases[] = {
        {of<qbinom>, of<pbinom>, {40, 0.3}},  {of<qbinom>, of<pbinom>, {1e9, 1e-3}},
        {of<qpois>, of<ppois>, {0.2}},        {of<qpois>, of<ppois>, {5000}},
        {of<qnbinom>, of<pnbinom>, {3, 0.4}}, {of<qnbinom>, of<pnbinom>, {0.001, 1e-9}}, // millions from its start
    };
    for (const auto &c : cases)
        for (double p : {1e-12, 0.01, 0.3, 0.5, 0.9, 0.9999999}) {
            // The first number is the argument and the parameters follow it. The same array then
            // serves the cumulative function, with the quantile in place of the probability.
            std::vector<double> numbers = c.parameters;
            numbers.insert(numbers.begin(), p);
            SCOPED_TRACE(PrintToString(numbers));
            const double y = c.quantile(numbers.data(), true, false);
            numbers[0] = y;
            // Rounding may leave the sum a trace below p, hence the small allowance.
            EXPECT_GE(c.cumulative(numbers.data(), true, false), p * (1 - 1e-13));
            numbers[0] = y - 1;
            // One less must fall short of p, or the quantile was not the first. For a Poisson mean
            // of 0.2 and p = 0.9 it is 1, since 0 reaches only 0.819. At a quantile of 0 this asks
            // for -1, where the probability is 0.
            EXPECT_LT(c.cumulative(numbers.data(), true, false), p);
        }
}
