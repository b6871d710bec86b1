// The background of a chart's plot area, and the lines across it at the ticks of an axis.

#pragma once

#include "charts/styled_object.h"

struct OvgGrid : OvgStyledObject {};
struct OvgGridClass : OvgStyledObjectClass {};

struct OvgGridLineFields {
    bool is_minor = false; // property "is_minor"; the role says it
};
struct OvgGridLine : OvgStyledObject, OvgGridLineFields {};
struct OvgGridLineClass : OvgStyledObjectClass {};

G_BEGIN_DECLS

GType ovg_grid_get_type();
GType ovg_grid_line_get_type();
inline bool IS_OVG_GRID(const void *object)
{
    return object_is_a(object, ovg_grid_get_type());
}
inline bool IS_OVG_GRID_LINE(const void *object)
{
    return object_is_a(object, ovg_grid_line_get_type());
}
bool ovg_grid_line_is_minor(const OvgGridLine *line);

G_END_DECLS
