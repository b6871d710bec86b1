#include "core/file/text_cells.h"

#include "core/format/captured_date.h"
#include "core/format/format_render.h"
#include "core/format/recognise.h"
#include "core/format/typed_digits.h"
#include "core/sheet/cell_store.h"
#include "core/style/sheet_style.h"
#include "core/workbook/workbook.h"

#include <algorithm>
#include <array>

// ---- Digits

namespace
{
// Where the fields of a column show such digits, the cells get the format as well: who corrects "01067" types its zero again.
class DigitColumns {
public:
    // Row by row; `format` is what the field's value brought, or null.
    void add(int col, int row, std::string_view text, StyleFormat *format);
    std::vector<std::pair<Range, OwnedFormat>> runs;

private:
    std::array<size_t, SHEET_MAX_COLS> open = {}; // behind the run of each column that may go on; 0: none
};
} // namespace

void DigitColumns::add(int col, int row, std::string_view text, StyleFormat *format)
{
    size_t &last = open[size_t(col)];
    if (format && is_digits_format(format)) {
        if (last && runs[last - 1].second.get() == format) {
            runs[last - 1].first.end.row = row;
            return;
        }
        runs.emplace_back(Range{{col, row}, {col, row}}, OwnedFormat(style_format_ref(format)));
        last = runs.size();
    } else if (last && !(are_digits(text) && text.size() == runs[last - 1].second->format.size())) {
        last = 0; // after "01067", "10115" looks the same either way
    }
}

// ---- Fields

// "16:9" and "2:1" are no times, which have two digits behind the colon.
static bool is_ratio(const std::string &text)
{
    const size_t colon = text.find(':');
    return colon != std::string::npos && text.size() == colon + 2 && are_digits(text.substr(0, colon)) &&
           are_digits(text.substr(colon + 1));
}

// "10:11:12.123456": times are shown and saved in thousandths.
static bool exceeds_times(const std::string &text)
{
    constexpr size_t SECONDS = 3, THOUSANDTHS = 3;
    const size_t point = text.rfind('.');
    return point != std::string::npos && point >= SECONDS && text[point - SECONDS] == ':' &&
           text.size() - point - 1 > THOUSANDTHS && are_digits(std::string_view(text).substr(point + 1));
}

// "1E5" is the number of a part; programs write a hundred thousand as "1E+05".
static bool is_code(std::string_view text)
{
    const size_t e = text.find_first_of("eE");
    return e != std::string_view::npos && are_digits(text.substr(0, e)) && are_digits(text.substr(e + 1));
}

// "1500000000000000000" would be written back as 1.5e+18.
static bool gets_exponent(std::string_view text)
{
    constexpr size_t LONGEST = 16;
    text.remove_prefix(text.starts_with('-'));
    return text.size() > LONGEST && are_digits(text);
}

// "2004-12-24T18:30:00Z", as instruments write the time. The cell goes on showing all of it. Null for any other text.
static Value *timestamp_value(const std::string &text, const QdlDateConventions *date_conv)
{
    constexpr size_t T = 10, SHORTEST = 16;
    if (text.size() < SHORTEST || text[T] != 'T' || !are_digits(std::string_view(text).substr(0, 4)))
        return nullptr;
    const bool is_utc = text.ends_with('Z');
    std::string plain = text.substr(0, text.size() - is_utc), format = "yyyy-mm-dd\"T\"hh:mm";
    plain[T] = ' ';
    if (plain.size() > SHORTEST)
        format += plain.size() > SHORTEST + 3 ? ":ss." + std::string(plain.size() - SHORTEST - 4, '0') : ":ss";
    OwnedValue value(format_match_number(plain.c_str(), nullptr, date_conv));
    const OwnedFormat shown(style_format_new_XL((format + (is_utc ? "\"Z\"" : "")).c_str(), false));
    if (!value || format_value(shown.get(), value.get(), nullptr, -1, date_conv) != text)
        return nullptr;
    value_set_fmt(value.get(), shown.get());
    return value.release();
}

bool stf_is_timestamp_format(const StyleFormat *format)
{
    return format->format.starts_with("yyyy-mm-dd\"T\"");
}

// "10-12" and "12/14"
static bool is_pair(const std::string &text)
{
    constexpr size_t LONGEST = 2;
    const size_t mark = text.find_first_of("/-");
    return mark != text.npos && mark <= LONGEST && text.size() - mark - 1 <= LONGEST &&
           are_digits(text.substr(0, mark)) && are_digits(text.substr(mark + 1));
}

// "8-11" is a size or a result where days are written with other marks: nobody wrote a year.
static bool is_no_day(const std::string &text)
{
    return is_pair(text) && text.find('-') != text.npos &&
           style_format_default_date()->format.find('-') == std::string::npos;
}

// Shows "5/6" as it stands in its text, and goes into a file as such: it may be a size.
static void keep_form(Value *day, const std::string &text)
{
    const std::string &typed = day->fmt->format;
    const size_t mark = text.find_first_of("/-");
    const auto piece = [&](char letter, size_t at) { return std::string(text[at] == '0' ? 2 : 1, letter); };
    const bool is_day_first = typed.find('d') < typed.find('m');
    const std::string form =
        piece(is_day_first ? 'd' : 'm', 0) + '"' + text[mark] + '"' + piece(is_day_first ? 'm' : 'd', mark + 1);
    value_set_fmt(day, OwnedFormat(style_format_new_XL(form.c_str(), false)).get());
}

bool stf_is_pair_format(const StyleFormat *format)
{
    return format->format.find('y') == std::string::npos &&
           (format->format.find("\"/\"") != std::string::npos || format->format.find("\"-\"") != std::string::npos);
}

static Value *field_value(const std::string &text, StyleFormat *format, const QdlDateConventions *date_conv)
{
    if (exceeds_times(text) || is_ratio(text) || is_code(text) || gets_exponent(text))
        return value_new_string(text.c_str());
    const bool is_general = !format || style_format_is_general(format);
    if (is_general) {
        if (is_no_day(text))
            return value_new_string(text.c_str());
        if (Value *time = timestamp_value(text, date_conv))
            return time;
    }
    Value *value = format_match(text.c_str(), format, date_conv);
    if (!value)
        return value_new_string(text.c_str());
    if (is_general && is_pair(text) && value->fmt && style_format_is_date(value->fmt))
        keep_form(value, text);
    if (text[0] == '\'') { // it marks digits as a text, but belongs to "'s-Hertogenbosch"
        const OwnedValue marked(format_match(text.c_str() + 1, nullptr, date_conv));
        if (!marked || marked->type == VALUE_STRING || marked->type == VALUE_EMPTY) {
            value_release(value);
            return value_new_string(text.c_str());
        }
    }
    return value;
}

// ---- Days

// "05/12/2026" for "12/05/2026"; empty for what isn't such a day, with or without a time.
static std::string with_day_and_month_exchanged(const std::string &text)
{
    const size_t first = std::string_view(text).substr(0, 3).find_first_of("/-");
    const size_t second = first == std::string::npos ? first : text.find(text[first], first + 1);
    if (second == std::string::npos || second > first + 3)
        return "";
    const std::string one = text.substr(0, first), other = text.substr(first + 1, second - first - 1);
    const std::string year = text.substr(second + 1, text.find(' ', second) - second - 1);
    const bool has_year = are_digits(year) && (year.size() == 4 || (year.size() == 2 && text[first] == '/'));
    return has_year && are_digits(one) && are_digits(other) ? other + text[first] + one + text.substr(second) : "";
}

namespace
{
// The days of a column are read in one order: in that of the country, unless only the other one has all of them. Where either has,
// it follows the columns beside it: who writes 23/12/2026 there means the 5th of December by 05/12/2026. Two numbers alone, as
// "10-12", are a day only where nearly all of their column are: not beside "45-47".
class DayColumns {
public:
    // The cell has the text's value already, as it is read here.
    void add(int col, Cell *cell, const std::string &text);
    void settle(const QdlDateConventions *date_conv) const; // when all rows are read

private:
    struct Column {
        bool exist_here = true;
        std::vector<std::pair<Cell *, std::string>> exchanged;
        size_t no_days = 0; // among the pairs
        std::vector<std::pair<Cell *, std::string>> pairs;
    };
    // Empty where a day doesn't exist in the other order.
    static std::vector<OwnedValue> read_exchanged(const Column &column, const QdlDateConventions *date_conv);
    std::vector<Column> columns;
};
} // namespace

void DayColumns::add(int col, Cell *cell, const std::string &text)
{
    std::string exchanged = with_day_and_month_exchanged(text);
    if (exchanged.empty() && !is_pair(text))
        return;
    columns.resize(std::max(columns.size(), size_t(col) + 1));
    if (exchanged.empty()) {
        columns[size_t(col)].no_days += cell->value->type == VALUE_STRING;
        columns[size_t(col)].pairs.emplace_back(cell, text);
        return;
    }
    columns[size_t(col)].exist_here &= cell->value->type != VALUE_STRING;
    columns[size_t(col)].exchanged.emplace_back(cell, std::move(exchanged));
}

std::vector<OwnedValue> DayColumns::read_exchanged(const Column &column, const QdlDateConventions *date_conv)
{
    std::vector<OwnedValue> days;
    for (const auto &[cell, text] : column.exchanged)
        if (days.emplace_back(field_value(text, nullptr, date_conv))->type == VALUE_STRING)
            return {};
    return days;
}

// Each day is in its nearest year. Where they don't follow one another then, but lie more than half a year apart, they are neither a
// season's programme nor a list over New Year, but perhaps marks from "5/10" to "9/10": then all are in the present one.
static void join_years(const std::vector<std::pair<Cell *, std::string>> &pairs, const QdlDateConventions *date_conv)
{
    constexpr int HALF_A_YEAR = 183;
    std::vector<int> days;
    for (const auto &[cell, text] : pairs)
        if (cell->value->type != VALUE_STRING)
            days.push_back(value_get_as_int(cell->value));
    if (std::ranges::is_sorted(days) || std::ranges::max(days) <= std::ranges::min(days) + HALF_A_YEAR)
        return;
    for (const auto &[cell, text] : pairs)
        if (GDate day; datetime_value_to_g(&day, cell->value, date_conv) &&
                       g_date_valid_dmy(g_date_get_day(&day), g_date_get_month(&day), GDateYear(present_year()))) {
            g_date_set_year(&day, GDateYear(present_year()));
            Value *value = value_new_int(datetime_g_to_serial(&day, date_conv));
            value_set_fmt(value, cell->value->fmt);
            cell_assign_value(cell, value);
        }
}

void DayColumns::settle(const QdlDateConventions *date_conv) const
{
    for (const Column &column : columns) {
        const bool are_days = column.no_days * 10 <= column.pairs.size(); // but for a slip
        for (const auto &[cell, text] : column.pairs)
            if (!are_days && cell->value->type != VALUE_STRING)
                cell_assign_value(cell, value_new_string(text.c_str()));
        if (are_days)
            join_years(column.pairs, date_conv);
    }
    if (std::ranges::all_of(columns, &Column::exist_here))
        return;
    std::vector<std::vector<OwnedValue>> days;
    bool some_only_here = false, some_only_exchanged = false;
    for (const Column &column : columns) {
        days.push_back(read_exchanged(column, date_conv));
        some_only_here |= column.exist_here && days.back().size() < column.exchanged.size();
        some_only_exchanged |= !column.exist_here && !days.back().empty();
    }
    for (size_t col = 0; col < columns.size(); ++col)
        if (!columns[col].exist_here || (some_only_exchanged && !some_only_here))
            for (size_t i = 0; i < days[col].size(); ++i)
                cell_assign_value(columns[col].exchanged[i].first, days[col][i].release());
}

// ---- Rows

static bool is_imported(const StfParseOptions *po, size_t column)
{
    return column >= po->columns.size() || po->columns[column].is_imported;
}

bool stf_parse_sheet(StfParseOptions *parseoptions, std::string_view data, Sheet *sheet, int start_col, int start_row,
                     const std::function<void()> &row_done)
{
    g_return_val_if_fail(parseoptions != nullptr, false);
    g_return_val_if_fail(IS_SHEET(sheet), false);
    const TypingLocale locale(parseoptions->locale ? parseoptions->locale->c_str() : nullptr);
    DigitColumns digits;
    DayColumns days;
    const auto put = [&](int col, int row, const std::string &text) {
        Cell *cell = sheet_cell_fetch(sheet, col, row);
        if (text[0] == '=')
            return cell_set_text(cell, text.c_str());
        StyleFormat *format = mstyle_get_format(cell_get_mstyle(cell));
        Value *value = field_value(text, format, cell_date_conv(cell));
        digits.add(col, row, text, value->fmt);
        cell_set_value(cell, value);
        if (style_format_is_general(format))
            days.add(col, cell, text);
    };
    int row = start_row;
    const bool parsed = stf_parse_each_row(parseoptions, data, [&](const StfRow &cells) {
        if (row >= SHEET_MAX_ROWS) {
            parseoptions->rows_dropped = true;
            return false;
        }
        int col = start_col;
        for (size_t i = 0; i < cells.size(); ++i) {
            if (!is_imported(parseoptions, i))
                continue;
            if (col >= SHEET_MAX_COLS) {
                if (!parseoptions->columns_dropped)
                    g_warning("There are more columns of data than there is room for in the sheet.  Extra columns will "
                              "be ignored.");
                parseoptions->columns_dropped = true;
                break;
            }
            if (cells[i].size() > VALUE_LONGEST_TEXT) {
                parseoptions->has_too_long_text = true;
                return false;
            }
            if (!cells[i].empty())
                put(col, row, cells[i]);
            ++col;
        }
        ++row;
        if (row_done)
            row_done();
        return true;
    });
    days.settle(workbook_date_conv(sheet->workbook));
    for (const auto &[range, format] : digits.runs)
        sheet_style_apply_range(sheet, &range, mstyle_new_with_format(format.get()));
    return parsed;
}

CellRegion *stf_parse_region(StfParseOptions *parseoptions, std::string_view data, const Sheet *sheet,
                             const CellPos &corner)
{
    g_return_val_if_fail(parseoptions != nullptr, nullptr);
    const TypingLocale locale(parseoptions->locale ? parseoptions->locale->c_str() : nullptr);
    const QdlDateConventions *date_conv = sheet ? workbook_date_conv(sheet->workbook) : nullptr;
    // Of the column, where one was chosen, else of the cell.
    const auto format_at = [&](size_t column, int col, int row) -> StyleFormat * {
        StyleFormat *chosen =
            column < parseoptions->columns.size() ? parseoptions->columns[column].format.get() : nullptr;
        if (chosen && !style_format_is_general(chosen))
            return chosen;
        const CellPos pos = {corner.col + col, corner.row + row};
        return sheet && pos.col < SHEET_MAX_COLS && pos.row < SHEET_MAX_ROWS
                   ? mstyle_get_format(sheet_style_get(sheet, pos.col, pos.row))
                   : nullptr;
    };
    DigitColumns digits;
    DayColumns days;
    OwnedRegion region(cellregion_new(nullptr));
    region->cols = 1;
    region->rows = 0;
    const bool parsed = stf_parse_each_row(parseoptions, data, [&](const StfRow &cells) {
        int col = 0;
        for (size_t i = 0; i < cells.size(); ++i) {
            if (!is_imported(parseoptions, i))
                continue;
            if (cells[i].size() > VALUE_LONGEST_TEXT) {
                parseoptions->has_too_long_text = true;
                return false;
            }
            Owned<Cell, cell_destroy> cell(cell_new());
            cell->pos = {col, region->rows};
            StyleFormat *format = format_at(i, col, region->rows);
            cell->value = field_value(cells[i], format, date_conv);
            if (!format || style_format_is_general(format))
                days.add(col, cell.get(), cells[i]);
            if (col < SHEET_MAX_COLS)
                digits.add(col, region->rows, cells[i], cell->value->fmt);
            region->content.push_back({col++, region->rows, std::move(cell), {}});
        }
        region->cols = std::max(region->cols, col);
        ++region->rows;
        return true;
    });
    days.settle(date_conv);
    for (const auto &[range, format] : digits.runs)
        region->partial_styles.push_back({range, OwnedStyle(mstyle_new_with_format(format.get()))});
    return parsed && !parseoptions->has_too_long_text ? region.release() : nullptr;
}
