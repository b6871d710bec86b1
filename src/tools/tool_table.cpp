#include "tools/tool_table.h"

#include "core/base/text.h"
#include "core/formula/function.h"
#include "core/formula/parser.h"
#include "core/formula/reference_text.h"
#include "core/io/cmd_context.h"
#include "core/sheet/sheet.h"
#include "core/value/cell_name.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// ---- Input

std::vector<GlobalRange> tool_input(const std::vector<OwnedValue> &ranges, Sheet *sheet)
{
    std::vector<GlobalRange> input;
    for (const OwnedValue &value : ranges) {
        GlobalRange r;
        if (value->type != VALUE_CELLRANGE || !value_to_global_range(value.get(), &r))
            continue;
        const Sheet *last = value->v_range.b.sheet;
        if (!r.sheet)
            r.sheet = sheet;
        range_normalize(&r.range);
        if (!last || last == r.sheet)
            input.push_back(r);
    }
    return input;
}

std::vector<GlobalRange> tool_split_input(const std::vector<GlobalRange> &input, int group_by)
{
    if (group_by != GROUP_BY_ROW && group_by != GROUP_BY_COL)
        return input;
    std::vector<GlobalRange> variables;
    for (const GlobalRange &r : input) {
        const bool is_rows = group_by == GROUP_BY_ROW;
        const int first = is_rows ? r.range.start.row : r.range.start.col;
        const int last = is_rows ? r.range.end.row : r.range.end.col;
        for (int i = first; i <= last; ++i) {
            GlobalRange variable = r;
            (is_rows ? variable.range.start.row : variable.range.start.col) = i;
            (is_rows ? variable.range.end.row : variable.range.end.col) = i;
            variables.push_back(variable);
        }
    }
    return variables;
}

const char *tool_input_complaint(const AnalysisToolSpecs &specs)
{
    if (specs.input.empty())
        return _("The input range is invalid.");
    const bool by_row = specs.group_by == GROUP_BY_ROW;
    const auto has_values = [&](const GlobalRange &r) {
        return (by_row ? range_width(&r.range) : range_height(&r.range)) > 1;
    };
    return specs.labels && !std::ranges::all_of(specs.input, has_values) ? _("There are no values beside the labels.")
                                                                         : nullptr;
}

static int cell_count(const GlobalRange &r)
{
    return range_width(&r.range) * range_height(&r.range);
}

bool tool_ranges_equal_size(const std::vector<GlobalRange> &ranges)
{
    return std::ranges::all_of(ranges,
                               [&](const GlobalRange &r) { return cell_count(r) == cell_count(ranges.front()); });
}

std::string tool_size_complaint(int err)
{
    switch (err) {
    case 1:
        return _("The selected input rows must have equal size!");
    case 2:
        return _("The selected input columns must have equal size!");
    case 3:
        return _("The selected input areas must have equal size!");
    default:
        return text_printf(_("An unexpected error has occurred: %d."), err);
    }
}

GlobalRange tool_skip_label(const GlobalRange &r, const AnalysisToolSpecs &specs)
{
    GlobalRange rest = r;
    if (specs.labels)
        ++(specs.group_by == GROUP_BY_ROW ? rest.range.start.col : rest.range.start.row);
    return rest;
}

// ---- Formulas

Outcome tool_adjust(AnalysisOutput *dao, int cols, int rows, const std::vector<GlobalRange> &input)
{
    dao_adjust(dao, cols, rows);
    const Range area = {{dao->start_col, dao->start_row},
                        {dao->start_col + dao->cols - 1, dao->start_row + dao->rows - 1}};
    const bool covers = dao->kind == DAO_RANGE && std::ranges::any_of(input, [&](const GlobalRange &r) {
                            return r.sheet == dao->sheet && range_overlap(&r.range, &area);
                        });
    if (covers)
        qdl_cmd_context_error_calc(
            QDL_CMD_CONTEXT(dao->wbc),
            _("The results would cover the cells that they are computed from. Choose another place for them."));
    return done_if(!covers);
}

static QdlExprConventions *formula_conventions()
{
    QdlExprConventions *convs = qdl_expr_conventions_new();
    convs->range_sep_colon = true;
    convs->sheet_sep_exclamation = true;
    convs->dots_in_names = true;
    convs->decimal_sep_dot = true;
    convs->argument_sep_semicolon = true;
    convs->ref_parser = rangeref_parse;
    convs->unknown_function = qdl_func_placeholder_factory;
    return convs;
}

std::string tool_reference(const GlobalRange &r)
{
    const auto corner = [](const CellPos &pos) { return text_printf("$%s$%d", col_name(pos.col), pos.row + 1); };
    const std::string first = sheet_quoted_name(r.sheet) + std::string("!") + corner(r.range.start);
    return range_is_singleton(&r.range) ? first : first + ":" + corner(r.range.end);
}

std::string tool_number(double v)
{
    char text[G_ASCII_DTOSTR_BUF_SIZE];
    return g_ascii_dtostr(text, sizeof text, v);
}

std::string tool_formula(std::string_view pattern, const std::unordered_map<std::string, std::string> &texts)
{
    std::string formula;
    for (size_t at = 0; at < pattern.size();) {
        const size_t open = std::min(pattern.find('{', at), pattern.size());
        const size_t close = pattern.find('}', open);
        formula += pattern.substr(at, open - at);
        if (close == std::string_view::npos)
            break;
        formula += texts.at(std::string(pattern.substr(open + 1, close - open - 1)));
        at = close + 1;
    }
    return formula;
}

std::string tool_cell(const AnalysisOutput *dao, int col, int row)
{
    return cell_coord_name(dao->start_col + dao->offset_col + col, dao->start_row + dao->offset_row + row);
}

void dao_set_formula(AnalysisOutput *dao, int col, int row, const std::string &formula)
{
    if (!dao_cell_is_visible(dao, col, row))
        return;
    const CellPos pos = {dao->start_col + dao->offset_col + col, dao->start_row + dao->offset_row + row};
    const ParsePos pp = {pos, dao->sheet, dao->sheet->workbook};
    QdlExprConventions *convs = formula_conventions();
    QdlExpr *expr = qdl_expr_parse_str(formula.c_str(), &pp, QDL_EXPR_PARSE_DEFAULT, convs, nullptr);
    qdl_expr_conventions_free(convs);
    g_return_if_fail(expr != nullptr);
    dao_set_cell_expr(dao, col, row, expr);
}

// ---- Texts

static void write_texts(AnalysisOutput *dao, int col, int row, const char *texts, bool down)
{
    if (!*texts)
        return;
    const Owned<char *, g_strfreev> pieces(g_strsplit(texts + 1, std::string(texts, 1).c_str(), -1));
    for (int i = 0; pieces.get()[i]; ++i)
        dao_set_cell(dao, down ? col : col + i, down ? row + i : row, pieces.get()[i]);
}

void tool_write_column_text(AnalysisOutput *dao, int col, int row, const char *texts)
{
    write_texts(dao, col, row, texts, true);
}

void tool_write_row_text(AnalysisOutput *dao, int col, int row, const char *texts)
{
    write_texts(dao, col, row, texts, false);
}

std::string tool_variable_name(int group_by, int index)
{
    const char *format = group_by == GROUP_BY_ROW   ? _("Row %i")
                         : group_by == GROUP_BY_COL ? _("Column %i")
                         : group_by == GROUP_BY_BIN ? _("Bin %i")
                                                    : _("Area %i");
    return text_printf(format, index);
}

void tool_write_label(AnalysisOutput *dao, int col, int row, const GlobalRange &r, const AnalysisToolSpecs &specs,
                      int index)
{
    if (specs.labels)
        dao_set_formula(dao, col, row, tool_reference({r.sheet, {r.range.start, r.range.start}}));
    else
        dao_set_cell(dao, col, row, tool_variable_name(specs.group_by, index).c_str());
}
