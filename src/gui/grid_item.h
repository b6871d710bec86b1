// The cells of a sheet as a canvas item: backgrounds, lines, texts, the selection and the cursor. One unit of the canvas is
// a pixel at the sheet's zoom.

#pragma once

#include "canvas/item.h"
#include "core/value/range.h"

struct SheetControlGUI;

OvCanvasItem *grid_item_new(SheetControlGUI *scg);

// From the start of one column or row to the start of the other, in pixels. Hidden ones count nothing.
int grid_distance(const Sheet *sheet, bool is_cols, int from, int to);
// The column or row at a distance from the first; the last one where it lies beyond the sheet.
int grid_index_at(const Sheet *sheet, bool is_cols, int distance);
