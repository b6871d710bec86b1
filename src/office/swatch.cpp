#include "office/swatch.h"

#include "core/base/text.h"

#include <glib/gi18n-lib.h>

GdkPixbuf *ov_picture_new(int width, int height, const std::function<void(cairo_t *)> &draw, int scale)
{
    width *= scale;
    height *= scale;
    const Owned<cairo_surface_t, cairo_surface_destroy> surface(
        cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(surface.get()));
    cairo_scale(cr.get(), scale, scale);
    draw(cr.get());
    return gdk_pixbuf_get_from_surface(surface.get(), 0, 0, width, height);
}

std::string ov_automatic_label(const char *label)
{
    return text_printf(_("Automatic (%s)"), label);
}
