// Commands that change the contents of cells.

#pragma once

#include "base/outcome.h"
#include "core/sheet/sheet_copy.h"

#include <pango/pango.h>

struct SheetView;
struct WorkbookControl;

// As typed; `markup`, which may be null, is its rich text.
Outcome cmd_set_text(WorkbookControl *wbc, Sheet *sheet, const CellPos *pos, const char *new_text,
                     PangoAttrList *markup);
Outcome cmd_area_set_text(WorkbookControl *wbc, SheetView *sv, const char *new_text, bool as_array);
Outcome cmd_clear(WorkbookControl *wbc, Sheet *sheet, const std::vector<Range> &ranges, SheetClearFlags clear_flags);
Outcome cmd_selection_clear(WorkbookControl *wbc, SheetClearFlags clear_flags);
