// Picking ranges on the grid for a formula that is being typed, or for an entry of a dialog. The reference in the entry
// follows what is picked. One grid of a window picks at a time: the window's `rangesel`.

#pragma once

#include "gui/sheet_control_gui.h"

void scg_rangesel_start(SheetControlGUI *scg, int base_col, int base_row, int move_col, int move_row);
// Starts if need be.
void scg_rangesel_bound(SheetControlGUI *scg, int base_col, int base_row, int move_col, int move_row);
void scg_rangesel_extend_to(SheetControlGUI *scg, int col, int row); // -1: whole rows, or whole columns
void scg_rangesel_begin_another(SheetControlGUI *scg);               // behind what is picked, in a formula
void scg_rangesel_stop(SheetControlGUI *scg, bool clear_text);       // `clear_text`: the reference goes, too

void scg_rangesel_move(SheetControlGUI *scg, int count, bool jump, bool horizontal);
void scg_rangesel_extend(SheetControlGUI *scg, int count, bool jump, bool horizontal);

// A click on a header, and on the corner. False when what is being typed was refused.
bool scg_colrow_select(SheetControlGUI *scg, bool is_cols, int index, unsigned modifiers);
void scg_select_all(SheetControlGUI *scg);
