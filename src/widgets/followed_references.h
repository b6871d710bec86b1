// The references in a text that is being typed. While the text stands there, another window may insert or delete rows: the
// references follow their cells then, as those of a stored formula do.

#pragma once

#include "core/sheet/followed_range.h"
#include "widgets/reference_span.h"

#include <memory>
#include <string>

class FollowedReferences {
public:
    // Puts a reference into the text, in place of the characters from `start` to `end`.
    using Replace = std::function<void(int start, int end, const std::string &reference)>;

    // Reads the text anew, after every other change of it.
    void read(const char *text, QdlExprEntryFlags flags, Sheet *sheet, const Replace &replace);

private:
    struct Followed {
        FoundReference found;
        std::unique_ptr<FollowedRange> cells;
    };
    std::vector<Followed> references;

    void follow(size_t index, Sheet *sheet, const Replace &replace);
};
