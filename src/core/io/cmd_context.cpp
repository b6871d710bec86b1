/*
 * Dispatches reports to whatever object implements the context interface, and supplies one
 * implementation that prints to standard error. The public calls check the object, look up its
 * table of operations and skip an entry that is null. The helpers for particular kinds of errors
 * build a temporary GError with its own domain and send it through the general error call, so an
 * implementation needs just one handler for them.
 */
#include "core/io/cmd_context.h"

#include "base/text.h"

#include <glib/gi18n-lib.h>

#include <cstdio>

GType qdl_cmd_context_get_type()
{
    // The static local registers the type once, on the first call; GObject refuses a second
    // registration under the same name.
    static const GType type = g_type_register_static_simple(
        G_TYPE_INTERFACE, "QdlCmdContext", sizeof(QdlCmdContextIface), nullptr, 0, nullptr, GTypeFlags(0));
    return type;
}

static const QdlCmdContextIface *operations(QdlCmdContext *cc)
{
    // The lookup gives null for a class without the interface, so callers check the object before
    // they use the result.
    return static_cast<const QdlCmdContextIface *>(
        g_type_interface_peek(object_class<GTypeClass>(cc), qdl_cmd_context_get_type()));
}

char *qdl_cmd_context_get_password(QdlCmdContext *cc, const char *filename)
{
    g_return_val_if_fail(IS_QDL_CMD_CONTEXT(cc), nullptr);
    const auto ask = operations(cc)->get_password;
    return ask ? ask(cc, filename) : nullptr;
}

void qdl_cmd_context_set_sensitive(QdlCmdContext *cc, bool sensitive)
{
    g_return_if_fail(IS_QDL_CMD_CONTEXT(cc));
    if (const auto set = operations(cc)->set_sensitive)
        set(cc, sensitive);
}

void cmd_context_progress_set(QdlCmdContext *cc, float fraction)
{
    g_return_if_fail(IS_QDL_CMD_CONTEXT(cc));
    if (const auto set = operations(cc)->progress_set)
        set(cc, fraction);
}

void cmd_context_progress_message_set(QdlCmdContext *cc, const char *msg)
{
    g_return_if_fail(IS_QDL_CMD_CONTEXT(cc));
    // Implementations get a blank instead of null, and needn't test for it.
    if (const auto set = operations(cc)->progress_message_set)
        set(cc, msg ? msg : " ");
}

void qdl_cmd_context_error(QdlCmdContext *cc, const GError *err)
{
    g_return_if_fail(IS_QDL_CMD_CONTEXT(cc));
    if (const auto report = operations(cc)->error)
        report(cc, err);
}

void qdl_cmd_context_error_info(QdlCmdContext *cc, const ErrorInfo *error)
{
    g_return_if_fail(IS_QDL_CMD_CONTEXT(cc));
    if (const auto report = operations(cc)->error_info)
        report(cc, error);
}

// Each use defines a function whose own name becomes the text of its quark. The quark table keeps
// the pointer, which is fine for a literal that lives as long as the program.
#define ERROR_DOMAIN(name)                                             \
    GQuark name()                                                      \
    {                                                                  \
        static const GQuark quark = g_quark_from_static_string(#name); \
        return quark;                                                  \
    }
ERROR_DOMAIN(qdl_error_invalid)
ERROR_DOMAIN(qdl_error_calc)
ERROR_DOMAIN(qdl_error_array)
ERROR_DOMAIN(qdl_error_export)
ERROR_DOMAIN(qdl_error_import)
ERROR_DOMAIN(qdl_error_system)

static void report(QdlCmdContext *cc, GQuark domain, int code, const char *msg)
{
    // The error lives on the stack and borrows its message; the cast only satisfies the field's
    // type. A handler that wants to keep either must copy it, and must not free them.
    const GError error = {domain, code, const_cast<char *>(msg ? msg : "")};
    qdl_cmd_context_error(cc, &error);
}

void qdl_cmd_context_error_calc(QdlCmdContext *cc, const char *msg)
{
    report(cc, qdl_error_calc(), 0, msg);
}

void qdl_cmd_context_error_export(QdlCmdContext *cc, const char *msg)
{
    report(cc, qdl_error_export(), 0, msg);
}

void qdl_cmd_context_error_import(QdlCmdContext *cc, const char *msg)
{
    report(cc, qdl_error_import(), 0, msg);
}

void qdl_cmd_context_error_system(QdlCmdContext *cc, const char *msg)
{
    report(cc, qdl_error_system(), 0, msg);
}

void qdl_cmd_context_error_invalid(QdlCmdContext *cc, const char *msg, const char *val)
{
    // The temporary string lasts until the call returns, which covers the whole report. With
    // "name" and "x" the text is "Invalid name : 'x'". Both arguments go to %s and should not be
    // null.
    report(cc, qdl_error_invalid(), 0, text_printf("Invalid %s : '%s'", msg, val).c_str());
}

void qdl_cmd_context_error_splits_array(QdlCmdContext *cc, const Range *array)
{
    // The code tells the two cases apart: 1 when the message names the range, 0 when it doesn't.
    if (array)
        report(cc, qdl_error_array(), 1, text_printf(_("Would split array %s"), range_name(array)).c_str());
    else
        report(cc, qdl_error_array(), 0, _("Would split an array"));
}

namespace
{
struct CmdContextStderrFields {
    int status = 0;
};
} // namespace

struct CmdContextStderr : GObject, CmdContextStderrFields {};

namespace
{
struct CmdContextStderrClass : GObjectClass {};
} // namespace

static GType cmd_context_stderr_get_type()
{
    // The interface is added before the type is returned, so no instance can exist without it.
    static const GType type = [] {
        const GType registered = object_class_register<CmdContextStderr, CmdContextStderrFields, CmdContextStderrClass>(
            "CmdContextStderr", G_TYPE_OBJECT, nullptr);
        // Only the two error operations are filled in. Passwords, sensitivity and progress stay
        // null, and the public calls then do nothing or give null.
        object_class_implement<QdlCmdContextIface>(
            registered, qdl_cmd_context_get_type(), [](QdlCmdContextIface *iface) {
                iface->error = [](QdlCmdContext *cc, const GError *err) {
                    fprintf(stderr, "Error: %s\n", err->message);
                    reinterpret_cast<CmdContextStderr *>(cc)->status = -1;
                };
                // The status becomes -1 whatever the severity, so a tree that holds only warnings
                // counts as a failure here too.
                iface->error_info = [](QdlCmdContext *cc, const ErrorInfo *error) {
                    error_info_print(error);
                    reinterpret_cast<CmdContextStderr *>(cc)->status = -1;
                };
            });
        return registered;
    }();
    return type;
}

static bool IS_COMMAND_CONTEXT_STDERR(const CmdContextStderr *ccs)
{
    return object_is_a(ccs, cmd_context_stderr_get_type());
}

CmdContextStderr *cmd_context_stderr_new()
{
    return static_cast<CmdContextStderr *>(g_object_new(cmd_context_stderr_get_type(), nullptr));
}

int cmd_context_stderr_get_status(const CmdContextStderr *ccs)
{
    // An object of the wrong type gives -1, the same answer as after an error.
    g_return_val_if_fail(IS_COMMAND_CONTEXT_STDERR(ccs), -1);
    return ccs->status;
}

void cmd_context_stderr_set_status(CmdContextStderr *ccs, int status)
{
    g_return_if_fail(IS_COMMAND_CONTEXT_STDERR(ccs));
    // Reports only ever set -1, so this is the way back to 0 when one context serves several
    // operations.
    ccs->status = status;
}
