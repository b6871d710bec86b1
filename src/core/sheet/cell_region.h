// Cell regions: copies of a rectangle's cells, styles, merges and objects. The clipboard holds one, and so does every
// command that must put contents back.
//
// What a region holds stands on no sheet; pasting makes new cells and objects from it (paste_region.h). A region may be
// pasted many times. Its formulas follow the cells to which they refer, where these may move while the region waits.

#pragma once

#include "base/object.h"
#include "core/sheet/cell.h"
#include "core/sheet/colrow_sizes.h"
#include "core/style/sheet_style.h"
#include "core/value/date.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

struct QdlCmdContext;
struct SheetObject;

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
    std::vector<int> origin_rows;           // from which each of its rows came, if a filter hid others between them
    int hidden_above = 0, hidden_below = 0; // rows that a filter hid right beside them: a total reads these, too
    int cols = -1, rows = -1;
    std::vector<CellCopy> content;  // in no particular order
    std::vector<FilledCopy> filled; // more of it: long columns of one constant
    StyleList styles;               // these five: positions from `base`
    StyleList partial_styles;       // merged over those of the target: what a text from elsewhere says of its cells
    std::vector<Range> merged;
    std::vector<SheetObject *> objects; // a reference each; on no sheet
    // Of those that were copied without cells, and keep their size: the edges in points, from the region's corner.
    std::vector<std::array<double, 4>> object_edges;
    bool objects_were_cut = false;
    bool not_as_content = false; // an array formula was cut: only values and links can be pasted
    bool leaves = false;         // its cells are cut, and go to another program
    RangeSizes sizes;            // only of what was saved for undo
    RangeSizes brought_sizes;    // of whole columns and rows that were copied
};

bool cellregion_has_cells(const CellRegion *cr); // that aren't empty
// The cells that were copied, with what a filter hid between them.
Range cellregion_origin(const CellRegion *cr);
int cellregion_origin_row(const CellRegion *cr, int row); // of one of its rows
// Whether it holds objects that were copied by themselves. Those of cells lie among columns and rows, and be they empty.
bool cellregion_is_of_objects(const CellRegion *cr);
// Who selects down to the sheet's end, or all of it, means what is there: how many columns and rows that are.
CellPos cellregion_meant_size(const CellRegion *cr);
size_t cellregion_weight(const CellRegion *cr); // how many records it holds, of any kind
// `function(copy)` for every cell, of which those that are alike pass by as one.
template <class Function>
void cellregion_each_copy(const CellRegion *cr, Function &&function);

CellRegion *cellregion_new(Sheet *origin_sheet);
CellRegion *cellregion_ref(CellRegion *cr);
void cellregion_unref(CellRegion *cr);
using OwnedRegion = Owned<CellRegion, cellregion_unref>;

// What is seen of a range: rows that a filter hides are left out, and the others stand closed up.
CellRegion *clipboard_copy_range(Sheet *sheet, const Range *range);
// The same content, for a command on this sheet that pastes it again in its redo. Its formulas then find the cells of the workbook
// where they are now, and follow only those of others.
Owned<CellRegion, cellregion_unref> cellregion_for_redo(CellRegion *cr, Sheet *sheet);
// What stands in a copied cell as if the rows that a filter hid weren't there: its formula reads the copies. Its value stays where it
// reads hidden cells alone, which weren't copied, or the rows up to its own of which some are hidden. Null: the cell as it was copied.
// On another sheet absolute references mean the copies, too; `turns`: rows become columns.
Owned<Cell, cell_destroy> cell_copy_closed_up(const CellRegion *cr, const CellCopy &copy, bool elsewhere, bool turns);
// The whole region as it goes to another program, closed up. The sheets and names of this one aren't there, or others are called like
// them: formulas that name some go as their results. Null: the region as it is.
OwnedRegion cellregion_for_other_program(const CellRegion *cr);
// One of its objects for another program: a copy that knows the copied cells by their places alone, and of others, if it is a chart,
// what it shows. Null for one that can't be copied.
Ref<SheetObject> cellregion_object_for_other_program(const CellRegion *cr, const SheetObject *so);
// Before a workbook closes: of what was copied there, formulas that read its sheets or names, which can't be pasted any more, become
// their results, and charts keep what they show.
void cellregion_leave_workbook(CellRegion *cr, const Workbook *wb);
// A copy for undo, without objects but with the sizes of its columns and rows.
CellRegion *cellregion_save(Sheet *sheet, const Range *range);
// A copy of an object, on no sheet, whose anchor has moved by so many cells; null for one that can't be copied.
Ref<SheetObject> sheet_object_copy_moved(const SheetObject *so, int cols, int rows);

// As displayed: a tab between columns, a line feed between rows. Of several cells, one that has these itself gets spaces.
std::optional<std::string> cellregion_to_string(const CellRegion *cr);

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
