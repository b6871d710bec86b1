// What a paste does to cells, looks, merged regions, objects and row heights.
//
// Pasting keeps nothing for undo. A command saves what it will overwrite, and puts it back in its undo:
//
//     saved.reset(cellregion_save(sheet, &range));
//     ... the change ...
//     (void)cellregion_restore(saved.get(), PASTE_CONTENT | PASTE_FORMATS, cc);
//
// Objects and comments must come back as the very same objects: see command/object_changes.h.

#pragma once

#include "base/flags.h"
#include "base/outcome.h"
#include "core/sheet/cell_region.h"

enum PasteFlags {
    PASTE_CONTENT = 0x1,
    PASTE_AS_VALUE = 0x2, // formulas become their results
    PASTE_FORMATS = 0x4,
    PASTE_COMMENTS = 0x8,
    PASTE_OBJECTS = 0x10, // comments too
    PASTE_OPER_ADD = 0x20,
    PASTE_OPER_SUBTRACT = 0x40,
    PASTE_OPER_MULTIPLY = 0x80,
    PASTE_OPER_DIVIDE = 0x100,
    PASTE_OPER_MASK = 0x1e0,
    PASTE_TRANSPOSE = 0x200,
    PASTE_LINK = 0x400,
    PASTE_SKIP_BLANKS = 0x800, // the target isn't cleared first
    PASTE_NO_MERGES = 0x1000,
    PASTE_UPDATE_ROW_HEIGHTS = 0x4000,
    PASTE_RELOCATE_FROM_SOURCE = 0x8000, // formulas as if they were moved
    PASTE_RESTORE = 0x10000,             // undo and redo: exactly what the region holds, also when it has no cells
    PASTE_ALL = 0x1d
};
FLAG_OPERATORS(PasteFlags)

struct PasteTarget {
    Sheet *sheet;
    Range range;
    PasteFlags paste_flags;
    ColRowIndexList rows = {}; // those of the range that take something, one after the other; none: all of them
};
PasteTarget *paste_target_init(PasteTarget *pt, Sheet *sheet, const Range *range, PasteFlags flags);

// Fills the target with the region, as often as it fits.
Outcome clipboard_paste_region(const CellRegion *content, const PasteTarget *pt, QdlCmdContext *cc);

// Puts a saved region back to where it came from, as it was. `flags` say which part of it.
Outcome cellregion_restore(const CellRegion *saved, PasteFlags flags, QdlCmdContext *cc);
