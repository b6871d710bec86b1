/*
 * Runs the spreadsheet's statistics tools on small books written as text and compares the cells
 * they leave behind with known figures. A test fills a specs object, hands it with an engine to
 * run_on_new_sheet or run_tool, and then reads the results by sheet name and place. A true return
 * from either means that the tool refused or failed, so successes stand in ASSERT_FALSE. Result
 * sheets are numbered per title within one book, so the order of runs decides which sheet a later
 * check reads. The last two tests open the real dialogs and check what these propose, warn about
 * and refuse before a tool runs.
 */
#include "core/sheet/cell.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/workbook/selection.h"
#include "core/workbook/sheet_list.h"
#include "support/open_dialog.h"
#include "support/statistics.h"
#include "support/tool_run.h"
#include "tools/anova.h"
#include "tools/descriptive.h"
#include "tools/histogram.h"
#include "tools/regression_tool.h"
#include "tools/sampling.h"
#include "tools/tools.h"
#include "tools/transforms.h"
#include "tools/two_sample_tests.h"

#include <cmath>
#include <cstring>

// Figures were computed elsewhere, with 40 digits.
using StatisticsTools = StatisticsTest;

using Figures = std::vector<std::pair<std::string, double>>;

// Figures are compared with a relative tolerance, so tiny p-values are held to as many digits as
// large sums; an expected 0 would have to be met exactly. The ASSERT leaves just this helper at
// the first cell without a number, and the calling test goes on.
static void expect_figures(const TestBook &book, const Figures &figures, const std::string &sheet = "Sheet1")
{
    for (const auto &[place, figure] : figures) {
        const Cell *cell = book.cell((sheet + "!" + place).c_str());
        ASSERT_TRUE(cell_is_number(cell)) << place << " " << book.value((sheet + "!" + place).c_str());
        EXPECT_NEAR(value_get_as_float(cell->value), figure, 1e-12 * std::fabs(figure)) << place;
    }
}

// Runs a tool whose results are formulas, or values, on a new sheet.
template <class Specs>
static bool run_on_new_sheet(TestBook &book, AnalysisEngine engine, const Specs &specs)
{
    // The snapshot must be taken before the run, as it is the state that undo has to bring back.
    const std::string before = snapshot(book.wb);
    AnalysisOutput output;
    output.put_formulas = true;
    // The engine gets a copy of the specs, so an error code it sets can't be read from the
    // caller's object. Tests that look at err make their own shared specs and call run_tool.
    const bool failed = run_tool(book, engine, std::make_shared<Specs>(specs), output);
    if (!failed)
        expect_undone_and_redone(book, before);
    // True means failure. Undo and redo are checked after a success only, and a caller expecting a
    // refusal has to check for itself that nothing was added.
    return failed;
}

TEST_F(StatisticsTools, DescribeVariables)
{
    TestBook book("a | b\n3 | 1\n4 | 1\n5\n8 | x\n9 | 4\n4 | 7");
    DescriptiveToolSpecs specs;
    // Ranges are written as {{column, row}, {column, row}}, counted from 0, so this one is A1:B7
    // with the labels in its first row.
    specs.input = {{book.sheet(), {{0, 0}, {1, 6}}}};
    specs.labels = specs.summary = specs.mean_confidence = specs.kth_largest = specs.kth_smallest = true;
    // Only the largest gets a rank of its own: of 9, 8, 5, 4, 4, 3 the second largest is 8, in
    // B22. The rank for the smallest stays at its default, and B26 expects 3, the very smallest.
    specs.k_largest = 2;
    ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_descriptive_engine, specs));
    const char *const sheet = "Descriptive Statistics (1)";
    // Column a holds 3, 4, 5, 8, 9, 4: the sum is 33, the mean 33 / 6 = 5.5, the variance 29.5 / 5
    // = 5.9 and the standard error the root of 5.9 / 6. Column b counts 4, because its gap and the
    // text x are left out.
    expect_figures(book,
                   {{"B2", 5.5},
                    {"B3", 0.99163165204290113},
                    {"B4", 4.5},
                    {"B5", 4},
                    {"B6", 2.4289915602982238},
                    {"B7", 5.9},
                    {"B8", -1.4564780235564493},
                    {"B9", 0.75360841284748111},
                    {"B10", 6},
                    {"B11", 3},
                    {"B12", 9},
                    {"B13", 33},
                    {"B14", 6},
                    {"C14", 4},
                    {"B18", 2.9509296876164871},
                    {"B19", 8.0490703123835129},
                    {"B22", 8},
                    {"B26", 3}},
                   sheet);
    const auto text = [&](const char *place) { return book.value((std::string(sheet) + "!" + place).c_str()); };
    const Sheet *results = book.sheet(sheet);
    // The column of figures must keep the default width despite its long fractions, while the
    // column of names must grow to fit its texts.
    EXPECT_EQ(sheet_col_get_info(results, 1)->size_pixels, sheet_col_get_default_size_pixels(results))
        << "nobody reads all digits of 0.991631652042901";
    EXPECT_GT(sheet_col_get_info(results, 0)->size_pixels, sheet_col_get_default_size_pixels(results));
    EXPECT_EQ(text("C1"), "b");
    EXPECT_EQ(text("A14"), "Count");
    EXPECT_EQ(text("A18"), "95% CI for the Mean from");
    EXPECT_EQ(text("A22"), "Largest (2)");
}

// Five tests run over one small table, first on new sheets and then into a narrow range. Unpaired
// tests use the numbers of each column by themselves: A has 5 with mean 5.8, B has 4 with mean 3.
// The paired test takes A and C row by row and keeps the five rows where both are numbers, with
// differences 2, 2, -2, 3, 3, mean 8 / 5 = 1.6 and variance 17.2 / 4 = 4.3.
TEST_F(StatisticsTools, CompareTwoSamples)
{
    // The pairs in A and C have gaps, in which differences can't be taken.
    TestBook book("3 | 1 | 1\n4 | 2 | 2\n5 | 4 | 7\n8 | 5 | 5\n9 |  | 6\n | | 7\nx | | 8");
    // The order of the entries matters: the three t-tests share one title, so their sheets become
    // (1), (2) and (3) in the order they run.
    const struct {
        AnalysisEngine engine;
        int other; // column
        const char *sheet;
        Figures figures;
    } tests[] = {{analysis_tool_ztest_engine,
                  1,
                  "z-Test (1)",
                  {{"B2", 5.8},
                   {"C3", 3},
                   {"C4", 4},
                   {"B7", 2.0051216473104121},
                   {"B8", 0.02247502188776678},
                   {"B9", 1.6448536269514727},
                   {"B10", 0.04495004377553356},
                   {"B11", 1.9599639845400542}}},
                 {analysis_tool_ttest_paired_engine,
                  2,
                  "t-Test (1)",
                  {{"B5", 0.6791044776119403},
                   {"B7", 1.6},
                   {"B8", 4.3},
                   {"B9", 4},
                   {"B10", 1.7253243712550147},
                   {"B11", 0.079776426349197002},
                   {"B12", 2.1318467863266503},
                   {"B13", 0.159552852698394},
                   {"B14", 2.7764451051977944}}},
                 {analysis_tool_ttest_eqvar_engine,
                  1,
                  "t-Test (2)",
                  {{"B5", 5.2571428571428571},
                   {"B8", 7},
                   {"B9", 1.8204421610794859},
                   {"B10", 0.055748144896584254},
                   {"B11", 1.8945786050900074},
                   {"B12", 0.11149628979316851},
                   {"B13", 2.3646242515927853}}},
                 {analysis_tool_ttest_neqvar_engine,
                  1,
                  "t-Test (3)",
                  {{"B7", 6.94224917393837}, {"B8", 1.89930565291377}, {"B11", 0.106272087321625}}},
                 {analysis_tool_ftest_engine,
                  1,
                  "F-Test (1)",
                  {{"B5", 4},
                   {"C5", 3},
                   {"B6", 2.01},
                   {"B7", 0.29639520842676994},
                   {"B8", 9.1171822532464232},
                   {"B9", 0.70360479157323006},
                   {"B10", 0.15171324956385425},
                   {"B11", 0.59279041685353987},
                   {"B12", 0.10020844828057987},
                   {"C12", 15.100978932045937}}}};
    for (const auto &test : tests) {
        // The variances 6 and 3 serve the z-test: z = (5.8 - 3) / sqrt(6 / 5 + 3 / 4) = 2.005. The
        // F-test expects 2.01 instead, which is 6.7 / 3.333 from the samples' own variances.
        const TwoSampleSpecs specs = {
            .variables = {{book.sheet(), {{0, 0}, {0, 6}}}, {book.sheet(), {{test.other, 0}, {test.other, 6}}}},
            .known_variances = {6, 3}};
        ASSERT_FALSE(run_on_new_sheet(book, test.engine, specs));
        expect_figures(book, test.figures, test.sheet);
        // Without room for the second sample.
        ASSERT_FALSE(run_tool(book, test.engine, std::make_shared<TwoSampleSpecs>(specs),
                              range_output(book.sheet(), {{5, 0}, {6, 13}})));
        // The range F1:G14 starts five columns to the right, so what stood in B is now in G on the
        // same row. Figures from C have no place there and are skipped, and H2 must stay empty to
        // show that nothing spilled over.
        for (const auto &[place, figure] : test.figures)
            if (place[0] == 'B')
                expect_figures(book, {{"G" + place.substr(1), figure}});
        EXPECT_EQ(book.value("H2"), "");
    }
}

// What stands in a column of a sheet, down to a row.
static std::string column(const TestBook &book, const std::string &sheet, char col, int last)
{
    std::string all;
    for (int row = 1; row <= last; ++row)
        all += book.value((sheet + "!" + col + std::to_string(row)).c_str()) + " ";
    return all;
}

// Results put as formulas must follow later edits of the input. The first run's sheets stay in the
// book, and after an edit the tools run again, so that the recalculated old column can be compared
// with a freshly made one.
TEST_F(StatisticsTools, FormulasSayWhatANewRunWouldSay)
{
    TestBook book("Before | After\n3 | 1\n4 | 2\n5 | \n8 | 5\n9 | 6\n6 | n/a\n7 | 7");
    // The ranges cover whole columns, so the values typed into row 9, below the first data, belong
    // to the input without a change to the specs.
    const Range both[] = {{{0, 0}, {0, SHEET_MAX_ROWS - 1}}, {{1, 0}, {1, SHEET_MAX_ROWS - 1}}};
    TwoSampleSpecs pairs;
    DescriptiveToolSpecs figures;
    for (const Range &r : both) {
        pairs.variables.push_back({book.sheet(), r});
        figures.input.push_back({book.sheet(), r});
    }
    pairs.labels = figures.labels = figures.summary = true;
    ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_ttest_paired_engine, pairs));
    ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_descriptive_engine, figures));
    int run = 1;
    // The edits empty a cell, fill a gap, replace a text by a number and append a row in two
    // steps. After A9 alone the new row is still half a pair. The edits add up, as none is taken
    // back.
    for (const auto &[place, text] : {std::pair{"A2", ""}, {"B4", "3"}, {"B7", "5"}, {"A9", "12"}, {"B9", "4"}}) {
        book.type(place, text);
        ++run;
        ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_ttest_paired_engine, pairs));
        ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_descriptive_engine, figures));
        // Both tools run once per edit, so one counter names both sheets: after the first edit
        // they are number 2, after the fifth number 6.
        const std::string number = " (" + std::to_string(run) + ")";
        EXPECT_EQ(column(book, "t-Test (1)", 'B', 14), column(book, "t-Test" + number, 'B', 14)) << place;
        EXPECT_EQ(column(book, "Descriptive Statistics (1)", 'C', 14),
                  column(book, "Descriptive Statistics" + number, 'C', 14))
            << place;
    }
    // B9 holds the degrees of freedom. After the edits, rows 3 to 9 have a number on both sides,
    // which makes 7 pairs and 7 - 1 = 6; row 2 fell out when A2 was emptied.
    EXPECT_EQ(book.value("t-Test (1)!B9"), "6"); // of seven pairs
}

// Rows hidden by a filter, empty columns and texts must not count in any of the tools run here.
// The filter keeps group 1, which hides Bob, whose 50, 70 and 23:00 are far enough from the rest
// to spoil the figures if they slipped in.
TEST_F(StatisticsTools, CountWhatIsSeenAndIsANumber)
{
    TestBook book("Name | Group | A | | B | C\nAnn | 1 | 4 | | 6 | 8:00\nBob | 2 | 50 | | 70 | 23:00\n"
                  "Cai | 1 | 5 | | 9 | 9:00\nDee | 1 | 7 | | 8 | 10:00");
    const Range table = {{0, 0}, {5, 4}};
    qdl_filter_set_condition(qdl_filter_new(book.sheet(), &table), 1,
                             qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_int(1)), true);
    DescriptiveToolSpecs figures;
    figures.input = {{book.sheet(), {{2, 0}, {5, 4}}}};
    figures.labels = figures.summary = true;
    ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_descriptive_engine, figures));
    const std::string sheet = "Descriptive Statistics (1)";
    // Column A without Bob gives (4 + 5 + 7) / 3 and column B (6 + 9 + 8) / 3. The times 8:00,
    // 9:00 and 10:00 average to 9:00; with Bob's 23:00 it would be 12:30.
    expect_figures(book, {{"B2", 16 / 3.0}, {"C2", 23 / 3.0}, {"B14", 3}}, sheet);
    EXPECT_EQ(cell_get_rendered_text(book.cell((sheet + "!D2").c_str())).substr(0, 4), "9:00") << "a mean of times";
    EXPECT_EQ(book.value((sheet + "!E1").c_str()), "") << "an empty column is no variable";

    figures.labels = false;
    figures.input = {{book.sheet(), {{2, 1}, {4, 4}}}};
    ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_descriptive_engine, figures));
    // Without labels a variable is named by its position in the input, not among the variables
    // found: in C2:E5 the empty D is skipped, yet E remains the third column.
    EXPECT_EQ(book.value("Descriptive Statistics (2)!C1"), "Column 3");

    HistogramToolSpecs histogram;
    histogram.input = {{book.sheet(), {{2, 1}, {2, 4}}}};
    histogram.n = 1;
    ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_histogram_engine, histogram));
    EXPECT_EQ(book.value("Histogram (1)!B3"), "3");

    AnovaTwoFactorToolSpecs factors;
    factors.input = {book.sheet(), {{2, 0}, {4, 4}}};
    factors.labels = false;
    ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_anova_two_factor_engine, factors));
    // The row of headings, the hidden row and the empty column all drop out. Three rows of two
    // values remain in rows 4 to 6 of the table, so the sums of the two columns, 16 and 23, stand
    // in rows 8 and 9.
    expect_figures(book, {{"B4", 2}, {"C8", 16}, {"C9", 23}}, "Anova (1)");

    // Results would go around the hidden row, or over it.
    const std::string before = snapshot(book.wb);
    EXPECT_TRUE(run_tool(book, analysis_tool_descriptive_engine, std::make_shared<DescriptiveToolSpecs>(figures),
                         range_output(book.sheet(), {{7, 0}, {7, 0}})));
    EXPECT_EQ(snapshot(book.wb), before);
}

// Results take over the number format of their input where they are in the same unit. Means,
// differences and standard errors of dollars are shown as dollars and those of times as times,
// while test statistics and variances are plain numbers.
TEST_F(StatisticsTools, FiguresLookLikeWhatTheyAreAbout)
{
    TestBook book("$12.50 | $20.00 | 8:00 | 5% | 1,200\n$13.50 | $25.00 | 9:30 | 7% | 33.5\n"
                  "$11.00 | $21.00 | 7:15 | 2% | 950.5\n$12.00 | $22.00 | 8:45 | 3% | 7.25");
    const auto input = [&](int first, int last) { return GlobalRange{book.sheet(), {{first, 0}, {last, 3}}}; };
    const auto run = [&](AnalysisEngine engine, const auto &specs) {
        ASSERT_FALSE(run_on_new_sheet(book, engine, specs));
    };
    // The means are $12.25 and $22.00, hence the difference -$9.75. With the variances 1 and 2 and
    // four values each, z is -9.75 / sqrt(0.75) = -11.2583.
    TwoSampleSpecs samples = {.variables = {input(0, 0), input(1, 1)}, .known_variances = {1, 2}};
    run(analysis_tool_ztest_engine, samples);
    run(analysis_tool_ttest_paired_engine, samples);
    run(analysis_tool_ttest_eqvar_engine, samples);
    run(analysis_tool_ttest_neqvar_engine, samples);
    DescriptiveToolSpecs figures;
    figures.input = {input(0, 3)};
    figures.summary = true;
    run(analysis_tool_descriptive_engine, figures);
    MovingAverageToolSpecs averages;
    // With standard errors on, a variable takes two columns, so the times fill A and B and the
    // percentages start in C. Row 4 averages the second and third value: 9:30 and 7:15 give
    // 8:22:30, and 7% and 2% give 4.5%.
    averages.input = {input(2, 3)};
    averages.interval = 2;
    averages.std_errors = true;
    run(analysis_tool_moving_average_engine, averages);
    RankingToolSpecs ranks;
    ranks.input = {input(4, 4)};
    run(analysis_tool_ranking_engine, ranks);
    // The first row is $12.50 and $20.00: sum $32.50, mean $16.25, variance 2 * 3.75^2 = 28.125,
    // which is in squared dollars and so has no sign.
    run(analysis_tool_anova_two_factor_engine, AnovaTwoFactorToolSpecs{.input = input(0, 1)});
    const std::pair<const char *, const char *> cases[] = {
        {"z-Test (1)!B6", "-$9.75"},
        {"z-Test (1)!B7", "-11.2583"}, // in standard deviations
        {"t-Test (1)!B7", "-$9.75"},
        {"t-Test (1)!B10", "-11.7589"},
        {"t-Test (2)!B9", "-8.13206"},
        {"t-Test (3)!B8", "-8.13206"},
        {"Descriptive Statistics (1)!B3", "$0.52"},
        {"Descriptive Statistics (1)!D3", "0:29"},
        {"Moving Average (1)!A4", "8:22"},
        {"Moving Average (1)!B4", "0:57"},
        {"Moving Average (1)!C4", "4.5%"},
        {"Ranks (1)!B2", "1,200"},
        {"Ranks (1)!B4", "33.5"},
        {"Anova (1)!C4", "$32.50"},
        {"Anova (1)!D4", "$16.25"},
        {"Anova (1)!E4", "28.125"},
    };
    // Only the beginning of the shown text is compared, so further decimals or seconds may follow.
    for (const auto &[place, shown] : cases)
        EXPECT_EQ(cell_get_rendered_text(book.cell(place)).substr(0, strlen(shown)), shown) << place;
}

// A tool that needs more room than the chosen cells must ask first, and a no must leave the book
// as it was. The results would run over D3, which holds a 9.
TEST_F(StatisticsTools, AskBeforeTheyTakeMoreThanTheChosenCellOrLeaveSomethingOut)
{
    TestBook book("1 | | 5\n2\n3 | | | 9");
    sheet_col_set_size_pixels(book.sheet(), 2, 220, true);
    DescriptiveToolSpecs figures;
    figures.input = {{book.sheet(), {{0, 0}, {0, 2}}}};
    figures.summary = true;
    AnalysisOutput output = range_output(book.sheet(), {{2, 0}, {2, 0}});
    bool answer = false;
    // The answer is captured by reference, so changing the variable later changes what the same
    // callback replies.
    output.ask = [&](const char *) { return answer; };
    const std::string before = snapshot(book.wb);
    for (const int last : {0, 1}) { // of the chosen rows: too few for all results
        output.rows = last + 1;
        EXPECT_TRUE(
            run_tool(book, analysis_tool_descriptive_engine, std::make_shared<DescriptiveToolSpecs>(figures), output));
        EXPECT_EQ(snapshot(book.wb), before) << last;
    }
    output.rows = 1;
    answer = true;
    EXPECT_FALSE(
        run_tool(book, analysis_tool_descriptive_engine, std::make_shared<DescriptiveToolSpecs>(figures), output));
    // D2 is the mean of 1, 2 and 3, which shows that the results start at C1 with their names in C
    // and the figures in D.
    EXPECT_EQ(book.value("D2"), "2");
    EXPECT_EQ(sheet_col_get_info(book.sheet(), 2)->size_pixels, 220) << "a person has chosen it";
}

// Samples are drawn from the seven numbers of one row, the text x being passed over. The first
// part takes values at a fixed period, the second draws at random.
TEST_F(StatisticsTools, TakeSamples)
{
    TestBook book("1 | 2 | x | 3 | 4 | 5 | 6 | 7");
    SamplingToolSpecs specs;
    specs.input = {{book.sheet(), {{0, 0}, {7, 0}}}};
    specs.group_by = GROUP_BY_ROW;
    specs.periodic = true;
    // In a periodic sample this is the period: of 1 to 7 every second number is taken, which gives
    // 2, 4 and 6, and the 7 left at the end gives nothing.
    specs.size = 2;
    ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_sampling_engine, specs));
    EXPECT_EQ(book.value("Sample (1)!A1"), "Row 1");
    expect_figures(book, {{"A2", 2}, {"A3", 4}, {"A4", 6}}, "Sample (1)");
    EXPECT_EQ(book.value("Sample (1)!A5"), "");

    // A period of 8 is longer than the seven numbers, so the tool refuses, and the count of 2
    // sheets shows that no empty result sheet stays behind.
    specs.size = 8;
    EXPECT_TRUE(run_on_new_sheet(book, analysis_tool_sampling_engine, specs));
    EXPECT_EQ(workbook_sheet_count(book.wb), 2);

    // Now the size means the number of draws, and two samples go side by side into A and B.
    specs.periodic = false;
    specs.number = 2;
    ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_sampling_engine, specs));
    for (const char *col : {"A", "B"}) {
        double sum = 0;
        for (int row = 2; row <= 8; ++row)
            sum += std::stod(book.value(("Sample (2)!" + std::string(col) + std::to_string(row)).c_str()));
        // Values are drawn without being put back, so seven draws use up 1 to 7 in some order and
        // add up to 28. The eighth finds nothing left and must say #N/A.
        EXPECT_EQ(sum, 28);
        EXPECT_EQ(book.value(("Sample (2)!" + std::string(col) + "9").c_str()), "#N/A");
    }
}

TEST_F(StatisticsTools, AnalyseVariancesOfOneFactor)
{
    TestBook book("1 | 2 | 3\n2 | 4 | 6\n5 | 6 | 7");
    AnovaSingleToolSpecs specs;
    specs.input = {{book.sheet(), {{0, 0}, {2, 2}}}};
    specs.group_by = GROUP_BY_ROW;
    // The groups are rows with means 2, 4 and 6 around 4. Between them the sum of squares is 3 *
    // (4 + 0 + 4) = 24, within them 2 + 8 + 2 = 12, so F = (24 / 2) / (12 / 6) = 6, and p is (1 +
    // 6 * 2 / 6)^-3 = 1 / 27.
    const Figures figures = {{"C12", 2}, {"E12", 6}, {"F12", 1 / 27.0}, {"G12", 5.1432528497847197}};
    ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_anova_single_engine, specs));
    expect_figures(book, figures, "Anova (1)");
    expect_figures(book, {{"D6", 4}, {"B12", 24}, {"B13", 12}, {"C13", 6}, {"B14", 36}, {"C14", 8}}, "Anova (1)");

    // What a range has no room for stands in the formulas that need it.
    const auto in_range = std::make_shared<AnovaSingleToolSpecs>(specs);
    // The range A21:G32 ends with the twelfth row of results, so the row with the variance within
    // groups, which F divides by, is cut off. F, p and the critical value must still come out the
    // same.
    ASSERT_FALSE(
        run_tool(book, analysis_tool_anova_single_engine, in_range, range_output(book.sheet(), {{0, 20}, {6, 31}})));
    expect_figures(book, {{"B32", 24}, {"E32", 6}, {"F32", 1 / 27.0}, {"G32", 5.1432528497847197}});
}

TEST_F(StatisticsTools, AnalyseVariancesOfTwoFactors)
{
    TestBook book(" | a | b | c\nu | 1 | 3 | 4\n | 2 | 5 | 4\n | 3 | 4 | 7\nv | 2 | 6 | 9\n | 4 | 7 | 8\n | x | 8 | 7");
    AnovaTwoFactorToolSpecs specs;
    specs.input = {book.sheet(), {{0, 0}, {3, 6}}};
    specs.labels = true;
    // Three rows of the sheet form one level of the first factor, so the label u or v stands just
    // once per block.
    specs.replication = 3;
    ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_anova_two_factor_engine, specs));
    // The cell of v and a holds 2, 4 and a text: count 2, sum 6, mean 3, variance 2. That leaves
    // 17 values and 17 - 6 = 11 degrees of freedom within cells. The sums of squares for the
    // factors weigh the cell means by the replication of 3: the level means 11 / 3 and 6 give
    // 24.5. The total is the sum of the four parts, 24.5 + 52 + 4 + 16 = 96.5.
    expect_figures(book,
                   {{"B11", 2},
                    {"B12", 6},
                    {"B13", 3},
                    {"B14", 2},
                    {"E17", 17},
                    {"B25", 24.5},
                    {"B26", 52},
                    {"B27", 4},
                    {"B28", 16},
                    {"C28", 11},
                    {"E25", 16.84375},
                    {"F26", 0.00034983308887754889},
                    {"G26", 3.9822979570944856},
                    {"B30", 96.5}},
                   "Anova (1)");
    EXPECT_EQ(book.value("Anova (1)!C3") + book.value("Anova (1)!A10"), "bv");

    specs.replication = 1;
    specs.labels = false;
    specs.input.range = {{1, 1}, {3, 3}};
    ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_anova_two_factor_engine, specs));
    // Without replication the remainder serves as the error: 24 in total, less 6 for rows and 14
    // for columns, leaves 4 over 4 degrees of freedom, hence the 1 in D17. F for rows is then 3 /
    // 1.
    expect_figures(book,
                   {{"C4", 8},
                    {"E4", 7 / 3.0},
                    {"B15", 6},
                    {"E15", 3},
                    {"F16", 0.049382716049382716},
                    {"G16", 6.9442719099991588},
                    {"D17", 1},
                    {"B18", 24}},
                   "Anova (2)");
    EXPECT_EQ(book.value("Anova (2)!A8"), "Column 1");

    const struct {
        Range input;
        // The cases are one column without and with replication, a single level of three rows,
        // five rows that don't divide by 3, and a block with a text where a number is needed. The
        // last one fails without setting a code.
        int replication, err;
    } refused[] = {{{{1, 1}, {1, 3}}, 1, 3},
                   {{{1, 1}, {1, 6}}, 3, 4},
                   {{{1, 1}, {3, 3}}, 3, 5},
                   {{{1, 1}, {3, 5}}, 3, 6},
                   {{{1, 4}, {3, 6}}, 1, 0}}; // a text
    for (const auto &[input, replication, err] : refused) {
        // The specs are shared with the run, because the engine reports the reason for a refusal
        // in their err.
        const auto bad = std::make_shared<AnovaTwoFactorToolSpecs>(
            AnovaTwoFactorToolSpecs{.input = {book.sheet(), input}, .replication = replication});
        EXPECT_TRUE(run_tool(book, analysis_tool_anova_two_factor_engine, bad, {}));
        EXPECT_EQ(bad->err, err);
    }
    EXPECT_EQ(workbook_sheet_count(book.wb), 3);
}

// Values of y and the x variables are matched by row, and a row is used if all of them are
// numbers. With both a and b, the rows with x and with the gap in a drop out, so 5 of 7 remain and
// the error has 5 - 3 = 2 degrees of freedom.
TEST_F(StatisticsTools, FitAVariable)
{
    TestBook book("y | a | b\n3 | 1 | 2\n4 | 2 | 1\n8 | 3 | 4\n1 | x | 5\n9 | 4 | 3\n15 | 6 | 7\n7 |  | 1");
    RegressionToolSpecs specs;
    specs.input = {{book.sheet(), {{1, 0}, {2, 7}}}};
    specs.y_input = {book.sheet(), {{0, 0}, {0, 7}}};
    specs.labels = true;
    ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_regression_engine, specs));
    expect_figures(book,
                   {{"B4", 0.99974966830658912},
                    {"B6", 0.99899879855826992},
                    {"B7", 0.15075567228888181},
                    {"B8", 5},
                    {"C12", 90.754545454545455},
                    {"D13", 0.045454545454545455 / 2},
                    {"E12", 1996.6},
                    {"F12", 0.00050060072086503805},
                    {"B17", -0.045454545454545455},
                    {"C18", 0.082728521469096799},
                    {"D18", 20.878805720200732},
                    {"E18", 0.0022861116452565866},
                    {"F19", 0.38440892266584783},
                    {"G19", 0.9792274409705158}},
                   "Regression (1)");
    EXPECT_EQ(book.value("Regression (1)!A19") + book.value("Regression (1)!G16"), "bUpper 95%");

    specs.intercept = false;
    // In floating point this difference is slightly off 0.025, so the heading must round it to say
    // 97.5%. With no intercept fitted, its row shows 0 as the coefficient and #N/A as the standard
    // error.
    specs.alpha = 1 - 0.975;
    specs.input = {{book.sheet(), {{2, 0}, {2, 7}}}};
    ASSERT_FALSE(run_on_new_sheet(book, analysis_tool_regression_engine, specs));
    EXPECT_EQ(book.value("Regression (2)!B17") + book.value("Regression (2)!C17") + book.value("Regression (2)!F16"),
              "0#N/ALower 97.5%");

    const struct {
        Range x, y;
        int err;
    } refused[] = {{{{1, 0}, {2, 2}}, {{0, 0}, {0, 2}}, 2},  // too few
                   {{{1, 0}, {2, 7}}, {{0, 0}, {0, 6}}, 2},  // no pairs
                   {{{3, 0}, {3, 7}}, {{0, 0}, {0, 7}}, 2}}; // nothing there
    for (const auto &[x, y, err] : refused) {
        const auto bad = std::make_shared<RegressionToolSpecs>();
        bad->input = {{book.sheet(), x}};
        bad->y_input = {book.sheet(), y};
        EXPECT_TRUE(run_tool(book, analysis_tool_regression_engine, bad, {}));
        EXPECT_EQ(bad->err, err);
    }
    EXPECT_EQ(workbook_sheet_count(book.wb), 3);
}

// What a dialog fills in by itself depends on the selection and the input: ranges, labels, and
// whether formulas are possible. Three dialogs are opened in turn over the same table, and a
// choice made by hand must win over later proposals.
TEST_F(DialogTest, ToolsProposeWhatSuitsTheInput)
{
    RealWindow window("Before | After\n3 | 1\n4 | 5\n6 | 2");
    const CellPos corner = {0, 0};
    // Selects A1:B4, two columns with headings. The paired test must split this into one range per
    // sample, headings included, while shuffling must start at row 2 so that the headings stay in
    // place.
    sv_selection_set(window.view(), &corner, 0, 0, 1, 3);
    dialog_ttest_tool(window.wbcg, window.book.sheet(), TTEST_PAIRED);
    const OpenDialog test(window, "analysistools-ttest-dialog");
    const auto entry = [](const OpenDialog &dialog, int row) {
        return QDL_EXPR_ENTRY(gtk_grid_get_child_at(GTK_GRID(dialog["input-table"]), 1, row));
    };
    EXPECT_STREQ(qdl_expr_entry_get_text(entry(test, 0)), "Sheet1!A1:A4");
    EXPECT_STREQ(qdl_expr_entry_get_text(entry(test, 1)), "Sheet1!B1:B4");
    test.press("cancel_button");

    dialog_shuffle(window.wbcg);
    const OpenDialog shuffle(window, "shuffle-dialog");
    EXPECT_TRUE(gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(shuffle["shuffle_rows"])));
    EXPECT_STREQ(qdl_expr_entry_get_text(entry(shuffle, 0)), "Sheet1!A2:B4");
    shuffle.press("cancel_button");

    // An empty cell away from the table gives the dialog no headings to find, so the labels button
    // starts out off.
    window.click("D9");
    dialog_descriptive_stat_tool(window.wbcg, window.book.sheet());
    const OpenDialog figures(window, "analysistools-descriptive-stats-dialog");
    const auto is_on = [&](const char *id) {
        return gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(figures[id])) != 0;
    };
    const auto put = [&] { return gtk_combo_box_get_active(GTK_COMBO_BOX(figures["put_menu"])); };
    EXPECT_FALSE(is_on("labels_button"));
    // Changing the input text makes the dialog look for headings again, and it switches labels on.
    // After the button has been set by hand, the same kind of change must leave it alone.
    qdl_expr_entry_load_from_text(entry(figures, 0), "A1:B4");
    EXPECT_TRUE(is_on("labels_button"));
    figures.choose("labels_button", false);
    qdl_expr_entry_load_from_text(entry(figures, 0), "A1:A4");
    EXPECT_FALSE(is_on("labels_button")) << "somebody has chosen";

    // Entry 1 of the menu puts formulas and entry 0 puts values. Going to a new workbook forces
    // values, and coming back to a new sheet restores formulas.
    EXPECT_EQ(put(), 1);
    figures.choose("newworkbook-button");
    EXPECT_EQ(put(), 0) << "formulas would read a workbook that isn't open";
    figures.choose("newsheet-button");
    EXPECT_EQ(put(), 1);

    const auto warns = [&] { return gtk_widget_get_visible(figures["warnings"]) != 0; };
    EXPECT_FALSE(warns());
    const Range table = {{0, 0}, {1, 3}};
    qdl_filter_set_condition(qdl_filter_new(window.book.sheet(), &table), 1,
                             qdl_filter_condition_new_single(FILTER_OP_GT, value_new_int(1)), true);
    // The filter hides row 2, where After is 1. The range is entered anew so that the dialog
    // checks its input again after the filter was set.
    qdl_expr_entry_load_from_text(entry(figures, 0), "A1:B4");
    EXPECT_TRUE(warns()) << "formulas can't leave out hidden rows";
    gtk_combo_box_set_active(GTK_COMBO_BOX(figures["put_menu"]), 0);
    EXPECT_FALSE(warns());
}

TEST_F(DialogTest, TestsOfMeansAskForWhatTheyNeed)
{
    RealWindow window("x | y\n3 | 1\n4 | 5");
    window.drag("A3", "A1");
    dialog_ttest_tool(window.wbcg, window.book.sheet(), TTEST_PAIRED);
    const OpenDialog dialog(window, "analysistools-ttest-dialog");
    const auto entry = [&](int row) {
        return QDL_EXPR_ENTRY(gtk_grid_get_child_at(GTK_GRID(dialog["input-table"]), 1, row));
    };
    const auto complaint = [&] { return std::string(gtk_label_get_text(GTK_LABEL(dialog["warnings"]))); };
    // The selection is one column, so the second sample is still missing and the button can't be
    // pressed.
    EXPECT_FALSE(dialog.is_sensitive("ok_button"));
    EXPECT_FALSE(gtk_widget_get_visible(dialog["known-button"]));
    // With labels on, the single cell B1 is taken up by the heading, and no value is left.
    qdl_expr_entry_load_from_text(entry(1), "B1");
    dialog.choose("labels_button");
    EXPECT_EQ(complaint(), "There are no values beside the labels.");
    qdl_expr_entry_load_from_text(entry(1), "B1:B3");
    dialog.type("one_alpha", "2");
    EXPECT_EQ(complaint(), "The alpha value should be a number between 0 and 1.");
    dialog.type("one_alpha", "5%");
    EXPECT_TRUE(dialog.is_sensitive("ok_button"));

    // The checks go on through the same dialog object, and the ranges and labels entered above are
    // not entered again. The heading y in the result shows that they still apply to the z-test.
    dialog_ttest_tool(window.wbcg, window.book.sheet(), TTEST_ZTEST);
    EXPECT_TRUE(gtk_widget_get_visible(dialog["var2-variance"]));
    dialog.type("var1-variance", "2");
    // Pressing must do nothing while one variance is missing, so the book keeps its single sheet.
    dialog.press("ok_button"); // the other variance isn't known
    EXPECT_EQ(workbook_sheet_count(window.book.wb), 1);
    dialog.type("var2-variance", "3");
    dialog.press("ok_button");
    EXPECT_EQ(window.book.value("z-Test (1)!C1"), "y");
    // C3 is the known variance of the second sample, the 3 typed above.
    EXPECT_EQ(window.book.value("z-Test (1)!C3"), "3");
}
