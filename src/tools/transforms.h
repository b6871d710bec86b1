// Tools that turn each variable into columns of new numbers, which stand beside the points that they belong to.

#pragma once

#include "tools/data_set.h"

#include <complex>

struct TransformSpecs : AnalysisToolSpecs {
    std::vector<DataSet> data; // of the variables, set like them
};

struct MovingAverageToolSpecs : TransformSpecs {
    int interval = 3; // how many numbers an average is of
    bool std_errors = false;
};

struct ExpSmoothingToolSpecs : TransformSpecs {
    double damp_fact = 0.2; // 0 forecasts the last number again, 1 the first one for ever
    bool std_errors = false;
};

struct RankingToolSpecs : TransformSpecs {
    bool av_ties = false; // equal numbers share the mean of their ranks; otherwise all have the best
};

struct FourierToolSpecs : TransformSpecs {
    bool inverse = false;
};

Outcome analysis_tool_moving_average_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                            std::string *descriptor);
Outcome analysis_tool_exponential_smoothing_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                                   std::string *descriptor);
Outcome analysis_tool_ranking_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                     std::string *descriptor);
Outcome analysis_tool_fourier_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step,
                                     std::string *descriptor);

// Of as many numbers as a power of two. The coefficients are divided by that count, and the inverse gives the numbers back.
std::vector<std::complex<double>> fourier_transform(const std::vector<std::complex<double>> &numbers, bool inverse);
