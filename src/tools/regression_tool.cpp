/*
 * Fits one variable linearly by others and writes a summary, an analysis of variance and a table
 * of coefficients. The work is split over two engine steps that share the specs. While the output
 * is sized, take_input() prepares the ranges, and fit() reads them, drops incomplete observations
 * and leaves coefficients and statistics in the specs. write_tables() later only lays these out,
 * so the sizing step must have succeeded before it.
 */
#include "tools/regression_tool.h"

#include "base/text.h"
#include "core/io/cmd_context.h"
#include "core/numeric/distribution.h"
#include "core/numeric/range_stat.h"
#include "tools/data_set.h"

#include <glib/gi18n-lib.h>

#include <cmath>

const char regression_size_err[] = N_("There must be an equal number of entries for each variable in the regression.");

// ---- Computing

// An observation counts only where all variables have a number.
static void drop_incomplete(std::vector<DataSet> &sets)
{
    // Positions are compared across the sets, so all must be as long as the first. With four
    // observations, a gap at 1 in one set and at 3 in another leaves observations 0 and 2 in every
    // set.
    std::vector<bool> is_complete(sets.front().values.size(), true);
    for (const DataSet &set : sets)
        for (const int i : set.missing)
            is_complete[i] = false;
    for (DataSet &set : sets) {
        size_t kept = 0;
        // Moves the values up in place. `kept` never gets ahead of `i`, so no value is overwritten
        // before it has been read. The `missing` lists keep the old positions and no longer fit
        // the values afterwards.
        for (size_t i = 0; i < set.values.size(); ++i)
            if (is_complete[i])
                set.values[kept++] = set.values[i];
        set.values.resize(kept);
    }
}

// The texts are only marked here and translated where they are shown. A nearly singular fit gets
// null as well: its result is kept, and fit() sets `is_doubtful` for a warning.
static const char *complaint_about(RegressionStatus status)
{
    switch (status) {
    case REGRESSION_INVALID_DIMENSIONS:
    case REGRESSION_INVALID_DATA:
        return regression_size_err;
    case REGRESSION_NOT_ENOUGH_DATA:
        return N_("There are too few data points to conduct this regression.\n"
                  "There must be at least as many data points as free variables.");
    case REGRESSION_TOO_SINGULAR:
        return N_("Two or more of the independent variables are nearly linearly\n"
                  "dependent.  All numerical precision was lost in the computation.");
    case REGRESSION_SINGULAR:
        return N_("Two or more of the independent variables are linearly\n"
                  "dependent, and the regression cannot be calculated.\n\n"
                  "Remove one of these\nvariables and try the regression again.");
    default:
        return nullptr;
    }
}

// Answers what is wrong, to be translated, or null.
static const char *fit(RegressionToolSpecs &specs, const GlobalRange &y)
{
    // KEEP_MISSING leaves a place for an entry without a number. If such entries were skipped
    // here, the values after them would be paired with those of other observations.
    std::vector<DataSet> sets = data_set_list_read(specs, KEEP_MISSING);
    const int count = int(sets.size());
    // The dependent variable goes last, so that it is thinned out together with the others; places
    // 0 to count - 1 remain the independent ones.
    sets.push_back(data_set_read(y, KEEP_MISSING, specs.labels, ""));
    if (sets.back().values.size() != sets.front().values.size())
        return regression_size_err;
    drop_incomplete(sets);

    specs.names.clear();
    // These pointers lead into `sets`, which must not be resized or destroyed while they are in
    // use.
    std::vector<const double *> xss;
    for (int i = 0; i < count; ++i) {
        specs.names.push_back(sets[i].label);
        xss.push_back(sets[i].values.data());
    }
    const std::vector<double> &ys = sets.back().values;
    specs.observations = int(ys.size());
    // Place 0 is for the constant, and variable i has place i + 1, whether or not a constant is
    // fitted.
    specs.coefficients.assign(count + 1, 0);
    const std::shared_ptr<RegressionStat> stat(regression_stat_new(), regression_stat_destroy);
    // Dropping incomplete observations may leave none at all; then the computation is not started.
    const RegressionStatus status = ys.empty()
                                        ? REGRESSION_NOT_ENOUGH_DATA
                                        : linear_regression(xss.data(), count, ys.data(), specs.observations,
                                                            specs.intercept, specs.coefficients.data(), stat.get());
    specs.stat = stat;
    specs.is_doubtful = status == REGRESSION_NEARLY_SINGULAR;
    if (const char *complaint = complaint_about(status))
        return complaint;
    // A root has no sign. With a single variable the correlation itself replaces it, which is
    // negative for a falling line: an R square of 0.81 then gives -0.9 and not 0.9. It becomes NaN
    // when the correlation cannot be computed.
    specs.multiple_r = std::sqrt(stat->r_squared);
    if (count == 1 && range_correl_pop(xss[0], ys.data(), specs.observations, &specs.multiple_r))
        specs.multiple_r = NAN;
    return nullptr;
}

// ---- Writing

// A fit without an error has quotients that are no numbers.
static void write(AnalysisOutput *dao, int col, int row, double x)
{
    dao_set_cell_float_na(dao, col, row, x, std::isfinite(x));
}

static void write_coefficient(AnalysisOutput *dao, int row, double coefficient, double error, double t,
                              const RegressionToolSpecs &specs)
{
    const int df = specs.stat->df_residual;
    // Alpha is shared between both tails: 0.05 asks for the t value that has 0.025 above it. An
    // error of 0 makes both limits equal to the coefficient, without asking for a quantile.
    const double reach = error == 0 ? 0 : error * qt(specs.alpha / 2, df, false, false);
    // Two-sided, hence twice the upper tail of the absolute value. Without degrees of freedom
    // there is no probability, and an infinite t gets 0, the limit of the tail.
    const double p = df == 0 ? NAN : std::isfinite(t) ? 2 * pt(std::fabs(t), df, false, false) : 0;
    int col = 1;
    for (const double x : {coefficient, error, t, p, coefficient - reach, coefficient + reach})
        write(dao, col++, row, x);
}

static void write_tables(AnalysisOutput *dao, const RegressionToolSpecs &specs)
{
    const RegressionStat &stat = *specs.stat;
    const int count = int(specs.names.size());
    // The first character is the separator, and two in a row leave a row empty. The fixed row
    // numbers below depend on this text: "Multiple R" falls in row 3, "Regression" in row 11 and
    // "Intercept" in row 16. A translation has to keep the same number of parts.
    tool_write_column_text(
        dao, 0, 0,
        _("/SUMMARY OUTPUT//Regression Statistics/Multiple R/R Square/Adjusted R Square/Standard Error/"
          "Observations//ANOVA//Regression/Residual/Total///Intercept"));
    write(dao, 1, 3, specs.multiple_r);
    write(dao, 1, 4, stat.r_squared);
    write(dao, 1, 5, stat.adj_r_squared);
    write(dao, 1, 6, std::sqrt(stat.residual_variance));
    dao_set_cell_int(dao, 1, 7, specs.observations);

    tool_write_row_text(dao, 1, 10, _("/df/SS/MS/F/Significance of F"));
    const std::pair<int, double> sources[] = {
        {stat.df_regression, stat.ss_regression}, {stat.df_residual, stat.ss_residual}, {stat.df_total, stat.ss_total}};
    for (int i = 0; i < 3; ++i) {
        dao_set_cell_int(dao, 1, 11 + i, sources[i].first);
        write(dao, 2, 11 + i, sources[i].second);
    }
    write(dao, 3, 11, stat.ms_regression);
    write(dao, 3, 12, stat.ms_residual);
    write(dao, 4, 11, stat.f_statistic);
    // The upper tail: how likely an F at least this large is by chance.
    write(dao, 5, 11, pf(stat.f_statistic, stat.df_regression, stat.df_residual, false, false));

    const double level = 100 * (1 - specs.alpha);
    tool_write_row_text(
        dao, 1, 15,
        text_printf(_("/Coefficients/Standard Error/t Stat/P-value/Lower %g%%/Upper %g%%"), level, level).c_str());
    dao_set_cell_comment(dao, 4, 15,
                         _("Probability of an observation's absolute value being larger than the t-value's"));
    // A fit without a constant has no error or t value for it, so the row shows just the
    // coefficient and marks the other five columns as not available.
    if (specs.intercept) {
        write_coefficient(dao, 16, specs.coefficients[0], stat.std_errors[0], stat.t_values[0], specs);
    } else {
        dao_set_cell_float(dao, 1, 16, specs.coefficients[0]);
        for (int col = 2; col <= 6; ++col)
            dao_set_cell_na(dao, col, 16);
    }
    for (int i = 0; i < count; ++i) {
        // Errors and t values have no place for a constant that was not fitted, while the
        // coefficients keep theirs. The first variable thus has its error at 1 with a constant and
        // at 0 without, but its coefficient at 1 both times.
        const int row = 17 + i, place = specs.intercept ? i + 1 : i;
        dao_set_cell(dao, 0, row, specs.names[i].c_str());
        write_coefficient(dao, row, specs.coefficients[i + 1], stat.std_errors[place], stat.t_values[place], specs);
    }
    dao_set_italic(dao, 0, 0, 0, 16 + count);
    dao_set_italic(dao, 1, 10, 5, 10);
    dao_set_italic(dao, 1, 15, 6, 15);
}

// The fit is made while the output is sized, so that bad input is refused before the tables are
// written.
static Outcome take_input(AnalysisOutput *dao, RegressionToolSpecs &specs)
{
    std::vector<GlobalRange> input = specs.input;
    // The dependent range passes through tool_filled_part() with the others, as the last one, and
    // is taken off again afterwards.
    input.push_back(specs.y_input);
    input = tool_filled_part(input);
    const GlobalRange y = input.back();
    input.pop_back();
    specs.input = input;
    tool_take_variables(specs);
    // Has to come before fit(), which compares the dependent variable with the first of the others
    // only.
    specs.err = tool_ranges_equal_size(specs.variables) ? 0 : 7;
    if (specs.err)
        return Outcome::REFUSED;
    if (const char *complaint = fit(specs, y)) {
        // The message is given here, and 2 tells the dialog not to give another.
        specs.err = 2;
        qdl_cmd_context_error_calc(QDL_CMD_CONTEXT(dao->wbc), _(complaint));
        return Outcome::REFUSED;
    }
    input.push_back(y);
    // Columns 0 to 6, and 17 rows down to the constant, then one for each variable: two variables
    // need 19 rows.
    return tool_adjust(dao, 7, int(specs.variables.size()) + 17, input);
}

Outcome analysis_tool_regression_engine(AnalysisOutput *dao, void *data, AnalysisEngineStep step,
                                        std::string *descriptor)
{
    auto &specs = *static_cast<RegressionToolSpecs *>(data);
    // A step that dao_common_step() answers ends here; sizing and writing are left for the code
    // below.
    if (const auto result = dao_common_step(dao, step, descriptor, N_("Regression (%s)"), _("Regression")))
        return *result;
    if (step == ENGINE_STEP_SIZE_OUTPUT)
        return take_input(dao, specs);
    write_tables(dao, specs);
    if (specs.is_doubtful)
        qdl_cmd_context_error_calc(QDL_CMD_CONTEXT(dao->wbc),
                                   _("Two or more of the independent variables are nearly linearly\n"
                                     "dependent.  Treat the regression result with great care!"));
    return Outcome::DONE;
}
