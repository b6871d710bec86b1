// Moving cells: those that were cut, and those that make room where others come in or go.

#pragma once

#include "base/outcome.h"
#include "core/value/range.h"

struct QdlExprRelocateInfo;
struct WorkbookControl;

// Moves cells; nothing to move is refused without a word. Without a descriptor the command says what it moves.
// `move_selection`: the moved block is selected afterwards.
Outcome cmd_paste_cut(WorkbookControl *wbc, const QdlExprRelocateInfo *info, bool move_selection,
                      const char *descriptor);

// Move the cells of some rows from a column on by `count` columns to the right, or to the left when it is negative; and
// those of some columns down or up.
Outcome cmd_shift_rows(WorkbookControl *wbc, Sheet *sheet, int col, int start_row, int end_row, int count);
Outcome cmd_shift_cols(WorkbookControl *wbc, Sheet *sheet, int start_col, int end_col, int row, int count);
