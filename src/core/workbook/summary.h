// The summary of a document: its title, author and whatever else was noted about it, by name. Names are found in any ASCII
// letter case.

#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <variant>
#include <vector>

// A moment in seconds since 1970, and a second word that is only kept.
struct SummaryTime {
    int32_t seconds, other;
    bool operator==(const SummaryTime &) const = default;
};

struct SummaryItem {
    std::string name;
    std::variant<std::string, bool, int16_t, int32_t, SummaryTime> value;
};

struct AsciiCaseLess {
    bool operator()(const std::string &a, const std::string &b) const;
};

struct SummaryInfo {
    std::map<std::string, std::unique_ptr<SummaryItem>, AsciiCaseLess> names;
    bool modified = false;
};

// Null when the text isn't valid UTF-8.
SummaryItem *summary_item_new_string(const char *name, const char *text);
SummaryItem *summary_item_new_boolean(const char *name, bool flag);
SummaryItem *summary_item_new_short(const char *name, int value); // its low 16 bits
SummaryItem *summary_item_new_int(const char *name, int value);
SummaryItem *summary_item_copy(const SummaryItem *item);
void summary_item_free(SummaryItem *item);
std::string summary_item_as_text(const SummaryItem *item);

SummaryInfo *summary_info_new();
void summary_info_free(SummaryInfo *sin);
void summary_info_default(SummaryInfo *sin); // author and application, without its folder: files go to other people
// Takes over the item; an empty text removes the one of its name. True when the summary changed.
bool summary_info_add(SummaryInfo *sin, SummaryItem *item);
std::vector<const SummaryItem *> summary_info_as_list(const SummaryInfo *sin);
SummaryItem *summary_item_by_name(const char *name, const SummaryInfo *sin); // a copy, or null
std::string summary_item_as_text_by_name(const char *name, const SummaryInfo *sin);
void summary_info_dump(const SummaryInfo *sin);
