// How the values of an axis are spread over the page: categories side by side, numbers evenly, or by their logarithms.
// Each scale also knows which bounds and ticks suit it.

#pragma once

#include "charts/axis.h"

struct OvgAxisScale {
    const char *name; // in files; to be translated for people
    // Makes even what the scale spreads unevenly. The range is given when there is none: then the axis shows just "##".
    double (*straighten)(double value);
    double empty_min, empty_max;
    // Sets the automatic values for data in that range.
    void (*choose_bounds)(const OvgAxis *axis, double min, double max, double auto_values[AXIS_ELEM_MAX_ENTRY]);
    std::vector<OvgAxisTick> (*make_ticks)(const OvgAxis *axis, double min, double max);
};

extern const OvgAxisScale axis_scale_discrete;
extern const OvgAxisScale axis_scales[2]; // that a person may choose: the first is the usual one

const OvgAxisScale *axis_scale_of(const OvgAxis *axis); // the one in use
std::vector<OvgAxisTick> axis_make_ticks(const OvgAxis *axis);
