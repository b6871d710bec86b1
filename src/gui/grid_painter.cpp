/*
 * Paints the cells of one pane that touch a given area. The area's pixels become a range of cells,
 * cut off at the end of `bound`, and the inherited paint() goes through its rows by way of the
 * overrides. For a row, begin_row settles how its columns look and paints the merged regions that
 * come into view there; texts then paints the letters and notes where lines between cells meet the
 * divider. paint_dividers reads the notes left by the last row, so it has to follow paint().
 * Looks, widths and lines are shared with the base class.
 */
#include "gui/grid_painter.h"

#include "core/sheet/cell_draw.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/text_span.h"
#include "core/style/border_draw.h"
#include "core/style/fill_pattern.h"
#include "core/workbook/selection.h"
#include "gui/grid_canvas.h"
#include "gui/scrolling.h"
#include "gui/workbook_control_gui.h"
#include "widgets/cell_painter.h"

#include <algorithm>

namespace
{

struct Area {
    Range cells;
    int x, y; // the first pixel of the first cell
};

class GridPainter final : public CellPainter {
public:
    GridPainter(cairo_t *cr, const QdlCanvas *gcanvas, const Area &area, const Range &bound);
    void paint_dividers() const;

private:
    int size(bool is_cols, int index) const override;
    // begin_row and cell_texts strike lines out of this row again, where a merged region or a long
    // text lies over them.
    void enter_styles(int row) override { sheet_style_get_row(sheet, row, &lines); }
    void begin_row(int row, int before, int after, int y) override;
    void texts(int row, int y) override;
    void cell_texts(int row, int y);

    int distance(bool is_cols, int from, int to) const
    {
        return sheet_colrow_get_distance_pixels(sheet, is_cols, from, to);
    }
    void text(Cell *cell, int x, int y, int width, int height, int centre) const;
    void merged_region(const Range &region, int row, int y) const;
    void row_divider(int row, int x, int y, int width) const;

    const QdlCanvas *gcanvas;
    const SheetView *sv;
    Sheet *sheet;
    // Held by reference: the caller's range has to outlive the painter.
    const Range &bound;
    const Cell *edited = nullptr; // what is being typed covers it
    std::vector<Range> selected;  // what of the selection is here
    std::vector<Range> merged;    // by their first rows
    // How many of `merged` have been reached. It does not go back, so rows have to come in
    // ascending order.
    size_t merged_begun = 0;
    std::vector<int> crossings; // where lines between the last row's cells are painted, over the divider
};

// `merged` is built from `sheet` and from the base's `cells`, so `sheet` must stay declared before
// it. Among objects `selected` stays empty, and no cell is painted as selected.
GridPainter::GridPainter(cairo_t *cr, const QdlCanvas *gcanvas, const Area &area, const Range &bound)
    : CellPainter(cr, area.cells, area.x, area.y, gcanvas->scg->sheet->hide_grid), gcanvas(gcanvas),
      sv(gcanvas->scg->view), sheet(gcanvas->scg->sheet), bound(bound), merged(sheet_merge_get_overlap(sheet, &cells))
{
    const SheetControlGUI *scg = gcanvas->scg;
    if (!scg_is_among_objects(scg))
        std::ranges::copy_if(sv->selections, std::back_inserter(selected),
                             [&](const Range &r) { return range_overlap(&r, &cells); });
    std::ranges::sort(merged, {}, [](const Range &region) { return region.start.row; });
    if (const WorkbookControlGUI *wbcg = scg_get_wbcg(scg))
        if (const auto cell = wbcg_edited_cell(wbcg); cell && cell->sheet == sheet)
            edited = sheet_cell_get(sheet, cell->range.start.col, cell->range.start.row);
}

int GridPainter::size(bool is_cols, int index) const
{
    const ColRowInfo *info = sheet_colrow_get_info(sheet, index, is_cols);
    // Hidden ones take no pixels, but keep their index.
    return info->is_seen() ? info->size_pixels : 0;
}

// ---- The selection and merged regions

void GridPainter::merged_region(const Range &region, int row, int y) const
{
    if (sheet_col_is_hidden(sheet, region.start.col))
        return;
    // Both may lie before the painted part, when the region begins left of it or above it. The
    // text is still laid out from there, so that it stays in place whichever part is repainted.
    const int left = first_x + distance(true, cells.start.col, region.start.col),
              top = y + distance(false, row, region.start.row);
    const int width = distance(true, region.start.col, region.end.col + 1);
    const int height = distance(false, region.start.row, region.end.row + 1);
    const QdlStyle *style = sheet_style_get(sheet, region.start.col, region.start.row);
    // The region with the edit position stays plain, like a single cell being edited. Of the
    // others, one counts as selected when the selection holds it whole.
    const bool is_selected =
        !selected.empty() && !(sv->edit_pos == region.start) && sv_is_full_range_selected(sv, &region);
    if (quadrel_background_set_gc(style, cr, is_selected) || is_selected) {
        // Only what is seen: the region may be higher than cairo can count.
        const int from_x = std::max(left, first_x), from_y = std::max(top, y);
        const int to_x = std::min(left + width, end_x), rows = std::min(region.end.row, cells.end.row) + 1;
        cairo_rectangle(cr, from_x, from_y, to_x - from_x + 1, distance(false, row, rows) + 1);
        cairo_fill(cr);
    }
    // Comes after the background, which would cover it, and before the text, whose letters may
    // reach over it.
    row_divider(region.end.row, left, top + height, width);
    Cell *cell = sheet_cell_get(sheet, region.start.col, region.start.row);
    if (cell && !cell_is_empty(cell) && cell != edited) {
        const ColRowInfo *col_info = cell_col_info(cell), *row_info = cell_row_info(cell);
        text(cell, left, top, width - int(col_info->margin_a + col_info->margin_b) - 1,
             height - int(row_info->margin_a + row_info->margin_b) - 1, -1);
    }
    style_border_draw_diag(style, cr, left, top, left + width, top + height);
}

void GridPainter::begin_row(int row, int before, int after, int y)
{
    const auto mark = [&](const Range &r, Look look) {
        for (int col = std::max(r.start.col, cells.start.col); col <= std::min(r.end.col, cells.end.col); ++col)
            looks[col] = look;
    };
    // The order decides: the edit position takes back the selection's look, and a merged region
    // then overrides both, since merged_region has painted its background already.
    for (const Range &r : selected)
        if (r.start.row <= row && row <= r.end.row)
            mark(r, SELECTED);
    if (const auto &[col, edit_row] = sv->edit_pos; edit_row == row && cells.start.col <= col && col <= cells.end.col)
        looks[col] = PLAIN;

    // A region that began above the first painted row is caught up with there: one over rows 3 to
    // 8 is painted at row 5 if painting starts at 5. One that ended before this row is passed
    // over.
    for (; merged_begun < merged.size() && merged[merged_begun].start.row <= row; ++merged_begun)
        if (merged[merged_begun].end.row >= row)
            merged_region(merged[merged_begun], row, y);
    // Those that have begun go on covering their columns down to their last row, long after they
    // were painted.
    for (size_t i = 0; i < merged_begun; ++i)
        if (merged[i].end.row >= row) {
            mark(merged[i], COVERED);
            style_row_clear_inside(&lines, merged[i], before, after);
        }
}

// ---- Between what is frozen and what scrolls

// The part of the line that lies in the last frozen row, where letters reach down to: they are painted after it. `y`: where
// the row ends.
void GridPainter::row_divider(int row, int x, int y, int width) const
{
    // Distances are compared instead of indexes because rows at the end may be hidden. If `bound`
    // ends at row 5 and row 5 is hidden, both distances from row 4 are row 4's height, and row 4
    // carries the divider.
    if (gcanvas->pane->index < 2 || distance(false, row, bound.end.row + 1) != distance(false, row, row + 1))
        return;
    rgb16_set_source(gs_dark_gray, cr);
    cairo_rectangle(cr, x, y - 1, width, 1);
    cairo_fill(cr);
}

// The other part takes the place of the lines between the cells.
void GridPainter::paint_dividers() const
{
    static constexpr int width = 3;
    const int pane = gcanvas->pane->index;
    rgb16_set_source(gs_dark_gray, cr);
    // `crossings` holds what the last call of texts left, so the row test makes sure that this was
    // the row at the divider.
    if (pane >= 2 && cells.end.row >= bound.end.row)
        for (const int x : crossings)
            cairo_rectangle(cr, x, end_y - 1, 1, 1);
    if (pane < 2 && gcanvas->scg->pane[3].is_active && cells.start.row <= gcanvas->top_left.row)
        cairo_rectangle(cr, first_x, gcanvas->top_left_px.row, end_x - first_x, 1);
    // The last of the three pixels is `end_x` itself: with `end_x` 200 the bar covers 198 to 200.
    if ((pane == 1 || pane == 2) && cells.end.col >= bound.end.col)
        cairo_rectangle(cr, end_x - width + 1, first_y, width, end_y - first_y);
    cairo_fill(cr);
}

// ---- Texts

void GridPainter::text(Cell *cell, int x, int y, int width, int height, int centre) const
{
    // Pango counts 1024 units to a pixel, so this comes to 2^30, which an int still holds.
    static constexpr int most = 1 << 20; // what fits into Pango's units; merged rows may be higher
    // Values are rendered when they are first to be seen; cell_draw needs the result.
    if (!cell_is_rendered(cell))
        cell_render_value(cell, true);
    cell_draw(cell, cr, x, y, width, std::min(height, most), centre);
}

void GridPainter::texts(int row, int y)
{
    const auto each_open = [&](auto &&act) { // not merged with others
        for (int col = cells.start.col, x = first_x; col <= cells.end.col; x += std::max(int(widths[col]), 0), ++col)
            if (looks[col] != COVERED && widths[col] > 0)
                act(col, x);
    };
    const int end = y + size(false, row);
    // The whole row gets its divider before any letter is painted, or a cell's divider would cut
    // through text from its neighbour.
    each_open([&](int col, int x) { row_divider(row, x, end, int(widths[col])); });
    cell_texts(row, y);
    // Noted after cell_texts, which removes the lines that a text runs over. Starting afresh for a
    // row leaves those of the last one in the end.
    crossings.clear();
    each_open([&](int col, int x) {
        if (lines.vertical[col])
            crossings.push_back(x);
    });
}

void GridPainter::cell_texts(int row, int y)
{
    ColRowInfo *info = sheet_row_get(sheet, row);
    if (!info) // no cells either
        return;
    // Spans may be out of date after a change; they are needed right below to tell which cell's
    // text covers a column.
    if (info->needs_respan)
        row_calc_spans(info, sheet);
    int x = first_x;
    for (int col = cells.start.col; col <= cells.end.col; x += std::max(int(widths[col]), 0), ++col) {
        if (const CellSpanInfo *span = row_span_get(info, col)) {
            // Also done for the edited cell, before it is skipped.
            if (col > span->left)
                lines.vertical[col] = nullptr;
            // Once, when all that lies below it is there.
            if (span->cell == edited || (col < span->right && col < cells.end.col))
                continue;
            // Painting waits for the last column of the span that is in the area: for a span over
            // columns 2 to 5 and an area that ends at 4, it happens at 4. From there `x` is taken
            // back to the span's left edge. The last argument is the middle of the cell's own
            // column, counted from that edge.
            const ColRowInfo *own = cell_col_info(span->cell);
            const int before = distance(true, span->left, span->cell->pos.col);
            text(span->cell, x - distance(true, span->left, col), y,
                 distance(true, span->left, span->right + 1) - int(own->margin_a + own->margin_b) - 1, -1,
                 before + own->size_pixels / 2);
        } else if (widths[col] > 0 && looks[col] != COVERED) {
            if (Cell *cell = sheet_cell_get(sheet, col, row); cell && cell != edited && !cell_is_empty(cell))
                text(cell, x, y, -1, -1, -1);
        }
    }
}

} // namespace

void grid_paint(cairo_t *cr, const QdlCanvas *gcanvas, const cairo_rectangle_int_t &area, const Range &bound)
{
    // Lines and the selection's background reach over the edges of their cells.
    Area touched;
    // Two pixels more on either side bring in the neighbours whose lines and backgrounds reach
    // into the area.
    touched.cells.start = {qdl_canvas_find_col(gcanvas, area.x - 2, &touched.x),
                           qdl_canvas_find_row(gcanvas, area.y - 2, &touched.y)};
    touched.cells.end = {std::min(qdl_canvas_find_col(gcanvas, area.x + area.width + 2, nullptr), bound.end.col),
                         std::min(qdl_canvas_find_row(gcanvas, area.y + area.height + 2, nullptr), bound.end.row)};
    const auto &[start, end] = touched.cells;
    // The start is not cut at `bound`, so an area beyond its end gives a start after the end, and
    // there is nothing to paint.
    if (start.col > end.col || start.row > end.row || !range_overlap(&touched.cells, &bound))
        return;
    sheet_style_update_grid_color(gcanvas->scg->sheet);
    GridPainter painter(cr, gcanvas, touched, bound);
    painter.paint();
    painter.paint_dividers();
}
