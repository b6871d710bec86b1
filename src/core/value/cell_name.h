// The names of columns, rows and cells.

#pragma once

#include "core/value/position.h"

// Each of these keeps one text, which is valid until its next call.
const char *col_name(int col);
const char *cols_name(int start_col, int end_col); // "A:C", or "B" for one column
const char *row_name(int row);
const char *rows_name(int start_row, int end_row);
const char *cell_coord_name(int col, int row);
const char *cellpos_as_string(const CellPos *pos);

// These return the place behind what they read, or null. The results are set only on success.
const char *col_parse(const char *text, int *col, bool *relative);
const char *row_parse(const char *text, int *row, bool *relative);
const char *cellpos_parse(const char *text, CellPos *pos, bool strict); // strict: nothing may follow
