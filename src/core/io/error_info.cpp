/*
 * Builds trees of messages, joins them and prints them indented. Ownership moves with each node:
 * whatever is attached belongs to its new parent. The constructors that take details go through
 * error_info_add_details, which skips null and replaces a node without a message by its children.
 */
#include "core/io/error_info.h"

#include "base/own.h"

#include <cerrno>
#include <cstdio>
#include <iterator>

OwnedError error_info_new_str(const char *msg)
{
    auto error = std::make_unique<ErrorInfo>();
    // Null and "" differ: an empty text is still a message, and prints as a line of its own.
    if (msg)
        error->msg = msg;
    return error;
}

OwnedError error_info_new_vprintf(ErrorInfoSeverity severity, const char *msg_format, va_list args)
{
    g_return_val_if_fail(severity >= QDL_WARNING, nullptr);
    g_return_val_if_fail(severity <= QDL_ERROR, nullptr);
    OwnedError error = error_info_new_str(OwnedText(g_strdup_vprintf(msg_format, args)).get());
    // The basic constructor leaves the severity at QDL_ERROR, so it is set afterwards.
    error->severity = severity;
    return error;
}

OwnedError error_info_new_printf(const char *msg_format, ...)
{
    va_list args;
    va_start(args, msg_format);
    OwnedError error = error_info_new_vprintf(QDL_ERROR, msg_format, args);
    va_end(args);
    return error;
}

OwnedError error_info_new_str_with_details(const char *msg, OwnedError details)
{
    OwnedError error = error_info_new_str(msg);
    error_info_add_details(error.get(), std::move(details));
    return error;
}

OwnedError error_info_new_str_with_details_list(const char *msg, std::vector<OwnedError> details)
{
    OwnedError error = error_info_new_str(msg);
    error_info_add_details_list(error.get(), std::move(details));
    return error;
}

OwnedError error_info_new_from_error_list(std::vector<OwnedError> errors)
{
    if (errors.empty())
        return nullptr;
    // A single error is handed back itself, without a node around it.
    if (errors.size() == 1)
        return std::move(errors.front());
    return error_info_new_str_with_details_list(nullptr, std::move(errors));
}

OwnedError error_info_new_from_errno()
{
    // This reads `errno` as it is now, so call it before anything else can change it.
    return error_info_new_str(g_strerror(errno));
}

void error_info_add_details(ErrorInfo *error, OwnedError details)
{
    g_return_if_fail(error != nullptr);
    if (!details)
        return;
    if (details->msg)
        error->details.push_back(std::move(details));
    else
        std::move(details->details.begin(), details->details.end(), std::back_inserter(error->details));
}

void error_info_add_details_list(ErrorInfo *error, std::vector<OwnedError> details)
{
    for (OwnedError &detail : details)
        error_info_add_details(error, std::move(detail));
}

static void print(const ErrorInfo *error, int indent)
{
    if (error->msg) {
        fprintf(stderr, "%*s%c %s\n", indent, "", error->severity == QDL_WARNING ? 'W' : 'E', error->msg->c_str());
        // Only a printed message indents what follows, so the children of a bare node stand at its
        // own level.
        indent += 2;
    }
    for (const OwnedError &detail : error->details)
        print(detail.get(), indent);
}

void error_info_print(const ErrorInfo *error)
{
    g_return_if_fail(error != nullptr);
    print(error, 0);
}
