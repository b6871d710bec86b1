// What commands that change columns and rows keep of them for their undo.

#pragma once

#include "core/sheet/colrow.h"

// The columns or rows of a range.
inline ColRowIndex colrows_of(const Range &range, bool is_cols)
{
    return is_cols ? ColRowIndex{range.start.col, range.end.col} : ColRowIndex{range.start.row, range.end.row};
}

// Columns or rows that came back get their sizes, and are also hidden again.
void colrow_states_restore(Sheet *sheet, bool is_cols, int first, const ColRowStateList &states);

// Where the buttons of hidden groups sit. Showing, hiding and moving columns or rows puts them where they should be;
// undo puts them where they were.
using CollapseMarks = std::vector<int>;
CollapseMarks collapse_marks_save(const Sheet *sheet, bool is_cols);
void collapse_marks_restore(Sheet *sheet, bool is_cols, const CollapseMarks &marks);
