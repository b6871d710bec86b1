/*
 * Draws with cairo on a surface enlarged by `scale` and converts the result pixel by pixel into a
 * GdkPixbuf, which keeps colours unmultiplied and as separate bytes.
 */
#include "office/swatch.h"

#include "base/text.h"

#include <glib/gi18n-lib.h>

#include <cstdint>
#include <cstring>

GdkPixbuf *ov_picture_new(int width, int height, const std::function<void(cairo_t *)> &draw, int scale)
{
    width *= scale;
    height *= scale;
    const Owned<cairo_surface_t, cairo_surface_destroy> surface(
        cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(surface.get()));
    cairo_scale(cr.get(), scale, scale);
    draw(cr.get());
    // Pending drawing must reach the memory before it is read directly.
    cairo_surface_flush(surface.get());

    // Cairo's colours are multiplied by their opacity.
    GdkPixbuf *picture = gdk_pixbuf_new(GDK_COLORSPACE_RGB, true, 8, width, height);
    for (int y = 0; y < height; ++y) {
        const unsigned char *line =
            cairo_image_surface_get_data(surface.get()) + y * cairo_image_surface_get_stride(surface.get());
        guchar *pixel = gdk_pixbuf_get_pixels(picture) + y * gdk_pixbuf_get_rowstride(picture);
        for (int x = 0; x < width; ++x, pixel += 4) {
            uint32_t color;
            // Read as a number, so that the shifts fit either byte order.
            memcpy(&color, line + x * sizeof color, sizeof color);
            const unsigned alpha = color >> 24;
            // A red of 64 at opacity 128 becomes (64 * 255 + 64) / 128 = 128. Adding half the
            // divisor rounds to the nearest, and opacity 0 must not be divided by.
            for (int channel = 0; channel < 3; ++channel)
                pixel[channel] = alpha ? ((color >> (16 - 8 * channel) & 0xff) * 255 + alpha / 2) / alpha : 0;
            pixel[3] = alpha;
        }
    }
    return picture;
}

std::string ov_automatic_label(const char *label)
{
    return text_printf(_("Automatic (%s)"), label);
}
