/*
 * Lists the actions for tools: dialogs for merging, plug-ins, solving, scenarios and statistics.
 * It is a plain table that is handed out as a value; what it names runs only when an action is
 * chosen. The names are what the menu description refers to, so a renamed action must be renamed
 * there as well. Nothing here keeps state.
 */
#include "app/actions.h"

#include "dialogs/dialogs.h"

#include <glib/gi18n-lib.h>

// Rows hold the name, icon, label, key, tooltip and function, in this order. Here no row has an
// icon or a key. Labels and tooltips are only marked with N_ and thus still untranslated in the
// table. The underscore stands before the letter that chooses the item in its menu;
// check_mnemonics warns when two items of one menu share it, so a new label needs a letter that is
// still free there.
ActionTable tools_actions()
{
    // Dialogs that work on a sheet are wrapped in on_sheet, while those given directly, such as
    // dialog_merge or dialog_autosave, take the window's control themselves. on_sheet can also
    // pass on a further argument: the three T-tests and the Z-test open the same dialog_ttest_tool
    // and differ only in the TTEST value, so a change to that dialog concerns four rows. The
    // second, empty list is the one for toggles, of which there are none here.
    return {{
        {"ToolsMerge", nullptr, N_("_Merge..."), nullptr, N_("Fill a copy of this sheet from each row of a table"),
         dialog_merge},
        {"ToolsTabulate", nullptr, N_("_Tabulate Dependency..."), nullptr, N_("List what a formula gives while other cells change"),
         on_sheet(dialog_tabulate)},
        {"RandomGenerator", nullptr, N_("_Random Generator..."), nullptr, N_("Fill cells with random numbers"),
         on_sheet(dialog_random_tool)},

        {"ToolsPlugins", nullptr, N_("_Plug-ins..."), nullptr, N_("See which modules there are, and turn them on or off"), dialog_plugin_manager},
        {"ToolsAutoCorrect", nullptr, N_("Auto _Correct..."), nullptr, N_("Choose what is corrected while you type"),
         dialog_autocorrect},
        {"ToolsAutoSave", nullptr, N_("_Auto Save..."), nullptr, N_("Save this workbook every few minutes"),
         dialog_autosave},
        {"ToolsGoalSeek", nullptr, N_("_Goal Seek..."), nullptr, N_("Find the input for which a formula gives a certain value"),
         on_sheet(dialog_goal_seek)},
        {"ToolsSolver", nullptr, N_("_Solver..."), nullptr, N_("Find the best values for several cells within limits"),
         on_sheet(dialog_solver)},
        {"ToolsSimulation", nullptr, N_("Si_mulation..."), nullptr, N_("See what may come out when inputs are left to chance"),
         on_sheet(dialog_simulation)},
        {"ToolsScenarios", nullptr, N_("_View..."), nullptr, N_("Show, compare and delete scenarios"), dialog_scenarios},
        {"ToolsScenarioAdd", nullptr, N_("_Add..."), nullptr, N_("Keep the values of some cells as a scenario"), dialog_scenario_add},

        {"ToolsANOVAoneFactor", nullptr, N_("_One Factor..."), nullptr, N_("Compare the means of several groups"),
         on_sheet(dialog_anova_single_factor_tool)},
        {"ToolsANOVAtwoFactor", nullptr, N_("_Two Factor..."), nullptr, N_("Compare means that depend on two things"),
         on_sheet(dialog_anova_two_factor_tool)},
        {"ToolsExpSmoothing", nullptr, N_("_Exponential Smoothing..."), nullptr, N_("Smooth a series, with most weight on its latest values"),
         on_sheet(dialog_exp_smoothing_tool)},
        {"ToolsAverage", nullptr, N_("_Moving Average..."), nullptr, N_("Smooth a series by the mean of neighbouring values"), on_sheet(dialog_average_tool)},
        {"ToolTTestPaired", nullptr, N_("_Paired Samples: T-Test..."), nullptr, N_("Compare the means of values that belong together in pairs"),
         on_sheet(dialog_ttest_tool, TTEST_PAIRED)},
        {"ToolTTestEqualVar", nullptr, N_("Unpaired Samples, _Equal Variances: T-Test..."), nullptr,
         N_("Compare the means of two samples that vary alike"),
         on_sheet(dialog_ttest_tool, TTEST_UNPAIRED_EQUALVARIANCES)},
        {"ToolTTestUnequalVar", nullptr, N_("Unpaired Samples, _Unequal Variances: T-Test..."), nullptr,
         N_("Compare the means of two samples that vary differently"),
         on_sheet(dialog_ttest_tool, TTEST_UNPAIRED_UNEQUALVARIANCES)},
        {"ToolZTest", nullptr, N_("_Known Variances: Z-Test..."), nullptr, N_("Compare the means of two samples whose variances are known"),
         on_sheet(dialog_ttest_tool, TTEST_ZTEST)},
        {"ToolsCorrelation", nullptr, N_("_Correlation..."), nullptr, N_("See how strongly columns go together"), on_sheet(dialog_correlation_tool)},
        {"ToolsCovariance", nullptr, N_("Co_variance..."), nullptr, N_("See how columns vary together"), on_sheet(dialog_covariance_tool)},
        {"ToolsDescStatistics", nullptr, N_("_Descriptive Statistics..."), nullptr, N_("Mean, spread and other figures of each column"),
         on_sheet(dialog_descriptive_stat_tool)},
        {"ToolsFourier", nullptr, N_("_Fourier Analysis..."), nullptr, N_("Find the frequencies in a series"), on_sheet(dialog_fourier_tool)},
        {"ToolsHistogram", nullptr, N_("_Histogram..."), nullptr, N_("Count how many values fall between limits"), on_sheet(dialog_histogram_tool)},
        {"ToolsRanking", nullptr, N_("Ranks And _Percentiles..."), nullptr, N_("Order values and tell the place of each"),
         on_sheet(dialog_ranking_tool)},
        {"ToolsRegression", nullptr, N_("_Regression..."), nullptr, N_("Fit a line through values that depend on others"), on_sheet(dialog_regression_tool)},
        {"ToolsSampling", nullptr, N_("_Sampling..."), nullptr, N_("Take some values out of many, at random or regularly"), on_sheet(dialog_sampling_tool)},
        {"ToolsFTest", nullptr, N_("_Two Variances: FTest..."), nullptr, N_("Compare how much two samples vary"),
         on_sheet(dialog_ftest_tool)},
    }, {}};
}
