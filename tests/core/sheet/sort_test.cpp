/*
 * Checks sorting from the choice of the table to the undoing of the result. Finding the table and
 * counting its heading rows are tested by themselves, as they only read the sheet. The sorting
 * tests fill a SortData, call sort_contents, and keep the permutation it returns. Passing that
 * permutation inverted to sort_position takes the sort back, and passing it as it was repeats the
 * sort. Several tests compare snapshots of the whole book, so that anything a round trip loses
 * shows up.
 */
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/sheet/cell.h"
#include "core/sheet/colrow.h"
#include "core/sheet/comment.h"
#include "core/sheet/merge.h"
#include "core/sheet/sort.h"
#include "core/style/border.h"
#include "core/style/hyperlink.h"
#include "core/style/sheet_style.h"
#include "support/comma_locale.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// Values are joined by single spaces, so an empty last row shows as a trailing space, as in "1 3
// #DIV/0! ".
static std::string column(const TestBook &book, int col, int rows)
{
    std::string text;
    for (int row = 0; row < rows; ++row)
        text += (row ? " " : "") + book.value(cell_coord_name(col, row));
    return text;
}

// The first flag sorts rows rather than columns, the second leaves formats where they are.
static SortData by(const TestBook &book, const Range &range, std::vector<SortClause> clauses)
{
    return {book.sheet(), range, std::move(clauses), true, true};
}

TEST(Sort, PutsEveryKindInItsPlace)
{
    // Ascending order runs from numbers through texts and truth values to errors. Descending turns
    // that round, yet the empty cell stays last both ways. In the last case 1/2/1900 is a date
    // with the value 2, while the older dates remain texts; they still sort by the day they name,
    // before it, and the plain word comes last.
    const struct {
        const char *cells;
        SortClause clause;
        const char *sorted;
    } cases[] = {
        {"3\n\n1\n=1/0", {0, false, false}, "1 3 #DIV/0! "},
        {"3\n\n1\n=1/0", {0, true, false}, "#DIV/0! 3 1 "},
        {"TRUE\nb\n10\nB\n9\na", {0, false, false}, "9 10 a b B TRUE"},
        {"TRUE\nB\n10\nb\n9\na", {0, true, false}, "TRUE B b a 10 9"},
        {"'1000\n'1600\n'0420", {0, false, false}, "0420 1000 1600"},
        {"5 May 1803\n4/1/1805\n1/2/1900\n3 Oct 1799\nbefore",
         {0, false, false},
         "3 Oct 1799 5 May 1803 4/1/1805 2 before"},
    };
    for (const auto &c : cases) {
        TestBook book(c.cells);
        // Counts line ends plus one, so that an empty line within the cells is a row too.
        const int rows = int(std::count(c.cells, c.cells + strlen(c.cells), '\n')) + 1;
        SortData data = by(book, {{0, 0}, {0, rows - 1}}, {c.clause});
        sort_contents(&data);
        EXPECT_EQ(column(book, 0, rows), c.sorted);
    }
}

TEST(Sort, KnowsTheHeadingOfAColumnByItsTable)
{
    const TestBook book(
        "Day | Site | Species\n1 | Mill | Teal\n2 | Brook | Coot\n3 | Brook | Gull\n\nMill | b\nBrook | a\n\n"
        "Guest | Comes\nBea | yes\nAda | no\n | =SUM(B10:B11)\n\nBea | yes\nAda | no\n | =SUM(B14:B15)\n\n"
        "Guest | Comes |  | =SUM(A19:A20)\nBea | yes\nAda | no");
    // In the first table only the days are numbers, yet its text columns have a heading when
    // chosen alone, since the rest of the table is looked at too. In the tables of guests a sum
    // decides: B10:B11 starts below "Comes" in row 9, so row 9 is a heading, while B14:B15 takes
    // in row 14, the first of its table, which is therefore a record.
    const struct {
        const char *what;
        Range range;
        int headings;
    } cases[] = {
        {"the table", {{0, 0}, {2, 3}}, 1},           {"one of its columns", {{1, 0}, {1, 3}}, 1},
        {"two of them", {{1, 0}, {2, 3}}, 1},         {"some of its rows", {{1, 1}, {1, 3}}, 0},
        {"a table of texts", {{0, 5}, {0, 6}}, 0},    {"counted from its second row on", {{0, 8}, {1, 11}}, 1},
        {"its names alone", {{0, 8}, {0, 10}}, 1},    {"counted from its first row on", {{0, 13}, {1, 15}}, 0},
        {"counted beside it", {{0, 17}, {1, 19}}, 1},
    };
    for (const auto &[what, range, headings] : cases)
        EXPECT_EQ(sort_heading_rows(book.sheet(), range), headings) << what;
}

TEST(Sort, TakesARecordBelowTheHeadingsForNone)
{
    // Each first record differs from those below it, say by a text or a gap where they have a
    // number, which could pass for a heading. With the true heading just above the chosen rows the
    // answer must be 0, and with that row included 1.
    for (const char *cells : {"Point | Height | Remark\n103 | 56.3 | wide\n101 | 55.7\n104 | 54.1 | 0.4",
                              "Day | Name | Paid\n12/1/2026 | Hans\n12/3/2026 | Ida | 30\n12/9/2026 | Frank | 16",
                              "Name | From | To\nAnn | 8:00 | 16:30\nCem | 8:00 | 0:15\nBob | 9:00 | 17:00"}) {
        const TestBook book(cells);
        EXPECT_EQ(sort_heading_rows(book.sheet(), {{0, 1}, {2, 3}}), 0) << cells;
        EXPECT_EQ(sort_heading_rows(book.sheet(), {{0, 0}, {2, 3}}), 1) << cells;
    }
    // A row above the choice doesn't rule out a heading: the dates under Mon and Tue still head
    // the columns of hours.
    const TestBook roster(" | Mon | Tue\nName | 12/7/2026 | 12/8/2026\nDora | 8 | 8\nBea | 4 | 0");
    EXPECT_EQ(sort_heading_rows(roster.sheet(), {{0, 1}, {2, 3}}), 1);
}

TEST(Sort, LeavesTheLinesOfATableAndTakesAFrameAlong)
{
    const OwnedBorder thin(style_border_fetch(STYLE_BORDER_THIN, style_color_black(), STYLE_BORDER_HORIZONTAL)),
        thick(style_border_fetch(STYLE_BORDER_THICK, style_color_black(), STYLE_BORDER_HORIZONTAL));
    enum Lines { BELOW, AROUND, GRID };
    // BELOW sets the bottom edge alone, AROUND all four outer edges, and GRID the inner lines as
    // well. Edges left null are not drawn.
    const auto draw = [](Sheet *sheet, const Range &cells, StyleBorder *line, Lines which) {
        StyleBorder *lines[STYLE_BORDER_EDGE_MAX] = {};
        lines[STYLE_BORDER_BOTTOM] = line;
        if (which >= AROUND)
            lines[STYLE_BORDER_TOP] = lines[STYLE_BORDER_LEFT] = lines[STYLE_BORDER_RIGHT] = line;
        if (which == GRID)
            lines[STYLE_BORDER_HORIZ] = lines[STYLE_BORDER_VERT] = line;
        sheet_style_apply_border(sheet, &cells, lines);
    };
    const Range heading = {{0, 0}, {2, 0}}, table = {{0, 0}, {2, 4}}, body = {{0, 1}, {2, 4}};
    const struct {
        Range grid, marked;
        Lines mark;
        // Five characters, one for the line under each row: '=' is thick, '-' thin and a blank
        // none. A null skips this check, and only the way back is compared. The names run from d
        // to a, so sorting turns the body upside down: in the last case the thick line under d,
        // first in the body, ends under the fifth row.
        const char *below; // each row, when they are sorted
    } cases[] = {{table, heading, AROUND, "=----"},
                 {table, {{0, 2}, {2, 2}}, AROUND, nullptr},
                 {table, table, AROUND, "----="},
                 {heading, body, AROUND, "=   ="},
                 {{{0, 0}, {1, 4}}, {{0, 4}, {1, 4}}, BELOW, "----="}, // the last column was typed beside it
                 {heading, {{0, 1}, {2, 1}}, BELOW, "-   ="}};         // sorted, it looks like the table's
    for (const auto &[grid, marked, mark, below] : cases) {
        const TestBook book("Name | n | x\nd | 1 | x\nc | 4 | x\nb | 3 | x\na | 5 | x");
        Sheet *sheet = book.sheet();
        draw(sheet, grid, thin.get(), GRID);
        draw(sheet, marked, thick.get(), mark);
        const auto lines = [&] {
            std::string seen;
            for (int i = 0; i < 5; ++i) {
                // A line between two rows may be held as the bottom of the upper cell or the top
                // of the lower one, so both are asked. The thick line wins if they differ.
                const StyleBorder *own = mstyle_get_border(sheet_style_get(sheet, 1, i), MSTYLE_BORDER_BOTTOM),
                                  *next = mstyle_get_border(sheet_style_get(sheet, 1, i + 1), MSTYLE_BORDER_TOP);
                seen += own == thick.get() || next == thick.get() ? '='
                        : own == thin.get() || next == thin.get() ? '-'
                                                                  : ' ';
            }
            return seen;
        };
        const std::string before = lines();
        // With the last flag false formats move with their rows, so it is up to the sort to tell
        // lines of the table from those of a row.
        SortData data = {sheet, body, {{0, false, false}}, true, false};
        const SortPermutation order = sort_contents(&data);
        EXPECT_TRUE(!below || lines() == below) << lines();
        sort_position(&data, sort_permute_invert(order));
        EXPECT_EQ(lines(), before);
    }
}

TEST(Sort, TakesTheLinesOfOneColumnAlong)
{
    const OwnedBorder thin(style_border_fetch(STYLE_BORDER_THIN, style_color_black(), STYLE_BORDER_VERTICAL));
    const TestBook book("3 | 2 | 1\nx | y | z");
    StyleBorder *sides[STYLE_BORDER_EDGE_MAX] = {};
    sides[STYLE_BORDER_LEFT] = sides[STYLE_BORDER_RIGHT] = thin.get();
    const Range first = {{0, 0}, {0, 1}};
    sheet_style_apply_border(book.sheet(), &first, sides);
    // Sorts columns by their first row: 3, 2, 1 becomes 1, 2, 3, and the framed column A ends up
    // as C.
    SortData data = {book.sheet(), {{0, 0}, {2, 1}}, {{0, false, false}}, false, false};
    sort_contents(&data);
    // The second row is looked at, so the lines must have moved over the full height of the range.
    for (const auto &[col, line] : {std::pair(0, style_border_none()), {2, thin.get()}})
        EXPECT_EQ(mstyle_get_border(sheet_style_get(book.sheet(), col, 1), MSTYLE_BORDER_LEFT), line) << col;
}

TEST(Sort, KnowsASecondHeadingBelowOneThatStandsAboveSeveral)
{
    // Two rows count as headings where the first spans or groups the second, as Tuesday does over
    // Bread and Buns, or weekdays over their dates. The cases with 1 come close to that: years,
    // months or numbers as headings over amounts or marks, and dates that belong to the first
    // record. In the last case Tuesday also has a gap beside it, but the next row is a record with
    // 3 under Total. Where the first row is Ann's, with numbers of her own, there is no heading at
    // all.
    for (const auto &[cells, headings] :
         {std::pair("Name | Tuesday |  | Total\n | Bread | Buns |\nBea | 3 |  | 3\nAda | 2 | 1 | 3", 2),
          {" | Tuesday |  | Total\nName | Bread | Buns |\nBea | 3 |  | 3\nAda | 2 | 1 | 3", 2},
          {" | 6/1/2026 |  | 6/2/2026\nName | Bread | Buns | Bread\nBea | 3 |  | 3\nAda | 2 | 1 | 3", 2},
          {" | Mon | Tue |\nName | 12/7/2026 | 12/8/2026 |\nBea | 8 | x |\nAda | 4 | 8 |", 2},
          {"Name | 2025 | 2026 |\nRent | 1900 | 1950 |\nHeat | 250 | 240 |\nCar | 600 | 610 |", 1},
          {"Ann | 8 | 8 |\nBob | x | ill |\nCy | x | x |", 0},
          {"Day | Mon | Tue | Wed\nDate | 12/7/2026 | 12/8/2026 | 12/9/2026\nBea | 8 | x | 8\nAda | 4 | 8 | 0", 2},
          {"Name | 12/7/2026 | 12/14/2026 |\nDora | x |  |\nBea |  | x |\nAda |  |  | ill", 1},
          {"Name | June | July |\nZoe | 2190 | 2198 |\nBea | 1650 | 1642 |\nAda | 1540 | 1551 |", 1},
          {"Name | 101 | 102 | 103\nZoe | x |  | x\nAnn |  | x | x\nMoe | x |  |", 1},
          {"Name | Last | Next |\nZoe | 3/7/2026 | 3/7/2027 |\nBea | never |  |\nAda | never | soon |", 1},
          {"Name | From | To |\nDora | 12/7/2026 | 12/9/2026 |\nBea | open |  |\nAda | 12/8/2026 |  |", 1},
          {" | Tuesday | Friday | Total\nBea | none | some | 3\nAda | 2 | 1 | 3", 1},
          {"Name | Tuesday |  | Total\nBea | none | some | 3\nAda | 2 | 1 | 3", 1}}) {
        const TestBook book(cells);
        EXPECT_EQ(sort_heading_rows(book.sheet(), {{0, 0}, {3, 3}}), headings) << cells;
    }
}

TEST(Sort, LeavesATitleAboveTheTable)
{
    // A title is passed over when it is merged across the table or set apart by empty rows, so the
    // table starts at row index 1 or 3. Merged cells in the first row are not enough: Home and
    // Away each cover two columns and belong to the headings, and a list merged row by row has no
    // title. Zoe stands alone above a gap as well, but the rows below are plain records, so she is
    // kept.
    const struct {
        const char *cells;
        std::vector<Range> merged;
        int first;
    } cases[] = {
        {"Members\nName | Fee | Paid\nZoe | 5 | 1\nAnn | 4 | 2", {{{0, 0}, {2, 0}}}, 1},
        {"Members\n\n\nName | Fee | Paid\nZoe | 5 | 1", {}, 3},
        {" | Home | | Away |\nName | Town | Fans | Town | Fans\nZoe | Ulm | 5 | Bonn | 7\nAnn | Kiel | 6 | Trier | 3",
         {{{1, 0}, {2, 0}}, {{3, 0}, {4, 0}}},
         0}, // which can't be sorted
        {"Milk\nEggs\nRice\nTea",
         {{{0, 0}, {1, 0}}, {{0, 1}, {1, 1}}, {{0, 2}, {1, 2}}, {{0, 3}, {1, 3}}},
         0}, // nor this
        {"Name | | Fee\nZoe | Ash | 5\nAnn | Lee | 4", {{{0, 0}, {1, 0}}}, 0},
        {"Zoe\n\nAnn | ill\nBob | ill", {}, 0}};
    for (const auto &c : cases) {
        const TestBook book(c.cells);
        for (const Range &merged : c.merged)
            (void)sheet_merge_add(book.sheet(), &merged, false, nullptr);
        // The range asked for, A1:E5, is larger than most of the tables, so the result also
        // depends on finding where the data starts.
        EXPECT_EQ(sort_table(book.sheet(), {{0, 0}, {4, 4}}).start.row, c.first) << c.cells;
    }
}

// To an English order, Korean letters are nothing.
TEST(Sort, KnowsTheLettersOfEveryLanguage)
{
    core_start();
    const struct {
        const char *country, *cells, *sorted;
    } cases[] = {
        {"en_US", "1987.12.3\n1987.1.25\n1987.1.2", "1987.1.2 1987.1.25 1987.12.3"},
        {"en_US", "Mon 1/4/27\nSat 1/2/27\nFri 12/25/26", "Fri 12/25/26 Sat 1/2/27 Mon 1/4/27"},
        {"en_US", "Tue 8-12\nMon 8-12\nMon 1-5", "Mon 1-5 Mon 8-12 Tue 8-12"}, // hours
        {"pl_PL", "niedz. 3.01.2027\npt. 1.01.2027\nsob. 2.01.2027", "pt. 1.01.2027 sob. 2.01.2027 niedz. 3.01.2027"},
        {"pt_PT", "terça-feira, 15 de dezembro de 2026\nsexta-feira 1/1/2027\nquarta-feira 9/12/2026",
         "quarta-feira 9/12/2026 terça-feira, 15 de dezembro de 2026 sexta-feira 1/1/2027"},
        {"fr_FR", "lundi 4 janvier 2027\ndim. 3/1/2027\nlundi", "dim. 3/1/2027 lundi 4 janvier 2027 lundi"},
        {"en_US", "서울\n부산\n대구", "대구 부산 서울"},
        {"tr_TR", "Isparta\nİnegöl\nIğdır\nılıca", "Iğdır ılıca Isparta İnegöl"}};
    for (const auto &c : cases) {
        // The session has to stand before the book is filled, since the country decides how the
        // typed texts are read.
        const SessionIn session(c.country);
        TestBook book(c.cells);
        const int rows = int(std::count(c.cells, c.cells + strlen(c.cells), '\n')) + 1;
        SortData data = by(book, {{0, 0}, {0, rows - 1}}, {{0, false, false}});
        sort_contents(&data);
        EXPECT_EQ(column(book, 0, rows), c.sorted);
        // The first two texts must differ for formulas too; an order that ignores their letters
        // would call them equal.
        book.type("B1", "=A1=A2");
        EXPECT_EQ(book.value("B1"), "FALSE");
    }
}

TEST(Sort, LeavesHiddenRowsInPlace)
{
    TestBook book("5\n4\n3\n1");
    colrow_set_visibility(book.sheet(), false, false, 1, 1);
    SortData data = by(book, {{0, 0}, {0, 3}}, {{0, false, false}});
    // The first and last rows change places, the third is already right, and the hidden second one
    // maps to itself.
    EXPECT_EQ(sort_contents(&data), (SortPermutation{3, 1, 2, 0}));
    EXPECT_EQ(column(book, 0, 4), "1 4 3 5");
}

TEST(Sort, MovesWholeRowsAndTakesItBack)
{
    // The last row's formula reads two rows up, which isn't on the sheet once it stands on top.
    TestBook book("3 | c | =A1*2 | x\n2 | b | =A2*2 | y\n2 | a | =A1+1 | z");
    const std::string before = snapshot(book.wb);
    // Two rows have 2 in the first column, so the second clause decides between them and puts a
    // before b. Column D lies outside the range and must keep x y z.
    SortData data = by(book, {{0, 0}, {2, 2}}, {{0, false, false}, {1, false, false}});
    const SortPermutation perm = sort_contents(&data);
    workbook_recalc(book.wb);
    const std::string after = snapshot(book.wb);
    EXPECT_EQ(column(book, 1, 3), "a b c");
    // The formulas move with their rows and keep their distance: =A2*2 still reads the 2 beside it
    // and gives 4. Only =A1+1, moved from row 3 to row 1, points above the sheet.
    EXPECT_EQ(column(book, 2, 3), "#REF! 4 6");
    EXPECT_EQ(column(book, 3, 3), "x y z");

    // The way back has to bring A1 into the formula again, which can't be worked out from #REF!.
    sort_position(&data, sort_permute_invert(perm));
    workbook_recalc(book.wb);
    EXPECT_EQ(snapshot(book.wb), before);
    sort_position(&data, perm);
    workbook_recalc(book.wb);
    EXPECT_EQ(snapshot(book.wb), after);
}

TEST(Sort, LeavesThePriceOfEachRowOnItsOtherSheet)
{
    // A reference to the same sheet would shift with its row, but these name the row of a price.
    // Ada's =Prices!A1 moves from B2 to B1 unchanged, and the values 10, 30 and 60 follow the
    // names.
    TestBook book("[Orders]\nPia | =Prices!A3*2\nAda | =Prices!A1\nMia | =sum(Prices!A1:A2)\n[Prices]\n10\n20\n30");
    const std::string before = snapshot(book.wb);
    SortData data = by(book, {{0, 0}, {1, 2}}, {{0, false, false}});
    const SortPermutation order = sort_contents(&data);
    EXPECT_EQ(column(book, 1, 3), "10 30 60");
    EXPECT_EQ(book.entered("B1"), "=Prices!A1");
    sort_position(&data, sort_permute_invert(order));
    EXPECT_EQ(snapshot(book.wb), before);
}

TEST(Sort, OrdersColumnsByARow)
{
    TestBook book("3 | 1 | 2\nc | a | b");
    // With the first flag false the clause's 0 means the first row of the range, and whole columns
    // change places.
    SortData data = {book.sheet(), {{0, 0}, {2, 1}}, {{0, false, false}}, false, true};
    sort_contents(&data);
    EXPECT_EQ(column(book, 0, 2) + " " + column(book, 1, 2) + " " + column(book, 2, 2), "1 a 2 b 3 c");
}

TEST(Sort, LinksBelongToTheirCells)
{
    TestBook book("2 | b@x\n1 | a@x\n3 | c@x");
    Sheet *sheet = book.sheet();
    const Range b1 = {{1, 0}, {1, 0}};
    QdlStyle *style = mstyle_new();
    mstyle_set_hlink(style, static_cast<QdlHLink *>(g_object_new(qdl_hlink_email_get_type(), nullptr)));
    mstyle_set_font_uline(style, UNDERLINE_SINGLE);
    // The style mixes both sorts of attribute: the link and its underline have to follow the cell
    // to B2, while bold is a format and stays in B1, because by() asks to keep formats in place.
    mstyle_set_font_bold(style, true);
    sheet_style_apply_range(sheet, &b1, style);
    const std::string before = snapshot(book.wb);
    SortData data = by(book, {{0, 0}, {1, 2}}, {{0, false, false}});
    const SortPermutation perm = sort_contents(&data);
    const CellPos first = {1, 0}, second = {1, 1};
    EXPECT_FALSE(sheet_hlink_find(sheet, &first));
    EXPECT_TRUE(sheet_hlink_find(sheet, &second));
    EXPECT_EQ(mstyle_get_font_uline(sheet_style_get(sheet, 1, 1)), UNDERLINE_SINGLE);
    EXPECT_TRUE(mstyle_get_font_bold(sheet_style_get(sheet, 1, 0))); // a format
    sort_position(&data, sort_permute_invert(perm));
    EXPECT_EQ(snapshot(book.wb), before);
}

TEST(Sort, TakesCommentsAlongAndFormatsWhereWanted)
{
    TestBook book("2\n1\n3");
    Sheet *sheet = book.sheet();
    const CellPos a1 = {0, 0}, a2 = {0, 1};
    const Range first = {a1, a1};
    cell_set_comment(sheet, &a1, nullptr, "two");
    QdlStyle *style = mstyle_new();
    mstyle_set_font_bold(style, true);
    sheet_style_apply_range(sheet, &first, style);
    const auto bold = [&] {
        std::string rows;
        for (int row = 0; row < 3; ++row)
            rows += mstyle_get_font_bold(sheet_style_get(sheet, 0, row)) ? "b" : "-";
        return rows;
    };
    SortData data = by(book, {a1, {0, 2}}, {{0, false, false}});
    const SortPermutation perm = sort_contents(&data);
    // Keeping formats leaves bold in the first row, while the comment goes with its cell from A1
    // to A2.
    EXPECT_EQ(bold(), "b--");
    EXPECT_TRUE(cell_has_comment_pos(sheet, &a2));
    sort_position(&data, sort_permute_invert(perm));
    EXPECT_TRUE(cell_has_comment_pos(sheet, &a1));

    // The same permutation now takes bold along, so the flag is read at each call and must be the
    // same for a move and its way back.
    data.retain_formats = false;
    sort_position(&data, perm);
    EXPECT_EQ(bold(), "-b-");
    sort_position(&data, sort_permute_invert(perm));
    EXPECT_EQ(bold(), "b--");
}
