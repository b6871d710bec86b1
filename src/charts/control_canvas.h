// The canvas item that shows a graph. It draws through a pixbuf renderer, which several items may share; each keeps the
// drawing at its own size.
//
// Properties: "w" and "h" in the canvas's units, "model" (an OvgGraph: it makes a renderer of its own) or "renderer",
// "logical_width_pts" and "logical_height_pts" of the renderer.

#pragma once

#include "canvas/item.h"
#include "charts/renderer_pixbuf.h"

struct OvgControlCanvasFields {
    double h = 0, w = 0;
    Ref<OvgRendererPixbuf> renderer;
    Connection update_notice;
    Owned<cairo_surface_t, cairo_surface_destroy> drawing; // or null
    unsigned drawn = 0;                                    // which of the renderer's drawings that is
};
struct OvgControlCanvas : OvCanvasGroup, OvgControlCanvasFields {};
struct OvgControlCanvasClass : OvCanvasGroupClass {};

GType ovg_control_canvas_get_type();
inline bool IS_OVG_CONTROL_CANVAS(const void *item)
{
    return object_is_a(item, ovg_control_canvas_get_type());
}
