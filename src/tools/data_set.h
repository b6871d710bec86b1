// The numbers of a tool's variables, for tools that compute their results themselves.

#pragma once

#include "base/own.h"
#include "core/format/format.h"
#include "tools/tool_table.h"

using SharedFormat = Counted<StyleFormat, style_format_ref, style_format_unref>;

struct DataSet {
    std::vector<double> values;
    std::vector<int> places; // of the values among the range's cells, from 0 on behind the label
    std::string label;
    SharedFormat format; // how its first number is shown; null: in no particular way
    // Likewise, in which any of them can be shown with its decimals, and their mean; and the distance between two: for dates, days.
    SharedFormat mean_format, distance_format;
    std::vector<int> missing; // positions in `values` where a cell holds no number: there stands a 0
};

enum MissingNumbers { SKIP_MISSING, KEEP_MISSING };

// Row by row. The first cell names the variable when `has_label`; when that is empty, or without it, `name` does.
DataSet data_set_read(const GlobalRange &r, MissingNumbers missing, bool has_label, std::string name);
// Results that are of the same kind as the numbers look like them.
void dao_set_format_of(AnalysisOutput *dao, int col1, int row1, int col2, int row2, const SharedFormat &format);
std::vector<DataSet> data_set_list_read(const AnalysisToolSpecs &specs, MissingNumbers missing); // of the variables
bool data_set_list_has_missing(const std::vector<DataSet> &sets);
