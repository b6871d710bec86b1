// Drawing with cairo: the one way in which charts get to the screen, into images and onto paper.
//
// A class that derives from this one gives it the context to draw on, and the resolution of its texts.

#pragma once

#include "charts/renderer.h"

struct OvgRendererCairoFields {
    cairo_t *cr = nullptr;   // only while it draws; not owned
    double text_dpi = 72;    // units in an inch, for texts at the zoom 1
    Ref<PangoLayout> layout; // for the current style's font, or null
};
struct OvgRendererCairo : OvgRenderer, OvgRendererCairoFields {};
struct OvgRendererCairoClass : OvgRendererClass {
    bool whole_pixels; // texts begin at them
    // How wide a line of that many points is drawn; null: as wide as line_size says.
    double (*stroke_width)(const OvgRenderer *renderer, double width);
};

GType ovg_renderer_cairo_get_type(); // abstract

// Fills the current path, which lies in that box. A pixel of an image is `zoom` units wide.
void ovg_style_fill_path(cairo_t *cr, const OvgStyleFill &fill, const OvgPathBox &box, double zoom);
