/*
 * Keeps whole pages of equal cells as one pointer each, and turns them into cell records and back.
 * store.fillings holds the pointers by segment and then by column, store.constants owns the values
 * they lead to, and store.filled_pages counts those that aren't null. A fill sets pointers where a
 * full page is free and writes records elsewhere; taking and putting carry fillings about as lists
 * of ranges. The pointers are changed through set_filling, which keeps filled_pages right but
 * leaves store.count to its callers.
 */
#include "core/sheet/filling.h"

#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet_update.h"

#include <bit>

// ---- Constants

static bool is_same(const Value *a, const Value *b)
{
    if (a == b)
        return true;
    if (a->type != b->type || a->fmt != b->fmt)
        return false;
    switch (a->type) {
    case VALUE_FLOAT: // to the bit: -0 is no 0 here
        return std::bit_cast<uint64_t>(a->v_float) == std::bit_cast<uint64_t>(b->v_float);
    case VALUE_STRING:
        return a->v_str == b->v_str;
    case VALUE_BOOLEAN:
    case VALUE_INTEGER:
        return a->v_int == b->v_int;
    default: // errors know where they arose
        return false;
    }
}

// Equal constants share one copy, because sheet_fillings and sheet_alike_parts join pages by
// comparing pointers. An error equals only itself, so another copy of it gets an entry of its own.
static const Value *kept_constant(CellStore &store, const Value *v)
{
    const auto known = std::ranges::find_if(store.constants, [&](const OwnedValue &c) { return is_same(c.get(), v); });
    return (known != store.constants.end() ? *known : store.constants.emplace_back(value_dup(v))).get();
}

// ---- Pages

// `function(segment, col, part)` for the part of each page that lies in a range.
static void each_page(const Range &range, auto &&function)
{
    for (int col = range.start.col; col <= std::min(range.end.col, SHEET_MAX_COLS - 1); ++col)
        for (int row = range.start.row; row <= std::min(range.end.row, SHEET_MAX_ROWS - 1);) {
            // With 128 rows to a page, rows 100 to 300 come as 100 to 127, 128 to 255 and 256 to
            // 300.
            const int segment = colrow_segment(row), end = (segment + 1) * COLROW_SEGMENT_SIZE - 1;
            function(segment, col, Range{{col, row}, {col, std::min(range.end.row, end)}});
            row = end + 1;
        }
}

// What of a range may be filled at all.
static Range within_fillings(const CellStore &store, Range range)
{
    // Without any fillings the last row becomes -1, and each_page finds nothing to visit.
    range.end.row = std::min(range.end.row, int(store.fillings.size()) * COLROW_SEGMENT_SIZE - 1);
    return range;
}

// Null takes a filling away. The former constant is returned, so that a caller can tell a new
// filling from one that is replaced.
static const Value *set_filling(CellStore &store, int segment, int col, const Value *constant)
{
    if (store.fillings.size() <= size_t(segment))
        store.fillings.resize(segment + 1);
    auto &columns = store.fillings[segment];
    if (columns.size() <= size_t(col))
        columns.resize(col + 1);
    const Value *before = std::exchange(columns[col], constant);
    // Null to a constant adds 1, a constant to null takes 1 off, and one constant for another
    // changes nothing.
    store.filled_pages += bool(constant) - bool(before);
    // `columns` refers into this list and mustn't be used once it is cleared.
    if (!store.filled_pages)
        store.fillings.clear();
    return before;
}

// Whole pages get records, also where the range has only some of their rows. store.count stays,
// since sheet_fill has counted these cells already.
void sheet_give_records(const Sheet *sheet, const Range &range)
{
    auto *owner = const_cast<Sheet *>(sheet);
    CellStore &store = owner->cells;
    if (!store.filled_pages)
        return;
    each_page(within_fillings(store, range), [&](int segment, int col, const Range &) {
        if (!store.filling(segment, col))
            return;
        const Value *constant = set_filling(store, segment, col, nullptr);
        auto &page = cell_page_fetch(store.segments, col, segment * COLROW_SEGMENT_SIZE);
        page.count = COLROW_SEGMENT_SIZE;
        for (int i = 0; i < COLROW_SEGMENT_SIZE; ++i) {
            Cell *cell = page.cells[i] = cell_new();
            cell->base.sheet = owner;
            cell->base.flags |= CELL_IN_SHEET;
            cell->pos = {col, segment * COLROW_SEGMENT_SIZE + i};
            cell->value = value_dup(constant);
        }
    });
}

// ---- Filling

void sheet_fill(Sheet *sheet, const Range &range, const Value *constant)
{
    CellStore &store = sheet->cells;
    const Value *kept = nullptr; // since the first page that it fills
    for (int col = range.start.col; col <= range.end.col; ++col)
        sheet_col_fetch(sheet, col);
    // Texts may have flowed over places that now hold something, so the spans of these rows must
    // be worked out again.
    for (int row = range.start.row; row <= range.end.row; ++row)
        sheet_row_fetch(sheet, row)->needs_respan = true;
    each_page(range, [&](int segment, int col, const Range &part) {
        // Holds for a part of a page, too: refilling it with what it has makes no records.
        if (const Value *filled = store.filling(segment, col); filled && is_same(filled, constant))
            return;
        // A filling can't tell of gaps, records or merged regions, so only a full page without
        // them becomes one. All else goes cell by cell.
        if (range_height(&part) == COLROW_SEGMENT_SIZE && !store.page(segment, col) &&
            sheet_merge_get_overlap(sheet, &part).empty()) {
            if (!kept)
                kept = kept_constant(store, constant);
            // A page that was filled before has its cells in the count already.
            if (!set_filling(store, segment, col, kept))
                store.count += COLROW_SEGMENT_SIZE;
            return;
        }
        for (int row = part.start.row; row <= part.end.row; ++row)
            if (Cell *cell = sheet_cell_fetch(sheet, col, row); !cell_is_partial_array(cell))
                cell_set_value(cell, value_dup(constant));
    });
    sheet_set_dirty(sheet, true);
}

void sheet_gather_filling(Sheet *sheet, int col, int row)
{
    CellStore &store = sheet->cells;
    const int segment = colrow_segment(row);
    const CellPage<Cell *> *page = store.page(segment, col);
    // Also makes sure that the first place has a cell, whose value is the measure for the others.
    if (!page || page->count < COLROW_SEGMENT_SIZE)
        return;
    const Value *constant = page->cells[0]->value;
    // What only a record can hold would be lost with it, so one formula, rendered text or merge
    // corner keeps the whole page as it is.
    const auto is_alike = [&](const Cell *cell) {
        return !cell_has_expr(cell) && !cell->rendered_value && !(cell->base.flags & CELL_MERGE_CORNER) &&
               is_same(cell->value, constant);
    };
    if (!std::ranges::all_of(page->cells, is_alike))
        return;
    set_filling(store, segment, col, kept_constant(store, constant));
    // The page leaves the store before its cells are destroyed. `constant` belongs to the first of
    // them and ends here, which is why the filling has a kept copy.
    const auto gathered = std::move(store.segments[segment][col]);
    for (Cell *cell : gathered->cells) {
        cell->base.flags &= ~CELL_IN_SHEET;
        cell_destroy(cell);
    }
}

bool sheet_column_is_constant(const Sheet *sheet, const Range &column)
{
    const Value *constant = sheet_cell_get_value(sheet, column.start.col, column.start.row);
    // Equal cells aren't enough where there are gaps: 9 of them in a column of 10 rows fail.
    int alike = 0;
    return constant &&
           !sheet_has_cell(sheet, column,
                           [&](const Cell *cell) {
                               ++alike;
                               return cell_has_expr(cell) || !is_same(cell->value, constant);
                           }) &&
           alike == range_height(&column);
}

std::vector<FilledRange> sheet_fillings(const Sheet *sheet, const Range &range)
{
    std::vector<FilledRange> found;
    each_page(within_fillings(sheet->cells, range), [&](int segment, int col, const Range &part) {
        const Value *constant = sheet->cells.filling(segment, col);
        if (!constant)
            return;
        if (!found.empty() && found.back().constant == constant && found.back().range.start.col == col &&
            found.back().range.end.row + 1 == part.start.row)
            found.back().range.end.row = part.end.row;
        else
            found.push_back({part, constant});
    });
    return found;
}

std::vector<AlikeRange> sheet_alike_parts(const Sheet *sheet, const Range &range)
{
    std::vector<AlikeRange> parts;
    each_page(range, [&](int segment, int col, const Range &part) {
        // A part shorter than a page never counts as alike, even where it is empty.
        const bool are_alike = range_height(&part) == COLROW_SEGMENT_SIZE && !sheet->cells.page(segment, col);
        const Value *constant = are_alike ? sheet->cells.filling(segment, col) : nullptr;
        AlikeRange *last = parts.empty() ? nullptr : &parts.back();
        if (last && last->are_alike == are_alike && last->constant == constant && last->range.start.col == col)
            last->range.end.row = part.end.row;
        else
            parts.push_back({part, are_alike, constant});
    });
    return parts;
}

std::vector<FilledRange> sheet_take_fillings(Sheet *sheet, const Range &range)
{
    CellStore &store = sheet->cells;
    if (!store.filled_pages)
        return {};
    // Pages that the range cuts get records and so aren't taken. After this the range has only
    // whole filled pages.
    each_page(range, [&](int, int, const Range &part) {
        if (range_height(&part) < COLROW_SEGMENT_SIZE)
            sheet_give_records(sheet, part);
    });
    std::vector<FilledRange> taken = sheet_fillings(sheet, range);
    for (const auto &[filled, constant] : taken) {
        each_page(filled, [&](int segment, int col, const Range &) { set_filling(store, segment, col, nullptr); });
        store.count -= range_height(&filled);
    }
    if (!taken.empty())
        sheet_queue_respan(sheet, range.start.row, range.end.row); // texts beside them may flow over their places
    return taken;
}

// Fillings that land across the borders of pages become records at their ends: rows 0 to 255 moved
// down by 10 fill 128 to 255 as a page, and 10 to 127 and 256 to 265 as cells.
void sheet_put_fillings(Sheet *sheet, const std::vector<FilledRange> &fillings, int col_offset, int row_offset)
{
    for (const auto &[from, constant] : fillings) {
        const Range to = {{from.start.col + col_offset, from.start.row + row_offset},
                          {from.end.col + col_offset, from.end.row + row_offset}};
        if (Range part; range_intersection(&part, &to, &whole_sheet))
            sheet_fill(sheet, part, constant);
    }
}
