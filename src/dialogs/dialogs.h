// The dialogs that menus, toolbars and the window open.
//
// Each function opens its dialog over the window, or raises the one that is open already, and returns at once, unless it
// gives an answer. Those of the tools stand in tools/tools.h.

#pragma once

#include "gui/workbook_control_gui.h"

#include <functional>

struct OvgStyle;
struct QdlFunc;
struct SearchReplace;
struct SheetObject;

// ---- File

void dialog_printer_setup(WorkbookControlGUI *wbcg, Sheet *sheet);
// The document's properties. Without `open` it only brings them up to date.
void dialog_summary_update(WorkbookControlGUI *wbcg, bool open);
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
void dialog_merge(WorkbookControlGUI *wbcg); // fills cells with the rows of a table, a copy of the sheet for each

// ---- Others

// Asks whether to act on rows or on columns, and calls `action` with the answer. Null when it is open already; else the
// dialog, which the caller shows.
GtkWidget *dialog_col_row(WorkbookControlGUI *wbcg, const char *title,
                          std::function<void(WorkbookControlGUI *wbcg, bool is_cols)> action);
void dialog_about(WorkbookControlGUI *wbcg);

// Gives the floors below the dialogs that they open. The program calls it when it starts.
void dialogs_init();
