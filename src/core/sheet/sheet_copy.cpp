/*
 * Empties chosen aspects of a range of cells and builds a second sheet from an existing one.
 * Clearing is one pass steered by flags, and a range that would cut an array formula is turned
 * down before anything has changed. Copying makes an empty sheet in the same workbook and fills it
 * in an order on which the later steps depend: styles, merges, columns and rows, then names, then
 * the cells, whose formulas are rewritten to those names, and last the objects, filters, solver
 * parameters and scenarios.
 */
#include "core/sheet/sheet_copy.h"

#include "core/formula/name.h"
#include "core/formula/recalc.h"
#include "core/formula/rewrite.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/filter.h"
#include "core/sheet/autofit.h"
#include "core/sheet/merge.h"
#include "core/sheet/print_info.h"
#include "core/sheet/range_guard.h"
#include "core/sheet/scenario.h"
#include "core/sheet/sheet_update.h"
#include "core/sheet/solver_param.h"
#include "core/style/sheet_style.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"

#include <glib/gi18n-lib.h>

// ---- Clearing

static void clear_formats(Sheet *sheet, const Range &r)
{
    // The default style goes in first, so that the spans, row heights and format status refreshed
    // after it belong to the new look and not to the old one.
    sheet_style_set_range(sheet, &r, sheet_style_default(sheet));
    sheet_range_calc_spans(sheet, &r, SPAN_UPDATE_SPANS | SPAN_UPDATE_RERENDER);
    rows_height_update(sheet, &r, true);
    sheet_flag_format_update_range(sheet, &r);
}

// An auto-filter keeps its buttons: they belong to it.
static void clear_objects(Sheet *sheet, const Range &r)
{
    for (SheetObject *so : sheet_objects_get(sheet, &r, G_TYPE_NONE))
        if (!object_is_a(so, qdl_filter_field_get_type()))
            (void)sheet_object_clear_sheet(so);
}

static void clear_values(Sheet *sheet, const Range &r, bool respan)
{
    // Taking the fillings already removes them from the sheet, so whoever reads them is queued
    // here, by the whole filled range. The cells that have records of their own follow in the walk
    // below.
    for (const auto &[filled, constant] : sheet_take_fillings(sheet, r))
        if (sheet->workbook->recursive_dirty_enabled && sheet->deps)
            sheet_region_queue_recalc(sheet, &filled);
    sheet_foreach_cell_in_range(sheet, CELL_WALK_EXISTING, r.start.col, r.start.row, r.end.col, r.end.row,
                                [](Sheet *owner, int, int, Cell *cell) -> Value * {
                                    sheet_cell_remove(owner, cell, false);
                                    return nullptr;
                                });
    if (respan) {
        sheet_queue_respan(sheet, r.start.row, r.end.row);
        sheet_flag_status_update_range(sheet, &r);
    }
}

void sheet_clear_region(Sheet *sheet, int start_col, int start_row, int end_col, int end_row,
                        SheetClearFlags clear_flags, QdlCmdContext *cc)
{
    g_return_if_fail(IS_SHEET(sheet));
    g_return_if_fail(start_col <= end_col);
    g_return_if_fail(start_row <= end_row);
    const Range r = {{start_col, start_row}, {end_col, end_row}};
    // Only asked when values go: formats, objects and merges may be cleared over a part of an
    // array. A caller that has made sure of it passes CLEAR_NO_ARRAY_CHECK, as sheet_move_range
    // does.
    if (clear_flags & CLEAR_VALUES && !(clear_flags & CLEAR_NO_ARRAY_CHECK) &&
        sheet_range_splits_array(sheet, &r, nullptr, cc))
        return;

    if (clear_flags & (CLEAR_VALUES | CLEAR_FORMATS))
        sheet_redraw_range(sheet, &r);
    if (clear_flags & CLEAR_FORMATS)
        clear_formats(sheet, r);
    if (!sheet->sheet_objects.empty()) {
        if (clear_flags & CLEAR_OBJECTS)
            clear_objects(sheet, r);
        else if (clear_flags & CLEAR_COMMENTS)
            sheet_objects_clear(sheet, &r, cell_comment_get_type());
    }
    if (clear_flags & CLEAR_VALUES)
        clear_values(sheet, r, !(clear_flags & CLEAR_NO_RESPAN));
    // A merge that lies only partly in the range is removed as a whole.
    if (clear_flags & CLEAR_MERGES)
        for (const Range &merged : sheet_merge_get_overlap(sheet, &r))
            (void)sheet_merge_remove(sheet, &merged);
    // Queued after the cells have gone, so that the readers are marked when the range is in its
    // final state.
    if (clear_flags & CLEAR_RECALC_DEPS)
        sheet_region_queue_recalc(sheet, &r);
    sheet_redraw_all(sheet, false);
}

// ---- Copying a sheet

namespace
{
// Formulas for another sheet: by a name that both sheets have they mean the other's. Those that were shared stay so.
class FormulasFor {
public:
    // Whether there are names is read once, here, so this object must be made after the names were
    // copied to the sheet.
    explicit FormulasFor(Sheet *sheet) : has_names(sheet->names) { parse_pos_init_sheet(&info.name_pos, sheet); }

    QdlExpr *get(QdlExpr *expr) // borrowed
    {
        if (!has_names)
            return expr;
        // Cells that share an expression hand in the same pointer, so the rewrite runs once for it
        // and all of them get the same result. A rewrite that changes nothing gives null; then the
        // map holds another reference to the original.
        const auto [known, is_new] = copies.try_emplace(expr);
        if (is_new) {
            QdlExpr *changed = qdl_expr_rewrite(expr, &info);
            known->second.reset(changed ? changed : qdl_expr_ref(expr));
        }
        return known->second.get();
    }

private:
    bool has_names;
    QdlExprRewriteInfo info = {.kind = QDL_EXPR_REWRITE_NAME};
    // The keys are source expressions, compared by address and not owned. The values own the
    // results, so what get() returns is only sure to live as long as this object; copy_array
    // therefore takes a reference for the array.
    std::unordered_map<const QdlExpr *, OwnedExpr> copies;
};
} // namespace

// The whole block of an array formula is made from its corner. Every cell shows its result before any recalculation.
static void copy_array(const Cell *corner, Sheet *dst, FormulasFor &formulas)
{
    const QdlExpr *part = cell_is_array(corner);
    if (part->array.x || part->array.y)
        return;
    const auto [col, row] = corner->pos;
    // With a corner in column 2, row 4 and an array of 3 columns by 2 rows, the block ends in
    // column 2 + 3 - 1 = 4 and row 4 + 2 - 1 = 5.
    const Range block = {corner->pos, {col + part->array.cols - 1, row + part->array.rows - 1}};
    cell_set_array_formula(dst, col, row, block.end.col, block.end.row,
                           qdl_expr_ref(formulas.get(part->array.corner_expr)));
    sheet_each_cell(corner->base.sheet, block, [&](const Cell *cell) {
        Cell *copy = sheet_cell_get(dst, cell->pos.col, cell->pos.row);
        cell_assign_value(copy, value_dup(cell->value));
        copy->base.flags &= ~CELL_EXPR_PENDING;
    });
    cell_set_array_result(sheet_cell_get(dst, col, row), value_dup(cell_array_result(corner)));
}

static void copy_cell(const Cell *cell, Sheet *dst, FormulasFor &formulas)
{
    if (cell_is_array(cell))
        return copy_array(cell, dst, formulas);
    Cell *copy = sheet_cell_new(dst, cell->pos.col, cell->pos.row);
    if (cell_has_expr(cell))
        cell_set_expr_and_value(copy, formulas.get(cell->base.expression), value_dup(cell->value), true);
    else
        cell_set_value(copy, value_dup(cell->value));
}

static void copy_cells(const Sheet *src, Sheet *dst)
{
    FormulasFor formulas(dst);
    sheet_each_record(src, whole_sheet, [&](const Cell *cell) { copy_cell(cell, dst, formulas); });
    sheet_put_fillings(dst, sheet_fillings(src, whole_sheet), 0, 0);
    // What the source hasn't computed yet, the copy must compute, too; and what only an evaluation finds out to be read.
    sheet_each_record(src, whole_sheet, [&](const Cell *cell) {
        // This is a walk of its own so that nothing is queued before all cells and fillings are in
        // place. The lookup isn't checked for null, as the first walk made a copy for each of
        // these records.
        if (cell->base.flags & (DEPENDENT_NEEDS_RECALC | DEPENDENT_HAS_DYNAMIC_DEPS))
            dependent_queue_recalc(&sheet_cell_get(dst, cell->pos.col, cell->pos.row)->base);
    });
}

static void copy_colrows(const Sheet *src, Sheet *dst, bool is_cols)
{
    // Records are written to the same positions up to the last one used. The outline depth belongs
    // to the collection and not to a record, so it is carried over separately.
    const ColRowCollection &infos = is_cols ? src->cols : src->rows;
    colrow_foreach(infos, 0, infos.max_used, [&](const ColRowInfo *cri) {
        colrow_copy(sheet_colrow_fetch(dst, cri->pos, is_cols), cri);
        return false;
    });
    (is_cols ? dst->cols : dst->rows).max_outline_level = infos.max_outline_level;
}

Sheet *sheet_dup(Sheet *src)
{
    g_return_val_if_fail(IS_SHEET(src), nullptr);
    g_return_val_if_fail(src->workbook != nullptr, nullptr);
    Workbook *wb = src->workbook;
    Sheet *dst = sheet_new(wb, workbook_sheet_get_free_name(wb, src->name_unquoted.c_str(), true, true).c_str());
    sheet_set_zoom_factor(dst, src->last_zoom_factor_used, false, false);
    dst->print_info.reset(print_info_dup(src->print_info.get()));

    sheet_style_set_auto_pattern_color(dst, sheet_style_get_auto_pattern_color(src));
    const CellPos corner = {0, 0};
    sheet_style_set_list(dst, &corner, false, sheet_style_get_list(src, nullptr));
    for (const Range &merged : sheet_merge_get_all(src))
        (void)sheet_merge_add(dst, &merged, false, nullptr);

    dst->outline_symbols_below = src->outline_symbols_below; // on which side its groups have their totals
    dst->outline_symbols_right = src->outline_symbols_right;
    copy_colrows(src, dst, true);
    copy_colrows(src, dst, false);
    sheet_col_set_default_size_pts(dst, sheet_col_get_default_size_pts(src));
    sheet_row_set_default_size_pts(dst, sheet_row_get_default_size_pts(src));

    // Must come before the cells: without names on the new sheet FormulasFor hands every formula
    // back unchanged, still meaning the names of the source.
    sheet_names_copy(src, dst);
    copy_cells(src, dst);
    sheet_object_clone_sheet(src, dst, nullptr);
    sheet_filters_copy(src, dst);
    dst->solver_parameters.reset(solver_lp_copy(src->solver_parameters.get(), dst));
    if (!src->scenarios.empty())
        dst->scenarios = scenario_copy_all(src->scenarios, dst);

    dst->is_protected = src->is_protected;
    // The factor is the one set at the start. It is applied once more, with both switches on, now
    // that there are columns, rows and cells for it to act on.
    sheet_set_zoom_factor(dst, dst->last_zoom_factor_used, true, true);
    sheet_set_dirty(dst, true);
    sheet_redraw_all(dst, true);
    return dst;
}
