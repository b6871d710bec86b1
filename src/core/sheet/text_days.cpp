#include "core/sheet/text_days.h"

#include "base/text.h"
#include "core/format/captured_date.h"
#include "core/format/typed_date.h"
#include "core/value/date.h"

#include <glib.h>

#include <algorithm>
#include <array>
#include <cstdlib>

static bool is_day(const TextParts &parts, size_t i)
{
    return i < parts.size() && parts[i].is_number && parts[i].number >= 1 && parts[i].number <= 31;
}

static bool is_range_sign(const std::string &text)
{
    return text.find('-') != text.npos || text.find("\u2013") != text.npos;
}

// As in "Week 3, Jan 18" and "Week 3 - Jan 18".
static bool parts_number_from_month(const std::string &text)
{
    return text.find_first_of(",:;()") != text.npos || text.find(" -") != text.npos ||
           text.find(" \u2013") != text.npos;
}

namespace
{
struct WrittenYear {
    size_t place; // behind the parts: it is the nearest one
    int64_t number;
};
} // namespace

// The second one of "21 Dec - 25 Dec" and "21.12. - 25.12."
static bool is_day_of_month(const TextParts &parts, size_t i)
{
    if (i + 2 >= parts.size())
        return false;
    const std::string &sign = parts[i + 1].text;
    return parts[i + 2].is_number ? sign == "." || sign == "/" : text_month(parts, i + 2) >= 0 && !is_range_sign(sign);
}

// Directly behind the day, or in full at another place: "2026: 28 Dec". Of two digits only what is near: "28 Dec 19:30" has none.
static WrittenYear year_of(const TextParts &parts, size_t behind, int month)
{
    const int nearest = nearest_year(month), century = nearest - nearest % 100;
    if (behind < parts.size() && parts[behind].is_number) {
        const TextPart &part = parts[behind];
        if (part.text.size() == 4)
            return {behind, part.number};
        if (part.text.size() == 2 && !is_day_of_month(parts, behind) &&
            std::abs(century + part.number - nearest) <= 1 &&
            parts[behind - 1].text.find_first_not_of(" ,.-/'") == std::string::npos)
            return {behind, century + part.number};
    }
    for (size_t i = 0; i < parts.size(); ++i)
        if (parts[i].is_number && parts[i].text.size() == 4 && std::abs(parts[i].number - nearest) <= 1)
            return {i, parts[i].number};
    return {parts.size(), nearest};
}

// "2027-02-05", which is a day in every text.
static std::vector<TextDay> iso_days(const TextParts &parts)
{
    std::vector<TextDay> days;
    for (size_t i = 0; i + 4 < parts.size(); ++i) {
        const TextPart &year = parts[i], &month = parts[i + 2], &day = parts[i + 4];
        const bool is_iso = year.is_number && year.text.size() == 4 && parts[i + 1].text == "-" &&
                            month.text.size() == 2 && parts[i + 3].text == "-" && day.text.size() == 2;
        if (!is_iso || !is_day(parts, i + 4) ||
            !g_date_valid_dmy(GDateDay(day.number), GDateMonth(month.number), GDateYear(year.number)))
            continue;
        GDate date;
        g_date_set_dmy(&date, GDateDay(day.number), GDateMonth(month.number), GDateYear(year.number));
        days.push_back({i + 4, i + 2, i, int(g_date_get_julian(&date))});
    }
    return days;
}

// Two numbers may be anything but beside a weekday or a week, or as a span: "Mon 12/28", "KW 53 (28.12.)", "28.12. - 1.1."
static bool are_days(const TextParts &parts, const std::vector<TextDay> &days)
{
    if (days.size() == 2 && is_range_sign(parts[std::min(days[1].day, days[1].month) - 1].text))
        return true;
    static constexpr std::array weeks = {"w/c ",  "w/e ",    "kw ",        "week ", "semaine ",
                                         "sem. ", "semana ", "settimana ", "vecka "};
    return std::ranges::any_of(parts, [](const TextPart &part) {
        const std::string text = text_casefold(part.text);
        return part.place_in(false) >= 0 ||
               std::ranges::any_of(weeks, [&](const char *week) { return text.find(week) != text.npos; });
    });
}

static std::vector<TextDay> numeric_days(const TextParts &parts)
{
    std::vector<TextDay> days;
    for (size_t i = 0; i + 2 < parts.size(); ++i) {
        const std::string &sign = parts[i + 1].text;
        if (!is_day(parts, i) || !is_day(parts, i + 2) || !is_date_sign(sign))
            continue;
        const std::string text = parts[i].text + sign + parts[i + 2].text + (sign == "." ? "." : "");
        const OwnedValue value(read_date(text.c_str(), nullptr));
        GDate date;
        if (!value || !style_format_is_date(value->fmt) || !datetime_value_to_g(&date, value.get(), nullptr))
            continue;
        const bool is_day_first = parts[i].number == parts[i + 2].number
                                      ? !format_month_before_day()
                                      : g_date_get_month(&date) == parts[i + 2].number;
        const size_t month = is_day_first ? i + 2 : i;
        const auto [year, number] = year_of(parts, i + 4, g_date_get_month(&date));
        g_date_set_year(&date, GDateYear(number));
        if (g_date_valid(&date))
            days.push_back({is_day_first ? i : i + 2, month, year, int(g_date_get_julian(&date))});
        i += 3;
    }
    return are_days(parts, days) ? days : std::vector<TextDay>();
}

std::vector<TextDay> text_days(const TextParts &parts, bool is_behind)
{
    const size_t none = parts.size();
    std::vector<TextDay> days = iso_days(parts);
    if (!days.empty())
        return days;
    for (size_t month = 0; month < none; ++month) {
        const int number = text_month(parts, month) + 1;
        if (number == 0)
            continue;
        const auto stands_at = [&](size_t day) {
            return is_day(parts, day) && !parts_number_from_month(parts[std::max(day, month) - 1].text);
        };
        const auto is_taken = [&](const TextDay &day) { return day.day == month - 2; }; // "Jan 18-Jan 24"
        const bool is_before = month >= 2 && stands_at(month - 2) && !(is_behind && stands_at(month + 2)) &&
                               std::ranges::none_of(days, is_taken);
        const size_t day = is_before ? month - 2 : month + 2;
        if (!is_before && !stands_at(day))
            continue;
        size_t other = is_before ? day - 2 : day + 2; // of "4-8 Jan", "dal 4 al 8 gennaio" and "Jan 4-8"
        if (!is_day(parts, other) || (!is_before && !is_range_sign(parts[other - 1].text)))
            other = none;
        const size_t last = is_before ? month : other == none ? day : other;
        const auto [year, year_number] = year_of(parts, last + 2, number);
        const auto d = GDateDay(parts[day].number);
        const auto m = GDateMonth(number);
        const auto y = GDateYear(year_number);
        if (!g_date_valid_dmy(d, m, y))
            continue;
        GDate date;
        g_date_clear(&date, 1);
        g_date_set_dmy(&date, d, m, y);
        days.push_back({day, month, year, int(g_date_get_julian(&date))});
        if (other == none)
            continue;
        while (g_date_get_day(&date) != parts[other].number) // "28-3 Feb"
            is_before ? g_date_subtract_days(&date, 1) : g_date_add_days(&date, 1);
        days.push_back({other, none, none, int(g_date_get_julian(&date))});
    }
    return days.empty() ? numeric_days(parts) : days;
}

void text_day_set(TextParts &parts, const TextDay &place, int julian)
{
    if (julian < 1) // before all calendars
        return;
    GDate date;
    g_date_set_julian(&date, guint32(julian));
    parts[place.day].number = g_date_get_day(&date);
    if (place.month < parts.size())
        parts[place.month].number = int(g_date_get_month(&date)) - !parts[place.month].is_number; // names begin with 0
    if (place.year < parts.size())
        parts[place.year].number = g_date_get_year(&date) % (parts[place.year].text.size() == 2 ? 100 : 10000);
}
