// Autofill: a block of cells is continued over the cells beside it. Series count on, names of days and months follow each
// other, formulas and looks are copied.

#pragma once

#include "core/sheet/colrow.h"

// Cells are changed without redrawing or recalculating them, and must hold no part of an array formula. A merged region is
// made anew only where all of it fits.
//
// From the base block of `w` columns by `h` rows to the end corner. The base is the block's top-left cell when the end
// lies below or to the right, else its bottom-right cell. `singleton`: a single number or name counts on by one.
// `rows`: those that take part; null for all that no filter hides now.
void sheet_autofill(Sheet *sheet, bool singleton, int base_col, int base_row, int w, int h, int end_col, int end_row,
                    const ColRowIndexList *rows = nullptr);
