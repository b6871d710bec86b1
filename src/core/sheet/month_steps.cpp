/*
 * Recognizes dates that go by whole months and continues them. The step comes from the last two
 * days, while all the days decide whether it runs from month end to month end; an addition then
 * uses both.
 */
#include "core/sheet/month_steps.h"

#include <algorithm>
#include <cstdint>

std::optional<MonthSteps> month_steps(const std::vector<GDate> &days)
{
    // At least two days are needed.
    const GDate &previous = days.end()[-2], &last = days.back();
    const auto same_day = [&](const GDate &day) { return g_date_get_day(&day) == g_date_get_day(&last); };
    // 31 March, 30 June, 30 September; but 30 June and 30 September alone are the 30th.
    const bool at_ends = std::ranges::all_of(days, [](const GDate &day) { return g_date_is_last_of_month(&day); }) &&
                         !std::ranges::all_of(days, same_day);
    // From 30 November 2023 to 31 January 2024: 1 * 12 + 1 - 11 = 2 months. A step of 0 months
    // gives none.
    const int months = (g_date_get_year(&last) - g_date_get_year(&previous)) * 12 + int(g_date_get_month(&last)) -
                       int(g_date_get_month(&previous));
    return months && (at_ends || same_day(previous)) ? std::optional(MonthSteps{months, at_ends}) : std::nullopt;
}

void day_join_year(GDate *previous, const GDate &next)
{
    constexpr int LONGER_HALF = 184, SHORTER_HALF = 181; // of a year, which may be the step: ahead, not back
    // With 31 March 2025 before 30 June 2024 this is -274, so a year is taken off and March 2024
    // comes first.
    const int ahead = g_date_days_between(previous, &next);
    if (ahead > LONGER_HALF)
        g_date_add_years(previous, 1);
    else if (ahead <= -SHORTER_HALF)
        g_date_subtract_years(previous, 1);
}

bool month_steps_add(GDate *day, const MonthSteps &steps, int count)
{
    constexpr int LAST_YEAR = 9999;
    // The product is made in 64 bits, so a large count can't overflow. The division drops up to 11
    // months, which may still cross into a neighbouring year; the limits leave that year free.
    const int64_t months = int64_t(steps.months) * count, years = g_date_get_year(day) + months / 12;
    if (years <= 1 || years >= LAST_YEAR)
        return false;
    months < 0 ? g_date_subtract_months(day, guint(-months)) : g_date_add_months(day, guint(months));
    // 30 June and one month give 30 July, which becomes the 31st here.
    if (steps.at_ends)
        g_date_set_day(day, g_date_get_days_in_month(g_date_get_month(day), g_date_get_year(day)));
    return true;
}
