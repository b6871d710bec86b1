// "Sat 2/1/27" stays a text, as people write it above the hours of a roster, where no sum may count it. But it is sorted as that day.

#pragma once

#include "core/value/value.h"

// The day behind a weekday's name. Null for every other text, also where the year is missing.
Value *named_day_read(const char *text, const QdlDateConventions *date_conv);
