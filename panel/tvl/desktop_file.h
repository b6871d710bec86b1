// Installed programs: their descriptions, their icons, and the list of those that the button box starts.
//
// A file in /usr/share/tvl/overrides takes the place of the installed one of the same name.

#pragma once

#include <optional>
#include <string>
#include <vector>

// Stands before every system path here. Empty, except in tests.
extern std::string tvl_root;

struct DesktopFile {
    std::optional<std::string> type, name, icon, exec;
    std::optional<std::string> wm_class; // of the program's windows
    bool in_terminal = false;            // it has no window of its own
};

std::string tvl_applications_dir();

// The file that describes a program; `entry` ends in ".desktop". The file may be missing.
std::string tvl_desktop_file_path(const char *entry);

// None when the file can't be read; `error` then says why.
std::optional<DesktopFile> tvl_desktop_file_load(const char *path, std::string &error);

// The picture for an icon's name, which may be a path. None when there is no such file.
std::optional<std::string> tvl_icon_file(const char *icon);

// The launchers of the button box, as names of desktop files without ".desktop": the user's own list, or the system's
// when he has none.
std::vector<std::string> tvl_launcher_list_read();

// Replaces the user's own list. False when that fails; `error` then says why, and the old list stands.
bool tvl_launcher_list_write(const std::vector<std::string> &names, std::string &error);
