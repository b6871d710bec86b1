/*
 * Inserts and deletes whole columns or rows, so that undo brings back cells, sizes, objects,
 * filters, frozen panes and references. The public functions turn a start and a count into a
 * ColRowShift, and cmd_ins_del_colrow adds the cells to guard and notes the clipboard before it
 * pushes the command. Redo saves what will be lost, shifts the sheet and records the places
 * afterwards. Undo shifts back first and then fills the gap from what was saved, so the two must
 * agree on the list from lost().
 */
#include "core/command/cmd_insert_delete.h"

#include "base/text.h"
#include "core/command/colrow_changes.h"
#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/command/tool_places.h"
#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/sheet/colrow_shift.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_edit.h"
#include "core/value/cell_name.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/frozen_panes.h"
#include "core/workbook/selection.h"

#include <glib/gi18n-lib.h>

namespace
{
struct CmdInsDelColRow : QdlCommand {
    // The shift is fixed for the command's life: redo, undo and lost() derive their indexes from
    // it, and saved data would no longer fit another one.
    explicit CmdInsDelColRow(ColRowShift shift) : shift(std::move(shift)) {}

    const ColRowShift shift;
    // The application clipboard as it was, when it held a part of this sheet: it follows the cells, unless something
    // else has been copied since.
    bool is_cut = false, is_marked = false; // with a moving border
    std::optional<Range> cutcopied, moved;  // before and after; no `moved`: all of it is gone
    SheetView *cut_copy_view = nullptr;     // becomes null when the view ends
    // What goes: the deleted columns or rows, or those that insertion pushes off the end of the sheet.
    ColRowStateGroup saved_states;
    CollapseMarks marks;
    FrozenPanesList panes, panes_after; // where frozen ones were deleted, inserting as many gives others
    // One entry for each run of lost(), in the same order as `saved_states`; undo pairs them by
    // index.
    std::vector<OwnedRegion> contents;
    ObjectChanges objects;
    std::vector<QdlFilterLoss> filters;
    ToolChanges tools;
    // The first holds references as they were before redo, for undo to put back. The second holds
    // those that undo's own shift broke, for the next redo.
    OwnedRelocationUndo reloc_storage, broken_by_undo;

    // The view knows the address of this member, so it has to be released before the command goes.
    ~CmdInsDelColRow() { sv_weak_unref(&cut_copy_view); }

    ColRowIndexList lost() const
    {
        const int end = colrow_count(shift.is_cols);
        // `end` is one past the last index. On a sheet of 100 columns, inserting 3 pushes out 97
        // to 99; deleting loses just the runs of the shift.
        return shift.is_insert ? ColRowIndexList{{end - shift.total(), end - 1}} : shift.list();
    }

    size_t kept() const override { return kept_weight(contents, saved_states, objects, reloc_storage); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;

    ColRowStateList states_of_neighbour() const;
    void note_clipboard();
    bool clipboard_holds(const std::optional<Range> &range) const;
    void change_clipboard(WorkbookControl *wbc, const std::optional<Range> &from, const std::optional<Range> &to);
};
} // namespace

// New columns or rows take the size of the nearest visible one before them, and the outline level of the one beside.
ColRowStateList CmdInsDelColRow::states_of_neighbour() const
{
    ColRowStateList states;
    const bool is_cols = shift.is_cols;
    const int index = shift.list().front().first;
    // Nothing stands before the first column or row, and an empty list leaves the new ones as the
    // sheet makes them.
    if (index == 0)
        return states;
    // Hidden ones are skipped for the size, but the level below is read from index - 1 even if
    // that is hidden. Without a visible one the default size serves.
    const int visible = colrow_find_adjacent_visible(sheet, is_cols, index - 1, false);
    const ColRowInfo *usual = sheet_colrow_get_default(sheet, is_cols);
    const ColRowInfo *neighbour = visible < 0 ? usual : sheet_colrow_get_info(sheet, visible, is_cols);
    const int level = int(sheet_colrow_get_info(sheet, index - 1, is_cols)->outline_level);
    // States are made only where they would differ from the defaults; one state then covers all
    // the new columns or rows.
    if (level != 0 || neighbour != usual)
        colrow_make_state(states, shift.total(), neighbour->size_pts, neighbour->hard_size, level);
    return states;
}

// Called once, before the command is pushed. When the clipboard holds nothing of this sheet,
// `cutcopied` stays empty and change_clipboard() does nothing later.
void CmdInsDelColRow::note_clipboard()
{
    const Range *area = qdl_app_clipboard_area_get();
    if (qdl_app_clipboard_is_empty() || !area || qdl_app_clipboard_sheet_get() != sheet)
        return;
    cutcopied = *area;
    is_cut = qdl_app_clipboard_is_cut();
    is_marked = !qdl_app_clipboard_sheet_view_get()->ants.empty();
    sv_weak_ref(qdl_app_clipboard_sheet_view_get(), &cut_copy_view);
}

bool CmdInsDelColRow::clipboard_holds(const std::optional<Range> &range) const
{
    // No range means that the command itself had emptied the clipboard, so it must still be empty
    // to count as unchanged.
    if (!range)
        return qdl_app_clipboard_is_empty();
    const Range *area = qdl_app_clipboard_area_get();
    // The same area in another view is a different copy and is left alone.
    return area && *area == *range && qdl_app_clipboard_sheet_view_get() == cut_copy_view;
}

// Moves the clipboard from one state to the other, but only if it still holds `from`. Redo goes
// from `cutcopied` to `moved`, undo the other way round.
void CmdInsDelColRow::change_clipboard(WorkbookControl *wbc, const std::optional<Range> &from,
                                       const std::optional<Range> &to)
{
    if (!cutcopied || !cut_copy_view || !clipboard_holds(from))
        return;
    if (to)
        qdl_app_clipboard_cut_copy(wbc, is_cut, cut_copy_view, &*to, is_marked);
    else
        qdl_app_clipboard_clear(true);
}

Outcome CmdInsDelColRow::redo(WorkbookControl *wbc)
{
    // Undo leaves the states in place, so without this a second run would append to them and the
    // indexes would no longer match.
    saved_states.clear();
    contents.clear();
    for (const auto &[first, last] : lost()) {
        const Range block = colrow_range(shift.is_cols, first, last);
        saved_states.push_back(colrow_get_states(sheet, shift.is_cols, first, last));
        contents.emplace_back(cellregion_save(sheet, &block));
    }
    // From here to the shift all is read as it stands now; afterwards the places would already be
    // changed.
    marks = collapse_marks_save(sheet, shift.is_cols);
    panes = frozen_panes_save(sheet);
    objects.before = object_places(sheet);
    filters = sheet_filters_save(sheet, shift);
    tools.before = tool_places(sheet);
    const ColRowStateList states = shift.is_insert ? states_of_neighbour() : ColRowStateList();
    // A refusal leaves before `broken_by_undo` is used up.
    if (refused(sheet_shift(sheet, shift, states, &reloc_storage, QDL_CMD_CONTEXT(wbc))))
        return Outcome::REFUSED;
    // Empty on the first run. After an undo, it mends the references that undo had broken.
    dependents_unrelocate(std::move(broken_by_undo));
    panes_after = frozen_panes_save(sheet);
    objects.after = object_places(sheet);
    tools.after = tool_places(sheet);
    if (cutcopied)
        moved = relocated_range(relocation_by_shift(sheet, shift), *cutcopied);
    // Pasted with new rows among them, copied ones would cover more than the room that was made for them.
    const auto size = shift.is_cols ? range_width : range_height;
    // Rows 2 to 4 that have become 2 to 6 through two new rows are dropped, and the clipboard is
    // cleared. A copied area that shrinks through deletion is kept.
    if (shift.is_insert && moved && size(&*moved) != size(&*cutcopied))
        moved.reset();
    change_clipboard(wbc, cutcopied, moved);
    return Outcome::DONE;
}

Outcome CmdInsDelColRow::undo(WorkbookControl *wbc)
{
    // The tools and panes are compared as they are before the shift back, which would move them.
    // Panes that were changed since redo are then left as they are.
    const ToolPlaces tools_now = tool_places(sheet);
    const bool same_panes = frozen_panes_save(sheet) == panes_after;
    if (refused(sheet_shift(sheet, shift.reverse(), {}, &broken_by_undo, QDL_CMD_CONTEXT(wbc))))
        g_return_val_if_reached(Outcome::REFUSED); // it fitted before
    relocation_undo_keep_broken(broken_by_undo); // of the workbook's own references, what the first run kept says more
    // Gives the same runs as in redo, because it depends only on the shift and the size of the
    // sheet.
    const ColRowIndexList back = lost();
    for (size_t i = 0; i < back.size(); ++i) {
        colrow_states_restore(sheet, shift.is_cols, back[i].first, saved_states[i]);
        (void)cellregion_restore(contents[i].get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
    }
    contents.clear();
    for (ObjectPlace &place : objects.after) // what had only lost its first rows has gone along with the others
        place.anchor = *sheet_object_get_anchor(place.so.get());
    object_places_change(sheet, objects.after, objects.before);
    // Follows the restored cells and objects, since references can only be given back to what
    // exists again.
    dependents_unrelocate(std::move(reloc_storage)); // also of the objects that are back
    sheet_filters_restore(sheet, filters);
    tool_places_restore(sheet, tools, tools_now);
    collapse_marks_restore(sheet, shift.is_cols, marks);
    if (same_panes)
        frozen_panes_restore(sheet, panes);
    change_clipboard(wbc, moved, cutcopied);
    return Outcome::DONE;
}

// `deleted`: the columns or rows as they were asked for.
static Outcome cmd_ins_del_colrow(WorkbookControl *wbc, Sheet *sheet, ColRowShift shift, const std::string &descriptor,
                                  const ColRowIndex *deleted = nullptr)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdInsDelColRow>(std::move(shift));
    cmd->sheet = sheet;
    cmd->descriptor = descriptor;
    if (deleted) {
        // Read from the command, because the parameter `shift` has been moved from.
        const bool is_cols = cmd->shift.is_cols;
        // The guard covers the full range that was asked for, not just the runs that go. For rows,
        // filtered ones are left out of it; columns include them.
        cmd->changed_cells = {{sheet,
                               {colrow_range(is_cols, deleted->first, deleted->last)},
                               GUARD_ALL,
                               is_cols ? FILTERED_INCLUDED : FILTERED_LEFT_OUT}};
    } else { // what stands there moves on
        // As many columns or rows as come in are checked, from the first new index on, and only
        // for locked cells.
        const auto [first, last] = cmd->shift.list().front();
        cmd->changed_cells = {
            {sheet, {colrow_range(cmd->shift.is_cols, first, last)}, GUARD_LOCKED, FILTERED_INCLUDED}};
    }
    // Must come before the push, as redo reads what is noted here.
    cmd->note_clipboard();
    return command_push_undo(wbc, std::move(cmd));
}

// The last index is included: 5 and 3 give the run 5 to 7.
static ColRowIndexList one_run(int first, int count)
{
    return {{first, first + count - 1}};
}

Outcome cmd_insert_cols(WorkbookControl *wbc, Sheet *sheet, int start_col, int count)
{
    const char *text = count > 1 ? _("Inserting %d columns before %s") : _("Inserting %d column before %s");
    // The two flags say that it concerns columns, and that it inserts.
    return cmd_ins_del_colrow(wbc, sheet, {true, true, one_run(start_col, count)},
                              text_printf(text, count, col_name(start_col)));
}

Outcome cmd_insert_rows(WorkbookControl *wbc, Sheet *sheet, int start_row, int count)
{
    const char *text = count > 1 ? _("Inserting %d rows before %s") : _("Inserting %d row before %s");
    return cmd_ins_del_colrow(wbc, sheet, {false, true, one_run(start_row, count)},
                              text_printf(text, count, row_name(start_row)));
}

Outcome cmd_insert_rows_seen(WorkbookControl *wbc, Sheet *sheet, int start_row, int count)
{
    // With 5 rows selected of which a filter hides 2, 3 are inserted. If none is seen, the full
    // count is used.
    const int seen = rows_count(sheet_rows_seen(sheet, start_row, start_row + count - 1));
    return cmd_insert_rows(wbc, sheet, start_row, seen ? seen : count);
}

Outcome cmd_delete_cols(WorkbookControl *wbc, Sheet *sheet, int start_col, int count)
{
    const char *text = count > 1 ? _("Deleting columns %s") : _("Deleting column %s");
    // Kept in a variable, because a pointer to its first run is handed on beside the copy in the
    // shift.
    const ColRowIndexList columns = one_run(start_col, count);
    return cmd_ins_del_colrow(wbc, sheet, {true, false, columns},
                              text_printf(text, cols_name(start_col, start_col + count - 1)), &columns.front());
}

Outcome cmd_delete_rows(WorkbookControl *wbc, Sheet *sheet, int start_row, int count)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    // Deletes only the runs that are seen: of rows 3 to 9 with 5 and 6 filtered, 3 to 4 and 7 to 9
    // go. The descriptor and the guard still name 3 to 9.
    ColRowIndexList seen = sheet_rows_seen(sheet, start_row, start_row + count - 1);
    if (seen.empty()) // which is refused
        seen = one_run(start_row, count);
    const char *text = count > 1 ? _("Deleting rows %s") : _("Deleting row %s");
    // The temporary list lives until the whole call has ended, so the pointer to its run holds
    // that long; nothing may keep it.
    return cmd_ins_del_colrow(wbc, sheet, {false, false, seen},
                              text_printf(text, rows_name(start_row, start_row + count - 1)),
                              &one_run(start_row, count).front());
}

void CmdInsDelColRow::repeat(WorkbookControl *wbc) const
{
    SheetView *sv = wb_control_cur_sheet_view(wbc);
    const Range *range = selection_first_range(sv, QDL_CMD_CONTEXT(wbc), _("Ins/Del Column/Row"));
    if (!range)
        return;
    const bool is_cols = shift.is_cols;
    if (shift.is_insert && range_is_full(range, is_cols)) // as in the menu: nothing would be left on the sheet
        return;
    // The four functions share one signature, so the choice can be made by pointer. Inserted rows
    // are counted as seen, as for a selection.
    const auto again = shift.is_insert ? (is_cols ? cmd_insert_cols : cmd_insert_rows_seen)
                                       : (is_cols ? cmd_delete_cols : cmd_delete_rows);
    (void)again(wbc, sv_sheet(sv), colrows_of(*range, is_cols).first,
                is_cols ? range_width(range) : range_height(range));
}
