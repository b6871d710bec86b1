/*
 * Checks random numbers in three ways: exact values for a given seed, agreement of large samples
 * with their distributions, and a return from every draw even with senseless parameters. The seed
 * comes from the environment and has to be set before the first draw. For that reason the exact
 * values are drawn in child processes, which report back through their exit code. The samples are
 * compared with cumulative functions, some from the distribution code and some written out here.
 */
#include "core/numeric/random.h"

#include "core/numeric/distribution.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

// Draws in a process of its own, where nothing has been drawn yet, and reports what differs.
[[noreturn]] static void draw_seeded(const char *seed, double (*draw)(), std::vector<double> wanted)
{
    g_setenv("QUADREL_PRNG_SEED", seed, true);
    // The number of mismatches becomes the exit code, so 0 means that the whole sequence agreed,
    // in its order.
    int wrong = 0;
    for (double number : wanted)
        wrong += std::fabs(draw() - number) > 1e-14;
    exit(wrong);
}

TEST(RandomNumbers, FollowTheSeed)
{
    // In this style the child starts the test program anew instead of continuing a copy of the
    // parent, so no state of the generator is carried over.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto succeeds = testing::ExitedWithCode(0);
    EXPECT_EXIT(draw_seeded("42", random_01,
                            {0.15273880738064916, 0.5016514166332158, 0.7619490209782448, 0.27240125379159075}),
                succeeds, "Using pseudo-random numbers");
    EXPECT_EXIT(draw_seeded("42", random_normal, {-1.20749548099601, 0.00574230050530146}), succeeds, "");
}

TEST(RandomNumbers, HaveTheirDistributions)
{
    // A fixed seed makes the samples the same in each run, so a passing test does not fail by
    // chance later. This seed is a text and not a number.
    g_setenv("QUADREL_PRNG_SEED", "a fixed text", true);
    // A draw within one percent of a listed quantile is given that point's probability, and all
    // others give -1, which leaves them out of the comparison.
    const auto landau = [](double x) { // known at four points, and a straight line between them
        const double points[][2] = {{-2.244733, 0.006}, {-1.092254, 0.1}, {1.355780, 0.5}, {59.10389, 0.982}};
        for (const auto &[quantile, probability] : points)
            if (std::fabs(x - quantile) < 0.01 * std::fabs(quantile))
                return probability;
        return -1.0;
    };
    // The density falls as exp(-|x/a|^b), so |x/a|^b follows a gamma distribution with shape 1/b.
    // That gives the probability of lying closer to 0 than x, and symmetry does the rest. For a =
    // 2, b = 1 and x = 2 it is 0.632, hence (1 + 0.632) / 2 = 0.816, and for x = -2 it is 0.184.
    const auto exppow = [](double x, double a, double b) {
        const double inside = pgamma(std::pow(std::fabs(x / a), b), 1 / b, 1, true, false);
        return (x < 0 ? 1 - inside : 1 + inside) / 2;
    };
    // Parameters do not always come in the same order on both sides: random_weibull takes the
    // scale first and pweibull the shape, and random_binomial takes the probability before the
    // count. The geometric draw counts the successful trial as well, while pgeom counts the
    // failures before it, hence x - 1. A stable distribution with exponent 2 is a normal one whose
    // deviation is the scale times the square root of 2.
    const struct {
        const char *name;
        std::function<double()> draw;
        std::function<double(double)> cumulative; // negative where it isn't known
    } cases[] = {
        {"uniform", random_01, [](double x) { return x; }},
        {"normal", random_normal, [](double x) { return pnorm(x, 0, 1, true, false); }},
        {"lognormal", [] { return random_lognormal(1, 0.5); }, [](double x) { return plnorm(x, 1, 0.5, true, false); }},
        {"normal tail, near", [] { return random_gaussian_tail(-1, 2); },
         [](double x) { return 1 - pnorm(x, 0, 2, false, false) / pnorm(-1, 0, 2, false, false); }},
        {"normal tail, far", [] { return random_gaussian_tail(6, 2); },
         [](double x) { return 1 - pnorm(x, 0, 2, false, false) / pnorm(6, 0, 2, false, false); }},
        {"exponential", [] { return random_exponential(3); }, [](double x) { return pexp(x, 3, true, false); }},
        {"gamma, small", [] { return random_gamma(0.3, 2); }, [](double x) { return pgamma(x, 0.3, 2, true, false); }},
        {"gamma, fraction", [] { return random_gamma(4.5, 2); },
         [](double x) { return pgamma(x, 4.5, 2, true, false); }},
        {"gamma, large", [] { return random_gamma(60, 1); }, [](double x) { return pgamma(x, 60, 1, true, false); }},
        {"chi-square", [] { return random_chisq(5); }, [](double x) { return pchisq(x, 5, true, false); }},
        {"Student's t, heavy", [] { return random_tdist(1.5); }, [](double x) { return pt(x, 1.5, true, false); }},
        {"Student's t", [] { return random_tdist(7); }, [](double x) { return pt(x, 7, true, false); }},
        {"F", [] { return random_fdist(4, 9); }, [](double x) { return pf(x, 4, 9, true, false); }},
        {"beta", [] { return random_beta(0.6, 3); }, [](double x) { return pbeta(x, 0.6, 3, true, false); }},
        {"beta at its ends", [] { return random_beta(2e-4, 6e-4); },
         [](double x) { return x > 1e-9 ? pbeta(x, 2e-4, 6e-4, true, false) : -1; }},
        {"Cauchy", [] { return random_cauchy(2); }, [](double x) { return pcauchy(x, 0, 2, true, false); }},
        {"Weibull", [] { return random_weibull(2, 3); }, [](double x) { return pweibull(x, 3, 2, true, false); }},
        {"Laplace", [] { return random_laplace(2); }, [&](double x) { return exppow(x, 2, 1); }},
        {"logistic", [] { return random_logistic(2); }, [](double x) { return 1 / (1 + std::exp(-x / 2)); }},
        {"Rayleigh", [] { return random_rayleigh(2); }, [](double x) { return -std::expm1(-x * x / 8); }},
        {"Rayleigh tail", [] { return random_rayleigh_tail(3, 2); },
         [](double x) { return -std::expm1((9 - x * x) / 8); }},
        {"Pareto", [] { return random_pareto(3, 2); }, [](double x) { return 1 - std::pow(2 / x, 3); }},
        {"Gumbel 1", [] { return random_gumbel1(2, 3); }, [](double x) { return std::exp(-3 * std::exp(-2 * x)); }},
        {"Gumbel 2", [] { return random_gumbel2(2, 3); }, [](double x) { return std::exp(-3 * std::pow(x, -2)); }},
        {"exponential power 0.7", [] { return random_exppow(2, 0.7); }, [&](double x) { return exppow(x, 2, 0.7); }},
        {"exponential power 1.5", [] { return random_exppow(2, 1.5); }, [&](double x) { return exppow(x, 2, 1.5); }},
        {"exponential power 2", [] { return random_exppow(2, 2); }, [&](double x) { return exppow(x, 2, 2); }},
        {"exponential power 6", [] { return random_exppow(2, 6); }, [&](double x) { return exppow(x, 2, 6); }},
        {"Landau", random_landau, landau},
        {"Landau, as a stable one", [] { return random_levy_skew(G_PI_2, 1, 1); }, landau},
        {"stable, Cauchy", [] { return random_levy(2, 1); }, [](double x) { return pcauchy(x, 0, 2, true, false); }},
        {"stable, normal", [] { return random_levy(1, 2); },
         [](double x) { return pnorm(x, 0, G_SQRT2, true, false); }},
        {"stable, one-sided", [] { return random_levy_skew(1, 0.5, 1); },
         [](double x) { return std::erfc(1 / std::sqrt(2 * x)); }},
        {"Bernoulli", [] { return random_bernoulli(0.3); }, [](double x) { return x < 1 ? 0.7 : 1; }},
        {"binomial", [] { return random_binomial(0.3, 20); }, [](double x) { return pbinom(x, 20, 0.3, true, false); }},
        {"negative binomial", [] { return random_negbinom(0.3, 4); },
         [](double x) { return pnbinom(x, 4, 0.3, true, false); }},
        {"geometric", [] { return random_geometric(0.3); }, [](double x) { return pgeom(x - 1, 0.3, true, false); }},
        {"Poisson", [] { return random_poisson(4); }, [](double x) { return ppois(x, 4, true, false); }},
        {"hypergeometric", [] { return random_hypergeometric(20, 30, 7); },
         [](double x) { return phyper(x, 20, 30, 7, true, false); }},
        {"hypergeometric, most", [] { return random_hypergeometric(20, 30, 41); },
         [](double x) { return phyper(x, 20, 30, 41, true, false); }},
        {"logarithmic", [] { return random_logarithmic(0.7); },
         [](double x) {
             // Adds up the probabilities of 1 to x. The logarithm of 0.3 is negative, so
             // subtracting each term makes the sum grow; the first term is 0.7 / 1.204 = 0.581.
             double sum = 0;
             for (int k = 1; k <= x; ++k)
                 sum -= std::pow(0.7, k) / k / std::log1p(-0.7);
             return sum;
         }},
    };
    const int count = 20000;
    for (const auto &c : cases) {
        std::vector<double> drawn(count);
        std::generate(drawn.begin(), drawn.end(), c.draw);
        // In sorted order, the share of draws that are no larger than drawn[i] follows from the
        // index alone.
        std::sort(drawn.begin(), drawn.end());
        double furthest = 0;
        for (int i = 0; i < count; ++i) {
            const double wanted = c.cumulative(drawn[i]);
            // Among equal draws only the last one has the full share behind it. If 14000 of the
            // 20000 Bernoulli draws are 0, only index 13999 is compared, with 14000 / 20000 = 0.7.
            // The test for the last index comes first, as it keeps drawn[i + 1] inside the vector.
            if (wanted >= 0 && (i + 1 == count || drawn[i + 1] > drawn[i]))
                furthest = std::max(furthest, std::fabs((i + 1.0) / count - wanted));
        }
        // The limit is 2 / 141.4, about 0.014, for the largest distance between the two curves. It
        // shrinks with the root of the sample size, so a larger count makes the test stricter.
        EXPECT_LT(furthest, 2 / std::sqrt(count)) << c.name; // one in two thousand lies further out by chance
    }
}

// The loops look at no result. What counts is that each call returns, since methods that repeat
// until a draw is accepted could go on forever with such parameters.
TEST(RandomNumbers, EndForEveryParameter)
{
    // The conversions give all elements the type double, which the list needs to have a single
    // type.
    for (double wrong : {0.0, -1.5, 1e300, double(INFINITY), double(NAN)}) {
        for (auto draw :
             {random_chisq, random_tdist, random_poisson, random_geometric, random_logarithmic, random_cauchy})
            draw(wrong);
        // Each senseless value is tried in both places, beside two ordinary ones and beside
        // itself.
        for (auto draw : {random_gamma, random_gaussian_tail, random_exppow, random_beta, random_fdist, random_levy})
            for (double other : {1.5, 3.0, wrong}) {
                draw(wrong, other);
                draw(other, wrong);
            }
    }
    // With 5 items of the first kind and none of the second, all 3 drawn are of the first.
    EXPECT_EQ(random_hypergeometric(5, 0, 3), 3);
    // A certain success comes at the first trial.
    EXPECT_EQ(random_geometric(1), 1);
}
