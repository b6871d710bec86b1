// The kinds of services that the core knows, and the functions that a loader binds to each.
//
// A loader fills the record that plugin_service_get_cbs gives, and the record is emptied when the service is given
// back.

#pragma once

#include "core/file/file_format.h"
#include "core/formula/descriptor.h"
#include "core/plugin/extra_ui.h"
#include "core/plugin/service.h"

#include <functional>

// "general": code that runs while the plugin is active.
struct ServiceGeneralCbs {
    std::function<void(QdlPluginService *service, OwnedError *ret_error)> plugin_func_init, plugin_func_cleanup;
};
GType plugin_service_general_get_type();

// "clipboard": no loader binds it, so that it can't be activated.
GType plugin_service_clipboard_get_type();

// "file_opener"
struct ServiceFileOpenerCbs {
    std::function<bool(QdlFileOpener *fo, QdlPluginService *service, GsfInput *input, ProbeLevel pl)>
        plugin_func_file_probe; // may be empty
    std::function<void(QdlFileOpener *fo, QdlPluginService *service, IOContext *ioc, WorkbookView *wbv,
                       GsfInput *input)>
        plugin_func_file_open;
};
GType plugin_service_file_opener_get_type();

// "file_saver"
struct ServiceFileSaverCbs {
    std::function<void(QdlFileSaver *fs, QdlPluginService *service, IOContext *ioc, const WorkbookView *wbv,
                       GsfOutput *output)>
        plugin_func_file_save;
};
GType plugin_service_file_saver_get_type();

// "function_group"
struct ServiceFunctionGroupCbs {
    std::function<bool(QdlPluginService *service, const char *name, QdlFuncDescriptor *desc)> plugin_func_desc_load;
};
GType plugin_service_function_group_get_type();

// "plugin_loader": a further type of loaders, for other plugins
struct ServicePluginLoaderCbs {
    std::function<GType(QdlPluginService *service, OwnedError *ret_error)> plugin_func_get_loader_type;
};
GType plugin_service_plugin_loader_get_type();
GType plugin_service_plugin_loader_generate_type(QdlPluginService *service, OwnedError *ret_error); // 0 on a failure

// "ui": actions in every window
struct ServiceUICbs {
    std::function<void(QdlPluginService *service, const QdlAction &action, WorkbookControl *wbc, OwnedError *ret_error)>
        plugin_func_exec_action;
};
GType plugin_service_ui_get_type();

template <class Cbs>
Cbs &service_cbs(QdlPluginService *service)
{
    return *static_cast<Cbs *>(plugin_service_get_cbs(service));
}
