#include "core/sheet/text_days.h"

#include "base/text.h"
#include "core/format/captured_date.h"
#include "core/format/typed_date.h"
#include "core/value/date.h"

#include <glib.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

static bool is_day(const TextParts &parts, size_t i)
{
    return i < parts.size() && parts[i].is_number && parts[i].number >= 1 && parts[i].number <= 31;
}

static bool is_range_sign(const std::string &text)
{
    return text.find('-') != text.npos || text.find("\u2013") != text.npos;
}

bool parts_number_from_month(const std::string &text)
{
    return text.find_first_of(",:;()'") != text.npos || text.find(" -") != text.npos ||
           text.find(" \u2013") != text.npos;
}

namespace
{
struct WrittenYear {
    size_t place; // behind the parts: it is the nearest one
    int64_t number;
};
} // namespace

// The second one of "21 Dec - 25 Dec", "21.12. - 25.12." and "21-12 - 25-12", but not the year of "1.12.26-31.12.26".
static bool is_day_of_month(const TextParts &parts, size_t i)
{
    if (i + 2 >= parts.size())
        return false;
    const std::string &sign = parts[i + 1].text;
    return parts[i + 2].is_number ? is_date_sign(sign) && sign == parts[i - 3].text
                                  : text_month(parts, i + 2) >= 0 && !is_range_sign(sign);
}

// Directly behind the day, or in full at another place: "2026: 28 Dec". Of two digits only what is near, also in "28/12/24": "28 Dec
// 19:30" has none.
static WrittenYear year_of(const TextParts &parts, size_t behind, int month)
{
    const int nearest = nearest_year(month), century = nearest - nearest % 100;
    if (behind < parts.size() && parts[behind].is_number) {
        const TextPart &part = parts[behind];
        if (part.text.size() == 4)
            return {behind, part.number};
        const bool is_whole = is_date_sign(parts[behind - 1].text) && parts[behind - 1].text == parts[behind - 3].text;
        if (part.text.size() == 2 && !is_day_of_month(parts, behind) &&
            std::abs(century + part.number - nearest) <= (is_whole ? 10 : 1) &&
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

static GDate date_of(int julian)
{
    GDate date;
    g_date_clear(&date, 1);
    g_date_set_julian(&date, guint32(julian));
    return date;
}

// The other end of "4-8 Jan" and "14.-18.12.", before or behind the day that has the month. It may lie in the next one: "28-3 Feb".
static TextDay other_end(const TextParts &parts, size_t place, const TextDay &day)
{
    GDate date = date_of(day.julian);
    while (g_date_get_day(&date) != parts[place].number)
        place < day.day ? g_date_subtract_days(&date, 1) : g_date_add_days(&date, 1);
    return {place, parts.size(), parts.size(), int(g_date_get_julian(&date))};
}

// "4-8.1.", where the 8th has the month: of these signs a later one stands between day and month, an earlier one between two days.
static bool ends_span(const TextParts &parts, size_t i)
{
    static constexpr const char *RANKS = "-/.";
    return is_day(parts, i + 4) && is_date_sign(parts[i + 3].text) &&
           strchr(RANKS, parts[i + 3].text[0]) > strchr(RANKS, parts[i + 1].text[0]);
}

static std::vector<TextDay> numeric_days(const TextParts &parts)
{
    const bool have_points = style_format_default_date()->format.find('.') != std::string::npos;
    std::vector<TextDay> days;
    bool are_whole = false;       // "15.12." and "15/12/2026"
    bool may_be_invoices = false; // "30/12/2026" and "30-12" where days have points
    for (size_t i = 0; i + 2 < parts.size(); ++i) {
        const std::string &sign = parts[i + 1].text;
        const std::string before = i >= 2 && parts[i - 2].is_number ? parts[i - 1].text : "";
        const bool ends_time = before != sign && (before == ":" || before == "." || before == "h"); // "8:30-9:15"
        if (!is_day(parts, i) || !is_day(parts, i + 2) || !is_date_sign(sign) || ends_time || ends_span(parts, i))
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
        const bool may_have_year =
            is_day_first || (i + 4 < parts.size() && parts[i + 3].text == sign); // unlike "12/21-25"
        const auto [year, number] = year_of(parts, may_have_year ? i + 4 : parts.size(), g_date_get_month(&date));
        g_date_set_year(&date, GDateYear(number));
        if (g_date_valid(&date))
            days.push_back({is_day_first ? i : i + 2, month, year, int(g_date_get_julian(&date))});
        const bool ends_with_sign = i + 3 < parts.size() && parts[i + 3].text.starts_with(sign);
        const bool goes_on = i + 4 < parts.size() && parts[i + 3].text == sign; // with a year, or "1.2.3"
        are_whole |= ends_with_sign && (goes_on ? year == i + 4 : sign == ".");
        may_be_invoices |= sign != "." && have_points;
        i += 3;
    }
    const bool stand_as_days = are_days(parts, days);
    if (may_be_invoices && !stand_as_days)
        return {};
    const bool are_certain = are_whole || stand_as_days;
    std::vector<TextDay> all;
    for (TextDay &day : days) {
        day.is_certain = are_certain;
        all.push_back(day);
        const size_t other = day.day < day.month ? day.day - 2 : day.day + 2;
        const auto has_it = [other](const TextDay &day) {
            return other == day.day || other == day.month || other == day.year;
        };
        if (is_day(parts, other) && std::ranges::none_of(days, has_it) &&
            (other < day.day || is_range_sign(parts[other - 1].text)))
            all.push_back(other_end(parts, other, day));
    }
    return all;
}

// `is_behind`: where numbers stand on both sides of a month, the one behind it is the day.
static std::vector<TextDay> text_days(const TextParts &parts, bool is_behind)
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
        const auto is_weekday = [&](size_t i) { return i < none && parts[i].place_in(false) >= 0; };
        if (is_before && is_weekday(other) && is_weekday(other - 4)) // "Sat 6 and Sun 7 March"
            other -= 2;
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
        if (other != none)
            days.push_back(other_end(parts, other, TextDay(days.back())));
    }
    return days.empty() ? numeric_days(parts) : days;
}

// "Week 3 Jan 18" and "Week 4 Jan 25", where the month comes first: the number behind it is the day, unlike that of "28 Dec 19:30".
static bool day_is_behind_month(const TextParts &previous, const TextParts &last)
{
    for (size_t i = 4; format_month_before_day() && i < last.size(); ++i)
        if (text_month(last, i - 2) >= 0 && last[i - 1].text == " " && last[i].number != previous[i].number &&
            std::abs(last[i - 4].number - previous[i - 4].number) == 1)
            return true;
    return false;
}

// One number that moves may be anything, as in "Room 4/11" and "Room 4/12", or "10/2" and "20/2", but for a leading one that
// moves day by day, and any that moves by weeks.
static bool must_be_day(const TextDay &day, const TextParts &previous, const TextParts &last)
{
    const int64_t days = last[day.day].number - previous[day.day].number,
                  months = last[day.month].number - previous[day.month].number;
    const bool by_weeks = days && days % 7 == 0, passes_new_year = months < 0 && day.by_days > 0;
    return day.is_certain || (days && months) || by_weeks || passes_new_year ||
           (std::abs(days) == 1 && day.day < day.month);
}

std::vector<TextDay> moving_days(const TextParts &previous, const TextParts &last)
{
    const bool is_behind = day_is_behind_month(previous, last);
    std::vector<TextDay> before = text_days(previous, is_behind), found = text_days(last, is_behind);
    // "31" looks like the other end in "Week 31: 2 Aug", and "32" doesn't in "Week 32: 9 Aug".
    const auto drop_ends_unlike = [&](std::vector<TextDay> &days, const std::vector<TextDay> &others) {
        std::erase_if(days, [&](const TextDay &day) {
            return day.month == last.size() && std::ranges::find(others, day.day, &TextDay::day) == others.end();
        });
    };
    drop_ends_unlike(before, found);
    drop_ends_unlike(found, before);
    const auto places = [](const TextDay &day) { return std::pair(day.day, day.year); };
    if (!std::ranges::equal(before, found, {}, places, places))
        return {};
    for (size_t i = 0; i < found.size(); ++i) {
        TextDay &day = found[i];
        GDate from = date_of(before[i].julian);
        const GDate to = date_of(day.julian);
        if (day.year == last.size())
            day_join_year(&from, to);
        day.by_days = g_date_days_between(&from, &to);
        day.by_months = month_steps({from, to}).value_or(MonthSteps());
    }
    // "25-31 Jan" and "22-28 Feb" are four weeks apart, though both end with their month.
    if (std::ranges::all_of(found, [](const TextDay &day) { return std::abs(day.by_days) == 28; }) &&
        !std::ranges::all_of(found, [](const TextDay &day) { return day.by_months.months != 0; }))
        for (TextDay &day : found)
            day.by_months = {};
    const auto first =
        std::ranges::find_if(found, [](const TextDay &day) { return day.by_days != 0; }); // "since 1 Dec: 4 Jan"
    if (first == found.end())
        return {};
    const TextDay leader = *first;
    if (leader.month == last.size() || (leader.by_months.months == 0 && std::abs(leader.by_days) > 28) ||
        !must_be_day(leader, previous, last))
        return {};
    // What doesn't go along: "11 Jan, due 1 Feb", "Mon 4/1 9-5", and what only looks like the other end of "4-8 Jan", such as
    // "Lesson 2 - 11 Jan", and "Day 2 - 5 Jan" of a list by days, but not the night "from 4 to 5 Jan".
    for (size_t i = found.size(); i-- > 0;) {
        const bool counts = found[i].month == last.size() && std::abs(leader.by_days) == 1 &&
                            std::abs(found[i].julian - leader.julian) != 1 &&
                            last[std::min(found[i].day, found[i - 1].day) + 1].text.find(' ') != std::string::npos;
        const bool goes_along = leader.by_months.months ? found[i].by_months.months == leader.by_months.months
                                                        : found[i].by_days == leader.by_days;
        if (!goes_along || counts)
            found.erase(found.begin() + long(i));
    }
    return found;
}

void text_day_set(TextParts &parts, const TextDay &day, int steps)
{
    const bool by_months = day.by_months.months != 0;
    const int julian = day.julian + (by_months ? 0 : steps * day.by_days);
    if (julian < 1) // before all calendars
        return;
    GDate date = date_of(julian);
    if (by_months && !month_steps_add(&date, day.by_months, steps))
        return;
    parts[day.day].number = g_date_get_day(&date);
    if (day.month < parts.size())
        parts[day.month].number = int(g_date_get_month(&date)) - !parts[day.month].is_number; // names begin with 0
    if (day.weekday < parts.size())
        parts[day.weekday].number = g_date_get_weekday(&date) % 7; // names begin with Sunday
    if (day.year < parts.size())
        parts[day.year].number = g_date_get_year(&date) % (parts[day.year].text.size() == 2 ? 100 : 10000);
}
