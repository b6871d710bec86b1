// A stream that writes a file through GIO, as a whole or not at all.
//
// What is written is collected and sent when the stream is closed. A stream with an error sends nothing.

#pragma once

#include <gio/gio.h>
#include <gsf/gsf.h>

// A new stream, which belongs to the caller. Null when the place can't be reached; `err` then tells why.
GsfOutput *remote_output_new(const char *uri, GError **err);
