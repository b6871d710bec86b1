/*
 * Cuts a text after 1000 lines or a number of bytes that shrinks as the letters grow, and returns
 * a view into the caller's text, which must outlive it.
 */
#include "base/seen_text.h"

#include <algorithm>

std::string_view text_that_can_be_seen(std::string_view text, double size)
{
    // Size 20 allows 16000 bytes; sizes below 10 count as 10, for 32000.
    const auto most_bytes = size_t(320'000 / std::max(size, 10.0));
    int lines = 1000;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool begins_letter = (text[i] & 0xc0) != 0x80;
        const bool ends_line = text[i] == '\n' || (text[i] == '\r' && text.substr(i, 2) != "\r\n") ||
                               (text[i] == '\xe2' && text.substr(i, 3) == "\u2029"); // a paragraph's end
        if ((ends_line && --lines == 0) || (i >= most_bytes && begins_letter))
            return text.substr(0, i);
    }
    return text;
}
