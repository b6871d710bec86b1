// Pages in the way that the renderer understands: what older ones say by attributes with values of their own, such as colours,
// and what newer ones say in their styles.

#pragma once

#include <string>

// The text of a page with rules for its colours and measures before it. A picture that is missing gives way to its
// description, so that a link around it can still be followed. Tables whose end is missing don't nest for ever: laying one out
// takes three times as long as what is in it.
std::string page_with_attributes(const std::string &text, const std::string &file);
