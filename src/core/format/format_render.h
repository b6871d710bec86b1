// Values as text, through a number format.

#pragma once

#include "core/format/format.h"
#include "core/value/value.h"

// `fmt` null: the value's own, or General. `color`, which may be null, receives a reference to the section's colour, or
// null. `col_width`: the room in characters; negative for as much as it takes.
void format_value_gstring(std::string &str, const StyleFormat *fmt, const Value *value, StyleColor **color,
                          double col_width, const QdlDateConventions *date_conv);
std::string format_value(const StyleFormat *fmt, const Value *value, StyleColor **color, double col_width,
                         const QdlDateConventions *date_conv);
