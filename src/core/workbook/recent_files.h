// The files that were opened or saved last, as URIs, the most recent first. They are kept in the preferences; the
// application's property "file-history-list" tells of changes, also of those that another running program made.

#pragma once

#include "core/value/position.h"

#include <string>
#include <vector>

void recent_files_init();
const std::vector<std::string> &qdl_app_history_get_list(bool force_reload);
void qdl_app_history_add(const char *uri);
// The file of a workbook, if that was saved in a format that keeps all of it.
void qdl_app_history_add_workbook(const Workbook *wb);
