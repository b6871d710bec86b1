// Commands show what they changed: the range is selected in the view of the window that asked.

#pragma once

#include "core/sheet/sheet.h"
#include "core/workbook/frozen_panes.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook_control.h"

#include <algorithm>

inline void select_range(WorkbookControl *wbc, const Sheet *sheet, const Range &range)
{
    SheetView *sv = sheet_get_view(sheet, wb_control_view(wbc));
    if (!sv)
        return; // it shows another workbook
    const auto &[start, end] = range;
    const CellPos seen = cell_in_reach(sv, start);
    const CellPos cursor = {std::min(seen.col, end.col), std::min(seen.row, end.row)}; // of whole columns as well
    sv_selection_reset(sv);
    sv_selection_add_range(sv, cursor.col, cursor.row, start.col, start.row, end.col, end.row);
    sv_make_cell_visible(sv, cursor.col, cursor.row, false);
}
