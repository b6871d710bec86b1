#include "core/command/cmd_colrow.h"

#include "core/base/text.h"
#include "core/command/object_changes.h"
#include "core/command/tool_places.h"
#include "core/formula/recalc.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/filter.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_edit.h"
#include "core/sheet/sheet_update.h"
#include "core/value/cell_name.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/selection.h"

#include <glib/gi18n-lib.h>

static int colrow_count(bool is_cols)
{
    return is_cols ? SHEET_MAX_COLS : SHEET_MAX_ROWS;
}

static Range whole_colrows(bool is_cols, int first, int last)
{
    return is_cols ? Range{{first, 0}, {last, SHEET_MAX_ROWS - 1}} : Range{{0, first}, {SHEET_MAX_COLS - 1, last}};
}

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
        return false;
    });
    return marks;
}

static void restore_marks(Sheet *sheet, bool is_cols, const CollapseMarks &marks)
{
    for (const int index : save_marks(sheet, is_cols))
        sheet_colrow_fetch(sheet, index, is_cols)->is_collapsed = false;
    for (const int index : marks)
        sheet_colrow_fetch(sheet, index, is_cols)->is_collapsed = true;
}

// What each view of a sheet keeps in sight. Where frozen columns or rows were deleted, inserting as many gives other ones.
namespace
{
struct FrozenPanes {
    const SheetView *view; // may be gone
    CellPos frozen, unfrozen;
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
    for (SheetView *sv : sheet->sheet_views) {
        const auto saved = std::ranges::find(panes, sv, &FrozenPanes::view);
        if (saved != panes.end() && saved->unfrozen != sv->unfrozen_top_left && saved->unfrozen.col >= 0)
            sv_freeze_panes(sv, &saved->frozen, &saved->unfrozen);
    }
}

// ---- Inserting and deleting

namespace
{
struct CmdInsDelColRowFields {
    bool is_insert, is_cols;
    int index, count;
    // The application clipboard as it was, when it held a part of this sheet: it follows the cells, unless something
    // else has been copied since.
    bool is_cut = false;
    std::optional<Range> cutcopied, moved; // before and after; no `moved`: it had to be emptied
    SheetView *cut_copy_view = nullptr;    // becomes null when the view ends
    // What goes: the deleted columns or rows, or those that insertion pushes off the end of the sheet.
    ColRowStateList saved_states;
    CollapseMarks marks;
    FrozenPanesList panes, panes_after;
    OwnedRegion contents;
    ObjectChanges objects;
    std::vector<QdlFilterLoss> filters;
    ToolChanges tools;
    OwnedRelocationUndo reloc_storage;

    ~CmdInsDelColRowFields() { sv_weak_unref(&cut_copy_view); }

    Range lost_block() const
    {
        const int first = is_insert ? colrow_count(is_cols) - count : index;
        return whole_colrows(is_cols, first, first + count - 1);
    }
};
} // namespace

static bool cmd_ins_del_colrow_undo(QdlCommand *, WorkbookControl *);
static bool cmd_ins_del_colrow_redo(QdlCommand *, WorkbookControl *);
static void cmd_ins_del_colrow_repeat(const QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdInsDelColRow, cmd_ins_del_colrow_undo, cmd_ins_del_colrow_redo, cmd_ins_del_colrow_repeat)

static bool insert_or_delete(CmdInsDelColRow *me, bool insert, const ColRowStateList &states,
                             OwnedRelocationUndo *reloc_storage, WorkbookControl *wbc)
{
    const auto change = insert ? (me->is_cols ? sheet_insert_cols : sheet_insert_rows)
                               : (me->is_cols ? sheet_delete_cols : sheet_delete_rows);
    return change(me->sheet, me->index, me->count, states, reloc_storage, QDL_CMD_CONTEXT(wbc));
}

// New columns or rows take the size of the nearest visible one before them, and the outline level of the one beside.
static ColRowStateList states_of_neighbour(const CmdInsDelColRow *me)
{
    ColRowStateList states;
    if (me->index == 0)
        return states;
    const int visible = colrow_find_adjacent_visible(me->sheet, me->is_cols, me->index - 1, false);
    const ColRowInfo *usual = sheet_colrow_get_default(me->sheet, me->is_cols);
    const ColRowInfo *neighbour = visible < 0 ? usual : sheet_colrow_get_info(me->sheet, visible, me->is_cols);
    const int level = int(sheet_colrow_get_info(me->sheet, me->index - 1, me->is_cols)->outline_level);
    if (level != 0 || neighbour != usual)
        colrow_make_state(states, me->count, neighbour->size_pts, neighbour->hard_size, level);
    return states;
}

static bool clipboard_holds(const CmdInsDelColRow *me, const std::optional<Range> &range)
{
    if (!range)
        return qdl_app_clipboard_is_empty();
    const Range *area = qdl_app_clipboard_area_get();
    return area && *area == *range && qdl_app_clipboard_sheet_view_get() == me->cut_copy_view;
}

// Where the area of the clipboard is after its cells have moved; none when they are gone, even in part.
static std::optional<Range> moved_area(const CmdInsDelColRow *me)
{
    const int start = start_of(*me->cutcopied, me->is_cols), end = end_of(*me->cutcopied, me->is_cols);
    int offset = 0;
    bool is_lost = false;
    if (me->is_insert) {
        offset = start >= me->index ? me->count : 0;
        is_lost = end + offset >= colrow_count(me->is_cols);
    } else {
        offset = start >= me->index + me->count ? -me->count : 0;
        is_lost = start < me->index + me->count && end >= me->index;
    }
    if (is_lost)
        return std::nullopt;
    Range moved = *me->cutcopied;
    range_translate(&moved, me->is_cols ? offset : 0, me->is_cols ? 0 : offset);
    return moved;
}

static void change_clipboard(CmdInsDelColRow *me, WorkbookControl *wbc, const std::optional<Range> &from,
                             const std::optional<Range> &to)
{
    if (!me->cutcopied || !me->cut_copy_view || !clipboard_holds(me, from))
        return;
    if (to)
        qdl_app_clipboard_cut_copy(wbc, me->is_cut, me->cut_copy_view, &*to, true);
    else
        qdl_app_clipboard_clear(true);
}

static bool cmd_ins_del_colrow_redo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdInsDelColRow *>(cmd);
    const Range block = me->lost_block();
    me->saved_states =
        colrow_get_states(me->sheet, me->is_cols, start_of(block, me->is_cols), end_of(block, me->is_cols));
    me->marks = save_marks(me->sheet, me->is_cols);
    me->panes = save_panes(me->sheet);
    me->contents.reset(cellregion_save(me->sheet, &block));
    me->objects.before = object_places(me->sheet);
    me->filters = sheet_filters_save(me->sheet, me->is_cols, me->is_insert, me->index, me->count);
    me->tools.before = tool_places(me->sheet);
    if (insert_or_delete(me, me->is_insert, me->is_insert ? states_of_neighbour(me) : ColRowStateList(),
                         &me->reloc_storage, wbc))
        return true;
    me->panes_after = save_panes(me->sheet);
    me->objects.after = object_places(me->sheet);
    me->tools.after = tool_places(me->sheet);
    if (me->cutcopied)
        me->moved = moved_area(me);
    change_clipboard(me, wbc, me->cutcopied, me->moved);
    return false;
}

static bool cmd_ins_del_colrow_undo(QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<CmdInsDelColRow *>(cmd);
    OwnedRelocationUndo of_the_reverse; // what was kept says more
    const ToolPlaces tools = tool_places(me->sheet);
    const bool same_panes = save_panes(me->sheet) == me->panes_after;
    relocation_undo_begin(me->reloc_storage.get());
    if (insert_or_delete(me, !me->is_insert, {}, &of_the_reverse, wbc))
        g_return_val_if_reached(true); // it fitted before
    restore_states(me->sheet, me->is_cols, start_of(me->lost_block(), me->is_cols), me->saved_states);
    cellregion_restore(me->contents.get(), PASTE_CONTENT | PASTE_FORMATS, QDL_CMD_CONTEXT(wbc));
    me->contents.reset();
    of_the_reverse.reset();
    object_places_change(me->sheet, me->objects.after, me->objects.before);
    dependents_unrelocate(std::move(me->reloc_storage)); // also of the objects that are back
    sheet_filters_restore(me->sheet, me->filters);
    tool_places_restore(me->sheet, me->tools, tools);
    restore_marks(me->sheet, me->is_cols, me->marks);
    if (same_panes)
        restore_panes(me->sheet, me->panes);
    change_clipboard(me, wbc, me->moved, me->cutcopied);
    return false;
}

static bool cmd_ins_del_colrow(WorkbookControl *wbc, Sheet *sheet, bool is_cols, bool is_insert,
                               const std::string &descriptor, int index, int count)
{
    g_return_val_if_fail(IS_SHEET(sheet), true);
    auto *me = CmdInsDelColRow_new();
    me->sheet = sheet;
    me->is_cols = is_cols;
    me->is_insert = is_insert;
    me->index = index;
    me->count = count;
    me->descriptor = descriptor;
    if (!is_insert) {
        me->title = is_cols ? _("Delete Columns") : _("Delete Rows");
        me->changed_cells = {{sheet, {me->lost_block()}}};
    }
    const Range *area = qdl_app_clipboard_area_get();
    if (!qdl_app_clipboard_is_empty() && area && qdl_app_clipboard_sheet_get() == sheet) {
        me->cutcopied = *area;
        me->is_cut = qdl_app_clipboard_is_cut();
        sv_weak_ref(qdl_app_clipboard_sheet_view_get(), &me->cut_copy_view);
    }
    return command_push_undo(wbc, me);
}

bool cmd_insert_cols(WorkbookControl *wbc, Sheet *sheet, int start_col, int count)
{
    const char *text = count > 1 ? _("Inserting %d columns before %s") : _("Inserting %d column before %s");
    return cmd_ins_del_colrow(wbc, sheet, true, true, text_printf(text, count, col_name(start_col)), start_col, count);
}

bool cmd_insert_rows(WorkbookControl *wbc, Sheet *sheet, int start_row, int count)
{
    const char *text = count > 1 ? _("Inserting %d rows before %s") : _("Inserting %d row before %s");
    return cmd_ins_del_colrow(wbc, sheet, false, true, text_printf(text, count, row_name(start_row)), start_row, count);
}

bool cmd_delete_cols(WorkbookControl *wbc, Sheet *sheet, int start_col, int count)
{
    const char *text = count > 1 ? _("Deleting columns %s") : _("Deleting column %s");
    return cmd_ins_del_colrow(wbc, sheet, true, false, text_printf(text, cols_name(start_col, start_col + count - 1)),
                              start_col, count);
}

bool cmd_delete_rows(WorkbookControl *wbc, Sheet *sheet, int start_row, int count)
{
    const char *text = count > 1 ? _("Deleting rows %s") : _("Deleting row %s");
    return cmd_ins_del_colrow(wbc, sheet, false, false, text_printf(text, rows_name(start_row, start_row + count - 1)),
                              start_row, count);
}

static void cmd_ins_del_colrow_repeat(const QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<const CmdInsDelColRow *>(cmd);
    SheetView *sv = wb_control_cur_sheet_view(wbc);
    const Range *range = selection_first_range(sv, QDL_CMD_CONTEXT(wbc), _("Ins/Del Column/Row"));
    if (!range)
        return;
    const auto again = me->is_insert ? (me->is_cols ? cmd_insert_cols : cmd_insert_rows)
                                     : (me->is_cols ? cmd_delete_cols : cmd_delete_rows);
    again(wbc, sv_sheet(sv), start_of(*range, me->is_cols), me->is_cols ? range_width(range) : range_height(range));
}

// ---- Sizes

namespace
{
struct CmdResizeColRowFields {
    bool is_cols;
    ColRowIndexList selection;
    ColRowStateGroup saved_sizes;
    int new_size; // pixels; 0 is the default size, less than 0 the size that fits
};
} // namespace

static bool cmd_resize_colrow_undo(QdlCommand *, WorkbookControl *);
static bool cmd_resize_colrow_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdResizeColRow, cmd_resize_colrow_undo, cmd_resize_colrow_redo, nullptr)

static bool cmd_resize_colrow_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdResizeColRow *>(cmd);
    me->saved_sizes = colrow_set_sizes(me->sheet, me->is_cols, me->selection, me->new_size);
    if (me->size == 1)
        me->size += int(me->saved_sizes.size() + me->selection.size());
    return false;
}

static bool cmd_resize_colrow_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdResizeColRow *>(cmd);
    colrow_restore_state_group(me->sheet, me->is_cols, me->selection, std::exchange(me->saved_sizes, {}));
    return false;
}

bool cmd_resize_colrow(WorkbookControl *wbc, Sheet *sheet, bool is_cols, const ColRowIndexList &selection, int new_size)
{
    g_return_val_if_fail(IS_SHEET(sheet), true);
    auto *me = CmdResizeColRow_new();
    me->sheet = sheet;
    me->is_cols = is_cols;
    me->selection = selection;
    me->new_size = new_size;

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
    const char *text = _(texts[new_size < 0 ? 0 : new_size == 0 ? 1 : 2][is_single][is_cols]);
    me->descriptor = text_printf(text, list.c_str(), new_size);
    return command_push_undo(wbc, me);
}

bool workbook_cmd_resize_selected_colrow(WorkbookControl *wbc, Sheet *sheet, bool is_cols, int new_size_pixels)
{
    ColRowIndexList selected;
    SheetView *sv = sheet_get_view(sheet, wb_control_view(wbc));
    selection_foreach_range(sv, true, [&](SheetView *, const Range *range) {
        colrow_get_index_list(is_cols ? range->start.col : range->start.row, is_cols ? range->end.col : range->end.row,
                              selected);
        return true;
    });
    return cmd_resize_colrow(wbc, sheet, is_cols, selected, new_size_pixels);
}

namespace
{
struct CmdColRowStdSizeFields {
    bool is_cols;
    double new_default, old_default = 0; // points; the old one is 0 while the new one isn't in use
    ColRowSizes old_sizes;               // what has been used since keeps the new default for itself
};
} // namespace

static bool cmd_colrow_std_size_undo(QdlCommand *, WorkbookControl *);
static bool cmd_colrow_std_size_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdColRowStdSize, cmd_colrow_std_size_undo, cmd_colrow_std_size_redo, nullptr)

static void set_default_size(const CmdColRowStdSize *me, double size)
{
    (me->is_cols ? sheet_col_set_default_size_pts : sheet_row_set_default_size_pts)(me->sheet, size);
}

static bool cmd_colrow_std_size_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdColRowStdSize *>(cmd);
    g_return_val_if_fail(me->old_default == 0, true);
    me->old_sizes = colrow_sizes_save(me->sheet, me->is_cols, 0, colrow_count(me->is_cols) - 1);
    me->old_default = (me->is_cols ? sheet_col_get_default_size_pts : sheet_row_get_default_size_pts)(me->sheet);
    set_default_size(me, me->new_default);
    return false;
}

static bool cmd_colrow_std_size_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdColRowStdSize *>(cmd);
    g_return_val_if_fail(me->old_default != 0, true);
    set_default_size(me, std::exchange(me->old_default, 0));
    colrow_sizes_restore(me->sheet, me->old_sizes);
    return false;
}

bool cmd_colrow_std_size(WorkbookControl *wbc, Sheet *sheet, bool is_cols, double new_default)
{
    g_return_val_if_fail(IS_SHEET(sheet), true);
    auto *me = CmdColRowStdSize_new();
    me->sheet = sheet;
    me->is_cols = is_cols;
    me->new_default = new_default;
    me->descriptor = text_printf(is_cols ? _("Setting default width of columns to %.2fpts")
                                         : _("Setting default height of rows to %.2fpts"),
                                 new_default);
    return command_push_undo(wbc, me);
}

// ---- Showing and hiding

namespace
{
struct CmdColRowHideFields {
    bool is_cols;
    ColRowVisList hide, show;
    CollapseMarks marks;
};
} // namespace

static bool cmd_colrow_hide_undo(QdlCommand *, WorkbookControl *);
static bool cmd_colrow_hide_redo(QdlCommand *, WorkbookControl *);
static void cmd_colrow_hide_repeat(const QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdColRowHide, cmd_colrow_hide_undo, cmd_colrow_hide_redo, cmd_colrow_hide_repeat)

static bool cmd_colrow_hide_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdColRowHide *>(cmd);
    me->marks = save_marks(me->sheet, me->is_cols);
    colrow_set_visibility_list(me->sheet, me->is_cols, false, me->hide);
    colrow_set_visibility_list(me->sheet, me->is_cols, true, me->show);
    return false;
}

static bool cmd_colrow_hide_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdColRowHide *>(cmd);
    colrow_set_visibility_list(me->sheet, me->is_cols, true, me->hide);
    colrow_set_visibility_list(me->sheet, me->is_cols, false, me->show);
    restore_marks(me->sheet, me->is_cols, me->marks);
    return false;
}

static void cmd_colrow_hide_repeat(const QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<const CmdColRowHide *>(cmd);
    cmd_selection_colrow_hide(wbc, me->is_cols, !me->show.empty());
}

static bool push_hide(WorkbookControl *wbc, Sheet *sheet, bool is_cols, ColRowVisList hide, ColRowVisList show,
                      const std::string &descriptor)
{
    auto *me = CmdColRowHide_new();
    me->sheet = sheet;
    me->is_cols = is_cols;
    me->hide = std::move(hide);
    me->show = std::move(show);
    me->size = 1 + int(me->hide.size() + me->show.size());
    me->descriptor = descriptor;
    return command_push_undo(wbc, me);
}

bool cmd_selection_colrow_hide(WorkbookControl *wbc, bool is_cols, bool visible)
{
    SheetView *sv = wb_control_cur_sheet_view(wbc);
    const ColRowVisList list = colrow_get_visiblity_toggle(sv, is_cols, visible);
    const char *descriptor =
        is_cols ? (visible ? _("Unhide columns") : _("Hide columns")) : (visible ? _("Unhide rows") : _("Hide rows"));
    return push_hide(wbc, sv_sheet(sv), is_cols, visible ? ColRowVisList() : list, visible ? list : ColRowVisList(),
                     descriptor);
}

// ---- Filtering rows

namespace
{
struct CmdFilterRowsFields {
    int first, last;
    ColRowIndexList shown;
    ColRowStateList before;
    CollapseMarks marks;
    std::vector<int> new_in_filter; // the others belong to an auto-filter, too
    bool had_filtered_rows;
};
} // namespace

static bool cmd_filter_rows_undo(QdlCommand *, WorkbookControl *);
static bool cmd_filter_rows_redo(QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdFilterRows, cmd_filter_rows_undo, cmd_filter_rows_redo, nullptr)

static void filtered_rows_changed(const CmdFilterRows *me)
{
    sheet_filtered_rows_changed(me->sheet, me->first, me->last);
    sheet_redraw_all(me->sheet, true);
}

static bool cmd_filter_rows_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdFilterRows *>(cmd);
    me->before = colrow_get_states(me->sheet, false, me->first, me->last);
    me->marks = save_marks(me->sheet, false);
    me->new_in_filter.clear();
    for (int row = me->first; row <= me->last; ++row)
        if (ColRowInfo *info = sheet_row_fetch(me->sheet, row); !info->in_filter) {
            info->in_filter = true;
            me->new_in_filter.push_back(row);
        }
    colrow_set_visibility(me->sheet, false, false, me->first, me->last);
    for (const ColRowIndex &rows : me->shown)
        colrow_set_visibility(me->sheet, false, true, rows.first, rows.last);
    me->had_filtered_rows = std::exchange(me->sheet->has_filtered_rows, true);
    filtered_rows_changed(me);
    return false;
}

static bool cmd_filter_rows_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdFilterRows *>(cmd);
    for (const int row : me->new_in_filter)
        sheet_row_fetch(me->sheet, row)->in_filter = false;
    colrow_set_visibility(me->sheet, false, true, me->first, me->last);
    restore_states(me->sheet, false, me->first, me->before);
    restore_marks(me->sheet, false, me->marks);
    me->sheet->has_filtered_rows = me->had_filtered_rows;
    filtered_rows_changed(me);
    return false;
}

bool cmd_filter_rows(WorkbookControl *wbc, Sheet *sheet, int first, int last, const std::vector<int> &shown)
{
    auto *me = CmdFilterRows_new();
    me->sheet = sheet;
    me->first = first;
    me->last = last;
    for (const int row : shown)
        if (!me->shown.empty() && me->shown.back().last == row - 1)
            me->shown.back().last = row;
        else
            me->shown.push_back({row, row});
    me->size = 1 + int(me->shown.size());
    me->descriptor = _("Filter rows");
    return command_push_undo(wbc, me);
}

// ---- Outlines

// The group whose button sits at `index`: it ends beside it, on the side where the sheet has its outline symbols.
static bool find_group_beside(const Sheet *sheet, bool is_cols, int index, int level, int *first, int *last)
{
    const bool before = is_cols ? sheet->outline_symbols_right : sheet->outline_symbols_below;
    const int neighbour = before ? index - 1 : index + 1;
    if (neighbour < 0 || neighbour >= colrow_count(is_cols))
        return false;
    const ColRowInfo *info = sheet_colrow_get(sheet, neighbour, is_cols);
    if (!info || int(info->outline_level) <= level)
        return false;
    const int bound = colrow_find_outline_bound(sheet, is_cols, neighbour, level + 1, !before);
    *first = before ? bound : neighbour;
    *last = before ? neighbour : bound;
    return true;
}

bool cmd_selection_outline_change(WorkbookControl *wbc, bool is_cols, int index, int depth)
{
    Sheet *sheet = wb_control_cur_sheet(wbc);
    const ColRowInfo *info = sheet_colrow_get_info(sheet, index, is_cols);
    const int level = int(info->outline_level);
    depth = std::min(depth, level);

    int first = -1, last = -1;
    bool visible = false;
    if (depth == level && find_group_beside(sheet, is_cols, index, level, &first, &last)) {
        visible = info->is_collapsed;
    } else if (level > 0) {
        if (depth < level)
            ++depth;
        first = colrow_find_outline_bound(sheet, is_cols, index, depth, false);
        last = colrow_find_outline_bound(sheet, is_cols, index, depth, true);
    }
    if (first < 0 || last < 0)
        return true;
    const ColRowVisList list = colrow_get_outline_toggle(sheet, is_cols, visible, first, last);
    const char *descriptor = is_cols ? (visible ? _("Expand columns") : _("Collapse columns"))
                                     : (visible ? _("Expand rows") : _("Collapse rows"));
    return push_hide(wbc, sheet, is_cols, visible ? ColRowVisList() : list, visible ? list : ColRowVisList(),
                     descriptor);
}

bool cmd_global_outline_change(WorkbookControl *wbc, bool is_cols, int depth)
{
    Sheet *sheet = wb_control_cur_sheet(wbc);
    ColRowVisList show, hide;
    colrow_get_global_outline(sheet, is_cols, depth, &show, &hide);
    if (show.empty() && hide.empty())
        return true;
    return push_hide(wbc, sheet, is_cols, std::move(hide), std::move(show),
                     text_printf(is_cols ? _("Show column outline %d") : _("Show row outline %d"), depth));
}

// ---- Groups

namespace
{
struct CmdGroupFields {
    Range range;
    bool is_cols, group;
    ColRowStateList old_states; // a new group may have grown together with its neighbour
};
} // namespace

static bool cmd_group_undo(QdlCommand *, WorkbookControl *);
static bool cmd_group_redo(QdlCommand *, WorkbookControl *);
static void cmd_group_repeat(const QdlCommand *, WorkbookControl *);
COMMAND_CLASS(CmdGroup, cmd_group_undo, cmd_group_redo, cmd_group_repeat)

static bool cmd_group_redo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdGroup *>(cmd);
    me->old_states =
        colrow_get_states(me->sheet, me->is_cols, start_of(me->range, me->is_cols), end_of(me->range, me->is_cols));
    return !sheet_colrow_group_ungroup(me->sheet, &me->range, me->is_cols, me->group);
}

static bool cmd_group_undo(QdlCommand *cmd, WorkbookControl *)
{
    auto *me = static_cast<CmdGroup *>(cmd);
    sheet_colrow_group_ungroup(me->sheet, &me->range, me->is_cols, !me->group);
    colrow_set_states(me->sheet, me->is_cols, start_of(me->range, me->is_cols), me->old_states);
    return false;
}

static void cmd_group_repeat(const QdlCommand *cmd, WorkbookControl *wbc)
{
    auto *me = static_cast<const CmdGroup *>(cmd);
    cmd_selection_group(wbc, me->is_cols, me->group);
}

// Takes away the column or row that has the group's symbol: a person selects it with the group.
static void leave_out_symbol(const Sheet *sheet, bool is_cols, Range &r)
{
    if (is_cols && r.start.col != r.end.col)
        sheet->outline_symbols_right ? --r.end.col : ++r.start.col;
    else if (!is_cols && r.start.row != r.end.row)
        sheet->outline_symbols_below ? --r.end.row : ++r.start.row;
}

bool cmd_selection_group(WorkbookControl *wbc, bool is_cols, bool group)
{
    g_return_val_if_fail(wbc != nullptr, true);
    SheetView *sv = wb_control_cur_sheet_view(wbc);
    Sheet *sheet = sv_sheet(sv);
    Range r = *selection_first_range(sv, nullptr, nullptr);
    if (sheet_colrow_can_group(sheet, &r, is_cols) != group) {
        if (group) {
            qdl_cmd_context_error_system(QDL_CMD_CONTEXT(wbc), is_cols ? _("Those columns are already grouped")
                                                                       : _("Those rows are already grouped"));
            return true;
        }
        leave_out_symbol(sheet, is_cols, r);
        if (sheet_colrow_can_group(sheet, &r, is_cols)) {
            qdl_cmd_context_error_system(QDL_CMD_CONTEXT(wbc),
                                         is_cols ? _("Those columns are not grouped, you can't ungroup them")
                                                 : _("Those rows are not grouped, you can't ungroup them"));
            return true;
        }
    }
    auto *me = CmdGroup_new();
    me->sheet = sheet;
    me->range = r;
    me->is_cols = is_cols;
    me->group = group;
    me->descriptor =
        is_cols
            ? text_printf(group ? _("Group columns %s") : _("Ungroup columns %s"), cols_name(r.start.col, r.end.col))
            : text_printf(group ? _("Group rows %d:%d") : _("Ungroup rows %d:%d"), r.start.row + 1, r.end.row + 1);
    return command_push_undo(wbc, me);
}
