// Evaluating expressions.

#pragma once

#include "base/flags.h"
#include "core/value/value.h"

struct QdlExpr;

// 0 asks for one value that isn't empty, as a cell does for its formula.
enum QdlExprEvalFlags {
    QDL_EXPR_EVAL_SCALAR = 0,
    QDL_EXPR_EVAL_ALLOW_AREA = 1 << 0,  // a range or an array may come back as it is
    QDL_EXPR_EVAL_ALLOW_EMPTY = 1 << 1, // an empty result may come back as null; otherwise it becomes 0
};
FLAG_OPERATORS(QdlExprEvalFlags)

// The value belongs to the caller.
Value *qdl_expr_eval(const QdlExpr *expr, const EvalPos *pos, QdlExprEvalFlags flags);
