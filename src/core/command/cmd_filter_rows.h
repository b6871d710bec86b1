// The command that shows some rows of a range alone, as after a filter.

#pragma once

#include "base/outcome.h"
#include "core/value/position.h"

#include <vector>

struct WorkbookControl;

// Of the rows from `first` to `last` only these stay visible. They are given in ascending order.
Outcome cmd_filter_rows(WorkbookControl *wbc, Sheet *sheet, int first, int last, const std::vector<int> &shown);
