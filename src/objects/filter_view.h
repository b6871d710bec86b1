// The drop-down button of an auto-filter's column, at the bottom right of its header cell, and the list that it opens.
//
// The arrow points down, or to the right and in light yellow when the column has a condition. Pressing the button opens
// the list; releasing the pointer over a row applies it, and so does Enter. Escape or a press elsewhere closes the list.

#pragma once

#include "core/sheet/filter.h"

struct SheetControl;

// Asks for a condition: a comparison (`is_expr`), or how many of the largest or smallest. The dialogs' floor fills this in;
// until then those two rows do nothing.
extern void (*filter_view_ask)(SheetControl *sc, QdlFilter *filter, int index, bool is_expr,
                               const QdlFilterCondition *current);

void filter_view_init();
