/*
 * Continues a block of cells into the cells next to it, downwards, upwards or to either side.
 * sheet_autofill works out the target and hands each column or row of the block to a Line. That
 * reads its whole source into Items, gathers neighbours that belong together into Groups, and has
 * find_step and find_format settle how each group goes on. Then it walks the target, taking the
 * items in turn and writing style, content and merged regions. Rows outside `is_meant` are passed
 * over in source and target alike. The border lines of the target are noted before the first write
 * and restored after the last.
 */
#include "core/sheet/autofill.h"

#include "core/format/early_day.h"
#include "core/format/format_reader.h"
#include "core/format/quantity.h"
#include "core/formula/rewrite.h"
#include "core/numeric/noise.h"
#include "core/sheet/cell_store.h"
#include "core/sheet/merge.h"
#include "core/sheet/month_steps.h"
#include "core/sheet/rows_seen.h"
#include "core/sheet/text_series.h"
#include "core/style/table_lines.h"
#include "core/value/date.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <climits>
#include <cmath>

namespace
{

// DayDate exists only until find_step has run, which turns it into Number if the days count by
// days and into MonthDate if they go on by months.
enum class Kind { Empty, Text, Number, DayDate, MonthDate, YearDate, Expression, Copied };

// One source cell, or merged region.
struct Item {
    Kind kind = Kind::Empty;
    OwnedStyle style;
    int cols = 1, rows = 1; // of the merged region
    OwnedValue value;       // of constants
    OwnedExpr expr;         // of an array formula: that of the whole
    CellPos array_place = {0, 0};
    int array_cols = 0, array_rows = 0; // 0: no array formula
    TextParts parts;                    // of a text
    double unit = 1;                    // by which a single one steps
    bool is_early = false;              // a day before 1900, of which the value is 400 years later
    bool lacks_year = false;            // a day that was typed without it
};

// Consecutive items of one kind, in the order of the walk. The last two set the step, and the last is what the series continues from.
struct Group {
    Kind kind;
    std::vector<Item> items;
    double step = 0; // of numbers
    bool is_real = false;
    MonthSteps months;               // of dates that don't count as numbers
    std::optional<TextSeries> texts; // if they count on
    int texts_ahead = 0;             // the last item is so many steps behind where they begin to
    OwnedFormat format = {};         // for all of them; null: each has its own
};

} // namespace

// ---- Reading the source

static Kind kind_of_number(const StyleFormat *format)
{
    if (!format || !style_format_is_date(format))
        return Kind::Number;
    // A day in the format decides at once, a month only if no day follows: "yyyy" stays YearDate,
    // "yyyy-mm" gives MonthDate and "yyyy-mm-dd" DayDate. The first section of the format speaks
    // for all.
    Kind kind = Kind::YearDate;
    FormatReader reader(format->sections.front().format.c_str());
    for (FormatPiece piece; (piece = reader.next()).kind != FormatPieceKind::END;)
        if (piece.kind == FormatPieceKind::DAY)
            return Kind::DayDate;
        else if (piece.kind == FormatPieceKind::MONTH)
            kind = Kind::MonthDate;
    return kind;
}

static bool shows_time_alone(const StyleFormat *format)
{
    return format && style_format_is_date_or_time(format) && !style_format_is_date(format);
}

static void read_expression(Item &item, const Cell *cell)
{
    item.kind = Kind::Expression;
    const QdlExpr *part = cell_is_array(cell);
    if (!part) {
        item.expr.reset(qdl_expr_ref(cell->base.expression));
        return;
    }
    item.array_place = {part->array.x, part->array.y};
    item.array_cols = part->array.cols;
    item.array_rows = part->array.rows;
    // The formula is kept at the array's top left cell, and x and y say how far this cell is from
    // it: for column 4, row 7 with x = 1 and y = 2 the corner is column 3, row 5.
    const Cell *corner = sheet_cell_get(cell->base.sheet, cell->pos.col - part->array.x, cell->pos.row - part->array.y);
    item.expr.reset(qdl_expr_ref(cell_is_array(corner)->array.corner_expr));
}

static void read_cell(Item &item, const Cell *cell, const QdlDateConventions *conv)
{
    if (!cell)
        return;
    if (cell_has_expr(cell)) {
        read_expression(item, cell);
        return;
    }
    if (cell_is_empty(cell))
        return;
    item.value.reset(value_dup(cell->value));
    switch (cell->value->type) {
    case VALUE_INTEGER:
    case VALUE_FLOAT:
        item.kind = kind_of_number(cell_get_format(cell));
        item.lacks_year = item.kind == Kind::DayDate && cell->value->fmt && style_format_lacks_year(cell->value->fmt);
        if (shows_time_alone(cell_get_format(cell)))
            item.unit = 1. / 24; // whole days wouldn't be seen
        break;
    case VALUE_BOOLEAN:
    case VALUE_ERROR: // such as "#N/A" for a reading that is missing
        item.kind = Kind::Copied;
        break;
    case VALUE_STRING:
        // Such a day is stored as text. It is counted as a date 400 years later, 1850 as 2250,
        // which works because the calendar repeats after 400 years, leap years included.
        // fill_value turns the result back through early_day_written.
        if (Value *day = early_day_read(cell->value->v_str->str, conv)) {
            item.value.reset(day);
            item.kind = kind_of_number(day->fmt);
            item.is_early = true;
            break;
        }
        item.kind = Kind::Text;
        item.parts = text_parts(cell->value->v_str->str);
        break;
    default:
        break;
    }
}

static bool joins(const Group &group, const Item &item)
{
    // A text has to make a series with the one right before it, else it begins a group of its own.
    // Early days stay apart from others, as their values are shifted.
    return group.kind == item.kind && group.items.back().is_early == item.is_early &&
           (item.kind != Kind::Text || TextSeries::through(group.items.back().parts, item.parts));
}

// ---- Steps

static bool date_of(GDate *date, const Item &item, const QdlDateConventions *conv)
{
    datetime_serial_to_g(date, datetime_serial_raw_to_serial(value_get_as_float(item.value.get())), conv);
    return g_date_valid(date);
}

static void join_years(std::vector<Item> &items, const QdlDateConventions *conv)
{
    // Goes from the last but one to the front, so that each day is joined to a neighbour whose own
    // year is already settled. A single item is left as it is.
    for (size_t i = items.size() - 1; i-- > 0;) {
        GDate date, next;
        if (!items[i].lacks_year || !date_of(&date, items[i], conv) || !date_of(&next, items[i + 1], conv))
            continue;
        const GDate typed = date;
        day_join_year(&date, next);
        const int moved = g_date_days_between(&typed, &date);
        if (moved == 0)
            continue;
        const Value *day = items[i].value.get();
        // Moved by whole days, so a time of day in a float survives. The new value has no format
        // yet and gets the old one, which find_format compares later.
        OwnedValue joined(day->type == VALUE_INTEGER ? value_new_int(value_get_as_int(day) + moved)
                                                     : value_new_float(value_get_as_float(day) + moved));
        value_set_fmt(joined.get(), day->fmt);
        items[i].value = std::move(joined);
    }
}

// Where days are shown, they count by days unless they go on by months; else the months or years that are shown count.
static void find_date_step(Group &group, const QdlDateConventions *conv)
{
    std::vector<GDate> days;
    bool valid = true;
    // Doesn't stop at an invalid date, so that `days` keeps one entry for each item.
    for (const Item &item : group.items)
        valid &= date_of(&days.emplace_back(), item, conv);
    // The step that find_step has set before stays: one month or year for a singleton, else none.
    if (!valid && group.kind != Kind::DayDate)
        return;
    // On one and the same day the difference of the values counts: 6:00 and 12:00 give a step of
    // 0.25, so the next is 18:00. Two equal values give 0 and are repeated.
    if (!valid || g_date_compare(&days.end()[-2], &days.back()) == 0) {
        group.kind = Kind::Number;
    } else if (group.kind == Kind::DayDate) {
        const std::optional<MonthSteps> found = month_steps(days);
        group.kind = found ? Kind::MonthDate : Kind::Number;
        group.months = found.value_or(MonthSteps());
    } else {
        // November 2023 and January 2024 give 1 * 12 + (1 - 11) = 2 months. Where years alone are
        // shown, the months are left out, since nobody sees them differ.
        const int years = g_date_get_year(&days.back()) - g_date_get_year(&days.end()[-2]),
                  months = int(g_date_get_month(&days.back())) - int(g_date_get_month(&days.end()[-2]));
        group.months.months = years * 12 + (group.kind == Kind::MonthDate ? months : 0);
    }
}

// From the first text that all later ones follow: "31 Mar" says that "30 Jun" and "30 Sep" are the ends of their months.
static void find_texts(Group &group)
{
    // text(0) is the item at which the series was found, and texts_ahead counts on from there.
    // With three texts in one series it is found at the second, the third matches text(1), and the
    // first filled cell gets text(2).
    for (size_t i = 1; i < group.items.size(); ++i)
        if (++group.texts_ahead;
            !group.texts || group.texts->text(group.texts_ahead) != value_peek_string(group.items[i].value.get())) {
            group.texts = TextSeries::through(group.items[i - 1].parts, group.items[i].parts);
            group.texts_ahead = 0;
        }
}

static void find_step(Group &group, bool singleton, const QdlDateConventions *conv)
{
    const Item &last = group.items.back();
    const Item *previous = group.items.size() > 1 ? &group.items.end()[-2] : nullptr;
    // Holds for a group of one: as a singleton 5 goes on with 6, otherwise the step is 0 and 5 is
    // repeated. Two or more numbers replace it below.
    group.step = singleton ? last.unit : 0;
    if (group.kind == Kind::Text) {
        if (previous)
            find_texts(group);
        else if (singleton)
            group.texts = TextSeries::from(last.parts);
        return;
    }
    if (group.kind == Kind::DayDate || group.kind == Kind::MonthDate || group.kind == Kind::YearDate) {
        group.months.months = !singleton ? 0 : group.kind == Kind::YearDate ? 12 : 1;
        // Has to come before the steps are measured, as it changes the values that they are
        // measured from.
        join_years(group.items, conv);
        if (previous)
            find_date_step(group, conv);
        else if (group.kind == Kind::DayDate)
            group.kind = Kind::Number;
    }
    if (group.kind != Kind::Number)
        return;
    // Whole numbers stay integers only if the step is whole too, which the unit of 1/24 for times
    // isn't.
    group.is_real =
        last.value->type == VALUE_FLOAT || last.unit < 1 || (previous && previous->value->type == VALUE_FLOAT);
    if (!previous)
        return;
    // Earlier items don't matter: 1, 2, 4 gives a step of 2 and goes on with 6.
    group.step = sum_without_noise(value_get_as_float(last.value.get()), -value_get_as_float(previous->value.get()));
    const bool is_time_of_day = last.unit < 1 && value_get_as_float(previous->value.get()) < 1;
    // "23:30" is 0.979 and "0:00" is 0, a step of -0.979; a day added makes it 0.021, half an
    // hour. From "10:00" to "9:00" the step is -0.042 and stays, so the times run backwards.
    if (is_time_of_day && group.step <= -0.5) // midnight lies between "23:30" and "0:00"
        group.step = sum_without_noise(group.step, 1);
}

// "$5" and "$7.25" go on with cents.
static void find_format(Group &group)
{
    Quantity all;
    bool are_alike = true;
    for (const Item &item : group.items) {
        if (!item.value || !value_type_is_number(item.value->type))
            return;
        all = quantity_result(QuantityOperation::ALIKE, all, quantity_of(item.value->fmt, item.value.get()));
        // Formats are compared by pointer. If they are all the same one, group.format stays null
        // and fill_value takes each item's own.
        are_alike &= item.value->fmt == group.items.front().value->fmt;
    }
    if (!are_alike)
        group.format.reset(quantity_format(all));
}

// ---- Continuing

static Value *number_value(double x, bool is_real)
{
    // A whole number beyond the range of int goes on as a float instead of overflowing.
    return is_real || x < INT_MIN || x > INT_MAX ? value_new_float(x) : value_new_int(int(x));
}

// Months and years count from the last date of the source, so that its day comes back after a shorter month.
static Value *date_value(const Group &group, int k, const QdlDateConventions *conv)
{
    const Item &last = group.items.back();
    const double raw = value_get_as_float(last.value.get());
    GDate date;
    if (!date_of(&date, last, conv))
        return value_dup(last.value.get());
    if (!month_steps_add(&date, group.months, k) || g_date_get_year(&date) < 1900)
        return value_new_error_NUM(nullptr);
    const int serial = datetime_g_to_serial(&date, conv);
    const double time = raw - std::floor(raw);
    // The time of day is carried over to each new date. Less than a millionth of a day counts as
    // none, and the date is then an integer.
    return time >= 1e-6 ? value_new_float(serial + time) : value_new_int(serial);
}

// What the k-th cell after the source gets, when the turn is at `item`.
static Value *continued(const Group &group, const Item &item, int k, const QdlDateConventions *conv)
{
    const Item &last = group.items.back();
    switch (group.kind) {
    case Kind::Text:
        return group.texts && !group.texts->stands_still()
                   ? value_new_string(group.texts->text(group.texts_ahead + k).c_str())
                   : value_dup(item.value.get());
    case Kind::Number:
        // Reckoned from the last source value each time, not from the cell before, so that
        // rounding errors don't add up. The first k is 1: after 2 and 4 it gives 4 + 1 * 2 = 6.
        return number_value(sum_without_noise(value_get_as_float(last.value.get()), k * group.step), group.is_real);
    case Kind::MonthDate:
    case Kind::YearDate:
        return date_value(group, k, conv);
    default:
        return value_dup(item.value.get());
    }
}

namespace
{

// One column or row of the block being filled.
class Line {
public:
    Line(Sheet *sheet, const std::vector<bool> &is_meant, bool singleton, int col_step, int row_step,
         const Range &target)
        : sheet(sheet), is_meant(is_meant), conv(workbook_date_conv(sheet->workbook)), singleton(singleton),
          col_step(col_step), row_step(row_step), target(target)
    {
    }

    // The source begins at `pos`, and the target behind it.
    void fill(CellPos pos, int source_length)
    {
        // Fixed before the walk, because `pos` can run past it when a merged region reaches beyond
        // the source.
        const CellPos source_end = {pos.col + col_step * source_length, pos.row + row_step * source_length};
        for (int walked = 0; walked < source_length;) {
            if (row_step && !is_meant[size_t(pos.row)]) {
                pos.row += row_step;
                ++walked;
                continue;
            }
            Item item = read_item(pos);
            walked += advance(pos, item);
            if (groups.empty() || !joins(groups.back(), item)) {
                groups.emplace_back();
                groups.back().kind = item.kind;
            }
            groups.back().items.push_back(std::move(item));
        }
        for (Group &group : groups) {
            find_step(group, singleton, conv);
            find_format(group);
        }

        pos = source_end;
        // Ends with the return below, once an item no longer fits into the target. Without a
        // group, when all rows of the source are passed over, there would be nothing to end it.
        for (int round = 0; !groups.empty(); ++round)
            for (const Group &group : groups)
                for (size_t i = 0; i < group.items.size(); ++i) {
                    const Item &item = group.items[i];
                    Range place = place_of(item, pos);
                    // Moves on row by row until the whole place is free of rows that are passed
                    // over. The target is tested first, which keeps the row within `is_meant`.
                    for (; row_step && range_contained(&place, &target) && holds_filtered_row(place);
                         place = place_of(item, pos))
                        pos.row += row_step;
                    if (!range_contained(&place, &target))
                        return;
                    // Each group counts its own cells. After 1, 3 and a text "x" without a series,
                    // the numbers get k = 1, 2 in the first round and 3, 4 in the second: 5, 7, x,
                    // 9, 11, x.
                    fill_place(place, group, item, round * int(group.items.size()) + int(i) + 1);
                    advance(pos, item);
                }
    }

private:
    int advance(CellPos &pos, const Item &item) const
    {
        const int length = col_step ? item.cols : item.rows;
        pos.col += col_step * length;
        pos.row += row_step * length;
        return length;
    }

    // The walk comes to a merged region from either end; what it holds stands in its top left cell.
    Range place_of(const Item &item, const CellPos &pos) const
    {
        // Going left from column 5, a region three columns wide has its corner at 5 - 2 = 3 and
        // covers 3 to 5.
        const CellPos corner = {pos.col - (col_step < 0 ? item.cols - 1 : 0),
                                pos.row - (row_step < 0 ? item.rows - 1 : 0)};
        return {corner, {corner.col + item.cols - 1, corner.row + item.rows - 1}};
    }

    bool holds_filtered_row(const Range &place) const
    {
        for (int row = place.start.row; row <= place.end.row; ++row)
            if (!is_meant[size_t(row)])
                return true;
        return false;
    }

    Item read_item(const CellPos &pos) const
    {
        Item item;
        CellPos corner = pos;
        const Range *merged = sheet_merge_contains_pos(sheet, &pos);
        // A region counts for the line that holds its first row or column. The other lines that
        // cross it read single cells, so it isn't merged again for each of them.
        if (merged && (col_step ? merged->start.row == pos.row : merged->start.col == pos.col)) {
            item.cols = range_width(merged);
            item.rows = range_height(merged);
            corner = merged->start;
        }
        item.style.reset(mstyle_ref(sheet_style_get(sheet, corner.col, corner.row)));
        read_cell(item, sheet_cell_get(sheet, corner.col, corner.row), conv);
        return item;
    }

    void fill_place(const Range &place, const Group &group, const Item &item, int k)
    {
        const auto [col, row] = place.start;
        if (sheet_style_get(sheet, col, row) != item.style.get())
            sheet_style_set_pos(sheet, col, row, mstyle_ref(item.style.get()));
        if (group.kind == Kind::Expression)
            fill_expression(place.start, item);
        else if (group.kind != Kind::Empty)
            fill_value(place.start, group, item, k);
        else if (Cell *cell = sheet_cell_get(sheet, col, row))
            sheet_cell_remove(sheet, cell, false);
        if (!range_is_singleton(&place))
            (void)sheet_merge_add(sheet, &place, true, nullptr);
    }

    void fill_value(const CellPos &pos, const Group &group, const Item &item, int k)
    {
        Value *value = continued(group, item, k, conv);
        // The group's format goes before one that the value brought along. Without either, the
        // value takes that of the item whose turn it is.
        if (group.format || !value->fmt)
            value_set_fmt(value, group.format ? group.format.get() : item.value->fmt);
        if (item.is_early)
            value = early_day_written(OwnedValue(value).get(), conv);
        cell_set_value(sheet_cell_fetch(sheet, pos.col, pos.row), value);
    }

    void fill_expression(const CellPos &pos, const Item &item)
    {
        if (item.array_cols) {
            fill_array(pos, item);
            return;
        }
        const QdlExprRewriteInfo to_here = {.kind = QDL_EXPR_REWRITE_RELOCATE, .pos = {pos, sheet, nullptr}};
        // Null means that moving changes nothing in the expression, and the cell then gets the
        // source's own.
        const OwnedExpr rewritten(qdl_expr_rewrite(item.expr.get(), &to_here));
        cell_set_expr(sheet_cell_fetch(sheet, pos.col, pos.row), rewritten ? rewritten.get() : item.expr.get());
    }

    // The whole block at once, cut to what is being filled, which ends where a filter hides rows. Its other cells are there
    // when their turn comes.
    void fill_array(const CellPos &pos, const Item &item)
    {
        if (cell_is_array(sheet_cell_get(sheet, pos.col, pos.row)))
            return;
        // The corner can lie before the target, when the fill begins in the middle of an array;
        // the intersection cuts that part off.
        const CellPos corner = {pos.col - item.array_place.col, pos.row - item.array_place.row};
        Range block = {corner, {corner.col + item.array_cols - 1, corner.row + item.array_rows - 1}};
        range_intersection(&block, &block, &target);
        // From pos.row towards `end`, stopping before a row that is passed over: with rows 10 to
        // 14 and 13 hidden, a block begun at 10 ends at 12. Row 14 gets a block of its own when
        // the walk comes there.
        const auto end_of_run = [&](int step, int end) {
            int row = pos.row;
            while (row != end && is_meant[size_t(row + step)])
                row += step;
            return row;
        };
        block = {{block.start.col, end_of_run(-1, block.start.row)}, {block.end.col, end_of_run(1, block.end.row)}};
        cell_set_array_formula(sheet, block.start.col, block.start.row, block.end.col, block.end.row,
                               qdl_expr_ref(item.expr.get()));
    }

    Sheet *sheet;
    const std::vector<bool> &is_meant; // for each row
    const QdlDateConventions *conv;
    bool singleton;
    // One of them is 0, the other 1 or -1.
    int col_step, row_step;
    Range target; // all lines
    std::vector<Group> groups;
};

} // namespace

// The side at which the source begins, if its line there belongs to the frame of a table: there is none between it and the target.
static MStyleElementType side_of_frame(const Sheet *sheet, const CellPos &last, const CellPos &next)
{
    // Filling down, `side` is the top and `opposite` the bottom. The edge between source and
    // target may be drawn by either cell, so the bottom of the one and the top of the other are
    // both looked at.
    const bool by_column = last.col == next.col, is_forward = last.col < next.col || last.row < next.row;
    const MStyleElementType first = by_column ? MSTYLE_BORDER_TOP : MSTYLE_BORDER_LEFT,
                            second = by_column ? MSTYLE_BORDER_BOTTOM : MSTYLE_BORDER_RIGHT,
                            side = is_forward ? first : second, opposite = is_forward ? second : first;
    const bool has_line = style_has_line(sheet_style_get(sheet, last.col, last.row), opposite) ||
                          style_has_line(sheet_style_get(sheet, next.col, next.row), side);
    return has_line ? MSTYLE_ELEMENT_UNSET : side;
}

void sheet_autofill(Sheet *sheet, bool singleton, int base_col, int base_row, int w, int h, int end_col, int end_row,
                    const ColRowIndexList *rows)
{
    g_return_if_fail(IS_SHEET(sheet));
    std::vector<bool> is_meant(SHEET_MAX_ROWS);
    for (const auto &[first, last] : rows ? *rows : sheet_rows_seen(sheet, 0, SHEET_MAX_ROWS - 1))
        std::fill(is_meant.begin() + first, is_meant.begin() + last + 1, true);
    // The base is the corner of the source that is farthest from the end of the fill, so going up
    // or left it is the bottom or right one.
    const int direction = base_col > end_col || base_row > end_row ? -1 : 1; // up or to the left
    // If the source's width already reaches end_col, the fill runs along the columns: base_col 2
    // and w 3 with end_col 4. Otherwise it runs along the rows.
    const bool by_column = base_col + direction * (w - 1) == end_col;
    const int length = by_column ? h : w, lines = by_column ? w : h;

    const CellPos first =
        by_column ? CellPos{base_col, base_row + direction * h} : CellPos{base_col + direction * w, base_row};
    const CellPos last = by_column ? CellPos{end_col, end_row} : CellPos{end_col, base_row + direction * (h - 1)};
    // With base_row 0, h 2 and end_row 1, the first cell to fill is row 2 and the last row 1:
    // nothing is left to do.
    if ((last.col - first.col) * direction < 0 || (last.row - first.row) * direction < 0)
        return; // the source ends where the fill does
    Range target = {first, last};
    range_normalize(&target);
    // The styles and the side of the frame are taken before any Line runs, since fill_place
    // overwrites styles in the target.
    const StyleList before = sheet_style_get_list(sheet, &target);
    const CellPos source =
        by_column ? CellPos{first.col, first.row - direction} : CellPos{first.col - direction, first.row};
    const MStyleElementType side = side_of_frame(sheet, source, first);
    for (int i = 0; i < lines; ++i) {
        const CellPos start =
            by_column ? CellPos{base_col + direction * i, base_row} : CellPos{base_col, base_row + direction * i};
        if (by_column || is_meant[size_t(start.row)])
            Line(sheet, is_meant, singleton, by_column ? 0 : direction, by_column ? direction : 0, target)
                .fill(start, length);
    }
    sheet_lines_restore(sheet, target, before, {side}); // a formula that is filled down a table changes none of them
}
