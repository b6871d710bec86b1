// Cell regions: copies of a rectangle's cells, styles, merges and objects. The clipboard holds one, and so does every
// command that must put contents back.
//
// What a region holds stands on no sheet; pasting makes new cells and objects from it. A region may be pasted many
// times. Pasting keeps nothing for undo. A command saves what it will overwrite, and puts it back in its undo:
//
//     me->saved.reset(cellregion_save(sheet, &range));
//     ... the change ...
//     cellregion_restore(me->saved.get(), PASTE_CONTENT | PASTE_FORMATS, cc);
//
// Objects and comments must come back as the very same objects: see object_changes.h.

#pragma once

#include "core/base/flags.h"
#include "core/base/outcome.h"
#include "core/sheet/cell.h"
#include "core/sheet/colrow_sizes.h"
#include "core/style/sheet_style.h"
#include "core/value/date.h"

#include <optional>
#include <string>
#include <vector>

struct QdlCmdContext;
struct SheetObject;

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

// One copied cell: a detached cell, or a text that is read as typed input.
struct CellCopy {
    int col_offset, row_offset;
    Owned<Cell, cell_destroy> cell; // null: the text counts
    std::string text;
};

// Copied cells that all hold the same constant.
struct FilledCopy {
    Range range;
    OwnedValue constant;
};

struct CellRegion {
    int ref_count = 1;
    Sheet *origin_sheet = nullptr;               // null for what came from outside
    std::optional<QdlDateConventions> date_conv; // of its values; none: of wherever it is pasted
    CellPos base = {0, 0};
    int cols = -1, rows = -1;
    std::vector<CellCopy> content;  // in no particular order
    std::vector<FilledCopy> filled; // more of it: long columns of one constant
    StyleList styles;               // these four: positions from `base`
    std::vector<Range> merged;
    std::vector<SheetObject *> objects;  // a reference each; on no sheet
    bool not_as_content = false;         // an array formula was cut: only values and links can be pasted
    ColRowSizes col_widths, row_heights; // only of what was saved for undo
};

bool cellregion_has_cells(const CellRegion *cr);
// `function(copy)` for every cell, of which those that are alike pass by as one.
template <class Function>
void cellregion_each_copy(const CellRegion *cr, Function &&function);

CellRegion *cellregion_new(Sheet *origin_sheet);
CellRegion *cellregion_ref(CellRegion *cr);
void cellregion_unref(CellRegion *cr);
using OwnedRegion = Owned<CellRegion, cellregion_unref>;

struct PasteTarget {
    Sheet *sheet;
    Range range;
    PasteFlags paste_flags;
};
PasteTarget *paste_target_init(PasteTarget *pt, Sheet *sheet, const Range *range, PasteFlags flags);

CellRegion *clipboard_copy_range(Sheet *sheet, const Range *range);
// Fills the target with the region, as often as it fits.
Outcome clipboard_paste_region(const CellRegion *content, const PasteTarget *pt, QdlCmdContext *cc);

// A copy for undo, without objects but with the sizes of its columns and rows; and back to where it came from, as it
// was. `flags` say which part of it.
CellRegion *cellregion_save(Sheet *sheet, const Range *range);
Outcome cellregion_restore(const CellRegion *saved, PasteFlags flags, QdlCmdContext *cc);

// As displayed: a tab between columns, a line feed between rows.
std::optional<std::string> cellregion_to_string(const CellRegion *cr, PangoContext *context);

template <class Function>
void cellregion_each_copy(const CellRegion *cr, Function &&function)
{
    for (const CellCopy &copy : cr->content)
        function(copy);
    for (const auto &[range, constant] : cr->filled) {
        CellCopy copy = {0, 0, Owned<Cell, cell_destroy>(cell_new()), {}};
        copy.cell->value = value_dup(constant.get());
        for (int row = range.start.row; row <= range.end.row; ++row)
            for (int col = range.start.col; col <= range.end.col; ++col) {
                copy.cell->pos = {copy.col_offset = col, copy.row_offset = row};
                function(copy);
            }
    }
}
