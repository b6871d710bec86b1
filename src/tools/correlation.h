// How strongly variables go together: a table with one figure for each pair.

#pragma once

#include "tools/tool_table.h"

// Their parameters are an AnalysisToolSpecs.
Outcome analysis_tool_correlation_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                         std::string *descriptor);
Outcome analysis_tool_covariance_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                        std::string *descriptor);
