// The settings library's store in a file of the user's, for sessions without a bus. The library's own writes over the old
// file, and leaves nothing when the disk is full.

#pragma once

#include <string>

typedef struct _GSettingsBackend GSettingsBackend;

// With a reference for the caller. Changes are saved when the main loop is idle. Several programs may share the file: each writes
// what was changed in it, and hears of the others' changes.
GSettingsBackend *prefs_file_new(const std::string &path);
void prefs_file_save(GSettingsBackend *prefs); // now
