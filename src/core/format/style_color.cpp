/*
 * Ordinary colours live in a map with one record for each RGB value, so asking twice gives the
 * same pointer with a higher count. Names, Pango colours and packed numbers are all brought to 16
 * bits a channel and end in style_color_new. The last style_color_unref takes a record out of the
 * map and frees it. Automatic colours are static records outside the map.
 */
#include "core/format/style_color.h"

#include <pango/pangocairo.h>

#include <cstdio>
#include <unordered_map>

// The map holds no reference of its own: an entry lasts as long as its holders.
static std::unordered_map<uint64_t, StyleColor *> colors; // the ordinary ones

void rgb16_set_source(const RGB16 &color, cairo_t *cr)
{
    cairo_set_source_rgb(cr, color.red / 65535.0, color.green / 65535.0, color.blue / 65535.0);
}

static uint64_t key(const RGB16 &c)
{
    return uint64_t(c.red) << 32 | uint64_t(c.green) << 16 | c.blue;
}

// Signed, since the way may lead down: from 65535 to 59110 it gives 65535 - 3212 = 62323.
static uint16_t halfway(int from, int to)
{
    return uint16_t(from + (to - from) / 2);
}

static StyleColor color_record(const RGB16 &c, bool is_auto)
{
    const RGB16 selected = {halfway(c.red, gs_lavender.red), halfway(c.green, gs_lavender.green),
                            halfway(c.blue, gs_lavender.blue)};
    return {c, selected, 1, is_auto};
}

StyleColor *style_color_new(uint16_t red, uint16_t green, uint16_t blue)
{
    // A missing key gets a null slot, filled at once. A new record already counts its caller, a
    // found one must be told.
    StyleColor *&color = colors[key({red, green, blue})];
    return color ? style_color_ref(color) : color = new StyleColor(color_record({red, green, blue}, false));
}

StyleColor *style_color_new_name(const char *name)
{
    PangoColor color = {};
    pango_color_parse(&color, name);
    return style_color_new_pango(&color);
}

StyleColor *style_color_new_pango(const PangoColor *color)
{
    return style_color_new(color->red, color->green, color->blue);
}

StyleColor *style_color_new_i8(uint8_t red, uint8_t green, uint8_t blue)
{
    // 257 repeats the byte: 0x80 becomes 0x8080, and 0xff the full 0xffff.
    return style_color_new(red * 257, green * 257, blue * 257);
}

StyleColor *style_color_new_ov(uint32_t ov_color)
{
    return style_color_new_i8(uint8_t(ov_color >> 24), uint8_t(ov_color >> 16), uint8_t(ov_color >> 8));
}

uint32_t style_color_as_ov(const StyleColor *sc)
{
    const auto [red, green, blue] = sc->color;
    return uint32_t(red >> 8) << 24 | uint32_t(green >> 8) << 16 | uint32_t(blue >> 8) << 8 | 0xff;
}

StyleColor *style_color_ref(StyleColor *sc)
{
    if (sc)
        ++sc->ref_count;
    return sc;
}

void style_color_unref(StyleColor *sc)
{
    if (!sc)
        return;
    g_return_if_fail(sc->ref_count > 0);
    if (--sc->ref_count > 0)
        return;
    // Must precede the delete, or the map would hand out a dead pointer. An automatic black has
    // the key of the ordinary one, whose entry it mustn't remove.
    if (!sc->is_auto)
        colors.erase(key(sc->color));
    delete sc;
}

bool style_color_equal(const StyleColor *a, const StyleColor *b)
{
    return a->color == b->color && a->is_auto == b->is_auto;
}

// The module holds a reference to each of these, so that asking for one costs no search.
static OwnedColor black, white, grid;

static StyleColor *shared(OwnedColor &color, const RGB16 &c)
{
    if (!color)
        color.reset(style_color_new(c.red, c.green, c.blue));
    return style_color_ref(color.get());
}

StyleColor *style_color_black()
{
    return shared(black, gs_black);
}

StyleColor *style_color_white()
{
    return shared(white, gs_white);
}

StyleColor *style_color_grid()
{
    return shared(grid, gs_light_gray);
}

StyleColor *style_color_auto_font()
{
    // The count of 1 it starts with is given to nobody, so balanced holders never bring it to zero
    // and to the delete.
    static StyleColor color = color_record(gs_black, true);
    return style_color_ref(&color);
}

StyleColor *style_color_auto_back()
{
    static StyleColor color = color_record(gs_white, true);
    return style_color_ref(&color);
}

StyleColor *style_color_auto_pattern()
{
    static StyleColor color = color_record(gs_black, true);
    return style_color_ref(&color);
}

void quadrel_color_shutdown()
{
    // The module's own references go first, or they would be reported as leaks below.
    black.reset();
    white.reset();
    grid.reset();
    for (const auto &[key, color] : colors)
        fprintf(stderr, "Leaking style-color at %p [%04x:%04x:%04x].\n", static_cast<void *>(color), color->color.red,
                color->color.green, color->color.blue);
    colors.clear();
}
