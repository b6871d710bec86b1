/*
 * Keeps the list of recent files in memory and in the preferences in step. Additions reload the
 * stored list first, and a monitor reloads it when the preferences change and tells the
 * application if it differs.
 */
#include "core/workbook/recent_files.h"

#include "core/prefs/prefs.h"
#include "core/prefs/prefs_store.h"
#include "core/workbook/application.h"
#include "core/workbook/workbook.h"

#include <algorithm>

#define FOLDER "/apps/quadrel/core/file/history"
static constexpr char KEY[] = FOLDER "/files";

static std::vector<std::string> history;

static void tell()
{
    g_object_notify(reinterpret_cast<GObject *>(qdl_app_get_app()), "file-history-list");
}

void recent_files_init()
{
    ov_conf_add_monitor(FOLDER, [](const char *key) {
        // A copy, as the reload overwrites `history` itself.
        const std::vector<std::string> before = history;
        if (qdl_app_history_get_list(true) != before)
            tell();
        // Storing the list reports KEY again, which doesn't get in here, so the monitor doesn't
        // answer its own writing.
        if (strcmp(key, KEY) != 0) // its length has changed: the others are forgotten
            qdl_gconf_set_file_history_files(history);
    });
}

const std::vector<std::string> &qdl_app_history_get_list(bool force_reload)
{
    if (force_reload || history.empty()) {
        history = ov_conf_load_str_list(KEY); // another program may have added to it
        // It is cut but never padded: with a length of 4, six entries become four and three stay
        // three. A negative length counts as 0.
        history.resize(std::min(history.size(), size_t(std::max(qdl_app_prefs->file_history_n, 0))));
    }
    return history;
}

void qdl_app_history_add(const char *uri)
{
    g_return_if_fail(uri != nullptr);
    const std::string added = uri; // it may be an entry of the list
    qdl_app_history_get_list(true);
    if (!history.empty() && history.front() == added)
        return;
    std::erase(history, added);
    history.insert(history.begin(), added);
    history.resize(std::min(history.size(), size_t(std::max(qdl_app_prefs->file_history_n, 0))));
    // `history` is final before it is stored, so the monitor finds the same list and doesn't tell
    // a second time.
    tell();
    qdl_gconf_set_file_history_files(history);
    ov_conf_sync();
}

void qdl_app_history_add_workbook(const Workbook *wb)
{
    if (wb->uri && wb->file_format_level > FILE_FL_MANUAL)
        qdl_app_history_add(wb->uri->c_str());
}
