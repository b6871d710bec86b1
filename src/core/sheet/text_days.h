// Days among other words of a text, beside the name of their month: "w/c 28 Dec" and "Week 4: Jan 25-31". They go on with the
// calendar.

#pragma once

#include "core/sheet/text_series.h"

std::vector<TextDay> text_days(const TextParts &parts);
void text_day_set(TextParts &parts, const TextDay &place, int julian);
