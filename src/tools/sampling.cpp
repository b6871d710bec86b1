/*
 * Draws samples from each variable and writes each into a column of its own under the label of the
 * variable. draw() does the choosing while the output is sized and keeps the samples in the specs.
 * The writing step only copies them, so it needs a sizing step that went well.
 */
#include "tools/sampling.h"

#include "core/io/cmd_context.h"
#include "core/numeric/random.h"
#include "tools/data_set.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// Takes the last value of each full period: with a period of 3, seven values give those at 2 and
// 5. The period must be at least 1.
static std::vector<double> periodic_sample(const std::vector<double> &values, size_t period)
{
    std::vector<double> sample;
    for (size_t i = period - 1; i < values.size(); i += period)
        sample.push_back(values[i]);
    return sample;
}

// No value is drawn twice.
static std::vector<double> random_sample(std::vector<double> values, size_t size)
{
    std::vector<double> sample;
    while (sample.size() < size && !values.empty()) {
        // The product could be rounded up to the size itself, so the index is held to the last
        // place.
        const size_t i = std::min(size_t(random_01() * double(values.size())), values.size() - 1);
        sample.push_back(values[i]);
        // The last value fills the gap, which saves moving the rest. `values` is a copy, so the
        // next sample draws from the full set again.
        values[i] = values.back();
        values.pop_back();
    }
    return sample;
}

// Refused when a variable has too few values.
static Outcome draw(AnalysisOutput *dao, SamplingToolSpecs &specs)
{
    tool_take_variables(specs);
    const std::vector<DataSet> sets = data_set_list_read(specs, SKIP_MISSING);
    size_t rows = specs.periodic ? 0 : specs.size;
    for (const DataSet &set : sets) {
        // Checked before the division below, so each periodic sample has at least one value.
        if (specs.periodic && set.values.size() < size_t(specs.size)) {
            qdl_cmd_context_error_calc(QDL_CMD_CONTEXT(dao->wbc),
                                       _("The requested sample size is too large for a periodic sample."));
            return Outcome::REFUSED;
        }
        if (specs.periodic)
            rows = std::max(rows, set.values.size() / specs.size);
    }
    // The number of columns is limited before it becomes an int; the extra row is for the labels.
    if (refused(tool_adjust(dao, int(std::min<size_t>(sets.size() * specs.number, SHEET_MAX_COLS)), int(rows) + 1,
                            specs.variables)))
        return Outcome::REFUSED;
    specs.samples.clear();
    for (const DataSet &set : sets)
        for (int i = 0; i < specs.number && int(specs.samples.size()) < dao->cols; ++i)
            specs.samples.push_back(
                {set.label,
                 specs.periodic ? periodic_sample(set.values, specs.size) : random_sample(set.values, specs.size),
                 set.mean_format});
    return Outcome::DONE;
}

Outcome analysis_tool_sampling_engine(AnalysisOutput *dao, void *data, AnalysisEngineStep step, std::string *descriptor)
{
    auto &specs = *static_cast<SamplingToolSpecs *>(data);
    if (const auto result = dao_common_step(dao, step, descriptor, N_("Sampling (%s)"), _("Sample")))
        return *result;
    if (step == ENGINE_STEP_SIZE_OUTPUT)
        return draw(dao, specs);
    for (int col = 0; col < int(specs.samples.size()); ++col) {
        const auto &[label, values, format] = specs.samples[col];
        dao_set_cell(dao, col, 0, label.c_str());
        for (int i = 0; i < int(values.size()); ++i)
            dao_set_cell_float(dao, col, i + 1, values[i]);
        // A random sample ends early when the variable runs out of values. The rest of its rows
        // are marked as not available.
        for (int i = int(values.size()); !specs.periodic && i < specs.size; ++i)
            dao_set_cell_na(dao, col, i + 1);
        dao_set_format_of(dao, col, 1, col, int(values.size()), format);
    }
    dao_set_italic(dao, 0, 0, int(specs.samples.size()) - 1, 0);
    return Outcome::DONE;
}
