// A stream that writes a file of this machine, as a whole or not at all.

#pragma once

#include <gsf/gsf.h>

// A new stream, which belongs to the caller. The old file is replaced when the stream is closed without an error. Null
// when the place can't be written to; `err` then tells why.
GsfOutput *local_output_new(const char *filename, GError **err);
bool IS_LOCAL_OUTPUT(const void *object);
bool local_output_replaces_file(const GsfOutput *output); // whatever its name says, which may be another place
