// Sorting cells.

#pragma once

#include "core/command/command.h"
#include "core/sheet/sort.h"

Outcome cmd_sort(WorkbookControl *wbc, SortData data);
