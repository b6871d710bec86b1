// Gradients from one colour to another across a box, in sixteen directions.

#pragma once

#include "office/color.h"
#include "office/swatch.h"

// Four groups of four: from one side to the other and back, then the same two with the second colour in the middle.
enum OvGradientDirection {
    OV_GRADIENT_N_TO_S,
    OV_GRADIENT_S_TO_N,
    OV_GRADIENT_N_TO_S_MIRRORED,
    OV_GRADIENT_S_TO_N_MIRRORED,
    OV_GRADIENT_W_TO_E,
    OV_GRADIENT_E_TO_W,
    OV_GRADIENT_W_TO_E_MIRRORED,
    OV_GRADIENT_E_TO_W_MIRRORED,
    OV_GRADIENT_NW_TO_SE,
    OV_GRADIENT_SE_TO_NW,
    OV_GRADIENT_NW_TO_SE_MIRRORED,
    OV_GRADIENT_SE_TO_NW_MIRRORED,
    OV_GRADIENT_NE_TO_SW,
    OV_GRADIENT_SW_TO_NE,
    OV_GRADIENT_SW_TO_NE_MIRRORED,
    OV_GRADIENT_NE_TO_SW_MIRRORED,
    OV_GRADIENT_MAX
};

// How a file names a direction. An unknown name is the first one.
const char *ov_gradient_dir_as_str(OvGradientDirection direction);
OvGradientDirection ov_gradient_dir_from_str(const char *name);

// What cairo fills and strokes with from now on: `start` to `end` across the box from (x0, y0) to (x1, y1).
void ov_gradient_set_source(OvGradientDirection direction, OvColor start, OvColor end, double x0, double y0, double x1,
                            double y1, cairo_t *cr);

// All directions in these colours.
OvSwatchList ov_gradient_swatches(OvColor start, OvColor end, int scale = 1);
