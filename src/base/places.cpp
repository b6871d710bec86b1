/*
 * Builds the paths of installed and personal files by joining a base directory, the version and an
 * optional name, and finds the user's name for documents. Paths are put together anew at each
 * call, so a replaced data or library directory counts from the next call on. Nothing here checks
 * that a path exists.
 */
#include "base/places.h"

#include "base/text.h"

#include <glib.h>

#include <cstring>

std::string quadrel_data_dir = "/usr/share/quadrel/" QUADREL_VERSION;
std::string quadrel_lib_dir = "/usr/lib/quadrel/" QUADREL_VERSION;
const char *const quadrel_locale_dir = "/usr/share/locale";

static std::string below(const std::string &directory, const char *subdir)
{
    return subdir ? directory + "/" + subdir : directory;
}

std::string qdl_sys_data_dir(const char *subdir)
{
    return below(quadrel_data_dir, subdir);
}

std::string qdl_sys_lib_dir(const char *subdir)
{
    return below(quadrel_lib_dir, subdir);
}

std::string qdl_sys_glade_dir()
{
    return qdl_sys_data_dir("glade");
}

std::string qdl_sys_plugin_dir()
{
    return qdl_sys_lib_dir("plugins");
}

std::optional<std::string> qdl_usr_dir(const char *subdir)
{
    const char *home = g_get_home_dir();
    if (!home)
        return std::nullopt;
    return below(std::string(home) + "/.quadrel/" QUADREL_VERSION, subdir);
}

std::optional<std::string> qdl_usr_plugin_dir()
{
    return qdl_usr_dir("plugins");
}

std::string qdl_help_file(const char *name)
{
    const char *data = g_getenv("QUADREL_DATA_DIR");
    // With QUADREL_DATA_DIR set to /opt/q, the name a/b gives /opt/q/help/a/b.
    return below(data ? std::string(data) + "/help" : "/usr/share/help", name);
}

const char *qdl_get_real_name()
{
    // Worked out at the first call and kept, so the pointer stays good while the program runs, and
    // later changes to NAME go unnoticed.
    static const std::string name = [] {
        // GLib has words of its own for what an account lacks; one made without a full name has an empty one.
        const auto unless = [](const char *text, const char *stand_in) {
            // Null sends the search on to the next source.
            return *text && strcmp(text, stand_in) != 0 ? text : nullptr;
        };
        const char *known = g_getenv("NAME");
        if (!known)
            known = unless(g_get_real_name(), "Unknown");
        if (!known)
            known = unless(g_get_user_name(), "somebody");
        std::string text = "unknown";
        if (known)
            qdl_guess_encoding(known, nullptr, &text);
        return text;
    }();
    return name.c_str();
}
