// A day, a time or both, put together from what a pattern has captured.

#pragma once

#include "core/format/date_pattern.h"
#include "core/value/value.h"

#include <optional>

int present_year();
int nearest_year(int month); // in which a month without a year lies

struct CapturedDate {
    std::optional<int> day, month, year, short_year;
    std::optional<double> hours, minutes, seconds;
    bool negative = false, am = false, pm = false;
    bool total_hours = false, total_minutes = false, total_seconds = false;

    bool take(CaptureKind kind, const std::string &text);     // false: there is no such month
    Value *result(const QdlDateConventions *date_conv) const; // null when there is no such day or time

private:
    std::optional<int> day_serial(const QdlDateConventions *date_conv) const;
};
