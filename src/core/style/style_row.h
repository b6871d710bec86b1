// Styles as drawing needs them, row by row with the lines between the cells, and what a range has in common.

#pragma once

#include "core/style/sheet_style.h"

// One row of cells. The arrays are indexed by column and reach one further on both sides. A border that is
// style_border_none() asks for the grid line, a null one for no line.
struct StyleRow {
    int row;
    int start_col, end_col;
    bool hide_grid;
    const QdlStyle **styles;
    const StyleBorder **top, **bottom;
    const StyleBorder **vertical; // at the left edge of each column
};

// Two rows over one block of memory, which must hold this many pointers.
constexpr int style_row_pointers(int start_col, int end_col) { return 8 * (end_col - start_col + 3); }
void style_row_init(const StyleBorder ***prev_vert, StyleRow *sr, StyleRow *next_sr, int start_col, int end_col,
                    void *mem, bool hide_grid);
void sheet_style_get_row(const Sheet *sheet, StyleRow *sr);

// Folds a range into `style` (null at first) and the eight lines of `borders`. What differs becomes a conflict.
void sheet_style_get_uniform(const Sheet *sheet, const Range *r, QdlStyle **style, StyleBorder **borders);
void sheet_style_get_extent(const Sheet *sheet, Range *r, const QdlStyle **most_common_in_cols); // null, or 256 styles
const QdlStyle *sheet_style_most_common_in_col(const Sheet *sheet, int col);
bool sheet_style_has_visible_content(const Sheet *sheet, const Range *src);
QdlHLink *sheet_style_region_contains_link(const Sheet *sheet, const Range *r); // or null
