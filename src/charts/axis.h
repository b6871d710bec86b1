// Axes: they gather the ranges of the plots that use them, choose bounds and steps unless a person has, and tell where on
// the page a value lies.
//
// The dimensions of its data are the five bounds that a person may fix (OvgAxisElem).

#pragma once

#include "charts/axis_type.h"
#include "charts/dataset.h"
#include "charts/number_format.h"
#include "charts/styled_object.h"

#include <cfloat>

struct OvgAxis;
struct OvgAxisScale;
struct OvgPlot;

// On the side of the smaller or the larger values of the axis that it crosses.
enum OvgAxisPosition { OVG_AXIS_AT_LOW = -1, OVG_AXIS_IN_MIDDLE = 0, OVG_AXIS_AT_HIGH = 1 };

enum OvgAxisElem {
    AXIS_ELEM_MIN,
    AXIS_ELEM_MAX,
    AXIS_ELEM_MAJOR_TICK,
    AXIS_ELEM_MINOR_TICK,
    AXIS_ELEM_CROSS_POINT,
    AXIS_ELEM_MAX_ENTRY
};

enum OvgAxisTickKind { OVG_AXIS_TICK_NONE, OVG_AXIS_TICK_MAJOR, OVG_AXIS_TICK_MINOR };
struct OvgAxisTick {
    double position; // a value, beside which the label stands
    OvgAxisTickKind kind;
    std::optional<std::string> label;
    double mark = position; // the value at which the tick and the line of the grid lie: between two categories
    bool operator==(const OvgAxisTick &) const = default;
};

struct OvgAxisTickLook {
    bool in, out; // of the plot's area
    int size_pts;
};

struct OvgAxisFields {
    OvgAxisType type = OVG_AXIS_UNKNOWN;
    OvgAxisPosition pos = OVG_AXIS_AT_LOW;
    std::vector<OvgPlot *> contributors;           // not owned; the newest first
    OvgDatasetElement source[AXIS_ELEM_MAX_ENTRY]; // what a person fixed
    double auto_values[AXIS_ELEM_MAX_ENTRY] = {};
    OvgAxisTickLook major = {false, true, 4}, minor = {false, false, 2};
    bool major_tick_labeled = true, inverted = false;

    double data_min = DBL_MAX, data_max = -DBL_MAX; // of the contributors
    double logical_min = 0, logical_max = 0;
    OvgPlot *min_source_plot = nullptr, *max_source_plot = nullptr; // not owned
    bool discrete = false;                                          // categories
    bool ticks_centered = false;                                    // these lie on the ticks, not between them
    Ref<OvDataVector> labels;                                       // of categories
    OvgPlot *labels_plot = nullptr;
    CountedFormat plot_format, user_format;
    const OvgAxisScale *scale = nullptr; // of numbers; null: linear
    std::vector<OvgAxisTick> ticks;
};
struct OvgAxis : OvgStyledObject, OvgAxisFields {};
struct OvgAxisClass : OvgStyledObjectClass {};

GtkWidget *axis_editor(OvgObject *obj, OvgDataAllocator *dalloc, QdlCmdContext *cc); // null for a circular axis

// Where values lie on the page, from `offset` on over `length`, which may be negative.
struct OvgAxisMap;

G_BEGIN_DECLS

GType ovg_axis_get_type();
inline bool IS_OVG_AXIS(const void *object)
{
    return object_is_a(object, ovg_axis_get_type());
}

OvgAxisType ovg_axis_get_atype(const OvgAxis *axis);
OvgAxisPosition ovg_axis_get_pos(const OvgAxis *axis);
bool ovg_axis_is_discrete(const OvgAxis *axis);
double ovg_axis_get_entry(const OvgAxis *axis, unsigned i, bool *is_user_set); // `is_user_set` may be null
bool ovg_axis_get_bounds(const OvgAxis *axis, double *minima, double *maxima); // false: no range
const std::vector<OvgAxisTick> &ovg_axis_get_ticks(const OvgAxis *axis);
OvDataVector *ovg_axis_get_labels(const OvgAxis *axis, OvgPlot **plot); // borrowed, or null; `plot` may be null

// How its numbers are written, or null; and how they mean days, or null: no matter.
const OvFormat *ovg_axis_get_format(const OvgAxis *axis);
const QdlDateConventions *ovg_axis_get_date_conv(const OvgAxis *axis);

void ovg_axis_add_contributor(OvgAxis *axis, OvgPlot *plot);
void ovg_axis_del_contributor(OvgAxis *axis, OvgPlot *plot);
void ovg_axis_clear_contributors(OvgAxis *axis);
const std::vector<OvgPlot *> &ovg_axis_contributors(const OvgAxis *axis);
void ovg_axis_bound_changed(OvgAxis *axis, OvgPlot *plot); // the plot's range is another one

OvgAxisMap *ovg_axis_map_new(OvgAxis *axis, double offset, double length);
void ovg_axis_map_free(OvgAxisMap *map);
double ovg_axis_map(const OvgAxisMap *map, double value);           // the fraction of the axis
double ovg_axis_map_to_canvas(const OvgAxisMap *map, double value); // the place on the page
bool ovg_axis_map_is_valid(const OvgAxisMap *map);                  // false: the axis has no range

G_END_DECLS

// A bound or step as people write it, and read as a cell reads it: the bounds of an axis over days are days.
std::string axis_entry_text(const OvgAxis *axis, OvgAxisElem elem, double value);
std::optional<double> axis_entry_read(const OvgAxis *axis, OvgAxisElem elem, const char *text);

using OwnedAxisMap = Owned<OvgAxisMap, ovg_axis_map_free>;
