/*
 * Shows a GdkPixbuf at a place and size given in units or in pixels. Property changes and moves
 * mark the item as outdated; the next update works out its box from picture_bounds, and drawing
 * takes place and size from that box. The scaled image is kept in `scaled`, with `scaled_part`
 * telling which part of the picture it shows, and is made again when a draw needs more than that.
 * Whatever changes the source image, the size or the interpolation has to drop it.
 */
#include "canvas/pixbuf.h"

#include "base/property.h"
#include "canvas/canvas.h"

static constexpr auto parent_class = object_parent_class<OvCanvasPixbuf, OvCanvasItemClass>;

static OvCanvasPixbuf *as_picture(OvCanvasItem *item)
{
    return static_cast<OvCanvasPixbuf *>(item);
}

static void picture_bounds(OvCanvasItem *item, double *x1, double *y1, double *x2, double *y2)
{
    const OvCanvasPixbuf *picture = as_picture(item);
    // Without a picture the results are left untouched, so the callers here set them to 0
    // beforehand.
    if (!picture->pixbuf)
        return;
    // One pixel in units. At 2 pixels per unit it is 0.5, so a width of 100 in pixels covers 50
    // units and shrinks in units as the zoom grows.
    const double pixel = 1 / picture->canvas->pixels_per_unit;
    // Unless a width was set, the image's own is used; either is then read as units or pixels by
    // the same flag.
    const double width = (picture->width_set ? picture->width : gdk_pixbuf_get_width(picture->pixbuf.get())) *
                         (picture->width_in_pixels ? pixel : 1);
    const double height = (picture->height_set ? picture->height : gdk_pixbuf_get_height(picture->pixbuf.get())) *
                          (picture->height_in_pixels ? pixel : 1);
    *x1 = picture->x * (picture->x_in_pixels ? pixel : 1) - anchor_from_left(picture->anchor, width);
    *y1 = picture->y * (picture->y_in_pixels ? pixel : 1) - anchor_from_top(picture->anchor, height);
    *x2 = *x1 + width;
    *y2 = *y1 + height;
}

static void picture_update(OvCanvasItem *item, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    OvCanvasPixbuf *picture = as_picture(item);
    parent_class()->update(item, i2w_dx, i2w_dy, flags);
    // The exchange comes first so that the flag is cleared on a deep update too. Otherwise a
    // change would be worked out a second time at the next one.
    if (!std::exchange(picture->outdated, false) && !(flags & OV_CANVAS_UPDATE_DEEP))
        return;
    double x1 = 0, y1 = 0, x2 = 0, y2 = 0;
    picture_bounds(item, &x1, &y1, &x2, &y2);
    x1 += i2w_dx;
    x2 += i2w_dx;
    y1 += i2w_dy;
    y2 += i2w_dy;
    ov_canvas_w2c_rect_d(item->canvas, &x1, &y1, &x2, &y2);
    // Taken before the box is replaced, to tell a change of size from a mere move.
    const double old_width = item->x2 - item->x1, old_height = item->y2 - item->y1;
    // Rounded outwards to whole pixels: from 10.2 to 20.1 becomes 10 to 21.
    ov_canvas_update_bbox(item, pixel_cut(std::floor(x1)), pixel_cut(std::floor(y1)), pixel_cut(std::ceil(x2)),
                          pixel_cut(std::ceil(y2)));
    // A move keeps the scaled image, because its part is measured from the picture's corner;
    // another size needs another scale.
    if (item->x2 - item->x1 != old_width || item->y2 - item->y1 != old_height)
        picture->scaled.reset();
}

// Has `scaled` show at least the needed part of a picture that takes that place on the canvas. Parts are measured from
// the picture's corner.
static void scale(OvCanvasPixbuf *picture, const GdkRectangle &place, const GdkRectangle &needed)
{
    // `part` refers to the item's field, so the assignments below also record what the new image
    // will show. The old image will do if the needed area lies wholly within its part.
    GdkRectangle &part = picture->scaled_part, covered;
    if (picture->scaled && gdk_rectangle_intersect(&part, &needed, &covered) && gdk_rectangle_equal(&covered, &needed))
        return;

    // A photo at a high zoom may take gigabytes. Beyond some screens' worth, only what is in view is made, with a
    // margin for scrolling.
    part = {0, 0, place.width, place.height};
    const int density = gtk_widget_get_scale_factor(GTK_WIDGET(picture->canvas));
    // Counted in device pixels, and as doubles because the product could overflow an int. 2000 by
    // 1000 is 2 million at a density of 1 and made whole; at 2 it is 8 million, and only a part is
    // made.
    if (double(place.width) * density * place.height * density > 4e6) {
        constexpr int margin = 256;
        int left, top;
        ov_canvas_get_scroll_offsets(picture->canvas, &left, &top);
        // The window's area, moved into the picture's own coordinates.
        GdkRectangle view = {left - place.x, top - place.y, gtk_widget_get_allocated_width(GTK_WIDGET(picture->canvas)),
                             gtk_widget_get_allocated_height(GTK_WIDGET(picture->canvas))};
        // What is to be drawn may lie outside the window, so it is joined in; the new part then
        // holds all of `needed`.
        gdk_rectangle_union(&view, &needed, &view);
        view = {view.x - margin, view.y - margin, view.width + 2 * margin, view.height + 2 * margin};
        // The margin may reach past the picture's edges, where there is nothing to scale.
        gdk_rectangle_intersect(&part, &view, &part);
    }

    GdkPixbuf *image = picture->pixbuf.get();
    // From image pixels to device pixels: an image 400 wide, shown 800 wide at a density of 2, is
    // scaled by 4.
    const double scale_x = double(place.width) * density / gdk_pixbuf_get_width(image);
    const double scale_y = double(place.height) * density / gdk_pixbuf_get_height(image);
    const GdkRectangle pixels = {part.x * density, part.y * density, part.width * density, part.height * density};
    Ref<GdkPixbuf> shown;
    if (scale_x == 1 && scale_y == 1) {
        // At its natural size the picture needs no scaling, and this shares the image's pixels
        // where the other branch allocates new ones.
        shown = Ref(gdk_pixbuf_new_subpixbuf(image, pixels.x, pixels.y, pixels.width, pixels.height));
    } else {
        shown =
            Ref(gdk_pixbuf_new(GDK_COLORSPACE_RGB, gdk_pixbuf_get_has_alpha(image), 8, pixels.width, pixels.height));
        // The allocation can fail, which leaves `scaled` null and the picture undrawn. The
        // negative offsets bring the part's corner to the corner of the new image.
        if (shown)
            gdk_pixbuf_scale(image, shown.get(), 0, 0, pixels.width, pixels.height, -pixels.x, -pixels.y, scale_x,
                             scale_y, picture->interp_type);
    }
    // The density goes along so that the surface measures canvas pixels, though it holds device
    // pixels.
    picture->scaled.reset(shown ? gdk_cairo_surface_create_from_pixbuf(shown.get(), density, nullptr) : nullptr);
}

static void picture_draw(OvCanvasItem *item, cairo_t *cr, const cairo_region_t *region)
{
    OvCanvasPixbuf *picture = as_picture(item);
    const GdkRectangle place = {int(item->x1), int(item->y1), int(item->x2 - item->x1), int(item->y2 - item->y1)};
    GdkRectangle needed;
    cairo_region_get_extents(region, &needed);
    // From here on `needed` is only the part of the region that the picture covers. scale relies
    // on that, as it can't supply anything outside the picture.
    if (!picture->pixbuf || !gdk_rectangle_intersect(&place, &needed, &needed))
        return;
    scale(picture, place, {needed.x - place.x, needed.y - place.y, needed.width, needed.height});
    if (!picture->scaled)
        return;
    // The image starts where its part does, which isn't the picture's corner when only a part was
    // made.
    cairo_set_source_surface(cr, picture->scaled.get(), place.x + picture->scaled_part.x,
                             place.y + picture->scaled_part.y);
    gdk_cairo_rectangle(cr, &needed);
    cairo_fill(cr);
}

static double picture_point(OvCanvasItem *item, double x, double y, int, int, OvCanvasItem **actual_item)
{
    const OvCanvasPixbuf *picture = as_picture(item);
    *actual_item = item;
    // Returned wherever the picture isn't hit; a hit returns 0. It grows with the zoom and is
    // never below 10.
    const double miss = 2 * item->canvas->pixels_per_unit + 10;
    double x1 = 0, y1 = 0, x2 = 0, y2 = 0;
    picture_bounds(item, &x1, &y1, &x2, &y2);
    // The right and bottom edges don't belong to the picture. This keeps the column and row below
    // inside the image, and a picture without extent ends here before anything is divided by its
    // size.
    if (!picture->pixbuf || x < x1 || x >= x2 || y < y1 || y >= y2)
        return miss;
    const GdkPixbuf *image = picture->pixbuf.get();
    if (picture->point_ignores_alpha || !gdk_pixbuf_get_has_alpha(image))
        return 0;
    // The point's share of the shown width, applied to the image: 12.5 units into a picture 50
    // wide, with 100 image pixels across, is column 25.
    const int column = int((x - x1) * gdk_pixbuf_get_width(image) / (x2 - x1));
    const int row = int((y - y1) * gdk_pixbuf_get_height(image) / (y2 - y1));
    // An image with alpha has four bytes a pixel, the alpha last. Rows are found by the stride, as
    // they may be padded.
    const guint8 *pixel = gdk_pixbuf_read_pixels(image) + size_t(row) * gdk_pixbuf_get_rowstride(image) + 4 * column;
    // Pixels that are at least about half opaque count as hit.
    return pixel[3] >= 128 ? 0 : miss;
}

static void picture_translate(OvCanvasItem *item, double dx, double dy)
{
    OvCanvasPixbuf *picture = as_picture(item);
    const double zoom = item->canvas->pixels_per_unit;
    // The move is in units, so a position kept in pixels takes it times the zoom: 3 units at a
    // zoom of 2 add 6.
    picture->x += dx * (picture->x_in_pixels ? zoom : 1);
    picture->y += dy * (picture->y_in_pixels ? zoom : 1);
    picture->outdated = true;
}

static void write_pixbuf(OvCanvasPixbuf *picture, const GValue *value)
{
    auto *pixbuf = static_cast<GdkPixbuf *>(g_value_get_object(value));
    // Only 8-bit RGB, with or without alpha, is accepted, which picture_point's reading of the
    // pixels depends on. Anything else logs a warning and leaves the present picture in place.
    // Null is allowed and removes the picture.
    if (pixbuf) {
        g_return_if_fail(gdk_pixbuf_get_colorspace(pixbuf) == GDK_COLORSPACE_RGB);
        g_return_if_fail(gdk_pixbuf_get_n_channels(pixbuf) == 3 || gdk_pixbuf_get_n_channels(pixbuf) == 4);
        g_return_if_fail(gdk_pixbuf_get_bits_per_sample(pixbuf) == 8);
    }
    picture->pixbuf = Ref<GdkPixbuf>::share(pixbuf);
    // The new picture may have the size of the old one, in which case the update wouldn't drop the
    // scaled image.
    picture->scaled.reset();
}

using P = Property<OvCanvasPixbuf>;
using F = OvCanvasPixbufFields;

template <auto length>
static P length_property(const char *name)
{
    P property = P::field<length>(property_double(name));
    // Replaces the plain field writer by one that refuses negative lengths and, since the
    // comparison fails for it, not-a-number; the old length then stays.
    property.write = [](OvCanvasPixbuf *picture, const GValue *value) {
        const double val = g_value_get_double(value);
        g_return_if_fail(val >= 0.0);
        picture->*length = val;
    };
    return property;
}

static void pixbuf_class_fill(OvCanvasPixbufClass *klass)
{
    klass->update = picture_update;
    klass->draw = picture_draw;
    klass->point = picture_point;
    klass->translate = picture_translate;
    klass->bounds = picture_bounds;
    object_class_properties<OvCanvasPixbuf>(
        klass,
        {{property_object("pixbuf", GDK_TYPE_PIXBUF), write_pixbuf,
          [](OvCanvasPixbuf *picture, GValue *value) { g_value_set_object(value, picture->pixbuf.get()); }},
         length_property<&F::width>("width"),
         P::field<&F::width_set>(property_boolean("width_set")),
         P::field<&F::width_in_pixels>(property_boolean("width_in_pixels")),
         length_property<&F::height>("height"),
         P::field<&F::height_set>(property_boolean("height_set")),
         P::field<&F::height_in_pixels>(property_boolean("height_in_pixels")),
         P::field<&F::x>(property_double("x")),
         P::field<&F::x_in_pixels>(property_boolean("x_in_pixels")),
         P::field<&F::y>(property_double("y")),
         P::field<&F::y_in_pixels>(property_boolean("y_in_pixels")),
         P::field<&F::anchor>(property_enum("anchor", gtk_anchor_type_get_type(), GTK_ANCHOR_NORTH_WEST)),
         {property_enum("interp_type", GDK_TYPE_INTERP_TYPE, GDK_INTERP_BILINEAR),
          [](OvCanvasPixbuf *picture, const GValue *value) {
              picture->interp_type = property_value<GdkInterpType>(value);
              // Interpolation doesn't alter the size, so the update would keep the image made the
              // old way.
              picture->scaled.reset();
          },
          [](OvCanvasPixbuf *picture, GValue *value) { g_value_set_enum(value, picture->interp_type); }},
         P::field<&F::point_ignores_alpha>(property_boolean("point_ignores_alpha"))},
        [](OvCanvasPixbuf *picture) {
            // The mark is needed as well as the request: without it picture_update returns early
            // unless the update is a deep one.
            picture->outdated = true;
            ov_canvas_item_request_update(picture);
        });
}

GType ov_canvas_pixbuf_get_type()
{
    static const GType type = object_class_register<OvCanvasPixbuf, OvCanvasPixbufFields, OvCanvasPixbufClass>(
        "OvCanvasPixbuf", ov_canvas_item_get_type(), pixbuf_class_fill);
    return type;
}
