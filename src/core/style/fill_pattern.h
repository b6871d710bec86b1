// Backgrounds of cells: pattern 0 is none, 1 is solid, and the others show the pattern colour on the background colour.

#pragma once

#include "core/style/style.h"

#include <cairo.h>

// Make the next fill paint the background of a cell with this style. False when it has none; a selected cell is then
// still to be painted in the colour of selections, which is set. Patterns are aligned with the origin of `cr`, so that
// they run on from cell to cell.
bool quadrel_background_set_gc(const QdlStyle *style, cairo_t *cr, bool is_selected);
// The same on paper, where the light patterns become shades.
bool quadrel_background_set_pc(const QdlStyle *style, cairo_t *cr);
