#include "core/sheet/find_boundary.h"

#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/rows_seen.h"

#include <algorithm>
#include <utility>

namespace
{

// One row seen from left to right, or one column seen from top to bottom.
struct Line {
    const Sheet *sheet;
    bool is_row;
    int place, base; // of the line, and of the other edge of what is being selected

    bool is_empty_in(int across, int i, bool is_start) const
    {
        CellPos pos = is_row ? CellPos{i, across} : CellPos{across, i};
        // A merged cell may be clicked in any of its parts; what it holds is in the first one.
        if (const Range *merged = is_start ? sheet_merge_contains_pos(sheet, &pos) : nullptr)
            pos = merged->start;
        return sheet_is_cell_empty(sheet, pos.col, pos.row);
    }
    // One edge alone may have gaps, merged cells or just a title.
    bool is_empty(int i, bool is_start = false) const
    {
        return is_empty_in(place, i, is_start) && is_empty_in(base, i, is_start);
    }
    bool is_hidden(int i) const { return is_row ? sheet_col_is_hidden(sheet, i) : sheet_row_is_hidden(sheet, i); }
    int max_used() const { return is_row ? sheet->cols.max_used : sheet->rows.max_used; }
    int part(const CellPos &pos) const { return is_row ? pos.col : pos.row; }

    // The far edge of the merged regions in which a step from here begins.
    int leave_merged(int i, bool forward) const
    {
        for (int before = -1; before != i;) {
            before = i;
            const auto [low, high] = std::minmax({place, base});
            const Range across = is_row ? Range{{i, low}, {i, high}} : Range{{low, i}, {high, i}};
            for (const Range &merged : sheet_merge_get_overlap(sheet, &across))
                i = forward ? std::max(i, part(merged.end)) : std::min(i, part(merged.start));
        }
        return i;
    }
};

} // namespace

static int find_boundary(const Line &line, int start, int count, bool jump)
{
    g_return_val_if_fail(IS_SHEET(line.sheet), start);
    g_return_val_if_fail(count == 1 || count == -1 || !jump, start);
    const int end = line.is_row ? SHEET_MAX_COLS - 1 : SHEET_MAX_ROWS - 1;
    const int first = colrow_find_adjacent_visible(line.sheet, line.is_row, 0, true);
    const int last = colrow_find_adjacent_visible(line.sheet, line.is_row, end, false);
    if (first < 0) // all is hidden
        return start;
    const bool forward = count > 0;
    // Whether the next filled cell is wanted; else the last one of the block.
    bool from_empty = jump && line.is_empty(start, true);
    int i = line.leave_merged(start, forward), visited = i;
    // By hidden empty cells, which end the block unless it is seen to go on behind them. A filter's rows belong to their table.
    bool is_parted = false;
    for (bool first_step = true;; first_step &= line.is_hidden(i)) {
        i += count;
        if (i < first)
            return first;
        if (i > last)
            return last;
        if (!jump) {
            if (!line.is_hidden(i))
                return i;
            count = forward ? 1 : -1; // a page may end among hidden rows: on to the next one seen
            continue;
        }
        if (i > line.max_used()) {
            if (forward)
                return first_step || from_empty ? last : visited;
            i = line.max_used();
            if (i < first)
                return first;
        }
        if (line.is_hidden(i)) {
            is_parted |= line.is_empty(i) && (line.is_row || !sheet_row_is_filtered(line.sheet, i));
            if (!is_parted)
                visited = i;
            continue;
        }
        if (line.is_empty(i) == from_empty) {
            visited = i;
            is_parted = false;
            continue;
        }
        if (from_empty)
            return i;
        if (!first_step)
            return visited;
        from_empty = true; // the block ended at the start: on to the next one
    }
}

int sheet_find_boundary_horizontal(const Sheet *sheet, int start_col, int move_row, int base_row, int count,
                                   bool jump_to_boundaries)
{
    return find_boundary({sheet, true, move_row, base_row}, start_col, count, jump_to_boundaries);
}

int sheet_find_boundary_vertical(const Sheet *sheet, int move_col, int start_row, int base_col, int count,
                                 bool jump_to_boundaries)
{
    return find_boundary({sheet, false, move_col, base_col}, start_row, count, jump_to_boundaries);
}

CellPos sheet_find_next_seen(const Sheet *sheet, CellPos from, int count, bool jump_to_boundaries, bool horizontal)
{
    const int across = horizontal ? from.row : from.col;
    const Line line = {sheet, horizontal, across, across};
    int &place = horizontal ? from.col : from.row;
    const int start = place;
    for (;;) {
        const int before = std::exchange(place, find_boundary(line, place, count, jump_to_boundaries));
        if (!line.is_hidden(place))
            return from;
        const int seen = colrow_find_adjacent_visible(sheet, horizontal, place, count < 0);
        if (count > 0 ? start < seen && seen < place : place < seen && seen < start) {
            place = seen;
            return from;
        }
        if (place == before) { // nothing is seen that way
            place = start;
            return from;
        }
    }
}
