/*
 * Five engines share one way of writing a table and differ in a static Test that holds labels and
 * formulas. run() answers the steps: it cuts the input and asks for the size in one, and calls
 * write_table() in a later one. write_table() collects names for the ranges, the typed numbers and
 * the cells of the table, and the formulas refer to these in braces. Column 0 holds the labels,
 * columns 1 and 2 the samples, and the results start at row 4.
 */
#include "tools/two_sample_tests.h"

#include "base/text.h"

#include <glib/gi18n-lib.h>

namespace
{
// A test as data. Formula i stands in row i + 4, and `labels` names rows 1 to 3 and then the row
// of each formula. Inserting a formula therefore shifts the labels, the numbers in braces,
// `statistic` and the rows of `second_column`.
struct Test {
    const char *name, *description;
    const char *title;  // in the corner; null: none
    const char *labels; // of the rows
    // What column 1 holds from row 4 on, below the mean {m1}, the variance {v1} and the number {n1} of the first sample; {4}, {5} ...
    // are the cells of those rows. Null: the assumed difference of the means.
    std::vector<const char *> formulas;
    int statistic; // the row of what is tested: a ratio, which no unit belongs to
    std::vector<std::pair<int, const char *>> second_column = {}; // row and formula
    bool is_variance_known = false;
};
} // namespace

GlobalRange two_sample_values(const GlobalRange &variable, bool labels)
{
    GlobalRange values = variable;
    // Increments whichever coordinate the condition picks: A1:A10 becomes A2:A10 and A1:J1 becomes
    // B1:J1. Equal sides count as a row, so A1:B2 becomes B1:B2.
    if (labels)
        ++(range_height(&values.range) > range_width(&values.range) ? values.range.start.row : values.range.start.col);
    return values;
}

// ---- Tables

// The name, mean, variance and number of one sample.
static void write_sample(AnalysisOutput *dao, const TwoSampleSpecs &specs, int i, bool is_variance_known,
                         ToolNames &names)
{
    const GlobalRange &variable = specs.variables[i];
    const int col = i + 1;
    const std::string number = std::to_string(col), r = i ? "{y}" : "{x}";
    const std::string name = text_printf(_("Variable %i"), col);
    if (specs.labels)
        tool_write_name(dao, col, 0, variable, name);
    else
        dao_set_cell(dao, col, 0, name.c_str());
    // A range may have no room for the second sample; then its figures stand in the formulas that need them.
    const auto write = [&](int row, const char *name, const std::string &formula) {
        // {m1} becomes the cell in column 1, row 1, or the text AVERAGE({x}) when that cell is not
        // visible, so later formulas work either way.
        dao_set_formula(dao, col, row, formula, names);
        names[name + number] = dao_cell_is_visible(dao, col, row) ? tool_cell(dao, col, row) : formula;
    };
    write(1, "m", "AVERAGE(" + r + ")");
    write(2, "v", is_variance_known ? tool_number(specs.known_variances[i]) : "VAR(" + r + ")");
    // write() above was needed to define {v1} or {v2}; now the cell gets the typed number in place
    // of a formula.
    if (is_variance_known)
        dao_set_cell_float(dao, col, 2, specs.known_variances[i]);
    write(3, "n", "COUNT(" + r + ")");
}

static void write_table(AnalysisOutput *dao, const TwoSampleSpecs &specs, const Test &test)
{
    const GlobalRange x = two_sample_values(specs.variables[0], specs.labels),
                      y = two_sample_values(specs.variables[1], specs.labels);
    ToolNames names = {{"x", x},
                       {"y", y},
                       {"alpha", tool_number(specs.alpha)},
                       {"alpha/2", tool_number(specs.alpha / 2)},
                       {"1-alpha", tool_number(1 - specs.alpha)},
                       {"1-alpha/2", tool_number(1 - specs.alpha / 2)}};
    names["x-y"] = "DIFFERENCES({x};{y})"; // of complete pairs, whatever is typed or cleared later
    dao_set_cell(dao, 0, 0, test.title ? _(test.title) : "");
    tool_write_column_text(dao, 0, 1, _(test.labels));
    for (const int i : {0, 1})
        write_sample(dao, specs, i, test.is_variance_known, names);
    const int rows = 4 + int(test.formulas.size());
    // Named before the first of these formulas is written, so that a formula may refer to a row
    // further down, too.
    for (int row = 4; row < rows; ++row)
        names[std::to_string(row)] = tool_cell(dao, 1, row);
    // Used by the F-test alone, whose second column has these degrees of freedom in row 4. Without
    // that column the text stands in, as a whole argument of FDIST or FINV.
    names["df2"] = dao_cell_is_visible(dao, 2, 4) ? tool_cell(dao, 2, 4) : "{n2}-1";
    // A null formula leaves a plain number in the cell; the statistic refers to that cell and
    // follows when it is changed.
    for (int row = 4; row < rows; ++row)
        if (const char *formula = test.formulas[row - 4])
            dao_set_formula(dao, 1, row, formula, names,
                            row == test.statistic ? std::optional<std::string>("") : std::nullopt);
        else
            dao_set_cell_float(dao, 1, row, specs.mean_diff);
    for (const auto &[row, formula] : test.second_column)
        dao_set_formula(dao, 2, row, formula, names);
    dao_set_italic(dao, 0, 0, 0, rows - 1);
    dao_set_italic(dao, 0, 0, 2, 0);
    dao_redraw_respan(dao);
}

static Outcome run(AnalysisOutput *dao, void *data, AnalysisEngineStep step, std::string *descriptor, const Test &test)
{
    auto &specs = *static_cast<TwoSampleSpecs *>(data);
    if (const auto result = dao_common_step(dao, step, descriptor, test.description, _(test.name)))
        return *result;
    if (step == ENGINE_STEP_SIZE_OUTPUT) {
        // The new ranges are computed before the exchange, so `input` keeps the ranges as given
        // and write_table() later reads the cut ones. The F-test, with 8 formulas, asks for 3
        // columns and 12 rows.
        const std::vector<GlobalRange> input = std::exchange(specs.variables, tool_filled_part(specs.variables));
        return tool_adjust_formulas(dao, 3, 4 + int(test.formulas.size()), specs.variables, input);
    }
    write_table(dao, specs, test);
    return Outcome::DONE;
}

// The smaller of z and -z picks the tail beyond the statistic on either side. With z = 1.96 or
// -1.96 the one-tail P is about 0.025 and the two-tail P 0.05. An alpha of 0.05 gives the critical
// values 1.645 and 1.96.
Outcome analysis_tool_ztest_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step, std::string *descriptor)
{
    static const Test test = {N_("z-Test"),
                              N_("z-Test (%s)"),
                              nullptr,
                              N_("/Mean/Known Variance/Observations/Hypothesized Mean Difference/Observed Mean "
                                 "Difference/z/P (Z<=z) one-tail/"
                                 "z Critical one-tail/P (Z<=z) two-tail/z Critical two-tail"),
                              {nullptr, "{m1}-{m2}", "({5}-{4})/({v1}/{n1}+{v2}/{n2})^0.5", "NORMSDIST(MIN({6};-{6}))",
                               "-NORMSINV({alpha})", "2*NORMSDIST(MIN({6};-{6}))", "-NORMSINV({alpha}/2)"},
                              6,
                              {},
                              true};
    return run(dao, specs, step, descriptor, test);
}

// Works on the differences of pairs, so its count may be smaller than both numbers of
// observations. Differences 1, 2, 3 against an assumed 0 have mean 2, variance 1 and df 2, so t =
// 2 / (1/3)^0.5, about 3.46. TDIST takes no negative number, hence MAX; TINV expects the
// probability of both tails together, hence 2*alpha for one.
Outcome analysis_tool_ttest_paired_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                          std::string *descriptor)
{
    static const Test test = {
        N_("t-Test"),
        N_("t-Test, paired (%s)"),
        nullptr,
        N_("/Mean/Variance/Observations/Pearson Correlation/Hypothesized Mean Difference/Observed Mean Difference/"
           "Variance of the Differences/df/t Stat/P (T<=t) one-tail/t Critical one-tail/P (T<=t) two-tail/t Critical "
           "two-tail"),
        {"CORREL({x};{y})", nullptr, "AVERAGE({x-y})", "VAR({x-y})", "COUNT({x-y})-1", "({6}-{5})/({7}/({8}+1))^0.5",
         "TDIST(MAX({9};-{9});{8};1)", "TINV(2*{alpha};{8})", "TDIST(MAX({9};-{9});{8};2)", "TINV({alpha};{8})"},
        9};
    return run(dao, specs, step, descriptor, test);
}

// Both samples are taken to have one variance, estimated with n - 1 as weights: variances 2 and 5
// from 5 and 3 numbers give (4*2 + 2*5) / 6 = 3, with df 6.
Outcome analysis_tool_ttest_eqvar_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                         std::string *descriptor)
{
    static const Test test = {N_("t-Test"),
                              N_("t-Test (%s)"),
                              nullptr,
                              N_("/Mean/Variance/Observations/Pooled Variance/Hypothesized Mean Difference/Observed "
                                 "Mean Difference/df/t Stat/"
                                 "P (T<=t) one-tail/t Critical one-tail/P (T<=t) two-tail/t Critical two-tail"),
                              {"(({n1}-1)*{v1}+({n2}-1)*{v2})/(({n1}-1)+({n2}-1))", nullptr, "{m1}-{m2}", "{n1}+{n2}-2",
                               "({6}-{5})/({4}/{n1}+{4}/{n2})^0.5", "TDIST(MAX({8};-{8});{7};1)", "TINV(2*{alpha};{7})",
                               "TDIST(MAX({8};-{8});{7};2)", "TINV({alpha};{7})"},
                              8};
    return run(dao, specs, step, descriptor, test);
}

// Without a pooled variance the rows from the assumed difference on stand one higher than in the
// test above. df is estimated from the variances: 12 and 4 from 4 numbers each give (3 + 1)^2 /
// (9/3 + 1/3) = 4.8, while equal variances would give 6.
Outcome analysis_tool_ttest_neqvar_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                          std::string *descriptor)
{
    static const Test test = {N_("t-Test"),
                              N_("t-Test (%s)"),
                              nullptr,
                              N_("/Mean/Variance/Observations/Hypothesized Mean Difference/Observed Mean "
                                 "Difference/df/t Stat/P (T<=t) one-tail/"
                                 "t Critical one-tail/P (T<=t) two-tail/t Critical two-tail"),
                              {nullptr, "{m1}-{m2}",
                               "({v1}/{n1}+{v2}/{n2})^2/(({v1}/{n1})^2/({n1}-1)+({v2}/{n2})^2/({n2}-1))",
                               "({5}-{4})/({v1}/{n1}+{v2}/{n2})^0.5", "TDIST(MAX({7};-{7});{6};1)",
                               "TINV(2*{alpha};{6})", "TDIST(MAX({7};-{7});{6};2)", "TINV({alpha};{6})"},
                              7};
    return run(dao, specs, step, descriptor, test);
}

// FDIST and FINV count from the right, so the left P is 1 minus the right one, and twice the
// smaller is the two-tail P: 0.98 and 0.02 give 0.04. Row 11 holds both limits of the two-tail
// test, the lower in column 1 and the upper in column 2; for an alpha of 0.05 their right tails
// are 0.975 and 0.025.
Outcome analysis_tool_ftest_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step, std::string *descriptor)
{
    static const Test test = {N_("F-Test"),
                              N_("F-Test (%s)"),
                              N_("F-Test"),
                              N_("/Mean/Variance/Observations/df/F/P (F<=f) right-tail/F Critical right-tail/P (f<=F) "
                                 "left-tail/F Critical left-tail/"
                                 "P two-tail/F Critical two-tail"),
                              {"{n1}-1", "{v1}/{v2}", "FDIST({5};{4};{df2})", "FINV({alpha};{4};{df2})", "1-{6}",
                               "FINV({1-alpha};{4};{df2})", "2*MIN({6};{8})", "FINV({1-alpha/2};{4};{df2})"},
                              5,
                              {{4, "{n2}-1"}, {11, "FINV({alpha/2};{4};{df2})"}}};
    return run(dao, specs, step, descriptor, test);
}
