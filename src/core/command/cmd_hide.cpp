/*
 * Hides and shows columns or rows as one step that can be undone. cmd_selection_colrow_hide
 * derives a list from the selection, while cmd_colrow_hide also takes ready lists, such as those
 * of the outline commands. CmdColRowHide applies both lists, undoes them by swapping their
 * visibility, and restores the collapse marks it saved. Both directions end in finish(), which
 * updates what depends on the rows seen.
 */
#include "core/command/cmd_hide.h"

#include "core/command/colrow_changes.h"
#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/selection.h"

#include <glib/gi18n-lib.h>

namespace
{
struct CmdColRowHide : QdlCommand {
    bool is_cols;
    // Runs of first and last index. They should name only what really changes: undo shows all of
    // `hide` and hides all of `show`, whatever their state was before.
    ColRowVisList hide, show;
    CollapseMarks marks;

    size_t kept() const override { return kept_weight(hide, show, marks); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;

    void finish() const;
};
} // namespace

// Within a filter's list, rows that are hidden by hand are filtered, too: charts of the rows seen follow.
void CmdColRowHide::finish() const
{
    sheet_leave_hidden_cells(sheet);
    sheet_flag_status_update_range(sheet, nullptr); // the sum of what is selected
    // Both lists count in either direction, because undo changes the same rows as redo.
    for (const ColRowVisList *list : {&hide, &show})
        for (const auto &[first, last] : *list) {
            // One row within a filter is enough for its whole run to be reported. Columns are
            // passed over, as filters hide rows.
            const auto is_in_filter = [](const ColRowInfo *row) { return bool(row->in_filter); };
            if (!is_cols && colrow_foreach(sheet->rows, first, last, is_in_filter))
                sheet_filtered_rows_changed(sheet, first, last);
        }
}

Outcome CmdColRowHide::redo(WorkbookControl *)
{
    // Saved before visibility changes, as the marks have to be those from before the command.
    marks = collapse_marks_save(sheet, is_cols);
    colrow_set_visibility_list(sheet, is_cols, false, hide);
    colrow_set_visibility_list(sheet, is_cols, true, show);
    finish();
    return Outcome::DONE;
}

Outcome CmdColRowHide::undo(WorkbookControl *)
{
    colrow_set_visibility_list(sheet, is_cols, true, hide);
    colrow_set_visibility_list(sheet, is_cols, false, show);
    // Comes after both lists, so that nothing done for visibility can overwrite the restored
    // marks.
    collapse_marks_restore(sheet, is_cols, marks);
    finish();
    return Outcome::DONE;
}

// Repeats on the current selection with just one direction. A command that had something to show
// repeats as showing, even if it also hid others, as a change of the global outline level may.
void CmdColRowHide::repeat(WorkbookControl *wbc) const
{
    (void)cmd_selection_colrow_hide(wbc, is_cols, !show.empty());
}

Outcome cmd_colrow_hide(WorkbookControl *wbc, Sheet *sheet, bool is_cols, ColRowVisList hide, ColRowVisList show,
                        const std::string &descriptor)
{
    auto cmd = std::make_unique<CmdColRowHide>();
    cmd->sheet = sheet;
    cmd->is_cols = is_cols;
    cmd->hide = std::move(hide);
    cmd->show = std::move(show);
    cmd->descriptor = descriptor;
    return command_push_undo(wbc, std::move(cmd));
}

Outcome cmd_selection_colrow_hide(WorkbookControl *wbc, bool is_cols, bool visible)
{
    SheetView *sv = wb_control_cur_sheet_view(wbc);
    const ColRowVisList list = colrow_get_visiblity_toggle(sv, is_cols, visible);
    // Having nothing to change counts as done here, without a step to undo.
    if (list.empty())
        return Outcome::DONE;
    const char *descriptor =
        is_cols ? (visible ? _("Unhide columns") : _("Hide columns")) : (visible ? _("Unhide rows") : _("Hide rows"));
    // Only one list is filled, the other stays empty; the order is first what to hide, then what
    // to show.
    return cmd_colrow_hide(wbc, sv_sheet(sv), is_cols, visible ? ColRowVisList() : list,
                           visible ? list : ColRowVisList(), descriptor);
}
