// What a text typed into a cell means.

#pragma once

#include "core/value/value.h"

struct QdlExpr;

// Where the formula in a typed text begins; null when it is none.
const char *qdl_expr_char_start_p(const char *text);

// Either a value or an expression, owned by the caller.
struct TypedInput {
    Value *value = nullptr;
    QdlExpr *expr = nullptr;
};
TypedInput parse_text_value_or_expr(const ParsePos *pos, const char *text, StyleFormat *current_format,
                                    const QdlDateConventions *date_conv);
