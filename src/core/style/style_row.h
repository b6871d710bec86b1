// Styles as drawing needs them, row by row with the lines between the cells, and what a range has in common.

#pragma once

#include "core/style/sheet_style.h"

// Something for each column of an area, and for one more on both sides.
template <class T>
class ByColumn {
public:
    ByColumn(int start_col, int end_col, T content) : before(start_col - 1), items(end_col - start_col + 3, content) {}
    T &operator[](int col) { return items[col - before]; }
    const T &operator[](int col) const { return items[col - before]; }

private:
    int before;
    std::vector<T> items;
};

// The row that is drawn. Lines meet at the corners of cells, so it knows the rows above and below too. A line that is
// style_border_none() is a grid line; a null one isn't drawn. Whoever draws may take lines away.
//
//     StyleRow sr(start_col, end_col, sheet->hide_grid);
//     sheet_style_get_row(sheet, first_row, &sr);
//     for (each visible row) {
//         style_row_step(&sr);
//         if (there is another one) sheet_style_get_row(sheet, next_row, &sr);
//         style_borders_row_draw(sr, cr, ...);
//     }
struct StyleRow {
    StyleRow(int start_col, int end_col, bool hide_grid);

    int start_col, end_col;
    bool hide_grid;
    ByColumn<const StyleBorder *> above; // the vertical lines of the row above
    ByColumn<const QdlStyle *> styles;
    ByColumn<const StyleBorder *> top, bottom;
    ByColumn<const StyleBorder *> vertical; // at the left edge of each column
    struct {
        ByColumn<const QdlStyle *> styles;
        ByColumn<const StyleBorder *> bottom, vertical;
    } next; // the row below
};

// Enters a row of the sheet as the next one.
void sheet_style_get_row(const Sheet *sheet, int row, StyleRow *sr);
// For the row that was entered last: the line beside hidden columns, whose widths are less than 0, may belong to the first of
// them.
void style_row_join_hidden_cols(StyleRow *sr, const ByColumn<double> &widths);
// The same for one style over some columns, from the left: for grids that aren't sheets.
void style_row_add(StyleRow *sr, const QdlStyle *style, int first_col, int last_col);
// Takes away the lines inside a merged region, of which the row shows a part. `row_before` and `row_after`: the next rows
// that are shown.
void style_row_clear_inside(StyleRow *sr, const Range &region, int row_before, int row_after);
// The next row becomes the one to draw. Until another is entered, there is only the grid below it.
void style_row_step(StyleRow *sr);

// Folds a range into `style` (null at first) and the eight lines of `borders`, by StyleBorderLocation, with a reference
// to each. An element that differs becomes a conflict, a line that differs null.
void sheet_style_get_uniform(const Sheet *sheet, const Range *r, QdlStyle **style, StyleBorder **borders);
// Widens the range to the right and down, to all that shows in empty cells. With `most_common_in_cols`, which receives
// the style of each column that covers most of it, those styles don't count as far as rows go.
void sheet_style_get_extent(const Sheet *sheet, Range *r, const QdlStyle **most_common_in_cols); // null, or 256 styles
const QdlStyle *sheet_style_most_common_in_col(const Sheet *sheet, int col);
bool sheet_style_has_visible_content(const Sheet *sheet, const Range *src);
QdlHLink *sheet_style_region_contains_link(const Sheet *sheet, const Range *r); // or null
