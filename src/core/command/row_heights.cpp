/*
 * Saves the heights of some rows and later puts back only these, keeping what the rows have become
 * otherwise. Saved and present states are both lists of runs, which are cut at each other's
 * borders and joined run by run.
 */
#include "core/command/row_heights.h"

#include <algorithm>
#include <numeric>

RowHeights row_heights_save(const Sheet *sheet, int first, int last)
{
    return {first, colrow_get_states(sheet, false, first, last)};
}

// The rows as they are now, with the heights that they had. Both lists are runs over the same rows.
static ColRowStateList combined(const ColRowStateList &heights, const ColRowStateList &now)
{
    ColRowStateList result;
    int height_left = heights.empty() ? 0 : heights[0].length, now_left = now.empty() ? 0 : now[0].length;
    // Each round takes the longest stretch that is uniform in both lists. Heights in runs of 3 and
    // 2 rows against present runs of 1 and 4 give runs of 1, 2 and 2.
    for (size_t h = 0, n = 0; h < heights.size() && n < now.size();) {
        ColRowStateRun run = now[n];
        run.length = std::min(height_left, now_left);
        run.size_pts = heights[h].size_pts;
        run.hard_size = heights[h].hard_size;
        // A row that is hidden, outlined or collapsed by now can't be a default one, even if it
        // was when saved.
        run.is_default = heights[h].is_default && run.visible && !run.outline_level && !run.is_collapsed;
        result.push_back(run);
        height_left -= run.length;
        now_left -= run.length;
        if (!height_left && ++h < heights.size())
            height_left = heights[h].length;
        if (!now_left && ++n < now.size())
            now_left = now[n].length;
    }
    return result;
}

void row_heights_restore(Sheet *sheet, const RowHeights &saved)
{
    const int count = std::transform_reduce(saved.states.begin(), saved.states.end(), 0, std::plus(),
                                            [](const ColRowStateRun &run) { return run.length; });
    // With no rows saved, the last row below would come before the first.
    if (!count)
        return;
    const ColRowStateList now = colrow_get_states(sheet, false, saved.first, saved.first + count - 1);
    if (now != saved.states)
        colrow_set_states(sheet, false, saved.first, combined(saved.states, now));
}
