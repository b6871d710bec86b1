/*
 * Reads desktop files and looks up their icons, and reads and writes the list of launchers. System
 * paths begin with tvl_root, while the user's list lies in the home directory without it. Lookups
 * go from the more particular place to the more general one: overrides before installed files, the
 * user's list before the system's.
 */
#include "panel/tvl/desktop_file.h"

#include "base/file_successor.h"
#include "base/own.h"

#include <gtk/gtk.h>

#include <unistd.h>

std::string tvl_root;

static bool is_readable(const std::string &path)
{
    // access() alone would accept a directory as well.
    return g_file_test(path.c_str(), G_FILE_TEST_IS_REGULAR) && access(path.c_str(), R_OK) == 0;
}

static std::string overrides_dir()
{
    return tvl_root + "/usr/share/tvl/overrides";
}

std::string tvl_applications_dir()
{
    return tvl_root + "/usr/share/applications";
}

std::string tvl_desktop_file_path(const char *entry)
{
    const std::string override = overrides_dir() + "/" + entry;
    return is_readable(override) ? override : tvl_applications_dir() + "/" + entry;
}

// Takes over a string from GLib and frees it after copying; null, as for a missing key, becomes
// none.
static std::optional<std::string> taken(char *text)
{
    const OwnedText owned(text);
    return text ? std::optional<std::string>(text) : std::nullopt;
}

std::optional<DesktopFile> tvl_desktop_file_load(const char *path, std::string &error)
{
    const Owned<GKeyFile, g_key_file_unref> file(g_key_file_new());
    GError *failure = nullptr;
    if (!g_key_file_load_from_file(file.get(), path, G_KEY_FILE_NONE, &failure)) {
        error = failure->message;
        g_error_free(failure);
        return std::nullopt;
    }
    const auto text = [&](const char *key) {
        return taken(g_key_file_get_string(file.get(), "Desktop Entry", key, nullptr));
    };
    // Picks the entry for the current language, such as Name[de], and falls back to the plain key.
    const auto translated = [&](const char *key) {
        return taken(g_key_file_get_locale_string(file.get(), "Desktop Entry", key, nullptr, nullptr));
    };
    DesktopFile description;
    description.type = text("Type");
    description.name = translated("Name");
    description.icon = translated("Icon");
    description.exec = text("Exec");
    description.wm_class = text("X-TVL-Class");
    if (!description.wm_class) // what other desktops read
        description.wm_class = text("StartupWMClass");
    // A missing key counts as false.
    description.in_terminal = g_key_file_get_boolean(file.get(), "Desktop Entry", "Terminal", nullptr);
    return description;
}

std::optional<std::string> tvl_icon_file(const char *icon)
{
    const std::string name = icon, overrides = overrides_dir() + "/", pixmaps = tvl_root + "/usr/share/pixmaps/",
                      icons = tvl_root + "/usr/share/icons/";
    // A full path is used as it stands, without tvl_root, and isn't searched for elsewhere when it
    // can't be read.
    if (name.starts_with('/'))
        return is_readable(name) ? std::optional(name) : std::nullopt;
    // The name as given is tried first in overrides and pixmaps, then with ".png" added: "edit" in
    // pixmaps wins over "edit.png" in overrides. The general icon folder comes last.
    for (const std::string &path : {overrides + name, pixmaps + name, overrides + name + ".png",
                                    pixmaps + name + ".png", icons + name, icons + name + ".png"})
        if (is_readable(path))
            return path;

    // Most programs leave their pictures to the icon theme.
    const Ref<GtkIconInfo> themed(
        gtk_icon_theme_lookup_icon(gtk_icon_theme_get_default(), icon, 48, GtkIconLookupFlags(0)));
    // The path belongs to the icon info, so it is copied before that is released.
    const char *path = themed ? gtk_icon_info_get_filename(themed.get()) : nullptr;
    return path ? std::optional<std::string>(path) : std::nullopt;
}

static std::string own_folder()
{
    return std::string(g_get_home_dir()) + "/.tvl";
}

static std::string own_launcher_list()
{
    return own_folder() + "/button-box.apps";
}

std::vector<std::string> tvl_launcher_list_read()
{
    char *text = nullptr;
    // A user's list that can be read but is empty still counts, and gives no launchers instead of
    // the system's.
    if (!g_file_get_contents(own_launcher_list().c_str(), &text, nullptr, nullptr) &&
        !g_file_get_contents((tvl_root + "/etc/tvl/button-box.apps").c_str(), &text, nullptr, nullptr))
        return {};
    const OwnedText owned(text);
    std::vector<std::string> names;
    const Owned<char *, g_strfreev> lines(g_strsplit(text, "\n", -1));
    // The newline after the last name leaves an empty piece: "a\nb\n" splits into "a", "b" and "",
    // and the last is skipped.
    for (char **line = lines.get(); *line; line++)
        if (*g_strstrip(*line)) // somebody may have edited them
            names.emplace_back(*line);
    return names;
}

bool tvl_launcher_list_write(const std::vector<std::string> &names, std::string &error)
{
    std::string text;
    for (const std::string &name : names)
        text += name + "\n";
    GError *failure = nullptr;
    if (file_replace(own_launcher_list().c_str(), text, &failure))
        return true;
    // A missing folder gets its own message, because the person can mend that and try again;
    // otherwise the system's reason is shown.
    error = g_file_test(own_folder().c_str(), G_FILE_TEST_IS_DIR)
                ? own_launcher_list() + ": " + failure->message
                : "There is no folder " + own_folder() + ". Create it, and press OK again.";
    g_error_free(failure);
    return false;
}
