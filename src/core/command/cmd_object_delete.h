// The command that deletes sheet objects.

#pragma once

#include "base/outcome.h"

#include <vector>

struct SheetObject;
struct WorkbookControl;

// `name` is what the undo list shows; null for the usual one.
Outcome cmd_objects_delete(WorkbookControl *wbc, const std::vector<SheetObject *> &objects, const char *name);
