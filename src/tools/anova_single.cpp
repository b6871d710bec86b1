/*
 * Writes a one-way analysis of variance as formulas on the input, so that the results follow the
 * data. The sizing step of the engine takes the variables from the specs, and the writing after it
 * relies on them. write_groups puts a summary line for each group at the top, and write_variances
 * puts the variance table below; both derive their rows from the number of groups.
 */
#include "tools/anova.h"

#include <glib/gi18n-lib.h>

// "f({0})-1;f({1})-1" for two groups, with "f({r})-1" as the pattern.
static std::string for_each_group(size_t count, std::string_view pattern)
{
    std::string list;
    for (size_t i = 0; i < count; ++i) {
        // The pattern must contain "{r}", or replace would throw; only its first occurrence is
        // filled in.
        std::string one(pattern);
        list += (i ? ";" : "") + one.replace(one.find("{r}"), 3, "{" + std::to_string(i) + "}");
    }
    return list;
}

static void write_groups(AnalysisOutput *dao, const AnovaSingleToolSpecs &specs)
{
    dao_set_cell(dao, 0, 0, _("Anova: Single Factor"));
    dao_set_cell(dao, 0, 2, _("SUMMARY"));
    tool_write_row_text(dao, 0, 3, _("/Groups/Count/Sum/Average/Variance"));
    dao_set_italic(dao, 0, 3, 4, 3);
    // Groups start in row 4, under the title and headings. The loop ends at the first row that
    // doesn't fit.
    for (int i = 0; i < int(specs.variables.size()) && dao_cell_is_visible(dao, 0, i + 4); ++i) {
        tool_write_label(dao, 0, i + 4, specs, i);
        int col = 1;
        for (const char *formula : {"COUNT({r})", "SUM({r})", "AVERAGE({r})", "VAR({r})"})
            dao_set_formula(dao, col++, i + 4, formula, {{"r", tool_skip_label(specs.variables[i], specs)}});
    }
}

// Where a range has no room for a cell, its formula stands in those that need it.
static void write_variances(AnalysisOutput *dao, const AnovaSingleToolSpecs &specs)
{
    const size_t count = specs.variables.size();
    // With 3 groups the summary ends in row 6 and this table starts in row 9, leaving two rows
    // empty. Its between, within and total lines are then rows 11, 12 and 13.
    const int top = int(count) + 6;
    tool_write_column_text(dao, 0, top, _("/ANOVA/Source of Variation/Between Groups/Within Groups/Total"));
    tool_write_row_text(dao, 1, top + 1, _("/SS/df/MS/F/P-value/F critical"));
    dao_set_italic(dao, 1, top + 1, 6, top + 1);
    const int between = top + 2, within = top + 3, total = top + 4;
    if (!dao_cell_is_visible(dao, 1, between))
        return;
    // The keys "0", "1" and so on are the placeholders that for_each_group writes.
    ToolNames groups;
    for (size_t i = 0; i < count; ++i)
        groups[std::to_string(i)] = tool_skip_label(specs.variables[i], specs);
    // Returns text for use in further formulas. If that is a whole formula, its placeholders are
    // still resolved, because each call passes the groups along.
    const auto write = [&](int col, int row, const std::string &formula) {
        dao_set_formula(dao, col, row, formula, groups);
        return dao_cell_is_visible(dao, col, row) ? tool_cell(dao, col, row) : formula;
    };
    const std::string ss_within = "SUM(" + for_each_group(count, "DEVSQ({r})") + ")";
    const std::string df_within = "SUM(" + for_each_group(count, "COUNT({r})-1") + ")";
    const std::string ss_total = "DEVSQ(" + for_each_group(count, "{r}") + ")";
    write(1, within, ss_within);
    write(1, total, ss_total);
    // Total lies below within, so if total is visible, both cells can be referred to.
    write(1, between,
          dao_cell_is_visible(dao, 1, total) ? tool_cell(dao, 1, total) + "-" + tool_cell(dao, 1, within)
                                             : ss_total + "-" + ss_within);
    // Three groups of five give 2 here, 4+4+4 = 12 within and 15-1 = 14 in total, which is their
    // sum.
    dao_set_cell_int(dao, 2, between, int(count) - 1);
    const std::string df = write(2, within, df_within);
    write(2, total, "SUM(" + for_each_group(count, "COUNT({r})") + ")-1");
    for (const int row : {between, within})
        write(3, row, tool_cell(dao, 1, row) + "/" + tool_cell(dao, 2, row));
    // The parentheses keep the fallback a single divisor: a/(b/c), not a/b/c.
    write(4, between,
          tool_cell(dao, 3, between) + "/" +
              (dao_cell_is_visible(dao, 3, within) ? tool_cell(dao, 3, within)
                                                   : "(" + ss_within + "/" + df_within + ")"));
    // The P-value is the upper tail of the F distribution. It is below alpha just when F exceeds
    // the critical value in the next column.
    write(5, between, "FDIST(" + tool_cell(dao, 4, between) + ";" + tool_cell(dao, 2, between) + ";" + df + ")");
    write(6, between, "FINV(" + tool_number(specs.alpha) + ";" + tool_cell(dao, 2, between) + ";" + df + ")");
}

Outcome analysis_tool_anova_single_engine(AnalysisOutput *dao, void *data, AnalysisEngineStep step,
                                          std::string *descriptor)
{
    auto &specs = *static_cast<AnovaSingleToolSpecs *>(data);
    if (step == ENGINE_STEP_PREPARE_OUTPUT) {
        dao_prepare_output(dao, _("Anova"));
        return Outcome::DONE;
    }
    if (const auto result =
            dao_common_step(dao, step, descriptor, N_("Single Factor ANOVA (%s)"), _("Single Factor ANOVA")))
        return *result;
    if (step == ENGINE_STEP_SIZE_OUTPUT) {
        // Must come before the size is worked out, which counts the variables. Besides the groups
        // there are 4 rows above them, 2 empty ones and 5 of the variance table, making 11; the 7
        // columns reach to F critical.
        tool_take_variables(specs);
        return tool_adjust_formulas(dao, 7, int(specs.variables.size()) + 11, specs.variables, specs.input);
    }
    write_groups(dao, specs);
    write_variances(dao, specs);
    dao_set_italic(dao, 0, 0, 0, int(specs.variables.size()) + 10);
    dao_redraw_respan(dao);
    return Outcome::DONE;
}
