#include "core/formula/reference_text.h"

#include "core/formula/parser.h"
#include "core/sheet/cell.h"
#include "core/sheet/sheet.h"
#include "core/style/recognise.h"

#include <charconv>
#include <cstring>

// ---- Names

static void append_col_name(std::string &out, int col)
{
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

const char *cellpos_as_string(const CellPos *pos)
{
    g_return_val_if_fail(pos != nullptr, "ERROR");
    return cell_coord_name(pos->col, pos->row);
}

const char *cell_name(const Cell *cell)
{
    g_return_val_if_fail(cell != nullptr, "ERROR");
    return cell_coord_name(cell->pos.col, cell->pos.row);
}

// ---- Reading

const char *col_parse(const char *text, int *col, bool *relative)
{
    *relative = *text != '$';
    const char *p = text + !*relative;
    int result = -1;
    for (; g_ascii_isalpha(*p); ++p) {
        result = (result + 1) * 26 + (g_ascii_toupper(*p) - 'A');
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
    if (*p < '1' || *p > '9')
        return nullptr;
    int number;
    const auto [end, error] = std::from_chars(p, p + strlen(p), number);
    if (error != std::errc() || number > SHEET_MAX_ROWS)
        return nullptr;
    *row = number - 1;
    return end;
}

const char *cellpos_parse(const char *text, CellPos *pos, bool strict)
{
    bool ignored;
    CellPos read;
    const char *p = col_parse(text, &read.col, &ignored);
    p = p ? row_parse(p, &read.row, &ignored) : nullptr;
    if (!p || (strict && *p))
        return nullptr;
    *pos = read;
    return p;
}

static const char *cell_parse(CellRef *ref, const char *text, const CellPos *pos)
{
    const char *p = col_parse(text, &ref->col, &ref->col_relative);
    p = p ? row_parse(p, &ref->row, &ref->row_relative) : nullptr;
    if (!p)
        return nullptr;
    ref->sheet = nullptr;
    if (ref->col_relative)
        ref->col -= pos->col;
    if (ref->row_relative)
        ref->row -= pos->row;
    return p;
}

const char *rangeref_parse(RangeRef *ref, const char *start, const ParsePos *pp)
{
    const char *p = cell_parse(&ref->a, start, &pp->eval);
    if (!p)
        return start;
    ref->b = ref->a;
    if (*p == ':')
        if (CellRef second; const char *end = cell_parse(&second, p + 1, &pp->eval)) {
            ref->b = second;
            return end;
        }
    return p;
}

// ---- Writing

static void append_ref(std::string &out, const CellRef *ref, const ParsePos *pp)
{
    CellPos pos;
    cellref_get_abs_pos(ref, &pp->eval, &pos);
    if (!ref->col_relative)
        out += '$';
    append_col_name(out, pos.col);
    if (!ref->row_relative)
        out += '$';
    out += std::to_string(pos.row + 1);
}

void cellref_as_string(std::string &out, const QdlExprConventions *convs, const CellRef *ref, const ParsePos *pp,
                       bool no_sheetname)
{
    if (ref->sheet && !no_sheetname)
        out += ref->sheet->name_quoted + convs->output_sheet_sep;
    append_ref(out, ref, pp);
}

void rangeref_as_string(std::string &out, const QdlExprConventions *convs, const RangeRef *ref, const ParsePos *pp)
{
    cellref_as_string(out, convs, &ref->a, pp, false);
    if (!cellref_equal(&ref->a, &ref->b)) {
        out += ':';
        append_ref(out, &ref->b, pp);
    }
}

// ---- Typed text

const char *qdl_expr_char_start_p(const char *text)
{
    if (*text == '=' || *text == '@')
        return text + 1;
    if (*text != '+' && *text != '-')
        return nullptr;
    if (text[1] == text[0])
        return nullptr;
    char *end;
    strtod(text, &end);
    if (end != text && !*end)
        return nullptr;
    return *text == '+' ? text + 1 : text;
}

TypedInput parse_text_value_or_expr(const ParsePos *pos, const char *text, StyleFormat *current_format,
                                    const QdlDateConventions *date_conv)
{
    if (Value *value = format_match(text, current_format, date_conv))
        return {value, nullptr};
    const char *start = qdl_expr_char_start_p(text);
    if (start && *start)
        if (QdlExpr *expr = qdl_expr_parse_str_simple(start, pos))
            return {nullptr, expr};
    return {value_new_string(text), nullptr};
}
