#include "core/plugin/plugin.h"

#include "core/base/places.h"
#include "core/formula/function.h"
#include "core/plugin/module.h"

#include <filesystem>

#include <gmodule.h>

// A function is a stub until a formula uses it; its module is then opened.
static bool load_function(QdlFunc *func, QdlFuncDescriptor *desc)
{
    auto *module = static_cast<GModule *>(qdl_func_get_user_data(func));
    gpointer functions;
    if (!g_module_symbol(module, "stat_functions", &functions))
        return false;
    for (auto *found = static_cast<const QdlFuncDescriptor *>(functions); found->name; ++found)
        if (func->name == found->name) {
            *desc = *found;
            return true;
        }
    return false;
}

static std::vector<QdlFunc *> functions;

void plugins_init(QdlCmdContext *)
{
    std::error_code none;
    for (const auto &folder : std::filesystem::directory_iterator(qdl_sys_plugin_dir(), none)) {
        GModule *module = g_module_open((folder.path() / "plugin.so").c_str(), G_MODULE_BIND_LAZY);
        gpointer header, table;
        if (!module || !g_module_symbol(module, "plugin_file_struct", &header) ||
            static_cast<ModulePluginFileStruct *>(header)->qdl_plugin_file_magic != QDL_MODULE_MAGIC ||
            !g_module_symbol(module, "stat_functions", &table))
            continue;
        for (auto *desc = static_cast<const QdlFuncDescriptor *>(table); desc->name; ++desc) {
            functions.push_back(qdl_func_add_stub(qdl_func_group_fetch("Statistics"), desc->name, load_function, nullptr));
            qdl_func_set_user_data(functions.back(), module);
        }
    }
}

void plugins_shutdown()
{
    for (QdlFunc *func : functions)
        qdl_func_free(func);
    functions.clear();
}
