/*
 * Runs the number tools on small books and compares what they write with results worked out by
 * hand. Most tests of the transforms and the histogram go through run_over, which also checks undo
 * and redo on every run. Random draws need a fixed seed and a fresh process, so they run as death
 * tests through draw_seeded. The shuffling tests build a DataShuffling first and then run it,
 * which lets them replace its random order by a known one.
 */
#include "core/command/question.h"
#include "core/format/format_render.h"
#include "core/format/recognise.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/sheet_update.h"
#include "core/style/style.h"
#include "support/open_dialog.h"
#include "support/tool_run.h"
#include "tools/dao.h"
#include "tools/histogram.h"
#include "tools/random_numbers.h"
#include "tools/sampling.h"
#include "tools/shuffle.h"
#include "tools/tools.h"
#include "tools/transforms.h"

#include <gmock/gmock.h>

#include <numeric>

// Runs a tool over a range of the first sheet, and answers what it has written from D1 on.
template <class Specs>
static std::string run_over(const char *cells, const Range &input, const Range &result, AnalysisEngine engine,
                            Specs specs, const Range &output = {{3, 0}, {3, 0}})
{
    // The book lives just for this call, so callers give their ranges without a sheet and it is
    // filled in here.
    TestBook book(cells);
    specs.input = {{book.sheet(), input}};
    // Only the histogram has a second range to read, the bins, which callers pass with a null
    // sheet.
    if constexpr (std::is_same_v<Specs, HistogramToolSpecs>)
        if (specs.bin)
            specs.bin->sheet = book.sheet();
    const std::string before = snapshot(book.wb);
    EXPECT_FALSE(run_tool(book, engine, std::make_shared<Specs>(specs), range_output(book.sheet(), output)));
    // Undoes and redoes before the table is read, so the answer is what the redo has written.
    expect_undone_and_redone(book, before);
    return table(book, result);
}

static const char five_numbers[] = "3\n5\n4\n8\n10";
// Ranges are {column, row} pairs counted from 0: column is A1:A5, and the other two are D1:E6 and
// D1:E7, a heading with five or six rows below it.
static const Range column = {{0, 0}, {0, 4}}, six_rows = {{3, 0}, {4, 5}}, seven_rows = {{3, 0}, {4, 6}};

// The default interval of 3 gives (3 + 5 + 4) / 3 = 4 in the third row, and the rows before it
// have too few numbers. The standard error needs three averages as well, so it first appears in
// the fifth row: the root of (0² + 2.33² + 2.67²) / 3, about 2.05.
TEST(Transforms, SmoothNumbers)
{
    MovingAverageToolSpecs averages;
    averages.std_errors = true;
    EXPECT_EQ(run_over(five_numbers, column, six_rows, analysis_tool_moving_average_engine, averages),
              "Column 1 | Standard Error\n#N/A | #N/A\n#N/A | #N/A\n4 | #N/A\n5.66666666667 | #N/A\n7.33333333333 | "
              "2.0457725155\n");
    // An interval far longer than the input must simply yield #N/A.
    averages.interval = 2000000000;
    EXPECT_EQ(run_over("3", {{0, 0}, {0, 0}}, {{3, 0}, {3, 1}}, analysis_tool_moving_average_engine, averages),
              "Column 1\n#N/A\n");
    // Results stand beside their numbers, also behind a missing one.
    averages.interval = 2;
    // The gap gets #N/A, and the next average reaches across it: (5 + 4) / 2 = 4.5. The text in
    // the last row gets an empty cell instead.
    EXPECT_EQ(run_over("3\n5\n\n4\nx", column, six_rows, analysis_tool_moving_average_engine, averages),
              "Column 1 | Standard Error\n#N/A | #N/A\n4 | #N/A\n#N/A | #N/A\n4.5 | 0.790569415042\n | \n");
    // What stands below a chosen row that is too short for them stays.
    averages.std_errors = false;
    EXPECT_EQ(run_over("3\n5 |  |  | rent", column, {{3, 0}, {3, 1}}, analysis_tool_moving_average_engine, averages,
                       {{3, 0}, {4, 0}}),
              "Column 1\nrent\n");
    // Of a whole column, what an older run has left goes, and another table doesn't.
    EXPECT_EQ(run_over("3\n5\n\n |  |  | old\n |  |  | old\n\n |  |  | rent", {{0, 0}, {0, 1}}, {{3, 0}, {3, 6}},
                       analysis_tool_moving_average_engine, averages, {{3, 0}, {3, SHEET_MAX_ROWS - 1}}),
              "Column 1\n#N/A\n4\n\n\n\nrent\n");
    // A row, with its name and a text in between.
    averages.interval = 1;
    averages.group_by = GROUP_BY_ROW;
    averages.labels = true;
    // By rows the results still go down a column: the label becomes the heading, an interval of 1
    // repeats the 5, and the text leaves its place empty.
    EXPECT_EQ(
        run_over("name | 5 | x", {{0, 0}, {2, 0}}, {{3, 0}, {3, 2}}, analysis_tool_moving_average_engine, averages),
        "name\n5\n\n");

    ExpSmoothingToolSpecs smoothing;
    // The damping factor weighs the previous forecast and the rest weighs the previous number: 0.7
    // * 5 + 0.3 * 3 = 4.4, then 0.7 * 4 + 0.3 * 4.4 = 4.12. Each forecast stands beside the number
    // it predicts. The error in the last row comes from the three forecasts before it, the root of
    // (2² + 0.4² + 3.88²) / 3.
    smoothing.damp_fact = 0.3;
    smoothing.std_errors = true;
    EXPECT_EQ(run_over(five_numbers, column, six_rows, analysis_tool_exponential_smoothing_engine, smoothing),
              "Column 1 | \n#N/A | #N/A\n3 | #N/A\n4.4 | #N/A\n4.12 | #N/A\n6.836 | 2.53077063362\n");
    smoothing.std_errors = false;
    // A gap doesn't restart the smoothing: the 5 behind it is still predicted from the 3, and 4.4
    // follows as without the gap.
    EXPECT_EQ(run_over("3\n\n5\n4", column, {{3, 0}, {3, 4}}, analysis_tool_exponential_smoothing_engine, smoothing),
              "Column 1\n#N/A\n#N/A\n3\n4.4\n");
}

// A point is the place in the input, with the text counted, so the second 9 is point 4. The
// percentile is (count - rank) / (count - 1) over the numbers alone: for the 7 it is (4 - 3) / (4
// - 1).
TEST(Transforms, RankNumbers)
{
    RankingToolSpecs specs;
    const Range result = {{3, 0}, {6, 4}};
    EXPECT_EQ(run_over("7\n9\nx\n9\n2", column, result, analysis_tool_ranking_engine, specs),
              "Point | Column 1 | Rank | Percentile\n2 | 9 | 1 | 1\n4 | 9 | 1 | 1\n1 | 7 | 3 | 0.333333333333\n5 | 2 | "
              "4 | 0\n");
    // Ties now share the mean of their places, (1 + 2) / 2 = 1.5, but their percentile must stay
    // at 1 as before.
    specs.av_ties = true;
    EXPECT_EQ(run_over("9\n9", column, {{3, 1}, {6, 2}}, analysis_tool_ranking_engine, specs),
              "1 | 9 | 1.5 | 1\n2 | 9 | 1.5 | 1\n");
    // A single number would make the percentile 0 / 0, which has to show as an error.
    EXPECT_EQ(run_over("9", column, {{3, 1}, {6, 1}}, analysis_tool_ranking_engine, specs), "1 | 9 | 1 | #NUM!\n");
    EXPECT_EQ(run_over("a\nb", column, {{3, 0}, {6, 1}}, analysis_tool_ranking_engine, specs),
              "Point | Column 1 | Rank | Percentile\n |  |  | \n");
}

// Five numbers are filled up with zeros to the next power of two and the sums are divided by that
// length: 15 / 8 = 1.875 comes first. The expected table shows the first five of the eight
// results.
TEST(Transforms, FindFrequencies)
{
    EXPECT_EQ(run_over("1\n2\n3\n4\n5", column, seven_rows, analysis_tool_fourier_engine, FourierToolSpecs()),
              "Column 1 | \nReal | Imaginary\n1.875 | 0\n-0.676776695297 | -0.90533008589\n0.375 | 0.25\n"
              "-0.323223304703 | -0.15533008589\n0.375 | 0\n");
    const std::vector<std::complex<double>> numbers = {{1, 2}, {0, -3}, {5, 0}, {7, 1}};
    // The way back must undo both the signs and the scaling, or the numbers would return too small
    // or too large by a factor of 4.
    const auto back = fourier_transform(fourier_transform(numbers, false), true);
    for (size_t i = 0; i < numbers.size(); ++i)
        EXPECT_LT(std::abs(back[i] - numbers[i]), 1e-14);
}

// A limit belongs to the bin below it: 0, 3 and 5 all count for 5. The text counts nowhere, so the
// share is 3 of 4 and not 3 of 5.
TEST(Histogram, CountsIntoBins)
{
    HistogramToolSpecs specs;
    specs.n = 2;
    specs.percentage = specs.cumulative = true;
    EXPECT_EQ(run_over("0\n3\n5\n10\nx", column, {{3, 0}, {6, 4}}, analysis_tool_histogram_engine, specs),
              "Bin | Frequency | % | Cumulative %\n<0 | 0 | 0 | 0\n5 | 3 | 0.75 | 0.75\n10 | 1 | 0.25 | 1\n>10 | 0 | 0 "
              "| 1\n");
    specs = {};
    // B1:C3 holds names and limits in no order. Sorted by limit they are low 10, mid 20 and high
    // 30, and 31, 32 and 33 are left for "More". Pareto then puts the highest counts first, while
    // mid and high, with one each, keep the order of their limits.
    specs.bin = GlobalRange{nullptr, {{1, 0}, {2, 2}}};
    specs.bin_labels = specs.pareto = true;
    EXPECT_EQ(run_over("5 | high | 30\n10 | low | 10\n15 | mid | 20\n30\n31\n32\n33", {{0, 0}, {0, 6}},
                       {{3, 0}, {4, 4}}, analysis_tool_histogram_engine, specs),
              " | Frequency\nMore | 3\nlow | 2\nmid | 1\nhigh | 1\n");
}

// Typed, and as sums that aren't quite what they look like.
TEST(Histogram, CountsWhatLooksLikeALimit)
{
    // The formula for 3 * 0.1 yields 0.30000000000000004. Compared strictly, it would leave the
    // bin of 0.3 for the next one, and the two inputs would give different counts.
    std::string typed, summed;
    for (int i = 0; i <= 10; ++i) {
        typed += text_printf("%g\n", i / 10.);
        summed += text_printf("=%d*0.1\n", i);
    }
    HistogramToolSpecs specs;
    specs.n = 10;
    for (const std::string &cells : {typed, summed})
        EXPECT_EQ(run_over(cells.c_str(), {{0, 0}, {0, 10}}, {{4, 1}, {4, 12}}, analysis_tool_histogram_engine, specs),
                  "0\n2\n1\n1\n1\n1\n1\n1\n1\n1\n1\n0\n");
}

// Limits take the format of the data, refined where that would hide something: halfway from 1.1 to
// 3.6 is 2.35, which needs a second decimal, while halfway from 1.1 to 3.5 is 2.3 and doesn't.
// Dates gain a time and times gain seconds in the same way. The outer "<" and ">" labels keep the
// plain format.
TEST(Histogram, ShowsItsLimitsAsTheyAre)
{
    const struct {
        const char *cells, *format, *limits;
        int n;
        const char *edited; // the first one between
    } cases[] = {
        {"1.1\n2.1\n3.6", "0.0", "<1.1 2.35 3.60 >3.6", 2, "2.35"},
        {"1.1\n2.1\n3.5", "0.0", "<1.1 2.3 3.5 >3.5", 2, "2.3"},
        {"1\n2\n3", "0", "<1 1.6667 2.3333 3.0000 >3", 3, "1.6666666666666667"},
        {"10%\n11%", "0%", "<10% 10.5% 11.0% >11%", 2, "10.5%"},
        {"2025-12-01\n2025-12-04", "m/d/yy", "<12/1/25 12/2/25 12:00 12/4/25 0:00 >12/4/25", 2, "12/2/25 12:00"},
        {"26:00\n26:01", "[h]:mm", "<26:00 26:00:30 26:01:00 >26:01", 2, "26:00:30"},
    };
    for (const auto &c : cases) {
        TestBook book(c.cells);
        const Range data = {{0, 0}, {0, 2}};
        QdlStyle *style = mstyle_new();
        mstyle_set_format_text(style, c.format);
        sheet_apply_style(book.sheet(), &data, style);
        auto specs = std::make_shared<HistogramToolSpecs>();
        specs->input = {{book.sheet(), data}};
        specs->n = c.n;
        ASSERT_FALSE(
            run_tool(book, analysis_tool_histogram_engine, specs, range_output(book.sheet(), {{3, 0}, {3, 0}})));
        std::string limits;
        // Row 0 is the heading; below it come n limits between the two outer labels.
        for (int row = 1; row <= c.n + 2; ++row)
            limits += (row > 1 ? " " : "") + cell_get_rendered_text(sheet_cell_get(book.sheet(), 3, row));
        EXPECT_EQ(limits, c.limits) << c.cells;
        // D3 is the first limit between minimum and maximum. Its content must have the full
        // precision even if its display is rounded, as with 1.6667.
        EXPECT_EQ(book.entered("D3"), c.edited);
    }
}

// Input and output are the same A1:A5. Each tool has to notice this before it writes, which the
// unchanged snapshot proves.
TEST(Tools, RefuseToReplaceWhatTheyRead)
{
    TestBook book("3\n5\n4\n8\n10");
    const std::string before = snapshot(book.wb);
    // Takes specs by value, so that one lambda can set the input for every type of specs.
    const auto refuses = [&](AnalysisEngine engine, auto specs) {
        specs.input = {{book.sheet(), column}};
        EXPECT_TRUE(
            run_tool(book, engine, std::make_shared<decltype(specs)>(specs), range_output(book.sheet(), column)));
        EXPECT_EQ(snapshot(book.wb), before);
    };
    refuses(analysis_tool_moving_average_engine, MovingAverageToolSpecs());
    refuses(analysis_tool_exponential_smoothing_engine, ExpSmoothingToolSpecs());
    refuses(analysis_tool_sampling_engine, SamplingToolSpecs());
    HistogramToolSpecs histogram;
    histogram.n = 3;
    refuses(analysis_tool_histogram_engine, histogram);
}

// Checks three refusals: bins spread over two columns though no labels are asked for, bins with a
// text among them, and an upper bound of 4 that lies below the smallest number, 5.
TEST(Histogram, RefusesBinsBeforeAnythingChanges)
{
    TestBook book("5 | 10 | 20\n6 | x");
    const std::string before = snapshot(book.wb);
    const auto error = [&](const Range *bin, std::optional<double> max) {
        auto specs = std::make_shared<HistogramToolSpecs>();
        specs->input = {{book.sheet(), {{0, 0}, {0, 1}}}};
        specs->n = 3;
        specs->max = max;
        if (bin)
            specs->bin = GlobalRange{book.sheet(), *bin};
        EXPECT_TRUE(run_tool(book, analysis_tool_histogram_engine, specs, {}));
        EXPECT_EQ(snapshot(book.wb), before);
        // The specs are shared with the engine, so the reason it noted is still there after the
        // run.
        return specs->err;
    };
    const Range row = {{1, 0}, {2, 0}}, text = {{1, 0}, {1, 1}};
    EXPECT_EQ(error(&row, {}), HISTOGRAM_BAD_BINS);
    EXPECT_EQ(error(&text, {}), HISTOGRAM_BAD_BINS);
    EXPECT_EQ(error(nullptr, 4), HISTOGRAM_BAD_BOUNDS);
}

// ---- Random order and random numbers

static const RandomDistribution &distribution(std::string_view name)
{
    // The name must be in the list, as the search result is dereferenced directly.
    return *std::ranges::find(random_distributions(), name, &RandomDistribution::name);
}

// In a process of its own, where nothing has been drawn yet.
[[noreturn]] static void draw_seeded(const char *cells, const std::function<void(TestBook &book)> &run,
                                     const char *wanted, const Range &where)
{
    // Has to come before the first draw, so that the sequence is the same on each run.
    g_setenv("QUADREL_PRNG_SEED", "42", true);
    TestBook book(cells);
    const std::string before = snapshot(book.wb);
    run(book);
    expect_undone_and_redone(book, before);
    EXPECT_EQ(table(book, where), wanted);
    // The exit code is how the parent process learns of failed expectations in here: 0 if all
    // held, otherwise 1.
    _exit(testing::Test::HasFailure()); // what the process still holds is no leak
}

TEST(RandomNumbers, FillColumnsAndCanBeRedone)
{
    // The "threadsafe" style starts the test program anew for each death test instead of merely
    // forking, so the child doesn't inherit a generator that earlier tests have used.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto fill = [](const char *name, double par1, double par2) {
        return [=](TestBook &book) {
            auto specs = std::make_shared<RandomToolSpecs>();
            specs->distribution = &distribution(name);
            specs->par1 = par1;
            specs->par2 = par2;
            // Values and weights for the discrete distribution, which needn't add up to 1: 2, 1
            // and 1 will do. The uniform one gets the same range, though it is empty there.
            specs->table = {book.sheet(), {{0, 0}, {1, 2}}};
            specs->variables = specs->count = 2;
            EXPECT_FALSE(run_tool(book, tool_random_engine, specs, range_output(book.sheet(), {{3, 0}, {3, 0}})));
        };
    };
    const auto succeeds = testing::ExitedWithCode(0);
    const Range result = {{3, 0}, {4, 1}};
    EXPECT_EXIT(draw_seeded("", fill("Uniform Integer", 1, 3), "1 | 3\n2 | 1\n", result), succeeds, "");
    EXPECT_EXIT(draw_seeded("A | 2\nB | 1\nC | 1", fill("Discrete", 0, 0), "A | C\nB | A\n", result), succeeds, "");
    // Shuffling draws from the same seeded generator, so its order is fixed here too.
    EXPECT_EXIT(draw_seeded("1\n2\n3\n4\n5",
                            [](TestBook &book) {
                                const Range range = {{0, 0}, {0, 4}};
                                (void)data_shuffling_run(book.wbc, data_shuffling(book.sheet(), range, SHUFFLE_ROWS));
                            },
                            "1\n4\n5\n2\n3\n", {{0, 0}, {0, 4}}),
                succeeds, "");
}

// Equal bounds make the uniform number certain, a 5, and the x below the single chosen cell must
// stay. After that the discrete distribution has to reject four tables, each with its own
// complaint.
TEST(RandomNumbers, StayInTheirPlaceAndRefuseBadTables)
{
    TestBook book("\nx\n | A | 0\n | B | 0\n | C | -1\n | D | y\n | | 2");
    auto specs = std::make_shared<RandomToolSpecs>();
    specs->distribution = &distribution("Uniform");
    specs->par1 = specs->par2 = 5;
    ASSERT_FALSE(run_tool(book, tool_random_engine, specs, range_output(book.sheet(), {{0, 0}, {0, 0}})));
    EXPECT_EQ(book.value("A1") + book.value("A2"), "5x");

    // Rows count from 0, so 2 to 3 means B3:C4, where both weights are 0. Adding row 4 brings in
    // the -1, which has to be reported instead of the sum.
    const struct {
        int first, last;
        const char *complaint;
    } cases[] = {
        {2, 3, "The probabilities may not all be 0!"},
        {2, 4, "The probability input range contains a negative number.\nAll probabilities must be non-negative!"},
        {5, 5,
         "The probability input range contains a non-numeric value.\nAll probabilities must be non-negative numbers."},
        {6, 6, "None of the values in the value range may be empty!"}};
    for (const auto &[first, last, complaint] : cases) {
        specs->distribution = &distribution("Discrete");
        specs->table = {book.sheet(), {{1, first}, {2, last}}};
        EXPECT_TRUE(run_tool(book, tool_random_engine, specs, {}));
        EXPECT_THAT(book.wbc->errors.back(), testing::HasSubstr(complaint));
    }
}

// The parameter labels change with the distribution, so their access keys have to be compared for
// each choice; an empty text means that no two share one.
TEST_F(DialogTest, ParametersOfDistributionsHaveKeysOfTheirOwn)
{
    RealWindow window;
    dialog_random_tool(window.wbcg, window.book.sheet());
    const OpenDialog dialog(window, "analysistools-random-dialog");
    for (size_t i = 0; i < random_distributions().size(); ++i) {
        gtk_combo_box_set_active(GTK_COMBO_BOX(dialog["distribution_combo"]), int(i));
        EXPECT_EQ(labels_with_one_key(dialog.dialog), "") << random_distributions()[i].name;
    }
}

// Naming a range sets the size: B2:C49 has 2 columns and 49 - 2 + 1 = 48 rows. A single cell just
// says where the output begins and must leave the size alone.
TEST_F(DialogTest, RandomNumbersFillTheRangeThatIsNamed)
{
    RealWindow window;
    dialog_random_tool(window.wbcg, window.book.sheet());
    const OpenDialog dialog(window, "analysistools-random-dialog");
    const auto size = [&] {
        const auto text = [&](const char *id) { return std::string(gtk_entry_get_text(GTK_ENTRY(dialog[id]))); };
        return text("vars_entry") + " x " + text("count_entry");
    };
    EXPECT_EQ(size(), "1 x 1");
    // The output entry is found by its focus, which also demands that the dialog opens with the
    // cursor there.
    auto *output = GTK_ENTRY(gtk_window_get_focus(GTK_WINDOW(dialog.dialog)));
    gtk_entry_set_text(output, "B2:C49");
    EXPECT_EQ(size(), "2 x 48");
    gtk_entry_set_text(output, "B2"); // where they begin
    EXPECT_EQ(size(), "2 x 48");
}

// The order is random, so the test checks what holds for any order. The sum below the block still
// reads A1:D3 and stays 78, and bold is found on the cell with the 1 and nowhere else.
TEST(Shuffling, MovesCellsWithTheirLooksAndBack)
{
    for (const ShuffleType type : {SHUFFLE_COLS, SHUFFLE_ROWS, SHUFFLE_AREA}) {
        TestBook book("1 | 2 | 3 | 4\n5 | 6 | 7 | 8\n9 | 10 | 11 | 12\n=SUM(A1:D3)");
        const Range range = {{0, 0}, {3, 2}}, first = {{0, 0}, {0, 0}};
        QdlStyle *bold = mstyle_new();
        mstyle_set_font_bold(bold, true);
        sheet_apply_style(book.sheet(), &first, bold);
        const std::string before = snapshot(book.wb);
        ASSERT_FALSE(refused(data_shuffling_run(book.wbc, data_shuffling(book.sheet(), range, type))));
        EXPECT_EQ(book.entered("A4") + " " + book.value("A4"), "=sum(A1:D3) 78");
        sheet_each_cell(book.sheet(), range, [&](Cell *cell) {
            EXPECT_EQ(mstyle_get_font_bold(cell_get_mstyle(cell)), value_get_as_int(cell->value) == 1);
        });
        expect_undone_and_redone(book, before);
    }
}

// Both rows hold the same numbers and the second is hidden. If the hidden cells stayed behind, the
// rows would differ after the columns have moved.
TEST(Shuffling, ColumnsTakeHiddenCellsAlong)
{
    TestBook book("1 | 2 | 3 | 4 | 5 | 6 | 7 | 8\n1 | 2 | 3 | 4 | 5 | 6 | 7 | 8");
    rows_set_filtered(book.sheet(), 1, 1, true, true);
    auto shuffling = data_shuffling(book.sheet(), {{0, 0}, {7, 1}}, SHUFFLE_COLS);
    data_shuffling_redo(&shuffling);
    for (int col = 0; col < 8; ++col)
        EXPECT_EQ(value_get_as_int(sheet_cell_get_value(book.sheet(), col, 0)),
                  value_get_as_int(sheet_cell_get_value(book.sheet(), col, 1)));
}

// The merged A2:B2 would be torn apart or overlap others when rows move, so the command must
// refuse.
TEST(Shuffling, RefusesMergedCells)
{
    TestBook book("1 | 2\n3 | 4\n5 | 6");
    const Range merged = {{0, 1}, {1, 1}}, range = {{0, 0}, {1, 2}};
    sheet_merge_add(book.sheet(), &merged, false, nullptr);
    EXPECT_TRUE(refused(data_shuffling_run(book.wbc, data_shuffling(book.sheet(), range, SHUFFLE_ROWS))));
}

// The question is answered with no, so a refusal here means that it was asked. Formulas outside
// the block matter if they read single cells of it. They don't matter if they move along with
// their rows, or if they read the whole block, as SUM(A1:B2) does, since its total is the same in
// any order.
TEST(Shuffling, AsksWhereFormulasWouldReadOthers)
{
    command_ask = [](WorkbookControl *, const char *) { return false; };
    const struct {
        const char *cells;
        Range range;
        ShuffleType type;
        bool asks;
    } cases[] = {
        {"8 | 20 | 5 | =A1*B1-C1\n6 | 25 | 10 | =A2*B2-C2", {{0, 0}, {2, 1}}, SHUFFLE_COLS, true},
        {"8 | 20 | 5 | =A1*B1-C1\n6 | 25 | 10 | =A2*B2-C2", {{0, 0}, {3, 1}}, SHUFFLE_ROWS, false},
        {"8 | 20 | =A1+B1\n6 | 25 | =A2+B2", {{0, 0}, {1, 1}}, SHUFFLE_AREA, true},
        {"8 | 20 | =SUM(A1:B2)\n6 | 25", {{0, 0}, {1, 1}}, SHUFFLE_AREA, false},
    };
    for (const auto &[cells, range, type, asks] : cases) {
        TestBook book(cells);
        DataShuffling shuffling = data_shuffling(book.sheet(), range, type);
        // Replaces the random order by a reversed one, such as 2, 1, 0 for three columns. A random
        // order might leave everything in place and give no cause to ask.
        std::iota(shuffling.to.rbegin(), shuffling.to.rend(), 0);
        EXPECT_EQ(refused(data_shuffling_run(book.wbc, std::move(shuffling))), asks) << cells;
    }
    // The hook is global, so it has to be cleared for the tests that follow.
    command_ask = nullptr;
}

// The format comes from the value that was typed, and decimals are added only if the found number
// has some: 17.0765 in place of $18 shows as $17.08, but an even 17 as $17.
TEST(ToolOutput, NumbersThatAreFoundShowTheirDecimals)
{
    // There is no TestBook in this test, so the core is started explicitly before formats are
    // used.
    core_start();
    for (const auto &[typed, number, shown] :
         {std::tuple("10%", 0.0789, "7.89%"), {"$18", 17.0765, "$17.08"}, {"$18", 17., "$17"}}) {
        const OwnedValue before(format_match(typed, nullptr, nullptr)),
            found(dao_number_instead_of(before.get(), number));
        EXPECT_EQ(format_value(found->fmt, found.get(), nullptr, -1, nullptr), shown);
    }
}
