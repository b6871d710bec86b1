// What a person types into the box beside the edit line.

#pragma once

struct WorkbookControl;

// Goes where the text says, and is then true; or defines it as a name of the selection.
bool wb_control_parse_and_jump(WorkbookControl *wbc, const char *text);
