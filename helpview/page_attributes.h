// What older pages say by attributes with values of their own, such as colours, in the way that the style sheet understands.

#pragma once

#include <string>

// The text of a page with rules for its colours and measures before it. A picture that is missing gives way to its
// description, so that a link around it can still be followed.
std::string page_with_attributes(const std::string &text, const std::string &file);
