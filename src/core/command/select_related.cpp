/*
 * Replaces the selection by ranges worked out from the current one or from the edit cell: whole
 * rows or columns, an array, the cells that read it or the ones it reads. Each range is worked out
 * before the old selection is reset, and where there is nothing to select the old one stays. Rows,
 * columns and arrays keep the edit cell where it is; readers and inputs move it to the start of
 * the range added last.
 */
#include "core/command/select_related.h"

#include "core/formula/dependent.h"
#include "core/formula/eval_pos.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/selection.h"

#include <algorithm>
#include <map>

// The edit position is copied first, since the reset changes the selection that it belongs to. It
// should lie within `range`, being passed as the cursor of the new one.
static void select_around_edit_pos(SheetView *sv, const Range &range)
{
    const CellPos edit = sv->edit_pos;
    sv_selection_reset(sv);
    sv_selection_add_range(sv, edit.col, edit.row, range.start.col, range.start.row, range.end.col, range.end.row);
    sheet_update(sv->sheet);
}

void sv_select_cur_row(SheetView *sv)
{
    if (const Range *current = selection_first_range(sv, nullptr, nullptr))
        select_around_edit_pos(sv, {{0, current->start.row}, {SHEET_MAX_COLS - 1, current->end.row}});
}

void sv_select_cur_col(SheetView *sv)
{
    if (const Range *current = selection_first_range(sv, nullptr, nullptr))
        select_around_edit_pos(sv, {{current->start.col, 0}, {current->end.col, SHEET_MAX_ROWS - 1}});
}

void sv_select_cur_array(SheetView *sv)
{
    const CellPos edit = sv->edit_pos;
    const QdlExpr *part = cell_is_array(sheet_cell_get(sv->sheet, edit.col, edit.row));
    if (!part)
        return;
    // `x` and `y` tell how far the cell is from the array's corner. At column 5, row 7 with
    // offsets 1 and 2 the corner is column 4, row 5; with 3 columns and 4 rows the array ends at
    // column 6, row 8.
    const CellPos corner = {edit.col - part->array.x, edit.row - part->array.y};
    select_around_edit_pos(sv, {corner, {corner.col + part->array.cols - 1, corner.row + part->array.rows - 1}});
}

static void select_all(SheetView *sv, std::vector<Range> ranges)
{
    // Ranges without a single visible row are dropped before the reset, so that when none is left
    // the selection isn't lost.
    std::erase_if(ranges, [&](const Range &r) { return sheet_rows_seen(sv->sheet, r.start.row, r.end.row).empty(); });
    if (ranges.empty())
        return;
    sv_selection_reset(sv);
    // Each range gets its own first cell as cursor, so the order of the list decides where it ends
    // up.
    for (const auto &[start, end] : ranges)
        sv_selection_add_range(sv, start.col, start.row, start.col, start.row, end.col, end.row);
    sheet_update(sv->sheet);
}

// Cells in as few blocks as simple joining gives: first in rows, then blocks of equal width downwards.
static std::vector<Range> joined(std::vector<CellPos> cells)
{
    // Sorted row by row, neighbours in a row follow each other, which both the removal of
    // duplicates and the joining into runs rely on.
    std::ranges::sort(cells, {}, [](const CellPos &pos) { return std::pair(pos.row, pos.col); });
    cells.erase(std::unique(cells.begin(), cells.end()), cells.end());
    std::vector<Range> runs;
    for (const CellPos &pos : cells)
        if (!runs.empty() && runs.back().end.row == pos.row && runs.back().end.col + 1 == pos.col)
            runs.back().end.col = pos.col;
        else
            runs.push_back({pos, pos});

    std::map<std::pair<int, int>, size_t> by_end; // the block that ends in a row and begins in a column
    std::vector<Range> blocks;
    for (const Range &run : runs) {
        // A run extends the block that ends in the row above if both its first and last columns
        // agree. Columns 1 to 2 in rows 2 and 3 become one block; a run of columns 1 to 3 in row 4
        // begins a new one.
        const auto above = by_end.find({run.start.row - 1, run.start.col});
        size_t block = blocks.size();
        if (above != by_end.end() && blocks[above->second].end.col == run.end.col) {
            block = above->second;
            blocks[block].end.row = run.end.row;
        } else {
            blocks.push_back(run);
        }
        // The entry for the block's former end may stay: runs come in order of their rows, so no
        // later one asks for that row and column again.
        by_end[{run.end.row, run.start.col}] = block;
    }
    // The topmost comes last: there the cursor stays.
    std::ranges::sort(blocks, std::greater(), [](const Range &r) { return std::pair(r.end.row, r.end.col); });
    return blocks;
}

void sv_select_cur_depends(SheetView *sv)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    // Only the flags, sheet and position are filled in, to stand for the edit cell in the search
    // for its readers.
    Cell place = {}; // there may be no cell, and still somebody who reads it
    place.base.flags = DependentFlags(DEPENDENT_CELL);
    place.base.sheet = sv->sheet;
    place.pos = sv->edit_pos;
    std::vector<CellPos> readers;
    // Readers on other sheets, and those that aren't cells, can't be part of this sheet's
    // selection.
    for (const Dependent *dep : cell_collect_deps(&place))
        if (dependent_is_cell(dep) && dep->sheet == sv->sheet)
            readers.push_back(dependent_pos(dep));
    if (!readers.empty())
        select_all(sv, joined(std::move(readers)));
}

void sv_select_cur_inputs(SheetView *sv)
{
    g_return_if_fail(IS_SHEET_VIEW(sv));
    const Cell *cell = sheet_cell_get(sv->sheet, sv->edit_pos.col, sv->edit_pos.row);
    if (!cell || !cell_has_expr(cell))
        return;
    EvalPos pos;
    eval_pos_init(&pos, sv->sheet, &cell->pos);
    std::vector<Range> inputs;
    for (Value *value : qdl_expr_get_ranges(cell->base.expression)) {
        // Each value in the list is ours to free, also when its range isn't used.
        const OwnedValue owned(value);
        Sheet *first, *last;
        Range range;
        // Relative references are resolved from the cell's own position. One that spans several
        // sheets has different first and last sheets and is left out.
        rangeref_normalize(value_get_rangeref(value), &pos, &first, &last, &range);
        if (first == sv->sheet && last == sv->sheet)
            inputs.push_back(range);
    }
    if (!inputs.empty())
        select_all(sv, inputs);
}
