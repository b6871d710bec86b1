// Drawing the lines between cells, on screen and on paper. Whole units are pixels on the screen and points on paper.
//
// Lines are sharp, unless the caller has asked for a kind of antialiasing. With `ink` all are drawn in that colour.

#pragma once

#include "core/style/style_row.h"

#include <cairo.h>

// Draws the lines above the cells at y1 and, if asked, the vertical ones down to y2. `x` is the left edge of the first
// column; a hidden column is -1 wide.
void style_borders_row_draw(const StyleRow &sr, cairo_t *cr, double x, double y1, double y2,
                            const ByColumn<double> &col_widths, bool draw_vertical, const RGB16 *ink = nullptr);

// Draws the diagonals of a cell with these corners.
void style_border_draw_diag(const QdlStyle *style, cairo_t *cr, double x1, double y1, double x2, double y2,
                            const RGB16 *ink = nullptr);
