// Commands that merge cells and part them again. With nothing to do they refuse without a word.

#pragma once

#include "base/outcome.h"
#include "core/value/range.h"

struct WorkbookControl;

Outcome cmd_merge_cells(WorkbookControl *wbc, Sheet *sheet, const std::vector<Range> &selection, bool center);
Outcome cmd_unmerge_cells(WorkbookControl *wbc, Sheet *sheet, const std::vector<Range> &selection);
