// Draws a graph into an image, for the screen and for picture files. Lines and texts lie on whole pixels.

#pragma once

#include "charts/renderer_cairo.h"

struct OvgRendererPixbufFields {
    int w = 1, h = 1;                                      // pixels
    Owned<cairo_surface_t, cairo_surface_destroy> surface; // the last drawing, or null
    Ref<GdkPixbuf> pixbuf;                                 // the same, once somebody has asked for it
    Owned<cairo_surface_t, cairo_surface_destroy> marker;  // the current style's, or null
    unsigned drawings = 0; // so far: whoever shows one knows by this number that there is another
};
struct OvgRendererPixbuf : OvgRendererCairo, OvgRendererPixbufFields {};
struct OvgRendererPixbufClass : OvgRendererCairoClass {};

G_BEGIN_DECLS

GType ovg_renderer_pixbuf_get_type();
inline bool IS_OVG_RENDERER_PIXBUF(const void *object)
{
    return object_is_a(object, ovg_renderer_pixbuf_get_type());
}

OvgRendererPixbuf *ovg_renderer_pixbuf_new(OvgGraph *graph); // the caller owns it
// Brings the drawing to that size in pixels. Whether it is another one now.
bool ovg_renderer_pixbuf_update(OvgRendererPixbuf *renderer, int w, int h, double zoom);
GdkPixbuf *ovg_renderer_pixbuf_get(OvgRendererPixbuf *renderer); // borrowed; null before the first drawing

G_END_DECLS
