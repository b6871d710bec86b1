// The dialogs that menus, toolbars and the window open, wherever they are built.
//
// Each function opens its dialog over the window, or raises the one that is open already, and returns at once, unless it
// gives an answer. The analysis tools' dialogs are defined in their own floor.

#pragma once

#include "gui/workbook_control_gui.h"

#include <functional>

struct OvgStyle;
struct QdlFilter;
struct QdlFilterCondition;
struct QdlFunc;
struct SearchReplace;
struct SheetObject;

// ---- File

void dialog_printer_setup(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_summary_update(WorkbookControlGUI *wbcg,
                           bool open); // the document's properties; else only brings them up to date
enum PreferencesPage { PREFERENCES_COPYING, PREFERENCES_FONTS }; // those with which it may begin
void dialog_preferences(WorkbookControlGUI *wbcg, int page);
std::optional<std::string> dialog_get_password(GtkWindow *parent, const char *file_name); // none: given up

// ---- Edit

void dialog_delete_cells(WorkbookControlGUI *wbcg);
void dialog_paste_special(WorkbookControlGUI *wbcg);
void dialog_sheet_order(WorkbookControlGUI *wbcg);
void dialog_search(WorkbookControlGUI *wbcg);
// `run` replaces as the person asked, and asks before each replacement with the function below.
void dialog_search_replace(WorkbookControlGUI *wbcg, void (*run)(WorkbookControlGUI *wbcg, SearchReplace &request));
// 0: replace it; 1: leave this one; -1: stop. May clear the request's `query`, so that no more is asked.
int dialog_search_replace_query(WorkbookControlGUI *wbcg, SearchReplace &request, const char *location,
                                const char *old_text, const char *new_text);
void dialog_goto_cell(WorkbookControlGUI *wbcg);
void dialog_fill_series(WorkbookControlGUI *wbcg);

// ---- View and insert

void dialog_new_view(WorkbookControlGUI *wbcg);
void dialog_zoom(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_insert_cells(WorkbookControlGUI *wbcg);
void dialog_cell_comment(WorkbookControlGUI *wbcg, Sheet *sheet, const CellPos *pos);
// Changes the object while the person works; takes over the default style.
void dialog_so_styled(WorkbookControlGUI *wbcg, SheetObject *so, OvgStyle *style, OvgStyle *default_style,
                      const char *title);
void dialog_control(WorkbookControlGUI *wbcg, SheetObject *so); // what a form control says and does
void dialog_define_names(WorkbookControlGUI *wbcg);
void dialog_hyperlink(WorkbookControlGUI *wbcg, SheetControl *sc);
void dialog_formula_guru(WorkbookControlGUI *wbcg, const QdlFunc *func); // null: asks which function first

// ---- Format

enum CellFormatPage {
    PAGE_SEEN_LAST = -1, // in any of these dialogs
    PAGE_NUMBER,
    PAGE_ALIGNMENT,
    PAGE_FONT,
    PAGE_BORDER,
    PAGE_BACKGROUND,
    PAGE_PROTECTION,
    PAGE_VALIDATION
};
void dialog_cell_format(WorkbookControlGUI *wbcg, int page);
void dialog_workbook_attr(WorkbookControlGUI *wbcg);
void dialog_autoformat(WorkbookControlGUI *wbcg);
void dialog_col_width(WorkbookControlGUI *wbcg, bool use_default); // of the selection, or of new columns
void dialog_row_height(WorkbookControlGUI *wbcg, bool use_default);

// ---- Tools

void dialog_plugin_manager(WorkbookControlGUI *wbcg);
void dialog_autocorrect(WorkbookControlGUI *wbcg);
void dialog_autosave(WorkbookControlGUI *wbcg);
bool dialog_autosave_prompt(WorkbookControlGUI *wbcg); // whether to save now
void dialog_goal_seek(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_solver(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_simulation(WorkbookControlGUI *wbcg, Sheet *sheet);
void dialog_scenarios(WorkbookControlGUI *wbcg);
void dialog_scenario_add(WorkbookControlGUI *wbcg);
void dialog_merge(WorkbookControlGUI *wbcg); // fills cells with the rows of a table, a copy of the sheet for each
void dialog_tabulate(WorkbookControlGUI *wbcg, Sheet *sheet);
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

// ---- Data and help

void dialog_cell_sort(WorkbookControlGUI *wbcg);
void dialog_shuffle(WorkbookControlGUI *wbcg);
void dialog_consolidate(WorkbookControlGUI *wbcg);
void dialog_advanced_filter(WorkbookControlGUI *wbcg);
void filter_show_all(Sheet *sheet); // the rows that filters of any kind have hidden
// The condition of an auto-filter's column: a comparison (`is_expr`), or how many of the largest or smallest. Null where the
// tools aren't linked.
[[gnu::weak]] void dialog_auto_filter(WorkbookControlGUI *wbcg, QdlFilter *filter, int index, bool is_expr,
                                      const QdlFilterCondition *current);
// Asks whether to act on rows or on columns, and calls `action` with the answer. Null when it is open already; else the
// dialog, which the caller shows.
GtkWidget *dialog_col_row(WorkbookControlGUI *wbcg, const char *title,
                          std::function<void(WorkbookControlGUI *wbcg, bool is_cols)> action);
void dialog_about(WorkbookControlGUI *wbcg);

// Gives the floors below the dialogs that they open. The program calls it when it starts.
void dialogs_init();
