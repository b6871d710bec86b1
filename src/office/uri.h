// Files and URIs. Every document is named by a URI.
//
// Local files are reached directly and all others through GIO. A written file takes the place of the old one only when
// its stream is closed without an error: `gsf_output_set_error` before the close leaves the old file as it was. Streams
// belong to the caller, who releases them with g_object_unref. A file of this machine then stands on the disk, where a power
// cut can't take it any more.

#pragma once

#include <gsf/gsf.h>

#include <optional>
#include <string>
#include <vector>

// The file that a URI names, or none when it is not on this machine.
std::optional<std::string> ov_filename_from_uri(const char *uri);

// The "file:" URI of a file name. A relative name starts at the current directory.
std::optional<std::string> ov_filename_to_uri(const char *filename);

// The URI for what a person gave on a command line: a file name or a URI.
std::optional<std::string> ov_shell_arg_to_uri(const char *arg);

// The last part of a URI, and what stands before it, as a person reads them. None when they are not readable as UTF-8.
// `brief` shows a local directory as a plain path.
std::optional<std::string> ov_basename_from_uri(const char *uri);
std::optional<std::string> ov_dirname_from_uri(const char *uri, bool brief);

// What a person reads behind the last part where others of these files have the same one: " (~/2026)". Else nothing.
std::string ov_folder_among(const std::string &uri, const std::vector<std::string> &files);

// The whole of it as people write it: the path of a file on this machine, else the URI.
std::string ov_uri_shown(const char *uri);

// Opens a URI for reading. Null on a failure, which `err` receives where it is given. The stream's name is a name or
// URI that `ov_shell_arg_to_uri` leads back to the same file.
GsfInput *ov_file_open(const char *uri, GError **err);

// The same for writing.
GsfOutput *ov_file_create(const char *uri, GError **err);

// Tells one state of a file from another: it changes with every writing. Empty when there is no file.
std::string ov_file_stamp(const char *uri);
int64_t ov_file_time(const char *uri); // when it was written, in microseconds since 1970; 0 when there is none

// Whether two URIs lead to one file that is there, as a link and its target do.
bool ov_is_same_file(const char *a, const char *b);

// The URIs of a text/uri-list, as it is dropped onto a window.
std::vector<std::string> ov_file_split_uris(const char *data);

// Writes every byte but ASCII letters, digits and - . _ @ as %XX, and the reverse. None for an empty text and for a %
// that no two hexadecimal digits follow.
std::optional<std::string> ov_url_encode(const char *text);
std::optional<std::string> ov_url_decode(const char *text);
