// Draws cells on paper: backgrounds, merged regions, texts and lines. One unit is a point, at full size.
//
// Texts are laid out for paper, where the letters are a little wider or narrower than the screen's. What fits into its cell
// on the screen fits here too: it is condensed when need be.

#pragma once

#include "core/value/range.h"

#include <cairo.h>

struct PrintCellsOptions {
    bool hide_grid = true;
    bool black_and_white = false; // texts and lines are black, and there are no backgrounds
    // What lies before the range on this page, though it isn't beside it on the sheet: they share lines. -1: nothing.
    int col_before = -1, row_before = -1;
};

// The range's top left corner comes to x and y; nothing is drawn outside of the range.
void print_cell_range(cairo_t *cr, Sheet *sheet, const Range &range, double x, double y,
                      const PrintCellsOptions &options);
