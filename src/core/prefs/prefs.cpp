#include "core/prefs/prefs.h"

static QdlAppPrefs prefs;
const QdlAppPrefs *const qdl_app_prefs = &prefs;

void qdl_conf_init(bool)
{
}

void qdl_conf_shutdown()
{
}

void qdl_gconf_set_file_history_files(const std::vector<std::string> &files)
{
    prefs.file_history_files = files;
}
