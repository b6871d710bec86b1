// Drawing in whole pixels: the one set of helpers for everything that is painted on a canvas.
//
// Positions are canvas pixels, which may be many millions; stipples begin at canvas pixel (0, 0), so that what touches
// looks like one piece. A line of odd width covers the pixels that it runs through, one of even width as much on either
// side. No line is thinner than a pixel.

#pragma once

#include "base/own.h"
#include "canvas/geometry.h"

#include <gdk/gdk.h>

#include <algorithm>
#include <functional>
#include <vector>

enum GdkCapStyle { GDK_CAP_NOT_LAST, GDK_CAP_BUTT, GDK_CAP_ROUND, GDK_CAP_PROJECTING };
enum GdkJoinStyle { GDK_JOIN_MITER, GDK_JOIN_ROUND, GDK_JOIN_BEVEL };
enum GdkLineStyle { GDK_LINE_SOLID, GDK_LINE_ON_OFF_DASH, GDK_LINE_DOUBLE_DASH }; // the last has black gaps
GType gdk_cap_style_get_type();
GType gdk_join_style_get_type();
GType gdk_line_style_get_type();

using OwnedSurface = Owned<cairo_surface_t, cairo_surface_destroy>;

// A stipple, for the caller to own: rows of bits, each beginning on a byte of its own with the leftmost pixel in the
// lowest bit.
cairo_surface_t *paint_stipple_new(const unsigned char *bits, int width, int height);

// What an area or a line is painted with.
struct Brush {
    bool set = false;     // otherwise it isn't painted
    guint32 rgba = 0;     // 0xRRGGBBAA; only rectangles look at the alpha
    OwnedSurface stipple; // paints only where this is set; may be null
    // Of rectangles and ellipses alone: fills the current path, which touches the sides of that box, in place of the colour.
    std::function<void(cairo_t *cr, double x1, double y1, double x2, double y2)> fill_path;
    std::vector<double> dashes; // of a line: the lengths of dashes and gaps in turn, in its widths; empty: it has none
};

// Black, and false, when there is no such colour.
bool brush_set_name(Brush &brush, const char *name);
bool brush_set_gdk(Brush &brush, const GdkColor *color);
GdkColor brush_get_gdk(const Brush &brush);

// How wide a line is: in pixels at any zoom, or in the world's units.
struct LineWidth {
    double amount = 0;
    bool in_pixels = false;

    int pixels(double pixels_per_unit) const
    {
        return std::max(1, pixel_cut(in_pixels ? amount : amount * pixels_per_unit + 0.5));
    }
    double units(double pixels_per_unit) const { return in_pixels ? amount / pixels_per_unit : amount; }
};

// How far the middle of a line that is so many pixels wide lies from the corner of its pixel.
inline double paint_line_shift(int width)
{
    return width % 2 ? 0.5 : 0;
}

void paint_set_source(cairo_t *cr, const Brush &brush);

// The ellipse within a rectangle whose corners lie `shift` beyond the corners of these pixels.
void paint_ellipse_path(cairo_t *cr, int x1, int y1, int x2, int y2, double shift);

// Strokes the current path.
void paint_stroke(cairo_t *cr, const Brush &brush, int width, GdkCapStyle cap, GdkJoinStyle join,
                  GdkLineStyle style = GDK_LINE_SOLID);

// A filled rectangle, up to but not including (x2, y2), and a frame of that thickness inside it.
void paint_rectangle(cairo_t *cr, int x1, int y1, int x2, int y2);
void paint_frame(cairo_t *cr, int x1, int y1, int x2, int y2, int thickness);

// An aid for whoever looks for a fault in what an item draws: both diagonals of a rectangle, in the current colour.
void item_debug_cross(cairo_t *cr, int x1, int y1, int x2, int y2);
