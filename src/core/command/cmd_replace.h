// Searching and replacing texts, in cells and comments.

#pragma once

#include "core/command/command.h"
#include "core/sheet/search.h"

// The request must have been verified.
Outcome cmd_search_replace(WorkbookControl *wbc, Sheet *sheet, const SearchReplace &sr);
