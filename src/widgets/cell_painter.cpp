/*
 * Paints a block of cells from top to bottom, skipping hidden rows and columns. paint() measures
 * the columns once, then for each visible row has the cells marked, fills backgrounds, has the
 * texts drawn and last draws the lines. It keeps the styles one row ahead, since the line between
 * two rows depends on both.
 */
#include "widgets/cell_painter.h"

#include "core/style/border_draw.h"
#include "core/style/fill_pattern.h"

CellPainter::CellPainter(cairo_t *cr, const Range &cells, int x, int y, bool hide_grid)
    : cr(cr), cells(cells), first_x(x), first_y(y), end_x(x), end_y(y),
      lines(cells.start.col, cells.end.col, hide_grid), widths(cells.start.col, cells.end.col, -1),
      looks(cells.start.col, cells.end.col, PLAIN)
{
}

void CellPainter::backgrounds(int y, int height)
{
    const auto width = [&](int col) { return std::max(int(widths[col]), 0); };
    int x = first_x;
    for (int col = cells.start.col; col <= cells.end.col;) {
        // Neighbours that look alike are filled as one.
        const QdlStyle *style = lines.styles[col];
        const Look look = looks[col];
        const int first = col, start = x;
        for (; col <= cells.end.col && lines.styles[col] == style && looks[col] == look; ++col)
            x += width(col);
        if (x == start || look == COVERED)
            continue;
        if (quadrel_background_set_gc(style, cr, look == SELECTED) || look == SELECTED) {
            // The extra pixel at the right and below lies where the lines of the next cells run.
            cairo_rectangle(cr, start, y, x - start + 1, height + 1);
            cairo_fill(cr);
        }
        // The fill spans neighbours that look alike, but diagonals run from corner to corner of a
        // single cell.
        int left = start;
        for (int crossed = first; crossed < col; left += width(crossed++))
            if (width(crossed) > 0)
                style_border_draw_diag(style, cr, left, y, left + width(crossed), y + height);
    }
}

void CellPainter::paint()
{
    for (int col = cells.start.col; col <= cells.end.col; ++col)
        if (const int width = size(true, col); width > 0) {
            widths[col] = width;
            end_x += width;
        }
    const auto next_visible = [&](int row) {
        while (row <= cells.end.row && size(false, row) == 0)
            ++row;
        return row;
    };
    int row = next_visible(cells.start.row), before = row - 1;
    if (row > cells.end.row)
        return;
    const auto enter = [&](int entered) {
        enter_styles(entered);
        style_row_join_hidden_cols(&lines, widths);
    };
    enter(row);
    while (row <= cells.end.row) {
        const int after = next_visible(row + 1), height = size(false, row);
        // The step comes first: it makes the entered row the current one, so that the next can be
        // entered.
        style_row_step(&lines);
        if (after <= cells.end.row)
            enter(after);
        looks = {cells.start.col, cells.end.col, PLAIN};
        begin_row(row, before, after, end_y);
        backgrounds(end_y, height);
        texts(row, end_y);
        // Drawn after the texts, because texts() may take lines away.
        style_borders_row_draw(lines, cr, first_x, end_y, end_y + height, widths, true);
        end_y += height;
        before = row;
        row = after;
    }
    style_row_step(&lines); // what is left are the lines below the last row
    style_borders_row_draw(lines, cr, first_x, end_y, end_y, widths, false);
}
