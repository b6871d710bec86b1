// Tables whose columns are lined up by blanks.
//
// Where no line has a letter two columns may meet, or two words of one. They are columns
// - where somewhere two or more blanks stand between them, and the second text begins or ends below others;
// - where headings say so, or single blanks part values from others all the way down;
// - where some lines have the one text, and others the other: money out, or money in.
// What is one value with both sides, such as "Jan  5", is parted only by headings. Lines with fewer texts than most have no say: totals,
// groups, letterheads and letters around the table; nor have those where a text that is too long for its column pushes others to the right.
// Dashes below the headings draw the columns, and nobody looks further.

#pragma once

#include "core/file/text_parse.h"

// Sets fixed columns, and which lines above them are titles. False, and nothing is changed, where no columns are lined up.
bool stf_parse_options_line_up(StfParseOptions *po, std::string_view data);
