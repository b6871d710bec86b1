/*
 * Saves the frozen corners of each view of a sheet and puts them back later, matching views by
 * their workbook view. That pointer is only compared, never followed, since the view may be gone.
 * An unfrozen column below 0 marks a view without frozen panes.
 */
#include "core/workbook/frozen_panes.h"

#include "core/sheet/colrow.h"
#include "core/sheet/sheet.h"
#include "core/workbook/sheet_view.h"

#include <algorithm>

static FrozenPanes panes_of(const SheetView *sv)
{
    return {sv->wbv, sv->frozen_top_left, sv->unfrozen_top_left};
}

FrozenPanesList frozen_panes_save(const Sheet *sheet)
{
    FrozenPanesList panes;
    std::ranges::transform(sheet->sheet_views, std::back_inserter(panes), panes_of);
    return panes;
}

void frozen_panes_restore(const Sheet *sheet, const FrozenPanesList &panes)
{
    for (SheetView *sv : sheet->sheet_views) {
        const auto saved = std::ranges::find(panes, sv->wbv, &FrozenPanes::wbv);
        // Views that have no saved entry or already agree with it are left alone.
        if (saved == panes.end() || *saved == panes_of(sv))
            continue;
        const bool was_frozen = saved->unfrozen.col >= 0;
        sv_freeze_panes(sv, was_frozen ? &saved->frozen : nullptr, was_frozen ? &saved->unfrozen : nullptr);
    }
    // Runs after the loop, so that the first saved panes go to the front view only if no view got
    // its own back.
    const auto frozen = std::ranges::find_if(panes, [](const FrozenPanes &saved) { return saved.unfrozen.col >= 0; });
    if (frozen != panes.end() && !sheet->sheet_views.empty() && std::ranges::none_of(sheet->sheet_views, sv_is_frozen))
        sv_freeze_panes(sheet->sheet_views.front(), &frozen->frozen, &frozen->unfrozen);
}

CellPos cell_in_reach(const SheetView *sv, CellPos pos)
{
    const CellPos &first = sv->frozen_top_left;
    if (pos.col < first.col)
        pos.col = colrow_find_adjacent_visible(sv->sheet, true, first.col, true);
    if (pos.row < first.row)
        pos.row = colrow_find_adjacent_visible(sv->sheet, false, first.row, true);
    return pos;
}
