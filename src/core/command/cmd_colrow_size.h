// Commands that change the widths of columns and the heights of rows.

#pragma once

#include "base/outcome.h"
#include "core/sheet/colrow.h"

struct WorkbookControl;

// In pixels; 0 is the default size, less than 0 the size that fits.
Outcome cmd_resize_colrow(WorkbookControl *wbc, Sheet *sheet, bool is_cols, const ColRowIndexList &selection,
                          int new_size);
Outcome workbook_cmd_resize_selected_colrow(WorkbookControl *wbc, Sheet *sheet, bool is_cols, int new_size_pixels);
Outcome cmd_colrow_std_size(WorkbookControl *wbc, Sheet *sheet, bool is_cols, double new_default); // in points
