// Analysis of variance: whether the means of several groups differ by more than chance, by one factor or by two.

#pragma once

#include "tools/data_set.h"

struct AnovaSingleToolSpecs : AnalysisToolSpecs { // a group for each variable
    double alpha = 0.05;
};

// The levels of one factor are the columns of the input, those of the other its rows, or blocks of `replication` rows.
struct AnovaTwoFactorToolSpecs {
    int err = 0; // 3 to 6, for anova_complaint
    GlobalRange input = {};
    bool labels = false; // the first row and the first column name the levels
    double alpha = 0.05;
    int replication = 1;

    // What the engine has read.
    std::vector<std::string> row_labels, col_labels;
    std::vector<std::vector<std::vector<double>>> cells; // the observations by row and column
    SharedFormat format, sum_format;
};

std::string anova_complaint(const AnovaTwoFactorToolSpecs &specs);

Outcome analysis_tool_anova_single_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                          std::string *descriptor);
Outcome analysis_tool_anova_two_factor_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                              std::string *descriptor);
