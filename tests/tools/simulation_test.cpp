/*
 * Checks the tool that recalculates a sheet many times and reports statistics of chosen cells. The
 * sheet function draw hands out a fixed cycle of five numbers, raised by 100 for each simulation
 * round, so the figures can be worked out by hand. Tests either call the tool with a model and get
 * null or the reason why it stopped, or go through the dialog and page through its rounds.
 */
#include "core/command/command.h"
#include "core/formula/function.h"
#include "core/sheet/sheet.h"
#include "core/workbook/sheet_list.h"
#include "support/open_dialog.h"
#include "support/tool_run.h"
#include "tools/simulation.h"
#include "tools/tools.h"
#include "widgets/fields.h"

#include <gmock/gmock.h>

// Runs on from one test to the next; five iterations still get the whole cycle, wherever they
// start.
static int draws;

// Any five draws in a row are the same numbers; each round adds 100.
static Value *draw(FunctionEvalInfo *ei, const Value *const *)
{
    static constexpr int numbers[] = {1, 2, 2, 4, 9};
    return value_new_int(numbers[draws++ % 5] + 100 * ei->pos->sheet->simulation_round);
}

namespace
{
struct Simulation : DialogTest {
    // The function has to be registered before a book enters =draw(), and it is freed only after
    // the last test.
    static void SetUpTestSuite()
    {
        core_start();
        QdlFuncDescriptor desc = {"draw", ""};
        desc.fn_args = draw;
        function = qdl_func_add(qdl_func_group_fetch("Test"), &desc);
    }
    static void TearDownTestSuite() { qdl_func_free(function); }
    static inline QdlFunc *function;
};
} // namespace

static const char *run(TestBook &book, const std::shared_ptr<SimulationRun> &model,
                       AnalysisOutputKind kind = DAO_NEW_SHEET)
{
    auto dao = std::make_shared<AnalysisOutput>();
    dao->kind = kind;
    dao->sheet = book.sheet();
    dao->cols = dao->rows = 1;
    return simulation_tool(book.wbc, dao, model, [](double) {});
}

static std::shared_ptr<SimulationRun> model_of(const TestBook &book)
{
    // C1 is the output, B1:B2 are the inputs. Rounds count from 0, so 1 to 2 are reported as #2
    // and #3. Five iterations and a time limit of 60 follow.
    return std::make_shared<SimulationRun>(
        SimulationRun{{book.sheet(), {{2, 0}, {2, 0}}}, {book.sheet(), {{1, 0}, {1, 1}}}, 1, 2, 5, 60});
}

TEST_F(Simulation, SumsUpEachRound)
{
    TestBook book("cost | =draw() | =B1-100*B2\n | 1");
    const std::string before = snapshot(book.wb);
    ASSERT_EQ(run(book, model_of(book)), nullptr);
    const auto report = [&](const char *place) {
        return book.value(("Simulation Report (1)!" + std::string(place)).c_str());
    };
    EXPECT_EQ(report("A6"), "SUMMARY OF SIMULATION ROUND #2");
    EXPECT_EQ(report("A13"), "SUMMARY OF SIMULATION ROUND #3");
    EXPECT_EQ(report("B9"), "(Input)  cost ");
    // Columns B to P of the output's row. B1 draws 101, 102, 102, 104 and 109 in this round and C1
    // takes 100 off: the mean is 18/5 = 3.6, the variance 41.2/5 = 8.24 and its root 2.87. The
    // last three are 1.96*2.87/sqrt(5) = 2.516 and the mean less and plus that.
    const char *expected[] = {"cost ",
                              "1",
                              "3.6",
                              "9",
                              "2",
                              "2",
                              "2.87054001888146",
                              "8.24",
                              "1.66079683065299",
                              "2.71184843057781",
                              "8",
                              "5",
                              "2.51609303017673",
                              "1.08390696982327",
                              "6.11609303017673"};
    for (int i = 0; i < 15; ++i)
        EXPECT_EQ(report((std::string(1, char('B' + i)) + "8").c_str()), expected[i]) << i;
    EXPECT_EQ(report("D15"), "103.6"); // the output in the next round
    EXPECT_EQ(report("G10"), "1");     // a constant is its own mode,
    EXPECT_EQ(report("J10"), "#N/A");  // and has no skewness
    // Any other value left here would raise later draws by 100 for each round.
    EXPECT_EQ(book.sheet()->simulation_round, 0);
    command_undo(book.wbc);
    EXPECT_EQ(workbook_sheet_count(book.wb), 1);
    command_redo(book.wbc);
    EXPECT_EQ(report("D8"), "3.6");
}

TEST_F(Simulation, SaysWhyItStopped)
{
    TestBook book("cost | =draw() | \n | 1");
    const auto model = model_of(book);
    // C1 is empty at first, and later B2 is text. Each cause is removed before the next one is
    // tried, so that the messages can't hide one another.
    EXPECT_THAT(run(book, model), testing::StartsWith("Output variable"));
    book.type("C1", "=B1");
    book.type("B2", "x");
    EXPECT_THAT(run(book, model), testing::StartsWith("Input variable"));
    book.type("B2", "1");
    EXPECT_THAT(run(book, model, DAO_RANGE), testing::StartsWith("The output range overlaps"));
    model->iterations = 100;
    model->max_time = 0;
    EXPECT_THAT(run(book, model), testing::StartsWith("Maximum time"));
    EXPECT_EQ(workbook_sheet_count(book.wb), 1);
}

TEST_F(Simulation, AsksBeforeItTakesMoreThanTheChosenCell)
{
    TestBook book("cost | =draw() | =B1 | \n | 1\n\n | | | | | | kept");
    // The chosen cell is D3, but the report spreads far enough to the right and down to meet G4. A
    // "no" has to stop the run and spare that cell.
    const auto dao = std::make_shared<AnalysisOutput>(range_output(book.sheet(), {{3, 2}, {3, 2}}));
    dao->ask = [](const char *) { return false; };
    EXPECT_NE(simulation_tool(book.wbc, dao, model_of(book), [](double) {}), nullptr);
    EXPECT_EQ(book.value("G4"), "kept");
}

TEST_F(Simulation, RoundsAreShownOneByOne)
{
    RealWindow window("=draw() | =A1");
    dialog_simulation(window.wbcg, window.book.sheet());
    const OpenDialog dialog(window, "simulation-dialog");
    for (const auto &[row, text] : {std::pair{0, "A1"}, {1, "B1"}})
        qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(gtk_grid_get_child_at(GTK_GRID(dialog["input-table"]), 1, row)),
                                      text);
    const auto choose = [&](const char *id, int number) {
        gtk_spin_button_set_value(GTK_SPIN_BUTTON(dialog[id]), number);
    };
    choose("iterations", 5);
    choose("first_round", 2);
    dialog.press("ok_button");
    // Nothing is reported yet: the last round has to be set to match a first round of 2.
    EXPECT_EQ(workbook_sheet_count(window.book.wb), 1);
    choose("last_round", 3);
    dialog.press("ok_button");
    EXPECT_EQ(workbook_sheet_count(window.book.wb), 2);
    EXPECT_FALSE(dialog.is_sensitive("prev-button"));
    dialog.press("next-button");
    EXPECT_FALSE(dialog.is_sensitive("next-button"));
    const std::string text = quadrel_textview_get_text(GTK_TEXT_VIEW(dialog["results-view"]));
    EXPECT_THAT(text, testing::HasSubstr("Simulation #3"));
    // Lowest, mean and highest draw of the third round: 200+1, 200+3.6 and 200+9.
    EXPECT_THAT(text, testing::HasSubstr("       201      203.6        209"));
}
