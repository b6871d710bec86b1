// What a plugin offers: functions, file formats, menus. A service is registered while its plugin is active, and its
// code is bound when it is first used.
//
// A kind of service is a class derived from QdlPluginService. Its `activate` and `deactivate` register and unregister;
// a failure leaves an error at `ret_error`. They may be null, and so may `read_xml`. service_kinds.h has the kinds that
// the core knows; other floors define theirs.

#pragma once

#include "core/plugin/plugin.h"

#include <libxml/tree.h>

struct QdlPluginServiceFields {
    std::string id;
    QdlPlugin *plugin = nullptr; // not owned
    bool is_loaded = false;      // its code is bound
    bool is_active = false;      // it is registered
    std::string description_cache;
};
struct QdlPluginService : GObject, QdlPluginServiceFields {};
struct QdlPluginServiceClass : GObjectClass {
    void (*read_xml)(QdlPluginService *service, xmlNode *tree, OwnedError *ret_error);
    void (*activate)(QdlPluginService *service, OwnedError *ret_error);
    void (*deactivate)(QdlPluginService *service, OwnedError *ret_error);
    std::string (*get_description)(QdlPluginService *service);
    void *(*get_cbs)(QdlPluginService *service); // the functions that a loader fills; null when the kind has none
};

GType qdl_plugin_service_get_type(); // abstract
inline bool IS_QDL_PLUGIN_SERVICE(const void *object)
{
    return object_is_a(object, qdl_plugin_service_get_type());
}

// The registry of kinds, by the name that descriptions use. A name that is taken is refused.
void plugin_services_init();
void plugin_services_shutdown();
void plugin_service_define(const char *type_str, GType (*get_type)());

// Makes the service of a "service" element; null on a failure.
QdlPluginService *plugin_service_new(QdlPlugin *plugin, xmlNode *tree, OwnedError *ret_error);
void plugin_service_activate(QdlPluginService *service, OwnedError *ret_error);
void plugin_service_deactivate(QdlPluginService *service, OwnedError *ret_error); // also gives its code back
void plugin_service_load(QdlPluginService *service, OwnedError *ret_error);
void plugin_service_unload(QdlPluginService *service, OwnedError *ret_error);
const char *plugin_service_get_id(const QdlPluginService *service);
QdlPlugin *plugin_service_get_plugin(const QdlPluginService *service);
const char *plugin_service_get_description(QdlPluginService *service);
void *plugin_service_get_cbs(QdlPluginService *service);

// A service that only is there, and one whose plugin provides object types by name: for the kinds of other floors.
GType plugin_service_simple_get_type();
GType plugin_service_gobject_loader_get_type();
struct PluginServiceGObjectLoaderClass : QdlPluginServiceClass {
    std::map<std::string, QdlPluginService *> *pending; // by identifier; each derived class makes one
};
