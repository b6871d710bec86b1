// Expressions that follow a move of cells, or lose a sheet or workbook that goes away.

#pragma once

#include "core/formula/expr.h"

#include <functional>
#include <optional>

class ColRowShift;

// Cells of `origin` move by the offsets onto the target sheet. An offset of a whole sheet's columns or rows pushes them
// off it: they are gone.
struct QdlExprRelocateInfo {
    Range origin = {};
    Sheet *origin_sheet = nullptr, *target_sheet = nullptr;
    int col_offset = 0, row_offset = 0;
    // Not null: columns or rows come in or go away, or cells of those that lie within the origin. Of the offsets only the
    // sign counts, and the one that isn't 0.
    const ColRowShift *shift = nullptr;
    // An undo takes cells back. Where a formula and what it reads are on one sheet again, no sheet is written.
    bool is_return = false;
    const Workbook *arriving_from = nullptr; // cells of this one take the place of those that go, or null
    bool closes_up = false;                  // they are others of the same columns: a list closes over a gap
};
// `within`: whole columns or rows, when only their cells move.
QdlExprRelocateInfo relocation_by_shift(Sheet *sheet, const ColRowShift &shift, const Range &within = whole_sheet);
QdlExprRelocateInfo relocation_off_sheet(Sheet *sheet, const Range &range);     // its cells are deleted or overwritten
bool relocation_shifts_all(const QdlExprRelocateInfo &move);                    // columns or rows as a whole
CellPos relocation_offset(const QdlExprRelocateInfo &move, const CellPos &pos); // how far a cell of `origin` moves

// Where a range of the origin's sheet is afterwards. This is the one rule for whoever keeps a range: it is the cells between
// its ends. Where cells come in or go away, it grows and shrinks with them; a block that moves takes along what lies wholly
// in it, and nothing else. None: all its cells are gone.
std::optional<Range> relocated_range(const QdlExprRelocateInfo &move, const Range &range);

// For formulas that another workbook's undo doesn't put back as they were: where the way back wouldn't give a reference what
// it read, it is broken, and keeps its original.
struct BrokenReferences {
    uint64_t change;                           // the number under which they are repaired
    const QdlExprRelocateInfo *back = nullptr; // the reverse of a move; null where a sheet goes
    bool any = false;                          // there are some
    // What they read went away while nobody had them open: until they are repaired, they read what stands there now.
    bool keep_places = false;
};

enum QdlExprRewriteKind {
    QDL_EXPR_REWRITE_SHEET,
    QDL_EXPR_REWRITE_WORKBOOK,
    QDL_EXPR_REWRITE_RELOCATE, // without a move only what leads off the sheet from `pos` becomes #REF!
    // The expression of a name, which stands nowhere. What it holds as offsets belongs to whoever uses the name, and
    // stays.
    QDL_EXPR_REWRITE_RELOCATE_NAME,
    QDL_EXPR_REWRITE_NAME,       // the names of one text are looked up again, or without a text all
    QDL_EXPR_REWRITE_OTHER_NAME, // one name takes another one's place
    QDL_EXPR_REWRITE_HOME,       // references without a sheet get one
    QDL_EXPR_REWRITE_REPAIR,     // what was broken in one change reads again what it read
    QDL_EXPR_REWRITE_TURN // rows became columns: but for absolute ones, references follow the cells that they name
};

struct QdlExprRewriteInfo {
    QdlExprRewriteKind kind;
    EvalPos pos = {};                   // where the expression stands, before a move
    QdlExprRelocateInfo relocate = {};  // the move
    BrokenReferences *broken = nullptr; // or null; for moves, sheets that go, and the repair of a formula after a move
    // For rows or columns that come or go: whether a relative reference to these cells goes on meaning the neighbour. Null: never.
    const std::function<bool(const Range &read)> *stays = nullptr;
    OwnedExpr *latest = nullptr;  // or null; the last reference that a move made: the next one, when alike, shares it
    const Sheet *sheet = nullptr; // references to it become #REF!
    const Workbook *workbook = nullptr; // the same
    const char *text = nullptr;         // of the names that are looked up again, or null
    ParsePos name_pos = {};             // from where they are
    const Sheet *copied = nullptr;      // or null; `name_pos` is on its copy, which is meant where it is written
    const QdlNamedExpr *from = nullptr; // the name that goes
    QdlNamedExpr *to = nullptr;         // and the one in its place
    Sheet *home = nullptr;
    uint64_t change = 0;                      // to be repaired
    CellPos turned_from = {}, turned_to = {}; // where the expression stood, and where it stands now
};

// Whether the sheet, which may be null, is what goes away.
bool rewrite_loses(const QdlExprRewriteInfo &info, const Sheet *sheet);

// A new tree, or null when nothing changes.
QdlExpr *qdl_expr_rewrite(const QdlExpr *expr, const QdlExprRewriteInfo *rwinfo);
// What takes the place of a reference; none: it stays. Of a single cell both corners are that cell.
using ReferenceSuccessor = std::function<std::optional<RangeRef>(const RangeRef &)>;
QdlExpr *qdl_expr_replace_references(const QdlExpr *expr, const ReferenceSuccessor &successor); // the same
// For an undo in `home`: the expression as it was, but what it reads of other workbooks as it reads it now. They have gone on
// since. Both stand on `sheet`. Without a home all of it is as it was. A new reference.
QdlExpr *qdl_expr_as_it_was(QdlExpr *old, const QdlExpr *now, const Sheet *sheet, const Workbook *home);
