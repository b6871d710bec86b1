// Commands that insert and delete columns and rows.

#pragma once

#include "base/outcome.h"
#include "core/value/position.h"

struct WorkbookControl;

Outcome cmd_insert_cols(WorkbookControl *wbc, Sheet *sheet, int start_col, int count);
Outcome cmd_insert_rows(WorkbookControl *wbc, Sheet *sheet, int start_row, int count);
// For selected rows: as many as are seen of them.
Outcome cmd_insert_rows_seen(WorkbookControl *wbc, Sheet *sheet, int start_row, int count);
Outcome cmd_delete_cols(WorkbookControl *wbc, Sheet *sheet, int start_col, int count);
// Leaves alone what a filter hides.
Outcome cmd_delete_rows(WorkbookControl *wbc, Sheet *sheet, int start_row, int count);
