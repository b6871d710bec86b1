/*
 * Sorts the rows or columns of a range as an undoable command. cmd_sort first narrows the range to
 * what should move, computes the order, and asks when the sort would separate cells from their
 * neighbours or change what formulas read. The command then applies the order in redo and its
 * inverse in undo, with the sizes of rows and columns saved before and restored after.
 */
#include "core/command/cmd_sort.h"

#include "base/text.h"
#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/command/question.h"
#include "core/command/reordering.h"
#include "core/formula/dependent.h"
#include "core/formula/range_text.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/sheet/autofit.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_sizes.h"
#include "core/sheet/copied_reads.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/rearrange.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sheet_object.h"
#include "core/sheet/sort.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <functional>
#include <optional>

namespace
{
struct CmdSort : QdlCommand {
    SortData data;
    SortPermutation perm, inv; // the order, and its inverse
    RangeSizes old_sizes;

    size_t kept() const override { return kept_weight(perm, inv, data.before.cut, old_sizes); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;
};
} // namespace

Outcome CmdSort::redo(WorkbookControl *)
{
    // Must precede the sort, since fitting the moved cells changes sizes.
    old_sizes = range_sizes_save(sheet, data.range);
    sort_position(&data, perm);
    sheet_fit_moved(sheet, data.range);
    return Outcome::DONE;
}

Outcome CmdSort::undo(WorkbookControl *)
{
    // Worked out at the first undo and then kept: {2, 0, 1} gives {1, 2, 0}.
    if (inv.empty())
        inv = sort_permute_invert(perm);
    sort_position(&data, inv);
    range_sizes_restore(sheet, old_sizes);
    return Outcome::DONE;
}

// Whether columns are taken out of a table, whose rows would be torn apart. A column that has only a heading as yet leads on to the
// next. A total of all rows belongs to none of them, nor does a button; the check box of a task does, and whatever else has a value.
static bool tears_rows(const SortData &data)
{
    const auto [start, end] = data.range;
    const auto has_all = [&](const Range &read) {
        return read.start.row <= data.range.start.row && read.end.row >= data.range.end.row;
    };
    // With rows 2 to 9 sorted, =SUM(B2:B9) beside them belongs to no row, but =B2/SUM(B2:B9) does,
    // as it also reads a single cell. A formula that reads no cells belongs to its row, too.
    const auto belongs_to_row = [&](const Cell *cell) {
        return cell_has_expr(cell) ? !cell_reads(cell, has_all) || cell_reads(cell, std::not_fn(has_all))
                                   : !cell_is_empty(cell);
    };
    // Columns beyond the edge of the sheet hold nothing, which also ends the walk in goes_on.
    const auto holds_something = [&](int col, int first_row, int last_row) {
        const Range cells = {{col, first_row}, {col, last_row}};
        const auto has_value_there = [&](const SheetObject *so) {
            const auto [at, last] = sheet_object_cells(so);
            const bool is_photo = so->flags & SO_FLAG_PICTURE && at.row == last.row; // of what its row is about
            return range_contains(&cells, at.col, at.row) &&
                   (is_photo || (so->flags & SO_FLAG_FORM_CONTROL && sheet_object_dependents &&
                                 !sheet_object_dependents(so).empty()));
        };
        return col >= 0 && col < SHEET_MAX_COLS &&
               (sheet_has_cell(data.sheet, cells, belongs_to_row) ||
                std::ranges::any_of(data.sheet->sheet_objects, has_value_there));
    };
    // Walks away from the range past columns with a heading but no values, and stops at the first
    // that has values or lacks a heading. If C has only a heading and D has values, sorting B
    // alone tears rows. A range that starts in the top row has no headings, so only the adjoining
    // column is looked at.
    const auto goes_on = [&](int col, int step) {
        const int heading = start.row - 1;
        while (heading >= 0 && holds_something(col, heading, heading) && !holds_something(col, start.row, end.row))
            col += step;
        return holds_something(col, start.row, end.row);
    };
    return data.top && (goes_on(start.col - 1, -1) || goes_on(end.col + 1, 1));
}

// Empty rows, or columns, at the end stay there.
static void leave_out_empty_end(SortData &data)
{
    // Of ten rows with the last three empty, `last` goes from 9 to 6 and the range ends with the
    // seventh. If nothing after the first line is filled, the range stays whole.
    int last = sort_data_length(&data) - 1;
    const Reordering lines = {data.sheet, data.range, data.top, {}};
    const auto is_empty = [&](int i) {
        const Range moving = lines.line(i);
        return sheet_is_region_empty(data.sheet, &moving);
    };
    while (last > 0 && is_empty(last))
        --last;
    if (last > 0)
        data.range.end = lines.line(last).end;
}

Outcome cmd_sort(WorkbookControl *wbc, SortData data)
{
    g_return_val_if_fail(IS_SHEET(data.sheet), Outcome::REFUSED);
    if (data.top) // among the rows a total would read others than before
        data.range.end.row = last_row_above_totals(data.sheet, data.range, data.range.start.row);
    // The range is final from here on: the checks, the order, the questions and the descriptor all
    // go by it.
    leave_out_empty_end(data);
    if (sort_data_length(&data) < 2) {
        qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc),
                               data.top ? _("There is only one row to sort. Select the others, too.")
                                        : _("There is only one column to sort. Select the others, too."));
        return Outcome::REFUSED;
    }
    const std::string descriptor = text_printf(_("Sorting %s"), range_name(&data.range));
    if (sheet_range_contains_region(data.sheet, &data.range, QDL_CMD_CONTEXT(wbc)))
        return Outcome::REFUSED;
    SortPermutation order = sort_order(&data);
    // An order that is sorted moves nothing, so neither question is asked; the command is pushed
    // all the same.
    const bool is_in_order = std::ranges::is_sorted(order);
    if (!is_in_order && tears_rows(data) &&
        !command_may(wbc, text_printf(_("What stands beside %s stays where it is. Sort these cells alone?"),
                                      range_name(&data.range))))
        return Outcome::REFUSED;
    // The second question, about formulas, is asked only if the first was not answered with a
    // refusal. It gets the inverse of the order, unlike the command, which keeps the order itself.
    if (!is_in_order && !may_reorder(wbc, {data.sheet, data.range, data.top, sort_permute_invert(order)},
                                     _("The formula in %s will read other values afterwards than it does now. "
                                       "Sort all the same?")))
        return Outcome::REFUSED;
    auto cmd = std::make_unique<CmdSort>();
    cmd->sheet = data.sheet;
    // Of columns, hidden cells go along: they stay in their rows.
    cmd->changed_cells = {{data.sheet, {data.range}, GUARD_LOCKED, data.top ? FILTERED_LEFT_OUT : FILTERED_INCLUDED}};
    // Moved only now, because the lines above still read the sheet, the range and the direction
    // from it.
    cmd->data = std::move(data);
    cmd->perm = std::move(order);
    cmd->descriptor = descriptor;
    return command_push_undo(wbc, std::move(cmd));
}
