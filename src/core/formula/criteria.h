// Criteria: what a person writes into cells, such as ">=10", and the rows of a table that meet it.
//
// A table's first row names its fields. A criteria range has field names in its first row, too; every row below is one
// alternative, whose criteria must all hold. An empty cell meets "=", and "<>" with something behind it.

#pragma once

#include "core/value/value.h"

#include <optional>
#include <vector>

// How a cell's value stands to the operand. Null is an empty cell.
using CriteriaFunction = bool (*)(const Value *v, const Value *x);

struct Criterion {
    CriteriaFunction fun;
    OwnedValue x;
    CellWalkFlags iter_flags; // which cells can meet it
};
Criterion parse_criteria(const Value *crit, const QdlDateConventions *date_conv);

struct FieldCriterion {
    Criterion criterion;
    int column; // from the table's first one
};
using CriteriaRow = std::vector<FieldCriterion>;

// The column on the sheet of a field: the first whose heading reads so, be it a name, a year or a day, else the one that
// a whole number counts from 1; -1 when there is none.
int find_column_of_field(const EvalPos *pos, const Value *database, const Value *field);
// Nothing when the criteria name a field that the table doesn't have.
std::optional<std::vector<CriteriaRow>> parse_database_criteria(const EvalPos *pos, const Value *database,
                                                                const Value *criteria);
// In ascending order. Without alternatives every row matches. `unique_only`: of rows that read the same, the first.
std::vector<int> find_rows_that_match(Sheet *sheet, int first_col, int first_row, int last_col, int last_row,
                                      const std::vector<CriteriaRow> &alternatives, bool unique_only);
