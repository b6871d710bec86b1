// Cells in the native format, in files and in the clipboard.
//
// A constant has its type beside its text, a formula begins with "=". A formula that several cells share is written
// with the first of them and gets a number there, by which the others refer to it. Of an array formula the corner has
// the text and the size; the other cells say only where they are.

#pragma once

#include "core/file/xml_context.h"
#include "core/sheet/cell.h"

#include <unordered_set>

// Finds out which formulas are shared: every cell is shown to `see` before the first one is written.
class SharedFormulas {
public:
    void see(XmlParseContext *ctxt, const Cell *cell);

private:
    std::unordered_set<const QdlExpr *> met;
};

// Appends the element, a line of its own. The cell's position and its formula are seen from `pp`.
void xml_write_cell_and_position(XmlParseContext *ctxt, const Cell *cell, const ParsePos *pp, std::string &out,
                                 const std::string &indent);

// The constant of a known type that a text says, or null. `format` may be null.
OwnedValue xml_read_value(int type, const char *format, const char *content);

void xml_read_cells(XmlParseContext *ctxt, const CellRecords &cells); // into the current sheet
size_t xml_count_unfilled(const CellRecords &cells);                  // without those of which fillings will be made

// Makes the array formula whose corner is the cell; false when the text is no formula.
bool xml_cell_set_array_expr(XmlParseContext *ctxt, Cell *cell, const char *text, int rows, int cols);
