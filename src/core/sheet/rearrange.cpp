/*
 * Moves what stands in a range to other places in it, where a function gives the new place for
 * each old one. Cells go first, then comments, objects and, if asked for, formats; whatever else
 * refers to the range is told after that, and recalculation and drawing come last. No two cells
 * may be given the same place. The `Rearranged` record carries state from one run to the next: the
 * formulas that lost references, and whether border lines stay. A run that uses it again must
 * start from where the last one left the cells.
 */
#include "core/sheet/rearrange.h"

#include "core/formula/recalc.h"
#include "core/formula/rewrite.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/followed_range.h"
#include "core/sheet/scenario.h"
#include "core/sheet/sheet_update.h"
#include "core/style/table_lines.h"
#include "core/workbook/clipboard.h"

#include <algorithm>
#include <bitset>

using Place = std::function<CellPos(CellPos)>;

// Does nothing until it is replaced. It is called without a test, so it must not be set to null.
void (*control_follow_links)(SheetObject *control, const Place &place) = [](SheetObject *, const Place &) {};

// The positions are those after the last run, so this must happen before cells move again. The
// list is emptied at once, to take what the coming run cuts.
static void restore_cut_formulas(Sheet *sheet, std::vector<CutFormula> &cut)
{
    for (const CutFormula &formula : std::exchange(cut, {}))
        if (Cell *cell = sheet_cell_get(sheet, formula.pos.col, formula.pos.row))
            cell_set_expr(cell, formula.expr.get());
}

// A reference without a sheet reads the cell's own. One over several sheets counts as elsewhere
// only if the own sheet isn't among them: for indices 1 to 3, sheet 2 is inside and sheet 0 isn't.
// The two ends may come in either order.
bool is_read_elsewhere(const RangeRef &ref, const Sheet *own)
{
    if (!ref.a.sheet)
        return false;
    const Sheet *other = ref.b.sheet ? ref.b.sheet : ref.a.sheet;
    const auto [first, last] = std::minmax(ref.a.sheet->index_in_wb, other->index_in_wb);
    return other->workbook != own->workbook || own->index_in_wb < first || own->index_in_wb > last;
}

static void go_on_reading_elsewhere(Sheet *sheet, Cell *cell, const CellPos &before)
{
    // Relative references are offsets from the cell, so the way it went is taken off. A cell that
    // moves from row 5 to row 8 and reads row 3 has its offset changed from -2 to -5.
    const auto moved_back = [&](CellRef ref) {
        ref.row -= ref.row_relative ? cell->pos.row - before.row : 0;
        ref.col -= ref.col_relative ? cell->pos.col - before.col : 0;
        return ref;
    };
    const auto successor = [&](const RangeRef &ref) -> std::optional<RangeRef> {
        if (!is_read_elsewhere(ref, sheet))
            return {};
        return RangeRef{moved_back(ref.a), moved_back(ref.b)};
    };
    QdlExpr *expr = qdl_expr_replace_references(cell->base.expression, successor);
    if (!expr)
        return;
    // The links were made for the old expression, so they go while the cell still holds it.
    if (dependent_is_linked(&cell->base))
        dependent_unlink(&cell->base);
    qdl_expr_unref(std::exchange(cell->base.expression, expr));
}

// References that leave the sheet from the cell's new place become invalid.
static void link_at_new_place(Sheet *sheet, Cell *cell, const CellPos &before, std::vector<CutFormula> &cut)
{
    go_on_reading_elsewhere(sheet, cell, before);
    const QdlExprRewriteInfo info = {.kind = QDL_EXPR_REWRITE_RELOCATE, .pos = {cell->pos, sheet, &cell->base}};
    // This reference keeps the old expression alive through the relocation, so that it can be
    // compared and, if it was replaced, kept with the new position.
    const OwnedExpr old(qdl_expr_ref(cell->base.expression));
    cell_relocate(cell, &info);
    if (cell->base.expression != old.get())
        cut.push_back({cell->pos, OwnedExpr(qdl_expr_ref(old.get()))});
}

// Such a column looks the same afterwards. Whole sheets of one constant can be sorted by the few columns that hold others.
static bool stays_as_it_is(const Sheet *sheet, const Range &column, const Place &place)
{
    if (!sheet->cells.filled_pages || !sheet_column_is_constant(sheet, column))
        return false;
    // Changing rows within a column of one constant shows no difference, but a cell that goes to
    // another column does.
    for (CellPos pos = column.start; pos.row <= column.end.row; ++pos.row)
        if (place(pos).col != pos.col)
            return false;
    return true;
}

static void move_cells(Sheet *sheet, const Range &range, const Place &place, std::vector<CutFormula> &cut)
{
    std::bitset<SHEET_MAX_COLS> stays;
    for (int col = range.start.col; col <= range.end.col; ++col) {
        const Range column = {{col, range.start.row}, {col, range.end.row}};
        stays[col] = stays_as_it_is(sheet, column, place);
        if (!stays[col])
            sheet_give_records(sheet, column);
    }
    // The cells are collected first, since the store can't be changed while it is being walked.
    std::vector<std::pair<Cell *, CellPos>> moving; // with the place before
    sheet_each_record(sheet, range, [&](Cell *cell) {
        if (!stays[cell->pos.col] && !(place(cell->pos) == cell->pos))
            moving.emplace_back(cell, cell->pos);
    });
    // All cells leave the store before any comes back. If two change places, the first would
    // otherwise arrive where the second still stands. Removal also has to come before `pos`
    // changes.
    for (const auto &[cell, before] : moving)
        sheet_cell_remove_from_hash(sheet, cell);
    for (const auto &[cell, before] : moving) {
        cell->pos = place(before);
        sheet_cell_add_to_hash(sheet, cell);
    }
    // Formulas wait until every moved cell has its new place.
    for (const auto &[cell, before] : moving)
        if (cell_has_expr(cell))
            link_at_new_place(sheet, cell, before, cut);
}

static void move_comments(Sheet *sheet, const Range &range, const Place &place)
{
    if (sheet->sheet_objects.empty())
        return;
    for (SheetObject *so : sheet_objects_get(sheet, &range, cell_comment_get_type())) {
        const CellPos pos = place(so->anchor.cell_bound.start);
        cell_comment_set_cell(static_cast<QdlComment *>(so), &pos);
    }
}

static void move_objects(Sheet *sheet, const Range &range, const Place &place)
{
    // `place` is asked only about cells of the range; anything outside stays where it is.
    const Place follow = [&](CellPos pos) { return range_contains(&range, pos.col, pos.row) ? place(pos) : pos; };
    for (SheetObject *so : std::vector(sheet->sheet_objects)) {
        const auto [from, last] = sheet_object_cells(so);
        const CellPos to = follow(from);
        // A picture that reaches beyond its row, or its column, belongs to none of them.
        const bool is_in_one =
            (to.row == from.row || last.row == from.row) && (to.col == from.col || last.col == from.col);
        const bool is_control = so->flags & SO_FLAG_FORM_CONTROL;
        if (is_control && range_contains(&range, from.col, from.row)) // its cell may move alone
            control_follow_links(so, follow);
        // Form controls follow their cell at any size, pictures only if they lie in one row or
        // column as needed, and other objects stay.
        if (to == from || !(is_control || (so->flags & SO_FLAG_PICTURE && is_in_one)))
            continue;
        SheetObjectAnchor anchor = so->anchor;
        // The anchor can start a row above the first cell that counts. With the anchor in row 4,
        // `from` in row 5 and `to` in row 0, it would end up in row -1; begun in row 5 without an
        // offset, it ends in row 0.
        if (anchor.cell_bound.start.row < from.row && to.row == 0) { // there is nothing above that
            anchor.cell_bound.start.row = from.row;
            anchor.type[1] = SO_ANCHOR_FROM_START;
            anchor.offset[1] = 0;
        }
        if (!range_translate(&anchor.cell_bound, to.col - from.col, to.row - from.row))
            sheet_object_set_anchor(so, &anchor);
    }
}

// `unit` is the block that moves as one, and must divide the range evenly, or the last piece would
// reach beyond it. `lines_stay` is decided once and then kept for later runs.
static void move_formats(Sheet *sheet, const Range &range, const Place &place, const CellPos &unit,
                         std::optional<bool> &lines_stay)
{
    const int cols = range_width(&range), rows = range_height(&range);
    const StyleList formats = sheet_style_get_list(sheet, &range);
    if (std::ranges::all_of(formats, [&](const StyleRegion &region) {
            return (unit.col == cols || range_width(&region.range) == cols) &&
                   (unit.row == rows || range_height(&region.range) == rows);
        }))
        return; // all that change places look the same
    // A frame around one row goes along.
    if (!lines_stay)
        lines_stay = (unit.row == rows || sheet_has_same_lines(sheet, range, true)) &&
                     (unit.col == cols || sheet_has_same_lines(sheet, range, false));
    // All pieces are read before one is written, as a target may be the source of another. Only
    // the first cell of each piece is looked up in `place`.
    std::vector<std::pair<CellPos, StyleList>> moving;
    for (int row = range.start.row; row <= range.end.row; row += unit.row)
        for (int col = range.start.col; col <= range.end.col; col += unit.col)
            if (const CellPos target = place({col, row}); !(target == CellPos{col, row})) {
                const Range piece = {{col, row}, {col + unit.col - 1, row + unit.row - 1}};
                moving.push_back({target, sheet_style_get_list(sheet, &piece)});
            }
    for (const auto &[corner, styles] : moving)
        sheet_style_set_list(sheet, &corner, false, styles);
    // The lines return to where they were in `formats`, which was read before the move; the rest
    // of the format has moved.
    if (*lines_stay)
        sheet_lines_restore(sheet, range, formats,
                            {MSTYLE_BORDER_TOP, MSTYLE_BORDER_BOTTOM, MSTYLE_BORDER_LEFT, MSTYLE_BORDER_RIGHT});
}

void sheet_rearrange(Sheet *sheet, const Range &range, const Place &place, Rearranged &before,
                     const CellPos *format_unit)
{
    restore_cut_formulas(sheet, before.cut);
    move_cells(sheet, range, place, before.cut);
    move_comments(sheet, range, place);
    move_objects(sheet, range, place);
    // Without a unit the formats stay where they are.
    if (format_unit)
        move_formats(sheet, range, place, *format_unit, before.lines_stay);
    followed_ranges_rearrange(sheet, range, place);
    qdl_app_clipboard_rearranged(sheet, range);
    scenarios_rearrange(sheet, range, place);
    sheet_region_queue_recalc(sheet, &range);
    sheet_flag_status_update_range(sheet, &range);
    sheet_range_calc_spans(sheet, &range, SPAN_UPDATE_SPANS | SPAN_UPDATE_RERENDER);
}
