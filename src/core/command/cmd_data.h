// Commands of the data menu: sorting, searching and replacing, merging data into copies of a template, and what goal
// seek, the solver and scenarios put into cells.

#pragma once

#include "core/command/command.h"
#include "core/sheet/scenario.h"
#include "core/sheet/search.h"
#include "core/sheet/sort.h"

#include <optional>

bool cmd_sort(WorkbookControl *wbc, SortData data);
// The request must have been verified.
bool cmd_search_replace(WorkbookControl *wbc, Sheet *sheet, const SearchReplace &sr);
// Makes a sheet like the template for each row of data. The ranges are values, which it takes over: one cell for each
// field, and as many columns of data.
bool cmd_merge_data(WorkbookControl *wbc, Sheet *sheet, OwnedValue merge_zone, std::vector<OwnedValue> merge_fields,
                    std::vector<OwnedValue> merge_data);

// A value that is null is the cell's current one. These take the values over.
bool cmd_goal_seek(WorkbookControl *wbc, const Cell *cell, Value *old_value, Value *new_value);
// Texts as entered, a list for each list of cells; none: as the cells are now.
using SolverTexts = std::vector<std::vector<std::string>>;
bool cmd_solver(WorkbookControl *wbc, Sheet *sheet, const std::vector<std::vector<CellPos>> &cells,
                std::optional<SolverTexts> old_values, std::optional<SolverTexts> new_values);
bool cmd_scenario_add(WorkbookControl *wbc, Scenario *scenario, Sheet *sheet); // takes it over
