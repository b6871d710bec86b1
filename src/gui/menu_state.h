// Which actions can be chosen, and what they are called, as the window's state has it.

#pragma once

#include "gui/workbook_control_gui.h"

// Fills in what the model says about menus.
void menu_state_fill(WorkbookControlGUIClass *klass);
