// The contents of a cell as a person would edit them. Typing the text again gives the same contents.

#pragma once

#include "core/format/format.h"
#include "core/value/date.h"
#include "core/value/position.h"

#include <string>

constexpr double LONGEST_TIME = 366; // in days: a moment of which only the hour is shown has a date, too

std::string cell_get_entered_text(const Cell *cell); // empty for a formula that is hidden: workbook/protection.h
// A number, a day or a time as the cell's own format has it; empty where typing that wouldn't give it again.
std::string cell_get_shown_number(const Cell *cell);
// "1200" for "$1,200.00", which typed there gives that again; empty for what isn't a plain number or an amount.
std::string cell_get_bare_number(const Cell *cell);
// Whether the text, typed there, is a day or a time, or else any other number.
bool cell_reads_as_number(const Cell *cell, const std::string &text, bool is_day);
// A number as it was typed, or as a cell of the format `shown` has it; a date stays one.
std::string number_get_entered_text(const Value *value, StyleFormat *shown, const QdlDateConventions *date_conv);
// A text where `shown` is the format, with an apostrophe where it would be something else without one.
std::string text_get_entered_text(const std::string &text, StyleFormat *shown, const QdlDateConventions *date_conv);
