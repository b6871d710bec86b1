// Consolidation: several tables become one, whose cells are formulas over the cells that belong together. Those stand at the
// same place of each table, or under the same labels.

#pragma once

#include "core/value/value.h"
#include "tools/dao.h"

struct QdlConsolidate {
    std::string function; // a worksheet function's name
    std::vector<GlobalRange> src;
    bool left_labels = false; // in the first column of each source
    bool top_labels = false;  // in its first row
    bool copy_labels = false; // into the output
    bool is_empty = false;    // found by the engine: no source has anything, or a label where it should
};

// Its parameters are a QdlConsolidate.
Outcome tool_consolidate_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step, std::string *descriptor);
