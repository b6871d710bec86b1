// The command that lays a sheet object above or below others.

#pragma once

#include "base/outcome.h"

struct SheetObject;
struct WorkbookControl;

enum CmdObjectRaiseSelector {
    CMD_OBJECT_PULL_TO_FRONT,
    CMD_OBJECT_PULL_FORWARD,
    CMD_OBJECT_PUSH_BACKWARD,
    CMD_OBJECT_PUSH_TO_BACK
};
Outcome cmd_object_raise(WorkbookControl *wbc, SheetObject *so, CmdObjectRaiseSelector dir);
