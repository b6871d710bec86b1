/*
 * Checks the solver, which reads the formulas of a sheet as a linear programme and writes the
 * optimum into the input cells. Tests give a small sheet as text, put a model into the sheet's own
 * parameters and call solver(). A faulty model comes back without results, while an unbounded,
 * infeasible or timed-out one has results with a status. Further tests write results into report
 * sheets, or drive the dialog, which edits the same parameters and has to put the cells back on
 * cancel or undo.
 */
#include "tools/solver.h"

#include "core/command/command.h"
#include "core/sheet/filter.h"
#include "core/sheet/sheet.h"
#include "core/value/cell_name.h"
#include "core/workbook/workbook.h"
#include "support/answer_next.h"
#include "support/area.h"
#include "support/open_dialog.h"
#include "tools/tools.h"
#include "widgets/unaccepted.h"

#include <sstream>

// "D1:D3 <= E1:E3", "A1 int"
static SolverConstraint constraint(const std::string &text)
{
    // A word's place in this list is used as the enumerator's value, so the order has to match
    // SolverConstraintType from SOLVER_LE to SOLVER_BOOL. A word that isn't listed leaves the type
    // at SOLVER_LE.
    static const char *const operators[] = {"<=", ">=", "=", "int", "bool"};
    std::string left, op, right;
    // Words are parted by blanks, so the operator needs one on either side. After "A1 int" there
    // is no third word, and right stays empty.
    std::istringstream(text) >> left >> op >> right;
    const Range l = area(left.c_str());
    // Of each side only the first cell is kept, with the size of the left one: "D1:D3 <= E1:E3"
    // becomes D1 and E1 with 3 rows and 1 column. Without a right side rhs stays at {0, 0}, which
    // is also the position of A1.
    SolverConstraint c = {l.start, {0, 0}, range_height(&l), range_width(&l), SOLVER_LE, {}};
    for (int type = SOLVER_LE; type <= SOLVER_BOOL; ++type)
        if (op == operators[type])
            c.type = SolverConstraintType(type);
    if (!right.empty())
        c.rhs = area(right.c_str()).start;
    c.str = write_constraint_str(c.lhs.col, c.lhs.row, c.rhs.col, c.rhs.row, c.type, c.cols, c.rows);
    return c;
}

// Returns the sheet's own parameters by reference, so that a test can still set the algorithm,
// assumptions or reports before it calls solver(). The constraints are replaced, not added to;
// fields that aren't set here keep their values.
static SolverParameters &model(const TestBook &book, SolverProblemType type, const char *target, const char *inputs,
                               const std::vector<const char *> &constraints)
{
    SolverParameters &params = *book.sheet()->solver_parameters;
    params.problem_type = type;
    params.target_cell = area(target).start;
    params.input_entry_str = inputs;
    params.constraints.clear();
    for (const char *text : constraints)
        params.constraints.push_back(constraint(text));
    params.max_time_sec = 30;
    params.max_iter = 200;
    return params;
}

static const char product_mix[] = "0 | 0 | =2*A1+3*B1+7 | =A1+B1   | 4\n"
                                  "  |   |              | =A1+3*B1 | 9\n"
                                  "  |   |              | =A1      | 3";

TEST(Solver, FindsNothingWhereFormulasAreNotLinear)
{
    // The first sheet has a product in its target, the second a square in its constraint. Either
    // has to stop the solver, with 2 and 3 back in the inputs.
    for (const char *cells : {"2 | 3 | =A1*B1 | =A1+B1 | 10", "2 | 3 | =A1+B1 | =A1^2+B1 | 10"}) {
        TestBook book(cells);
        model(book, SOLVER_MAXIMIZE, "C1", "A1:B1", {"D1 <= E1"});
        std::string error;
        EXPECT_FALSE(solver(book.wbc, book.sheet(), &error)) << cells;
        EXPECT_NE(error.find("linear"), std::string::npos) << error;
        EXPECT_EQ(book.value("A1") + " " + book.value("B1"), "2 3");
    }
}

TEST(Solver, WorksThroughAnotherWorkbook)
{
    TestBook plan("1 | 1 | | =A1+B1 | 10\n| | | =A1 | 3"), rates("");
    // The formulas below refer to the other workbook by these names, so the names are set first.
    workbook_set_uri(plan.wb, "file:///a/plan.quadrel");
    workbook_set_uri(rates.wb, "file:///a/rates.quadrel");
    rates.type("A1", "=[file:///a/plan.quadrel]Sheet1!A1*5");
    rates.type("A2", "=A1+100");
    plan.type("C1", "=[file:///a/rates.quadrel]Sheet1!A1+3*B1");
    model(plan, SOLVER_MAXIMIZE, "C1", "A1:B1", {"D1:D2 <= E1:E2"});
    std::string error;
    ASSERT_TRUE(solver(plan.wbc, plan.sheet(), &error)) << error;
    // By way of the other workbook C1 amounts to 5*A1+3*B1. A1 is at most 3 and the sum at most
    // 10, so 3 and 7 give 15+21 = 36. The other workbook has to follow as well: 3*5+100 = 115.
    EXPECT_EQ(plan.value("C1"), "36");
    EXPECT_EQ(rates.value("A2"), "115");
}

TEST(Solver, BothEnginesFindTheSameOptimum)
{
    for (const int algorithm : {0, 1}) {
        TestBook book(product_mix);
        SolverParameters &params = model(book, SOLVER_MAXIMIZE, "C1", "A1:B1", {"D1:D3 <= E1:E3"});
        params.algorithm = algorithm;
        // Asks for the limits that are checked at the end of the loop.
        params.limits_report = true;
        std::string error;
        const auto results = solver(book.wbc, book.sheet(), &error);
        ASSERT_TRUE(results) << error;
        EXPECT_EQ(results->status, SOLVER_OPTIMAL);
        EXPECT_EQ(book.value("A1") + " " + book.value("B1") + " " + book.value("C1"), "1.5 2.5 17.5");
        // Slack and shadow price of each row. The first two rows are used up, and the third has
        // 3-1.5 = 1.5 to spare, so more of it is worth nothing. The other prices solve y1+y2 = 2
        // and y1+3*y2 = 3, which gives 1.5 and 0.5.
        const double expected[][2] = {{0, 1.5}, {0, 0.5}, {1.5, 0}};
        for (int k = 0; k < 3; ++k) {
            EXPECT_NEAR(results->rows[k].slack, expected[k][0], 1e-12);
            EXPECT_NEAR(results->rows[k].shadow_price, expected[k][1], 1e-12);
        }
        // How far A1 can move while B1 stays at 2.5: down to 0, where the target is 7.5+7 = 14.5,
        // but not above 1.5, as the first row would then exceed 4.
        const SolverLimits &limits = results->variables[0].limits;
        EXPECT_NEAR(limits.lower_limit, 0, 1e-12); // no row keeps it from there
        EXPECT_NEAR(limits.lower_result, 14.5, 1e-12);
        EXPECT_NEAR(limits.upper_limit, 1.5, 1e-12);
    }
}

TEST(Solver, CoefficientsAreAsWritten)
{
    TestBook book("0 | 0 | =12*A1+15.1*B1 | =0.2*A1+0.4*B1 | 160");
    model(book, SOLVER_MAXIMIZE, "C1", "A1:B1", {"D1:D1 <= E1:E1"});
    std::string error;
    const auto results = solver(book.wbc, book.sheet(), &error);
    ASSERT_TRUE(results) << error;
    // Compared exactly, without the 1e-12 allowed above: a coefficient that picks up a rounding
    // error on its way from the formula fails here.
    EXPECT_EQ(results->rows[0].coefficients, (std::vector{0.2, 0.4}));
    EXPECT_EQ(results->variables[1].obj_coeff, 15.1);
}

TEST(Solver, AnswersEveryKindOfModel)
{
    // The field a1 is what A1 has entered afterwards. Where there is an optimum it is the answer:
    // integers from -3.5 up start at -3, A1+5 <= 10 gives 5, and 2*A1 <= A1+4 gives 4. Otherwise
    // A1 keeps what it had, even a formula such as =3+4.
    const struct {
        const char *name, *cells;
        SolverProblemType type;
        const char *inputs;
        std::vector<const char *> constraints;
        bool non_negative, discrete;
        SolverStatus status;
        const char *a1;
        // clang-format off
    } cases[] = {
        {"negative integer", "7 | =A1 | -3.5", SOLVER_MINIMIZE, "A1", {"A1 >= C1", "A1 int"}, false, false, SOLVER_OPTIMAL, "-3"},
        {"yes or no", "7 | =A1 | 5", SOLVER_MINIMIZE, "A1", {"A1 <= C1", "A1 bool"}, false, false, SOLVER_OPTIMAL, "0"},
        {"all integers", "7 | =A1 | 3.5", SOLVER_MAXIMIZE, "A1", {"A1 <= C1"}, true, true, SOLVER_OPTIMAL, "3"},
        {"constants on the left", "7 | =A1 | =A1+5 | 10", SOLVER_MAXIMIZE, "A1", {"C1 <= D1"}, true, false, SOLVER_OPTIMAL, "5"},
        {"inputs on both sides", "7 | =A1 | =2*A1 | =A1+4", SOLVER_MAXIMIZE, "A1", {"C1 <= D1"}, true, false, SOLVER_OPTIMAL, "4"},
        {"a block of integers", "7 | =A1+A2 | 1.5 | 9\n8 | | 2.5 | 9", SOLVER_MAXIMIZE, "A1:A2", {"A1:A2 <= C1:C2", "A1:A2 int"}, true, false, SOLVER_OPTIMAL, "1"},
        {"an input that nothing reads", "7 | =2*A1 | 5\n8", SOLVER_MAXIMIZE, "A1:A2", {"A1 <= C1"}, true, false, SOLVER_OPTIMAL, "5"},
        {"no end", "7 | =A1 | 1", SOLVER_MAXIMIZE, "A1", {"A1 >= C1"}, true, false, SOLVER_UNBOUNDED, "7"},
        {"no end, no rows", "7 | =A1", SOLVER_MAXIMIZE, "A1", {"A1 int"}, true, false, SOLVER_UNBOUNDED, "7"},
        {"contradiction", "=3+4 | =A1 | 5 | 2", SOLVER_MAXIMIZE, "A1", {"A1 >= C1", "A1 <= D1"}, true, false, SOLVER_INFEASIBLE, "=3+4"},
    };
    // clang-format on
    for (const auto &c : cases)
        for (const int algorithm : {0, 1}) {
            TestBook book(c.cells);
            SolverParameters &params = model(book, c.type, "B1", c.inputs, c.constraints);
            params.algorithm = algorithm;
            params.assume_non_negative = c.non_negative;
            params.assume_discrete = c.discrete;
            std::string error;
            const auto results = solver(book.wbc, book.sheet(), &error);
            // A model without an optimum is no failure: it has results, and their status tells
            // what happened.
            ASSERT_TRUE(results) << c.name << error;
            EXPECT_EQ(results->status, c.status) << c.name << algorithm;
            EXPECT_EQ(book.entered("A1"), c.a1) << c.name << algorithm;
        }
}

TEST(Solver, SaysWhatIsWrongAndPutsEverythingBack)
{
    const struct {
        const char *cells, *constraint;
        SolverProblemType type;
        const char *error;
        // clang-format off
    } cases[] = {
        {"=1+1 | | 5 | 2", "D1 <= E1", SOLVER_MAXIMIZE, "Target cell should contain a formula."},
        {"x | | =A1 | 2", "D1 <= E1", SOLVER_MAXIMIZE,
         "Some of the input cells contain non-numeric values.  Specify a valid input range."},
        {"=1+1 | | =A1 | x", "D1 <= E1", SOLVER_MAXIMIZE,
         "The LHS cells should contain formulas that yield proper numerical values.  Specify valid LHS entries."},
        {"=1+1 | | =A1 | =A1 | x", "D1 <= E1", SOLVER_MAXIMIZE,
         "The RHS cells should contain proper numerical values only.  Specify valid RHS entries."},
        {"=1+1 | | =A1 | =A1 | 2", "D1 <= E1", SOLVER_EQUAL_TO, "EqualTo models are not supported yet.  Please use Min or Max"},
        {"=1+1 | | =A1 | =A1 | 2", "E1 int", SOLVER_MAXIMIZE, "untouched"},
    };
    // clang-format on
    for (const auto &c : cases) {
        TestBook book(c.cells);
        model(book, c.type, "C1", "A1:B1", {c.constraint});
        const std::string before = snapshot(book.wb);
        // The last case, an integer constraint on a cell that is no input, fails without setting a
        // text, so this one has to be left. Inputs such as =1+1 have to come back as formulas,
        // which the snapshot checks.
        std::string error = "untouched";
        EXPECT_FALSE(solver(book.wbc, book.sheet(), &error));
        EXPECT_EQ(error, c.error);
        EXPECT_EQ(snapshot(book.wb), before) << c.error;
    }
}

// Choosing things of which five weights each add up to half of all: engines try for hours.
TEST(Solver, StopsWhenTimeIsOver)
{
    for (const int algorithm : {0, 1}) {
        TestBook book;
        Sheet *sheet = book.sheet();
        constexpr int things = 40;
        unsigned random = 1;
        for (int row = 1; row <= 5; ++row) {
            int sum = 0;
            std::string weights = "=0";
            for (int col = 0; col < things; ++col) {
                // The fixed start gives the same puzzle in every run, and unsigned numbers wrap
                // round by definition. The first step yields 1103527590, which is 16838 after the
                // shift, so the first weight is 38 and the formula begins with "=0+38*A1".
                random = random * 1103515245 + 12345;
                const int weight = int(random >> 16) % 100;
                sum += weight;
                weights += "+" + std::to_string(weight) + "*" + cell_coord_name(col, 0);
            }
            // Columns and rows count from 0 here: the 40 choices are A1:AN1, the weighted sums
            // AO2:AO6 and the halves, rounded down, AP2:AP6. AO1 then counts the things chosen.
            sheet_cell_set_text(sheet_cell_fetch(sheet, things, row), weights.c_str(), nullptr);
            sheet_cell_set_value(sheet_cell_fetch(sheet, things + 1, row), value_new_int(sum / 2));
        }
        sheet_cell_set_text(sheet_cell_fetch(sheet, things, 0), "=SUM(A1:AN1)", nullptr);
        SolverParameters &params = model(book, SOLVER_MAXIMIZE, "AO1", "A1:AN1", {"AO2:AO6 = AP2:AP6", "A1:AN1 bool"});
        params.algorithm = algorithm;
        params.max_time_sec = 1;
        std::string error;
        const auto results = solver(book.wbc, sheet, &error);
        ASSERT_TRUE(results) << error;
        EXPECT_EQ(results->status, SOLVER_MAX_TIME) << algorithm;
        EXPECT_LT(results->time_user, 3); // a busy machine takes longer on the clock
    }
}

TEST(Solver, ReportsWhatItFound)
{
    TestBook book("Amount | 0 | 0 | | \nProfit | $30 | -1 | | \nWood | 4 | 2 | =B1*B3+C1*C3+5 | 105\nHours "
                  "| 3 | 4 | =B1*B4+C1*C4 | 120");
    book.type("D2", "=B1*B2+C1*C2");
    model(book, SOLVER_MAXIMIZE, "D2", "B1:C1", {"D3:D4 <= E3:E4"});
    std::string error;
    const auto results = solver(book.wbc, book.sheet(), &error);
    ASSERT_TRUE(results) << error;
    // 63 has six bits set, as many as there are reports looked at below. Null means success;
    // otherwise a message is returned, as in the next test.
    EXPECT_FALSE(solver_reports(book.wbc, book.sheet(), *results, SolverReports(63)));
    // Wood allows 4*B1+2*C1 <= 105-5, so the best is 25 and 0 with a profit of 25*30 = 750. The
    // hours come to 75 of 120 and leave 45. One more unit of wood makes a quarter of the first
    // product, worth 30/4 = 7.5. In the written programme a coefficient of -1 is just its sign,
    // with the cell for the number empty.
    const std::pair<const char *, const char *> expected[] = {
        {"Answer Report (1)!A6", "Target Cell (Maximize)"},
        {"Answer Report (1)!B8", "D2"},
        {"Answer Report (1)!E8", "750"},
        {"Answer Report (1)!E13", "25"},
        {"Answer Report (1)!E19", "D3 ≤ E3"},
        {"Answer Report (1)!F19", "Binding"},
        {"Answer Report (1)!F20", "Not Binding"},
        {"Answer Report (1)!G20", "45"},
        {"Sensitivity Report (1)!E15", "7.5"},
        {"Sensitivity Report (1)!G15", ""}, // how far that holds isn't computed
        {"Sensitivity Report (1)!G16", "Infinity"},
        {"Sensitivity Report (1)!H16", "45"},
        {"Limits Report (1)!F14", "0"},
        {"Performance Report (1)!C8", "Optimal solution found"},
        {"Performance Report (1)!D21", "1"},
        {"Program Report (1)!C7", "30"},
        {"Program Report (1)!E7", "-"},
        {"Program Report (1)!F7", ""},
        {"Program Report (1)!I11", "100"}, // what the left side adds by itself is gone
        {"Dual Program Report (1)!A4", ""}};
    for (const auto &[place, text] : expected)
        EXPECT_EQ(book.value(place), text) << place;
    EXPECT_EQ(cell_get_rendered_text(book.cell("Answer Report (1)!E8")), "$750.00");
}

// The last term would end beyond the sheet.
TEST(Solver, RefusesToWriteDownALongProgramme)
{
    TestBook book;
    SolverResults results;
    // In the report above the numbers of the first two terms belong in C and F, so each term takes
    // three columns. 86 terms are one too many, and 85 just fit.
    results.variables.resize(86);
    for (SolverVariable &variable : results.variables)
        variable.obj_coeff = 1;
    // These results don't come from solver(), so the count has to be kept in step with the
    // coefficients by hand, here and after pop_back().
    results.n_nonzeros_in_obj = 86;
    EXPECT_STREQ(solver_reports(book.wbc, book.sheet(), results, REPORT_PROGRAM),
                 "Model is too large for program report generation. Program report was not created.");
    EXPECT_EQ(book.wb->sheets.size(), 1u);
    results.variables.pop_back();
    results.n_nonzeros_in_obj = 85;
    EXPECT_FALSE(solver_reports(book.wbc, book.sheet(), results, REPORT_PROGRAM));
}

// ---- The dialog

static void fill(const OpenDialog &dialog, const char *grid, int col, int row, const char *text)
{
    qdl_expr_entry_load_from_text(QDL_EXPR_ENTRY(gtk_grid_get_child_at(GTK_GRID(dialog[grid]), col, row)), text);
}

// Leaves the constraint in the edit line without adding it. The type is used as the row number of
// the menu, so the menu has to list the types in the order of the enumerators.
static void type_constraint(const OpenDialog &dialog, const char *left, SolverConstraintType type, const char *right)
{
    fill(dialog, "edit-table", 0, 1, left);
    gtk_combo_box_set_active(GTK_COMBO_BOX(dialog["type_menu"]), type);
    fill(dialog, "edit-table", 2, 1, right);
}

static void add_constraint(const OpenDialog &dialog, const char *left, SolverConstraintType type, const char *right)
{
    type_constraint(dialog, left, type, right);
    dialog.press("add_button");
}

// A hidden message counts as none, whatever text its label still has.
static std::string message(const OpenDialog &dialog)
{
    return gtk_widget_get_visible(dialog["message"]) ? gtk_label_get_text(GTK_LABEL(dialog["message_text"])) : "";
}

// The first round ends with cancel, the second by closing the window and undoing. The second
// enters no model: target, inputs and constraints have outlived the cancelled dialog, although the
// cells were put back.
TEST_F(DialogTest, SolverPutsBackWhatItReplaced)
{
    RealWindow window(product_mix);
    // One input is empty and the other a formula, so the snapshot would show if mere numbers were
    // put back.
    window.book.type("A1", "");
    window.book.type("B1", "=1+1");
    const std::string before = snapshot(window.book.wb);
    for (const bool keeps : {false, true}) {
        dialog_solver(window.wbcg, window.book.sheet());
        const OpenDialog dialog(window, "solver-dialog");
        dialog.choose("max_button");
        dialog.press("solve_button");
        if (!keeps) {
            EXPECT_EQ(message(dialog), "You have not specified a problem to be solved");
            fill(dialog, "parameter_table", 1, 0, "C1");
            fill(dialog, "parameter_table", 1, 2, "A1:B1");
            dialog.press("solve_button");
            EXPECT_EQ(message(dialog), "No constraints defined for the problem.");
            // Three cells can't be compared with two, so the button is disabled until the right
            // side is typed anew.
            add_constraint(dialog, "D1:D3", SOLVER_LE, "E1:E2");
            EXPECT_FALSE(dialog.is_sensitive("add_button"));
            add_constraint(dialog, "D1:D3", SOLVER_LE, "E1:E3");
            // D1 would have to be at most 4 and at least 9. This shows only after the constraint
            // on C2 is gone, as that one is refused before anything is solved.
            add_constraint(dialog, "D1", SOLVER_GE, "E2");
            add_constraint(dialog, "C2", SOLVER_INT, "");
            dialog.press("solve_button");
            EXPECT_EQ(message(dialog), "Constraint `C2 Int ' is for a cell that is not an input cell.");
            // Removes the constraint added last without choosing it. The one on E2, now in row 1,
            // has to be selected before it can go the same way.
            dialog.press("delete_button");
            dialog.press("solve_button");
            EXPECT_TRUE(message(dialog).starts_with("A feasible solution could not be found."));
            EXPECT_EQ(snapshot(window.book.wb), before);
            gtk_tree_selection_select_path(
                gtk_tree_view_get_selection(GTK_TREE_VIEW(dialog["constraint_list"])),
                Owned<GtkTreePath, gtk_tree_path_free>(gtk_tree_path_new_from_indices(1, -1)).get());
            dialog.press("delete_button");
            dialog.press("solve_button");
        }
        EXPECT_TRUE(message(dialog).starts_with("Solver found an optimal solution."));
        EXPECT_EQ(window.book.value("C1"), "17.5");
        dialog.choose("min_button");
        dialog.press("solve_button");
        EXPECT_EQ(window.book.value("C1"), "7");
        if (keeps) {
            // Closing the window keeps the values, and a single undo takes back both solutions,
            // the maximum and the minimum.
            gtk_widget_destroy(dialog.dialog);
            command_undo(window.wbcg);
        } else {
            dialog.press("cancel_button");
        }
        EXPECT_EQ(snapshot(window.book.wb), before);
    }
}

TEST_F(DialogTest, SolverChangesNothingThatAFilterHides)
{
    RealWindow window("n\n1\n2\n | =A2+A3 | 5");
    const Range table = {{0, 0}, {0, 2}};
    QdlFilter *filter = qdl_filter_new(window.book.sheet(), &table);
    // Lets only the 1 through, which hides the row of A3. While it is hidden, solving has to leave
    // 1 and 2 in place; afterwards the same model brings B4 to its limit of 5.
    qdl_filter_set_condition(filter, 0, qdl_filter_condition_new_single(FILTER_OP_EQUAL, value_new_int(1)), true);
    dialog_solver(window.wbcg, window.book.sheet());
    const OpenDialog dialog(window, "solver-dialog");
    fill(dialog, "parameter_table", 1, 0, "B4");
    fill(dialog, "parameter_table", 1, 2, "A2:A3");
    add_constraint(dialog, "B4", SOLVER_LE, "C4");
    // Has to be arranged before the press, because the message comes up while the press is still
    // being handled.
    answer_next(GTK_RESPONSE_OK);
    dialog.press("solve_button");
    EXPECT_EQ(window.book.value("A2") + " " + window.book.value("A3"), "1 2");
    qdl_filter_set_condition(filter, 0, nullptr, true);
    dialog.press("solve_button");
    EXPECT_EQ(window.book.value("B4"), "5");
    dialog.press("cancel_button");
}

TEST_F(DialogTest, SolverTakesTheConstraintThatIsTypedLast)
{
    RealWindow window("1 | =A1 | 5 | 3");
    dialog_solver(window.wbcg, window.book.sheet());
    const OpenDialog dialog(window, "solver-dialog");
    dialog.choose("max_button");
    fill(dialog, "parameter_table", 1, 0, "B1");
    fill(dialog, "parameter_table", 1, 2, "A1");
    add_constraint(dialog, "B1", SOLVER_LE, "C1");
    // Solving takes the edit line as it stands, without the add button. B1 equals A1, so "1" means
    // that nothing was solved and "3" that D1 is the limit, which neither the wider limit of 5 nor
    // an empty line changes.
    for (const auto &[left, right, result] : {std::tuple{"B1", "", "1"}, // not yet a constraint
                                              {"B1", "D1", "3"},         // in place of the first
                                              {"A1", "C1", "3"},         // beside it
                                              {"", "", "3"}}) {
        type_constraint(dialog, left, SOLVER_LE, right);
        dialog.press("solve_button");
        EXPECT_EQ(window.book.value("B1"), result) << left << ", " << right;
    }
    EXPECT_EQ(window.book.sheet()->solver_parameters->constraints.size(), 2u);
    add_constraint(dialog, "A1", SOLVER_LE, "D1"); // who adds a second limit for the same cells has both
    dialog.press("solve_button");
    std::string listed;
    for (const SolverConstraint &c : window.book.sheet()->solver_parameters->constraints)
        listed += c.str + "|";
    EXPECT_EQ(listed, "B1 ≤ D1|A1 ≤ C1|A1 ≤ D1|");
    type_constraint(dialog, "A1", SOLVER_GE, "D1"); // who turns a limit round has no "=" of both
    dialog.press("solve_button");
    EXPECT_EQ(window.book.sheet()->solver_parameters->constraints.back().str, "A1 ≥ D1");
    EXPECT_EQ(window.book.sheet()->solver_parameters->constraints.size(), 3u);
    add_constraint(dialog, "A1", SOLVER_LE, "A1"); // the limit stands in the sheet's first cell
    // An integer constraint has no right side, and an unset one can look like A1, the cell at {0,
    // 0}. It still has to become the fifth constraint and not replace the one that really has A1
    // there.
    type_constraint(dialog, "A1", SOLVER_INT, "");
    dialog.press("solve_button");
    EXPECT_EQ(window.book.sheet()->solver_parameters->constraints.size(), 5u);
    type_constraint(dialog, "A1:B1", SOLVER_LE, "C1");
    dialog.press("solve_button");
    // Reads the mark on the right entry. Two cells against one set it, and a change on the left
    // alone has to take it away again.
    const auto is_wrong = [&] {
        GtkWidget *right = gtk_grid_get_child_at(GTK_GRID(dialog["edit-table"]), 2, 1);
        return gtk_style_context_has_class(gtk_widget_get_style_context(QDL_EXPR_ENTRY(right)->entry), "error");
    };
    EXPECT_TRUE(is_wrong());
    fill(dialog, "edit-table", 0, 1, "B1"); // as many cells as on the right now
    EXPECT_FALSE(is_wrong());
    dialog.press("cancel_button");
}

TEST_F(DialogTest, SolverKeepsItsModelWhenTheWindowCloses)
{
    RealWindow window(product_mix);
    dialog_solver(window.wbcg, window.book.sheet());
    const OpenDialog dialog(window, "solver-dialog");
    // Opening the dialog doesn't count as a change; otherwise the same check after adding a
    // constraint would prove nothing.
    EXPECT_FALSE(dialog_with_changes(wbcg_toplevel(window.wbcg)));
    add_constraint(dialog, "D1:D3", SOLVER_LE, "E1:E3");
    ASSERT_TRUE(dialog_with_changes(wbcg_toplevel(window.wbcg)));
    // Accepting stores the constraint and marks the workbook as changed, but the inputs stay at 0,
    // so C1 still shows its constant 7.
    dialog_accept(GTK_WINDOW(dialog.dialog));
    EXPECT_EQ(window.book.sheet()->solver_parameters->constraints.size(), 1u);
    EXPECT_EQ(window.book.value("C1"), "7"); // it hasn't solved anything
    EXPECT_TRUE(workbook_is_dirty(window.book.wb));
}
