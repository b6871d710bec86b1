#include "core/value/position.h"

#include "core/formula/dependent.h"
#include "core/sheet/cell.h"
#include "core/sheet/sheet.h"
#include "core/value/range.h"
#include "core/workbook/sheet_view.h"

bool cellpos_equal(const CellPos *a, const CellPos *b)
{
    return a->row == b->row && a->col == b->col;
}

guint cellpos_hash(const CellPos *pos)
{
    return guint(pos->col) | guint(pos->row) << 8;
}

EvalPos *eval_pos_init(EvalPos *ep, Sheet *sheet, const CellPos *pos)
{
    g_return_val_if_fail(ep != nullptr, nullptr);
    g_return_val_if_fail(sheet != nullptr, nullptr);
    g_return_val_if_fail(pos != nullptr, nullptr);
    *ep = {*pos, sheet, nullptr};
    return ep;
}

EvalPos *eval_pos_init_dep(EvalPos *ep, Dependent *dep)
{
    g_return_val_if_fail(ep != nullptr, nullptr);
    g_return_val_if_fail(dep != nullptr, nullptr);
    *ep = {dependent_pos(dep), dep->sheet, dep};
    return ep;
}

EvalPos *eval_pos_init_cell(EvalPos *ep, Cell *cell)
{
    g_return_val_if_fail(ep != nullptr, nullptr);
    g_return_val_if_fail(cell != nullptr, nullptr);
    *ep = {cell->pos, cell->base.sheet, &cell->base};
    return ep;
}

EvalPos *eval_pos_init_sheet(EvalPos *ep, Sheet *sheet)
{
    g_return_val_if_fail(ep != nullptr, nullptr);
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    *ep = {{0, 0}, sheet, nullptr};
    return ep;
}

ParsePos *parse_pos_init(ParsePos *pp, Workbook *wb, Sheet *sheet, int col, int row)
{
    g_return_val_if_fail(pp != nullptr, nullptr);
    if (!wb && !sheet)
        return nullptr;
    *pp = {{col, row}, sheet, sheet ? sheet->workbook : wb};
    return pp;
}

ParsePos *parse_pos_init_dep(ParsePos *pp, const Dependent *dep)
{
    g_return_val_if_fail(pp != nullptr, nullptr);
    g_return_val_if_fail(dep != nullptr, nullptr);
    g_return_val_if_fail(dep->sheet != nullptr, nullptr);
    return parse_pos_init(pp, nullptr, dep->sheet, 0, 0);
}

ParsePos *parse_pos_init_cell(ParsePos *pp, const Cell *cell)
{
    g_return_val_if_fail(pp != nullptr, nullptr);
    g_return_val_if_fail(cell != nullptr, nullptr);
    g_return_val_if_fail(IS_SHEET(cell->base.sheet), nullptr);
    g_return_val_if_fail(cell->base.sheet->workbook != nullptr, nullptr);
    return parse_pos_init(pp, nullptr, cell->base.sheet, cell->pos.col, cell->pos.row);
}

ParsePos *parse_pos_init_evalpos(ParsePos *pp, const EvalPos *ep)
{
    g_return_val_if_fail(pp != nullptr, nullptr);
    g_return_val_if_fail(ep != nullptr, nullptr);
    return parse_pos_init(pp, nullptr, ep->sheet, ep->eval.col, ep->eval.row);
}

ParsePos *parse_pos_init_editpos(ParsePos *pp, const SheetView *sv)
{
    g_return_val_if_fail(pp != nullptr, nullptr);
    g_return_val_if_fail(IS_SHEET_VIEW(sv), nullptr);
    return parse_pos_init(pp, nullptr, sv->sheet, sv->edit_pos.col, sv->edit_pos.row);
}

ParsePos *parse_pos_init_sheet(ParsePos *pp, Sheet *sheet)
{
    g_return_val_if_fail(pp != nullptr, nullptr);
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    return parse_pos_init(pp, nullptr, sheet, 0, 0);
}

void cellref_init(CellRef *ref, Sheet *sheet, int col, int row, bool relative)
{
    *ref = {sheet, col, row, relative, relative};
}

bool cellref_equal(const CellRef *a, const CellRef *b)
{
    return a->col == b->col && a->col_relative == b->col_relative && a->row == b->row &&
           a->row_relative == b->row_relative && a->sheet == b->sheet;
}

guint cellref_hash(const CellRef *ref)
{
    return (guint(ref->col) ^ guint(ref->row) << 8) << 2 | (ref->col_relative ? 1 : 0) | (ref->row_relative ? 2 : 0);
}

static int wrapped(int index, int count)
{
    index %= count;
    return index < 0 ? index + count : index;
}

void cellref_get_abs_pos(const CellRef *ref, const CellPos *pos, CellPos *res)
{
    g_return_if_fail(ref != nullptr);
    g_return_if_fail(res != nullptr);
    res->col = ref->col_relative ? wrapped(pos->col + ref->col, SHEET_MAX_COLS) : ref->col;
    res->row = ref->row_relative ? wrapped(pos->row + ref->row, SHEET_MAX_ROWS) : ref->row;
}

int cellref_get_abs_col(const CellRef *ref, const EvalPos *ep)
{
    g_return_val_if_fail(ref != nullptr, 0);
    g_return_val_if_fail(ep != nullptr, 0);
    CellPos pos;
    cellref_get_abs_pos(ref, &ep->eval, &pos);
    return pos.col;
}

int cellref_get_abs_row(const CellRef *ref, const EvalPos *ep)
{
    g_return_val_if_fail(ref != nullptr, 0);
    g_return_val_if_fail(ep != nullptr, 0);
    CellPos pos;
    cellref_get_abs_pos(ref, &ep->eval, &pos);
    return pos.row;
}

void cellref_make_abs(CellRef *dest, const CellRef *src, const EvalPos *ep)
{
    g_return_if_fail(dest != nullptr);
    g_return_if_fail(src != nullptr);
    g_return_if_fail(ep != nullptr);
    CellPos pos;
    cellref_get_abs_pos(src, &ep->eval, &pos);
    *dest = {src->sheet, pos.col, pos.row, false, false};
}

bool rangeref_equal(const RangeRef *a, const RangeRef *b)
{
    return cellref_equal(&a->a, &b->a) && cellref_equal(&a->b, &b->b);
}

guint rangeref_hash(const RangeRef *ref)
{
    return cellref_hash(&ref->a) << 16 | cellref_hash(&ref->b);
}

RangeRef *rangeref_dup(const RangeRef *ref)
{
    g_return_val_if_fail(ref != nullptr, nullptr);
    auto *copy = g_new(RangeRef, 1);
    *copy = *ref;
    return copy;
}

void rangeref_normalize(const RangeRef *ref, const EvalPos *ep, Sheet **start_sheet, Sheet **end_sheet, Range *range)
{
    g_return_if_fail(ref != nullptr);
    g_return_if_fail(ep != nullptr);
    cellref_get_abs_pos(&ref->a, &ep->eval, &range->start);
    cellref_get_abs_pos(&ref->b, &ep->eval, &range->end);
    range_normalize(range);
    *start_sheet = ref->a.sheet ? ref->a.sheet : ep->sheet;
    *end_sheet = ref->b.sheet ? ref->b.sheet : *start_sheet;
}
