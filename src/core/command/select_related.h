// Selecting what belongs to the selected cells. The selection is no content: this can't be undone.

#pragma once

#include "core/workbook/sheet_view.h"

void sv_select_cur_row(SheetView *sv); // the whole rows of the current range
void sv_select_cur_col(SheetView *sv);
void sv_select_cur_array(SheetView *sv);   // the array formula to which the edit cell belongs
void sv_select_cur_depends(SheetView *sv); // the cells of this sheet that read the edit cell
void sv_select_cur_inputs(SheetView *sv);  // what the edit cell reads on this sheet
