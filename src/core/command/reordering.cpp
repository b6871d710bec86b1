/*
 * Finds out whether a reordering would make a formula read other values, and asks only then. The
 * formulas within the range are looked at first, then those that read it from elsewhere. For each
 * one, what it will read from its new place is compared with where the cells it reads now will go.
 * A formula that merely follows the order passes if its like stands for every filled line, and is
 * then remembered, so that its likes aren't examined again.
 */
#include "core/command/reordering.h"

#include "base/text.h"
#include "core/command/question.h"
#include "core/formula/dependent.h"
#include "core/formula/range_text.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/copied_reads.h"
#include "core/sheet/sheet.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <optional>

Range Reordering::line(int i) const
{
    Range r = range;
    int &first = top ? r.start.row : r.start.col, &last = top ? r.end.row : r.end.col;
    first = last = first + i;
    return r;
}

// ---- What formulas read afterwards
//
// Asked is where a formula would read other rows than before, unless the same formula stands for every row. Such a one is meant to
// follow their order: a running total, or a second sheet that shows the list. Beside something typed it isn't, nor beside
// what is read from a third sheet row by row.

namespace
{
// Sorted by gravity, since reading_afterwards() keeps the greatest over all references of a
// formula.
enum Reading { THE_SAME, BY_ORDER, OTHERS }; // by order: of the list alone, and counted from the formula's own place

struct Readers {
    const Reordering &order;
    std::vector<const Cell *> following = {}; // formulas that follow the order: one of those that are alike

    std::optional<Range> place_afterwards(const Range &cells) const; // none when they part
    Reading reading_afterwards(const Cell *cell) const;
    bool stands_for_each(const Cell *cell) const;
    const Cell *find_upset();
};
} // namespace

// Cells outside the reordered range stay. A block in it has a place afterwards only if it still
// holds the same cells, in whatever order; otherwise there is none.
std::optional<Range> Readers::place_afterwards(const Range &cells) const
{
    if (!range_overlap(&cells, &order.range))
        return cells;
    if (order.is_by_cell) {
        if (!range_is_singleton(&cells))
            return range_contained(&order.range, &cells) ? std::optional(cells) : std::nullopt;
        const CellPos &start = order.range.start;
        const int width = range_width(&order.range);
        // Places are counted row by row. In a range 3 wide from column 2, row 1, the cell at
        // column 3, row 2 is number 4; if `to` has 2 there, it goes to column 4, row 1.
        const int to = order.to[(cells.start.row - start.row) * width + cells.start.col - start.col];
        const CellPos place = {start.col + to % width, start.row + to / width};
        return Range{place, place};
    }
    const auto &[col, row] = order.range.start;
    const int first = order.top ? cells.start.row - row : cells.start.col - col;
    const int last = order.top ? cells.end.row - row : cells.end.col - col;
    const int end = int(order.to.size()) - 1;
    // Covering all the lines, the block keeps them all, whatever their order.
    if (first <= 0 && last >= end)
        return cells;
    // One line moves as a whole only if it doesn't stick out of the range sideways; the part
    // outside would stay behind.
    if (first == last && range_contained(&cells, &order.range)) {
        Range moved = cells;
        range_translate(&moved, order.top ? 0 : order.to[first] - first, order.top ? order.to[first] - first : 0);
        return moved;
    }
    for (int i = std::max(first, 0); i <= std::min(last, end); ++i)
        if (order.to[i] < first || order.to[i] > last)
            return {};
    return cells;
}

Reading Readers::reading_afterwards(const Cell *cell) const
{
    Sheet *own = cell->base.sheet;
    const EvalPos now = {cell->pos, own, nullptr};
    // A single cell can't part, so there is a place to take from the optional.
    const EvalPos then = {own == order.sheet ? place_afterwards({cell->pos, cell->pos})->start : cell->pos, own,
                          nullptr};
    Reading reading = THE_SAME;
    for (const OwnedValue &value : cell_get_references(cell)) {
        const RangeRef *ref = value_get_rangeref(value.get());
        if (own == order.sheet && is_read_elsewhere(*ref, own))
            continue;
        Sheet *sheet, *last_sheet;
        Range read, read_then;
        rangeref_normalize(ref, &now, &sheet, &last_sheet, &read);
        rangeref_normalize(ref, &then, &sheet, &last_sheet, &read_then);
        const auto [first, last] = std::minmax(sheet->index_in_wb, last_sheet->index_in_wb);
        const int here = order.sheet->index_in_wb;
        const bool is_here = sheet->workbook == order.sheet->workbook && first <= here && here <= last;
        // Sorted by rows, a formula in row 3 that reads column A of its own row goes to row 5 and
        // reads row 5, just where that cell went: nothing changes. If it reads the row above, it
        // will read row 4, while the cell from row 2 may have gone anywhere. A block that parts
        // has no place and so never compares equal.
        if (read_then == (is_here ? place_afterwards(read) : read))
            continue;
        const bool is_relative =
            order.top ? ref->a.row_relative || ref->b.row_relative : ref->a.col_relative || ref->b.col_relative;
        const auto &[start, end] = order.range;
        const bool is_within = order.top ? read.start.col >= start.col && read.end.col <= end.col
                                         : read.start.row >= start.row && read.end.row <= end.row;
        const bool is_of_list = range_overlap(&read, &order.range) || range_overlap(&read_then, &order.range);
        // Following the order takes all of these at once: whole lines move, the list's sheet is
        // read, the reference is relative in the direction of the move, stays within the list's
        // breadth and touches the list. Cells that go their own way never qualify.
        reading = std::max(reading,
                           !order.is_by_cell && is_here && is_relative && is_within && is_of_list ? BY_ORDER : OTHERS);
    }
    return reading;
}

// Likes stand on the same sheet in one column when rows move, or in one row when columns do, and
// have equal expressions. Only `b` is checked for having one; `a` must be a formula already.
static bool are_alike(const Reordering &order, const Cell *a, const Cell *b)
{
    return a->base.sheet == b->base.sheet && (order.top ? a->pos.col == b->pos.col : a->pos.row == b->pos.row) &&
           cell_has_expr(b) && qdl_expr_equal(a->base.expression, b->base.expression);
}

// Counts the lines that hold something and takes one off for each like formula. With five rows,
// one of them empty, four likes bring the count to 0 and pass; three leave 1 and don't.
bool Readers::stands_for_each(const Cell *cell) const
{
    const Sheet *sheet = cell->base.sheet;
    const auto is_in_list = [&](const Cell *other) {
        return sheet == order.sheet && range_contains(&order.range, other->pos.col, other->pos.row);
    };
    const auto reads_third_list = [&](const OwnedValue &reference) {
        const CellRef &ref = value_get_rangeref(reference.get())->a;
        return ref.sheet && ref.sheet != sheet && ref.sheet != order.sheet &&
               (order.top ? ref.row_relative : ref.col_relative);
    };
    // Something typed outside the list, or a formula that reads a third sheet line by line, ties
    // the line to something that doesn't move along.
    const auto is_something_else = [&](const Cell *other) {
        return cell_has_expr(other) ? std::ranges::any_of(cell_get_references(other), reads_third_list)
                                    : !cell_is_empty(other) && !is_in_list(other);
    };
    const auto across = [&](const Cell *at, bool rows) { // the whole row, or column, of a cell
        return rows ? Range{{0, at->pos.row}, {SHEET_MAX_COLS - 1, at->pos.row}}
                    : Range{{at->pos.col, 0}, {at->pos.col, SHEET_MAX_ROWS - 1}};
    };
    int lacking = 0; // of those that hold something
    for (int i = 0; i < int(order.to.size()); ++i) {
        const Range moving = order.line(i);
        lacking += !sheet_is_region_empty(order.sheet, &moving);
    }
    const bool goes_along = is_in_list(cell);
    sheet_each_record(sheet, across(cell, !order.top), [&](const Cell *other) {
        // Formulas inside the list are counted only against others inside it, those outside
        // against others outside. The latter count only if nothing else stands beside them, as
        // that would stay while the list's order changes.
        lacking -= is_in_list(other) == goes_along && are_alike(order, cell, other) &&
                   (goes_along || !sheet_has_cell(sheet, across(other, order.top), is_something_else));
    });
    return lacking <= 0;
}

const Cell *Readers::find_upset()
{
    const Cell *upset = nullptr;
    const auto look = [&](const Cell *cell) {
        // The first upset formula ends the search, as the question names only one place. Likes of
        // a formula that follows the order are passed over, because the count that let it pass
        // already covered them.
        if (upset || !cell_has_expr(cell) ||
            std::ranges::any_of(following, [&](const Cell *other) { return are_alike(order, other, cell); }))
            return;
        const Reading reading = reading_afterwards(cell);
        if (reading == OTHERS || (reading == BY_ORDER && !stands_for_each(cell)))
            upset = cell;
        else if (reading == BY_ORDER)
            following.push_back(cell);
    };
    sheet_each_record(order.sheet, order.range, look);
    range_each_reader(order.sheet, order.range, look);
    return upset;
}

bool may_reorder(WorkbookControl *wbc, const Reordering &order, const char *question)
{
    const Cell *reader = Readers{order}.find_upset();
    if (!reader)
        return true;
    const Sheet *sheet = reader->base.sheet;
    const std::string workbook =
        sheet->workbook == order.sheet->workbook ? "" : text_printf("[%s]", workbook_get_basename(sheet->workbook));
    // The place is as short as it can be: "B4" on the sheet itself, with the sheet's name before
    // it on another one, and the workbook in brackets before that if it is another workbook.
    const std::string place = workbook + (sheet == order.sheet ? "" : sheet->name_quoted + "!") + cell_name(reader);
    return command_may(wbc, text_printf(question, place.c_str()));
}
