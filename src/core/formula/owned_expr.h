// The reference to an expression, for records that never look into it.

#pragma once

#include "base/own.h"

struct QdlExpr;
void qdl_expr_unref(QdlExpr *expr);

using OwnedExpr = Owned<QdlExpr, qdl_expr_unref>;
