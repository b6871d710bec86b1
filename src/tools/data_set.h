// The numbers of a tool's variables, for tools that compute their results themselves.

#pragma once

#include "tools/tool_table.h"

struct DataSet {
    std::vector<double> values;
    std::vector<int> places; // of the values among the range's cells, from 0 on behind the label
    std::string label;
    std::vector<int> missing; // positions in `values` where a cell holds no number: there stands a 0
};

enum MissingNumbers { SKIP_MISSING, KEEP_MISSING };

// Row by row. The first cell names the variable when `has_label`; when that is empty, or without it, `name` does.
DataSet data_set_read(const GlobalRange &r, MissingNumbers missing, bool has_label, std::string name);
std::vector<DataSet> data_set_list_read(const std::vector<GlobalRange> &ranges, int group_by, MissingNumbers missing,
                                        bool has_labels);
bool data_set_list_has_missing(const std::vector<DataSet> &sets);
