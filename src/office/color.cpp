/*
 * Hands packed colours to cairo and Pango, and turns them into text and back.
 */
#include "office/color.h"

#include "base/text.h"

#include <cstdio>

void ov_color_set_source(OvColor color, cairo_t *cr)
{
    cairo_set_source_rgba(cr, ov_color_red(color) / 255.0, ov_color_green(color) / 255.0, ov_color_blue(color) / 255.0,
                          ov_color_alpha(color) / 255.0);
}

// The alpha is dropped, as these Pango attributes hold only red, green and blue.
PangoAttribute *ov_color_to_pango(OvColor color, bool foreground)
{
    const auto create = foreground ? pango_attr_foreground_new : pango_attr_background_new;
    // Multiplying by 257 repeats the byte, so 80 becomes 8080 in hexadecimal.
    const auto wide = [](uint8_t channel) { return guint16(channel * 257); }; // ff becomes ffff
    return create(wide(ov_color_red(color)), wide(ov_color_green(color)), wide(ov_color_blue(color)));
}

std::string ov_color_as_str(OvColor color)
{
    return text_printf("%X:%X:%X:%X", ov_color_red(color), ov_color_green(color), ov_color_blue(color),
                       ov_color_alpha(color));
}

OvColor ov_color_from_str(const char *text)
{
    g_return_val_if_fail(text != nullptr, 0);
    unsigned red, green, blue, alpha;
    // All four numbers must be there: "FF:0:80:FF" gives 0xff0080ff, but "FF:0:80" gives 0.
    if (sscanf(text, "%X:%X:%X:%X", &red, &green, &blue, &alpha) != 4)
        return 0;
    return red << 24 | green << 16 | blue << 8 | alpha;
}
