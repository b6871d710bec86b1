// Which of the selected cells become which data of a chart's series.
//
// A series has the same dimensions throughout a plot: labels, values and so on. The selected ranges are cut into lines: columns, or
// rows where they are wider than high. What a line holds, and what follows it, says whether it names the points or has their values
// (the table of rules in the source), and it goes to the next dimension that can take it.

#pragma once

#include "core/value/position.h"

#include <climits>
#include <optional>
#include <vector>

struct SheetView;

enum PlotDimensionPriority { PLOT_DIMENSION_REQUIRED, PLOT_DIMENSION_OPTIONAL, PLOT_DIMENSION_ERRORS };
enum PlotDimensionKind { PLOT_DIMENSION_LABEL, PLOT_DIMENSION_INDEX, PLOT_DIMENSION_VALUE, PLOT_DIMENSION_MATRIX };

struct PlotDimension {
    PlotDimensionPriority priority;
    PlotDimensionKind kind;
    bool is_shared = false; // the first series has the data of all
};

struct PlotSeries {
    std::optional<CellPos> name;            // the header cell that names it
    std::vector<std::optional<Range>> data; // for each dimension
};

// At least one series, which may be empty.
std::vector<PlotSeries> sv_selection_to_series(const SheetView *sv, const std::vector<PlotDimension> &dimensions,
                                               size_t most_series = INT_MAX);
