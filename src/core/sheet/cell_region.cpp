/*
 * Copies ranges of cells into regions that are counted by reference, and makes from them what
 * redo, pasting, other programs and plain text need. copy_cells does the common work, one run of
 * rows after another, with places counted from the region's base. Where filtered rows were left
 * out, origin_rows says from which row of the sheet each row came; when it is empty, the rows of
 * both run in step. Variants are built as new regions by with_cells, so that other holders of a
 * region see no change, but cellregion_leave_workbook replaces cells in the region itself.
 */
#include "core/sheet/cell_region.h"

#include "base/text.h"
#include "core/format/format.h"
#include "core/formula/eval.h"
#include "core/formula/eval_pos.h"
#include "core/formula/name.h"
#include "core/formula/recalc.h"
#include "core/formula/rewrite.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/copied_reads.h"
#include "core/sheet/merge.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/rendered_value.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet_copy.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/protection.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <deque>
#include <map>
#include <set>
#include <tuple>
#include <unordered_set>

CellRegion *cellregion_new(Sheet *origin_sheet)
{
    auto *cr = new CellRegion;
    cr->origin_sheet = origin_sheet;
    return cr;
}

CellRegion *cellregion_ref(CellRegion *cr)
{
    g_return_val_if_fail(cr != nullptr, nullptr);
    ++cr->ref_count;
    return cr;
}

void cellregion_unref(CellRegion *cr)
{
    g_return_if_fail(cr != nullptr);
    if (--cr->ref_count > 0)
        return;
    // The objects are plain pointers with a reference each. Cells, values and styles have owners
    // that release them when the region is deleted.
    for (SheetObject *so : cr->objects)
        g_object_unref(so);
    delete cr;
}

bool cellregion_has_cells(const CellRegion *cr)
{
    return !cr->content.empty() || !cr->filled.empty();
}

bool cellregion_is_of_objects(const CellRegion *cr)
{
    return cr->cols < 1 && !cr->objects.empty();
}

Range cellregion_origin(const CellRegion *cr)
{
    // With hidden rows left out, the range goes on to the last row that was copied: from rows 4, 6
    // and 9 the region has three rows, but its origin ends at 9, not at 6.
    const int last = cr->origin_rows.empty() ? cr->base.row + cr->rows - 1 : cr->origin_rows.back();
    return {cr->base, {cr->base.col + cr->cols - 1, last}};
}

int cellregion_origin_row(const CellRegion *cr, int row)
{
    // `row` counts from the top of the region and must be less than its number of rows. For copied
    // rows 4, 6 and 9, row 1 came from row 6.
    return cr->origin_rows.empty() ? cr->base.row + row : cr->origin_rows[size_t(row)];
}

size_t cellregion_weight(const CellRegion *cr)
{
    // Counts pieces and not cells: a constant that fills a thousand rows weighs as much as one
    // cell.
    return cr->content.size() + cr->filled.size() + cr->styles.size() + cr->partial_styles.size() + cr->merged.size() +
           cr->objects.size() + cr->sizes.cols.states.size() + cr->sizes.rows.states.size() +
           cr->brought_sizes.cols.states.size() + cr->brought_sizes.rows.states.size();
}

CellPos cellregion_meant_size(const CellRegion *cr)
{
    // Starts at one cell, so that an empty column that was copied whole still has a size.
    CellPos used = {1, 1};
    const auto include = [&used](int col, int row) {
        used = {std::max(used.col, col + 1), std::max(used.row, row + 1)};
    };
    for (const CellCopy &copy : cr->content)
        include(copy.col_offset, copy.row_offset);
    for (const FilledCopy &filled : cr->filled)
        include(filled.range.end.col, filled.range.end.row);
    const CellPos last = cellregion_origin(cr).end;
    // Only a side that reaches the end of the sheet is cut down to what is used. A whole column
    // with contents in its first 5 rows means 1 by 5, while 10 chosen rows stay 10 however few are
    // filled.
    const bool reaches_right = last.col == SHEET_MAX_COLS - 1, reaches_down = last.row == SHEET_MAX_ROWS - 1;
    return {reaches_right ? std::min(used.col, cr->cols) : cr->cols,
            reaches_down ? std::min(used.row, cr->rows) : cr->rows};
}

// ---- Copying

// Whether an array formula reaches beyond the part of it that is copied.
static bool cuts_array(const Cell *cell, const Range &copied)
{
    const QdlExpr *part = cell_is_array(cell);
    if (!part)
        return false;
    // The part knows its offset in the block. A cell at column 2, row 4 with offsets 1 and 2 has
    // its corner at column 1, row 2; if the block is 2 by 3 and this cell is copied alone, the
    // array is cut.
    const CellPos corner = {cell->pos.col - part->array.x, cell->pos.row - part->array.y};
    const Range array = {corner, {corner.col + part->array.cols - 1, corner.row + part->array.rows - 1}};
    return !range_contained(&array, &copied);
}

// A constant in place of a formula.
static Owned<Cell, cell_destroy> result_of(const Cell *cell)
{
    // Takes the place and the value alone, so the constant follows nothing and stands on no sheet.
    Owned<Cell, cell_destroy> constant(cell_new());
    constant->pos = cell->pos;
    constant->value = value_dup(cell->value);
    return constant;
}

// Copies a range's rows, which stand below those that the region has.
static void add_rows(CellRegion *cr, Sheet *sheet, const Range &range, DependentType kind)
{
    // Brings sheet places to region places. If the region has 1 row already and this run starts at
    // row 6, `up` is -5 and row 6 becomes row 1. The number of rows must therefore not grow before
    // the end of this function.
    const int left = -cr->base.col, up = cr->rows - range.start.row;
    const auto add = [&](const Cell *cell) {
        // Where a person pastes it, a hidden formula might be seen.
        const bool goes_as_result = kind == DEPENDENT_COPIED_CELL && cell_hides_formula(cell);
        Owned<Cell, cell_destroy> copy = goes_as_result ? result_of(cell) : Owned<Cell, cell_destroy>(cell_copy(cell));
        // Remembered for the whole region: a part of an array without the rest can't be entered
        // again as a formula.
        cr->not_as_content |= !goes_as_result && cuts_array(cell, range);
        // A formula that reads other sheets or workbooks has its copy linked, so that the copy
        // keeps up with what happens to them. A result in place of a formula has nothing to
        // follow.
        if (!goes_as_result && cell->base.flags & (DEPENDENT_GOES_INTERBOOK | DEPENDENT_GOES_INTERSHEET))
            cell_copy_follow(copy.get(), sheet, kind);
        cr->content.push_back({cell->pos.col + left, cell->pos.row + up, std::move(copy), {}});
    };
    sheet_each_record(sheet, range, add);
    for (auto &[filled, constant] : sheet_fillings(sheet, range)) {
        // Short fillings become single cells, longer ones stay one entry with a range. With
        // segments of 128 rows, 100 rows are copied cell by cell and 5000 rows as one piece.
        if (range_height(&filled) < COLROW_SEGMENT_SIZE) {
            sheet_look_at_cells(sheet, filled, add);
            continue;
        }
        cr->filled.push_back({filled, OwnedValue(value_dup(constant))});
        range_translate(&cr->filled.back().range, left, up);
    }
    for (StyleRegion &style : sheet_style_get_list(sheet, &range)) {
        // The styles come with places relative to this range already, so they only move down below
        // the rows that are there.
        range_translate(&style.range, 0, cr->rows);
        cr->styles.push_back(std::move(style));
    }
    cr->rows += range_height(&range);
}

// How many rows are seen from the first row of a range down to another one.
static int rows_seen_above(const Sheet *sheet, const Range &range, int row)
{
    // From row 10 with row 12 hidden, row 15 has four rows above it: 10, 11, 13 and 14. At or
    // above the start the plain difference is given, which may be negative, as for a merged range
    // that begins higher up.
    return row > range.start.row ? rows_count(sheet_rows_seen(sheet, range.start.row, row - 1)) : row - range.start.row;
}

// Rows that come from here and there mostly look alike.
static void join_alike(StyleList &styles)
{
    std::map<std::tuple<int, int, const QdlStyle *>, size_t> above; // by their columns
    StyleList joined;
    for (StyleRegion &style : styles) {
        const auto &[start, end] = style.range;
        const auto [place, is_new] = above.try_emplace({start.col, end.col, style.style.get()}, joined.size());
        // Joined only when the earlier region has the same columns and the same style object and
        // ends directly above: rows 0 to 0 and 1 to 1 become 0 to 1.
        if (!is_new && joined[place->second].range.end.row == start.row - 1) {
            joined[place->second].range.end.row = end.row;
            continue;
        }
        // From here on, rows further down are compared with this region, the lowest of its kind.
        place->second = joined.size();
        joined.push_back(std::move(style));
    }
    styles = std::move(joined);
}

// Copies these rows of a range.
static CellRegion *copy_cells(Sheet *sheet, const Range *range, const ColRowIndexList &rows, DependentType kind)
{
    CellRegion *cr = cellregion_new(sheet);
    // Copied by value, because the region may outlive the workbook.
    cr->date_conv = *workbook_date_conv(sheet->workbook);
    cr->base = range->start;
    cr->cols = range_width(range);
    // add_rows counts the rows up from here, one run after another.
    cr->rows = 0;
    for (const auto &[first, last] : rows)
        add_rows(cr, sheet, {{range->start.col, first}, {range->end.col, last}}, kind);
    // Fewer rows than the range has means that some were left out. Only then is the origin of each
    // row written down, and the styles, cut into pieces by the gaps, are joined.
    const bool is_closed_up = cr->rows < range_height(range);
    if (is_closed_up) {
        for (const auto &[first, last] : rows)
            for (int row = first; row <= last; ++row)
                cr->origin_rows.push_back(row);
        join_alike(cr->styles);
    }
    for (Range merged : sheet_merge_get_overlap(sheet, range)) {
        range_translate(&merged, -cr->base.col, -cr->base.row);
        if (is_closed_up) {
            const int first = range->start.row + merged.start.row, last = range->start.row + merged.end.row;
            // The contents of a merged range stand in its first row, so when that row is hidden
            // there is nothing to show.
            if (sheet_row_is_filtered(sheet, first))
                continue;
            // With a range from row 10, a merge over 11 to 14 and row 12 hidden, one row is seen
            // above 11 and four above 15. The merge becomes rows 1 to 3 of the region.
            merged.start.row = rows_seen_above(sheet, *range, first);
            merged.end.row = rows_seen_above(sheet, *range, last + 1) - 1;
        }
        // Closing up may leave a single cell of a merge, which is then an ordinary one.
        if (!range_is_singleton(&merged))
            cr->merged.push_back(merged);
    }
    return cr;
}

CellRegion *cellregion_save(Sheet *sheet, const Range *range)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(range_is_sane(range), nullptr);
    // One run over the whole range takes the hidden rows as well, so a saved region isn't closed
    // up and goes back row for row.
    CellRegion *cr = copy_cells(sheet, range, {{range->start.row, range->end.row}}, DEPENDENT_SAVED_CELL);
    cr->sizes = range_sizes_save(sheet, *range);
    return cr;
}

// A copy of an object whose anchor has moved, or null for one that can't be copied.
Ref<SheetObject> sheet_object_copy_moved(const SheetObject *so, int cols, int rows)
{
    Ref copy(sheet_object_dup(so));
    if (copy) {
        SheetObjectAnchor anchor = *sheet_object_get_anchor(so);
        range_translate(&anchor.cell_bound, cols, rows);
        const CellPos &end = anchor.cell_bound.end; // it stays on the sheet
        // An object whose end would be 3 columns past the last one is moved back by 3; one that
        // fits is moved by 0.
        range_translate(&anchor.cell_bound, std::min(0, SHEET_MAX_COLS - 1 - end.col),
                        std::min(0, SHEET_MAX_ROWS - 1 - end.row));
        sheet_object_set_anchor(copy.get(), &anchor);
    }
    return copy;
}

CellRegion *clipboard_copy_range(Sheet *sheet, const Range *range)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(range_is_sane(range), nullptr);
    ColRowIndexList rows = sheet_rows_seen(sheet, range->start.row, range->end.row);
    if (rows.empty()) // somebody went there by its name
        rows = {{range->start.row, range->end.row}};
    CellRegion *cr = copy_cells(sheet, range, rows, DEPENDENT_COPIED_CELL);
    const auto [start, end] = cellregion_origin(cr); // of a list that ends with hidden rows these are none
    // Counts the filtered rows that touch the copied ones, here above and then below, and stops at
    // the edges of the sheet. When rows 3 and 4 are filtered and the copy starts at 5, this is 2.
    // cell_copy_closed_up needs it to recognise a formula that reads the whole list.
    while (cr->hidden_above < start.row && sheet_row_is_filtered(sheet, start.row - cr->hidden_above - 1))
        ++cr->hidden_above;
    while (end.row + cr->hidden_below < SHEET_MAX_ROWS - 1 &&
           sheet_row_is_filtered(sheet, end.row + cr->hidden_below + 1))
        ++cr->hidden_below;
    std::erase_if(cr->content, [](const CellCopy &copy) { // it was emptied, and is as blank as the others
        return copy.cell && cell_is_empty(copy.cell.get()) && !cell_has_expr(copy.cell.get());
    });
    cr->brought_sizes = range_sizes_to_bring(sheet, *range);
    if (!cr->origin_rows.empty()) // the others have closed up
        cr->brought_sizes.rows = {};
    // Of a column below a merged title the title is no part.
    const Range whole = {{0, 0}, {cr->cols - 1, cr->rows - 1}};
    // This needs the final number of rows, and merges in places of the region, so it comes after
    // the copying.
    std::erase_if(cr->merged, [&](const Range &merged) { return !range_contained(&merged, &whole); });
    if (sheet->sheet_objects.empty())
        return cr;
    for (const SheetObject *so : sheet_objects_get(sheet, range, G_TYPE_NONE)) {
        const int row = sheet_object_get_anchor(so)->cell_bound.start.row;
        // An object that begins in a hidden row is left out like the row itself.
        if (sheet_row_is_filtered(sheet, row))
            continue;
        // The shift leads from the sheet's row to the region's. In a range from row 10 with row 12
        // hidden, an object at row 14 has three seen rows above it, moves by 3 - 14 = -11 and
        // arrives at row 3.
        if (const Ref copy = sheet_object_copy_moved(so, -cr->base.col, rows_seen_above(sheet, *range, row) - row)) {
            sheet_object_follow_cells(copy.get(), sheet);
            sheet_object_read_copies(copy.get(), sheet, sheet,
                                     [&](const Range &read) { return copied_cells(cr, read); });
            // The list needs a reference of its own, as `copy` gives up its one at the end of this
            // block.
            cr->objects.push_back(static_cast<SheetObject *>(g_object_ref(copy.get())));
        }
    }
    std::reverse(cr->objects.begin(), cr->objects.end()); // pasted in this order, the topmost is on top again
    return cr;
}

// The same region with other cells, which `cell(copy)` makes of the copied ones.
template <class Function>
static OwnedRegion with_cells(const CellRegion *cr, Function &&cell)
{
    OwnedRegion kept(cellregion_new(cr->origin_sheet));
    kept->date_conv = cr->date_conv;
    kept->base = cr->base;
    kept->origin_rows = cr->origin_rows;
    kept->hidden_above = cr->hidden_above;
    kept->hidden_below = cr->hidden_below;
    kept->cols = cr->cols;
    kept->rows = cr->rows;
    kept->merged = cr->merged;
    kept->object_edges = cr->object_edges;
    kept->brought_sizes = cr->brought_sizes;
    kept->not_as_content = cr->not_as_content;
    // A copy that holds only text has no cell, and `cell` isn't called for it.
    for (const CellCopy &copy : cr->content)
        kept->content.emplace_back(copy.col_offset, copy.row_offset, copy.cell ? cell(copy) : nullptr, copy.text);
    for (const auto &[range, constant] : cr->filled)
        kept->filled.push_back({range, OwnedValue(value_dup(constant.get()))});
    // Styles are shared by reference, while the constants above are duplicated.
    for (const auto list : {&CellRegion::styles, &CellRegion::partial_styles})
        for (const auto &[range, style] : cr->*list)
            ((*kept).*list).push_back({range, OwnedStyle(mstyle_ref(style.get()))});
    for (SheetObject *so : cr->objects)
        kept->objects.push_back(static_cast<SheetObject *>(g_object_ref(so)));
    return kept;
}

OwnedRegion cellregion_for_redo(CellRegion *cr, Sheet *sheet)
{
    const auto follows = [](const CellCopy &copy) { return copy.cell && dependent_is_copy(&copy.cell->base); };
    // When no copy follows other cells, the same region serves again with one more reference.
    // Otherwise the caller gets a region of its own, whose cells are linked anew.
    if (std::ranges::none_of(cr->content, follows))
        return OwnedRegion(cellregion_ref(cr));
    return with_cells(cr, [&](const CellCopy &copy) {
        Owned<Cell, cell_destroy> same(cell_copy(copy.cell.get()));
        // Those that followed something before follow it again, now as saved cells on behalf of
        // the given sheet.
        if (follows(copy))
            cell_copy_follow(same.get(), sheet, DEPENDENT_SAVED_CELL);
        return same;
    });
}

// ---- Without the hidden rows

static bool has_hidden_rows(const CellRegion *cr)
{
    return !cr->origin_rows.empty() || cr->hidden_above > 0 || cr->hidden_below > 0;
}

Owned<Cell, cell_destroy> cell_copy_closed_up(const CellRegion *cr, const CellCopy &copy, bool elsewhere, bool turns)
{
    // Null means that the copy can be used as it is: no rows were hidden, or it isn't a formula.
    if (!has_hidden_rows(cr) || !copy.cell || !cell_has_expr(copy.cell.get()))
        return nullptr;
    const Range copied = cellregion_origin(cr);
    // Where the formula stood on the sheet, which its relative references are counted from.
    const int row = cellregion_origin_row(cr, copy.row_offset), col = cr->base.col + copy.col_offset;
    const bool is_array = cell_is_array(copy.cell.get()); // whose other cells need the formula
    bool reads_hidden = false;
    const auto rows = [&](const RangeRef &ref, const ColRowIndex &read) -> std::optional<ColRowIndex> {
        // Rows were hidden on the formula's own sheet alone. A reference that names that sheet
        // counts as well, unless the paste goes elsewhere, where it keeps meaning the original
        // rows.
        const bool is_own = !ref.a.sheet || (ref.a.sheet == cr->origin_sheet && !elsewhere);
        if (!is_own)
            return read;
        if (!reads_columns(ref, col, copied.start.col, copied.end.col))
            return {};
        auto [from, to] = read;
        const bool is_among = from <= row && row <= to, is_relative = ref.a.row_relative && ref.b.row_relative;
        const int hidden_start = copied.start.row - cr->hidden_above, hidden_end = copied.end.row + cr->hidden_below;
        // Suppose rows 5 to 9 are copied, 3 and 4 are hidden above them, and a total in row 9
        // reads 3 to 8. It starts exactly at the hidden start, so it is taken to mean the list and
        // reads from 5 on. A read from 4 is left as it is.
        if (!is_among && from <= copied.end.row && copied.start.row <= to) { // a total reads the whole list
            from = from == hidden_start ? copied.start.row : from;
            to = to == hidden_end ? copied.end.row : to;
        }
        // The end is found from the row after it, as with merged ranges. If none of the rows that
        // are read was copied, `first` comes out greater than `last`.
        const int first = copied_row(cr, from), last = copied_row(cr, to + 1) - 1;
        // A day's mean beside its last reading, unlike a balance since the first day or a share of all.
        const bool lacks_some = is_among && is_relative && last - first < to - from;
        // On the same sheet such a row may go on with the list.
        const bool lacks_neighbours =
            elsewhere && (is_relative || !is_among) &&
            ((hidden_start <= from && from < copied.start.row) || (copied.end.row < to && to <= hidden_end));
        // Such a formula would give another result among the closed up rows, so its value is to go
        // in its place. A part of an array keeps its formula.
        if (first > last || ((lacks_some || lacks_neighbours) && !is_array)) {
            reads_hidden = !is_array;
            return {};
        }
        // A read down to the end of the sheet still reaches the end after closing up.
        return ColRowIndex{first, read.last == SHEET_MAX_ROWS - 1 ? read.last : last};
    };
    const auto follows = [&](const CellRef &ref) {
        const bool was_copied = range_contains(&copied, ref.col + (ref.col_relative ? col : 0), ref.row);
        return (elsewhere && was_copied) || (turns && ref.col_relative);
    };
    const OwnedExpr expr(
        qdl_expr_follow_rows(copy.cell->base.expression, row, cr->base.row + copy.row_offset, rows, follows));
    // Nothing to rewrite and nothing hidden that is read: the caller keeps the original copy.
    if (!expr && !reads_hidden)
        return nullptr;
    Owned<Cell, cell_destroy> closed_up(cell_copy(copy.cell.get()));
    // cell_copy gives an unlinked cell, so its expression can be exchanged directly. With null in
    // its place, the copied value is left as a constant.
    qdl_expr_unref(std::exchange(closed_up->base.expression, reads_hidden ? nullptr : qdl_expr_ref(expr.get())));
    return closed_up;
}

// ---- For another program, and from a workbook that closes

// Of this workbook, or without one of any.
static bool names_sheet_or_name(const QdlExpr *expr, const Workbook *wb)
{
    // A reference without a sheet doesn't count, since it means the sheet on which the formula
    // arrives.
    const auto names = [wb](const Sheet *sheet) { return sheet && (!wb || sheet->workbook == wb); };
    return qdl_expr_find(expr, [&](const QdlExpr *node) {
        switch (node->oper) {
        case QDL_EXPR_OP_NAME:
            return !node->name.named_expr->is_placeholder && (!wb || node->name.named_expr->pos.wb == wb);
        case QDL_EXPR_OP_CELLREF:
            return names(node->ref.sheet);
        case QDL_EXPR_OP_CONSTANT:
            return node->constant->type == VALUE_CELLRANGE && names(node->constant->v_range.a.sheet);
        default:
            return false;
        }
    });
}

// What was cut isn't there any more to be worked out again when the neighbours that it read stay behind. A sum of a whole column
// reads what is filled of it, unless it would go on reading the same rows wherever it arrives.
static bool reads_beside(const CellRegion *cr, const Cell *cell)
{
    const Range cut = cellregion_origin(cr);
    const auto is_beside = [&](const CellRef &a, const CellRef &b) {
        Range read;
        cellref_get_abs_pos(&a, &cell->pos, &read.start);
        cellref_get_abs_pos(&b, &cell->pos, &read.end);
        // Relative references can turn up with their corners in the other order.
        range_normalize(&read);
        if (range_contained(&read, &cut))
            return false;
        const bool has_all_rows = range_height(&read) == SHEET_MAX_ROWS;
        // A reference that moves along with the formula reads other cells once it has arrived. One
        // of whole columns needs only relative columns for that.
        const bool follows = a.col_relative && b.col_relative && (has_all_rows || (a.row_relative && b.row_relative));
        // Take a cut of A1:B5 with a formula that reads A1:A9, all relative. The read moves and
        // overlaps the cut, so what counts is whether anything stands in A6:A9, which stays
        // behind. A fixed reference, one that lies wholly outside, or a sheet that is gone counts
        // as beside without a search.
        return !follows || !range_overlap(&read, &cut) || !IS_SHEET(cr->origin_sheet) ||
               sheet_has_cell(cr->origin_sheet, read, [&](const Cell *other) {
                   return !cell_is_empty(other) && !range_contains(&cut, other->pos.col, other->pos.row);
               });
    };
    return qdl_expr_find(cell->base.expression, [&](const QdlExpr *node) {
        // A single cell is handled as a range whose two corners are the same.
        if (node->oper == QDL_EXPR_OP_CELLREF)
            return is_beside(node->ref, node->ref);
        return node->oper == QDL_EXPR_OP_CONSTANT && node->constant->type == VALUE_CELLRANGE &&
               is_beside(node->constant->v_range.a, node->constant->v_range.b);
    });
}

namespace
{
// The formulas of a region that go as their results. What an array formula reads is known in its corner alone.
class ResultsAlone {
public:
    // Without a workbook, each named sheet or name makes a formula go as its result; with one,
    // only those of that workbook do.
    explicit ResultsAlone(const CellRegion *cr, const Workbook *wb = nullptr) : all_arrays(!wb && cr->not_as_content)
    {
        for (const CellCopy &copy : cr->content) {
            const Cell *cell = copy.cell.get();
            if (!cell || !cell_has_expr(cell) ||
                !(names_sheet_or_name(cell->base.expression, wb) || (cr->leaves && reads_beside(cr, cell))))
                continue;
            cells.insert(cell);
            // The other parts hold no formula to search, so what ends up here are the corners
            // whose formulas have to go.
            if (cell_is_array(cell))
                arrays.insert({copy.col_offset, copy.row_offset});
        }
    }
    bool empty() const { return cells.empty() && !all_arrays; }
    // The constant that takes the copy's place; null: it stays what it is.
    Owned<Cell, cell_destroy> result(const CellCopy &copy) const
    {
        const bool any_array = all_arrays || !arrays.empty();
        const QdlExpr *part = any_array && copy.cell ? cell_is_array(copy.cell.get()) : nullptr;
        // The part's offsets lead back to its corner: a part at column 3, row 4 of the region with
        // offsets 1 and 2 asks for the corner at 2, 2. If the corner goes as a result, so do all
        // parts.
        const auto reads_elsewhere = [&] {
            return arrays.contains({copy.col_offset - part->array.x, copy.row_offset - part->array.y});
        };
        // A copy without a cell gets null, as null is in no set. `part` is checked before the
        // corner is looked for, since only a part has offsets.
        if (!cells.contains(copy.cell.get()) && !(part && (all_arrays || reads_elsewhere())))
            return nullptr;
        return result_of(copy.cell.get());
    }

private:
    // Compared by address and not looked into, so cells may be replaced while the results are
    // handed out.
    std::unordered_set<const Cell *> cells;
    std::set<std::pair<int, int>> arrays;
    bool all_arrays; // one was cut: in another program nobody can ask for its values
};
} // namespace

Ref<SheetObject> cellregion_object_for_other_program(const CellRegion *cr, const SheetObject *so)
{
    Ref copy(sheet_object_dup(so));
    if (copy) // elsewhere the sheet's name means another one
        sheet_object_read_copies(copy.get(), cr->origin_sheet, nullptr, [&](const Range &range) {
            const Range copied = {cr->base, {cr->base.col + cr->cols - 1, cr->base.row + cr->rows - 1}}; // closed up
            // A range that isn't wholly inside the copied cells has nothing to point to in the
            // other program. A region of objects alone has no columns, so none of its ranges is
            // kept.
            return cr->cols > 0 && range_contained(&range, &copied) ? std::optional(range) : std::nullopt;
        });
    return copy;
}

void cellregion_leave_workbook(CellRegion *cr, const Workbook *wb)
{
    if (!IS_SHEET(cr->origin_sheet) || cr->origin_sheet->workbook != wb)
        return; // a link from another workbook waits for this one to be opened again
    // An object that can't be copied stays as it is. The list takes a reference of its own before
    // `alone` gives up the copy.
    for (SheetObject *&so : cr->objects)
        if (const Ref alone = cellregion_object_for_other_program(cr, so))
            g_object_unref(std::exchange(so, static_cast<SheetObject *>(g_object_ref(alone.get()))));
    const ResultsAlone results(cr, wb);
    if (results.empty())
        return;
    // Changes the region in place, so everybody who holds it sees the constants.
    for (CellCopy &copy : cr->content)
        if (auto constant = results.result(copy))
            copy.cell = std::move(constant);
}

OwnedRegion cellregion_for_other_program(const CellRegion *cr)
{
    const ResultsAlone results(cr);
    // Null tells the caller that the region can go out unchanged.
    if (!has_hidden_rows(cr) && results.empty())
        return nullptr;
    OwnedRegion region = with_cells(cr, [&](const CellCopy &copy) {
        // Results come first, because a formula that names a sheet can't be saved by moving its
        // rows. Then comes closing up, as for a paste elsewhere that doesn't turn the cells, and
        // at last a plain copy.
        auto changed = results.result(copy);
        if (!changed)
            changed = cell_copy_closed_up(cr, copy, true, false);
        return changed ? std::move(changed) : Owned<Cell, cell_destroy>(cell_copy(copy.cell.get()));
    });
    region->not_as_content = false;
    // The formulas now fit rows without gaps, so nothing may be counted with the old rows any
    // more.
    region->origin_rows.clear();
    region->hidden_above = region->hidden_below = 0;
    const bool reaches_end = !cr->origin_rows.empty() && cr->origin_rows.back() == SHEET_MAX_ROWS - 1;
    if (reaches_end) { // which it does elsewhere, too
        // `last` is the final row of the region as it was, kept to find the styles that reached
        // it. These are drawn out to the new end, while the others keep their ranges.
        const int last = std::exchange(region->rows, SHEET_MAX_ROWS - cr->base.row) - 1;
        for (auto &[range, style] : region->styles)
            if (range.end.row == last)
                range.end.row = region->rows - 1;
    }
    return region;
}

// ---- As text

static std::string text_of(const CellRegion *cr, const CellCopy &copy, const CellPos &pos)
{
    if (!copy.cell)
        return copy.text;
    const QdlStyle *style = style_list_get_style(cr->styles, &pos);
    // Made only where the region has no style for this place, and kept until the text is there.
    const OwnedStyle plain(style ? nullptr : mstyle_new_default());
    // Its sheet says from when dates count, and whether formulas are shown.
    Cell *cell = copy.cell.get();
    // The cell stands on the original sheet, at its original place, just while its text is made.
    // Both are put back below, so a copy that follows other cells is left as it was; a return in
    // between would break that.
    Sheet *sheet = std::exchange(cell->base.sheet, IS_SHEET(cr->origin_sheet) ? cr->origin_sheet : nullptr);
    const CellPos place = std::exchange(cell->pos, {cr->base.col + pos.col, cr->base.row + pos.row});
    const std::string text = cell_get_text_for_others(cell, style ? style : plain.get());
    cell->base.sheet = sheet;
    cell->pos = place;
    return text;
}

// Other programs begin a new cell at a tab, and a new row at the end of a line.
static std::string in_one_line(std::string text)
{
    // A line end of two characters becomes one blank: "a\r\nb" gives "a b", not two blanks.
    for (size_t i = 0; (i = text.find_first_of("\t\r\n", i)) != std::string::npos; ++i)
        text.replace(i, text.compare(i, 2, "\r\n") == 0 ? 2 : 1, " ");
    return text;
}

namespace
{
// A constant in many cells is written out once for each style that they have.
class FilledText {
public:
    explicit FilledText(const FilledCopy &filled)
        : range(filled.range), copy{0, 0, Owned<Cell, cell_destroy>(cell_new()), {}}
    {
        copy.cell->value = value_dup(filled.constant.get());
    }
    const std::string &at(const CellRegion *cr, const CellPos &pos)
    {
        // The text depends on the style alone, so it holds for the whole style region found last.
        // The first question misses, since the range starts out at -1.
        if (!range_contains(&styled, pos.col, pos.row)) {
            const auto region = std::ranges::find_if(
                cr->styles, [&](const StyleRegion &style) { return range_contains(&style.range, pos.col, pos.row); });
            // Where no style region is found, the text is kept for this one cell, and the next
            // place is looked up anew.
            styled = region == cr->styles.end() ? Range{pos, pos} : region->range;
            text = in_one_line(text_of(cr, copy, pos));
        }
        return text;
    }
    Range range;

private:
    CellCopy copy;
    Range styled = {{-1, -1}, {-1, -1}}; // where the text is this one
    std::string text;
};
} // namespace

std::optional<std::string> cellregion_to_string(const CellRegion *cr)
{
    g_return_val_if_fail(cr != nullptr, std::nullopt);
    g_return_val_if_fail(cr->rows >= 0, std::nullopt);
    g_return_val_if_fail(cr->cols >= 0, std::nullopt);
    std::vector<const CellCopy *> copies;
    for (const CellCopy &copy : cr->content)
        if (copy.col_offset >= 0 && copy.col_offset < cr->cols && copy.row_offset >= 0 && copy.row_offset < cr->rows)
            copies.push_back(&copy);
    // The rows are written from left to right and from top to bottom in one go, which needs the
    // cells in that order.
    std::ranges::stable_sort(copies, {},
                             [](const CellCopy *copy) { return std::pair(copy->row_offset, copy->col_offset); });
    std::deque<FilledText> filled(cr->filled.begin(), cr->filled.end());
    // Sorted before the loop takes pointers to the elements, which sorting would leave pointing at
    // other fillings.
    std::ranges::stable_sort(filled, {}, [](const FilledText &text) { return text.range.start.row; });

    const auto [cols, rows] = cellregion_meant_size(cr);
    // A single cell keeps its tabs and line ends, as there is no neighbour to confuse them with.
    const bool is_one_cell = cr->cols == 1 && cr->rows == 1;
    std::string text;
    auto copy = copies.begin();
    auto next = filled.begin();
    std::map<int, FilledText *> columns; // that are filled in this row
    for (int row = 0; row < rows; ++row) {
        // Takes in the fillings that have begun by this row. Each stays in `columns` until the row
        // after its last one, when it is erased.
        for (; next != filled.end() && next->range.start.row <= row; ++next)
            for (int col = next->range.start.col; col <= next->range.end.col; ++col)
                columns[col] = &*next;
        std::erase_if(columns, [row](const auto &column) { return column.second->range.end.row < row; });
        int col = 0;
        // Writes one tab for each column from the last place to the next.
        const auto go_to = [&](int to_col) {
            text.append(size_t(std::max(to_col - col, 0)), '\t');
            col = to_col;
        };
        // Merges two sequences that are both ordered by column, the single cells of this row and
        // the filled columns, and takes the one further left each time.
        for (auto column = columns.begin();;) {
            const bool is_copy = copy != copies.end() && (*copy)->row_offset == row;
            if (is_copy && (column == columns.end() || (*copy)->col_offset <= column->first)) {
                go_to((*copy)->col_offset);
                std::string shown = text_of(cr, **copy, {col, row});
                text += is_one_cell ? shown : in_one_line(std::move(shown));
                ++copy;
            } else if (column != columns.end()) {
                go_to(column->first);
                text += column->second->at(cr, {col, row});
                ++column;
            } else {
                break;
            }
        }
        // Fills the row up, so that each has the same number of columns: with 3 columns and only
        // the middle one filled, it is a tab, the text and another tab.
        go_to(cols - 1);
        // No line end after the last row, which another program might take for one more empty row.
        if (row < rows - 1)
            text += '\n';
    }
    return text;
}
