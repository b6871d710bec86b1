// Scenarios: sets of values for the same cells, kept by name.

#pragma once

#include "core/sheet/cell_region.h"

#include <functional>
#include <string>
#include <vector>

struct QdlExprRelocateInfo;

struct Scenario {
    Sheet *sheet = nullptr;
    std::string name, comment;
    std::string cell_sel_str; // the changing cells, as typed
    Range range = {};
    // Row by row, one for each cell of the range; null for one that came in between them, and isn't changed. None at all when
    // the cells are gone.
    std::vector<OwnedValue> changing_cells;
    bool marked_deleted = false;  // in an open dialog
    std::string former_name = {}; // before it came to a sheet where that was taken; else empty
};
using ScenarioList = std::vector<Scenario *>; // owned by the sheet

Scenario *scenario_by_name(const ScenarioList &scenarios, const char *name, bool *all_deleted); // or null
// True when a changing cell holds a formula.
bool scenario_add_new(const char *name, const Value *changing_cells, const char *cell_sel_str, const char *comment,
                      Sheet *sheet, Scenario **new_scenario);
void scenario_add(Sheet *sheet, Scenario *scenario);
Scenario *scenario_copy(const Scenario *s, Sheet *new_sheet);
ScenarioList scenario_copy_all(const ScenarioList &list, Sheet *new_sheet);
void scenario_free(Scenario *s);
void scenario_free_all(ScenarioList &list);
void scenario_delete(ScenarioList &scenarios, const char *name);

// While a dialog is open, its deletions are only marks. The first answers whether every other one is marked, too.
bool scenario_mark_deleted(const ScenarioList &scenarios, const char *name);
void scenario_recover_all(const ScenarioList &scenarios); // none is deleted
void scenario_manager_ok(Sheet *sheet);                   // the marked ones are

// Puts the contents of `restore` back into their cells. Then writes the values of `show`, and returns what they replaced, for a
// later `restore`. Either may be null; without `show` there is no result.
OwnedRegion scenario_show(const Scenario *show, OwnedRegion restore);

// After cells have moved, or changed places with each other: each value stays with its cell. A scenario of which all cells go to
// another sheet goes there, too. `overwritten`: what was there where the cells arrive.
void scenarios_relocate(const QdlExprRelocateInfo &move, const std::vector<Range> &overwritten);
void scenarios_rearrange(Sheet *sheet, const Range &range, const std::function<CellPos(CellPos)> &place);
// Gives it other cells, or none, with their values.
void scenario_place(Scenario *s, const Range &range, std::vector<OwnedValue> values);
std::vector<OwnedValue> scenario_values_copy(const std::vector<OwnedValue> &values);
