// The number format that suits the result of a formula.

#pragma once

#include "core/format/format.h"
#include "core/value/position.h"

struct QdlExpr;

// A new reference, or null when the formula suggests none.
StyleFormat *auto_style_format_suggest(const QdlExpr *expr, const EvalPos *epos);
