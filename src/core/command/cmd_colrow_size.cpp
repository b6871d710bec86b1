/*
 * Sets the sizes of chosen columns or rows, or the default size of a sheet, as commands that can
 * be undone. Wrapped texts make row heights depend on column widths, so a command on columns saves
 * the heights of all rows, changes the widths and then lets the rows follow. undo restores the
 * sizes first and the heights after them. For a command on rows `old_heights` stays empty.
 */
#include "core/command/cmd_colrow_size.h"

#include "base/text.h"
#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/sheet/colrow_sizes.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/autofit.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet.h"
#include "core/workbook/selection.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <iterator>

namespace
{
struct CmdResizeColRow : QdlCommand {
    bool is_cols;
    ColRowIndexList selection;
    ColRowStateGroup saved_sizes;
    ColRowSizes old_heights; // wrapped texts follow the widths of columns
    int new_size;            // pixels; 0 is the default size, less than 0 the size that fits

    // Weighs the lists that the command holds on to. Two of them are filled by redo, so the weight
    // before the first redo is not the final one.
    size_t kept() const override { return kept_weight(selection, saved_sizes, old_heights); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

Outcome CmdResizeColRow::redo(WorkbookControl *)
{
    // Has to be saved before the widths change, while the heights still fit the old ones.
    if (is_cols)
        old_heights = colrow_sizes_save(sheet, false, 0, SHEET_MAX_ROWS - 1);
    saved_sizes = colrow_set_sizes(sheet, is_cols, selection, new_size);
    // Covers one span from the first run to the last, with the columns between them: runs 2 to 3
    // and 7 to 8 give 2 to 8. For columns the selection must not be empty, as its first and last
    // run are read here.
    if (is_cols)
        sheet_rows_follow_widths(sheet, selection.front().first, selection.back().last);
    return Outcome::DONE;
}

Outcome CmdResizeColRow::undo(WorkbookControl *)
{
    colrow_restore_state_group(sheet, is_cols, selection, std::exchange(saved_sizes, {}));
    // Comes after the widths, so that the saved heights have the last word over any that follow
    // the widths.
    colrow_sizes_restore(sheet, old_heights);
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
    // The indexes are what is done, one or several, and the axis. With 40 pixels and several rows
    // they are 2, 0 and 0, which is "Setting height of rows %s to %d pixels".
    const char *text = _(texts[new_size < 0 ? 0 : new_size == 0 ? 1 : 2][is_single][is_cols]);
    cmd->descriptor = text_printf(text, list.c_str(), new_size);
    return command_push_undo(wbc, std::move(cmd));
}

Outcome workbook_cmd_resize_selected_colrow(WorkbookControl *wbc, Sheet *sheet, bool is_cols, int new_size_pixels)
{
    ColRowIndexList selected;
    SheetView *sv = sheet_get_view(sheet, wb_control_view(wbc));
    selection_foreach_range(sv, true, [&](SheetView *, const Range *range) {
        colrow_get_index_list(is_cols ? range->start.col : range->start.row, is_cols ? range->end.col : range->end.row,
                              selected);
        return true;
    });
    ColRowIndexList seen; // what a filter hides isn't meant
    // Cuts each run of rows at the filtered ones: 4 to 9 with 6 hidden gives 4 to 5 and 7 to 9.
    // For columns nothing is added.
    for (const auto &[first, last] : selected)
        std::ranges::copy(is_cols ? ColRowIndexList() : sheet_rows_seen(sheet, first, last), std::back_inserter(seen));
    // `seen` is empty for columns and also when a filter hides all the selected rows. In both
    // cases the selection is taken as it is.
    return cmd_resize_colrow(wbc, sheet, is_cols, seen.empty() ? selected : seen, new_size_pixels);
}

namespace
{
struct CmdColRowStdSize : QdlCommand {
    bool is_cols;
    double new_default, old_default = 0; // points; the old one is 0 while the new one isn't in use
    ColRowSizes old_sizes, old_heights;  // what has been used since keeps the new default for itself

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
    // Only runs while `old_default` is 0. A second redo in a row would overwrite the old default
    // with the new one.
    g_return_val_if_fail(old_default == 0, Outcome::REFUSED);
    old_sizes = colrow_sizes_save(sheet, is_cols, 0, colrow_count(is_cols) - 1);
    old_default = (is_cols ? sheet_col_get_default_size_pts : sheet_row_get_default_size_pts)(sheet);
    // A new default width can reach any column, so the heights of all rows are kept, and below the
    // rows follow the full width of the sheet.
    if (is_cols)
        old_heights = colrow_sizes_save(sheet, false, 0, SHEET_MAX_ROWS - 1);
    set_default_size(new_default);
    if (is_cols)
        sheet_rows_follow_widths(sheet, 0, SHEET_MAX_COLS - 1);
    return Outcome::DONE;
}

Outcome CmdColRowStdSize::undo(WorkbookControl *)
{
    g_return_val_if_fail(old_default != 0, Outcome::REFUSED);
    // Back to 0 in the same step, which lets redo run again.
    set_default_size(std::exchange(old_default, 0));
    // The default is already the old one here; sizes of single columns or rows go on top of it,
    // and the row heights come last.
    colrow_sizes_restore(sheet, old_sizes);
    colrow_sizes_restore(sheet, old_heights);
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
