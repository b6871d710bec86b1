// Autoformat templates: how to make a table look good, whatever its size.
//
// A template is a list of members, each a style for a part of a table that is placed from its edges and may be repeated,
// such as every second row. Later members are applied over earlier ones. Their files
// are read by file/autoformat_file.h.

#pragma once

#include "core/sheet/colrow.h"
#include "core/style/style.h"

#include <string>
#include <unordered_map>
#include <vector>

struct QdlCmdContext;

// The rows, or the columns, that a member takes.
struct FormatColRowInfo {
    int offset = 0;         // from the edge
    int offset_gravity = 1; // above 0: from the first row of the table, otherwise from the last
    int size = 1;           // 0 or less: up to so many rows before the opposite edge
};

enum FreqDirection { FREQ_DIRECTION_NONE, FREQ_DIRECTION_HORIZONTAL, FREQ_DIRECTION_VERTICAL };

struct TemplateMember {
    FormatColRowInfo row, col;
    FreqDirection direction = FREQ_DIRECTION_NONE;
    int repeat = 0; // times that it is placed; -1: as often as it fits
    int skip = 0;   // rows or columns between two of them
    int edge = 0;   // rows or columns at the end of the table that stay free of them
    StyleRef mstyle;
};

struct FormatTemplateCategory {
    std::string directory;
    bool is_writable; // by the user
    std::string name, description;
};

struct FormatTemplate {
    const FormatTemplateCategory *category = nullptr; // in the group it was read from; not owned
    std::vector<TemplateMember> members;
    std::string filename, author, name, description;

    // What it applies: elements of styles, and the members that are a table's first or last row or column. Whoever
    // changes one of these, or `dimension`, sets `invalidate_hash`.
    bool number = true, border = true, font = true, patterns = true, alignment = true;
    bool edge_left = true, edge_right = true, edge_top = true, edge_bottom = true;

    Range dimension = {}; // of the table that format_template_get_style is asked about
    bool invalidate_hash = true;
    std::unordered_map<int, StyleRef> table; // its styles, by row * 256 + column
};

FormatTemplate *format_template_new();
FormatTemplate *format_template_clone(const FormatTemplate *ft);
void format_template_free(FormatTemplate *ft);
using OwnedTemplate = Owned<FormatTemplate, format_template_free>;

// The style of a cell of `dimension`, complete, or null where the template has none. Valid until the next change.
const QdlStyle *format_template_get_style(FormatTemplate *ft, int row, int col);

// Whether every region is large enough; says how large it must be.
bool format_template_check_valid(const FormatTemplate *ft, const std::vector<Range> &regions, QdlCmdContext *cc);
void format_template_apply_to_sheet_regions(const FormatTemplate *ft, Sheet *sheet, const std::vector<Range> &regions);
// To a table that has these rows alone.
void format_template_apply_to_rows(const FormatTemplate *ft, Sheet *sheet, int first_col, int last_col,
                                   const ColRowIndexList &rows);
