// Services that open and save further file formats. While one is active, an opener or saver stands in the registry of
// file formats for it; the plugin's code is loaded when a file is probed by its content, opened or saved.

#include "base/text.h"
#include "core/plugin/internal.h"
#include "core/plugin/service_kinds.h"
#include "core/workbook/workbook.h"

#include <algorithm>

// The plugin's id comes first because service ids are only told apart within their plugin here:
// plugin "p" with service "csv" gives "p:csv".
static std::string format_id(const QdlPluginService *service)
{
    return service->plugin->id + ":" + service->id;
}

// Binds the service's code; a failure goes to the context of the file with `message` on top.
static bool load(QdlPluginService *service, IOContext *ioc, const char *message)
{
    OwnedError error;
    plugin_service_load(service, &error);
    if (!error)
        return true;
    // The cause goes in first, so that the general message can be pushed on top of it.
    quadrel_io_error_info_set(ioc, std::move(error));
    quadrel_io_error_push(ioc, error_info_new_str(message));
    return false;
}

// ---- Openers

namespace
{
struct PluginServiceFileOpener;

struct PluginOpenerFields {
    // A plain pointer back, since the service holds the opener by reference. It is null until
    // activate_opener sets it, and the class methods follow it without a check.
    PluginServiceFileOpener *service = nullptr; // which holds the opener
};
struct QdlPluginFileOpener : QdlFileOpener, PluginOpenerFields {};

// What read_opener takes from the description, together with the live opener and the callbacks
// into the plugin.
struct FileOpenerFields {
    int priority = 50;
    // Guards the content probe only; matching by file name depends on whether there are suffixes.
    bool can_probe_content = true;
    std::string description;
    std::vector<std::string> suffixes;
    Ref<QdlPluginFileOpener> opener; // while the service is active
    // Looked at only after plugin_service_load has succeeded; until then the plugin's code need
    // not be there.
    ServiceFileOpenerCbs cbs;
};
struct PluginServiceFileOpener : QdlPluginService, FileOpenerFields {};
} // namespace

// Compares what follows the last dot of the last path component, in lower case, with the suffixes
// as the description spells them, which therefore have to be in lower case. "/a.b/Report.CSV"
// gives "csv", "x.tar.gz" gives only "gz", and "/a.b/Report" has no extension and never matches.
static bool name_has_suffix(const char *name, const std::vector<std::string> &suffixes)
{
    // g_utf8_strdown needs valid UTF-8, so a name in another encoding counts as having no suffix.
    if (!name || !g_utf8_validate(name, -1, nullptr))
        return false;
    // Without a slash rfind gives npos, and npos + 1 wraps to 0, which keeps the whole name.
    const std::string_view file = std::string_view(name).substr(std::string_view(name).rfind('/') + 1);
    const size_t dot = file.rfind('.');
    if (dot == std::string_view::npos)
        return false;
    // The view reaches to the end of `name`, so its data ends in the terminating null that the
    // length of -1 relies on.
    const OwnedText extension(g_utf8_strdown(file.data() + dot + 1, -1));
    return std::find(suffixes.begin(), suffixes.end(), extension.get()) != suffixes.end();
}

// Answers from the name alone when that is the level asked for and suffixes are known, which keeps
// the plugin's code unloaded. Otherwise the plugin itself has to judge the input, and a plugin
// that can't be loaded simply doesn't know the file.
static bool probe(QdlFileOpener *fo, GsfInput *input, ProbeLevel pl)
{
    PluginServiceFileOpener *service = static_cast<QdlPluginFileOpener *>(fo)->service;
    if (pl == FILE_PROBE_FILE_NAME && !service->suffixes.empty())
        return name_has_suffix(gsf_input_name(input), service->suffixes);
    if (!service->can_probe_content)
        return false;
    OwnedError error;
    plugin_service_load(service, &error);
    if (error) {
        // A probe has no context to report to, so the error is printed and the file is left to
        // other openers.
        error_info_print(error.get());
        return false;
    }
    if (!service->cbs.plugin_func_file_probe)
        return false;
    const bool known = service->cbs.plugin_func_file_probe(fo, service, input, pl);
    // The plugin may have read any part of the input; whoever reads it next has to start at the
    // first byte again.
    gsf_input_seek(input, 0, G_SEEK_SET);
    return known;
}

// Here a failed load is reported in the context of the file, unlike in probe, because the user is
// waiting for this file.
static void open(QdlFileOpener *fo, const char *, IOContext *ioc, WorkbookView *wbv, GsfInput *input)
{
    PluginServiceFileOpener *service = static_cast<QdlPluginFileOpener *>(fo)->service;
    if (!load(service, ioc, _("Error while reading file.")))
        return;
    g_return_if_fail(service->cbs.plugin_func_file_open);
    service->cbs.plugin_func_file_open(fo, service, ioc, wbv, input);
}

// The static local registers the type at the first call, and later calls return the same value.
static GType plugin_file_opener_get_type()
{
    static const GType type = object_class_register<QdlPluginFileOpener, PluginOpenerFields, QdlFileOpenerClass>(
        "QdlPluginFileOpener", qdl_file_opener_get_type(), [](QdlFileOpenerClass *klass) {
            // Tells which levels are worth a probe without loading any code: the name level needs
            // at least one suffix, the others need the description to allow content probing.
            klass->can_probe = [](const QdlFileOpener *fo, ProbeLevel pl) {
                const PluginServiceFileOpener *service = static_cast<const QdlPluginFileOpener *>(fo)->service;
                return pl == FILE_PROBE_FILE_NAME ? !service->suffixes.empty() : service->can_probe_content;
            };
            klass->probe = probe;
            klass->open = open;
        });
    return type;
}

// Fills the service from its XML description. Only the description text is required, and it is
// checked first, so that a failure leaves the service's fields as they were.
static void read_opener(QdlPluginService *base, xmlNode *tree, OwnedError *ret_error)
{
    auto *service = static_cast<PluginServiceFileOpener *>(base);
    const auto description = child_text_by_lang(e_xml_get_child_by_name(tree, "information"), "description");
    if (!description)
        return leave(ret_error, error_info_new_str(_("File opener has no description")));
    service->description = *description;
    xml_node_get_int(tree, "priority", &service->priority);
    // Keeps the priority within 0 to 100 whatever the description says: 250 becomes 100 and -5
    // becomes 0.
    service->priority = std::clamp(service->priority, 0, 100);
    xml_node_get_bool(tree, "probe", &service->can_probe_content);
    each_child(e_xml_get_child_by_name(tree, "suffixes"), "suffix", [&](const xmlNode *node) {
        // An element without text adds nothing to the list.
        if (const auto suffix = xml_node_get_cstr(node, nullptr))
            service->suffixes.push_back(*suffix);
    });
}

// Puts an opener in the registry from the description alone; the plugin's code isn't touched, so
// this step reports no error.
static void activate_opener(QdlPluginService *base, OwnedError *)
{
    auto *service = static_cast<PluginServiceFileOpener *>(base);
    service->opener = Ref(static_cast<QdlPluginFileOpener *>(g_object_new(plugin_file_opener_get_type(), nullptr)));
    // Has to come before the registration, since can_probe and probe follow this pointer as soon
    // as somebody asks the opener.
    service->opener->service = service;
    qdl_file_opener_setup(service->opener.get(), format_id(service).c_str(), service->description.c_str(), false,
                          nullptr, nullptr);
    qdl_file_opener_register(service->opener.get(), service->priority);
}

GType plugin_service_file_opener_get_type()
{
    static const GType type = object_class_register<PluginServiceFileOpener, FileOpenerFields, QdlPluginServiceClass>(
        "PluginServiceFileOpener", qdl_plugin_service_get_type(), [](QdlPluginServiceClass *klass) {
            klass->read_xml = read_opener;
            klass->activate = activate_opener;
            klass->deactivate = [](QdlPluginService *service, OwnedError *) {
                // Moved into a local, so the service lets go of the opener at once while the
                // object lives until it has been unregistered.
                const Ref opener = std::move(static_cast<PluginServiceFileOpener *>(service)->opener);
                qdl_file_opener_unregister(opener.get());
            };
            klass->get_description = [](QdlPluginService *service) {
                return text_printf(_("File opener - %s"),
                                   static_cast<PluginServiceFileOpener *>(service)->description.c_str());
            };
            // The pointer is untyped, so whoever asks for it must treat it as
            // ServiceFileOpenerCbs, the type that belongs to this kind of service.
            klass->get_cbs = [](QdlPluginService *service) -> void * {
                return &static_cast<PluginServiceFileOpener *>(service)->cbs;
            };
        });
    return type;
}

// ---- Savers

namespace
{
struct PluginServiceFileSaver;

struct PluginSaverFields {
    // Null until activate_saver sets it; save follows it without a check.
    PluginServiceFileSaver *service = nullptr; // which holds the saver
};
struct QdlPluginFileSaver : QdlFileSaver, PluginSaverFields {};

struct FileSaverFields {
    std::optional<std::string> file_extension;
    // An int, like save_scope, because read_word writes through an int pointer; activate_saver
    // casts both back to their enums.
    int format_level = FILE_FL_WRITE_ONLY;
    std::string description;
    // Values from 0 to 100 make the saver a candidate for the default; any other value leaves it
    // an ordinary one.
    int default_saver_priority = -1; // not a candidate
    int save_scope = FILE_SAVE_WORKBOOK;
    bool overwrite_files = true;
    Ref<QdlPluginFileSaver> saver; // while the service is active
    ServiceFileSaverCbs cbs;
};
struct PluginServiceFileSaver : QdlPluginService, FileSaverFields {};
} // namespace

// Loads the plugin's code at the first need and then hands it the output. When loading fails,
// nothing is written and the error stands in the context.
static void save(QdlFileSaver *fs, IOContext *ioc, const WorkbookView *wbv, GsfOutput *output)
{
    PluginServiceFileSaver *service = static_cast<QdlPluginFileSaver *>(fs)->service;
    if (!load(service, ioc, _("Error while saving file.")))
        return;
    g_return_if_fail(service->cbs.plugin_func_file_save);
    service->cbs.plugin_func_file_save(fs, service, ioc, wbv, output);
}

static GType plugin_file_saver_get_type()
{
    static const GType type = object_class_register<QdlPluginFileSaver, PluginSaverFields, QdlFileSaverClass>(
        "QdlPluginFileSaver", qdl_file_saver_get_type(), [](QdlFileSaverClass *klass) { klass->save = save; });
    return type;
}

namespace
{
// One spelling in the description and the enum value it stands for.
struct Word {
    const char *word;
    int value;
};
} // namespace

// Sets `value` when the attribute is one of the words, in any letter case.
static void read_word(const xmlNode *node, const char *name, std::initializer_list<Word> words, int *value)
{
    // A missing attribute becomes the empty text, which matches none of the words, so `value`
    // keeps what it held. "Auto" as format_level gives FILE_FL_AUTO, while an unknown word leaves
    // FILE_FL_WRITE_ONLY.
    const std::string text = xml_node_get_cstr(node, name).value_or("");
    for (const Word &word : words)
        if (qdl_ascii_strcase_equal(text, word.word))
            *value = word.value;
}

// Fills the service from its XML description. As with openers, only the description text is
// required and is checked before any field changes.
static void read_saver(QdlPluginService *base, xmlNode *tree, OwnedError *ret_error)
{
    auto *service = static_cast<PluginServiceFileSaver *>(base);
    const auto description = child_text_by_lang(e_xml_get_child_by_name(tree, "information"), "description");
    if (!description)
        return leave(ret_error, error_info_new_str(_("File saver has no description")));
    service->description = *description;
    // May stay empty; activate_saver then passes null as the extension.
    service->file_extension = xml_node_get_cstr(tree, "file_extension");
    read_word(tree, "format_level",
              {{"none", FILE_FL_NONE},
               {"write_only", FILE_FL_WRITE_ONLY},
               {"new", FILE_FL_NEW},
               {"manual", FILE_FL_MANUAL},
               {"manual_remember", FILE_FL_MANUAL_REMEMBER},
               {"auto", FILE_FL_AUTO}},
              &service->format_level);
    // The whole workbook has no word of its own: it is what remains when neither of these is
    // given.
    read_word(tree, "save_scope", {{"sheet", FILE_SAVE_SHEET}, {"range", FILE_SAVE_RANGE}}, &service->save_scope);
    xml_node_get_int(tree, "default_saver_priority", &service->default_saver_priority);
    xml_node_get_bool(tree, "overwrite_files", &service->overwrite_files);
}

static void activate_saver(QdlPluginService *base, OwnedError *)
{
    auto *service = static_cast<PluginServiceFileSaver *>(base);
    service->saver = Ref(static_cast<QdlPluginFileSaver *>(g_object_new(plugin_file_saver_get_type(), nullptr)));
    QdlFileSaver *saver = service->saver.get();
    // Set before the saver is registered, because save reaches the service, and through it the
    // plugin, only by this pointer.
    service->saver->service = service;
    qdl_file_saver_setup(saver, format_id(service).c_str(),
                         service->file_extension ? service->file_extension->c_str() : nullptr,
                         service->description.c_str(), SaverFormatLevel(service->format_level), nullptr);
    qdl_file_saver_set_save_scope(saver, SaveScope(service->save_scope));
    qdl_file_saver_set_overwrite_files(saver, service->overwrite_files);
    // Out of range means "not a candidate" and isn't clamped as an opener's priority is: 100
    // registers a default saver, while -1 and 101 register an ordinary one.
    if (service->default_saver_priority >= 0 && service->default_saver_priority <= 100)
        qdl_file_saver_register_as_default(saver, service->default_saver_priority);
    else
        qdl_file_saver_register(saver);
}

GType plugin_service_file_saver_get_type()
{
    static const GType type = object_class_register<PluginServiceFileSaver, FileSaverFields, QdlPluginServiceClass>(
        "PluginServiceFileSaver", qdl_plugin_service_get_type(), [](QdlPluginServiceClass *klass) {
            klass->read_xml = read_saver;
            klass->activate = activate_saver;
            klass->deactivate = [](QdlPluginService *service, OwnedError *) {
                // Keeps the saver alive until the registry has dropped it, though the service no
                // longer refers to it.
                const Ref saver = std::move(static_cast<PluginServiceFileSaver *>(service)->saver);
                qdl_file_saver_unregister(saver.get());
            };
            klass->get_description = [](QdlPluginService *service) {
                return text_printf(_("File saver - %s"),
                                   static_cast<PluginServiceFileSaver *>(service)->description.c_str());
            };
            // Untyped as for openers; the callbacks behind it are a ServiceFileSaverCbs.
            klass->get_cbs = [](QdlPluginService *service) -> void * {
                return &static_cast<PluginServiceFileSaver *>(service)->cbs;
            };
        });
    return type;
}
