/*
 * Compares special functions with values computed to more digits than a double has, and checks
 * helpers for rounding, counting, fractions and matrix products on small cases with exact answers.
 * The tests share no state, and each calls the functions directly with literal arguments. The
 * accuracy asked for is relative in the first table, while counts and fractions have to match
 * exactly.
 */
#include "core/numeric/special.h"

#include <gtest/gtest.h>

#include <climits>
#include <cmath>

TEST(SpecialFunctions, AgreeWithExactArithmetic)
{
    const struct {
        // The functions run while the table is built, so the loop merely compares, and a failure
        // is named by its index in the table.
        double value, wanted; // the latter by arithmetic with 50 digits
    } cases[] = {
        {log1pmx(-0.9), -1.402585092994046},
        {log1pmx(-1e-5), -5.0000333335833364e-11},
        {log1pmx(0.009), -4.025862852809555e-05},
        {log1pmx(0.3), -0.03763573553250894},
        {log1pmx(5), -3.208240530771945},
        {lgamma1p(-0.4), 0.39823385806923495},
        {lgamma1p(1e-12), -5.772156649007103e-13},
        {lgamma1p(0.3), -0.10817480950786047},
        {lgamma1p(7.5), 9.549267257300997},
        {logfbit(-0.999), 2.542270467967094},
        {logfbit(-0.5), 0.15342640972002736},
        {logfbit(0), 0.08106146679532726},
        {logfbit(2.3), 0.025177132967245105},
        {logfbit(6.25), 0.011487002684428697},
        {logfbit(1e6), 8.333325000008055e-08},
        {swap_log_tail(-1e-20), -46.051701859880914},
        {swap_log_tail(-3), -0.05106918094270159},
        {beta(0.5, 0.25), 5.244115108584239},
        {beta(3, 1e6), 1.999994000014e-18},
        {beta(40, 50), 7.516171211855382e-28},
        {beta(-0.5, 1), -2.0},
        {beta(-1.5, -2.25), -15.3761330124401},
        {pow1p(1e-10, 1e10), 2.718281828323131},
        {pow1pm1(1e-10, 3), 3.0000000003000003e-10},
        {bessel_i(0.001, 0, 1), 1.0000002500000156},
        {bessel_k(0.001, 0, 1), 7.023688800562382},
        {bessel_i(2, 0.5, 1), 2.046236863089055},
        {bessel_k(2, 0.5, 1), 0.11993777196806145},
        {bessel_i(30, 7.25, 1), 322105505104.9886},
        {bessel_k(30, 7.25, 1), 5.0299551014640864e-14},
        {bessel_i(0.5, 20, 1), 3.7494538480790194e-31},
        {bessel_k(0.5, 20, 1), 6.665549874417156e+28},
        {bessel_i(700, 3, 1), 1.5197848119270448e+302},
        {bessel_k(700, 3, 1), 4.699871529146931e-306},
        {bessel_i(0.001, -2, 1), 1.25000010416667e-07},
        {bessel_k(0.001, -2, 1), 1999999.5000009716},
        {bessel_i(3, -7.5, 1), -20.334767555573745},
        {bessel_k(3, -7.5, 1), 31.944819211158766},
        {bessel_i(1e6, 2.5, 2), 0.0003989410835757883},
        {bessel_k(1e6, 2.5, 2), 0.0012533178972616722},
        {fact(100), 9.332621544394415e+157},
        {permut(60, 12), 6.70295125717177e+20},
    };
    // The tolerance goes with the size of the wanted value, because these range from about 1e-306
    // to 1e302 and no fixed one would suit both ends. A NaN fails, too, as its comparison is
    // false.
    for (const auto &c : cases)
        EXPECT_LE(std::fabs(c.value - c.wanted), 1e-13 * std::fabs(c.wanted))
            << "case " << &c - cases << ": " << c.value << " instead of " << c.wanted;

    int sign;
    // lbeta3 gives the logarithm of the magnitude and hands the sign over separately: beta(-0.5,
    // 1) is -2, so the sign is -1. At -1 the gamma function has a pole and there is no value to
    // return.
    EXPECT_TRUE(std::isfinite(lbeta3(-0.5, 1, &sign)));
    EXPECT_EQ(sign, -1);
    EXPECT_TRUE(std::isnan(lbeta3(-1, 2, &sign)));
}

TEST(SpecialFunctions, RoundingForgivesTheLastBit)
{
    // The doubles next to 3 on either side, which is where a computation that should give 3 may
    // end up.
    const double below_3 = std::nextafter(3, 0), above_3 = std::nextafter(3, 4);
    EXPECT_EQ(quadrel_fake_floor(below_3), 3);
    EXPECT_EQ(quadrel_fake_ceil(above_3), 3);
    EXPECT_EQ(quadrel_fake_trunc(-below_3), -3);
    EXPECT_EQ(quadrel_fake_trunc(-2.5), -2);
    // Halves go away from zero, whereas quadrel_fake_trunc above takes the same -2.5 to -2.
    EXPECT_EQ(quadrel_fake_round(-2.5), -3);
    EXPECT_EQ(quadrel_fake_round(2.4), 2);
    // The plain truncation forgives nothing: the same number that quadrel_fake_floor takes for 3
    // becomes 2.
    EXPECT_EQ(qdl_trunc(below_3), 2);
    EXPECT_EQ(quadrel_add_epsilon(0), 0);
    EXPECT_EQ(quadrel_add_epsilon(qdl_ninf), qdl_ninf);
}

TEST(SpecialFunctions, CountExactly)
{
    // 20! has 18 factors of two, so a double holds it exactly. 170! is the last factorial within
    // the range of a double, so 171 has to give infinity.
    EXPECT_EQ(fact(20), 2432902008176640000);
    EXPECT_EQ(fact(171), qdl_pinf);
    EXPECT_TRUE(std::isnan(fact(-1)));
    EXPECT_EQ(combin(50, 25), 126410606437752);
    // Still below 2^53, about 9.007e15, so the result can be asked for to the last unit.
    EXPECT_EQ(combin(55, 26), 3560597348629860);
    // Choosing all but one is the same as choosing one; counting up to k itself would take two
    // billion steps.
    EXPECT_EQ(combin(INT_MAX, INT_MAX - 1), INT_MAX);
    EXPECT_EQ(permut(7, 3), 210);
    EXPECT_EQ(gcd(12, 18), 6);
    EXPECT_EQ(gcd(7, 0), 7);
    EXPECT_EQ(gpow2(-3), 0.125);
    EXPECT_EQ(gpow10(-20), 1e-20);
    EXPECT_EQ(gpow10(21), 1e21);
    EXPECT_EQ(gpow10(2000), qdl_pinf);
}

TEST(SpecialFunctions, FindFractions)
{
    const struct {
        double value;
        // The limit is for the denominator: 3.14159265358979 with up to 999 gives 355/113. A value
        // too large for an int ends at INT_MAX over 1, and one too small for the limit becomes
        // 0/1.
        int limit, num, denom;
    } cases[] = {
        {0.333333, 100, 1, 3}, {-0.75, 9, -3, 4},       {3.14159265358979, 999, 355, 113}, {1e-12, 99, 0, 1},
        {0.9999, 99, 1, 1},    {1e300, 99, INT_MAX, 1}, {0.1, 999999999, 1, 10},
    };
    for (const auto &c : cases) {
        int num, denom;
        continued_fraction(c.value, c.limit, &num, &denom);
        // Joined as text so that a failure shows both fractions whole.
        EXPECT_EQ(std::to_string(num) + "/" + std::to_string(denom),
                  std::to_string(c.num) + "/" + std::to_string(c.denom));
    }
    int num, denom;
    stern_brocot(0.5f, 10, &num, &denom);
    // Packs the fraction into one number, 1/2 as 1 * 100 + 2 = 102.
    EXPECT_EQ(num * 100 + denom, 102);
    stern_brocot(0.29f, 10, &num, &denom); // 2/7 is nearer than 3/10
    EXPECT_EQ(num * 100 + denom, 207);
}

TEST(SpecialFunctions, MultiplyMatricesByColumns)
{
    const double a[] = {1, 2, 3, 4, 5, 6}; // two rows, three columns
    const double b[] = {1, 0, 2};
    double c[2];
    // The sizes are the columns of a, its rows and the columns of b. By columns a is (1, 2), (3,
    // 4), (5, 6), so the result is 1 * 1 + 3 * 0 + 5 * 2 = 11 and 2 * 1 + 4 * 0 + 6 * 2 = 14.
    mmult(a, b, 3, 2, 1, c);
    EXPECT_EQ(c[0], 11);
    EXPECT_EQ(c[1], 14);
}
