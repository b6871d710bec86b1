/*
 * Puts a day, a time or both together from captured texts and makes a cell value of them. `take`
 * is called once for each capture and stores it in an optional field; `result` comes after the
 * last one, when it is known which fields were filled. What wasn't said is filled in by
 * day_serial, partly from today's date, so the same text can give another day next year.
 */
#include "core/format/captured_date.h"

#include "base/text.h"
#include "core/format/calendar_names.h"
#include "core/numeric/noise.h"
#include "core/value/date.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <ctime>

// From 1 to 12, or 0 when no month has the name, which `take` turns into a refusal. Case doesn't
// count.
static int month_named(const std::string &text, CalendarNames list)
{
    const auto folded = [](std::string_view name) {
        return text_casefold(name.substr(0, name.size() - name.ends_with('.'))); // "Dez." is as good as "Dez"
    };
    for (int i = 0; i < 12; ++i)
        for (const std::string_view name :
             {std::string_view(calendar_name_in_english(list, i)), std::string_view(calendar_name(list, i)),
              std::string_view(calendar_name(names_alone(list), i)), std::string_view(short_month_in_use(i))})
            if (folded(name) == folded(text))
                return i + 1;
    return 0;
}

bool CapturedDate::take(CaptureKind kind, const std::string &text)
{
    // A name gives 0 here, and its case doesn't use it. The lower bound is -INT_MAX and not
    // INT_MIN, because std::abs of INT_MIN overflows.
    const int integer = int(std::clamp<long>(strtol(text.c_str(), nullptr, 10), -INT_MAX, INT_MAX));
    switch (kind) {
    case CAPTURE_DAY_NAME:
        return true;
    case CAPTURE_DAY:
        day = integer;
        return true;
    case CAPTURE_MONTH:
        month = integer;
        return true;
    case CAPTURE_YEAR4:
        year = integer;
        return true;
    case CAPTURE_YEAR2:
        short_year = integer;
        return true;
    case CAPTURE_MONTH_NAME:
        month = month_named(text, MONTH_NAMES);
        return *month > 0;
    case CAPTURE_MONTH_ABBREV:
        month = month_named(text, SHORT_MONTH_NAMES);
        return *month > 0;
    case CAPTURE_TOTAL_HOURS:
    case CAPTURE_TOTAL_MINUTES:
    case CAPTURE_TOTAL_SECONDS:
        // The sign is read from the text, since "-0" is 0 as a number. The parts are kept without
        // it: "-1" and "30" are 1.5 hours and `negative`, in the end -0.0625.
        negative |= text.starts_with('-');
        (kind == CAPTURE_TOTAL_HOURS     ? total_hours
         : kind == CAPTURE_TOTAL_MINUTES ? total_minutes
                                         : total_seconds) = true;
        (kind == CAPTURE_TOTAL_HOURS ? hours : kind == CAPTURE_TOTAL_MINUTES ? minutes : seconds) = std::abs(integer);
        return true;
    case CAPTURE_HOUR:
        hours = std::abs(integer);
        return true;
    case CAPTURE_MINUTE:
        minutes = std::abs(integer);
        return true;
    case CAPTURE_SECOND:
        seconds = std::abs(integer);
        return true;
    case CAPTURE_AMPM:
        (text.starts_with('P') || text.starts_with('p') ? pm : am) = true;
        return true;
    // Adds to the seconds, which have to be taken first. The locale's decimal sign is replaced by
    // a dot: with a comma, ",5" adds 0.5.
    case CAPTURE_DECIMALS:
        *seconds += g_ascii_strtod(("." + text.substr(format_get_decimal().size())).c_str(), nullptr);
        return true;
    }
    return true;
}

static std::pair<int, int> present_year_and_month()
{
    const time_t now = time(nullptr);
    struct tm today;
    localtime_r(&now, &today);
    return {today.tm_year + 1900, today.tm_mon + 1};
}

int present_year()
{
    return present_year_and_month().first;
}

// Reaches six months back and five ahead. In November, February (-9) is in the next year; in
// February, November (+9) is in the last one.
int nearest_year(int month)
{
    const auto [year, this_month] = present_year_and_month();
    const int ahead = month - this_month;
    return year + (ahead < -6 ? 1 : ahead > 5 ? -1 : 0);
}

// The serial of the day, or none when there is no such day. What isn't said is the first one, "Jan 2026"; but a day without a
// month is in this one, and a month without a year is the nearest one.
std::optional<int> CapturedDate::day_serial(const QdlDateConventions *date_conv) const
{
    const auto [this_year, this_month] = present_year_and_month();
    int y = this_year;
    if (year) {
        y = *year;
    } else if (short_year) {
        // A window of a hundred years that ends 24 years ahead. In 2026 it starts at 1951: 50
        // gives 1951 + 99 = 2050, and 51 gives 1951 itself.
        const int first = this_year - 75;
        y = first + (*short_year - first % 100 + 100) % 100;
    } else if (month) {
        y = nearest_year(*month);
    }
    const int m = month.value_or(day ? this_month : 1), d = day.value_or(1);
    // GDateDay has 8 bits, so 257 would pass as 1; cut to 255 it is refused, like the 30th of
    // February.
    if (y < 1900 || !g_date_valid_dmy(GDateDay(std::min(d, 255)), GDateMonth(m), GDateYear(y)))
        return {};
    GDate date;
    g_date_clear(&date, 1);
    g_date_set_dmy(&date, GDateDay(d), GDateMonth(m), GDateYear(y));
    const int serial = datetime_g_to_serial(&date, date_conv);
    return serial >= 0 ? std::optional(serial) : std::nullopt; // days before the workbook's first one can't be shown
}

Value *CapturedDate::result(const QdlDateConventions *date_conv) const
{
    const bool has_day = year || short_year || month || day, has_time = hours || minutes || seconds;
    if (!has_day && !has_time) // "Mon" names no day
        return nullptr;
    // A time alone lies on day 0.
    const std::optional<int> serial = has_day ? day_serial(date_conv) : 0;
    if (!serial)
        return nullptr;
    double h = hours.value_or(0);
    const double m = minutes.value_or(0), s = seconds.value_or(0);
    // 12 pm stays 12, 12 am becomes 0 and 7 pm becomes 19. A total isn't an hour of the day and is
    // left alone.
    if (!total_hours) {
        if (pm && h < 12)
            h += 12;
        else if (am && h == 12)
            h = 0;
    }
    // Seconds have decimals, hence `>= 60`: 59.9 passes. 90 minutes pass as a total, but not
    // behind an hour.
    if ((h > 23 && !total_hours) || (m > 59 && !total_minutes) || (s >= 60 && !total_seconds))
        return nullptr;
    if (h == 0 && m == 0 && s == 0)
        return value_new_int(*serial);
    // 6 pm is 64800 / 86400 = 0.75 of a day.
    const double part = (h * 3600 + m * 60 + s) / 86400;
    const double time = *serial + total_without_noise(part, part); // as calculations give it: 32.9 seconds are rounded
    return value_new_float(negative ? -time : time);
}
