// What the fields of a delimited text become in cells.
//
// They are read as if they were typed, with five differences. Only '=' begins a formula. "2004-12-24T18:30:00Z" is a time,
// and shown so. The days of a text have one order: beside 12/23/2026, 12/05/2026 is in December everywhere. And nobody sees
// what is read: "2:1" is a text, since a time has "2:01", and so is the code "1E5". Two numbers such as "5/6" may be days or
// sizes: they are reckoned with as days, and go into a file again as they stood.

#pragma once

#include "core/file/text_parse.h"
#include "core/sheet/cell_region.h"

// `row_done` may be null.
bool stf_parse_sheet(StfParseOptions *po, std::string_view data, Sheet *sheet, int start_col, int start_row,
                     const std::function<void()> &row_done = nullptr);
// For cells that begin at `corner` of a sheet, whose formats and date conventions count; a null sheet has the usual ones. Null
// when the options can't work or a text is too long for a cell.
CellRegion *stf_parse_region(StfParseOptions *po, std::string_view data, const Sheet *sheet, const CellPos &corner);

bool stf_is_timestamp_format(const StyleFormat *format); // shows "2004-12-24T18:30:00Z"
bool stf_is_pair_format(const StyleFormat *format);      // shows "5/6" as its file had it
