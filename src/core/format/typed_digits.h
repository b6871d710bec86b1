// Digits that people look at one by one: of accounts, postcodes and telephones. All of them stay, typed or read.

#pragma once

#include "core/format/format.h"
#include "core/value/value.h"

#include <string_view>

bool are_digits(std::string_view text); // and nothing else; false for an empty one

// "12345678901234567" is a text, since no number holds it; that many noughts at the end are no matter.
bool exceeds_numbers(std::string_view text);

// The format that a number needs to show all of its text: "00000" for "01067", "+0" for "+4930123456", "000.0" for the shelf mark
// "005.1". Null when any will do.
OwnedFormat digits_format(std::string_view text);
bool is_digits_format(const StyleFormat *format);     // "00000" or "+0", also of results
bool is_shelf_mark_format(const StyleFormat *format); // "000.0", also of results
// "00000.##": what a formula reads may have decimals tomorrow.
OwnedFormat digits_format_of_results(const StyleFormat *format);
// The number with all digits that its format, which may be null, shows; empty for other formats, and for what they would round.
std::string digits_text(const StyleFormat *format, const Value *value);

// "+49 30 1234567", "+49 (0)30/1234567" and "+1-555-123-4567", but not the difference "+500-120-80" or the amount "+20 500 000".
bool is_telephone(std::string_view text);
