// Texts that overflow into the empty cells beside them. Each row knows which cell's text covers which columns; a text
// within its own column isn't recorded.

#pragma once

#include "core/sheet/cell.h"
#include "core/sheet/colrow.h"

struct CellSpanInfo {
    Cell *cell;
    int left, right; // columns; both belong to it
};

const CellSpanInfo *row_span_get(const ColRowInfo *ri, int col); // or null
void cell_register_span(Cell *cell, int left, int right);
void cell_unregister_span(Cell *cell);
void row_destroy_span(ColRowInfo *ri);

void cell_calc_span(const Cell *cell, int *col1, int *col2); // the columns that the text needs and can have
void row_calc_spans(ColRowInfo *ri, Sheet *sheet);
