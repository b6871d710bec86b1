// The names of columns, rows and cells, references as text, and what typed text means.

#pragma once

#include "core/formula/print.h"
#include "core/value/value.h"

#include <optional>

// Each of these keeps one text, which is valid until its next call.
const char *col_name(int col);
const char *cols_name(int start_col, int end_col); // "A:C", or "B" for one column
const char *row_name(int row);
const char *rows_name(int start_row, int end_row);
const char *cell_coord_name(int col, int row);
const char *cellpos_as_string(const CellPos *pos);
const char *cell_name(const Cell *cell);

// These return the place behind what they read, or null. The results are set only on success.
const char *col_parse(const char *text, int *col, bool *relative);
const char *row_parse(const char *text, int *row, bool *relative);
const char *cellpos_parse(const char *text, CellPos *pos, bool strict); // strict: nothing may follow
const char *cellref_parse(CellRef *ref, const char *text, const CellPos *pos); // also R[1]C[-1]
// These two return `start` when it doesn't begin with a reference.
const char *rangeref_parse(RangeRef *ref, const char *start, const ParsePos *pp);
const char *qdl_1_0_rangeref_parse(RangeRef *ref, const char *start, const ParsePos *pp); // that of files
const char *sheetref_parse(const char *text, Sheet **sheet, const Workbook *wb, bool allow_3d);
// "[name]", with the place behind it; null when the text doesn't begin so.
const char *workbookref_parse(const char *text, std::string *name);

void cellref_as_string(std::string &out, const QdlExprConventions *convs, const CellRef *ref, const ParsePos *pp,
                       bool no_sheetname);
void rangeref_as_string(std::string &out, const QdlExprConventions *convs, const RangeRef *ref, const ParsePos *pp);

// Where the formula in a typed text begins; null when it is none.
const char *qdl_expr_char_start_p(const char *text);

// What a text typed into a cell means: either a value or an expression, owned by the caller.
struct TypedInput {
    Value *value = nullptr;
    QdlExpr *expr = nullptr;
};
TypedInput parse_text_value_or_expr(const ParsePos *pos, const char *text, StyleFormat *current_format,
                                    const QdlDateConventions *date_conv);
