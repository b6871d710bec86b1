/*
 * Makes, changes, queries and ends single cells, whose records come from one pool: cell_init has
 * to run before the first cell is made, and cell_shutdown gives the pool back. New contents go in
 * by way of cell_cleanout, which lets go of the old formula, value and rendered form, after which
 * the sheet is marked as changed. A formula is stored first and linked afterwards, since its links
 * follow from the stored expression. The result of an array formula isn't in the cells but in a
 * map of the sheet, under the address of the block's corner cell.
 */
#include "core/sheet/cell.h"

#include "base/record_pool.h"
#include "core/format/quantity.h"
#include "core/format/recognise.h"
#include "core/format/typed_date.h"
#include "core/formula/eval_pos.h"
#include "core/formula/recalc.h"
#include "core/formula/rewrite.h"
#include "core/formula/typed_text.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/comment.h"
#include "core/sheet/rendered_value.h"
#include "core/style/sheet_style.h"
#include "core/value/cell_name.h"
#include "core/workbook/workbook.h"

static QdlMemChunk *pool;

void cell_init()
{
    pool = qdl_mem_chunk_new("cell pool", sizeof(Cell), 128 * 1024);
}

void cell_shutdown()
{
    // The report reads the position in each record that is left, so it has to run while the pool
    // still holds them.
    qdl_mem_chunk_foreach_leak(
        pool,
        [](void *record, void *) {
            fprintf(stderr, "Leaking cell %p at %s\n", record, cell_name(static_cast<Cell *>(record)));
        },
        nullptr);
    qdl_mem_chunk_destroy(pool, false);
    pool = nullptr;
}

// ---- Making and ending

Cell *cell_new()
{
    // The zeroed record has no sheet, no expression and a null value, which isn't the same as an
    // empty value: cell_is_empty accepts both, while cell_is_error complains about null.
    auto *cell = static_cast<Cell *>(qdl_mem_chunk_alloc0(pool));
    cell->base.flags = DependentFlags(DEPENDENT_CELL);
    return cell;
}

Cell *cell_copy(const Cell *cell)
{
    g_return_val_if_fail(cell != nullptr, nullptr);
    Cell *copy = cell_new();
    // Of the flags only the pending one comes along. The copy is neither linked nor in a store,
    // whatever the original is.
    copy->base.flags |= cell->base.flags & CELL_EXPR_PENDING;
    copy->pos = cell->pos;
    copy->base.expression = cell->base.expression ? qdl_expr_ref(cell->base.expression) : nullptr;
    // A copy of a cell without a value gets an empty one, so its readers needn't expect null here.
    copy->value = cell->value ? value_dup(cell->value) : value_new_empty();
    return copy;
}

void cell_copy_follow(Cell *copy, Sheet *sheet, DependentType kind)
{
    // The kind takes the place of the type that cell_new gave, and the other flags stay. Type and
    // sheet are both set before the link is made.
    copy->base.flags = (copy->base.flags & ~DEPENDENT_TYPE_MASK) | DependentFlags(kind);
    copy->base.sheet = sheet;
    dependent_link(&copy->base);
}

Cell *dependent_leave_sheet(Dependent *dep)
{
    // Read before unlinking, so that the answer doesn't hang on what unlinking does to the flags.
    const bool reads_others = dep->flags & DEPENDENT_GOES_INTERBOOK;
    dependent_unlink(dep);
    Sheet *sheet = std::exchange(dep->sheet, nullptr);
    if (!reads_others)
        return nullptr;
    // The copy gets a reference of its own and the sheet that the dependent has just given up. Its
    // value stays null, for it is there to keep the formula.
    Cell *copy = cell_new();
    copy->base.expression = qdl_expr_ref(dep->expression);
    cell_copy_follow(copy, sheet, DEPENDENT_SAVED_CELL);
    return copy;
}

// Needs an expression to be there, and leaves the value alone, which cell_convert_expr_to_value
// relies on.
static void drop_expression(Cell *cell)
{
    if (dependent_is_linked(&cell->base))
        dependent_unlink(&cell->base);
    // This has to come before the expression goes, because cell_is_array looks at it. For a cell
    // that isn't the corner, erasing finds no entry and does nothing.
    if (cell_is_array(cell))
        cell_set_array_result(cell, nullptr);
    qdl_expr_unref(std::exchange(cell->base.expression, nullptr));
    cell->base.flags &= ~CELL_EXPR_PENDING;
}

// The first step of every change: nothing is left of the old contents, and the texts of the row must be spread anew.
static void cell_cleanout(Cell *cell)
{
    if (cell->base.expression)
        drop_expression(cell);
    if (cell->value)
        value_release(std::exchange(cell->value, nullptr));
    cell_drop_rendered_value(cell);
    if (ColRowInfo *row = cell_row_info(cell))
        row->needs_respan = true;
}

void cell_destroy(Cell *cell)
{
    g_return_if_fail(cell != nullptr);
    if (dependent_is_copy(&cell->base)) { // its sheet may be gone
        if (dependent_is_linked(&cell->base))
            dependent_unlink(&cell->base);
        // Without a sheet, the cleanout below passes over the map of array results, which it would
        // otherwise look for in the sheet.
        cell->base.sheet = nullptr;
    }
    cell_cleanout(cell);
    qdl_mem_chunk_free(pool, cell);
}

static void set_dirty(const Cell *cell)
{
    if (cell->base.sheet)
        sheet_set_dirty(cell->base.sheet, true);
}

void cell_relocate(Cell *cell, const QdlExprRewriteInfo *rwinfo)
{
    g_return_if_fail(cell != nullptr);
    g_return_if_fail(rwinfo != nullptr);
    set_dirty(cell);
    if (!cell->base.expression)
        return;
    // The rewrite answers null when the expression can stay. The cell is unlinked under the old
    // expression and linked again under whichever one it then has, so both steps are taken in
    // either case.
    QdlExpr *moved = qdl_expr_rewrite(cell->base.expression, rwinfo);
    if (dependent_is_linked(&cell->base))
        dependent_unlink(&cell->base);
    if (moved)
        qdl_expr_unref(std::exchange(cell->base.expression, moved));
    dependent_link(&cell->base);
}

// ---- Setting contents

void cell_set_text(Cell *cell, const char *text, StyleFormat *look)
{
    g_return_if_fail(cell != nullptr);
    g_return_if_fail(text != nullptr);
    g_return_if_fail(!cell_is_partial_array(cell));
    ParsePos pos;
    // Without a position to parse at, the cell keeps its old contents.
    if (!parse_pos_init_cell(&pos, cell))
        return;
    StyleFormat *format = mstyle_get_format(cell_get_mstyle(cell));
    const QdlDateConventions *date_conv = workbook_date_conv(pos.wb);
    const TypedInput input =
        parse_text_value_or_expr(&pos, text, format_for_text(text, format, look, date_conv), date_conv);
    // The parser's reference is held until cell_set_expr has taken its own, and is then let go.
    if (input.expr)
        return cell_set_expr(cell, OwnedExpr(input.expr).get());
    // The old value is asked for its look, so this has to happen before cell_set_value releases
    // it.
    if (style_format_is_general(format)) {
        value_look_alike(input.value, cell->value);
        value_show_hours(input.value);
    }
    cell_set_value(cell, input.value);
}

// Takes over the reference and the value.
static void store_expr(Cell *cell, QdlExpr *expr, Value *v)
{
    // The caller has already taken its reference to `expr`, so setting a cell's own expression
    // again outlives this cleanout. A value passed as `v` must not be the one that the cell holds,
    // which is released here.
    cell_cleanout(cell);
    cell->base.expression = expr;
    cell->value = v;
    set_dirty(cell);
}

void cell_set_expr_unsafe(Cell *cell, QdlExpr *expr)
{
    g_return_if_fail(cell != nullptr);
    g_return_if_fail(expr != nullptr);
    store_expr(cell, qdl_expr_ref(expr), value_new_empty());
    // Set after the expression is stored, since dropping an old formula clears this flag.
    cell->base.flags |= CELL_EXPR_PENDING;
}

void cell_set_expr(Cell *cell, QdlExpr *expr)
{
    g_return_if_fail(cell != nullptr);
    g_return_if_fail(expr != nullptr);
    g_return_if_fail(!cell_is_partial_array(cell));
    cell_set_expr_unsafe(cell, expr);
    dependent_link(&cell->base);
}

void cell_set_expr_and_value(Cell *cell, QdlExpr *expr, Value *v, bool link_expr)
{
    g_return_if_fail(cell != nullptr);
    g_return_if_fail(expr != nullptr);
    g_return_if_fail(!cell_is_partial_array(cell));
    // The result is known, so the cell isn't marked as pending, unlike in cell_set_expr_unsafe.
    store_expr(cell, qdl_expr_ref(expr), v);
    if (link_expr)
        dependent_link(&cell->base);
}

void cell_set_value(Cell *cell, Value *v)
{
    g_return_if_fail(cell != nullptr);
    g_return_if_fail(v != nullptr);
    g_return_if_fail(!cell_is_partial_array(cell));
    cell_cleanout(cell);
    cell->value = v;
    set_dirty(cell);
}

// The formula, its links, the rendered form and the sheet's changed mark stay as they are. `v`
// must be another value than the one held, which is released first.
void cell_assign_value(Cell *cell, Value *v)
{
    g_return_if_fail(cell);
    g_return_if_fail(v);
    if (cell->value)
        value_release(cell->value);
    cell->value = v;
}

void cell_set_array_formula(Sheet *sheet, int col_a, int row_a, int col_b, int row_b, QdlExpr *expr)
{
    g_return_if_fail(expr != nullptr);
    // Owned before the other checks, so that the expression is released when one of them fails.
    OwnedExpr formula(expr);
    g_return_if_fail(IS_SHEET(sheet));
    const Range block = {{col_a, row_a}, {col_b, row_b}};
    g_return_if_fail(range_is_sane(&block));

    const int cols = range_width(&block), rows = range_height(&block);
    Cell *corner = sheet_cell_fetch(sheet, col_a, row_a);
    // The corner alone carries the formula; the others get their offsets in the block and a null
    // formula. The setter without the check for partial arrays is needed, as these cells become
    // parts of one.
    cell_set_expr_unsafe(corner, OwnedExpr(qdl_expr_new_array(0, 0, cols, rows, formula.release())).get());
    // Goes over the block without its corner: with 2 columns and 3 rows these are y = 1, 2 in the
    // first column and y = 0, 1, 2 in the second.
    for (int x = 0; x < cols; ++x)
        for (int y = x ? 0 : 1; y < rows; ++y) {
            Cell *cell = sheet_cell_fetch(sheet, col_a + x, row_a + y);
            cell_set_expr_unsafe(cell, OwnedExpr(qdl_expr_new_array(x, y, cols, rows, nullptr)).get());
            dependent_link(&cell->base);
        }
    // The corner is linked last, when the whole block is in place.
    dependent_link(&corner->base);
}

void cell_convert_expr_to_value(Cell *cell)
{
    g_return_if_fail(cell != nullptr);
    g_return_if_fail(cell_has_expr(cell));
    // A full cleanout would release the value as well, which is to stay as the constant.
    drop_expression(cell);
    set_dirty(cell);
}

// ---- Asking

void cell_drop_rendered_value(Cell *cell)
{
    if (cell->rendered_value)
        rendered_value_destroy(std::exchange(cell->rendered_value, nullptr));
}

const QdlDateConventions *cell_date_conv(const Cell *cell)
{
    return cell->base.sheet ? workbook_date_conv(cell->base.sheet->workbook) : nullptr;
}

bool cell_is_empty(const Cell *cell)
{
    return !cell || !cell->value || cell->value->type == VALUE_EMPTY;
}

bool cell_is_blank(const Cell *cell)
{
    return cell_is_empty(cell) || (cell->value->type == VALUE_STRING && !*cell->value->v_str->str);
}

const QdlExpr *cell_is_array(const Cell *cell)
{
    const QdlExpr *expr = cell ? cell->base.expression : nullptr;
    return expr && expr->oper == QDL_EXPR_OP_ARRAY ? expr : nullptr;
}

const Value *cell_is_error(const Cell *cell)
{
    g_return_val_if_fail(cell != nullptr, nullptr);
    g_return_val_if_fail(cell->value != nullptr, nullptr);
    return cell->value->type == VALUE_ERROR ? cell->value : nullptr;
}

bool cell_is_number(const Cell *cell)
{
    return value_is_numeric(cell->value);
}

bool cell_is_zero(const Cell *cell)
{
    const Value *v = cell->value;
    if (!v)
        return false;
    switch (v->type) {
    case VALUE_BOOLEAN:
        return !v->v_bool;
    case VALUE_INTEGER:
        return v->v_int == 0;
    case VALUE_FLOAT:
        // Tolerates what rounding leaves behind: 5e-11 counts as zero, 1e-9 doesn't.
        return -1e-10 < v->v_float && v->v_float < 1e-10;
    default:
        return false;
    }
}

// An array formula over a single cell isn't partial, so that cell can be changed like others.
bool cell_is_partial_array(const Cell *cell)
{
    const QdlExpr *part = cell_is_array(cell);
    return part && (part->array.cols > 1 || part->array.rows > 1);
}

const Value *cell_array_result(const Cell *corner)
{
    const auto &results = corner->base.sheet->array_results;
    const auto found = results.find(corner);
    return found == results.end() ? nullptr : found->second.get();
}

// The key is the cell's address, which the pool may give to another cell later. The entry has to
// be gone before the record is freed, and drop_expression sees to that.
void cell_set_array_result(Cell *corner, Value *result)
{
    if (result)
        corner->base.sheet->array_results[corner].reset(result);
    else if (corner->base.sheet) // a copy that stands on no sheet has none
        corner->base.sheet->array_results.erase(corner);
}

const char *cell_name(const Cell *cell)
{
    g_return_val_if_fail(cell != nullptr, "ERROR");
    return cell_coord_name(cell->pos.col, cell->pos.row);
}

const ColRowInfo *cell_col_info(const Cell *cell)
{
    // The flag is asked and not the sheet pointer, because a copy that follows its references has
    // a sheet without standing in it.
    return cell->base.flags & CELL_IN_SHEET ? sheet_col_get_info(cell->base.sheet, cell->pos.col) : nullptr;
}

ColRowInfo *cell_row_info(const Cell *cell)
{
    return cell->base.flags & CELL_IN_SHEET ? sheet_row_get(cell->base.sheet, cell->pos.row) : nullptr;
}

// ---- Looks

const QdlStyle *cell_get_mstyle(const Cell *cell)
{
    g_return_val_if_fail(cell != nullptr, nullptr);
    return sheet_style_get(cell->base.sheet, cell->pos.col, cell->pos.row);
}

StyleFormat *cell_get_format(const Cell *cell)
{
    g_return_val_if_fail(cell != nullptr, style_format_general());
    StyleFormat *fmt = mstyle_get_format(cell_get_mstyle(cell));
    g_return_val_if_fail(fmt != nullptr, style_format_general());
    // A value typed as "$18" shows its own format in a cell of General style, and also in one of
    // text style, being a number. Under a style such as 0.00 the style wins.
    const bool shows_own = style_format_is_general(fmt) || (fmt->family == FMT_TEXT && cell_is_number(cell));
    return shows_own && cell->value && cell->value->fmt ? cell->value->fmt : fmt;
}

StyleFormat *cell_get_format_of_series(const Cell *cell)
{
    StyleFormat *own = mstyle_get_format(cell_get_mstyle(cell)), *shown = cell_get_format(cell);
    // Equal pointers mean that the style decides, and its format is good for the series as it is.
    // Otherwise the look came with the value and is generalised.
    return shown == own ? style_format_ref(own) : format_of_typed_look(shown);
}

void cell_set_format(Cell *cell, const char *format)
{
    QdlStyle *mstyle = mstyle_new();
    g_return_if_fail(mstyle != nullptr);
    mstyle_set_format_text(mstyle, format);
    set_dirty(cell);
    const Range here = {cell->pos, cell->pos};
    sheet_style_apply_range(cell->base.sheet, &here, mstyle);
}

void cell_render_value(Cell *cell, bool dynamic_width)
{
    g_return_if_fail(cell != nullptr);
    // The sheet's context is needed here, so a cell on no sheet can't be rendered this way.
    RenderedValue *rv = rendered_value_new(cell, cell_get_mstyle(cell), dynamic_width, cell->base.sheet->context.get());
    cell_drop_rendered_value(cell);
    cell->rendered_value = rv;
}

std::string cell_get_rendered_text(Cell *cell)
{
    g_return_val_if_fail(cell != nullptr, "ERROR");
    // A pending formula may change both the type of the value and its text, so this comes before
    // either is looked at.
    cell_bring_up_to_date(cell);
    if (cell->value->type == VALUE_STRING) // of which only the part that can be seen is laid out
        return cell_get_shown_text(cell);
    if (!cell_is_rendered(cell))
        cell_render_value(cell, true);
    return rendered_value_get_text(cell->rendered_value);
}

SheetObject *cell_has_comment_pos(const Sheet *sheet, const CellPos *pos)
{
    const Range here = {*pos, *pos};
    const std::vector<SheetObject *> comments = sheet_objects_get(sheet, &here, cell_comment_get_type());
    return comments.empty() ? nullptr : comments.front();
}

SheetObject *cell_has_comment(const Cell *cell)
{
    return cell_has_comment_pos(cell->base.sheet, &cell->pos);
}
