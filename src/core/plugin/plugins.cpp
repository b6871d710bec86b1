// All plugins that the program knows, and their start and end.

#include "base/text.h"
#include "core/io/cmd_context.h"
#include "core/plugin/internal.h"
#include "core/prefs/prefs.h"
#include "core/prefs/prefs_store.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace
{
struct PluginDatabase {
    bool is_running = false;
    std::vector<QdlPlugin *> available; // a reference each
    std::unordered_map<std::string, QdlPlugin *> by_id;
    PluginFileStates file_states;
    std::unordered_map<std::string, QdlPluginService *> loaders; // by "plugin:service"
    std::unordered_set<std::string> marked_for_deactivation;
};
} // namespace

static PluginDatabase db;

QdlPlugin *plugins_get_plugin_by_id(const char *plugin_id)
{
    g_return_val_if_fail(plugin_id != nullptr, nullptr);
    const auto found = db.by_id.find(plugin_id);
    return found == db.by_id.end() ? nullptr : found->second;
}

const std::vector<QdlPlugin *> &plugins_get_available_plugins()
{
    return db.available;
}

// ---- Loaders

void plugins_register_loader(const char *loader_id, QdlPluginService *service)
{
    g_return_if_fail(loader_id != nullptr);
    g_return_if_fail(service != nullptr);
    db.loaders[loader_id] = service;
}

void plugins_unregister_loader(const char *loader_id)
{
    g_return_if_fail(loader_id != nullptr);
    db.loaders.erase(loader_id);
}

QdlPluginService *plugins_find_loader(const char *loader_id)
{
    const auto found = db.loaders.find(loader_id);
    return found == db.loaders.end() ? nullptr : found->second;
}

// ---- Lists

static void each_with_errors(const std::vector<QdlPlugin *> &plugins, void (*func)(QdlPlugin *, OwnedError *),
                             const char *message, OwnedError *ret_error)
{
    std::vector<OwnedError> errors;
    for (QdlPlugin *plugin : plugins) {
        OwnedError error;
        func(plugin, &error);
        if (error)
            errors.push_back(error_info_new_str_with_details(
                text_printf(message, plugin->display_name.value_or("").c_str(), plugin->id.c_str()).c_str(),
                std::move(error)));
    }
    leave(ret_error, error_info_new_from_error_list(std::move(errors)));
}

void plugin_db_activate_plugin_list(const std::vector<QdlPlugin *> &plugins, OwnedError *ret_error)
{
    each_with_errors(plugins, qdl_plugin_activate, _("Couldn't activate plugin \"%s\" (ID: %s)."), ret_error);
}

void plugin_db_deactivate_plugin_list(const std::vector<QdlPlugin *> &plugins, OwnedError *ret_error)
{
    each_with_errors(plugins, qdl_plugin_deactivate, _("Couldn't deactivate plugin \"%s\" (ID: %s)."), ret_error);
}

void plugin_db_mark_plugin_for_deactivation(QdlPlugin *plugin, bool mark)
{
    g_return_if_fail(IS_QDL_PLUGIN(plugin));
    if (mark)
        db.marked_for_deactivation.insert(plugin->id);
    else
        db.marked_for_deactivation.erase(plugin->id);
}

bool plugin_db_is_plugin_marked_for_deactivation(const QdlPlugin *plugin)
{
    g_return_val_if_fail(IS_QDL_PLUGIN(plugin), false);
    return db.marked_for_deactivation.contains(plugin->id);
}

// ---- Start and end

static void note(std::vector<OwnedError> *errors, const char *message, OwnedError details)
{
    if (details)
        errors->push_back(error_info_new_str_with_details(message, std::move(details)));
}

void plugins_init(QdlCmdContext *cc)
{
    std::vector<OwnedError> errors;
    OwnedError error;
    g_return_if_fail(!db.is_running);
    db.is_running = true;
    plugin_file_states_load(&db.file_states);
    db.available = plugin_info_list_read_for_all_dirs(&db.file_states, &error);
    note(&errors, _("Errors while reading info about available plugins."), std::move(error));
    for (QdlPlugin *plugin : db.available)
        db.by_id[plugin->id] = plugin;

    std::vector<QdlPlugin *> wanted;
    for (const std::string &id : qdl_app_prefs->plugins_active)
        if (QdlPlugin *plugin = plugins_get_plugin_by_id(id.c_str()))
            wanted.push_back(plugin);
    if (qdl_app_prefs->plugins_activate_new)
        for (const auto &[folder, record] : db.file_states.by_folder) {
            QdlPlugin *plugin = record.age == AGE_NEW ? plugins_get_plugin_by_id(record.plugin_id.c_str()) : nullptr;
            if (plugin && !plugin->require_explicit_enabling)
                wanted.push_back(plugin);
        }
    plugin_db_activate_plugin_list(wanted, &error);
    note(&errors, _("Errors while activating plugins."), std::move(error));

    if (errors.empty())
        return;
    error = error_info_new_str_with_details_list(_("Errors while initializing plugin system."), std::move(errors));
    if (cc)
        qdl_cmd_context_error_info(cc, error.get());
    else
        error_info_print(error.get());
}

// A plugin that something still uses, or whose object types are known, stays until the process ends.
static void release(QdlPlugin *plugin)
{
    static std::vector<QdlPlugin *> kept;
    if (plugin_retire(plugin) && !plugin->type_infos && !plugin->interface_infos)
        g_object_unref(plugin);
    else
        kept.push_back(plugin);
}

void plugins_shutdown()
{
    if (!db.is_running) // what was active in the last run stays in the preferences
        return;
    std::vector<std::string> active;
    for (const QdlPlugin *plugin : db.available)
        if (qdl_plugin_is_active(plugin) && !plugin_db_is_plugin_marked_for_deactivation(plugin))
            active.push_back(plugin->id);
    qdl_gconf_set_active_plugins(active);

    // A plugin that another one depends on can go only after that one.
    const auto count_active = [] {
        return std::count_if(db.available.begin(), db.available.end(), qdl_plugin_is_active);
    };
    for (auto before = count_active() + 1; count_active() < before;) {
        before = count_active();
        plugin_db_deactivate_plugin_list(db.available, nullptr);
    }
    plugin_file_states_save(db.file_states);
    for (QdlPlugin *plugin : db.available)
        release(plugin);
    db = {};
    ov_conf_sync();
}

// ---- Looking again

void plugins_rescan(OwnedError *ret_error, std::vector<QdlPlugin *> *ret_new_plugins)
{
    std::vector<OwnedError> errors;
    OwnedError error;
    for (auto &[folder, record] : db.file_states.by_folder)
        record.age = AGE_STALE;
    const std::vector<QdlPlugin *> found = plugin_info_list_read_for_all_dirs(&db.file_states, &error);
    note(&errors, _("Errors while reading info about available plugins."), std::move(error));

    std::vector<QdlPlugin *> gone;
    for (QdlPlugin *plugin : db.available)
        if (std::none_of(found.begin(), found.end(), [&](const QdlPlugin *other) {
                return other->id == plugin->id && other->dir_name == plugin->dir_name;
            }))
            gone.push_back(plugin);
    plugin_db_deactivate_plugin_list(gone, &error);
    note(&errors, _("Errors while deactivating plugins that are no longer on disk."), std::move(error));
    std::string still_active;
    for (QdlPlugin *plugin : gone)
        if (qdl_plugin_is_active(plugin)) {
            still_active += (still_active.empty() ? "" : ", ") + plugin->id;
        } else {
            std::erase(db.available, plugin);
            std::erase_if(db.by_id, [&](const auto &entry) { return entry.second == plugin; });
            release(plugin);
        }
    if (!still_active.empty())
        errors.push_back(error_info_new_printf(_("The following plugins are no longer on disk but are still active:\n"
                                                 "%s.\nYou should restart Quadrel now."),
                                               still_active.c_str()));

    std::vector<QdlPlugin *> added;
    for (size_t i = found.size(); i-- > 0;)
        if (db.by_id.emplace(found[i]->id, found[i]).second)
            added.push_back(found[i]);
        else
            g_object_unref(found[i]);
    db.available.insert(db.available.end(), added.begin(), added.end());
    if (ret_new_plugins)
        *ret_new_plugins = added;
    leave(ret_error, error_info_new_from_error_list(std::move(errors)));
}
