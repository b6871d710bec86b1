// Lines whose cells blanks line up: the words and texts of which they are made, and how these become cells. Where the columns are says
// text_lined_up.h.

#pragma once

#include "core/file/text_parse.h"

#include <span>

// A word of a line, by its characters. Digits that blanks group are one, "1 250,00", but where a column begins within them.
struct StfWord {
    int begin, end;
    std::string_view text;
};
std::vector<StfWord> stf_words(std::string_view line, const std::vector<int> &columns);
using StfText = std::span<const StfWord>; // words that follow one another
std::string stf_text_of(StfText words);
std::vector<StfText> stf_texts(StfText line); // what at least two blanks part
// The same for the titles of all pages: "Sales   Page 9" and "Sales  Page 10".
std::string stf_title_shape(std::string_view line);

void stf_divide_by_words(const StfParseOptions *po, std::string_view line, StfRow &row);
// Of a line above the table, or at the beginning of another page.
void stf_divide_title(const StfParseOptions *po, std::string_view line, StfRow &row);
