// The cells of a pane: backgrounds, grid lines, borders, texts and merged regions, and what the mouse does on them.

#pragma once

#include "canvas/item.h"
#include "core/value/range.h"

struct SheetControlGUI;

struct ItemGridFields;
struct ItemGrid;

GType item_grid_get_type();
ItemGrid *item_grid_new(OvCanvasGroup *group, SheetControlGUI *scg);
void item_grid_set_bound(ItemGrid *ig, const Range *bound); // draws nothing outside it
void item_grid_texts_changed(ItemGrid *ig);                 // before the next painting it finds out how far they reach

// A click that the cursor's frame caught, but that meant the cell under the pointer.
void item_grid_click(ItemGrid *ig, const GdkEventButton *event);
// Whether a press on a cell is the second one of a double click there.
bool item_grid_makes_double_click(const ItemGrid *ig, const CellPos &pos);
void item_grid_hide_tip(ItemGrid *ig); // of a link
