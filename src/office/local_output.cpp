/*
 * A libgsf output stream that writes into a FileSuccessor and lets it take the old file's place
 * only when everything went well. local_output_new begins the successor and opens a buffered
 * stream on it. libgsf then reaches the write, seek and close functions through the class table.
 * Close flushes the stream, looks for errors and only then makes the exchange; a failure sets the
 * error on the output object instead.
 */
#include "office/local_output.h"

#include "base/file_successor.h"
#include "base/object.h"
#include "base/own.h"

#include <gsf/gsf-output-impl.h>

#include <cerrno>
#include <cstdio>
#include <unistd.h>

namespace
{
struct LocalOutputFields {
    std::string filename;
    std::unique_ptr<FileSuccessor> successor;
    Owned<FILE, fclose> stream; // collects small pieces; writes to a descriptor of its own
};
struct LocalOutput : GsfOutput, LocalOutputFields {};
struct LocalOutputClass : GsfOutputClass {};
} // namespace

static gboolean fail(GsfOutput *output)
{
    return gsf_output_set_error(output, errno, "%s", g_strerror(errno));
}

static gboolean local_output_write(GsfOutput *output, size_t count, const guint8 *data)
{
    FILE *stream = static_cast<LocalOutput *>(output)->stream.get();
    // A short count is a failure too, as is a stream that fdopen couldn't open.
    return stream && fwrite(data, 1, count, stream) == count ? TRUE : fail(output);
}

static gboolean local_output_seek(GsfOutput *output, gsf_off_t offset, GSeekType whence)
{
    static constexpr int ways[] = {SEEK_CUR, SEEK_SET, SEEK_END}; // as GSeekType counts them
    FILE *stream = static_cast<LocalOutput *>(output)->stream.get();
    return stream && fseeko(stream, offset, ways[whence]) == 0 ? TRUE : fail(output);
}

static gboolean local_output_close(GsfOutput *output)
{
    auto *local = static_cast<LocalOutput *>(output);
    const std::unique_ptr<FileSuccessor> successor = std::move(local->successor);
    // Released from its owner because the result of fclose matters: it flushes the last buffered
    // bytes, and a full disk may show only then.
    FILE *stream = local->stream.release();
    const bool is_whole = stream && fclose(stream) == 0;
    // An error from an earlier write or seek stands, and the successor goes without taking the
    // place.
    if (gsf_output_error(output))
        return FALSE;
    if (!is_whole)
        return fail(output);
    GError *err = nullptr;
    if (successor->take_place(&err))
        return TRUE;
    const OwnedGError error(err);
    return gsf_output_set_error(output, error->code, "%s", error->message);
}

static GType local_output_get_type()
{
    static const GType type = object_class_register<LocalOutput, LocalOutputFields, LocalOutputClass>(
        "OvLocalOutput", GSF_OUTPUT_TYPE, [](LocalOutputClass *klass) {
            klass->Write = local_output_write;
            klass->Seek = local_output_seek;
            klass->Close = local_output_close;
        });
    return type;
}

GsfOutput *local_output_new(const char *filename, GError **err)
{
    std::unique_ptr<FileSuccessor> successor = FileSuccessor::begin(filename, err);
    if (!successor)
        return nullptr;
    auto *output = static_cast<LocalOutput *>(g_object_new(local_output_get_type(), nullptr));
    // fclose closes the descriptor it works on, so the stream gets a duplicate and the successor
    // keeps its own.
    output->stream.reset(fdopen(dup(successor->file()), "wb"));
    output->successor = std::move(successor);
    output->filename = filename;
    gsf_output_set_name_from_filename(output, filename);
    return output;
}

bool IS_LOCAL_OUTPUT(const void *object)
{
    return object_is_a(object, local_output_get_type());
}

bool local_output_replaces_file(const GsfOutput *output)
{
    return g_file_test(static_cast<const LocalOutput *>(output)->filename.c_str(), G_FILE_TEST_EXISTS);
}
