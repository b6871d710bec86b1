// Fits a variable by a sum of others, each with a coefficient of its own, and tells how good that is.

#pragma once

#include "core/numeric/regression.h"
#include "tools/tool_table.h"

#include <memory>

struct RegressionToolSpecs : AnalysisToolSpecs { // the input: what the fit is made of
    GlobalRange y_input = {};
    double alpha = 0.05; // 1 less the confidence level
    bool intercept = true;

    // What the engine has found. `err`: 2 when it has told why there is nothing, 7 when the variables differ in size.
    std::vector<std::string> names;   // of the input
    std::vector<double> coefficients; // the constant, then one for each
    std::shared_ptr<const RegressionStat> stat;
    int observations = 0;
    double multiple_r = 0; // NaN when there is none
    bool is_doubtful = false;
};

extern const char regression_size_err[]; // to be translated

Outcome analysis_tool_regression_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                        std::string *descriptor);
