// What items made of points have in common. Coordinates are x and y of each point in turn, in the item's system.

#pragma once

#include "canvas/item.h"

#include <span>
#include <vector>

// Makes the points, as canvas pixels, the current path of `cr`. The line lies `shift` beyond the pixels' corners. With
// `whole_ends`, a line that begins or ends along the pixels does so at a pixel's edge.
void canvas_path(cairo_t *cr, const OvCanvasItem *item, std::span<const double> coords, double shift,
                 bool whole_ends = false);

// Widens an extent to hold the points.
void coords_widen(std::span<const double> coords, double *x1, double *y1, double *x2, double *y2);

void coords_translate(std::span<double> coords, double dx, double dy);

// Sets the box from the item's bounds, with a pixel to spare on every side, and repaints.
void canvas_path_update_bbox(OvCanvasItem *item, double i2w_dx, double i2w_dy);
