// Alignment of the selection, which the toolbar's combos set as well as the actions do.

#pragma once

#include "core/style/style.h"
#include "gui/workbook_control_gui.h"

// What the cell under the cursor has already is taken away again: numbers to the right and texts to the left, at the bottom.
void wbcg_set_selection_halign(WorkbookControlGUI *wbcg, StyleHAlignFlags align);
void wbcg_set_selection_valign(WorkbookControlGUI *wbcg, StyleVAlignFlags align);
