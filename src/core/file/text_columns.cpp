/*
 * Gathers the fields of each column while a text is read, then changes the cells whose value looks
 * wrong beside the others. add() takes one field at a time, notes facts about its column and lists
 * the cell with its text under what it may be. settle() weighs these lists when all fields are in:
 * first column by column, then for signs and for the order of day and month, where columns decide
 * together. It changes cells by reading the kept texts again or by putting them back as strings.
 * The lists hold bare pointers, so the cells must stay where they are between the two calls.
 */
#include "core/file/text_columns.h"

#include "core/file/text_field.h"
#include "core/file/text_forms.h"
#include "core/format/captured_date.h"
#include "core/format/format_parts.h"
#include "core/format/recognise.h"
#include "core/format/typed_date.h"
#include "core/format/typed_digits.h"
#include "core/format/typed_number.h"
#include "core/sheet/cell.h"

#include <algorithm>
#include <bit>

// A string here means that the field could not be read as anything else alone, or that a step of
// settle has made it a text since. So the answer may change while settle runs.
static bool is_text(const Cell *cell)
{
    return cell->value->type == VALUE_STRING;
}

// "05/12/2026" for "12/05/2026"; empty for what isn't such a day, with or without a time.
static std::string with_day_and_month_exchanged(const std::string &text)
{
    // The first mark must be among the first three characters, so "2026/12/05" gives nothing. For
    // "05/12/2026" first is 2 and second is 5, which makes "12" + "/" + "05" + "/2026". A time
    // behind the year comes along with the last piece.
    const size_t first = std::string_view(text).substr(0, 3).find_first_of("/-");
    const size_t second = first == std::string::npos ? first : text.find(text[first], first + 1);
    if (second == std::string::npos || second > first + 3)
        return "";
    const std::string one = text.substr(0, first), other = text.substr(first + 1, second - first - 1);
    // Without a space the length is far too large, and substr cuts it at the end of the text.
    const std::string year = text.substr(second + 1, text.find(' ', second) - second - 1);
    // Two digits count as a year only between slashes, so "05-12-26" gives nothing here and is
    // left to shape_of.
    const bool has_year = are_digits(year) && (year.size() == 4 || (year.size() == 2 && text[first] == '/'));
    return has_year && are_digits(one) && are_digits(other) ? other + text[first] + one + text.substr(second) : "";
}

// "20.1." and "20 Jan"
static bool lacks_year(const Cell *cell)
{
    const Value *value = cell->value;
    return value->type == VALUE_INTEGER && value->fmt && style_format_lacks_year(value->fmt);
}

// "Dec 14", which is a month where days stand before theirs
static bool may_be_named_day(const Cell *cell, std::string_view text)
{
    constexpr size_t DAY = 2;
    const StyleFormat *format = cell->value->fmt;
    // Counts the digits at the end: "Dec 14" has 6 characters and its last other one at 3, so 6 -
    // 3 - 1 = 2. "Dec 2014" gives 4 and stays a month.
    return format && style_format_lacks_day(format) && text.size() - text.find_last_not_of("0123456789") - 1 == DAY;
}

// Unlike 13/2 where the month comes first. The 30th of February is but a slip.
static bool has_month(const std::string &pair)
{
    constexpr int MONTHS = 12;
    // The month is the number before the mark or the one behind it, as the country has it. atoi
    // stops at the mark, so "12/5" gives 12 or 5.
    return atoi(&pair[format_month_before_day() ? 0 : pair.find_first_of("/-") + 1]) <= MONTHS;
}

// "." for "1.2.10" and "01.12.", "-" for "15-5-11" and "y-" for "2020-9-1", which may be days; empty for others, also for "7.8.1895".
static std::string shape_of(std::string_view text)
{
    constexpr size_t YEAR = 4;
    const size_t first = text.find_first_of("./-");
    if (first == text.npos || first == 0)
        return "";
    const char mark = text[first];
    // At most three characters may follow the last mark, which keeps out years of four digits
    // behind it. "01.12." passes, as nothing follows its last point.
    const bool may_be_day = text.size() - text.rfind(mark) <= YEAR && std::ranges::count(text, mark) > 1 &&
                            text.find(std::string(2, mark)) == text.npos && (mark == '.' || !text.ends_with(mark)) &&
                            text.find_first_not_of(std::string("0123456789") + mark) == text.npos;
    // The mark is the last character of the shape, with or without "y", and against_days takes it
    // from there.
    return may_be_day ? (first == YEAR ? "y" : "") + std::string(1, mark) : "";
}

// How much a text tells that its column has no days: "1.2.9" is none, "44.09.40", "01.13." and "3.12.26." may be slips, and "29.02." waits
// for its year. Other countries write "12/25/26" and "52-06-19", but nobody "12.25.26".
static size_t against_days(const std::string &numbered, const std::string &shape)
{
    constexpr int DAYS = 31, MONTHS = 12, CENTURY = 100;
    const char mark = shape.back();
    const bool has_year_first = shape.starts_with('y');
    const bool has_one_digit_year =
        !has_year_first && numbered[numbered.size() - 2] == mark && !numbered.ends_with(mark);
    // are_no_days wants a sum above 1, so one field of weight 2 can reach it alone, while those of
    // weight 1 need a second.
    if (has_one_digit_year || std::ranges::count(numbered, mark) > 2)
        return 2;
    // shape_of lets in only texts with two marks or more, so both are found. In "01.12." third is
    // the end of the string, where atoi gives 0.
    const size_t second = numbered.find(mark) + 1, third = numbered.find(mark, second) + 1;
    const int one = atoi(numbered.c_str()), two = atoi(&numbered[second]), three = atoi(&numbered[third]);
    if (mark == '.')
        return one > DAYS || two > MONTHS || (one > 0 && two == 0);
    const auto are_day_and_month = [](int a, int b) { return std::min(a, b) <= MONTHS && std::max(a, b) <= DAYS; };
    // Either the first two numbers or the last two must be a day and a month, in whichever order:
    // "12/25/26" passes by 12 and 25, "52-06-19" by 6 and 19. "15-45-60" fails both ways and
    // weighs 1.
    return !are_day_and_month(one, two) && !((has_year_first || one < CENTURY) && are_day_and_month(two, three));
}

// "50-99" and "1.000-9.999", but no days
static bool is_range(std::string_view text)
{
    // The split is at the first dash and neither part may hold another, so "2020-9-1" fails by its
    // second part, "9-1".
    const size_t dash = text.find('-');
    const auto is_number = [](std::string_view part) {
        return !part.empty() && part.find_first_not_of("0123456789., ") == part.npos &&
               std::ranges::count_if(part, [](char c) { return c == '.' || c == ','; }) < 2;
    };
    return dash != text.npos && g_ascii_isdigit(text[0]) && g_ascii_isdigit(text.back()) &&
           is_number(text.substr(0, dash)) && is_number(text.substr(dash + 1));
}

// Of "300-" and "1.200" the digits; empty for what has others than those.
static std::string digits_of(std::string number)
{
    if (number.ends_with('-'))
        number.pop_back();
    // Removes the mark wherever it stands: with a point for thousands "1.200-" has become "1.200"
    // above and is "1200" in the end. An empty mark must be skipped, because find would match it
    // forever.
    const auto erase = [&](std::string_view mark) {
        for (size_t at; !mark.empty() && (at = number.find(mark)) != std::string::npos;)
            number.erase(at, mark.size());
    };
    std::ranges::for_each(SPACES, erase);
    erase(format_get_thousand());
    return are_digits(number) ? number : "";
}

// "300-" and "1.200-", unlike the mark "2-" and the years "2019-"
static bool is_large_amount(const std::string &digits)
{
    constexpr size_t SHORTEST = 3, YEAR = 4;
    // Amounts from 1900 to 2099 are taken for years as well, so the column needs other evidence
    // than those.
    const bool is_year = digits.size() == YEAR && (digits.starts_with("19") || digits.starts_with("20"));
    return digits.size() >= SHORTEST && !is_year;
}

// "1,892,122", unlike the version "1,2,3"
static bool has_two_groups(std::string_view number, char mark)
{
    constexpr size_t GROUP = 3;
    const size_t first = number.find(mark);
    if (first == 0 || first > GROUP || std::ranges::count(number, mark) != 2) // an address has more
        return false;
    // Each step must land on a mark with three digits behind it: in "1,892,122" at 1 and 5, and it
    // ends at 9, the length.
    for (size_t at = first; at < number.size(); at += GROUP + 1)
        if (number[at] != mark || number.size() - at <= GROUP || !are_digits(number.substr(at + 1, GROUP)))
            return false;
    return are_digits(number.substr(0, first));
}

// Sorts a field by its last point or comma. Behind the country's decimal mark three digits may be
// thousands from elsewhere. Behind the other mark, a text speaks against thousands, and a number
// is listed as doubtful. settle turns the doubtful ones into texts where the column speaks against
// them.
void TextColumns::add_number(Column &column, Cell *cell, const std::string &text)
{
    constexpr size_t THOUSANDTHS = 4; // ".500"; "1,250.00" is but a slip
    // The bool counts as 0 or 1, so just a leading minus is dropped. The lists keep the text with
    // it.
    const std::string size = text.substr(text.starts_with('-'));
    const size_t mark = size.find_last_of(".,");
    if (mark == size.npos || !are_digits(size.substr(mark + 1)))
        return;
    std::string whole = size.substr(0, mark);
    // With a decimal comma "1,250" is listed under thousandths, while "1,892,122", if it stayed a
    // text, sets has_millions.
    if (const char decimal = format_get_decimal()[0]; size[mark] == decimal) {
        if (size.size() - mark == THOUSANDTHS && are_digits(whole))
            column.thousandths.emplace_back(cell, text);
        column.has_millions |= is_text(cell) && has_two_groups(size, decimal);
        return;
    }
    const bool has_groups = std::erase(whole, format_get_decimal()[0]) > 0; // "1,250.500" in Germany
    if (!are_digits(whole) || (has_groups && size.size() - mark != THOUSANDTHS))
        return;
    if (is_text(cell)) {
        // One text of this kind decides for the whole column. Others, such as "21.5", are only
        // counted, and a few of them may pass as slips.
        column.has_fraction |= has_groups || whole == "0";
        ++column.no_thousands;
    } else {
        column.thousands.emplace_back(cell, text);
    }
}

// With the year first, as every country may write it, it tells nothing.
static bool has_other_order(const StyleFormat *format)
{
    // A format without a year passes too, since find then gives npos, which lies above both
    // places. If day or month is lacking, the larger one is npos and the answer is no.
    const size_t day = format->format.find('d'), month = format->format.find('m');
    return style_format_is_date(format) && std::max(day, month) != std::string::npos &&
           format->format.find('y') > std::max(day, month) && format->format.find("mmm") == std::string::npos &&
           (day < month) == format_month_before_day();
}

// Only notes what a field says; no cell changes yet. The long chain of branches gives a field to
// the first that fits, so the narrow ones must stand before add_number, which takes what is left.
void TextColumns::add(int col, Cell *cell, const std::string &text, const StyleFormat *chosen)
{
    // Grows to the highest column seen. One that short rows skip keeps its defaults, and settle
    // finds nothing to do there. The reference below holds only until the next call, which may
    // move the columns.
    columns.resize(std::max(columns.size(), size_t(col) + 1));
    Column &column = columns[size_t(col)];
    column.is_exchanged |= !has_country && chosen && has_other_order(chosen);
    column.has_number |= cell_is_number(cell) && !(cell->value->fmt && style_format_is_date_or_time(cell->value->fmt));
    column.are_days |= chosen && style_format_is_date(chosen);
    if (const std::string digits = digits_of(text); !digits.empty()) {
        constexpr size_t LONGEST = 31;
        // "1.200-" has 4 digits and a dash but 6 characters, so it sets bit 0, while "300-" sets
        // bit 3. All counts from 31 up share the last bit, as a larger shift wouldn't fit the 32
        // bits.
        const bool has_marks = digits.size() + text.ends_with('-') < text.size();
        column.lengths |= 1u << (has_marks ? 0 : std::min(digits.size(), LONGEST));
        const bool has_nought = digits.size() > 1 && digits[0] == '0';
        column.is_code |= has_nought && text.ends_with('-');
        column.has_nought |= has_nought; // a single one may be the number of a plant above the list
    }
    column.is_code |= column.is_begun && is_text(cell) && is_range(text); // below "50-99", "100-" is a hundred and more
    // Only the first field can be a heading. The else keeps it from setting has_money itself,
    // which would stop settle from making it a text.
    if (!column.is_begun && is_currency_with_year(text))
        column.heading.emplace_back(cell, text);
    else if (const StyleFormat *format = cell->value->fmt)
        column.has_money |= format->family == FMT_CURRENCY;
    column.is_begun = true;
    // Stands outside the chain below, so a field may be on two lists: "05/12/26" is here and among
    // the exchanged ones. settle has to keep the two in step.
    if (const std::string shape = shape_of(text);
        !shape.empty() && (is_text(cell) || (cell->value->fmt && style_format_is_date(cell->value->fmt))))
        column.numbered[shape].emplace_back(cell, text);
    if (std::string exchanged = with_day_and_month_exchanged(text); !exchanged.empty()) {
        column.exchanged.emplace_back(cell, std::move(exchanged));
    } else if (stf_is_pair(text)) {
        const bool is_chosen = chosen && style_format_is_date(chosen);
        // Counts the texts that speak against days. Where a date format was chosen, one whose
        // month is possible is forgiven.
        column.no_days += is_text(cell) && !(is_chosen && has_month(text));
        column.has_day |= !is_text(cell) && (is_chosen || stf_is_surely_day(text));
        column.pairs.emplace_back(cell, text);
    } else if (lacks_year(cell)) {
        column.yearless.emplace_back(cell, text);
    } else if (may_be_named_day(cell, text)) {
        column.months.emplace_back(cell, text);
    } else if (text.ends_with('-') && g_ascii_isdigit(text[0])) {
        // Belongs to all columns: one negative number written so opens settle_signs for the whole
        // text.
        has_sign_behind |= !is_text(cell) && value_get_as_float(cell->value) < 0; // not "149,-"
        column.large_behind += is_large_amount(digits_of(text));
        if (is_text(cell) && g_ascii_isdigit(text[text.size() - 2])) // not "149.-"
            column.signs_behind.emplace_back(cell, text);
    } else if (is_text(cell) && text.starts_with('(') && text.ends_with(')') && text[1] != '0' &&
               are_digits(std::string_view(text).substr(1, text.size() - 2))) {
        column.in_brackets.emplace_back(cell, text);
    } else if (StyleFormat *format = cell->value->fmt; format && format_begins_with_minutes(format)) {
        // The column takes a reference of its own, since the value that the format came from may
        // be replaced before settle uses it.
        column.minutes.reset(style_format_ref(format));
        ++column.with_tenths;
    } else if (format && format->family == FMT_FRACTION) {
        column.fraction.reset(style_format_ref(format));
    } else if (format && style_format_is_date_or_time(format) && !style_format_is_date(format)) {
        if (text.find_first_of(".,") != text.npos)
            ++column.with_tenths;
        else if (std::ranges::count(text, ':') == 1) // "1:02:10" can't be minutes
            column.times.emplace_back(cell, text);
    } else {
        add_number(column, cell, text);
    }
}

// Up to one in ten is a slip: 1 beside 10 is one, 1 beside 9 isn't. None beside none is a slip
// too, so empty lists change nothing.
static bool is_slip(size_t others, size_t alike)
{
    return others * 10 <= alike;
}

// "24.12.26", unlike "1.2.10" and "01.12."
static bool is_of_these_years(const std::string &text, const Value *value, const QdlDateConventions *date_conv)
{
    constexpr int SOME = 2;
    GDate day;
    // A text that ends with a point, such as "01.12.", is answered with no whatever its value, so
    // are_no_days counts it as a day of another year.
    return !text.ends_with('.') && datetime_value_to_g(&day, value, date_conv) &&
           std::abs(g_date_get_year(&day) - present_year()) <= SOME;
}

static bool are_no_days(const TextFields &numbered, const std::string &shape, const QdlDateConventions *date_conv)
{
    size_t against = 0, others = 0, days = 0;
    bool has_other_years = false;
    for (const auto &[cell, text] : numbered)
        if (is_text(cell)) {
            const size_t weight = against_days(text, shape);
            against += weight;
            others += weight > 0;
        } else {
            ++days;
            has_other_years |= !is_of_these_years(text, cell->value, date_conv);
        }
    // One "1.2.9" weighs 2. Among 19 days of other years that is 20 <= 20 and a slip; among 18 it
    // is 20 > 19, and all become texts. If every day is of these years, the odd fields must also
    // outnumber the days.
    return against > 1 && (has_other_years || others > days) && !is_slip(against, numbered.size());
}

static std::pair<int, int> numbers_of(const std::string &pair)
{
    // Needs a text with a mark: without one the second number would be the first again, as npos +
    // 1 is 0.
    return {atoi(pair.c_str()), atoi(&pair[pair.find_first_of("/-") + 1])};
}

// "5/16" is a day, but not where all others are such, too: inches are told by halves of halves.
static bool are_inches(const TextFields &pairs)
{
    constexpr size_t FEWEST = 3;
    // An odd number over a larger power of two: "5/16" and "3/4" fit, "2/4" and "5/12" don't. A
    // nought in front is a sign of a day.
    const auto is_part = [](const auto &field) {
        const auto [part, whole] = numbers_of(field.second);
        return field.second.find('/') != std::string::npos && field.second[0] != '0' && part % 2 == 1 && part < whole &&
               std::has_single_bit(unsigned(whole));
    };
    const auto is_first = [&](const auto &field) { return field.second == pairs.front().second; };
    // The same pair in every row, such as "1/2", isn't enough, nor are fewer than three fields.
    return pairs.size() >= FEWEST && std::ranges::all_of(pairs, is_part) && !std::ranges::all_of(pairs, is_first);
}

// Beside "1 1/4", "3/4" is no day, but "1/14" is one.
static bool are_fractions(const TextFields &pairs)
{
    constexpr int HALVES = 2, DOZENS = 12;
    return std::ranges::all_of(pairs, [](const auto &field) {
        const auto [part, whole] = numbers_of(field.second);
        // One misfit keeps all pairs from being fractions. "3/4" fits, as 4 lies within 2 to 12.
        // In "1/14" 14 is neither within nor a power of two, and in "5/2" 5 is more than twice 2.
        return part <= 2 * whole && whole >= HALVES && (whole <= DOZENS || std::has_single_bit(unsigned(whole)));
    });
}

// Brings back what was written, from the text kept beside the cell. Later steps that ask is_text
// see the change.
static void make_texts(const TextFields &fields)
{
    for (const auto &[cell, text] : fields)
        if (!is_text(cell))
            cell_assign_value(cell, value_new_string(text.c_str()));
}

// Decides for all columns at once. It goes on if a number with its sign behind was read as below
// 0, or if a column has enough large amounts. Then the listed texts of every column but those of
// codes are read as negative numbers.
void TextColumns::settle_signs(const QdlDateConventions *date_conv) const
{
    // Codes have one length. Some with a dash behind them and others without one are the post codes of Americans.
    const auto has_codes = [&](const Column &column) {
        // Bit n stands for n digits. "62704" and "62704-" both set bit 5, so lengths is 32: a
        // single bit, and no less than 1 << 5. Numbers with marks set bit 0, which is below both
        // limits, so a column that has them is never alike.
        const unsigned shortest = 1u << (column.has_number ? 5 : 4);
        const bool are_alike = std::has_single_bit(column.lengths) && column.lengths >= shortest;
        const bool may_be_amounts = has_sign_behind || (column.has_number && format_get_decimal()[0] == ',');
        // Equal lengths may be chance. Where amounts are likely, a nought in front is needed as
        // well.
        return column.is_code || (are_alike && (column.has_nought || !may_be_amounts));
    };
    const auto has_amount = [&](const Column &column) {
        // Beside other numbers one large amount is enough; without them it takes two.
        return column.large_behind > (column.has_number ? 0 : 1) && !has_codes(column);
    };
    if (!has_sign_behind && std::ranges::none_of(columns, has_amount))
        return;
    for (const Column &column : columns) {
        if (has_codes(column))
            continue;
        for (const auto &[cell, text] : column.signs_behind) {
            // "34-" is read again as "-34". If even that gives a string, the cell keeps what it
            // has.
            OwnedValue value(stf_field_value("-" + text.substr(0, text.size() - 1), nullptr, date_conv));
            if (value->type != VALUE_STRING)
                cell_assign_value(cell, value.release());
        }
    }
}

static void make_negative(const TextFields &in_brackets, const QdlDateConventions *date_conv, TextForms *forms)
{
    // The second section puts numbers below 0 in brackets, so the cell holds -250 and still looks
    // like "(250)".
    const OwnedFormat look(style_format_new_XL("0_);(0)", false));
    for (const auto &[cell, text] : in_brackets) {
        OwnedValue value(stf_field_value(text, look.get(), date_conv));
        if (value->type == VALUE_STRING)
            continue;
        value_set_fmt(value.get(), look.get());
        if (forms)
            forms->add(value.get(), text);
        cell_assign_value(cell, value.release());
    }
}

// Empty where a day doesn't exist in the other order.
static std::vector<OwnedValue> read_all(const TextFields &exchanged, const QdlDateConventions *date_conv)
{
    std::vector<OwnedValue> days;
    // One string among them empties the whole result, so a column is exchanged entirely or not at
    // all. settle_order tells this from a column without such days by comparing the sizes.
    for (const auto &[cell, text] : exchanged)
        if (days.emplace_back(stf_field_value(text, nullptr, date_conv))->type == VALUE_STRING)
            return {};
    return days;
}

// A string among the exchanged fields is a day that can't be read in the country's order. Columns
// with such a string, or with a format that was chosen so, are replaced by their other reading.
// The undecided ones follow if some column reads only that way and none reads only the country's
// way.
void TextColumns::settle_order(const QdlDateConventions *date_conv, TextForms *forms) const
{
    const auto exist_here = [](const Column &column) {
        return std::ranges::none_of(column.exchanged, [](const auto &field) { return is_text(field.first); });
    };
    // Mostly a shortcut: where every day was read and no format asks for the other order, nothing
    // is read twice.
    if (std::ranges::all_of(columns, [&](const Column &column) { return exist_here(column) && !column.is_exchanged; }))
        return;
    std::vector<std::vector<OwnedValue>> days;
    bool some_only_here = false, some_only_exchanged = false;
    for (const Column &column : columns) {
        days.push_back(read_all(column.exchanged, date_conv));
        some_only_here |= exist_here(column) && days.back().size() < column.exchanged.size();
        some_only_exchanged |= !exist_here(column) && !days.back().empty();
    }
    // Where the month comes first, "23/12/2026" is a string and reads only as "12/23/2026". So
    // "05/12/2026" in the next column becomes "12/05/2026", the 5th of December. A column that
    // can't be read in the other order has no values here and stays as it is.
    for (size_t col = 0; col < columns.size(); ++col)
        if (!exist_here(columns[col]) || columns[col].is_exchanged || (some_only_exchanged && !some_only_here))
            for (size_t i = 0; i < days[col].size(); ++i) {
                if (forms)
                    forms->add_of_other_country(days[col][i].get());
                cell_assign_value(columns[col].exchanged[i].first, days[col][i].release());
            }
}

// Each day is in its nearest year: in December "31/5" lies behind "7/6". Where they follow one another only in one year, they are
// all of the present one.
static void join_years(TextFields pairs, const QdlDateConventions *date_conv, TextForms *forms)
{
    // The list is a copy, so the column keeps its slips for the steps that follow.
    std::erase_if(pairs, [](const auto &field) { return is_text(field.first); }); // slips
    std::vector<int> nearest, joined;
    for (const auto &[cell, text] : pairs) {
        GDate day;
        if (!datetime_value_to_g(&day, cell->value, date_conv))
            return;
        nearest.push_back(value_get_as_int(cell->value));
        // The 29th of February keeps its nearest year where the present one lacks it, as the date
        // would be invalid otherwise.
        if (g_date_valid_dmy(g_date_get_day(&day), g_date_get_month(&day), GDateYear(present_year())))
            g_date_set_year(&day, GDateYear(present_year()));
        joined.push_back(datetime_g_to_serial(&day, date_conv));
    }
    const auto follow = [](const std::vector<int> &days) {
        return std::ranges::is_sorted(days) || std::ranges::is_sorted(days, std::greater());
    };
    // Two days are sorted in one direction or the other, so it takes three. If "30/5", "31/5" and
    // "7/6" are nearest in 2027, 2027 and 2026, they neither rise nor fall. All in 2026 they rise,
    // and are replaced.
    if (follow(nearest) || !follow(joined))
        return;
    for (size_t i = 0; i < pairs.size(); ++i) {
        Value *value = value_new_int(joined[i]);
        // The format must be taken from the old value before cell_assign_value puts the new one in
        // its place.
        value_set_fmt(value, pairs[i].first->value->fmt);
        cell_assign_value(pairs[i].first, value);
        if (forms)
            forms->add(value, pairs[i].second);
    }
}

// Beside "Dec 2" all of them are days, if there are such.
static void take_named_days(TextFields &days, const TextFields &months, const QdlDateConventions *date_conv,
                            TextForms *forms)
{
    // The format is there, as lacks_year lets in no value without one. settle calls this before
    // its numbered fields, some of which may be on this list too, can become texts.
    const auto has_month_first = [](const auto &field) { return field.first->value->fmt->format.starts_with('m'); };
    if (std::ranges::none_of(days, has_month_first))
        return;
    const OwnedFormat brief(style_format_new_XL("mmm d", false)), full(style_format_new_XL("mmmm d", false));
    std::vector<OwnedValue> values;
    // Reads every field before it changes a cell, so one that neither form can read leaves the
    // whole column as months.
    for (const auto &[cell, text] : months) {
        values.emplace_back(read_date_in_format(brief.get(), text.c_str(), date_conv));
        if (!values.back())
            values.back().reset(read_date_in_format(full.get(), text.c_str(), date_conv));
        if (!values.back())
            return;
    }
    for (size_t i = 0; i < months.size(); ++i) {
        if (forms)
            forms->add(values[i].get(), months[i].second);
        cell_assign_value(months[i].first, values[i].release());
    }
    // The new days join the list for join_years, which comes next and judges by the order of the
    // days. Hence the sort by row.
    days.insert(days.end(), months.begin(), months.end());
    std::ranges::sort(days, {}, [](const auto &field) { return field.first->pos.row; });
}

static void read_like_others(const TextFields &fields, StyleFormat *others, const QdlDateConventions *date_conv,
                             TextForms *forms)
{
    for (const auto &[cell, text] : fields) {
        // Only a field for which format_for_text gives back the very format of the others is read
        // again. It is read from its text, so it doesn't matter whether an earlier step has made
        // the cell a day or a string.
        if (format_for_text(text.c_str(), style_format_general(), others, date_conv) != others)
            continue;
        Value *value = stf_field_value(text, others, date_conv);
        value_show_hours(value);
        if (forms)
            forms->add(value, text);
        cell_assign_value(cell, value);
    }
}

// The order of the steps counts. Pairs become days or texts before fractions may claim them, and
// named days join the others before their years are settled. Signs and the order of day and month
// come last, because they compare columns.
void TextColumns::settle(const QdlDateConventions *date_conv, TextForms *forms)
{
    // Unlike 24:59.
    const auto may_be_clock = [](const auto &field) { return value_get_as_float(field.first->value) < 1; };
    for (Column &column : columns) {
        // The :: is needed, as the new variable already hides the function in its own initialiser.
        const bool are_inches = !column.are_days && ::are_inches(column.pairs);
        if (!column.has_day || are_inches || !is_slip(column.no_days, column.pairs.size()))
            make_texts(column.pairs);
        else
            join_years(column.pairs, date_conv, forms);
        take_named_days(column.yearless, column.months, date_conv, forms);
        join_years(column.yearless, date_conv, forms);
        for (const auto &[shape, numbered] : column.numbered)
            if (!column.are_days && are_no_days(numbered, shape, date_conv)) {
                make_texts(numbered);
                // Their cells are strings now, which settle_order would take for days that need
                // the other order. This concerns years of two digits between slashes, the only
                // ones on both lists.
                std::erase_if(column.exchanged, [&](const auto &field) { return shape_of(field.second) == shape; });
            }
        if (column.fraction && are_fractions(column.pairs))
            read_like_others(column.pairs, column.fraction.get(), date_conv, forms);
        // Here the texts are weighed against a list that doesn't include them, while no_days above
        // is a part of all pairs.
        if (column.has_fraction || !is_slip(column.no_thousands, column.thousands.size()))
            make_texts(column.thousands);
        if (column.has_millions)
            make_texts(column.thousandths);
        // Two fields such as "11:45.3" outweigh one "12:02", which is then read as minutes.
        // "24:59" has a value of 1 or more and doesn't count for the clock. The cast matches the
        // signed result of count_if.
        if (column.minutes && ptrdiff_t(column.with_tenths) > std::ranges::count_if(column.times, may_be_clock))
            read_like_others(column.times, column.minutes.get(), date_conv, forms);
        if (!column.has_money)
            make_texts(column.heading);
        if (column.has_number)
            make_negative(column.in_brackets, date_conv, forms);
    }
    settle_signs(date_conv);
    settle_order(date_conv, forms);
}
