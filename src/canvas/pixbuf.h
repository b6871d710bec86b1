// A picture at a point, at its own size (a pixel of it is a unit of the world) or at a given one.
//
// Properties: "pixbuf"; "x", "y" and "anchor", which point of the picture stands there; "width" and "height", used when
// "width_set" and "height_set" say so; all four in units, or in pixels that the zoom leaves alone when "x_in_pixels",
// "y_in_pixels", "width_in_pixels" and "height_in_pixels" say so (the last two also for the picture's own size);
// "interp_type"; "point_ignores_alpha": without it, the pointer reaches through what is transparent.

#pragma once

#include "canvas/geometry.h"
#include "canvas/item.h"
#include "canvas/paint.h"

struct OvCanvasPixbufFields {
    Ref<GdkPixbuf> pixbuf; // may be null
    double x = 0, y = 0, width = 0, height = 0;
    bool x_in_pixels = false, y_in_pixels = false;
    bool width_set = false, width_in_pixels = false, height_set = false, height_in_pixels = false;
    bool point_ignores_alpha = false;
    GtkAnchorType anchor = GTK_ANCHOR_NORTH_WEST;
    GdkInterpType interp_type = GDK_INTERP_BILINEAR;

    bool outdated = false;         // something changed since the last update
    OwnedSurface scaled;           // at the size on the screen; made when it is first painted
    GdkRectangle scaled_part = {}; // the part that it shows, from the picture's corner: all, unless that is very large
};
struct OvCanvasPixbuf : OvCanvasItem, OvCanvasPixbufFields {};
struct OvCanvasPixbufClass : OvCanvasItemClass {};
GType ov_canvas_pixbuf_get_type();
