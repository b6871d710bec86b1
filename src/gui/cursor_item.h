// A frame around a range: the selection with its handle for filling, marching dashes around what was copied or is picked for
// a formula, what a drag would fill or cover, and the coloured frames of a formula's references.

#pragma once

#include "canvas/item.h"
#include "core/value/range.h"

struct ItemCursor;
struct SheetControlGUI;

enum ItemCursorStyle {
    ITEM_CURSOR_SELECTION,
    ITEM_CURSOR_ANTED,
    ITEM_CURSOR_AUTOFILL,
    ITEM_CURSOR_DRAG,
    ITEM_CURSOR_EXPR_RANGE
};

GType item_cursor_get_type();
// `button`: the one that is held, for the frames of a drag; else 0. `color`: its name; null for the usual one.
ItemCursor *item_cursor_new(OvCanvasGroup *group, SheetControlGUI *scg, ItemCursorStyle style, int button = 0,
                            const char *color = nullptr);

bool item_cursor_bound_set(ItemCursor *ic, const Range *bound); // whether it changed
void item_cursor_reposition(ItemCursor *ic);                    // after scrolling or sizing
void item_cursor_set_visibility(ItemCursor *ic, bool visible);
