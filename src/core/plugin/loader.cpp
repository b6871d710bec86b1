/*
 * Wraps the class operations of a plugin loader with checks, state and error passing, and creates
 * the loader that a plugin's description names. plugin_get_loader_if_needed makes the object and
 * gives it its attributes, then its plugin; after that the base has to be loaded before a service
 * can be. Services go through one table that maps their type to a pair of class members.
 * n_loaded_services counts the successful loads, and the unload that brings it to zero may unload
 * the base as well. Loading and unloading clear ret_error first and fill it on failure.
 */
#include "core/plugin/loader.h"

#include "base/own.h"
#include "base/text.h"
#include "core/plugin/internal.h"
#include "core/plugin/service_kinds.h"

static const QdlPluginLoaderClass *operations(const QdlPluginLoader *loader)
{
    return object_class<QdlPluginLoaderClass>(loader);
}

// Assigning an empty value drops the stored callables with whatever they captured. Those of the
// module loader hold pointers into the shared object, so this has to happen before the base is
// unloaded.
template <class Cbs>
static void forget_functions(QdlPluginLoader *, QdlPluginService *service, OwnedError *)
{
    service_cbs<Cbs>(service) = {};
}

GType qdl_plugin_loader_get_type()
{
    static const GType type = object_class_register<QdlPluginLoader, QdlPluginLoaderFields, QdlPluginLoaderClass>(
        "QdlPluginLoader", G_TYPE_OBJECT,
        [](QdlPluginLoaderClass *klass) {
            // GObject starts a derived class from a copy of its parent's, so a loader that sets no
            // unload operations, as the module loader does, still gets these. The members not set
            // here stay null, and the wrappers below test for that.
            klass->unload_service_general = forget_functions<ServiceGeneralCbs>;
            klass->unload_service_file_opener = forget_functions<ServiceFileOpenerCbs>;
            klass->unload_service_file_saver = forget_functions<ServiceFileSaverCbs>;
            klass->unload_service_function_group = forget_functions<ServiceFunctionGroupCbs>;
            klass->unload_service_plugin_loader = forget_functions<ServicePluginLoaderCbs>;
            klass->unload_service_ui = forget_functions<ServiceUICbs>;
        },
        nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

// ---- The base

void qdl_plugin_loader_set_attributes(QdlPluginLoader *loader,
                                      const std::map<std::string, std::optional<std::string>> &attrs,
                                      OwnedError *ret_error)
{
    leave(ret_error, nullptr);
    g_return_if_fail(IS_QDL_PLUGIN_LOADER(loader));
    if (const auto set_attributes = operations(loader)->set_attributes)
        set_attributes(loader, attrs, ret_error);
    else
        leave(ret_error, error_info_new_str(_("Loader has no set_attributes method.\n")));
}

void qdl_plugin_loader_set_plugin(QdlPluginLoader *loader, QdlPlugin *plugin)
{
    g_return_if_fail(IS_QDL_PLUGIN_LOADER(loader));
    g_return_if_fail(IS_QDL_PLUGIN(plugin));
    // The plugin holds a reference to its loader, so a reference back would keep both alive for
    // good.
    loader->plugin = plugin;
}

void qdl_plugin_loader_load_base(QdlPluginLoader *loader, OwnedError *ret_error)
{
    leave(ret_error, nullptr);
    g_return_if_fail(IS_QDL_PLUGIN_LOADER(loader));
    g_return_if_fail(!loader->is_base_loaded);
    // Collected locally because the flag depends on the outcome even when the caller passes a null
    // ret_error.
    OwnedError error;
    if (const auto load_base = operations(loader)->load_base)
        load_base(loader, &error);
    else
        error = error_info_new_str(_("Loader has no load_base method.\n"));
    loader->is_base_loaded = !error;
    leave(ret_error, std::move(error));
}

void qdl_plugin_loader_unload_base(QdlPluginLoader *loader, OwnedError *ret_error)
{
    leave(ret_error, nullptr);
    g_return_if_fail(IS_QDL_PLUGIN_LOADER(loader));
    g_return_if_fail(loader->is_base_loaded);
    // Without this operation the base simply stays loaded, and is_base_loaded stays true.
    const auto unload_base = operations(loader)->unload_base;
    if (!unload_base)
        return;
    OwnedError error;
    unload_base(loader, &error);
    // A failed unload leaves the base marked as loaded.
    loader->is_base_loaded = !!error;
    leave(ret_error, std::move(error));
}

bool qdl_plugin_loader_is_base_loaded(const QdlPluginLoader *loader)
{
    g_return_val_if_fail(IS_QDL_PLUGIN_LOADER(loader), false);
    return loader->is_base_loaded;
}

// ---- Services

static const struct {
    // A function instead of a GType, since the types get their numbers only when they are
    // registered at run time.
    GType (*type)();
    PluginLoaderServiceFunc QdlPluginLoaderClass::*load, QdlPluginLoaderClass::*unload;
} kinds[] = {
    {plugin_service_general_get_type, &QdlPluginLoaderClass::load_service_general,
     &QdlPluginLoaderClass::unload_service_general},
    {plugin_service_file_opener_get_type, &QdlPluginLoaderClass::load_service_file_opener,
     &QdlPluginLoaderClass::unload_service_file_opener},
    {plugin_service_file_saver_get_type, &QdlPluginLoaderClass::load_service_file_saver,
     &QdlPluginLoaderClass::unload_service_file_saver},
    {plugin_service_function_group_get_type, &QdlPluginLoaderClass::load_service_function_group,
     &QdlPluginLoaderClass::unload_service_function_group},
    {plugin_service_plugin_loader_get_type, &QdlPluginLoaderClass::load_service_plugin_loader,
     &QdlPluginLoaderClass::unload_service_plugin_loader},
    {plugin_service_ui_get_type, &QdlPluginLoaderClass::load_service_ui, &QdlPluginLoaderClass::unload_service_ui},
};

// Runs the operation for the service's kind.
static OwnedError run(QdlPluginLoader *loader, QdlPluginService *service, bool load)
{
    // The first row whose type the service is or derives from decides. Its operation may be null,
    // which counts as success with nothing done.
    OwnedError error;
    for (const auto &kind : kinds)
        if (object_is_a(service, kind.type())) {
            if (const auto operation = operations(loader)->*(load ? kind.load : kind.unload))
                operation(loader, service, &error);
            return error;
        }
    // A simple service needs no code from the loader, so it succeeds here and is counted like the
    // others. A service of a type found neither in the table nor here is an error.
    if (!object_is_a(service, plugin_service_simple_get_type()))
        error = error_info_new_printf(_("Service '%s' not supported by loader."), G_OBJECT_TYPE_NAME(service));
    return error;
}

void qdl_plugin_loader_load_service(QdlPluginLoader *loader, QdlPluginService *service, OwnedError *ret_error)
{
    leave(ret_error, nullptr);
    g_return_if_fail(IS_QDL_PLUGIN_LOADER(loader));
    g_return_if_fail(IS_QDL_PLUGIN_SERVICE(service));
    g_return_if_fail(loader->is_base_loaded);
    OwnedError error = run(loader, service, true);
    // Only successful loads count, so a service that failed to load must not be unloaded: that
    // would take away the count of another one.
    if (!error)
        ++loader->n_loaded_services;
    leave(ret_error, std::move(error));
}

void qdl_plugin_loader_unload_service(QdlPluginLoader *loader, QdlPluginService *service, OwnedError *ret_error)
{
    leave(ret_error, nullptr);
    g_return_if_fail(IS_QDL_PLUGIN_LOADER(loader));
    g_return_if_fail(IS_QDL_PLUGIN_SERVICE(service));
    if (OwnedError error = run(loader, service, false))
        return leave(ret_error, std::move(error));
    // Reached only after the service's functions have been dropped, so the base can go without
    // leaving callables that point into it.
    g_return_if_fail(loader->n_loaded_services > 0);
    // Code whose object types are known can't go away.
    if (--loader->n_loaded_services == 0 && !loader->plugin->type_infos && !loader->plugin->interface_infos)
        qdl_plugin_loader_unload_base(loader, nullptr);
}

// ---- The loader of a plugin

void plugin_get_loader_if_needed(QdlPlugin *plugin, OwnedError *ret_error)
{
    // Stops with the error at ret_error when the description can't be read, and without one when
    // the loader exists already. Past this point loader_id is set, since a description without it
    // is refused.
    if (!plugin_info_read_full_info_if_needed_error_info(plugin, ret_error) || plugin->loader)
        return;
    const char *id = plugin->loader_id->c_str();
    OwnedError error;
    GType type = qdl_plugin_loader_module_get_type();
    // "Quadrel_Builtin:module" keeps the type chosen above; another id has to be that of a loader
    // service which some plugin provides.
    if (*plugin->loader_id != BUILTIN_MODULE_LOADER) {
        QdlPluginService *service = plugins_find_loader(id);
        if (!service)
            return leave(ret_error, error_info_new_printf(_("Unsupported loader type \"%s\"."), id));
        // The type comes from another plugin's code, so it is checked to be a loader before an
        // object is made of it and cast. If it is the wrong type but no error was left, the
        // message goes out without details.
        type = plugin_service_plugin_loader_generate_type(service, &error);
        if (error || !g_type_is_a(type, qdl_plugin_loader_get_type()))
            return leave(ret_error,
                         error_info_new_str_with_details(
                             text_printf(_("Error while preparing loader \"%s\"."), id).c_str(), std::move(error)));
    }
    // Held locally until it is fully set up. A failure on the way leaves plugin->loader null, so
    // the next call tries again from the start.
    Ref loader(static_cast<QdlPluginLoader *>(g_object_new(type, nullptr)));
    qdl_plugin_loader_set_attributes(loader.get(), plugin->loader_attrs, &error);
    if (error)
        return leave(ret_error,
                     error_info_new_str_with_details(
                         text_printf(_("Error initializing plugin loader (\"%s\")."), id).c_str(), std::move(error)));
    qdl_plugin_loader_set_plugin(loader.get(), plugin);
    // The plugin gets a reference of its own, as the local one ends with this function.
    plugin->loader = static_cast<QdlPluginLoader *>(g_object_ref(loader.get()));
}
