// The context menu of an object on the grid, with what its class offers.

#pragma once

#include "gui/sheet_control_gui.h"

// Selects the object first, so that it is seen whose menu it is.
void object_menu(SheetControlGUI *scg, SheetObject *so, const GdkEvent *event);
