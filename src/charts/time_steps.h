// How an axis over days and times is divided: by whole seconds or tenths of them, minutes, hours and days, and where these are too
// many, by months and years of the calendar. Lengths of steps are in days.

#pragma once

#include "charts/number_format.h"

#include <vector>

// The shortest time that a format shows, in seconds; 0 when it shows none.
double shortest_time(const OvFormat *fmt);

// A step below a day, as people count: a tenth of a day is 2:24.
double round_time(double step, double shortest);

// How many months are about as long; 0 when the step is better one of days.
int round_months(double step);

// The days on which steps of so many months begin, counted from the year 0: from the last one up to `min` to the first one from
// `max` on. None when these are no dates.
std::vector<int> month_starts(double min, double max, int months, const QdlDateConventions *conv);
