// The command that moves and sizes sheet objects, and that makes new ones.

#pragma once

#include "base/outcome.h"

#include <vector>

struct SheetObject;
struct SheetObjectAnchor;
struct WorkbookControl;

// The anchors are the objects' other places: new ones for a drag, the old ones when the objects have already moved. With
// `objects_created` the objects are new and already on the sheet; undo takes them away.
Outcome cmd_objects_move(WorkbookControl *wbc, const std::vector<SheetObject *> &objects,
                         std::vector<SheetObjectAnchor> anchors, bool objects_created, const char *name);
