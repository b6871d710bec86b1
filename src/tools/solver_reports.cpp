/*
 * Writes the results of a solver run into report sheets, one function for each kind of report.
 * `solver_reports` picks those that were asked for and that suit the model. Each function makes a
 * `Report`, which opens the output and holds the solved sheet, its parameters and the results; it
 * fills in headings and rows, calls `finish` to settle the widths, and only then writes the titles
 * of the sections. Values come partly from the results and partly from the cells themselves, so
 * the sheet must still hold the solution when the reports are made.
 */
#include "core/formula/range_text.h"
#include "core/numeric/special.h"
#include "core/sheet/sheet.h"
#include "core/value/cell_name.h"
#include "tools/data_set.h"
#include "tools/solver.h"
#include "tools/tool_table.h"

#include <glib/gi18n-lib.h>

#include <cmath>

#include <sys/utsname.h>

// Positions are columns and rows of the report, from 0. Titles of sections stand in the first column, which is as narrow as one
// letter: they are written once the widths are settled, and run over into the empty cells beside them.

namespace
{
// What the writing functions share. It refers to the parameters and results without copying them,
// so both must outlive it. The methods take positions in the report as column, then row.
struct Report {
    Sheet *sheet; // that was solved
    const SolverParameters &params;
    const SolverResults &results;
    AnalysisOutput dao;
    // Rows include the integer and boolean conditions, which have no right side.
    int variables = int(results.variables.size()), rows = int(results.rows.size());

    Report(WorkbookControl *wbc, Sheet *sheet, const SolverResults &results, const char *title);
    void finish(const char *title, int last_column);
    void heading(int col, int row, const char *texts, int last_bold); // a list, as tool_write_row_text takes it
    void text(int col, int row, const char *text) { dao_set_cell(&dao, col, row, text); }
    void number(int col, int row, double number) { dao_set_cell_float(&dao, col, row, number); }
    void number_of(int col, int row, double number, const CellPos &pos);         // that the cell could hold
    void difference_of(int col, int row, double difference, const CellPos &pos); // between two of those
    void current_value(int col, int row, const CellPos &pos) { dao_copy_cell(&dao, col, row, sheet, pos); }
    void name(int row, const CellPos &pos, const std::string &name);
    int terms(int row, const std::vector<double> &coefficients); // how many
};
} // namespace

// The control must be set before the output is prepared, and the output must be prepared before
// its sheet can be touched.
Report::Report(WorkbookControl *wbc, Sheet *sheet, const SolverResults &results, const char *title)
    : sheet(sheet), params(*sheet->solver_parameters), results(results)
{
    dao.wbc = wbc;
    dao_prepare_output(&dao, title);
    dao.sheet->hide_grid = true;
}

// Call it after the table is filled, so that the widths fit the contents, and before the titles in
// column 0, which would widen it. The letter gives that column something to be measured by.
void Report::finish(const char *title, int last_column)
{
    text(0, 0, "A");
    dao_autofit_these_columns(&dao, 0, last_column);
    dao_write_header(&dao, _("Solver"), title, sheet);
}

// The bold part starts at column 0, not at `col`: a heading at column 1 with `last_bold` 4 makes
// columns 0 to 4 of its row bold.
void Report::heading(int col, int row, const char *texts, int last_bold)
{
    tool_write_row_text(&dao, col, row, texts);
    dao_set_bold(&dao, 0, row, last_bold, row);
}

// Fills the first two columns of a table: the address of the cell in column 1, its name in column
// 2.
void Report::name(int row, const CellPos &pos, const std::string &name)
{
    text(1, row, cell_coord_name(pos.col, pos.row));
    text(2, row, name.c_str());
}

void Report::number_of(int col, int row, double number, const CellPos &pos)
{
    // `this->` is needed, as the parameter hides the method of the same name.
    this->number(col, row, number);
    // The cell is read as a data set of one, only for the format that comes with it. The number
    // shown is the one passed in, not the one in the cell.
    dao_set_format_of(&dao, col, row, col, row,
                      data_set_read({sheet, {pos, pos}}, SKIP_MISSING, false, "").mean_format);
}

// A difference needs a format of its own: between two dates lies a number of days, not a third
// date.
void Report::difference_of(int col, int row, double difference, const CellPos &pos)
{
    number(col, row, difference);
    dao_set_format_of(&dao, col, row, col, row,
                      data_set_read({sheet, {pos, pos}}, SKIP_MISSING, false, "").distance_format);
}

static bool is_relation(const SolverRow &row)
{
    return solver_has_right_side(row.constraint.type);
}
// Integer and boolean conditions always count as binding. For the others a slack below 0.001 does,
// which allows for rounding in the solver: 0.0004 is binding, 0.002 isn't.
static bool is_binding(const SolverRow &row)
{
    return !is_relation(row) || row.slack < 0.001;
}

// ---- Answers

static void solver_answer_report(WorkbookControl *wbc, Sheet *sheet, const SolverResults &results)
{
    // The target stands in row 7 and the variables start at row 12; what follows is shifted by
    // their number n. With 3 variables they fill rows 12 to 14, the next title goes to row 17, its
    // heading to 18 and the first constraint to 19.
    Report report(wbc, sheet, results, _("Answer Report"));
    // The pair holds copies, and the reference keeps it alive to the end of the function.
    const auto &[target, n] = std::pair(report.params.target_cell, report.variables);
    const char *columns = _("/Cell/Name/Original Value/Final Value");
    report.heading(1, 6, columns, 4);
    report.name(7, target, results.target_name);
    // The value from before the run can only come from the results, as the cell may have changed
    // since.
    report.number_of(3, 7, results.initial_value_of_obj_fn, target);
    report.number_of(4, 7, results.value_of_obj_fn, target);

    report.heading(1, 11, columns, 4);
    for (int i = 0; i < n; ++i) {
        const SolverVariable &variable = results.variables[size_t(i)];
        report.name(12 + i, variable.pos, variable.name);
        report.number_of(3, 12 + i, variable.initial_value, variable.pos);
        // The final value is copied from the cell, whereas the original one above comes from the
        // results.
        report.current_value(4, 12 + i, variable.pos);
    }

    report.heading(1, n + 15, _("/Cell/Name/Cell Value/Formula/Status/Slack"), 6);
    for (int k = 0; k < report.rows; ++k) {
        const SolverRow &row = results.rows[size_t(k)];
        const int at = n + 16 + k;
        report.name(at, row.constraint.lhs, row.name);
        report.number_of(3, at, row.lhs, row.constraint.lhs);
        report.text(4, at, row.constraint.str.c_str());
        report.text(5, at, is_binding(row) ? _("Binding") : _("Not Binding"));
        // Integer and boolean conditions have no slack, so their last column stays empty.
        if (is_relation(row))
            report.difference_of(6, at, row.slack, row.constraint.lhs);
    }
    report.finish(_("Answer Report"), 5);
    report.text(0, 5,
                report.params.problem_type == SOLVER_MAXIMIZE ? _("Target Cell (Maximize)")
                                                              : _("Target Cell (Minimize)"));
    report.text(0, 10, _("Adjustable Cells"));
    report.text(0, n + 14, _("Constraints"));
    // Leaves two empty rows below the last constraint, which stands in row n + rows + 15.
    if (report.params.assume_discrete)
        report.text(1, n + report.rows + 18, _("Assume that all variables are integers."));
}

// ---- Sensitivity and limits

// How far the right side may move. For a binding row that isn't computed.
static void write_allowable_changes(Report &report, int at, const SolverRow &row)
{
    if (is_binding(row))
        return;
    // Column 6 is the increase, column 7 the decrease. If a left side of 7 must be at most 10, the
    // slack is 3: the limit may rise without end, or fall by 3 before it binds. For "at least" the
    // two change places.
    switch (row.constraint.type) {
    case SOLVER_LE:
        report.text(6, at, _("Infinity"));
        report.difference_of(7, at, row.slack, row.constraint.lhs);
        break;
    case SOLVER_GE:
        report.difference_of(6, at, row.slack, row.constraint.lhs);
        report.text(7, at, _("Infinity"));
        break;
    // Integer and boolean rows have left above as binding, so only an equality whose slack isn't
    // near zero gets here. It is given no room either way.
    default:
        report.number(6, at, 0);
        report.number(7, at, 0);
    }
}

// Two tables with headings of two rows each: the variables from row 8, the constraints from row n
// + 12. With 3 variables the first constraint stands in row 15.
static void solver_sensitivity_report(WorkbookControl *wbc, Sheet *sheet, const SolverResults &results)
{
    Report report(wbc, sheet, results, _("Sensitivity Report"));
    const int n = report.variables;
    report.heading(3, 6, _("/Final/Reduced/Objective/Allowable/Allowable"), 7);
    report.heading(1, 7, _("/Cell/Name/Value/Cost/Coefficient/Increase/Decrease"), 7);
    for (int i = 0; i < n; ++i) {
        const SolverVariable &variable = results.variables[size_t(i)];
        report.name(8 + i, variable.pos, variable.name);
        report.current_value(3, 8 + i, variable.pos);
        // A plain number: a coefficient isn't measured in the unit of the variable's cell, so it
        // doesn't borrow its format. The same goes for the shadow price below.
        report.number(5, 8 + i, variable.obj_coeff);
    }
    report.heading(3, n + 10, _("/Final/Shadow/Constraint/Allowable/Allowable"), 7);
    report.heading(1, n + 11, _("/Cell/Name/Value/Price/R.H. Side/Increase/Decrease"), 7);
    for (int k = 0; k < report.rows; ++k) {
        const SolverRow &row = results.rows[size_t(k)];
        const int at = n + 12 + k;
        report.name(at, row.constraint.lhs, row.name);
        report.current_value(3, at, row.constraint.lhs);
        report.number(4, at, row.shadow_price);
        report.number_of(5, at, row.rhs, row.constraint.lhs);
        write_allowable_changes(report, at, row);
    }
    report.finish(_("Sensitivity Report"), 7);
    report.text(0, 5, _("Adjustable Cells"));
    report.text(0, n + 9, _("Constraints"));
}

// One row for each variable, with its value and two pairs of limit and result: the lower pair in
// columns 5 and 6, the upper in 8 and 9. Columns 4 and 7 only separate them.
static void solver_limits_report(WorkbookControl *wbc, Sheet *sheet, const SolverResults &results)
{
    Report report(wbc, sheet, results, _("Limits Report"));
    report.text(2, 5, _("Target"));
    dao_set_bold(&report.dao, 2, 5, 2, 5);
    report.heading(1, 6, _("/Cell/Name/Value"), 3);
    const CellPos &target = report.params.target_cell;
    report.name(7, target, results.target_name);
    report.number_of(3, 7, results.value_of_obj_fn, target);

    report.text(2, 10, _("Adjustable"));
    for (const int col : {5, 8}) {
        tool_write_row_text(&report.dao, col, 10, col == 5 ? _("/Lower/Target") : _("/Upper/Target"));
        tool_write_row_text(&report.dao, col, 11, _("/Limit/Result"));
    }
    report.heading(1, 11, _("/Cell/Name/Value"), 9);
    dao_set_bold(&report.dao, 2, 10, 9, 10);
    for (int i = 0; i < report.variables; ++i) {
        const SolverVariable &variable = results.variables[size_t(i)];
        const SolverLimits &limits = variable.limits;
        report.name(12 + i, variable.pos, variable.name);
        report.current_value(3, 12 + i, variable.pos);
        // A limit is a value of the variable and a result is a value of the target, so each takes
        // the format of its own cell.
        report.number_of(5, 12 + i, limits.lower_limit, variable.pos);
        report.number_of(6, 12 + i, limits.lower_result, target);
        report.number_of(8, 12 + i, limits.upper_limit, variable.pos);
        report.number_of(9, 12 + i, limits.upper_result, target);
    }
    // The separating columns hold nothing, so a letter gives them a narrow width while `finish`
    // fits the columns. It must stay until then, and is erased right after.
    for (const int spacer : {4, 7})
        report.text(spacer, 3, "A");
    report.finish(_("Limits Report"), 9);
    for (const int spacer : {4, 7})
        report.text(spacer, 3, "");
}

// ---- Performance

static const char *status_text(SolverStatus status)
{
    // States without a text of their own, such as SOLVER_FAILURE, leave the cell empty.
    switch (status) {
    case SOLVER_OPTIMAL:
        return _("Optimal solution found");
    case SOLVER_UNBOUNDED:
        return _("Unbounded problem");
    case SOLVER_INFEASIBLE:
        return _("Infeasible problem");
    case SOLVER_MAX_ITER:
        return _("Maximum number of iterations exceeded: optimization interupted");
    case SOLVER_MAX_TIME:
        return _("Maximum time exceeded: optimization interupted");
    default:
        return "";
    }
}

// Keeps two decimals: 1.234 becomes 123.4, then 123, then 1.23.
static double hundredths(double seconds)
{
    return quadrel_fake_round(seconds * 100) / 100;
}

// `uname` gives 0 when it succeeds; the text is then the name of the system with its release in
// brackets.
static std::string operating_system()
{
    utsname system;
    return uname(&system) ? _("Unknown") : std::string(system.sysname) + " (" + system.release + ")";
}

// Fills the labels and values of rows 34 to 38. It writes into the table, so it must run before
// `finish` for its texts to count in the widths.
static void write_options(Report &report)
{
    const SolverParameters &params = report.params;
    tool_write_column_text(&report.dao, 1, 34,
                           _("/Algorithm:/Model Assumptions:/Autoscaling:/Max Iterations:/Max Time:"));
    dao_set_bold(&report.dao, 1, 34, 1, 38);
    report.text(2, 34, "LP Solve 3.2");
    // The next free column for an assumption. With both set they stand in columns 2 and 3, with
    // one it stands in 2, and if `col` hasn't moved there was none.
    int col = 2;
    if (params.assume_discrete)
        report.text(col++, 35, _("Discrete"));
    if (params.assume_non_negative)
        report.text(col++, 35, _("Non-Negative"));
    if (col == 2)
        report.text(col, 35, _("None"));
    report.text(2, 36, params.automatic_scaling ? _("Yes") : _("No"));
    dao_set_cell_int(&report.dao, 2, 37, params.max_iter);
    dao_set_cell_int(&report.dao, 2, 38, params.max_time_sec);
}

// Everything here sits at fixed rows, as no table grows with the model.
static void solver_performance_report(WorkbookControl *wbc, Sheet *sheet, const SolverResults &results)
{
    // The order is that of the problem types, which index the list. N_ only marks the texts for
    // translation; they are translated where they are written, in the language then in use.
    static const char *const directions[] = {N_("Minimization"), N_("Maximization"), N_("Target value search")};
    Report report(wbc, sheet, results, _("Performance Report"));
    AnalysisOutput *dao = &report.dao;
    const SolverParameters &params = report.params;
    tool_write_column_text(dao, 1, 6, _("/Type/Status/Number of Iterations"));
    dao_set_bold(dao, 1, 6, 1, 8);
    report.text(2, 6, _(directions[params.problem_type]));
    report.text(2, 7, status_text(results.status));
    dao_set_cell_int(dao, 2, 8, results.n_iterations);

    report.heading(2, 12, _("/Variables/Constraints/Integer Constraints/Boolean Constraints"), 5);
    report.text(1, 13, _("Number of"));
    dao_set_bold(dao, 1, 13, 1, 13);
    const int counts[] = {params.n_variables, params.n_constraints, params.n_int_constraints,
                          params.n_bool_constraints};
    for (int i = 0; i < 4; ++i)
        dao_set_cell_int(dao, 2 + i, 13, counts[i]);

    // Converted before multiplying: 100000 constraints by 50000 variables would overflow an int.
    const double elements = double(params.n_constraints) * params.n_variables;
    report.heading(2, 17, _("/Matrix/Non-zeros in/Non-zeros in"), 4);
    report.heading(2, 18, _("/Elements/Constraints/Obj. fn"), 4);
    tool_write_column_text(dao, 1, 19, _("/Number of/Ratio"));
    dao_set_bold(dao, 1, 19, 1, 20);
    // Each pair fills one column, the count above its share. With 4 constraints and 5 variables
    // there are 20 elements; 8 that aren't zero give 0.4, shown as 40%. The objective is compared
    // with the number of variables alone.
    const double sizes[][2] = {
        {elements, 1},
        {double(results.n_nonzeros_in_mat), results.n_nonzeros_in_mat / elements},
        {double(results.n_nonzeros_in_obj), results.n_nonzeros_in_obj / double(params.n_variables)}};
    for (int i = 0; i < 3; ++i) {
        report.number(2 + i, 19, sizes[i][0]);
        report.number(2 + i, 20, sizes[i][1]);
    }
    dao_set_percent(dao, 2, 20, 4, 20);

    report.heading(2, 24, _("/User/System/Real"), 4);
    report.text(1, 25, _("Time (sec.)"));
    dao_set_bold(dao, 1, 24, 1, 25);
    report.number(2, 25, hundredths(results.time_user));
    report.number(3, 25, hundredths(results.time_system));
    report.number(4, 25, hundredths(results.time_real));

    report.heading(2, 29, _("/CPU Model/CPU MHz/OS"), 4);
    report.text(1, 30, _("Name"));
    dao_set_bold(dao, 1, 30, 1, 30);
    report.text(2, 30, _("Unknown"));
    report.text(3, 30, _("Unknown"));
    report.text(4, 30, operating_system().c_str());
    write_options(report);

    report.finish(_("Performance Report"), 6);
    // Each title goes one row above the first heading or label of its section, so moving a section
    // means changing its number here too.
    const std::pair<int, const char *> sections[] = {{5, N_("General Information")}, {11, N_("Problem Size")},
                                                     {16, N_("Data Sparsity")},      {23, N_("Computing Time")},
                                                     {28, N_("System Information")}, {33, N_("Options")}};
    for (const auto &[row, title] : sections)
        report.text(0, row, _(title));
}

// ---- The programme, as one would write it down: three columns for each term

int Report::terms(int row, const std::vector<double> &coefficients)
{
    // Counts the terms written, and so places the next one: sign, factor and name take three
    // columns. The coefficients 2, 0, -1 for x, y, z give 2 and x in columns 2 and 3, then a minus
    // in 4 and z in 6, and the result is 2.
    int count = 0;
    for (size_t i = 0; i < coefficients.size(); ++i) {
        const double c = coefficients[i];
        // A zero takes up no columns, so the position follows `count` and not `i`.
        if (c == 0)
            continue;
        const int col = 3 * count + 1;
        // The first term shows its sign only if it is negative.
        if (c < 0 || count > 0)
            text(col, row, c < 0 ? "-" : "+");
        // A factor of 1 is left out, as one would write x and not 1 x.
        if (std::abs(c) != 1)
            number(col + 1, row, std::abs(c));
        text(col + 2, row, results.variables[i].name.c_str());
        ++count;
    }
    return count;
}

// Writes the objective in row 6 and the constraints from row 10 on. False means that the objective
// has too many terms for one row.
static bool solver_program_report(WorkbookControl *wbc, Sheet *sheet, const SolverResults &results)
{
    // The first column is kept for titles and each term takes three: a sheet of 256 columns would
    // hold 85 terms.
    constexpr int most_terms = (SHEET_MAX_COLS - 1) / 3;
    const bool has_objective = sheet->solver_parameters->model_type == SOLVER_LP;
    // Tested before the report is made, so that a refusal leaves no empty output behind.
    if (has_objective && results.n_nonzeros_in_obj > most_terms)
        return false;

    Report report(wbc, sheet, results, _("Program Report"));
    const SolverParameters &params = report.params;
    // The number of terms in the longest line, from which the last column to fit is worked out.
    int longest = 0;
    if (has_objective) {
        std::vector<double> objective;
        for (const SolverVariable &variable : results.variables)
            objective.push_back(variable.obj_coeff);
        longest = report.terms(6, objective);
    }
    // The next free row. It runs on past the constraints, so that the notes about assumptions
    // follow directly below them.
    int at = 10;
    for (const SolverRow &row : results.rows) {
        static const char *const relations[] = {"≤", "≥", "="};
        if (is_relation(row)) {
            const int count = report.terms(at, row.coefficients);
            // The sign comes right after the terms: two terms fill columns 1 to 6, the relation
            // goes to 7 and the bound to 8. `is_relation` has made sure that the type is within
            // the list.
            report.text(3 * count + 1, at, relations[row.constraint.type]);
            report.number(3 * count + 2, at, row.bound);
            longest = std::max(longest, count);
        } else {
            report.text(1, at, row.constraint.type == SOLVER_INT ? _("integer") : _("bool"));
        }
        ++at;
    }
    // Column 1 holds only signs and may be empty if no line starts with a minus. The letter keeps
    // it narrow during the fitting and is then erased.
    report.text(1, 3, "A");
    // The bound of the longest line stands in column 3 * longest + 2, so two terms give 8; the
    // result never passes the last column of a sheet.
    report.finish(_("Program Report"), std::min(3 * longest + 2, SHEET_MAX_COLS - 1));
    report.text(1, 3, "");
    if (params.assume_discrete)
        report.text(1, at++, _("Assume that all variables are integers."));
    if (params.assume_non_negative)
        report.text(1, at++, _("Assume that all variables take only positive values."));
    static const char *const directions[] = {N_("Minimize"), N_("Maximize"), N_("Equal to")};
    report.text(0, 5, _(directions[params.problem_type]));
    report.text(0, 9, _("Subject to"));
    // Only the two titles are bold, so this is done by itself and not through `heading`, which
    // writes texts as well.
    for (const int row : {5, 9})
        dao_set_bold(&report.dao, 0, row, 0, row);
    return true;
}

static void solver_dual_program_report(WorkbookControl *wbc, Sheet *sheet, const SolverResults &results)
{
    Report report(wbc, sheet, results, _("Dual Program Report"));
    dao_write_header(&report.dao, _("Solver"), _("Dual Program Report"), sheet);
}

// `wanted` is a set of flags, and a report that doesn't suit the model is passed over without a
// message. The result is null, or a translated text to show the user.
const char *solver_reports(WorkbookControl *wbc, Sheet *sheet, const SolverResults &results, SolverReports wanted)
{
    const bool is_linear = sheet->solver_parameters->model_type == SOLVER_LP;
    if ((wanted & REPORT_ANSWER) && is_linear)
        solver_answer_report(wbc, sheet, results);
    // Shadow prices and limits describe a model whose variables move continuously, so neither this
    // report nor the next is made when `ilp` is set.
    if ((wanted & REPORT_SENSITIVITY) && is_linear && !results.ilp)
        solver_sensitivity_report(wbc, sheet, results);
    if ((wanted & REPORT_LIMITS) && is_linear && !results.ilp)
        solver_limits_report(wbc, sheet, results);
    if ((wanted & REPORT_PERFORMANCE) && is_linear)
        solver_performance_report(wbc, sheet, results);
    // The one report that isn't confined to linear models. It runs only if asked for, and its
    // refusal is kept until the end so that the dual report is still written.
    const bool is_too_large = (wanted & REPORT_PROGRAM) && !solver_program_report(wbc, sheet, results);
    if ((wanted & REPORT_DUAL_PROGRAM) && is_linear)
        solver_dual_program_report(wbc, sheet, results);
    return is_too_large ? _("Model is too large for program report generation. Program report was not created.")
                        : nullptr;
}
