/*
 * Reads ranges from text, judges how many first lines of a range are headings, and finds out which
 * cells a formula reads. Plain positions go straight to cellpos_parse(), while texts with sheets
 * or lists go through the expression parser. For headings, ranges_heading_lines() asks
 * have_units(), have_header() and have_dates() in turn; these look at cells through content_at(),
 * which brings them up to date first. The questions about totals at the end build on cell_reads(),
 * which resolves references from the position of the cell that holds them.
 */
#include "core/formula/range_text.h"

#include "core/format/quantity.h"
#include "core/formula/expr.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/style/style.h"
#include "core/value/cell_name.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <cmath>

// ---- Reading

// "A1" or "A1:B2"; `strict` for what follows one position, and what follows two.
static bool read_range(const char *text, Range *r, bool strict_single, bool strict_pair)
{
    // On failure the range may be half written, so callers use it only after true. The corners
    // stay in the order of the text: "B2:A1" starts at B2.
    const char *end = cellpos_parse(text, &r->start, false);
    if (!end)
        return false;
    if (*end == ':')
        return cellpos_parse(end + 1, &r->end, strict_pair);
    r->end = r->start;
    return !strict_single || !*end;
}

bool parse_range(const char *text, Range *r)
{
    return read_range(text, r, true, true);
}

// The caller owns the result, which is null when the text is no range.
Value *range_parse(Sheet *sheet, const char *text, bool strict)
{
    g_return_val_if_fail(text != nullptr, nullptr);
    Range range;
    return read_range(text, &range, strict, strict) ? value_new_cellrange_r(sheet, &range) : nullptr;
}

static OwnedExpr parse(Sheet *sheet, const char *text, QdlExprParseFlags flags)
{
    ParsePos pos;
    return OwnedExpr(qdl_expr_parse_str(text, parse_pos_init_sheet(&pos, sheet),
                                        QDL_EXPR_PARSE_NEED_SHEET | QDL_EXPR_PARSE_NAMES_AS_STRINGS | flags,
                                        qdl_expr_conventions_default, nullptr));
}

// Null for cells of a workbook that isn't open, too.
static Value *range_that_is_there(const QdlExpr *expr)
{
    // The owner frees the value when it is refused; release() hands it on only when both corners
    // pass.
    OwnedValue range(qdl_expr_get_range(expr));
    if (!range)
        return nullptr;
    // A reference without a sheet counts as there, as it belongs to wherever the text stands.
    const auto is_there = [](const CellRef &ref) { return !ref.sheet || IS_SHEET(ref.sheet); };
    return is_there(range->v_range.a) && is_there(range->v_range.b) ? range.release() : nullptr;
}

Value *global_range_parse(Sheet *sheet, const char *text)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(text != nullptr, nullptr);
    const OwnedExpr expr = parse(sheet, text, QDL_EXPR_PARSE_DEFAULT);
    return expr ? range_that_is_there(expr.get()) : nullptr;
}

bool own_range_parse(Sheet *sheet, const char *text, Range *range)
{
    OwnedValue value(global_range_parse(sheet, text));
    // The second try drops everything up to the last "!", so with a sheet name that can't be
    // found, "Old!A1:B2" still gives A1:B2.
    if (const char *mark = strrchr(text, '!'); !value && mark)
        value.reset(global_range_parse(sheet, mark + 1));
    if (!value)
        return false;
    // A Range has no sheet, so the caller gets the cells alone, whatever sheet the text named.
    range_init_value(range, value.get());
    range_normalize(range);
    return true;
}

std::vector<OwnedValue> global_range_list_parse(Sheet *sheet, const char *text)
{
    std::vector<OwnedValue> ranges;
    g_return_val_if_fail(IS_SHEET(sheet), ranges);
    g_return_val_if_fail(text != nullptr, ranges);
    const OwnedExpr expr = parse(sheet, text, QDL_EXPR_PARSE_MULTI);
    if (!expr)
        return ranges;
    // The span below points to this variable, so it has to outlive the loop.
    QdlExpr *const single = expr.get();
    // All or nothing: one member that is no range, or isn't there, empties the whole result.
    for (const QdlExpr *member : expr->oper == QDL_EXPR_OP_SET ? qdl_expr_children(single) : std::span(&single, 1)) {
        ranges.emplace_back(range_that_is_there(member));
        if (!ranges.back())
            return {};
    }
    return ranges;
}

bool range_is_elsewhere(const Value *range, const Sheet *sheet)
{
    // Only the first corner is asked. Without a sheet there, the range counts as lying in `sheet`.
    const Sheet *named = range->v_range.a.sheet;
    return named && named->workbook != sheet->workbook;
}

// ---- Headings

static ValueType kind_of(const Cell *cell)
{
    const ValueType type = cell->value ? cell->value->type : VALUE_EMPTY;
    // Truth values and integers count as VALUE_FLOAT, so the tests for headings need to know only
    // one kind of number.
    return type == VALUE_BOOLEAN || type == VALUE_INTEGER ? VALUE_FLOAT : type;
}

static bool is_date(const Cell *cell)
{
    return kind_of(cell) == VALUE_FLOAT && style_format_is_date(cell_get_format(cell));
}

static bool is_date_or_share(const Cell *cell)
{
    return is_date(cell) ||
           (cell_is_number(cell) && quantity_of(cell_get_format(cell), nullptr).kind == QuantityKind::PERCENTAGE);
}

// Also past midnight, where hours may go on beyond 24:00.
static bool is_time_of_day(const Cell *cell)
{
    // 25:30 is stored as 1.0625 and passes, while 48:00 is 2 and doesn't; the day numbers of
    // present dates are far above that.
    return cell_is_number(cell) && value_get_as_float(cell->value) < 2 &&
           style_format_is_date_or_time(cell_get_format(cell));
}

static bool is_plain(const Cell *cell)
{
    const Quantity quantity = quantity_of(cell_get_format(cell), nullptr);
    return quantity.kind == QuantityKind::NUMBER && !quantity.code;
}

static bool may_be_year(const Cell *cell)
{
    if (!cell_is_number(cell))
        return false;
    const double number = value_get_as_float(cell->value);
    // 2024 passes, but 2024.5 doesn't, nor does 2024 in a format for money or shares.
    return 1800 <= number && number <= 2200 && number == std::floor(number) && is_plain(cell);
}

// `fewest`: one number alone may be a year, or a sum.
static bool name_times(const std::vector<const Cell *> &cells, size_t fewest)
{
    // Without this, an empty list would pass the next test, since all_of() is true for no
    // elements.
    if (cells.empty())
        return false;
    if (std::ranges::all_of(cells, is_date))
        return true;
    // Hours go on, or begin again at midnight; how long something took goes up and down.
    const auto is_not_later = [](const Cell *a, const Cell *b) {
        // From 23:00 to 1:00 the step back is 0.917 days, which counts as a new day. From 8:00 to
        // 7:30 it is 0.021, so these hours don't go on. Equal hours fail as well.
        const double back = value_get_as_float(a->value) - value_get_as_float(b->value);
        return 0 <= back && back < 0.5;
    };
    if (cells.size() > 1 && std::ranges::all_of(cells, is_time_of_day))
        return std::ranges::adjacent_find(cells, is_not_later) == cells.end();
    if (cells.size() < fewest || !std::ranges::all_of(cells, may_be_year))
        return false;
    // Years follow each other, up or down; other numbers of that size jump.
    double up = 0, down = 0;
    // The largest step each way is kept. 2020, 2021, 2023 gives up = 2 and down = 0, which passes;
    // 2020, 2021, 2020 goes both ways, 2020, 2020 goes neither, and 1900, 1950 jumps by more than
    // 10.
    for (size_t i = 1; i < cells.size(); ++i) {
        const double step = value_get_as_float(cells[i]->value) - value_get_as_float(cells[i - 1]->value);
        up = std::max(up, step);
        down = std::max(down, -step);
    }
    return cells.size() == 1 || (std::max(up, down) <= 10 && (up > 0) != (down > 0));
}

// Cells without numbers are passed over, so a "Total" among the years does no harm. Two years are
// needed, but a single date is enough.
bool range_names_times(const Sheet *sheet, const Range &line)
{
    std::vector<const Cell *> cells;
    sheet_each_cell(sheet, line, [&](Cell *cell) {
        cell_bring_up_to_date(cell);
        if (cell_is_number(cell))
            cells.push_back(cell);
    });
    return name_times(cells, 2);
}

namespace
{
// How a cell looks beside others: people mark a row with a colour, while headings also have another font.
enum Contrast { ALIKE, OTHER_COLORS, OTHER_LOOK };
} // namespace

static Contrast contrast(const Cell *a, const Cell *b)
{
    const QdlStyle *first = cell_get_mstyle(a), *second = cell_get_mstyle(b);
    if (mstyle_equal(first, second))
        return ALIKE;
    // mstyle_compare() marks the differences in its first argument, so it works on a copy and
    // leaves the cell's style alone.
    const OwnedStyle both(mstyle_copy(first));
    mstyle_compare(both.get(), second);
    Contrast found = ALIKE;
    // This relies on the order of the enumeration: elements before MSTYLE_COLOR_BACK are not
    // asked. A difference in colour doesn't end the loop, because a later element may still show
    // another look.
    for (int i = MSTYLE_COLOR_BACK; i < MSTYLE_ELEMENT_MAX; ++i) {
        if (i == MSTYLE_FORMAT || !mstyle_is_element_conflict(both.get(), MStyleElementType(i)))
            continue; // an amount among plain numbers is no heading
        if (i != MSTYLE_COLOR_BACK && i != MSTYLE_COLOR_PATTERN && i != MSTYLE_PATTERN && i != MSTYLE_COLOR_FORE)
            return OTHER_LOOK;
        found = OTHER_COLORS;
    }
    return found;
}

// Hyphens, en dashes and em dashes count, also several in a row. An empty text doesn't, nor does
// one with a space in it.
bool cell_is_dash(const Cell *cell)
{
    const char *text = kind_of(cell) == VALUE_STRING ? value_peek_string(cell->value) : nullptr;
    if (!text || !*text)
        return false;
    while (*text && g_unichar_type(g_utf8_get_char(text)) == G_UNICODE_DASH_PUNCTUATION)
        text = g_utf8_next_char(text);
    return !*text;
}

// What stands there; null for nothing, for a dash that says so, and for an error, which may be gone tomorrow.
static const Cell *content_at(const Sheet *sheet, int col, int row)
{
    Cell *cell = sheet_cell_get(sheet, col, row);
    if (!cell)
        return nullptr;
    // A formula may turn into an error or into nothing when it is worked out, so this comes before
    // the tests.
    cell_bring_up_to_date(cell);
    return cell_is_empty(cell) || cell_is_error(cell) || cell_is_dash(cell) ? nullptr : cell;
}

// The first content below the headings, or beside them: a reading may be missing.
static const Cell *first_content(const Sheet *sheet, const Range &r, int line, bool top, int headings)
{
    // At most 51 cells are looked at, which keeps long empty columns cheap. `line` is a column
    // when the headings are on top, otherwise a row; null also comes back when the headings fill
    // the range.
    constexpr int far_enough = 50;
    const int first = (top ? r.start.row : r.start.col) + headings, last = top ? r.end.row : r.end.col;
    for (int i = first; i <= std::min(last, first + far_enough); ++i)
        if (const Cell *cell = top ? content_at(sheet, line, i) : content_at(sheet, i, line))
            return cell;
    return nullptr;
}

// Whether the second line says what the numbers are, or in what they are counted. A single column may as well hold "XL", "L",
// 42 and 40.
static bool have_units(const Sheet *sheet, const std::vector<Range> &parts, bool top)
{
    // With "Name | Weight | Price" above "(empty) | kg | EUR" and "Ann | 12 | 5", the first column
    // is passed over and the other two each count as a unit: 3 headers, 2 units, so the answer is
    // yes.
    int headers = 0, units = 0;
    bool are_rows_named = false, has_wide_header = false;
    for (const Range &r : parts) {
        const int last = top ? r.end.col : r.end.row;
        const Cell *header = nullptr; // which may stand above several: a day over what is ordered for it
        for (int i = top ? r.start.col : r.start.row; i <= last; ++i) {
            const Cell *own = top ? content_at(sheet, i, r.start.row) : content_at(sheet, r.start.col, i);
            if (own) {
                header = own;
                ++headers;
            }
            // A column with nothing in its second line says nothing either way.
            const Cell *unit = top ? content_at(sheet, i, r.start.row + 1) : content_at(sheet, r.start.col + 1, i);
            if (!unit)
                continue;
            const Cell *next = first_content(sheet, r, i, top, 2);
            if (!header && next && kind_of(unit) == VALUE_STRING) {
                are_rows_named = true; // "No." and "Name", left of the days
                continue;
            }
            // The unit has no header of its own and uses the last one before it, which may be
            // none; the next test then refuses it.
            has_wide_header |= !own;
            // One column that doesn't fit settles it for all parts: the header must be a text or a
            // date, the unit another text, and the first content after both a number.
            if (!header || !next || (kind_of(header) != VALUE_STRING && !is_date(header)) ||
                kind_of(unit) != VALUE_STRING || kind_of(next) != VALUE_FLOAT ||
                value_equal(header->value, unit->value))
                return false;
            ++units;
        }
    }
    // Two headers at least, or a lone column of texts above numbers would pass. Where the second
    // line names rows, only a header that spans several columns shows that this line belongs to
    // the headings.
    return units > 0 && headers > 1 && (has_wide_header || !are_rows_named);
}

// Whether the second line has the dates of weekdays: several, and no other numbers, nor days below them. An entry has a name below
// "Name"; but "Date" may stand below "Day" where one day follows the other.
static bool have_dates(const Sheet *sheet, const std::vector<Range> &parts, bool top)
{
    int dates = 0;
    double last_date = 0;
    bool has_contents = false, has_name = false, are_in_turn = true;
    for (const Range &r : parts) {
        const int last = top ? r.end.col : r.end.row;
        for (int i = top ? r.start.col : r.start.row; i <= last; ++i) {
            const CellPos at = top ? CellPos{i, r.start.row + 1} : CellPos{r.start.col + 1, i};
            // When the second line is the last one, this range is turned round and invalid, and
            // the cell isn't taken for a date.
            const Range below = top ? Range{{i, at.row + 1}, {i, r.end.row}} : Range{{at.col + 1, i}, {r.end.col, i}};
            const Cell *date = range_valid(&below) ? content_at(sheet, at.col, at.row) : nullptr;
            if (!date)
                continue;
            // A text counts as a name only where something stands in the first line too.
            if (!cell_is_number(date)) {
                has_name |= (top ? content_at(sheet, i, r.start.row) : content_at(sheet, r.start.col, i)) != nullptr;
                continue;
            }
            // A number that is no date, or a date further on, shows that the second line is an
            // entry like the others.
            if (!is_date(date) || sheet_has_cell(sheet, below, is_date))
                return false;
            const double day = value_get_as_float(date->value);
            // The first date has nothing to follow, so `!dates++` lets it pass and counts it.
            // After 45000 only 45001 keeps the row in turn.
            are_in_turn &= !dates++ || day == last_date + 1;
            last_date = day;
            has_contents |= !sheet_is_region_empty(sheet, &below);
        }
    }
    return dates > 1 && has_contents && (!has_name || are_in_turn);
}

// Whether hours go on evenly, as those above a plan. Two are too few to tell: "Ann | 7:30 | 8:00" is an entry.
static bool are_even_hours(const std::vector<const Cell *> &hours)
{
    // Hours are fractions of a day and rarely exact, so steps may differ by up to a second, as
    // between 8:00, 8:20 and 8:40.
    constexpr double second = 1.0 / 86400;
    const auto step = [&](size_t i) {
        return value_get_as_float(hours[i]->value) - value_get_as_float(hours[i - 1]->value);
    };
    for (size_t i = 2; i < hours.size(); ++i)
        if (std::fabs(step(i) - step(1)) > second)
            return false;
    return hours.size() > 2;
}

// Goes through the columns, or the rows when `top` is false. Clear signs, a text above something
// else or another look, return true at once. Otherwise the numbers in the first line and those
// after them are collected, and the tests after the loop weigh them together.
static bool have_header(const Sheet *sheet, const std::vector<Range> &parts, bool top, bool ignore_styles)
{
    std::vector<const Cell *> times, below_times;
    bool above_numbers = false, beside_texts = false, corner_is_empty = false, has_other_colors = false;
    std::vector<double> above_texts;
    for (const Range &r : parts) {
        // A single line can't be both heading and contents.
        if (top ? r.start.row >= r.end.row : r.start.col >= r.end.col)
            continue;
        const int last = top ? r.end.col : r.end.row;
        for (int i = top ? r.start.col : r.start.row; i <= last; ++i) {
            const Cell *header = top ? content_at(sheet, i, r.start.row) : content_at(sheet, r.start.col, i);
            const Cell *next = first_content(sheet, r, i, top, 1);
            if (header && next) {
                if (kind_of(header) == VALUE_STRING && kind_of(next) != VALUE_STRING)
                    return true;
                // It may be the next row that stands out.
                const bool has_third = top ? r.start.row + 2 <= r.end.row : r.start.col + 2 <= r.end.col;
                // Without a third cell, OTHER_LOOK below leaves the choice to the second, as
                // std::min() takes the weaker contrast. If only the second line is bold, the first
                // looks like the third, and ALIKE wins.
                const Cell *third = !has_third ? nullptr
                                    : top      ? content_at(sheet, i, r.start.row + 2)
                                               : content_at(sheet, r.start.col + 2, i);
                const Contrast look =
                    ignore_styles ? ALIKE
                                  : std::min(contrast(header, next), third ? contrast(header, third) : OTHER_LOOK);
                if (look == OTHER_LOOK)
                    return true;
                has_other_colors |= look == OTHER_COLORS;
            }
            if (next && kind_of(next) == VALUE_STRING) {
                beside_texts = true;
                // Nothing above a column of texts is the empty corner of a table, which makes the
                // rest of the line more likely a heading.
                corner_is_empty |= !header;
                if (header && cell_is_number(header))
                    above_texts.push_back(value_get_as_float(header->value));
                continue;
            }
            // A number with nothing below it still joins the line, for a day may have no entries
            // yet.
            if (header && cell_is_number(header))
                times.push_back(header);
            if (header && next && cell_is_number(next)) { // the first amount may still be open
                below_times.push_back(next);
                above_numbers = true;
            }
        }
    }
    // True when each number is greater than the one before: 1, 2, 3 but not 1, 1. It is also true
    // for a single number, hence the size test beside it.
    const bool go_up = std::ranges::adjacent_find(above_texts, std::greater_equal()) == above_texts.end();
    if (!above_numbers)
        return has_other_colors || (above_texts.size() > 1 && go_up); // days or doors above "x"
    if (std::ranges::all_of(times, may_be_year) && std::ranges::none_of(below_times, is_plain))
        return true; // a year above shares, money or dates
    // With numbers alone, the kinds have to differ entirely: dates or shares in the first line and
    // neither of them after it.
    if (!beside_texts)
        return std::ranges::all_of(times, is_date_or_share) && std::ranges::none_of(below_times, is_date_or_share);
    // The first line has a text in the corner and only times after it, like an entry. Unless its
    // hours are evenly spaced, it is taken for one.
    if (!corner_is_empty && std::ranges::all_of(times, is_time_of_day) &&
        std::ranges::all_of(below_times, is_time_of_day) && !are_even_hours(times))
        return false;
    // Beside an empty corner a single 2024 is enough; beside a filled one it could be an amount.
    const size_t fewest = corner_is_empty ? 1 : 2;
    // 2021 and 2022 above 500 and 700 are headings; above 2023 and 2024 they aren't, as the next
    // line would name times just as well.
    return name_times(times, fewest) && !name_times(below_times, fewest);
}

int ranges_heading_lines(const Sheet *sheet, const std::vector<Range> &parts, bool top, bool ignore_styles)
{
    // Units are asked for first, since have_header() could find only the upper of the two lines.
    if (have_units(sheet, parts, top))
        return 2;
    const bool has_header = have_header(sheet, parts, top, ignore_styles);
    // The sum is 0, 1 or 2: dates in a second line count only below a heading.
    return has_header + (has_header && have_dates(sheet, parts, top));
}

int range_heading_lines(const Sheet *sheet, const Range &r, bool top)
{
    return ranges_heading_lines(sheet, {r}, top, false);
}

bool range_has_header(const Sheet *sheet, const Range *r, bool top, bool ignore_styles)
{
    return ranges_heading_lines(sheet, {*r}, top, ignore_styles) > 0;
}

// ---- Asking the sheet

bool global_range_contained(const Sheet *sheet, const Value *a, const Value *b)
{
    g_return_val_if_fail(a != nullptr, false);
    g_return_val_if_fail(b != nullptr, false);
    if (a->type != VALUE_CELLRANGE || b->type != VALUE_CELLRANGE)
        return false;
    const RangeRef &inner = a->v_range, &outer = b->v_range;
    // A range without a sheet is taken to lie in `sheet`, and one that spans several sheets is
    // refused below.
    const Sheet *inner_sheet = inner.a.sheet ? inner.a.sheet : sheet;
    const Sheet *outer_sheet = outer.a.sheet ? outer.a.sheet : sheet;
    if (inner_sheet != outer_sheet || (inner.b.sheet && inner.b.sheet != inner_sheet) ||
        (outer.b.sheet && outer.b.sheet != outer_sheet))
        return false;
    // The stored numbers are compared as they are, so both ranges need absolute corners in
    // ascending order.
    return inner.a.row >= outer.a.row && inner.b.row <= outer.b.row && inner.a.col >= outer.a.col &&
           inner.b.col <= outer.b.col;
}

bool range_clip_to_finite(Range *r, const Sheet *sheet)
{
    // The last index is SHEET_MAX_COLS - 1, so a range that ends one short of it also counts as
    // reaching the edge.
    const bool all_cols = r->end.col >= SHEET_MAX_COLS - 2, all_rows = r->end.row >= SHEET_MAX_ROWS - 2;
    if (!all_cols && !all_rows)
        return true;
    const Range used = sheet_get_extent_of_cells(sheet);
    // Only an end at the edge moves. For whole columns A:C the rows are cut and the columns stay.
    const Range clipped = {r->start, {all_cols ? used.end.col : r->end.col, all_rows ? used.end.row : r->end.row}};
    // The range starts beyond the used cells; it is left unchanged.
    if (!range_valid(&clipped))
        return false;
    *r = clipped;
    return true;
}

bool range_trim(const Sheet *sheet, Range *r, bool cols)
{
    // Starting one before the range marks it as empty. For rows 5 to 20 with the last content in
    // row 12 the end becomes 12; without contents it becomes 4, and the caller gets true and a
    // range that is no longer valid.
    int last = (cols ? r->start.col : r->start.row) - 1;
    const int before_start = last;
    sheet_look_at_cells(sheet, *r, [&](const Cell *cell) {
        if (!cell_is_empty(cell))
            last = std::max(last, cols ? cell->pos.col : cell->pos.row);
    });
    (cols ? r->end.col : r->end.row) = last;
    return last == before_start;
}

std::vector<OwnedValue> cell_get_references(const Cell *cell)
{
    // An array keeps its formula a level deeper, in `corner_expr`. Without a formula the list is
    // empty.
    const QdlExpr *array = cell_is_array(cell), *formula = array ? array->array.corner_expr : cell->base.expression;
    std::vector<OwnedValue> references;
    if (formula)
        for (Value *value : qdl_expr_get_ranges(formula))
            references.emplace_back(value);
    return references;
}

bool cell_reads(const Cell *cell, const std::function<bool(const Range &)> &is_meant, const Sheet *sheet)
{
    if (!cell)
        return false;
    const EvalPos pos = {cell->pos, cell->base.sheet, nullptr};
    bool reads = false;
    for (const OwnedValue &value : cell_get_references(cell)) {
        Sheet *first_sheet, *last_sheet;
        Range read;
        rangeref_normalize(value_get_rangeref(value.get()), &pos, &first_sheet, &last_sheet, &read);
        // A null `sheet` stands for the cell's own. `is_meant` gets absolute ranges, and only
        // those whose first sheet matches.
        reads |= first_sheet == (sheet ? sheet : cell->base.sheet) && is_meant(read);
    }
    return reads;
}

// One reference has to cover the range alone; two that share it between them don't count.
bool cell_reads_all_of(const Cell *cell, const Range &range)
{
    return cell_reads(cell, [&](const Range &read) { return range_contained(&range, &read); });
}

// Goes up from the last row to the one after `first_end`, so the result never falls below that
// unless the range ends there already. With entries in rows 1 to 9, a sum of them in row 10 and a
// tax on it in row 11, row 11 is passed, row 10 sets the result to 9, and row 9 ends the search.
int last_row_above_totals(const Sheet *sheet, const Range &rows, int first_end)
{
    const int first = rows.start.row;
    int last = rows.end.row;
    for (int row = last; row > first_end; --row) {
        bool is_entry = false, is_worked_out = false, sums_up = false;
        const Range above = {{rows.start.col, first}, {rows.end.col, row - 1}};
        const auto reads_above = [&](const Range &read) {
            return range_overlap(&read, &above) && read.end.row < row; // "=SUM(C2:C9)" in D9 stands beside an entry
        };
        // A total reads at least two rows, from the first one on; a reference to one cell above
        // doesn't make one.
        const auto reads_column = [&](const Range &read) {
            return reads_above(read) && read.start.row <= first && read.end.row > read.start.row;
        };
        sheet_look_at_cells(sheet, {{rows.start.col, row}, {rows.end.col, row}}, [&](const Cell *cell) {
            const int col = cell->pos.col;
            const auto has_same_formula = [&](const Cell *upper) {
                return cell_has_expr(upper) && qdl_expr_equal(upper->base.expression, cell->base.expression);
            };
            // A formula that already stands further up in its column, such as a running balance,
            // belongs to the entries.
            if (cell_reads(cell, reads_above) &&
                !sheet_has_cell(sheet, {{col, first}, {col, row - 1}}, has_same_formula)) {
                is_worked_out = true;
                sums_up |= cell_reads(cell, reads_column);
            } else
                is_entry |= cell_has_expr(cell) || (!cell_is_empty(cell) && cell->value->type != VALUE_STRING);
        });
        // A row with a number and nothing worked out from above is an entry, and so ends the
        // totals. Texts such as "Total" don't count as entries.
        if (is_entry && !is_worked_out)
            break;
        if (sums_up)
            last = row - 1;
    }
    return last;
}

// The first result that isn't null ends the walk, and the ranges after it are not visited.
Value *global_range_list_foreach(const std::vector<OwnedValue> &list, const EvalPos *ep, CellWalkFlags flags,
                                 const CellWalkHandler &handler)
{
    for (const OwnedValue &range : list)
        if (Value *result = workbook_foreach_cell_in_range(ep, range.get(), flags, handler))
            return result;
    return nullptr;
}
