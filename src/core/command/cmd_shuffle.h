// Shuffling cells.

#pragma once

#include "base/outcome.h"
#include "core/value/range.h"

#include <functional>

struct WorkbookControl;

// `shuffle` moves cells within the range; called again, it moves them back.
Outcome cmd_data_shuffle(WorkbookControl *wbc, std::function<void(WorkbookControl *)> shuffle, Sheet *sheet,
                         const Range &range);
