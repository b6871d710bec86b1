/*
 * Hides the rows of a range as a filter would, except for a given list, and can undo it. The list
 * is first joined into runs; redo then ends the conditions of auto-filters there, saves the row
 * states, hides the whole range and shows the runs again. What redo saves in the command is what
 * undo puts back.
 */
#include "core/command/cmd_filter_rows.h"

#include "core/command/colrow_changes.h"
#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_update.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

namespace
{
struct CmdFilterRows : QdlCommand {
    int first, last;
    ColRowIndexList shown;
    ColRowStateList before;
    // Of auto-filters, whose buttons would tell of other rows than those that are seen.
    std::vector<QdlFilterLoss> conditions;
    bool had_filtered_rows;

    size_t kept() const override { return kept_weight(shown, before); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;

    void filtered_rows_changed() const;
};
} // namespace

void CmdFilterRows::filtered_rows_changed() const
{
    sheet_filtered_rows_changed(sheet, first, last);
    sheet_redraw_all(sheet, true);
}

Outcome CmdFilterRows::redo(WorkbookControl *)
{
    conditions = sheet_filters_end_conditions(sheet, first, last);
    before = colrow_get_states(sheet, false, first, last);
    // Hiding everything first and then showing the runs spares working out the gaps between them.
    // An empty list leaves the whole range hidden.
    rows_set_filtered(sheet, first, last, true, true);
    for (const ColRowIndex &rows : shown)
        rows_set_filtered(sheet, rows.first, rows.last, true, false);
    // The old flag is kept for undo, since the sheet may have had filtered rows before.
    had_filtered_rows = std::exchange(sheet->has_filtered_rows, true);
    filtered_rows_changed();
    sheet_show_filtered(sheet);
    return Outcome::DONE;
}

Outcome CmdFilterRows::undo(WorkbookControl *)
{
    sheet->has_filtered_rows = had_filtered_rows;
    rows_restore_filtered(sheet, first, before);
    sheet_filters_restore(sheet, conditions);
    filtered_rows_changed();
    return Outcome::DONE;
}

Outcome cmd_filter_rows(WorkbookControl *wbc, Sheet *sheet, int first, int last, const std::vector<int> &shown)
{
    auto cmd = std::make_unique<CmdFilterRows>();
    cmd->sheet = sheet;
    cmd->first = first;
    cmd->last = last;
    for (const int row : shown)
        if (!cmd->shown.empty() && cmd->shown.back().last == row - 1)
            cmd->shown.back().last = row;
        else
            cmd->shown.push_back({row, row});
    cmd->descriptor = _("Filter rows");
    return command_push_undo(wbc, std::move(cmd));
}
