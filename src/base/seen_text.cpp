#include "base/seen_text.h"

std::string_view text_that_can_be_seen(std::string_view text)
{
    int lines = 1000;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool ends_line = text[i] == '\n' || (text[i] == '\r' && text.substr(i, 2) != "\r\n") ||
                               (text[i] == '\xe2' && text.substr(i, 3) == "\u2029"); // a paragraph's end
        if (ends_line && --lines == 0)
            return text.substr(0, i);
    }
    return text;
}
