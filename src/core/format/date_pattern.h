// How the days and times of a number format are written, as a regular expression. Numbers are read by typed_number.h.

#pragma once

#include "core/format/format.h"
#include "office/regex.h"

// What a group of a pattern captures.
enum CaptureKind : uint8_t {
    CAPTURE_DAY_NAME,
    CAPTURE_DAY,
    CAPTURE_MONTH_NAME,
    CAPTURE_MONTH_ABBREV,
    CAPTURE_MONTH,
    CAPTURE_YEAR4,
    CAPTURE_YEAR2,
    CAPTURE_HOUR,
    CAPTURE_MINUTE,
    CAPTURE_SECOND,
    CAPTURE_DECIMALS, // of the second
    CAPTURE_AMPM,
    CAPTURE_TOTAL_HOURS,
    CAPTURE_TOTAL_MINUTES,
    CAPTURE_TOTAL_SECONDS
};

struct FormatPattern {
    std::string text;               // empty when the format can't be read back
    std::vector<CaptureKind> kinds; // one for each group
    OwnedFormat with_short_year;    // of a date with day, month and a year of four digits: the same with two; else null
    OvRegexp regexp;
    unsigned generation = 0; // of the locale whose separators and names it holds
};

// For the locale of now. Null for numbers and texts, and where something can't be read back.
FormatPattern *format_pattern(StyleFormat *fmt);
