// Commands that insert, delete, size, hide and group columns and rows.

#pragma once

#include "core/command/command.h"
#include "core/sheet/colrow.h"

Outcome cmd_insert_cols(WorkbookControl *wbc, Sheet *sheet, int start_col, int count);
Outcome cmd_insert_rows(WorkbookControl *wbc, Sheet *sheet, int start_row, int count);
Outcome cmd_delete_cols(WorkbookControl *wbc, Sheet *sheet, int start_col, int count);
Outcome cmd_delete_rows(WorkbookControl *wbc, Sheet *sheet, int start_row, int count);

// In pixels; 0 is the default size, less than 0 the size that fits.
Outcome cmd_resize_colrow(WorkbookControl *wbc, Sheet *sheet, bool is_cols, const ColRowIndexList &selection,
                          int new_size);
Outcome workbook_cmd_resize_selected_colrow(WorkbookControl *wbc, Sheet *sheet, bool is_cols, int new_size_pixels);
Outcome cmd_colrow_std_size(WorkbookControl *wbc, Sheet *sheet, bool is_cols, double new_default); // in points

Outcome cmd_selection_colrow_hide(WorkbookControl *wbc, bool is_cols, bool visible);
// Of the rows from `first` to `last` only these stay visible, as after a filter. They are given in ascending order.
Outcome cmd_filter_rows(WorkbookControl *wbc, Sheet *sheet, int first, int last, const std::vector<int> &shown);
Outcome cmd_selection_outline_change(WorkbookControl *wbc, bool is_cols, int index, int depth);
Outcome cmd_global_outline_change(WorkbookControl *wbc, bool is_cols, int depth);
Outcome cmd_selection_group(WorkbookControl *wbc, bool is_cols, bool group);
