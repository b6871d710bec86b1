// Expressions that follow a move of cells, or lose a sheet or workbook that goes away.

#pragma once

#include "core/formula/expr.h"

class ColRowShift;

// Cells of `origin` move by the offsets onto the target sheet. An offset of a whole sheet's columns or rows pushes them
// off it, which makes references to them invalid.
struct QdlExprRelocateInfo {
    EvalPos pos; // of the expression being rewritten, before the move
    Range origin;
    Sheet *origin_sheet, *target_sheet;
    int col_offset, row_offset;
    OwnedExpr *latest; // null, or the last reference that was made: the next one, when it is alike, shares it
    // Not null: whole columns or rows come in or go away. Of the offsets only the sign counts, and the one that isn't 0.
    const ColRowShift *shift;
    // An undo takes cells back. Where a formula and what it reads are on one sheet again, no sheet is written.
    bool is_return;
    // A filter hides rows among them, which stay. A range of which only an end would move stays with these.
    bool leaves_rows;
};
// For formulas that another workbook's undo doesn't put back as they were: they keep what the way back wouldn't give them.
struct LossKeeping {
    uint64_t change;                 // the number under which it is given back
    const QdlExprRelocateInfo *back; // the reverse of a move; null where a sheet goes
    bool lost_any;                   // becomes true
};
QdlExprRelocateInfo relocation_by_shift(Sheet *sheet, const ColRowShift &shift);
CellPos relocation_offset(const QdlExprRelocateInfo &info, const CellPos &pos); // how far a cell of `origin` moves

enum QdlExprRewriteKind {
    QDL_EXPR_REWRITE_SHEET,
    QDL_EXPR_REWRITE_WORKBOOK,
    QDL_EXPR_REWRITE_RELOCATE,
    // The expression of a name, which stands nowhere. What it holds as offsets belongs to whoever uses the name, and
    // stays.
    QDL_EXPR_REWRITE_RELOCATE_NAME,
    QDL_EXPR_REWRITE_NAME,       // the names of one text are looked up again, or without a text all
    QDL_EXPR_REWRITE_OTHER_NAME, // one name takes another one's place
    QDL_EXPR_REWRITE_HOME,       // references without a sheet get one
    QDL_EXPR_REWRITE_GIVE_BACK,  // what was lost in one change comes back
    QDL_EXPR_REWRITE_TURN // rows became columns: but for absolute ones, references follow the cells that they name
};

struct QdlExprRewriteInfo {
    QdlExprRewriteKind kind;
    union {
        const Sheet *sheet;       // references to it become #REF!
        const Workbook *workbook; // the same
        QdlExprRelocateInfo relocate;
        struct {
            const char *text; // or null
            ParsePos pos;     // where the expression stands
        } name;
        struct {
            const QdlNamedExpr *from;
            QdlNamedExpr *to;
        } other_name;
        Sheet *home;
        uint64_t change;
        struct {
            CellPos from, to; // where the expression stood, and where it stands now
        } turn;
    };
    LossKeeping *losses; // or null; for moves, and sheets that go
};

// Whether the sheet, which may be null, is what goes away.
bool rewrite_loses(const QdlExprRewriteInfo &info, const Sheet *sheet);

// A new tree, or null when nothing changes.
QdlExpr *qdl_expr_rewrite(const QdlExpr *expr, const QdlExprRewriteInfo *rwinfo);
// For an undo in `home`: the expression as it was, but what it reads of other workbooks as it reads it now. They have gone on
// since. Both stand on `sheet`. A new reference.
QdlExpr *qdl_expr_as_it_was(QdlExpr *old, const QdlExpr *now, const Sheet *sheet, const Workbook *home);
