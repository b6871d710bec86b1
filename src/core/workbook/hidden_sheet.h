// Whoever leads people to a place in another sheet asks first whether they can see it. A hidden sheet has no tab: what is typed
// there would go where nobody looks. Nor does anybody look into a row that a filter hides.

#pragma once

#include "core/value/range.h"

struct WorkbookControl;

// They say so when it is hidden.
bool sheet_can_be_shown(WorkbookControl *wbc, const Sheet *sheet);
bool range_can_be_shown(WorkbookControl *wbc, const Sheet *sheet, const Range &range);
// Whether a tool may try values in the cells: what a filter hides isn't meant. It says so when some are hidden.
bool range_is_all_seen(WorkbookControl *wbc, const Sheet *sheet, const Range &range);
