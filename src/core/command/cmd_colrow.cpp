/*
 * Makes the commands that change the columns and rows of a sheet: shifting them, their sizes, what
 * is visible, filtered rows and outline groups. The entry functions work out which columns or rows
 * are meant, fill a command and hand it to `command_push_undo`. A command's redo saves the old
 * state in the command before it changes the sheet, and undo works from what the latest redo
 * saved, so the two have to take turns. Showing and hiding move the marks of collapsed groups,
 * which is why several commands save these marks first and restore them after the visibility.
 */
#include "core/command/cmd_colrow.h"

#include "base/text.h"
#include "core/command/object_changes.h"
#include "core/command/tool_places.h"
#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/sheet/colrow_shift.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/paste_region.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_edit.h"
#include "core/sheet/sheet_update.h"
#include "core/value/cell_name.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/selection.h"

#include <glib/gi18n-lib.h>

#include <ranges>

static int start_of(const Range &range, bool is_cols)
{
    return is_cols ? range.start.col : range.start.row;
}

static int end_of(const Range &range, bool is_cols)
{
    return is_cols ? range.end.col : range.end.row;
}

// Columns or rows that came back are also hidden again.
static void restore_states(Sheet *sheet, bool is_cols, int first, const ColRowStateList &states)
{
    // The runs lie end to end from `first`. With `first` 5 and runs of 2 and 3, the first run
    // covers 5 and 6 and the second 7 to 9.
    int index = first;
    for (const ColRowStateRun &run : states) {
        if (!run.visible)
            colrow_set_visibility(sheet, is_cols, false, index, index + run.length - 1);
        index += run.length;
    }
    colrow_set_states(sheet, is_cols, first, states);
}

// Where the buttons of hidden groups sit. Showing, hiding and moving columns or rows puts them where they should be;
// undo puts them where they were.
using CollapseMarks = std::vector<int>;

static CollapseMarks save_marks(const Sheet *sheet, bool is_cols)
{
    CollapseMarks marks;
    colrow_foreach(is_cols ? sheet->cols : sheet->rows, 0, colrow_count(is_cols) - 1, [&](const ColRowInfo *cri) {
        if (cri->is_collapsed)
            marks.push_back(cri->pos);
        // False keeps the walk going, so that all marks are collected and not just the first.
        return false;
    });
    return marks;
}

static void restore_marks(Sheet *sheet, bool is_cols, const CollapseMarks &marks)
{
    // The marks of now are gathered in a list of their own before the first one is cleared.
    // Clearing comes before setting, so a mark in both lists survives: with 4 and 9 marked now and
    // 4 saved, both are cleared and 4 is set again.
    for (const int index : save_marks(sheet, is_cols))
        sheet_colrow_fetch(sheet, index, is_cols)->is_collapsed = false;
    for (const int index : marks)
        sheet_colrow_fetch(sheet, index, is_cols)->is_collapsed = true;
}

// What each view of a sheet keeps in sight. Where frozen columns or rows were deleted, inserting as many gives other ones.
namespace
{
struct FrozenPanes {
    // Only compared with the views that the sheet still has, never followed, so a view that has
    // ended does no harm here.
    const SheetView *view; // may be gone
    CellPos frozen, unfrozen;
    // Compares the view and both corners. Two lists are therefore equal only with the same views
    // in the same order and the same corners, which is what undo asks for before it restores
    // panes.
    bool operator==(const FrozenPanes &) const = default;
};
} // namespace
using FrozenPanesList = std::vector<FrozenPanes>;

static FrozenPanesList save_panes(const Sheet *sheet)
{
    FrozenPanesList panes;
    for (const SheetView *sv : sheet->sheet_views)
        panes.push_back({sv, sv->frozen_top_left, sv->unfrozen_top_left});
    return panes;
}

static void restore_panes(const Sheet *sheet, const FrozenPanesList &panes)
{
    // Goes by the views that the sheet has now. One that has ended isn't met, and one that was
    // added since isn't found in the list and stays as it is.
    for (SheetView *sv : sheet->sheet_views) {
        const auto saved = std::ranges::find(panes, sv, &FrozenPanes::view);
        const bool is_other =
            saved != panes.end() && *saved != FrozenPanes{sv, sv->frozen_top_left, sv->unfrozen_top_left};
        // Views that already match are left alone, and so are those whose saved `unfrozen` column
        // is negative.
        if (is_other && saved->unfrozen.col >= 0)
            sv_freeze_panes(sv, &saved->frozen, &saved->unfrozen);
    }
}

// ---- Inserting and deleting

namespace
{
// Serves columns and rows, insertion and deletion alike; `shift` says which it is. redo saves what
// the shift will destroy or disturb, then shifts. undo shifts back and then puts in what the
// reverse shift can't know: contents, states, filters, marks and panes.
struct CmdInsDelColRow : QdlCommand {
    explicit CmdInsDelColRow(ColRowShift shift) : shift(std::move(shift)) {}

    // Can't change after construction, so lost() names the same blocks in redo and in undo. The
    // entries of `saved_states` and `contents` are matched to these blocks by position.
    const ColRowShift shift;
    // The application clipboard as it was, when it held a part of this sheet: it follows the cells, unless something
    // else has been copied since.
    bool is_cut = false;
    std::optional<Range> cutcopied, moved; // before and after; no `moved`: it had to be emptied
    SheetView *cut_copy_view = nullptr;    // becomes null when the view ends
    // What goes: the deleted columns or rows, or those that insertion pushes off the end of the sheet.
    ColRowStateGroup saved_states;
    CollapseMarks marks, row_marks; // a filter that goes with its column shows rows
    FrozenPanesList panes, panes_after;
    std::vector<OwnedRegion> contents;
    std::vector<int> filtered; // the rows that a filter had; an auto-filter marks them by itself
    // Both places are kept, before and after the shift: undo moves the objects from the one to the
    // other.
    ObjectChanges objects;
    std::vector<QdlFilterLoss> filters;
    ToolChanges tools;
    // Filled by the shift in redo and given away in undo, so it is good for one undo only.
    OwnedRelocationUndo reloc_storage;

    // The view was given the address of a member of this command. Without this call, a view that
    // ends later would write null into memory that is gone.
    ~CmdInsDelColRow() { sv_weak_unref(&cut_copy_view); }

    // For a deletion this is the list of the shift itself. For an insertion it is the tail of the
    // sheet: with 256 columns and 3 inserted, 253 to 255.
    ColRowIndexList lost() const
    {
        const int end = colrow_count(shift.is_cols);
        return shift.is_insert ? ColRowIndexList{{end - shift.total(), end - 1}} : shift.list();
    }

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;

    ColRowStateList states_of_neighbour() const;
    void note_clipboard();
    bool clipboard_holds(const std::optional<Range> &range) const;
    std::optional<Range> moved_area() const;
    void change_clipboard(WorkbookControl *wbc, const std::optional<Range> &from, const std::optional<Range> &to);
};
} // namespace

// New columns or rows take the size of the nearest visible one before them, and the outline level of the one beside.
ColRowStateList CmdInsDelColRow::states_of_neighbour() const
{
    ColRowStateList states;
    const bool is_cols = shift.is_cols;
    const int index = shift.list().front().first;
    // Nothing lies before the first column or row to take after, so the list stays empty, just as
    // redo passes it for a deletion.
    if (index == 0)
        return states;
    // The size and the level can come from different places. Inserting before 5 while 4 is hidden
    // and 3 is visible takes the size of 3 and the outline level of 4. A result below 0 means that
    // no visible one was found, and then the default size is used.
    const int visible = colrow_find_adjacent_visible(sheet, is_cols, index - 1, false);
    const ColRowInfo *usual = sheet_colrow_get_default(sheet, is_cols);
    const ColRowInfo *neighbour = visible < 0 ? usual : sheet_colrow_get_info(sheet, visible, is_cols);
    const int level = int(sheet_colrow_get_info(sheet, index - 1, is_cols)->outline_level);
    // The neighbour is compared by address: when it is the sheet's default record itself and the
    // level is 0, there is nothing special to hand on and the list stays empty.
    if (level != 0 || neighbour != usual)
        colrow_make_state(states, shift.total(), neighbour->size_pts, neighbour->hard_size, level);
    return states;
}

// Keeps a copy of the clipboard's area if that lies on this sheet. Otherwise `cutcopied` stays
// empty, and change_clipboard then does nothing in redo and undo alike.
void CmdInsDelColRow::note_clipboard()
{
    const Range *area = qdl_app_clipboard_area_get();
    if (qdl_app_clipboard_is_empty() || !area || qdl_app_clipboard_sheet_get() != sheet)
        return;
    cutcopied = *area;
    is_cut = qdl_app_clipboard_is_cut();
    sv_weak_ref(qdl_app_clipboard_sheet_view_get(), &cut_copy_view);
}

// Tells whether the clipboard is still as this command knows it. No range stands for an empty
// clipboard; otherwise the area and the view must both be the same.
bool CmdInsDelColRow::clipboard_holds(const std::optional<Range> &range) const
{
    if (!range)
        return qdl_app_clipboard_is_empty();
    const Range *area = qdl_app_clipboard_area_get();
    return area && *area == *range && qdl_app_clipboard_sheet_view_get() == cut_copy_view;
}

// Where the area of the clipboard is after its cells have moved; none when they are gone, even in part.
std::optional<Range> CmdInsDelColRow::moved_area() const
{
    const int start = start_of(*cutcopied, shift.is_cols), end = end_of(*cutcopied, shift.is_cols);
    const int offset = shift.offset(start);
    // An insertion loses the area when its last column or row would land beyond the end of the
    // sheet. A deletion loses it when fewer are left than before. With area 2 to 4 and 3 deleted,
    // 5 lands on 4 and 2 stays, which leaves 2 of 3, so it is lost. With 0 and 1 deleted, 5 lands
    // on 3 and 2 on 0, all 3 are left, and the area moves to 0 to 2.
    const bool is_lost = shift.is_insert ? end + offset >= colrow_count(shift.is_cols)
                                         : shift.landing(end + 1) - shift.landing(start) != end + 1 - start;
    if (is_lost)
        return std::nullopt;
    // Both ends move by the offset of the start, along the one axis that was shifted.
    Range moved = *cutcopied;
    range_translate(&moved, shift.is_cols ? offset : 0, shift.is_cols ? 0 : offset);
    return moved;
}

// Moves the clipboard from the state `from` to the state `to`, where no range means empty. redo
// calls it with the area before and after the shift, undo with the two swapped.
void CmdInsDelColRow::change_clipboard(WorkbookControl *wbc, const std::optional<Range> &from,
                                       const std::optional<Range> &to)
{
    // The view is null once it has ended, and then there is nobody left to own the area.
    if (!cutcopied || !cut_copy_view || !clipboard_holds(from))
        return;
    if (to)
        qdl_app_clipboard_cut_copy(wbc, is_cut, cut_copy_view, &*to, true);
    else
        qdl_app_clipboard_clear(true);
}

Outcome CmdInsDelColRow::redo(WorkbookControl *wbc)
{
    // These lists are added to below, and redo may follow an undo. Old entries would push the new
    // ones out of step with the blocks of lost().
    saved_states.clear();
    contents.clear();
    filtered.clear();
    // Each block is saved while it is still in its place, since the shift takes it off the sheet.
    for (const auto &[first, last] : lost()) {
        const Range block = colrow_range(shift.is_cols, first, last);
        saved_states.push_back(colrow_get_states(sheet, shift.is_cols, first, last));
        contents.emplace_back(cellregion_save(sheet, &block));
        if (!shift.is_cols)
            colrow_foreach(sheet->rows, first, last, [&](const ColRowInfo *ri) {
                if (ri->in_filter)
                    filtered.push_back(ri->pos);
                return false;
            });
    }
    marks = save_marks(sheet, shift.is_cols);
    // A command on rows has the same marks in both lists. For one on columns this is the only
    // record of the marks of rows.
    row_marks = save_marks(sheet, false);
    panes = save_panes(sheet);
    objects.before = object_places(sheet);
    filters = sheet_filters_save(sheet, shift);
    tools.before = tool_places(sheet);
    const ColRowStateList states = shift.is_insert ? states_of_neighbour() : ColRowStateList();
    // Everything that describes the sheet before the shift has to be saved above this call. If the
    // shift is refused, the function leaves before the clipboard is touched.
    if (refused(sheet_shift(sheet, shift, states, &reloc_storage, QDL_CMD_CONTEXT(wbc))))
        return Outcome::REFUSED;
    // undo holds this against the panes that it finds, to see whether they were changed in the
    // meantime.
    panes_after = save_panes(sheet);
    objects.after = object_places(sheet);
    tools.after = tool_places(sheet);
    // An area that was lost leaves `moved` empty, and the call below then clears the clipboard.
    if (cutcopied)
        moved = moved_area();
    change_clipboard(wbc, cutcopied, moved);
    return Outcome::DONE;
}

Outcome CmdInsDelColRow::undo(WorkbookControl *wbc)
{
    // The reverse shift needs a place for its own relocation record as well. That one is dropped
    // further down, and `reloc_storage` from redo is used instead.
    OwnedRelocationUndo of_the_reverse; // what was kept says more
    const ToolPlaces tools_now = tool_places(sheet);
    // Has to be asked before the reverse shift can change the panes. If they are no longer as redo
    // left them, the saved ones are not put back at the end.
    const bool same_panes = save_panes(sheet) == panes_after;
    relocation_undo_begin(reloc_storage.get());
    if (refused(sheet_shift(sheet, shift.reverse(), {}, &of_the_reverse, QDL_CMD_CONTEXT(wbc))))
        g_return_val_if_reached(Outcome::REFUSED); // it fitted before
    // The same blocks in the same order as in redo, so `i` finds the states and the contents that
    // belong to each.
    const ColRowIndexList back = lost();
    for (size_t i = 0; i < back.size(); ++i) {
        restore_states(sheet, shift.is_cols, back[i].first, saved_states[i]);
        (void)cellregion_restore(contents[i].get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
    }
    contents.clear();
    // These are row numbers from before the deletion. They fit again only now that the rows are
    // back in their old places.
    for (const int row : filtered)
        sheet_row_fetch(sheet, row)->in_filter = true;
    of_the_reverse.reset();
    object_places_change(sheet, objects.after, objects.before);
    dependents_unrelocate(std::move(reloc_storage)); // also of the objects that are back
    sheet_filters_restore(sheet, filters);
    tool_places_restore(sheet, tools, tools_now);
    // Has to wait until the states and filters are back, because hiding and showing move the
    // marks.
    restore_marks(sheet, shift.is_cols, marks);
    restore_marks(sheet, false, row_marks);
    // When both sides have changed the panes, the later change wins and stays.
    if (same_panes)
        restore_panes(sheet, panes);
    change_clipboard(wbc, moved, cutcopied);
    return Outcome::DONE;
}

static Outcome cmd_ins_del_colrow(WorkbookControl *wbc, Sheet *sheet, ColRowShift shift, const std::string &descriptor)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdInsDelColRow>(std::move(shift));
    cmd->sheet = sheet;
    cmd->descriptor = descriptor;
    // Only a deletion names the cells that it changes, and for a deletion lost() is exactly the
    // list of blocks that goes. An insertion keeps the title and size that it was created with.
    if (!cmd->shift.is_insert) {
        const bool is_cols = cmd->shift.is_cols;
        cmd->title = is_cols ? _("Delete Columns") : _("Delete Rows");
        std::vector<Range> blocks;
        for (const auto &[first, last] : cmd->lost())
            blocks.push_back(colrow_range(is_cols, first, last));
        cmd->size = int(blocks.size());
        cmd->changed_cells = {{sheet, std::move(blocks)}};
    }
    // The area has to be noted before the command is pushed, while it still has its numbers from
    // before the shift.
    cmd->note_clipboard();
    return command_push_undo(wbc, std::move(cmd));
}

// Both ends of a run belong to it: 2 from 3 on gives 3 to 4.
static ColRowIndexList one_run(int first, int count)
{
    return {{first, first + count - 1}};
}

Outcome cmd_insert_cols(WorkbookControl *wbc, Sheet *sheet, int start_col, int count)
{
    const char *text = count > 1 ? _("Inserting %d columns before %s") : _("Inserting %d column before %s");
    // The two flags are `is_cols` and `is_insert`, in this order; the other three entry functions
    // fill them in the same way.
    return cmd_ins_del_colrow(wbc, sheet, {true, true, one_run(start_col, count)},
                              text_printf(text, count, col_name(start_col)));
}

Outcome cmd_insert_rows(WorkbookControl *wbc, Sheet *sheet, int start_row, int count)
{
    const char *text = count > 1 ? _("Inserting %d rows before %s") : _("Inserting %d row before %s");
    return cmd_ins_del_colrow(wbc, sheet, {false, true, one_run(start_row, count)},
                              text_printf(text, count, row_name(start_row)));
}

Outcome cmd_delete_cols(WorkbookControl *wbc, Sheet *sheet, int start_col, int count)
{
    const char *text = count > 1 ? _("Deleting columns %s") : _("Deleting column %s");
    return cmd_ins_del_colrow(wbc, sheet, {true, false, one_run(start_col, count)},
                              text_printf(text, cols_name(start_col, start_col + count - 1)));
}

Outcome cmd_delete_rows(WorkbookControl *wbc, Sheet *sheet, int start_row, int count)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    ColRowIndexList seen; // between the rows that a filter hides
    // Cuts the span at the rows that a filter hides, so that these stay. Deleting 6 rows from 4 on
    // while 6 is filtered out gives the runs 4 to 5 and 7 to 9.
    for (const Range &rows : sheet_ranges_unfiltered(sheet, {colrow_range(false, start_row, start_row + count - 1)}))
        seen.push_back({rows.start.row, rows.end.row});
    // With each row of the span filtered out there is nothing to delete, and no command is made.
    if (seen.empty())
        return Outcome::REFUSED;
    const char *text = count > 1 ? _("Deleting rows %s") : _("Deleting row %s");
    // The text names the whole span that was asked for, including rows that stay because a filter
    // hides them.
    return cmd_ins_del_colrow(wbc, sheet, {false, false, seen},
                              text_printf(text, rows_name(start_row, start_row + count - 1)));
}

// Does the same kind of change at the first selected range of the current view. Place and number
// come from that range, not from this command.
void CmdInsDelColRow::repeat(WorkbookControl *wbc) const
{
    SheetView *sv = wb_control_cur_sheet_view(wbc);
    const Range *range = selection_first_range(sv, QDL_CMD_CONTEXT(wbc), _("Ins/Del Column/Row"));
    if (!range)
        return;
    const bool is_cols = shift.is_cols;
    // The four entry functions share one signature, so one can be picked by direction and axis.
    const auto again =
        shift.is_insert ? (is_cols ? cmd_insert_cols : cmd_insert_rows) : (is_cols ? cmd_delete_cols : cmd_delete_rows);
    (void)again(wbc, sv_sheet(sv), start_of(*range, is_cols), is_cols ? range_width(range) : range_height(range));
}

// ---- Sizes

namespace
{
struct CmdResizeColRow : QdlCommand {
    bool is_cols;
    ColRowIndexList selection;
    ColRowStateGroup saved_sizes;
    int new_size; // pixels; 0 is the default size, less than 0 the size that fits

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

Outcome CmdResizeColRow::redo(WorkbookControl *)
{
    // The call both sets the sizes and returns the state that undo needs.
    saved_sizes = colrow_set_sizes(sheet, is_cols, selection, new_size);
    // The size is worked out only while it is still 1. With 2 runs and 2 saved entries it becomes
    // 5, and a later redo leaves it at 5 where it would otherwise grow each time.
    if (size == 1)
        size += int(saved_sizes.size() + selection.size());
    return Outcome::DONE;
}

Outcome CmdResizeColRow::undo(WorkbookControl *)
{
    // The saved group belongs to `selection` run by run, so both have to come from the same redo.
    // The exchange leaves it empty until the next one.
    colrow_restore_state_group(sheet, is_cols, selection, std::exchange(saved_sizes, {}));
    return Outcome::DONE;
}

Outcome cmd_resize_colrow(WorkbookControl *wbc, Sheet *sheet, bool is_cols, const ColRowIndexList &selection,
                          int new_size)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdResizeColRow>();
    cmd->sheet = sheet;
    cmd->is_cols = is_cols;
    cmd->selection = selection;
    cmd->new_size = new_size;

    bool is_single;
    const std::string list = cmd_list_text_cut(colrow_index_list_to_string(selection, is_cols, &is_single));
    // By what is done, then several or one, then rows or columns.
    static const char *const texts[3][2][2] = {
        {{N_("Autofitting rows %s"), N_("Autofitting columns %s")},
         {N_("Autofitting row %s"), N_("Autofitting column %s")}},
        {{N_("Setting height of rows %s to default"), N_("Setting width of columns %s to default")},
         {N_("Setting height of row %s to default"), N_("Setting width of column %s to default")}},
        {{N_("Setting height of rows %s to %d pixels"), N_("Setting width of columns %s to %d pixels")},
         {N_("Setting height of row %s to %d pixels"), N_("Setting width of column %s to %d pixels")}},
    };
    // N_ only marks the texts for translation, and the lookup happens here. With `new_size` 0 and
    // one column the indexes are 1, 1 and 1, which is "Setting width of column %s to default".
    const char *text = _(texts[new_size < 0 ? 0 : new_size == 0 ? 1 : 2][is_single][is_cols]);
    // The size is passed in all cases. Formats without %d simply leave the last argument unused.
    cmd->descriptor = text_printf(text, list.c_str(), new_size);
    return command_push_undo(wbc, std::move(cmd));
}

Outcome workbook_cmd_resize_selected_colrow(WorkbookControl *wbc, Sheet *sheet, bool is_cols, int new_size_pixels)
{
    ColRowIndexList selected;
    SheetView *sv = sheet_get_view(sheet, wb_control_view(wbc));
    // The ranges of a selection all add to one list, so that the whole selection becomes a single
    // command.
    selection_foreach_range(sv, true, [&](SheetView *, const Range *range) {
        colrow_get_index_list(is_cols ? range->start.col : range->start.row, is_cols ? range->end.col : range->end.row,
                              selected);
        return true;
    });
    return cmd_resize_colrow(wbc, sheet, is_cols, selected, new_size_pixels);
}

namespace
{
// `old_default` also serves as the switch between the two states: 0 lets redo run, anything else
// lets undo run.
struct CmdColRowStdSize : QdlCommand {
    bool is_cols;
    double new_default, old_default = 0; // points; the old one is 0 while the new one isn't in use
    ColRowSizes old_sizes;               // what has been used since keeps the new default for itself

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;

    void set_default_size(double size) const;
};
} // namespace

void CmdColRowStdSize::set_default_size(double size) const
{
    (is_cols ? sheet_col_set_default_size_pts : sheet_row_set_default_size_pts)(sheet, size);
}

Outcome CmdColRowStdSize::redo(WorkbookControl *)
{
    // A second redo in a row would save the new default as if it were the old one, and the old one
    // would be lost.
    g_return_val_if_fail(old_default == 0, Outcome::REFUSED);
    // Taken over the whole sheet and before the default changes, so that it shows the sizes that
    // undo has to bring back.
    old_sizes = colrow_sizes_save(sheet, is_cols, 0, colrow_count(is_cols) - 1);
    old_default = (is_cols ? sheet_col_get_default_size_pts : sheet_row_get_default_size_pts)(sheet);
    set_default_size(new_default);
    return Outcome::DONE;
}

Outcome CmdColRowStdSize::undo(WorkbookControl *)
{
    g_return_val_if_fail(old_default != 0, Outcome::REFUSED);
    // Puts the old default in use and sets the field to 0 in one go, which allows redo again.
    set_default_size(std::exchange(old_default, 0));
    // Comes after the default, so that the sizes of single columns or rows have the last word.
    colrow_sizes_restore(sheet, old_sizes);
    return Outcome::DONE;
}

Outcome cmd_colrow_std_size(WorkbookControl *wbc, Sheet *sheet, bool is_cols, double new_default)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    auto cmd = std::make_unique<CmdColRowStdSize>();
    cmd->sheet = sheet;
    cmd->is_cols = is_cols;
    cmd->new_default = new_default;
    cmd->descriptor = text_printf(is_cols ? _("Setting default width of columns to %.2fpts")
                                          : _("Setting default height of rows to %.2fpts"),
                                  new_default);
    return command_push_undo(wbc, std::move(cmd));
}

// ---- Showing and hiding

namespace
{
// undo shows all of `hide` and hides all of `show`. The lists must therefore name only what redo
// really changes: a column already hidden before, if listed in `hide`, would be visible after
// undo.
struct CmdColRowHide : QdlCommand {
    bool is_cols;
    ColRowVisList hide, show;
    CollapseMarks marks;

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;
};
} // namespace

Outcome CmdColRowHide::redo(WorkbookControl *)
{
    // Taken before the visibility changes, which moves the marks; undo restores them last for the
    // same reason.
    marks = save_marks(sheet, is_cols);
    colrow_set_visibility_list(sheet, is_cols, false, hide);
    colrow_set_visibility_list(sheet, is_cols, true, show);
    return Outcome::DONE;
}

Outcome CmdColRowHide::undo(WorkbookControl *)
{
    colrow_set_visibility_list(sheet, is_cols, true, hide);
    colrow_set_visibility_list(sheet, is_cols, false, show);
    restore_marks(sheet, is_cols, marks);
    return Outcome::DONE;
}

// Hides or shows what is selected now. It shows as soon as this command showed anything, even if
// it hid others too.
void CmdColRowHide::repeat(WorkbookControl *wbc) const
{
    (void)cmd_selection_colrow_hide(wbc, is_cols, !show.empty());
}

static Outcome push_hide(WorkbookControl *wbc, Sheet *sheet, bool is_cols, ColRowVisList hide, ColRowVisList show,
                         const std::string &descriptor)
{
    auto cmd = std::make_unique<CmdColRowHide>();
    cmd->sheet = sheet;
    cmd->is_cols = is_cols;
    cmd->hide = std::move(hide);
    cmd->show = std::move(show);
    // One for the command and one for each run: 2 runs to hide and 1 to show make 4.
    cmd->size = 1 + int(cmd->hide.size() + cmd->show.size());
    cmd->descriptor = descriptor;
    return command_push_undo(wbc, std::move(cmd));
}

Outcome cmd_selection_colrow_hide(WorkbookControl *wbc, bool is_cols, bool visible)
{
    SheetView *sv = wb_control_cur_sheet_view(wbc);
    const ColRowVisList list = colrow_get_visiblity_toggle(sv, is_cols, visible);
    const char *descriptor =
        is_cols ? (visible ? _("Unhide columns") : _("Hide columns")) : (visible ? _("Unhide rows") : _("Hide rows"));
    // Only one of the two lists gets the runs and the other stays empty, which is also how repeat
    // can tell the direction.
    return push_hide(wbc, sv_sheet(sv), is_cols, visible ? ColRowVisList() : list, visible ? list : ColRowVisList(),
                     descriptor);
}

// ---- Filtering rows

namespace
{
// Marks all rows from `first` to `last` as filtered and leaves only the runs in `shown` visible.
// undo takes back just the marks that redo set itself.
struct CmdFilterRows : QdlCommand {
    int first, last;
    ColRowIndexList shown;
    ColRowStateList before;
    CollapseMarks marks;
    std::vector<int> new_in_filter; // the others belong to an auto-filter, too
    bool had_filtered_rows;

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
    marks = save_marks(sheet, false);
    new_in_filter.clear();
    for (int row = first; row <= last; ++row)
        if (ColRowInfo *info = sheet_row_fetch(sheet, row); !info->in_filter) {
            info->in_filter = true;
            new_in_filter.push_back(row);
        }
    // Hides the whole span and then shows the runs, so no list of hidden rows is needed. With rows
    // 2 to 8 and 3 to 4 and 7 shown, rows 2, 5, 6 and 8 stay hidden.
    colrow_set_visibility(sheet, false, false, first, last);
    for (const ColRowIndex &rows : shown)
        colrow_set_visibility(sheet, false, true, rows.first, rows.last);
    // The flag may have been set by another filter already, so its old value is kept and undo
    // doesn't simply clear it.
    had_filtered_rows = std::exchange(sheet->has_filtered_rows, true);
    filtered_rows_changed();
    return Outcome::DONE;
}

Outcome CmdFilterRows::undo(WorkbookControl *)
{
    for (const int row : new_in_filter)
        sheet_row_fetch(sheet, row)->in_filter = false;
    // restore_states only asks for rows to be hidden. Rows that were visible before have to be
    // shown first, or those that the filter hid could stay hidden.
    colrow_set_visibility(sheet, false, true, first, last);
    restore_states(sheet, false, first, before);
    restore_marks(sheet, false, marks);
    // Set before the call below, so that what reacts to the change finds the flag as it was before
    // the filter.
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
    // Joins neighbours into runs: 3, 4, 7 becomes 3 to 4 and 7 to 7. This counts on ascending
    // order. An empty list gives no runs, and then the whole span is hidden.
    for (const int row : shown)
        if (!cmd->shown.empty() && cmd->shown.back().last == row - 1)
            cmd->shown.back().last = row;
        else
            cmd->shown.push_back({row, row});
    cmd->size = 1 + int(cmd->shown.size());
    cmd->descriptor = _("Filter rows");
    return command_push_undo(wbc, std::move(cmd));
}

// ---- Outlines

// The group whose button sits at `index`: it ends beside it, on the side where the sheet has its outline symbols.
static bool find_group_beside(const Sheet *sheet, bool is_cols, int index, int level, int *first, int *last)
{
    // True when the symbol comes after its group, so that the group ends just before `index`. With
    // columns 3 to 5 on level 1, the button at 6 and `level` 0, the neighbour is 5, the search
    // runs back to 3, and the result is 3 to 5.
    const bool before = is_cols ? sheet->outline_symbols_right : sheet->outline_symbols_below;
    const int neighbour = before ? index - 1 : index + 1;
    if (neighbour < 0 || neighbour >= colrow_count(is_cols))
        return false;
    const ColRowInfo *info = sheet_colrow_get(sheet, neighbour, is_cols);
    // Without a record, or on a level no deeper than that of the button, the neighbour belongs to
    // no group of this button. `first` and `last` are then left untouched.
    if (!info || int(info->outline_level) <= level)
        return false;
    const int bound = colrow_find_outline_bound(sheet, is_cols, neighbour, level + 1, !before);
    *first = before ? bound : neighbour;
    *last = before ? neighbour : bound;
    return true;
}

// Answers a click on an outline at `index`. Either a group has its button there and is switched
// over, or `index` lies inside a group, which is then collapsed.
Outcome cmd_selection_outline_change(WorkbookControl *wbc, bool is_cols, int index, int depth)
{
    Sheet *sheet = wb_control_cur_sheet(wbc);
    const ColRowInfo *info = sheet_colrow_get_info(sheet, index, is_cols);
    const int level = int(info->outline_level);
    // A depth beyond the level of the column or row itself counts as that level.
    depth = std::min(depth, level);

    int first = -1, last = -1;
    bool visible = false;
    if (depth == level && find_group_beside(sheet, is_cols, index, level, &first, &last)) {
        // A collapsed group is opened and an open one is collapsed.
        visible = info->is_collapsed;
    } else if (level > 0) {
        // The bounds are looked for one level below the depth asked for, but never deeper than
        // `index` itself is: on level 3, depth 1 searches on level 2, while depth 3 stays 3.
        if (depth < level)
            ++depth;
        first = colrow_find_outline_bound(sheet, is_cols, index, depth, false);
        last = colrow_find_outline_bound(sheet, is_cols, index, depth, true);
    }
    // Still -1 when `index` is on level 0 and no group has its button there, so there is nothing
    // to switch.
    if (first < 0 || last < 0)
        return Outcome::REFUSED;
    const ColRowVisList list = colrow_get_outline_toggle(sheet, is_cols, visible, first, last);
    const char *descriptor = is_cols ? (visible ? _("Expand columns") : _("Collapse columns"))
                                     : (visible ? _("Expand rows") : _("Collapse rows"));
    return push_hide(wbc, sheet, is_cols, visible ? ColRowVisList() : list, visible ? list : ColRowVisList(),
                     descriptor);
}

Outcome cmd_global_outline_change(WorkbookControl *wbc, bool is_cols, int depth)
{
    Sheet *sheet = wb_control_cur_sheet(wbc);
    ColRowVisList show, hide;
    colrow_get_global_outline(sheet, is_cols, depth, &show, &hide);
    // If the outline already shows this depth, no empty step goes on the undo list.
    if (show.empty() && hide.empty())
        return Outcome::REFUSED;
    return push_hide(wbc, sheet, is_cols, std::move(hide), std::move(show),
                     text_printf(is_cols ? _("Show column outline %d") : _("Show row outline %d"), depth));
}

// ---- Groups

namespace
{
struct CmdGroup : QdlCommand {
    Range range;
    bool is_cols, group;
    ColRowStateList old_states; // a new group may have grown together with its neighbour

    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
    void repeat(WorkbookControl *wbc) const override;
};
} // namespace

Outcome CmdGroup::redo(WorkbookControl *)
{
    // Saved before the levels change. The reverse call in undo can't tell which levels were there
    // before, so these states are put in after it.
    old_states = colrow_get_states(sheet, is_cols, start_of(range, is_cols), end_of(range, is_cols));
    return done_if(sheet_colrow_group_ungroup(sheet, &range, is_cols, group));
}

Outcome CmdGroup::undo(WorkbookControl *)
{
    sheet_colrow_group_ungroup(sheet, &range, is_cols, !group);
    colrow_set_states(sheet, is_cols, start_of(range, is_cols), old_states);
    return Outcome::DONE;
}

// Works on what is selected now, not on `range`.
void CmdGroup::repeat(WorkbookControl *wbc) const
{
    (void)cmd_selection_group(wbc, is_cols, group);
}

// Takes away the column or row that has the group's symbol: a person selects it with the group.
static void leave_out_symbol(const Sheet *sheet, bool is_cols, Range &r)
{
    // A single column or row is kept as it is, since taking one away would leave nothing. Columns
    // 2 to 6 become 2 to 5 with the symbol on the right, and 3 to 6 with it on the left.
    if (is_cols && r.start.col != r.end.col)
        sheet->outline_symbols_right ? --r.end.col : ++r.start.col;
    else if (!is_cols && r.start.row != r.end.row)
        sheet->outline_symbols_below ? --r.end.row : ++r.start.row;
}

Outcome cmd_selection_group(WorkbookControl *wbc, bool is_cols, bool group)
{
    g_return_val_if_fail(wbc != nullptr, Outcome::REFUSED);
    SheetView *sv = wb_control_cur_sheet_view(wbc);
    Sheet *sheet = sv_sheet(sv);
    Range r = *selection_first_range(sv, nullptr, nullptr);
    // Grouping needs a range that can be grouped, and ungrouping one that can't because it is
    // grouped already. Only a mismatch needs a closer look.
    if (sheet_colrow_can_group(sheet, &r, is_cols) != group) {
        if (group) {
            qdl_cmd_context_error_system(QDL_CMD_CONTEXT(wbc), is_cols ? _("Those columns are already grouped")
                                                                       : _("Those rows are already grouped"));
            return Outcome::REFUSED;
        }
        leave_out_symbol(sheet, is_cols, r);
        // Tried again without the symbol's column or row. If the rest could still be grouped, it
        // isn't a group, and there is nothing to ungroup.
        if (sheet_colrow_can_group(sheet, &r, is_cols)) {
            qdl_cmd_context_error_system(QDL_CMD_CONTEXT(wbc),
                                         is_cols ? _("Those columns are not grouped, you can't ungroup them")
                                                 : _("Those rows are not grouped, you can't ungroup them"));
            return Outcome::REFUSED;
        }
    }
    auto cmd = std::make_unique<CmdGroup>();
    cmd->sheet = sheet;
    // This is the range after the symbol was left out, so the command and its text speak of the
    // group alone.
    cmd->range = r;
    cmd->is_cols = is_cols;
    cmd->group = group;
    // Rows count from 0 inside and from 1 in the text: 4 to 6 reads "5:7".
    cmd->descriptor =
        is_cols
            ? text_printf(group ? _("Group columns %s") : _("Ungroup columns %s"), cols_name(r.start.col, r.end.col))
            : text_printf(group ? _("Group rows %d:%d") : _("Ungroup rows %d:%d"), r.start.row + 1, r.end.row + 1);
    return command_push_undo(wbc, std::move(cmd));
}
