// Plugins: folders with a description, plugin.xml, and code that extends the program.
//
// A plugin known from an earlier run begins with its identifier and folder alone; the rest is read when somebody asks.
// An active plugin has its services registered; its code is loaded when one of them is used. Whatever uses a plugin holds
// a use of it, and a plugin in use can't be switched off.

#pragma once

#include "core/base/object.h"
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
    QdlPlugin *plugin = nullptr; // found on first need
    bool force_load = false;     // its code must be there first
};

struct QdlPluginFields {
    bool full_info_read = false;
    std::string dir_name, id;
    std::optional<std::string> name, description;
    bool require_explicit_enabling = false;
    bool is_active = false;
    int use_refcount = 0;
    std::vector<PluginDependency> dependencies;
    std::optional<std::string> loader_id; // "plugin:service"
    std::map<std::string, std::optional<std::string>> loader_attrs;
    QdlPluginLoader *loader = nullptr;        // a reference, or null
    std::vector<QdlPluginService *> services; // a reference each
    std::string saved_textdomain;
};
struct QdlPlugin : GTypeModule, QdlPluginFields {};
struct QdlPluginClass : GTypeModuleClass {};

GType qdl_plugin_get_type(); // sends "state_changed" and "can_deactivate_changed"
inline bool IS_QDL_PLUGIN(const void *object) { return object_is_a(object, qdl_plugin_get_type()); }

// A failure leaves its reason in `ret_error`, which may be null.
void qdl_plugin_activate(QdlPlugin *plugin, OwnedError *ret_error); // its dependencies first
void qdl_plugin_deactivate(QdlPlugin *plugin, OwnedError *ret_error);
bool qdl_plugin_can_deactivate(const QdlPlugin *plugin);
bool qdl_plugin_is_active(const QdlPlugin *plugin);
bool qdl_plugin_is_loaded(const QdlPlugin *plugin);
void qdl_plugin_use_ref(QdlPlugin *plugin);
void qdl_plugin_use_unref(QdlPlugin *plugin);
void qdl_plugin_load_base(QdlPlugin *plugin, OwnedError *ret_error);
void qdl_plugin_load_service(QdlPlugin *plugin, QdlPluginService *service, OwnedError *ret_error);
void qdl_plugin_unload_service(QdlPlugin *plugin, QdlPluginService *service, OwnedError *ret_error);

const char *qdl_plugin_get_dir_name(const QdlPlugin *plugin);
const char *qdl_plugin_get_id(const QdlPlugin *plugin);
const char *qdl_plugin_get_name(QdlPlugin *plugin);
const char *qdl_plugin_get_description(QdlPlugin *plugin); // or null
const char *qdl_plugin_get_textdomain(QdlPlugin *plugin);
std::vector<std::string> qdl_plugin_get_dependencies_ids(const QdlPlugin *plugin);
const std::vector<QdlPluginService *> &qdl_plugin_get_services(const QdlPlugin *plugin);

// Reads plugin.xml of a folder into a new record.
void plugin_info_read(QdlPlugin *plugin, const char *dir_name, OwnedError *ret_error);
bool plugin_info_read_full_info_if_needed(QdlPlugin *plugin, OwnedError *ret_error);

void plugins_init(QdlCmdContext *cc);
void plugins_shutdown();
QdlPlugin *plugins_get_plugin_by_id(const char *plugin_id); // or null
const std::vector<QdlPlugin *> &plugins_get_available_plugins();
void plugins_rescan(OwnedError *ret_error, std::vector<QdlPlugin *> *ret_new_plugins);
void plugin_db_activate_plugin_list(const std::vector<QdlPlugin *> &plugins, OwnedError *ret_error);
void plugin_db_deactivate_plugin_list(const std::vector<QdlPlugin *> &plugins, OwnedError *ret_error);
void plugin_db_mark_plugin_for_deactivation(QdlPlugin *plugin, bool mark);
bool plugin_db_is_plugin_marked_for_deactivation(const QdlPlugin *plugin);
