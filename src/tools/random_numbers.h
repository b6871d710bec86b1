// Fills columns with random numbers of a distribution.

#pragma once

#include "tools/tool_table.h"

struct RandomDistribution {
    const char *name;
    // What its parameters are called, with their keys; null: it has no such parameter. All three texts are to be translated.
    const char *par1_label, *par2_label;
    bool (*accepts)(double par1, double par2);
    double (*draw)(double par1, double par2);
    bool par1_is_range = false; // a discrete distribution: a column of values, and beside it their probabilities
    bool par2_is_count = false; // a whole number of at least 1
    bool draws_int = false;
};

const std::vector<RandomDistribution> &random_distributions(); // in the order in which they are offered

struct RandomToolSpecs {
    const RandomDistribution *distribution;
    double par1 = 0, par2 = 0;
    GlobalRange table = {};       // the range, where the first parameter is one
    int variables = 1, count = 1; // columns and rows

    // Set by the engine. A redo writes the same numbers again.
    std::vector<OwnedValue> values;
    std::vector<double> cumulative; // probabilities
    std::vector<double> drawn;      // column by column; of a discrete distribution places in `values`
};

Outcome tool_random_engine(AnalysisOutput *dao, void *specs, AnalysisEngineStep step, std::string *descriptor);
