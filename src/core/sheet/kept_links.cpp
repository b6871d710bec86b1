/*
 * Holds formulas that read other workbooks while undo or redo has them out of their cells. After
 * `add` and `forget_unchanged`, `follow` hands each expression to a cell copy outside the sheet,
 * linked as a dependent so that it is rewritten when its sources move; `stop_following` takes the
 * expressions out again, and `restore` then writes them to their cells. KeptExpr does the same for
 * one expression.
 */
#include "core/sheet/kept_links.h"

#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"

#include <algorithm>

void KeptLinks::add(const Cell *cell)
{
    if (cell->base.flags & DEPENDENT_GOES_INTERBOOK)
        links.push_back({cell, cell->base.sheet, cell->pos, OwnedExpr(qdl_expr_ref(cell->base.expression)), nullptr});
}

void KeptLinks::add_all(Sheet *sheet, const Range &range)
{
    sheet_each_record(sheet, range, [&](const Cell *cell) { add(cell); });
}

void KeptLinks::forget_unchanged()
{
    std::erase_if(links, [](const Link &link) {
        const Cell *cell = IS_SHEET(link.sheet) ? sheet_cell_get(link.sheet, link.pos.col, link.pos.row) : nullptr;
        // `link.cell` may point to a cell that is gone, so its address is compared and it isn't
        // looked into.
        return cell && cell == link.cell && cell->base.expression == link.expr.get();
    });
}

void KeptLinks::follow()
{
    for (Link &link : links) {
        link.copy.reset(cell_new());
        link.copy->pos = link.pos;
        link.copy->base.expression = link.expr.release();
        cell_copy_follow(link.copy.get(), link.sheet, DEPENDENT_SAVED_CELL);
    }
}

void KeptLinks::stop_following()
{
    for (Link &link : links) {
        // The copy's expression may have been replaced while it followed. It gets a reference of
        // its own before the copy ends.
        link.expr.reset(qdl_expr_ref(link.copy->base.expression));
        link.copy.reset();
    }
}

void KeptLinks::restore() const
{
    for (const auto &[former, sheet, pos, expr, copy] : links) {
        if (!IS_SHEET(sheet))
            continue;
        Cell *cell = sheet_cell_fetch(sheet, pos.col, pos.row);
        // An equal formula stays as it is and isn't queued. This needs `expr`, which is null
        // between `follow` and `stop_following`.
        if (cell_has_expr(cell) && qdl_expr_equal(cell->base.expression, expr.get()))
            continue;
        dependent_set_expr(&cell->base, expr.get()); // also of an array formula
        if (!dependent_is_linked(&cell->base))
            dependent_link(&cell->base);
        dependent_queue_recalc(&cell->base);
    }
}

void KeptExpr::keep(OwnedExpr expr, Sheet *sheet, const CellPos &seen_from)
{
    copy.reset(cell_new());
    copy->pos = seen_from;
    copy->base.expression = expr.release();
    cell_copy_follow(copy.get(), sheet, DEPENDENT_SAVED_CELL);
    if (!(copy->base.flags & DEPENDENT_GOES_INTERBOOK)) // its own workbook comes back to where it was
        dependent_unlink(&copy->base);
}

OwnedExpr KeptExpr::take()
{
    if (!copy)
        return nullptr;
    OwnedExpr expr(qdl_expr_ref(copy->base.expression));
    copy.reset();
    return expr;
}
