// How months and weekdays are called in cells: as the program is translated, or else as the locale calls them, but for short
// weekdays that nobody writes so.

#pragma once

#include <string>

// Many languages change a month's name behind a day. Alone it is "март", but the fifth is "5 марта".
enum CalendarNames {
    WEEKDAY_NAMES,
    SHORT_WEEKDAY_NAMES,
    MONTH_NAMES,
    SHORT_MONTH_NAMES,
    MONTH_NAMES_ALONE,
    SHORT_MONTH_NAMES_ALONE
};
constexpr CalendarNames names_alone(CalendarNames months)
{
    return months == MONTH_NAMES ? MONTH_NAMES_ALONE : SHORT_MONTH_NAMES_ALONE;
}

inline int calendar_names_count(CalendarNames kind)
{
    return kind == WEEKDAY_NAMES || kind == SHORT_WEEKDAY_NAMES ? 7 : 12;
}
const std::string &calendar_name(CalendarNames kind, int which); // weekdays from Sunday on; until the locale changes
const char *calendar_name_in_english(CalendarNames kind, int which);
const char *weekday_besides(int which);       // in full, as "segunda-feira": the calendar's own where it has no other
const char *short_month_in_use(int which);    // as many write it, whatever their calendars have; mostly empty
const char *short_weekday_besides(int which); // which some write as the locale has it, such as "tor"; mostly empty
