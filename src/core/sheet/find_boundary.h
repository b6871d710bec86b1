// Moving over the sheet by the keyboard: step by step, or from edge to edge of the filled blocks. Hidden columns and rows
// are passed over.

#pragma once

#include "core/value/position.h"

// From `start_col` in `move_row`; `base_row` is the other edge of what is being selected. The new column.
// What is filled in either of them belongs to a block.
int sheet_find_boundary_horizontal(const Sheet *sheet, int start_col, int move_row, int base_row, int count,
                                   bool jump_to_boundaries);
int sheet_find_boundary_vertical(const Sheet *sheet, int move_col, int start_row, int base_col, int count,
                                 bool jump_to_boundaries);
// Where a cursor goes, which is always seen: not to the end of a block that is hidden, but to the last cell seen of it, or on.
CellPos sheet_find_next_seen(const Sheet *sheet, CellPos from, int count, bool jump_to_boundaries, bool horizontal);
