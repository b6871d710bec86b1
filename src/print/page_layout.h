// Cuts a sheet, or a range of it, into pages.
//
// Columns and rows are cut by themselves, and each group of columns meets each group of rows on a page. Pages on which
// nothing would stand are left out. All lengths are points.

#pragma once

#include "core/sheet/print_info.h"

#include <vector>

// A column that is wider than a page goes on on the next ones, and so does a row that is higher. This is the part of it that
// stands on one of them; size 0: the page has whole columns or rows.
struct PrintPart {
    double from = 0, size = 0;
};

struct PrintPage {
    Sheet *sheet;
    Range range;      // the page's own cells
    bool repeat_rows; // the repeated rows stand above them, and the repeated columns before them
    bool repeat_cols;
    bool cols_go_on;         // those before its own columns stand on an earlier page
    double scale_x, scale_y; // 1 is natural size
    PrintPart across = {}, down = {};
};

// In the order in which they are printed. The room is what the margins leave of the paper. Without a range: all that is
// used of the sheet.
std::vector<PrintPage> print_lay_out_sheet(Sheet *sheet, const Range *range, const PrintInformation &pi,
                                           double room_width, double room_height);
