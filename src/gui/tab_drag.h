// Dragging a sheet's tab to another place, and what else is dropped on a window.

#pragma once

#include "gui/workbook_control_gui.h"

void tab_let_drag(GtkWidget *tab, WorkbookControlGUI *wbcg);

// Tabs and files that are dropped on the window.
void wbcg_accept_drops(WorkbookControlGUI *wbcg);
