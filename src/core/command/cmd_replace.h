// Searching and replacing texts, in cells and comments.

#pragma once

#include "base/outcome.h"
#include "core/value/position.h"

struct SearchReplace;
struct WorkbookControl;

// The request must have been verified.
Outcome cmd_search_replace(WorkbookControl *wbc, Sheet *sheet, const SearchReplace &sr);
