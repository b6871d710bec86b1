// A command context that writes down what it is told, as a person would read it.

#pragma once

#include "base/own.h"
#include "core/io/cmd_context.h"

#include <string>
#include <vector>

struct RecordingContextFields {
    std::vector<std::string> errors;   // "message", or of a tree "message (detail, detail)"
    std::vector<std::string> messages; // of progress
    std::vector<float> progress;
    std::vector<bool> sensitive;
    std::string password; // its answer, unless empty
    int last_code = 0;    // of the last error, and its kind
    GQuark last_domain = 0;
};
struct RecordingContext : GObject, RecordingContextFields {};
struct RecordingContextClass : GObjectClass {};

Ref<RecordingContext> recording_context_new();

// A tree of errors in one line.
std::string error_text(const ErrorInfo *error);
