// The number format that suits the result of a formula.
//
// Each result has it from its evaluation, as a typed date has its own: it is seen where the cell's style has the general format.
// So it follows whatever the formula reads, and nobody needs to know whether a person chose it.

#pragma once

#include "core/format/format.h"
#include "core/formula/expr.h"

// A new reference, or null when the formula suggests none.
StyleFormat *auto_style_format_suggest(const QdlExpr *expr, const EvalPos *epos);
// Gives it to a result, which may also be a text or an error.
void value_look_like_operands(Value *result, const QdlExpr *expr, const EvalPos *epos);
// The same for a value that becomes another by an operation with a second one, as when amounts are multiplied by pasting. Either
// may be null.
void value_look_like_values(Value *result, QdlExprOp oper, const Value *value, const Value *second);
