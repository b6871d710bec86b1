// The context of reading or writing one file: it collects the errors and warnings, which its owner shows at the end, and
// turns the work done into progress.

#pragma once

#include "base/own.h"
#include "core/io/cmd_context.h"

#include <utility>
#include <vector>

enum QdlProgressHelper {
    QDL_PROGRESS_HELPER_NONE,
    QDL_PROGRESS_HELPER_COUNT,
    QDL_PROGRESS_HELPER_VALUE,
    QDL_PROGRESS_HELPER_WORKBOOK
};

struct IOContextFields {
    Ref<GObject> impl; // the wrapped command context, or null
    OwnedError info;   // what was collected
    bool error_occurred = false, warning_occurred = false;
    std::vector<std::pair<float, float>> progress_ranges; // the innermost last
    float progress_min = 0, progress_max = 1;
    double last_progress = -1;
    double last_time = 0; // seconds
    struct {
        QdlProgressHelper type = QDL_PROGRESS_HELPER_NONE;
        int total = 1, last = 0, current = 0, step = 0;
    } helper;
};
struct IOContext : GObject, IOContextFields {};
struct IOContextClass : GObjectClass {
    void (*set_num_files)(IOContext *ioc, int count);
    void (*processing_file)(IOContext *ioc, const char *name);
};

GType io_context_get_type();
inline bool IS_IO_CONTEXT(const void *object)
{
    return object_is_a(object, io_context_get_type());
}

IOContext *quadrel_io_context_new(QdlCmdContext *cc); // wraps `cc` and takes a reference

// An error once reported stays one, whatever warnings follow.
void quadrel_io_error_info_set(IOContext *ioc, OwnedError error);
void quadrel_io_error_string(IOContext *ioc, const char *str);
void quadrel_io_error_push(IOContext *ioc, OwnedError error); // the new top; what was there becomes its detail
void quadrel_io_error_unknown(IOContext *ioc);
void quadrel_io_error_display(IOContext *ioc);
void quadrel_io_error_clear(IOContext *ioc);
bool quadrel_io_error_occurred(const IOContext *ioc);
bool quadrel_io_warning_occurred(const IOContext *ioc);
void qdl_io_warning(IOContext *ioc, const char *fmt, ...) __attribute__((format(printf, 2, 3)));
void qdl_io_warning_varargs(IOContext *ioc, const char *fmt, va_list args);
void qdl_io_warning_unknown_font(IOContext *ioc, const char *font_name);
void qdl_io_warning_unknown_function(IOContext *ioc, const char *func_name);
void qdl_io_warning_unsupported_feature(IOContext *ioc, const char *feature);

// Showing progress also lets the windows repaint.
void io_progress_message(IOContext *ioc, const char *msg); // null: none
void io_progress_update(IOContext *ioc, double fraction);  // of the current range
void io_progress_range_push(IOContext *ioc, double min, double max);
void io_progress_range_pop(IOContext *ioc);
void io_progress_unset(IOContext *ioc);
void value_io_progress_set(IOContext *ioc, int total, int step);
void value_io_progress_update(IOContext *ioc, int value);
void count_io_progress_set(IOContext *ioc, int total, int step);
void count_io_progress_update(IOContext *ioc, int inc);
void workbook_io_progress_update(IOContext *ioc, int inc);                           // begun by file/file_format.h
void io_progress_start(IOContext *ioc, QdlProgressHelper type, int total, int step); // for these helpers

void qdl_io_context_set_num_files(IOContext *ioc, int count);
void qdl_io_context_processing_file(IOContext *ioc, const char *name);
