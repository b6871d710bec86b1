/*
 * Converts colours between 8-bit and 16-bit channels; transparency is dropped one way and comes
 * back as ff.
 */
#include "widgets/gdk_color.h"

// 8 bits to 16: ff becomes ffff.
static guint16 wide(uint8_t channel)
{
    // 257 is 0x101: 80 becomes 8080, whose high byte is 80 again.
    return channel * 257;
}

GdkColor ov_color_to_gdk(OvColor color)
{
    return {0, wide(ov_color_red(color)), wide(ov_color_green(color)), wide(ov_color_blue(color))};
}

OvColor ov_color_from_gdk(const GdkColor &color)
{
    return OvColor(color.red >> 8) << 24 | OvColor(color.green >> 8) << 16 | OvColor(color.blue >> 8) << 8 | 0xff;
}
