/*
 * Copies the cells of a range into a CellRegion and writes them into a target range.
 * clipboard_copy_range stores each cell at its offset from the range's upper left corner, so
 * clipboard_paste_region only has to add the start of the target. Regions are counted, and
 * cellregion_unref deletes one with its last reference.
 */
#include "core/command/cell_region.h"

#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/sheet_update.h"

CellRegion *cellregion_new(Sheet *origin_sheet)
{
    auto *cr = new CellRegion;
    cr->origin_sheet = origin_sheet;
    return cr;
}

void cellregion_unref(CellRegion *cr)
{
    g_return_if_fail(cr != nullptr);
    if (--cr->ref_count == 0)
        delete cr;
}

CellRegion *clipboard_copy_range(Sheet *sheet, const Range *range)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(range_is_sane(range), nullptr);
    CellRegion *cr = cellregion_new(sheet);
    cr->base = range->start;
    cr->cols = range_width(range);
    cr->rows = range_height(range);
    sheet_each_cell(sheet, *range, [&](Cell *cell) {
        Owned<Cell, cell_destroy> copy(cell_copy(cell));
        // A cell at column 3, row 6 of a range that starts at column 2, row 4 is kept at 1, 2.
        copy->pos = {cell->pos.col - cr->base.col, cell->pos.row - cr->base.row};
        cr->content.push_back({copy->pos.col, copy->pos.row, std::move(copy), {}});
    });
    return cr;
}

bool clipboard_paste_region(const CellRegion *content, const PasteTarget *pt, QdlCmdContext *)
{
    // The cells are gathered first, as removing them during the walk would change the store under
    // it.
    std::vector<Cell *> old;
    sheet_each_cell(pt->sheet, pt->range, [&](Cell *cell) { old.push_back(cell); });
    for (Cell *cell : old)
        sheet_cell_remove(pt->sheet, cell, true);
    for (const CellCopy &copy : content->content) {
        Cell *cell = sheet_cell_fetch(pt->sheet, pt->range.start.col + copy.col_offset,
                                      pt->range.start.row + copy.row_offset);
        if (copy.cell->base.expression)
            cell_set_expr(cell, copy.cell->base.expression);
        else
            cell_set_value(cell, value_dup(copy.cell->value));
        cell_queue_recalc(cell);
        sheet_redraw_cell(cell);
    }
    return false;
}
