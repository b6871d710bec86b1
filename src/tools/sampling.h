// Takes some of the values of each variable, at random or regularly.

#pragma once

#include "tools/data_set.h"

struct SamplingToolSpecs : AnalysisToolSpecs {
    bool periodic = false;
    int size = 1;   // of a random sample; or the period: every so many values one is taken
    int number = 1; // of samples of each variable

    // Drawn once, so that a redo brings back the same.
    struct Sample {
        std::string label;
        std::vector<double> values;
        SharedFormat format;
    };
    std::vector<Sample> samples;
};

Outcome analysis_tool_sampling_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                      std::string *descriptor);
