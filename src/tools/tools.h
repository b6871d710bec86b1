// The dialogs of the analysis tools, the solver and what else works on tables, as menus open them.
//
// Each function opens its dialog over the window, or raises the one that is open already, and returns at once.

#pragma once

#include "gui/workbook_control_gui.h"

struct QdlFilter;
struct QdlFilterCondition;

// ---- Data

void dialog_cell_sort(WorkbookControlGUI *wbcg);
void dialog_shuffle(WorkbookControlGUI *wbcg);
void dialog_fill_series(WorkbookControlGUI *wbcg);
void dialog_consolidate(WorkbookControlGUI *wbcg);
void dialog_tabulate(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_advanced_filter(WorkbookControlGUI *wbcg);
void filter_show_all(Sheet *sheet); // the rows that filters of any kind have hidden

// ---- What if

void dialog_goal_seek(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_solver(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_simulation(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_scenarios(WorkbookControlGUI *wbcg);
void dialog_scenario_add(WorkbookControlGUI *wbcg);

// ---- Statistics

void dialog_random_tool(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_anova_single_factor_tool(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_anova_two_factor_tool(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_average_tool(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_correlation_tool(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_covariance_tool(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_descriptive_stat_tool(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_exp_smoothing_tool(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_fourier_tool(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_ftest_tool(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_histogram_tool(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_ranking_tool(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_regression_tool(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_sampling_tool(WorkbookControlGUI *wbcg, Sheet *sheet);

enum TTestType { TTEST_PAIRED = 1, TTEST_UNPAIRED_EQUALVARIANCES, TTEST_UNPAIRED_UNEQUALVARIANCES, TTEST_ZTEST };
void dialog_ttest_tool(WorkbookControlGUI *wbcg, Sheet *sheet, TTestType test);

// ---- What the floors below open

// The condition of an auto-filter's column: a comparison (`is_expr`), or how many of the largest or smallest.
void dialog_auto_filter(WorkbookControlGUI *wbcg, QdlFilter *filter, int index, bool is_expr,
                        const QdlFilterCondition *current);

// Gives the floors below the dialogs that they open. The program calls it when it starts.
void tools_init();
