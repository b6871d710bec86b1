// A sheet's cells: finding, making, removing and walking them, and changing their contents with all that follows.
//
// Cells stand in pages of one column, so that a full column costs a pointer a cell, and a walk row by row stays within a
// few pages. Pages that were filled with one constant keep it once, and have their cells made when somebody asks for one: see
// filling.h. Whoever only looks at many cells uses the functions that say so, and leaves them unmade.

#pragma once

#include "core/sheet/cell.h"
#include "core/sheet/colrow.h"
#include "core/sheet/filling.h"

#include <functional>
#include <span>

#include <pango/pango.h>

class ColRowShift;

Cell *sheet_cell_get(const Sheet *sheet, int col, int row); // or null
Cell *sheet_cell_fetch(Sheet *sheet, int col, int row);     // made when there is none
Cell *sheet_cell_new(Sheet *sheet, int col, int row);
void sheet_cell_add_to_hash(Sheet *sheet, Cell *cell);         // at its position, which must be free
void sheet_cell_remove_from_hash(Sheet *sheet, Cell *cell);    // the cell then belongs to the caller
void sheet_cell_remove(Sheet *sheet, Cell *cell, bool redraw); // and destroys it
// Moves all cells, when none stands where others come in or go away. Those that are linked stay so. Fillings
// must have been taken before.
void sheet_cells_shift(Sheet *sheet, const ColRowShift &shift);

// Row by row, `handler(sheet, col, row, cell)` for each position, with a null cell where there is none and the flags ask
// for it. A result other than null ends the walk and is returned. The handler may remove the cell that it is given, unless it
// has promised to look only.
using CellWalkHandler = std::function<Value *(Sheet *sheet, int col, int row, Cell *cell)>;
Value *sheet_foreach_cell_in_range(Sheet *sheet, CellWalkFlags flags, int start_col, int start_row, int end_col,
                                   int end_row, const CellWalkHandler &handler);
// The existing cells of a range in the same order, without a call through a pointer: for code that runs over millions.
// The functions may change cells, but neither make nor remove any.
template <class Function>
void sheet_each_cell(const Sheet *sheet, const Range &range, Function &&function);
template <class Predicate>
Cell *sheet_find_cell(const Sheet *sheet, const Range &range, Predicate &&wanted); // the first one, or null
// The same for code that neither changes a cell nor keeps it: that of a filling is there for the one call only.
template <class Function>
void sheet_look_at_cells(const Sheet *sheet, const Range &range, Function &&function);
template <class Predicate>
bool sheet_has_cell(const Sheet *sheet, const Range &range, Predicate &&wanted);
// And for code that seeks formulas, or what is kept for drawing: filled cells, which have neither, are passed over.
template <class Function>
void sheet_each_record(const Sheet *sheet, const Range &range, Function &&function);
template <class Predicate>
Cell *sheet_find_record(const Sheet *sheet, const Range &range, Predicate &&wanted);
Cell *sheet_record_get(const Sheet *sheet, int col, int row);
// A single cell to look at, or null. `passing` stands for a filled one, until it is used again.
class PassingCell;
Cell *sheet_cell_look(const Sheet *sheet, int col, int row, PassingCell &passing);

// The positions of all cells in a range, and with `comments` those of comments without a cell.
std::vector<EvalPos> sheet_cells(Sheet *sheet, int start_col, int start_row, int end_col, int end_row, bool comments);
bool sheet_is_region_empty(const Sheet *sheet, const Range *region);
bool sheet_is_cell_empty(const Sheet *sheet, int col, int row);
const Value *sheet_cell_get_value(const Sheet *sheet, int col, int row); // or null
Range sheet_get_extent(const Sheet *sheet, bool spans_and_merges); // also around charts, pictures and other objects
Range sheet_get_extent_of_cells(const Sheet *sheet);

// These redraw, queue the readers, and tell the views.
void sheet_cell_set_value(Cell *cell, Value *v); // takes over the value
void sheet_cell_set_expr(Cell *cell, QdlExpr *expr);
void sheet_cell_set_text(Cell *cell, const char *text, PangoAttrList *markup); // `markup` may be null
void sheet_range_set_text(const ParsePos *pos, const Range *range, const char *text);

void sheet_flag_status_update_cell(const Cell *cell);
void sheet_flag_status_update_range(const Sheet *sheet, const Range *range); // null: everything
void sheet_flag_format_update_range(const Sheet *sheet, const Range *range);

// A cell of a filling, as a walk shows it.
class PassingCell {
public:
    PassingCell() { cell.base.flags = DependentFlags(DEPENDENT_CELL) | CELL_IN_SHEET | CELL_PASSING; }
    ~PassingCell() { cell_drop_rendered_value(&cell); }
    PassingCell(const PassingCell &) = delete;

    Cell *show(const Sheet *sheet, int col, int row, const Value *constant)
    {
        if (cell.rendered_value)
            cell_drop_rendered_value(&cell);
        cell.base.sheet = const_cast<Sheet *>(sheet);
        cell.pos = {col, row};
        cell.value = const_cast<Value *>(constant);
        return &cell;
    }

private:
    Cell cell = {};
};

template <class Predicate>
Cell *sheet_find_record(const Sheet *sheet, const Range &range, Predicate &&wanted)
{
    const CellStore &store = sheet->cells;
    for (int first = range.start.row; first <= range.end.row;) {
        const size_t number = colrow_segment(first);
        if (number >= store.segments.size())
            return nullptr;
        const auto &columns = store.segments[number];
        const int last = std::min(range.end.row, int(number + 1) * COLROW_SEGMENT_SIZE - 1);
        CellPage<Cell *> *pages[SHEET_MAX_COLS];
        int page_count = 0;
        for (int col = range.start.col; col <= range.end.col && col < int(columns.size()); ++col)
            if (columns[col])
                pages[page_count++] = columns[col].get();
        for (int row = first; page_count && row <= last; ++row)
            for (int i = 0; i < page_count; ++i)
                if (Cell *cell = pages[i]->cells[row % COLROW_SEGMENT_SIZE])
                    if (wanted(cell))
                        return cell;
        first = last + 1;
    }
    return nullptr;
}

template <class Function>
void sheet_each_record(const Sheet *sheet, const Range &range, Function &&function)
{
    sheet_find_record(sheet, range, [&](Cell *cell) {
        function(cell);
        return false;
    });
}

template <class Predicate>
Cell *sheet_find_cell(const Sheet *sheet, const Range &range, Predicate &&wanted)
{
    if (sheet->cells.filled_pages)
        sheet_give_records(sheet, range);
    return sheet_find_record(sheet, range, wanted);
}

template <class Function>
void sheet_each_cell(const Sheet *sheet, const Range &range, Function &&function)
{
    if (sheet->cells.filled_pages)
        sheet_give_records(sheet, range);
    sheet_each_record(sheet, range, function);
}

template <class Predicate>
bool sheet_has_cell(const Sheet *sheet, const Range &range, Predicate &&wanted)
{
    const CellStore &store = sheet->cells;
    if (!store.filled_pages)
        return sheet_find_record(sheet, range, wanted);
    struct Column {
        int col;
        const CellPage<Cell *> *page; // null: it is filled
        const Value *constant;
    };
    PassingCell passing;
    for (int first = range.start.row; first <= range.end.row;) {
        const int segment = colrow_segment(first);
        const int last = std::min(range.end.row, (segment + 1) * COLROW_SEGMENT_SIZE - 1);
        Column columns[SHEET_MAX_COLS];
        int count = 0;
        for (int col = range.start.col; col <= range.end.col && col < SHEET_MAX_COLS; ++col)
            if (const auto *page = store.page(segment, col))
                columns[count++] = {col, page, nullptr};
            else if (const Value *constant = store.filling(segment, col))
                columns[count++] = {col, nullptr, constant};
        for (int row = first; count && row <= last; ++row)
            for (const auto &[col, page, constant] : std::span(columns, size_t(count)))
                if (Cell *cell =
                        page ? page->cells[row % COLROW_SEGMENT_SIZE] : passing.show(sheet, col, row, constant))
                    if (wanted(cell))
                        return true;
        first = last + 1;
    }
    return false;
}

template <class Function>
void sheet_look_at_cells(const Sheet *sheet, const Range &range, Function &&function)
{
    sheet_has_cell(sheet, range, [&](Cell *cell) {
        function(cell);
        return false;
    });
}
