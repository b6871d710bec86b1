// Cells that change places within a range: sorted, or shuffled. Their formulas are carried along as they are written, and read what
// stands beside them then. Where one would read other values than before, a person is asked first.

#pragma once

#include "core/sheet/sort.h"

struct WorkbookControl;

struct Reordering {
    Sheet *sheet;
    Range range;
    bool top;                // rows change places; otherwise columns
    SortPermutation to;      // where each of them goes
    bool is_by_cell = false; // every single cell goes its own way; they are counted row by row

    Range line(int i) const; // one of the rows, or columns
};

// `question` has "%s" for the place of such a formula.
bool may_reorder(WorkbookControl *wbc, const Reordering &order, const char *question);
