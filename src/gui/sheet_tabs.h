// The sheets of a window as pages of a notebook, with their tabs below: added, removed, renamed, coloured and moved as the
// workbook's sheets are, and the other way round by their menu and by dragging them (tab_drag.h).

#pragma once

#include "gui/workbook_control_gui.h"

#include <vector>

// Fills in what the model asks of a window about its sheets.
void sheet_tabs_fill(WorkbookControlGUIClass *klass);

// -1 when the sheet has no page. `scg` may be null.
int wbcg_sheet_to_page_index(const WorkbookControlGUI *wbcg, const Sheet *sheet, SheetControlGUI **scg);
SheetControlGUI *wbcg_page_scg(const WorkbookControlGUI *wbcg, int page);
std::vector<SheetControlGUI *> wbcg_pages(const WorkbookControlGUI *wbcg); // all of them, in order
// While a dialog picks ranges, any sheet can be shown. Afterwards the one in front becomes the current one.
void wbcg_stay_on_page(WorkbookControlGUI *wbcg);

void wbcg_insert_sheet(WorkbookControlGUI *wbcg); // before the current one
void wbcg_append_sheet(WorkbookControlGUI *wbcg);
void scg_delete_sheet_if_possible(SheetControlGUI *scg);
void scg_rename_sheet(SheetControlGUI *scg); // a person types the name into its tab
// The sheet takes the target's place.
void wbcg_move_sheet_onto(WorkbookControlGUI *wbcg, const Sheet *sheet, const Sheet *target);
