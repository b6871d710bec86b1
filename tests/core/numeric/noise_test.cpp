/*
 * Checks that rounding errors disappear from numbers and sums while digits that mean something
 * remain. A number gives way to a shorter one only if that lies within the stated noise.
 */
#include "core/numeric/noise.h"

#include "support/comma_locale.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(Noise, IsTakenFromTheLastDigits)
{
    // 18.000000000000004 is 4e-15 from 18 and becomes 18. A third rounded to ten digits would move
    // by 3e-11, more than its noise of 1e-12, so it stays.
    const double cases[][4] = {// the number, the noise, most digits, what remains
                               {18.000000000000004, 1e-14, 15, 18},
                               {0.1 + 0.2, 1e-15, 15, 0.3},
                               {-5.99999999999999, 1e-13, 15, -6},
                               {2.5000000000000004, 1e-14, 15, 2.5},
                               {1e-17, 1e-15, 15, 0},
                               {1 / 3., 1e-12, 10, 1 / 3.},
                               {1.23456789012, 1e-12, 10, 1.23456789012},
                               {INFINITY, INFINITY, 15, INFINITY}};
    for (const bool comma : {false, true}) {
        // Lives until the end of this pass, so the second pass runs wholly with a decimal comma,
        // which must not change any result.
        std::optional<CommaLocale> locale;
        if (comma)
            locale.emplace();
        for (const auto &[x, noise, digits, wanted] : cases)
            EXPECT_EQ(without_noise(x, noise, int(digits)), wanted) << x;
    }
}

TEST(Noise, IsNotInSums)
{
    EXPECT_EQ(sum_without_noise(0.1, 0.2), 0.3);
    EXPECT_EQ(sum_without_noise(0.3, -0.1), 0.2);
    EXPECT_EQ(sum_without_noise(2 / 3., 0), 2 / 3.);
    // Times are fractions of a day, which have no short decimal form, so hours and parts of
    // seconds must be recognised too.
    EXPECT_EQ(sum_without_noise(10 / 24., -9 / 24.), 1 / 24.) << "an hour";
    EXPECT_EQ(sum_without_noise(45306 + 10 / 24., 13 / 24.), 45306 + 23 / 24.);
    EXPECT_EQ(sum_without_noise(36 / 24., 1 / 24.), 37 / 24.);
    EXPECT_EQ(sum_without_noise(0.7 + 0.25 / 86400, -0.7), 0.25 / 86400) << "a quarter of a second";
    EXPECT_EQ(sum_without_noise(46174 + 36001.5 / 86400, -(46174 + 36000.25 / 86400)), 1.25 / 86400);
    // Neighbouring doubles near 3000 are about 4.5e-13 apart, so so small a rest is only rounding.
    EXPECT_EQ(total_without_noise(5.684e-14, 3000), 0);
    EXPECT_EQ(sum_without_noise(2 / 7., 1 / 7.), 2 / 7. + 1 / 7.) << "a seventh has no better form";
}
