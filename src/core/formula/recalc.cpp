#include "core/formula/recalc.h"

#include "core/formula/eval.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/workbook.h"

static void queue(std::vector<Dependent *> open)
{
    while (!open.empty()) {
        Dependent *dep = open.back();
        open.pop_back();
        if (dependent_needs_recalc(dep))
            continue;
        dep->flags |= DEPENDENT_NEEDS_RECALC;
        if (dependent_is_cell(dep))
            for (Dependent *reader : cell_collect_deps(reinterpret_cast<Cell *>(dep)))
                open.push_back(reader);
    }
}

void dependent_queue_recalc(Dependent *dep)
{
    g_return_if_fail(dep != nullptr);
    queue({dep});
}

void cell_queue_recalc(Cell *cell)
{
    g_return_if_fail(cell != nullptr);
    if (dependent_needs_recalc(&cell->base))
        return;
    if (cell_has_expr(cell))
        cell->base.flags |= DEPENDENT_NEEDS_RECALC;
    queue(cell_collect_deps(cell));
}

bool cell_eval_content(Cell *cell)
{
    if (!cell_has_expr(cell) || cell->base.flags & DEPENDENT_BEING_CALCULATED)
        return true;
    EvalPos pos;
    eval_pos_init_cell(&pos, cell);
    cell->base.flags |= DEPENDENT_BEING_CALCULATED;
    cell_assign_value(cell, qdl_expr_eval(cell->base.expression, &pos, QDL_EXPR_EVAL_SCALAR));
    cell->base.flags &= ~DEPENDENT_BEING_CALCULATED;
    return true;
}

void cell_evaluate_marked(Cell *cell)
{
    cell_eval_content(cell);
    cell->base.flags &= ~(DEPENDENT_NEEDS_RECALC | CELL_EXPR_PENDING);
}

void workbook_recalc(Workbook *wb)
{
    bool evaluated = false;
    for (Sheet *sheet : wb->sheets)
        for (Dependent *dep : sheet_dependents(sheet))
            if (dependent_needs_recalc(dep) && dependent_is_cell(dep)) {
                cell_evaluate_marked(reinterpret_cast<Cell *>(dep));
                evaluated = true;
            }
    if (evaluated)
        for (Sheet *sheet : wb->sheets)
            sheet_redraw_all(sheet, false);
}
