// A sheet that compares the scenarios of another one: what each puts into the changing cells, and what comes of it.

#pragma once

#include "core/sheet/scenario.h"

struct WorkbookControl;

// `results`: ranges of cells that follow from the changing ones; may be empty. They are read while one scenario after the other is
// shown; then everything is as it was. Answers the new sheet.
Sheet *scenario_summary(WorkbookControl *wbc, Sheet *sheet, const std::vector<OwnedValue> &results);
