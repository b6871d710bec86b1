// The cells that the solver, the scenarios and the printed pages of a sheet name, for undo. They follow cells that move, but are
// lost or left with other ones when theirs go away, which moving back can't tell from those that moved. So a command keeps them
// as well:
//
//     tools.before = tool_places(sheet);
//     ... cells move ...
//     tools.after = tool_places(sheet);
//
// and its undo puts back what nobody has changed since:
//
//     const ToolPlaces found = tool_places(sheet);
//     ... cells move back ...
//     tool_places_restore(sheet, tools, found);

#pragma once

#include "core/sheet/print_info.h"
#include "core/sheet/solver_param.h"
#include "core/value/value.h"

#include <algorithm>
#include <string>

struct ToolPlaces {
    struct ScenarioPlace {
        std::string name;
        CellPos first, last;
        std::vector<OwnedValue> values;
        bool operator==(const ScenarioPlace &other) const // where it is, and for which of the cells it has values
        {
            const auto is_there = [](const OwnedValue &value) { return bool(value); };
            return name == other.name && first == other.first && last == other.last &&
                   std::ranges::equal(values, other.values, {}, is_there, is_there);
        }
    };
    CellPos target = {-1, -1};
    std::string inputs;
    std::vector<SolverConstraint> constraints;
    std::vector<ScenarioPlace> scenarios;
    PrintRepeat repeat_top, repeat_left;
};
struct ToolChanges {
    ToolPlaces before, after;
};

ToolPlaces tool_places(const Sheet *sheet);
void tool_places_restore(Sheet *sheet, const ToolChanges &changes, const ToolPlaces &found);
