// Columns and rows that fit what they hold.
//
// Whoever changes contents, looks or widths makes room for them, and keeps the sizes of before for undo (colrow_sizes.h). What a
// person has sized stays as it is. Formulas are evaluated before they are measured.

#pragma once

#include "core/value/range.h"

#include <vector>

// What follows new contents: columns are widened for their numbers, and rows get as high as they need, but not lower than usual.
// Those that somebody has fitted to small letters stay so.
void sheet_autofit(Sheet *sheet, const Range *range);
void sheet_autofit(Sheet *sheet, const std::vector<Range> &ranges);
// Columns in which numbers and dates would show as "####" get as wide as they need.
void sheet_cols_widen_for_numbers(Sheet *sheet, const Range *range);
// Rows are made as high as they need; without `shrink` only those that need more than the usual height.
void rows_height_update(Sheet *sheet, const Range *range, bool shrink);

// The same after the contents of a range have changed places, were merged or cleared: rows of the usual height keep it.
void sheet_fit_moved(Sheet *sheet, const Range &range);
// The same for rows in which texts are wrapped at the width of one of these columns, which has changed.
void sheet_rows_follow_widths(Sheet *sheet, int first_col, int last_col);

// The pixels that fit the contents; 0 when nothing asks for a size.
int sheet_col_size_fit_pixels(Sheet *sheet, int col);
int sheet_row_size_fit_pixels(Sheet *sheet, int row);
// For tables of computed figures: fractions without a format of their own show the digits that fit the usual width, and not all
// fifteen.
int sheet_col_size_for_results_pixels(Sheet *sheet, int col);
