/*
 * Prepares the ranges that analysis engines read, and writes names and formulas where their
 * results go. Typed values become plain ranges in tool_input; tool_split_input cuts these to their
 * filled part and into variables, of which tool_take_variables keeps those with numbers.
 * tool_adjust_formulas then settles the results' place and how far the references reach.
 * dao_set_formula writes a result from a pattern whose names in braces stand for ranges or for
 * further patterns. Filtered rows matter throughout: a lasting reference can't leave them out, so
 * they turn formulas into values.
 */
#include "tools/tool_table.h"

#include "base/text.h"
#include "core/format/quantity.h"
#include "core/formula/format_suggest.h"
#include "core/formula/function.h"
#include "core/formula/parser.h"
#include "core/formula/range_text.h"
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/rows_seen.h"
#include "core/style/sheet_style.h"
#include "core/value/cell_name.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <numeric>

// ---- Input

std::vector<GlobalRange> tool_input(const std::vector<OwnedValue> &ranges, Sheet *sheet)
{
    // Values that are no ranges, and ranges that span sheets, are dropped without a word. If
    // nothing is left, tool_input_complaint calls the input invalid.
    std::vector<GlobalRange> input;
    for (const OwnedValue &value : ranges) {
        GlobalRange r;
        if (value->type != VALUE_CELLRANGE || !value_to_global_range(value.get(), &r))
            continue;
        // Null when the end of the range names no sheet of its own; then it lies on the sheet of
        // the start.
        const Sheet *last = value->v_range.b.sheet;
        if (!r.sheet)
            r.sheet = sheet;
        // Puts the upper left corner first, so B5:A1 becomes A1:B5. The loops and cuts below count
        // from start to end.
        range_normalize(&r.range);
        if (!last || last == r.sheet)
            input.push_back(r);
    }
    return input;
}

static bool has_number(const GlobalRange &variable)
{
    // Rows that a filter hides don't count. The walk itself isn't stopped at the first number;
    // `found` only makes the rest of it cheap.
    bool found = false;
    sheet_look_at_cells(variable.sheet, variable.range, [&](Cell *cell) {
        if (found || sheet_row_is_filtered(variable.sheet, cell->pos.row))
            return;
        // A formula's value may be out of date, and with it the answer whether it is a number.
        cell_bring_up_to_date(cell);
        found = cell_is_number(cell);
    });
    return found;
}

// Where a table in whole columns begins whose first filled row is `first`: its title may stand alone in the first column, above
// the headings.
static int row_below_title(const std::vector<GlobalRange> &columns, int first)
{
    constexpr int MOST = 20; // rows that a title takes
    Sheet *sheet = columns.front().sheet;
    const auto first_col = [](const GlobalRange &r) { return r.range.start.col; };
    const int title_col = first_col(std::ranges::min(columns, {}, first_col));
    // Looks for the first filled row beside the title's column. With columns A to C, a title in A1
    // and headings in row 3, `first` is 0 and `heading` falls from 20 to 2. Each column found
    // shortens the search in the next.
    int heading = first + MOST;
    std::vector<Range> tables;
    for (const GlobalRange &r : columns) {
        if (r.sheet != sheet)
            return first;
        // Leaves out the title's column. For column A alone the start becomes 1 and the end 0, and
        // there is nothing to look at.
        const Range beside = {{std::max(r.range.start.col, title_col + 1), first}, {r.range.end.col, heading}};
        if (beside.start.col <= beside.end.col)
            sheet_look_at_cells(r.sheet, beside, [&](const Cell *cell) {
                if (!cell_is_empty(cell))
                    heading = std::min(heading, cell->pos.row);
            });
        tables.push_back(r.range);
    }
    // The first filled row stays the beginning when something stands beside it already, when
    // nothing turned up within the rows searched, or when a number stands above the supposed
    // headings, since that is data and no title.
    if (heading == first || heading == first + MOST ||
        has_number({sheet, {{title_col, first}, {title_col, heading - 1}}}))
        return first;
    // The check for heading lines has to see the tables as they would be without the title.
    for (Range &table : tables)
        table.start.row = heading;
    return ranges_heading_lines(sheet, tables, true, true) ? heading : first;
}

std::vector<GlobalRange> tool_filled_part(std::vector<GlobalRange> ranges)
{
    enum { LAST_COL = SHEET_MAX_COLS - 1, LAST_ROW = SHEET_MAX_ROWS - 1 };
    // Inside out at first, so the union with the first filled cell gives just that cell. If
    // nothing is filled it stays this way, which `cut` allows for.
    Range filled = {{LAST_COL, LAST_ROW}, {0, 0}};
    // Has to be asked before the cutting below, which moves the ends away from the last row.
    const bool are_columns = !ranges.empty() && std::ranges::all_of(ranges, [](const GlobalRange &r) {
        return r.range.end.row == LAST_ROW;
    });
    // A bounded range counts whole, blank cells included; of one that runs to the edge of the
    // sheet only the filled cells count. The extent is shared, so that variables stay equally
    // long: with A:A filled down to row 10 and B:B down to row 12, both end at row 12.
    for (const auto &[sheet, r] : ranges)
        if (r.end.col < LAST_COL && r.end.row < LAST_ROW)
            range_union(&filled, &filled, &r);
        else
            sheet_look_at_cells(sheet, r, [&](const Cell *cell) {
                if (const Range place = {cell->pos, cell->pos}; !cell_is_empty(cell))
                    range_union(&filled, &filled, &place);
            });
    // The start never moves back, and the end never falls before the start. With nothing filled, a
    // whole column gets min(last row, 0) = 0 for both and shrinks to its first row instead of
    // turning inside out.
    const auto cut = [](int &first, int &last, int first_filled, int last_filled) {
        first = std::max(first, std::min(first_filled, last_filled));
        last = std::max(first, last_filled);
    };
    for (auto &[sheet, r] : ranges) {
        if (r.end.col == LAST_COL)
            cut(r.start.col, r.end.col, filled.start.col, filled.end.col);
        if (r.end.row == LAST_ROW)
            cut(r.start.row, r.end.row, filled.start.row, filled.end.row);
    }
    // A range that begins below the title keeps its own start.
    if (are_columns && filled.start.row < filled.end.row)
        for (const int first = row_below_title(ranges, filled.start.row); auto &[sheet, r] : ranges)
            r.start.row = std::max(r.start.row, first);
    return ranges;
}

// Makes one range for each variable: A1:C10 gives A1:A10, B1:B10 and C1:C10 by column, and ten
// ranges from A to C by row. With another grouping each range is a variable as it stands.
std::vector<GlobalRange> tool_split_input(const std::vector<GlobalRange> &input, int group_by)
{
    const std::vector<GlobalRange> ranges = tool_filled_part(input);
    if (group_by != GROUP_BY_ROW && group_by != GROUP_BY_COL)
        return ranges;
    std::vector<GlobalRange> variables;
    for (const GlobalRange &r : ranges) {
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

bool tool_has_filtered_rows(const GlobalRange &r)
{
    // Compares the rows that are seen with the height: if a filter hides 3 rows of A1:A10, 7 is
    // less than 10.
    return rows_count(sheet_rows_seen(r.sheet, r.range.start.row, r.range.end.row)) < range_height(&r.range);
}

// Needs the input, the grouping and the labels in `specs`, and replaces the variables and numbers
// there.
void tool_take_variables(AnalysisToolSpecs &specs)
{
    const std::vector<GlobalRange> all = tool_split_input(specs.input, specs.group_by);
    specs.variables.clear();
    specs.numbers.clear();
    // Leaves out variables without a number behind their label. The numbers keep the place in the
    // whole input, from 1: if B of A to C holds only texts, A and C stay as 1 and 3, and C is
    // still called "Column 3".
    for (size_t i = 0; i < all.size(); ++i)
        if (has_number(tool_skip_label(all[i], specs))) {
            specs.variables.push_back(all[i]);
            specs.numbers.push_back(int(i) + 1);
        }
    if (!specs.variables.empty())
        return;
    // Without a single number all variables stay, so that an input which isn't empty doesn't end
    // up with none.
    specs.variables = all;
    specs.numbers.resize(all.size());
    std::iota(specs.numbers.begin(), specs.numbers.end(), 1);
}

Outcome tool_adjust_formulas(AnalysisOutput *dao, int cols, int rows, std::vector<GlobalRange> &variables,
                             const std::vector<GlobalRange> &input)
{
    // Formulas would count the hidden rows, so the results become values and the ranges stay as
    // they were cut.
    if (std::ranges::any_of(variables, tool_has_filtered_rows)) {
        dao->put_formulas = false;
        return tool_adjust(dao, cols, rows, variables);
    }
    const auto reaches = [&](int CellPos::*way, int last) {
        return std::ranges::all_of(input, [&](const GlobalRange &r) { return r.range.end.*way == last; });
    };
    const bool to_last_row = reaches(&CellPos::row, SHEET_MAX_ROWS - 1),
               to_last_col = reaches(&CellPos::col, SHEET_MAX_COLS - 1);
    std::vector<GlobalRange> whole = variables;
    // Stretches the cut ranges back to the edge that the input reached, so that the formulas take
    // in what is entered there later. If the input reaches both edges, a variable of more than one
    // row goes down and one of a single row goes right.
    for (GlobalRange &r : whole)
        if (to_last_row && (!to_last_col || range_height(&r.range) > 1))
            r.range.end.row = SHEET_MAX_ROWS - 1;
        else if (to_last_col)
            r.range.end.col = SHEET_MAX_COLS - 1;
    // Stretched ranges can be refused for a place that suits the cut ones, so these get a second
    // try. `variables` changes only when the stretched ones were accepted.
    if (refused(tool_adjust(dao, cols, rows, whole)))
        return tool_adjust(dao, cols, rows, variables);
    variables = std::move(whole);
    return Outcome::DONE;
}

const char *tool_input_complaint(const AnalysisToolSpecs &specs)
{
    if (specs.input.empty())
        return _("The input range is invalid.");
    const bool by_row = specs.group_by == GROUP_BY_ROW;
    const auto has_values = [&](const GlobalRange &r) {
        // A label takes one cell of each variable, across by row and downwards otherwise. So A1:C1
        // with labels has no values by column, but two by row.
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
    // Compares the number of cells and not the shape: A1:A6 equals A1:B3. An empty list gives true
    // without front() being reached.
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
    // Moves the start alone: A1:A10 becomes A2:A10 by column, and A1:J1 becomes B1:J1 by row.
    if (specs.labels)
        ++(specs.group_by == GROUP_BY_ROW ? rest.range.start.col : rest.range.start.row);
    return rest;
}

// ---- Formulas

static QdlExprConventions *formula_conventions()
{
    // Patterns have one fixed syntax whatever the locale: a point in numbers and semicolons
    // between arguments. Each parse gets a set of its own, because expand puts the functions of
    // that one formula into it.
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

// The values that are seen, for formulas which go before the filter does.
static Value *seen_values(const GlobalRange &r)
{
    const ColRowIndexList rows = sheet_rows_seen(r.sheet, r.range.start.row, r.range.end.row);
    if (rows.empty())
        return value_new_empty();
    // The array is only as high as the rows seen, without gaps. If rows 3 to 5 of 0 to 9 are
    // hidden, the runs are 0 to 2 and 6 to 9; `before` is 3 at the second, and row 6 goes to 3 + 6
    // - 6 = 3.
    Value *values = value_new_array_empty(range_width(&r.range), rows_count(rows));
    int before = 0;
    for (const auto &[first, last] : rows) {
        const Range part = {{r.range.start.col, first}, {r.range.end.col, last}};
        sheet_look_at_cells(r.sheet, part, [&](Cell *cell) {
            cell_bring_up_to_date(cell);
            if (cell->value)
                value_array_set(values, cell->pos.col - part.start.col, before + cell->pos.row - first,
                                value_dup(cell->value));
        });
        before += last - first + 1;
    }
    return values;
}

static QdlExpr *reference(const GlobalRange &r, bool is_lasting)
{
    // A formula that stays keeps its reference whatever is hidden. One that is only worked out
    // gets the visible values themselves.
    if (!is_lasting && tool_has_filtered_rows(r))
        return qdl_expr_new_constant(seen_values(r));
    if (!range_is_singleton(&r.range))
        return qdl_expr_new_constant(value_new_cellrange_r(r.sheet, &r.range));
    CellRef cell;
    cellref_init(&cell, r.sheet, r.range.start.col, r.range.start.row, false);
    return qdl_expr_new_cellref(&cell);
}

// The pattern with what its names stand for. A text can't say in which workbook cells are, so they become the call of a function
// that these conventions replace by the reference.
static std::string expand(std::string_view pattern, const ToolNames &names, bool is_lasting, QdlExprConventions *convs)
{
    // Copies the pattern and replaces each name in braces. With x a range and n the text
    // "COUNT({x})", "SUM({x})/{n}" becomes "SUM(_0())/COUNT(_1())" if `convs` had no functions
    // before. Each name has to be in `names`, and texts must not lead back to themselves, since
    // they are expanded in turn.
    std::string formula;
    for (size_t at = 0; at < pattern.size();) {
        const size_t open = std::min(pattern.find('{', at), pattern.size());
        const size_t close = pattern.find('}', open);
        formula += pattern.substr(at, open - at);
        if (close == std::string_view::npos)
            break;
        const auto &meant = names.at(std::string(pattern.substr(open + 1, close - open - 1)));
        if (const auto *text = std::get_if<std::string>(&meant)) {
            formula += expand(*text, names, is_lasting, convs);
        } else {
            // The count of functions so far makes the name unique, so a range that is used twice
            // gets two functions.
            const std::string function = "_" + std::to_string(convs->function_rename.size());
            convs->function_rename[function] = [r = std::get<GlobalRange>(meant), is_lasting](auto &&...) {
                return reference(r, is_lasting);
            };
            formula += function + "()";
        }
        at = close + 1;
    }
    return formula;
}

std::string tool_number(double v)
{
    char text[G_ASCII_DTOSTR_BUF_SIZE];
    // Writes a point in any locale, as formula_conventions expects.
    return g_ascii_dtostr(text, sizeof text, v);
}

std::string tool_cell(const AnalysisOutput *dao, int col, int row)
{
    // Reads where the results stand at this moment, so a pattern that uses it has to be made after
    // their place is settled.
    return cell_coord_name(dao->start_col + dao->offset_col + col, dao->start_row + dao->offset_row + row);
}

void dao_set_formula(AnalysisOutput *dao, int col, int row, const std::string &pattern, const ToolNames &names,
                     const std::optional<std::string> &alike)
{
    // Nothing is parsed or formatted for a cell that the output doesn't show.
    if (!dao_cell_is_visible(dao, col, row))
        return;
    const CellPos pos = {dao->start_col + dao->offset_col + col, dao->start_row + dao->offset_row + row};
    const ParsePos pp = {pos, dao->sheet, dao->sheet->workbook};
    const auto parse = [&](const std::string &pattern, bool is_lasting) {
        const Owned<QdlExprConventions, qdl_expr_conventions_free> convs(formula_conventions());
        const std::string formula = expand(pattern, names, is_lasting, convs.get());
        return OwnedExpr(qdl_expr_parse_str(formula.c_str(), &pp, QDL_EXPR_PARSE_DEFAULT, convs.get(), nullptr));
    };
    OwnedExpr expr = parse(pattern, true);
    g_return_if_fail(expr != nullptr);
    // An empty `alike` asks for the plain format, and a pattern there for the format that suits
    // that pattern. Without `alike`, a value gets the format that suits its own formula, while a
    // formula that stays gets none here.
    if (alike && alike->empty())
        dao_set_format(dao, col, row, col, row, style_format_plain());
    else if (alike || !dao->put_formulas) // a result that stays alone is worked out from bare numbers
        dao_suit_format(dao, col, row, alike ? parse(*alike, true).get() : expr.get());
    // For values the pattern is parsed a second time, now with hidden rows left out. release()
    // hands the expression over to the output.
    dao_set_cell_expr(dao, col, row, (dao->put_formulas ? std::move(expr) : parse(pattern, false)).release());
}

// ---- Texts

static void write_texts(AnalysisOutput *dao, int col, int row, const char *texts, bool down)
{
    if (!*texts)
        return;
    // The first character is the separator, so "/Mean/Variance" gives two pieces in neighbouring
    // cells. Two separators in a row make an empty piece, which takes up a cell too.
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

// Expects the variable with its label, not what tool_skip_label leaves, because the name is read
// from the first cell.
void tool_write_name(AnalysisOutput *dao, int col, int row, const GlobalRange &r, const std::string &otherwise)
{
    const CellPos &pos = r.range.start;
    const Cell *cell = sheet_cell_get(r.sheet, pos.col, pos.row);
    if (cell_is_blank(cell))
        return dao_set_cell(dao, col, row, otherwise.c_str());
    // Goes in as a reference, so where formulas stay the name follows its cell.
    dao_set_formula(dao, col, row, "{name}", {{"name", GlobalRange{r.sheet, {pos, pos}}}});
    // Carries over the label's own format, so that a date used as a heading still reads as a date.
    if (StyleFormat *format = cell_get_format(cell); format && !style_format_is_general(format))
        dao_set_format(dao, col, row, col, row, format);
}

void tool_write_label(AnalysisOutput *dao, int col, int row, const AnalysisToolSpecs &specs, size_t index)
{
    // `index` counts the variables kept, while the number is the place in the whole input;
    // tool_take_variables has to have filled both lists.
    const std::string name = tool_variable_name(specs.group_by, specs.numbers[index]);
    if (specs.labels)
        tool_write_name(dao, col, row, specs.variables[index], name);
    else
        dao_set_cell(dao, col, row, name.c_str());
}
