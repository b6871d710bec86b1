/*
 * Finds the input values that make a target cell largest or smallest under constraints, by turning
 * the sheet's formulas into a linear model. solver() collects the variables and rows, saves the
 * inputs, and lets Run measure the coefficients by putting trial numbers into the cells. The model
 * then goes to an engine through its table of functions, and an optimal solution is written to the
 * sheet and compared with what the formulas really give. The saved inputs are put back after
 * measuring, and once more if the solution doesn't agree with the model.
 */
#include "tools/solver.h"

#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/numeric/noise.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/sheet_copy.h"
#include "core/workbook/workbook.h"
#include "tools/dao.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cmath>

#include <sys/resource.h>

const char solver_max_time_err[] = N_("The maximum time exceeded. The optimal value could not be found in given time.");

// ---- Cells

// What stands there now; null for nothing.
static const Value *value_at(const Sheet *sheet, const CellPos &pos)
{
    Cell *cell = sheet_cell_get(sheet, pos.col, pos.row);
    if (!cell)
        return nullptr;
    cell_bring_up_to_date(cell);
    return cell->value;
}

static double number_at(const Sheet *sheet, const CellPos &pos)
{
    // A cell that doesn't exist counts as 0, in keeping with is_numeric(), which accepts it.
    const Value *value = value_at(sheet, pos);
    return value ? value_get_as_float(value) : 0;
}

static bool is_numeric(const Sheet *sheet, const CellPos &pos)
{
    const Value *value = value_at(sheet, pos);
    return !value || value->type == VALUE_EMPTY || value->type == VALUE_BOOLEAN || value->type == VALUE_INTEGER ||
           value->type == VALUE_FLOAT;
}

// For trials: nothing is drawn, and only who is asked is computed.
static void try_number(Sheet *sheet, const CellPos &pos, double number)
{
    Cell *cell = sheet_cell_fetch(sheet, pos.col, pos.row);
    cell_set_value(cell, dao_number_instead_of(cell->value, number));
    cell_queue_recalc(cell);
}

// ---- The model

namespace
{
// Owns the engine's handle from init() to destroy(). It can't be copied, since two owners would
// destroy the handle twice. The handle may be null, which solver() has to test.
struct Program {
    const SolverAlgorithm *engine;
    void *handle;
    Program(const SolverAlgorithm *engine, const SolverParameters *params)
        : engine(engine), handle(engine->init(params))
    {
    }
    Program(const Program &) = delete;
    ~Program()
    {
        if (handle)
            engine->destroy(handle);
    }
};

// What the steps of one run share. The methods are const and still fill the results and change
// cells, because they reach these through references and pointers. Their order is fixed:
// measure(), describe(), set_options(), then solve(), each only if the one before returned true.
struct Run {
    Sheet *sheet;
    SolverParameters &params;
    SolverResults &results;
    Range inputs;
    double started;
    std::string *error;

    bool fail(const char *text) const
    {
        *error = text;
        return false;
    }
    bool measure() const;
    bool describe(const Program &program) const;
    bool describe_row(const Program &program, const SolverRow &row, int number) const;
    bool set_options(const Program &program) const;
    bool solve(const Program &program, const std::function<void()> &while_busy) const;
    bool is_linear() const;
    void take_solution(const Program &program) const;
    void find_limits() const;
};

// What the target is worth, and by how much the left side of each row exceeds the right one.
struct Measures {
    double target;
    std::vector<double> rows;
};
} // namespace

static bool is_relation(const SolverRow &row)
{
    return solver_has_right_side(row.constraint.type);
}

// One row for each cell of a constraint.
static std::vector<SolverRow> expand(SolverParameters &params)
{
    std::vector<SolverRow> rows;
    // Indexed by the type of the constraint: the three relations share one counter, while Int and
    // Bool have their own.
    int *const counts[] = {&params.n_constraints, &params.n_constraints, &params.n_constraints,
                           &params.n_int_constraints, &params.n_bool_constraints};
    params.n_constraints = params.n_int_constraints = params.n_bool_constraints = 0;
    for (const SolverConstraint &c : params.constraints)
        for (int row = 0; row < c.rows; ++row)
            for (int col = 0; col < c.cols; ++col) {
                // A constraint of 2 rows and 3 columns becomes 6 single ones, each comparing the
                // cells at the same offset on both sides. Without a right side `rhs` stays as
                // given.
                SolverConstraint single = {{c.lhs.col + col, c.lhs.row + row}, c.rhs, 1, 1, c.type, {}};
                if (solver_has_right_side(c.type))
                    single.rhs = {c.rhs.col + col, c.rhs.row + row};
                single.str =
                    write_constraint_str(single.lhs.col, single.lhs.row, single.rhs.col, single.rhs.row, c.type, 1, 1);
                rows.push_back({std::move(single)});
                ++*counts[c.type];
            }
    params.n_total_constraints = int(rows.size());
    return rows;
}

static Measures measures(const Run &run)
{
    Measures now = {number_at(run.sheet, run.params.target_cell), {}};
    now.rows.reserve(run.results.rows.size());
    // Int and Bool rows get a 0, so that the index stays that of `results.rows`.
    for (const SolverRow &row : run.results.rows)
        now.rows.push_back(
            is_relation(row) ? number_at(run.sheet, row.constraint.lhs) - number_at(run.sheet, row.constraint.rhs) : 0);
    return now;
}

// 2.7 - 2.5 isn't quite 0.2, which is what somebody wrote into a cell.
static double coefficient(double after, double before)
{
    // The tolerance grows with the two numbers, not with their difference, because the rounding
    // error of a subtraction comes from their size.
    return without_noise(after - before, 2 * rounding_noise * (std::abs(after) + std::abs(before)));
}

bool Run::measure() const
{
    // From here on the inputs hold trial numbers. solver() has saved them before and puts them
    // back whatever the outcome.
    sheet_clear_region(sheet, inputs.start.col, inputs.start.row, inputs.end.col, inputs.end.row,
                       CLEAR_VALUES | CLEAR_NO_RESPAN | CLEAR_RECALC_DEPS, nullptr);
    for (const SolverVariable &variable : results.variables)
        try_number(sheet, variable.pos, 0);
    Measures before = measures(*this);
    results.obj_constant = before.target;
    for (size_t k = 0; k < results.rows.size(); ++k) {
        // With all inputs at 0 only the constants are left, and these move to the right side: 2x +
        // 3 <= 10 measures -7 and is kept as 2x <= 7. Subtracting from 0, unlike negating, gives
        // no -0.
        results.rows[k].bound = 0 - before.rows[k];
        if (is_relation(results.rows[k]))
            results.rows[k].coefficients.reserve(results.variables.size());
    }
    // An input stays at 1 when the next one takes its turn, and each measurement is compared with
    // the one before, so n inputs need only n + 1 of them. For 3x + 2y + 5 the target goes 5, 8,
    // 10, which gives the coefficients 3 and 2.
    for (SolverVariable &variable : results.variables) {
        try_number(sheet, variable.pos, 1);
        Measures now = measures(*this);
        variable.obj_coeff = coefficient(now.target, before.target);
        results.n_nonzeros_in_obj += variable.obj_coeff != 0;
        for (size_t k = 0; k < results.rows.size(); ++k)
            if (is_relation(results.rows[k])) {
                results.rows[k].coefficients.push_back(coefficient(now.rows[k], before.rows[k]));
                results.n_nonzeros_in_mat += results.rows[k].coefficients.back() != 0;
            }
        before = std::move(now);
        // Cut to whole seconds: with a limit of 10 the run ends once 11 have passed.
        if (int(solver_clock() - started) > params.max_time_sec)
            return fail(_(solver_max_time_err));
    }
    return true;
}

// Handing the model to the engine. Rows of Int and Bool have no number there.
bool Run::describe_row(const Program &program, const SolverRow &row, int number) const
{
    const SolverConstraint &c = row.constraint;
    // An Int or Bool row has no coefficients and a bound of 0, so this can fail only for
    // relations.
    const auto has_finite = [&] {
        return std::isfinite(row.bound) &&
               std::ranges::all_of(row.coefficients, [](double v) { return std::isfinite(v); });
    };
    if (!is_numeric(sheet, c.lhs) || !has_finite())
        return fail(
            _("The LHS cells should contain formulas that yield proper numerical values.  Specify valid LHS entries."));
    if (!is_relation(row)) {
        if (!range_contains(&inputs, c.lhs.col, c.lhs.row))
            return false;
        // The variables are numbered row by row, as solver() collected them: in a range 3 columns
        // wide, the first cell of the second row is number 3.
        const int variable = (c.lhs.row - inputs.start.row) * range_width(&inputs) + c.lhs.col - inputs.start.col;
        (c.type == SOLVER_INT ? program.engine->set_int : program.engine->set_bool)(program.handle, variable);
        results.ilp = true;
        return true;
    }
    for (size_t i = 0; i < row.coefficients.size(); ++i)
        if (row.coefficients[i] != 0)
            program.engine->set_constr_mat(program.handle, int(i), number, row.coefficients[i]);
    if (!is_numeric(sheet, c.rhs))
        return fail(_("The RHS cells should contain proper numerical values only.  Specify valid RHS entries."));
    program.engine->set_constr(program.handle, number, c.type, row.bound);
    return true;
}

bool Run::describe(const Program &program) const
{
    const auto &[engine, handle] = program;
    if (params.model_type == SOLVER_LP) {
        // If no input moves the target, there is nothing to optimise.
        if (results.n_nonzeros_in_obj == 0)
            return fail(_("Target cell should contain a formula."));
        for (size_t i = 0; i < results.variables.size(); ++i)
            if (results.variables[i].obj_coeff != 0)
                engine->set_obj_fn(handle, int(i), results.variables[i].obj_coeff);
    }
    // The engine's number of a row, which counts relations only. take_solution() has to count in
    // the same way, or the shadow prices would go to the wrong rows.
    int number = 0;
    for (const SolverRow &row : results.rows) {
        if (!describe_row(program, row, number))
            return false;
        number += is_relation(row);
    }
    switch (params.problem_type) {
    case SOLVER_MAXIMIZE:
        engine->set_maxim(handle);
        return true;
    case SOLVER_MINIMIZE:
        engine->set_minim(handle);
        return true;
    case SOLVER_EQUAL_TO:
        return fail(_("EqualTo models are not supported yet.  Please use Min or Max"));
    }
    g_warning("unknown problem type %d", params.problem_type);
    return false;
}

bool Run::set_options(const Program &program) const
{
    const auto &[engine, handle] = program;
    // Each option uses the pointers that fit it and leaves the others null; the time limit needs
    // two, for the start and for the seconds.
    if (!engine->set_option(handle, SOLVER_OPTION_SCALING, &params.automatic_scaling, nullptr, nullptr))
        return fail(_("Failure setting automatic scaling with this solver, try a different algorithm."));
    if (!engine->set_option(handle, SOLVER_OPTION_MAX_ITER, nullptr, nullptr, &params.max_iter))
        return fail(_("Failure setting the maximum number of iterations with this solver, try a different algorithm."));
    if (!engine->set_option(handle, SOLVER_OPTION_MAX_TIME, nullptr, &started, &params.max_time_sec))
        return fail(_("Failure setting setting the maximum solving time with this solver, try a different algorithm."));
    if (params.assume_discrete) {
        for (size_t i = 0; i < results.variables.size(); ++i)
            engine->set_int(handle, int(i));
        results.ilp = true;
    }
    return true;
}

// ---- The solution

// What engines compute is good for twelve digits. A number that needs more than ten is left as it is.
static double solution_without_noise(double x, double scale)
{
    // `scale` is the least size from which the tolerance is reckoned. With 1, a result of 3e-15 is
    // within 1e-12 of 0 and can count as noise; measured against itself alone it never could.
    return without_noise(x, 1e-12 * std::max(std::abs(x), scale), 10);
}

void Run::take_solution(const Program &program) const
{
    for (size_t i = 0; i < results.variables.size(); ++i) {
        SolverVariable &variable = results.variables[i];
        variable.optimal_value = solution_without_noise(program.engine->get_solution(program.handle, int(i)), 1);
        Cell *cell = sheet_cell_fetch(sheet, variable.pos.col, variable.pos.row);
        sheet_cell_set_value(cell, dao_number_instead_of(cell->value, variable.optimal_value));
    }
    // The target and both sides of the rows are read from recalculated cells and not from the
    // model, so that is_linear() has something to compare the model with.
    workbook_recalc(sheet->workbook);
    results.value_of_obj_fn = number_at(sheet, params.target_cell);
    int number = 0;
    for (SolverRow &row : results.rows) {
        row.lhs = number_at(sheet, row.constraint.lhs);
        if (!is_relation(row))
            continue;
        row.rhs = number_at(sheet, row.constraint.rhs);
        // A difference of large numbers carries their rounding error, so the tolerance follows the
        // right side: with 1000000 there it is 1e-6.
        row.slack = solution_without_noise(std::abs(row.rhs - row.lhs), std::max(std::abs(row.rhs), 1.0));
        row.shadow_price = solution_without_noise(program.engine->get_dual(program.handle, number++), 1);
    }
}

// Whether the cells say at the solution what the model says.
bool Run::is_linear() const
{
    // The tolerance follows the largest term and not the sum, since large terms may cancel out. A
    // target of x * x is measured as 1 * x + 0; at x = 3 the model says 3 and the cell 9, so they
    // don't agree.
    const auto agrees = [&](double value, double constant, auto &&coefficient) {
        double expected = constant, largest = std::max(std::abs(constant), std::abs(value));
        for (size_t i = 0; i < results.variables.size(); ++i) {
            const double part = coefficient(i) * results.variables[i].optimal_value;
            expected += part;
            largest = std::max(largest, std::abs(part));
        }
        return std::abs(value - expected) <= 1e-6 * std::max(largest, 1.0);
    };
    // For the rows, -bound is the constant, as measure() stored the negated difference of the
    // sides at 0.
    return agrees(results.value_of_obj_fn, results.obj_constant,
                  [&](size_t i) { return results.variables[i].obj_coeff; }) &&
           std::ranges::all_of(results.rows, [&](const SolverRow &row) {
               return !is_relation(row) ||
                      agrees(row.lhs - row.rhs, -row.bound, [&](size_t i) { return row.coefficients[i]; });
           });
}

static bool holds(const SolverRow &row, double activity)
{
    // `activity` is the sum of the coefficients times the inputs; the constants are already part
    // of `bound`. The tolerance keeps rounding from breaking a row that is met exactly: with a
    // bound of 7, an activity of 7.0000005 passes for all three relations.
    constexpr double tolerance = 0.000001;
    switch (row.constraint.type) {
    case SOLVER_LE:
        return activity - tolerance <= row.bound;
    case SOLVER_GE:
        return activity + tolerance >= row.bound;
    case SOLVER_EQ:
        return std::abs(activity - row.bound) < tolerance;
    default:
        return true;
    }
}

// An input reaches its limits where some row is met exactly, or at 0 when it can't be negative.
void Run::find_limits() const
{
    std::vector<SolverRow> &rows = results.rows;
    std::vector<double> activities;
    for (const SolverRow &row : rows) {
        double activity = 0;
        for (size_t i = 0; i < row.coefficients.size(); ++i)
            activity += row.coefficients[i] * results.variables[i].optimal_value;
        activities.push_back(activity);
    }
    const auto target_with = [&](const SolverVariable &variable, double x) {
        if (x == variable.optimal_value)
            return results.value_of_obj_fn;
        // The input goes back to its optimal value after the trial, so that the next one is
        // measured with only its own input moved.
        try_number(sheet, variable.pos, x);
        const double target = number_at(sheet, params.target_cell);
        try_number(sheet, variable.pos, variable.optimal_value);
        return target;
    };
    for (size_t j = 0; j < results.variables.size(); ++j) {
        SolverVariable &variable = results.variables[j];
        const double now = variable.optimal_value;
        SolverLimits &limits = variable.limits;
        // Both limits start at the solution and only widen. Where no admissible value is found on
        // one side, the optimal value remains the limit there.
        limits.lower_limit = limits.upper_limit = now;
        const double rounding = 1e-9 * std::max(std::abs(now), 1.);
        // Takes x as a limit only if it lies outside the limits so far and all rows still hold
        // there while the other inputs stay as they are.
        const auto consider = [&](double x) {
            if (x >= limits.lower_limit - rounding && x <= limits.upper_limit + rounding)
                return;
            for (size_t m = 0; m < rows.size(); ++m)
                if (is_relation(rows[m]) && !holds(rows[m], activities[m] + rows[m].coefficients[j] * (x - now)))
                    return;
            if (x >= 0 || !params.assume_non_negative)
                limits.lower_limit = std::min(limits.lower_limit, x);
            limits.upper_limit = std::max(limits.upper_limit, x);
        };
        // Solves each row for this input. For 2x + y <= 10 at x = 3 and y = 2 the activity is 8,
        // so x can go to 3 + 2 / 2 = 4. A row with the coefficient 0 doesn't depend on the input
        // and would mean a division by 0.
        for (size_t k = 0; k < rows.size(); ++k)
            if (is_relation(rows[k]) && rows[k].coefficients[j] != 0)
                consider(now + (rows[k].bound - activities[k]) / rows[k].coefficients[j]);
        if (params.assume_non_negative)
            consider(0);
        limits.lower_result = target_with(variable, limits.lower_limit);
        limits.upper_result = target_with(variable, limits.upper_limit);
    }
}

// ---- A run

bool Run::solve(const Program &program, const std::function<void()> &while_busy) const
{
    results.status = program.engine->solve(program.handle, while_busy);
    results.n_iterations = program.engine->get_iterations(program.handle);
    // Not finding an optimum isn't a failure here: the inputs keep their old values, and the
    // caller learns the outcome from the status.
    if (results.status != SOLVER_OPTIMAL)
        return true;
    take_solution(program);
    // Possible only after take_solution(), which reads the values that are compared. On failure
    // solver() puts the old inputs back.
    if (!is_linear())
        return fail(_("The formulas aren't linear in the input cells.  No solution was found."));
    if (params.limits_report && !results.ilp)
        find_limits();
    return true;
}

static const SolverAlgorithm *engine_of(const SolverParameters &params)
{
    // A negative number turns into a huge one here, so a single comparison with the size rules out
    // both ends.
    const size_t number = size_t(params.algorithm);
    switch (params.model_type) {
    case SOLVER_LP:
        return number < std::size(lp_algorithm) ? lp_algorithm[number] : nullptr;
    case SOLVER_QP:
        return number < std::size(qp_algorithm) ? qp_algorithm[number] : nullptr;
    default:
        return nullptr;
    }
}

static void add_times(SolverResults *results, int sign)
{
    rusage used;
    getrusage(RUSAGE_SELF, &used);
    const auto seconds = [](const timeval &time) { return double(time.tv_sec) + double(time.tv_usec) / 1e6; };
    // Called with -1 at the start and with 1 at the end, so the sum is the time between: -100 +
    // 103.5 = 3.5.
    results->time_user += sign * seconds(used.ru_utime);
    results->time_system += sign * seconds(used.ru_stime);
    results->time_real += sign * solver_clock();
}

std::unique_ptr<SolverResults> solver(WorkbookControl *wbc, Sheet *sheet, std::string *error,
                                      const std::function<void()> &while_busy)
{
    SolverParameters &params = *sheet->solver_parameters;
    const SolverAlgorithm *engine = engine_of(params);
    const std::optional<Range> inputs = solver_input_range(sheet);
    if (!engine || !inputs || params.target_cell.col < 0 ||
        sheet_range_splits_array(sheet, &*inputs, nullptr, QDL_CMD_CONTEXT(wbc)))
        return nullptr;

    auto results = std::make_unique<SolverResults>();
    add_times(results.get(), -1);
    for (int row = inputs->start.row; row <= inputs->end.row; ++row)
        for (int col = inputs->start.col; col <= inputs->end.col; ++col) {
            if (!is_numeric(sheet, {col, row})) {
                *error = _("Some of the input cells contain non-numeric values.  Specify a valid input range.");
                return nullptr;
            }
            results->variables.push_back({.pos = {col, row}, .initial_value = number_at(sheet, {col, row})});
        }
    params.n_variables = int(results->variables.size());
    // Sets the counts in `params` too, so it comes before the engine's init() is given them.
    results->rows = expand(params);
    results->initial_value_of_obj_fn = number_at(sheet, params.target_cell);

    // The placeholder for quadratic models makes no program, and is told all the same what there is to solve.
    const Program program(engine, &params);
    if (!program.handle && params.model_type == SOLVER_LP)
        return nullptr;
    const OwnedRegion before(cellregion_save(sheet, &*inputs));
    const Run run = {sheet, params, *results, *inputs, solver_clock(), error};
    // Stops at the first step that fails. The handle is tested last, so that a model without a
    // program still goes through the other checks.
    const bool is_described = run.measure() && run.describe(program) && run.set_options(program) && program.handle;
    (void)cellregion_restore(before.get(), PASTE_CONTENT, QDL_CMD_CONTEXT(wbc));
    // The old inputs are back at this point on success too, so they remain when solve() finds no
    // optimum.
    workbook_recalc(sheet->workbook);
    if (!is_described)
        return nullptr;
    const bool is_solved = run.solve(program, while_busy);
    if (!is_solved)
        (void)cellregion_restore(before.get(), PASTE_CONTENT, QDL_CMD_CONTEXT(wbc));
    workbook_recalc(sheet->workbook);
    workbooks_recalc(); // others may read the inputs
    if (!is_solved)
        return nullptr;
    add_times(results.get(), 1);

    results->target_name = dao_find_name(sheet, params.target_cell.col, params.target_cell.row);
    for (SolverVariable &variable : results->variables)
        variable.name = dao_find_name(sheet, variable.pos.col, variable.pos.row);
    for (SolverRow &row : results->rows)
        row.name = dao_find_name(sheet, row.constraint.lhs.col, row.constraint.lhs.row);
    return results;
}
