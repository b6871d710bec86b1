// Where a cell's text stands in the cell, and drawing it there: on screen, in pictures and on paper.
//
// The caller says how large the cell is, and has rendered it. What is found out once (marks in place of a number that
// doesn't fit, text repeated to fill the cell, lines spread over its height) stays in the rendered value.

#pragma once

#include "core/sheet/rendered_value.h"

#include <cairo.h>

#include <functional>

// The text's place relative to the cell's top left pixel. All lengths are in units of 1/1024 pixel; `h_center` is the
// middle of centred text, or -1 for the middle of `width`. `y_direction` is 1 where y grows downwards, else -1. False when
// there is no room at all.
bool cell_calc_layout(const Cell *cell, RenderedValue *rv, int y_direction, int width, int height, int h_center,
                      RGB16 *color, int *x, int *y);

// The lines of a text that was laid out, each in its place and with its baseline, in Pango units. Where the text is justified, a
// word that has a line to itself isn't.
using CellLineHandler = std::function<void(PangoLayoutLine *line, const PangoRectangle &area, int baseline)>;
void cell_each_line(PangoLayout *layout, const CellLineHandler &handler);
void cell_draw_text(cairo_t *cr, PangoLayout *layout); // from the current point on

// In pixels. A negative width or height stands for that of the cell's column or row, which a cell on no sheet hasn't;
// `h_center` -1 for the middle.
void cell_draw(const Cell *cell, cairo_t *cr, int x, int y, int width, int height, int h_center);
