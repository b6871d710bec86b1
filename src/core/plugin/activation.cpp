// Switching plugins on and off, with what they depend on, and loading their code.

#include "base/text.h"
#include "core/formula/function.h"
#include "core/formula/recalc.h"
#include "core/plugin/internal.h"
#include "core/workbook/application.h"

#include <algorithm>

// Whose activation or loading is in progress, the innermost last: a plugin met twice depends on itself.
static std::vector<const QdlPlugin *> activating, loading;

static bool contains(const std::vector<const QdlPlugin *> &plugins, const QdlPlugin *plugin)
{
    return std::find(plugins.begin(), plugins.end(), plugin) != plugins.end();
}

static OwnedError failure(const std::string &message, OwnedError details)
{
    return error_info_new_str_with_details(message.c_str(), std::move(details));
}

// Errors are shown with the last one first.
static std::vector<OwnedError> last_first(std::vector<OwnedError> errors)
{
    std::reverse(errors.begin(), errors.end());
    return errors;
}

// prepare_dependencies calls these two and they call it in turn, so that the walk through the
// dependencies is a recursion.
static OwnedError load_code(QdlPlugin *plugin);
static OwnedError activate(QdlPlugin *plugin);

// Activates the plugins that this one depends on, or loads the code of those whose code it needs.
static std::vector<OwnedError> prepare_dependencies(const QdlPlugin *plugin, bool only_code)
{
    std::vector<OwnedError> errors;
    // With a list for each kind of work, loading the code of a plugin that is just being activated
    // doesn't count as a cycle.
    std::vector<const QdlPlugin *> &in_progress = only_code ? loading : activating;
    in_progress.push_back(plugin);
    // A failure doesn't end the loop, so one attempt reports each dependency that fails. Nothing
    // returns from inside it either, which keeps the push above and the pop below in balance.
    for (const PluginDependency &dependency : plugin->dependencies) {
        if (only_code && !dependency.force_load)
            continue;
        const char *id = dependency.plugin_id.c_str();
        QdlPlugin *other = plugins_get_plugin_by_id(id);
        if (!other)
            errors.push_back(error_info_new_printf(_("Couldn't find plugin with id=\"%s\"."), id));
        else if (OwnedError error = only_code ? load_code(other) : activate(other))
            errors.push_back(failure(only_code ? text_printf(_("Couldn't load plugin with id=\"%s\"."), id)
                                               : text_printf(_("Couldn't activate plugin with id=\"%s\"."), id),
                                     std::move(error)));
    }
    in_progress.pop_back();
    return last_first(std::move(errors));
}

static void each_dependency(const QdlPlugin *plugin, void (*func)(QdlPlugin *))
{
    for (const PluginDependency &dependency : plugin->dependencies)
        if (QdlPlugin *other = plugins_get_plugin_by_id(dependency.plugin_id.c_str()))
            func(other);
}

// ---- Activation

// Functions have come or gone, and formulas may have waited for them.
static void recalculate_unknown()
{
    // Without unknown functions no workbook is touched, which spares a full recalculation each
    // time a plugin is switched.
    if (!qdl_func_is_any_unknown())
        return;
    qdl_func_find_providers();
    for (Workbook *wb : qdl_app_workbook_list())
        workbook_queue_all_recalc(wb);
    workbooks_recalc();
}

static OwnedError activate(QdlPlugin *plugin)
{
    // This must come before the recursion: a plugin in progress isn't marked active yet, so if A
    // needs B and B needs A, the calls would never end. Here the second visit to A finds it in
    // `activating` and fails.
    if (contains(activating, plugin))
        return error_info_new_str(_("Detected cyclic plugin dependencies."));
    OwnedError error;
    // The dependencies and services used below count only once the full information has been read.
    if (!plugin_info_read_full_info_if_needed_error_info(plugin, &error))
        return error;
    // Being active already is a success, and it takes no second reference on the dependencies.
    if (plugin->is_active)
        return nullptr;

    std::vector<OwnedError> errors = prepare_dependencies(plugin, false);
    if (!errors.empty())
        return error_info_new_str_with_details_list(_("Error while activating plugin dependencies."),
                                                    std::move(errors));
    // The remaining services are still tried after one fails. The number in the message counts
    // from 0.
    for (size_t i = 0; i < plugin->services.size(); ++i) {
        plugin_service_activate(plugin->services[i], &error);
        if (error)
            errors.push_back(
                failure(text_printf(_("Error while activating plugin service #%d."), int(i)), std::move(error)));
    }
    if (!errors.empty())
        return error_info_new_from_error_list(last_first(std::move(errors)));

    // References are taken only now, so a failure above has none to give back. Each dependency is
    // active by this point, as qdl_plugin_use_ref demands. The flag is set before the
    // recalculation because plugin_load_types refuses an inactive plugin, and the signal comes
    // last so that its handlers see the finished state.
    each_dependency(plugin, qdl_plugin_use_ref);
    plugin->is_active = true;
    recalculate_unknown();
    g_signal_emit_by_name(plugin, "state_changed");
    return nullptr;
}

static OwnedError deactivate_services(QdlPlugin *plugin)
{
    std::vector<OwnedError> errors;
    for (size_t i = 0; i < plugin->services.size(); ++i) {
        OwnedError error;
        plugin_service_deactivate(plugin->services[i], &error);
        if (error)
            errors.push_back(
                failure(text_printf(_("Error while deactivating plugin service #%d."), int(i)), std::move(error)));
    }
    // Callers take null for success, so an empty list has to give null.
    return error_info_new_from_error_list(last_first(std::move(errors)));
}

static OwnedError deactivate(QdlPlugin *plugin)
{
    if (!qdl_plugin_is_active(plugin))
        return nullptr;
    // The count covers active plugins that depend on this one, and its own object types while they
    // are in use.
    if (plugin->use_refcount > 0)
        return error_info_new_str(_("Plugin is still in use."));
    OwnedError error = deactivate_services(plugin);
    // After a failure the plugin stays marked active and keeps its references and its loader, so
    // deactivation can be tried again.
    if (!error) {
        plugin->is_active = false;
        // The dependencies are still active here, as qdl_plugin_use_unref demands, because the
        // references given back now have kept them from being deactivated.
        each_dependency(plugin, qdl_plugin_use_unref);
        plugin_release_loader(plugin);
        recalculate_unknown();
    }
    // Emitted after a failure too, since some of the services may have been switched off.
    g_signal_emit_by_name(plugin, "state_changed");
    return error;
}

void qdl_plugin_activate(QdlPlugin *plugin, OwnedError *ret_error)
{
    g_return_if_fail(IS_QDL_PLUGIN(plugin));
    leave(ret_error, activate(plugin));
}

void qdl_plugin_deactivate(QdlPlugin *plugin, OwnedError *ret_error)
{
    g_return_if_fail(IS_QDL_PLUGIN(plugin));
    leave(ret_error, deactivate(plugin));
}

bool plugin_retire(QdlPlugin *plugin)
{
    // An inactive plugin may still have services switched on, from an activation in which another
    // service failed. They have to go before the plugin counts as retired.
    return !plugin->is_active && !deactivate_services(plugin);
}

bool qdl_plugin_is_active(const QdlPlugin *plugin)
{
    g_return_val_if_fail(IS_QDL_PLUGIN(plugin), false);
    return plugin->full_info_read && plugin->is_active;
}

bool qdl_plugin_can_deactivate(const QdlPlugin *plugin)
{
    return qdl_plugin_is_active(plugin) && plugin->use_refcount == 0;
}

void qdl_plugin_use_ref(QdlPlugin *plugin)
{
    g_return_if_fail(IS_QDL_PLUGIN(plugin));
    g_return_if_fail(plugin->is_active);
    // The signal is sent only on the step from 0 to 1, and in qdl_plugin_use_unref from 1 to 0,
    // where the answer of qdl_plugin_can_deactivate changes for an active plugin.
    if (++plugin->use_refcount == 1)
        g_signal_emit_by_name(plugin, "can_deactivate_changed");
}

void qdl_plugin_use_unref(QdlPlugin *plugin)
{
    g_return_if_fail(IS_QDL_PLUGIN(plugin));
    g_return_if_fail(plugin->is_active);
    g_return_if_fail(plugin->use_refcount > 0);
    if (--plugin->use_refcount == 0)
        g_signal_emit_by_name(plugin, "can_deactivate_changed");
}

// ---- Code

static OwnedError load_code(QdlPlugin *plugin)
{
    if (contains(loading, plugin))
        return error_info_new_str(_("Detected cyclic plugin dependencies."));
    // Loading twice does nothing, so callers such as qdl_plugin_load_service can ask for the code
    // each time.
    if (qdl_plugin_is_loaded(plugin))
        return nullptr;
    OwnedError error;
    if (!plugin_info_read_full_info_if_needed_error_info(plugin, &error))
        return error;
    plugin_get_loader_if_needed(plugin, &error);
    if (error)
        return failure(_("Cannot load plugin loader."), std::move(error));

    // The code of the dependencies marked `force_load` is loaded before this plugin's own, which
    // may need it. If that fails, this plugin's code isn't loaded, but its loader is kept.
    std::vector<OwnedError> errors = prepare_dependencies(plugin, true);
    if (!errors.empty())
        return error_info_new_str_with_details_list(_("Error while loading plugin dependencies."), std::move(errors));
    qdl_plugin_loader_load_base(plugin->loader, &error);
    if (!error)
        g_signal_emit_by_name(plugin, "state_changed");
    return error;
}

// Code whose object types are known can't go away: its loader stays. Otherwise the code goes first, so that it is
// cleaned up before it is loaded again.
void plugin_release_loader(QdlPlugin *plugin)
{
    if (!plugin->loader || plugin->type_infos || plugin->interface_infos)
        return;
    if (plugin->loader->is_base_loaded)
        qdl_plugin_loader_unload_base(plugin->loader, nullptr);
    // The pointer is cleared before the reference is dropped, so that nothing called meanwhile
    // finds a loader that is going away.
    g_object_unref(std::exchange(plugin->loader, nullptr));
}

bool qdl_plugin_is_loaded(const QdlPlugin *plugin)
{
    g_return_val_if_fail(IS_QDL_PLUGIN(plugin), false);
    return plugin->full_info_read && plugin->loader && plugin->loader->is_base_loaded;
}

void qdl_plugin_load_base(QdlPlugin *plugin, OwnedError *ret_error)
{
    g_return_if_fail(IS_QDL_PLUGIN(plugin));
    leave(ret_error, load_code(plugin));
}

void qdl_plugin_load_service(QdlPlugin *plugin, QdlPluginService *service, OwnedError *ret_error)
{
    g_return_if_fail(IS_QDL_PLUGIN(plugin));
    OwnedError error = load_code(plugin);
    if (!error)
        qdl_plugin_loader_load_service(plugin->loader, service, &error);
    leave(ret_error, std::move(error));
}

void qdl_plugin_unload_service(QdlPlugin *plugin, QdlPluginService *service, OwnedError *ret_error)
{
    g_return_if_fail(IS_QDL_PLUGIN(plugin));
    g_return_if_fail(plugin->loader != nullptr);
    qdl_plugin_loader_unload_service(plugin->loader, service, ret_error);
}

gboolean plugin_load_types(GTypeModule *module)
{
    // GTypeModule calls this when the first use of its types begins, and plugin_unload_types when
    // the last one ends. It takes only true or false for an answer, so the details of an error are
    // printed here.
    auto *plugin = static_cast<QdlPlugin *>(module);
    g_return_val_if_fail(plugin->is_active, false);
    if (const OwnedError error = load_code(plugin)) {
        error_info_print(error.get());
        return false;
    }
    // Keeps the plugin from being deactivated while its types are in use; plugin_unload_types
    // gives this reference back. It is taken only after the code has loaded, because a failed load
    // is not followed by an unload.
    qdl_plugin_use_ref(plugin);
    return true;
}

void plugin_unload_types(GTypeModule *module)
{
    qdl_plugin_use_unref(static_cast<QdlPlugin *>(module));
}
