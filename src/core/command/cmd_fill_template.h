// Filling a template: a sheet like it for each row of data that is seen.

#pragma once

#include "base/outcome.h"
#include "core/value/value.h"

#include <vector>

struct WorkbookControl;

// The ranges are values, which it takes over: the template, one cell for each field, and as many columns of data.
Outcome cmd_merge_data(WorkbookControl *wbc, Sheet *sheet, OwnedValue merge_zone, std::vector<OwnedValue> merge_fields,
                       std::vector<OwnedValue> merge_data);

// Which rows of each column of data make a sheet, one after the other, whatever a filter hides. Columns that begin in the same row
// go row by row, also those of several sheets: a filter on one of them leaves its rows out of all. Otherwise each has its own.
std::vector<std::vector<int>> merge_data_rows(Sheet *sheet, const std::vector<OwnedValue> &merge_data);
