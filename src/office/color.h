// Colours with transparency: red, green, blue and alpha in the four bytes of a number, red highest.

#pragma once

#include <pango/pangocairo.h>

#include <cstdint>
#include <string>

using OvColor = uint32_t;

inline constexpr OvColor OV_COLOR_BLACK = 0x000000ff;
inline constexpr OvColor OV_COLOR_WHITE = 0xffffffff;

constexpr uint8_t ov_color_red(OvColor color)
{
    return color >> 24;
}
constexpr uint8_t ov_color_green(OvColor color)
{
    return color >> 16 & 0xff;
}
constexpr uint8_t ov_color_blue(OvColor color)
{
    return color >> 8 & 0xff;
}
constexpr uint8_t ov_color_alpha(OvColor color)
{
    return color & 0xff;
}

// What cairo fills, strokes and writes with from now on.
void ov_color_set_source(OvColor color, cairo_t *cr);

// As an attribute of a Pango layout, which the caller owns.
PangoAttribute *ov_color_to_pango(OvColor color, bool foreground);

// How a file holds a colour: "FF:0:80:FF". A text that isn't one is transparent black.
std::string ov_color_as_str(OvColor color);
OvColor ov_color_from_str(const char *text);
