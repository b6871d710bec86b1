// Reading formulas.

#pragma once

#include "base/flags.h"
#include "core/formula/print.h"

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
    PERR_MISSING_PAREN_OPEN = 1,
    PERR_MISSING_PAREN_CLOSE = 2,
    PERR_MISSING_CLOSING_QUOTE = 3,
    PERR_INVALID_EXPRESSION = 4,
    PERR_UNKNOWN_WORKBOOK = 6,
    PERR_UNKNOWN_SHEET = 7,
    PERR_UNKNOWN_NAME = 8,
    PERR_UNEXPECTED_TOKEN = 9,
    PERR_OUT_OF_RANGE = 10,
    PERR_SHEET_IS_REQUIRED = 11,
    PERR_MULTIPLE_EXPRESSIONS = 14,
    PERR_INVALID_EMPTY = 15,
    PERR_ARRAY_NOT_RECTANGULAR = 16,
    PERR_SET_CONTAINS_NON_RANGE = 17
};

// What is wrong in particular, for a person, and in which characters; the end doesn't belong to them.
struct ParseFault {
    std::string text; // translated
    int begin_char = 0, end_char = 0;
};

struct ParseError {
    ParseErrorCode code = PERR_NONE;
    std::string message;              // translated
    int begin_char = 0, end_char = 0; // characters of the text at fault; the end doesn't belong to them
    ParseFault fault = {};            // where the message says only that something is wrong; else without a text

    // What a person is to read.
    ParseFault shown_fault() const { return fault.text.empty() ? ParseFault{message, begin_char, end_char} : fault; }
};

// The tree, owned by the caller; null with `error` filled, which may be null. The text has no leading "=". A word that
// names nothing becomes a placeholder name in the workbook.
QdlExpr *qdl_expr_parse_str(const char *text, const ParsePos *pp, QdlExprParseFlags flags,
                            const QdlExprConventions *convs, ParseError *error);
QdlExpr *qdl_expr_parse_str_simple(const char *text, const ParsePos *pp);
