// Command contexts: whoever runs an operation hands one in, and the operation reports through it. Windows, the contexts of
// reading and writing files, and standard error implement it. An operation that a context leaves out does nothing.

#pragma once

#include "base/object.h"
#include "core/io/error_info.h"
#include "core/value/range.h"

struct QdlCmdContext; // any object that implements the interface

struct QdlCmdContextIface : GTypeInterface {
    char *(*get_password)(QdlCmdContext *cc, const char *filename); // for g_free; null when there is none
    void (*set_sensitive)(QdlCmdContext *cc, bool sensitive);
    void (*progress_set)(QdlCmdContext *cc, float fraction);
    void (*progress_message_set)(QdlCmdContext *cc, const char *msg);
    void (*error)(QdlCmdContext *cc, const GError *err);
    void (*error_info)(QdlCmdContext *cc, const ErrorInfo *error);
};

GType qdl_cmd_context_get_type();
inline bool IS_QDL_CMD_CONTEXT(const void *object)
{
    return object_is_a(object, qdl_cmd_context_get_type());
}
// An object that implements the interface, seen as a context; null gives null.
inline QdlCmdContext *QDL_CMD_CONTEXT(void *object)
{
    return static_cast<QdlCmdContext *>(object);
}

char *qdl_cmd_context_get_password(QdlCmdContext *cc, const char *filename);
void qdl_cmd_context_set_sensitive(QdlCmdContext *cc, bool sensitive);
void cmd_context_progress_set(QdlCmdContext *cc, float fraction);
void cmd_context_progress_message_set(QdlCmdContext *cc, const char *msg);
void qdl_cmd_context_error(QdlCmdContext *cc, const GError *err);
void qdl_cmd_context_error_info(QdlCmdContext *cc, const ErrorInfo *error);

// The kinds of errors.
GQuark qdl_error_invalid();
GQuark qdl_error_calc();
GQuark qdl_error_array();
GQuark qdl_error_export();
GQuark qdl_error_import();
GQuark qdl_error_system();

void qdl_cmd_context_error_calc(QdlCmdContext *cc, const char *msg);
void qdl_cmd_context_error_export(QdlCmdContext *cc, const char *msg);
void qdl_cmd_context_error_import(QdlCmdContext *cc, const char *msg);
void qdl_cmd_context_error_system(QdlCmdContext *cc, const char *msg);
void qdl_cmd_context_error_invalid(QdlCmdContext *cc, const char *msg, const char *val);
void qdl_cmd_context_error_splits_array(QdlCmdContext *cc, const Range *array); // null: some array

// Writes to standard error and remembers that there was an error.
struct CmdContextStderr;
CmdContextStderr *cmd_context_stderr_new();
int cmd_context_stderr_get_status(const CmdContextStderr *ccs); // 0, or -1 after an error
void cmd_context_stderr_set_status(CmdContextStderr *ccs, int status);
