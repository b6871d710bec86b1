// The names of the columns or rows beside a pane, with the brackets of the outline. The mouse selects and sizes them here.

#pragma once

#include "canvas/item.h"

struct ItemBar;
struct QdlCanvas;

GType item_bar_get_type();
ItemBar *item_bar_new(OvCanvasGroup *group, QdlCanvas *gcanvas, bool is_col_header);

// Computes all sizes anew, for the sheet's zoom; gives how deep the bar is, in pixels.
int item_bar_calc_size(ItemBar *ib);
const PangoFontDescription *item_bar_normal_font(const ItemBar *ib);
int item_bar_indent(const ItemBar *ib);                      // how deep the outline is; 0 without one
int item_bar_group_size(const ItemBar *ib, int max_outline); // from one level of the outline to the next
