/*
 * Runs the analysis tools, either straight through their engines or through their dialogs, and
 * reads the tables they leave. The engine tests fill specs with input ranges, hand them over with
 * a choice of output, and check figures, headings and formulas; an answer of false means that the
 * command succeeded. The dialog tests type references into fields and watch the OK button, the
 * warning and what happens to the workbook. Ranges count from zero with the column first, so {{0,
 * 0}, {1, 3}} is A1:B4. Several tests use the pairs (1, 2), (2, 4), (3, 7), whose correlation is 5
 * / sqrt(2 * 12.667), about 0.9934.
 */
#include "core/sheet/cell.h"
#include "core/sheet/rendered_value.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"
#include "support/open_dialog.h"
#include "support/statistics.h"
#include "support/tool_run.h"
#include "tools/correlation.h"
#include "tools/tools.h"
#include "tools/transforms.h"

using ToolTable = StatisticsTest;

// A run over the given ranges, as if chosen in the dialog. Gives the answer of the command.
static bool run(TestBook &book, AnalysisEngine engine, const Range &input, AnalysisOutput output, bool labels = false)
{
    // The specs are shared because the command goes on using them when it is undone and redone.
    auto specs = std::make_shared<AnalysisToolSpecs>();
    specs->input = {{book.sheet(), input}};
    specs->labels = labels;
    // Formulas are written only into a chosen range; a run with another kind of output leaves
    // plain values.
    output.put_formulas = output.kind == DAO_RANGE;
    return run_tool(book, engine, specs, output);
}

TEST_F(ToolTable, IsWrittenUndoneAndRedone)
{
    TestBook book("x | y\n1 | 2\n2 | 4\n3 | 7");
    // Taken before the run, since this is the state that undo has to bring back.
    const std::string before = snapshot(book.wb);
    // The output is the single cell E1, and the table still spreads from there to G3.
    ASSERT_FALSE(run(book, analysis_tool_correlation_engine, {{0, 0}, {1, 3}},
                     range_output(book.sheet(), {{4, 0}, {4, 0}}), true));
    EXPECT_EQ(book.value("E1"), "Correlations");
    EXPECT_EQ(book.value("G1"), "y");
    EXPECT_EQ(book.value("E3"), "y");
    // With labels the first row gives the headings, so the data in the formula begin at row 2.
    EXPECT_EQ(book.entered("F3"), "=correl(Sheet1!$A$2:$A$4,Sheet1!$B$2:$B$4)");
    EXPECT_NEAR(value_get_as_float(book.cell("F3")->value), 0.9933992677987828, 1e-14);
    // Just the lower half of the table is filled, as the upper would repeat it.
    EXPECT_EQ(book.value("G2"), "");
    expect_undone_and_redone(book, before);
}

TEST_F(ToolTable, StaysWithinAChosenRangeAndNamesNewSheets)
{
    TestBook book("1 | 2 | 3\n4 | 7 | 5\n9 | 8 | 1");
    book.type("G1", "mine");
    const Range input = {{0, 0}, {2, 2}};
    // A range of more than one cell is a limit: the table is cut to E1:F2, so E3 stays empty and
    // G1 keeps its text.
    ASSERT_FALSE(run(book, analysis_tool_covariance_engine, input, range_output(book.sheet(), {{4, 0}, {5, 1}})));
    // The covariance divides by the count. For 1, 4, 9 that is 98/3 - (14/3)^2 = 10.888..., the
    // first column with itself.
    EXPECT_EQ(book.value("F2"), "10.8888888888889");
    EXPECT_EQ(book.value("E3"), "");
    EXPECT_EQ(book.value("G1"), "mine");
    // True means that the command was refused: C3 is part of the input, and its 3rd row value must
    // survive.
    EXPECT_TRUE(run(book, analysis_tool_covariance_engine, input,
                    range_output(book.sheet(), {{2, 2}, {2, 2}}))); // over the input
    EXPECT_EQ(book.value("C3"), "1");
    AnalysisOutput values; // no formulas
    ASSERT_FALSE(run(book, analysis_tool_covariance_engine, input, values));
    ASSERT_FALSE(run(book, analysis_tool_covariance_engine, input, values));
    // What was entered has one digit more than the value shown for the formula above, which stops
    // at 15.
    EXPECT_EQ(book.entered("Covariance (1)!B2"), "10.88888888888889");
    EXPECT_TRUE(workbook_sheet_by_name(book.wb, "Covariance (2)"));
}

TEST_F(ToolTable, IsAboutTheFilledPartOfWholeColumns)
{
    const Range all = {{0, 0}, {SHEET_MAX_COLS - 1, SHEET_MAX_ROWS - 1}}, columns = {{0, 0}, {1, SHEET_MAX_ROWS - 1}};
    const struct {
        // The last figure is a variable's correlation with itself, thus 1. Two columns end at C3
        // and three rows at D4; a heading behind that would mean that empty columns or rows had
        // been taken for variables.
        Range input;
        int group_by;
        const char *last, *beyond; // the last figure, and the heading behind it
    } cases[] = {
        {all, GROUP_BY_COL, "C3", "D1"}, {columns, GROUP_BY_COL, "C3", "D1"}, {columns, GROUP_BY_ROW, "D4", "E1"}};
    for (const auto &[input, group_by, last, beyond] : cases) {
        TestBook book("1 | 2\n2 | 4\n3 | 7");
        const auto specs = std::make_shared<AnalysisToolSpecs>();
        specs->input = {{book.sheet(), input}};
        specs->group_by = group_by;
        ASSERT_FALSE(run_tool(book, analysis_tool_correlation_engine, specs, {}));
        EXPECT_NEAR(value_get_as_float(book.cell(("Correlation (1)!" + std::string(last)).c_str())->value), 1, 1e-15);
        EXPECT_EQ(book.value(("Correlation (1)!" + std::string(beyond)).c_str()), "");
    }
    // Columns that end at different places are still equally long, and the results may stand below what is filled.
    TestBook book("1 | | 2\n2 | | 4\n3 | | 7\n5");
    const auto specs = std::make_shared<AnalysisToolSpecs>();
    // Column A is filled down to row 4 and C only to row 3. The 5 without a partner does not
    // change the correlation of the other three pairs.
    specs->input = {{book.sheet(), {{0, 0}, {0, SHEET_MAX_ROWS - 1}}},
                    {book.sheet(), {{2, 0}, {2, SHEET_MAX_ROWS - 1}}}};
    // A6 lies inside the whole column A that is the input, yet below its last filled cell, so the
    // run is accepted. The table's second row of figures is then row 8.
    ASSERT_FALSE(run_tool(book, analysis_tool_correlation_engine, specs, range_output(book.sheet(), {{0, 5}, {0, 5}})));
    EXPECT_NEAR(value_get_as_float(book.cell("B8")->value), 0.9933992677987828, 1e-14);
}

TEST(ToolInput, OfWholeColumnsBeginsWithTheirHeadings)
{
    // The expected row counts from zero. A title standing alone is skipped, with or without a
    // blank row behind it, and so are headings never, even if they are years or have an empty
    // corner. "Ann" also stands alone, but the row below it already has a number, so it is kept as
    // data.
    const struct {
        const char *cells;
        int first;
    } cases[] = {
        {"Grades of 7a\n\nName | Maths\nAnn | 52\nBob | 48", 2},
        {"Grades of 7a\nName | Maths\nAnn | 52\nBob | 48", 1},
        {"Sales\n\n | 2025 | 2026\nTea | 520 | 610\nMilk | 480 | 550", 2},
        {"Name | Maths\n\nAnn | 52\nBob | 48", 0},
        {" | Maths\nAnn | 52\nBob | 48", 0},
        {"Ann\nBob | 48\nCai | 52", 0},
        {"3\n4\n5 | late\n6 | 7", 0}, // the numbers of the first column count
    };
    for (const auto &[cells, first] : cases) {
        const TestBook book(cells);
        // The range asked for is three whole columns, A to C, and only the row where the filled
        // part starts is compared.
        EXPECT_EQ(tool_filled_part({{book.sheet(), {{0, 0}, {2, SHEET_MAX_ROWS - 1}}}})[0].range.start.row, first)
            << cells;
    }
}

// A date that was typed, and a percentage whose format is the cell's.
TEST_F(ToolTable, HasHeadingsAsTheirCellsShowThem)
{
    TestBook book(" | 0.5\n1 | 2\n2 | 4\n3 | 7");
    // The date is typed so that its format comes with the entry, whereas B1 gets its format from
    // the cell. Both ways have to reach the heading.
    book.type("A1", "30-Mar-2026");
    cell_set_format(book.cell("B1"), "0%");
    const auto shown = [&](const char *place) { return cell_get_label(book.cell(place)); };
    // Takes the specs by value and as their own type, since the ranking engine needs
    // RankingToolSpecs; a copy into the base type would lose what that adds.
    const auto run = [&](AnalysisEngine engine, auto specs) {
        specs.input = {{book.sheet(), {{0, 0}, {1, 3}}}};
        specs.labels = true;
        EXPECT_FALSE(run_tool(book, engine, std::make_shared<decltype(specs)>(specs), {}));
    };
    run(analysis_tool_correlation_engine, AnalysisToolSpecs()); // formulas
    // B1 heads the first column of figures and A3 the second row, so the two headings are seen on
    // both sides of the table.
    EXPECT_EQ(shown("Correlation (1)!B1") + " " + shown("Correlation (1)!A3"), "30-Mar-2026 50%");
    run(analysis_tool_ranking_engine, RankingToolSpecs()); // values
    EXPECT_EQ(shown("Ranks (1)!B1") + " " + shown("Ranks (1)!F1"), "30-Mar-2026 50%");
}

TEST_F(ToolTable, SpeaksOfItsInputFromAnotherWorkbook)
{
    for (const bool formulas : {false, true}) {
        TestBook book("1 | 2\n2 | 4\n3 | 7");
        const auto specs = std::make_shared<AnalysisToolSpecs>();
        specs->input = {{book.sheet(), {{0, 0}, {1, 2}}}};
        const auto dao = std::make_shared<AnalysisOutput>();
        dao->kind = DAO_NEW_WORKBOOK;
        dao->put_formulas = formulas;
        (void)cmd_analysis_tool(book.wbc, dao, specs, analysis_tool_correlation_engine);
        // The command's answer is dropped above, so this flag tells whether the tool ran; the
        // sheet may be used only after it.
        ASSERT_TRUE(dao->done);
        const Cell *cell = sheet_cell_get(dao->sheet, 1, 2);
        EXPECT_NEAR(value_get_as_float(cell->value), 0.9933992677987828, 1e-14);
        EXPECT_EQ(bool(cell_has_expr(cell)), formulas);
        // The new workbook is released here, after the last look at its cell.
        workbook_unref(dao->sheet->workbook);
    }
}

TEST_F(DialogTest, ToolsSayWhatIsMissingAndStayOpenWhenTheyFail)
{
    RealWindow window("1 | 2 | 5 | 6\n4 | 7 | 8");
    // Dragged backwards, and the field still gets the range from its upper left corner.
    window.drag("B2", "A1");
    dialog_correlation_tool(window.wbcg, window.book.sheet());
    const OpenDialog dialog(window, "analysistools-correlation-dialog");
    auto *entry = QDL_EXPR_ENTRY(gtk_grid_get_child_at(GTK_GRID(dialog["input-table"]), 1, 0));
    EXPECT_STREQ(qdl_expr_entry_get_text(entry), "Sheet1!$A$1:$B$2");
    dialog.choose("outputrange-button"); // where the input is
    dialog.press("ok_button");
    EXPECT_EQ(window.book.value("A1"), "1");
    dialog.choose("newsheet-button");
    qdl_expr_entry_load_from_text(entry, "nonsense");
    EXPECT_FALSE(dialog.is_sensitive("ok_button"));
    EXPECT_STREQ(gtk_label_get_text(GTK_LABEL(dialog["warnings"])), "The input range is invalid.");
    // The text is a valid list of ranges, so OK is enabled, but the columns have two cells and
    // one. The tool itself fails, and no sheet is added.
    qdl_expr_entry_load_from_text(entry, "A1:B2,D1");
    EXPECT_TRUE(dialog.is_sensitive("ok_button"));
    dialog.press("ok_button");
    EXPECT_EQ(workbook_sheet_count(window.book.wb), 1);
    qdl_expr_entry_load_from_text(entry, "A1:C2");
    dialog.press("ok_button");
    EXPECT_EQ(window.book.value("Correlation (1)!A1"), "Correlations");
    EXPECT_EQ(wb_control_cur_sheet(window.wbcg), window.book.sheet("Correlation (1)")); // which is shown
    // The dialog closes once a run succeeds, so it can no longer be found by its key.
    EXPECT_FALSE(quadrel_dialog_raise_if_exists(wbcg_toplevel(window.wbcg), "analysistools-correlation-dialog"));
}

// A command stands in the undo list of its own workbook. What tools only read may lie in any.
TEST_F(DialogTest, WhatIsChangedLiesInTheWindowsWorkbook)
{
    // These openers take no sheet; the wrappers give them the signature that the table below
    // needs.
    const auto sort = [](WorkbookControlGUI *wbcg, Sheet *) { dialog_cell_sort(wbcg); };
    const auto shuffle = [](WorkbookControlGUI *wbcg, Sheet *) { dialog_shuffle(wbcg); };
    const auto filter = [](WorkbookControlGUI *wbcg, Sheet *) { dialog_advanced_filter(wbcg); };
    const auto consolidate = [](WorkbookControlGUI *wbcg, Sheet *) { dialog_consolidate(wbcg); };
    const auto series = [](WorkbookControlGUI *wbcg, Sheet *) { dialog_fill_series(wbcg); };
    constexpr const char *output = "output-table", *wrong_output = "The output specification is invalid.";
    const struct {
        const char *key;
        void (*open)(WorkbookControlGUI *wbcg, Sheet *sheet);
        const char *changed, *warning; // the grid of that field, and what is said
    } cases[] = {
        {"cell-sort-dialog", sort, "cell_sort_options_table", nullptr},
        {"shuffle-dialog", shuffle, "input-table", "The input range is invalid."},
        {"advanced-filter-dialog", filter, "input-table", "The list range is invalid."}, // in place
        {"advanced-filter-dialog", filter, output, "The output range is invalid."},
        {"simulation-dialog", dialog_simulation, output, "The output range is invalid."},
        {"consolidate-dialog", consolidate, output, wrong_output},
        {"fill-series-dialog", series, output, wrong_output},
        {"analysistools-random-dialog", dialog_random_tool, output, wrong_output},
        {"analysistools-correlation-dialog", dialog_correlation_tool, output, wrong_output},
        {"analysistools-descriptive-stats-dialog", dialog_descriptive_stat_tool, output, wrong_output},
        {"analysistools-fourier-dialog", dialog_fourier_tool, output, wrong_output},
        {"analysistools-histogram-dialog", dialog_histogram_tool, output, wrong_output},
        {"analysistools-sampling-dialog", dialog_sampling_tool, output, wrong_output},
    };
    const TestBook other("2 | 9\n1 | 8\n3 | 7");
    const std::string elsewhere = "[" + std::string(workbook_get_uri(other.wb)) + "]Sheet1!A1:B3";
    RealWindow window("[Sheet1]\n2 | 9\n1 | 8\n3 | 7\n[Sheet2]\n2 | 9\n1 | 8\n3 | 7");
    window.drag("B3", "A1");
    for (const auto &[key, open, changed, warning] : cases) {
        open(window.wbcg, window.book.sheet());
        const OpenDialog dialog(window, key);
        // Does nothing where a dialog lacks the grid or the field, so one loop serves all dialogs.
        // A wrong name in the table would still show: both places would then get the same answer.
        const auto type = [&](const char *grid, int col, int row, const char *text) {
            GtkWidget *table = widget_by_id(dialog.dialog, grid);
            if (GtkWidget *entry = table ? gtk_grid_get_child_at(GTK_GRID(table), col, row) : nullptr;
                entry && IS_QDL_EXPR_ENTRY(entry))
                qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(entry), text);
        };
        // Compares pointers, which works because the table uses this very variable.
        const bool is_output = changed == output;
        // Inputs that are only read come from the other workbook and must not disable OK.
        for (const int row : {0, 1})
            type("input-table", 1, row, elsewhere.c_str());
        if (widget_by_id(dialog.dialog, output))
            dialog.choose(is_output ? "outputrange-button" : "inplace-button");
        const auto is_taken = [&](const char *place) {
            type(changed, is_output ? 2 : 1, is_output ? 3 : 0, place);
            return dialog.is_sensitive("ok_button");
        };
        // The accepted place comes first, so that the warning read afterwards belongs to the
        // refused one.
        EXPECT_TRUE(is_taken("Sheet2!A1:B3")) << key;
        EXPECT_FALSE(is_taken(elsewhere.c_str())) << key;
        EXPECT_STREQ(warning ? gtk_label_get_text(GTK_LABEL(dialog["warnings"])) : nullptr, warning) << key;
        // Closed by hand, as OK is never pressed; the next case may open a dialog with the same
        // key.
        gtk_widget_destroy(dialog.dialog);
    }
}
