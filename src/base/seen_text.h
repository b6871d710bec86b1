// A text from a file may have any number of lines, and laying them out takes the square of their number. Whoever hands a
// text to Pango hands on only what can be seen of it.

#pragma once

#include <string_view>

std::string_view text_that_can_be_seen(std::string_view text); // the first thousand lines
