// The kinds of axes, and which of them a chart or a plot has: bit n stands for the type n.

#pragma once

enum OvgAxisType {
    OVG_AXIS_UNKNOWN = -1,
    OVG_AXIS_X,
    OVG_AXIS_Y,
    OVG_AXIS_Z,
    OVG_AXIS_CIRCULAR,
    OVG_AXIS_RADIAL,
    OVG_AXIS_TYPES
};

enum OvgAxisSet { OVG_AXIS_SET_UNKNOWN = -1, OVG_AXIS_SET_NONE = 0, OVG_AXIS_SET_XY = 3, OVG_AXIS_SET_RADAR = 24 };

constexpr bool ovg_axis_set_has(OvgAxisSet set, int type)
{
    return set != OVG_AXIS_SET_UNKNOWN && set >> type & 1;
}
