// Error bars of a series in one direction: how the errors are given, which sides are drawn, and how they look. Plots keep
// them as properties of their series, and draw them.

#pragma once

#include "charts/axis.h"
#include "charts/renderer.h"
#include "charts/series.h"

enum OvgErrorBarKind { OVG_ERROR_BAR_NONE, OVG_ERROR_BAR_ABSOLUTE, OVG_ERROR_BAR_RELATIVE, OVG_ERROR_BAR_PERCENT };
enum OvgErrorBarSides {
    OVG_ERROR_BAR_NO_SIDE,
    OVG_ERROR_BAR_POSITIVE = 1,
    OVG_ERROR_BAR_NEGATIVE = 2,
    OVG_ERROR_BAR_BOTH = 3
};

struct OvgErrorBarFields {
    OvgErrorBarKind type = OVG_ERROR_BAR_NONE;
    OvgSeries *series = nullptr; // not owned. These three are set by the plot
    int values_dim = 0;          // whose errors they are
    int errors_dim = 0;          // the errors upwards; those downwards are in the next one
    OvgErrorBarSides display = OVG_ERROR_BAR_BOTH;
    float width = 5; // of the caps, in points
    Ref<OvgStyle> style;
};
struct OvgErrorBar : GObject, OvgErrorBarFields {};
struct OvgErrorBarClass : GObjectClass {};

G_BEGIN_DECLS

GType ovg_error_bar_get_type();
inline bool IS_OVG_ERROR_BAR(const void *object)
{
    return object_is_a(object, ovg_error_bar_get_type());
}

OvgErrorBar *ovg_error_bar_dup(const OvgErrorBar *bar); // the caller owns it
bool ovg_error_bar_is_visible(const OvgErrorBar *bar);  // may be null
// The errors of a point; -1 where there is nothing to draw. False: it has none.
bool ovg_error_bar_get_bounds(const OvgErrorBar *bar, int index, double *minus, double *plus);
void ovg_error_bar_get_minmax(const OvgErrorBar *bar, double *min, double *max); // of the values with their errors
void ovg_error_bar_render(const OvgErrorBar *bar, OvgRenderer *renderer, const OvgAxisMap *x_map,
                          const OvgAxisMap *y_map, double x, double y, double minus, double plus, bool horizontal);
// The page that edits the bar in a property of the series.
GtkWidget *ovg_error_bar_prefs(OvgSeries *series, const char *property, bool horizontal, OvgDataAllocator *dalloc,
                               QdlCmdContext *cc);

G_END_DECLS
