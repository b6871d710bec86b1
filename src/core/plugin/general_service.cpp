// Services that run code while their plugin is active, that provide loaders for other plugins, and that add actions to
// every window.

#include "base/text.h"
#include "core/plugin/internal.h"
#include "core/plugin/service_kinds.h"

// Binds the service's code. False, with an error, when it can't.
static bool load(QdlPluginService *service, OwnedError *ret_error)
{
    OwnedError error;
    plugin_service_load(service, &error);
    // The cause is kept as a detail under the general message. On success `ret_error` isn't
    // touched.
    if (error)
        leave(ret_error, error_info_new_str_with_details(_("Error while loading plugin service."), std::move(error)));
    return service->is_loaded;
}

// ---- General

namespace
{
struct GeneralFields {
    // Filled once the code is bound; a general plugin may leave either function out.
    ServiceGeneralCbs cbs;
};
struct PluginServiceGeneral : QdlPluginService, GeneralFields {};
} // namespace

// The only work of this service is its code, so unlike the file and function services it loads the
// plugin at once, then runs the init function.
static void activate_general(QdlPluginService *service, OwnedError *ret_error)
{
    if (!load(service, ret_error))
        return;
    OwnedError error;
    // Only valid after load. A plugin without an init function counts as activated.
    if (const auto &init = service_cbs<ServiceGeneralCbs>(service).plugin_func_init)
        init(service, &error);
    if (error)
        leave(ret_error, error_info_new_str_with_details(_("Initializing function inside plugin returned error."),
                                                         std::move(error)));
}

// Needs no load, since activation has already bound the code. An error from the cleanup is passed
// on to the caller, who decides what becomes of the service.
static void deactivate_general(QdlPluginService *service, OwnedError *ret_error)
{
    OwnedError error;
    if (const auto &cleanup = service_cbs<ServiceGeneralCbs>(service).plugin_func_cleanup)
        cleanup(service, &error);
    if (error)
        leave(ret_error,
              error_info_new_str_with_details(_("Cleanup function inside plugin returned error."), std::move(error)));
}

GType plugin_service_general_get_type()
{
    static const GType type = object_class_register<PluginServiceGeneral, GeneralFields, QdlPluginServiceClass>(
        "PluginServiceGeneral", qdl_plugin_service_get_type(), [](QdlPluginServiceClass *klass) {
            klass->activate = activate_general;
            klass->deactivate = deactivate_general;
            klass->get_description = [](QdlPluginService *) -> std::string { return _("General"); };
            klass->get_cbs = [](QdlPluginService *service) -> void * {
                return &static_cast<PluginServiceGeneral *>(service)->cbs;
            };
        });
    return type;
}

// ---- Clipboard

namespace
{
// Empty, but object_class_register takes a type for the fields.
struct ClipboardFields {};
struct PluginServiceClipboard : QdlPluginService, ClipboardFields {};
} // namespace

GType plugin_service_clipboard_get_type()
{
    static const GType type = object_class_register<PluginServiceClipboard, ClipboardFields, QdlPluginServiceClass>(
        "PluginServiceClipboard", qdl_plugin_service_get_type(), [](QdlPluginServiceClass *klass) {
            // Having the plugin's code loaded is all that this service needs, so there are no
            // callbacks to hand out. The result of load can be dropped because a failure is in
            // `ret_error`.
            klass->activate = [](QdlPluginService *service, OwnedError *ret_error) { load(service, ret_error); };
            klass->get_description = [](QdlPluginService *) -> std::string { return _("Clipboard"); };
        });
    return type;
}

// ---- Loaders for other plugins

namespace
{
struct PluginLoaderFields {
    ServicePluginLoaderCbs cbs;
};
struct PluginServicePluginLoader : QdlPluginService, PluginLoaderFields {};
} // namespace

// Used for both registering and unregistering, so the two always agree on the key. Plugin "p" with
// service "x" gives "p:x".
static std::string loader_id(const QdlPluginService *service)
{
    return service->plugin->id + ":" + service->id;
}

GType plugin_service_plugin_loader_get_type()
{
    static const GType type =
        object_class_register<PluginServicePluginLoader, PluginLoaderFields, QdlPluginServiceClass>(
            "PluginServicePluginLoader", qdl_plugin_service_get_type(), [](QdlPluginServiceClass *klass) {
                // Only announces the loader. Its code is loaded when
                // plugin_service_plugin_loader_generate_type is first called for it.
                klass->activate = [](QdlPluginService *service, OwnedError *) {
                    plugins_register_loader(loader_id(service).c_str(), service);
                };
                klass->deactivate = [](QdlPluginService *service, OwnedError *) {
                    plugins_unregister_loader(loader_id(service).c_str());
                };
                klass->get_description = [](QdlPluginService *) -> std::string { return _("Plugin loader"); };
                klass->get_cbs = [](QdlPluginService *service) -> void * {
                    return &static_cast<PluginServicePluginLoader *>(service)->cbs;
                };
            });
    return type;
}

// Loads the providing plugin and asks it for the object type of its loader. Returns 0 on failure,
// also when the plugin gave a type along with an error.
GType plugin_service_plugin_loader_generate_type(QdlPluginService *service, OwnedError *ret_error)
{
    // Clears what an earlier call may have left, so the early returns below don't leave a stale
    // error.
    leave(ret_error, nullptr);
    g_return_val_if_fail(object_is_a(service, plugin_service_plugin_loader_get_type()), 0);
    if (!load(service, ret_error))
        return 0;
    const auto &get_type = service_cbs<ServicePluginLoaderCbs>(service).plugin_func_get_loader_type;
    g_return_val_if_fail(get_type, 0);
    OwnedError error;
    const GType type = get_type(service, &error);
    // Noted before the error is moved away, because `error` can't be asked afterwards.
    const bool failed = !!error;
    leave(ret_error, std::move(error));
    return failed ? 0 : type;
}

// ---- Actions in every window

namespace
{
struct UIFields {
    std::string file_name; // of the layout, in the plugin's folder
    // Labels stay untranslated here, as the description has them; activate_ui translates a copy.
    std::vector<QdlAction> actions;
    // Not owned: the application's list holds the object, and qdl_app_remove_extra_ui destroys it.
    ExtraUI *ui = nullptr; // while the service is active
    ServiceUICbs cbs;
};
struct PluginServiceUI : QdlPluginService, UIFields {};
} // namespace

// The plugin's code is loaded when somebody chooses one of its actions. Nobody waits for an error: it is printed.
static void run_action(QdlPluginService *service, const QdlAction &action, WorkbookControl *wbc)
{
    OwnedError error;
    plugin_service_load(service, &error);
    if (!error) {
        const auto &run = service_cbs<ServiceUICbs>(service).plugin_func_exec_action;
        g_return_if_fail(run);
        // Loading succeeded, so the same error variable is empty and can take the failure of the
        // action itself.
        run(service, action, wbc, &error);
    }
    if (error)
        error_info_print(error.get());
}

// Reads the layout's file name and the actions. The layout itself is opened only on activation, so
// a missing file doesn't show here.
static void read_ui(QdlPluginService *service, xmlNode *tree, OwnedError *ret_error)
{
    auto *ui = static_cast<PluginServiceUI *>(service);
    const auto file_name = xml_node_get_cstr(tree, "file");
    if (!file_name)
        return leave(ret_error, error_info_new_str(_("Missing file name.")));
    ui->file_name = *file_name;
    each_child(e_xml_get_child_by_name(tree, "actions"), "action", [&](const xmlNode *node) {
        // The members not listed are value-initialized: always_available starts as false and the
        // handler empty. Missing attributes give empty texts.
        QdlAction action = {xml_node_get_cstr(node, "name").value_or(""), xml_node_get_cstr(node, "label").value_or(""),
                            xml_node_get_cstr(node, "icon").value_or("")};
        xml_node_get_bool(node, "always_available", &action.always_available);
        // The handler keeps a bare pointer to the service, so the service must outlive every copy
        // of the action, including those in the application's list.
        action.handler = [service](const QdlAction &chosen, WorkbookControl *wbc) { run_action(service, chosen, wbc); };
        ui->actions.push_back(std::move(action));
    });
}

// Reads the layout and hands it to the windows with translated actions. The plugin's code stays
// unloaded until run_action.
static void activate_ui(QdlPluginService *service, OwnedError *ret_error)
{
    auto *ui = static_cast<PluginServiceUI *>(service);
    const std::string file = service->plugin->dir_name + "/" + ui->file_name;
    char *layout;
    if (!g_file_get_contents(file.c_str(), &layout, nullptr, nullptr))
        return leave(ret_error, error_info_new_printf(_("Cannot read UI description from XML file %s."), file.c_str()));
    // Takes over the text that GLib allocated, which exists only after a successful read. It can
    // be freed on return because ExtraUI keeps its own copy in a std::string.
    const OwnedText owned_layout(layout);
    // A copy, so that a later activation again looks up the original labels rather than translated
    // ones.
    std::vector<QdlAction> actions = ui->actions;
    for (QdlAction &action : actions)
        if (!action.label.empty())
            action.label = g_dgettext(qdl_plugin_get_textdomain(service->plugin), action.label.c_str());
    ui->ui = qdl_app_add_extra_ui(std::move(actions), layout, service);
}

GType plugin_service_ui_get_type()
{
    static const GType type = object_class_register<PluginServiceUI, UIFields, QdlPluginServiceClass>(
        "PluginServiceUI", qdl_plugin_service_get_type(), [](QdlPluginServiceClass *klass) {
            klass->read_xml = read_ui;
            klass->activate = activate_ui;
            klass->deactivate = [](QdlPluginService *service, OwnedError *) {
                // The service's pointer is cleared before the removal destroys the object, so
                // handlers of the signal already find the service without it.
                qdl_app_remove_extra_ui(std::exchange(static_cast<PluginServiceUI *>(service)->ui, nullptr));
            };
            klass->get_description = [](QdlPluginService *service) {
                const int count = int(static_cast<PluginServiceUI *>(service)->actions.size());
                return text_printf(ngettext("User interface with %d action", "User interface with %d actions", count),
                                   count);
            };
            klass->get_cbs = [](QdlPluginService *service) -> void * {
                return &static_cast<PluginServiceUI *>(service)->cbs;
            };
        });
    return type;
}
