// Days and times as people write them: by the format of their cell, or else by the built-in ones.

#pragma once

#include "core/format/format.h"
#include "core/value/value.h"

// The value with the format in which it was written; null when the text is neither day nor time.
Value *read_date(const char *text, const QdlDateConventions *date_conv);

// In the order that the cell has, also with a short year. Null also where the format shows no days or times.
Value *read_date_in_format(StyleFormat *format, const char *text, const QdlDateConventions *date_conv);
// Such as 11:45.3, which has no hours.
bool format_begins_with_minutes(StyleFormat *format);
bool format_is_of_stopwatch(StyleFormat *format); // also 1:02:10.5, which has them
// For a time of an hour or more, where the format has no hours: 1:01:26.7 in place of 01:26.7. Else null.
OwnedFormat format_with_hours(const StyleFormat *format, double time);
void value_show_hours(Value *value); // in that format

// The built-in formats are the locale's.
void typed_dates_init();
void typed_dates_finish();
