// What frozen panes mean for others: for commands that take them away and may have to give them back, and for the cursor.

#pragma once

#include "core/value/range.h"

#include <vector>

struct SheetView;
typedef struct WorkbookView WorkbookView;

struct FrozenPanes {
    const WorkbookView *wbv; // may be gone
    CellPos frozen, unfrozen;
    bool operator==(const FrozenPanes &) const = default;
};
using FrozenPanesList = std::vector<FrozenPanes>;

FrozenPanesList frozen_panes_save(const Sheet *sheet);
// Where nothing is frozen any more because a view has gone, another one takes its panes over: they belong to the file.
void frozen_panes_restore(const Sheet *sheet, const FrozenPanesList &panes);

// Where the cursor stops on its way to `pos`: what stands before the frozen columns and rows is out of sight, and nobody can
// scroll there.
CellPos cell_in_reach(const SheetView *sv, CellPos pos);
