// The command that writes, changes and removes the comment of a cell.

#pragma once

#include "base/outcome.h"
#include "core/value/position.h"

struct WorkbookControl;

// An empty text removes the comment.
Outcome cmd_set_comment(WorkbookControl *wbc, Sheet *sheet, const CellPos *pos, const char *new_text);
