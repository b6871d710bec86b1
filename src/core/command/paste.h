// Pasting as a person asks for it, and moving cells aside where others come in or go.

#pragma once

#include "core/base/outcome.h"
#include "core/sheet/cell_region.h"
#include "core/workbook/workbook_control.h"

// A pending cut moves its cells; a copy is pasted; without either the window asks the other programs.
void cmd_paste(WorkbookControl *wbc, const PasteTarget *pt);
void cmd_paste_to_selection(WorkbookControl *wbc, SheetView *sv, PasteFlags paste_flags);

// Move the cells of some rows from a column on by `count` columns to the right, or to the left when it is negative; and
// those of some columns down or up.
Outcome cmd_shift_rows(WorkbookControl *wbc, Sheet *sheet, int col, int start_row, int end_row, int count);
Outcome cmd_shift_cols(WorkbookControl *wbc, Sheet *sheet, int start_col, int end_col, int row, int count);
