#include "helpview/picture.h"

#include "base/picture_limits.h"

#include <glib/gstdio.h>

#include <algorithm>

Picture::Picture(const std::string &file) : file(file)
{
    int whole_width = 0, whole_height = 0;
    GdkPixbufFormat *format = gdk_pixbuf_get_file_info(file.c_str(), &whole_width, &whole_height);
    GStatBuf facts;
    if (!format || g_stat(file.c_str(), &facts) != 0 ||
        !picture_may_be_decoded(format, size_t(facts.st_size), double(whole_width) * whole_height, 0))
        return;
    width = whole_width;
    height = whole_height;
}

GdkPixbuf *Picture::decoded(double needed_width, double needed_height)
{
    constexpr int longest = 32767; // no surface is larger
    constexpr double most = 1e7;   // pixels: a drawing may be of any size, and a window shows a part of it
    // A power of two, so that it isn't decoded again for each pixel that a window grows by.
    int possible = 1;
    while (std::max(width, height) / possible > longest || double(width) / possible * height / possible > most ||
           (possible < 1 << 16 && width >= 2 * possible * needed_width && height >= 2 * possible * needed_height))
        possible *= 2;
    if (width > 0 && (shrink == 0 || possible < shrink)) {
        shrink = possible;
        pixels = Ref(gdk_pixbuf_new_from_file_at_scale(file.c_str(), std::max(width / shrink, 1),
                                                       std::max(height / shrink, 1), false, nullptr));
    }
    return pixels.get();
}
