/*
 * Works out where columns or rows land when runs of them come in or go away. The constructor turns
 * the given runs into positions as all is now; offset() finds the run that counts by binary
 * search, and landing() and follow() build on its answer.
 */
#include "core/sheet/colrow_shift.h"

#include <algorithm>

ColRowShift::ColRowShift(bool is_cols, bool is_insert, const ColRowIndexList &list)
    : is_cols(is_cols), is_insert(is_insert)
{
    int before = 0;
    for (const auto &[first, last] : list) {
        // Coming in at 2-3 and 7 gives runs at 2 and 5, so what stands at 5 now moves by 2 + 1 to
        // 8.
        runs.push_back({is_insert ? first - before : first, last - first + 1, before});
        before += last - first + 1;
    }
}

ColRowIndexList ColRowShift::list() const
{
    ColRowIndexList list;
    for (const auto &[at, count, before] : runs) {
        const int first = is_insert ? at + before : at;
        list.push_back({first, first + count - 1});
    }
    return list;
}

Range ColRowShift::concerned() const
{
    return colrow_range(is_cols, runs.front().at, colrow_count(is_cols) - 1);
}

const ColRowShift::Run *ColRowShift::run_before(int index) const
{
    const auto next = std::ranges::upper_bound(runs, index, {}, &Run::at);
    return next == runs.begin() ? nullptr : &next[-1];
}

int ColRowShift::offset(int index) const
{
    const Run *run = run_before(index);
    if (!run)
        return 0;
    if (is_insert)
        return run->before + run->count;
    return index < run->at + run->count ? GONE : -run->before - run->count;
}

int ColRowShift::landing(int index) const
{
    const int moved = offset(index);
    if (is_insert || moved != GONE)
        return index + moved;
    const Run *run = run_before(index);
    return run->at - run->before;
}

std::optional<ColRowIndex> ColRowShift::follow(const ColRowIndex &run) const
{
    const int edge = colrow_count(is_cols) - 1;
    if (run.first <= 0 && run.last >= edge) // all there are
        return run;
    const int first = landing(run.first), behind = landing(run.last);
    // An end that went away lands on the first survivor behind it, hence one less: with 2-3 gone,
    // 1-3 becomes 1-1, and 2-3 becomes none.
    const int last = std::min(offset(run.last) == GONE ? behind - 1 : behind, edge);
    return first <= last ? std::optional(ColRowIndex{first, last}) : std::nullopt;
}
