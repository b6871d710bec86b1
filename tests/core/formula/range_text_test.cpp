/*
 * These tests check how texts become ranges, how ranges are cut to what a sheet uses, and how
 * headings are told from data. Most are tables of small sheets written as text, with cells divided
 * by bars and rows by line breaks, each with the answer expected. The answers on headings rest on
 * the values and formats of neighbouring cells, so a change to one rule can turn a case that seems
 * to be about another.
 */
#include "core/formula/range_text.h"
#include "core/sheet/comment.h"
#include "core/sheet/sheet_update.h"
#include "core/style/style.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

TEST(RangeTexts, AreReadStrictlyOrNot)
{
    TestBook book;
    // Loose reading keeps what it understood before the first odd character, so "A1:B2x" gives
    // A1:B2; strict reading refuses the whole text. Dollar signs are accepted but don't show in
    // the name of the range.
    struct {
        const char *text;
        const char *loose, *strict; // "-": refused
    } const cases[] = {
        {"B2", "B2", "B2"}, {"$A$1:B2", "A1:B2", "A1:B2"}, {"A1x", "A1", "-"}, {"A1:B2x", "A1:B2", "-"},
        {"x", "-", "-"},
    };
    const auto name = [](const Value *v) {
        Range r;
        return v ? std::string(range_name(range_init_value(&r, v))) : "-";
    };
    for (const auto &c : cases) {
        EXPECT_EQ(name(OwnedValue(range_parse(book.sheet(), c.text, false)).get()), c.loose) << c.text;
        EXPECT_EQ(name(OwnedValue(range_parse(book.sheet(), c.text, true)).get()), c.strict) << c.text;
        Range r;
        // parse_range() needs no sheet and is as strict as the strict reading above.
        EXPECT_EQ(parse_range(c.text, &r) ? range_name(&r) : "-", std::string(c.strict)) << c.text;
    }
}

TEST(RangeTexts, MayNameSeveralRanges)
{
    TestBook book("[One]\n[Two]");
    const auto ranges = global_range_list_parse(book.sheet("One"), "Two!A1,B2:C3");
    ASSERT_EQ(ranges.size(), 2u);
    EXPECT_EQ(ranges[0]->v_range.a.sheet, book.sheet("Two"));
    // A range without a sheet gets the one passed in, not that of the range before it.
    EXPECT_EQ(ranges[1]->v_range.a.sheet, book.sheet("One"));
    // One part that is no range empties the whole list; the good A1 isn't returned alone.
    EXPECT_TRUE(global_range_list_parse(book.sheet("One"), "A1,2").empty());
    EXPECT_EQ(global_range_parse(book.sheet("One"), "2"), nullptr);
    EXPECT_EQ(global_range_parse(book.sheet("One"), "nosuch"), nullptr);
    // Names a workbook that isn't open, so there is no sheet the range could point to.
    const char *closed = "[file:///tmp/prices.quadrel]Sheet1!A1:A5";
    EXPECT_EQ(global_range_parse(book.sheet("One"), closed), nullptr);
    EXPECT_TRUE(global_range_list_parse(book.sheet("One"), closed).empty());

    const auto inside = [&](const char *a, const char *b) {
        // The owners are temporaries that live until the call has returned, so both values are
        // valid during it and freed after.
        return global_range_contained(book.sheet("One"), OwnedValue(global_range_parse(book.sheet("One"), a)).get(),
                                      OwnedValue(global_range_parse(book.sheet("One"), b)).get());
    };
    EXPECT_TRUE(inside("B2", "A1:B2"));
    EXPECT_TRUE(inside("Two!A1:B2", "Two!A1:C3"));
    // The cells would lie inside, but the sheets differ: Two against One.
    EXPECT_FALSE(inside("Two!A1", "A1:B2"));
    EXPECT_FALSE(inside("A1:C1", "A1:B2"));
}

TEST(RangeTexts, KnowWhatIsUsed)
{
    // Fills A1:B2 and C5, so the used area is A1:C5, with two empty rows in between.
    TestBook book("name | 1\n"
                  "a | 2\n"
                  "\n"
                  "\n"
                  " | | 5");
    Sheet *sheet = book.sheet();
    const auto range = [](const char *text) {
        Range r;
        EXPECT_TRUE(parse_range(text, &r));
        return r;
    };
    Range r = range("B1:B2");
    // The first flag asks for a heading row if true and for a heading column if false.
    EXPECT_FALSE(range_has_header(sheet, &r, true, true)); // numbers alike
    r = range("A1:B1");
    EXPECT_TRUE(range_has_header(sheet, &r, false, true));
    EXPECT_FALSE(range_has_header(sheet, &r, true, true)); // one row has no header

    r = range("A1:IV10");
    // Cuts empty columns only: C is the last one used, and the 10 rows stay although the last 5
    // are empty. True means that nothing is left, as for D1:IV10 below.
    EXPECT_FALSE(range_trim(sheet, &r, true));
    EXPECT_STREQ(range_name(&r), "A1:C10");
    r = range("D1:IV10");
    EXPECT_TRUE(range_trim(sheet, &r, true));

    // This is G20, outside the used area in both directions; were the comment counted, the ranges
    // below would be clipped less.
    const CellPos beside = {6, 19}; // what floats there, such as charts, isn't meant
    cell_set_comment(sheet, &beside, "Ann", "A note");
    // Only a range that spans nearly the whole sheet is cut. Up to IT, column 254 of 256, it is
    // left alone; from IU on its columns end at C. Full height is cut to row 5, and the columns
    // then stay.
    for (const auto &[given, clipped] : {std::pair{"A1:IT5", "A1:IT5"}, {"A1:IU5", "A1:C5"}, {"A1:B65536", "A1:B5"}}) {
        r = range(given);
        range_clip_to_finite(&r, sheet);
        EXPECT_STREQ(range_name(&r), clipped);
    }
    // F is empty, but the range begins within the used rows 1 to 5; the next one begins below
    // them, and the answers differ.
    r = range("F1:F65536");
    EXPECT_TRUE(range_clip_to_finite(&r, sheet));
    r = range("A9:B65536");
    EXPECT_FALSE(range_clip_to_finite(&r, sheet)); // below all that is used
}

// People mark rows, too.
TEST(Headings, LookUnlikeAllThatStandsBelow)
{
    // A filled row counts like a bold one. The mark has to be on the first row, so a bold second
    // row makes no heading, and the last case shows that a mark alone doesn't always suffice.
    const struct {
        const char *cells;
        int row;
        bool is_bold, has_heading;
    } cases[] = {
        {"Name\nZoe\nAnn", 0, true, true},
        {"Name\nZoe\nAnn", 0, false, true},
        {"pear\nfig\napple", 1, true, false},
        {"pear | 1\nfig | 2\napple | 3", 0, false, false},
    };
    for (const auto &c : cases) {
        const TestBook book(c.cells);
        QdlStyle *style = mstyle_new();
        if (c.is_bold) {
            mstyle_set_font_bold(style, true);
        } else {
            mstyle_set_pattern(style, 1);
            mstyle_set_color(style, MSTYLE_COLOR_BACK, style_color_new_i8(255, 255, 0));
        }
        // The style covers one row in both columns, while the question is about all three rows.
        const Range row = {{0, c.row}, {1, c.row}}, all = {{0, 0}, {1, 2}};
        sheet_apply_style(book.sheet(), &row, style);
        EXPECT_EQ(range_has_header(book.sheet(), &all, true, false), c.has_heading) << c.cells << c.row << c.is_bold;
    }
}

TEST(Headings, AreTextsAboveNumbers)
{
    // Expects the number of heading lines. A second line counts if it continues the first, as
    // units do in "s | V" below "Time | Voltage". An empty line below the heading isn't counted,
    // and a text such as "12a" or "n/a" among numbers doesn't make the lines above it a heading.
    for (const auto &[cells, lines] : {std::pair{"Smith | 12\nJones | 12a\nBrown | 14", 0},
                                       {"Smith | 12a\nJones | 12b\nBrown | 14", 0},
                                       {"12 | 8\nn/a | 9\n14 | 7", 0},
                                       {"12\n=1/0\n14", 0},
                                       {"12 | 3\n | \n14 | 4", 0},
                                       {"Temperature\n\n14", 1},
                                       {"Temperature\n=1/0\n14", 1},
                                       {"Time | Voltage\ns | V\n0 | 3", 2},
                                       {"Sample | Time\n | s\nA1 | \nA2 | 3", 2},
                                       {" | Mon |  | Tue\nNo. | Cod | Ling | Cod\n1 | 3 | 1 | 2\n2 | 4 | 0 | 1", 2},
                                       {" | Rent\nMay | 450\n6 | 450", 1},
                                       {"Time | Voltage\nn/a | 4\n0 | 3", 1},
                                       {"XL\nL\n42\n40", 0}}) {
        const TestBook book(cells);
        // Asks about all that is used, so the lines are counted from the top of the data.
        const Range r = sheet_get_extent(book.sheet(), false);
        EXPECT_EQ(range_heading_lines(book.sheet(), r, true), lines) << cells;
    }
}

TEST(Headings, MayBeYearsAndDates)
{
    // Years and dates are numbers, so they count as headings only if they differ from what is
    // below: 2022 and 2023 above 12 and 14 do if a column of texts stands beside them, but 1986
    // and 1991 above 1990 and 1992 don't.
    const struct {
        const char *cells, *selected;
        // Times have to go on from left to right: 08:00, 09:00 is a heading, 0:50, 0:40 is not.
        // Midnight may be passed, as in 23:00, 0:00. Times of day above shorter times such as 0:40
        // and 0:35 are a heading, too.
        bool top, left;
    } cases[] = {
        {"Region | 2022 | 2023\nNorth | 12 | 14", "A1:C2", true, true},
        {" | 2022 | 2023\nNorth | 12 | 14", "A1:C2", true, true},
        {" | 2022\nNorth | 12", "A1:B2", true, true},
        {"Year | North | South\n2022 | 12 | 9\n2023 | 14 | 11", "A1:C3", true, true},
        {"Shop | 2024-01-01\nNorth | 12", "A1:B2", true, true},
        {"Apples | 2000\nPears | 1500", "A1:B2", false, true},
        {"Ann | 1986 | 1991\nBob | 1990 | 1992", "A1:C2", false, true},
        {"Ann | 2010 | 1850\nBob | 12 | 9", "A1:C2", false, true},
        {"2022 | 2023\n12 | 14", "A1:B2", false, false},
        {"Call | 2024-05-05\nWrite", "A1:B2", false, true},
        {"2024-01-01 | 2024-02-01 | 10%\n12 | 14 | 3", "A1:C2", true, false},
        {"2024-01-01 | 12\n2024-02-01 | 14", "A1:B2", false, true},
        {"Party | 2021\nRed | 25.7%\nBlack | 24.1%", "A1:B3", true, true},
        {"Rent | 2021\nMay | $500", "A1:B2", true, true},
        {"2021\n2024-02-01", "A1:A2", true, false},
        {"Ann | 08:00 | 09:00\nBob | 3 | 4", "A1:C2", true, true},
        {"Ann | 0:50 | 0:40\nBob | 3 | 4", "A1:C2", false, true},
        {"Ann | 23:00 | 24:00\nBob | 3 | 4", "A1:C2", true, true},
        {"Ann | 23:00 | 0:00\nBob | 3 | 4", "A1:C2", true, true},
        {"Ann | 7:30 | 8:00\nBob | 8:00 | 7:15", "A1:C2", false, true},
        {"Name | 8:00 | 9:00 | 10:00\nBob | 0:40 | 0:35 | 0:50", "A1:D2", true, true},
        {" | 8:00 | 9:00\nBob | 0:40 | 0:35", "A1:C2", true, true},
        {"Name | Fee\nTom | -\nAnn | 20", "A1:B3", true, true},
        {"Tom | -\nAnn | 20\nBob | 15", "A1:B3", false, true},
    };
    for (const auto &c : cases) {
        TestBook book(c.cells);
        Range r;
        ASSERT_TRUE(parse_range(c.selected, &r));
        // The same range is asked twice, for its first row and its first column; the two answers
        // are independent, and both may be true.
        EXPECT_EQ(range_has_header(book.sheet(), &r, true, true), c.top) << c.cells;
        EXPECT_EQ(range_has_header(book.sheet(), &r, false, true), c.left) << c.cells;
    }
}
