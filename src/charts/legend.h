// Legends: a line for each element of the chart, with a swatch of its look and its name.

#pragma once

#include "charts/styled_object.h"

struct OvgLegendFields {
    double swatch_size_pts = 7.086614173228346;    // 2.5 mm; both are properties, persistent
    double swatch_padding_pts = 5.669291338582677; // 2 mm between swatch and name
    Connection cardinality_notice, name_notice;    // of its chart
    unsigned cached_count = 0;                     // elements at the last update
    bool names_changed = false;                    // since then
};
struct OvgLegend : OvgOutlinedObject, OvgLegendFields {};
struct OvgLegendClass : OvgOutlinedObjectClass {};

G_BEGIN_DECLS

GType ovg_legend_get_type();
inline bool IS_OVG_LEGEND(const void *object)
{
    return object_is_a(object, ovg_legend_get_type());
}

G_END_DECLS
