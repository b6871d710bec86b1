// Shared colours of styles: one record for each colour, counted by its holders.
//
// An automatic colour stands for "whatever suits" and is never equal to an ordinary one.

#pragma once

#include "base/own.h"

#include <cstdint>

typedef struct _PangoColor PangoColor;
typedef struct _cairo cairo_t;

struct RGB16 {
    uint16_t red, green, blue;
    bool operator==(const RGB16 &) const = default;
};
void rgb16_set_source(const RGB16 &color, cairo_t *cr); // draws in this colour from now on

struct StyleColor {
    RGB16 color;
    RGB16 selected_color; // in selected cells: halfway to lavender
    int ref_count;
    bool is_auto;
};

inline constexpr RGB16 gs_white = {0xffff, 0xffff, 0xffff};
inline constexpr RGB16 gs_black = {0, 0, 0};
inline constexpr RGB16 gs_light_gray = {0xc7c7, 0xc7c7, 0xc7c7};
inline constexpr RGB16 gs_dark_gray = {0x3333, 0x3333, 0x3333};
inline constexpr RGB16 gs_yellow = {0xffff, 0xffff, 0xe0e0};
inline constexpr RGB16 gs_lavender = {0xe6e6, 0xe6e6, 0xfafa};

// Each gives the caller a reference.
StyleColor *style_color_new(uint16_t red, uint16_t green, uint16_t blue);
StyleColor *style_color_new_name(const char *name); // black when the name isn't known
StyleColor *style_color_new_pango(const PangoColor *color);
StyleColor *style_color_new_i8(uint8_t red, uint8_t green, uint8_t blue);
StyleColor *style_color_new_ov(uint32_t ov_color);
StyleColor *style_color_black();
StyleColor *style_color_white();
StyleColor *style_color_grid();
StyleColor *style_color_auto_font();
StyleColor *style_color_auto_back();
StyleColor *style_color_auto_pattern();

StyleColor *style_color_ref(StyleColor *sc); // null gives null
void style_color_unref(StyleColor *sc);
bool style_color_equal(const StyleColor *a, const StyleColor *b);
uint32_t style_color_as_ov(const StyleColor *sc); // opaque

using OwnedColor = Owned<StyleColor, style_color_unref>;

void quadrel_color_shutdown();
