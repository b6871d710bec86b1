// A number as people write it: in groups of thousands, as a fraction, per cent, with its sign or in brackets, with the
// country's money or with the unit that its cell shows.

#pragma once

#include "core/value/value.h"

#include <string_view>

typedef struct StyleFormat StyleFormat;

// The value with the format that shows it as it was typed; null when the text is no number. `cell_format` may be null.
Value *read_number(std::string_view text, StyleFormat *cell_format);

// "EUR 2026": an amount, but at the top of a column mostly its heading.
bool is_currency_with_year(std::string_view text);

// No more than digits with a sign, a point and an exponent: 1e3.
Value *read_plain_number(std::string_view text);

// What stands in the place of the value, in a cell whose format adds something to texts: "Bob" of "Dear Bob". Null elsewhere.
Value *read_text_in_format(std::string_view text, StyleFormat *cell_format);
