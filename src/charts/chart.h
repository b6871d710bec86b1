// One chart: its plots and the axes that they share, legend, titles and background. It counts the elements of all its
// plots, each of which gets a number, by which the theme colours it.

#pragma once

#include "charts/axis_type.h"
#include "charts/plot.h"
#include "charts/styled_object.h"

struct OvgAxis;
struct OvgGrid;

struct OvgChartFields {
    std::vector<OvgPlot *> plots;                           // not owned; in the order of the children
    unsigned full_cardinality = 0, visible_cardinality = 0; // elements of all plots, and those in legends
    unsigned notified_full = 0, notified_visible = 0;       // what "notify::cardinality-valid" last told of
    bool cardinality_valid = true;
    unsigned x = 0, y = 0, cols = 0, rows = 0;  // its cells in the graph's grid
    OvgGrid *grid = nullptr;                    // not owned
    std::vector<OvgAxis *> axes;                // not owned; the newest first
    OvgAxisSet axis_set = OVG_AXIS_SET_UNKNOWN; // as the first plot prefers; unknown without one
};
struct OvgChart : OvgOutlinedObject, OvgChartFields {};
struct OvgChartClass : OvgOutlinedObjectClass {};

G_BEGIN_DECLS

GType ovg_chart_get_type();
inline bool IS_OVG_CHART(const void *object)
{
    return object_is_a(object, ovg_chart_get_type());
}

// False: it has none.
bool ovg_chart_get_position(const OvgChart *chart, unsigned *x, unsigned *y, unsigned *cols, unsigned *rows);
void ovg_chart_set_position(OvgChart *chart, unsigned x, unsigned y, unsigned cols, unsigned rows);

void ovg_chart_get_cardinality(OvgChart *chart, unsigned *full, unsigned *visible); // each may be null
void ovg_chart_request_cardinality_update(OvgChart *chart);
void ovg_chart_foreach_elem(OvgChart *chart, bool only_visible, const OvgElemFunc &func); // read the cardinality first

const std::vector<OvgPlot *> &ovg_chart_get_plots(const OvgChart *chart);
OvgAxisSet ovg_chart_axis_set(const OvgChart *chart);
bool ovg_chart_axis_set_is_valid(const OvgChart *chart, OvgAxisSet axis_set); // for all plots
// Adds and removes axes; false when a plot refuses.
bool ovg_chart_axis_set_assign(OvgChart *chart, OvgAxisSet axis_set);
std::vector<OvgAxis *> ovg_chart_get_axis(const OvgChart *chart, OvgAxisType type);
OvgGrid *ovg_chart_get_grid(const OvgChart *chart); // or null
void ovg_chart_drop_grid(OvgChart *chart);          // for a chart that was restored without one

G_END_DECLS
