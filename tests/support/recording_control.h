// A control in place of a window: it remembers what the model told it, and answers what a test wants.

#pragma once

#include "core/workbook/workbook_control.h"

#include <string>
#include <vector>

struct RecordingControlFields {
    std::vector<std::string> calls;  // "sheet_focus Sheet2", in order
    std::vector<std::string> errors; // what commands reported
    ValidationStatus validation_answer = VALIDATION_STATUS_INVALID_DISCARD;
    bool claims_selection = true;

    bool was_told(const std::string &call) const;
};
struct RecordingControl : WorkbookControl, RecordingControlFields {};

RecordingControl *recording_control_new(); // not yet attached to a view
