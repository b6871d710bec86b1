// Style sheets of pages that are newer than the renderer, which takes what it can't read for black.

#pragma once

#include <string>
#include <string_view>

// Without the declarations that the renderer can't read, so that what stands before them holds.
std::string readable_styles(std::string_view css);
