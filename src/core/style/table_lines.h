// The lines of a table, which stay where they are when its cells get other contents and looks.
//
// A line between two cells belongs to the lower or right one, or to the one that got it last. So what is taken from within a table
// mostly has some of its lines from its neighbours, and brings none of them.

#pragma once

#include "core/style/sheet_style.h"

// The lines around a place where something is pasted.
class EdgeLines {
public:
    EdgeLines(Sheet *sheet, const Range &target); // before it gets other styles
    void keep() const; // afterwards, where cells with lines at their sides have arrived without it

private:
    struct Line {
        Range cells;
        MStyleElementType side;
        OwnedStyle style; // of this line alone
    };

    Sheet *sheet;
    std::vector<Line> lines;
};

bool style_has_line(const QdlStyle *style, MStyleElementType side);
// Gives cells the lines again that they had before. Others that they have got since stay, but for those at the sides `all_at`.
void sheet_lines_restore(Sheet *sheet, const Range &range, const StyleList &before,
                         std::initializer_list<MStyleElementType> all_at);
// Whether all rows of a range, or all columns, have the same lines beside them and between them, or none. The range's first and last
// line may be others: they close the table.
bool sheet_has_same_lines(const Sheet *sheet, const Range &range, bool in_rows);
