// Sorting the rows of a range by columns, or its columns by rows. What is hidden stays where it is.
//
// Whole rows (or columns) of the range change places, with their comments and, where wanted, their formats. A formula
// goes on to read the cells that lie as far from it as before.

#pragma once

#include "core/formula/expr.h"
#include "core/value/range.h"

struct SortClause {
    int offset; // of the key column, or row, from the range's first one
    bool descending;
    bool case_sensitive;
};

struct SortData {
    Sheet *sheet;
    Range range;                     // without a header
    std::vector<SortClause> clauses; // the most important one first
    bool top;                        // rows change places; otherwise columns
    bool retain_formats;             // formats stay where they are

    // Formulas of which a reference left the sheet when they were moved, as they were: the next move puts them back.
    struct CutFormula {
        CellPos pos;
        OwnedExpr expr;
    };
    std::vector<CutFormula> cut = {};
};

// For each position in the sorted range the place from which its row or column came; both count from 0.
using SortPermutation = std::vector<int>;

SortPermutation sort_contents(SortData *data);
// Does the same again, or with the inverse takes it back.
void sort_position(SortData *data, const SortPermutation &perm);
SortPermutation sort_permute_invert(const SortPermutation &perm);
int sort_data_length(const SortData *data); // the number of rows or columns
