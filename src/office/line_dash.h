// The dashes of lines.

#pragma once

#include "office/color.h"
#include "office/swatch.h"

enum OvLineDashType {
    OV_LINE_NONE, // no line at all
    OV_LINE_SOLID,
    OV_LINE_DASH,
    OV_LINE_DOT,
    OV_LINE_DASH_DOT,
    OV_LINE_DASH_DOT_DOT,
    OV_LINE_MAX
};

struct OvLineDash {
    OvLineDashType type;
    const char *label;           // to be translated
    const char *name;            // in files
    std::vector<double> lengths; // of dashes and gaps in turn, in widths of the line; empty for an unbroken line
};
extern const OvLineDash line_dashes[OV_LINE_MAX];

// How a file names a dash. An unknown name is none.
const char *ov_line_dash_as_str(OvLineDashType type);
OvLineDashType ov_line_dash_from_str(const char *name);

// How cairo strokes from now on; `scale` is the length of one unit of dashes and gaps. False when there is no line to
// stroke.
bool ov_line_dash_set(OvLineDashType type, double scale, cairo_t *cr);

// All dashes, and the automatic choice, which stands for `automatic`.
OvSwatchList ov_line_dash_swatches(OvLineDashType automatic, int scale = 1);
