/*
 * Checks the geometry of cell ranges: cutting, joining, moving and transposing. Corners are
 * written as column, row from 0, and results are compared by their A1 names.
 */
#include "core/value/range.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

static std::string text(const std::vector<Range> &ranges)
{
    std::string text;
    for (const Range &r : ranges)
        text += (text.empty() ? "" : " ") + std::string(range_name(&r));
    return text;
}

TEST(Range, SplitsAroundAnother)
{
    const Range a1d4 = {{0, 0}, {3, 3}}, b2c3 = {{1, 1}, {2, 2}};
    // The second range is cut around the first. The overlap comes first, then what lies below and
    // above it in its own columns, then the full-height rest to the right and left.
    EXPECT_EQ(text(range_split_ranges(b2c3, a1d4)), "B2:C3 B4:C4 B1:C1 D1:D4 A1:A4");
    EXPECT_EQ(text(range_split_ranges(a1d4, b2c3)), "B2:C3");
    EXPECT_EQ(text(range_split_ranges({{1, 0}, {1, 9}}, {{0, 2}, {3, 4}})), "B3:B5 C3:D5 A3:A5");
    EXPECT_EQ(text(range_fragment({{0, 0}, {1, 1}}, b2c3)), "B2 B3 C2:C3 B1 A1:A2");
}

TEST(Range, TouchesAlongAWholeEdge)
{
    const struct {
        Range a, b;
        const char *merged; // null: they don't
    } cases[] = {{{{0, 0}, {0, 1}}, {{0, 2}, {0, 4}}, "A1:A5"},
                 {{{2, 0}, {3, 0}}, {{0, 0}, {1, 0}}, "A1:D1"},
                 {{{0, 0}, {0, 1}}, {{1, 1}, {1, 2}}, nullptr},
                 {{{0, 0}, {1, 1}}, {{0, 3}, {1, 4}}, nullptr}};
    for (const auto &c : cases) {
        EXPECT_EQ(range_adjacent(&c.a, &c.b), bool(c.merged));
        const Range merged = range_merge(&c.a, &c.b);
        // The null test has to come first, since a std::string can't be made from null.
        EXPECT_TRUE(!c.merged || range_name(&merged) == std::string(c.merged));
    }
}

TEST(Range, TellsWhenItLeavesTheSheet)
{
    const auto moved = [](int cols, int rows) {
        Range r = {{0, 0}, {1, 1}};
        return range_translate(&r, cols, rows);
    };
    EXPECT_TRUE(moved(-1, 0));
    // The corner B2 lands on the last column and row, 1 + 254 = 255 and 1 + 65534 = 65535.
    EXPECT_FALSE(moved(254, 65534));
    EXPECT_TRUE(moved(255, 0));
    EXPECT_TRUE(moved(0, 65535));

    const CellPos a1 = {0, 0}, a301 = {0, 300};
    Range r = {{0, 0}, {2, 0}};
    EXPECT_FALSE(range_transpose(&r, &a1));
    EXPECT_STREQ(range_name(&r), "A1:A3");
    r = {{0, 300}, {2, 300}};
    EXPECT_FALSE(range_transpose(&r, &a301));
    r = {{0, 300}, {2, 300}};
    // Seen from A1, row 300 would become column 300, past the last one, 255.
    EXPECT_TRUE(range_transpose(&r, &a1));
}
