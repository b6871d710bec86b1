// Whoever leads people to a place in another sheet asks first whether they can see it. A hidden sheet has no tab: what is typed
// there would go where nobody looks.

#pragma once

struct Sheet;
struct WorkbookControl;

bool sheet_can_be_shown(WorkbookControl *wbc, const Sheet *sheet); // says so when it is hidden
