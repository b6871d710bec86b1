// Columns or rows that come in or go away, in any number of runs at once, and where that takes all others.

#pragma once

#include "core/sheet/colrow.h"

#include <optional>

class ColRowShift {
public:
    // What goes away is named by where it is, and what comes in by where it is afterwards: the same runs lead back.
    ColRowShift(bool is_cols, bool is_insert, const ColRowIndexList &runs);

    const bool is_cols, is_insert;

    ColRowIndexList list() const; // as it was given
    ColRowShift reverse() const { return {is_cols, !is_insert, list()}; }
    int total() const { return runs.back().before + runs.back().count; }
    Range concerned() const; // what goes away, and all that may move: whole columns or rows

    static constexpr int GONE = SHEET_MAX_ROWS; // farther than any sheet reaches
    // How far a column or row moves, perhaps off the sheet.
    int offset(int index) const;
    // Where the edge before a column or row is afterwards. What comes in there stands before the edge.
    int landing(int index) const;
    // Where those between two ends are: what comes in between them belongs to them, what comes in before or behind doesn't.
    // None when all have gone.
    std::optional<ColRowIndex> follow(const ColRowIndex &run) const;

    // Calls `function(first, last, offset)` for each run of those that move, in an order in which none arrives upon another.
    template <class Function>
    void each_stretch(Function &&function) const
    {
        for (size_t i = 0; i < runs.size(); ++i) {
            const auto next = runs.begin() + (is_insert ? runs.size() - i : i + 1);
            const auto &[at, count, before] = next[-1];
            const int first = is_insert ? at : at + count;
            const int last = (next == runs.end() ? colrow_count(is_cols) : next->at) - 1;
            if (first <= last)
                function(first, last, is_insert ? before + count : -before - count);
        }
    }
    // The same change run after run: calls `function(first, count)`, with a count below 0 for those that go away there.
    template <class Function>
    void each_run(Function &&function) const
    {
        for (size_t i = 0; i < runs.size(); ++i) {
            const auto &[at, count, before] = runs[is_insert ? i : runs.size() - 1 - i];
            is_insert ? function(at + before, count) : function(at, -count);
        }
    }

private:
    struct Run {
        int at, count; // where it goes away or comes in, as all is now
        int before;    // in the runs before it
    };
    const Run *run_before(int index) const; // the last one that begins there or before, or null

    std::vector<Run> runs; // at least one
};
