// Commands of the data menu: sorting, searching and replacing, merging data into copies of a template, shuffling,
// tabulating, and what goal seek, the solver and scenarios put into cells.

#pragma once

#include "core/command/command.h"
#include "core/sheet/scenario.h"
#include "core/sheet/search.h"
#include "core/sheet/sort.h"

#include <functional>
#include <optional>

bool cmd_sort(WorkbookControl *wbc, SortData data);
// The request must have been verified.
bool cmd_search_replace(WorkbookControl *wbc, Sheet *sheet, const SearchReplace &sr);
// Makes a sheet like the template for each row of data. The ranges are values, which it takes over: one cell for each
// field, and as many columns of data.
bool cmd_merge_data(WorkbookControl *wbc, Sheet *sheet, OwnedValue merge_zone, std::vector<OwnedValue> merge_fields,
                    std::vector<OwnedValue> merge_data);
// `shuffle` moves cells within the range; called again, it moves them back.
bool cmd_data_shuffle(WorkbookControl *wbc, std::function<void(WorkbookControl *)> shuffle, Sheet *sheet,
                      const Range &range);
// `tabulate` adds sheets with the results of a formula and answers where they are; none when it failed.
bool cmd_tabulate(WorkbookControl *wbc, std::function<std::vector<int>(WorkbookControl *)> tabulate);

// A value that is null is the cell's current one. These take the values over.
bool cmd_goal_seek(WorkbookControl *wbc, const Cell *cell, Value *old_value, Value *new_value);
bool cmd_scenario_add(WorkbookControl *wbc, Scenario *scenario, Sheet *sheet); // takes it over

// After the solver or the scenarios have changed cells: `before` holds what stood there, the newest change first. It stays the
// caller's, who puts it back when the command is refused.
bool cmd_solver(WorkbookControl *wbc, Sheet *sheet, const std::vector<OwnedRegion> &before);
bool cmd_scenario_mngr(WorkbookControl *wbc, Sheet *sheet, const std::vector<OwnedRegion> &before);
