// Values as text, through a number format.

#pragma once

#include "core/format/format.h"
#include "core/value/value.h"

// `fmt` null: the value's own, or General. `color`, which may be null, receives a reference to the section's colour, or
// null; without it the text is for where no colour is seen, and a number that is negative by its colour alone has a minus.
// `col_width`: the room in characters; negative for as much as it takes.
void format_value_gstring(std::string &str, const StyleFormat *fmt, const Value *value, StyleColor **color,
                          double col_width, const QdlDateConventions *date_conv);
std::string format_value(const StyleFormat *fmt, const Value *value, StyleColor **color, double col_width,
                         const QdlDateConventions *date_conv);
// Whether the format says nothing about how this number is written, which then takes as many digits as there is room for:
// General, null, and "[Red][<6]0.0" for a 7. A format for texts keeps all digits, as those of an account.
bool format_is_plain_for(const StyleFormat *fmt, const Value *number);
