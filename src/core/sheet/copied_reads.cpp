/*
 * Rewrites references in formulas and sheet objects after cells were copied, so that they read the
 * copies. A region's rows are first translated into their places in the copy, where rows hidden by
 * a filter are missing; copied_cells does this for whole ranges and refuses those not fully
 * copied. The expression functions walk an expression and return a new one, or null when nothing
 * changed, and the caller owns the result. The object functions apply them to each dependent of an
 * object, setting the new expression before linking it.
 */
#include "core/sheet/copied_reads.h"

#include "core/formula/dependent.h"
#include "core/formula/other_leaves.h"
#include "core/formula/recalc.h"
#include "core/formula/rewrite.h"
#include "core/sheet/cell_region.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet_object.h"

#include <algorithm>

// Both are null until they are filled in. Callers test only the first, so the two must be set
// together.
std::vector<Dependent *> (*sheet_object_dependents)(const SheetObject *so);
void (*sheet_object_keep_values)(SheetObject *so, Dependent *dep);

// Whoever reads columns or rows to the sheet's end reads what is filled of them: it may have been copied as a whole.
static Range read_within(const Sheet *sheet, const Range &copied, const Range &read)
{
    // Take a read of A:A where A1:A10 was copied: if A11 and all below is empty, the read shrinks
    // to A1:A10. The strips are cut from the full read before either side shrinks. The comparisons
    // with `copied.end` keep them from being tested when they would start beyond the sheet's end.
    Range within = read;
    Range below = {{read.start.col, copied.end.row + 1}, read.end},
          beside = {{copied.end.col + 1, read.start.row}, read.end};
    if (read.end.row == SHEET_MAX_ROWS - 1 && read.start.row <= copied.end.row && copied.end.row < read.end.row &&
        sheet_is_region_empty(sheet, &below))
        within.end.row = copied.end.row;
    if (read.end.col == SHEET_MAX_COLS - 1 && read.start.col <= copied.end.col && copied.end.col < read.end.col &&
        sheet_is_region_empty(sheet, &beside))
        within.end.col = copied.end.col;
    return within;
}

int copied_row(const CellRegion *cr, int row)
{
    const std::vector<int> &copied = cr->origin_rows;
    if (copied.empty())
        return row;
    // With first row 2 and copied rows 2, 4 and 7, `end` is 8 and `hidden` 3. Row 4 goes to 3, and
    // row 9 to 6. The hidden row 5 goes to 4, where the next copied row, 7, stands. The search
    // needs the rows in ascending order.
    const int first = cr->base.row, end = copied.back() + 1, hidden = end - first - int(copied.size());
    return row <= first ? row
           : row >= end ? row - hidden
                        : first + int(std::ranges::lower_bound(copied, row) - copied.begin());
}

std::optional<Range> copied_cells(const CellRegion *cr, const Range &range)
{
    const Range copied = cellregion_origin(cr);
    Range seen = copied;
    // Rows that the filter hid just outside the copied ones may be part of the read without making
    // it incomplete; they are clipped off again below.
    seen.start.row -= cr->hidden_above;
    seen.end.row += cr->hidden_below;
    Range read = read_within(cr->origin_sheet, seen, range);
    if (!range_contained(&read, &seen))
        return {};
    read.start.row = copied_row(cr, std::max(read.start.row, copied.start.row));
    // The end is found as the start of the row after it, less one, so that a hidden last row isn't
    // counted. In the example of copied_row, rows 4 to 5 become row 3 alone; rows 5 to 6, all
    // hidden, give a start of 4 and an end of 3, hence none.
    read.end.row = copied_row(cr, std::min(read.end.row, copied.end.row) + 1) - 1;
    return read.start.row > read.end.row ? std::nullopt : std::optional(read);
}

QdlExpr *qdl_expr_read_copies(const QdlExpr *expr, const Sheet *sheet, Sheet *home, const CopiedRange &copied)
{
    return qdl_expr_replace_references(expr, [&](const RangeRef &ref) -> std::optional<RangeRef> {
        const auto &[a, b] = ref;
        // References to another sheet, or across several, stay as they are.
        if ((a.sheet && a.sheet != sheet) || (b.sheet && b.sheet != a.sheet))
            return {};
        // The corners may stand in any order, while `copied` gets them sorted. Relative positions
        // count as they are, since the expression is seen from A1.
        Range range = {{a.col, a.row}, {b.col, b.row}};
        range_normalize(&range);
        const std::optional<Range> copy = copied(range);
        if (!copy)
            return {};
        Sheet *named = a.sheet ? home : nullptr;
        return RangeRef{{named, copy->start.col, copy->start.row, a.col_relative, a.row_relative},
                        {b.sheet ? named : nullptr, copy->end.col, copy->end.row, b.col_relative, b.row_relative}};
    });
}

QdlExpr *qdl_expr_replace_names(const QdlExpr *expr, const NameSuccessor &successor)
{
    return with_other_leaves(expr, [&](const QdlExpr *node) {
        return node->oper == QDL_EXPR_OP_NAME ? successor(node, leaf_is_single()) : nullptr;
    });
}

bool reads_columns(const RangeRef &ref, int from_col, int first, int last)
{
    // A relative column is an offset from the formula's own. From column 5, a relative -2 and an
    // absolute 6 read columns 3 to 6, which touches 6 to 8.
    const int a = ref.a.col + (ref.a.col_relative ? from_col : 0), b = ref.b.col + (ref.b.col_relative ? from_col : 0);
    return std::min(a, b) <= last && std::max(a, b) >= first;
}

QdlExpr *qdl_expr_follow_rows(const QdlExpr *expr, int from_row, int to_row, const RowsRead &rows,
                              const std::function<bool(const CellRef &)> &follows)
{
    return qdl_expr_replace_references(expr, [&](const RangeRef &ref) -> std::optional<RangeRef> {
        auto [a, b] = ref;
        // A corner that doesn't move keeps its row even when the other one does.
        const auto moves = [&](const CellRef &corner) { return corner.row_relative || follows(corner); };
        if (!moves(a) && !moves(b))
            return {};
        const int first = a.row + (a.row_relative ? from_row : 0), last = b.row + (b.row_relative ? from_row : 0);
        const std::optional<ColRowIndex> found = rows(ref, {std::min(first, last), std::max(first, last)});
        if (!found)
            return {};
        const auto set_row = [&](CellRef &corner, int row) {
            // Relative corners are stored as offsets from the new place. A formula going from row
            // 10 to 4 with offset -1 read row 9; if that is now row 3, the offset stays -1 and
            // nothing changes.
            if (moves(corner))
                corner.row = row - (corner.row_relative ? to_row : 0);
        };
        // A reference written from bottom to top keeps that direction.
        set_row(a, first <= last ? found->first : found->last);
        set_row(b, first <= last ? found->last : found->first);
        return a.row == ref.a.row && b.row == ref.b.row ? std::nullopt : std::optional(RangeRef{a, b});
    });
}

void sheet_object_read_copies(SheetObject *so, const Sheet *sheet, Sheet *home, const CopiedRange &copied)
{
    if (!sheet_object_dependents)
        return;
    for (Dependent *dep : sheet_object_dependents(so)) {
        const OwnedExpr expr(dep->expression ? qdl_expr_read_copies(dep->expression, sheet, home, copied) : nullptr);
        if (!expr) {
            // Without a home sheet the cells this dependent reads won't be there, so its values
            // are kept instead.
            if (!home)
                sheet_object_keep_values(so, dep);
            continue;
        }
        dependent_set_expr(dep, expr.get());
        // Off a sheet there is nothing to follow yet, so the expression is only stored.
        if (!so->sheet)
            continue;
        dependent_link(dep);
        dependent_queue_recalc(dep);
    }
}

void sheet_object_name_sheet(SheetObject *so, Sheet *sheet)
{
    const auto named = [&](RangeRef ref) -> std::optional<RangeRef> {
        if (ref.a.sheet)
            return {};
        // Naming the first corner is enough: a second one without a sheet means the same.
        ref.a.sheet = sheet;
        return ref;
    };
    if (!sheet_object_dependents)
        return;
    for (Dependent *dep : sheet_object_dependents(so)) {
        const OwnedExpr expr(dep->expression ? qdl_expr_replace_references(dep->expression, named) : nullptr);
        if (!expr)
            continue;
        // Asked before the expression is replaced, so that a dependent that wasn't linked doesn't
        // become so here.
        const bool was_linked = dependent_is_linked(dep);
        dependent_set_expr(dep, expr.get());
        if (was_linked)
            dependent_link(dep);
    }
}
