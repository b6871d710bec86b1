/*
 * Settles which line shows between neighbouring cells, row by row, and sums up the styles of
 * ranges and columns. sheet_style_get_row loads a row into the part of a StyleRow that lies ahead,
 * joining its upper borders with the lower ones of the row before; style_row_step then makes it
 * the current row. Rows must go from top to bottom, and a row's lower line is final only once the
 * row after it has been loaded. sheet_style_get_uniform walks a range this way, while the
 * functions after it look at pieces of equal style alone.
 */
#include "core/style/style_row.h"

#include "core/sheet/colrow_store.h"
#include "core/sheet/sheet.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

// ---- Rows

static const StyleBorder *line_of_the_grid(bool hide_grid)
{
    // The line arrays tell three things apart: null is no line at all, style_border_none() is the
    // plain grid line, and anything else is a real border.
    return hide_grid ? nullptr : style_border_none();
}

StyleRow::StyleRow(int start_col, int end_col, bool hide_grid)
    : start_col(start_col), end_col(end_col), hide_grid(hide_grid),
      above(start_col, end_col, line_of_the_grid(hide_grid)), styles(start_col, end_col, nullptr), top(above),
      bottom(above), vertical(above), next{styles, above, above}
{
}

static bool is_real(const StyleBorder *line)
{
    return line && line != style_border_none();
}

void style_row_add(StyleRow *sr, const QdlStyle *style, int first_col, int last_col)
{
    // Cells with a pattern have no grid lines around them.
    const bool no_grid = sr->hide_grid || mstyle_get_pattern(style) > 0;
    const auto side = [&](MStyleElementType t) -> const StyleBorder * {
        const StyleBorder *line = mstyle_get_border(style, t);
        return no_grid && !is_real(line) ? nullptr : line;
    };
    const StyleBorder *const above = side(MSTYLE_BORDER_TOP), *const below = side(MSTYLE_BORDER_BOTTOM);
    const StyleBorder *const left = side(MSTYLE_BORDER_LEFT), *const right = side(MSTYLE_BORDER_RIGHT);

    // Where two cells share a line, a real border stays; otherwise one of them may take the grid line away.
    const auto join = [](const StyleBorder *&line, const StyleBorder *own) {
        // A null from the newcomer clears a grid line, and a real border fills a place that has
        // none. If both are real, the one already there wins: the upper or left cell's.
        if (own != style_border_none() && !is_real(line))
            line = own;
    };
    // The piece to the left has put its right border here, so pieces must be added from left to
    // right.
    join(sr->next.vertical[first_col], left);
    for (int col = first_col; col <= last_col; ++col) {
        sr->next.styles[col] = style;
        join(sr->bottom[col], above);
        sr->next.bottom[col] = below;
        sr->next.vertical[col + 1] = is_real(right) || col == last_col ? right : left;
    }
}

void sheet_style_get_row(const Sheet *sheet, int row, StyleRow *sr)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(sr != nullptr);
    const auto each = [&](int of_row, auto &&function) {
        const Range cells = {{sr->start_col, of_row}, {sr->end_col, of_row}};
        sheet_style_each_piece(sheet, &cells, [&](const QdlStyle *style, const Range &piece) {
            function(style, std::max(piece.start.col, sr->start_col), std::min(piece.end.col, sr->end_col));
        });
    };
    each(row, [&](const QdlStyle *style, int first, int last) { style_row_add(sr, style, first, last); });

    // The line at the row's edge may belong to a hidden row beside it.
    const auto join_hidden = [&](int hidden, MStyleElementType side, ByColumn<const StyleBorder *> &lines) {
        if (hidden < 0 || hidden >= SHEET_MAX_ROWS || !sheet_row_is_hidden(sheet, hidden))
            return;
        each(hidden, [&](const QdlStyle *style, int first, int last) {
            if (const StyleBorder *line = mstyle_get_border(style, side); is_real(line))
                for (int col = first; col <= last; ++col)
                    lines[col] = is_real(lines[col]) ? lines[col] : line;
        });
    };
    // Before the step, sr->bottom is this row's upper edge and next.bottom its lower one. Borders
    // of hidden rows only fill places that have no real border.
    join_hidden(row - 1, MSTYLE_BORDER_BOTTOM, sr->bottom);
    join_hidden(row + 1, MSTYLE_BORDER_TOP, sr->next.bottom);
}

// Works on next, so it belongs between loading the row and style_row_step. A width below 0 marks a
// hidden column: with 3 and 4 hidden, a real border left of 3 also shows left of 5, unless that
// has one.
void style_row_join_hidden_cols(StyleRow *sr, const ByColumn<double> &widths)
{
    for (int col = sr->start_col; col <= sr->end_col; ++col)
        if (const int first = col; widths[col] < 0) {
            while (col < sr->end_col && widths[col + 1] < 0)
                ++col;
            const StyleBorder *&line = sr->next.vertical[col + 1];
            if (!is_real(line) && is_real(sr->next.vertical[first]))
                line = sr->next.vertical[first];
        }
}

// Works on the current row, which region must contain, once the next row is loaded; otherwise that
// row's upper border could come back. For region rows 2 to 5, row 5 between neighbours 4 and 6
// loses its upper line and keeps its lower one.
void style_row_clear_inside(StyleRow *sr, const Range &region, int row_before, int row_after)
{
    const int first = std::max(region.start.col, sr->start_col), last = std::min(region.end.col, sr->end_col);
    for (int col = first; col <= last; ++col) {
        if (region.start.row <= row_before)
            sr->top[col] = nullptr;
        if (region.end.row >= row_after)
            sr->bottom[col] = nullptr;
        if (col > region.start.col)
            sr->vertical[col] = nullptr;
    }
    if (region.end.col > last)
        sr->vertical[last + 1] = nullptr;
}

void style_row_step(StyleRow *sr)
{
    // The order counts: the first swap saves the old vertical lines in above, the second brings in
    // those of next. The old lower line becomes the new upper one.
    std::swap(sr->above, sr->vertical);
    std::swap(sr->vertical, sr->next.vertical);
    std::swap(sr->top, sr->bottom);
    std::swap(sr->bottom, sr->next.bottom);
    std::swap(sr->styles, sr->next.styles);
    const StyleBorder *grid = line_of_the_grid(sr->hide_grid);
    // Joining keeps a real border that it finds, so lines left from an older row would show again.
    sr->next.vertical = sr->next.bottom = {sr->start_col, sr->end_col, grid};
}

// ---- What a range has in common

static void set_border(StyleBorder *&border, const StyleBorder *line)
{
    style_border_unref(std::exchange(border, style_border_ref(const_cast<StyleBorder *>(line))));
}

void sheet_style_get_uniform(const Sheet *sheet, const Range *r, QdlStyle **style, StyleBorder **borders)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(r != nullptr);
    g_return_if_fail(style != nullptr);
    g_return_if_fail(borders != nullptr);
    bool seen[STYLE_BORDER_EDGE_MAX];
    // A style passed in means that earlier ranges have been summed up already, so their borders
    // count as seen and this range is merged with them.
    std::fill(std::begin(seen), std::end(seen), *style != nullptr);
    if (!*style) {
        *style = mstyle_copy(sheet_style_get(sheet, r->start.col, r->start.row));
        for (int i = 0; i < STYLE_BORDER_EDGE_MAX; ++i)
            borders[i] = style_border_ref(style_border_none());
    }

    std::unordered_set<const QdlStyle *> styles;
    std::vector<bool> differs(r->end.row - r->start.row + 2); // from the row above, counted from the range's first row
    sheet_style_each_piece(sheet, r, [&](const QdlStyle *piece_style, const Range &piece) {
        if (styles.insert(piece_style).second)
            mstyle_compare(*style, piece_style);
        // For a range from row 10, a piece over rows 12 and 13 marks 2 and 4: the row where it
        // starts and the one after its end.
        differs[std::max(piece.start.row - r->start.row, 0)] = true;
        differs[std::min(piece.end.row, r->end.row) + 1 - r->start.row] = true;
    });
    for (const auto &[line, t] : {std::pair(STYLE_BORDER_REV_DIAG, MSTYLE_BORDER_REV_DIAGONAL),
                                  std::pair(STYLE_BORDER_DIAG, MSTYLE_BORDER_DIAGONAL)})
        set_border(borders[line], mstyle_get_border(*style, t));

    // The first line seen at a place stays while all others there are the same.
    const auto merge = [&](StyleBorderLocation place, const ByColumn<const StyleBorder *> &lines, int from, int to) {
        for (int col = from; col <= to; ++col) {
            // A null in borders is kept for places that differ, so no line and grid line count as
            // the same here.
            const StyleBorder *line = lines[col] ? lines[col] : style_border_none();
            if (!seen[place])
                set_border(borders[place], line);
            else if (borders[place] != line)
                set_border(borders[place], nullptr);
            seen[place] = true;
        }
    };
    const int first = r->start.col, last = r->end.col;
    StyleRow sr(first, last, sheet->hide_grid);
    if (r->start.row > 0) {
        sheet_style_get_row(sheet, r->start.row - 1, &sr);
        style_row_step(&sr);
    }
    for (int row = r->start.row; row <= r->end.row; ++row) {
        // In a run of rows that are alike, the second one tells all about the others.
        const int i = row - r->start.row;
        // With changes at rows 10 and 15, rows 10, 11, 15 and 16 are looked at; row 11's lower
        // line then stands for row 14's. The first row's piece marks index 0, so i - 1 isn't read
        // there.
        if (!differs[i] && !differs[i - 1])
            continue;
        sheet_style_get_row(sheet, row, &sr);
        style_row_step(&sr);
        merge(STYLE_BORDER_LEFT, sr.vertical, first, first);
        merge(STYLE_BORDER_RIGHT, sr.vertical, last + 1, last + 1);
        merge(row == r->start.row ? STYLE_BORDER_TOP : STYLE_BORDER_HORIZ, sr.top, first, last);
        merge(STYLE_BORDER_VERT, sr.vertical, first + 1, last);
    }
    if (r->end.row < SHEET_MAX_ROWS - 1)
        sheet_style_get_row(sheet, r->end.row + 1, &sr);
    merge(STYLE_BORDER_BOTTOM, sr.bottom, first, last);
}

// The style that fills most of a column, and the last of the columns that are alike.
static std::pair<const QdlStyle *, int> most_common(const Sheet *sheet, int col)
{
    struct Count {
        int rows, order;
    };
    std::unordered_map<const QdlStyle *, Count> counts;
    std::pair<const QdlStyle *, int> result = {nullptr, SHEET_MAX_COLS - 1};
    Count most = {0, 0};
    const Range cells = {{col, 0}, {col, SHEET_MAX_ROWS - 1}};
    sheet_style_each_piece(sheet, &cells, [&](const QdlStyle *style, const Range &piece) {
        // The order of first appearance settles ties, as the order of an unordered_map is
        // arbitrary.
        counts.try_emplace(style, Count{0, int(counts.size())}).first->second.rows += range_height(&piece);
        result.second = std::min(result.second, piece.end.col);
    });
    for (const auto &[style, count] : counts)
        if (count.rows > most.rows || (count.rows == most.rows && count.order < most.order)) {
            most = count;
            result.first = style;
        }
    return result;
}

const QdlStyle *sheet_style_most_common_in_col(const Sheet *sheet, int col)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    return most_common(sheet, col).first;
}

void sheet_style_get_extent(const Sheet *sheet, Range *r, const QdlStyle **most_common_in_cols)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(r != nullptr);
    if (most_common_in_cols)
        for (int col = 0; col < SHEET_MAX_COLS;) {
            const auto [style, last] = most_common(sheet, col);
            std::fill(most_common_in_cols + col, most_common_in_cols + last + 1, style);
            col = last + 1;
        }
    sheet_style_each_piece(sheet, nullptr, [&](const QdlStyle *style, const Range &piece) {
        if (!mstyle_visible_in_blank(style))
            return;
        // A visible piece widens r, but when common styles are given it lengthens r only if it
        // differs from one of them in its columns; otherwise a column coloured throughout would
        // stretch r to the last row.
        r->end.col = std::max(r->end.col, piece.end.col);
        if (!most_common_in_cols ||
            std::any_of(most_common_in_cols + piece.start.col, most_common_in_cols + piece.end.col + 1,
                        [&](const QdlStyle *common) { return common != style; }))
            r->end.row = std::max(r->end.row, piece.end.row);
    });
}

bool sheet_style_has_visible_content(const Sheet *sheet, const Range *src)
{
    bool visible = false;
    sheet_style_each_piece(
        sheet, src, [&](const QdlStyle *style, const Range &) { visible = visible || mstyle_visible_in_blank(style); });
    return visible;
}

QdlHLink *sheet_style_region_contains_link(const Sheet *sheet, const Range *r)
{
    g_return_val_if_fail(r != nullptr, nullptr);
    QdlHLink *link = nullptr;
    sheet_style_each_piece(sheet, r, [&](const QdlStyle *style, const Range &) {
        // The first link met is the result, without a reference for the caller.
        if (!link)
            link = mstyle_get_hlink(style);
    });
    return link;
}
