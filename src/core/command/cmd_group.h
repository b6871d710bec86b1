// Commands that group columns and rows, and open and close their groups.

#pragma once

#include "base/outcome.h"

struct Sheet;
struct WorkbookControl;

Outcome cmd_selection_group(WorkbookControl *wbc, bool is_cols, bool group);
// Where the group ends whose button sits at `index`, or -1: it ends beside it, on the side where the sheet has its outline symbols.
// When a filter hides the row with the button, the next row that is seen has it.
int group_with_button_at(const Sheet *sheet, bool is_cols, int index);
// What a click on the button of a group at `index` does.
Outcome cmd_selection_outline_change(WorkbookControl *wbc, bool is_cols, int index, int depth);
// Shows the groups above `depth`, and hides the others.
Outcome cmd_global_outline_change(WorkbookControl *wbc, bool is_cols, int depth);
