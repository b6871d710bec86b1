// Fill patterns: cells of 8 by 8 pixels in two colours.

#pragma once

#include "office/color.h"
#include "office/swatch.h"

enum OvPatternType {
    OV_PATTERN_SOLID,
    OV_PATTERN_GREY75,
    OV_PATTERN_GREY50,
    OV_PATTERN_GREY25,
    OV_PATTERN_GREY125,
    OV_PATTERN_GREY625,
    OV_PATTERN_HORIZ,
    OV_PATTERN_VERT,
    OV_PATTERN_REV_DIAG,
    OV_PATTERN_DIAG,
    OV_PATTERN_DIAG_CROSS,
    OV_PATTERN_THICK_DIAG_CROSS,
    OV_PATTERN_THIN_HORIZ,
    OV_PATTERN_THIN_VERT,
    OV_PATTERN_THIN_REV_DIAG,
    OV_PATTERN_THIN_DIAG,
    OV_PATTERN_THIN_HORIZ_CROSS,
    OV_PATTERN_THIN_DIAG_CROSS,
    OV_PATTERN_FOREGROUND_SOLID,
    OV_PATTERN_SMALL_CIRCLES,
    OV_PATTERN_SEMI_CIRCLES,
    OV_PATTERN_THATCH,
    OV_PATTERN_LARGE_CIRCLES,
    OV_PATTERN_BRICKS,
    OV_PATTERN_MAX
};

struct OvPattern {
    OvColor fore;
    OvColor back;
    OvPatternType pattern;
};

// How a file names a pattern. Files call the thin reverse diagonal by the name of the thick one, so it comes back as
// that. An unknown name is solid.
const char *ov_pattern_as_str(OvPatternType type);
OvPatternType ov_pattern_from_str(const char *name);

// Whether a pattern paints a single colour, and which. `color` may be null.
bool ov_pattern_is_solid(const OvPattern *pattern, OvColor *color);
void ov_pattern_set_solid(OvPattern *pattern, OvColor color);

// What cairo fills and strokes with from now on. The cells begin at the column `x0` and at row 0.
void ov_pattern_set_source(const OvPattern *pattern, double x0, cairo_t *cr);

// All patterns in these colours, and the automatic choice, which stands for `automatic`.
OvSwatchList ov_pattern_swatches(OvColor fore, OvColor back, OvPatternType automatic, int scale = 1);
