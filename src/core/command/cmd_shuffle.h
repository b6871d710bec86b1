// Shuffling cells.

#pragma once

#include "base/outcome.h"
#include "core/command/reordering.h"

#include <functional>

// `shuffle` moves cells within the range in that order; called again, it moves them back.
Outcome cmd_data_shuffle(WorkbookControl *wbc, std::function<void(WorkbookControl *)> shuffle, const Reordering &order);
