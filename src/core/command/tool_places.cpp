/*
 * Copies out of a sheet the cells that its solver, scenarios and print titles refer to, and puts
 * such a copy back on undo. Restoring takes three copies: those from before and after the command,
 * and the one found just before the cells move back. A part is put back only where the found copy
 * still equals the one from after, so later edits survive.
 */
#include "core/command/tool_places.h"

#include "core/sheet/scenario.h"
#include "core/sheet/sheet.h"

ToolPlaces tool_places(const Sheet *sheet)
{
    const SolverParameters &solver = *sheet->solver_parameters;
    ToolPlaces places = {solver.target_cell,
                         solver.input_entry_str,
                         solver.constraints,
                         {},
                         sheet->print_info->repeat_top,
                         sheet->print_info->repeat_left};
    for (const Scenario *s : sheet->scenarios)
        places.scenarios.push_back({s->name, s->range.start, s->range.end, scenario_values_copy(s->changing_cells)});
    return places;
}

void tool_places_restore(Sheet *sheet, const ToolChanges &changes, const ToolPlaces &found)
{
    const auto &[before, after] = changes;
    SolverParameters &solver = *sheet->solver_parameters;
    if (found.target == after.target)
        solver.target_cell = before.target;
    if (found.inputs == after.inputs)
        solver.input_entry_str = before.inputs;
    if (found.constraints == after.constraints)
        solver.constraints = before.constraints;
    if (found.repeat_top == after.repeat_top)
        sheet->print_info->repeat_top = before.repeat_top;
    if (found.repeat_left == after.repeat_left)
        sheet->print_info->repeat_left = before.repeat_left;
    const ToolPlaces now = tool_places(sheet);
    for (const ToolPlaces::ScenarioPlace &place : before.scenarios) {
        const auto in = [&](const ToolPlaces &places) {
            const auto there = std::ranges::find(places.scenarios, place.name, &ToolPlaces::ScenarioPlace::name);
            return there == places.scenarios.end() ? nullptr : &*there;
        };
        const auto *left = in(after), *present = in(found);
        // A scenario that is in neither copy gives two null pointers and counts as unchanged.
        const bool is_unchanged = left && present ? *left == *present : left == present;
        Scenario *s = scenario_by_name(sheet->scenarios, place.name.c_str(), nullptr);
        // Nothing is written when moving the cells back has already restored the scenario, which
        // is why `now` is read after that move.
        if (s && is_unchanged && !std::ranges::count(now.scenarios, place))
            scenario_place(s, {place.first, place.last}, scenario_values_copy(place.values));
    }
}
