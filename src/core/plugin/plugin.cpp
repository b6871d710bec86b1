/*
 * Holds the record of a plugin and fills it from the plugin.xml in its folder. plugin_info_read
 * does the first reading, when the id isn't known yet; the getters that need more read the file on
 * demand and then insist on the id they know. Both ways lead to read_description, which gathers
 * the fields and services apart from the plugin and replaces the plugin's fields in one step at
 * the end. A failed reading therefore leaves the earlier fields in place.
 */
#include "core/plugin/plugin.h"

#include "base/own.h"
#include "base/text.h"
#include "core/plugin/internal.h"

#include <libxml/parser.h>

#include <cstring>

// ---- The record

static void end_plugin(QdlPlugin *plugin)
{
    // The loader goes while the services still exist. The references given back afterwards are
    // those that read_description took.
    plugin_release_loader(plugin);
    for (QdlPluginService *service : plugin->services)
        g_object_unref(service);
}

GType qdl_plugin_get_type()
{
    static const GType type = object_class_register<QdlPlugin, QdlPluginFields, QdlPluginClass>(
        "QdlPlugin", G_TYPE_TYPE_MODULE,
        [](QdlPluginClass *klass) {
            // Neither signal has arguments or a default handler in the class.
            for (const char *name : {"state_changed", "can_deactivate_changed"})
                g_signal_new(name, G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr, nullptr,
                             G_TYPE_NONE, 0);
            // GTypeModule calls load when its use count leaves zero and unload when it comes back
            // to zero.
            klass->load = plugin_load_types;
            klass->unload = plugin_unload_types;
        },
        end_plugin);
    return type;
}

const char *qdl_plugin_get_dir_name(const QdlPlugin *plugin)
{
    g_return_val_if_fail(IS_QDL_PLUGIN(plugin), nullptr);
    // The text belongs to the plugin, and reading the description replaces it. Copy it if it has
    // to last beyond a call that may read.
    return plugin->dir_name.c_str();
}

const char *qdl_plugin_get_id(const QdlPlugin *plugin)
{
    g_return_val_if_fail(IS_QDL_PLUGIN(plugin), nullptr);
    return plugin->id.c_str();
}

const char *qdl_plugin_get_name(QdlPlugin *plugin)
{
    g_return_val_if_fail(IS_QDL_PLUGIN(plugin), nullptr);
    // May read the file, hence the plugin that isn't const. After a successful reading the name is
    // there, as a description without one is refused.
    return plugin_info_read_full_info_if_needed(plugin) ? plugin->display_name->c_str() : _("Unknown name");
}

const char *qdl_plugin_get_description(QdlPlugin *plugin)
{
    g_return_val_if_fail(IS_QDL_PLUGIN(plugin), nullptr);
    // Null means either that the file couldn't be read or that it gives no description.
    return plugin_info_read_full_info_if_needed(plugin) && plugin->description ? plugin->description->c_str() : nullptr;
}

const char *qdl_plugin_get_textdomain(QdlPlugin *plugin)
{
    g_return_val_if_fail(IS_QDL_PLUGIN(plugin), nullptr);
    // Built at the first call and kept, so that the returned pointer has an owner. The id "abc"
    // gives "quadrel__abc".
    if (plugin->saved_textdomain.empty())
        plugin->saved_textdomain = "quadrel__" + plugin->id;
    return plugin->saved_textdomain.c_str();
}

std::vector<std::string> qdl_plugin_get_dependencies_ids(const QdlPlugin *plugin)
{
    // Includes the plugin that provides the loader, which read_loader puts first.
    std::vector<std::string> ids;
    for (const PluginDependency &dependency : plugin->dependencies)
        ids.push_back(dependency.plugin_id);
    return ids;
}

const std::vector<QdlPluginService *> &qdl_plugin_get_services(const QdlPlugin *plugin)
{
    // A reference is returned, so the empty result for a bad argument has to outlive the call.
    static const std::vector<QdlPluginService *> none;
    g_return_val_if_fail(IS_QDL_PLUGIN(plugin), none);
    return plugin->services;
}

// ---- The description file

std::optional<std::string> child_text_by_lang(const xmlNode *parent, const char *name)
{
    const xmlNode *child = parent ? e_xml_get_child_by_name_by_lang(parent, name) : nullptr;
    return child ? xml_node_get_cstr(child, nullptr) : std::nullopt;
}

static OwnedError read_services(QdlPlugin *plugin, const std::string &id, const xmlNode *tree,
                                std::vector<Ref<QdlPluginService>> *services)
{
    // A bad service doesn't stop the loop, so one message can list them all, but a single one is
    // enough to refuse the plugin. The services already made are released with the caller's
    // vector.
    std::vector<OwnedError> errors;
    int number = 0; // texts between the elements count, too
    // In an indented file the blank text before the first service is 0, that service is 1, the
    // next blank is 2 and the second service is 3.
    for (xmlNode *node = tree ? tree->children : nullptr; node; node = node->next, ++number) {
        if (node->type != XML_ELEMENT_NODE || strcmp(reinterpret_cast<const char *>(node->name), "service") != 0)
            continue;
        OwnedError error;
        if (QdlPluginService *service = plugin_service_new(plugin, node, &error))
            services->emplace_back(service);
        else
            errors.push_back(error_info_new_str_with_details(
                text_printf(_("Error while reading service #%d info."), number).c_str(), std::move(error)));
    }
    if (!errors.empty())
        return error_info_new_str_with_details_list(
            text_printf(_("Errors while reading services for plugin with id=\"%s\"."), id.c_str()).c_str(),
            std::move(errors));
    if (services->empty())
        return error_info_new_printf(_("No services defined for plugin with id=\"%s\"."), id.c_str());
    return nullptr;
}

static void read_loader(const xmlNode *tree, QdlPluginFields *info)
{
    const auto type = xml_node_get_cstr(tree, "type");
    const size_t colon = type ? type->find(':') : std::string::npos;
    // Leaves loader_id unset, which read_description reports together with its other findings.
    if (colon == std::string::npos)
        return;
    info->loader_id = type;
    each_child(tree, "attribute", [&](const xmlNode *node) {
        const auto name = xml_node_get_cstr(node, "name");
        // emplace doesn't overwrite, so the first value of a repeated name holds and the later
        // ones only give a warning.
        if (name && !info->loader_attrs.emplace(*name, xml_node_get_cstr(node, "value")).second)
            g_warning("Duplicated \"%s\" attribute in plugin.xml file.", name->c_str());
    });
    // Another plugin's loader makes that plugin a dependency: "Foo:bar" puts "Foo" at the front.
    // The first colon ends the id, since ids can't contain one.
    if (*type != BUILTIN_MODULE_LOADER)
        info->dependencies.insert(info->dependencies.begin(), {type->substr(0, colon)});
}

// Nothing is stored before everything is read. `expected_id` may be null.
static OwnedError read_description(QdlPlugin *plugin, const std::string &folder, const char *expected_id)
{
    const std::string file = folder + "/plugin.xml";
    char *text;
    gsize length;
    if (!g_file_get_contents(file.c_str(), &text, &length, nullptr))
        return error_info_new_printf(_("Can't read plugin info file (\"%s\")."), file.c_str());
    // Takes over the text at once, so that each return below frees it.
    const OwnedText owned_text(text);
    // The parser is kept quiet, as a failure is reported by the message below, and it may not
    // fetch anything from the network. Nodes are valid only until this function returns.
    const Owned<xmlDoc, xmlFreeDoc> document(xmlReadMemory(text, int(length), file.c_str(), nullptr,
                                                           XML_PARSE_NOERROR | XML_PARSE_NOWARNING | XML_PARSE_NONET));
    const xmlNode *root = document ? xmlDocGetRootElement(document.get()) : nullptr;
    if (!root || strcmp(reinterpret_cast<const char *>(root->name), "plugin") != 0)
        return error_info_new_printf(_("File \"%s\" is not valid plugin info file."), file.c_str());

    QdlPluginFields info;
    const auto id = xml_node_get_cstr(root, "id");
    if (const xmlNode *information = e_xml_get_child_by_name(root, "information")) {
        info.display_name = child_text_by_lang(information, "name");
        info.description = child_text_by_lang(information, "description");
        // The element's presence is enough; what it contains isn't looked at.
        info.require_explicit_enabling = e_xml_get_child_by_name(information, "require_explicit_enabling");
    }
    each_child(e_xml_get_child_by_name(root, "dependencies"), "dep_plugin", [&](const xmlNode *node) {
        // A dependency without an id is passed over silently.
        if (const auto plugin_id = xml_node_get_cstr(node, "id")) {
            PluginDependency &dependency = info.dependencies.emplace_back(PluginDependency{*plugin_id});
            xml_node_get_bool(node, "force_load", &dependency.force_load);
        }
    });
    if (const xmlNode *loader = e_xml_get_child_by_name(root, "loader"))
        read_loader(loader, &info);

    // Checked by itself, because the messages below quote the id.
    if (!id)
        return error_info_new_str(_("Plugin has no id."));
    // These three findings are independent and are reported together. Services are made only when
    // there are none.
    std::vector<OwnedError> errors;
    if (id->find_first_not_of("_" G_CSET_A_2_Z G_CSET_a_2_z G_CSET_DIGITS) != std::string::npos)
        errors.push_back(error_info_new_printf(_("Plugin id contains invalid characters (%s)."), id->c_str()));
    if (!info.display_name)
        errors.push_back(error_info_new_str(_("Unknown plugin name.")));
    if (!info.loader_id)
        errors.push_back(
            error_info_new_printf(_("No loader defined or loader id invalid for plugin with id=\"%s\"."), id->c_str()));
    if (!errors.empty())
        return error_info_new_from_error_list(std::move(errors));

    std::vector<Ref<QdlPluginService>> services;
    if (OwnedError error = read_services(plugin, *id, e_xml_get_child_by_name(root, "services"), &services))
        return error;
    // The file may have changed since the id was first read, and the plugin must not turn into
    // another one.
    if (expected_id && *id != expected_id)
        return error_info_new_printf(_("File contains plugin info with invalid id (%s), expected %s."), id->c_str(),
                                     expected_id);

    info.id = *id;
    info.dir_name = folder;
    // The record holds plain pointers, each with a reference of its own; those of the local vector
    // end with this function.
    for (const Ref<QdlPluginService> &service : services)
        info.services.push_back(static_cast<QdlPluginService *>(g_object_ref(service.get())));
    // Replaces the fields as a whole, so one that isn't set in info falls back to its default. The
    // GTypeModule part of the object isn't touched.
    static_cast<QdlPluginFields &>(*plugin) = std::move(info);
    g_type_module_set_name(plugin, id->c_str());
    return nullptr;
}

void plugin_info_read(QdlPlugin *plugin, const char *dir_name, OwnedError *ret_error)
{
    g_return_if_fail(IS_QDL_PLUGIN(plugin));
    g_return_if_fail(dir_name != nullptr);
    plugin->dir_name = dir_name; // its services may name files there
    // No id is expected here, so the one in the file is taken as it is, provided its characters
    // are allowed.
    leave(ret_error, read_description(plugin, dir_name, nullptr));
}

bool plugin_info_read_full_info_if_needed_error_info(QdlPlugin *plugin, OwnedError *ret_error)
{
    leave(ret_error, nullptr);
    if (plugin->full_info_read)
        return true;
    // Copies, because read_description gets them by reference and pointer and assigns new values
    // to the plugin's fields.
    const std::string folder = plugin->dir_name, id = plugin->id;
    // After a failure full_info_read stays false, so the next call reads the file again.
    if (OwnedError error = read_description(plugin, folder, id.c_str()))
        leave(ret_error, error_info_new_str_with_details(_("Couldn't read plugin info from file."), std::move(error)));
    else
        plugin->full_info_read = true;
    return plugin->full_info_read;
}

bool plugin_info_read_full_info_if_needed(QdlPlugin *plugin)
{
    // For callers with no way to pass an error on: it is printed here, and they see only false.
    OwnedError error;
    if (plugin_info_read_full_info_if_needed_error_info(plugin, &error))
        return true;
    g_warning("plugin_info_read_full_info_if_needed: couldn't read plugin info from file.");
    error_info_print(error.get());
    return false;
}
