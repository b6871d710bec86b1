/*
 * Works out which columns each text of a row covers and keeps them with the row. rows_calc_spans
 * picks the rows, and row_calc_spans lays each one out from nothing: it walks the cells, lets
 * cell_calc_span measure a text and grow a Side to the left or right of it, and registers the
 * result. Growing asks row_span_get about the spans registered so far, so of two texts that could
 * use the same column the one met first gets it. At the end the old and new spans are compared to
 * find the columns to redraw.
 */
#include "core/sheet/text_span.h"

#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/sheet_update.h"
#include "core/style/sheet_style.h"

// Spans never overlap, so they stand in order from left to right.
struct RowSpans {
    std::vector<CellSpanInfo> spans;
};

void row_spans_free(RowSpans *spans)
{
    delete spans;
}

// The answer points into the row's vector, so it may dangle once a span is registered or
// unregistered in this row.
const CellSpanInfo *row_span_get(const ColRowInfo *ri, int col)
{
    g_return_val_if_fail(ri != nullptr, nullptr);
    if (ri->spans)
        for (const CellSpanInfo &span : ri->spans->spans)
            if (span.left <= col && col <= span.right)
                return &span;
    return nullptr;
}

void cell_register_span(Cell *cell, int left, int right)
{
    g_return_if_fail(cell != nullptr);
    g_return_if_fail(left <= right);
    if (left == right)
        return;
    ColRowInfo *ri = cell_row_info(cell);
    // Columns that another text covers stay with it.
    for (int col = left; col <= right; ++col)
        if (row_span_get(ri, col)) {
            g_critical("%s: column %d is covered already", G_STRFUNC, col);
            // This ends the loop too, as col then lies beyond right. A text for columns 2 to 5
            // that finds 4 covered is recorded for 2 and 3; if 2 itself is covered, right becomes
            // 1 and nothing is recorded.
            right = col - 1;
        }
    if (left > right)
        return;
    if (!ri->spans)
        ri->spans.reset(new RowSpans);
    std::vector<CellSpanInfo> &spans = ri->spans->spans;
    // The first span that begins further right, or the end: inserting before it keeps the order.
    const auto place =
        std::find_if(spans.begin(), spans.end(), [&](const CellSpanInfo &span) { return span.left > left; });
    spans.insert(place, {cell, left, right});
}

void cell_unregister_span(Cell *cell)
{
    g_return_if_fail(cell != nullptr);
    ColRowInfo *ri = cell_row_info(cell);
    g_return_if_fail(ri != nullptr);
    if (!ri->spans)
        return;
    std::vector<CellSpanInfo> &spans = ri->spans->spans;
    const auto own = std::ranges::find(spans, cell, &CellSpanInfo::cell);
    if (own == spans.end())
        return;
    sheet_redraw_region(cell->base.sheet, own->left, ri->pos, own->right, ri->pos);
    spans.erase(own);
}

void row_destroy_span(ColRowInfo *ri)
{
    if (ri)
        ri->spans.reset();
}

// ---- How far a text reaches

Cell *cell_that_may_overflow(Cell *cell)
{
    // Other cells are handed back as they are, even empty ones. The tests below are for passing
    // cells, so that sheet_cell_get is asked only for a text with a free neighbour.
    if (!(cell->base.flags & CELL_PASSING))
        return cell;
    const Sheet *sheet = cell->base.sheet;
    const auto [col, row] = cell->pos;
    if (cell_is_empty(cell) || (!sheet->display_formulas && cell_is_number(cell)))
        return nullptr;
    // A hidden column counts as free, since Side walks on through it to columns that may have
    // room.
    const auto is_blocked = [&](int beside) {
        return beside < 0 || beside >= SHEET_MAX_COLS ||
               (!sheet_col_is_hidden(sheet, beside) && !sheet_is_cell_empty(sheet, beside, row));
    };
    return is_blocked(col - 1) && is_blocked(col + 1) ? nullptr : sheet_cell_get(sheet, col, row);
}

namespace
{

// One side of a text that grows column by column.
struct Side {
    const Sheet *sheet;
    const Cell *cell;
    int step;  // 1 to the right, -1 to the left
    int limit; // the first column that can't be reached
    int reached;
    // Runs ahead of `reached` over hidden columns, so that a span ends at a column that was taken
    // in and not at a hidden one.
    int position;
    int margin; // of the last column that counted, on the side of the next
    bool ended = false;

    Side(const Cell *cell, int step, int limit)
        : sheet(cell->base.sheet), cell(cell), step(step), limit(limit), reached(cell->pos.col),
          position(cell->pos.col), margin(outer_margin(cell_col_info(cell)))
    {
    }

    int outer_margin(const ColRowInfo *ci) const { return step > 0 ? ci->margin_b : ci->margin_a; }
    int inner_margin(const ColRowInfo *ci) const { return step > 0 ? ci->margin_a : ci->margin_b; }

    // Another text's span blocks even where the column's own cell is empty, while a span of this
    // same cell doesn't. A formula blocks even when its result is empty.
    bool is_blocked(int col) const
    {
        const CellSpanInfo *span = row_span_get(cell_row_info(cell), col);
        if (span && span->cell != cell)
            return true;
        const Cell *other = sheet_cell_get(sheet, col, cell->pos.row);
        return other && (!cell_is_empty(other) || cell_has_expr(other));
    }

    // The next column out: null when it is hidden, and the walk goes on, or when the side has ended.
    const ColRowInfo *advance()
    {
        position += step;
        if (position == limit) {
            ended = true;
            return nullptr;
        }
        const ColRowInfo *ci = sheet_col_get_info(sheet, position);
        if (!ci->is_seen())
            return nullptr;
        if (is_blocked(position)) {
            ended = true;
            return nullptr;
        }
        return ci;
    }

    // Takes the column in; the answer is how much of the text it holds.
    int take(const ColRowInfo *ci)
    {
        // The text runs on over the margins between two columns, so the outer one of the column
        // before and the inner one of this are won back. With 64 pixels and margins of 2
        // throughout, that is 64 - 2 - 2 + 2 + 2 - 1 = 63.
        const int room = ci->size_pixels - ci->margin_a - ci->margin_b + margin + inner_margin(ci) - 1;
        reached = position;
        margin = outer_margin(ci);
        return room;
    }
};

} // namespace

static void grow(Side &side, int rest)
{
    while (rest > 0 && !side.ended) {
        if (const ColRowInfo *ci = side.advance())
            rest -= side.take(ci);
        else if (!side.ended) // hidden columns lend their margin here
            side.margin = side.outer_margin(sheet_col_get_info(side.sheet, side.position));
    }
}

// Both sides grow together, a column each in turn; a side that is blocked needs no more.
static void grow_centred(Side &left, Side &right, int rest)
{
    // An odd pixel goes to the left: 7 is split into 4 and 3.
    int left_rest = rest - rest / 2, right_rest = rest / 2;
    const auto step = [](Side &side, int &side_rest) {
        if (side.ended)
            return;
        if (const ColRowInfo *ci = side.advance())
            side_rest -= side.take(ci);
        // The other side doesn't take over what this one couldn't place. Without the zero the loop
        // below would never end, since a side that has ended takes in nothing more.
        if (side.ended)
            side_rest = 0;
    };
    while (left_rest > 0 || right_rest > 0) {
        step(left, left_rest);
        step(right, right_rest);
    }
}

// The alignment of the neighbours decides here, not the width of the text: free columns are taken
// in up to the first seen one that is aligned otherwise, and hidden ones are passed over.
static void grow_across_selection(Side &side, int row)
{
    while (!side.ended) {
        const ColRowInfo *ci = side.advance();
        if (!ci)
            continue;
        if (mstyle_get_align_h(sheet_style_get(side.sheet, side.position, row)) != HALIGN_CENTER_ACROSS_SELECTION)
            return;
        side.take(ci);
    }
}

// Both results begin as the cell's own column, so the returns after that mean that the text stays
// within it.
void cell_calc_span(const Cell *cell, int *col1, int *col2)
{
    g_return_if_fail(cell != nullptr);
    *col1 = *col2 = cell->pos.col;
    const Sheet *sheet = cell->base.sheet;
    if (sheet && (cell->base.flags & CELL_MERGE_CORNER || (!sheet->display_formulas && cell_is_number(cell))))
        return;
    const QdlStyle *style = cell_get_mstyle(cell);
    const StyleHAlignFlags align = style_default_halign(style, cell);
    const ColRowInfo *ci = cell_col_info(cell);
    if (cell_is_empty(cell) || !ci->is_seen())
        return;

    int width = cell_rendered_width(cell);
    if (align == HALIGN_LEFT || align == HALIGN_RIGHT)
        width += cell_rendered_offset(cell);
    const int room = ci->size_pixels - ci->margin_a - ci->margin_b;
    // `rest` below is above zero just when this test of the width fails. In a column of 64 pixels
    // with margins of 2, room is 60: a width of 59 still fits, while 100 leaves a rest of 41, for
    // which one free neighbour of the same size is enough.
    if (align != HALIGN_CENTER_ACROSS_SELECTION && (mstyle_get_wrap_text(style) || width <= room - 1))
        return;
    if (align == HALIGN_FILL || align == HALIGN_JUSTIFY || mstyle_get_align_v(style) == VALIGN_JUSTIFY)
        return;

    if (sheet_merge_contains_pos(sheet, &cell->pos)) // and covered: files may have such cells
        return;

    const Range *merged_left, *merged_right;
    sheet_merge_get_adjacent(sheet, &cell->pos, &merged_left, &merged_right);
    Side left(cell, -1, merged_left ? merged_left->end.col : -1);
    Side right(cell, 1, merged_right ? merged_right->start.col : SHEET_MAX_COLS);
    const int rest = width - room + 1;
    switch (align) {
    case HALIGN_LEFT:
        grow(right, rest);
        break;
    case HALIGN_RIGHT:
        grow(left, rest);
        break;
    case HALIGN_CENTER:
        if (cell->value->type == VALUE_ERROR) // its sentence is read from its beginning: see cell_calc_layout
            grow(right, rest);
        else
            grow_centred(left, right, rest);
        break;
    case HALIGN_CENTER_ACROSS_SELECTION:
        grow_across_selection(left, cell->pos.row);
        grow_across_selection(right, cell->pos.row);
        break;
    default:
        g_warning("Unknown horizontal alignment type %d.", align);
    }
    *col1 = left.reached;
    *col2 = right.reached;
}

// The columns of all spans that only one of the two has; the first lies behind the last where there are none.
static ColRowIndex difference(const RowSpans *before, const RowSpans *after)
{
    static const std::vector<CellSpanInfo> none;
    const auto &old_spans = before ? before->spans : none, &new_spans = after ? after->spans : none;
    ColRowIndex columns = {SHEET_MAX_COLS, -1};
    const auto widen = [&](const std::vector<CellSpanInfo> &spans, const std::vector<CellSpanInfo> &others) {
        for (const CellSpanInfo &span : spans)
            if (std::ranges::find(others, span) == others.end())
                columns = {std::min(columns.first, span.left), std::max(columns.last, span.right)};
    };
    // Looking both ways finds texts that are gone as well as new ones. A span that grew from
    // columns 2 to 4 into 2 to 6 has no equal in the other list either way, and the result is 2 to
    // 6.
    widen(old_spans, new_spans);
    widen(new_spans, old_spans);
    return columns;
}

void row_calc_spans(ColRowInfo *ri, Sheet *sheet)
{
    g_return_if_fail(ri != nullptr);
    // The old spans are taken out before the walk, as is_blocked would otherwise stop texts at
    // places from the last layout.
    const auto before = std::move(ri->spans);
    int next = 0; // columns before it are covered
    sheet_look_at_cells(sheet, {{0, ri->pos}, {sheet->cols.max_used, ri->pos}}, [&](Cell *looked_at) {
        if (looked_at->pos.col < next)
            return;
        Cell *cell = cell_that_may_overflow(looked_at);
        if (!cell)
            return;
        if (!cell_is_rendered(cell))
            cell_render_value(cell, true);
        const Range *merged = cell->base.flags & CELL_MERGE_CORNER ? sheet_merge_is_corner(sheet, &cell->pos) : nullptr;
        if (merged) {
            next = merged->end.col + 1;
            return;
        }
        int left, right;
        cell_calc_span(cell, &left, &right);
        if (left != right) {
            cell_register_span(cell, left, right);
            next = right + 1;
        }
    });
    ri->needs_respan = false;
    const ColRowIndex changed = difference(before.get(), ri->spans.get());
    if (changed.first <= changed.last)
        sheet_redraw_region(sheet, changed.first, ri->pos, changed.last, ri->pos);
}

void rows_calc_spans(Sheet *sheet, int first_row, int last_row)
{
    colrow_foreach(sheet->rows, first_row, last_row, [&](ColRowInfo *ri) {
        // A hidden row keeps its mark, so a later call that finds it seen lays it out.
        if (ri->needs_respan && ri->is_seen())
            row_calc_spans(ri, sheet);
        return false;
    });
}
