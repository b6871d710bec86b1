/*
 * Calculates a model again and again, keeps what each variable cell held in each iteration, and
 * writes the statistics of these samples as a report. simulation_tool() first tests the number of
 * samples and the place of the report, then run_model() fills the SimulationRun, and only if that
 * succeeds does a command write the report from it. Names, formats, samples and statistics share
 * one index, with the outputs before the inputs. While a round runs, the sheet's
 * `simulation_round` holds its number; afterwards it is 0 again and the inputs are recalculated.
 */
#include "tools/simulation.h"

#include "base/text.h"
#include "core/formula/range_text.h"
#include "core/formula/recalc.h"
#include "core/numeric/distribution.h"
#include "core/numeric/range_stat.h"
#include "core/sheet/sheet_update.h"
#include "tools/tool_table.h"

#include <glib/gi18n-lib.h>

#include <cmath>

// Of whole columns and rows only what is filled.
static std::vector<EvalPos> cells_of(const GlobalRange &range)
{
    Range r = range.range;
    std::vector<EvalPos> cells;
    if (!range_clip_to_finite(&r, range.sheet))
        return cells;
    for (int col = r.start.col; col <= r.end.col; ++col)
        for (int row = r.start.row; row <= r.end.row; ++row)
            cells.push_back({{col, row}, range.sheet});
    return cells;
}

// ---- Running

namespace
{
struct Model {
    std::vector<EvalPos> outputs, inputs;
    size_t variable_count() const { return outputs.size() + inputs.size(); }
};
using Samples = std::vector<std::vector<double>>; // of each variable, the value of each iteration
} // namespace

constexpr double MAX_SAMPLES = 20e6; // 160 MB

static Cell *cell_at(const EvalPos &pos)
{
    return sheet_cell_fetch(pos.sheet, pos.eval.col, pos.eval.row);
}

static bool read_number(const EvalPos &pos, double *number)
{
    // The value is looked up after the recalculation, which may replace it. An empty cell, a text
    // or an error is no number, and `number` then stays as it was.
    Cell *cell = cell_at(pos);
    cell_bring_up_to_date(cell);
    const Value *v = cell->value;
    if (!v || (v->type != VALUE_BOOLEAN && v->type != VALUE_INTEGER && v->type != VALUE_FLOAT))
        return false;
    *number = value_get_as_float(v);
    return true;
}

static const char *iterate(const Model &model, Samples &samples, size_t i)
{
    // The inputs lie behind the outputs in `samples` but are handled first: each is queued so that
    // it gets a new value, and the outputs read afterwards belong to these values.
    auto sample = samples.begin() + long(model.outputs.size());
    for (const EvalPos &input : model.inputs) {
        cell_queue_recalc(cell_at(input));
        if (!read_number(input, &(*sample++)[i]))
            return _("Input variable did not yield to a numeric value. Check the model (maybe your last round # is too "
                     "high).");
    }
    sample = samples.begin();
    for (const EvalPos &output : model.outputs)
        if (!read_number(output, &(*sample++)[i]))
            return _("Output variable did not yield to a numeric value. Check the output variables in your model "
                     "(maybe your last "
                     "round # is too high).");
    return nullptr;
}

static SimulationStats summarise(const std::vector<double> &values)
{
    const int n = int(values.size());
    // A statistic returns nonzero when the figure can't be had from these numbers, which becomes
    // an empty optional here.
    const auto figure = [&](int (*statistic)(const double *, int, double *)) -> std::optional<double> {
        double result;
        return statistic(values.data(), n, &result) ? std::nullopt : std::optional(result);
    };
    // These three are dereferenced unchecked, so `values` must not be empty: a run needs at least
    // one iteration.
    SimulationStats stats = {*figure(range_min), *figure(range_average), *figure(range_max), 0};
    stats.range = stats.maximum - stats.minimum;
    stats.median = figure(range_median_inter);
    stats.mode = figure(range_mode);
    stats.stddev = figure(range_stddev_pop);
    stats.variance = figure(range_var_pop);
    stats.skewness = figure(range_skew_est);
    stats.kurtosis = figure(range_kurtosis_m3_est);
    if (stats.stddev) {
        // Half the width of the interval. qnorm() gives about -1.96 here, so a deviation of 10
        // over 100 iterations makes 1.96, and a mean of 50 gets the limits 48.04 and 51.96.
        stats.confidence = -qnorm(0.025, 0, 1, true, false) * *stats.stddev / std::sqrt(n);
        stats.lower_limit = stats.mean - *stats.confidence;
        stats.upper_limit = stats.mean + *stats.confidence;
    }
    return stats;
}

static const char *run_rounds(SimulationRun &run, const Model &model, const std::function<void(double)> &progress)
{
    const gint64 started = g_get_monotonic_time();
    // Counted from the start of the first round, so `max_time` is for all rounds together.
    const auto seconds = [&] { return double(g_get_monotonic_time() - started) / G_USEC_PER_SEC; };
    // Allocated once; each round overwrites all values before they are summarised.
    Samples samples(model.variable_count(), std::vector<double>(size_t(run.iterations)));
    for (int round = run.first_round; round <= run.last_round; ++round) {
        run.inputs.sheet->simulation_round = round;
        for (int i = 0; i < run.iterations; ++i) {
            const char *problem = iterate(model, samples, size_t(i));
            // The time limit is applied only after each hundredth iteration of a round: one of 250
            // iterations can be stopped after 100 or 200.
            if (i % 100 == 99 && seconds() >= run.max_time)
                problem = _("Maximum time exceeded. Simulation was not completed. ");
            if (problem)
                return problem;
            progress(seconds() / run.max_time);
        }
        std::vector<SimulationStats> &stats = run.stats.emplace_back();
        for (const std::vector<double> &values : samples)
            stats.push_back(summarise(values));
    }
    return nullptr;
}

static const char *run_model(SimulationRun &run, const Model &model, const std::function<void(double)> &progress)
{
    for (const EvalPos &pos : model.outputs)
        run.names.push_back(dao_find_name(pos.sheet, pos.eval.col, pos.eval.row));
    for (const EvalPos &pos : model.inputs)
        run.names.push_back(
            text_printf("%s %s", _("(Input) "), dao_find_name(pos.sheet, pos.eval.col, pos.eval.row).c_str()));
    for (const std::vector<EvalPos> *variables : {&model.outputs, &model.inputs})
        for (const EvalPos &pos : *variables) {
            // The cell is read as a data set of its own just to get the two formats.
            const DataSet cell = data_set_read({pos.sheet, {pos.eval, pos.eval}}, SKIP_MISSING, false, "");
            run.formats.push_back(cell.mean_format);
            run.distance_formats.push_back(cell.distance_format);
        }
    const char *problem = run_rounds(run, model, progress);
    Sheet *sheet = run.inputs.sheet;
    // This is done after a failure too, which is why the problem is returned only at the end:
    // formulas that read the round see 0 again, and the inputs are queued because their last
    // values come from the trials.
    sheet->simulation_round = 0;
    for (const EvalPos &input : model.inputs)
        cell_queue_recalc(cell_at(input));
    workbook_recalc(sheet->workbook);
    sheet_update(sheet);
    return problem;
}

// ---- The report

// Above the variables of a round stand its title and their headings.
constexpr int TITLE_ROW = 5, FIRST_VARIABLE_ROW = 7, LAST_COL = 15;

namespace
{
struct Report {
    std::shared_ptr<SimulationRun> run;
    bool fits_columns; // before the long titles are written

    int variable_count() const { return int(run->names.size()); }
    // Title, headings, the variables and two empty rows: with 3 variables the titles stand in the
    // rows 5, 12, 19 and so on.
    int block_height() const { return variable_count() + 4; }
};
} // namespace

static void write_variable(AnalysisOutput *dao, int row, const SimulationRun &run, size_t variable,
                           const SimulationStats &stats)
{
    dao_set_cell(dao, 1, row, run.names[variable].c_str());
    const SharedFormat &number = run.formats[variable], &distance = run.distance_formats[variable];
    // The order has to be that of the headings in write_round(). The 14 figures fill the columns 2
    // to 15, which is LAST_COL.
    const std::pair<std::optional<double>, SharedFormat> figures[] = {
        {stats.minimum, number},     {stats.mean, number},        {stats.maximum, number}, {stats.median, number},
        {stats.mode, number},        {stats.stddev, distance},    {stats.variance, {}},    {stats.skewness, {}},
        {stats.kurtosis, {}},        {stats.range, distance},     {run.iterations, {}},    {stats.confidence, distance},
        {stats.lower_limit, number}, {stats.upper_limit, number},
    };
    for (int col = 2; const auto &[figure, format] : figures) {
        // The last argument tells whether the figure exists; the 0 only fills its place when it
        // doesn't.
        dao_set_cell_float_na(dao, col, row, figure.value_or(0), figure.has_value());
        dao_set_format_of(dao, col, row, col, row, format);
        ++col;
    }
}

static void write_round(AnalysisOutput *dao, const Report &report, int number)
{
    const SimulationRun &run = *report.run;
    // `number` counts the report's blocks from 0, whatever the first round was. With 3 variables,
    // block 1 has its headings in row 13 and its variables from row 14 on.
    const int top = number * report.block_height(), first = top + FIRST_VARIABLE_ROW;
    tool_write_row_text(
        dao, 2, first - 1,
        _("/Min/Mean/Max/Median/Mode/Std. Dev./Variance/Skewness/Kurtosis/Range/Count/Confidence (95 %)/Lower Limit "
          "(95 %)/Upper Limit (95 %)"));
    dao_set_bold(dao, 1, first - 1, LAST_COL, first - 1);
    for (int i = 0; i < report.variable_count(); ++i)
        write_variable(dao, first + i, run, size_t(i), run.stats[size_t(number)][size_t(i)]);
    dao_set_bold(dao, 1, first, 1, first + report.variable_count() - 1);
}

static void write_report(AnalysisOutput *dao, const Report &report)
{
    const SimulationRun &run = *report.run;
    if (dao->kind == DAO_NEW_SHEET || dao->kind == DAO_NEW_WORKBOOK)
        dao->sheet->hide_grid = true;
    for (int i = 0; i < run.round_count(); ++i)
        write_round(dao, report, i);
    // Only a copy gets the flag, since simulation_tool() has cleared it in `dao` so that the
    // fitting happens here, between the figures and the titles.
    if (AnalysisOutput columns = *dao; report.fits_columns) {
        columns.autofit = true;
        dao_autofit_these_columns(&columns, 0, LAST_COL);
    }
    for (int i = 0; i < run.round_count(); ++i) { // these may reach over the next columns
        const int row = i * report.block_height() + TITLE_ROW;
        if (run.round_count() == 1)
            dao_set_cell(dao, 0, row, _("SUMMARY"));
        else
            dao_set_cell_printf(dao, 0, row, "%s%d", _("SUMMARY OF SIMULATION ROUND #"), run.first_round + i + 1);
        dao_set_italic(dao, 0, row, 0, row);
    }
    // Written after the fitting like the titles, so that its lines don't widen the columns either.
    dao_write_header(dao, _("Risk Simulation"), _("Report"), run.inputs.sheet);
}

static Outcome make_room(AnalysisOutput *dao, const SimulationRun &run, int variables)
{
    // The two empty rows after the last block aren't counted: 2 rounds of 3 variables need 7 + 7 +
    // 3 = 17 rows.
    return tool_adjust(dao, LAST_COL + 1, (run.round_count() - 1) * (variables + 4) + FIRST_VARIABLE_ROW + variables,
                       {run.inputs, run.outputs});
}

static Outcome write_report_step(AnalysisOutput *dao, void *data, AnalysisEngineStep step, std::string *descriptor)
{
    const auto &report = *static_cast<Report *>(data);
    if (step == ENGINE_STEP_SIZE_OUTPUT)
        return make_room(dao, *report.run, report.variable_count());
    if (const auto result =
            dao_common_step(dao, step, descriptor, N_("Simulation Report (%s)"), _("Simulation Report")))
        return *result;
    if (step == ENGINE_STEP_COMPUTE)
        write_report(dao, report);
    return Outcome::DONE;
}

const char *simulation_tool(WorkbookControl *wbc, const std::shared_ptr<AnalysisOutput> &dao,
                            const std::shared_ptr<SimulationRun> &run, const std::function<void(double)> &progress)
{
    const Model model = {cells_of(run->outputs), cells_of(run->inputs)};
    // Multiplied as double, so that a huge product is compared and doesn't overflow.
    if (double(model.variable_count()) * run->iterations > MAX_SAMPLES)
        return _("There are too many variables for so many iterations.");
    // The trial changes only a copy; the command sizes the real one later. `covers_input` lets the
    // caller tell this refusal from other problems.
    AnalysisOutput area = *dao; // it can be seen now whether that would cover the variables
    if (refused(make_room(&area, *run, int(model.variable_count())))) {
        dao->covers_input = true;
        return _(tool_overlap_err);
    }
    if (const char *problem = run_model(*run, model, progress))
        return problem;
    const auto report = std::make_shared<Report>(Report{run, std::exchange(dao->autofit, false)});
    // A refusal counts as a failure only while `dao->done` is unset.
    return refused(cmd_analysis_tool(wbc, dao, report, write_report_step)) && !dao->done
               ? _("The report could not be written.")
               : nullptr;
}
