// What the selectors of patterns, gradients, dashes and markers offer: a picture for each choice.

#pragma once

#include "base/own.h"

#include <cairo.h>
#include <gdk-pixbuf/gdk-pixbuf.h>

#include <functional>
#include <optional>
#include <string>
#include <vector>

struct OvSwatch {
    Ref<GdkPixbuf> picture;
    int id; // the kind that it stands for; for "automatic" the default kind, negative
    std::optional<std::string> tooltip;
};

struct OvSwatchList {
    int columns; // in which the selector lays them out
    std::vector<OvSwatch> swatches;
};

// A new picture of that size in pixels, transparent where `draw` leaves it. The caller owns it. For a screen of that scale it
// has as many pixels in the place of one.
GdkPixbuf *ov_picture_new(int width, int height, const std::function<void(cairo_t *)> &draw, int scale = 1);

// The tooltip of the choice that leaves it to the program, which then takes the kind of that label.
std::string ov_automatic_label(const char *label);
