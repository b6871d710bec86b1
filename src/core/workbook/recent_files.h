// The files that were opened or saved last, as URIs, the most recent first. They are kept in the preferences; the
// application's property "file-history-list" tells of changes.

#pragma once

#include <string>
#include <vector>

const std::vector<std::string> &qdl_app_history_get_list(bool force_reload);
void qdl_app_history_add(const char *uri);
