// Loaders bind a plugin's code. The built-in one opens shared objects; plugins may provide others.
//
// A plugin has one loader while its code is needed. The loader's base is the code itself; then each service is bound,
// which fills its functions (service_kinds.h). When the last service is given back, the base is unloaded. An operation
// that a class leaves out does nothing, except that it must have `set_attributes` and `load_base`.

#pragma once

#include "core/plugin/service.h"

struct QdlPluginLoaderFields {
    QdlPlugin *plugin = nullptr; // not owned
    bool is_base_loaded = false;
    int n_loaded_services = 0;
};
struct QdlPluginLoader : GObject, QdlPluginLoaderFields {};

using PluginLoaderServiceFunc = void (*)(QdlPluginLoader *loader, QdlPluginService *service, OwnedError *ret_error);

struct QdlPluginLoaderClass : GObjectClass {
    void (*set_attributes)(QdlPluginLoader *loader, const std::map<std::string, std::optional<std::string>> &attrs,
                           OwnedError *ret_error);
    void (*load_base)(QdlPluginLoader *loader, OwnedError *ret_error);
    void (*unload_base)(QdlPluginLoader *loader, OwnedError *ret_error);
    PluginLoaderServiceFunc load_service_general, unload_service_general;
    PluginLoaderServiceFunc load_service_file_opener, unload_service_file_opener;
    PluginLoaderServiceFunc load_service_file_saver, unload_service_file_saver;
    PluginLoaderServiceFunc load_service_function_group, unload_service_function_group;
    PluginLoaderServiceFunc load_service_plugin_loader, unload_service_plugin_loader;
    PluginLoaderServiceFunc load_service_ui, unload_service_ui;
};

#define BUILTIN_MODULE_LOADER "Quadrel_Builtin:module"

GType qdl_plugin_loader_get_type(); // abstract
GType qdl_plugin_loader_module_get_type();
inline bool IS_QDL_PLUGIN_LOADER(const void *object)
{
    return object_is_a(object, qdl_plugin_loader_get_type());
}

void qdl_plugin_loader_set_attributes(QdlPluginLoader *loader,
                                      const std::map<std::string, std::optional<std::string>> &attrs,
                                      OwnedError *ret_error);
void qdl_plugin_loader_set_plugin(QdlPluginLoader *loader, QdlPlugin *plugin);
void qdl_plugin_loader_load_base(QdlPluginLoader *loader, OwnedError *ret_error);
void qdl_plugin_loader_unload_base(QdlPluginLoader *loader, OwnedError *ret_error);
void qdl_plugin_loader_load_service(QdlPluginLoader *loader, QdlPluginService *service, OwnedError *ret_error);
void qdl_plugin_loader_unload_service(QdlPluginLoader *loader, QdlPluginService *service, OwnedError *ret_error);
bool qdl_plugin_loader_is_base_loaded(const QdlPluginLoader *loader);
