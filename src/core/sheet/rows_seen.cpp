/*
 * Splits stretches of rows or columns into the runs that are left when hidden ones are taken out.
 * One walker over the stored row and column records does the cutting, and its callers differ in
 * what they leave out: rows hidden by a filter, or whatever isn't seen. The resulting runs include
 * both their ends, and can be counted, sliced or turned into ranges.
 */
#include "core/sheet/rows_seen.h"

#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/sheet.h"

#include <algorithm>

// A row without a record counts as unfiltered, and so does one that is hidden outside a filter.
bool sheet_row_is_filtered(const Sheet *sheet, int row)
{
    const ColRowInfo *ri = sheet_row_get(sheet, row);
    return ri && ri->in_filter && !ri->is_seen();
}

// `each(first, last)` for every run of columns or rows from `first` on, without those left out, until it answers false.
template <class LeftOut, class Each>
static void each_run(const ColRowCollection &all, int first, int last, LeftOut &&is_left_out, Each &&each)
{
    bool goes_on = true;
    colrow_foreach(all, first, last, [&](const ColRowInfo *info) {
        if (is_left_out(info)) {
            // `first` is where the current run began. For 1 to 10 without 4 and 5, the 4 ends the
            // run 1 to 3, the 5 just moves `first` to 6, and 6 to 10 follows after the loop.
            goes_on = first == info->pos || each(first, info->pos - 1);
            first = info->pos + 1;
        }
        return !goes_on;
    });
    if (goes_on && first <= last)
        each(first, last);
}

template <class Each>
static void each_run_seen(const Sheet *sheet, int first, int last, Each &&each)
{
    each_run(
        sheet->rows, first, last, [](const ColRowInfo *row) { return row->in_filter && !row->is_seen(); }, each);
}

ColRowIndexList sheet_rows_seen(const Sheet *sheet, int first, int last)
{
    ColRowIndexList seen;
    each_run_seen(sheet, first, last, [&](int start, int end) {
        seen.push_back({start, end});
        return true;
    });
    return seen;
}

ColRowIndexList sheet_rows_seen_from(const Sheet *sheet, int first, int count)
{
    ColRowIndexList seen;
    each_run_seen(sheet, first, SHEET_MAX_ROWS - 1, [&](int start, int end) {
        // `count` is what is still wanted: for 5 rows from 2 on, with 4 to 6 filtered, {2, 3}
        // leaves 3 of them, and {7, 9} ends the walk.
        seen.push_back({start, std::min(end, start + count - 1)});
        count -= seen.back().last - start + 1;
        return count > 0;
    });
    return seen;
}

int rows_count(const ColRowIndexList &rows)
{
    int count = 0;
    for (const auto &[first, last] : rows)
        count += last - first + 1;
    return count;
}

ColRowIndexList rows_slice(const ColRowIndexList &rows, int passed, int count)
{
    ColRowIndexList slice;
    for (const auto &[first, last] : rows) {
        // `passed` carries on what this run was too short for. Passing over 7 in {0, 4} and {10,
        // 19} leaves 2 after the first, so the slice begins at 12.
        const int start = first + passed;
        passed = std::max(0, start - last - 1);
        if (start > last || count <= 0)
            continue;
        slice.push_back({start, std::min(last, start + count - 1)});
        count -= slice.back().last - start + 1;
    }
    return slice;
}

std::vector<Range> sheet_ranges_seen(const Sheet *sheet, const std::vector<Range> &ranges)
{
    std::vector<Range> seen;
    for (const auto &range : ranges) {
        const ColRowIndexList rows = sheet_rows_seen(sheet, range.start.row, range.end.row);
        for (const auto &[first, last] : rows)
            seen.push_back({{range.start.col, first}, {range.end.col, last}});
        if (rows_count(rows) == range_height(&range))
            continue;
        // Each hidden row is added by itself with the columns of the merged cell, even where that
        // reaches out of the range.
        for (const Range &merged : sheet_merge_get_overlap(sheet, &range))
            if (!sheet_row_is_filtered(sheet, merged.start.row))
                for (int row = merged.start.row; row <= merged.end.row; ++row)
                    if (sheet_row_is_filtered(sheet, row))
                        seen.push_back({{merged.start.col, row}, {merged.end.col, row}});
    }
    return seen;
}

std::vector<Range> sheet_ranges_visible(const Sheet *sheet, const std::vector<Range> &ranges)
{
    const auto is_hidden = [](const ColRowInfo *info) { return !info->is_seen(); };
    std::vector<Range> visible;
    for (const auto &[start, end] : ranges)
        each_run(sheet->cols, start.col, end.col, is_hidden, [&](int left, int right) {
            each_run(sheet->rows, start.row, end.row, is_hidden, [&](int top, int bottom) {
                visible.push_back({{left, top}, {right, bottom}});
                return true;
            });
            return true;
        });
    return visible;
}
