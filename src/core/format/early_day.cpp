/*
 * Lets dates of the years 1500 to 1899 be treated as ordinary ones by moving their year 400 years
 * on. Reading changes the year inside the text and hands the result to read_date, and the place
 * for sorting comes from the serial number of that later day. Writing takes the 400 years off
 * again.
 */
#include "core/format/early_day.h"

#include "core/format/format_render.h"
#include "core/format/typed_date.h"
#include "core/format/typed_digits.h"
#include "core/value/date.h"

#include <string>

static constexpr int YEARS = 400; // after which the calendar begins anew
static constexpr int FIRST = 1500, LATER = FIRST + YEARS;

// The text with its year so many years later, if that is one of the 400 from the first on; else empty.
static std::string with_later_year(const std::string &text, int first, int years)
{
    constexpr size_t DIGITS = 4;
    for (size_t begin = 0, end; (begin = text.find_first_of("0123456789", begin)) != text.npos; begin = end) {
        end = std::min(text.find_first_not_of("0123456789", begin), text.size());
        // Only a run of exactly four digits can be the year, so "12.3.1850" passes over 12 and 3
        // and becomes "12.3.2250".
        if (end - begin != DIGITS)
            continue;
        const int year = atoi(text.substr(begin, DIGITS).c_str());
        if (year >= first && year < first + YEARS)
            return text.substr(0, begin) + std::to_string(year + years) + text.substr(end);
    }
    return "";
}

Value *early_day_read(const char *text, const QdlDateConventions *date_conv)
{
    const std::string later = are_digits(text) ? "" : with_later_year(text, FIRST, YEARS); // "1600" is a post code
    OwnedValue day(later.empty() ? nullptr : read_date(later.c_str(), date_conv));
    return day && style_format_is_date(day->fmt) ? day.release() : nullptr;
}

int early_day_place(const char *text, const QdlDateConventions *date_conv)
{
    // Years up to 2299 have serial numbers below 150,000, so the difference stays negative and 0
    // remains free for other texts.
    constexpr int BEHIND_ALL = 1'000'000;
    const OwnedValue day(early_day_read(text, date_conv));
    return day ? datetime_value_to_serial(day.get(), date_conv) - BEHIND_ALL : 0;
}

Value *early_day_written(const Value *later, const QdlDateConventions *date_conv)
{
    GDate day;
    if (!datetime_value_to_g(&day, later, date_conv))
        return value_dup(later);
    if (const int year = g_date_get_year(&day) - YEARS; year >= 1900) {
        g_date_set_year(&day, GDateYear(year));
        Value *value = value_new_int(datetime_g_to_serial(&day, date_conv));
        value_set_fmt(value, later->fmt);
        return value;
    }
    // The later day is written first, say with 2250, and then 1850 is put in that place.
    const std::string text = format_value(later->fmt, later, nullptr, -1, date_conv);
    return value_new_string(with_later_year(text, LATER, -YEARS).c_str());
}
