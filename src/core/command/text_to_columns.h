// Divides the selected column of texts into several, as a person asks for it in the text wizard.

#pragma once

struct QdlCmdContext;
struct WorkbookControl;

void stf_text_to_columns(WorkbookControl *wbc, QdlCmdContext *cc); // the results go to the right of the column
