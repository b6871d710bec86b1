#include "tools/correlation.h"

#include <glib/gi18n-lib.h>

namespace
{
struct PairTool {
    const char *name, *description, *title, *function;
};
} // namespace

// Figures stand on the diagonal and below it: the other half would say the same.
static void write_table(AnalysisOutput *dao, const AnalysisToolSpecs &specs, const PairTool &tool)
{
    const std::vector<GlobalRange> variables = tool_split_input(specs.input, specs.group_by);
    dao_set_cell(dao, 0, 0, _(tool.title));
    std::vector<std::string> references;
    for (int i = 0;
         i < int(variables.size()) && (dao_cell_is_visible(dao, i + 1, 0) || dao_cell_is_visible(dao, 0, i + 1)); ++i) {
        tool_write_label(dao, i + 1, 0, variables[i], specs, i + 1);
        tool_write_label(dao, 0, i + 1, variables[i], specs, i + 1);
        references.push_back(tool_reference(tool_skip_label(variables[i], specs)));
    }
    const int count = int(references.size());
    for (int col = 0; col < count && dao_cell_is_visible(dao, col + 1, 0); ++col)
        for (int row = col; row < count && dao_cell_is_visible(dao, 0, row + 1); ++row)
            dao_set_formula(dao, col + 1, row + 1,
                            std::string(tool.function) + "(" + references[col] + ";" + references[row] + ")");
    dao_set_italic(dao, 0, 0, count, 0);
    dao_set_italic(dao, 0, 0, 0, count);
    dao_redraw_respan(dao);
}

static Outcome run(AnalysisOutput *dao, void *data, AnalysisEngineStep step, std::string *descriptor,
                   const PairTool &tool)
{
    auto &specs = *static_cast<AnalysisToolSpecs *>(data);
    if (const auto result = dao_common_step(dao, step, descriptor, tool.description, _(tool.name)))
        return *result;
    if (step == ENGINE_STEP_SIZE_OUTPUT) {
        const std::vector<GlobalRange> variables = tool_split_input(specs.input, specs.group_by);
        const bool fits = tool_ranges_equal_size(variables);
        specs.err = fits ? 0 : specs.group_by + 1;
        return fits ? tool_adjust(dao, int(variables.size()) + 1, int(variables.size()) + 1, variables)
                    : Outcome::REFUSED;
    }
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
