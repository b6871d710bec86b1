// Counts how many numbers of each variable fall into each of a list of bins.

#pragma once

#include "tools/data_set.h"

#include <optional>

struct HistogramBin {
    double limit = 0;             // the greatest number that belongs to it
    std::vector<int> counts = {}; // of each variable
    std::string label = {};
    bool strict = false;     // the limit itself doesn't belong to it
    bool text_label = false; // it is called by its label, not by its limit
};

enum HistogramError { HISTOGRAM_BAD_BINS = 1, HISTOGRAM_BAD_BOUNDS };

// `err` is a HistogramError.
struct HistogramToolSpecs : AnalysisToolSpecs {
    // Given bins: a row for each, with its limit and perhaps its name before that.
    std::optional<GlobalRange> bin;
    bool bin_labels = false;
    // Otherwise `n` bins of equal width are made, over all numbers or between these.
    int n = 0;
    std::optional<double> max, min;

    bool pareto = false; // the most frequent bin comes first
    bool percentage = false, cumulative = false;

    // Set like the variables.
    std::vector<DataSet> data;
    std::vector<HistogramBin> bins;
};

Outcome analysis_tool_histogram_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                       std::string *descriptor);
