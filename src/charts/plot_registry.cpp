/*
 * Gathers plot families and types from the files that modules name, and makes plots from class
 * names. Reading a plot type service only puts its paths into pending_files; asking for families
 * parses them and fills the list behind families(). Engines go another way: a class name is looked
 * up among the active engine services, and loading the service lets its module register the class.
 * ovg_plugin_services_init must first make the service kinds known, and
 * ovg_plugin_services_shutdown gives back the uses that loaded engines took.
 */
#include "charts/plot_registry.h"

#include "base/places.h"
#include "charts/persist.h"
#include "charts/theme.h"
#include "core/io/xml_node.h"
#include "core/plugin/service.h"

#include <glib/gi18n-lib.h>

#include <cstring>
#include <set>

// ---- Families and types

// Made when the first family comes, and kept until the program ends: plots may be of any type at any time.
static OvgPlotFamilies &families()
{
    static OvgPlotFamilies families;
    return families;
}

static OvgPlotFamily *find_family(const char *name)
{
    const auto found =
        std::find_if(families().begin(), families().end(), [name](const auto &family) { return family->name == name; });
    return found == families().end() ? nullptr : found->get();
}

// A name that is taken is refused with a critical message and null, and the first family stays as
// it was.
OvgPlotFamily *ovg_plot_family_register(const char *name, const char *sample_image_file)
{
    g_return_val_if_fail(name != nullptr, nullptr);
    g_return_val_if_fail(sample_image_file != nullptr, nullptr);
    g_return_val_if_fail(!find_family(name), nullptr);
    // The list holds pointers, so a family keeps its address when the list grows, and types can
    // point back to it.
    families().push_back(std::make_unique<OvgPlotFamily>(OvgPlotFamily{name, sample_image_file, {}}));
    return families().back().get();
}

// The name is the key within a family: registering it again replaces the earlier type, and
// pointers to that one are no longer valid. Null texts become empty ones.
OvgPlotType *ovg_plot_type_register(OvgPlotFamily *family, int col, int row, const char *name,
                                    const char *sample_image_file, const char *description, const char *engine)
{
    g_return_val_if_fail(family != nullptr, nullptr);
    const auto text = [](const char *text) { return std::string(text ? text : ""); };
    auto &place = family->types[text(name)];
    place = std::make_unique<OvgPlotType>(
        OvgPlotType{family, text(engine), text(name), text(sample_image_file), text(description), col, row, {}});
    return place.get();
}

// ---- Files that describe them

// Those that modules named since the catalogue was last asked for.
static std::set<std::string> pending_files;

template <class Func>
static void each_child(const xmlNode *parent, const char *name, Func func)
{
    // Text and comments are passed over, and a null parent has no children. The next sibling is
    // read after the call, so func must not free its node.
    for (const xmlNode *child = parent ? parent->children : nullptr; child; child = child->next)
        if (child->type == XML_ELEMENT_NODE && strcmp(reinterpret_cast<const char *>(child->name), name) == 0)
            func(child);
}

// A module may bring pictures of its own, which lie beside its description.
static std::string picture_for(const xmlNode *node, const std::string &folder)
{
    const std::string name = xml_node_get_cstr(node, "sample_image_file").value_or(""), own = folder + "/" + name;
    return !name.empty() && g_file_test(own.c_str(), G_FILE_TEST_IS_REGULAR) ? own : name;
}

// The family goes in and out: a type that names one sets it for those after it too. An unknown
// name makes it null, and types are then skipped until one names a known family.
static void read_type(const xmlNode *node, OvgPlotFamily **family, const std::string &folder)
{
    const auto text = [node](const char *name) { return xml_node_get_cstr(node, name).value_or(""); };
    if (const std::optional<std::string> name = xml_node_get_cstr(node, "family"))
        *family = find_family(name->c_str());
    int col, row;
    if (!*family || !xml_node_get_int(node, "col", &col) || !xml_node_get_int(node, "row", &row))
        return;
    OvgPlotType *type =
        ovg_plot_type_register(*family, col, row, text("_name").c_str(), picture_for(node, folder).c_str(),
                               text("_description").c_str(), text("engine").c_str());
    each_child(node, "property", [type](const xmlNode *property) {
        if (const std::optional<std::string> name = xml_node_get_cstr(property, "name"))
            type->properties[*name] = xml_node_get_cstr(property, nullptr).value_or("");
        else
            g_warning("missing name for property entry");
    });
}

static void read_file(const std::string &path)
{
    const Owned<xmlDoc, xmlFreeDoc> doc(xmlReadFile(path.c_str(), nullptr, XML_PARSE_NONET | XML_PARSE_NOBLANKS));
    const xmlNode *root = doc ? xmlDocGetRootElement(doc.get()) : nullptr;
    g_return_if_fail(root != nullptr);
    const std::string folder = OwnedText(g_path_get_dirname(path.c_str())).get();
    OvgPlotFamily *family = nullptr; // of the types that name none
    // All families of the file are read before its types, wherever they stand. Afterwards the
    // pointer is that of the last Family element, or null if that one was refused, for instance
    // because its name was taken.
    each_child(root, "Family", [&](const xmlNode *node) {
        const std::optional<std::string> name = xml_node_get_cstr(node, "_name");
        const bool has_image = xml_node_get_cstr(node, "sample_image_file").has_value();
        family = ovg_plot_family_register(name ? name->c_str() : nullptr,
                                          has_image ? picture_for(node, folder).c_str() : nullptr);
    });
    each_child(root, "Type", [&](const xmlNode *node) { read_type(node, &family, folder); });
}

static void read_pending_files()
{
    // Emptied before the reading, so that a later call doesn't parse these files again. The set is
    // sorted: if the system folder is /s, then /a/x.xml, /s/b.xml and /s/c.xml are read as b, c,
    // x, and x can name families from b and c.
    const std::set<std::string> files = std::exchange(pending_files, {});
    for (const bool is_own : {true, false}) // what comes with the program stands first
        for (const std::string &path : files)
            if (path.starts_with(qdl_sys_plugin_dir()) == is_own)
                read_file(path);
}

// The reference is to the live list: registering another family may invalidate iterators over it.
const OvgPlotFamilies &ovg_plot_families()
{
    read_pending_files();
    return families();
}

OvgPlotFamily *ovg_plot_family_by_name(const char *name)
{
    g_return_val_if_fail(name != nullptr, nullptr);
    read_pending_files();
    return find_family(name);
}

// ---- What modules say of themselves

namespace
{
struct ChartService : QdlPluginService {};
struct OvgPlotEngineServiceClass : PluginServiceGObjectLoaderClass {};
} // namespace

// Charts that were opened without their module appear when it comes.
static void engine_activated(QdlPluginService *, OwnedError *)
{
    static Timer soon; // the service isn't active yet
    soon = Timer::idle(
        [](void *) -> gboolean {
            // Cleared before the reading: if that activates another engine, the timer set then
            // must not be wiped out afterwards.
            soon = {};
            ovg_read_again();
            return G_SOURCE_REMOVE;
        },
        nullptr, G_PRIORITY_DEFAULT_IDLE);
}

static GType plot_engine_service_get_type()
{
    static const GType type = object_class_derive<ChartService, OvgPlotEngineServiceClass>(
        "OvgPlotEngineService", plugin_service_gobject_loader_get_type(), [](OvgPlotEngineServiceClass *klass) {
            // Holds services by the name of the class they offer. It exists only once this class
            // does, so engine_service checks for the class first.
            klass->pending = new std::map<std::string, QdlPluginService *>;
            klass->activate = engine_activated;
            klass->get_description = [](QdlPluginService *) -> std::string { return _("Plot Engine"); };
        });
    return type;
}

// The files that a service names, from its module's folder on.
static std::vector<std::string> files_of(const QdlPluginService *service, const xmlNode *tree)
{
    std::vector<std::string> files;
    each_child(tree, "file", [&](const xmlNode *node) {
        std::string name = xml_node_get_cstr(node, nullptr).value_or("");
        // A relative name counts from the module's folder, not the working directory: types.xml in
        // /m/plots becomes /m/plots/types.xml.
        if (!g_path_is_absolute(name.c_str()))
            name = std::string(qdl_plugin_get_dir_name(service->plugin)) + G_DIR_SEPARATOR_S + name;
        files.push_back(std::move(name));
    });
    return files;
}

static GType plot_type_service_get_type()
{
    static const GType type = object_class_derive<ChartService, QdlPluginServiceClass>(
        "OvgPlotTypeService", plugin_service_simple_get_type(), [](QdlPluginServiceClass *klass) {
            klass->read_xml = [](QdlPluginService *service, xmlNode *tree, OwnedError *) {
                for (std::string &file : files_of(service, tree))
                    pending_files.insert(std::move(file));
            };
            klass->get_description = [](QdlPluginService *) -> std::string { return _("Plot Type"); };
        });
    return type;
}

static GType theme_service_get_type()
{
    static const GType type = object_class_derive<ChartService, QdlPluginServiceClass>(
        "OvgThemeService", plugin_service_simple_get_type(), [](QdlPluginServiceClass *klass) {
            klass->read_xml = [](QdlPluginService *service, xmlNode *tree, OwnedError *) {
                for (const std::string &file : files_of(service, tree))
                    ovg_theme_register_file(plugin_service_get_description(service), file.c_str());
            };
            klass->get_description = [](QdlPluginService *) -> std::string { return _("Chart Theme"); };
        });
    return type;
}

// ---- Engines

static std::vector<Ref<QdlPlugin>> used_engines; // each also has a use, so that nobody switches it off

void ovg_plugin_services_init()
{
    plugin_service_define("plot_engine", plot_engine_service_get_type);
    plugin_service_define("plot_type", plot_type_service_get_type);
    plugin_service_define("chart_theme", theme_service_get_type);
}

// Files still waiting are dropped unread. The former list keeps a reference to each plugin while
// the use from load_engine is given back.
void ovg_plugin_services_shutdown()
{
    pending_files.clear();
    for (const Ref<QdlPlugin> &plugin : std::exchange(used_engines, {}))
        qdl_plugin_use_unref(plugin.get());
}

// The service that provides a class, while it is switched on, or null.
static QdlPluginService *engine_service(const char *type_name)
{
    auto *klass = static_cast<OvgPlotEngineServiceClass *>(g_type_class_peek(plot_engine_service_get_type()));
    if (!klass) // no module offers any
        return nullptr;
    const auto found = klass->pending->find(type_name);
    return found != klass->pending->end() && found->second->is_active ? found->second : nullptr;
}

// Loads nothing: an active service that merely offers the class is enough. Loading may still fail,
// so true doesn't promise a plot.
bool ovg_plot_can_be_made(const char *type_name)
{
    return g_type_from_name(type_name) != 0 || engine_service(type_name);
}

// Has the module that provides a class register it.
static void load_engine(const char *type_name)
{
    QdlPluginService *service = engine_service(type_name);
    if (!service)
        return;
    // The caller comes here only for an unregistered class, so a service that is loaded already
    // has failed to provide it.
    g_return_if_fail(!service->is_loaded);
    OwnedError error;
    plugin_service_load(service, &error);
    if (error)
        error_info_print(error.get());
    if (g_type_from_name(type_name) == 0)
        return;
    QdlPlugin *plugin = plugin_service_get_plugin(service);
    // Use and reference are taken together, once for each engine loaded, so a plugin may be listed
    // more than once. The shutdown undoes both.
    qdl_plugin_use_ref(plugin);
    used_engines.push_back(Ref<QdlPlugin>::share(plugin));
}

OvgPlot *ovg_plot_new_by_name(const char *type_name)
{
    g_return_val_if_fail(type_name != nullptr, nullptr);
    if (g_type_from_name(type_name) == 0)
        load_engine(type_name);
    return reinterpret_cast<OvgPlot *>(ovg_instance_of(type_name, ovg_plot_get_type()));
}
