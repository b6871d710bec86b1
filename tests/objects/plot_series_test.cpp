/*
 * Checks how a selection of cells is cut into the series of a chart. The first test runs a table
 * of cases: each fills a book of its own, selects ranges in the order given, asks
 * sv_selection_to_series for series with a list of dimensions and a limit, and compares the
 * outcome as one line from text_of. The second test asks in the same way after rows are filtered
 * out or a column is hidden. Both reset the selection before they add ranges to it.
 */
#include "core/formula/reference_text.h"
#include "core/sheet/colrow.h"
#include "core/sheet/filter.h"
#include "core/workbook/selection.h"
#include "objects/plot_series.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

// Writes each series as its name cell and then one range for each dimension, in their order, with
// "-" where there is none. So "A2 B1:D1 B2:D2 -" is a series named by A2, with labels B1:D1,
// values B2:D2 and no errors.
static std::string text_of(const std::vector<PlotSeries> &all)
{
    std::string text;
    for (const PlotSeries &series : all) {
        text += series.name ? cellpos_as_string(&*series.name) : std::string("-");
        for (const auto &data : series.data)
            text += " " + (data ? std::string(range_name(&*data)) : std::string("-"));
        text += "; ";
    }
    // Cuts off the last "; ". With no series at all the count wraps to a huge number, which substr
    // clips, and the text stays empty.
    return text.substr(0, text.size() - 2);
}

TEST(PlotSeries, GivesEachPieceToTheDimensionThatTakesIt)
{
    // Where the third member is true, only the first series gets the range: with places, columns C
    // and D come out as "C1 B2:B4 C2:C4; D1 - D2:D4". An optional dimension gives way to a
    // required one: column B by itself goes to values, and places stays "-".
    const PlotDimension labels = {PLOT_DIMENSION_OPTIONAL, PLOT_DIMENSION_LABEL, true},
                        values = {PLOT_DIMENSION_REQUIRED, PLOT_DIMENSION_VALUE},
                        errors = {PLOT_DIMENSION_ERRORS, PLOT_DIMENSION_VALUE},
                        sizes = {PLOT_DIMENSION_OPTIONAL, PLOT_DIMENSION_VALUE},
                        index = {PLOT_DIMENSION_REQUIRED, PLOT_DIMENSION_INDEX},
                        places = {PLOT_DIMENSION_OPTIONAL, PLOT_DIMENSION_INDEX, true},
                        matrix = {PLOT_DIMENSION_REQUIRED, PLOT_DIMENSION_MATRIX};
    // Errors are not guessed from the cells: in each case with this list the last place is "-".
    const std::vector<PlotDimension> line = {labels, values, errors};
    // In A1:D4 three rows of three numbers make one series a row. A1:C4 has three rows but only
    // two columns of numbers, and there each column is a series. Note is text and gives no series,
    // even where column E is selected.
    const char *table = "Town | In | Out | Left | Note\n"
                        "Bonn | 1  | 4   | =B2-C2 | x\n"
                        "Kiel | 2  | 5   | =B3-C3 | y\n"
                        "Jena | 3  | 6   | =B4-C4 | z";
    // Asia is the same in every row and cannot tell the rows apart, so the labels come from column
    // B.
    const char *groups = "Asia | Goa  | 1\n"
                         "Asia | Hue  | 2\n"
                         "Asia | Pune | 3\n"
                         "Asia | Bago | 4";
    // Dates serve as labels beside another column, but selected alone they are the values, A2:A4.
    const char *diary = "Day        | Rain\n"
                        "2024-01-30 | 1\n"
                        "2024-01-31 | 2\n"
                        "2024-02-01 | 3";
    // The years in the header are numbers too, yet they name the series or label them. With three
    // regions the two columns are the series; with North and South only, two by two, the rows are.
    const char *regions = "Region | 2022 | 2023\n"
                          "North  | 12   | 14\n"
                          "South  | 9    | 11\n"
                          "West   | 8    | 10";
    const char *years = "Year | Rate\n"
                        "2019 | 11\n"
                        "2020 | 19\n"
                        "2021 | 24";
    // Numbers in the first column are the hard choice. Weeks 52, 1, 2 are labels, but a plain
    // count 1, 2, 3 under Nr yields to the names beside it, even where Ann comes twice. Codes 740,
    // 212, 388 are plotted as a series of their own, and so are 1, 3, 4 under Home.
    const struct {
        // One line for each row, with "|" between cells; an empty part is a blank cell. What does
        // not belong to the table is passed over: the title Budget above the header, the row of
        // units below Time and Voltage, the empty column between Town and Sales.
        const char *cells;
        // The order counts where two dimensions take numbers: B, E, C for values and sizes gives B
        // to the one and C to the other, and the text in E is dropped. It does not count for
        // labels: the dates in A are found even when B is selected first. Cells in two ranges are
        // taken twice, as A1:B1 is in one case.
        std::vector<Range> selected;
        std::vector<PlotDimension> dimensions;
        // With a limit of 1, as for a pie, a total must not become a slice: =SUM(B1:B3) below 9, 4
        // and 2 is left out, while =100-SUM(B1:B2) gives 100 - 85 = 15, a part of the whole, and
        // stays. A column of dashes is skipped, so that the one series is not spent on it.
        size_t most_series;
        // What text_of must return. Dates can overrule the count of rows and columns: two dates
        // beside four columns still give a series for each column. With a limit of 1, though, the
        // row of the first date is the series.
        const char *series;
    } cases[] = {
        {table, {{{0, 0}, {3, 3}}}, line, 9, "A2 B1:D1 B2:D2 -; A3 - B3:D3 -; A4 - B4:D4 -"},
        {table, {{{0, 0}, {2, 3}}}, line, 9, "B1 A2:A4 B2:B4 -; C1 - C2:C4 -"},
        {table, {{{0, 0}, {2, 3}}}, line, 1, "B1 A2:A4 B2:B4 -"},
        {table, {{{0, 0}, {0, 3}}, {{3, 0}, {4, 3}}}, line, 9, "D1 A2:A4 D2:D4 -"},
        {table, {{{0, 0}, {0, 3}}, {{2, 0}, {2, 3}}}, line, 9, "C1 A2:A4 C2:C4 -"},
        {table, {{{1, 1}, {3, 2}}}, line, 9, "- - B2:D2 -; - - B3:D3 -"},
        {table, {{{1, 0}, {2, 3}}}, {index, values}, 9, "C1 B2:B4 C2:C4"},
        {table, {{{1, 0}, {3, 3}}}, {places, values}, 9, "C1 B2:B4 C2:C4; D1 - D2:D4"},
        {table, {{{1, 0}, {1, 3}}}, {places, values}, 9, "B1 - B2:B4"},
        {table, {{{1, 0}, {1, 3}}, {{4, 0}, {4, 3}}, {{2, 0}, {2, 3}}}, {values, sizes}, 9, "B1 B2:B4 C2:C4"},
        {table, {{{0, 0}, {2, 3}}}, {matrix}, 1, "- A1:C4"},
        {table, {{{0, 0}, {2, 3}}}, {labels, matrix}, 1, "- A1:C1 A2:C4"},
        {table, {{{0, 0}, {2, 3}}}, {labels, labels, matrix}, 1, "- B1:C1 A2:A4 B2:C4"},
        {table, {{{0, 0}, {0, 3}}}, {labels, labels, matrix}, 1, "- - A2:A4 -"},
        {groups, {{{0, 0}, {2, 3}}}, line, 9, "- B1:B4 C1:C4 -"},
        {diary, {{{0, 0}, {1, 3}}}, line, 9, "B1 A2:A4 B2:B4 -"},
        {diary, {{{0, 0}, {0, 3}}, {{1, 0}, {1, 3}}}, line, 9, "B1 A2:A4 B2:B4 -"},
        {diary, {{{0, 1}, {0, 3}}}, line, 9, "- - A2:A4 -"},
        {regions, {{{0, 0}, {2, 3}}}, line, 9, "B1 A2:A4 B2:B4 -; C1 - C2:C4 -"},
        {regions, {{{0, 0}, {2, 2}}}, line, 9, "A2 B1:C1 B2:C2 -; A3 - B3:C3 -"},
        {years, {{{0, 0}, {1, 3}}}, line, 9, "B1 A2:A4 B2:B4 -"},
        {years, {{{0, 0}, {1, 3}}}, {index, values}, 9, "B1 A2:A4 B2:B4"},
        {"Time | Voltage\ns | V\n0 | 3\n1 | 4", {{{0, 0}, {1, 3}}}, {index, values}, 9, "B1 A3:A4 B3:B4"},
        {groups, {{{0, 0}, {SHEET_MAX_COLS - 1, SHEET_MAX_ROWS - 1}}}, line, 999, "- B1:B65536 C1:C65536 -"},
        {"1 | 2\n3 | 4",
         {{{0, 0}, {1, 0}}, {{0, 0}, {1, SHEET_MAX_ROWS - 1}}},
         {values},
         999,
         "- A1:B1; - A1:B1; - A2:B2"},
        {"Town | | Sales | Costs\nBonn | | 4\nKiel | | 6\nJena | | 5\nUlm | | 3",
         {{{0, 0}, {3, 4}}},
         line,
         9,
         "C1 A2:A5 C2:C5 -; D1 - D2:D5 -"},
        {"Yes | 62\nNo | 38", {{{0, 0}, {1, 1}}}, line, 9, "- A1:A2 B1:B2 -"},
        {"Goa | 1 | 4\nHue | 2 | 5\nUlm | 3 | 6", {{{0, 0}, {2, 2}}}, line, 9, "- A1:A3 B1:B3 -; - - C1:C3 -"},
        {"Town | | Q1 | Q2 | Q3 | Q4\nBonn | | 4 | 5 | 6 | 7\nKiel | | 6 | 7 | 8 | 9",
         {{{0, 0}, {5, 2}}},
         line,
         9,
         "A2 C1:F1 C2:F2 -; A3 - C3:F3 -"},
        {" | Name | Jan | Feb | Mar | Apr\nNorth | Zoe | 5 | 7 | 8 | 3\n | Ann | 4 | 5 | 6 | 7\nSouth | Ben | 2 | 2 | "
         "6 | 7",
         {{{0, 0}, {5, 3}}},
         line,
         9,
         "B2 C1:F1 C2:F2 -; B3 - C3:F3 -; B4 - C4:F4 -"},
        {"Budget\n\nItem | Plan | Spent\nRent | 9 | 8\nFood | 4 | 5",
         {{{0, 0}, {2, 4}}},
         line,
         9,
         "A4 B3:C3 B4:C4 -; A5 - B5:C5 -"},
        {"Budget\nItem | Plan\nRent | 9\nFood | 4", {{{0, 0}, {1, 3}}}, line, 9, "B2 A3:A4 B3:B4 -"},
        {"Goa | \nHue | 2\nUlm | 3", {{{0, 0}, {1, 2}}}, line, 9, "- A1:A3 B1:B3 -"},
        {"Rain\n\n5\n6", {{{0, 0}, {0, 3}}}, line, 9, "A1 - A3:A4 -"},
        {"Rent | 9\nFood | 4\nFun | 2\nAll | =SUM(B1:B3)", {{{0, 0}, {1, 3}}}, line, 1, "- A1:A3 B1:B3 -"},
        {"Rent | 9\nFood | 4\nFun | =B2/2\nTax | =B3+B1", {{{0, 0}, {1, 3}}}, line, 1, "- A1:A4 B1:B4 -"},
        {"Rent | 9\nFood | 4\nFun | 2\n\nAll | =SUM(B1:B3)\nUsual | =SUM(B1:B3)/3",
         {{{0, 0}, {1, 5}}},
         line,
         1,
         "- A1:A3 B1:B3 -"},
        {"Rent | 60\nFood | 25\nRest | =100-SUM(B1:B2)", {{{0, 0}, {1, 2}}}, line, 1, "- A1:A3 B1:B3 -"},
        {"Budget\nRent | 9\nFood | 4\nFun | 2\nAll | =SUM(B2:B4)", {{{0, 0}, {1, 4}}}, line, 1, "- A1:A4 B1:B4 -"},
        {"Week | Km\n52 | 12\n1 | 9\n2 | 13", {{{0, 0}, {1, 3}}}, line, 9, "B1 A2:A4 B2:B4 -"},
        {"Nr | Item | Price\n1 | Pen | 12\n2 | Ink | 9\n3 | Pad | 13", {{{0, 0}, {2, 3}}}, line, 9, "C1 B2:B4 C2:C4 -"},
        {"Year | Winner | Km\n2023 | Ann | 2\n2024 | Bob | 9\n2025 | Cem | 3",
         {{{0, 0}, {2, 3}}},
         line,
         9,
         "C1 A2:A4 C2:C4 -"},
        {"Nr | Name | Km\n1 | Ann | 2\n2 | Bob | 9\n3 | Cem | 3\n4 | Ann | 4\n5 | Eva | 5",
         {{{0, 0}, {2, 5}}},
         line,
         9,
         "C1 B2:B6 C2:C6 -"},
        {"Week | Sky | Km\n1 | sun | 2\n2 | fog | 9\n3 | sun | 3", {{{0, 0}, {2, 3}}}, line, 9, "C1 A2:A4 C2:C4 -"},
        {"Week | Note | Km\n1 | ill | 2\n2 | | 9\n3 | | 13", {{{0, 0}, {2, 3}}}, line, 9, "C1 A2:A4 C2:C4 -"},
        {"Item | Paid | Price\nPen | 2026-03-01 | 12\nInk | 2026-03-04 | 9\nPad | 2026-03-09 | 13",
         {{{0, 0}, {2, 3}}},
         line,
         9,
         "C1 A2:A4 C2:C4 -"},
        {"Item | Paid | Shop | Price\nPen | 2026-03-01 | Ulm | 12\nInk | 2026-03-04 | Goa | 9",
         {{{0, 0}, {3, 2}}},
         line,
         9,
         "D1 A2:A3 D2:D3 -"},
        {"Phone | One | Two | Six\nMaker | Abc | Xyz | Klm\nPrice | 120 | 90 | 75",
         {{{0, 0}, {3, 2}}},
         line,
         9,
         "A3 B1:D1 B3:D3 -"},
        {"Nr | Name | Team | Jan | Feb | Mar | Apr\n"
         "1  | Ann  | IT   | 5   | 7   | 4   | 8\n"
         "2  | Bob  | IT   | 4   | 3   | 9   | 6\n"
         "3  | Cem  | PR   | 1   | 7   | 4   | 2",
         {{{0, 0}, {6, 3}}},
         line,
         9,
         "B2 D1:G1 D2:G2 -; B3 - D3:G3 -; B4 - D4:G4 -"},
        {"Month | In | Out | Left | Share\n1 | 50 | 20 | 30 | 60%\n2 | 40 | 30 | 10 | 25%\n3 | 60 | 15 | 45 | 75%",
         {{{0, 0}, {4, 3}}},
         line,
         9,
         "A2 B1:E1 B2:E2 -; A3 - B3:E3 -; A4 - B4:E4 -"},
        {" | Rent | Heat\n12 | 500 | 70\n14 | 450 | 65\n17 | 480 | 90", // rooms
         {{{0, 0}, {2, 3}}},
         line,
         9,
         "B1 A2:A4 B2:B4 -; C1 - C2:C4 -"},
        {"Area | Group | Item | Paid\nHome | Food | Milk | 5\n | | Eggs | 6\n | Car | Fuel | 8\n | | Tax | 3",
         {{{0, 0}, {3, 4}}},
         line,
         9,
         "D1 C2:C5 D2:D5 -"}, // groups are written once
        {" | 5 | 6 | 7 | 8\n | 5 | 3 | 7 | 9", {{{0, 0}, {4, 1}}}, line, 9, "- - A1:E1 -; - - A2:E2 -"}, // a margin
        {" | Jan | Feb | Mar | Apr\nSold | 5 | 7 | - | -\nLeft | 4 | 3 | - | -",
         {{{0, 0}, {4, 2}}},
         line,
         9,
         "A2 B1:E1 B2:E2 -; A3 - B3:E3 -"},
        {"Name | Half | All\nAnn | 0:41 | 1:25\nBob | 0:43 | 1:24\nCem | 0:44 | 1:31",
         {{{0, 0}, {2, 3}}},
         line,
         9,
         "B1 A2:A4 B2:B4 -; C1 - C2:C4 -"},
        {"Name | Town | Km\nAnn | Ulm | 2\nBob | Goa | 9\nCem | Hue | 3",
         {{{0, 0}, {0, 3}}, {{2, 0}, {2, 3}}},
         line,
         9,
         "C1 A2:A4 C2:C4 -"},
        {"Month | Rain\nMay | 5\nJune | 7\nJuly | n/a", {{{0, 0}, {1, 3}}}, line, 9, "B1 A2:A4 B2:B4 -"},
        {"Month | Rent | Car\nMay | 5 | -\nJune | 5 | -\nJuly | 5 | 7",
         {{{0, 0}, {2, 3}}},
         line,
         9,
         "B1 A2:A4 B2:B4 -; C1 - C2:C4 -"},
        {"Item | Off | Paid\nTea | - | 5\nMilk | - | 4\nOats | - | 7", {{{0, 0}, {2, 3}}}, line, 1, "C1 A2:A4 C2:C4 -"},
        {"Code | Item | Left\n740 | Pen | 5\n212 | Ink | 6\n388 | Pad | 7",
         {{{0, 0}, {2, 3}}},
         line,
         9,
         "A1 B2:B4 A2:A4 -; C1 - C2:C4 -"},
        {"Day | Km\n2026-03-01 | 5\n2026-03-04 | 7\n2026-03-05 | 6",
         {{{1, 0}, {1, 3}}, {{0, 0}, {0, 3}}},
         line,
         9,
         "B1 A2:A4 B2:B4 -"},
        {"Home | Away\n1 | 0\n3 | 2\n4 | 1", {{{0, 0}, {1, 3}}}, line, 9, "A1 - A2:A4 -; B1 - B2:B4 -"},
        {"Date | Tom | Eva | Sun | Kim\n2026-03-01 | 40 | 42 | 39 | 44\n2026-04-01 | 55 | 58 | 51 | 60",
         {{{0, 0}, {4, 2}}},
         line,
         9,
         "B1 A2:A3 B2:B3 -; C1 - C2:C3 -; D1 - D2:D3 -; E1 - E2:E3 -"}, // more calves than weighings
        {"Date | Rent | Heat | Food\n2026-03-01 | 4 | 2 | 3\n2026-04-01 | 5 | 8 | 1",
         {{{0, 0}, {3, 2}}},
         line,
         1,
         "A2 B1:D1 B2:D2 -"}, // a pie
        {"Time | In | Out | Top\n8:00 | 4 | 2 | 3\n9:00 | 5 | 8 | 1",
         {{{0, 0}, {3, 2}}},
         line,
         9,
         "B1 A2:A3 B2:B3 -; C1 - C2:C3 -; D1 - D2:D3 -"},
        {"Week of | Mon | Tue | Wed | Sum\n2026-03-02 | 4 | 2 | 3 | 9\n2026-03-09 | 5 | 8 | 1 | 14",
         {{{0, 0}, {4, 2}}},
         line,
         9,
         "A2 B1:E1 B2:E2 -; A3 - B3:E3 -"},
        {"Date | Fuel | Way\n2026-03-01 | 50\n2026-03-05 | 55 | 9\n2026-03-09 | 48 | 7",
         {{{0, 0}, {0, 3}}, {{2, 0}, {2, 3}}},
         line,
         9,
         "C1 A2:A4 C2:C4 -"},
        {"Year | Rent | Heat | Food\n2025 | 4 | 2 | 3\n2026 | 5 | 8 | 1",
         {{{0, 0}, {3, 2}}},
         line,
         9,
         "A2 B1:D1 B2:D2 -; A3 - B3:D3 -"},
        {"", {{{0, 0}, {0, 0}}}, line, 9, "- - A1 -"},
        {"", {{{0, 0}, {1, 2}}}, line, 9, "- - A1:A3 -; - - B1:B3 -"},
    };
    for (const auto &c : cases) {
        TestBook book(c.cells);
        SheetView *sv = wb_view_cur_sheet_view(book.wbv);
        // Ranges are only added after this, so whatever was selected before would count too.
        sv_selection_reset(sv);
        for (const Range &r : c.selected)
            sv_selection_add_range(sv, r.start.col, r.start.row, r.start.col, r.start.row, r.end.col, r.end.row);
        EXPECT_EQ(text_of(sv_selection_to_series(sv, c.dimensions, c.most_series)), c.series);
    }
}

TEST(PlotSeries, AreOnlyWhatIsSeen)
{
    const TestBook book(
        "Name | Rent | Food | Car | Fun\nAnn | 7 | 2 | 1 | 1\nBob | 1 | 3 | 5 | 1\nCem | 3 | 3 | 3 | 3\n"
        "Eva | 4 | 4 | 1 | 3\nIda | 2 | 4 | 1 | 3");
    const Range table = {{0, 0}, {4, 5}};
    // Leaves row 3 alone in sight below the header, out of five names, before the series are asked
    // for.
    qdl_filter_set_condition(qdl_filter_new(book.sheet(), &table), 0,
                             qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_string("Bob")), true);
    SheetView *sv = wb_view_cur_sheet_view(book.wbv);
    sv_selection_reset(sv);
    sv_selection_add_range(sv, 0, 0, 0, 0, 4, 5);
    const std::vector<PlotDimension> pie = {{PLOT_DIMENSION_OPTIONAL, PLOT_DIMENSION_LABEL, true},
                                            {PLOT_DIMENSION_REQUIRED, PLOT_DIMENSION_VALUE}};
    EXPECT_EQ(text_of(sv_selection_to_series(sv, pie, 1)), "A3 B1:E1 B3:E3");
    // The higher limit makes no difference: one row is seen, so there is one series, with its four
    // labels along B1:E1.
    EXPECT_EQ(text_of(sv_selection_to_series(sv, pie, 9)), "A3 B1:E1 B3:E3");

    const TestBook plans("Item | Plan | Spent\nRent | 7 | 1\nFood | 2 | 3\nCar | 1 | 5");
    sv = wb_view_cur_sheet_view(plans.wbv);
    // Hides column B. With room for one series, that must be C, the first column of numbers still
    // seen.
    colrow_set_visibility(plans.sheet(), true, false, 1, 1);
    sv_selection_reset(sv);
    sv_selection_add_range(sv, 0, 0, 0, 0, 2, 3);
    EXPECT_EQ(text_of(sv_selection_to_series(sv, pie, 1)), "C1 A2:A4 C2:C4");
}
