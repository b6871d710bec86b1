// Series: the data that a plot draws together, in the dimensions that the plot describes; the dimension -1 is its name.
// Single points of a series may look different: each such point is an OvgSeriesElement below it.

#pragma once

#include "charts/dataset.h"
#include "charts/plot.h"
#include "charts/styled_object.h"

struct OvgSeriesElement;

struct OvgSeriesFields {
    int index = -1; // among the chart's elements: picks its colours
    bool index_is_manual = false;
    bool is_valid = false; // it has all required data
    bool needs_recalc = false;
    OvgPlot *plot = nullptr;                   // not owned
    std::vector<OvgDatasetElement> values;     // the first is the name; allocated once, when it gets its plot
    bool has_legend = true;                    // property "has-legend", persistent
    unsigned num_elements = 0;                 // points; set by the update of the plot's series class
    std::vector<OvgSeriesElement *> overrides; // not owned; by their index
};
struct OvgSeries : OvgStyledObject, OvgSeriesFields {};
struct OvgSeriesClass : OvgStyledObjectClass {
    GType element_type;                                // of its points; 0: they can't differ
    void (*dim_changed)(OvgSeries *series, int dim_i); // may be null
    // May be null.
    void (*populate_editor)(OvgSeries *series, GtkWidget *notebook, OvgDataAllocator *dalloc, QdlCmdContext *cc);
};

struct OvgSeriesElementFields {
    int index = 0; // of the point, counted with those that are left out; property, persistent
};
struct OvgSeriesElement : OvgStyledObject, OvgSeriesElementFields {};
struct OvgSeriesElementClass : OvgStyledObjectClass {
    GtkWidget *(*gtk_editor)(OvgSeriesElement *element, QdlCmdContext *cc); // may be null
};

G_BEGIN_DECLS

GType ovg_series_get_type();
GType ovg_series_element_get_type();
inline bool IS_OVG_SERIES(const void *object)
{
    return object_is_a(object, ovg_series_get_type());
}
inline bool IS_OVG_SERIES_ELEMENT(const void *object)
{
    return object_is_a(object, ovg_series_element_get_type());
}

OvgPlot *ovg_series_get_plot(const OvgSeries *series); // or null
bool ovg_series_is_valid(const OvgSeries *series);
bool ovg_series_has_legend(const OvgSeries *series);
unsigned ovg_series_num_elements(const OvgSeries *series);
const std::vector<OvgSeriesElement *> &ovg_series_get_overrides(const OvgSeries *series);
OvgSeriesElement *ovg_series_get_element(const OvgSeries *series, int index); // or null
// The same for one of the points that are drawn.
OvgSeriesElement *ovg_series_get_override(const OvgSeries *series, unsigned point);

OvDataScalar *ovg_series_get_name(const OvgSeries *series);      // borrowed, or null
void ovg_series_set_name(OvgSeries *series, OvDataScalar *name); // these take over the reference
void ovg_series_set_dim(OvgSeries *series, int dim_i, OvData *value);
void ovg_series_check_validity(OvgSeries *series);

void ovg_series_set_index(OvgSeries *series, int index, bool is_manual); // negative: no longer manual
// How a point is drawn: as the series, unless it is one of the overrides; in colours of its own when the plot varies them. The
// caller owns it. Whoever draws many asks only for overrides and where colours vary.
OvgStyle *ovg_series_point_style(const OvgSeries *series, unsigned point);
int ovg_series_get_valid_element_index(const OvgSeries *series, int old_index, int desired_index);

G_END_DECLS
