// What the kinds of plots in this module share.

#pragma once

#include "charts/axis.h"
#include "charts/chart.h"
#include "charts/renderer.h"
#include "charts/series.h"

#include <span>

// The numbers of a dimension, read at once; none when it holds no vector of numbers.
std::span<const double> series_numbers(const OvgSeries *series, int dim);
OvDataVector *series_vector(const OvgSeries *series, int dim); // or null

// Whether the plot's axis is one on which nothing stands at or below zero.
bool is_logarithmic(const OvgPlot *plot, OvgAxisType type);

// For the update of a series class: says how many points there are, and has axes and legend follow.
void series_updated(OvgSeries *series, size_t points);

// The number format that the data prefers. Of several ones the axis has the first, but percentages and times only where nothing
// else is on it: 14,000 would be 1400000%.
void bounds_take_format(OvgPlotBoundInfo *bounds, const OvgSeries *series, int dim);

// Series that have a label for each value. Each kind of plot registers a class of its own, once: files name it.
enum { LABELS, VALUES };
extern const OvgSeriesDimDesc labels_and_values[2];
GType labelled_series_register(const char *name);

// A point with a look of its own. Its editor says which one it is, and lets people choose another.
GType styled_point_get_type();

// Keeps the style of a series' points on a renderer, and looks up another one only where a point differs.
class StyledPoints {
public:
    StyledPoints(OvgRenderer *renderer, const OvgSeries *series);
    ~StyledPoints();
    StyledPoints(const StyledPoints &) = delete;
    const OvgStyle *use(unsigned point); // draw it next
    bool may_differ() const { return all_differ || !ovg_series_get_overrides(series).empty(); }

private:
    OvgRenderer *renderer;
    const OvgSeries *series;
    const bool all_differ;
    OvgStyle *current; // which the renderer holds
};

GType bar_col_plot_get_type();
GType pie_plot_get_type();
GType xy_plot_get_type();
