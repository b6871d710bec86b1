// Dependents that follow a move of cells, with what undo needs to put them back; and their end with a sheet or workbook.

#pragma once

#include "core/formula/rewrite.h"

#include <memory>

// The expressions that a relocation changed, as they were: those of the workbook in whose undo list it stands. Dropping the
// record forgets them.
//
// Other workbooks have undo lists of their own, and have changed by the time of the undo. Their formulas, and what their lists
// and the clipboard keep of formulas, follow the cells back as they followed them there. Where that wouldn't restore a
// reference, because cells of it went away, it is broken and keeps its original (QdlExpr::original), and the record knows the
// number under which it is repaired.
struct RelocationUndo;
void relocation_undo_free(RelocationUndo *undo);
size_t relocation_undo_weight(const RelocationUndo *undo); // how many expressions it holds; it may be null
using OwnedRelocationUndo = Owned<RelocationUndo, relocation_undo_free>;

// Rewrites everyone who reads the moved cells, and the cells that move. Null when nothing changed. Where whole columns or rows
// go away, they hold no cells any more; formulas that are linked afterwards stay linked while their cells move, and whoever
// moves them links the others.
OwnedRelocationUndo dependents_relocate(const QdlExprRelocateInfo *move);
// For an undo, after the cells have moved back. The record may be null.
void dependents_unrelocate(OwnedRelocationUndo undo);
// The same for what `relocation_undo_of_partner` answers, where no cells move back. The record then holds what a redo puts back
// in the same way, and so on. `home`: the workbook that it speaks of.
void dependents_exchange(OwnedRelocationUndo &undo, const Workbook *home);
// What the redo needs of the record of moving them back: the references of others that broke by that.
void relocation_undo_keep_broken(OwnedRelocationUndo &undo);
// Takes out of the record, which may be null, what the workbook from which cells went into another one needs when that has
// forgotten the move: its own formulas as they were.
OwnedRelocationUndo relocation_undo_of_partner(const OwnedRelocationUndo &undo);
// One record for what happened in two steps: `later` is undone first.
OwnedRelocationUndo relocation_undo_join(OwnedRelocationUndo earlier, OwnedRelocationUndo later);

// For a copy of a sheet, or of an area of it: whatever stands on the copy and names what was copied reads the copy.
void dependents_follow_copy(Sheet *source, const Range &area, Sheet *copy);

// Links and queues again those that aren't linked, but for the owners that `rwinfo`, which may be null, takes away.
void dependents_link(const std::vector<Dependent *> &dependents, const QdlExprRewriteInfo *rwinfo);

// References to a sheet that leaves its workbook break. The number under which they are repaired when it comes back: 0 takes a
// new one. A sheet that leaves again does so under the same, which formulas that are kept for undo still know.
uint64_t sheet_readers_leave(Sheet *sheet, uint64_t change = 0);
void references_repair(uint64_t change, const Workbook *home); // that of the sheet
void sheet_deps_destroy(Sheet *sheet);
void workbook_deps_destroy(Workbook *wb);
