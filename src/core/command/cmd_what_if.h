// What would be if: tabulating a formula, and what goal seek, the solver and scenarios put into cells.

#pragma once

#include "base/outcome.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/scenario.h"

#include <functional>

struct WorkbookControl;

// `tabulate` adds sheets with the results of a formula and answers where they are; none when it failed.
Outcome cmd_tabulate(WorkbookControl *wbc, std::function<std::vector<int>(WorkbookControl *)> tabulate);

// A value that is null is the cell's current one. These take the values over.
Outcome cmd_goal_seek(WorkbookControl *wbc, const Cell *cell, Value *old_value, Value *new_value);
Outcome cmd_scenario_add(WorkbookControl *wbc, Scenario *scenario, Sheet *sheet); // takes it over

// After the solver or the scenarios have changed cells: `before` holds what stood there, the newest change first. It stays the
// caller's, who puts it back when the command is refused.
Outcome cmd_solver(WorkbookControl *wbc, Sheet *sheet, const std::vector<OwnedRegion> &before);
Outcome cmd_scenario_mngr(WorkbookControl *wbc, Sheet *sheet, const std::vector<OwnedRegion> &before);
