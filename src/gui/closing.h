// Closing windows, and the questions before: about what is being typed, and about unsaved changes.

#pragma once

#include "gui/workbook_control_gui.h"

enum CloseResult {
    CLOSE_KEPT,       // by the person, or because a question is open already
    CLOSE_DONE,       // the workbook's reference was released
    CLOSE_WAS_CLEAN,  // and nothing was done
    CLOSE_SAVE_ALL,   // done; the caller saves the others without asking
    CLOSE_DISCARD_ALL // done; the caller drops the others
};

// Whether the window must stay. Asks what has to be asked; the window's "delete-event" and the action Close end here.
bool wbcg_close_control(WorkbookControlGUI *wbcg);

CloseResult wbcg_close_if_user_permits(WorkbookControlGUI *wbcg, WorkbookView *wbv, bool close_clean, bool exiting,
                                       bool ask_user);

// Ends the program, unless the person keeps a workbook. What is being typed in any window counts as done.
void wbcg_quit(WorkbookControlGUI *wbcg);

// Tells of a value that validation refuses, and asks what to do with it.
ValidationStatus wbcg_validation_msg(WorkbookControl *wbc, ValidationStyle style, const char *title, const char *msg);
