#include "core/sheet/copied_reads.h"

#include "core/formula/dependent.h"
#include "core/formula/recalc.h"
#include "core/sheet/sheet_object.h"

std::vector<ObjectRead> (*sheet_object_reads)(const SheetObject *so);

void sheet_object_read_copies(SheetObject *so, const Sheet *sheet, Sheet *home, const CopiedRange &copied)
{
    if (!sheet_object_reads)
        return;
    // All are asked before any changes: what a chart shows of some cells depends on the others.
    std::vector<std::pair<Dependent *, OwnedExpr>> changes;
    for (const auto &[dep, figures] : sheet_object_reads(so)) {
        if (!dep->expression)
            continue;
        OwnedExpr expr(qdl_expr_read_copies(dep->expression, sheet, home, copied));
        if (!expr && !home && figures)
            expr.reset(figures());
        if (expr)
            changes.emplace_back(dep, std::move(expr));
    }
    for (const auto &[dep, expr] : changes) {
        dependent_set_expr(dep, expr.get());
        if (!so->sheet)
            continue;
        dependent_link(dep);
        dependent_queue_recalc(dep);
    }
}
