// Services that bring worksheet functions. While one is active, its functions stand in the registry as stubs; the
// plugin's code is loaded when the first of them is needed. A function in a formula is a use of the plugin.

#include "base/text.h"
#include "core/formula/function.h"
#include "core/plugin/internal.h"
#include "core/plugin/service_kinds.h"

#include <algorithm>

namespace
{
// The names come from the description and last as long as the service; the function pointers come
// and go with each activation.
struct FunctionGroupFields {
    std::string category;
    // Empty when the description has no category text in the user's language other than the plain
    // one.
    std::optional<std::string> translated_category;
    std::vector<std::string> function_names;
    std::vector<QdlFunc *> functions; // while the service is active; the registry has them
    ServiceFunctionGroupCbs cbs;
};
// QdlPluginService has to stay the first base: activate_group stores a pointer to this type as
// untyped user data, and note_use reads it back as the base.
struct PluginServiceFunctionGroup : QdlPluginService, FunctionGroupFields {};
} // namespace

// Called for a stub whose description is needed. It loads the plugin's code and lets the plugin
// fill `desc`; one callback serves the whole group, so the function's name tells it which one is
// meant. False means that `desc` wasn't filled here.
static bool load_function(QdlFunc *func, QdlFuncDescriptor *desc)
{
    auto *service = static_cast<PluginServiceFunctionGroup *>(qdl_func_get_user_data(func));
    OwnedError error;
    plugin_service_load(service, &error);
    // A missing callback is turned into an error too, so that both failures are printed and
    // answered in one place.
    if (!error && !service->cbs.plugin_func_desc_load)
        error = error_info_new_str(_("No func_desc_load method.\n"));
    if (error) {
        error_info_print(error.get());
        return false;
    }
    return service->cbs.plugin_func_desc_load(service, qdl_func_get_name(func), desc);
}

// Takes or gives back one use of the plugin, whatever the number in `uses`. The count balances
// only if this is called once when a function comes into use and once, with 0, when its last use
// ends.
static void note_use(QdlFunc *func, int uses)
{
    QdlPlugin *plugin = static_cast<QdlPluginService *>(qdl_func_get_user_data(func))->plugin;
    if (uses)
        qdl_plugin_use_ref(plugin);
    else
        qdl_plugin_use_unref(plugin);
}

// Collects its complaints instead of stopping at the first, so a description without category and
// functions is told both at once. The category is set only when there are none.
static void read_group(QdlPluginService *base, xmlNode *tree, OwnedError *ret_error)
{
    auto *service = static_cast<PluginServiceFunctionGroup *>(base);
    std::vector<OwnedError> errors;
    // The untranslated text is the group's key, so the group is the same in every language.
    const xmlNode *category = e_xml_get_child_by_name_no_lang(tree, "category");
    const auto name = category ? xml_node_get_cstr(category, nullptr) : std::nullopt;
    if (!name)
        errors.push_back(error_info_new_str(_("Missing function category name.")));
    each_child(e_xml_get_child_by_name(tree, "functions"), "function", [&](const xmlNode *node) {
        // Elements without a name are skipped, so a list made only of those counts as empty below.
        if (const auto function = xml_node_get_cstr(node, "name"))
            service->function_names.push_back(*function);
    });
    if (service->function_names.empty())
        errors.push_back(error_info_new_str(_("Function group is empty.")));
    if (!errors.empty())
        return leave(ret_error, error_info_new_from_error_list(std::move(errors)));
    service->category = *name;
    const xmlNode *translated = e_xml_get_child_by_name_by_lang(tree, "category");
    // The lookup by language can come back with the plain element itself; then there is no
    // translation to keep.
    if (translated != category)
        service->translated_category = xml_node_get_cstr(translated, nullptr);
}

// Adds a stub for each name to the group of the category. No plugin code is loaded for this, so it
// has no error to report.
static void activate_group(QdlPluginService *base, OwnedError *)
{
    auto *service = static_cast<PluginServiceFunctionGroup *>(base);
    QdlFuncGroup *group = qdl_func_group_fetch_with_translation(
        service->category.c_str(), service->translated_category ? service->translated_category->c_str() : nullptr);
    for (const std::string &name : service->function_names) {
        QdlFunc *func = qdl_func_add_stub(group, name.c_str(), load_function, note_use);
        // Both load_function and note_use find the service through this, so it has to be set
        // before the stub is used.
        qdl_func_set_user_data(func, service);
        service->functions.push_back(func);
    }
}

static void deactivate_group(QdlPluginService *base, OwnedError *ret_error)
{
    auto *service = static_cast<PluginServiceFunctionGroup *>(base);
    // All functions are checked before the first is freed, so a refusal changes nothing: with
    // counts 0, 2 and 0 all three stay registered and the service can go on.
    if (std::any_of(service->functions.begin(), service->functions.end(),
                    [](QdlFunc *func) { return func->ref_count; }))
        return leave(ret_error, error_info_new_str(_("Plugin is still in use.")));
    // The service's list is emptied before the functions are freed, so it never holds pointers to
    // freed ones, and the next activation starts with an empty list.
    for (QdlFunc *func : std::exchange(service->functions, {}))
        qdl_func_free(func);
}

GType plugin_service_function_group_get_type()
{
    static const GType type =
        object_class_register<PluginServiceFunctionGroup, FunctionGroupFields, QdlPluginServiceClass>(
            "PluginServiceFunctionGroup", qdl_plugin_service_get_type(), [](QdlPluginServiceClass *klass) {
                klass->read_xml = read_group;
                klass->activate = activate_group;
                klass->deactivate = deactivate_group;
                klass->get_description = [](QdlPluginService *base) {
                    const auto *service = static_cast<PluginServiceFunctionGroup *>(base);
                    const int count = int(service->function_names.size());
                    // The count both picks the plural form and fills %d. The category falls back
                    // to the untranslated one.
                    return text_printf(
                        ngettext("%d function in category \"%s\"", "Group of %d functions in category \"%s\"", count),
                        count, service->translated_category.value_or(service->category).c_str());
                };
                klass->get_cbs = [](QdlPluginService *service) -> void * {
                    return &static_cast<PluginServiceFunctionGroup *>(service)->cbs;
                };
            });
    return type;
}
