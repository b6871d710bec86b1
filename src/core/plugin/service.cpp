#include "core/plugin/service.h"

#include "base/own.h"
#include "core/plugin/internal.h"
#include "core/plugin/service_kinds.h"

#include <cstring>

using Kinds = std::map<std::string, GType (*)()>;
static std::unique_ptr<Kinds> kinds;

static QdlPluginServiceClass *operations(const QdlPluginService *service)
{
    return object_class<QdlPluginServiceClass>(service);
}

GType qdl_plugin_service_get_type()
{
    static const GType type = object_class_register<QdlPluginService, QdlPluginServiceFields, QdlPluginServiceClass>(
        "QdlPluginService", G_TYPE_OBJECT, nullptr, nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

// ---- Kinds

void plugin_services_init()
{
    g_return_if_fail(!kinds);
    kinds = std::make_unique<Kinds>();
    plugin_service_define("general", plugin_service_general_get_type);
    plugin_service_define("clipboard", plugin_service_clipboard_get_type);
    plugin_service_define("file_opener", plugin_service_file_opener_get_type);
    plugin_service_define("file_saver", plugin_service_file_saver_get_type);
    plugin_service_define("function_group", plugin_service_function_group_get_type);
    plugin_service_define("plugin_loader", plugin_service_plugin_loader_get_type);
    plugin_service_define("ui", plugin_service_ui_get_type);
}

void plugin_services_shutdown()
{
    g_return_if_fail(kinds);
    kinds.reset();
}

void plugin_service_define(const char *type_str, GType (*get_type)())
{
    g_return_if_fail(kinds);
    const bool is_new = kinds->emplace(type_str, get_type).second;
    g_return_if_fail(is_new);
}

QdlPluginService *plugin_service_new(QdlPlugin *plugin, xmlNode *tree, OwnedError *ret_error)
{
    leave(ret_error, nullptr);
    g_return_val_if_fail(IS_QDL_PLUGIN(plugin), nullptr);
    g_return_val_if_fail(tree && strcmp(reinterpret_cast<const char *>(tree->name), "service") == 0, nullptr);
    g_return_val_if_fail(kinds, nullptr);
    const auto type = xml_node_get_cstr(tree, "type");
    if (!type) {
        leave(ret_error, error_info_new_str(_("No \"type\" attribute on \"service\" element.")));
        return nullptr;
    }
    const auto kind = kinds->find(*type);
    if (kind == kinds->end()) {
        leave(ret_error, error_info_new_printf(_("Unknown service type: %s."), type->c_str()));
        return nullptr;
    }
    Ref service(static_cast<QdlPluginService *>(g_object_new(kind->second(), nullptr)));
    service->plugin = plugin;
    service->id = xml_node_get_cstr(tree, "id").value_or("default");
    OwnedError error;
    if (const auto read_xml = operations(service.get())->read_xml)
        read_xml(service.get(), tree, &error);
    if (error) {
        leave(ret_error, error_info_new_str_with_details(_("Error reading service information."), std::move(error)));
        return nullptr;
    }
    return static_cast<QdlPluginService *>(g_object_ref(service.get()));
}

// ---- Life

void plugin_service_activate(QdlPluginService *service, OwnedError *ret_error)
{
    leave(ret_error, nullptr);
    g_return_if_fail(IS_QDL_PLUGIN_SERVICE(service));
    if (service->is_active)
        return;
    OwnedError error;
    if (const auto activate = operations(service)->activate)
        activate(service, &error);
    service->is_active = !error;
    leave(ret_error, std::move(error));
}

void plugin_service_deactivate(QdlPluginService *service, OwnedError *ret_error)
{
    leave(ret_error, nullptr);
    g_return_if_fail(IS_QDL_PLUGIN_SERVICE(service));
    if (!service->is_active)
        return;
    OwnedError error;
    if (const auto deactivate = operations(service)->deactivate)
        deactivate(service, &error);
    if (!error) {
        service->is_active = false;
        plugin_service_unload(service, nullptr);
    }
    leave(ret_error, std::move(error));
}

void plugin_service_load(QdlPluginService *service, OwnedError *ret_error)
{
    leave(ret_error, nullptr);
    g_return_if_fail(IS_QDL_PLUGIN_SERVICE(service));
    if (service->is_loaded)
        return;
    OwnedError error;
    qdl_plugin_load_service(service->plugin, service, &error);
    service->is_loaded = !error;
    leave(ret_error, std::move(error));
}

void plugin_service_unload(QdlPluginService *service, OwnedError *ret_error)
{
    leave(ret_error, nullptr);
    g_return_if_fail(IS_QDL_PLUGIN_SERVICE(service));
    if (!service->is_loaded)
        return;
    OwnedError error;
    qdl_plugin_unload_service(service->plugin, service, &error);
    service->is_loaded = !!error;
    leave(ret_error, std::move(error));
}

const char *plugin_service_get_id(const QdlPluginService *service)
{
    g_return_val_if_fail(IS_QDL_PLUGIN_SERVICE(service), nullptr);
    return service->id.c_str();
}

QdlPlugin *plugin_service_get_plugin(const QdlPluginService *service)
{
    g_return_val_if_fail(IS_QDL_PLUGIN_SERVICE(service), nullptr);
    return service->plugin;
}

const char *plugin_service_get_description(QdlPluginService *service)
{
    g_return_val_if_fail(IS_QDL_PLUGIN_SERVICE(service), nullptr);
    if (service->description_cache.empty() && operations(service)->get_description)
        service->description_cache = operations(service)->get_description(service);
    return service->description_cache.c_str();
}

void *plugin_service_get_cbs(QdlPluginService *service)
{
    g_return_val_if_fail(IS_QDL_PLUGIN_SERVICE(service), nullptr);
    g_return_val_if_fail(operations(service)->get_cbs != nullptr, nullptr);
    return operations(service)->get_cbs(service);
}

// ---- Bases for the kinds of other floors

namespace
{
struct SimpleFields {};
struct PluginServiceSimple : QdlPluginService, SimpleFields {};
struct GObjectLoaderFields {};
struct PluginServiceGObjectLoader : PluginServiceSimple, GObjectLoaderFields {};
} // namespace

GType plugin_service_simple_get_type()
{
    static const GType type = object_class_register<PluginServiceSimple, SimpleFields, QdlPluginServiceClass>(
        "PluginServiceSimple", qdl_plugin_service_get_type(), nullptr);
    return type;
}

static void enter_pending(QdlPluginService *service, xmlNode *, OwnedError *)
{
    auto *pending = object_class<PluginServiceGObjectLoaderClass>(service)->pending;
    g_return_if_fail(pending != nullptr);
    (*pending)[service->id] = service;
}

static void leave_pending(PluginServiceGObjectLoader *service)
{
    if (auto *pending = object_class<PluginServiceGObjectLoaderClass>(service)->pending)
        std::erase_if(*pending, [&](const auto &entry) { return entry.second == service; });
}

GType plugin_service_gobject_loader_get_type()
{
    static const GType type =
        object_class_register<PluginServiceGObjectLoader, GObjectLoaderFields, PluginServiceGObjectLoaderClass>(
            "PluginServiceGObjectLoader", plugin_service_simple_get_type(),
            [](PluginServiceGObjectLoaderClass *klass) {
                klass->read_xml = enter_pending;
                klass->get_description = [](QdlPluginService *) -> std::string { return _("GObject loader"); };
            },
            leave_pending);
    return type;
}
