// The desktop's session: at logout a person is asked what to do with unsaved workbooks, and at the next login those that
// were saved in the native format come back.
//
// Without a session manager nothing of this happens.

#pragma once

void qdl_session_init(const char *program_path); // the path is kept as it is given
void qdl_session_shutdown();
