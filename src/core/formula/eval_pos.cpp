/*
 * Fills in the records that say where an expression is evaluated or a text is parsed. Each
 * function writes to the caller's record and returns it, or returns null and leaves it untouched
 * when an argument is unusable. The parse variants all end in parse_pos_init, which derives the
 * workbook from the sheet.
 */
#include "core/formula/eval_pos.h"

#include "core/formula/dependent.h"
#include "core/sheet/cell.h"
#include "core/sheet/sheet.h"
#include "core/workbook/sheet_view.h"

// No dependent is set, so ranges that turn up during the evaluation are recorded for nobody.
EvalPos *eval_pos_init(EvalPos *ep, Sheet *sheet, const CellPos *pos)
{
    g_return_val_if_fail(ep != nullptr, nullptr);
    g_return_val_if_fail(sheet != nullptr, nullptr);
    g_return_val_if_fail(pos != nullptr, nullptr);
    *ep = {*pos, sheet, nullptr};
    return ep;
}

// The sheet is taken as it is and may be null for a dependent without an owner.
EvalPos *eval_pos_init_dep(EvalPos *ep, Dependent *dep)
{
    g_return_val_if_fail(ep != nullptr, nullptr);
    g_return_val_if_fail(dep != nullptr, nullptr);
    *ep = {dependent_pos(dep), dep->sheet, dep};
    return ep;
}

// The cell itself becomes the dependent, so dynamic dependencies found while evaluating are
// entered for it.
EvalPos *eval_pos_init_cell(EvalPos *ep, Cell *cell)
{
    g_return_val_if_fail(ep != nullptr, nullptr);
    g_return_val_if_fail(cell != nullptr, nullptr);
    *ep = {cell->pos, cell->base.sheet, &cell->base};
    return ep;
}

// References are seen from A1, with no dependent.
EvalPos *eval_pos_init_sheet(EvalPos *ep, Sheet *sheet)
{
    g_return_val_if_fail(ep != nullptr, nullptr);
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    *ep = {{0, 0}, sheet, nullptr};
    return ep;
}

// Either `wb` or `sheet` may be null, but not both. A given sheet decides the workbook, and `wb`
// is then ignored.
ParsePos *parse_pos_init(ParsePos *pp, Workbook *wb, Sheet *sheet, int col, int row)
{
    g_return_val_if_fail(pp != nullptr, nullptr);
    if (!wb && !sheet)
        return nullptr;
    *pp = {{col, row}, sheet, sheet ? sheet->workbook : wb};
    return pp;
}

// The place is A1 even when the dependent is a cell; parse_pos_init_cell uses the cell's own
// place.
ParsePos *parse_pos_init_dep(ParsePos *pp, const Dependent *dep)
{
    g_return_val_if_fail(pp != nullptr, nullptr);
    g_return_val_if_fail(dep != nullptr, nullptr);
    g_return_val_if_fail(dep->sheet != nullptr, nullptr);
    return parse_pos_init(pp, nullptr, dep->sheet, 0, 0);
}

// The cell must stand on a sheet that belongs to a workbook.
ParsePos *parse_pos_init_cell(ParsePos *pp, const Cell *cell)
{
    g_return_val_if_fail(pp != nullptr, nullptr);
    g_return_val_if_fail(cell != nullptr, nullptr);
    g_return_val_if_fail(IS_SHEET(cell->base.sheet), nullptr);
    g_return_val_if_fail(cell->base.sheet->workbook != nullptr, nullptr);
    return parse_pos_init(pp, nullptr, cell->base.sheet, cell->pos.col, cell->pos.row);
}

// Keeps the place and the sheet; the dependent has no counterpart in a parse position.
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
