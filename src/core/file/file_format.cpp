/*
 * Defines the opener and saver object types and keeps the registry that finds them by identifier,
 * MIME type, file extension or priority. Calls to open, probe or save go through the class's
 * function table, whose default entries call the functions stored in the object. Registering takes
 * a reference and puts the format in its ordered list and, if it has an identifier, in an index;
 * unregistering undoes all of this. The rest checks the extension of a URI and starts the progress
 * count for writing a workbook.
 */
#include "core/file/file_format.h"

#include "base/text.h"
#include "core/workbook/workbook.h"
#include "office/local_output.h"
#include "office/uri.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cstring>
#include <unordered_map>

namespace
{
// Only `openers` and `savers` stand for counted references. `default_savers` and the two indexes
// hold bare pointers, so a format must leave them before its reference is dropped. `openers` and
// `opener_priorities` must always change together, because an opener's priority is found by its
// position.
struct FormatRegistry {
    std::vector<QdlFileOpener *> openers; // by priority, the highest first; among equals the oldest first
    std::vector<int> opener_priorities;   // place by place
    std::vector<QdlFileSaver *> savers;   // the newest first
    // By priority likewise, but among equals the newest first.
    std::vector<std::pair<int, QdlFileSaver *>> default_savers;
    std::unordered_map<std::string, QdlFileOpener *> opener_of_id;
    std::unordered_map<std::string, QdlFileSaver *> saver_of_id;
};
} // namespace

// Never destroyed: it lives as long as the program.
static FormatRegistry &registry = *new FormatRegistry;

// The pointer belongs to the format and is good only until that field is set again or the format
// is destroyed.
static const char *text_or_null(const std::optional<std::string> &text)
{
    return text ? text->c_str() : nullptr;
}

// The type is registered on the first call and kept in the static. The functions given here are
// defaults, which a derived class can replace in its own class structure.
GType qdl_file_opener_get_type()
{
    static const GType type = object_class_register<QdlFileOpener, QdlFileOpenerFields, QdlFileOpenerClass>(
        "QdlFileOpener", G_TYPE_OBJECT, [](QdlFileOpenerClass *klass) {
            // The default answers alike for both probe levels; the level matters only to the probe
            // function itself.
            klass->can_probe = [](const QdlFileOpener *fo, ProbeLevel) { return fo->probe_func != nullptr; };
            klass->probe = [](QdlFileOpener *fo, GsfInput *input, ProbeLevel pl) {
                if (!fo->probe_func)
                    return false;
                const bool known = fo->probe_func(fo, input, pl);
                // Probing may have read some of the input, and whoever gets it next has to start
                // at the first byte.
                gsf_input_seek(input, 0, G_SEEK_SET);
                return known;
            };
            klass->open = [](QdlFileOpener *fo, const char *enc, IOContext *ioc, WorkbookView *wbv, GsfInput *input) {
                // An encoding is handed on only to openers made for one, so the others see null
                // even if the caller gave one.
                if (fo->open_func)
                    fo->open_func(fo, fo->encoding_dependent ? enc : nullptr, ioc, wbv, input);
                else
                    quadrel_io_error_unknown(ioc);
            };
        });
    return type;
}

GType qdl_file_saver_get_type()
{
    // Built like the opener's type: the default `save` calls the object's function, and without
    // one it reports an unknown error.
    static const GType type = object_class_register<QdlFileSaver, QdlFileSaverFields, QdlFileSaverClass>(
        "QdlFileSaver", G_TYPE_OBJECT, [](QdlFileSaverClass *klass) {
            klass->save = [](QdlFileSaver *fs, IOContext *ioc, const WorkbookView *wbv, GsfOutput *output) {
                if (fs->save_func)
                    fs->save_func(fs, ioc, wbv, output);
                else
                    quadrel_io_error_unknown(ioc);
            };
        });
    return type;
}

void qdl_file_opener_setup(QdlFileOpener *fo, const char *id, const char *description, bool encoding_dependent,
                           QdlFileProbeFunc probe_func, QdlFileOpenFunc open_func)
{
    g_return_if_fail(IS_QDL_FILE_OPENER(fo));
    // Assigns through the base with the fields, which replaces them all at once and leaves the
    // GObject part alone. Do this before registering: the index keeps the identifier of that
    // moment, while unregistering looks under the current one.
    static_cast<QdlFileOpenerFields &>(*fo) = {optional_text(id), description, encoding_dependent, probe_func,
                                               open_func};
}

// The caller owns the reference that is returned. The registry takes another of its own.
static QdlFileOpener *opener_new(const char *id, const char *description, bool encoding_dependent,
                                 QdlFileProbeFunc probe_func, QdlFileOpenFunc open_func)
{
    auto *fo = static_cast<QdlFileOpener *>(g_object_new(qdl_file_opener_get_type(), nullptr));
    qdl_file_opener_setup(fo, id, description, encoding_dependent, probe_func, open_func);
    return fo;
}

QdlFileOpener *qdl_file_opener_new(const char *id, const char *description, QdlFileProbeFunc probe_func,
                                   QdlFileOpenFunc open_func)
{
    return opener_new(id, description, false, probe_func, open_func);
}

QdlFileOpener *qdl_file_opener_new_with_enc(const char *id, const char *description, QdlFileProbeFunc probe_func,
                                            QdlFileOpenFunc open_func)
{
    return opener_new(id, description, true, probe_func, open_func);
}

const char *qdl_file_opener_get_id(const QdlFileOpener *fo)
{
    g_return_val_if_fail(IS_QDL_FILE_OPENER(fo), nullptr);
    return text_or_null(fo->id);
}

const char *qdl_file_opener_get_description(const QdlFileOpener *fo)
{
    g_return_val_if_fail(IS_QDL_FILE_OPENER(fo), nullptr);
    return fo->description.c_str();
}

bool qdl_file_opener_is_encoding_dependent(const QdlFileOpener *fo)
{
    g_return_val_if_fail(IS_QDL_FILE_OPENER(fo), false);
    return fo->encoding_dependent;
}

bool qdl_file_opener_can_probe(const QdlFileOpener *fo, ProbeLevel pl)
{
    g_return_val_if_fail(IS_QDL_FILE_OPENER(fo), false);
    return object_class<QdlFileOpenerClass>(fo)->can_probe(fo, pl);
}

bool qdl_file_opener_probe(QdlFileOpener *fo, GsfInput *input, ProbeLevel pl)
{
    g_return_val_if_fail(IS_QDL_FILE_OPENER(fo), false);
    g_return_val_if_fail(GSF_IS_INPUT(input), false);
    return object_class<QdlFileOpenerClass>(fo)->probe(fo, input, pl);
}

void qdl_file_opener_open(QdlFileOpener *fo, const char *enc, IOContext *ioc, WorkbookView *wbv, GsfInput *input)
{
    g_return_if_fail(IS_QDL_FILE_OPENER(fo));
    g_return_if_fail(GSF_IS_INPUT(input));
    // The workbook gets its URI before the opener runs, so the opener can already use it. An input
    // without a name, or whose name gives no URI, leaves the workbook's URI as it was. Nothing
    // here takes the URI back if opening fails.
    if (const char *name = gsf_input_name(input))
        if (const auto uri = ov_shell_arg_to_uri(name))
            workbook_set_uri(wb_view_workbook(wbv), uri->c_str());
    object_class<QdlFileOpenerClass>(fo)->open(fo, enc, ioc, wbv, input);
}

// Unlike the setup of an opener, this leaves some fields alone: the save scope, `keeps_values` and
// `overwrite_files` stay as they were. The MIME type is cleared, as there is no parameter for it.
void qdl_file_saver_setup(QdlFileSaver *fs, const char *id, const char *extension, const char *description,
                          SaverFormatLevel level, QdlFileSaveFunc save_func)
{
    g_return_if_fail(IS_QDL_FILE_SAVER(fs));
    fs->id = optional_text(id);
    fs->mime_type.reset();
    fs->extension = optional_text(extension);
    fs->description = description;
    fs->format_level = level;
    fs->save_func = save_func;
}

QdlFileSaver *qdl_file_saver_new(const char *id, const char *extension, const char *description, SaverFormatLevel level,
                                 QdlFileSaveFunc save_func)
{
    auto *fs = static_cast<QdlFileSaver *>(g_object_new(qdl_file_saver_get_type(), nullptr));
    qdl_file_saver_setup(fs, id, extension, description, level, save_func);
    return fs;
}

void qdl_file_saver_set_save_scope(QdlFileSaver *fs, SaveScope scope)
{
    g_return_if_fail(IS_QDL_FILE_SAVER(fs));
    // `FILE_SAVE_LAST` only marks the end of the scopes and can't be set as one.
    g_return_if_fail(scope < FILE_SAVE_LAST);
    fs->save_scope = scope;
}

void qdl_file_saver_set_keeps_values(QdlFileSaver *fs, bool keeps_values)
{
    g_return_if_fail(IS_QDL_FILE_SAVER(fs));
    fs->keeps_values = keeps_values;
}

void qdl_file_saver_set_overwrite_files(QdlFileSaver *fs, bool overwrite)
{
    g_return_if_fail(IS_QDL_FILE_SAVER(fs));
    fs->overwrite_files = overwrite;
}

const char *qdl_file_saver_get_id(const QdlFileSaver *fs)
{
    g_return_val_if_fail(IS_QDL_FILE_SAVER(fs), nullptr);
    return text_or_null(fs->id);
}

const char *qdl_file_saver_get_mime_type(const QdlFileSaver *fs)
{
    g_return_val_if_fail(IS_QDL_FILE_SAVER(fs), nullptr);
    return text_or_null(fs->mime_type);
}

const char *qdl_file_saver_get_extension(const QdlFileSaver *fs)
{
    g_return_val_if_fail(IS_QDL_FILE_SAVER(fs), nullptr);
    return text_or_null(fs->extension);
}

const char *qdl_file_saver_get_description(const QdlFileSaver *fs)
{
    g_return_val_if_fail(IS_QDL_FILE_SAVER(fs), nullptr);
    return fs->description.c_str();
}

SaveScope qdl_file_saver_get_save_scope(const QdlFileSaver *fs)
{
    g_return_val_if_fail(IS_QDL_FILE_SAVER(fs), FILE_SAVE_WORKBOOK);
    return fs->save_scope;
}

SaverFormatLevel qdl_file_saver_get_format_level(const QdlFileSaver *fs)
{
    g_return_val_if_fail(IS_QDL_FILE_SAVER(fs), FILE_FL_NEW);
    return fs->format_level;
}

void qdl_file_saver_save(QdlFileSaver *fs, IOContext *ioc, const WorkbookView *wbv, GsfOutput *output)
{
    g_return_if_fail(IS_QDL_FILE_SAVER(fs));
    g_return_if_fail(GSF_IS_OUTPUT(output));
    // Only a local output that would replace a file is refused. A new file, or an output of
    // another kind, is written even when overwriting is off.
    if (!fs->overwrite_files && IS_LOCAL_OUTPUT(output) && local_output_replaces_file(output))
        quadrel_io_error_info_set(
            ioc,
            error_info_new_str_with_details(
                _("Saving over old files of this type is disabled for safety."),
                error_info_new_str(_("You can turn this safety feature off by editing appropriate plugin.xml file."))));
    else
        object_class<QdlFileSaverClass>(fs)->save(fs, ioc, wbv, output);
    // Covers the refusal above as well as a failed saver. An error that the output already has is
    // kept. The message is passed through "%s" so that percent signs in it aren't read as a
    // format.
    if (quadrel_io_error_occurred(ioc) && !gsf_output_error(output))
        gsf_output_set_error(output, 0, "%s", ioc->info && ioc->info->msg ? ioc->info->msg->c_str() : "");
}

template <class Format>
static void forget_id(std::unordered_map<std::string, Format *> &index, const Format *format)
{
    // Another one may have taken the identifier meanwhile.
    if (!format->id)
        return;
    // If A and then B register as "x", the index holds B. Unregistering A must then leave the
    // entry alone, hence the comparison of pointers.
    if (auto found = index.find(*format->id); found != index.end() && found->second == format)
        index.erase(found);
}

// Searches without inserting, so asking for an unknown identifier doesn't grow the index.
template <class Format>
static Format *find_id(const std::unordered_map<std::string, Format *> &index, const char *id)
{
    g_return_val_if_fail(id != nullptr, nullptr);
    const auto found = index.find(id);
    return found == index.end() ? nullptr : found->second;
}

void qdl_file_opener_register(QdlFileOpener *fo, int priority)
{
    g_return_if_fail(IS_QDL_FILE_OPENER(fo));
    g_return_if_fail(priority >= 0 && priority <= 100);
    auto &priorities = registry.opener_priorities;
    // The list falls, so the search uses `greater` and stops behind equal priorities. Adding 50 to
    // 80, 50, 10 gives place 2, after the older 50.
    const auto place = std::upper_bound(priorities.begin(), priorities.end(), priority, std::greater<int>());
    registry.openers.insert(registry.openers.begin() + (place - priorities.begin()),
                            static_cast<QdlFileOpener *>(g_object_ref(fo)));
    // Comes after the insertion into `openers`, because it makes `place` invalid.
    priorities.insert(place, priority);
    // The newest opener with an identifier takes it over from an earlier one.
    if (fo->id)
        registry.opener_of_id[*fo->id] = fo;
}

void qdl_file_opener_unregister(QdlFileOpener *fo)
{
    g_return_if_fail(IS_QDL_FILE_OPENER(fo));
    const auto place = std::find(registry.openers.begin(), registry.openers.end(), fo);
    g_return_if_fail(place != registry.openers.end());
    // The position has to be worked out before `place` is erased from `openers`.
    registry.opener_priorities.erase(registry.opener_priorities.begin() + (place - registry.openers.begin()));
    registry.openers.erase(place);
    forget_id(registry.opener_of_id, fo);
    // Dropped last, since this may destroy the opener and `forget_id` still reads its identifier.
    g_object_unref(fo);
}

void qdl_file_saver_register(QdlFileSaver *fs)
{
    g_return_if_fail(IS_QDL_FILE_SAVER(fs));
    // Goes to the front so that searches by MIME type or extension meet the newest saver first.
    registry.savers.insert(registry.savers.begin(), static_cast<QdlFileSaver *>(g_object_ref(fs)));
    if (fs->id)
        registry.saver_of_id[*fs->id] = fs;
}

void qdl_file_saver_register_as_default(QdlFileSaver *fs, int priority)
{
    g_return_if_fail(IS_QDL_FILE_SAVER(fs));
    g_return_if_fail(priority >= 0 && priority <= 100);
    qdl_file_saver_register(fs);
    auto &savers = registry.default_savers;
    // Stops at the first priority that isn't higher, so adding 50 to 80, 50, 10 puts the new saver
    // before the older 50, the reverse of what openers do.
    savers.emplace(
        std::find_if(savers.begin(), savers.end(), [&](const auto &other) { return other.first <= priority; }),
        priority, fs);
    // The default is looked up whenever the function is called, so savers registered or removed
    // later are taken into account.
    workbook_default_extension = [] {
        const QdlFileSaver *saver = qdl_file_saver_get_default();
        return saver ? qdl_file_saver_get_extension(saver) : nullptr;
    };
}

void qdl_file_saver_unregister(QdlFileSaver *fs)
{
    g_return_if_fail(IS_QDL_FILE_SAVER(fs));
    const auto place = std::find(registry.savers.begin(), registry.savers.end(), fs);
    g_return_if_fail(place != registry.savers.end());
    registry.savers.erase(place);
    // The saver may be there more than once or not at all. Its bare pointers have to go before the
    // reference does.
    std::erase_if(registry.default_savers, [&](const auto &saver) { return saver.second == fs; });
    forget_id(registry.saver_of_id, fs);
    g_object_unref(fs);
}

// This is the registry's own list and not a copy, so don't register or unregister openers while
// going through it.
const std::vector<QdlFileOpener *> &get_file_openers()
{
    return registry.openers;
}

const std::vector<QdlFileSaver *> &get_file_savers()
{
    return registry.savers;
}

QdlFileOpener *qdl_file_opener_for_id(const char *id)
{
    return find_id(registry.opener_of_id, id);
}

QdlFileSaver *qdl_file_saver_for_id(const char *id)
{
    return find_id(registry.saver_of_id, id);
}

// `property` selects the field to compare. A saver without that field never matches, and the
// comparison is exact, so "XML" doesn't find "xml".
static QdlFileSaver *first_saver(std::optional<std::string> QdlFileSaverFields::*property, const char *value)
{
    const auto found = std::find_if(registry.savers.begin(), registry.savers.end(),
                                    [&](const QdlFileSaver *fs) { return fs->*property == value; });
    return found == registry.savers.end() ? nullptr : *found;
}

QdlFileSaver *qdl_file_saver_for_mime_type(const char *mime_type)
{
    g_return_val_if_fail(mime_type != nullptr, nullptr);
    return first_saver(&QdlFileSaverFields::mime_type, mime_type);
}

QdlFileSaver *qdl_file_saver_for_file_name(const char *file_name)
{
    g_return_val_if_fail(file_name != nullptr, nullptr);
    // The extension is what follows the last dot of the file name, so "a.tar.gz" looks for "gz".
    return first_saver(&QdlFileSaverFields::extension, gsf_extension_pointer(file_name));
}

QdlFileSaver *qdl_file_saver_get_default()
{
    // The front has the highest priority and is the newest among equals. Until a saver is
    // registered as default, the result is null.
    return registry.default_savers.empty() ? nullptr : registry.default_savers.front().second;
}

// With "xml" as the extension, "/a/book" becomes "/a/book.xml", "/a/book.XML" is accepted as it
// is, and "/a/book.txt" gives false with `new_uri` equal to `uri`. Without an extension to check,
// any URI is accepted unchanged.
bool qdl_vrfy_uri_ext(const char *std_ext, const char *uri, std::string *new_uri)
{
    g_return_val_if_fail(uri != nullptr, false);
    g_return_val_if_fail(new_uri != nullptr, false);
    *new_uri = uri;
    if (!std_ext || !*std_ext)
        return true;
    // Only the last part of the path is searched, so the dot in "/a.b/book" doesn't count as the
    // start of an extension.
    const OwnedText name(g_path_get_basename(uri));
    const char *dot = strrchr(name.get(), '.');
    // A name that ends with a dot has an empty extension, which differs from `std_ext` and gives
    // false.
    if (dot)
        return qdl_utf8_collate_casefold(dot + 1, std_ext) == 0;
    *new_uri += std::string(".") + std_ext;
    return true;
}

// ---- Progress

void workbook_io_progress_set(IOContext *ioc, const Workbook *wb, int step)
{
    g_return_if_fail(IS_IO_CONTEXT(ioc));
    g_return_if_fail(IS_WORKBOOK(wb));
    // The total is the sum of the cell counts of all sheets, so sheets of 300 and 200 cells make
    // one progress run of 500.
    size_t cells = 0;
    for (const Sheet *sheet : wb->sheets)
        cells += sheet->cells.count;
    io_progress_start(ioc, QDL_PROGRESS_HELPER_WORKBOOK, int(cells), step);
}
