// The pages that were visited, oldest first.
//
// At the start the first page is in the list but is not the current one: back and forward lead nowhere until a link or
// Home has been followed.

#pragma once

#include <optional>
#include <string>
#include <vector>

struct Visit {
    std::string page;
    std::optional<double> place = {}; // where it was left, as a part of the page's height
};

struct History {
    std::vector<Visit> pages;
    std::optional<size_t> current;
};

// A followed link: what was ahead of the current page is forgotten.
void history_follow(History &history, const std::string &page);

// A page at the end of the list, which keeps everything before it.
void history_append(History &history, const std::string &page);

// The page before or behind the current one, which it becomes. Null when there is none.
const Visit *history_back(History &history);
const Visit *history_forward(History &history);
