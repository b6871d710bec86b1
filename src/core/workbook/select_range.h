// Commands show what they changed: the range is selected in the view of the window that asked.

#pragma once

#include "core/sheet/sheet.h"
#include "core/workbook/selection.h"
#include "core/workbook/workbook_control.h"

inline void select_range(WorkbookControl *wbc, const Sheet *sheet, const Range &range)
{
    SheetView *sv = sheet_get_view(sheet, wb_control_view(wbc));
    if (!sv)
        return; // it shows another workbook
    const auto &[start, end] = range;
    sv_selection_reset(sv);
    sv_selection_add_range(sv, start.col, start.row, start.col, start.row, end.col, end.row);
    sv_make_cell_visible(sv, start.col, start.row, false);
}
