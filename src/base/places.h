// Where the program's files are: installed with it, and in the user's home.

#pragma once

#include <optional>
#include <string>

#define QUADREL_VERSION "1.3.93-ketran"

// The installed data and library directories. The command line may replace both before the core starts.
extern std::string quadrel_data_dir;
extern std::string quadrel_lib_dir;
extern const char *const quadrel_locale_dir;

std::string qdl_sys_data_dir(const char *subdir = nullptr);
std::string qdl_sys_lib_dir(const char *subdir = nullptr);
std::string qdl_sys_glade_dir();
std::string qdl_sys_plugin_dir();

// Below the user's own directory; none when there is no home.
std::optional<std::string> qdl_usr_dir(const char *subdir);
std::optional<std::string> qdl_usr_plugin_dir();

// A page of the help, or a picture on one. It lies in /usr/share/help, or below the data directory that QUADREL_DATA_DIR names.
std::string qdl_help_file(const char *name);

// The user's full name, for new documents: the variable NAME, the account's name, the login, or "unknown".
const char *qdl_get_real_name();
