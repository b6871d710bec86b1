// The desktop's session: at logout a person is asked what to do with unsaved workbooks, and at the next login those that
// were saved in the native format come back.
//
// Without a session manager nothing of this happens. The questions are asked by the floor of the windows.

#pragma once

#include "core/workbook/workbook.h"

struct WorkbookControl;

enum SessionAnswer {
    SESSION_SAVE,
    SESSION_DO_NOT_SAVE,
    SESSION_DO_NOT_SAVE_ANY, // offered while other workbooks follow
    SESSION_DO_NOT_LOG_OUT
};

// What windows do for the session.
struct SessionWindows {
    bool (*is_window)(const WorkbookControl *wbc);
    void (*stop_editing)(WorkbookControl *wbc); // the text being typed is dropped
    SessionAnswer (*ask)(WorkbookControl *wbc, const char *question, const char *explanation, bool offer_none);
    bool (*save)(WorkbookControl *wbc); // false when it failed or the person gave up
};
void qdl_session_set_windows(const SessionWindows &windows);

void qdl_session_init(const char *program_path); // the path is kept as it is given
void qdl_session_shutdown();
