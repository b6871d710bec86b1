/*
 * Hands out one counted record for each ordinary RGB value in use; the table holds no reference of
 * its own, so the last unref removes the entry too.
 */
#include "core/style/style_color.h"

#include <pango/pango.h>

#include <cstdio>
#include <unordered_map>

static std::unordered_map<uint64_t, StyleColor *> colors;

static uint64_t key(const RGB16 &c)
{
    return uint64_t(c.red) << 32 | uint64_t(c.green) << 16 | c.blue;
}

static uint16_t halfway(int from, int to)
{
    // In int, as the difference may be negative: from 65535 to 0 gives 65535 - 32767 = 32768.
    return uint16_t(from + (to - from) / 2);
}

static StyleColor *make(const RGB16 &c, bool is_auto)
{
    const RGB16 selected = {halfway(c.red, gs_lavender.red), halfway(c.green, gs_lavender.green),
                            halfway(c.blue, gs_lavender.blue)};
    return new StyleColor{c, selected, 1, is_auto};
}

StyleColor *style_color_new(uint16_t red, uint16_t green, uint16_t blue)
{
    StyleColor *&color = colors[key({red, green, blue})];
    return color ? style_color_ref(color) : color = make({red, green, blue}, false);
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
    // An automatic colour isn't in the table; erasing by its key could drop an ordinary one of
    // equal RGB.
    if (!sc->is_auto)
        colors.erase(key(sc->color));
    delete sc;
}

StyleColor *style_color_new_name(const char *name)
{
    PangoColor color;
    return pango_color_parse(&color, name) ? style_color_new(color.red, color.green, color.blue) : style_color_new(0, 0, 0);
}
