// Risk simulation: a model whose inputs are left to chance is calculated many times, and what its cells then held is summed up.
// Several rounds serve to compare: formulas read the sheet's `simulation_round`.

#pragma once

#include "core/value/value.h"
#include "tools/data_set.h"

#include <functional>

// Of one variable in one round. Some figures don't exist for every list of numbers.
struct SimulationStats {
    double minimum, mean, maximum, range;
    std::optional<double> median, mode, stddev, variance, skewness, kurtosis;
    std::optional<double> confidence, lower_limit, upper_limit; // of the mean, at 95 %
};

struct SimulationRun {
    GlobalRange outputs, inputs; // the cells of these are the variables, column by column
    int first_round, last_round; // from 0
    int iterations;              // of each round
    double max_time;             // in seconds

    // What came out. The outputs stand before the inputs.
    std::vector<std::string> names;
    std::vector<SharedFormat> formats, distance_formats; // of the variables' numbers, and of what lies between these
    std::vector<std::vector<SimulationStats>> stats;     // of each round, then of each variable

    int round_count() const { return last_round - first_round + 1; }
};

// Runs the model and writes a report, which can be undone. Null, or what went wrong, translated. Afterwards the cells are
// calculated once more. `progress` is told what part of the time is over, from 0 to 1.
const char *simulation_tool(WorkbookControl *wbc, const std::shared_ptr<AnalysisOutput> &dao,
                            const std::shared_ptr<SimulationRun> &run, const std::function<void(double)> &progress);
