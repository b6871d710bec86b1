// The status area: progress and messages, what is computed of the selection, and whether END was pressed. And the saving of
// a workbook every so many minutes.

#pragma once

#include "gui/workbook_control_gui.h"

void wbcg_create_status_area(WorkbookControlGUI *wbcg); // its widgets; the window's class lays them out
void wbcg_auto_expr_value(WorkbookControl *wbc);        // shows it

void wbcg_set_progress(WorkbookControlGUI *wbcg, double fraction); // 0 shows nothing
void wbcg_set_status_text(WorkbookControlGUI *wbcg, const char *text);
void wbcg_set_end_mode(WorkbookControlGUI *wbcg, bool flag);
void wbcg_toggle_end_mode(WorkbookControlGUI *wbcg);

void wbcg_autosave_set(WorkbookControlGUI *wbcg, int minutes, bool prompt);
void wbcg_autosave_cancel(WorkbookControlGUI *wbcg);
void wbcg_autosave(WorkbookControlGUI *wbcg); // now; a workbook that has no file yet is left alone
