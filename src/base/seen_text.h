// A text from a file may be of any length. Laying it out takes the square of the number of its lines, hundreds of bytes for each of
// its letters, and more pixels than numbers can count. Whoever hands a text to Pango hands on only what can be seen of it.

#pragma once

#include <string_view>

// Its beginning: more than fills a page with letters of so many points.
std::string_view text_that_can_be_seen(std::string_view text, double size = 10);
