/*
 * Decides whether a sheet counts as protected, by its own flag or that of any view of its
 * workbook, and from that whether a cell's formula is hidden. When protection changes, shown
 * formulas, edit lines and the clipboard are brought up to date.
 */
#include "core/workbook/protection.h"

#include "core/sheet/cell.h"
#include "core/sheet/sheet.h"
#include "core/style/sheet_style.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/workbook.h"

#include <algorithm>

bool sheet_is_protected(const Sheet *sheet)
{
    return sheet->is_protected ||
           (sheet->workbook && std::ranges::any_of(sheet->workbook->wb_views, &WorkbookView::is_protected));
}

bool cell_hides_formula(const Cell *cell)
{
    const Sheet *sheet = cell->base.sheet;
    if (!cell_has_expr(cell) || !sheet || !sheet_is_protected(sheet))
        return false;
    CellPos pos = cell->pos;
    // A cell at column 5, row 7 with x 2 and y 1 asks the style at column 3, row 6.
    if (const QdlExpr *part = cell_is_array(cell)) // one formula, which its corner hides for all
        pos = {pos.col - part->array.x, pos.row - part->array.y};
    return mstyle_get_content_hidden(sheet_style_get(sheet, pos.col, pos.row));
}

void workbook_protection_changed(const Workbook *wb)
{
    for (Sheet *sheet : wb->sheets)
        if (sheet->display_formulas)
            sheet_toggle_show_formula(sheet);
    workbook_each_view(wb, [](WorkbookView *wbv) { wb_view_edit_line_set(wbv, nullptr); });
    qdl_app_clipboard_protection_changed(wb);
}
