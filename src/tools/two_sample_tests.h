// Tests whether the means or the variances of two samples differ. Each writes a table with a column for each sample; the later
// rows are computed from the earlier ones, so they follow the data.

#pragma once

#include "tools/tool_table.h"

struct TwoSampleSpecs {
    std::vector<GlobalRange> variables; // two; the engines cut whole columns to what is filled
    bool labels = false;                // the first cell of each is its name
    double alpha = 0.05;

    // For tests of means: their difference that is to be refuted, and for the z-test the variances of both populations.
    double mean_diff = 0;
    double known_variances[2] = {};
};

// What remains of a variable without its name: it goes along the longer side. Both ranges must have more than that cell.
GlobalRange two_sample_values(const GlobalRange &variable, bool labels);

Outcome analysis_tool_ztest_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step, std::string *descriptor);
Outcome analysis_tool_ttest_paired_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                          std::string *descriptor);
Outcome analysis_tool_ttest_eqvar_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                         std::string *descriptor);
Outcome analysis_tool_ttest_neqvar_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                          std::string *descriptor);
Outcome analysis_tool_ftest_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step, std::string *descriptor);
