// Texts that overflow into the empty cells beside them. Each row knows which cell's text covers which columns; a text
// within its own column isn't recorded.
//
// Whoever changes contents, looks or widths marks the row (`needs_respan`) and redraws the cells that he changed. The row
// is laid out anew before it is next painted, and where a text then covers other cells than before, those are redrawn here:
// nobody else has to know how far texts reach.

#pragma once

#include "core/sheet/cell.h"
#include "core/sheet/colrow.h"

struct CellSpanInfo {
    Cell *cell;
    int left, right; // columns; both belong to it

    bool operator==(const CellSpanInfo &) const = default;
};

// A cell that a walk looks at, as one that may be kept with its span. Null for one of a filling that has no room beside it.
Cell *cell_that_may_overflow(Cell *cell);

const CellSpanInfo *row_span_get(const ColRowInfo *ri, int col); // or null
void cell_register_span(Cell *cell, int left, int right);
void cell_unregister_span(Cell *cell);
void row_destroy_span(ColRowInfo *ri);

void cell_calc_span(const Cell *cell, int *col1, int *col2); // the columns that the text needs and can have
void row_calc_spans(ColRowInfo *ri, Sheet *sheet);
void rows_calc_spans(Sheet *sheet, int first_row, int last_row); // those that are marked and seen
