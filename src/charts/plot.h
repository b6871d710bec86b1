// Plots: what draws a chart's series. A plot tells its axes the range of its data, and the chart how many elements it
// shows.
//
// The kinds of plots come from modules. Each derives a class from OvgPlot, fills the operations, and names as its
// `view_type` a class derived from OvgPlotView, which draws it (charts/view.h, charts/renderer.h). The module registers it in
// `plugin_init`, and its description offers it as plot_registry.h says.

#pragma once

#include "charts/axis_type.h"
#include "charts/data.h"
#include "charts/object.h"
#include "charts/style.h"
#include "charts/view.h"

#include <array>
#include <functional>

struct OvgAxis;
struct OvgPlot;
struct OvgPlotType;
struct OvgSeries;

// The two agree with PlotDimension of the core, which cuts a selection into series.
enum OvgDimPriority {
    OVG_DIM_REQUIRED,
    OVG_DIM_OPTIONAL,
    OVG_DIM_ERRORS,
    OVG_DIM_HIDDEN /* not in the series' editor */
};
// Where the points stand is each series' own matter, but a new one begins where the first one's do.
enum OvgDimKind { OVG_DIM_LABEL, OVG_DIM_INDEX, OVG_DIM_VALUE, OVG_DIM_MATRIX };

struct OvgSeriesDimDesc {
    const char *name; // to be translated
    OvgDimPriority priority;
    bool is_shared; // one data object serves all series of the plot
    OvgDimKind val_type;
};

struct OvgPlotDesc {
    unsigned num_series_min, num_series_max;
    OvgStylePart style_fields; // that its series use
    unsigned num_dim;
    const OvgSeriesDimDesc *dim; // stays as long as the class
};

// The range of a plot's data on one axis. Categories count from 0: n of them reach from -0.5 to n - 0.5, or from 0 to n when
// they are centred on the ticks.
struct OvgPlotBoundInfo {
    double minimum, maximum;                 // at first the largest double and its negative: no data
    double logical_minimum, logical_maximum; // beyond which the axis doesn't go by itself; NaN: none
    bool is_discrete;                        // categories
    bool center_on_ticks;                    // of categories: on the ticks rather than between them
    OvFormat *fmt;                           // borrowed; null at first. A plot sets it only then
};

// Called with an element's index in the chart, its style and its name. False: no more are wanted.
using OvgElemFunc = std::function<bool(unsigned index, OvgStyle *style, const char *name)>;

struct OvgPlotFields {
    std::vector<OvgSeries *> series;                        // not owned; in the order of the children
    unsigned full_cardinality = 0, visible_cardinality = 0; // elements, and those in legends
    bool cardinality_valid = true;
    unsigned index_num = 0;                          // of its first element in the chart
    bool vary_style_by_element = false;              // property, persistent
    std::array<OvgAxis *, OVG_AXIS_TYPES> axis = {}; // not owned; null where it has none
    OvgPlotDesc desc = {};                           // a copy of its class's
};
struct OvgPlot : OvgObject, OvgPlotFields {};

struct OvgPlotClass : OvgObjectClass {
    OvgPlotDesc desc;
    GType series_type;                                              // 0: OvgSeries
    OvgAxisSet (*axis_set_pref)(const OvgPlot *plot);               // null: none
    bool (*axis_set_is_valid)(const OvgPlot *plot, OvgAxisSet set); // null: only the empty set
    bool (*axis_set_assign)(OvgPlot *plot, OvgAxisSet set);         // after it got its axes; null: as above
    // Fills in the range; of categories it gives the labels, which stay the plot's, or null.
    OvData *(*axis_get_bounds)(OvgPlot *plot, OvgAxisType type, OvgPlotBoundInfo *bounds);
    bool (*supports_vary_style_by_element)(const OvgPlot *plot); // null: it does
    // Null: its series, or their points.
    bool (*foreach_elem)(OvgPlot *plot, bool only_visible, const OvgElemFunc &func);
};

struct OvgPlotView : OvgView {};
struct OvgPlotViewClass : OvgViewClass {};

G_BEGIN_DECLS

GType ovg_plot_get_type(); // both are abstract
GType ovg_plot_view_get_type();
inline bool IS_OVG_PLOT(const void *object)
{
    return object_is_a(object, ovg_plot_get_type());
}

OvgPlot *ovg_plot_new_by_type(const OvgPlotType *type); // with its properties set; the caller owns it, or null
bool ovg_plot_make_similar(OvgPlot *dst, const OvgPlot *src);
OvgSeries *ovg_plot_new_series(OvgPlot *plot); // a new child, or null
const OvgPlotDesc *ovg_plot_description(const OvgPlot *plot);
const std::vector<OvgSeries *> &ovg_plot_get_series(const OvgPlot *plot);

void ovg_plot_request_cardinality_update(OvgPlot *plot);
void ovg_plot_get_cardinality(OvgPlot *plot, unsigned *full, unsigned *visible); // each may be null
// Read the cardinality first. False: `func` had enough.
bool ovg_plot_foreach_elem(OvgPlot *plot, bool only_visible, const OvgElemFunc &func);
bool ovg_plot_supports_vary_style_by_element(const OvgPlot *plot);

OvgAxisSet ovg_plot_axis_set_pref(const OvgPlot *plot);
bool ovg_plot_axis_set_is_valid(const OvgPlot *plot, OvgAxisSet set);
bool ovg_plot_axis_set_assign(OvgPlot *plot, OvgAxisSet set);
void ovg_plot_axis_clear(OvgPlot *plot, unsigned filter);          // bit n: its axis of the type n
OvgAxis *ovg_plot_get_axis(const OvgPlot *plot, OvgAxisType type); // or null
void ovg_plot_set_axis(OvgPlot *plot, OvgAxis *axis);              // in place of its axis of that type, if it has one
OvData *ovg_plot_get_axis_bounds(OvgPlot *plot, OvgAxisType type, OvgPlotBoundInfo *bounds);

G_END_DECLS
