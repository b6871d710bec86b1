#include "core/sheet/sheet_update.h"

#include "core/sheet/cell.h"
#include "core/sheet/sheet.h"
#include "core/workbook/sheet_control.h"
#include "core/workbook/sheet_view.h"

#include <ranges>

// Every grid that shows the sheet, the last first.
static void each_control(const Sheet *sheet, auto &&function)
{
    for (SheetView *sv : std::views::reverse(sheet->sheet_views))
        for (SheetControl *sc : std::views::reverse(sv->controls))
            function(sc);
}

void sheet_redraw_all(const Sheet *sheet, bool headers)
{
    each_control(sheet, [&](SheetControl *sc) { sc_redraw_all(sc, headers); });
}

void sheet_redraw_range(const Sheet *sheet, const Range *range)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(range != nullptr);
    each_control(sheet, [&](SheetControl *sc) { sc_redraw_range(sc, range); });
}

void sheet_redraw_cell(const Cell *cell)
{
    g_return_if_fail(cell != nullptr);
    const Range range = {cell->pos, cell->pos};
    sheet_redraw_range(cell->base.sheet, &range);
}
