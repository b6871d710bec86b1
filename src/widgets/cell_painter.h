// Painting cells on the screen, row by row: what is behind the texts, the texts, and the lines around them. The grid of a
// sheet and the previews in dialogs derive from this and say what there is to paint.
//
// A cell's line at the left and at the top runs on its own first pixels; its background reaches to the next cell's lines.
// The paper is white already.

#pragma once

#include "core/style/style_row.h"

#include <cairo.h>

class CellPainter {
public:
    // (x, y): the first pixel of the first cell.
    CellPainter(cairo_t *cr, const Range &cells, int x, int y, bool hide_grid);
    CellPainter(const CellPainter &) = delete;
    void paint();

protected:
    ~CellPainter() = default;

    virtual int size(bool is_cols, int index) const = 0; // in pixels; 0 when it is hidden
    virtual void enter_styles(int row) = 0;              // into `lines`, as the next row
    // Before anything of the row is painted: may mark its cells. `before` and `after` are the next rows that can be seen.
    virtual void begin_row(int row, int before, int after, int y) {}
    virtual void texts(int row, int y) = 0; // may take lines away

    cairo_t *const cr;
    const Range cells;
    const int first_x, first_y;
    int end_x; // of the last column
    int end_y; // of the rows that are painted
    StyleRow lines;
    ByColumn<double> widths;                       // -1 for a hidden column
    enum Look : char { PLAIN, SELECTED, COVERED }; // the last are painted by whoever covers them
    ByColumn<Look> looks;                          // of the cells of the row

private:
    void backgrounds(int y, int height);
};
