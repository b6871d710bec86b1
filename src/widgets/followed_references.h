// The references in a text that is being typed. While the text stands there, another window may insert or delete rows: the
// references follow their cells then, as those of a stored formula do.

#pragma once

#include "core/sheet/followed_range.h"
#include "widgets/reference_span.h"

#include <memory>
#include <string>

class FollowedReferences {
public:
    // What shall stand in place of the characters from `start` to `end`, all counted before the first change.
    struct Change {
        int start, end;
        std::string reference;
    };
    using Replace = std::function<void(const std::vector<Change> &changes)>; // in the order of the text
    static void write(std::string &text, const std::vector<Change> &changes);

    // Reads the text anew, after every other change of it.
    void read(const char *text, QdlExprEntryFlags flags, Sheet *sheet, const Replace &replace);

private:
    struct Followed {
        FoundReference found;
        std::unique_ptr<FollowedRange> cells;
        bool is_lost = false; // the text says #REF!
    };
    std::vector<Followed> references;

    static std::string text_now(Followed &reference, Sheet *sheet);
    void follow(size_t index, Sheet *sheet, const Replace &replace);
};
