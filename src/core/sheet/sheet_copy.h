// Clearing parts of a sheet, and copying a whole one.

#pragma once

#include "base/flags.h"
#include "core/value/position.h"

struct QdlCmdContext;

enum SheetClearFlags {
    CLEAR_VALUES = 1 << 0,
    CLEAR_FORMATS = 1 << 1,
    CLEAR_COMMENTS = 1 << 2,
    CLEAR_NO_ARRAY_CHECK = 1 << 3, // don't refuse to cut an array formula
    CLEAR_NO_RESPAN = 1 << 4,      // the caller computes the spans and tells the views
    CLEAR_RECALC_DEPS = 1 << 5,
    CLEAR_MERGES = 1 << 6,
    CLEAR_OBJECTS = 1 << 7 // comments too; the buttons of auto-filters stay
};
FLAG_OPERATORS(SheetClearFlags)

void sheet_clear_region(Sheet *sheet, int start_col, int start_row, int end_col, int end_row,
                        SheetClearFlags clear_flags, QdlCmdContext *cc);

// A copy with a name of its own, not yet in the workbook's list.
Sheet *sheet_dup(Sheet *src);
