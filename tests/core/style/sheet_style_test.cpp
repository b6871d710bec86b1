/*
 * Checks how a sheet stores the styles of its cells: what each cell shows after many overlapping
 * changes, whether equal areas join again, how styles move with inserted columns, and how
 * automatic colors follow the sheet. The helpers build either a complete style from the sheet's
 * default or a partial one with nothing but an indentation, and the sheet takes them over. Results
 * are read back cell by cell, as a count of pieces or as a list of regions.
 */
#include "core/sheet/colrow_shift.h"
#include "core/style/sheet_style.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

#include <random>

// Starts from a copy of the sheet's default, so the result is a whole style that can replace
// whatever a range held. The callers pass it on without releasing it.
static QdlStyle *with_pattern(const Sheet *sheet, int pattern)
{
    const OwnedStyle standard(sheet_style_default(sheet));
    QdlStyle *style = mstyle_copy(standard.get());
    mstyle_set_pattern(style, pattern);
    return style;
}

static QdlStyle *indented(int indent)
{
    QdlStyle *pstyle = mstyle_new();
    mstyle_set_indent(pstyle, indent);
    return pstyle;
}

static int pieces(const Sheet *sheet)
{
    int count = 0;
    sheet_style_each_piece(sheet, nullptr, [&](const QdlStyle *, const Range &) { ++count; });
    return count;
}

// Every operation is remembered, and a cell must look as if they had been done to it alone.
TEST(SheetStyles, HoldWhatWasLastSetInEveryCell)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    struct Step {
        Range range;
        bool complete;
        int number;
    };
    std::vector<Step> steps;
    std::mt19937 random(1);
    // Rounds a random number down to a multiple of 1 to 4096 and may take off one more: with step
    // 64, 200 becomes 192 or 191. The clamp catches the -1 that 0 can yield.
    const auto edge = [&](int size) {
        const int step = 1 << random() % 13; // near the edges of what the storage may keep together
        return std::clamp(int(random() % size) / step * step - int(random() % 2), 0, size - 1);
    };
    const auto span = [&](int size) {
        if (random() % 3 == 0)
            return std::pair(0, size - 1);
        // The braces choose the form of std::minmax that returns values; two plain arguments would
        // give references to numbers that are gone after this line.
        return std::minmax({edge(size), edge(size)});
    };
    for (int i = 0; i < 400; ++i) {
        const auto [left, right] = span(SHEET_MAX_COLS);
        const auto [top, bottom] = span(SHEET_MAX_ROWS);
        const Step step = {{{left, top}, {right, bottom}}, random() % 2 == 0, int(random() % 5)};
        if (step.complete)
            sheet_style_set_range(sheet, &step.range, with_pattern(sheet, step.number));
        else
            sheet_style_apply_range(sheet, &step.range, indented(step.number));
        steps.push_back(step);
    }
    for (int i = 0; i < 20000; ++i) {
        const CellPos pos = {edge(SHEET_MAX_COLS), edge(SHEET_MAX_ROWS)};
        int pattern = 0, indent = 0;
        // Replays the steps in order, the later one winning: pattern 3, then indentation 2, then
        // pattern 1 gives 1 and 0, as a complete style also resets the indentation.
        for (const Step &step : steps)
            if (range_contains(&step.range, pos.col, pos.row)) {
                (step.complete ? pattern : indent) = step.number;
                if (step.complete)
                    indent = 0;
            }
        const QdlStyle *style = sheet_style_get(sheet, pos.col, pos.row);
        ASSERT_EQ(mstyle_get_pattern(style), pattern) << pos.col << " " << pos.row;
        ASSERT_EQ(mstyle_get_indent(style), indent) << pos.col << " " << pos.row;
    }

    // The list of regions says the same, and puts it back.
    const StyleList list = sheet_style_get_list(sheet, nullptr);
    const std::string before = snapshot(book.wb);
    sheet_style_set_range(sheet, &list[0].range, sheet_style_default(sheet));
    // The numbers of the steps end at 4, so 9 surely spoils the area and the list has something to
    // repair.
    sheet_style_apply_range(sheet, &steps[0].range, indented(9));
    const CellPos corner = {0, 0};
    sheet_style_set_list(sheet, &corner, false, list);
    EXPECT_EQ(snapshot(book.wb), before);
}

TEST(SheetStyles, UniformAreasBecomeOnePieceAgain)
{
    TestBook book;
    Sheet *sheet = book.sheet();
    const Range cell = {{2, 4}, {2, 4}}, column = {{1, 0}, {1, 65535}}, rows = {{0, 6}, {255, 8}},
                block = {{0, 0}, {2, 2}};
    for (const Range &r : {cell, column, rows, block}) {
        sheet_style_apply_range(sheet, &r, indented(3));
        EXPECT_GT(pieces(sheet), 1);
        sheet_style_apply_range(sheet, &r, indented(0));
        // With indentation 0 the area equals its surroundings again, and the pieces cut for it
        // must join until one covers the sheet.
        EXPECT_EQ(pieces(sheet), 1) << range_name(&r);
    }
}

TEST(SheetStyles, WhatComesInLooksLikeWhatStoodBefore)
{
    const Range columns_from_190 = {{190, 0}, {255, 65535}};
    const struct {
        int at, count;
        const char *patterns; // of columns D to J, when E has pattern 5 and A pattern 1
    } cases[] = {{5, 3, "0555500"}, {4, 1, "0050000"}, {0, 2, "0005000"}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.at);
        TestBook book;
        Sheet *sheet = book.sheet();
        const Range a = {{0, 0}, {0, 65535}}, e = {{4, 0}, {4, 65535}};
        sheet_style_set_range(sheet, &a, with_pattern(sheet, 1));
        sheet_style_set_range(sheet, &e, with_pattern(sheet, 5));
        // The span names the first and the last new column. For 5 and 3 these are F to H, which
        // take pattern 5 from E on their left.
        sheet_style_shift(sheet, {true, true, {{c.at, c.at + c.count - 1}}});
        std::string patterns;
        for (int col = 3; col < 10; ++col)
            patterns += std::to_string(mstyle_get_pattern(sheet_style_get(sheet, col, 100)));
        EXPECT_EQ(patterns, c.patterns);
        // Column A stays put unless the columns come in before it; then two of them push it to C.
        EXPECT_EQ(mstyle_get_pattern(sheet_style_get(sheet, c.at ? 0 : c.count, 0)), 1);
    }

    // Styles that are pushed off the sheet don't come back at its edge.
    TestBook book;
    Sheet *sheet = book.sheet();
    sheet_style_set_range(sheet, &columns_from_190, with_pattern(sheet, 3));
    // 66 new columns move column 190 to 256, one past the last, so nothing of pattern 3 may be
    // left.
    sheet_style_shift(sheet, {true, true, {{0, 65}}});
    EXPECT_EQ(pieces(sheet), 1);
}

TEST(SheetStyles, FollowTheSheetsAutomaticColor)
{
    TestBook book("[One]\n1\n[Two]\n2");
    const Range cells = {{0, 0}, {3, 3}};
    const auto styled = [&](Sheet *sheet) {
        QdlStyle *style = with_pattern(sheet, 2);
        mstyle_set_color(style, MSTYLE_COLOR_PATTERN, style_color_auto_pattern());
        mstyle_set_border(style, MSTYLE_BORDER_TOP,
                          style_border_fetch(STYLE_BORDER_THIN, style_color_auto_pattern(), STYLE_BORDER_HORIZONTAL));
        return style;
    };
    Sheet *one = book.sheet("One"), *two = book.sheet("Two");
    sheet_style_set_range(one, &cells, styled(one));
    sheet_style_set_pos(one, 9, 9, styled(one));
    EXPECT_EQ(sheet_style_get(one, 0, 0), sheet_style_get(one, 9, 9)); // one record for both

    const CellPos corner = {0, 0};
    sheet_style_set_list(two, &corner, false, sheet_style_get_list(one, &cells));
    // Changed after the styles have come in, so the new color must reach styles already stored,
    // but not those of the sheet from which they were taken.
    sheet_style_set_auto_pattern_color(two, style_color_new(0xffff, 0, 0));
    const auto colors = [&](Sheet *sheet) {
        const QdlStyle *style = sheet_style_get(sheet, 1, 1);
        return std::pair(mstyle_get_color(style, MSTYLE_COLOR_PATTERN)->color.red,
                         mstyle_get_border(style, MSTYLE_BORDER_TOP)->color->color.red);
    };
    EXPECT_EQ(colors(one), std::pair(uint16_t(0), uint16_t(0)));
    EXPECT_EQ(colors(two), std::pair(uint16_t(0xffff), uint16_t(0xffff)));
}
