// A sheet's columns and rows: finding and making records, sizes and distances, and grouping.

#pragma once

#include "core/sheet/colrow.h"

// The stored record, or null.
ColRowInfo *sheet_col_get(const Sheet *sheet, int col);
ColRowInfo *sheet_row_get(const Sheet *sheet, int row);
ColRowInfo *sheet_colrow_get(const Sheet *sheet, int index, bool is_cols);
// The stored record, or the default one.
const ColRowInfo *sheet_col_get_info(const Sheet *sheet, int col);
const ColRowInfo *sheet_row_get_info(const Sheet *sheet, int row);
const ColRowInfo *sheet_colrow_get_info(const Sheet *sheet, int index, bool is_cols);
const ColRowInfo *sheet_colrow_get_default(const Sheet *sheet, bool is_cols);
// The stored record, made from the default one when there is none.
ColRowInfo *sheet_col_fetch(Sheet *sheet, int col);
ColRowInfo *sheet_row_fetch(Sheet *sheet, int row);
ColRowInfo *sheet_colrow_fetch(Sheet *sheet, int index, bool is_cols);
// Forgets a record. While cells stand in its column or row it stays, with the default size and settings.
void sheet_colrow_remove(Sheet *sheet, int index, bool is_cols);

// By whomever.
bool sheet_col_is_hidden(const Sheet *sheet, int col);
bool sheet_row_is_hidden(const Sheet *sheet, int row);

void sheet_col_set_size_pts(Sheet *sheet, int col, double width_pts, bool is_hard);
void sheet_row_set_size_pts(Sheet *sheet, int row, double height_pts, bool is_hard);
void sheet_col_set_size_pixels(Sheet *sheet, int col, int width_pixels, bool is_hard);
void sheet_row_set_size_pixels(Sheet *sheet, int row, int height_pixels, bool is_hard);
double sheet_col_get_default_size_pts(const Sheet *sheet);
double sheet_row_get_default_size_pts(const Sheet *sheet);
int sheet_col_get_default_size_pixels(const Sheet *sheet);
int sheet_row_get_default_size_pixels(const Sheet *sheet);
void sheet_col_set_default_size_pts(Sheet *sheet, double width_pts);
void sheet_row_set_default_size_pts(Sheet *sheet, double height_pts);
void sheet_col_set_default_size_pixels(Sheet *sheet, int width_pixels);
void sheet_row_set_default_size_pixels(Sheet *sheet, int height_pixels);

// From the start of one to the start of the other; negative when `to` comes first. Hidden ones count nothing.
double sheet_col_get_distance_pts(const Sheet *sheet, int from, int to);
double sheet_row_get_distance_pts(const Sheet *sheet, int from, int to);
int sheet_colrow_get_distance_pixels(const Sheet *sheet, bool is_cols, int from, int to); // at the sheet's zoom

bool sheet_colrow_can_group(const Sheet *sheet, const Range *range, bool is_cols);
bool sheet_colrow_group_ungroup(Sheet *sheet, const Range *range, bool is_cols, bool group); // false when refused
void sheet_colrow_gutter(Sheet *sheet, bool is_cols, int max_outline);
// Whether the mark of a hidden group belongs to `index`, which may lie outside the sheet; for all after the side changed.
void sheet_colrow_set_collapse(Sheet *sheet, bool is_cols, int index);
void sheet_adjust_outline_dir(Sheet *sheet, bool is_cols);
