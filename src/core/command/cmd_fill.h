// Commands that fill cells from their neighbours.

#pragma once

#include "base/outcome.h"
#include "core/value/position.h"

struct WorkbookControl;

// Continues the base block of `w` columns by `h` rows over the rest of the block that ends at the end corner. `inverse`:
// the base block lies at the end corner, and the fill runs up or left. `default_increment`: a single number counts on.
Outcome cmd_autofill(WorkbookControl *wbc, Sheet *sheet, bool default_increment, int base_col, int base_row, int w,
                     int h, int end_col, int end_row, bool inverse);

// Copies the cell so many columns and rows away into the selected one. `name` says so to the user.
Outcome cmd_copyrel(WorkbookControl *wbc, int dx, int dy, const char *name);
