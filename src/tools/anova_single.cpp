#include "tools/anova.h"

#include <glib/gi18n-lib.h>

// "f(a)-1;f(b)-1" for the groups a and b, with "f({r})-1" as the pattern.
static std::string for_each_group(const std::vector<std::string> &groups, const char *pattern)
{
    std::string list;
    for (const std::string &r : groups)
        list += (list.empty() ? "" : ";") + tool_formula(pattern, {{"r", r}});
    return list;
}

static void write_groups(AnalysisOutput *dao, const std::vector<GlobalRange> &variables,
                         const std::vector<std::string> &groups, const AnovaSingleToolSpecs &specs)
{
    dao_set_cell(dao, 0, 0, _("Anova: Single Factor"));
    dao_set_cell(dao, 0, 2, _("SUMMARY"));
    tool_write_row_text(dao, 0, 3, _("/Groups/Count/Sum/Average/Variance"));
    dao_set_italic(dao, 0, 3, 4, 3);
    for (int i = 0; i < int(groups.size()) && dao_cell_is_visible(dao, 0, i + 4); ++i) {
        tool_write_label(dao, 0, i + 4, variables[i], specs, i + 1);
        int col = 1;
        for (const char *function : {"COUNT", "SUM", "AVERAGE", "VAR"})
            dao_set_formula(dao, col++, i + 4, std::string(function) + "(" + groups[i] + ")");
    }
}

// `top`: the row of its title. Where a range has no room for a cell, its formula stands in those that need it.
static void write_variances(AnalysisOutput *dao, int top, const std::vector<std::string> &groups, double alpha)
{
    tool_write_column_text(dao, 0, top, _("/ANOVA/Source of Variation/Between Groups/Within Groups/Total"));
    tool_write_row_text(dao, 1, top + 1, _("/SS/df/MS/F/P-value/F critical"));
    dao_set_italic(dao, 1, top + 1, 6, top + 1);
    const int between = top + 2, within = top + 3, total = top + 4;
    if (!dao_cell_is_visible(dao, 1, between))
        return;
    const auto write = [&](int col, int row, const std::string &formula) {
        dao_set_formula(dao, col, row, formula);
        return dao_cell_is_visible(dao, col, row) ? tool_cell(dao, col, row) : formula;
    };
    const std::string ss_within = "SUM(" + for_each_group(groups, "DEVSQ({r})") + ")";
    const std::string df_within = "SUM(" + for_each_group(groups, "COUNT({r})-1") + ")";
    const std::string ss_total = "DEVSQ(" + for_each_group(groups, "{r}") + ")";
    write(1, within, ss_within);
    write(1, total, ss_total);
    write(1, between,
          dao_cell_is_visible(dao, 1, total) ? tool_cell(dao, 1, total) + "-" + tool_cell(dao, 1, within)
                                             : ss_total + "-" + ss_within);
    dao_set_cell_int(dao, 2, between, int(groups.size()) - 1);
    const std::string df = write(2, within, df_within);
    write(2, total, "SUM(" + for_each_group(groups, "COUNT({r})") + ")-1");
    for (const int row : {between, within})
        write(3, row, tool_cell(dao, 1, row) + "/" + tool_cell(dao, 2, row));
    write(4, between,
          tool_cell(dao, 3, between) + "/" +
              (dao_cell_is_visible(dao, 3, within) ? tool_cell(dao, 3, within)
                                                   : "(" + ss_within + "/" + df_within + ")"));
    write(5, between, "FDIST(" + tool_cell(dao, 4, between) + ";" + tool_cell(dao, 2, between) + ";" + df + ")");
    write(6, between, "FINV(" + tool_number(alpha) + ";" + tool_cell(dao, 2, between) + ";" + df + ")");
}

Outcome analysis_tool_anova_single_engine(AnalysisOutput *dao, void *data, AnalysisEngineStep step,
                                          std::string *descriptor)
{
    const auto &specs = *static_cast<const AnovaSingleToolSpecs *>(data);
    if (step == ENGINE_STEP_PREPARE_OUTPUT) {
        dao_prepare_output(dao, _("Anova"));
        return Outcome::DONE;
    }
    if (const auto result =
            dao_common_step(dao, step, descriptor, N_("Single Factor ANOVA (%s)"), _("Single Factor ANOVA")))
        return *result;
    const std::vector<GlobalRange> variables = tool_split_input(specs.input, specs.group_by);
    const int count = int(variables.size());
    if (step == ENGINE_STEP_SIZE_OUTPUT)
        return tool_adjust(dao, 7, count + 11, variables);
    std::vector<std::string> groups;
    for (const GlobalRange &r : variables)
        groups.push_back(tool_reference(tool_skip_label(r, specs)));
    write_groups(dao, variables, groups, specs);
    write_variances(dao, count + 6, groups, specs.alpha);
    dao_set_italic(dao, 0, 0, 0, count + 10);
    dao_redraw_respan(dao);
    return Outcome::DONE;
}
