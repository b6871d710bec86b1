/*
 * Checks the order in which the library starts and ends its parts, and rounding that overlooks
 * tiny errors.
 */
#include "office/office.h"

#include "office/font.h"
#include "office/maths.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

static std::string steps;

// Themes are made of fonts.
static void step_with_font(const char *step)
{
    // Works only while the font registry is up, so themes must start after it and end before it.
    ov_font_unref(ov_font_new_by_index(0));
    steps += step;
}

TEST(Office, StartsAndEndsWithTheCharts)
{
    ov_chart_engine = {[] { steps += "services "; }, [] { steps += "classes "; }, [] { step_with_font("themes "); },
                       [] { step_with_font("-themes "); }, [] { steps += "-services"; }};
    libovessa_init();
    libovessa_shutdown();
    EXPECT_EQ(steps, "services classes themes -themes -services");
    // With no hooks set, starting and ending must still work, even a second time.
    ov_chart_engine = {};
    libovessa_init();
    libovessa_shutdown();
}

TEST(Office, RoundingForgivesTheLastBit)
{
    // This is the double just below 3; a plain floor would give 2.
    EXPECT_EQ(ov_fake_floor(2.9999999999999996), 3);
    EXPECT_EQ(ov_fake_floor(2.99), 2);
    EXPECT_EQ(ov_fake_ceil(3.0000000000000004), 3);
    EXPECT_EQ(ov_fake_ceil(3.01), 4);
    EXPECT_EQ(ov_fake_trunc(-2.9999999999999996), -3);
    EXPECT_EQ(ov_fake_trunc(-2.99), -2);
    EXPECT_EQ(ov_add_epsilon(ov_pinf), ov_pinf);
    EXPECT_EQ(ov_sub_epsilon(0), 0);
}
