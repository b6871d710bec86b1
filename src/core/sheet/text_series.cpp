/*
 * Continues a text from one or two examples, as when dragging "Nov 2026" or "Item 7" further down
 * a sheet. text_parts() cuts a text into numbers, names of months or weekdays, and whatever lies
 * between. through() compares the parts of two texts and from() takes those of one; both yield a
 * TextSeries that holds the last text and how its parts move: by a plain step, as a period of a
 * year, as days of the calendar, or as two numbers joined into one. When several of these could
 * claim a part, the more specific one sets its plain step to 0, so the order of calls in through()
 * matters. text() then applies them to a copy of the last text and writes it, leaving the series
 * unchanged.
 */
#include "core/sheet/text_series.h"

#include "base/text.h"
#include "core/format/calendar_names.h"
#include "core/format/captured_date.h"
#include "core/format/format.h"
#include "core/sheet/text_days.h"

#include <glib.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

// ---- Names that follow each other

namespace
{
enum Wording { LOCAL, ENGLISH, BESIDES }; // people write the second in all countries

// One list of names in one wording. An index into it is a place from 0, and for weekdays 0 must be
// Sunday, because count_days() compares it with a Julian day modulo 7.
struct NameList {
    CalendarNames names;
    Wording wording;

    int size() const { return calendar_names_count(names); }
    std::string operator[](int i) const
    {
        return wording == ENGLISH   ? calendar_name_in_english(names, i)
               : wording == BESIDES ? weekday_besides(i)
                                    : calendar_name(names, i);
    }
    // Rests on the order of CalendarNames: kinds of months must have values from MONTH_NAMES on,
    // kinds of weekdays smaller ones.
    bool is_of_months() const { return names >= MONTH_NAMES; }
};
} // namespace

// TextPart::places runs parallel to this table, so the order is part of the logic. name_at() fills
// lists 1, 3, 5 and 9 by number and takes each odd list for the short names of the one before it.
// common_list() prefers earlier lists. A new list belongs at the end, or those numbers must change
// too.
static constexpr std::array<NameList, 11> name_lists = {{{MONTH_NAMES_ALONE, LOCAL},
                                                         {SHORT_MONTH_NAMES_ALONE, LOCAL},
                                                         {MONTH_NAMES, LOCAL},
                                                         {SHORT_MONTH_NAMES, LOCAL},
                                                         {WEEKDAY_NAMES, LOCAL},
                                                         {SHORT_WEEKDAY_NAMES, LOCAL},
                                                         {MONTH_NAMES, ENGLISH},
                                                         {SHORT_MONTH_NAMES, ENGLISH},
                                                         {WEEKDAY_NAMES, ENGLISH},
                                                         {SHORT_WEEKDAY_NAMES, ENGLISH},
                                                         {WEEKDAY_NAMES, BESIDES}}};

bool TextPart::is_name() const
{
    // A place is -1 in a list that lacks the word, and 0 is a real place: January or Sunday.
    return std::ranges::any_of(places, [](int place) { return place >= 0; });
}

// The same word may be both a month and a weekday, as "mar" is in Italian, so the caller says
// which it wants. Gives -1 if it is not one of those.
int TextPart::place_in(bool of_months) const
{
    for (size_t list = 0; list < name_lists.size(); ++list)
        if (places[list] >= 0 && name_lists[list].is_of_months() == of_months)
            return places[list];
    return -1;
}

bool is_date_sign(const std::string &text)
{
    return text == "/" || text == "." || text == "-";
}

// The month of a part from 0, or -1. A word that could also be a weekday is taken for one when a
// day and another month come behind it: in "mar 19 gen", part 2 is the number 19 and part 4 a
// month, so "mar" gives -1.
int text_month(const TextParts &parts, size_t at)
{
    const auto has_day_of_another = [&] { // "mar 19 gen", "mar. 19/1"
        const bool has_day = at >= 2 && parts[at - 2].is_number && parts[at - 1].text == " "; // "8 mar 10-12"
        return !has_day && at + 4 < parts.size() && parts[at + 2].is_number &&
               parts[at + 1].text.find_first_not_of(" ,.-") == std::string::npos &&
               (parts[at + 4].place_in(true) >= 0 || (parts[at + 4].is_number && is_date_sign(parts[at + 3].text)));
    };
    return parts[at].place_in(false) >= 0 && has_day_of_another() ? -1 : parts[at].place_in(true);
}

// ---- Reading a text

static bool letter_follows(const char *text)
{
    return g_unichar_isalpha(g_utf8_get_char(text));
}

static bool begins_with_name(std::string_view text, const std::string &name)
{
    // Compares as many bytes as the name has, so a spelling whose other case takes a different
    // number of bytes is not found.
    if (text.size() < name.size())
        return false;
    text = text.substr(0, name.size());
    // The cheap comparison settles plain ASCII. Otherwise the cut may have split a character of
    // the text, so it is validated before it is folded.
    return qdl_ascii_strcase_equal(text, name) ||
           (g_utf8_validate(text.data(), gssize(text.size()), nullptr) && text_casefold(text) == text_casefold(name));
}

// The longest name with which a text begins.
static TextPart name_at(const char *text)
{
    TextPart part;
    for (size_t list = 0; list < name_lists.size(); ++list)
        for (int i = 0; i < name_lists[list].size(); ++i) {
            std::string name = name_lists[list][i];
            if (name.ends_with('.') && !begins_with_name(text, name)) // "lun." is also written "lun"
                name.pop_back();
            // Names of the same length all go on to the assignment below, so that "May" is noted
            // in the lists of full and of short names alike. A letter behind rules the name out:
            // "Mar" is not found in "Market".
            if (name.size() < part.text.size() || !begins_with_name(text, name) || letter_follows(text + name.size()))
                continue;
            // A longer name makes the places of the shorter ones void.
            if (name.size() > part.text.size()) {
                part = {};
                part.text.assign(text, name.size());
            }
            part.places[list] = i;
        }
    const auto take = [&](const std::string &name, std::initializer_list<size_t> lists, int i) {
        // Only a strictly longer word counts here, so these spellings never displace what the
        // lists themselves have found.
        if (name.size() > part.text.size() && begins_with_name(text, name) && !letter_follows(text + name.size())) {
            part.text.assign(text, name.size());
            for (const size_t list : lists)
                part.places[list] = i;
        }
    };
    for (int i = 0; i < 12; ++i) // both lists of short months
        take(short_month_in_use(i), {1, 3}, i);
    for (int i = 0; i < 7; ++i) // and of short weekdays, also in English
        take(short_weekday_besides(i), {5, 9}, i);
    // Each list of short names is behind that of the full ones, which people also write among them: "Jan, Feb, März".
    for (size_t list = 0; list + 1 < name_lists.size(); list += 2)
        if (part.places[list + 1] < 0)
            part.places[list + 1] = part.places[list];
    return part;
}

// "st" behind 1, 21 and 31, but "th" behind 11.
static std::string_view ordinal_ending(int64_t number)
{
    static constexpr std::array<std::string_view, 4> endings = {"th", "st", "nd", "rd"};
    const auto last = size_t(number % 10);
    // The tens digit decides first: 112 has a 1 there and gets "th", 22 has a 2 and gets "nd". The
    // remainder of a negative number becomes a huge size_t or 0, which gives "th".
    return number / 10 % 10 == 1 || last >= endings.size() ? endings[0] : endings[last];
}

// Gives an empty text if no digit stands here, even behind a sign. The sign belongs to the text
// and the number but not to the count of digits.
static TextPart number_at(const char *text, bool with_sign)
{
    // Each number of 18 digits fits into int64_t. A longer run is still taken as one part, but not
    // as a number, so it is copied and never counted.
    constexpr int MOST_DIGITS = 18;
    TextPart part;
    const char *digits = text + (with_sign && (*text == '-' || *text == '+')), *end = digits;
    while (g_ascii_isdigit(*end))
        ++end;
    if (end == digits)
        return part;
    part.text.assign(text, end);
    part.is_number = end - digits <= MOST_DIGITS;
    // The least width when written again: "007" has 3 and goes on as "008", while "99" has 1 and
    // can grow to "100".
    part.digits = *digits == '0' ? int(end - digits) : 1;
    std::from_chars(digits, end, part.number);
    if (*text == '-')
        part.number = -part.number;
    const std::string_view ending = ordinal_ending(part.number);
    // The ending must be the right one for the number and end the word, so "21st" is an ordinal,
    // but "21th" and "1stop" are not.
    part.is_ordinal = std::string_view(end).starts_with(ending) && !letter_follows(end + ending.size());
    if (part.is_ordinal)
        part.text += ending;
    return part;
}

// The texts of the parts, put together, give the text again; text() relies on that to copy what
// doesn't move. Anything between numbers and names is gathered in one part, so the word or mark
// beside a number is found at the index before or behind it.
TextParts text_parts(const std::string &text)
{
    TextParts parts;
    bool after_letter = false;
    for (const char *p = text.c_str(); *p;) {
        // Only at the very beginning is "-" a sign; later it is a separator, as in "2026-001".
        TextPart part = number_at(p, parts.empty());
        // Names are not looked for inside a word, so "Dismay" holds no "may". Numbers are, as in
        // "KW12".
        if (part.text.empty() && !after_letter)
            part = name_at(p);
        if (part.text.empty()) {
            after_letter = letter_follows(p);
            if (parts.empty() || parts.back().is_number || parts.back().is_name())
                parts.emplace_back();
            const char *next = g_utf8_next_char(p);
            parts.back().text.append(p, next);
            p = next;
        } else {
            after_letter = false;
            p += part.text.size();
            parts.push_back(std::move(part));
        }
    }
    return parts;
}

// ---- Months, quarters and weeks of a year

static bool is_year(const TextPart &part)
{
    return part.is_number && part.text.size() == 4 && part.number >= 1900 && part.number < 2200;
}

// The "26" of "2025/26", which follows from the year.
static bool ends_season(const TextParts &parts, size_t at)
{
    // The remainder lets "1999/00" pass: 2000 % 100 is 0.
    return at >= 2 && is_year(parts[at - 2]) && (parts[at - 1].text == "/" || parts[at - 1].text == "-") &&
           parts[at].text.size() == 2 && parts[at].number == (parts[at - 2].number + 1) % 100;
}

// The word directly before a number or behind it, as in "KW 12" and "1. Quartal".
static int periods_per_year(const TextParts &parts, size_t number)
{
    static constexpr struct {
        const char *word;
        int per_year;
    } words[] = {{"H", 2},   {"Q", 4},      {"T", 4},         {"Quarter", 4}, {"Quartal", 4}, {"Trimestre", 4},
                 {"W", 0},   {"KW", 0},     {"CW", 0},        {"Week", 0},    {"Woche", 0},   {"Semaine", 0},
                 {"Sem", 0}, {"Semana", 0}, {"Settimana", 0}, {"Vecka", 0},   {"Wk", 0},      {"Kwartaal", 4}};
    const auto letters = [](char c) { return g_ascii_isalpha(c); };
    // Both neighbours are reduced to the one word next to the number: "Rent KW " becomes "KW", and
    // ". Quartal " becomes "Quartal". The result is the count of periods in a year, 0 for weeks,
    // whose count varies, and -1 if the number counts no period.
    std::string before = number > 0 ? parts[number - 1].text : "",
                behind = number + 1 < parts.size() ? parts[number + 1].text : "";
    while (!before.empty() && before.back() == ' ')
        before.pop_back();
    before.erase(before.begin(), std::find_if_not(before.rbegin(), before.rend(), letters).base());
    behind.erase(0, std::min(behind.find_first_not_of(". "), behind.size()));
    behind.erase(std::find_if_not(behind.begin(), behind.end(), letters), behind.end());
    for (const auto &[word, per_year] : words)
        if (qdl_ascii_strcase_equal(before, word) || qdl_ascii_strcase_equal(behind, word)) {
            const bool is_in_year = parts[number].number >= 1 && parts[number].number <= (per_year ? per_year : 53);
            return is_in_year ? per_year : -1; // "H5/26" may be a booklet
        }
    return -1;
}

std::optional<TextSeries::Period> TextSeries::find_period(const TextParts &parts)
{
    // A year of four digits anywhere wins. Failing that, the first number of two digits behind an
    // apostrophe is taken, unless that mark follows a plain number. In "Q1'26" the 1 is a quarter,
    // so 26 is still a year.
    auto year = size_t(std::ranges::find_if(parts, is_year) - parts.begin());
    for (size_t i = 1; year == parts.size() && i < parts.size(); ++i) {
        const bool has_minutes = i > 1 && parts[i - 1].text == "'" && parts[i - 2].is_number &&
                                 periods_per_year(parts, i - 2) < 0; // "week 2: 5'10"
        if (parts[i].text.size() == 2 && parts[i].is_number && parts[i - 1].text.ends_with('\'') &&
            !has_minutes) // "Nov '26"
            year = i;
    }
    if (year == parts.size())
        return std::nullopt;
    // The first month or counted number from the left is the period, on whichever side of the year
    // it stands.
    for (size_t i = 0; i < parts.size(); ++i) {
        if (text_month(parts, i) >= 0)
            return Period{i, year, 12};
        const bool may_count = parts[i].is_number && i != year && !ends_season(parts, i); // unlike "04" in "2003/04 Q1"
        const int per_year = may_count ? periods_per_year(parts, i) : -1;
        if (per_year >= 0)
            return Period{i, year, per_year};
    }
    return std::nullopt;
}

// GLib's Julian days begin with 1 on Monday, 1 January of year 1.
static int64_t calendar_week(int64_t julian)
{
    GDate date;
    g_date_clear(&date, 1);
    g_date_set_julian(&date, guint32(julian));
    return g_date_get_iso8601_week_of_year(&date);
}

// Weeks are counted from a Monday long ago.
static int64_t week_count(int year, int64_t week)
{
    GDate fourth; // of January, which is always in the first week
    g_date_set_dmy(&fourth, 4, G_DATE_JANUARY, GDateYear(year));
    // Weekdays run from 1 for Monday to 7 for Sunday, so the difference is the Sunday before the
    // first week, a multiple of 7. Week n of this count thus covers the Julian days 7n + 1 to 7n +
    // 7, which set_period() relies on.
    return (int64_t(g_date_get_julian(&fourth)) - g_date_get_weekday(&fourth)) / 7 + week - 1;
}

// Turns a period into one running number, so that the turn of a year needs no special case: "Nov
// 2026" is 2026 * 12 + 10 = 24322, and two more is 24324 = 2027 * 12 + 0, January 2027.
int64_t TextSeries::count(const TextParts &parts, const Period &period)
{
    const TextPart &part = parts[period.place];
    const int64_t place = part.is_number ? part.number - 1 : text_month(parts, period.place),
                  year = parts[period.year].number + (parts[period.year].text.size() == 2 ? 2000 : 0);
    return period.per_year ? year * period.per_year + place : week_count(int(year), place + 1);
}

// The reverse of count(). It only sets the numbers in the parts; text() writes them.
void TextSeries::set_period(TextParts &parts, int64_t count) const
{
    TextPart &part = parts[period->place], &year = parts[period->year];
    if (period->per_year) {
        year.number = count / period->per_year;
        // Numbers count from 1, but names from 0.
        part.number = count % period->per_year + part.is_number;
    } else {
        GDate thursday; // belongs to the same year as its week
        // Day 4 of the seven that week_count() gives to a week is its Thursday.
        g_date_set_julian(&thursday, guint32(count * 7 + 4));
        year.number = g_date_get_year(&thursday);
        part.number = calendar_week(g_date_get_julian(&thursday));
        if (period->year < period->place && part.text.size() > 1) // "2026-W53" is followed by "2027-W01"
            part.digits = 2;
    }
    if (year.text.size() == 2) {
        year.number %= 100;
        year.digits = 2;
    }
}

// "KW 52 (21.12.)" and "KW 53 (28.12.)" are followed by "KW 1 (4.1.)": both weeks are those of their days.
void TextSeries::find_week(const TextParts &previous)
{
    // Needs at least one day. A number is tied to the calendar only if it is the right week for
    // the day in both texts and the days move by whole weeks. Its own step is then dropped, as
    // text() takes the week from the moved day.
    const TextDay &day = days.front();
    for (size_t i = 0; day.by_days % 7 == 0 && day.by_months.months == 0 && i < last.size(); ++i)
        if (last[i].is_number && periods_per_year(last, i) == 0 && last[i].number == calendar_week(day.julian) &&
            previous[i].number == calendar_week(day.julian - day.by_days)) {
            week = i;
            steps[i] = 0;
        }
}

// Must run after the plain steps are set, because it clears those of the parts that the days now
// move.
void TextSeries::count_days(const TextParts &previous)
{
    days = moving_days(previous, last);
    if (days.empty())
        return;
    for (TextDay &day : days) { // "Mon 1 Feb" and "Mon 1 Mar" are followed by "Thu 1 Apr"
        // The weekday is expected two parts before the date, with one separator between. If there
        // is no such part, the subtraction wraps to a huge index, which the check against the size
        // rejects.
        const size_t before = std::min(day.day, day.month) - 2;
        const bool is_weekday = before < last.size() && lists[before] >= 0 &&
                                !name_lists[size_t(lists[before])].is_of_months() &&
                                last[before].number == day.julian % 7;
        // When the date moves by days, the weekday's own step keeps up with it. By months it
        // can't, since the months differ in length, so it has to follow from the date.
        if (is_weekday && day.by_months.months) {
            day.weekday = before;
            steps[before] = 0;
        }
    }
    int digits = 1; // "Mo 25.01." is followed by "Mo 01.02."
    for (const TextDay &day : days)
        for (const size_t part : {day.day, day.month})
            if (part < last.size())
                digits = std::max({digits, previous[part].digits, last[part].digits});
    if (days[0].month == days[0].year + 2 && last[days[0].month].is_number) // "2027-11-30"
        digits = 2;
    // Day, month and year may each be absent, which the check against the size sorts out. A part
    // once written with a single digit keeps its own width, and so does a year; the others share
    // the common one.
    for (const TextDay &day : days)
        for (const size_t part : {day.day, day.month, day.year})
            if (part < last.size()) {
                steps[part] = 0;
                const bool is_short = previous[part].text.size() == 1 || last[part].text.size() == 1; // "1.03."
                last[part].digits = part == day.year || is_short ? last[part].digits : digits;
            }
    find_week(previous);
    if (!period)
        return;
    // Weeks of a course go on where those of the calendar begin anew: "Week 8: 28/12/2026" and "Week 9: 4/1/2027".
    const int64_t places = last[period->place].number - previous[period->place].number;
    // The number must have risen together with the year and not be the calendar's week. "Week 8"
    // and "Week 9" give a step of 1 and so "Week 10".
    const bool is_of_course = week == SIZE_MAX && period->per_year == 0 && places > 0 &&
                              last[period->year].number > previous[period->year].number;
    if (text_month(last, period->place) < 0 && !is_of_course)
        return;
    if (is_of_course)
        steps[period->place] = places;
    // The days already carry the month, or the year behind the week of a course, so the period
    // must not move them a second time. A year that belongs to none of the days returns to its
    // plain step.
    period_step = 0;
    if (std::ranges::none_of(days,
                             [&](const TextDay &day) { return day.year == period->year; })) // "Invoice 2042, 4 Jan"
        steps[period->year] = last[period->year].number - previous[period->year].number;
}

// ---- What follows

// The number that counts on where only one does.
static std::optional<size_t> counting_part(const TextParts &parts)
{
    if (parts.empty())
        return std::nullopt;
    // With numbers at both ends the first one counts, unless it looks like a year.
    const bool ends_so = parts.back().is_number;
    if (parts.front().is_number && !(ends_so && is_year(parts.front()))) // "2026-001" is the first of a year
        return 0;
    return ends_so ? std::optional(parts.size() - 1) : std::nullopt;
}

// "2025-099" is followed by "2026-001", and that by "2026-002".
static bool begins_anew(const TextParts &previous, const TextParts &last)
{
    // Needs two texts with the same parts. The year may not be the last part, as that is the
    // number which has to start again at 1.
    const auto year = size_t(std::ranges::find_if(last, is_year) - last.begin());
    return year + 1 < last.size() && is_year(previous[year]) && last[year].number == previous[year].number + 1 &&
           last.back().is_number && last.back().number == 1 && previous.back().number > 1;
}

// The first list in which both names stand, or -1.
static int common_list(const TextPart &a, const TextPart &b, bool of_months)
{
    for (size_t list = 0; list < name_lists.size(); ++list)
        if (a.places[list] >= 0 && b.places[list] >= 0 && (!of_months || name_lists[list].is_of_months()))
            return int(list);
    return -1;
}

// Both texts must have equally many parts. All steps begin at 0.
TextSeries::TextSeries(const TextParts &previous, const TextParts &last)
    : last(last), steps(last.size()), lists(last.size(), -1), period(find_period(last))
{
    for (size_t i = 0; i < last.size(); ++i) {
        TextPart &part = this->last[i];
        // Where the period stands, only a list of months will do, since the word may be a weekday
        // in an earlier list.
        lists[i] = common_list(previous[i], part, period && i == period->place);
        // From here on a name can be counted like a number.
        if (lists[i] >= 0)
            part.number = part.places[size_t(lists[i])];
    }
}

// "9.30 Uhr", and also the beginning of "9.30 - 10.15 Uhr". But "9.30 gram" ends with "am" only by chance.
static bool names_hour(const TextParts &parts, size_t whole)
{
    // In "9.30 - 10.15 Uhr" the word behind 30 is empty because it ends at the hyphen, so the
    // search goes on four parts later, at 10, and finds "Uhr".
    if (whole + 3 >= parts.size() || parts[whole + 1].text != ".")
        return false;
    const std::string &unit = parts[whole + 3].text;
    const size_t first = unit[0] == ' ';
    const std::string word = unit.substr(first, unit.find_first_of(" ,;-", first) - first);
    return word == "am" || word == "pm" || word == "Uhr" || names_hour(parts, whole + 4);
}

// "1.80 m" is followed by "2.00 m", and "8:30" by "9:00". But "3.9" may be a chapter, and so may "3.9 Verbs". 0: they are two.
static int64_t joined_numbers(const TextParts &parts, size_t whole)
{
    // Gives how many of the second number make one of the first: 60 for a time, 100 for "1.80 m".
    // A number with a sign in front is not joined.
    if (whole + 2 >= parts.size() || !parts[whole].is_number || !g_ascii_isdigit(parts[whole].text[0]) ||
        !parts[whole + 2].is_number)
        return 0;
    const std::string &mark = parts[whole + 1].text, &minutes = parts[whole + 2].text,
                      before = whole > 0 ? parts[whole - 1].text : "",
                      unit = whole + 3 < parts.size() ? parts[whole + 3].text : "";
    // A colon on either side means that there are more than two numbers, as in "8:30:15".
    const bool is_time = parts[whole].number < 24 && minutes.size() == 2 && parts[whole + 2].number < 60 &&
                         (mark == ":" || mark == "h" || mark == " h " || names_hour(parts, whole)) &&
                         !before.ends_with(':') && !unit.starts_with(':');
    if (is_time)
        return 60;
    const char *first = unit.c_str() + (unit[0] == ' ');
    // Takes the decimal sign in use, two or more decimals, and something like a unit behind them
    // that doesn't begin with punctuation.
    const bool is_amount = mark == format_get_decimal() && minutes.size() > 1 &&
                           (before.empty() || before.ends_with(' ')) && *first && !strchr(".,:;-/)", *first);
    return is_amount ? int64_t(std::pow(10, minutes.size())) : 0;
}

void TextSeries::join_numbers(const TextParts &previous)
{
    int digits = 1; // of hours: "06:00-14:00" and "14:00-22:00" are followed by "22:00-06:00"
    for (size_t i = 0; i < last.size(); ++i) {
        const int64_t full = joined_numbers(last, i);
        // Both texts must read the pair in the same way, and one of the two numbers must have
        // moved.
        if (!full || full != joined_numbers(previous, i) ||
            (!steps[i] && !steps[i + 2])) // the length in "08:00 (1:30)"
            continue;
        joined[i] = full;
        if (full == 60)
            digits = std::max({digits, previous[i].digits, last[i].digits});
    }
    for (const auto &[whole, full] : joined)
        if (full == 60)
            last[whole].digits = digits;
}

// "Rent Nov 26" and "Rent Dec 26", where the day would stand before the month, "Q4/26" and "KW 53/26": they are at most half a year
// apart.
std::optional<TextSeries::Period> TextSeries::period_with_short_year(const TextParts &previous, const TextParts &last)
{
    // Looks for the place of the period two parts before the year, with one separator between.
    for (size_t i = 2; i < last.size(); ++i) {
        const bool is_month = text_month(last, i - 2) >= 0;
        const int per_year = is_month ? 12 : last[i - 2].is_number ? periods_per_year(last, i - 2) : -1;
        // Where the month is written before the day, "Nov 26" is a day in November.
        if (per_year < 0 || (is_month && format_month_before_day()))
            continue;
        const Period found = {i - 2, i, per_year};
        const auto has_it = [&](const TextParts &parts) {
            // In "4 Nov 26" a day stands before the month, so the date is left to count_days().
            const bool has_day = is_month && i >= 4 && parts[i - 4].is_number && parts[i - 4].number <= 31 &&
                                 !parts_number_from_month(parts[i - 3].text);
            // The year must be within one of the present one, so the same two texts may go on
            // differently in another year.
            return (is_month ? text_month(parts, i - 2) >= 0 : periods_per_year(parts, i - 2) == per_year) &&
                   parts[i].is_number && parts[i].text.size() == 2 && !has_day &&
                   parts[i - 1].text.find_first_not_of(" .-/") == std::string::npos &&
                   std::abs(2000 + parts[i].number - present_year()) <= 1;
        };
        if (!has_it(previous) || !has_it(last))
            continue;
        const int64_t steps = std::abs(count(last, found) - count(previous, found));
        // At least one period and at most half a year apart: up to 6 months, 2 quarters or 26
        // weeks.
        if (steps >= 1 && steps * 2 <= (per_year ? per_year : 52))
            return found;
    }
    return std::nullopt;
}

// Gives nothing only if the texts differ in shape and one of them has no number to count by.
// Otherwise the series may still stand still.
std::optional<TextSeries> TextSeries::through(const TextParts &previous, const TextParts &last)
{
    const auto fits = [](const TextPart &a, const TextPart &b) {
        return (a.is_number && b.is_number) || a.text == b.text || common_list(a, b, false) >= 0;
    };
    // The same shape: the same count of parts, and in each place two numbers, two names from one
    // list, or equal texts.
    if (std::ranges::equal(previous, last, fits)) {
        TextSeries series(previous, last);
        std::optional<Period> before = find_period(previous);
        const std::optional<Period> month =
            series.period || before ? std::nullopt : period_with_short_year(previous, last);
        if (month)
            series.period = before = month;
        // A period counts only if both texts have the same kind in the same place. Otherwise its
        // parts move by plain steps, like other numbers.
        if (!series.period || !before || before->place != series.period->place ||
            before->per_year != series.period->per_year)
            series.period.reset();
        else
            series.period_step = count(last, *series.period) - count(previous, *before);
        // Names step by the difference of their places, which may be negative: from Saturday, 6,
        // to Sunday, 0, it is -6. The remainder in text() turns the next -6 into 1, Monday.
        for (size_t i = 0; i < last.size(); ++i)
            if (series.period && (i == series.period->place || i == series.period->year))
                continue;
            else if (last[i].is_number)
                series.steps[i] = last[i].number - previous[i].number;
            else if (const int list = series.lists[i]; list >= 0)
                series.steps[i] = last[i].places[size_t(list)] - previous[i].places[size_t(list)];
        // In "Nov 26" the 26 has just been taken for a year, so it must not be read as a day as
        // well.
        if (!month || month->per_year != 12)
            series.count_days(previous);
        if (series.days.empty() && !series.period)
            series.join_numbers(previous);
        const bool ends_with_period = series.period && series.period->place + 1 == last.size();
        // A period at the end, as in "2025 Q4" and "2026 Q1", already handles the new year itself.
        if (series.days.empty() && !ends_with_period && begins_anew(previous, last)) {
            series.steps.assign(last.size(), 0);
            series.steps.back() = 1;
        }
        return series;
    }
    // Texts of different shape: "Draft 1" and "Version 2" are followed by "Version 3". Only the
    // counting number of each matters, and the wording is that of the last.
    const std::optional<size_t> one = counting_part(previous), other = counting_part(last);
    if (!one || !other)
        return std::nullopt;
    // Comparing the last text with itself leaves all steps at 0. The period goes because the
    // previous text need not have one.
    TextSeries series(last, last);
    series.period.reset();
    series.steps[*other] = last[*other].number - previous[*one].number;
    return series;
}

// With a single example the step is one: the next period, the next season, the next name if it
// stands alone, or the next number. A text with none of these stands still.
TextSeries TextSeries::from(const TextParts &only)
{
    TextSeries series(only, only);
    if (series.period)
        series.period_step = 1;
    else if ((only.size() == 3 && only[1].text == "/" && ends_season(only, 2)) ||
             (only.size() == 1 && only[0].is_name()))
        series.steps.front() = series.steps.back() = 1;
    else if (const std::optional<size_t> part = counting_part(only))
        series.steps[*part] = 1;
    return series;
}

bool TextSeries::stands_still() const
{
    // The days need a check of their own, since count_days() has set the steps of their parts to
    // 0.
    return period_step == 0 && days.empty() && std::ranges::all_of(steps, [](int64_t step) { return step == 0; });
}

// Counts from the last text, not from the previous result. Where the continuation would make no
// sense, it gives the last text unchanged.
std::string TextSeries::text(int64_t so_many) const
{
    TextParts parts = last;
    std::string written;
    for (const TextPart &part : last)
        written += part.text;
    // Works on the copy, while count() reads the unmoved parts. Parts set here or by the days have
    // a plain step of 0, so the sum further down doesn't move them again.
    if (period_step)
        set_period(parts, count(last, *period) + so_many * period_step);
    for (const TextDay &day : days)
        text_day_set(parts, day, int(so_many));
    // Without a tied week the index is SIZE_MAX and fails this check.
    if (week < parts.size())
        parts[week].number = calendar_week(days.front().julian + int(so_many) * days.front().by_days);
    std::string text;
    for (size_t i = 0; i < parts.size(); ++i) {
        const TextPart &part = parts[i];
        if (const auto found = joined.find(i); found != joined.end()) {
            const int64_t full = found->second;
            // Reckons in the smaller unit, so a carry comes by itself. From "8:30" to "9:00" the
            // steps are 1 and -30, together 60 - 30 = 30 minutes; one more step gives 540 + 30 =
            // 570, which is "9:30".
            int64_t number = part.number * full + parts[i + 2].number + so_many * (steps[i] * full + steps[i + 2]);
            // Times wrap at midnight: 22:00 plus 8 hours is 1800, less 1440 is 360, "06:00". The
            // second remainder brings negative times back into the day.
            if (constexpr int64_t DAY = 24 * 60; full == 60)
                number = (number % DAY + DAY) % DAY;
            if (number < 0)
                return written;
            // The second number keeps its width, so 5 minutes are written "05".
            text += text_printf("%0*" G_GINT64_MODIFIER "d%s%0*" G_GINT64_MODIFIER "d", part.digits, number / full,
                                parts[i + 1].text.c_str(), int(parts[i + 2].text.size()), number % full);
            // The mark and the second number are already written.
            i += 2;
            continue;
        }
        const bool is_of_day = std::ranges::any_of(days, [i](const TextDay &day) {
            return i == day.day || i == day.month || i == day.year || i == day.weekday;
        });
        const auto counts_on = [&](size_t at) {
            return steps[at] || (period_step && (at == period->place || at == period->year));
        };
        // The end of a season has no step of its own worth using and follows its year, whether
        // that moves by a plain step or with the period. In the latter case the year is already
        // moved and its step is 0, so the same sum fits both.
        const bool is_after_year = ends_season(last, i) && counts_on(i - 2);
        const bool moves = counts_on(i) || is_of_day || i == week || is_after_year;
        const int64_t number =
            is_after_year ? (parts[i - 2].number + so_many * steps[i - 2] + 1) % 100 : part.number + so_many * steps[i];
        // At either end of the text a negative number is fine: "Floor 1" and "Floor 0" are
        // followed by "Floor -1".
        if (part.is_number && number < 0 && i > 0 && i + 1 < parts.size())
            return written; // "1.5 kg" isn't followed by "1.-15 kg"
        const bool is_group = i > 0 && part.text.size() == 3 && (parts[i - 1].text == "." || parts[i - 1].text == ",");
        if (part.is_number && is_group && std::abs(number) > 999) // nor "1.750 copies" by "1.1000 copies"
            return written;
        // Copied as it stood, with its own case and zeros.
        if (!moves) {
            text += part.text;
        } else if (part.is_number) {
            // The sign is written apart, because the width counts digits only.
            text += text_printf("%s%0*" G_GINT64_MODIFIER "d", number < 0 ? "-" : "", is_after_year ? 2 : part.digits,
                                std::abs(number));
            if (part.is_ordinal)
                text += ordinal_ending(number);
        } else {
            const NameList &names = name_lists[size_t(lists[i])];
            // The remainder of a negative number is negative in C++, so the size is added before
            // the second one.
            std::string name = names[int((number % names.size() + names.size()) % names.size())];
            // Drops the dot only if the last text left out one that its own name has in the list.
            // A name that has none there says nothing about the others.
            if (name.ends_with('.') && !part.text.ends_with('.') && names[part.places[size_t(lists[i])]].ends_with('.'))
                name.pop_back();
            // Only a capital is carried over; behind a small letter the name stays as the list has
            // it. The first character may take several bytes, so it is replaced as a whole.
            if (g_unichar_isupper(g_utf8_get_char(part.text.c_str()))) { // "Janvier", "Quarta-feira"
                const auto first = size_t(g_utf8_skip[guchar(name[0])]);
                name.replace(0, first, qdl_utf8_strcapital(name.substr(0, first)));
            }
            text += name;
        }
    }
    return text;
}
