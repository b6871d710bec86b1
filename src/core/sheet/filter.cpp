/*
 * Hides the rows of tables that fail the conditions of their columns, and keeps filters in step
 * with edits, undo and moves. A filter has its headings in the first row of its range and one
 * field, a button with perhaps a condition, for each column. Conditions only ever hide rows;
 * whenever some may have to come back, filter_anew clears the marks and applies all active filters
 * that have those rows. So ranges, the list in sheet->filters and is_active must be right before
 * it runs. For undo, a QdlFilterLoss keeps range, conditions and row states.
 */
#include "core/sheet/filter.h"

#include "base/text.h"
#include "core/format/early_day.h"
#include "core/format/format_render.h"
#include "core/format/recognise.h"
#include "core/formula/range_text.h"
#include "core/formula/recalc.h"
#include "core/numeric/noise.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/colrow_shift.h"
#include "core/sheet/colrow_store.h"
#include "core/sheet/find_boundary.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/sheet_update.h"
#include "core/workbook/clipboard.h"
#include "core/workbook/sheet_control.h"
#include "core/workbook/sheet_view.h"
#include "core/workbook/undo_list.h"
#include "core/workbook/workbook.h"
#include "office/regex.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <ranges>
#include <utility>

// ---- Conditions

OwnedFilterCondition qdl_filter_condition_new_single(QdlFilterOp op, Value *v)
{
    // FILTER_OP_NONE in second place tells apply_comparison to make do with one test.
    return qdl_filter_condition_new_double(op, v, false, FILTER_OP_NONE, nullptr);
}

// The condition takes over both values, so the caller mustn't free them.
OwnedFilterCondition qdl_filter_condition_new_double(QdlFilterOp op1, Value *v1, bool join_with_and, QdlFilterOp op2,
                                                     Value *v2)
{
    return OwnedFilterCondition(new QdlFilterCondition{{op1, op2}, {OwnedValue(v1), OwnedValue(v2)}, join_with_and, 0});
}

OwnedFilterCondition qdl_filter_condition_new_bucket(bool top, bool absolute, int n)
{
    auto cond = std::make_unique<QdlFilterCondition>();
    // Counts on the four operators following each other: top and bottom by number, then top and
    // bottom by percent. The bottom by percent is thus 1 + 2 = 3 places after the first.
    cond->op[0] = QdlFilterOp(FILTER_OP_TOP_N + (top ? 0 : 1) + (absolute ? 0 : 2));
    cond->count = n;
    return cond;
}

namespace
{

// One comparison, with its operand made ready for many cells.
class Test {
public:
    // A text is read as a number or date first, then as an early day, and only then, for equal and
    // not equal, as a pattern. The text itself is kept beside that: who asks for "12" finds the
    // number 12 as well as the text 12.
    Test(QdlFilterOp op, const Value *v, const QdlDateConventions *date_conv)
        : op(op), operand(v ? value_dup(v) : value_new_empty()), date_conv(date_conv)
    {
        if (!v || v->type != VALUE_STRING)
            return;
        const bool is_equality = op == FILTER_OP_EQUAL || op == FILTER_OP_NOT_EQUAL;
        if (is_equality)
            typed = v->v_str->str;
        if (Value *number = format_match_number(v->v_str->str, nullptr, date_conv)) {
            operand.reset(number);
        } else if (const int day = early_day_place(v->v_str->str, date_conv)) {
            // As an integer the day can be compared with other days by value. Zero means that the
            // text is no such day.
            operand.reset(value_new_int(day));
        } else if (is_equality) {
            // For greater and less no pattern is made. There the text stays the operand and is
            // ranked by value_compare.
            quadrel_regcomp_XL(&pattern, v->v_str->str, OV_REG_ICASE | OV_REG_WHOLE);
        }
    }

    // A cell may be null. Nothing isn't what was asked for.
    bool holds(const Cell *cell)
    {
        // Decided without a comparison, so a blank cell doesn't pass for less than 5 as a 0 would.
        return cell_is_blank(cell) ? op == FILTER_OP_NOT_EQUAL : holds(cell->value, cell_get_format(cell));
    }
    bool holds(const Value *v, StyleFormat *format)
    {
        // Comes before the pattern, so that a text equals itself even if some of its characters
        // mean something else in a pattern.
        if (typed && v->type == VALUE_STRING && *typed == v->v_str->str)
            return op == FILTER_OP_EQUAL;
        // Numbers are matched here, too, by their text.
        if (pattern.pattern)
            return matches(value_peek_string(v));
        // Days before 1900 are texts, and stand below all others.
        const bool may_be_day = v->type == VALUE_STRING && value_type_is_number(operand.get()->type);
        // Goes one level deep at most: the integer that is handed on is no string.
        if (const int day = may_be_day ? early_day_place(v->v_str->str, date_conv) : 0)
            return holds(OwnedValue(value_new_int(day)).get(), style_format_general());
        // For sorting, texts stand above all numbers. Here neither is greater.
        if (op != FILTER_OP_EQUAL && op != FILTER_OP_NOT_EQUAL && v->type != operand->type &&
            !(value_type_is_number(v->type) && value_type_is_number(operand.get()->type)))
            return false;
        // Not equal follows the same rule: a cell with 277.4196 that reads $277.42 fails "not
        // $277.42".
        const ValueCompareResult result =
            equals_operand(v, format) ? VALUE_COMPARE_EQUAL : value_compare(v, operand.get(), true);
        switch (op) {
        case FILTER_OP_EQUAL:
            return result == VALUE_COMPARE_EQUAL;
        case FILTER_OP_GT:
            return result == VALUE_COMPARE_GREATER;
        case FILTER_OP_LT:
            return result == VALUE_COMPARE_LESS;
        case FILTER_OP_GTE:
            return result == VALUE_COMPARE_EQUAL || result == VALUE_COMPARE_GREATER;
        case FILTER_OP_LTE:
            return result == VALUE_COMPARE_EQUAL || result == VALUE_COMPARE_LESS;
        case FILTER_OP_NOT_EQUAL:
            return result != VALUE_COMPARE_EQUAL;
        default:
            g_warning("Huh?");
            return false;
        }
    }

private:
    // To be equal, a number need only read as the one that was asked for would in its cell: 277.4196 as $277.42. But $3 isn't the $2.75
    // that would read so there, and 49.6% is less than a half, also where it reads 50%.
    bool equals_operand(const Value *v, StyleFormat *format) const
    {
        if (!value_type_is_number(v->type) || !value_type_is_number(operand.get()->type))
            return false;
        const double number = value_get_as_float(v), wanted = value_get_as_float(operand.get());
        if (are_same(number, wanted))
            return true;
        if (op != FILTER_OP_EQUAL && op != FILTER_OP_NOT_EQUAL)
            return false;
        const std::string seen = format_value(format, v, nullptr, -1, date_conv);
        const bool is_nought =
            seen.find_first_of("123456789") == seen.npos; // of others, a colour alone may tell the sign
        // Both must read alike in the cell's format, with the same sign unless only noughts are
        // seen. With an operand of another format, the cell must also show less than its whole
        // number. So where no decimals are shown, 2.75 would read $3, but a cell with 3 reads back
        // as exactly 3 and isn't equal.
        return !seen.empty() && (is_nought || std::signbit(number) == std::signbit(wanted)) &&
               seen == format_value(format, operand.get(), nullptr, -1, date_conv) &&
               (operand->fmt == format || !shows_all(number, seen, format));
    }

    static bool are_same(double number, double wanted)
    {
        // The tolerance is a share of what is wanted, so 0 is matched by 0 alone.
        return std::fabs(number - wanted) <= rounding_noise * std::fabs(wanted);
    }

    // Whether a cell shows its whole number, and so stands for no other one. "Dec 2026" stands for all its days, "12/28" for that of
    // each year unless one was asked for.
    bool shows_all(double number, const std::string &seen, StyleFormat *format) const
    {
        if (style_format_lacks_day(format))
            return false;
        // An operand typed with its year means that one day, so "12/28" in the cell then counts as
        // the whole number, and only the same day matches.
        if (style_format_lacks_year(format))
            return operand->fmt && !style_format_lacks_year(operand->fmt);
        // Reads the text back as if it were typed into such a cell. $277.42 gives 277.42, not
        // 277.4196, so that cell shows only a part of its number.
        const OwnedValue read(format_match_number(seen.c_str(), format, date_conv));
        return read && are_same(value_get_as_float(read.get()), number);
    }

    bool matches(const char *text)
    {
        const OvRegError result = ov_regexec(&pattern, text, 0, nullptr);
        // One comparison serves both operators that have a pattern: a match passes for equal, its
        // absence for not equal.
        if (result == OV_REG_NOERROR || result == OV_REG_NOMATCH)
            return (result == OV_REG_NOERROR) == (op == FILTER_OP_EQUAL);
        g_warning("Unexpected regexec result");
        return false;
    }

    QdlFilterOp op;
    // Never null, since `holds` asks for its type: without an operand it is an empty value.
    OwnedValue operand;
    OvRegexp pattern;                 // of a text
    std::optional<std::string> typed; // a text equals itself, whatever it reads as
    const QdlDateConventions *date_conv;
};

} // namespace

// Answers as a filter with this operand would, as it uses the same test. The value mustn't be
// null, because blank cells are dealt with only where a cell is given.
bool qdl_filter_value_equals(const Value *v, StyleFormat *format, const Value *operand,
                             const QdlDateConventions *date_conv)
{
    return Test(FILTER_OP_EQUAL, operand, date_conv).holds(v, format);
}

// ---- Applying them

// While a file is read, formulas have no values yet.
static bool is_occupied(const Cell *cell)
{
    return cell_has_expr(cell) || !cell_is_empty(cell);
}

static Range below_header(Range table)
{
    ++table.start.row;
    return table;
}

// Finds how far the table reaches now, without changing the filter. A block grows down while the
// next row holds something in these columns and no other filter has it; then totals and next_below
// limit it. A range that ends in row 9 with rows 10 to 12 typed since, no totals and next_below 20
// gives 12.
Range qdl_filter_table(const QdlFilter *filter, bool with_totals)
{
    Range table = filter->r, block = table;
    const auto goes_on = [&] {
        const Range next = {{table.start.col, block.end.row + 1}, {table.end.col, block.end.row + 1}};
        const auto has_it = [&](const QdlFilter *other) { return qdl_filter_overlaps_range(other, &next); };
        return next.end.row < SHEET_MAX_ROWS && sheet_has_cell(filter->sheet, next, is_occupied) &&
               std::ranges::none_of(filter->sheet->filters, has_it);
    };
    while (goes_on())
        ++block.end.row;
    const int end = last_row_above_totals(filter->sheet, below_header(block), table.end.row);
    // What stood below when next_below was found isn't part of the table. If that is row 10 and
    // the range ends in row 9, the table stays as it is however far the block goes.
    table.end.row = std::min(end, filter->next_below - 1);
    // Where next_below has cut the table short, totals further down can't belong to it.
    if (with_totals && table.end.row == end)
        table.end.row = block.end.row;
    return table;
}

static CellPos header_of(const QdlFilter *filter)
{
    return filter->r.start;
}

static int first_data_row(const QdlFilter *filter)
{
    return filter->r.start.row + 1;
}

// False for a lone heading row, for which data_rows would give a first row after the last.
static bool has_data_rows(const QdlFilter *filter)
{
    return first_data_row(filter) <= filter->r.end.row;
}

static ColRowIndex data_rows(const QdlFilter *filter)
{
    return {first_data_row(filter), filter->r.end.row};
}

// Hides of these data rows those whose cell, which may be null, fails: also those that a person hides, who may show them later.
template <class Predicate>
static void hide_unless(Sheet *sheet, const ColRowIndex &rows, int col, Predicate &&passes)
{
    PassingCell passing;
    // Rows that are filtered already are passed over and never shown again, so that several
    // conditions add up.
    for (int row = rows.first; row <= rows.last; ++row)
        if (!sheet_row_get_info(sheet, row)->filtered && !passes(sheet_cell_look(sheet, col, row, passing)))
            rows_set_filtered(sheet, row, row, true, true);
}

// The cells of the shown data rows that hold something, from top to bottom.
static std::vector<const Cell *> shown_cells(const QdlFilter *filter, int col)
{
    std::vector<const Cell *> cells;
    const Range column = {{col, first_data_row(filter)}, {col, filter->r.end.row}};
    // Rows that earlier conditions have hidden are left out, so the largest and smallest are
    // sought among what these let through.
    sheet_each_cell(filter->sheet, column, [&](const Cell *cell) {
        if (!cell_is_empty(cell) && !sheet_row_is_hidden(filter->sheet, cell->pos.row))
            cells.push_back(cell);
    });
    return cells;
}

static void apply_comparison(const QdlFilter *filter, const ColRowIndex &rows, const QdlFilterCondition &cond, int col)
{
    const QdlDateConventions *date_conv = workbook_date_conv(filter->sheet->workbook);
    // Made once ahead of the loop, so the operand is read and its pattern compiled a single time
    // for all rows.
    Test first(cond.op[0], cond.value[0].get(), date_conv);
    if (cond.op[1] == FILTER_OP_NONE) {
        hide_unless(filter->sheet, rows, col, [&](const Cell *cell) { return first.holds(cell); });
        return;
    }
    Test second(cond.op[1], cond.value[1].get(), date_conv);
    hide_unless(filter->sheet, rows, col, [&](const Cell *cell) {
        return cond.is_and ? first.holds(cell) && second.holds(cell) : first.holds(cell) || second.holds(cell);
    });
}

// Of equal values the upper ones are kept. Where there are numbers, only they count.
static void apply_extreme_items(const QdlFilter *filter, const QdlFilterCondition &cond, int col, bool bottom)
{
    // With the top 3 of 9, 7, 7, 5, 7 from top to bottom, the 9 and the two upper 7s stay.
    std::vector<const Cell *> cells = shown_cells(filter, col);
    std::erase_if(cells, cell_is_error);
    const auto is_no_number = [](const Cell *cell) { return !value_type_is_number(cell->value->type); };
    if (!std::ranges::all_of(cells, is_no_number))
        std::erase_if(cells, is_no_number);
    // A negative number counts as 0, which hides all rows; one that is too large keeps every cell
    // of the list.
    const size_t count = std::min(cells.size(), size_t(std::max(cond.count, 0)));
    const ValueCompareResult comes_first = bottom ? VALUE_COMPARE_LESS : VALUE_COMPARE_GREATER;
    std::partial_sort(cells.begin(), cells.begin() + count, cells.end(), [&](const Cell *a, const Cell *b) {
        const ValueCompareResult result = value_compare(a->value, b->value, true);
        return result == VALUE_COMPARE_EQUAL ? a->pos.row < b->pos.row : result == comes_first;
    });
    cells.resize(count);
    // Sorted once more, now by address, because the binary search compares pointers. A row without
    // a cell gives null, which isn't in the list, and is hidden.
    std::ranges::sort(cells);
    hide_unless(filter->sheet, data_rows(filter), col,
                [&](const Cell *cell) { return std::ranges::binary_search(cells, cell); });
}

// A share of the span between the smallest and the largest number, not of the rows.
static void apply_extreme_percent(const QdlFilter *filter, const QdlFilterCondition &cond, int col, bool bottom)
{
    double low = HUGE_VAL, high = -HUGE_VAL;
    for (const Cell *cell : shown_cells(filter, col))
        if (cell_is_number(cell)) {
            low = std::min(low, value_get_as_float(cell->value));
            high = std::max(high, value_get_as_float(cell->value));
        }
    // For numbers from 0 to 200 and 10 percent the band is 20: the top keeps 180 to 200, the
    // bottom 0 to 20, ends included.
    const double band = (high - low) * cond.count / 100;
    if (bottom)
        high = low + band;
    else
        low = high - band;
    hide_unless(filter->sheet, data_rows(filter), col, [&](const Cell *cell) {
        if (!cell || !cell_is_number(cell))
            return false;
        const double x = value_get_as_float(cell->value);
        return low <= x && x <= high;
    });
}

// Judges these of its rows, or all where they are measured by each other.
static void apply(const QdlFilter *filter, unsigned i, const ColRowIndex &rows)
{
    const QdlFilterCondition *cond = filter->fields[i]->cond.get();
    if (!has_data_rows(filter) || !cond || cond->op[0] == FILTER_OP_NONE)
        return;
    const int col = filter->r.start.col + int(i);
    // The whole column is brought up to date, not just `rows`, because the largest and smallest
    // are found among all data rows.
    sheet_each_record(filter->sheet, {{col, first_data_row(filter)}, {col, filter->r.end.row}}, cell_bring_up_to_date);
    const QdlFilterOp op = cond->op[0];
    // Counts on the comparisons being one unbroken run of operators, from equal to not equal.
    if (op >= FILTER_OP_EQUAL && op <= FILTER_OP_NOT_EQUAL)
        apply_comparison(filter, rows, *cond, col);
    else if (op == FILTER_OP_BLANKS || op == FILTER_OP_NON_BLANKS)
        hide_unless(filter->sheet, rows, col,
                    [&](const Cell *cell) { return cell_is_blank(cell) == (op == FILTER_OP_BLANKS); });
    else if (op == FILTER_OP_TOP_N || op == FILTER_OP_BOTTOM_N)
        apply_extreme_items(filter, *cond, col, op == FILTER_OP_BOTTOM_N);
    else if (op == FILTER_OP_TOP_N_PERCENT || op == FILTER_OP_BOTTOM_N_PERCENT)
        apply_extreme_percent(filter, *cond, col, op == FILTER_OP_BOTTOM_N_PERCENT);
    else
        g_warning("Invalid operator %d", op);
}

void sheet_filtered_rows_changed(Sheet *sheet, int first_row, int last_row)
{
    sheet->priv.filters_changed = true;
    // A table without data rows ends here: the change is noted, but there is nothing to
    // recalculate.
    if (first_row > last_row)
        return;
    qdl_app_clipboard_filter_changed(sheet);
    // All columns count, not only those of the filter, since a row is hidden across the whole
    // sheet.
    const Range rows = {{0, first_row}, {SHEET_MAX_COLS - 1, last_row}};
    sheet_region_queue_recalc(sheet, &rows);
    sheet_flag_status_update_range(sheet, &rows); // the sum of what is selected
}

// Leaves of these rows those that pass all filters. Several have the same rows where tables stand side by side.
static void filter_anew(Sheet *sheet, int first, int last)
{
    // Needed because applying a condition can't show a row again.
    rows_set_filtered(sheet, first, last, false, false);
    std::vector<std::pair<const QdlFilter *, ColRowIndex>> filters;
    // Each filter gets only the rows that were asked for: data rows 2 to 10 and a call for 5 to 20
    // leave 5 to 10.
    for (const QdlFilter *filter : sheet->filters)
        if (const ColRowIndex rows = {std::max(first, first_data_row(filter)), std::min(last, filter->r.end.row)};
            filter->is_active && rows.first <= rows.last) {
            // Marks the rows as a filter's and shows them. This must be done for all filters
            // before any is applied, or the second of two side by side would show again what the
            // first has hidden.
            rows_set_filtered(sheet, rows.first, rows.last, true, false);
            filters.push_back({filter, rows});
        }
    for (const auto &[filter, rows] : filters)
        for (unsigned i = 0; i < filter->fields.size(); ++i)
            apply(filter, i, rows);
    sheet_filtered_rows_changed(sheet, first, last);
}

// Its rows belong to it while it has a condition. A file, or another filter, has said already which of them are hidden.
static void mark_rows(const QdlFilter *filter)
{
    // Passes on for each row what it says already, so marking neither hides nor shows any.
    for (int row = first_data_row(filter); filter->is_active && row <= filter->r.end.row; ++row)
        rows_set_filtered(filter->sheet, row, row, true, sheet_row_get_info(filter->sheet, row)->filtered);
}

// It isn't in the sheet's list any more. Rows that another filter has, too, stay as they are.
static void release_rows(const QdlFilter *filter)
{
    Sheet *sheet = filter->sheet;
    // A row may also be hidden without a filter in the list, which has_filtered_rows tells. Such a
    // row keeps its mark even when no other filter has it.
    const auto has_another = [&](int row) {
        return (sheet->has_filtered_rows && sheet_row_get_info(sheet, row)->filtered) ||
               std::ranges::any_of(sheet->filters, [&](const QdlFilter *other) {
                   return other->is_active && first_data_row(other) <= row && row <= other->r.end.row;
               });
    };
    for (int row = first_data_row(filter); filter->is_active && row <= filter->r.end.row; ++row)
        if (!has_another(row))
            rows_set_filtered(sheet, row, row, false, false);
    if (filter->is_active)
        sheet_filtered_rows_changed(sheet, first_data_row(filter), filter->r.end.row);
}

// Whoever takes the last condition away filters its rows anew.
static void update_activity(QdlFilter *filter)
{
    // Any condition counts, also one with FILTER_OP_NONE that hides nothing.
    const bool is_active = std::ranges::any_of(filter->fields, [](const auto &field) { return bool(field->cond); });
    if (std::exchange(filter->is_active, is_active) == is_active)
        return;
    filter->sheet->priv.filters_changed = true;
    // Does nothing for a filter that has just become inactive. Its old marks stay until the caller
    // filters the rows anew.
    mark_rows(filter);
}

// ---- Buttons

GType qdl_filter_field_get_type()
{
    static const GType type = object_class_register<QdlFilterField, QdlFilterFieldFields, QdlFilterFieldClass>(
        "QdlFilterField", sheet_object_get_type(), nullptr);
    return type;
}

static void place_field(QdlFilterField *field, int col)
{
    const QdlFilter *filter = field->filter;
    static constexpr int whole_cell[] = {SO_ANCHOR_FROM_START, SO_ANCHOR_FROM_START, SO_ANCHOR_FROM_END,
                                         SO_ANCHOR_FROM_END};
    const Range header = {{col, filter->r.start.row}, {col, filter->r.start.row}};
    SheetObjectAnchor anchor;
    sheet_object_anchor_init(&anchor, &header, nullptr, whole_cell, SO_DIR_DOWN_RIGHT);
    // A button can't be in two sheets. Once it has left the old one it has no sheet, and the last
    // step puts it into the new one.
    if (field->sheet && field->sheet != filter->sheet)
        (void)sheet_object_clear_sheet(field);
    sheet_object_set_anchor(field, &anchor);
    if (!field->sheet)
        (void)sheet_object_set_sheet(field, filter->sheet);
}

static Ref<QdlFilterField> add_field(QdlFilter *filter, int col)
{
    Ref field(static_cast<QdlFilterField *>(g_object_new(qdl_filter_field_get_type(), nullptr)));
    // Must come before place_field, which finds the sheet and the heading row through it.
    field->filter = filter;
    field->flags &= ~SO_FLAG_MOVES_WITH_CELLS;
    place_field(field.get(), col);
    return field;
}

// ---- Filters

static int next_occupied_row(const QdlFilter *filter, int row)
{
    const Range below = {{filter->r.start.col, row}, {filter->r.end.col, SHEET_MAX_ROWS - 1}};
    // One past the last row stands for "nothing below". The same value may come in as `row`, when
    // a range reaches the sheet's end, and then there is nothing to search.
    int found = SHEET_MAX_ROWS;
    if (row < SHEET_MAX_ROWS)
        sheet_has_cell(filter->sheet, below, [&](const Cell *cell) {
            if (is_occupied(cell))
                found = cell->pos.row;
            return is_occupied(cell);
        });
    return found;
}

static void join_list(QdlFilter *filter)
{
    Sheet *sheet = filter->sheet;
    sheet->filters.insert(sheet->filters.begin(), filter);
    sheet->priv.filters_changed = true;
    sheet_set_dirty(sheet, true);
}

// Only the list changes. The filter, its buttons and the marks on its rows are left to the caller.
static void leave_list(QdlFilter *filter)
{
    Sheet *sheet = filter->sheet;
    std::erase(sheet->filters, filter);
    sheet->priv.filters_changed = true;
    sheet_set_dirty(sheet, true);
}

static void find_next_below(QdlFilter *filter)
{
    filter->next_below = next_occupied_row(filter, filter->r.end.row + 1);
}

// Searches from right under each range, so whatever stands there now becomes the limit and won't
// join the table.
void sheet_filters_find_next_below(const Sheet *sheet)
{
    std::ranges::for_each(sheet->filters, find_next_below);
}

// Searches from the old limit instead. It stays while its row holds something and moves down once
// that is empty; rows typed between the table and the limit are passed over and can still join.
void sheet_filters_look_below(const Sheet *sheet)
{
    for (QdlFilter *filter : sheet->filters)
        filter->next_below = next_occupied_row(filter, filter->next_below);
}

// Filters are noted by sheet and heading cell instead of by pointer, so a note also fits one that
// has been freed and made again.
std::vector<QdlFilterNeighbour> filter_neighbours_save(const Workbook *wb)
{
    std::vector<QdlFilterNeighbour> neighbours;
    for (Sheet *sheet : wb->sheets)
        for (const QdlFilter *filter : sheet->filters)
            neighbours.push_back({sheet, filter->r.start, filter->next_below});
    return neighbours;
}

void filter_neighbours_restore(const std::vector<QdlFilterNeighbour> &neighbours)
{
    for (const auto &[sheet, header, next_below] : neighbours) {
        if (!IS_SHEET(sheet))
            continue;
        const auto end = sheet->filters.end();
        const auto found = std::ranges::find(sheet->filters, header, header_of);
        if (found == end)
            continue;
        QdlFilter *filter = *found; // it may have grown
        // The saved limit may now lie within the table: with 11 saved and a range that ends in row
        // 14, the search starts at 15.
        filter->next_below = next_occupied_row(filter, std::max(next_below, filter->r.end.row + 1));
        std::rotate(found, found + 1, end); // one after the other, behind those that are new
    }
}

QdlFilter *qdl_filter_new(Sheet *sheet, const Range *r)
{
    g_return_val_if_fail(IS_SHEET(sheet), nullptr);
    g_return_val_if_fail(r != nullptr, nullptr);
    auto *filter = new QdlFilter{sheet, *r, {}};
    // Field i belongs to column start + i. Conditions are found by this index throughout, so
    // fields must be added and removed in step with the columns.
    for (int col = r->start.col; col <= r->end.col; ++col)
        filter->fields.push_back(add_field(filter, col));
    find_next_below(filter);
    join_list(filter);
    return filter;
}

// The sheet's list isn't touched here, so the filter must have left it before.
void qdl_filter_free(QdlFilter *filter)
{
    g_return_if_fail(filter != nullptr);
    for (const Ref<QdlFilterField> &field : filter->fields) {
        if (field->sheet)
            (void)sheet_object_clear_sheet(field.get());
        // Someone else may still hold a reference to the button, which mustn't lead to a filter
        // that is gone.
        field->filter = nullptr;
    }
    delete filter;
}

void qdl_filter_remove(QdlFilter *filter)
{
    g_return_if_fail(filter != nullptr);
    g_return_if_fail(filter->sheet != nullptr);
    // Once it is off the list, filter_anew applies only the filters that remain. This one isn't
    // freed and still belongs to the caller.
    leave_list(filter);
    if (filter->is_active) // without a condition it has hidden none
        filter_anew(filter->sheet, first_data_row(filter), filter->r.end.row);
}

const QdlFilterCondition *qdl_filter_get_condition(const QdlFilter *filter, unsigned i)
{
    g_return_val_if_fail(filter != nullptr, nullptr);
    g_return_val_if_fail(i < filter->fields.size(), nullptr);
    return filter->fields[i]->cond.get();
}

void qdl_filter_set_condition(QdlFilter *filter, unsigned i, OwnedFilterCondition cond, bool apply_it)
{
    g_return_if_fail(filter != nullptr);
    g_return_if_fail(i < filter->fields.size());
    QdlFilterField *field = filter->fields[i].get();
    const bool was_active = filter->is_active;
    bool can_show_more = !cond; // also what an advanced filter hides
    // Another condition in place of an old one may let through what that one hid. Only the first
    // condition of a column is sure to do nothing but hide.
    can_show_more |= bool(std::exchange(field->cond, std::move(cond)));
    // Rows typed under the table since join it now, but only when the condition is applied.
    // Copying and undo set conditions without that and keep the range as given.
    if (const int end = qdl_filter_table(filter).end.row; apply_it && end > filter->r.end.row) {
        filter->r.end.row = end;
        can_show_more = true; // the new rows haven't met the other conditions
    }
    sheet_set_dirty(filter->sheet, true);
    sheet_object_update_bounds(field, nullptr);
    // Must come before the rows are judged, since filter_anew passes over filters that aren't
    // active.
    update_activity(filter);
    // Without applying, rows are touched only when the last condition has gone, because their
    // marks would otherwise outlive it.
    if (apply_it ? can_show_more : was_active && !filter->is_active) {
        filter_anew(filter->sheet, first_data_row(filter), filter->r.end.row);
    } else if (apply_it) {
        // Nothing can come back here, so this one condition is enough: rows that others have
        // hidden stay hidden.
        apply(filter, i, data_rows(filter));
        sheet_filtered_rows_changed(filter->sheet, first_data_row(filter), filter->r.end.row);
    }
    if (apply_it)
        workbook_note_filter(filter->sheet->workbook);
}

void sheet_show_filtered(Sheet *sheet)
{
    g_return_if_fail(IS_SHEET(sheet));
    // Formulas that were queued when rows were hidden need their results before the views are
    // filled.
    workbooks_recalc();
    sheet_update(sheet);
    for (const SheetView *sv : sheet->sheet_views)
        sv_each_control(sv, sc_fill_page);
}

// True also for an active filter that happens to hide no row.
bool sheet_is_filtered(const Sheet *sheet)
{
    g_return_val_if_fail(IS_SHEET(sheet), false);
    return sheet->has_filtered_rows ||
           std::ranges::any_of(sheet->filters, [](const QdlFilter *filter) { return filter->is_active; });
}

// Judges the ranges as they are. Rows typed below don't join here as they do when a condition is
// set.
void sheet_filters_apply(Sheet *sheet)
{
    g_return_if_fail(IS_SHEET(sheet));
    for (const QdlFilter *filter : sheet->filters)
        if (filter->is_active)
            filter_anew(sheet, first_data_row(filter), filter->r.end.row);
}

bool qdl_filter_overlaps_range(const QdlFilter *filter, const Range *r)
{
    g_return_val_if_fail(filter != nullptr, false);
    return range_overlap(&filter->r, r);
}

// ---- The table around a cell

void sheet_filter_guess_region(const Sheet *sheet, Range *region)
{
    const int row = region->start.row;
    // The row below counts as well, so a column with data but no heading belongs to the table.
    const auto is_occupied = [&](int col) {
        return !sheet_is_cell_empty(sheet, col, row) ||
               (row < SHEET_MAX_ROWS - 1 && !sheet_is_cell_empty(sheet, col, row + 1));
    };
    int first = region->start.col, last = region->end.col;
    // Only a single column is widened, on both sides up to the first that isn't occupied. Of
    // several chosen columns, just the empty ones at the edges are dropped.
    if (first == last) {
        while (first > 0 && is_occupied(first - 1))
            --first;
        while (last < SHEET_MAX_COLS - 1 && is_occupied(last + 1))
            ++last;
    }
    while (first <= last && !is_occupied(first))
        ++first;
    while (first <= last && !is_occupied(last))
        --last;
    // Nothing is there, and the region stays as it came in.
    if (first > last)
        return;
    region->start.col = first;
    region->end.col = last;
    // The longest column decides: where columns end in rows 8, 12 and 10, the region reaches row
    // 12.
    for (int col = first; col <= last; ++col) {
        const int top = std::min(sheet_is_cell_empty(sheet, col, row) ? row + 1 : row, SHEET_MAX_ROWS - 1);
        const int bottom = sheet_find_boundary_vertical(sheet, col, top, col, 1, true);
        if (!sheet_is_cell_empty(sheet, col, bottom)) // else there is nothing down to the sheet's end
            region->end.row = std::max(region->end.row, bottom);
    }
    // Each column may have a gap somewhere. The table ends where a whole row is empty.
    for (Range next = *region; region->end.row < SHEET_MAX_ROWS - 1; ++region->end.row) {
        next.start.row = next.end.row = region->end.row + 1;
        if (sheet_is_region_empty(sheet, &next))
            break;
    }
    // Totals stand at the bottom, so they can be told from data only when the full depth is known.
    region->end.row = last_row_above_totals(sheet, below_header(*region), row);
}

// ---- Columns and rows that come and go

// Where the columns or rows of a filter are afterwards; nothing when all of them are gone.
static std::optional<Range> follow(const Range &r, const ColRowShift &shift)
{
    Range moved = r;
    int &first = shift.is_cols ? moved.start.col : moved.start.row,
        &last = shift.is_cols ? moved.end.col : moved.end.row;
    first = shift.landing(first);
    // An insertion moves the end only if it comes at or above the last row or column. On a
    // deletion, the end is one before the place where the next one lands, which works also when
    // the last itself is gone: of rows 2 to 10 without 9 and 10, row 11 lands on 9, and the end is
    // 8.
    last = std::min(shift.is_insert ? last + shift.offset(last) : shift.landing(last + 1) - 1,
                    colrow_count(shift.is_cols) - 1);
    return first <= last ? std::optional(moved) : std::nullopt;
}

// The sheet has already taken away the buttons of columns that are gone. False: the filter ends. `freed`: rows that it, or one of
// its conditions, no longer hides.
static bool follow_columns(QdlFilter *filter, const ColRowShift &shift, ColRowIndexList &freed)
{
    const std::optional<Range> r = follow(filter->r, shift);
    bool lost_condition = false;
    // A field without a sheet is one whose column is gone. Its condition must be noted before it
    // is erased, or the rows it hid would stay hidden.
    std::erase_if(filter->fields, [&](const Ref<QdlFilterField> &field) {
        lost_condition |= !field->sheet && field->cond;
        return !field->sheet;
    });
    // Noted also if the whole filter ends, since its rows must come back in either case.
    if (lost_condition)
        freed.push_back({first_data_row(filter), filter->r.end.row});
    if (!r)
        return false;
    filter->r = *r;
    // Buttons for new columns inside the table go in at their own index. Columns 2 to 5 with two
    // inserted at 4 become 2 to 7, with new fields at 2 and 3. Insertions at or before the first
    // column only move the table.
    if (shift.is_insert)
        shift.each_run([&](int start, int count) {
            for (int col = start; r->start.col < start && col < start + count && col <= r->end.col; ++col)
                filter->fields.insert(filter->fields.begin() + (col - r->start.col), add_field(filter, col));
        });
    // A filter whose last condition went with its column becomes inactive here, before the freed
    // rows are judged.
    update_activity(filter);
    return true;
}

static bool loses_header(const QdlFilter *filter, const ColRowShift &shift)
{
    // Data rows that are left can't make a table without their headings, so the filter ends.
    return !shift.is_cols && !shift.is_insert && shift.offset(filter->r.start.row) == ColRowShift::GONE;
}

// Whether cells of these columns that come in or go away are rows of the table. With its headings all of it moves.
static bool has_rows_in(const QdlFilter *filter, const ColRowIndex &cols, const ColRowShift &shift)
{
    // If only some of its columns moved, the rows of the table would come apart, so the range
    // follows only when all of them do.
    return cols.first <= filter->r.start.col && filter->r.end.col <= cols.last &&
           filter->r.start.row < shift.list().front().first;
}

static void follow_cells(QdlFilter *filter, const ColRowShift &shift)
{
    const int before = filter->r.end.row;
    filter->r = follow(filter->r, shift).value(); // the headings stay
    filter->next_below = std::min(shift.landing(filter->next_below), SHEET_MAX_ROWS);
    const int now = filter->r.end.row;
    // Cells have moved, but the sheet's rows have not, so only rows between the old and the new
    // end change hands. From 10 to 13, rows 11 to 13 become the filter's; from 13 to 10 they are
    // let go. They are shown in both cases.
    if (filter->is_active && now != before)
        rows_set_filtered(filter->sheet, std::min(before, now) + 1, std::max(before, now), now > before, false);
}

static bool follow_rows(QdlFilter *filter, const ColRowShift &shift, ColRowIndexList &freed)
{
    const std::optional<Range> r = follow(filter->r, shift);
    if (!r || loses_header(filter, shift)) {
        // Only the headings are gone. The data rows that are left, here in their new places, must
        // be shown again when the filter has ended.
        if (r && filter->is_active)
            freed.push_back({r->start.row, r->end.row});
        return false;
    }
    filter->r = *r;
    // SHEET_MAX_ROWS means that nothing is below, which is no row that could be shifted.
    if (filter->next_below < SHEET_MAX_ROWS)
        filter->next_below = std::min(shift.landing(filter->next_below), SHEET_MAX_ROWS);
    if (shift.is_insert)
        shift.each_run([&](int start, int count) {
            // New rows within the table become the filter's but stay visible, since no condition
            // has been applied to them.
            if (filter->is_active && r->start.row < start)
                rows_set_filtered(filter->sheet, start, std::min(start + count - 1, r->end.row), true, false);
        });
    return true;
}

void sheet_filters_shift_cells(Sheet *sheet, const ColRowShift &shift, const ColRowIndex &cols)
{
    g_return_if_fail(IS_SHEET(sheet));
    for (QdlFilter *filter : sheet->filters)
        if (has_rows_in(filter, cols, shift))
            follow_cells(filter, shift);
}

void sheet_filters_shift(Sheet *sheet, const ColRowShift &shift)
{
    g_return_if_fail(IS_SHEET(sheet));
    ColRowIndexList freed;
    // Goes over a copy, as filters that end are erased from the list on the way.
    for (QdlFilter *filter : std::vector(sheet->filters)) {
        sheet->priv.filters_changed = true;
        if ((shift.is_cols ? follow_columns : follow_rows)(filter, shift, freed))
            continue;
        std::erase(sheet->filters, filter);
        qdl_filter_free(filter);
    }
    for (const auto &[first, last] : freed) // once all have followed
        filter_anew(sheet, first, last);
}

// ---- Bringing filters back

static OwnedFilterCondition copy_of(const QdlFilterCondition *cond)
{
    if (!cond)
        return nullptr;
    OwnedFilterCondition copy = qdl_filter_condition_new_double(
        cond->op[0], value_dup(cond->value[0].get()), cond->is_and, cond->op[1], value_dup(cond->value[1].get()));
    // The constructor sets this to 0, so the number of a top or bottom condition has to be carried
    // over by itself.
    copy->count = cond->count;
    return copy;
}

void sheet_filters_copy(const Sheet *source, Sheet *copy)
{
    for (const QdlFilter *filter : std::views::reverse(source->filters)) { // each new one goes to the front
        // The copy takes in rows that were typed under the source since its range was last set.
        const Range table = qdl_filter_table(filter);
        QdlFilter *same = qdl_filter_new(copy, &table);
        // No row is judged, so the rows of the copy must have their hidden state by now. It is
        // kept when they are marked.
        for (unsigned i = 0; i < filter->fields.size(); ++i)
            qdl_filter_set_condition(same, i, copy_of(filter->fields[i]->cond.get()), false);
    }
    copy->has_filtered_rows = source->has_filtered_rows;
}

// `rest` is the range the filter will have once the change is undone. sheet_filters_restore finds
// it by that; empty means that no filter will be left.
static QdlFilterLoss loss_of(const QdlFilter *filter, const std::optional<Range> &rest)
{
    QdlFilterLoss loss = {filter->r, rest, {}, {}};
    if (has_data_rows(filter))
        loss.rows = colrow_get_states(filter->sheet, false, first_data_row(filter), filter->r.end.row);
    for (const Ref<QdlFilterField> &field : filter->fields)
        loss.conditions.push_back(copy_of(field->cond.get()));
    return loss;
}

std::vector<QdlFilterLoss> sheet_filters_end_conditions(Sheet *sheet, int first_row, int last_row)
{
    g_return_val_if_fail(IS_SHEET(sheet), std::vector<QdlFilterLoss>());
    std::vector<QdlFilterLoss> losses;
    for (QdlFilter *filter : sheet->filters) {
        if (!filter->is_active || filter->r.end.row < first_row || last_row < first_data_row(filter))
            continue;
        // The filter itself stays, only without conditions, so the rest is its own range.
        losses.push_back(loss_of(filter, filter->r));
        // Taking the last condition away shows the rows again, though nothing is applied here.
        for (unsigned i = 0; i < filter->fields.size(); ++i)
            qdl_filter_set_condition(filter, i, nullptr, false);
    }
    return losses;
}

std::vector<QdlFilterLoss> sheet_filters_save(const Sheet *sheet, const ColRowShift &shift,
                                              const std::optional<ColRowIndex> &cols)
{
    const ColRowShift reverse = shift.reverse();
    std::vector<QdlFilterLoss> losses;
    for (const QdlFilter *filter : sheet->filters) {
        if (cols && !has_rows_in(filter, *cols, shift))
            continue;
        std::optional<Range> rest = loses_header(filter, shift) ? std::nullopt : follow(filter->r, shift);
        // Sent there and back, the range shows what undoing the shift restores by itself. Rows 2
        // to 10 without 5 and 6 become 2 to 8 and then 2 to 10 again, and needn't be saved.
        // Without 9 and 10 they come back as 2 to 8, and must be.
        if (rest)
            rest = follow(*rest, reverse);
        bool loses_condition = false;
        // A middle column that is deleted and put back gives the same range, but its condition is
        // lost all the same.
        for (int i = 0; shift.is_cols && !shift.is_insert && i < int(filter->fields.size()); ++i)
            loses_condition |=
                shift.offset(filter->r.start.col + i) == ColRowShift::GONE && filter->fields[size_t(i)]->cond;
        if (rest && *rest == filter->r && !loses_condition)
            continue;
        losses.push_back(loss_of(filter, rest));
    }
    return losses;
}

static void end_filter(QdlFilter *filter)
{
    // Must come first: release_rows would otherwise find this very filter in the list and keep all
    // its marks.
    leave_list(filter);
    release_rows(filter);
    qdl_filter_free(filter);
}

static void bring_back(Sheet *sheet, const QdlFilterLoss &loss)
{
    QdlFilter *filter = qdl_filter_new(sheet, &loss.r);
    for (unsigned i = 0; i < loss.conditions.size(); ++i)
        qdl_filter_set_condition(filter, i, copy_of(loss.conditions[i].get()), false);
    // Comes last, over the marks that the conditions have set. Rows are hidden as they were saved,
    // not as their present values would have it.
    rows_restore_filtered(sheet, first_data_row(filter), loss.rows);
    sheet_filtered_rows_changed(sheet, first_data_row(filter), filter->r.end.row);
}

void sheet_filters_restore(Sheet *sheet, const std::vector<QdlFilterLoss> &losses)
{
    g_return_if_fail(IS_SHEET(sheet));
    // Matches are sought among the filters of this moment, so that one just brought back isn't
    // taken for what is left of another.
    const std::vector<QdlFilter *> present = sheet->filters;
    std::vector<std::pair<const QdlFilterLoss *, QdlFilter *>> lost; // with what is left of it
    for (const QdlFilterLoss &loss : losses) {
        const auto found = std::ranges::find_if(present, [&](const QdlFilter *filter) {
            if (!loss.rest)
                return qdl_filter_overlaps_range(filter, &loss.r);
            return filter->r.start == loss.rest->start && filter->r.end.col == loss.rest->end.col; // it may have grown
        });
        // Where something should be left it must be found, and where nothing should be, no filter
        // may overlap the old place. Otherwise this loss is passed over.
        if ((found != present.end()) == loss.rest.has_value())
            lost.push_back({&loss, loss.rest ? *found : nullptr});
    }
    for (const auto &[loss, rest] : lost) {
        // What is left goes first, so that two filters don't stand on the same cells.
        if (rest)
            end_filter(rest);
        bring_back(sheet, *loss);
    }
}

// ---- Tables that move

std::vector<QdlFilter *> sheet_filters_within(const Sheet *sheet, const Range &cells)
{
    g_return_val_if_fail(IS_SHEET(sheet), std::vector<QdlFilter *>());
    std::vector<QdlFilter *> filters;
    std::ranges::copy_if(sheet->filters, std::back_inserter(filters), [&](const QdlFilter *filter) {
        Range table = qdl_filter_table(filter);
        const auto has_cells = [&](int row) {
            return sheet_has_cell(sheet, {{table.start.col, row}, {table.end.col, row}}, is_occupied);
        };
        // Empty rows at the end don't keep a table out: if it reaches row 15 but holds nothing
        // below row 12, cells up to row 12 contain it.
        while (table.end.row > cells.end.row && !has_cells(table.end.row)) // rows that were typed and undone
            --table.end.row;
        return range_contained(&table, &cells);
    });
    return filters;
}

// Says that nothing will be left, so the filter comes back only where no other overlaps its place.
QdlFilterLoss qdl_filter_save(const QdlFilter *filter)
{
    return loss_of(filter, {});
}

void sheet_filters_end(Sheet *sheet, const std::vector<QdlFilterLoss> &saved)
{
    g_return_if_fail(IS_SHEET(sheet));
    // Goes over a copy, because end_filter takes filters off the list. They are known by their
    // heading cells.
    for (QdlFilter *filter : std::vector(sheet->filters))
        if (std::ranges::find(saved, header_of(filter), [](const QdlFilterLoss &loss) { return loss.r.start; }) !=
            saved.end())
            end_filter(filter);
}

void qdl_filter_move(QdlFilter *filter, Sheet *target, const Range &place, int last_row)
{
    g_return_if_fail(IS_SHEET(target));
    // In the same rows of the same sheet all marks fit as they are, so they are neither taken away
    // nor set again.
    const bool is_sideways = target == filter->sheet && place.start.row == filter->r.start.row;
    leave_list(filter);
    // Needs the old sheet and range, and so comes before both are changed.
    if (!is_sideways)
        release_rows(filter);
    filter->sheet = target;
    filter->r = place;
    // Needs the new sheet and range, from which place_field takes sheet and heading row.
    for (size_t i = 0; i < filter->fields.size(); ++i)
        place_field(filter->fields[i].get(), place.start.col + int(i));
    // `last_row` may lie below the range. Occupied rows between the two then don't become the
    // limit.
    filter->next_below = next_occupied_row(filter, last_row + 1);
    join_list(filter);
    if (is_sideways || !filter->is_active)
        return;
    // The rows are marked with the hidden state they have in the target; no condition is judged
    // here.
    mark_rows(filter);
    sheet_filtered_rows_changed(target, first_data_row(filter), place.end.row);
}
