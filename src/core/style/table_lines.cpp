/*
 * Works out which cells own which border lines, so that a table keeps its lines when the styles in
 * it are replaced. An EdgeLines object notes the lines at the four edges before a paste, and its
 * keep() puts back afterwards those that are missing. sheet_lines_restore() does a similar thing
 * for whole cells from a list of former styles, while sheet_has_same_lines() only compares.
 * Changes go through change_where(), and lines are compared by pointer, not by their look.
 */
#include "core/style/table_lines.h"

#include "core/style/border.h"

#include <algorithm>
#include <array>

static constexpr std::array sides = {MSTYLE_BORDER_TOP, MSTYLE_BORDER_BOTTOM, MSTYLE_BORDER_LEFT, MSTYLE_BORDER_RIGHT};

bool style_has_line(const QdlStyle *style, MStyleElementType side)
{
    const StyleBorder *line = mstyle_get_border(style, side);
    return line && line != style_border_none();
}

// Changes the parts of a range whose style is such a one.
static void change_where(Sheet *sheet, const Range &range, const OwnedStyle &change, auto &&is_meant)
{
    // The parts are gathered first, since applying a style during the walk would change the very
    // pieces that are being walked. Each application uses up one reference to the style.
    std::vector<Range> parts;
    sheet_style_each_piece(sheet, &range, [&](const QdlStyle *style, const Range &piece) {
        if (Range part; is_meant(style) && range_intersection(&part, &piece, &range))
            parts.push_back(part);
    });
    for (const Range &part : parts)
        sheet_style_apply_range(sheet, &part, mstyle_ref(change.get()));
}

EdgeLines::EdgeLines(Sheet *sheet, const Range &target) : sheet(sheet)
{
    const auto &[start, end] = target;
    // A corner cell is in two edges, once for each of its sides. For columns 1 to 3 and rows 1 to
    // 3, the top edge is row 1 and the left one is column 1, and both contain the cell at 1, 1.
    const Range edges[] = {{start, {end.col, start.row}},
                           {{start.col, end.row}, end},
                           {start, {start.col, end.row}},
                           {{end.col, start.row}, end}}; // in the order of the sides
    for (size_t i = 0; i < sides.size(); ++i)
        sheet_style_each_piece(sheet, &edges[i], [&](const QdlStyle *style, const Range &piece) {
            if (!style_has_line(style, sides[i]))
                return;
            lines.push_back({piece, sides[i], OwnedStyle(mstyle_new())});
            range_intersection(&lines.back().cells, &piece, &edges[i]);
            mstyle_set_border(lines.back().style.get(), sides[i], style_border_ref(mstyle_get_border(style, sides[i])));
        });
}

void EdgeLines::keep() const
{
    for (const Line &line : lines)
        change_where(sheet, line.cells, line.style, [&](const QdlStyle *style) {
            // Cells that arrived without a line at their left or right are left alone, and so is a
            // side that brought its own line.
            return (style_has_line(style, MSTYLE_BORDER_LEFT) || style_has_line(style, MSTYLE_BORDER_RIGHT)) &&
                   !style_has_line(style, line.side);
        });
}

void sheet_lines_restore(Sheet *sheet, const Range &range, const StyleList &before,
                         std::initializer_list<MStyleElementType> all_at)
{
    for (const auto &[cells, style] : before) {
        // The ranges in `before` count from the top left cell of `range`, so a piece that starts
        // at column 0 lands on range.start.col.
        Range place = cells;
        range_translate(&place, range.start.col, range.start.row);
        for (const MStyleElementType side : sides) {
            // For a side in `all_at` the former state counts even if it was no line, which removes
            // one that was added since.
            if (!std::ranges::count(all_at, side) && !style_has_line(style.get(), side))
                continue;
            const OwnedStyle line(mstyle_new());
            mstyle_set_border(line.get(), side, style_border_ref(mstyle_get_border(style.get(), side)));
            change_where(sheet, place, line, [&](const QdlStyle *now) {
                return mstyle_get_border(now, side) != mstyle_get_border(style.get(), side);
            });
        }
    }
}

// The line above a cell, or at its left. Of two neighbours, either may have it.
static const StyleBorder *line_before(const Sheet *sheet, const CellPos &pos, bool above)
{
    const auto line_of = [&](int col, int row, MStyleElementType side) -> const StyleBorder * {
        const bool is_there = col >= 0 && col < SHEET_MAX_COLS && row >= 0 && row < SHEET_MAX_ROWS;
        const QdlStyle *style = is_there ? sheet_style_get(sheet, col, row) : nullptr;
        return style && style_has_line(style, side) ? mstyle_get_border(style, side) : nullptr;
    };
    const StyleBorder *own = line_of(pos.col, pos.row, above ? MSTYLE_BORDER_TOP : MSTYLE_BORDER_LEFT);
    return own     ? own
           : above ? line_of(pos.col, pos.row - 1, MSTYLE_BORDER_BOTTOM)
                   : line_of(pos.col - 1, pos.row, MSTYLE_BORDER_RIGHT);
}

bool sheet_has_same_lines(const Sheet *sheet, const Range &range, bool in_rows)
{
    const auto &[start, end] = range;
    const int down = in_rows, right = !in_rows; // to the next one
    for (int row = start.row + down; row <= end.row; ++row)
        for (int col = start.col + right; col <= end.col; ++col) {
            // With `in_rows`, the model is the first row, and the line above its second row stands
            // for all lines between rows. For rows 3 to 5, the lines above rows 4 and 5 are
            // compared with the one above row 4, and the lines beside them with those of row 3. A
            // single row has nothing to compare and gives true.
            const auto [first_col, first_row] = in_rows ? CellPos{col, start.row} : CellPos{start.col, row};
            const auto differ = [&](const CellPos &one, const CellPos &other, bool above) {
                return line_before(sheet, one, above) != line_before(sheet, other, above);
            };
            if (differ({col, row}, {first_col + right, first_row + down}, in_rows) ||
                differ({col, row}, {first_col, first_row}, !in_rows) ||
                differ({col + down, row + right}, {first_col + down, first_row + right}, !in_rows))
                return false;
        }
    return true;
}
