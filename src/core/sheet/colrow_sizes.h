// The sizes of columns or rows, for undo. Fitting rows to new contents changes them; what else a row has, such as being
// hidden by a filter, is left alone.

#pragma once

#include "core/sheet/colrow.h"

struct ColRowSizes {
    bool is_cols = false;
    int first = 0;
    ColRowStateList states;
};

ColRowSizes colrow_sizes_save(const Sheet *sheet, bool is_cols, int first, int last);
void colrow_sizes_restore(Sheet *sheet, const ColRowSizes &saved);

// Those of a range's columns and rows.
struct RangeSizes {
    ColRowSizes cols, rows;
};

RangeSizes range_sizes_save(const Sheet *sheet, const Range &range);
void range_sizes_restore(Sheet *sheet, const RangeSizes &saved);

// Whole columns and rows bring their sizes along when they are copied or moved; of other ranges these are none. What a person has
// sized comes as it is. What was fitted only makes room where nobody has set a size.
RangeSizes range_sizes_to_bring(const Sheet *sheet, const Range &range);
void range_sizes_bring(Sheet *sheet, const RangeSizes &brought, const CellPos &to);
