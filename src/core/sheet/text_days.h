// Days among other words of a text: "w/c 28 Dec", "Week 4: Jan 25-31", "Mon 28/12", "backup 2027-02-05". They go on with the
// calendar.

#pragma once

#include "core/sheet/text_series.h"

// `is_behind`: where numbers stand on both sides of a month, the one behind it is the day.
std::vector<TextDay> text_days(const TextParts &parts, bool is_behind);
void text_day_set(TextParts &parts, const TextDay &place, int julian);
