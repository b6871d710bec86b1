// Finding plugins in their folders. A plugin whose description didn't change since the last run isn't read again.

#include "base/places.h"
#include "base/text.h"
#include "core/plugin/internal.h"
#include "core/prefs/prefs.h"

#include <sys/stat.h>

#include <filesystem>
#include <sstream>

// ---- What is remembered between runs: "identifier|state|folder"

void plugin_file_states_load(PluginFileStates *states)
{
    for (const std::string &text : qdl_app_prefs->plugins_file_states) {
        const size_t first = text.find('|'), second = text.find('|', first + 1);
        if (first != std::string::npos && second != std::string::npos)
            states->by_folder[text.substr(second + 1)] = {text.substr(first + 1, second - first - 1),
                                                          text.substr(0, first)};
    }
}

void plugin_file_states_save(const PluginFileStates &states)
{
    std::vector<std::string> texts;
    for (const auto &[folder, record] : states.by_folder)
        if (record.age != AGE_STALE)
            texts.push_back(record.plugin_id + "|" + record.state + "|" + folder);
    if (states.changed || texts.size() != states.by_folder.size())
        qdl_gconf_set_plugin_file_states(texts);
}

// ---- The scan

std::vector<std::string> plugin_path_folders()
{
    std::vector<std::string> folders;
    std::istringstream pieces(g_getenv("QUADREL_PLUGIN_PATH") ? g_getenv("QUADREL_PLUGIN_PATH") : "");
    for (std::string piece; std::getline(pieces, piece, ':');)
        folders.push_back(piece);
    return folders;
}

static std::vector<std::string> plugin_folders()
{
    std::vector<std::string> folders = {qdl_sys_plugin_dir()};
    if (const auto own = qdl_usr_plugin_dir())
        folders.push_back(*own);
    const std::vector<std::string> &extra = qdl_app_prefs->plugins_extra_dirs;
    folders.insert(folders.end(), extra.begin(), extra.end());
    const std::vector<std::string> path = plugin_path_folders();
    folders.insert(folders.end(), path.begin(), path.end());
    return folders;
}

// The plugin of one folder, with a reference; null when its description can't be read.
static QdlPlugin *read_plugin(PluginFileStates *states, const std::string &folder, const std::string &state,
                              OwnedError *ret_error)
{
    Ref plugin(static_cast<QdlPlugin *>(g_object_new(qdl_plugin_get_type(), nullptr)));
    const auto known = states->by_folder.find(folder);
    if (known != states->by_folder.end() && known->second.state == state) {
        plugin->id = known->second.plugin_id;
        plugin->dir_name = folder;
        g_type_module_set_name(plugin.get(), plugin->id.c_str());
        known->second.age = AGE_KNOWN;
    } else {
        OwnedError error;
        plugin_info_read(plugin.get(), folder.c_str(), &error);
        if (error) {
            leave(ret_error, std::move(error));
            return nullptr;
        }
        plugin->full_info_read = true;
        const bool is_same = known != states->by_folder.end() && known->second.plugin_id == plugin->id;
        states->by_folder[folder] = {state, plugin->id, is_same ? AGE_KNOWN : AGE_NEW};
        states->changed = true;
    }
    return static_cast<QdlPlugin *>(g_object_ref(plugin.get()));
}

std::vector<QdlPlugin *> plugin_info_list_read_for_all_dirs(PluginFileStates *states, OwnedError *ret_error)
{
    std::vector<QdlPlugin *> plugins;
    std::vector<OwnedError> errors;
    for (const std::string &place : plugin_folders()) {
        std::vector<OwnedError> errors_here;
        std::error_code none;
        for (std::filesystem::directory_iterator entry(place, none), end; entry != end; entry.increment(none)) {
            const std::string folder = entry->path(), file = folder + "/plugin.xml";
            struct stat status;
            if (stat(file.c_str(), &status) != 0)
                continue;
            const std::string state = text_printf("%ld:%ld:%ld:%ld", long(status.st_dev), long(status.st_ino),
                                                  long(status.st_size), long(status.st_mtime));
            OwnedError error;
            if (QdlPlugin *plugin = read_plugin(states, folder, state, &error))
                plugins.push_back(plugin);
            else
                errors_here.push_back(error_info_new_str_with_details(
                    text_printf(_("Errors occurred while reading plugin informations from file \"%s\"."), file.c_str())
                        .c_str(),
                    std::move(error)));
        }
        if (!errors_here.empty())
            errors.push_back(error_info_new_from_error_list(std::move(errors_here)));
    }
    leave(ret_error, error_info_new_from_error_list(std::move(errors)));
    return plugins;
}
