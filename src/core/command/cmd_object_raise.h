// The command that lays sheet objects above or below others.

#pragma once

#include "base/outcome.h"

#include <vector>

struct SheetObject;
struct WorkbookControl;

enum CmdObjectRaiseSelector {
    CMD_OBJECT_PULL_TO_FRONT,
    CMD_OBJECT_PULL_FORWARD,
    CMD_OBJECT_PUSH_BACKWARD,
    CMD_OBJECT_PUSH_TO_BACK
};
// Objects of one sheet, which keep their order among each other.
Outcome cmd_object_raise(WorkbookControl *wbc, const std::vector<SheetObject *> &objects, CmdObjectRaiseSelector dir);
