// The built-in loader: opens a shared object and finds the functions of its services by name, as module.h describes.

#include "base/own.h"
#include "base/places.h"
#include "base/text.h"
#include "core/plugin/internal.h"
#include "core/plugin/module.h"
#include "core/plugin/service_kinds.h"

#include <cerrno>
#include <cstring>

// Modules are stamped with QDL_MODULE_VERSION by QDL_MODULE_HEADER, while check_header compares
// with QUADREL_VERSION. If the two drifted apart, every module built from the installed header
// would be refused, so the build stops instead.
static_assert(std::string_view(QDL_MODULE_VERSION) == QUADREL_VERSION);

namespace
{
// What the module loader adds to the base loader. The handle and the cleanup function are set by
// load_base and taken out again by unload_base; the file name comes earlier, from set_attributes.
struct ModuleLoaderFields {
    std::string module_file_name; // in the plugin's folder
    GModule *handle = nullptr;    // while the base is loaded
    void (*plugin_cleanup)() = nullptr;
    guint types_before = 0; // the state of the type system when it was opened
};
struct QdlPluginLoaderModule : QdlPluginLoader, ModuleLoaderFields {};
} // namespace

// Puts the reasons as details below one message that names the file. load_base passes the full
// path, the service functions only the name from the description.
static OwnedError invalid_format(const std::string &file, std::vector<OwnedError> reasons)
{
    return error_info_new_str_with_details(
        text_printf(_("Module file \"%s\" has invalid format."), file.c_str()).c_str(),
        error_info_new_from_error_list(std::move(reasons)));
}

// A module's symbol as what it is known to be; null when the module has none of that name.
template <class Symbol>
static Symbol find_symbol(GModule *handle, const std::string &name)
{
    // Read only when the lookup succeeds. The cast is unchecked: a module that exports something
    // else under the name isn't noticed here.
    gpointer symbol;
    return g_module_symbol(handle, name.c_str(), &symbol) ? reinterpret_cast<Symbol>(symbol) : nullptr;
}

// ---- The base

static void set_attributes(QdlPluginLoader *loader, const std::map<std::string, std::optional<std::string>> &attrs,
                           OwnedError *ret_error)
{
    const auto file = attrs.find("module_file");
    // An attribute that is there but has no value counts as missing.
    if (file == attrs.end() || !file->second)
        return leave(ret_error, error_info_new_str(_("Module file name not given.")));
    static_cast<QdlPluginLoaderModule *>(loader)->module_file_name = *file->second;
}

// Why a module isn't one for this program; null when it is.
static OwnedError check_header(const ModulePluginFileStruct *header)
{
    // The order matters: the version text is looked at only once the magic number shows that the
    // structure is the expected one.
    if (!header)
        return error_info_new_str(_("File doesn't contain (\"plugin_file_struct\" symbol)."));
    if (header->qdl_plugin_file_magic != QDL_MODULE_MAGIC)
        return error_info_new_str(_("File has a bad magic number."));
    // The comparison and the "%.64s" below both stop at the 64 bytes of the array, as a module may
    // fill it without a terminating null. The match is exact: "1.3.93" isn't accepted for
    // "1.3.93-ketran".
    if (strncmp(header->version, QUADREL_VERSION, sizeof header->version) != 0)
        return error_info_new_printf(_("Plugin version \"%.64s\" is different from application \"%s\"."),
                                     header->version, QUADREL_VERSION);
    return nullptr;
}

static void load_base(QdlPluginLoader *loader, OwnedError *ret_error)
{
    auto *module = static_cast<QdlPluginLoaderModule *>(loader);
    if (!g_module_supported())
        return leave(ret_error, error_info_new_str(_("Dynamic module loading is not supported in this system.")));
    // Needs the loader's plugin, so qdl_plugin_loader_set_plugin has to come before. A folder "/p"
    // and the name "mine.so" give "/p/mine.so".
    const std::string file = loader->plugin->dir_name + "/" + module->module_file_name;
    // Taken before opening, because code of the module may register types as soon as it is loaded,
    // and those have to show as a difference in unload_base.
    module->types_before = g_type_get_type_registration_serial();
    // With no flags, symbols are bound at once instead of at first use, and the module's own
    // symbols are visible to modules opened later.
    GModule *handle = g_module_open(file.c_str(), GModuleFlags(0));
    if (!handle)
        return leave(ret_error, error_info_new_str_with_details(
                                    text_printf(_("Unable to open module file \"%s\"."), file.c_str()).c_str(),
                                    error_info_new_str(g_module_error())));
    // The reason is put into words while the module is open, since the header and its version text
    // lie in the module's memory.
    if (OwnedError reason = check_header(find_symbol<const ModulePluginFileStruct *>(handle, "plugin_file_struct"))) {
        std::vector<OwnedError> reasons;
        reasons.push_back(std::move(reason));
        g_module_close(handle);
        return leave(ret_error, invalid_format(file, std::move(reasons)));
    }
    // Stored only after the header has passed, so a refused module leaves no handle behind.
    module->handle = handle;
    // Looked up now and kept for unload_base. The module may lack it, and then it stays null.
    module->plugin_cleanup = find_symbol<void (*)()>(handle, "plugin_cleanup");
    // Runs last, when the loader's fields are complete. It returns nothing, so it can't make the
    // load fail.
    if (const auto plugin_init = find_symbol<void (*)()>(handle, "plugin_init"))
        plugin_init();
}

static void unload_base(QdlPluginLoader *loader, OwnedError *ret_error)
{
    auto *module = static_cast<QdlPluginLoaderModule *>(loader);
    // Has to run before the module is closed, since its code lies there. Taking it out of the
    // field keeps it from running twice.
    if (const auto plugin_cleanup = std::exchange(module->plugin_cleanup, nullptr))
        plugin_cleanup();
    // Object types can't be taken back, and their classes call the code that registered them.
    if (g_type_get_type_registration_serial() != module->types_before)
        g_module_make_resident(module->handle);
    // For a module made resident above, GModule drops the handle but keeps the code mapped. Types
    // registered by anyone since the module was opened have that effect, as the serial doesn't
    // tell whose they are.
    if (!g_module_close(std::exchange(module->handle, nullptr)))
        leave(ret_error,
              error_info_new_str_with_details(
                  text_printf(_("Unable to close module file \"%s\"."), module->module_file_name.c_str()).c_str(),
                  error_info_new_str(g_module_error())));
}

// ---- Services

// What a service needs of its module. A missing symbol is an error, whose message names it.
template <class Symbol>
static Symbol need(const QdlPluginLoader *loader, const std::string &name, const char *message, OwnedError *ret_error)
{
    // The name is the service's id with a suffix: id "foo" and "_file_open" look up
    // "foo_file_open". The message must hold one %s, which takes that name. On failure the result
    // is null and the error is already at ret_error, so callers just return.
    const auto *module = static_cast<const QdlPluginLoaderModule *>(loader);
    const auto symbol = find_symbol<Symbol>(module->handle, name);
    if (!symbol) {
        std::vector<OwnedError> reasons;
        reasons.push_back(error_info_new_str(text_printf(message, name.c_str()).c_str()));
        leave(ret_error, invalid_format(module->module_file_name, std::move(reasons)));
    }
    return symbol;
}

// Modules leave errors at plain pointers.
template <class Call>
static auto take_error(OwnedError *ret_error, Call &&call)
{
    // Starts as null, as module.h promises to modules.
    ErrorInfo *error = nullptr;
    // The destructor hands the error over after the call has returned, which lets one template
    // serve functions that return a value and those that return nothing. It is declared after the
    // error it refers to and so ends before it. With no error left, ret_error becomes null.
    struct Keep {
        ErrorInfo *&error;
        OwnedError *ret_error;
        ~Keep() { leave(ret_error, OwnedError(error)); }
    } const keep = {error, ret_error};
    return call(&error);
}

static void load_general(QdlPluginLoader *loader, QdlPluginService *service, OwnedError *ret_error)
{
    const auto *module = static_cast<QdlPluginLoaderModule *>(loader);
    // Both functions are required, unlike plugin_init and plugin_cleanup. Both are looked up
    // before anything is reported, so that one message can name the two if both are missing. Their
    // names don't contain the service's id.
    ModuleGeneral functions[2];
    std::vector<OwnedError> missing;
    for (int i = 0; i < 2; ++i) {
        const char *name = i == 0 ? "plugin_init_general" : "plugin_cleanup_general";
        functions[i] = find_symbol<ModuleGeneral>(module->handle, name);
        if (!functions[i])
            missing.push_back(error_info_new_printf(_("File doesn't contain \"%s\" function."), name));
    }
    if (!missing.empty())
        return leave(ret_error, invalid_format(module->module_file_name, std::move(missing)));
    // Turns a plain module function into a callable of the service's shape. The service itself
    // isn't passed on, since ModuleGeneral has no place for it.
    const auto calling = [](ModuleGeneral function) {
        return [function](QdlPluginService *, OwnedError *ret_error) { take_error(ret_error, function); };
    };
    // The values go by position: initialisation first, then cleanup.
    service_cbs<ServiceGeneralCbs>(service) = {calling(functions[0]), calling(functions[1])};
}

static void load_file_opener(QdlPluginLoader *loader, QdlPluginService *service, OwnedError *ret_error)
{
    const auto open =
        need<ModuleFileOpen>(loader, service->id + "_file_open", _("File doesn't contain \"%s\" function."), ret_error);
    // The error is at ret_error already, and the service's functions are untouched.
    if (!open)
        return;
    auto &cbs = service_cbs<ServiceFileOpenerCbs>(service);
    cbs.plugin_func_file_open = [open](QdlFileOpener *fo, QdlPluginService *, IOContext *ioc, WorkbookView *wbv,
                                       GsfInput *input) { open(fo, ioc, wbv, input); };
    const auto *module = static_cast<QdlPluginLoaderModule *>(loader);
    // A missing probe isn't an error; the member is just left as it was.
    if (const auto probe = find_symbol<ModuleFileProbe>(module->handle, service->id + "_file_probe"))
        cbs.plugin_func_file_probe = [probe](QdlFileOpener *fo, QdlPluginService *, GsfInput *input, ProbeLevel pl) {
            // Any nonzero gboolean counts as true.
            return bool(probe(fo, input, pl));
        };
}

static void load_file_saver(QdlPluginLoader *loader, QdlPluginService *service, OwnedError *ret_error)
{
    const auto save =
        need<ModuleFileSave>(loader, service->id + "_file_save", _("File doesn't contain \"%s\" function."), ret_error);
    // When the symbol is missing, need has left the error and nothing is set.
    if (save)
        service_cbs<ServiceFileSaverCbs>(service).plugin_func_file_save =
            [save](QdlFileSaver *fs, QdlPluginService *, IOContext *ioc, const WorkbookView *wbv, GsfOutput *output) {
                save(fs, ioc, wbv, output);
            };
}

// The records of a table that ends with a null name, by their names; the last one of a name holds.
template <class Record>
static std::unordered_map<std::string, const Record *> by_name(const Record *table)
{
    // The keys are copies, but the values point into the module's own table, so the map must not
    // be used after the module is closed. Records named a, b, a give two entries, with a leading
    // to the third record; a table that begins with the null name gives an empty map.
    std::unordered_map<std::string, const Record *> records;
    for (; table->name; ++table)
        records[table->name] = table;
    return records;
}

static void load_function_group(QdlPluginLoader *loader, QdlPluginService *service, OwnedError *ret_error)
{
    const auto table = need<const QdlFuncDescriptor *>(loader, service->id + "_functions",
                                                       _("File doesn't contain \"%s\" array."), ret_error);
    // The map is built once here and moves into the callable, so a lookup doesn't walk the table.
    // It goes when the service's functions are forgotten.
    if (table)
        service_cbs<ServiceFunctionGroupCbs>(service).plugin_func_desc_load =
            [functions = by_name(table)](QdlPluginService *, const char *name, QdlFuncDescriptor *desc) {
                g_return_val_if_fail(name != nullptr, false);
                const auto found = functions.find(name);
                // An unknown name returns false and leaves desc as it was. A known one is copied
                // member by member, so the name in the copy still points into the module.
                if (found != functions.end())
                    *desc = *found->second;
                return found != functions.end();
            };
}

static void load_plugin_loader(QdlPluginLoader *loader, QdlPluginService *service, OwnedError *ret_error)
{
    const auto *module = static_cast<QdlPluginLoaderModule *>(loader);
    const std::string name = service->id + "_get_loader_type";
    // Uses find_symbol directly, so the message stands by itself, without the one about an invalid
    // format around it.
    const auto get_type = find_symbol<ModuleLoaderType>(module->handle, name);
    if (!get_type)
        return leave(ret_error, error_info_new_printf(_("Module doesn't contain \"%s\" function."), name.c_str()));
    // The module's function runs only when the callable is called, not while the service is
    // loaded. If it registers a type, the serial changes and unload_base keeps the module in
    // memory.
    service_cbs<ServicePluginLoaderCbs>(service).plugin_func_get_loader_type =
        [get_type](QdlPluginService *, OwnedError *ret_error) { return take_error(ret_error, get_type); };
}

static void load_ui(QdlPluginLoader *loader, QdlPluginService *service, OwnedError *ret_error)
{
    const auto table = need<const ModuleAction *>(loader, service->id + "_ui_actions",
                                                  _("File doesn't contain \"%s\" array."), ret_error);
    if (table)
        service_cbs<ServiceUICbs>(service).plugin_func_exec_action =
            [actions = by_name(table)](QdlPluginService *, const QdlAction &action, WorkbookControl *wbc,
                                       OwnedError *ret_error) {
                // Actions are matched by name when they are run, so a name in the description that
                // the module's table lacks shows up only then. A handler returns nothing; the
                // unknown name is the one error reported here.
                const auto found = actions.find(action.name);
                if (found != actions.end())
                    found->second->handler(&action, wbc);
                else
                    leave(ret_error, error_info_new_printf(_("Unknown action: %s"), action.name.c_str()));
            };
}

GType qdl_plugin_loader_module_get_type()
{
    static const GType type = object_class_register<QdlPluginLoaderModule, ModuleLoaderFields, QdlPluginLoaderClass>(
        "QdlPluginLoaderModule", qdl_plugin_loader_get_type(), [](QdlPluginLoaderClass *klass) {
            // The unload operations for services aren't set: those inherited from the base class
            // empty the functions that the load operations here fill.
            klass->set_attributes = set_attributes;
            klass->load_base = load_base;
            klass->unload_base = unload_base;
            klass->load_service_general = load_general;
            klass->load_service_file_opener = load_file_opener;
            klass->load_service_file_saver = load_file_saver;
            klass->load_service_function_group = load_function_group;
            klass->load_service_plugin_loader = load_plugin_loader;
            klass->load_service_ui = load_ui;
        });
    return type;
}

// ---- For modules

ErrorInfo *module_error_new(const char *message, ErrorInfo *details)
{
    // The result belongs to the caller, who as a module works with plain pointers; release gives
    // up the ownership held here.
    return error_info_new_str_with_details(message, OwnedError(details)).release();
}

FILE *quadrel_fopen_error_info(const char *file_name, const char *mode, ErrorInfo **ret_error)
{
    g_return_val_if_fail(file_name != nullptr, nullptr);
    g_return_val_if_fail(mode != nullptr, nullptr);
    // Needed even by callers that expect no failure, because it is written without further checks.
    g_return_val_if_fail(ret_error != nullptr, nullptr);
    *ret_error = nullptr;
    FILE *file = fopen(file_name, mode);
    if (file)
        return file;
    // Has to come right after fopen, before another call can change errno.
    OwnedError reason = error_info_new_from_errno();
    // Only chooses the wording: "w" and "wb" speak of writing, "r", "rb" and "r+" of reading.
    const bool writing = strchr(mode, 'w') && !strchr(mode, 'r');
    const std::string message = text_printf(writing ? _("Error while opening file \"%s\" for writing.")
                                                    : _("Error while opening file \"%s\" for reading."),
                                            file_name);
    *ret_error = error_info_new_str_with_details(message.c_str(), std::move(reason)).release();
    return nullptr;
}
