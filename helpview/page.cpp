/*
 * Turns the address of a help page into a file and a part of it, and reads that file as UTF-8. An
 * address loses its scheme in page_path, page_find tries what is left against the disk, and
 * page_read takes a file's name and gives its text. Nothing is kept between calls apart from one
 * compiled pattern. Failure comes back as a plain value: the path itself, or no text.
 */
#include "helpview/page.h"

#include "base/own.h"
#include "base/text.h"

#include <gio/gio.h>

#include <algorithm>
#include <vector>

std::string page_path(const std::string &url)
{
    // file:/a/b.html has its ':' at 4 and gives /a/b.html; in a/b:c.html the '/' comes first, so
    // all of it stays.
    const size_t end = url.find_first_of(":/?#"); // a scheme has none of the others before its ':'
    return end != std::string::npos && url[end] == ':' ? url.substr(end + 1) : url;
}

static bool find_file(const std::string &path, const std::string &from_page, std::string &file)
{
    const OwnedText folder(g_path_get_dirname(from_page.c_str())),
        unescaped(g_uri_unescape_string(path.c_str(), nullptr));
    std::vector<std::string> candidates = {path, std::string(folder.get()) + "/" + path};
    if (unescaped && path != unescaped.get()) // addresses write a blank as %20
        for (const std::string &prefix : {std::string(), std::string(folder.get()) + "/"})
            candidates.push_back(prefix + unescaped.get());
    for (const std::string &candidate : candidates)
        if (g_file_test(candidate.c_str(), G_FILE_TEST_IS_REGULAR)) {
            file = candidate;
            return true;
        }
    return false;
}

PagePlace page_find(const std::string &path, const std::string &from_page)
{
    PagePlace place{path, {}};
    if (find_file(path, from_page, place.file))
        return place;
    // The last '#' counts, and only after the whole path has failed as a file: a#b#c looks for
    // a#b, with c as the part.
    const size_t mark = path.rfind('#');
    if (mark == std::string::npos)
        return place;
    const std::string page = path.substr(0, mark);
    // With nothing before the '#', the part lies in from_page itself.
    if (page.empty() ? !from_page.empty() : find_file(page, from_page, place.file)) {
        if (page.empty())
            place.file = from_page;
        place.part = path.substr(mark + 1);
    }
    return place;
}

// The encoding that a page names for itself in its first lines, or UTF-8.
static std::string named_encoding(const std::string &raw)
{
    static const Owned<GRegex, g_regex_unref> pattern(g_regex_new("charset\\s*=\\s*[\"']?([\\w.:-]+)",
                                                                  GRegexCompileFlags(G_REGEX_CASELESS | G_REGEX_RAW),
                                                                  GRegexMatchFlags(0), nullptr));
    GMatchInfo *found = nullptr;
    // Only the first 1024 bytes are searched, and as raw bytes, for they needn't be valid UTF-8
    // yet.
    g_regex_match_full(pattern.get(), raw.data(), std::min<gssize>(raw.size(), 1024), 0, GRegexMatchFlags(0), &found,
                       nullptr);
    const Owned<GMatchInfo, g_match_info_free> owned(found);
    const OwnedText name(g_match_info_fetch(found, 1));
    return name && *name ? name.get() : "UTF-8";
}

std::optional<std::string> page_read(const std::string &file)
{
    char *contents = nullptr;
    gsize length = 0;
    if (!g_file_test(file.c_str(), G_FILE_TEST_IS_REGULAR) || // a device may never end
        !g_file_get_contents(file.c_str(), &contents, &length, nullptr))
        return std::nullopt;
    const OwnedText owned(contents);
    const std::string raw(contents, length);
    const std::string named = named_encoding(raw);
    std::string text;
    // When another encoding comes back than the page named, its claim is dropped and the text is
    // made once more, with UTF-8 named instead.
    if (qdl_guess_encoding(raw, named.c_str(), &text) != named)
        qdl_guess_encoding(raw, "UTF-8", &text);
    std::erase(text, '\0'); // the text ends at the first one for those who read it next
    return text;
}
