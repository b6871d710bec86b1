/*
 * Pastes a copied region over a target in whole tiles, and puts saved regions back for undo.
 * clipboard_paste_region gathers what the helpers need in one Paste, lets `check` refuse before
 * anything changes, clears the target, runs paste_tiles and then has the sheet catch up. Target
 * rows are counted as indexes into `places`, which leaves out rows that a filter hides; `place`
 * turns them into rows of the sheet, and each_part splits a range where rows are missing between.
 * Constants may arrive as whole ranges, while formulas go cell by cell through changed_copy and
 * are then relocated.
 */
#include "core/sheet/paste_region.h"

#include "base/text.h"
#include "core/format/format.h"
#include "core/format/quantity.h"
#include "core/formula/eval.h"
#include "core/formula/eval_pos.h"
#include "core/formula/format_suggest.h"
#include "core/formula/name.h"
#include "core/formula/recalc.h"
#include "core/formula/rewrite.h"
#include "core/io/cmd_context.h"
#include "core/io/refusal.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/copied_reads.h"
#include "core/sheet/filter.h"
#include "core/sheet/autofit.h"
#include "core/sheet/merge.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/sheet_copy.h"
#include "core/sheet/sheet_update.h"
#include "core/style/hyperlink.h"
#include "core/style/style_row.h"
#include "core/style/table_lines.h"
#include "core/style/validation.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <deque>
#include <ranges>

// The list of rows is left empty, which places_of takes for all rows of the range.
PasteTarget *paste_target_init(PasteTarget *pt, Sheet *sheet, const Range *range, PasteFlags flags)
{
    *pt = {sheet, *range, flags};
    return pt;
}

static constexpr PasteFlags PASTE_ANY_CONTENT = PASTE_CONTENT | PASTE_AS_VALUE | PASTE_LINK;

namespace
{
// One paste as it runs. A tile is the block that the region covers once.
struct Paste {
    const CellRegion *region;
    Sheet *sheet;
    PasteFlags flags;
    Range target;   // what is pasted over: whole tiles
    int cols, rows; // of a tile
    QdlCmdContext *cc;
    int days = 0; // by which dates are shifted
    // The target's rows, as if nothing lay between them: a filter may hide others there. Tiles and what is in them count these.
    std::vector<int> places;

    // With places {2, 3, 7}, row 1 lies at 3. Outside the list the distance to the nearer end
    // counts on: row -1 lies at 2 - 1 = 1, and row 4 at 7 + 4 - 2 = 9.
    int place(int row) const // which may lie beside them
    {
        const int last = int(places.size()) - 1;
        return row < 0 ? places.front() + row : row > last ? places.back() + row - last : places[size_t(row)];
    }
    CellPos place(const CellPos &pos) const { return {pos.col, place(pos.row)}; }
    // Places rise, so equal distances mean that no row is missing between. With {2, 3, 7}, rows 0
    // and 1 are together, but 0 and 2 are not: 7 - 2 is 5 instead of 2.
    bool are_together(int first, int last) const { return place(last) - place(first) == last - first; }
};
} // namespace

static std::vector<int> places_of(const PasteTarget &pt)
{
    std::vector<int> places;
    for (const auto &[first, last] :
         pt.rows.empty() ? ColRowIndexList{{pt.range.start.row, pt.range.end.row}} : pt.rows)
        for (int row = first; row <= last; ++row)
            places.push_back(row);
    return places;
}

// `function(part)` for what lies together of a range.
template <class Function>
static void each_part(const Paste &paste, const Range &range, Function &&function)
{
    // Once a row is no longer together with `first`, none after it is, so the end of the part is
    // found by halving. A row is always together with itself, so each round goes on by at least
    // one. Places {2, 3, 7} give the parts 2 to 3 and 7.
    for (int first = range.start.row, next; first <= range.end.row; first = next) {
        const auto rows = std::views::iota(first, range.end.row + 1);
        next = first + int(std::ranges::partition_point(rows, [&](int row) { return paste.are_together(first, row); }) -
                           rows.begin());
        function(Range{{range.start.col, paste.place(first)}, {range.end.col, paste.place(next - 1)}});
    }
}

// A column may be selected in one sheet and pasted over one in another, where a filter hides more rows, or fewer.
static bool goes_to_the_end(const Paste &paste)
{
    // Then clipboard_paste_region makes the whole target a single tile, and its height needs to be
    // no multiple of what was copied. The rows that the selection meant must still find room among
    // the places.
    const CellRegion *region = paste.region;
    const int rows = cellregion_meant_size(region).row;
    return paste.target.end.row == SHEET_MAX_ROWS - 1 && !(paste.flags & (PASTE_TRANSPOSE | PASTE_RESTORE)) &&
           rows < region->rows && rows <= int(paste.places.size());
}

static Range whole_target(const Paste &paste)
{
    // Columns are those of the sheet, but rows are counted from 0 as places. Callers turn them
    // into sheet rows with `place` or each_part.
    return {{paste.target.start.col, 0}, {paste.target.end.col, int(paste.places.size()) - 1}};
}

// Constants arrive as they are, each in its place or computed with what is there. What is alike is then pasted as one.
static bool keeps_constants(const Paste &paste)
{
    // A link puts a formula in the constant's place, turning changes where each one goes, and a
    // shift of dates depends on each cell's format: all three need the cells one by one.
    return !(paste.flags & (PASTE_LINK | PASTE_TRANSPOSE)) && !paste.days;
}

// A single row of constants gives all cells of a column the same, however high the target is.
static bool fills_columns(const Paste &paste)
{
    // A formula that arrives as one rules this out, since it may read other cells in each row. So
    // do merged regions, and cells without a record, which bring a text to be entered.
    return keeps_constants(paste) && paste.region->rows == 1 && paste.region->merged.empty() &&
           paste.region->filled.empty() && std::ranges::all_of(paste.region->content, [&](const CellCopy &copy) {
               return copy.cell && (!cell_has_expr(copy.cell.get()) || !(paste.flags & PASTE_CONTENT)) &&
                      copy.row_offset == 0 && copy.col_offset >= 0 && copy.col_offset < paste.cols;
           });
}

static Outcome refuse(QdlCmdContext *cc, const std::string &reason)
{
    qdl_cmd_context_refuse(cc, reason);
    return Outcome::REFUSED;
}

// Whether an array formula would arrive with rows between its own. Of one that turns the values come.
static bool tears_array(const Paste &paste)
{
    const int count = int(paste.places.size());
    // Rows without gaps tear nothing, which settles most pastes before any cell is looked at.
    if (paste.are_together(0, count - 1) || paste.flags & PASTE_TRANSPOSE)
        return false;
    return std::ranges::any_of(paste.region->content, [&](const CellCopy &copy) {
        const QdlExpr *array = copy.cell ? cell_is_array(copy.cell.get()) : nullptr;
        // An array is asked about at its top row, once for each tile. One of 3 rows at offset 0
        // over places {2, 3, 7} is torn, as its last row would arrive at 7 instead of 4.
        for (int row = copy.row_offset; array && array->array.y == 0 && row < count; row += paste.rows)
            if (!paste.are_together(row, row + array->array.rows - 1))
                return true;
        return false;
    });
}

// Runs before the first change to the sheet, so a refusal leaves everything as it was. It expects
// `cols` and `rows` to be swapped already for a transposed paste.
static Outcome check(const Paste &paste)
{
    if (paste.flags & PASTE_LINK && !IS_SHEET(paste.region->origin_sheet))
        return refuse(paste.cc, _("What was copied stands in no open workbook, so nothing can refer to it."));
    const int width = range_width(&paste.target), height = int(paste.places.size());
    // The loops over tiles go on in steps of `cols` and `rows`, so without a whole multiple the
    // last tile would reach beyond the target.
    if (paste.cols < 1 || width % paste.cols)
        return refuse(paste.cc,
                      text_printf(_("The number of selected columns, %d, is no multiple of the %d that were copied.\n\n"
                                    "Try selecting a single cell or an area of the same shape and size."),
                                  width, paste.cols));
    if (paste.rows < 1 || height % paste.rows)
        return refuse(
            paste.cc,
            text_printf(height == range_height(&paste.target)
                            ? _("The number of selected rows, %d, is no multiple of the %d that were copied.\n\n"
                                "Try selecting a single cell or an area of the same shape and size.")
                            : _("%d rows are seen here, which is no multiple of the %d that were copied.\n\n"
                                "Try selecting a single cell or an area of the same shape and size."),
                        height, paste.rows));
    if (paste.flags & PASTE_CONTENT && !(paste.flags & PASTE_RESTORE) &&
        (paste.region->not_as_content || tears_array(paste)))
        return refuse(paste.cc, _("Content can only be pasted by value or by link."));
    if (paste.target.end.col >= SHEET_MAX_COLS || paste.target.end.row >= SHEET_MAX_ROWS)
        return refuse(paste.cc, _("There isn't enough room: the result would reach beyond the sheet."));
    // Looks alone make no cells, and an undo isn't refused for its size.
    if (!(paste.flags & PASTE_ANY_CONTENT) || paste.flags & PASTE_RESTORE)
        return Outcome::DONE;
    // Two counts are kept for one tile: cells that arrive singly, and cells that are covered by
    // the fill of a range.
    uint64_t cells = paste.region->content.size(), filled = 0;
    for (const auto &[range, constant] : paste.region->filled)
        filled += uint64_t(range_width(&range)) * range_height(&range);
    // Here the region has no filled ranges, so `filled` is 0 and swapping counts all its constants
    // as fills. Where constants have to be changed on arrival, the filled ranges come cell by cell
    // and count as single ones.
    if (fills_columns(paste))
        std::swap(cells, filled);
    else if (!keeps_constants(paste))
        cells += std::exchange(filled, 0);
    // Links are made for all cells that the copied range meant, so the number of copies in the
    // region doesn't matter.
    if (paste.flags & PASTE_LINK) { // also to empty ones
        const CellPos linked = cellregion_meant_size(paste.region);
        cells = uint64_t(linked.col) * linked.row;
        filled = 0;
    }
    // A target of 4 columns and 6 rows takes a region of 2 by 3 in 2 * 2 = 4 tiles. The product is
    // made in 64 bits, as whole columns and rows give large numbers.
    const uint64_t tiles = uint64_t(width / paste.cols) * (height / paste.rows);
    return done_if(!cells_exceed_memory(tiles * cells, tiles * filled, paste.cc));
}

static void clear_target(const Paste &paste, bool clear_merges)
{
    SheetClearFlags clear = {};
    // Arithmetic needs the old values, and where blanks are skipped the old contents show through,
    // so in both cases nothing is emptied in advance.
    if (!(paste.flags & (PASTE_OPER_MASK | PASTE_SKIP_BLANKS))) {
        if (paste.flags & PASTE_ANY_CONTENT)
            clear |= CLEAR_VALUES | CLEAR_NO_RESPAN;
        if (paste.flags & PASTE_COMMENTS)
            clear |= CLEAR_COMMENTS;
    }
    // Skipped blanks don't keep old merged regions, but arithmetic does.
    if (paste.flags & PASTE_ANY_CONTENT && clear_merges && !(paste.flags & PASTE_OPER_MASK))
        clear |= CLEAR_MERGES;
    if (clear)
        each_part(paste, whole_target(paste), [&](const Range &part) {
            sheet_clear_region(paste.sheet, part.start.col, part.start.row, part.end.col, part.end.row, clear,
                               paste.cc);
        });
}

// Amounts among what is pasted over, where no format arrives: a plain number that takes the place of one is one, as if typed.
static std::vector<std::pair<CellPos, OwnedValue>> amounts_before(const Paste &paste)
{
    // Has to run before clear_target, which empties these cells. The values are duplicated for
    // that reason.
    std::vector<std::pair<CellPos, OwnedValue>> amounts;
    const bool brings_format = paste.flags & PASTE_FORMATS && !paste.region->styles.empty();
    // With a format of its own the paste decides the look. Undo brings exact values, and
    // arithmetic finds the look of its results by itself.
    if (brings_format || !(paste.flags & (PASTE_CONTENT | PASTE_AS_VALUE)) ||
        paste.flags & (PASTE_RESTORE | PASTE_OPER_MASK))
        return amounts;
    each_part(paste, whole_target(paste), [&](const Range &part) {
        sheet_look_at_cells(paste.sheet, part, [&](const Cell *cell) {
            if (cell->value->fmt)
                amounts.emplace_back(cell->pos, OwnedValue(value_dup(cell->value)));
        });
    });
    return amounts;
}

static void keep_amounts(const Paste &paste, const std::vector<std::pair<CellPos, OwnedValue>> &amounts)
{
    // Runs after the tiles, on what now stands there. A formula, or a cell whose style has a
    // format, stays as it is.
    for (const auto &[pos, before] : amounts) {
        PassingCell passing;
        const Cell *cell = sheet_cell_look(paste.sheet, pos.col, pos.row, passing);
        if (!cell || cell_has_expr(cell) || !style_format_is_general(mstyle_get_format(cell_get_mstyle(cell))))
            continue;
        OwnedValue alike(value_dup(cell->value));
        value_look_alike(alike.get(), before.get());
        // The cell is written only when the look has really changed.
        if (alike->fmt != cell->value->fmt)
            cell_set_value(sheet_cell_get(paste.sheet, pos.col, pos.row), alike.release());
    }
}

// Where the copy of a range is that was copied into the region.
static std::optional<Range> copied_range(const Paste &paste, const CellPos &corner, Range range)
{
    // With B2 as the base, the range C3:C4 has column 1 and rows 1 to 2 in the region. Transposed
    // it has columns 1 to 2 and row 1, and with the tile's corner at E5 and no rows hidden it
    // arrives at F6:G6.
    const CellRegion *region = paste.region;
    const Range whole = {{0, 0}, {region->cols - 1, region->rows - 1}};
    range_translate(&range, -region->base.col, -region->base.row);
    // A range that was copied only in part has no copy that could stand for it.
    if (!range_contained(&range, &whole))
        return {};
    if (paste.flags & PASTE_TRANSPOSE)
        range = {{range.start.row, range.start.col}, {range.end.row, range.end.col}};
    range_translate(&range, corner.col, corner.row);
    // Rows become places last, when turning and moving are done, since both count rows as if
    // nothing lay between them.
    range = {paste.place(range.start), paste.place(range.end)};
    range.end.row = std::min(range.end.row, SHEET_MAX_ROWS - 1); // of a whole column, only what is used has arrived
    return range;
}

static void paste_objects(const Paste &paste, const CellPos &corner)
{
    const bool with_cells = paste.flags & (PASTE_CONTENT | PASTE_AS_VALUE) && paste.region->cols > 0;
    const auto &edges = paste.region->object_edges;
    std::vector<const SheetObject *> arrived;
    for (size_t i = 0; i < paste.region->objects.size(); ++i) {
        const SheetObject *so = paste.region->objects[i];
        const bool is_comment = G_OBJECT_TYPE(so) == cell_comment_get_type();
        if (!is_comment && !(paste.flags & PASTE_OBJECTS))
            continue;
        const CellPos &start = sheet_object_get_anchor(so)->cell_bound.start;
        // An object at column 1 and row 3 gets a turn of 2: it goes 2 columns right and 2 rows up,
        // to column 3 and row 1. Only its starting cell is turned.
        const int turn = paste.flags & PASTE_TRANSPOSE ? start.row - start.col : 0;
        const int row = paste.place(corner.row + start.row - turn);
        const Ref copy(sheet_object_copy_moved(so, corner.col + turn, row - start.row));
        if (!copy)
            continue;
        // Columns and rows may have other sizes here than at the source. The edges, in points from
        // the corner, keep the object as large as it was.
        if (i < edges.size()) {
            SheetObjectAnchor anchor = copy->anchor;
            const double left = sheet_col_get_distance_pts(paste.sheet, 0, corner.col),
                         top = sheet_row_get_distance_pts(paste.sheet, 0, paste.place(corner.row));
            const double there[] = {left + edges[i][0], top + edges[i][1], left + edges[i][2], top + edges[i][3]};
            sheet_object_anchor_from_pts(&anchor, paste.sheet, there);
            sheet_object_set_anchor(copy.get(), &anchor);
        }
        if (SheetObject *old = is_comment ? cell_has_comment_pos(paste.sheet, &copy->anchor.cell_bound.start) : nullptr)
            (void)sheet_object_clear_sheet(old); // a cell has one comment
        // The check box of a task takes the place of another one's.
        if (with_cells && so->flags & SO_FLAG_FORM_CONTROL)
            for (SheetObject *old : std::vector(paste.sheet->sheet_objects))
                if (G_OBJECT_TYPE(old) == G_OBJECT_TYPE(so) &&
                    old->anchor.cell_bound.start == copy->anchor.cell_bound.start &&
                    std::ranges::find(arrived, old) == arrived.end())
                    (void)sheet_object_clear_sheet(old);
        (void)sheet_object_set_sheet(copy.get(), paste.sheet);
        arrived.push_back(copy.get());
        // Ranges that the object reads and that were copied along are answered with their copies;
        // copied_range gives none for the others.
        if (with_cells)
            sheet_object_read_copies(copy.get(), paste.region->origin_sheet, paste.sheet,
                                     [&](const Range &range) { return copied_range(paste, corner, range); });
        // Several keep what they are to each other: the answers to the next question.
        if (paste.region->objects.size() == 1 && !paste.region->objects_were_cut && !(paste.flags & PASTE_RESTORE))
            sheet_object_placed(copy.get());
    }
}

static void paste_merges(const Paste &paste, const CellPos &corner)
{
    const Range tile = {{0, 0}, {paste.cols - 1, paste.rows - 1}};
    for (Range merged : paste.region->merged) {
        if (paste.flags & PASTE_TRANSPOSE) {
            std::swap(merged.start.col, merged.start.row);
            std::swap(merged.end.col, merged.end.row);
        }
        // Merging clears the covered cells. Only those of the tile are saved for undo.
        if (!(paste.flags & PASTE_RESTORE) && !range_contained(&merged, &tile))
            continue;
        range_translate(&merged, corner.col, corner.row);
        // Hidden rows between would make the region cover rows that aren't pasted over, so it is
        // left out.
        if (!paste.are_together(merged.start.row, merged.end.row))
            continue;
        merged = {paste.place(merged.start), paste.place(merged.end)};
        // Links leave merged cells as they are.
        if (!range_translate(&merged, 0, 0) && sheet_merge_get_overlap(paste.sheet, &merged).empty())
            (void)sheet_merge_add(paste.sheet, &merged, !(paste.flags & PASTE_RESTORE), paste.cc);
    }
}

static bool is_covered(const Sheet *sheet, const CellPos &pos)
{
    const Range *merged = sheet_merge_contains_pos(sheet, &pos);
    // The corner belongs to the region but is the one cell that shows, so it doesn't count as
    // covered.
    return merged && !(merged->start == pos);
}

static void paste_links(const Paste &paste, const CellPos &corner)
{
    const CellRegion *region = paste.region;
    if (!IS_SHEET(region->origin_sheet))
        return;
    const CellPos linked = cellregion_meant_size(region);
    // What the copied range meant may be larger than the tile, so links end at the target's last
    // column and row.
    const int cols = std::min(linked.col, paste.target.end.col - corner.col + 1),
              rows = std::min(linked.row, int(paste.places.size()) - corner.row);
    CellRef ref;
    // Without a sheet the reference means the one it stands on, which is enough when source and
    // target are the same.
    cellref_init(&ref, region->origin_sheet == paste.sheet ? nullptr : region->origin_sheet, 0, 0, false);
    for (int row = 0; row < rows; ++row) {
        // A filter may have hidden rows in the source, so the row that is read is looked up and
        // not counted from the base.
        ref.row = cellregion_origin_row(region, row);
        for (int col = 0; col < cols; ++col) {
            const CellPos pos = paste.place({corner.col + col, corner.row + row});
            if (is_covered(paste.sheet, pos))
                continue;
            ref.col = region->base.col + col;
            Cell *cell = sheet_cell_fetch(paste.sheet, pos.col, pos.row);
            // One cell of an array formula can't change by itself.
            if (!cell_is_partial_array(cell))
                cell_set_expr(cell, OwnedExpr(qdl_expr_new_cellref(&ref)).get());
        }
    }
}

// ---- Arithmetic between what is there and what is pasted

static QdlExprOp paste_op_to_expr_op(PasteFlags flags)
{
    // At least one operation has to be set. Should there be several, the first in this order
    // counts.
    g_return_val_if_fail(flags & PASTE_OPER_MASK, QDL_EXPR_OP_ADD);
    return flags & PASTE_OPER_ADD        ? QDL_EXPR_OP_ADD
           : flags & PASTE_OPER_SUBTRACT ? QDL_EXPR_OP_SUB
           : flags & PASTE_OPER_MULTIPLY ? QDL_EXPR_OP_MULT
                                         : QDL_EXPR_OP_DIV;
}

static bool is_operable(const Cell *cell)
{
    // A formula is taken whatever its present value is: that may change, and the result is often a
    // formula again.
    return cell_is_empty(cell) || cell_is_number(cell) || cell_has_expr(cell);
}

static Value *value_to_combine(const Cell *cell)
{
    // An empty cell counts as 0. `cell` may be null, which stands for an empty one.
    return cell_is_empty(cell) ? value_new_float(0) : value_dup(cell->value);
}

static QdlExpr *value_as_expr(const Cell *cell)
{
    return qdl_expr_new_constant(value_to_combine(cell));
}

// A part of an array formula can't stand in another formula: its value does. Numbers have no format there, as they have none when
// the formula is read from a file: its result looks the same ever after.
static QdlExpr *cell_get_contents_as_expr(const Cell *cell)
{
    if (cell_has_expr(cell) && !cell_is_array(cell))
        return qdl_expr_ref(cell->base.expression);
    // `value` is always a copy, so removing its format leaves the cell as it is.
    Value *value = value_to_combine(cell);
    value_set_fmt(value, nullptr);
    return qdl_expr_new_constant(value);
}

// Blanks stay blank where nothing is added: a column whose prices rise by 5 % doesn't fill with zeros down to its end.
static bool can_combine(const Paste &paste, const Cell *cell, const Cell *copy)
{
    // An empty cell plus 3 becomes 3, but an empty cell times 1.05 stays empty, and so does one
    // with a blank added. A cell that holds 8 and is multiplied by a blank becomes 0, as the blank
    // counts as 0.
    const auto is_blank = [](const Cell *c) { return cell_is_empty(c) && !(c && cell_has_expr(c)); };
    const bool scales = paste.flags & (PASTE_OPER_MULTIPLY | PASTE_OPER_DIVIDE);
    return is_operable(cell) && is_operable(copy) && !cell_is_partial_array(cell) &&
           !(is_blank(cell) && (scales || is_blank(copy)));
}

static Value *combined_value(const Paste &paste, const Cell *cell, const Cell *copy, const CellPos &place)
{
    // The sum is built as an expression and evaluated at its place, so it follows the rules of
    // formulas, also for errors. Its look then comes from the two operands.
    const OwnedExpr expr(
        qdl_expr_new_binary(value_as_expr(cell), paste_op_to_expr_op(paste.flags), value_as_expr(copy)));
    EvalPos pos;
    eval_pos_init(&pos, paste.sheet, &place);
    Value *result = qdl_expr_eval(expr.get(), &pos, QDL_EXPR_EVAL_SCALAR);
    value_look_like_values(result, expr->oper, cell ? cell->value : nullptr, copy ? copy->value : nullptr);
    return result;
}

static void combine(const Paste &paste, Cell *cell, const Cell *copy, const QdlExprRewriteInfo &rwinfo)
{
    if (!can_combine(paste, cell, copy) || is_covered(paste.sheet, cell->pos))
        return;
    const QdlExprOp op = paste_op_to_expr_op(paste.flags);
    // Adding 5 to a cell with =A1 gives =A1+5 where content is pasted. By value the formula is
    // replaced with its result and 5, so a value of 10 becomes 15.
    if (paste.flags & PASTE_CONTENT && (cell_has_expr(cell) || cell_has_expr(copy))) {
        const OwnedExpr expr(qdl_expr_new_binary(cell_get_contents_as_expr(cell), op, cell_get_contents_as_expr(copy)));
        cell_set_expr(cell, expr.get());
        cell_relocate(cell, &rwinfo);
        return;
    }
    // The value is about to be read, and a formula may still wait for its recalculation.
    cell_bring_up_to_date(cell);
    cell_set_value(cell, combined_value(paste, cell, copy, cell->pos));
}

// The same constant with all cells of a range. Those that are alike are computed once.
static void combine_all(const Paste &paste, const Range &range, const Cell *copy, QdlExprRewriteInfo &rwinfo)
{
    for (const auto &[part, are_alike, constant] : sheet_alike_parts(paste.sheet, range)) {
        // Covered cells must be left out one by one, so a part that touches a merged region isn't
        // filled as a whole.
        if (are_alike && sheet_merge_get_overlap(paste.sheet, &part).empty()) {
            PassingCell passing;
            // Without a constant the part is empty, and null stands for its cells.
            const Cell *cell = constant ? passing.show(paste.sheet, part.start.col, part.start.row, constant) : nullptr;
            if (can_combine(paste, cell, copy))
                sheet_fill(paste.sheet, part, OwnedValue(combined_value(paste, cell, copy, part.start)).get());
            continue;
        }
        for (CellPos pos = part.start; pos.row <= part.end.row; ++pos.row) {
            // The position goes along with each cell, as `combine` relocates formulas from there.
            rwinfo.pos.eval = pos;
            combine(paste, sheet_cell_fetch(paste.sheet, pos.col, pos.row), copy, rwinfo);
        }
    }
}

// One constant for all cells of a range.
static void paste_constant(const Paste &paste, const Range &range, const Value *constant, QdlExprRewriteInfo &rwinfo)
{
    // Without an operation the old contents don't matter, and the range is filled at once.
    if (!(paste.flags & PASTE_OPER_MASK))
        return sheet_fill(paste.sheet, range, constant);
    PassingCell copy;
    combine_all(paste, range, copy.show(paste.sheet, range.start.col, range.start.row, constant), rwinfo);
}

// ---- Cells

static Value *value_of(const Paste &paste, const CellCopy &copy)
{
    // `days` is 0 unless the region brings a date system whose days count differently from this
    // workbook's.
    if (!paste.days)
        return value_dup(copy.cell->value);
    const CellPos pos = {copy.col_offset, copy.row_offset};
    // Whether a number is a date is told by its format, so the style that was copied with it goes
    // along into the shift.
    const QdlStyle *style = style_list_get_style(paste.region->styles, &pos);
    const bool has_format = style && mstyle_is_element_set(style, MSTYLE_FORMAT);
    return value_shift_date(copy.cell->value, has_format ? mstyle_get_format(style) : style_format_general(),
                            paste.days);
}

// The formula takes another one's place.
static void set_formula(Owned<Cell, cell_destroy> &changed, const Cell *copy, QdlExpr *expr)
{
    // Takes over `expr`; null means that nothing changes. The first change copies the cell, so
    // that the region keeps its own for the next tile and the next paste.
    if (!expr)
        return;
    if (!changed)
        changed.reset(cell_copy(copy));
    qdl_expr_unref(std::exchange(changed->base.expression, expr));
}

// Where a filter hides rows between those that are pasted: what the formula reads of them goes to their places.
static QdlExpr *follow_places(const Paste &paste, const CellCopy &copy, const CellPos &corner, const CellPos &to,
                              const QdlExpr *formula)
{
    const int last = corner.row + paste.rows - 1;
    const auto rows = [&](const RangeRef &ref, const ColRowIndex &read) -> std::optional<ColRowIndex> {
        const bool is_elsewhere = ref.a.sheet && ref.a.sheet != paste.sheet;
        // References to columns outside the tile get no answer here, as none of their cells were
        // pasted.
        if (!is_elsewhere && !reads_columns(ref, to.col, corner.col, corner.col + paste.cols - 1))
            return {};
        // For a tile at row 0 with places {2, 3, 7}, row 1 goes to 3. Row 4 lies below the tile
        // and goes to 7 + 4 - 2 = 9. On another sheet nothing was pasted, so distances count from
        // the first row: row 2 goes to 2 + 2 = 4 and not to 7.
        const auto follow = [&](int row) {
            const int beside = is_elsewhere || row < corner.row ? corner.row : std::min(row, last);
            return paste.place(beside) + row - beside;
        };
        return ColRowIndex{follow(read.first), follow(read.last)};
    };
    // The row at which the formula stands in the tile, where columns have become rows if it is
    // turned.
    const int row = corner.row + (paste.flags & PASTE_TRANSPOSE ? copy.col_offset : copy.row_offset);
    return qdl_expr_follow_rows(formula, row, to.row, rows, [](const CellRef &) { return false; });
}

// On another sheet, a name whose cells were copied along means the copies: by itself where they are called so, too, otherwise
// as a reference to them. Null: it stays.
static QdlExpr *arriving_name(const Paste &paste, const CellCopy &copy, const CellPos &corner, const CellPos &to,
                              const QdlExpr *name, bool is_single)
{
    const CellRegion *region = paste.region;
    Sheet *source = region->origin_sheet;
    // Null where the name can stay as it is. The early returns hand this on when the name's cells
    // weren't copied, or not in full.
    OwnedExpr there(expr_name_on_sheet(name, source, paste.sheet, nullptr));
    const CellPos from = {region->base.col + copy.col_offset, cellregion_origin_row(region, copy.row_offset)};
    const auto cells = expr_name_cells(name, {from, source, nullptr}, is_single);
    if (!cells || cells->sheet != source)
        return there.release();
    std::optional<Range> arrived = copied_cells(region, cells->read);
    if (arrived)
        arrived = copied_range(paste, corner, *arrived);
    if (!arrived)
        return there.release();
    const auto called_so = expr_name_cells(there ? there.get() : name, {to, paste.sheet, nullptr}, is_single);
    // The name already means the copies on this sheet, so it can stay a name.
    if (called_so && called_so->sheet == paste.sheet && called_so->read == *arrived)
        return there.release();
    // When rows become columns, what was relative by row is relative by column.
    const bool turns = paste.flags & PASTE_TRANSPOSE;
    return qdl_expr_new_reference(*arrived, to, turns ? cells->by_row : cells->by_col,
                                  turns ? cells->by_col : cells->by_row);
}

// What arrives from a copied cell in the tile at `corner`, where its formula would read something else than the copies of what it
// read: rows became columns, a filter hides some in the source or in the target, or it comes from another sheet. Null: the cell
// as it was copied.
static Owned<Cell, cell_destroy> changed_copy(const Paste &paste, const CellCopy &copy, const CellPos &corner,
                                              const CellPos &to)
{
    const CellRegion *region = paste.region;
    const bool turns = paste.flags & PASTE_TRANSPOSE;
    if (!cell_has_expr(copy.cell.get()) || paste.flags & PASTE_RESTORE)
        return nullptr;
    const auto is_in_its_place = [&](int row) {
        return paste.place(corner.row + row) == cellregion_origin_row(region, row);
    };
    // Pasted back over its own rows and columns, a formula reads the right cells already. The
    // first and the last row are compared.
    const bool is_onto_itself = region->origin_sheet == paste.sheet && corner.col == region->base.col && !turns &&
                                is_in_its_place(0) && is_in_its_place(region->rows - 1);
    if (is_onto_itself)
        return nullptr;
    // The steps build on each other: first the hidden source rows are closed up, then the formula
    // is turned, then spread over the target's gaps, and last its names are settled. Each is
    // skipped where it doesn't apply.
    auto changed = cell_copy_closed_up(region, copy, region->origin_sheet != paste.sheet, turns);
    // Asked anew before each step, because the one before may have put another expression in its
    // place.
    const auto formula = [&] { return (changed ? changed.get() : copy.cell.get())->base.expression; };
    if (!formula())
        return changed;
    // Turned parts of an array formula arrive as values, so their expression needs no turning.
    if (turns && !cell_is_partial_array(copy.cell.get())) {
        const CellPos from = {region->base.col + copy.col_offset, region->base.row + copy.row_offset};
        const QdlExprRewriteInfo turn = {.kind = QDL_EXPR_REWRITE_TURN, .turned_from = from, .turned_to = to};
        set_formula(changed, copy.cell.get(), qdl_expr_rewrite(formula(), &turn));
    }
    if (!paste.are_together(corner.row, corner.row + paste.rows - 1))
        set_formula(changed, copy.cell.get(), follow_places(paste, copy, corner, to, formula()));
    if (IS_SHEET(region->origin_sheet) && region->origin_sheet != paste.sheet)
        set_formula(changed, copy.cell.get(),
                    qdl_expr_replace_names(formula(), [&](const QdlExpr *name, bool is_single) {
                        return arriving_name(paste, copy, corner, to, name, is_single);
                    }));
    return changed;
}

static void paste_cell(const Paste &paste, const CellCopy &copy, const CellPos &corner, QdlExprRewriteInfo &rwinfo)
{
    const bool transposed = paste.flags & PASTE_TRANSPOSE;
    const CellPos pos = paste.place({corner.col + (transposed ? copy.row_offset : copy.col_offset),
                                     corner.row + (transposed ? copy.col_offset : copy.row_offset)});
    // A blank brings nothing, and a text that hasn't been entered yet can't be computed with.
    if (!copy.cell && (copy.text.empty() || paste.flags & PASTE_OPER_MASK))
        return;
    Cell *cell = sheet_cell_fetch(paste.sheet, pos.col, pos.row);
    if (cell_is_partial_array(cell))
        return; // where blanks are skipped: an array formula changes as a whole or not at all
    // The text goes through cell_set_text, as there is no copied cell whose value could be taken.
    if (!copy.cell)
        return cell_set_text(cell, copy.text.c_str());

    const CellPos &base = paste.region->base, from = {base.col + copy.col_offset, base.row + copy.row_offset};
    // When a formula is moved along from its source, its references are seen from the cell where
    // it stood; otherwise from where it arrives.
    rwinfo.pos.eval = paste.flags & PASTE_RELOCATE_FROM_SOURCE ? from : pos;
    const auto changed = changed_copy(paste, copy, corner, pos);
    const Cell *arriving = changed ? changed.get() : copy.cell.get();
    if (paste.flags & PASTE_OPER_MASK)
        return combine(paste, cell, arriving, rwinfo);
    // The parts of an array formula fit together only as they stood: turned around, their values come.
    const bool as_value = !(paste.flags & PASTE_CONTENT) || (transposed && cell_is_partial_array(arriving));
    // The value comes from the copied cell, not from the changed one: only the formula was
    // adapted.
    if (as_value || !cell_has_expr(arriving))
        return cell_set_value(cell, value_of(paste, copy));
    // What is put back refers to the same cells as before, so it is linked as it is.
    const bool as_it_was = paste.flags & PASTE_RESTORE;
    cell_set_expr_and_value(cell, arriving->base.expression, value_dup(arriving->value), as_it_was);
    // The formula is set first and relocated in place, so the value that came with it can be shown
    // until the recalculation.
    if (!as_it_was)
        cell_relocate(cell, &rwinfo);
}

// For formulas that arrive in the tile at `corner`.
static QdlExprRewriteInfo relocation(const Paste &paste, const CellPos &corner)
{
    const CellRegion *region = paste.region;
    const CellPos &base = region->base;
    QdlExprRewriteInfo rwinfo = {.kind = QDL_EXPR_REWRITE_RELOCATE, .pos = {{}, paste.sheet, nullptr}};
    // A region of 2 columns and 3 rows copied from B2 and pasted at E5 has the origin B2:C4 and is
    // offset by 3 columns and 3 rows. The row offset is taken between rows of the sheet, so the
    // corner is turned into its place first.
    if (paste.flags & PASTE_RELOCATE_FROM_SOURCE) {
        rwinfo.relocate = {.origin = {base, {base.col + region->cols - 1, base.row + region->rows - 1}},
                           .origin_sheet = paste.sheet,
                           .target_sheet = paste.sheet,
                           .col_offset = corner.col - base.col,
                           .row_offset = paste.place(corner.row) - base.row};
    }
    return rwinfo;
}

static void paste_cells(const Paste &paste, const CellPos &corner)
{
    const CellRegion *region = paste.region;
    QdlExprRewriteInfo rwinfo = relocation(paste, corner);
    const auto paste_copy = [&](const CellCopy &copy) { // which may have come from another program
        // Offsets beyond the region would write into neighbouring tiles or outside the target, so
        // such copies are passed over.
        if (copy.col_offset >= 0 && copy.col_offset < region->cols && copy.row_offset >= 0 &&
            copy.row_offset < region->rows)
            paste_cell(paste, copy, corner, rwinfo);
    };
    // Each constant needs a change of its own, so the filled ranges are walked cell by cell, too.
    if (!keeps_constants(paste))
        return cellregion_each_copy(region, paste_copy);
    std::ranges::for_each(region->content, paste_copy);
    for (const auto &[filled, constant] : region->filled) {
        Range place = filled;
        range_translate(&place, corner.col, corner.row);
        // The moved range counts places; each part of it that lies together is filled as one.
        each_part(paste, place, [&](const Range &part) { paste_constant(paste, part, constant.get(), rwinfo); });
    }
}

static void fill_columns(const Paste &paste)
{
    const auto &[start, end] = whole_target(paste);
    // The whole height is treated as a single part of the column, so relocation is worked out for
    // the first corner alone.
    QdlExprRewriteInfo rwinfo = relocation(paste, start);
    for (const CellCopy &copy : paste.region->content)
        for (int col = start.col + copy.col_offset; col <= end.col; col += paste.cols)
            each_part(paste, {{col, start.row}, {col, end.row}},
                      [&](const Range &part) { paste_constant(paste, part, copy.cell->value, rwinfo); });
}

// As the region lies, which a transposed paste turns.
static Range whole_tile(const Paste &paste)
{
    // `cols` and `rows` are already swapped for a transposed paste. Styles are still laid out as
    // they were copied, so they are swapped back here.
    return paste.flags & PASTE_TRANSPOSE ? Range{{0, 0}, {paste.rows - 1, paste.cols - 1}}
                                         : Range{{0, 0}, {paste.cols - 1, paste.rows - 1}};
}

// Blanks that are skipped bring no look either. There may be as many styles as rows: each meets the cells of its own rows alone.
static StyleList without_blanks(const CellRegion *region, const StyleList &styles)
{
    // Merged and filled ranges are kept whole, so that a filled column doesn't fall into single
    // cells.
    std::vector<Range> large = region->merged;
    for (const auto &[range, constant] : region->filled)
        large.push_back(range);
    std::vector<CellPos> cells;
    for (const CellCopy &copy : region->content)
        if (copy.cell || !copy.text.empty())
            cells.push_back({copy.col_offset, copy.row_offset});
    // Sorted by row, so that each style finds its first cell by halving and stops behind its last
    // row.
    std::ranges::sort(cells, {}, &CellPos::row);
    StyleList seen;
    for (const auto &[range, style] : styles) {
        const auto keep = [&](const Range &part) { seen.push_back({part, OwnedStyle(mstyle_ref(style.get()))}); };
        for (const Range &part : large)
            if (Range common; range_overlap(&range, &part) && range_intersection(&common, &range, &part))
                keep(common);
        for (auto cell = std::ranges::lower_bound(cells, range.start.row, {}, &CellPos::row);
             cell != cells.end() && cell->row <= range.end.row; ++cell)
            if (range_contains(&range, cell->col, cell->row))
                keep({*cell, *cell});
    }
    return seen;
}

// The region's styles, none of which reaches beyond the tile: they may have come from another program.
static StyleList styles_within(const Paste &paste)
{
    const Range whole = whole_tile(paste);
    StyleList styles;
    for (const auto &[range, style] : paste.region->styles) {
        Range part = range;
        // A tile that goes to the end of the sheet may be higher than the region. With 10 copied
        // rows in a tile of 12, a style on rows 8 to 9 is stretched to rows 8 to 11.
        if (part.end.row == paste.region->rows - 1)
            part.end.row = whole.end.row; // which may be further down
        // Validity is asked first, since a range from elsewhere may have its ends the wrong way
        // round.
        if (range_valid(&part) && range_overlap(&part, &whole) && range_intersection(&part, &part, &whole))
            styles.push_back({part, OwnedStyle(mstyle_ref(style.get()))});
    }
    return paste.flags & PASTE_SKIP_BLANKS ? without_blanks(paste.region, styles) : std::move(styles);
}

// Where formats alone are pasted, which is no undo.
static bool brings_looks_alone(const Paste &paste)
{
    return paste.flags & PASTE_FORMATS && !(paste.flags & (PASTE_ANY_CONTENT | PASTE_RESTORE));
}

// As a cell looks at `to`. Where rows become columns, the line below it is the one beside it, and its rule of validation reads the
// cells that have turned with it.
static OwnedStyle arriving_style(const Paste &paste, const QdlStyle *style, const CellPos &offset, const CellPos &to)
{
    // With nothing to change, the style is shared and only gains a reference.
    if (!(paste.flags & PASTE_TRANSPOSE) && !brings_looks_alone(paste))
        return OwnedStyle(mstyle_ref(const_cast<QdlStyle *>(style)));
    OwnedStyle turned(mstyle_copy(style));
    if (brings_looks_alone(paste)) {
        // An element that is unset here is left alone in the cell, because set_style then applies
        // the style over the old one.
        mstyle_unset_element(turned.get(), MSTYLE_HLINK); // which belongs to the text
        if (!mstyle_get_validation(style))                // a rule may come along, but none goes
            mstyle_unset_element(turned.get(), MSTYLE_VALIDATION);
        if (!mstyle_get_input_msg(style))
            mstyle_unset_element(turned.get(), MSTYLE_INPUT_MSG);
    }
    if (!(paste.flags & PASTE_TRANSPOSE))
        return turned;
    static constexpr std::pair<MStyleElementType, MStyleElementType> sides[] = {
        {MSTYLE_BORDER_TOP, MSTYLE_BORDER_LEFT},
        {MSTYLE_BORDER_LEFT, MSTYLE_BORDER_TOP},
        {MSTYLE_BORDER_BOTTOM, MSTYLE_BORDER_RIGHT},
        {MSTYLE_BORDER_RIGHT, MSTYLE_BORDER_BOTTOM}};
    // Lines are read from `style` and written to `turned`. Within one style, the second step would
    // read what the first had just written.
    for (const auto &[from, onto] : sides)
        if (StyleBorder *line = mstyle_get_border(style, from))
            mstyle_set_border(turned.get(), onto, style_border_ref(line));
    const Validation *rule = mstyle_is_element_set(style, MSTYLE_VALIDATION) ? mstyle_get_validation(style) : nullptr;
    if (!rule)
        return turned;
    const CellPos &base = paste.region->base;
    const QdlExprRewriteInfo turn = {
        .kind = QDL_EXPR_REWRITE_TURN, .turned_from = {base.col + offset.col, base.row + offset.row}, .turned_to = to};
    QdlExpr *limits[2] = {};
    // Null from the rewrite means that the limit reads the same as before, so the old expression
    // is used with a reference of its own. Both limits are handed over to the new rule, which
    // needs a reference for each.
    for (int i = 0; i < 2; ++i)
        if (QdlExpr *expr = rule->expr[i].get()) {
            limits[i] = qdl_expr_rewrite(expr, &turn);
            if (!limits[i])
                limits[i] = qdl_expr_ref(expr);
        }
    mstyle_set_validation(turned.get(),
                          validation_new(rule->style, rule->type, rule->op, rule->title.c_str(), rule->msg.c_str(),
                                         limits[0], limits[1], rule->allow_blank, rule->use_dropdown));
    return turned;
}

// Looks alone are merged over the old style, so that links and rules of validation stay in the
// cell. With contents, the arriving style takes the place of the old one.
static void set_style(const Paste &paste, const Range &part, QdlStyle *style)
{
    (brings_looks_alone(paste) ? sheet_style_apply_range : sheet_style_set_range)(paste.sheet, &part,
                                                                                  mstyle_ref(style));
}

// A region of one style gives it to all tiles at once: it may be pasted over a whole column.
static bool paste_uniform_style(const Paste &paste, const StyleList &styles)
{
    // The one style has to cover the whole tile: with a part left bare, the cells there must keep
    // their own look. True tells the caller that the styles are done.
    if (styles.size() != 1 || !(styles[0].range == whole_tile(paste)))
        return false;
    const OwnedStyle style = arriving_style(paste, styles[0].style.get(), {0, 0}, paste.target.start);
    each_part(paste, whole_target(paste), [&](const Range &part) { set_style(paste, part, style.get()); });
    return true;
}

// `set` takes the place of the old style, or is merged over it.
static void paste_styles(const Paste &paste, const CellPos &corner, const StyleList &styles, auto &&set)
{
    for (const auto &[range, style] : styles) {
        Range r = range;
        range_translate(&r, corner.col, corner.row);
        if (paste.flags & PASTE_TRANSPOSE)
            range_transpose(&r, &corner);
        // The style is fitted to the first cell of its range, once for the whole range, and the
        // parts between hidden rows share it.
        const OwnedStyle arriving = arriving_style(paste, style.get(), range.start, paste.place(r.start));
        each_part(paste, r, [&](const Range &part) { set(paste, part, arriving.get()); });
    }
}

// Of formats alone, when the styles have arrived: what looks like a price by itself makes a price of what stands there.
static void paste_looks(const Paste &paste, const CellPos &corner)
{
    for (const CellCopy &copy : paste.region->content) {
        StyleFormat *look = copy.cell && cell_is_number(copy.cell.get()) ? copy.cell->value->fmt : nullptr;
        const bool turns = paste.flags & PASTE_TRANSPOSE;
        const CellPos pos = paste.place({corner.col + (turns ? copy.row_offset : copy.col_offset),
                                         corner.row + (turns ? copy.col_offset : copy.row_offset)});
        // A format that arrived with the style comes first: only cells that are still general take
        // on the look of the copied number.
        if (!look || look == style_format_plain() ||
            !style_format_is_general(mstyle_get_format(sheet_style_get(paste.sheet, pos.col, pos.row))))
            continue;
        const OwnedFormat format(format_of_typed_look(look));
        const Value *there = sheet_cell_get_value(paste.sheet, pos.col, pos.row);
        if (there && there->fmt && quantity_is_same(there->fmt, look) &&
            (there->fmt == look ||                                                     // $25 beside $18 gets no cents
             there->fmt->family_info.num_decimals > format->family_info.num_decimals)) // it would be rounded
            continue;
        // Applied and not set, so that only the format changes and the rest of the cell's style
        // remains.
        const Range here = {pos, pos};
        sheet_style_apply_range(paste.sheet, &here, mstyle_new_with_format(format.get()));
    }
}

static void paste_tiles(const Paste &paste)
{
    const CellRegion *region = paste.region;
    StyleList styles = paste.flags & PASTE_FORMATS ? styles_within(paste) : StyleList();
    // Emptying the list keeps the loop below from giving the same style to each tile again.
    if (paste_uniform_style(paste, styles))
        styles.clear();
    const bool merges = paste.flags & PASTE_ANY_CONTENT && !(paste.flags & (PASTE_NO_MERGES | PASTE_OPER_MASK)) &&
                        !region->merged.empty();
    const bool links = paste.flags & PASTE_LINK;
    const bool looks = brings_looks_alone(paste);
    // Over whole columns, what floats goes along as far as rows hold something: nobody has use for 65,536 check boxes.
    const bool objects = !links && paste.flags & (PASTE_COMMENTS | PASTE_OBJECTS) && !region->objects.empty();
    // Worked out before cells are pasted, so it reflects what the sheet held after clearing.
    const int last_object_row = objects && paste.target.end.row == SHEET_MAX_ROWS - 1
                                    ? sheet_get_extent_of_cells(paste.sheet).end.row
                                    : SHEET_MAX_ROWS - 1;
    bool cells = !links && paste.flags & (PASTE_CONTENT | PASTE_AS_VALUE) && cellregion_has_cells(region);
    // Constants for whole columns go in ahead of the loop, and the tiles then have no cells left
    // to bring.
    if (cells && fills_columns(paste)) {
        fill_columns(paste);
        cells = false;
    }
    const bool formats = !styles.empty() || (paste.flags & PASTE_FORMATS && !region->partial_styles.empty());
    // A uniform style or filled columns may already have done it all. Then the tiles of a whole
    // column needn't be walked for nothing.
    if (!formats && !looks && !merges && !links && !cells && !objects)
        return;
    const auto &[start, end] = whole_target(paste);
    CellPos corner = start;
    // The order within a tile matters. Looks read the formats that have just arrived. Merging
    // clears covered cells, so it comes before their contents, and links and arithmetic ask which
    // cells are covered.
    for (; corner.col <= end.col; corner.col += paste.cols)
        for (corner.row = 0; corner.row <= end.row; corner.row += paste.rows) {
            if (formats) {
                paste_styles(paste, corner, styles, set_style);
                paste_styles(paste, corner, region->partial_styles,
                             [](const Paste &to, const Range &part, QdlStyle *style) {
                                 sheet_style_apply_range(to.sheet, &part, mstyle_ref(style));
                             });
            }
            if (looks)
                paste_looks(paste, corner);
            if (merges)
                paste_merges(paste, corner);
            if (links)
                paste_links(paste, corner);
            if (cells)
                paste_cells(paste, corner);
            // The first tile brings its objects even where the sheet holds nothing yet.
            if (objects && (corner.row == 0 || paste.place(corner.row) <= last_object_row))
                paste_objects(paste, corner);
        }
}

// Where texts arrive without a look of their own, as from another program, links follow them as they follow typed ones.
static void links_follow(const Paste &paste)
{
    // Needs the old cells, so it runs before clear_target. If a style arrives, it brings its own
    // link, and without a link in the target there is nothing to do.
    const CellRegion *region = paste.region;
    const bool brings_looks = paste.flags & PASTE_FORMATS && !region->styles.empty();
    if (brings_looks || !(paste.flags & (PASTE_CONTENT | PASTE_AS_VALUE)) ||
        paste.flags & (PASTE_RESTORE | PASTE_LINK | PASTE_OPER_MASK | PASTE_TRANSPOSE) ||
        !sheet_style_region_contains_link(paste.sheet, &paste.target))
        return;
    for (int col = paste.target.start.col; col <= paste.target.end.col; col += paste.cols)
        for (int row = 0; row < int(paste.places.size()); row += paste.rows)
            for (const CellCopy &copy : region->content) {
                const CellPos pos = paste.place({col + copy.col_offset, row + copy.row_offset});
                const Cell *before = sheet_cell_get(paste.sheet, pos.col, pos.row);
                // Only a cell that held something before and gets something now has a text for its
                // link to follow.
                if (before && copy.cell && !cell_is_empty(copy.cell.get()))
                    hlink_follow_text(before, value_peek_string(copy.cell->value));
            }
}

// For every tile of whole columns and rows.
static void bring_sizes(const Paste &paste)
{
    const auto &[cols, rows] = paste.region->brought_sizes;
    if (!(paste.flags & PASTE_FORMATS) || paste.flags & (PASTE_TRANSPOSE | PASTE_RESTORE))
        return;
    const auto &[start, end] = paste.target;
    // Widths belong to whole columns, so they come only when the target begins in the first row;
    // heights likewise need the first column.
    if (start.row == 0)
        for (int col = start.col; col <= end.col; col += paste.cols)
            range_sizes_bring(paste.sheet, {cols, {}}, {col, 0});
    // With hidden rows between, the heights would be given to the wrong rows, as they are set one
    // after the other.
    if (start.col == 0 && paste.are_together(0, int(paste.places.size()) - 1))
        for (int row = start.row; row <= end.row; row += paste.rows)
            range_sizes_bring(paste.sheet, {{}, rows}, {0, row});
}

static void finish(const PasteTarget *pt)
{
    if (pt->paste_flags & PASTE_ANY_CONTENT) {
        // Looks alone change no value, so only the display of formats is brought up to date then.
        sheet_region_queue_recalc(pt->sheet, &pt->range);
        sheet_flag_status_update_range(pt->sheet, &pt->range);
    } else {
        sheet_flag_format_update_range(pt->sheet, &pt->range);
    }
    // New formats change the rendered texts and their widths, so these are rendered again. Row
    // heights come after that, and the redraw last.
    sheet_range_calc_spans(pt->sheet, &pt->range,
                           pt->paste_flags & PASTE_FORMATS ? SPAN_UPDATE_SPANS | SPAN_UPDATE_RERENDER
                                                           : SPAN_UPDATE_SPANS);
    if (pt->paste_flags & PASTE_UPDATE_ROW_HEIGHTS)
        rows_height_update(pt->sheet, &pt->range, false);
    sheet_redraw_all(pt->sheet, false);
}

// Returns REFUSED only before the first change. From clear_target on, the steps run to the end,
// and what they need to know of the old contents is gathered just before.
Outcome clipboard_paste_region(const CellRegion *content, const PasteTarget *pt, QdlCmdContext *cc)
{
    g_return_val_if_fail(pt != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(content != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(IS_SHEET(pt->sheet), Outcome::REFUSED);
    const PasteFlags flags = pt->paste_flags;
    Paste paste = {content, pt->sheet, flags, pt->range, content->cols, content->rows, cc, 0, places_of(*pt)};

    // They go where the target begins, whatever its size.
    if (cellregion_is_of_objects(content)) {
        // Objects have no tiles and need no check of sizes. Row 0 is the first place, not the
        // first row of the sheet.
        if (flags & (PASTE_COMMENTS | PASTE_OBJECTS))
            paste_objects(paste, {pt->range.start.col, 0});
        return Outcome::DONE;
    }

    bool clear_merges = true;
    if (content->cols == 1 && content->rows == 1) {
        const Range *merged = sheet_merge_is_corner(pt->sheet, &pt->range.start);
        // A single cell pasted over exactly one merged region, say A1:C3, goes to A1 alone and
        // leaves the region merged. Otherwise it would be repeated nine times and the region
        // cleared.
        if (merged && *merged == pt->range) {
            paste.target.end = paste.target.start;
            paste.places.resize(1);
            clear_merges = false;
        }
    } else if (flags & PASTE_LINK) {
        clear_merges = false;
    }
    if (flags & PASTE_TRANSPOSE)
        std::swap(paste.cols, paste.rows);
    // Comes after the swap for transposing and before the check, which divides the height by these
    // rows.
    if (goes_to_the_end(paste))
        paste.rows = int(paste.places.size());
    // Undo puts back values that were already counted in this workbook's days, so they aren't
    // shifted again.
    if (content->date_conv && !(flags & PASTE_RESTORE))
        paste.days = datetime_serial_shift(&*content->date_conv, workbook_date_conv(pt->sheet->workbook));
    if (refused(check(paste)))
        return Outcome::REFUSED;
    const auto amounts = amounts_before(paste);
    const bool brings_looks = flags & PASTE_FORMATS && !(flags & PASTE_RESTORE);
    // Built from the old state of the whole range, before clearing and pasting change the styles,
    // and used once the new ones have arrived.
    const auto frame = brings_looks ? std::optional<EdgeLines>(std::in_place, pt->sheet, pt->range) : std::nullopt;
    links_follow(paste);
    clear_target(paste, clear_merges);
    paste_tiles(paste);
    if (frame)
        frame->keep();
    // Comes after all tiles, as later ones could still replace a value.
    keep_amounts(paste, amounts);
    bring_sizes(paste);
    finish(pt);
    return Outcome::DONE;
}

Outcome cellregion_restore(const CellRegion *saved, PasteFlags flags, QdlCmdContext *cc)
{
    // The target has the size of what was saved, so it is covered by exactly one tile. The saved
    // sheet has to exist still, or the paste refuses.
    g_return_val_if_fail(saved != nullptr, Outcome::REFUSED);
    const CellPos &base = saved->base;
    const PasteTarget pt = {
        saved->origin_sheet, {base, {base.col + saved->cols - 1, base.row + saved->rows - 1}}, flags | PASTE_RESTORE};
    if (refused(clipboard_paste_region(saved, &pt, cc)))
        return Outcome::REFUSED;
    // Sizes come after the contents, so that the saved heights win over what the paste may have
    // fitted.
    range_sizes_restore(pt.sheet, saved->sizes);
    return Outcome::DONE;
}
