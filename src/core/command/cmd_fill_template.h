// Filling a template: a sheet like it for each row of data that is seen.

#pragma once

#include "base/outcome.h"
#include "core/value/value.h"

#include <vector>

struct WorkbookControl;

// The ranges are values, which it takes over: the template, one cell for each field, and as many columns of data.
Outcome cmd_merge_data(WorkbookControl *wbc, Sheet *sheet, OwnedValue merge_zone, std::vector<OwnedValue> merge_fields,
                       std::vector<OwnedValue> merge_data);
