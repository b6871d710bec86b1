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
    CollapseMarks marks;
    std::vector<int> new_in_filter; // the others belong to an auto-filter, too
    bool had_filtered_rows;

    size_t kept() const override { return kept_weight(shown, before, marks, new_in_filter); }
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
    before = colrow_get_states(sheet, false, first, last);
    marks = collapse_marks_save(sheet, false);
    new_in_filter.clear();
    for (int row = first; row <= last; ++row)
        if (ColRowInfo *info = sheet_row_fetch(sheet, row); !info->in_filter) {
            info->in_filter = true;
            new_in_filter.push_back(row);
        }
    colrow_set_visibility(sheet, false, false, first, last);
    for (const ColRowIndex &rows : shown)
        colrow_set_visibility(sheet, false, true, rows.first, rows.last);
    had_filtered_rows = std::exchange(sheet->has_filtered_rows, true);
    filtered_rows_changed();
    return Outcome::DONE;
}

Outcome CmdFilterRows::undo(WorkbookControl *)
{
    for (const int row : new_in_filter)
        sheet_row_fetch(sheet, row)->in_filter = false;
    colrow_set_visibility(sheet, false, true, first, last);
    colrow_states_restore(sheet, false, first, before);
    // An auto-filter that hid some of them may be gone.
    for (int row = first; row <= last; ++row)
        if (!sheet_row_fetch(sheet, row)->in_filter && !std::ranges::binary_search(new_in_filter, row))
            colrow_set_visibility(sheet, false, true, row, row);
    collapse_marks_restore(sheet, false, marks);
    sheet->has_filtered_rows = had_filtered_rows;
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
