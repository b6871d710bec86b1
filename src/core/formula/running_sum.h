// Running totals: a column of SUM(A$1:A1), SUM(A$1:A2) and so on. They share the sums from row to row, so that together
// they take as long as the column, not as long as its square.
//
// Sums are kept only while a workbook is recalculated. Then nothing changes but the results of formulas, and recalc.cpp
// tells of each.

#pragma once

#include "core/formula/expr.h"

#include <vector>

// The numbers of some columns, added up from one row on.
struct RunningSum {
    struct Partial {
        double sum, errors; // gathered as range_sum does it
    };
    const Sheet *sheet;
    CellPos start;
    int last_col;
    std::vector<Partial> rows; // up to the first row, the second one, ...
};
extern std::vector<RunningSum> running_sums;

void running_sums_begin();
void running_sums_end();
inline void running_sums_cell_changed(const Sheet *sheet, const CellPos &pos)
{
    for (RunningSum &kept : running_sums)
        if (kept.sheet == sheet && kept.start.col <= pos.col && pos.col <= kept.last_col && kept.start.row <= pos.row &&
            size_t(pos.row - kept.start.row) < kept.rows.size())
            kept.rows.resize(pos.row - kept.start.row);
}

// The sum of the numbers in a range, when the expression is a long one on one sheet that holds no error. False: it has to
// be computed in the ordinary way.
bool running_sum(const QdlExpr *expr, const EvalPos *pos, double *result);
