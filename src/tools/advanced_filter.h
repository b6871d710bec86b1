// The advanced filter: the records of a table that meet criteria standing in other cells. The table's first row names its
// fields, and so does that of the criteria; every row of criteria below is an alternative.

#pragma once

#include "core/command/cmd_analysis.h"

// The first ones have stable numbers.
enum AdvancedFilterResult {
    FILTER_DONE = 0,
    FILTER_INVALID_CRITERIA = 2, // they name a field that the table doesn't have
    FILTER_NO_RECORDS = 3,
    FILTER_OVERLAP, // the copy would stand on the table or the criteria
    FILTER_REFUSED  // the person knows why
};

// Copies the records as values, with the header; in place it hides the others. `unique_only`: of records that read the same, the
// first.
AdvancedFilterResult advanced_filter(WorkbookControl *wbc, const std::shared_ptr<AnalysisOutput> &dao,
                                     GlobalRange database, GlobalRange criteria, bool unique_only);
