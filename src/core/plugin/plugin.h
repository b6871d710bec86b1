// Plugins: folders with a description, plugin.xml, and code that extends the program.
//
// A plugin known from an earlier run begins with its identifier and folder alone; the rest is read when somebody asks.
// An active plugin has its services registered; its code is loaded when one of them is used. Whatever uses a plugin
// holds a use of it, and a plugin in use can't be switched off. While a plugin is active, the plugins that it depends
// on are too, and it holds a use of each.
//
// A call that can fail leaves the reason in `ret_error`, and null when it succeeds; `ret_error` itself may be null.

#pragma once

#include "base/object.h"
#include "core/io/error_info.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

struct QdlCmdContext;
struct QdlPlugin;
struct QdlPluginLoader;
struct QdlPluginService;

struct PluginDependency {
    std::string plugin_id;
    bool force_load = false; // its code must be there first
};

struct QdlPluginFields {
    bool full_info_read = false;
    std::string dir_name, id;
    std::optional<std::string> display_name, description; // in the user's language
    bool require_explicit_enabling = false;
    bool is_active = false;
    int use_refcount = 0;
    std::vector<PluginDependency> dependencies; // first the plugin whose loader it needs, if it isn't the built-in one
    std::optional<std::string> loader_id;       // "plugin:service"
    std::map<std::string, std::optional<std::string>> loader_attrs;
    QdlPluginLoader *loader = nullptr;        // a reference, or null
    std::vector<QdlPluginService *> services; // a reference each
    std::string saved_textdomain;
};
struct QdlPlugin : GTypeModule, QdlPluginFields {};
struct QdlPluginClass : GTypeModuleClass {};

GType qdl_plugin_get_type(); // sends "state_changed" and "can_deactivate_changed"
inline bool IS_QDL_PLUGIN(const void *object)
{
    return object_is_a(object, qdl_plugin_get_type());
}

void qdl_plugin_activate(QdlPlugin *plugin, OwnedError *ret_error); // its dependencies first
void qdl_plugin_deactivate(QdlPlugin *plugin, OwnedError *ret_error);
bool qdl_plugin_can_deactivate(const QdlPlugin *plugin);
bool qdl_plugin_is_active(const QdlPlugin *plugin);
bool qdl_plugin_is_loaded(const QdlPlugin *plugin);
void qdl_plugin_use_ref(QdlPlugin *plugin);
void qdl_plugin_use_unref(QdlPlugin *plugin);

// The plugin's code, and one service's part of it. Services call these through plugin_service_load.
void qdl_plugin_load_base(QdlPlugin *plugin, OwnedError *ret_error);
void qdl_plugin_load_service(QdlPlugin *plugin, QdlPluginService *service, OwnedError *ret_error);
void qdl_plugin_unload_service(QdlPlugin *plugin, QdlPluginService *service, OwnedError *ret_error);

// The first two never read the description; the next two read it when that is still to be done.
const char *qdl_plugin_get_dir_name(const QdlPlugin *plugin);
const char *qdl_plugin_get_id(const QdlPlugin *plugin);
const char *qdl_plugin_get_name(QdlPlugin *plugin);
const char *qdl_plugin_get_description(QdlPlugin *plugin); // or null
const char *qdl_plugin_get_textdomain(QdlPlugin *plugin);
// Both are empty until the description is read.
std::vector<std::string> qdl_plugin_get_dependencies_ids(const QdlPlugin *plugin);
const std::vector<QdlPluginService *> &qdl_plugin_get_services(const QdlPlugin *plugin);

// Reads plugin.xml of a folder into a new record, which stays as it was on a failure.
void plugin_info_read(QdlPlugin *plugin, const char *dir_name, OwnedError *ret_error);
bool plugin_info_read_full_info_if_needed_error_info(QdlPlugin *plugin, OwnedError *ret_error);
bool plugin_info_read_full_info_if_needed(QdlPlugin *plugin); // prints the reason of a failure

// Finds all plugins and activates those that were active in the last run, and new ones. Errors go to `cc`, or to
// standard error when it is null.
void plugins_init(QdlCmdContext *cc);
void plugins_shutdown();
QdlPlugin *plugins_get_plugin_by_id(const char *plugin_id); // or null
const std::vector<QdlPlugin *> &plugins_get_available_plugins();
// Looks at the folders again. New plugins are not activated.
void plugins_rescan(OwnedError *ret_error, std::vector<QdlPlugin *> *ret_new_plugins);
void plugin_db_activate_plugin_list(const std::vector<QdlPlugin *> &plugins, OwnedError *ret_error);
void plugin_db_deactivate_plugin_list(const std::vector<QdlPlugin *> &plugins, OwnedError *ret_error);
std::vector<std::string> plugin_path_folders(); // that the variable QUADREL_PLUGIN_PATH names
// A marked plugin stays active until the program ends and isn't activated at the next start.
void plugin_db_mark_plugin_for_deactivation(QdlPlugin *plugin, bool mark);
bool plugin_db_is_plugin_marked_for_deactivation(const QdlPlugin *plugin);
