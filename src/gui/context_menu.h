// The grid's context menu, the pop-up with a cell's comment, and sizes that were dragged on the headers.

#pragma once

#include "gui/sheet_control_gui.h"

void scg_context_menu(SheetControlGUI *scg, const GdkEvent *event, bool is_col,
                      bool is_row); // a null event: from the keys

// After a while, at once, or no longer, if it is this one's.
void scg_comment_select(SheetControlGUI *scg, QdlComment *cc);
void scg_comment_display(SheetControlGUI *scg, QdlComment *cc);
void scg_comment_unselect(SheetControlGUI *scg, QdlComment *cc);

// Gives the column or row, and all others when it is one of several that are wholly selected, a new size. -1: what its
// contents need.
void scg_colrow_size_set(SheetControlGUI *scg, bool is_cols, int index, int new_size_pixels);
