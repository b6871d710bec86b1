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
#include "core/sheet/range_guard.h"
#include "core/sheet/sheet.h"
#include "core/sheet/sort.h"

#include <glib/gi18n-lib.h>

namespace
{
struct CmdSort : QdlCommand {
    SortData data;
    SortPermutation perm, inv; // what the first run did, and its inverse
    RangeSizes old_sizes;

    size_t kept() const override { return kept_weight(perm, inv, data.cut, old_sizes); }
    Outcome redo(WorkbookControl *wbc) override;
    Outcome undo(WorkbookControl *wbc) override;

    void sort();
};
} // namespace

void CmdSort::sort()
{
    if (!perm.empty()) {
        sort_position(&data, perm);
        return;
    }
    perm = sort_contents(&data);
}

Outcome CmdSort::redo(WorkbookControl *)
{
    old_sizes = range_sizes_save(sheet, data.range);
    sort();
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
// next.
static bool tears_rows(const SortData &data)
{
    const auto [start, end] = data.range;
    const auto holds_something = [&](int col, int first_row, int last_row) {
        const Range cells = {{col, first_row}, {col, last_row}};
        return col >= 0 && col < SHEET_MAX_COLS && !sheet_is_region_empty(data.sheet, &cells);
    };
    const auto goes_on = [&](int col, int step) {
        const int heading = start.row - 1;
        while (heading >= 0 && holds_something(col, heading, heading) && !holds_something(col, start.row, end.row))
            col += step;
        return holds_something(col, start.row, end.row);
    };
    return data.top && (goes_on(start.col - 1, -1) || goes_on(end.col + 1, 1));
}

// One of the rows, or columns, that change places; `across`: one cell of each of them.
static Range strip(const SortData &data, bool across, int i)
{
    Range r = data.range;
    int &first = data.top != across ? r.start.row : r.start.col, &last = data.top != across ? r.end.row : r.end.col;
    first = last = first + i;
    return r;
}

// Empty rows, or columns, at the end stay there.
static void leave_out_empty_end(SortData &data)
{
    int last = sort_data_length(&data) - 1;
    const auto is_empty = [&](int i) {
        const Range moving = strip(data, false, i);
        return sheet_is_region_empty(data.sheet, &moving);
    };
    while (last > 0 && is_empty(last))
        --last;
    if (last > 0)
        data.range.end = strip(data, false, last).end;
}

// Whether a range has all of the rows, or columns, that change places.
static bool has_all(const SortData &data, const Range &range)
{
    const Range &list = data.range;
    return data.top ? range.start.row <= list.start.row && range.end.row >= list.end.row
                    : range.start.col <= list.start.col && range.end.col >= list.end.col;
}

namespace
{
// What a formula reads once its row, or column, has gone elsewhere.
enum Reading { AS_NOW, OTHERS_OF_THE_LIST, OTHERS };
} // namespace

static Reading reading_elsewhere(const SortData &data, const Cell *cell)
{
    const bool top = data.top;
    const Range &list = data.range;
    const Range own = strip(data, false, top ? cell->pos.row - list.start.row : cell->pos.col - list.start.col);
    Reading reading = AS_NOW;
    for (Value *value : qdl_expr_get_ranges(cell->base.expression)) {
        const OwnedValue owned(value);
        const RangeRef *ref = value_get_rangeref(value);
        const EvalPos pos = {cell->pos, data.sheet, nullptr};
        Sheet *sheet, *last_sheet;
        Range read;
        rangeref_normalize(ref, &pos, &sheet, &last_sheet, &read);
        const bool is_here = sheet == data.sheet && last_sheet == data.sheet;
        const int relative_ends =
            top ? ref->a.row_relative + ref->b.row_relative : ref->a.col_relative + ref->b.col_relative;
        const bool goes_along = relative_ends == 2 && is_here && range_contained(&read, &own);
        const bool stays = relative_ends == 0 && (!is_here || has_all(data, read) || !range_overlap(&read, &list));
        if (goes_along || stays)
            continue;
        const bool is_beside = top ? read.start.col < list.start.col || read.end.col > list.end.col
                                   : read.start.row < list.start.row || read.end.row > list.end.row;
        reading = std::max(reading, is_here && !is_beside ? OTHERS_OF_THE_LIST : OTHERS);
    }
    return reading;
}

// A formula whose result changes with its place. One that stands in all rows, or columns, and reads others of them is meant to, as a
// running total is.
static const Cell *depends_on_its_place(const SortData &data)
{
    const Range &range = data.range;
    for (int i = 0; i < (data.top ? range_width(&range) : range_height(&range)); ++i) {
        const Range line = strip(data, true, i);
        const Cell *found = nullptr;
        const QdlExpr *last = nullptr;
        Reading reading = AS_NOW;
        sheet_each_record(data.sheet, line, [&](const Cell *cell) {
            if (found || !cell_has_expr(cell) || (last && qdl_expr_equal(last, cell->base.expression)))
                return;
            last = cell->base.expression;
            reading = reading_elsewhere(data, cell);
            if (reading != AS_NOW)
                found = cell;
        });
        if (reading == OTHERS)
            return found;
        if (!found)
            continue;
        int lacking = 0; // of those that hold something
        for (int k = 0; k < sort_data_length(&data); ++k) {
            const Range moving = strip(data, false, k);
            lacking += !sheet_is_region_empty(data.sheet, &moving);
        }
        sheet_each_record(data.sheet, line, [&](const Cell *cell) {
            lacking -= cell_has_expr(cell) && qdl_expr_equal(cell->base.expression, last);
        });
        if (lacking)
            return found;
    }
    return nullptr;
}

// Another one that reads some of what changes places: the sum of a month, or the price of a thing. What is worked out beside each row
// from this alone goes on to be right.
static const Cell *reads_a_part(const SortData &data)
{
    return range_find_reader(data.sheet, data.range, [&](const Cell *reader, const Range &read) {
        const auto [col, row] = reader->pos;
        const bool is_beside =
            data.top ? read.start.row == row && read.end.row == row : read.start.col == col && read.end.col == col;
        const bool is_here = reader->base.sheet == data.sheet;
        return !has_all(data, read) && !(is_here && (is_beside || range_contains(&data.range, col, row)));
    });
}

Outcome cmd_sort(WorkbookControl *wbc, SortData data)
{
    g_return_val_if_fail(IS_SHEET(data.sheet), Outcome::REFUSED);
    if (data.top) // among the rows a total would read others than before
        data.range.end.row = last_row_above_totals(data.sheet, data.range, data.range.start.row);
    leave_out_empty_end(data);
    const std::string descriptor = text_printf(_("Sorting %s"), range_name(&data.range));
    if (sheet_range_contains_region(data.sheet, &data.range, QDL_CMD_CONTEXT(wbc)))
        return Outcome::REFUSED;
    if (sort_data_length(&data) < 2) {
        qdl_cmd_context_refuse(QDL_CMD_CONTEXT(wbc),
                               data.top ? _("There is only one row to sort. Select the others, too.")
                                        : _("There is only one column to sort. Select the others, too."));
        return Outcome::REFUSED;
    }
    if (tears_rows(data) &&
        !command_may(wbc, text_printf(_("What stands beside %s stays where it is. Sort these cells alone?"),
                                      range_name(&data.range))))
        return Outcome::REFUSED;
    const Cell *reader = depends_on_its_place(data);
    if (!reader)
        reader = reads_a_part(data);
    if (reader) {
        const Sheet *sheet = reader->base.sheet;
        const std::string place = (sheet == data.sheet ? "" : sheet->name_quoted + "!") + cell_name(reader);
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
    cmd->descriptor = descriptor;
    return command_push_undo(wbc, std::move(cmd));
}
