// What is being typed, over the cell that it is for. The edit line holds the text; this shows it, in the cell's looks, with
// a text cursor, and frames the reference at that cursor in every pane.

#pragma once

#include "canvas/item.h"
#include "core/value/range.h"

struct ItemEdit;
struct SheetControlGUI;

GType item_edit_get_type();
ItemEdit *item_edit_new(OvCanvasGroup *group, SheetControlGUI *scg, const CellPos &pos);

// While a range is picked, it has a frame of its own.
void item_edit_disable_highlight(ItemEdit *ie);
void item_edit_enable_highlight(ItemEdit *ie);
