// Inserting, deleting and moving cells. Every reference in the application follows.
//
// What is refused has changed nothing. What undo needs to put the references back comes out through `reloc_storage`.

#pragma once

#include "base/outcome.h"
#include "core/formula/relocate.h"
#include "core/sheet/colrow.h"

class ColRowShift;
struct QdlCmdContext;

// Columns or rows come in or go away. `states`: the sizes of those that come in, which are then one run, or that a deletion
// brings in at the end of the sheet.
Outcome sheet_shift(Sheet *sheet, const ColRowShift &shift, const ColRowStateList &states,
                    OwnedRelocationUndo *reloc_storage, QdlCmdContext *cc);
Outcome sheet_insert_cols(Sheet *sheet, int col, int count, const ColRowStateList &states,
                          OwnedRelocationUndo *reloc_storage, QdlCmdContext *cc);
Outcome sheet_insert_rows(Sheet *sheet, int row, int count, const ColRowStateList &states,
                          OwnedRelocationUndo *reloc_storage, QdlCmdContext *cc);
Outcome sheet_delete_cols(Sheet *sheet, int col, int count, const ColRowStateList &states,
                          OwnedRelocationUndo *reloc_storage, QdlCmdContext *cc);
Outcome sheet_delete_rows(Sheet *sheet, int row, int count, const ColRowStateList &states,
                          OwnedRelocationUndo *reloc_storage, QdlCmdContext *cc);

// What lies where the cells arrive, but for what moves away by itself. None when they leave the sheet.
std::vector<Range> cells_overwritten(const QdlExprRelocateInfo &move);
// `shift`: the cells make way for others that come in, or close up where others go away; null where they are merely moved.
void sheet_move_range(const QdlExprRelocateInfo *rinfo, const ColRowShift *shift, OwnedRelocationUndo *reloc_storage,
                      QdlCmdContext *cc);
