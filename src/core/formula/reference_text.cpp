#include "core/formula/reference_text.h"

#include "base/text.h"
#include "core/sheet/sheet.h"
#include "core/workbook/absent_sheet.h"
#include "core/workbook/sheet_list.h"
#include "core/workbook/workbook.h"

#include <charconv>
#include <cstring>
#include <optional>

// ---- Reading

// A cell in A1 form, without a sheet.
static const char *cell_parse(CellRef *ref, const char *text, const CellPos *pos)
{
    CellRef read = {};
    const char *p = col_parse(text, &read.col, &read.col_relative);
    p = p ? row_parse(p, &read.row, &read.row_relative) : nullptr;
    if (!p)
        return nullptr;
    read.col -= read.col_relative ? pos->col : 0;
    read.row -= read.row_relative ? pos->row : 0;
    *ref = read;
    return p;
}

// What follows "R" or "C": a number from 1, or an offset in brackets, of which the last may be missing at the end.
static const char *r1c1_part_parse(const char *p, int *index, bool *relative, int count)
{
    *relative = *p == '[';
    const bool negative = *relative && p[1] == '-';
    if (*relative)
        p += p[1] == '-' || p[1] == '+' ? 2 : 1;
    int number;
    const auto [end, error] = std::from_chars(p, p + strspn(p, "0123456789"), number);
    if (error != std::errc() || (*relative ? number >= count : number < 1 || number > count))
        return nullptr;
    *index = !*relative ? number - 1 : negative ? -number : number;
    if (*relative && *end)
        return *end == ']' ? end + 1 : nullptr;
    return end;
}

const char *cellref_parse(CellRef *ref, const char *text, const CellPos *pos)
{
    g_return_val_if_fail(ref != nullptr, nullptr);
    g_return_val_if_fail(text != nullptr, nullptr);
    g_return_val_if_fail(pos != nullptr, nullptr);
    if (const char *end = cell_parse(ref, text, pos))
        return end;
    if (*text != 'R')
        return nullptr;
    CellRef read = {};
    const char *p = r1c1_part_parse(text + 1, &read.row, &read.row_relative, SHEET_MAX_ROWS);
    if (!p || *p != 'C')
        return nullptr;
    p = r1c1_part_parse(p + 1, &read.col, &read.col_relative, SHEET_MAX_COLS);
    if (p)
        *ref = read;
    return p;
}

// ---- Reading sheets and ranges

// The end of what can be the name of a sheet, quoted or not; `text` when there is none. `quoted` receives the name when
// it must be read differently from how it stands there.
static const char *sheet_name_end(const char *text, std::string *quoted)
{
    if (*text == '"' || *text == '\'') {
        const char *end = qdl_strunescape(*quoted, text);
        return end ? end : text;
    }
    const char *p = text;
    while (g_ascii_isalnum(*p) || *p == '_' || *p == '.' || (*p & 0x80 && g_unichar_isalnum(g_utf8_get_char(p))))
        p = g_utf8_next_char(p);
    return p;
}

namespace
{
// Where the sheets of a reference are looked up.
struct Book {
    const Workbook *wb = nullptr;     // that of the formula; or null
    std::optional<std::string> uri{}; // of another workbook, as it stands in front of them; it needn't be open

    Sheet *find(const char *name) const
    {
        if (uri)
            return linked_sheet_fetch(uri->c_str(), name, wb);
        return wb ? workbook_sheet_by_name(wb, name) : nullptr;
    }
};
} // namespace

static const char *sheet_parse(const char *text, Sheet **sheet, const Book &book, bool allow_3d)
{
    std::string name;
    const char *end = sheet_name_end(text, &name);
    if (end == text)
        return text;
    if (*text != '"' && *text != '\'') {
        if (*end != '!' && !(allow_3d && *end == ':'))
            return text;
        name.assign(text, end);
    }
    Sheet *found = name.empty() ? nullptr : book.find(name.c_str());
    if (!found)
        return text;
    *sheet = found;
    return end;
}

const char *sheetref_parse(const char *text, Sheet **sheet, const Workbook *wb, bool allow_3d)
{
    return sheet_parse(text, sheet, {wb}, allow_3d);
}

const char *workbookref_parse(const char *text, std::string *name)
{
    if (*text != '[')
        return nullptr;
    name->clear();
    const char *p = text + 1;
    if (*p == '"' || *p == '\'') {
        p = qdl_strunescape(*name, p);
        return p && *p == ']' ? p + 1 : nullptr;
    }
    const char *end = strchr(p, ']');
    if (!end)
        return nullptr;
    name->assign(p, end);
    return end + 1;
}

// The workbook in whose sheets the reference looks, and the place behind its name; null when it has no end.
static const char *workbook_prefix_parse(const char *start, const ParsePos *pp, Book *book)
{
    *book = {pp->wb};
    if (*start != '[')
        return start;
    std::string name;
    const char *end = workbookref_parse(start, &name);
    if (end)
        book->uri = linked_workbook_uri(name, pp->wb);
    return end;
}

// "Sheet1!" or "Sheet1:Sheet3!", with the place behind it; `text` without a prefix, null when there is no such sheet.
// A name before a ":" alone is no prefix: Q1:Q4 are cells also where a sheet is called Q1.
static const char *sheet_prefix_parse(const char *text, const Book &book, Sheet **first, Sheet **last)
{
    *first = *last = nullptr;
    std::string ignored;
    const char *end = sheet_name_end(text, &ignored);
    if (end == text)
        return text;
    if (*end == ':') {
        const char *second = end + 1;
        end = sheet_name_end(second, &ignored);
        if (end == second || *end != '!')
            return text;
        if (sheet_parse(text, first, book, true) == text || sheet_parse(second, last, book, false) == second)
            return nullptr;
        return end + 1;
    }
    if (*end != '!')
        return text;
    return sheet_parse(text, first, book, true) == text ? nullptr : end + 1;
}

// Whole columns (A:C) and whole rows (3:5).
static const char *band_parse(RangeRef *ref, const char *text, const CellPos *pos)
{
    RangeRef read = {};
    const char *p = col_parse(text, &read.a.col, &read.a.col_relative);
    const bool columns = p;
    if (!p) {
        read.a = {};
        p = row_parse(text, &read.a.row, &read.a.row_relative);
    }
    if (!p || *p != ':')
        return nullptr;
    p = columns ? col_parse(p + 1, &read.b.col, &read.b.col_relative)
                : row_parse(p + 1, &read.b.row, &read.b.row_relative);
    if (!p)
        return nullptr;
    (columns ? read.b.row : read.b.col) = (columns ? SHEET_MAX_ROWS : SHEET_MAX_COLS) - 1;
    for (CellRef *corner : {&read.a, &read.b}) {
        corner->col -= corner->col_relative ? pos->col : 0;
        corner->row -= corner->row_relative ? pos->row : 0;
    }
    *ref = read;
    return p;
}

// People write blanks around it: "A1 : A9". Null where there is none.
static const char *behind_colon(const char *text)
{
    const auto skip_blanks = [](const char *p) { return p + strspn(p, " "); };
    const char *colon = skip_blanks(text);
    return *colon == ':' ? skip_blanks(colon + 1) : nullptr;
}

const char *rangeref_parse(RangeRef *ref, const char *start, const ParsePos *pp)
{
    g_return_val_if_fail(start != nullptr, start);
    g_return_val_if_fail(pp != nullptr, start);
    Book book;
    Sheet *first, *last;
    const char *after_book = workbook_prefix_parse(start, pp, &book);
    const char *p = after_book ? sheet_prefix_parse(after_book, book, &first, &last) : nullptr;
    if (!p || (after_book != start && !first)) // another workbook's cells stand on a sheet of it
        return start;

    RangeRef read;
    const char *end = cell_parse(&read.a, p, &pp->eval);
    if (end) {
        read.b = read.a;
        if (const char *corner = behind_colon(end))
            if (const char *second = cell_parse(&read.b, corner, &pp->eval))
                end = second;
    } else {
        end = band_parse(&read, p, &pp->eval);
    }
    if (!end)
        return start;
    read.a.sheet = first;
    read.b.sheet = last;
    *ref = read;
    return end;
}

// A corner with a sheet name of its own, behind which the "!" may be missing when it is quoted.
static const char *corner_parse(CellRef *ref, const char *text, const Book &book, const CellPos *pos)
{
    Sheet *sheet = nullptr;
    const char *p = sheet_parse(text, &sheet, book, false);
    if (sheet && *p == '!')
        ++p;
    p = cell_parse(ref, p, pos);
    ref->sheet = sheet;
    return p;
}

const char *qdl_1_0_rangeref_parse(RangeRef *ref, const char *start, const ParsePos *pp)
{
    g_return_val_if_fail(start != nullptr, start);
    g_return_val_if_fail(pp != nullptr, start);
    Book book;
    const char *after_book = workbook_prefix_parse(start, pp, &book);
    RangeRef read;
    const char *end = after_book ? corner_parse(&read.a, after_book, book, &pp->eval) : nullptr;
    // What this syntax doesn't have (whole columns, ranges over several sheets) is written in the present one.
    if (!end || (after_book != start && !read.a.sheet))
        return rangeref_parse(ref, start, pp);
    read.b = read.a;
    read.b.sheet = nullptr;
    if (*end == ':')
        if (CellRef second; const char *p = corner_parse(&second, end + 1, book, &pp->eval)) {
            if (second.sheet && !read.a.sheet)
                return rangeref_parse(ref, start, pp);
            read.b = second;
            end = p;
        }
    *ref = read;
    return end;
}

// ---- Writing

// Null when the sheet was deleted.
static const char *workbook_uri_of(const Sheet *sheet, const ParsePos *pp, const QdlExprConventions *convs)
{
    return IS_SHEET(sheet) ? place_to_write(sheet->workbook, pp, convs) : absent_sheet_uri(sheet);
}

// The prefix that names the sheets of a reference, as it is needed at a position. False when a sheet is gone, and with
// it what the reference meant.
static bool append_sheets(std::string &out, const QdlExprConventions *convs, const Sheet *first, const Sheet *last,
                          const ParsePos *pp)
{
    if (!first)
        return true;
    const char *uri = workbook_uri_of(first, pp, convs);
    if (!uri || (last && !workbook_uri_of(last, pp, convs))) {
        out += value_error_name(ERROR_REF, convs->output_translated);
        return false;
    }
    if (pp->wb && (first->workbook != pp->wb || (last && last->workbook != pp->wb))) // also where it lacks one of them
        append_workbook(out, uri);
    if (pp->wb || pp->sheet) {
        out += first->name_quoted;
        if (last && last != first)
            out += ":" + last->name_quoted;
    } else {
        out += "'?'";
    }
    out += convs->output_sheet_sep;
    return true;
}

static void append_number(std::string &out, int number)
{
    char digits[16];
    out.append(digits, std::to_chars(digits, digits + sizeof digits, number).ptr);
}

static void append_col(std::string &out, int col, bool relative)
{
    if (!relative)
        out += '$';
    out += col_name(col);
}

static void append_row(std::string &out, int row, bool relative)
{
    if (!relative)
        out += '$';
    append_number(out, row + 1);
}

void cellref_as_string(std::string &out, const QdlExprConventions *convs, const CellRef *ref, const ParsePos *pp,
                       bool no_sheetname)
{
    if (!no_sheetname && !append_sheets(out, convs, ref->sheet, nullptr, pp))
        return;
    CellPos pos;
    cellref_get_abs_pos(ref, &pp->eval, &pos);
    append_col(out, pos.col, ref->col_relative);
    append_row(out, pos.row, ref->row_relative);
}

void rangeref_as_string(std::string &out, const QdlExprConventions *convs, const RangeRef *ref, const ParsePos *pp)
{
    const CellRef &a = ref->a, &b = ref->b;
    if (!append_sheets(out, convs, a.sheet, b.sheet, pp))
        return;
    CellPos start, end;
    cellref_get_abs_pos(&a, &pp->eval, &start);
    cellref_get_abs_pos(&b, &pp->eval, &end);
    if (start.col == 0 && end.col == SHEET_MAX_COLS - 1) {
        append_row(out, start.row, a.row_relative);
        out += ':';
        append_row(out, end.row, b.row_relative);
        return;
    }
    if (start.row == 0 && end.row == SHEET_MAX_ROWS - 1) {
        append_col(out, start.col, a.col_relative);
        out += ':';
        append_col(out, end.col, b.col_relative);
        return;
    }
    append_col(out, start.col, a.col_relative);
    append_row(out, start.row, a.row_relative);
    if (start == end && a.col_relative == b.col_relative && a.row_relative == b.row_relative)
        return;
    out += ':';
    append_col(out, end.col, b.col_relative);
    append_row(out, end.row, b.row_relative);
}
