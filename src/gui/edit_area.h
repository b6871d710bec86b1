// The row above the sheet: where the selection is, the buttons that accept, reject and begin a formula, and the edit line.

#pragma once

#include "gui/workbook_control_gui.h"

GtkWidget *edit_area_new(WorkbookControlGUI *wbcg); // with the edit line, which is there already
