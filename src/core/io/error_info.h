// Trees of messages: what went wrong, with details, for a person to read.
//
// A node without a message only holds its details; attached to another, it dissolves into them.

#pragma once

#include <cstdarg>
#include <memory>
#include <optional>
#include <string>
#include <vector>

enum ErrorInfoSeverity { QDL_WARNING = 1, QDL_ERROR = 2 };

struct ErrorInfo;
using OwnedError = std::unique_ptr<ErrorInfo>;

struct ErrorInfo {
    std::optional<std::string> msg;
    ErrorInfoSeverity severity = QDL_ERROR;
    std::vector<OwnedError> details;
};

OwnedError error_info_new_str(const char *msg); // null: a node without a message
OwnedError error_info_new_printf(const char *msg_format, ...) __attribute__((format(printf, 1, 2)));
OwnedError error_info_new_vprintf(ErrorInfoSeverity severity, const char *msg_format, va_list args);
OwnedError error_info_new_str_with_details(const char *msg, OwnedError details);
OwnedError error_info_new_str_with_details_list(const char *msg, std::vector<OwnedError> details);
OwnedError error_info_new_from_error_list(std::vector<OwnedError> errors); // null when there are none
OwnedError error_info_new_from_errno();

void error_info_add_details(ErrorInfo *error, OwnedError details); // null: nothing
void error_info_add_details_list(ErrorInfo *error, std::vector<OwnedError> details);
void error_info_print(const ErrorInfo *error); // to standard error
