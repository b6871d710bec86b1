// Puts the columns, the rows or the cells of a range into random order.

#pragma once

#include "base/outcome.h"
#include "core/sheet/colrow.h"
#include "core/sheet/sort.h"

struct WorkbookControl;

enum ShuffleType { SHUFFLE_COLS, SHUFFLE_ROWS, SHUFFLE_AREA };

struct DataShuffling {
    Sheet *sheet;
    Range range;
    ShuffleType type;
    std::vector<int> rows;  // that a filter doesn't hide; the others stay as they are
    SortPermutation to;     // where the next run puts each column, row or cell; the cells are counted row by row
    ColRowStateList widths; // of the columns before the last run; empty before the first one
    Rearranged before = {};
};

DataShuffling data_shuffling(Sheet *sheet, const Range &range, ShuffleType type); // draws the order
void data_shuffling_redo(DataShuffling *shuffling);                        // every second run takes the one before back
Outcome data_shuffling_run(WorkbookControl *wbc, DataShuffling shuffling); // as a command
