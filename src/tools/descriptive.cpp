/*
 * Writes tables of statistics as formulas, one column for each variable and one row for each
 * statistic. The choices in the specs become a list of tables, which is built anew in each step
 * that needs it: the sizing step adds up their heights, and the computing step writes them one
 * below the other by moving `offset_row`. Both go by height(), so the room that is asked for and
 * the places written to agree. The variables must have been taken in the sizing step before
 * anything is written.
 */
#include "tools/descriptive.h"

#include "base/text.h"

#include <glib/gi18n-lib.h>

namespace
{
struct Statistic {
    std::string label, formula; // {r} is the variable
    // A second formula that goes to dao_set_formula beside the one to write; only the standard
    // error has one.
    std::optional<std::string> alike = {};
};
using Table = std::vector<Statistic>;
} // namespace

static Table summary(const DescriptiveToolSpecs &specs)
{
    return {{_("Mean"), "AVERAGE({r})"},
            {_("Standard Error"), "(VAR({r})/COUNT({r}))^0.5", "STDEV({r})"},
            {_("Median"), specs.median_ss ? "SSMEDIAN({r})" : "MEDIAN({r})"},
            {_("Mode"), "MODE({r})"},
            {_("Standard Deviation"), "STDEV({r})"},
            {_("Sample Variance"), "VAR({r})"},
            {_("Kurtosis"), "KURT({r})"},
            {_("Skewness"), "SKEW({r})"},
            {_("Range"), "MAX({r})-MIN({r})"},
            {_("Minimum"), "MIN({r})"},
            {_("Maximum"), "MAX({r})"},
            {_("Sum"), "SUM({r})"},
            {_("Count"), "COUNT({r})"}};
}

static Table confidence_interval(double level)
{
    // TINV is two-tailed, so a level of 0.95 asks for TINV(1-0.95;n-1), which leaves 2.5% on
    // either side; the other factor is the standard error of the mean.
    const std::string half_width = "TINV(1-" + tool_number(level) + ";COUNT({r})-1)*(VAR({r})/COUNT({r}))^0.5";
    return {{text_printf(_("%g%% CI for the Mean from"), 100 * level), "AVERAGE({r})-" + half_width},
            {_("to"), "AVERAGE({r})+" + half_width}};
}

static std::vector<Table> wanted_tables(const DescriptiveToolSpecs &specs)
{
    std::vector<Table> tables;
    if (specs.summary)
        tables.push_back(summary(specs));
    if (specs.mean_confidence)
        tables.push_back(confidence_interval(specs.confidence));
    if (specs.kth_largest)
        tables.push_back(
            {{text_printf(_("Largest (%d)"), specs.k_largest), "LARGE({r};" + tool_number(specs.k_largest) + ")"}});
    if (specs.kth_smallest)
        tables.push_back(
            {{text_printf(_("Smallest (%d)"), specs.k_smallest), "SMALL({r};" + tool_number(specs.k_smallest) + ")"}});
    return tables;
}

// With its heading and the room below it: a table begins in every fourth row at the most.
static int height(const Table &table)
{
    // Rounds the statistics plus two rows up to a multiple of four: 13 of them take 18 / 4 * 4 =
    // 16 rows, and one or two take 4.
    return (int(table.size()) + 2 + 3) / 4 * 4;
}

static void write_table(AnalysisOutput *dao, const DescriptiveToolSpecs &specs, const Table &table)
{
    dao_set_cell(dao, 0, 0, nullptr);
    for (int row = 1; const Statistic &statistic : table)
        dao_set_cell(dao, 0, row++, statistic.label.c_str());
    // Columns run to the right, so once one is outside the area the later ones would be dropped
    // too.
    for (size_t i = 0; i < specs.variables.size() && dao_cell_is_visible(dao, int(i) + 1, 0); ++i) {
        const int col = int(i) + 1;
        tool_write_label(dao, col, 0, specs, i);
        for (int row = 1; const Statistic &statistic : table)
            dao_set_formula(dao, col, row++, statistic.formula, {{"r", tool_skip_label(specs.variables[i], specs)}},
                            statistic.alike);
    }
    dao_set_italic(dao, 1, 0, int(specs.variables.size()), 0);
}

Outcome analysis_tool_descriptive_engine(AnalysisOutput *dao, void *data, AnalysisEngineStep step,
                                         std::string *descriptor)
{
    auto &specs = *static_cast<DescriptiveToolSpecs *>(data);
    if (const auto result =
            dao_common_step(dao, step, descriptor, N_("Descriptive Statistics (%s)"), _("Descriptive Statistics")))
        return *result;
    const std::vector<Table> tables = wanted_tables(specs);
    if (step == ENGINE_STEP_SIZE_OUTPUT) {
        tool_take_variables(specs);
        // With all four tables this comes to 16 + 4 + 4 + 4 - 1 = 27 rows.
        int rows = -1; // no room below the last one
        for (const Table &table : tables)
            rows += height(table);
        return tool_adjust_formulas(dao, int(specs.variables.size()) + 1, rows, specs.variables, specs.input);
    }
    for (const Table &table : tables) {
        // A chosen range can be shorter than the tables; those that begin below its end are left
        // out whole.
        if (dao->offset_row >= dao->rows)
            break;
        write_table(dao, specs, table);
        dao->offset_row += height(table);
    }
    dao_redraw_respan(dao);
    return Outcome::DONE;
}
