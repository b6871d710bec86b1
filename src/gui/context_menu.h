// The context menu of the cells and of the headers. Those of objects are in object_menu.h, those of tabs in sheet_tabs.h.

#pragma once

#include "gui/sheet_control_gui.h"

// `is_col`, `is_row`: of a header. A null event: from the keys.
void scg_context_menu(SheetControlGUI *scg, const GdkEvent *event, bool is_col, bool is_row);
