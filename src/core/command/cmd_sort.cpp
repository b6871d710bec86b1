#include "core/command/cmd_sort.h"

#include "base/text.h"
#include "core/command/command.h"
#include "core/command/kept_weight.h"
#include "core/command/question.h"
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
    old_sizes = range_sizes_save(sheet, data.range);
    sort_position(&data, perm);
    sheet_fit_moved(sheet, data.range);
    return Outcome::DONE;
}

Outcome CmdSort::undo(WorkbookControl *)
{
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
    const auto belongs_to_row = [&](const Cell *cell) {
        return cell_has_expr(cell) ? !cell_reads(cell, has_all) || cell_reads(cell, std::not_fn(has_all))
                                   : !cell_is_empty(cell);
    };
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
    const auto goes_on = [&](int col, int step) {
        const int heading = start.row - 1;
        while (heading >= 0 && holds_something(col, heading, heading) && !holds_something(col, start.row, end.row))
            col += step;
        return holds_something(col, start.row, end.row);
    };
    return data.top && (goes_on(start.col - 1, -1) || goes_on(end.col + 1, 1));
}

// One of the rows, or columns, that change places.
static Range line(const SortData &data, int i)
{
    Range r = data.range;
    int &first = data.top ? r.start.row : r.start.col, &last = data.top ? r.end.row : r.end.col;
    first = last = first + i;
    return r;
}

// Empty rows, or columns, at the end stay there.
static void leave_out_empty_end(SortData &data)
{
    int last = sort_data_length(&data) - 1;
    const auto is_empty = [&](int i) {
        const Range moving = line(data, i);
        return sheet_is_region_empty(data.sheet, &moving);
    };
    while (last > 0 && is_empty(last))
        --last;
    if (last > 0)
        data.range.end = line(data, last).end;
}

// ---- What formulas read afterwards
//
// Sorting asks first where a formula would read other rows than before, unless the same formula stands for every row. Such a one is
// meant to follow their order: a running total, or a second sheet that shows the list. Beside something typed it isn't, nor beside
// what is read from a third sheet row by row.

namespace
{
enum Reading { THE_SAME, BY_ORDER, OTHERS }; // by order: of the list alone, and counted from the formula's own place

struct Sorting {
    const SortData &data;
    const SortPermutation to;                 // where each row, or column, goes
    std::vector<const Cell *> following = {}; // formulas that follow the order: one of those that are alike

    std::optional<Range> place_afterwards(const Range &cells) const; // none when they part
    Reading reading_afterwards(const Cell *cell) const;
    bool stands_for_each(const Cell *cell) const;
    const Cell *find_upset();
};
} // namespace

std::optional<Range> Sorting::place_afterwards(const Range &cells) const
{
    if (!range_overlap(&cells, &data.range))
        return cells;
    const auto &[col, row] = data.range.start;
    const int first = data.top ? cells.start.row - row : cells.start.col - col;
    const int last = data.top ? cells.end.row - row : cells.end.col - col;
    const int end = int(to.size()) - 1;
    if (first <= 0 && last >= end)
        return cells;
    if (first == last && range_contained(&cells, &data.range)) {
        Range moved = cells;
        range_translate(&moved, data.top ? 0 : to[first] - first, data.top ? to[first] - first : 0);
        return moved;
    }
    for (int i = std::max(first, 0); i <= std::min(last, end); ++i)
        if (to[i] < first || to[i] > last)
            return {};
    return cells;
}

Reading Sorting::reading_afterwards(const Cell *cell) const
{
    Sheet *own = cell->base.sheet;
    const EvalPos now = {cell->pos, own, nullptr};
    const EvalPos then = {own == data.sheet ? place_afterwards({cell->pos, cell->pos})->start : cell->pos, own,
                          nullptr};
    Reading reading = THE_SAME;
    for (const OwnedValue &value : cell_get_references(cell)) {
        const RangeRef *ref = value_get_rangeref(value.get());
        if (own == data.sheet && is_read_elsewhere(*ref, own))
            continue;
        Sheet *sheet, *last_sheet;
        Range read, read_then;
        rangeref_normalize(ref, &now, &sheet, &last_sheet, &read);
        rangeref_normalize(ref, &then, &sheet, &last_sheet, &read_then);
        const auto [first, last] = std::minmax(sheet->index_in_wb, last_sheet->index_in_wb);
        const int here = data.sheet->index_in_wb;
        const bool is_here = sheet->workbook == data.sheet->workbook && first <= here && here <= last;
        if (read_then == (is_here ? place_afterwards(read) : read))
            continue;
        const bool is_relative =
            data.top ? ref->a.row_relative || ref->b.row_relative : ref->a.col_relative || ref->b.col_relative;
        const auto &[start, end] = data.range;
        const bool is_within = data.top ? read.start.col >= start.col && read.end.col <= end.col
                                        : read.start.row >= start.row && read.end.row <= end.row;
        const bool is_of_list = range_overlap(&read, &data.range) || range_overlap(&read_then, &data.range);
        reading = std::max(reading, is_here && is_relative && is_within && is_of_list ? BY_ORDER : OTHERS);
    }
    return reading;
}

static bool are_alike(const SortData &data, const Cell *a, const Cell *b)
{
    return a->base.sheet == b->base.sheet && (data.top ? a->pos.col == b->pos.col : a->pos.row == b->pos.row) &&
           cell_has_expr(b) && qdl_expr_equal(a->base.expression, b->base.expression);
}

bool Sorting::stands_for_each(const Cell *cell) const
{
    const Sheet *sheet = cell->base.sheet;
    const auto is_in_list = [&](const Cell *other) {
        return sheet == data.sheet && range_contains(&data.range, other->pos.col, other->pos.row);
    };
    const auto reads_third_list = [&](const OwnedValue &reference) {
        const CellRef &ref = value_get_rangeref(reference.get())->a;
        return ref.sheet && ref.sheet != sheet && ref.sheet != data.sheet &&
               (data.top ? ref.row_relative : ref.col_relative);
    };
    const auto is_something_else = [&](const Cell *other) {
        return cell_has_expr(other) ? std::ranges::any_of(cell_get_references(other), reads_third_list)
                                    : !cell_is_empty(other) && !is_in_list(other);
    };
    const auto across = [&](const Cell *at, bool rows) { // the whole row, or column, of a cell
        return rows ? Range{{0, at->pos.row}, {SHEET_MAX_COLS - 1, at->pos.row}}
                    : Range{{at->pos.col, 0}, {at->pos.col, SHEET_MAX_ROWS - 1}};
    };
    int lacking = 0; // of those that hold something
    for (int i = 0; i < int(to.size()); ++i) {
        const Range moving = line(data, i);
        lacking += !sheet_is_region_empty(data.sheet, &moving);
    }
    const bool goes_along = is_in_list(cell);
    sheet_each_record(sheet, across(cell, !data.top), [&](const Cell *other) {
        lacking -= is_in_list(other) == goes_along && are_alike(data, cell, other) &&
                   (goes_along || !sheet_has_cell(sheet, across(other, data.top), is_something_else));
    });
    return lacking <= 0;
}

const Cell *Sorting::find_upset()
{
    const Cell *upset = nullptr;
    const auto look = [&](const Cell *cell) {
        if (upset || !cell_has_expr(cell) ||
            std::ranges::any_of(following, [&](const Cell *other) { return are_alike(data, other, cell); }))
            return;
        const Reading reading = reading_afterwards(cell);
        if (reading == OTHERS || (reading == BY_ORDER && !stands_for_each(cell)))
            upset = cell;
        else if (reading == BY_ORDER)
            following.push_back(cell);
    };
    sheet_each_record(data.sheet, data.range, look);
    range_each_reader(data.sheet, data.range, look);
    return upset;
}

Outcome cmd_sort(WorkbookControl *wbc, SortData data)
{
    g_return_val_if_fail(IS_SHEET(data.sheet), Outcome::REFUSED);
    if (data.top) // among the rows a total would read others than before
        data.range.end.row = last_row_above_totals(data.sheet, data.range, data.range.start.row);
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
    const bool is_in_order = std::ranges::is_sorted(order);
    if (!is_in_order && tears_rows(data) &&
        !command_may(wbc, text_printf(_("What stands beside %s stays where it is. Sort these cells alone?"),
                                      range_name(&data.range))))
        return Outcome::REFUSED;
    const Cell *reader = is_in_order ? nullptr : Sorting{data, sort_permute_invert(order)}.find_upset();
    if (reader) {
        const Sheet *sheet = reader->base.sheet;
        const std::string workbook =
            sheet->workbook == data.sheet->workbook ? "" : text_printf("[%s]", workbook_get_basename(sheet->workbook));
        const std::string place = workbook + (sheet == data.sheet ? "" : sheet->name_quoted + "!") + cell_name(reader);
        if (!command_may(wbc, text_printf(_("The formula in %s will read other values afterwards than it does now. "
                                            "Sort all the same?"),
                                          place.c_str())))
            return Outcome::REFUSED;
    }
    auto cmd = std::make_unique<CmdSort>();
    cmd->sheet = data.sheet;
    // Of columns, hidden cells go along: they stay in their rows.
    cmd->changed_cells = {{data.sheet, {data.range}, GUARD_LOCKED, data.top ? FILTERED_LEFT_OUT : FILTERED_INCLUDED}};
    cmd->data = std::move(data);
    cmd->perm = std::move(order);
    cmd->descriptor = descriptor;
    return command_push_undo(wbc, std::move(cmd));
}
