// The pop-up that shows a cell's comment while the pointer rests on its mark.

#pragma once

#include "gui/sheet_control_gui.h"

// After a while, at once, or no longer, if it is this one's.
void scg_comment_select(SheetControlGUI *scg, QdlComment *cc);
void scg_comment_display(SheetControlGUI *scg, QdlComment *cc);
void scg_comment_unselect(SheetControlGUI *scg, QdlComment *cc);
