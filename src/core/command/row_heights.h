// The heights of rows, for undo. Fitting rows to new contents changes them; what else a row has, such as being hidden by a
// filter, is left alone.

#pragma once

#include "core/sheet/colrow.h"

struct RowHeights {
    int first = 0;
    ColRowStateList states;
};

RowHeights row_heights_save(const Sheet *sheet, int first, int last);
void row_heights_restore(Sheet *sheet, const RowHeights &saved);
