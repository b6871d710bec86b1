// Comparing with reference values from arithmetic of 30 digits and more.

#pragma once

#include <gtest/gtest.h>

#include <cmath>

// Two numbers agree to 13 significant digits. Zero agrees with zero alone.
inline testing::AssertionResult digits_agree(const char *, const char *, double actual, double expected)
{
    if (actual == expected || std::fabs(actual - expected) <= 1e-13 * std::fabs(expected))
        return testing::AssertionSuccess();
    char text[100];
    std::snprintf(text, sizeof text, "is %.17g, should be %.17g", actual, expected);
    return testing::AssertionFailure() << text;
}

#define EXPECT_DIGITS(actual, expected) EXPECT_PRED_FORMAT2(digits_agree, actual, expected)
