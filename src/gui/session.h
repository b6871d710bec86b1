// The desktop's session: at logout a person is asked what to do with unsaved workbooks, and at the next login those that
// were saved in the native format come back.
//
// Without a session manager nothing of this happens. The questions are asked by the floor of the windows.

#pragma once

#include "core/workbook/workbook.h"

// What windows do for the session.
struct SessionWindows {
    bool (*may_close)(); // asks what to do with unsaved changes; false when the person wants to stay
    void (*close)();     // all of them, without a question
};
void qdl_session_set_windows(const SessionWindows &windows);

void qdl_session_init(const char *program_path); // the path is kept as it is given
void qdl_session_shutdown();
