// The number format that suits the result of a formula.
//
// A cell in the general format gets it when its formula is typed. It isn't the person's choice: as long as the cell has the very
// format that its formula suggests, the cell counts as general, and the format goes with the formula.

#pragma once

#include "core/format/format.h"
#include "core/formula/expr.h"

// A new reference, or null when the formula suggests none.
StyleFormat *auto_style_format_suggest(const QdlExpr *expr, const EvalPos *epos);
// The same for a value that becomes another by an operation with a second one, as when amounts are multiplied by pasting. Either
// may be null.
StyleFormat *format_suggest_for_values(QdlExprOp oper, const Value *value, const Value *second);
// The number format of the cell at `epos`, borrowed, if it comes from this formula; null when a person chose it.
StyleFormat *format_from_formula(const QdlExpr *expr, const EvalPos *epos);
// Makes those cells of a range general again that have their number format from their formula. Call it before that changes: until
// then their values have the format, for a number that is typed in their place.
void sheet_forget_suggested_formats(Sheet *sheet, const Range &range);
// Afterwards: gives a cell with a formula the format that suits it, unless a person chose another.
void cell_take_suggested_format(const Cell *cell);
