// Commands that hide and show columns and rows.

#pragma once

#include "base/outcome.h"
#include "core/sheet/colrow.h"

struct WorkbookControl;

Outcome cmd_selection_colrow_hide(WorkbookControl *wbc, bool is_cols, bool visible);
Outcome cmd_colrow_hide(WorkbookControl *wbc, Sheet *sheet, bool is_cols, ColRowVisList hide, ColRowVisList show,
                        const std::string &descriptor);
