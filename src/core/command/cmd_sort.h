// Sorting cells.

#pragma once

#include "base/outcome.h"

// Declares the sorting command; a caller needs SortData complete, as it goes by value.
struct SortData;
struct WorkbookControl;

Outcome cmd_sort(WorkbookControl *wbc, SortData data);
