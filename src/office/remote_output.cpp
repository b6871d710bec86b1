/*
 * Gathers everything written to a GsfOutput in memory and hands it to GIO in one go at the end.
 * Writes land in `content` at the stream's current offset, closing passes the buffer to `send`,
 * and a failure there becomes the stream's own error. `remote_output_new` asks about the place
 * first, so that an unreachable one is noticed before anything is written.
 */
#include "office/remote_output.h"

#include "base/object.h"
#include "base/own.h"

#include <gsf/gsf-output-impl.h>

#include <string>

namespace
{
struct RemoteOutputFields {
    Ref<GFile> file;
    std::string content;
};
struct RemoteOutput : GsfOutput, RemoteOutputFields {};
struct RemoteOutputClass : GsfOutputClass {};
} // namespace

static gboolean remote_output_write(GsfOutput *output, size_t count, const guint8 *data)
{
    // After a seek the offset may lie inside the buffer or beyond it. Three bytes at offset 10 of
    // a 4-byte buffer make it 13 long, with zeros at 4 to 9; at offset 1 they overwrite and the
    // length stays 4.
    std::string &content = static_cast<RemoteOutput *>(output)->content;
    const size_t start = gsf_output_tell(output);
    if (content.size() < start + count)
        content.resize(start + count);
    content.replace(start, count, reinterpret_cast<const char *>(data), count);
    return TRUE;
}

static bool send(const RemoteOutput *output, GError **err)
{
    Ref stream(g_file_replace(output->file.get(), nullptr, FALSE, G_FILE_CREATE_NONE, nullptr, err));
    if (!stream)
        return false;
    auto *to = G_OUTPUT_STREAM(stream.get());
    if (g_output_stream_write_all(to, output->content.data(), output->content.size(), nullptr, nullptr, err))
        return g_output_stream_close(to, nullptr, err);
    Ref cancelled(g_cancellable_new()); // closing like this keeps the old file
    g_cancellable_cancel(cancelled.get());
    g_output_stream_close(to, cancelled.get(), nullptr);
    return false;
}

static gboolean remote_output_close(GsfOutput *output)
{
    if (gsf_output_error(output))
        return FALSE;
    GError *err = nullptr;
    if (send(static_cast<RemoteOutput *>(output), &err))
        return TRUE;
    Owned<GError, g_error_free> error(err);
    return gsf_output_set_error(output, error->code, "%s", error->message);
}

static GType remote_output_get_type()
{
    static const GType type = object_class_register<RemoteOutput, RemoteOutputFields, RemoteOutputClass>(
        "OvRemoteOutput", GSF_OUTPUT_TYPE, [](RemoteOutputClass *klass) {
            klass->Write = remote_output_write;
            // Moving needs no work, since the next write asks for the offset itself.
            klass->Seek = [](GsfOutput *, gsf_off_t, GSeekType) -> gboolean { return TRUE; };
            klass->Close = remote_output_close;
        });
    return type;
}

GsfOutput *remote_output_new(const char *uri, GError **err)
{
    Ref file(g_file_new_for_uri(uri));
    GError *problem = nullptr;
    Ref info(g_file_query_info(file.get(), G_FILE_ATTRIBUTE_STANDARD_TYPE, G_FILE_QUERY_INFO_NONE, nullptr, &problem));
    // A file that isn't there yet is no failure: its error is dropped below and `err` stays
    // untouched.
    if (problem && !g_error_matches(problem, G_IO_ERROR, G_IO_ERROR_NOT_FOUND)) {
        g_propagate_error(err, problem);
        return nullptr;
    }
    g_clear_error(&problem);
    auto *output = static_cast<RemoteOutput *>(g_object_new(remote_output_get_type(), nullptr));
    output->file = std::move(file);
    return output;
}
