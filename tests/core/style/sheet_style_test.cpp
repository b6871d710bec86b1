#include "support/test_book.h"

#include <gtest/gtest.h>

#include <random>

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
    const auto edge = [&](int size) {
        const int step = 1 << random() % 13; // near the edges of what the storage may keep together
        return std::clamp(int(random() % size) / step * step - int(random() % 2), 0, size - 1);
    };
    const auto span = [&](int size) {
        if (random() % 3 == 0)
            return std::pair(0, size - 1);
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
        EXPECT_EQ(pieces(sheet), 1) << range_name(&r);
    }
}
