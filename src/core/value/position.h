// Where things are: cells, the places from which a formula is read and evaluated, and references as formulas hold them.
//
// A reference keeps what was written without "$" as an offset from the cell that holds the formula, so that the same
// formula serves every cell into which it is copied. Offsets wrap around at the edges of the sheet. A reference without
// a sheet means the sheet of the position from which it is seen.
//
// Included by modules: plain C, no owner but the caller.

#pragma once

#include <glib.h>
#include <stdbool.h>

G_BEGIN_DECLS

typedef struct Sheet Sheet;
typedef struct SheetView SheetView;
typedef struct Workbook Workbook;
typedef struct Cell Cell;
typedef struct Dependent Dependent;

#define SHEET_MAX_COLS 256
#define SHEET_MAX_ROWS 65536

typedef struct CellPos {
    int col, row; // from 0
} CellPos;

// Corners in order and within the sheet, unless a function says otherwise; both belong to the range.
typedef struct Range {
    CellPos start, end;
} Range;

// The cell for which an expression is evaluated.
typedef struct EvalPos {
    CellPos eval;
    Sheet *sheet;
    Dependent *dep; // what is being evaluated, or null; dynamic dependencies are made for it
} EvalPos;

// The place from which the text of an expression is read or written. Where `sheet` is set, `wb` is its workbook.
typedef struct ParsePos {
    CellPos eval;
    Sheet *sheet; // null for what belongs to the workbook as a whole
    Workbook *wb;
} ParsePos;

typedef struct CellRef {
    Sheet *sheet; // or null
    int col, row; // an offset where the flag below is set
    bool col_relative, row_relative;
} CellRef;

// In the order in which they were written; `b` without a sheet stands on the sheet of `a`.
typedef struct RangeRef {
    CellRef a, b;
} RangeRef;

// As formulas write it, in quotes where it needs them. The sheets answer this: here they are names alone.
const char *sheet_quoted_name(const Sheet *sheet);

bool cellpos_equal(const CellPos *a, const CellPos *b);
guint cellpos_hash(const CellPos *pos);

void cellref_init(CellRef *ref, Sheet *sheet, int col, int row, bool relative);
bool cellref_equal(const CellRef *a, const CellRef *b);
guint cellref_hash(const CellRef *ref);

// The cell that a reference means, seen from a position.
int cellref_get_abs_col(const CellRef *ref, const EvalPos *ep);
int cellref_get_abs_row(const CellRef *ref, const EvalPos *ep);
void cellref_get_abs_pos(const CellRef *ref, const CellPos *pos, CellPos *res);
void cellref_make_abs(CellRef *dest, const CellRef *src, const EvalPos *ep);

bool rangeref_equal(const RangeRef *a, const RangeRef *b);
guint rangeref_hash(const RangeRef *ref);
RangeRef *rangeref_dup(const RangeRef *ref); // for g_free

// The cells that a range reference means, corners in order, and its first and last sheet.
void rangeref_normalize(const RangeRef *ref, const EvalPos *ep, Sheet **start_sheet, Sheet **end_sheet, Range *range);

G_END_DECLS
