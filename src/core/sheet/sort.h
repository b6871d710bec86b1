// Sorting the rows of a range by columns, or its columns by rows. What is hidden stays where it is.
//
// Whole rows (or columns) of the range change places, as rearrange.h says.

#pragma once

#include "core/sheet/rearrange.h"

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

    Rearranged before = {};
};

// How many rows of headings a range begins with. It may be some columns of a table, of which the others tell: texts below a text
// could be anything.
int sort_heading_rows(const Sheet *sheet, const Range &range);
// Without what stands above a table: its title, and empty rows.
Range sort_table(const Sheet *sheet, const Range &chosen);

// For each position in the sorted range the place from which its row or column came; both count from 0.
using SortPermutation = std::vector<int>;

SortPermutation sort_order(const SortData *data); // moves nothing as yet
SortPermutation sort_contents(SortData *data);
// Does the same again, or with the inverse takes it back.
void sort_position(SortData *data, const SortPermutation &perm);
SortPermutation sort_permute_invert(const SortPermutation &perm);
// The number of rows or columns: none when the range ends before it begins, as it does below a heading that was selected alone.
int sort_data_length(const SortData *data);
