// Commands that change sheets as a whole.

#pragma once

#include "core/workbook/sheet_list.h"

struct WorkbookControl;

// What is to happen to the sheets of a workbook, all at once.
struct SheetReorganisation {
    std::vector<SheetChange> sheets;
    std::vector<int> new_order; // places before the change, and -1 for each sheet that comes in; empty: as it is
};
Outcome cmd_reorganize_sheets(WorkbookControl *wbc, SheetReorganisation reorganisation);

// Without a sheet: the one that is called `old_name`.
Outcome cmd_rename_sheet(WorkbookControl *wbc, Sheet *sheet, const char *old_name, const char *new_name);
Outcome cmd_clone_sheet(WorkbookControl *wbc, Sheet *sheet);
