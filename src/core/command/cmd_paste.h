// Commands that copy or move blocks of cells.
//
// A paste that was undone and redone puts the saved results back: it doesn't add, transpose or link a second time.

#pragma once

#include "core/command/command.h"
#include "core/formula/rewrite.h"
#include "core/sheet/cell_region.h"

// Moves cells; nothing to move is refused without a word. Without a descriptor the command says what it moves.
// `move_selection`: the moved block is selected afterwards. `left_out`: cells beside the place where the others arrive,
// which are emptied with it.
Outcome cmd_paste_cut(WorkbookControl *wbc, const QdlExprRelocateInfo *info, bool move_selection,
                      const char *descriptor, const Range *left_out = nullptr);

// A single cell as target stands for as much as the region needs. The region is shared.
Outcome cmd_paste_copy(WorkbookControl *wbc, const PasteTarget *pt, CellRegion *content);

// Puts what the wizard made of the texts in `src` into the target; takes over the region.
Outcome cmd_text_to_columns(WorkbookControl *wbc, const Range *src, Sheet *src_sheet, const Range *target,
                            Sheet *target_sheet, CellRegion *content);
