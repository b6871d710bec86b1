// Commands that group columns and rows, and open and close their groups.

#pragma once

#include "base/outcome.h"

struct WorkbookControl;

Outcome cmd_selection_group(WorkbookControl *wbc, bool is_cols, bool group);
// What a click on the button of a group at `index` does.
Outcome cmd_selection_outline_change(WorkbookControl *wbc, bool is_cols, int index, int depth);
// Shows the groups above `depth`, and hides the others.
Outcome cmd_global_outline_change(WorkbookControl *wbc, bool is_cols, int depth);
