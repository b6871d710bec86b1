// How texts go on that hold numbers, or names of months and days: "Q3 2026" is followed by "Q4 2026", and that by "Q1 2027".
//
// A text is its parts. Between two texts the parts that differ count on; a text alone counts on where it begins or ends.

#pragma once

#include "core/sheet/month_steps.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

struct TextPart {
    std::string text;           // as it is written
    bool is_number = false;     // digits, with the sign at the beginning of the whole text
    int64_t number = 0;         // that they are
    bool is_ordinal = false;    // "2nd" is followed by "3rd"
    int digits = 0;             // that it has at least: "08" is followed by "09"
    std::array<int, 11> places; // of a name in the lists of names; -1 where it doesn't stand

    TextPart() { places.fill(-1); }
    bool is_name() const;
    int place_in(bool of_months) const; // or of weekdays; -1 when it names none
};
using TextParts = std::vector<TextPart>;

TextParts text_parts(const std::string &text);
bool is_date_sign(const std::string &text); // between the numbers of "28.12."
// 0 for January; -1: none, like the "mar" of "mar 19 gen", which is a Tuesday.
int text_month(const TextParts &parts, size_t at);

// A day among other words (text_days.h).
struct TextDay {
    size_t day, month, year; // among the parts; behind them where none is written
    int julian;
    bool is_certain = true; // false: two numbers that may be anything
    int by_days = 0;        // to the next one, where it doesn't go by months
    MonthSteps by_months = {};
    size_t weekday = SIZE_MAX; // among the parts, where it doesn't move evenly
};

class TextSeries {
public:
    // None where one text doesn't follow from the other.
    static std::optional<TextSeries> through(const TextParts &previous, const TextParts &last);
    static TextSeries from(const TextParts &only);

    bool stands_still() const;             // all texts are alike
    std::string text(int64_t steps) const; // so many behind the last

private:
    TextSeries(const TextParts &previous, const TextParts &last);

    // A month, a quarter or a week, with the year into which it runs on.
    struct Period {
        size_t place, year; // among the parts
        int per_year;       // 0: weeks, of which some years have one more
    };
    void count_days(const TextParts &previous);
    void find_week(const TextParts &previous);
    void join_numbers(const TextParts &previous);

    static std::optional<Period> find_period(const TextParts &parts);
    static std::optional<Period> period_with_short_year(const TextParts &previous, const TextParts &last);
    static int64_t count(const TextParts &parts, const Period &period);
    void set_period(TextParts &parts, int64_t count) const;

    TextParts last;
    std::vector<int64_t> steps; // for each part
    std::vector<int> lists;     // for each name, the list that goes on
    std::optional<Period> period;
    int64_t period_step = 0;
    // Two numbers that count as one, as in "1.80 m" and "8:30": by the first one's place, how many of the second make one of it.
    std::map<size_t, int64_t> joined;
    std::vector<TextDay> days; // that go on with the calendar
    size_t week = SIZE_MAX;    // among the parts, where it is that of the first day
};
