// File formats: openers and savers, and the registry in which the program finds them.

#pragma once

#include "core/io/io_context.h"
#include "core/workbook/workbook_view.h"

#include <gsf/gsf.h>

#include <functional>
#include <optional>
#include <string>
#include <vector>

struct QdlFileOpener;
struct QdlFileSaver;

enum ProbeLevel { FILE_PROBE_FILE_NAME, FILE_PROBE_CONTENT };
enum SaveScope { FILE_SAVE_WORKBOOK, FILE_SAVE_SHEET, FILE_SAVE_RANGE, FILE_SAVE_LAST };
enum SaverFormatLevel : int;

using QdlFileProbeFunc = bool (*)(QdlFileOpener *fo, GsfInput *input, ProbeLevel pl);
// `enc`, the encoding that a person chose, is null where the format knows its own.
using QdlFileOpenFunc = void (*)(QdlFileOpener *fo, const char *enc, IOContext *ioc, WorkbookView *wbv,
                                 GsfInput *input);
using QdlFileSaveFunc = void (*)(QdlFileSaver *fs, IOContext *ioc, const WorkbookView *wbv, GsfOutput *output);

struct QdlFileOpenerFields {
    std::optional<std::string> id;
    std::string description;
    bool encoding_dependent = false;
    QdlFileProbeFunc probe_func = nullptr;
    QdlFileOpenFunc open_func = nullptr;
};
struct QdlFileOpener : GObject, QdlFileOpenerFields {};
struct QdlFileOpenerClass : GObjectClass {
    bool (*can_probe)(const QdlFileOpener *fo, ProbeLevel pl);
    bool (*probe)(QdlFileOpener *fo, GsfInput *input, ProbeLevel pl);
    void (*open)(QdlFileOpener *fo, const char *enc, IOContext *ioc, WorkbookView *wbv, GsfInput *input);
};

struct QdlFileSaverFields {
    std::optional<std::string> id, mime_type, extension; // without the dot
    std::string description;
    bool overwrite_files = true;
    bool keeps_values = false; // what the program reads back, though the file doesn't become the workbook's own
    SaverFormatLevel format_level = SaverFormatLevel(2); // FILE_FL_NEW
    SaveScope save_scope = FILE_SAVE_WORKBOOK;
    QdlFileSaveFunc save_func = nullptr;
};
struct QdlFileSaver : GObject, QdlFileSaverFields {};
struct QdlFileSaverClass : GObjectClass {
    void (*save)(QdlFileSaver *fs, IOContext *ioc, const WorkbookView *wbv, GsfOutput *output);
};

GType qdl_file_opener_get_type();
GType qdl_file_saver_get_type();
inline bool IS_QDL_FILE_OPENER(const void *object)
{
    return object_is_a(object, qdl_file_opener_get_type());
}
inline bool IS_QDL_FILE_SAVER(const void *object)
{
    return object_is_a(object, qdl_file_saver_get_type());
}

// `id`, the functions and `extension` may be null.
QdlFileOpener *qdl_file_opener_new(const char *id, const char *description, QdlFileProbeFunc probe_func,
                                   QdlFileOpenFunc open_func);
QdlFileOpener *qdl_file_opener_new_with_enc(const char *id, const char *description, QdlFileProbeFunc probe_func,
                                            QdlFileOpenFunc open_func);
void qdl_file_opener_setup(QdlFileOpener *fo, const char *id, const char *description, bool encoding_dependent,
                           QdlFileProbeFunc probe_func, QdlFileOpenFunc open_func);
const char *qdl_file_opener_get_id(const QdlFileOpener *fo);
const char *qdl_file_opener_get_description(const QdlFileOpener *fo);
bool qdl_file_opener_is_encoding_dependent(const QdlFileOpener *fo);
bool qdl_file_opener_can_probe(const QdlFileOpener *fo, ProbeLevel pl);
bool qdl_file_opener_probe(QdlFileOpener *fo, GsfInput *input, ProbeLevel pl); // leaves the input at its start
void qdl_file_opener_open(QdlFileOpener *fo, const char *enc, IOContext *ioc, WorkbookView *wbv, GsfInput *input);

QdlFileSaver *qdl_file_saver_new(const char *id, const char *extension, const char *description, SaverFormatLevel level,
                                 QdlFileSaveFunc save_func);
void qdl_file_saver_setup(QdlFileSaver *fs, const char *id, const char *extension, const char *description,
                          SaverFormatLevel level, QdlFileSaveFunc save_func);
void qdl_file_saver_set_save_scope(QdlFileSaver *fs, SaveScope scope);
void qdl_file_saver_set_keeps_values(QdlFileSaver *fs, bool keeps_values);
void qdl_file_saver_set_overwrite_files(QdlFileSaver *fs, bool overwrite);
const char *qdl_file_saver_get_id(const QdlFileSaver *fs);
const char *qdl_file_saver_get_mime_type(const QdlFileSaver *fs);
const char *qdl_file_saver_get_extension(const QdlFileSaver *fs);
const char *qdl_file_saver_get_description(const QdlFileSaver *fs);
SaveScope qdl_file_saver_get_save_scope(const QdlFileSaver *fs);
SaverFormatLevel qdl_file_saver_get_format_level(const QdlFileSaver *fs);
// After an error the output has one too, so that closing it leaves the old file as it was. Its text is empty when the
// saver didn't say what went wrong.
void qdl_file_saver_save(QdlFileSaver *fs, IOContext *ioc, const WorkbookView *wbv, GsfOutput *output);

// The registry holds a reference to each. Priorities go from 0 to 100; the highest is asked first.
void qdl_file_opener_register(QdlFileOpener *fo, int priority);
void qdl_file_opener_unregister(QdlFileOpener *fo);
void qdl_file_saver_register(QdlFileSaver *fs);
void qdl_file_saver_register_as_default(QdlFileSaver *fs, int priority);
void qdl_file_saver_unregister(QdlFileSaver *fs);
const std::vector<QdlFileOpener *> &get_file_openers();
const std::vector<QdlFileSaver *> &get_file_savers();  // the newest first
QdlFileOpener *qdl_file_opener_for_id(const char *id); // these: or null
QdlFileSaver *qdl_file_saver_for_id(const char *id);
QdlFileSaver *qdl_file_saver_for_mime_type(const char *mime_type);
QdlFileSaver *qdl_file_saver_for_file_name(const char *file_name);
QdlFileSaver *qdl_file_saver_get_default();

// Progress over the cells of a workbook that is written; each is told with workbook_io_progress_update.
void workbook_io_progress_set(IOContext *ioc, const Workbook *wb, int step);

// The URI with the extension it should have; false when it has another one.
bool qdl_vrfy_uri_ext(const char *std_ext, const char *uri, std::string *new_uri);
