/*
 * Writes a square table with one formula for each pair of variables, CORREL or COVAR. Both engines
 * share run(), which leaves the common steps to dao_common_step, sizes the output in fit_output,
 * and fills it in write_table. Sizing comes first, as it also sets specs.variables, from which the
 * table is written.
 */
#include "tools/correlation.h"

#include <glib/gi18n-lib.h>

namespace
{
// The first three texts are translated where they are used; function goes into the formula as it
// is.
struct PairTool {
    const char *name, *description, *title, *function;
};
} // namespace

// Figures stand on the diagonal and below it: the other half would say the same.
static void write_table(AnalysisOutput *dao, const AnalysisToolSpecs &specs, const PairTool &tool)
{
    const int count = int(specs.variables.size());
    const std::string formula = std::string(tool.function) + "({x};{y})";
    dao_set_cell(dao, 0, 0, _(tool.title));
    for (int i = 0; i < count; ++i) {
        tool_write_label(dao, i + 1, 0, specs, i);
        tool_write_label(dao, 0, i + 1, specs, i);
    }
    // Starting at row = col leaves out the upper half: three variables give 3 + 2 + 1 = 6
    // formulas. Both loops end at the border of the output, beyond which writes would be dropped.
    for (int col = 0; col < count && dao_cell_is_visible(dao, col + 1, 0); ++col)
        for (int row = col; row < count && dao_cell_is_visible(dao, 0, row + 1); ++row)
            dao_set_formula(dao, col + 1, row + 1, formula,
                            {{"x", tool_skip_label(specs.variables[col], specs)},
                             {"y", tool_skip_label(specs.variables[row], specs)}});
    dao_set_italic(dao, 0, 0, count, 0);
    dao_set_italic(dao, 0, 0, 0, count);
    // Comes last, because it may turn the formulas into values.
    dao_redraw_respan(dao);
}

static Outcome fit_output(AnalysisOutput *dao, AnalysisToolSpecs &specs)
{
    tool_take_variables(specs);
    // One is added so that 0 can mean no error even if group_by is 0; the dialog makes its
    // complaint from this number.
    specs.err = tool_ranges_equal_size(specs.variables) ? 0 : specs.group_by + 1;
    if (specs.err)
        return Outcome::REFUSED;
    if (specs.variables.size() >= SHEET_MAX_COLS)
        specs.variables.resize(SHEET_MAX_COLS - 1); // there is no column for the others
    // One more for the labels: with SHEET_MAX_COLS - 1 variables the table is exactly as wide as
    // the sheet.
    const int size = int(specs.variables.size()) + 1;
    return tool_adjust_formulas(dao, size, size, specs.variables, specs.input);
}

static Outcome run(AnalysisOutput *dao, void *data, AnalysisEngineStep step, std::string *descriptor,
                   const PairTool &tool)
{
    auto &specs = *static_cast<AnalysisToolSpecs *>(data);
    // The name is translated here, since it is used as it comes for a new sheet; the description
    // is translated by dao_command_descriptor.
    if (const auto result = dao_common_step(dao, step, descriptor, tool.description, _(tool.name)))
        return *result;
    if (step == ENGINE_STEP_SIZE_OUTPUT)
        return fit_output(dao, specs);
    write_table(dao, specs, tool);
    return Outcome::DONE;
}

Outcome analysis_tool_correlation_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                         std::string *descriptor)
{
    return run(dao, specs, step, descriptor, {N_("Correlation"), N_("Correlation (%s)"), N_("Correlations"), "CORREL"});
}

Outcome analysis_tool_covariance_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                        std::string *descriptor)
{
    return run(dao, specs, step, descriptor, {N_("Covariance"), N_("Covariance (%s)"), N_("Covariances"), "COVAR"});
}
