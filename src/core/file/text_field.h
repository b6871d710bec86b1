// What one field of a delimited text is, as far as it can be told without the others (text_columns.h).
//
// It is read as if it were typed, but that nobody sees what is read: "2:1" is a text, since a time has "2:01", and so are "4/12/4",
// since a year has more digits, and the code "1E5". "2004-12-24T18:30:00Z" is a time, and shown so.

#pragma once

#include "core/format/format.h"
#include "core/value/date.h"

#include <string>

// Never null. `format` is that of its place, or null.
Value *stf_field_value(const std::string &text, StyleFormat *format, const QdlDateConventions *date_conv);

bool stf_is_timestamp_format(const StyleFormat *format); // shows "2004-12-24T18:30:00Z"

bool stf_is_pair(const std::string &text); // "10-12" and "12/14"
// "24/12" and "01/10", if there is such a day: a class or a size has no zero in front.
bool stf_is_surely_day(const std::string &pair);
// Of a pair, as a text or as a day: how days are written like that. Null for anything else.
OwnedFormat stf_pair_form(const Value *value);
