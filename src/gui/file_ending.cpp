#include "gui/file_ending.h"

#include "core/file/file_format.h"

#include <algorithm>

bool file_ends_as(const std::string &name, const std::string &ending)
{
    std::string complete;
    return !ending.empty() && qdl_vrfy_uri_ext(ending.c_str(), name.c_str(), &complete) && complete == name;
}

bool file_has_ending(const std::string &name)
{
    const size_t dot = name.find_last_of("./");
    if (dot == name.npos || name[dot] == '/' || dot + 1 == name.size() || !g_ascii_isalpha(name[dot + 1]))
        return false;
    return std::all_of(name.begin() + ptrdiff_t(dot) + 1, name.end(), [](char c) { return g_ascii_isalnum(c); });
}

bool file_is_of_type(const FileEndings &endings, const std::string &name, int type)
{
    const size_t i = size_t(type);
    return type >= 0 && (file_ends_as(name, endings.of_types.at(i)) ||
                         (i < endings.others.size() && file_ends_as(name, endings.others[i])));
}

int file_type_of_name(const FileEndings &endings, const std::string &name, int chosen)
{
    if (file_is_of_type(endings, name, chosen))
        return chosen;
    for (int type = 0; type < int(endings.of_types.size()); ++type)
        if (file_is_of_type(endings, name, type))
            return type;
    return chosen;
}

// None when the name has no ending that is known here.
static std::string without_ending(const FileEndings &endings, const std::string &name)
{
    const auto ends = [&name](const std::string &ending) { return file_ends_as(name, ending); };
    return std::ranges::any_of(endings.of_types, ends) || std::ranges::any_of(endings.others, ends)
               ? name.substr(0, name.rfind('.'))
               : "";
}

std::string file_name_of_type(const FileEndings &endings, const std::string &name, int type)
{
    const std::string stem = without_ending(endings, name), &ending = endings.of_types.at(size_t(type));
    return (stem.empty() ? name : stem) + (ending.empty() ? "" : "." + ending);
}

std::string file_name_as_typed(const FileEndings &endings, const std::string &name)
{
    const std::string stem = without_ending(endings, name);
    return without_ending(endings, stem).empty() ? name : stem;
}
