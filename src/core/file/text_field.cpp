#include "core/file/text_field.h"

#include "core/format/format_render.h"
#include "core/format/recognise.h"
#include "core/format/typed_digits.h"

#include <algorithm>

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

bool stf_is_pair(const std::string &text)
{
    constexpr size_t LONGEST = 2;
    const size_t mark = text.find_first_of("/-");
    return mark != text.npos && mark <= LONGEST && text.size() - mark - 1 <= LONGEST &&
           are_digits(text.substr(0, mark)) && are_digits(text.substr(mark + 1));
}

bool stf_is_surely_day(const std::string &pair)
{
    constexpr int MONTHS = 12;
    const char *second = &pair[pair.find_first_of("/-") + 1];
    return pair[0] == '0' || *second == '0' || std::max(atoi(pair.c_str()), atoi(second)) > MONTHS;
}

// "8-11" is a size or a result where days are written with other marks, and "14/2" a seat where they are written with points.
// Swedes write 24/12, though they write whole dates with dashes.
static bool is_no_day(const std::string &text)
{
    const std::string &date = style_format_default_date()->format;
    const size_t mark = text.find_first_of("/-");
    return stf_is_pair(text) && date.find(text[mark]) == date.npos &&
           (text[mark] == '-' || date.find('.') != date.npos);
}

// "4/12/4" is a size or a code, though who types it means a day.
static bool has_one_digit_year(std::string_view text, const StyleFormat *format)
{
    constexpr std::string_view marks = "/-.";
    const std::string_view day = text.substr(0, text.find(' '));
    const size_t first = day.find_first_of(marks), last = day.find_last_of(marks);
    if (!format || !style_format_is_date(format) || first == last || day.find_first_of(marks, first + 1) != last)
        return false;
    return (format->format.starts_with('y') ? first : day.size() - last - 1) == 1;
}

// Shows a day as "5/6" stands in its text, and goes into a file as such: nobody wrote a year.
static OwnedFormat form_of_pair(const std::string &text)
{
    const size_t mark = text.find_first_of("/-");
    const auto piece = [&](char letter, size_t at) { // the result "0-3" has no zero in front
        return std::string(text[at] == '0' && g_ascii_isdigit(text[at + 1]) ? 2 : 1, letter);
    };
    const bool is_month_first = format_month_before_day();
    const std::string form =
        piece(is_month_first ? 'm' : 'd', 0) + '"' + text[mark] + '"' + piece(is_month_first ? 'd' : 'm', mark + 1);
    return OwnedFormat(style_format_new_XL(form.c_str(), false));
}

OwnedFormat stf_pair_form(const Value *value)
{
    if (value->type == VALUE_STRING)
        return stf_is_pair(value_peek_string(value)) ? form_of_pair(value_peek_string(value)) : nullptr;
    const std::string form = value->fmt ? value->fmt->format : "";
    const bool is_of_pair =
        form.find('y') == form.npos && (form.find("\"/\"") != form.npos || form.find("\"-\"") != form.npos);
    return OwnedFormat(is_of_pair ? style_format_ref(value->fmt) : nullptr);
}

Value *stf_field_value(const std::string &text, StyleFormat *format, const QdlDateConventions *date_conv)
{
    if (exceeds_times(text) || is_ratio(text) || is_code(text) || gets_exponent(text))
        return value_new_string(text.c_str());
    const bool is_general = !format || style_format_is_general(format);
    if (is_general && is_no_day(text))
        return value_new_string(text.c_str());
    if (is_general || format->family != FMT_TEXT)
        if (Value *time = timestamp_value(text, date_conv))
            return time;
    OwnedValue value(format_match(text.c_str(), format, date_conv));
    if (!value || (is_general && has_one_digit_year(text, value->fmt)))
        return value_new_string(text.c_str());
    if (is_general && stf_is_pair(text) && value->fmt && style_format_is_date(value->fmt))
        value_set_fmt(value.get(), form_of_pair(text).get());
    if (text[0] == '\'') { // it marks digits as a text, but belongs to "'s-Hertogenbosch"
        const OwnedValue marked(format_match(text.c_str() + 1, nullptr, date_conv));
        if (!marked || marked->type == VALUE_STRING || marked->type == VALUE_EMPTY)
            return value_new_string(text.c_str());
    }
    return value.release();
}
