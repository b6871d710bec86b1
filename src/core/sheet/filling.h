// Fillings: pages of one column and 128 rows whose cells all hold the same constant. It is kept once, and they have no records.
//
// So a cell pasted over a whole sheet takes no memory. Nobody needs to know of it: who asks for a cell as cell_store.h says gets
// it, and its whole page is given records at that moment. Only code that goes over whole sheets looks at fillings as they are,
// with the walks of cell_store.h that say so, or with the functions below.
//
// A filled cell has neither formula nor rendered text nor span, and is no corner of a merged region. Its row and column have
// records. A constant stays as long as the sheet: whoever has read the value of a filled cell may keep it like any other's.

#pragma once

#include "core/sheet/sheet.h"

struct FilledRange {
    Range range; // within one column
    const Value *constant;
};

// Gives all cells of a range the same constant, of which it takes copies. Parts of array formulas keep what they hold.
void sheet_fill(Sheet *sheet, const Range &range, const Value *constant);

// What a filled cell holds; null for all others.
inline const Value *sheet_filled_value(const Sheet *sheet, int col, int row)
{
    return sheet->cells.filled_pages ? sheet->cells.filling(colrow_segment(row), col) : nullptr;
}

// What of a range is filled, column by column.
std::vector<FilledRange> sheet_fillings(const Sheet *sheet, const Range &range);
// All of a range in parts of one column. Where cells are alike, all of them hold `constant`, or none is there and it is null.
struct AlikeRange {
    Range range;
    bool are_alike;
    const Value *constant;
};
std::vector<AlikeRange> sheet_alike_parts(const Sheet *sheet, const Range &range);
// Takes it off the sheet. The rest of pages that the range cuts stays. Readers of the cells aren't told.
std::vector<FilledRange> sheet_take_fillings(Sheet *sheet, const Range &range);
// Puts it where that many columns and rows away there is nothing. What falls off the sheet is gone.
void sheet_put_fillings(Sheet *sheet, const std::vector<FilledRange> &fillings, int col_offset, int row_offset);

// Makes a filling of the page in which a cell stands, where that is possible. Only for who has just made its cells, as a file is
// read: nobody may keep one.
void sheet_gather_filling(Sheet *sheet, int col, int row);
// A column of a range in which every cell holds the same constant.
bool sheet_column_is_constant(const Sheet *sheet, const Range &column);

// Gives the filled cells of a range their records. They are no change of the sheet.
void sheet_give_records(const Sheet *sheet, const Range &range);
