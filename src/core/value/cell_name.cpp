/*
 * Turns zero-based columns and rows into names such as "AB12" and reads them back. Names are built
 * in static strings, so a caller must copy one before asking the same function again, and threads
 * must not share them. Reading goes left to right: cellpos_parse hands what col_parse leaves over
 * to row_parse, and null from either ends it.
 */
#include "core/value/cell_name.h"

#include <string>

static void append_col_name(std::string &out, int col)
{
    // No letter stands for zero, hence the - 1: column 27 gives 27 / 26 - 1 = 0, "A", then 27 % 26
    // = 1, "B".
    if (col >= 26)
        append_col_name(out, col / 26 - 1);
    out += char('A' + col % 26);
}

const char *col_name(int col)
{
    static std::string name;
    name.clear();
    append_col_name(name, col);
    return name.c_str();
}

const char *cols_name(int start_col, int end_col)
{
    static std::string name;
    name.clear();
    append_col_name(name, start_col);
    if (start_col != end_col) {
        name += ':';
        append_col_name(name, end_col);
    }
    return name.c_str();
}

const char *row_name(int row)
{
    static std::string name;
    name = std::to_string(row + 1);
    return name.c_str();
}

const char *rows_name(int start_row, int end_row)
{
    static std::string name;
    name = std::to_string(start_row + 1);
    if (start_row != end_row)
        name += ":" + std::to_string(end_row + 1);
    return name.c_str();
}

const char *cell_coord_name(int col, int row)
{
    static std::string name;
    name.clear();
    append_col_name(name, col);
    name += std::to_string(row + 1);
    return name.c_str();
}

// Returns the text of cell_coord_name, so a call of either overwrites the other's result.
const char *cellpos_as_string(const CellPos *pos)
{
    g_return_val_if_fail(pos != nullptr, "ERROR");
    return cell_coord_name(pos->col, pos->row);
}

// ---- Reading

const char *col_parse(const char *text, int *col, bool *relative)
{
    *relative = *text != '$';
    const char *p = text + !*relative;
    int result = -1;
    for (; g_ascii_isalpha(*p); ++p) {
        result = (result + 1) * 26 + (g_ascii_toupper(*p) - 'A');
        // Checked at each letter, so that a long word can't overflow. "AB" gives 0, then (0 + 1) *
        // 26 + 1 = 27.
        if (result >= SHEET_MAX_COLS)
            return nullptr;
    }
    if (result < 0)
        return nullptr;
    *col = result;
    return p;
}

const char *row_parse(const char *text, int *row, bool *relative)
{
    *relative = *text != '$';
    const char *p = text + !*relative;
    // Refuses "0" and "01" alike; a zero after the loop then means that there was no digit.
    if (*p == '0')
        return nullptr;
    int number = 0;
    for (; g_ascii_isdigit(*p); ++p) {
        number = number * 10 + (*p - '0');
        if (number > SHEET_MAX_ROWS)
            return nullptr;
    }
    if (number == 0)
        return nullptr;
    *row = number - 1;
    return p;
}

const char *cellpos_parse(const char *text, CellPos *pos, bool strict)
{
    // Read into a local, so that `pos` keeps its value when the row fails.
    bool ignored;
    CellPos read;
    const char *p = col_parse(text, &read.col, &ignored);
    p = p ? row_parse(p, &read.row, &ignored) : nullptr;
    if (!p || (strict && *p))
        return nullptr;
    *pos = read;
    return p;
}
