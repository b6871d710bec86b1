#include "core/formula/name.h"

#include "core/formula/expr.h"

QdlNamedExpr *expr_name_ref(QdlNamedExpr *nexpr)
{
    g_return_val_if_fail(nexpr != nullptr, nullptr);
    ++nexpr->ref_count;
    return nexpr;
}

void expr_name_unref(QdlNamedExpr *nexpr)
{
    g_return_if_fail(nexpr != nullptr);
    if (--nexpr->ref_count > 0)
        return;
    g_return_if_fail(!nexpr->active);
    delete nexpr;
}
