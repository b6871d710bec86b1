// Where an analysis tool writes its results: an area of a sheet, and what is done with that area.

#pragma once

#include "core/value/range.h"

#include <functional>

struct WorkbookControl;

enum AnalysisOutputKind {
    DAO_NEW_SHEET,
    DAO_NEW_WORKBOOK,
    DAO_RANGE,
    DAO_IN_PLACE // over the input
};

struct AnalysisOutput {
    AnalysisOutputKind kind = DAO_NEW_SHEET;
    Sheet *sheet = nullptr; // null until the tool has made it
    int start_col = 0, cols = SHEET_MAX_COLS;
    int start_row = 0, rows = SHEET_MAX_ROWS;
    int offset_col = 0, offset_row = 0; // of what is written next, within the area
    bool autofit = true;                // the columns, when all is written
    bool clear = true;                  // what is there before
    bool retain_format = false, retain_comments = false;
    bool put_formulas = false;       // else their values stay
    WorkbookControl *wbc = nullptr;  // the window in which the tool runs; a new workbook brings its own
    bool done = false;               // the results are written
    bool has_known_size = false;     // the tool has said how much room it needs
    bool covers_input = false;       // the results would take the place of what they are computed from
    bool passes_over_hidden = false; // the tool leaves alone what a filter hides; otherwise it is refused there
    bool lacks_room = false;         // several cells were chosen, and the results need more
    // Asked where results would be left out, or replace more than was chosen; may be empty.
    std::function<bool(const char *question)> ask = {};
};

void dao_load_from_value(AnalysisOutput *dao, const Value *output_range); // its area becomes that range of cells
void dao_autofit_columns(const AnalysisOutput *dao); // none below the standard width; they grow with what comes later
