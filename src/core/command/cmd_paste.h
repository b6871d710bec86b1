// Pasting what was copied or cut.
//
// A paste that was undone and redone puts the same content in again, whatever the clipboard holds by then.

#pragma once

#include "base/outcome.h"
#include "core/sheet/paste_region.h"

struct SheetView;
struct WorkbookControl;

// A pending cut moves its cells; a copy is pasted; without either the window asks the other programs.
void cmd_paste(WorkbookControl *wbc, const PasteTarget *pt);
void cmd_paste_to_selection(WorkbookControl *wbc, SheetView *sv, PasteFlags paste_flags);

// A single cell as target stands for as much as the region needs. The region is shared.
Outcome cmd_paste_copy(WorkbookControl *wbc, const PasteTarget *pt, CellRegion *content);

// Puts what the wizard made of the texts in `src` into the target; takes over the region.
Outcome cmd_text_to_columns(WorkbookControl *wbc, const Range *src, Sheet *src_sheet, const Range *target,
                            Sheet *target_sheet, CellRegion *content);
