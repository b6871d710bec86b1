/*
 * Translates between file names, URIs and readable names, and opens streams on them. Whether a URI
 * names a local file is settled by `ov_filename_from_uri`: opening and creating ask it, go to the
 * disk when it gives a name, refuse what is left of the "file:" scheme and leave other schemes to
 * GIO. File names become URIs after their path has been simplified, so that different spellings of
 * a path tend to give one URI. The queries about time and identity go through GIO for local files
 * as well.
 */
#include "office/uri.h"

#include "base/file_successor.h"
#include "base/own.h"
#include "base/text.h"
#include "office/local_output.h"
#include "office/remote_output.h"

#include <gsf/gsf-input-gio.h>
#include <gsf/gsf-input-impl.h>
#include <gsf/gsf-input-stdio.h>
#include <gsf/gsf-output-impl.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <sys/stat.h>

static std::optional<std::string> text_or_none(char *text)
{
    const OwnedText owned(text);
    return owned ? std::optional<std::string>(owned.get()) : std::nullopt;
}

std::optional<std::string> ov_filename_from_uri(const char *uri)
{
    g_return_val_if_fail(uri != nullptr, std::nullopt);
    char *host = nullptr;
    const OwnedText name(g_filename_from_uri(uri, &host, nullptr));
    const OwnedText owned_host(host);
    // An absent host, "localhost" and this machine's own name count as local; another host means a
    // file elsewhere.
    if (!name ||
        (host && !qdl_ascii_strcase_equal(host, "localhost") && !qdl_ascii_strcase_equal(host, g_get_host_name())))
        return std::nullopt;
    return name.get();
}

// Without "..", so that a file has one address. The part before it may be a link, and then the folder's real path says where it
// leads.
static std::string without_parents(const std::string &path)
{
    const size_t slash = path.rfind('/');
    if (path.find("/../") == std::string::npos)
        return path;
    // The last part is kept apart with its slash and isn't resolved, so a link there keeps its own
    // name.
    const std::string folder = path.substr(0, slash), name = path.substr(slash);
    const OwnedText plain(g_canonicalize_filename(folder.c_str(), "/"));
    struct stat meant, found;
    if (stat(folder.c_str(), &meant) != 0)
        return path;
    // Dropping ".." as mere text is right only if both paths reach the same folder. With /a/link
    // leading to /data/d, the folder /a/link/.. is /data and not /a, so the identities differ and
    // realpath supplies /data.
    const bool is_same = stat(plain.get(), &found) == 0 && meant.st_dev == found.st_dev && meant.st_ino == found.st_ino;
    const std::unique_ptr<char, decltype(&free)> real(is_same ? nullptr : realpath(folder.c_str(), nullptr), free);
    const std::string direct = is_same ? plain.get() : real ? real.get() : folder;
    // Joining the root as it is would double the slash.
    return direct == "/" ? name : direct + name;
}

std::optional<std::string> ov_filename_to_uri(const char *filename)
{
    g_return_val_if_fail(filename != nullptr, std::nullopt);
    std::string absolute = filename;
    if (!g_path_is_absolute(filename))
        absolute = OwnedText(g_build_filename(OwnedText(g_get_current_dir()).get(), filename, nullptr)).get();
    g_return_val_if_fail(g_path_is_absolute(absolute.c_str()), std::nullopt);

    // Repeated slashes and "." parts say nothing.
    std::string simple;
    for (const char *p = absolute.c_str(); *p; ++p) {
        if (p[0] == '/' && p[1] == '/' && p != absolute.c_str())
            continue;
        if (p[0] == '/' && p[1] == '.' && p[2] == '/') {
            // Together with the loop's own step this lands on the slash after the dot, which is
            // then examined afresh: /a/././b becomes /a/b.
            ++p;
            continue;
        }
        simple += *p;
    }
    return text_or_none(g_filename_to_uri(without_parents(simple).c_str(), nullptr, nullptr));
}

std::optional<std::string> ov_shell_arg_to_uri(const char *arg)
{
    g_return_val_if_fail(arg != nullptr, std::nullopt);
    // A file may be called a:b, which looks like a URI.
    const bool uri = OwnedText(g_uri_parse_scheme(arg)) && !g_file_test(arg, G_FILE_TEST_EXISTS);
    return uri ? arg : ov_filename_to_uri(arg);
}

static std::optional<std::string> readable(const std::string &part)
{
    // An escaped slash would pass for a separator once decoded, so unescaping refuses it and the
    // result is none. What remains is in the encoding of file names and may fail to convert.
    const OwnedText name(g_uri_unescape_string(part.c_str(), "/"));
    return name ? text_or_none(g_filename_to_utf8(name.get(), -1, nullptr, nullptr, nullptr)) : std::nullopt;
}

std::optional<std::string> ov_basename_from_uri(const char *uri)
{
    g_return_val_if_fail(uri != nullptr, std::nullopt);
    return readable(OwnedText(g_path_get_basename(uri)).get());
}

std::optional<std::string> ov_dirname_from_uri(const char *uri, bool brief)
{
    g_return_val_if_fail(uri != nullptr, std::nullopt);
    std::string directory = OwnedText(g_path_get_dirname(uri)).get();
    if (qdl_ascii_strcase_equal(directory, "file:"))
        directory += "///"; // the root, whose slashes went with the last part
    std::optional<std::string> name = readable(directory);
    if (name && brief && g_ascii_strncasecmp(name->c_str(), "file:///", 8) == 0)
        name->erase(0, 7);
    return name;
}

std::string ov_folder_among(const std::string &uri, const std::vector<std::string> &files)
{
    const std::string name = uri.substr(uri.rfind('/') + 1);
    // The URI itself is skipped, so the list may contain it, even more than once, without making
    // it ambiguous.
    if (std::ranges::none_of(
            files, [&](const std::string &file) { return file != uri && file.substr(file.rfind('/') + 1) == name; }))
        return "";
    std::string folder = ov_dirname_from_uri(uri.c_str(), true).value_or("");
    const std::string home = g_get_home_dir();
    // The added slash keeps /home/ab from counting as inside /home/a.
    if (folder == home || folder.starts_with(home + "/"))
        folder.replace(0, home.size(), "~");
    return " (" + folder + ")";
}

std::string ov_uri_shown(const char *uri)
{
    const auto filename = ov_filename_from_uri(uri);
    // Bytes that can't be shown are replaced here, so the result is for reading and not for
    // opening the file again.
    return filename ? OwnedText(g_filename_display_name(filename->c_str())).get() : uri;
}

static bool is_local_scheme(const char *uri)
{
    return g_ascii_strncasecmp(uri, "file:", 5) == 0;
}

// GIO would drop the host from a "file:" URI and reach for a file of the same name on this machine.
static void set_foreign_error(const char *uri, GError **err)
{
    g_set_error(err, G_IO_ERROR, G_IO_ERROR_NOT_SUPPORTED, "%s names no file on this machine", uri);
}

static GsfInput *open_local(const char *filename, GError **err)
{
    if (!file_is_regular(filename, err))
        return nullptr;
    // Not mapped into memory: a mapped file that another program cuts short ends this one.
    GsfInput *input = gsf_input_stdio_new(filename, err);
    if (input && !gsf_input_name(input)) // not UTF-8
        gsf_input_set_name(input, ov_filename_to_uri(filename)->c_str());
    return input;
}

GsfInput *ov_file_open(const char *uri, GError **err)
{
    // GLib sets an error only into an empty place, so an earlier one is freed first; `err` must
    // therefore be null or point to null or to a real error.
    g_clear_error(err);
    g_return_val_if_fail(uri != nullptr, nullptr);
    if (*uri == '/') {
        g_warning("Got plain filename %s in ov_file_open.", uri);
        return open_local(uri, err);
    }
    if (const auto filename = ov_filename_from_uri(uri))
        return open_local(filename->c_str(), err);
    // Reached when the URI names another host or can't be turned into a file name.
    if (is_local_scheme(uri)) {
        set_foreign_error(uri, err);
        return nullptr;
    }
    GsfInput *input = gsf_input_gio_new_for_uri(uri, err);
    if (input)
        gsf_input_set_name(input, uri);
    return input;
}

GsfOutput *ov_file_create(const char *uri, GError **err)
{
    g_clear_error(err);
    g_return_val_if_fail(uri != nullptr, nullptr);
    const auto filename = ov_filename_from_uri(uri);
    if (!filename && is_local_scheme(uri)) {
        set_foreign_error(uri, err);
        return nullptr;
    }
    GsfOutput *output = filename ? local_output_new(filename->c_str(), err) : remote_output_new(uri, err);
    // A remote stream arrives without a name and gets its URI here; a name that is already set
    // stays.
    if (output && !gsf_output_name(output))
        gsf_output_set_name(output, uri);
    return output;
}

std::string ov_file_stamp(const char *uri)
{
    g_return_val_if_fail(uri != nullptr, "");
    return file_stamp(Ref<GFile>(g_file_new_for_uri(uri)).get());
}

int64_t ov_file_time(const char *uri)
{
    g_return_val_if_fail(uri != nullptr, 0);
    const Ref file(g_file_new_for_uri(uri));
    const Ref<GFileInfo> info(
        g_file_query_info(file.get(), G_FILE_ATTRIBUTE_TIME_MODIFIED, G_FILE_QUERY_INFO_NONE, nullptr, nullptr));
    return info ? int64_t(g_file_info_get_attribute_uint64(info.get(), G_FILE_ATTRIBUTE_TIME_MODIFIED)) * G_USEC_PER_SEC
                : 0;
}

static std::string file_id(const char *uri)
{
    const Ref file(g_file_new_for_uri(uri));
    // Links are followed, so a link reports the identity of its target.
    const Ref<GFileInfo> info(
        g_file_query_info(file.get(), G_FILE_ATTRIBUTE_ID_FILE, G_FILE_QUERY_INFO_NONE, nullptr, nullptr));
    return info ? optional_text(g_file_info_get_attribute_string(info.get(), G_FILE_ATTRIBUTE_ID_FILE)).value_or("")
                : "";
}

bool ov_is_same_file(const char *a, const char *b)
{
    g_return_val_if_fail(a != nullptr && b != nullptr, false);
    const std::string id = file_id(a);
    // Two missing files both have an empty identity and must not pass for one.
    return !id.empty() && id == file_id(b);
}

std::vector<std::string> ov_file_split_uris(const char *data)
{
    g_return_val_if_fail(data != nullptr, std::vector<std::string>());
    std::vector<std::string> uris;
    for (std::string_view rest = data; !rest.empty();) {
        const std::string_view line = rest.substr(0, rest.find('\n'));
        // The last line may lack a line break, and then its length plus one would overrun the
        // rest.
        rest.remove_prefix(std::min(rest.size(), line.size() + 1));
        if (line.starts_with('#'))
            continue;
        std::string_view uri = line.substr(0, line.find('\r'));
        while (!uri.empty() && g_ascii_isspace(uri.front()))
            uri.remove_prefix(1);
        while (!uri.empty() && g_ascii_isspace(uri.back()))
            uri.remove_suffix(1);
        if (uri.size() >= 2)
            uris.emplace_back(uri);
    }
    return uris;
}

std::optional<std::string> ov_url_encode(const char *text)
{
    g_return_val_if_fail(text != nullptr && *text != '\0', std::nullopt);
    std::string url;
    // Works byte by byte, so a character of several bytes gives several escapes: the bytes C3 A9
    // become %C3%A9. The cast to an unsigned byte keeps a negative char from being printed with
    // more than two digits.
    for (; *text; ++text)
        if (g_ascii_isalnum(*text) || strchr("-._@", *text))
            url += *text;
        else
            url += text_printf("%%%02X", guchar(*text));
    return url;
}

std::optional<std::string> ov_url_decode(const char *url)
{
    g_return_val_if_fail(url != nullptr && *url != '\0', std::nullopt);
    std::string text;
    for (; *url; ++url) {
        if (*url != '%') {
            text += *url;
            continue;
        }
        // The terminating zero isn't a hexadecimal digit, so a % in last place fails the first
        // test and nothing is read past the end.
        if (!g_ascii_isxdigit(url[1]) || !g_ascii_isxdigit(url[2]))
            return std::nullopt;
        // For %4A this is 4 << 4 | 10 = 74, the letter J.
        text += char(g_ascii_xdigit_value(url[1]) << 4 | g_ascii_xdigit_value(url[2]));
        url += 2;
    }
    return text;
}
