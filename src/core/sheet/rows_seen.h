// The rows that people see where a filter hides others.
//
// What a filter hides isn't meant: who selects a list means the rows seen. Rows that a person hid are meant, as long as no filter
// has a condition for them. Commands leave this to the engine (command/command.h); the others ask here.

#pragma once

#include "core/sheet/colrow.h"

bool sheet_row_is_filtered(const Sheet *sheet, int row);
// The rows seen among these; and so many from a row on, fewer where the sheet ends.
ColRowIndexList sheet_rows_seen(const Sheet *sheet, int first, int last);
ColRowIndexList sheet_rows_seen_from(const Sheet *sheet, int first, int count);
int rows_count(const ColRowIndexList &rows);
// Those that are left when so many are passed over, and no more than `count`.
ColRowIndexList rows_slice(const ColRowIndexList &rows, int passed, int count);
// The parts of the ranges that are seen, in their order. Of a merged cell whose corner is seen the hidden rows follow.
std::vector<Range> sheet_ranges_seen(const Sheet *sheet, const std::vector<Range> &ranges);
// The parts that nothing hides: neither a filter nor a closed group nor a person.
std::vector<Range> sheet_ranges_visible(const Sheet *sheet, const std::vector<Range> &ranges);
