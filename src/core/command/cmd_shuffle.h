// Shuffling cells.

#pragma once

#include "core/command/command.h"

#include <functional>

// `shuffle` moves cells within the range; called again, it moves them back.
Outcome cmd_data_shuffle(WorkbookControl *wbc, std::function<void(WorkbookControl *)> shuffle, Sheet *sheet,
                         const Range &range);
