// What the fields of a delimited text become in cells.
//
// Each is read by itself (text_field.h), and then by what the others say (text_columns.h). Only '=' begins a formula. Days go back
// into the file as they stood (text_forms.h).

#pragma once

#include "core/file/text_parse.h"
#include "core/sheet/cell_region.h"

// `row_done` may be null.
bool stf_parse_sheet(StfParseOptions *po, std::string_view data, Sheet *sheet, int start_col, int start_row,
                     const std::function<void()> &row_done = nullptr);
// For cells that begin at `corner` of a sheet, whose formats and date conventions count; a null sheet has the usual ones. Null
// when the options can't work or a text is too long for a cell.
CellRegion *stf_parse_region(StfParseOptions *po, std::string_view data, const Sheet *sheet, const CellPos &corner);
