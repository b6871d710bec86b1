/*
 * Keeps a sheet's merged regions and answers which one covers a cell, which overlap a range and
 * which stand beside a cell. The regions live in `corners`, while `blocks` holds pointers to them
 * for each block of rows, so that a lookup walks the block of its row alone. Adding and removing
 * change both together and end in regions_changed, which has texts, notes, status and selections
 * catch up. Relocating is built from the two: regions are taken off, shifted and added again.
 */
#include "core/sheet/merge.h"

#include "core/formula/recalc.h"
#include "core/formula/rewrite.h"
#include "core/io/cmd_context.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/sheet_copy.h"
#include "core/sheet/sheet_object.h"
#include "core/sheet/sheet_update.h"
#include "core/sheet/text_span.h"
#include "core/style/sheet_style.h"
#include "core/workbook/sheet_view.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <ranges>

// The regions by their corners, and for each block of rows those that reach into it: who covers a cell is asked for every
// cell that is drawn.
struct MergedRegions {
    // An unordered_map leaves its elements where they are when it grows, which the pointers in
    // `blocks` rely on. A region has to leave its blocks before it leaves here.
    std::unordered_map<guint, Range> corners; // by cellpos_hash, which is exact on a sheet
    std::vector<std::vector<const Range *>> blocks{size_t(colrow_segment(SHEET_MAX_ROWS))};
};

void merged_regions_free(MergedRegions *merged)
{
    delete merged;
}

static std::vector<const Range *> &block_of(const Sheet *sheet, int row)
{
    return sheet->merged->blocks[colrow_segment(row)];
}

const Range *sheet_merge_is_corner(const Sheet *sheet, const CellPos *pos)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(pos != nullptr, nullptr);
    if (!sheet->merged)
        return nullptr;
    const auto found = sheet->merged->corners.find(cellpos_hash(pos));
    return found == sheet->merged->corners.end() ? nullptr : &found->second;
}

const Range *sheet_merge_contains_pos(const Sheet *sheet, const CellPos *pos)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(pos != nullptr, nullptr);
    // Regions don't overlap, so the first that contains the cell is the only one.
    if (sheet->merged)
        for (const Range *r : block_of(sheet, pos->row))
            if (range_contains(r, pos->col, pos->row))
                return r;
    return nullptr;
}

// Higher rows first, and in a row from right to left.
static bool stands_before(const Range &a, const Range &b)
{
    return a.start.row != b.start.row ? a.start.row < b.start.row : a.start.col > b.start.col;
}

std::vector<Range> sheet_merge_get_overlap(const Sheet *sheet, const Range *range)
{
    std::vector<Range> overlap;
    g_return_val_if_fail(IS_SHEET(sheet), overlap);
    g_return_val_if_fail(range != nullptr, overlap);
    if (!sheet->merged)
        return overlap;
    // Rows are clamped to the sheet, as they become indexes into `blocks`.
    const int first = colrow_segment(std::max(range->start.row, 0));
    const int last = colrow_segment(std::min(range->end.row, SHEET_MAX_ROWS - 1));
    for (int block = first; block <= last; ++block)
        for (const Range *r : sheet->merged->blocks[block])
            if (range_overlap(r, range) && block == std::max(first, colrow_segment(r->start.row))) // once each
                overlap.push_back(*r);
    std::sort(overlap.begin(), overlap.end(), stands_before);
    return overlap;
}

std::vector<Range> sheet_merge_get_all(const Sheet *sheet)
{
    std::vector<Range> all = sheet_merge_get_overlap(sheet, &whole_sheet);
    std::reverse(all.begin(), all.end());
    return all;
}

void sheet_merge_get_adjacent(const Sheet *sheet, const CellPos *pos, const Range **left, const Range **right)
{
    *left = *right = nullptr;
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(pos != nullptr);
    if (!sheet->merged)
        return;
    for (const Range *r : block_of(sheet, pos->row)) {
        if (pos->row < r->start.row || r->end.row < pos->row)
            continue;
        // The sign tells the side: a region that ends in column 3, seen from column 5, gives -2
        // and lies to the left. The cell must be outside all regions; 0 would mean that it stands
        // in the last column of one.
        const int diff = r->end.col - pos->col;
        g_return_if_fail(diff != 0);
        if (diff < 0 && (!*left || (*left)->end.col < r->end.col))
            *left = r;
        if (diff > 0 && (!*right || r->start.col < (*right)->start.col))
            *right = r;
    }
}

void sheet_merge_find_container(const Sheet *sheet, Range *target)
{
    if (range_is_infinite(target))
        return;
    Range before;
    // Growing may cut a further region, so this repeats until nothing changes. A1:B1 with a region
    // B1:C2 becomes A1:C2, which now cuts A2:A4 and becomes A1:C4; the next round adds nothing.
    do {
        before = *target;
        for (const Range &r : sheet_merge_get_overlap(sheet, &before))
            range_union(target, target, &r);
    } while (!range_equal(&before, target));
}

// ---- Merging and unmerging

// What follows both: texts flow around regions, the note at the corner has another cell to sit on, and selections must cover
// whole regions.
static void regions_changed(Sheet *sheet, const Range &r)
{
    sheet_queue_respan(sheet, r.start.row, r.end.row);
    if (!sheet->sheet_objects.empty())
        if (SheetObject *comment = cell_has_comment_pos(sheet, &r.start))
            sheet_object_update_bounds(comment, nullptr);
    sheet_flag_status_update_range(sheet, &r);
    // The views only get a mark here; the selection itself is not changed yet.
    for (SheetView *sv : std::views::reverse(sheet->sheet_views))
        sv->reselect_pending = true;
}

// Only the corner keeps its contents, and its style without borders becomes that of all.
static void keep_only_corner(Sheet *sheet, const Range &r)
{
    // Two strips leave out the corner: for B2:D4 they are C2:D4 and then B3:B4. Arrays need no
    // check here, as sheet_merge_add has refused a range that splits one.
    constexpr SheetClearFlags flags = CLEAR_VALUES | CLEAR_COMMENTS | CLEAR_NO_ARRAY_CHECK | CLEAR_NO_RESPAN;
    sheet_redraw_range(sheet, &r);
    if (r.start.col < r.end.col)
        sheet_clear_region(sheet, r.start.col + 1, r.start.row, r.end.col, r.end.row, flags, nullptr);
    if (r.start.row < r.end.row)
        sheet_clear_region(sheet, r.start.col, r.start.row + 1, r.start.col, r.end.row, flags, nullptr);
    // An array formula is left with the one cell.
    const Cell *corner = sheet_cell_get(sheet, r.start.col, r.start.row);
    if (const QdlExpr *array = corner ? cell_is_array(corner) : nullptr)
        cell_set_array_formula(sheet, r.start.col, r.start.row, r.start.col, r.start.row,
                               qdl_expr_ref(array->array.corner_expr));
    // The sheet's style is copied before it is changed, as other cells may share it. With the
    // border elements unset, applying it leaves each cell's own lines alone.
    QdlStyle *style = mstyle_copy(sheet_style_get(sheet, r.start.col, r.start.row));
    for (int border = MSTYLE_BORDER_TOP; border <= MSTYLE_BORDER_DIAGONAL; ++border)
        mstyle_unset_element(style, MStyleElementType(border));
    sheet_style_apply_range(sheet, &r, style);
    sheet_region_queue_recalc(sheet, &r);
}

Outcome sheet_merge_add(Sheet *sheet, const Range *r, bool clear, QdlCmdContext *cc)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    g_return_val_if_fail(range_is_sane(r), Outcome::REFUSED);
    // Both refusals come before the first change, so a refused merge leaves the sheet as it was.
    if (sheet_range_splits_array(sheet, r, nullptr, cc))
        return Outcome::REFUSED;
    if (!sheet_merge_get_overlap(sheet, r).empty()) {
        if (cc) {
            GError *err =
                g_error_new(qdl_error_invalid(), 0, _("There is already a merged region that intersects\n%s!%s"),
                            sheet->name_unquoted.c_str(), range_name(r));
            qdl_cmd_context_error(cc, err);
            g_error_free(err);
        }
        return Outcome::REFUSED;
    }
    if (clear)
        keep_only_corner(sheet, *r);

    if (!sheet->merged)
        sheet->merged.reset(new MergedRegions);
    // The blocks point to the record in the map, not to `r`, which belongs to the caller.
    const Range &region = sheet->merged->corners[cellpos_hash(&r->start)] = *r;
    for (int block = colrow_segment(r->start.row); block <= colrow_segment(r->end.row); ++block)
        sheet->merged->blocks[block].push_back(&region);

    // A text at the corner no longer flows over its neighbours as a span, so an earlier span is
    // taken out of the row.
    if (Cell *corner = sheet_cell_get(sheet, r->start.col, r->start.row)) {
        corner->base.flags |= CELL_MERGE_CORNER;
        if (cell_row_info(corner)->spans)
            cell_unregister_span(corner);
    }
    // A cursor on a covered cell would not be seen, so it goes to the corner.
    for (SheetView *sv : std::views::reverse(sheet->sheet_views))
        if (range_contains(r, sv->edit_pos.col, sv->edit_pos.row))
            sv_set_edit_pos(sv, &r->start);
    regions_changed(sheet, *r);

    const auto grow = [&](ColRowCollection &infos, int last) {
        // Covered cells may hold nothing, yet the used part of the sheet has to reach to the
        // region's far edge.
        if (last > infos.max_used) {
            infos.max_used = last;
            sheet->priv.resize_scrollbar = true;
        }
    };
    grow(sheet->cols, r->end.col);
    grow(sheet->rows, r->end.row);
    return Outcome::DONE;
}

Outcome sheet_merge_remove(Sheet *sheet, const Range *r)
{
    g_return_val_if_fail(IS_SHEET(sheet), Outcome::REFUSED);
    g_return_val_if_fail(r != nullptr, Outcome::REFUSED);
    const Range *r_copy = sheet_merge_is_corner(sheet, &r->start);
    g_return_val_if_fail(r_copy != nullptr, Outcome::REFUSED);
    g_return_val_if_fail(range_equal(r, r_copy), Outcome::REFUSED);

    // The blocks are cleared by the address of the record, so that comes before the erase, which
    // ends `r_copy`. From there on only the copy is used.
    const Range region = *r_copy; // `r` may be the record that goes
    for (int block = colrow_segment(region.start.row); block <= colrow_segment(region.end.row); ++block)
        std::erase(sheet->merged->blocks[block], r_copy);
    sheet->merged->corners.erase(cellpos_hash(&region.start));
    if (Cell *corner = sheet_cell_get(sheet, region.start.col, region.start.row))
        corner->base.flags &= ~CELL_MERGE_CORNER;
    regions_changed(sheet, region);
    return Outcome::DONE;
}

void sheet_merge_relocate(const QdlExprRelocateInfo *ri)
{
    g_return_if_fail(ri != nullptr);
    g_return_if_fail(IS_SHEET(ri->origin_sheet));
    g_return_if_fail(IS_SHEET(ri->target_sheet));
    const auto corner_in = [](const Range &area, const Range &r) {
        return range_contains(&area, r.start.col, r.start.row);
    };

    // All regions that move are taken off before the first is added. Otherwise a shifted one could
    // overlap a neighbour that has yet to move, and sheet_merge_add would refuse it.
    std::vector<Range> moved; // among them those that reach into columns or rows that move, and stay
    for (Range r : std::views::reverse(sheet_merge_get_all(ri->origin_sheet)))
        if (ri->shift ? range_overlap(&ri->origin, &r) : corner_in(ri->origin, r)) {
            (void)sheet_merge_remove(ri->origin_sheet, &r);
            const CellPos offset = relocation_offset(*ri, r.start);
            // range_translate returns true when the result would leave the sheet; such a region is
            // dropped.
            if (!range_translate(&r, offset.col, offset.row))
                moved.push_back(r);
        }
    // A plain move overwrites regions whose corners lie in its destination. Those that move are
    // already off the sheet, so a destination that overlaps the origin doesn't remove them.
    if (!ri->shift) {
        Range dest = ri->origin;
        range_translate(&dest, ri->col_offset, ri->row_offset);
        for (const Range &r : sheet_merge_get_all(ri->target_sheet))
            if (corner_in(dest, r))
                (void)sheet_merge_remove(ri->target_sheet, &r);
    }
    for (const Range &r : moved) // with what it covers, which moves back too
        (void)sheet_merge_add(ri->target_sheet, &r, false, nullptr);
}
