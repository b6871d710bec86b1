// The cells that the solver and the scenarios of a sheet name, for undo. They follow cells that move, but may be left with
// other ones when theirs go away, which moving back can't tell from those that moved. So a command keeps them as well:
//
//     me->tools.before = tool_places(sheet);
//     ... cells move ...
//     me->tools.after = tool_places(sheet);
//
// and its undo puts back what nobody has changed since:
//
//     const ToolPlaces found = tool_places(sheet);
//     ... cells move back ...
//     tool_places_restore(sheet, me->tools, found);

#pragma once

#include "core/value/range.h"

#include <string>

struct ToolPlaces {
    struct Place {
        std::string what; // the name of a scenario, or a constraint as the dialog shows it
        CellPos first, second;
        bool operator==(const Place &) const = default;
    };
    CellPos target = {-1, -1};
    std::string inputs;
    std::vector<Place> constraints, scenarios;
};
struct ToolChanges {
    ToolPlaces before, after;
};

ToolPlaces tool_places(const Sheet *sheet);
void tool_places_restore(Sheet *sheet, const ToolChanges &changes, const ToolPlaces &found);
