// A few bytes can claim to be a picture that fills the memory. A header alone, as toolkit_start.h.

#pragma once

#include "base/memory.h"
#include "base/own.h"

#include <gdk-pixbuf/gdk-pixbuf.h>

#include <cstring>

constexpr int most_millions_decoded = 100; // of pixels, where a format has to be decoded whole

// Whether a picture of so many pixels may be decoded, when only some are needed.
inline bool picture_may_be_decoded(GdkPixbufFormat *format, size_t file_size, double pixels, double needed_pixels)
{
    const bool is_drawn = gdk_pixbuf_format_is_scalable(format);
    const bool shrinks_while_read = is_drawn || !strcmp(OwnedText(gdk_pixbuf_format_get_name(format)).get(), "jpeg");
    if (!is_drawn && pixels > 1e5 * double(file_size)) // nothing can be packed so tightly
        return false;
    return (shrinks_while_read || pixels <= 1e6 * most_millions_decoded) &&
           memory_suffices(uint64_t(4 * (needed_pixels + (shrinks_while_read ? 0 : pixels))));
}
