// Formulas that read other workbooks, kept for undo and redo.
//
// Those workbooks go on by themselves meanwhile, and the kept formulas follow their cells. What would be moved back or made anew
// reads the places where these were.

#pragma once

#include "core/formula/expr.h"
#include "core/sheet/cell.h"

#include <vector>

class KeptLinks {
public:
    void add(const Cell *cell); // unless it reads its own workbook alone
    void add_all(Sheet *sheet, const Range &range);
    void forget_unchanged(); // those that still stand in the same cells
    void follow();
    void stop_following(); // before the step that brings them back: it may move what they read
    void restore() const;  // to where they stood
    size_t size() const { return links.size(); }

private:
    struct Link {
        const Cell *cell; // which may be gone
        Sheet *sheet;
        CellPos pos;
        OwnedExpr expr;                 // null while the copy follows
        Owned<Cell, cell_destroy> copy; // or null
    };
    std::vector<Link> links;
};

// The same for an expression that stands in no cell, such as that of a name.
class KeptExpr {
public:
    void keep(OwnedExpr expr, Sheet *sheet, const CellPos &seen_from); // of the workbook that it belongs to
    OwnedExpr take();                                                  // null when there is none
    explicit operator bool() const { return bool(copy); }

private:
    Owned<Cell, cell_destroy> copy; // which holds it
};
