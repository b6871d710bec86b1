// Reading formulas. One parse runs at a time.

#pragma once

#include "core/base/flags.h"
#include "core/formula/print.h"

#include <optional>

struct QdlExpr;

enum QdlExprParseFlags {
    QDL_EXPR_PARSE_DEFAULT = 0,
    QDL_EXPR_PARSE_ABS_COLS = 1 << 0, // references are made absolute
    QDL_EXPR_PARSE_ABS_ROWS = 1 << 1,
    QDL_EXPR_PARSE_NEED_SHEET = 1 << 2,       // a reference without a sheet takes that of the position
    QDL_EXPR_PARSE_MULTI = 1 << 3,            // several expressions give a set
    QDL_EXPR_PARSE_NAMES_AS_STRINGS = 1 << 4, // an unknown word is a text, not an undefined name
};
FLAG_OPERATORS(QdlExprParseFlags)

enum ParseErrorCode {
    PERR_NONE,
    PERR_MISSING_PAREN_OPEN,
    PERR_MISSING_PAREN_CLOSE,
    PERR_MISSING_CLOSING_QUOTE,
    PERR_INVALID_EXPRESSION,
    PERR_INVALID_ARRAY_SEPARATOR,
    PERR_UNKNOWN_WORKBOOK,
    PERR_UNKNOWN_SHEET,
    PERR_UNKNOWN_NAME,
    PERR_UNEXPECTED_TOKEN,
    PERR_OUT_OF_RANGE,
    PERR_SHEET_IS_REQUIRED,
    PERR_SINGLE_RANGE,
    PERR_3D_NAME,
    PERR_MULTIPLE_EXPRESSIONS,
    PERR_INVALID_EMPTY,
    PERR_SET_CONTAINS_NON_RANGE,
    PERR_UNEXPECTED_SET
};

struct ParseError {
    ParseErrorCode code = PERR_NONE;
    std::string message;              // translated
    int begin_char = 0, end_char = 0; // characters of the text at fault; the end doesn't belong to them
};

// The tree, owned by the caller; null with `error` filled, which may be null.
QdlExpr *qdl_expr_parse_str(const char *text, const ParsePos *pp, QdlExprParseFlags flags,
                            const QdlExprConventions *convs, ParseError *error);
QdlExpr *qdl_expr_parse_str_simple(const char *text, const ParsePos *pp);
