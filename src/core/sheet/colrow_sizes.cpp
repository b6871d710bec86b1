/*
 * Takes the sizes of columns or rows as runs of states, puts them back for undo, and carries them
 * along with whole columns or rows. Putting back merges the saved sizes into the states of the
 * moment, so hiding, outlines and filter marks are those of now. Bringing goes index by index
 * through the size setters, which also flag what must be laid out again.
 */
#include "core/sheet/colrow_sizes.h"

#include "core/sheet/colrow_store.h"

#include <algorithm>
#include <numeric>

ColRowSizes colrow_sizes_save(const Sheet *sheet, bool is_cols, int first, int last)
{
    return {is_cols, first, colrow_get_states(sheet, is_cols, first, last)};
}

// The columns or rows as they are now, with the sizes that they had. Both lists are runs over the same ones.
static ColRowStateList combined(const ColRowStateList &sizes, const ColRowStateList &now)
{
    ColRowStateList result;
    int size_left = sizes.empty() ? 0 : sizes[0].length, now_left = now.empty() ? 0 : now[0].length;
    for (size_t s = 0, n = 0; s < sizes.size() && n < now.size();) {
        ColRowStateRun run = now[n];
        // Each piece reaches to the nearer end of the two runs: saved lengths 3 and 2 against 1
        // and 4 now give pieces of 1, 2 and 2.
        run.length = std::min(size_left, now_left);
        run.size_pts = sizes[s].size_pts;
        run.hard_size = sizes[s].hard_size;
        // A run that is hidden, grouped or collapsed by now can't pass for one without a record,
        // even if it had none when the sizes were saved.
        run.is_default = sizes[s].is_default && !run.hidden && !run.outline_level && !run.is_collapsed;
        result.push_back(run);
        size_left -= run.length;
        now_left -= run.length;
        if (!size_left && ++s < sizes.size())
            size_left = sizes[s].length;
        if (!now_left && ++n < now.size())
            now_left = now[n].length;
    }
    return result;
}

void colrow_sizes_restore(Sheet *sheet, const ColRowSizes &saved)
{
    const int count = std::transform_reduce(saved.states.begin(), saved.states.end(), 0, std::plus(),
                                            [](const ColRowStateRun &run) { return run.length; });
    // Nothing was saved, as for a range that isn't made of whole columns or rows.
    if (!count)
        return;
    const ColRowStateList now = colrow_get_states(sheet, saved.is_cols, saved.first, saved.first + count - 1);
    if (now != saved.states)
        colrow_set_states(sheet, saved.is_cols, saved.first, combined(saved.states, now));
}

RangeSizes range_sizes_save(const Sheet *sheet, const Range &range)
{
    return {colrow_sizes_save(sheet, true, range.start.col, range.end.col),
            colrow_sizes_save(sheet, false, range.start.row, range.end.row)};
}

void range_sizes_restore(Sheet *sheet, const RangeSizes &saved)
{
    colrow_sizes_restore(sheet, saved.cols);
    colrow_sizes_restore(sheet, saved.rows);
}

RangeSizes range_sizes_to_bring(const Sheet *sheet, const Range &range)
{
    RangeSizes sizes;
    if (range.start.row == 0 && range.end.row == SHEET_MAX_ROWS - 1)
        sizes.cols = colrow_sizes_save(sheet, true, range.start.col, range.end.col);
    if (range.start.col == 0 && range.end.col == SHEET_MAX_COLS - 1)
        sizes.rows = colrow_sizes_save(sheet, false, range.start.row, range.end.row);
    return sizes;
}

static void bring(Sheet *sheet, const ColRowStateList &states, bool is_cols, int to)
{
    const auto set_size = is_cols ? sheet_col_set_size_pts : sheet_row_set_size_pts;
    for (const ColRowStateRun &run : states) {
        const int end = std::min(to + run.length, colrow_count(is_cols));
        for (; !run.is_default && to < end; ++to) {
            const ColRowInfo *there = sheet_colrow_get_info(sheet, to, is_cols);
            // A fitted size of 20 points replaces a fitted 15, but neither a fitted 30 nor a 15
            // that a person set. A size set by a person replaces all of these.
            if (run.hard_size || (!there->hard_size && there->size_pts < run.size_pts))
                set_size(sheet, to, double(run.size_pts), run.hard_size);
        }
        // Runs without a record set nothing, yet the target must move past them, or later runs
        // would land too early.
        to = end;
    }
}

void range_sizes_bring(Sheet *sheet, const RangeSizes &brought, const CellPos &to)
{
    bring(sheet, brought.cols.states, true, to.col);
    bring(sheet, brought.rows.states, false, to.row);
}
