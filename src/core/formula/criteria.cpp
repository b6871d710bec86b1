/*
 * Turns what stands in a criteria cell into a test with its operand, and picks the rows of a table
 * that pass. parse_criteria makes one test from one value; parse_database_criteria does so for the
 * filled cells of a criteria range and ties each test to a column of the table;
 * find_rows_that_match then runs them on the rows. Columns are kept as offsets from the table's
 * first one, so the first_col given to find_rows_that_match must be that same column.
 */
#include "core/formula/criteria.h"

#include "core/format/recognise.h"
#include "core/formula/recalc.h"
#include "core/sheet/cell_store.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <unordered_set>

// ---- One condition

static const char *text_of(const Value *v)
{
    return v ? value_peek_string(v) : "";
}

// What is no number equals what reads alike: an empty cell an empty text, and "#N/A" itself.
static bool criteria_test_equal(const Value *v, const Value *x)
{
    // A number never equals a text, so the number 5 and the text "5" differ. Only ASCII letters
    // are compared without case.
    if (value_is_numeric(v) != value_is_numeric(x))
        return false;
    return value_is_numeric(v) ? value_get_as_float(v) == value_get_as_float(x)
                               : g_ascii_strcasecmp(text_of(v), text_of(x)) == 0;
}

static bool criteria_test_unequal(const Value *v, const Value *x)
{
    return !criteria_test_equal(v, x);
}

// Texts have no order here.
template <class Compare>
static bool criteria_test_order(const Value *v, const Value *x)
{
    // With a text on either side the answer is false, so "<5" and ">=5" both turn down the same
    // text cell.
    return value_is_numeric(v) && value_is_numeric(x) && Compare()(value_get_as_float(v), value_get_as_float(x));
}

// The first prefix that fits wins, so the two-character operators must stand before "<" and ">":
// otherwise "<=5" would be read as "<" with the operand "=5". The empty text fits everything and
// must stay last; thanks to it the search never runs off the end.
static const struct {
    const char *text;
    CriteriaFunction fun;
} operators[] = {{"<=", criteria_test_order<std::less_equal<>>},
                 {">=", criteria_test_order<std::greater_equal<>>},
                 {"<>", criteria_test_unequal},
                 {"<", criteria_test_order<std::less<>>},
                 {"=", criteria_test_equal},
                 {">", criteria_test_order<std::greater<>>},
                 {"", criteria_test_equal}};

Criterion parse_criteria(const Value *crit, const QdlDateConventions *date_conv)
{
    constexpr CellWalkFlags filled = CELL_WALK_EXISTING | CELL_WALK_SKIP_EMPTY;
    if (value_is_numeric(crit))
        return {criteria_test_equal, OwnedValue(value_dup(crit)), filled};
    const char *text = value_peek_string(crit);
    const auto op = std::find_if(std::begin(operators), std::end(operators),
                                 [&](const auto &o) { return g_str_has_prefix(text, o.text); });
    const std::string operand = text + strlen(op->text);
    Value *x = operand.empty() ? nullptr : format_match(operand.c_str(), nullptr, date_conv);
    // Empty cells can meet "<>x" or a bare "=", so such conditions need a walk over all cells; the
    // rest can skip the empty ones.
    return {op->fun, OwnedValue(x ? x : value_new_string(operand.c_str())),
            op->fun == criteria_test_unequal || operand.empty() ? CELL_WALK_ALL : filled};
}

// ---- Tables

// The cell's value once it is computed; null when there is nothing in it.
static const Value *contents(const Sheet *sheet, int col, int row)
{
    PassingCell passing;
    Cell *cell = sheet_cell_look(sheet, col, row, passing);
    if (!cell)
        return nullptr;
    cell_bring_up_to_date(cell);
    return cell_is_empty(cell) ? nullptr : cell->value;
}

namespace
{
struct Area {
    Sheet *sheet;
    Range range;
};
} // namespace

static Area area_of(const EvalPos *pos, const Value *v)
{
    // The value must be a cell range, for v_range is read unasked. Of a reference across several
    // sheets only the first sheet is kept.
    Area area;
    Sheet *last;
    rangeref_normalize(&v->v_range, pos, &area.sheet, &last, &area.range);
    return area;
}

static constexpr int no_field = -1;

int find_column_of_field(const EvalPos *pos, const Value *database, const Value *field)
{
    const Area table = area_of(pos, database);
    const std::string name = text_of(field);
    for (int col = table.range.start.col; col <= table.range.end.col; ++col)
        if (g_ascii_strcasecmp(name.c_str(), text_of(contents(table.sheet, col, table.range.start.row))) == 0)
            return col;
    // In a table from column 2 to 5 the field 3 gives 2 + 3 - 1 = 4, while 0 and 5 are out of
    // range and give no_field.
    if (field->type == VALUE_INTEGER && field->v_int >= 1 && field->v_int <= range_width(&table.range))
        return table.range.start.col + field->v_int - 1;
    return no_field;
}

std::optional<std::vector<CriteriaRow>> parse_database_criteria(const EvalPos *pos, const Value *database,
                                                                const Value *criteria)
{
    const auto [sheet, range] = area_of(pos, criteria);
    const int table_start = area_of(pos, database).range.start.col;
    std::vector<int> columns;
    for (int col = range.start.col; col <= range.end.col; ++col) {
        const Value *header = contents(sheet, col, range.start.row);
        const int field = header ? find_column_of_field(pos, database, header) : no_field;
        if (header && field == no_field)
            return {};
        columns.push_back(header ? field - table_start : no_field);
    }

    std::vector<CriteriaRow> alternatives;
    for (int row = range.start.row + 1; row <= range.end.row; ++row) {
        // The alternative is added before its cells are looked at, so a blank row stays as one
        // without criteria, and that one every table row meets.
        CriteriaRow &alternative = alternatives.emplace_back();
        for (int col = range.start.col; col <= range.end.col; ++col) {
            const int column = columns[col - range.start.col];
            const Value *crit = column == no_field ? nullptr : contents(sheet, col, row);
            if (crit)
                alternative.push_back({parse_criteria(crit, workbook_date_conv(sheet->workbook)), column});
        }
    }
    return alternatives;
}

static bool row_meets(const Sheet *sheet, int first_col, int row, const CriteriaRow &criteria)
{
    return std::all_of(criteria.begin(), criteria.end(), [&](const FieldCriterion &field) {
        return field.criterion.fun(contents(sheet, first_col + field.column, row), field.criterion.x.get());
    });
}

// All texts of a row with their lengths, so that no two different rows read the same.
static std::string row_as_text(const Sheet *sheet, int first_col, int last_col, int row)
{
    // The cells "ab" and "c" give "2:ab1:c", but "a" and "bc" give "1:a2:bc"; without the lengths
    // both would be "abc". Case counts here, unlike in the tests.
    std::string all;
    for (int col = first_col; col <= last_col; ++col) {
        const std::string_view text = text_of(contents(sheet, col, row));
        all.append(std::to_string(text.size())).append(":").append(text);
    }
    return all;
}

std::vector<int> find_rows_that_match(Sheet *sheet, int first_col, int first_row, int last_col, int last_row,
                                      const std::vector<CriteriaRow> &alternatives, bool unique_only)
{
    std::vector<int> rows;
    std::unordered_set<std::string> seen;
    for (int row = first_row; row <= last_row; ++row) {
        const bool matches = alternatives.empty() ||
                             std::any_of(alternatives.begin(), alternatives.end(), [&](const CriteriaRow &criteria) {
                                 return row_meets(sheet, first_col, row, criteria);
                             });
        // The row's text is noted only once the row matches, so a row that failed can't push out a
        // later one that reads the same.
        if (matches && (!unique_only || seen.insert(row_as_text(sheet, first_col, last_col, row)).second))
            rows.push_back(row);
    }
    return rows;
}
