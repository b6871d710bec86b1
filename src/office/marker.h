// Markers: the small symbols at the points of a chart.
//
// A marker keeps its last picture until its look changes or another scale is asked for.

#pragma once

#include "base/object.h"
#include "office/color.h"
#include "office/swatch.h"

enum OvMarkerShape {
    OV_MARKER_NONE,
    OV_MARKER_SQUARE,
    OV_MARKER_DIAMOND,
    OV_MARKER_TRIANGLE_DOWN,
    OV_MARKER_TRIANGLE_UP,
    OV_MARKER_TRIANGLE_RIGHT,
    OV_MARKER_TRIANGLE_LEFT,
    OV_MARKER_CIRCLE,
    OV_MARKER_X,
    OV_MARKER_CROSS,
    OV_MARKER_ASTERISK,
    OV_MARKER_BAR,
    OV_MARKER_HALF_BAR,
    OV_MARKER_BUTTERFLY,
    OV_MARKER_HOURGLASS,
    OV_MARKER_MAX
};

struct OvMarkerFields {
    int size = 5; // pixels
    OvMarkerShape shape = OV_MARKER_NONE;
    OvColor outline_color = OV_COLOR_BLACK;
    OvColor fill_color = OV_COLOR_WHITE;
    Ref<GdkPixbuf> pixbuf; // the picture at `scale`, or null
    double scale = 1;
};
struct OvMarker : GObject, OvMarkerFields {};
struct OvMarkerClass : GObjectClass {};

GType ov_marker_get_type();
inline bool IS_OV_MARKER(const void *object)
{
    return object_is_a(object, ov_marker_get_type());
}

// The caller owns the reference.
OvMarker *ov_marker_new();
OvMarker *ov_marker_dup(const OvMarker *src);
void ov_marker_assign(OvMarker *dst, const OvMarker *src);

OvMarkerShape ov_marker_get_shape(const OvMarker *marker);
OvColor ov_marker_get_outline_color(const OvMarker *marker);
OvColor ov_marker_get_fill_color(const OvMarker *marker);
int ov_marker_get_size(const OvMarker *marker);
double ov_marker_get_outline_width(const OvMarker *marker); // pixels
void ov_marker_set_shape(OvMarker *marker, OvMarkerShape shape);
void ov_marker_set_outline_color(OvMarker *marker, OvColor color);
void ov_marker_set_fill_color(OvMarker *marker, OvColor color);
void ov_marker_set_size(OvMarker *marker, int size);

// How a file names a shape, in any letter case. An unknown name is none.
const char *ov_marker_shape_as_str(OvMarkerShape shape);
OvMarkerShape ov_marker_shape_from_str(const char *name);

// The lines of a shape, for whoever draws it at any size: in a square from -1 to 1, y downwards.
struct OvMarkerLine {
    std::vector<std::pair<double, double>> points;
    bool closed; // back to the first point
};
using OvMarkerPath = std::vector<OvMarkerLine>;
struct OvMarkerPaths {
    const OvMarkerPath *outline;
    const OvMarkerPath *fill;
};
OvMarkerPaths ov_marker_get_paths(const OvMarker *marker);

// Adds such lines to cairo's path.
void ov_marker_path_trace(const OvMarkerPath &path, cairo_t *cr);

// The marker's picture at a scale, with room for the outline. It belongs to the marker. Null when there is nothing to
// see.
GdkPixbuf *ov_marker_get_pixbuf(OvMarker *marker, double scale);

// A new picture at another size and the scale that was last asked for. The caller owns it.
GdkPixbuf *ov_marker_get_pixbuf_with_size(const OvMarker *marker, int size);

// All shapes in these colours, and the automatic choice, which stands for `automatic`.
OvSwatchList ov_marker_swatches(OvColor outline, OvColor fill, OvMarkerShape automatic, int scale = 1);
