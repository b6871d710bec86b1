/*
 * Checks the statistics over ranges of numbers against results known beforehand, to the digits
 * that EXPECT_DIGITS asks for or bit for bit. The functions over one range share a signature
 * (numbers, count, place for the result) and return 0 when there is a result, so two tables can
 * hold them as Statistic pointers and run them in a loop. Functions that take a place in order, a
 * second range or texts have a different signature and are called one by one in the tests after
 * that.
 */
#include "core/numeric/range_stat.h"

#include "support/digits.h"

#include <gtest/gtest.h>

#include <vector>

using Numbers = std::vector<double>;
using Statistic = int (*)(const double *, int, double *);

// The sum 43 and the sum of squares 205 of these ten give the spread by hand: devsq is 205 - 43 *
// 43 / 10 = 20.1, var_pop is 20.1 / 10 and var_est is 20.1 / 9.
static const Numbers small = {3, 4, 5, 2, 3, 4, 5, 6, 4, 7};
// Their spread is a millionth of their size: a plain sum of squares would lose every digit of it.
static const Numbers dense = {1000000.1, 1000000.2, 1000000.4, 1000000.8, 1000001.6, 1000003.2, 1000000.3};

TEST(RangeStatistics, AreExact)
{
    struct {
        const char *name;
        Statistic statistic;
        // What is expected for small and for dense. The loop has locals of the same names for what
        // was computed.
        double of_small, of_close;
    } const cases[] = {
        {"sum", range_sum, 43, 7000006.6},
        {"sumsq", range_sumsq, 205, 7000013200013.74},
        {"hypot", range_hypot, 14.317821063276353, 2645753.805631533},
        {"product", range_product, 1209600, 1.00000660001491e+42},
        {"average", range_average, 4.3, 1000000.9428571429},
        {"harmonic_mean", range_harmonic_mean, 3.8077969174977335, 1000000.942856069},
        {"geometric_mean", range_geometric_mean, 4.057552780441772, 1000000.9428566059},
        {"avedev", range_avedev, 1.16, 0.83265306120643354},
        {"devsq", range_devsq, 20.1, 7.5171428569120222},
        {"var_pop", range_var_pop, 2.01, 1.0738775509874317},
        {"var_est", range_var_est, 2.2333333333333333, 1.2528571428186704},
        {"stddev_pop", range_stddev_pop, 1.4177446878757825, 1.0362806333167825},
        {"stddev_est", range_stddev_est, 1.4944341180973263, 1.1193110125513241},
        {"skew_pop", range_skew_pop, 0.30319333935414373, 1.3281299645158108},
        {"skew_est", range_skew_est, 0.35954307140679714, 1.7214531827625205},
        {"kurtosis_m3_pop", range_kurtosis_m3_pop, -0.63132100690576966, 0.37066235526004704},
        {"kurtosis_m3_est", range_kurtosis_m3_est, -0.15179963720841422, 2.6895896526241129},
        {"median", range_median_inter, 4, 1000000.4},
        {"min", range_min, 2, 1000000.1},
        {"max", range_max, 7, 1000003.2},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        double of_small, of_close;
        // A call that fails may leave the local unset, so the test ends here instead of comparing
        // it.
        ASSERT_EQ(c.statistic(small.data(), int(small.size()), &of_small), 0);
        ASSERT_EQ(c.statistic(dense.data(), int(dense.size()), &of_close), 0);
        EXPECT_DIGITS(of_small, c.of_small);
        EXPECT_DIGITS(of_close, c.of_close);
    }
}

TEST(RangeStatistics, SayWhenThereIsNone)
{
    // Marks a case without a result. The local is preset to it, so a failing call has to leave the
    // place for the result untouched.
    const double none = -12345;
    // Overflow is a result and no failure: 1e300 * 1e300 gives HUGE_VAL with a return of 0. But
    // -1e300 * 1e300 * 1e-300 * 1e-300 has to be -1, though the product of the first two is
    // already infinite in a plain loop.
    struct {
        const char *what;
        Statistic statistic;
        // The multinomial of {2, 3} is 5! / (2! * 3!) = 10, and {1.9, 1} counts as {1, 1}, which
        // gives 2. In {1, 2, 2, 1} both numbers come twice, and the mode is 2 because its second
        // one comes first.
        Numbers numbers;
        double result;
    } const cases[] = {
        {"squares of nothing", range_devsq, {}, 0},
        {"variance of nothing", range_var_pop, {}, none},
        {"estimate from one", range_var_est, {5}, none},
        {"average of nothing", range_average, {}, none},
        {"skewness of equal numbers", range_skew_est, {0.1, 0.1, 0.1, 0.1, 0.1, 0.1, 0.1}, none},
        {"skewness estimated from two", range_skew_est, {1, 2}, none},
        {"skewness of even steps",
         range_skew_est,
         {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20},
         0},
        {"skewness of balanced decimals", range_skew_est, {4.84, 5.03, 5.12, 5.31}, 0},
        {"kurtosis estimated from three", range_kurtosis_m3_est, {1, 2, 4}, none},
        {"product of nothing", range_product, {}, 1},
        {"product with a zero", range_product, {2, 0, 1e308, 1e308}, 0},
        {"product that leaves the range and comes back", range_product, {-1e300, 1e300, 1e-300, 1e-300}, -1},
        {"product beyond the range", range_product, {1e300, 1e300}, HUGE_VAL},
        {"geometric mean of large numbers", range_geometric_mean, {1e200, 1e200}, 1e200},
        {"geometric mean of small numbers", range_geometric_mean, {1e-320, 1e-320, 1e-320}, 1e-320},
        {"geometric mean of many numbers", range_geometric_mean, Numbers(3000, 1.9), 1.9},
        {"exact root", range_geometric_mean, {4, 4, 4}, 4},
        {"geometric mean with a zero", range_geometric_mean, {1, 0}, none},
        {"geometric mean of two negatives", range_geometric_mean, {-2, -2}, none},
        {"harmonic mean with a zero", range_harmonic_mean, {1, 0}, none},
        {"multinomial", range_multinomial, {2, 3}, 10},
        {"multinomial of whole parts", range_multinomial, {1.9, 1}, 2},
        {"multinomial of large numbers", range_multinomial, {500, 400, 3}, 1.0571127218973087e+275},
        {"multinomial with a negative", range_multinomial, {3, -1}, none},
        {"mode that was first to come twice", range_mode, {1, 2, 2, 1}, 2},
        {"mode of different numbers", range_mode, {1, 2, 3}, none},
        {"mode that was behind at first", range_mode, {3, 1, 1, 3, 3}, 3},
        {"largest magnitude", range_maxabs, {3, -5, 4}, 5},
        {"smallest magnitude", range_minabs, {3, -2, 4}, 2},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        double result = none;
        const int failed = c.statistic(c.numbers.data(), int(c.numbers.size()), &result);
        // The comparison is between an int and a bool, so a failure has to be exactly 1, not just
        // any nonzero number.
        EXPECT_EQ(failed, c.result == none);
        EXPECT_DIGITS(result, c.result);
    }
}

// A fractile f lies at place f * (n - 1) of the sorted numbers, counted from 0, and between two
// numbers it is interpolated: 0.25 * 2 = 0.5 is halfway from 1 to 2, so 1.5. For range_min_k, k
// counts from 0, too.
TEST(RangeStatistics, FindNumbersByTheirPlaceInOrder)
{
    const Numbers numbers = {3, 1, 2};
    double result;
    EXPECT_EQ(range_fractile_inter(numbers.data(), 3, &result, 0.25), 0);
    EXPECT_EQ(result, 1.5);
    EXPECT_EQ(range_fractile_inter(numbers.data(), 3, &result, 1), 0);
    EXPECT_EQ(result, 3);
    EXPECT_EQ(range_fractile_inter(numbers.data(), 3, &result, 1.01), 1);
    // Comparisons with NaN are false, so a check written as "below 0 or above 1" would let it
    // through.
    EXPECT_EQ(range_fractile_inter(numbers.data(), 3, &result, NAN), 1);
    for (int k = 0; k < 3; k++) {
        EXPECT_EQ(range_min_k(numbers.data(), 3, &result, k), 0);
        EXPECT_EQ(result, k + 1);
    }
    EXPECT_EQ(range_min_k(numbers.data(), 3, &result, 3), 1);
    EXPECT_EQ(range_min_k(numbers.data(), 3, &result, -1), 1);

    // Those that sort and those that only look for the place agree.
    Numbers many;
    // 37 and 23 have no common factor, so the remainders run through 0 to 22 in a mixed order, and
    // each comes two or three times among the 50. Equal numbers are where sorting and selecting
    // could disagree.
    for (int i = 0; i < 50; ++i)
        many.push_back(i * 37 % 23);
    for (int k = 0; k < 50; ++k) {
        Numbers sorted = many;
        double other;
        // Both return codes in one check: each is 0 on success.
        EXPECT_EQ(range_min_k(many.data(), 50, &result, k) + range_min_k_nonconst(sorted.data(), 50, &other, k), 0);
        EXPECT_EQ(result, other) << k;
        // The call before may have reordered its copy, so the next one gets a new one.
        sorted = many;
        // The place is k / 49.5 * 49, which is whole only for k = 0, so the other rounds
        // interpolate. The last fraction is 49 / 49.5, still below 1.
        range_fractile_inter(many.data(), 50, &result, k / 49.5);
        range_fractile_inter_nonconst(sorted.data(), 50, &other, k / 49.5);
        EXPECT_EQ(result, other) << k;
    }
    // The functions that take const data left it in its first order.
    EXPECT_EQ(numbers, (Numbers{3, 1, 2}));
}

TEST(RangeStatistics, ComparePairs)
{
    // The means are 1004.5 and 2, and the products of the deviations add up to 37.925, so the
    // covariance is 37.925 / 5 = 7.585. The constant 0.1 has no spread and thus no correlation
    // with anything.
    const Numbers xs = {1000.5, 1001.25, 1003, 1007.75, 1010}, ys = {0.3, -1.1, 2.7, 2.2, 5.9}, same(5, 0.1);
    double covar, correl, rsq;
    EXPECT_EQ(range_covar(xs.data(), ys.data(), 5, &covar), 0);
    EXPECT_EQ(range_correl_pop(xs.data(), ys.data(), 5, &correl), 0);
    // The square of correl, 0.8552845741 squared: the divisors n or n - 1 cancel, so it doesn't
    // matter that one function is "pop" and the other "est".
    EXPECT_EQ(range_rsq_est(xs.data(), ys.data(), 5, &rsq), 0);
    EXPECT_DIGITS(covar, 7.5850000000000005);
    EXPECT_DIGITS(correl, 0.8552845741140259);
    EXPECT_DIGITS(rsq, 0.73151170271741066);

    // A range against itself has to give 1 to the last bit, hence EXPECT_EQ below.
    EXPECT_EQ(range_correl_est(ys.data(), ys.data(), 5, &correl), 0);
    EXPECT_EQ(correl, 1);
    EXPECT_EQ(range_correl_pop(xs.data(), same.data(), 5, &correl), 1);
    EXPECT_EQ(range_covar(xs.data(), ys.data(), 0, &covar), 1);
}

TEST(RangeStatistics, JoinTexts)
{
    const char *const texts[] = {"ab", "", "cé"};
    // The joined text belongs to the caller, who frees it with g_free. The empty text in the
    // middle adds nothing, not even a separator.
    char *all;
    EXPECT_EQ(range_concatenate(texts, 3, &all), 0);
    EXPECT_STREQ(all, "abcé");
    g_free(all);
}
