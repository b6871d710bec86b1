// Days among other words of a text: "w/c 28 Dec", "Week 4: Jan 25-31", "Mon 28/12", "backup 2027-02-05". They go on with the
// calendar.

#pragma once

#include "core/sheet/text_series.h"

// As in "Week 3, Jan 18", "Week 3 - Jan 18" and "Jan '27".
bool parts_number_from_month(const std::string &text);

// Those of the last text that have moved since the previous one, by months or within one, and how they go on.
std::vector<TextDay> moving_days(const TextParts &previous, const TextParts &last);
void text_day_set(TextParts &parts, const TextDay &day, int steps); // to the one so many steps later
