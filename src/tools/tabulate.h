// Tabulation: what a formula gives for every combination of some inputs. The results stand in new sheets.

#pragma once

#include "core/value/position.h"

#include <functional>
#include <vector>

struct WorkbookControl;

enum TabulationMode {
    TABULATION_VISUAL,     // a table with the first two inputs along its edges, on a sheet for each value of the third
    TABULATION_COORDINATES // a row for each combination: the inputs, and the result after them
};

struct TabulatedInput {
    EvalPos cell;                  // a constant stands there
    double minimum, maximum, step; // a step above 0
};

struct TabulationSpecs {
    EvalPos result;                     // the formula's cell
    std::vector<TabulatedInput> inputs; // the last one turns fastest
    TabulationMode mode;
};

// At least 1, and no more than a sheet has rows.
int tabulation_count(const TabulatedInput &input);

// Answers where the new sheets are, the newest first. The inputs hold afterwards what they held before. `progress` is told what
// part is done, from 0 to 1.
std::vector<int> do_tabulation(WorkbookControl *wbc, const TabulationSpecs &specs,
                               const std::function<void(double)> &progress);
