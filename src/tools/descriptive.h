// What can be said about each variable by itself: mean, spread, shape and extremes.

#pragma once

#include "tools/tool_table.h"

struct DescriptiveToolSpecs : AnalysisToolSpecs {
    // The tables that are wanted; they stand one below the other.
    bool summary = false, mean_confidence = false, kth_largest = false, kth_smallest = false;
    bool median_ss = false; // the median for data that were rounded to classes
    double confidence = 0.95;
    int k_largest = 1, k_smallest = 1;
};

Outcome analysis_tool_descriptive_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                         std::string *descriptor);
