#include "core/sheet/copied_reads.h"

#include "core/formula/dependent.h"
#include "core/formula/recalc.h"
#include "core/sheet/sheet_object.h"

std::vector<Dependent *> (*sheet_object_dependents)(const SheetObject *so);
void (*sheet_object_keep_values)(SheetObject *so, Dependent *dep);

void sheet_object_read_copies(SheetObject *so, const Sheet *sheet, Sheet *home, const CopiedRange &copied)
{
    if (!sheet_object_dependents)
        return;
    for (Dependent *dep : sheet_object_dependents(so)) {
        const OwnedExpr expr(dep->expression ? qdl_expr_read_copies(dep->expression, sheet, home, copied) : nullptr);
        if (!expr) {
            if (!home)
                sheet_object_keep_values(so, dep);
            continue;
        }
        dependent_set_expr(dep, expr.get());
        if (!so->sheet)
            continue;
        dependent_link(dep);
        dependent_queue_recalc(dep);
    }
}
