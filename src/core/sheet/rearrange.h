// Cells of a range that change places with each other, as sorting and shuffling do it.
//
// Comments, pictures and form controls go with them, such as the check box of a task. A formula goes on to read the cells that lie as far
// from it as before, and on another sheet the same ones: a price still belongs to its row.

#pragma once

#include "core/formula/expr.h"
#include "core/value/range.h"

#include <functional>
#include <optional>
#include <vector>

struct SheetObject;

bool is_read_elsewhere(const RangeRef &ref, const Sheet *own); // on other sheets alone

// A formula of which a reference left the sheet when it was moved, as it was.
struct CutFormula {
    CellPos pos;
    OwnedExpr expr;
};

// What the next move of the same cells has to know, so that it can lead back.
struct Rearranged {
    std::vector<CutFormula> cut;    // formulas that lost a reference by the last one; it puts them back
    std::optional<bool> lines_stay; // as the first one found them
};

// `place`: where the cell at a position goes; no two to the same one. `format_unit`: how many columns and rows keep together, with
// their formats; null: formats stay where they are. So do the lines of a table of which no row, or column, has others than the rest.
void sheet_rearrange(Sheet *sheet, const Range &range, const std::function<CellPos(CellPos)> &place, Rearranged &before,
                     const CellPos *format_unit);

// Links a control that went with its cell to where the cells went to which it was linked. The controls' floor fills it in.
extern void (*control_follow_links)(SheetObject *control, const std::function<CellPos(CellPos)> &place);
