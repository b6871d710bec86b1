/*
 * A GObject that answers as a command context and keeps what it is told in its fields, for a test
 * to read afterwards. Fill puts the recording functions into the interface, and record leads each
 * of them back to the object.
 */
#include "support/recording_context.h"

static RecordingContext *record(QdlCmdContext *cc)
{
    // The two types are unrelated in C++, but GObject passes the instance itself as the interface
    // pointer, so the address is the same.
    return reinterpret_cast<RecordingContext *>(cc);
}

static void fill(QdlCmdContextIface *iface)
{
    iface->get_password = [](QdlCmdContext *cc, const char *) -> char * {
        // An empty password answers null. Otherwise each call hands out a new copy, and the field
        // stays untouched.
        return record(cc)->password.empty() ? nullptr : g_strdup(record(cc)->password.c_str());
    };
    iface->set_sensitive = [](QdlCmdContext *cc, bool sensitive) { record(cc)->sensitive.push_back(sensitive); };
    iface->progress_set = [](QdlCmdContext *cc, float fraction) { record(cc)->progress.push_back(fraction); };
    iface->progress_message_set = [](QdlCmdContext *cc, const char *msg) { record(cc)->messages.push_back(msg); };
    iface->error = [](QdlCmdContext *cc, const GError *err) {
        record(cc)->errors.push_back(err->message);
        // Code and domain are overwritten by each GError, while the messages add up. The
        // error_info function below leaves both as they were.
        record(cc)->last_code = err->code;
        record(cc)->last_domain = err->domain;
    };
    iface->error_info = [](QdlCmdContext *cc, const ErrorInfo *error) {
        record(cc)->errors.push_back(error_text(error));
    };
}

static GType recording_context_get_type()
{
    // A type name can be registered only once in a process, so the static keeps the result for
    // later calls.
    static const GType type = [] {
        const GType registered = object_class_register<RecordingContext, RecordingContextFields, RecordingContextClass>(
            "RecordingContext", G_TYPE_OBJECT, nullptr);
        object_class_implement<QdlCmdContextIface>(registered, qdl_cmd_context_get_type(), fill);
        return registered;
    }();
    return type;
}

Ref<RecordingContext> recording_context_new()
{
    return Ref(static_cast<RecordingContext *>(g_object_new(recording_context_get_type(), nullptr)));
}

std::string error_text(const ErrorInfo *error)
{
    std::string text = error->msg.value_or(""), details;
    for (const OwnedError &detail : error->details)
        details += (details.empty() ? "" : ", ") + error_text(detail.get());
    // "Load" with the details "a" and "b" becomes "Load (a, b)", and without a message of its own
    // "(a, b)". Details with details nest their brackets, since each goes through this function.
    return details.empty() ? text : text + (text.empty() ? "(" : " (") + details + ")";
}
