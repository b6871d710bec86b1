// A renderer without a screen: every character is 6 wide and 10 high, a unit is a point. It writes down what it is told to
// draw, one line each:
//     polygon 0,0 0,80 100,80 100,0 0,0
//     path 10,70 90,70
//     text 50,72 "Sales"
//     marker 20,30
//     clip 0,0 100x80 / unclip
// And a plot to draw with it: a path through the values of each series, over X and Y axes.

#pragma once

#include "charts/chart.h"
#include "charts/renderer.h"

#include <string>
#include <vector>

struct StubRendererFields {
    std::vector<std::string> drawn;
};
struct StubRenderer : OvgRenderer, StubRendererFields {};

Ref<StubRenderer> stub_renderer(OvgGraph *graph);
// Updates, lays out and draws the graph in an area of that size; gives what was drawn, a line each.
std::string stub_draw(StubRenderer *renderer, double w, double h);

// A graph with one chart.
struct StubChart {
    StubChart();

    OvgObject *add(const char *role) { return ovg_object_add_by_name(chart, role, nullptr); }
    OvgObject *add_title(const char *text); // to the chart
    OvgPlot *add_plot();
    OvgSeries *add_series(OvgPlot *plot, std::vector<double> values);
    OvgAxis *axis(OvgAxisType type) const;
    std::string draw(double w, double h); // stub_draw, with a renderer that stays

    Ref<OvgGraph> graph;
    OvgChart *chart;
    Ref<StubRenderer> renderer;

private:
    std::vector<std::unique_ptr<std::vector<double>>> values; // of the series
};

// "StubPlot": the dimension 0 are labels, shared and optional, 1 the values, 2 optional. Up to 100 series.
GType stub_plot_get_type();
void stub_plot_offer(); // in the catalogue, as the types "First" and "Second" of the family "Stub"
