#include "core/sheet/cell_store.h"

#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/workbook.h"

static CellPage *page_at(const CellStore &store, int col, int row)
{
    const size_t segment = colrow_segment(row);
    if (segment >= store.segments.size() || size_t(col) >= store.segments[segment].size())
        return nullptr;
    return store.segments[segment][col].get();
}

Cell *sheet_cell_get(const Sheet *sheet, int col, int row)
{
    const CellPage *page = page_at(sheet->cells, col, row);
    return page ? page->cells[row % COLROW_SEGMENT_SIZE] : nullptr;
}

Cell *sheet_cell_fetch(Sheet *sheet, int col, int row)
{
    Cell *cell = sheet_cell_get(sheet, col, row);
    return cell ? cell : sheet_cell_new(sheet, col, row);
}

Cell *sheet_cell_new(Sheet *sheet, int col, int row)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(col >= 0 && col < SHEET_MAX_COLS, nullptr);
    g_return_val_if_fail(row >= 0 && row < SHEET_MAX_ROWS, nullptr);
    Cell *cell = cell_new();
    cell->base.sheet = sheet;
    cell->pos = {col, row};
    cell->value = value_new_empty();
    sheet_cell_add_to_hash(sheet, cell);
    return cell;
}

void sheet_cell_add_to_hash(Sheet *sheet, Cell *cell)
{
    g_return_if_fail(!(cell->base.flags & CELL_IN_SHEET));
    const auto [col, row] = cell->pos;
    sheet_col_fetch(sheet, col);
    sheet_row_fetch(sheet, row);
    CellStore &store = sheet->cells;
    if (store.segments.size() <= size_t(colrow_segment(row)))
        store.segments.resize(colrow_segment(row) + 1);
    auto &columns = store.segments[colrow_segment(row)];
    if (columns.size() <= size_t(col))
        columns.resize(col + 1);
    if (!columns[col])
        columns[col] = std::make_unique<CellPage>();
    columns[col]->cells[row % COLROW_SEGMENT_SIZE] = cell;
    ++columns[col]->count;
    ++store.count;
    cell->base.flags |= CELL_IN_SHEET;
}

void sheet_cell_remove_from_hash(Sheet *sheet, Cell *cell)
{
    g_return_if_fail(cell->base.flags & CELL_IN_SHEET);
    if (dependent_is_linked(&cell->base))
        dependent_unlink(&cell->base);
    auto &page = sheet->cells.segments[colrow_segment(cell->pos.row)][cell->pos.col];
    page->cells[cell->pos.row % COLROW_SEGMENT_SIZE] = nullptr;
    if (--page->count == 0)
        page.reset();
    --sheet->cells.count;
    cell->base.flags &= ~(CELL_IN_SHEET | CELL_MERGE_CORNER);
}

void sheet_cell_remove(Sheet *sheet, Cell *cell, bool redraw)
{
    if (redraw)
        sheet_redraw_cell(cell);
    for (Dependent *reader : cell_collect_deps(cell))
        dependent_queue_recalc(reader);
    sheet_cell_remove_from_hash(sheet, cell);
    cell_destroy(cell);
}

Value *sheet_foreach_cell_in_range(Sheet *sheet, CellWalkFlags flags, int start_col, int start_row, int end_col,
                                   int end_row, const CellWalkHandler &handler)
{
    if (flags & CELL_WALK_EXISTING) {
        end_col = std::min(end_col, sheet->cols.max_used);
        end_row = std::min(end_row, sheet->rows.max_used);
    }
    for (int row = start_row; row <= end_row; ++row)
        for (int col = start_col; col <= end_col; ++col) {
            Cell *cell = sheet_cell_get(sheet, col, row);
            if (!cell && flags & CELL_WALK_EXISTING)
                continue;
            if (Value *result = handler(sheet, col, row, cell))
                return result;
        }
    return nullptr;
}

void sheet_cell_set_text(Cell *cell, const char *text, PangoAttrList *)
{
    ParsePos pos;
    parse_pos_init_cell(&pos, cell);
    const TypedInput input = parse_text_value_or_expr(&pos, text, nullptr, workbook_date_conv(pos.wb));
    if (input.expr) {
        cell_set_expr(cell, input.expr);
        qdl_expr_unref(input.expr);
    } else {
        cell_set_value(cell, input.value);
    }
    cell_queue_recalc(cell);
    sheet_redraw_cell(cell);
}
