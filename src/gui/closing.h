// The way out of a window, for Close and the frame's button, for Quit, and for the desktop's logout: first the question
// whether it may go, then its end.
//
// The question stores what is being typed, and asks about unsaved changes of workbooks that nobody would show afterwards.
// Nothing has ended or is lost until all is answered. The end is the destruction of the window, which takes its view and its
// workbook along where it was the last to show them.

#pragma once

#include "base/outcome.h"
#include "gui/workbook_control_gui.h"

// May this window go? Refused by the person, by a text that can't be stored, while something is at work for the window, and
// while a question is open already.
Outcome wbcg_close_control(WorkbookControlGUI *wbcg);

// The same for all windows, which then end together. This one asks the questions.
Outcome wbcg_quit(WorkbookControlGUI *wbcg);

// And for the desktop's logout, which ends the program afterwards.
Outcome wbcg_may_log_out();

// Without a question. Unsaved workbooks are discarded first; saved ones that had followed their changes are saved without them.
void wbcg_close_all();
