// Days among other words of a text, beside the name of their month: "w/c 28 Dec" and "Week 4: Jan 25-31". They go on with the
// calendar.

#pragma once

#include "core/sheet/text_series.h"

// `is_behind`: where numbers stand on both sides of a month, the one behind it is the day.
std::vector<TextDay> text_days(const TextParts &parts, bool is_behind);
void text_day_set(TextParts &parts, const TextDay &place, int julian);
