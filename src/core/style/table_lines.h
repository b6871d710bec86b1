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
    void keep() const;                            // afterwards, where framed cells have arrived without such a line

private:
    struct Line {
        Range cells;
        MStyleElementType side;
        OwnedStyle style; // of this line alone
    };

    Sheet *sheet;
    std::vector<Line> lines;
};

bool style_is_framed(const QdlStyle *style);                    // by a line on any side
StyleList sheet_framed_parts(Sheet *sheet, const Range &range); // as sheet_style_get_list, of cells with lines alone
// Gives cells the lines again that they had before.
void sheet_lines_restore(Sheet *sheet, const Range &range, const StyleList &before);
