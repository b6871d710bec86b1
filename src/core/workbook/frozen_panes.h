// The frozen panes of a sheet in each window, for commands that take them away and may have to give them back.

#pragma once

#include "core/value/range.h"

#include <vector>

typedef struct WorkbookView WorkbookView;

struct FrozenPanes {
    const WorkbookView *wbv; // may be gone
    CellPos frozen, unfrozen;
    bool operator==(const FrozenPanes &) const = default;
};
using FrozenPanesList = std::vector<FrozenPanes>;

FrozenPanesList frozen_panes_save(const Sheet *sheet);
void frozen_panes_restore(const Sheet *sheet, const FrozenPanesList &panes);
