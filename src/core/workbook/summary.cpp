/*
 * Creates named values, keeps them in a map that ignores ASCII case, and turns them into text. An
 * item is made on the heap by one of the summary_item_new functions and handed to
 * summary_info_add, which owns it from then on and replaces what stood under that name. Lookups go
 * through one internal find, and what leaves by summary_item_by_name is a copy that the caller has
 * to free.
 */
#include "core/workbook/summary.h"

#include "base/own.h"
#include "base/places.h"

#include <glib.h>

#include <ctime>

// Two names are the same key when neither sorts before the other, as with "Title" and "TITLE".
// Letters beyond ASCII aren't folded.
bool AsciiCaseLess::operator()(const std::string &a, const std::string &b) const
{
    return g_ascii_strcasecmp(a.c_str(), b.c_str()) < 0;
}

SummaryItem *summary_item_new_string(const char *name, const char *text)
{
    return text && g_utf8_validate(text, -1, nullptr) ? new SummaryItem{name, std::string(text)} : nullptr;
}

SummaryItem *summary_item_new_boolean(const char *name, bool flag)
{
    return new SummaryItem{name, flag};
}

SummaryItem *summary_item_new_short(const char *name, int value)
{
    // The cast picks the 16 bit alternative of the variant and wraps what doesn't fit: 40000 is
    // kept as -25536.
    return new SummaryItem{name, int16_t(value)};
}

SummaryItem *summary_item_new_int(const char *name, int value)
{
    return new SummaryItem{name, int32_t(value)};
}

SummaryItem *summary_item_copy(const SummaryItem *item)
{
    return item ? new SummaryItem(*item) : nullptr;
}

void summary_item_free(SummaryItem *item)
{
    delete item;
}

namespace
{
struct AsText {
    std::string operator()(const std::string &text) const { return text; }
    std::string operator()(bool flag) const { return flag ? "True" : "False"; }
    // Serves both integer widths: int16_t is promoted to int, which overload resolution prefers to
    // a conversion to bool.
    std::string operator()(int number) const { return std::to_string(number); }
    std::string operator()(const SummaryTime &time) const
    {
        const time_t seconds = time.seconds;
        // ctime_r writes 26 bytes: 24 characters, a newline and the closing zero. Seconds of 32
        // bits keep the year at four digits, so this always fits. The time is local.
        char text[26];
        return std::string(ctime_r(&seconds, text), 24); // without its newline
    }
};
} // namespace

std::string summary_item_as_text(const SummaryItem *item)
{
    g_return_val_if_fail(item != nullptr, "");
    return std::visit(AsText(), item->value);
}

SummaryInfo *summary_info_new()
{
    return new SummaryInfo;
}

void summary_info_free(SummaryInfo *sin)
{
    g_return_if_fail(sin != nullptr);
    delete sin;
}

void summary_info_default(SummaryInfo *sin)
{
    g_return_if_fail(sin != nullptr);
    summary_info_add(sin, summary_item_new_string("author", qdl_get_real_name()));
    const char *program = g_get_prgname() ? g_get_prgname() : "quadrel"; // with its folder, if it was started so
    // g_path_get_basename returns a new string. The temporary that holds it lives until the whole
    // statement ends, by when the item has its own copy.
    summary_info_add(sin, summary_item_new_string("application", OwnedText(g_path_get_basename(program)).get()));
}

bool summary_info_add(SummaryInfo *sin, SummaryItem *item)
{
    g_return_val_if_fail(sin != nullptr, false);
    g_return_val_if_fail(item != nullptr, false);
    // Held from here on, so the item is freed on the paths that don't store it.
    std::unique_ptr<SummaryItem> added(item);
    auto old = sin->names.find(added->name);
    if (old != sin->names.end()) {
        // The map finds the name in any case, but this comparison is exact: the same value under
        // "title" in place of "Title" counts as a change.
        if (old->second->name == added->name && old->second->value == added->value)
            return false;
        // Erased rather than assigned to, because a map keeps its old key and the new spelling
        // would be lost.
        sin->names.erase(old);
        sin->modified = true;
    }
    // Just text can be empty in this sense; false and 0 are stored like other values.
    const auto *text = std::get_if<std::string>(&added->value);
    if (text && text->empty())
        return true;
    const std::string name = added->name;
    sin->names[name] = std::move(added);
    sin->modified = true;
    return true;
}

// The pointers are borrowed: they hold until their item is replaced or removed, or the summary is
// freed. The order is that of the names, without regard to case.
std::vector<const SummaryItem *> summary_info_as_list(const SummaryInfo *sin)
{
    std::vector<const SummaryItem *> items;
    g_return_val_if_fail(sin != nullptr, items);
    for (const auto &[name, item] : sin->names)
        items.push_back(item.get());
    return items;
}

static const SummaryItem *find(const SummaryInfo *sin, const char *name)
{
    g_return_val_if_fail(sin != nullptr, nullptr);
    g_return_val_if_fail(name != nullptr, nullptr);
    const auto found = sin->names.find(name);
    return found == sin->names.end() ? nullptr : found->second.get();
}

SummaryItem *summary_item_by_name(const char *name, const SummaryInfo *sin)
{
    return summary_item_copy(find(sin, name));
}

std::string summary_item_as_text_by_name(const char *name, const SummaryInfo *sin)
{
    const SummaryItem *item = find(sin, name);
    return item ? summary_item_as_text(item) : "";
}

void summary_info_dump(const SummaryInfo *sin)
{
    printf("summary information ...\n");
    for (const SummaryItem *item : summary_info_as_list(sin))
        printf(" '%s' =  %s\n", item->name.c_str(), summary_item_as_text(item).c_str());
    printf("... end of summary information\n");
}
