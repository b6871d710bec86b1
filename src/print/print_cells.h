// Draws cells on paper: backgrounds, merged regions, texts and lines. One unit is a point, at full size.
//
// Texts are laid out for paper, where the letters are a little wider or narrower than the screen's. What fits into its cell
// on the screen fits here too: it is condensed when need be.

#pragma once

#include "print/page_layout.h"

#include <cairo.h>

#include <optional>

// Columns that repeat before a page's own, though others stand between them on the sheet. For texts it is as if those were
// hidden: what begins in the first flows over free cells of the others. A text that begins elsewhere isn't shown where columns
// repeat, nor one that was begun on an earlier page and goes on among the page's own.
struct RepeatedColumns {
    int first, last;
    int own;      // the first one of the page's own
    bool goes_on; // those between stand on earlier pages
};

struct PrintCellsOptions {
    bool hide_grid = true;
    bool black_and_white = false; // texts and lines are black, and there are no backgrounds
    // What lies before the range on this page, though it isn't beside it on the sheet: they share lines. -1: nothing.
    int col_before = -1, row_before = -1;
    std::optional<RepeatedColumns> repeated = {}; // on this page
    PrintPart across = {}, down = {};             // of the range's only column or row
};

// The range's top left corner, or that of the part, comes to x and y. Nothing is drawn outside of the range but for lines of
// text: one that a page's end would cut stands whole on the page where it begins.
void print_cell_range(cairo_t *cr, Sheet *sheet, const Range &range, double x, double y,
                      const PrintCellsOptions &options);
