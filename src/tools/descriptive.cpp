#include "tools/descriptive.h"

#include "core/base/text.h"

#include <glib/gi18n-lib.h>

namespace
{
struct Block {
    int height; // with the room below it
    std::string labels;
    std::vector<std::string> formulas; // {r} is the variable
};
} // namespace

static std::vector<Block> wanted_blocks(const DescriptiveToolSpecs &specs)
{
    std::vector<Block> blocks;
    if (specs.summary)
        blocks.push_back(
            {16,
             _("/Mean/Standard Error/Median/Mode/Standard Deviation/Sample Variance/Kurtosis/Skewness/Range/"
               "Minimum/Maximum/Sum/Count"),
             {"AVERAGE({r})", "(VAR({r})/COUNT({r}))^0.5", specs.median_ss ? "SSMEDIAN({r})" : "MEDIAN({r})",
              "MODE({r})", "STDEV({r})", "VAR({r})", "KURT({r})", "SKEW({r})", "MAX({r})-MIN({r})", "MIN({r})",
              "MAX({r})", "SUM({r})", "COUNT({r})"}});
    if (specs.mean_confidence) {
        const std::string half_width =
            "TINV(1-" + tool_number(specs.confidence) + ";COUNT({r})-1)*(VAR({r})/COUNT({r}))^0.5";
        blocks.push_back({4,
                          text_printf(_("/%g%% CI for the Mean from/to"), 100 * specs.confidence),
                          {"AVERAGE({r})-" + half_width, "AVERAGE({r})+" + half_width}});
    }
    if (specs.kth_largest)
        blocks.push_back({4,
                          "/" + text_printf(_("Largest (%d)"), specs.k_largest),
                          {"LARGE({r};" + tool_number(specs.k_largest) + ")"}});
    if (specs.kth_smallest)
        blocks.push_back({4,
                          "/" + text_printf(_("Smallest (%d)"), specs.k_smallest),
                          {"SMALL({r};" + tool_number(specs.k_smallest) + ")"}});
    return blocks;
}

static void write_block(AnalysisOutput *dao, const DescriptiveToolSpecs &specs, const Block &block)
{
    const std::vector<GlobalRange> variables = tool_split_input(specs.input, specs.group_by);
    dao_set_cell(dao, 0, 0, nullptr);
    tool_write_column_text(dao, 0, 1, block.labels.c_str());
    for (int i = 0; i < int(variables.size()) && dao_cell_is_visible(dao, i + 1, 0); ++i) {
        tool_write_label(dao, i + 1, 0, variables[i], specs, i + 1);
        const std::string r = tool_reference(tool_skip_label(variables[i], specs));
        for (int row = 0; row < int(block.formulas.size()); ++row)
            dao_set_formula(dao, i + 1, row + 1, tool_formula(block.formulas[row], {{"r", r}}));
    }
    dao_set_italic(dao, 1, 0, int(variables.size()), 0);
}

Outcome analysis_tool_descriptive_engine(AnalysisOutput *dao, void *data, AnalysisEngineStep step,
                                         std::string *descriptor)
{
    const auto &specs = *static_cast<const DescriptiveToolSpecs *>(data);
    if (const auto result =
            dao_common_step(dao, step, descriptor, N_("Descriptive Statistics (%s)"), _("Descriptive Statistics")))
        return *result;
    const std::vector<Block> blocks = wanted_blocks(specs);
    if (step == ENGINE_STEP_SIZE_OUTPUT) {
        int rows = -1; // no room below the last one
        for (const Block &block : blocks)
            rows += block.height;
        return tool_adjust(dao, int(tool_split_input(specs.input, specs.group_by).size()) + 1, rows, specs.input);
    }
    for (const Block &block : blocks) {
        if (dao->offset_row >= dao->rows)
            break;
        write_block(dao, specs, block);
        dao->offset_row += block.height;
    }
    dao_redraw_respan(dao);
    return Outcome::DONE;
}
