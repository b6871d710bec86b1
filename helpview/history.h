// The pages that were visited, oldest first.
//
// At the start the first page is in the list but is not the current one: back and forward lead nowhere until a link or
// Home has been followed.

#pragma once

#include <optional>
#include <string>
#include <vector>

struct History {
    std::vector<std::string> pages;
    std::optional<size_t> current;
};

// A followed link: what was ahead of the current page is forgotten.
void history_follow(History &history, const std::string &page);

// A page at the end of the list, which keeps everything before it.
void history_append(History &history, const std::string &page);

// The page before or behind the current one, which it becomes. Null when there is none.
const std::string *history_back(History &history);
const std::string *history_forward(History &history);
