// Paints a part of a pane: the cells of its sheet with the selection, texts that run over their neighbours, and merged
// regions.

#pragma once

#include "core/value/range.h"

#include <cairo.h>

struct QdlCanvas;

// `area`: in canvas pixels, which are the user space of `cr`. Nothing is painted outside `bound`.
void grid_paint(cairo_t *cr, const QdlCanvas *gcanvas, const cairo_rectangle_int_t &area, const Range &bound);
