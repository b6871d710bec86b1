// Draws an axis beside the plots of its chart: line, ticks and labels; or the spokes of a radar chart.

#pragma once

#include "charts/axis.h"
#include "charts/view.h"

struct OvgAxisViewFields {
    bool beside_ticks = false; // the labels, which then need no room of their own below these
    double label_room = 0;     // for the names of categories on a Y axis
};
struct OvgAxisView : OvgView, OvgAxisViewFields {};
struct OvgAxisViewClass : OvgViewClass {};

GType ovg_axis_view_get_type();
inline bool IS_OVG_AXIS_VIEW(const void *object)
{
    return object_is_a(object, ovg_axis_view_get_type());
}

// The room that the axis needs around the plots, which would have the area `bbox`.
OvgViewPadding ovg_axis_view_padding_request(OvgView *view, const OvgViewAllocation *bbox);
