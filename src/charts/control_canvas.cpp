/*
 * Shows a graph on a canvas as a picture that a pixbuf renderer has drawn. update works out the
 * item's box in canvas pixels, has the renderer draw for that size, and takes a reference to the
 * resulting surface; draw stretches that surface over the box. set_renderer ties the item to a
 * renderer, whose "request-update" signal asks the canvas for another update. As the renderer may
 * serve other items in between, its count of drawings tells each item whether the surface it holds
 * is still the latest.
 */
#include "charts/control_canvas.h"

#include "base/property.h"
#include "canvas/canvas.h"

#include <cmath>

static OvgControlCanvas *of(OvCanvasItem *item)
{
    return static_cast<OvgControlCanvas *>(item);
}

static constexpr auto parent_class = object_parent_class<OvgControlCanvas, OvCanvasItemClass>;

// A chart over whole columns is millions of pixels high. It is drawn no larger than this, and stretched.
static const int most_pixels = 8000;

// A canvas pixel is several of the screen's where everything is enlarged: the drawing has all of them.
static double drawing_scale(const OvgControlCanvas *item, int w, int h)
{
    const double device = gtk_widget_get_scale_factor(GTK_WIDGET(item->canvas));
    // On a device scale of 2, a box of 1000 by 500 gives 2, as 8000 / 1000 is more; one of 1000 by
    // 16000 gives 0.5, and so a drawing of 500 by 8000. The 1 keeps an empty box from dividing by
    // zero.
    return std::min(device, double(most_pixels) / std::max({w, h, 1}));
}

static void update(OvCanvasItem *base, double i2w_dx, double i2w_dy, OvCanvasUpdateFlags flags)
{
    OvgControlCanvas *item = of(base);
    // The former box is needed after the parent's update has overwritten it: the comparison at the
    // end tells by it whether the item has moved or changed its size.
    const double old_x1 = item->x1, old_y1 = item->y1, old_x2 = item->x2, old_y2 = item->y2;
    parent_class()->update(item, i2w_dx, i2w_dy, flags);
    item->x1 = old_x1; // the group's own box is that of its children
    item->y1 = old_y1;
    item->x2 = old_x2;
    item->y2 = old_y2;

    int x1, y1, x2, y2;
    const double x = item->offset_x + i2w_dx, y = item->offset_y + i2w_dy;
    ov_canvas_w2c(item->canvas, x, y, &x1, &y1);
    ov_canvas_w2c(item->canvas, x + item->w, y + item->h, &x2, &y2);
    if (item->renderer && x1 < x2 && y1 < y2) {
        const double scale = drawing_scale(item, x2 - x1, y2 - y1);
        // At least one pixel remains of the shorter side: a box of 10 by 2000000 has a scale of
        // 0.004, which would round its width to 0.
        const auto pixels = [scale](int length) { return std::max(1, int(std::rint(length * scale))); };
        ovg_renderer_pixbuf_update(item->renderer.get(), pixels(x2 - x1), pixels(y2 - y1),
                                   item->canvas->pixels_per_unit * scale);
    }
    // It may have been drawn for another item.
    const unsigned drawings = item->renderer ? item->renderer->drawings : 0;
    // Counts and compares in one step. Without a renderer both counts are 0, since set_renderer
    // clears the item's, so a new drawing implies that there is a renderer to take it from.
    const bool is_new = std::exchange(item->drawn, drawings) != drawings;
    if (is_new)
        item->drawing.reset(item->renderer->surface ? cairo_surface_reference(item->renderer->surface.get()) : nullptr);
    // A changed box has to be made known to the canvas; a new drawing in the same box just needs
    // painting again.
    if (x1 != old_x1 || y1 != old_y1 || x2 != old_x2 || y2 != old_y2)
        ov_canvas_update_bbox(item, x1, y1, x2, y2);
    else if (is_new)
        ov_canvas_item_request_redraw(item);
}

static void draw(OvCanvasItem *base, cairo_t *cr, const cairo_region_t *region)
{
    OvgControlCanvas *item = of(base);
    if (cairo_surface_t *drawing = item->drawing.get(); // a scale of 0 would end all drawing
        drawing && item->x1 < item->x2 && item->y1 < item->y2) {
        cairo_save(cr);
        cairo_rectangle(cr, item->x1, item->y1, item->x2 - item->x1, item->y2 - item->y1);
        cairo_clip(cr);
        cairo_translate(cr, item->x1, item->y1);
        // Undoes the scale of the drawing: a surface of 500 by 8000 in a box of 1000 by 16000 is
        // stretched by 2 both ways.
        cairo_scale(cr, (item->x2 - item->x1) / cairo_image_surface_get_width(drawing),
                    (item->y2 - item->y1) / cairo_image_surface_get_height(drawing));
        cairo_set_source_surface(cr, drawing, 0, 0);
        cairo_paint(cr);
        cairo_restore(cr);
    }
    // Comes last, so that the group's children lie above the picture.
    parent_class()->draw(item, cr, region);
}

static void set_renderer(OvgControlCanvas *item, Ref<OvgRendererPixbuf> renderer)
{
    item->renderer = std::move(renderer);
    item->drawing = nullptr;
    // The count belongs to the former renderer. From 0, the first drawing of the new one is
    // noticed.
    item->drawn = 0;
    item->update_notice = {};
    // Swapped, the item arrives as the first argument, so that the canvas's function can serve as
    // the handler as it is.
    if (item->renderer)
        item->update_notice = Connection(item->renderer.get(), "request-update",
                                         G_CALLBACK(ov_canvas_item_request_update), item, G_CONNECT_SWAPPED);
}

template <auto field>
static Property<OvgControlCanvas> logical_size(const char *name)
{
    return {property_double(name, 0),
            [](OvgControlCanvas *item, const GValue *value) {
                // The size is kept in the renderer, not in the item, so "model" or "renderer" has
                // to be set before it. Items that share a renderer share this size too.
                g_return_if_fail(item->renderer);
                item->renderer.get()->*field = g_value_get_double(value);
                item->renderer->w = 0; // another scale follows
            },
            [](OvgControlCanvas *item, GValue *value) {
                g_value_set_double(value, item->renderer ? item->renderer.get()->*field : 0);
            }};
}

static void fill_class(OvgControlCanvasClass *klass)
{
    klass->update = update;
    klass->draw = draw;
    // The distance is 0 whatever the point, so the item itself answers for its whole area, not its
    // children.
    klass->point = [](OvCanvasItem *item, double, double, int, int, OvCanvasItem **actual_item) {
        *actual_item = item;
        return 0.0;
    };
    klass->bounds = [](OvCanvasItem *item, double *x1, double *y1, double *x2, double *y2) {
        *x1 = item->x1;
        *y1 = item->y1;
        *x2 = item->x2;
        *y2 = item->y2;
    };
    using P = Property<OvgControlCanvas>;
    object_class_properties<OvgControlCanvas>(
        klass,
        {P::field<&OvgControlCanvasFields::h>(property_double("h", 0, G_MAXDOUBLE, 100)),
         P::field<&OvgControlCanvasFields::w>(property_double("w", 0, G_MAXDOUBLE, 100)),
         {property_object("model", ovg_object_get_type()),
          [](OvgControlCanvas *item, const GValue *value) {
              auto *graph = static_cast<OvgGraph *>(g_value_get_object(value));
              // A model that is no graph leaves the item without a renderer, and it then draws
              // nothing but its children.
              set_renderer(item, Ref(IS_OVG_GRAPH(graph) ? ovg_renderer_pixbuf_new(graph) : nullptr));
          },
          nullptr},
         {property_object("renderer", ovg_renderer_pixbuf_get_type()),
          [](OvgControlCanvas *item, const GValue *value) {
              set_renderer(item,
                           Ref<OvgRendererPixbuf>::share(static_cast<OvgRendererPixbuf *>(g_value_get_object(value))));
          },
          [](OvgControlCanvas *item, GValue *value) { g_value_set_object(value, item->renderer.get()); }},
         logical_size<&OvgRendererFields::logical_width_pts>("logical_width_pts"),
         logical_size<&OvgRendererFields::logical_height_pts>("logical_height_pts")},
        [](OvgControlCanvas *item) { ov_canvas_item_request_update(item); });
}

GType ovg_control_canvas_get_type()
{
    static const GType type = object_class_register<OvgControlCanvas, OvgControlCanvasFields, OvgControlCanvasClass>(
        "OvgControlCanvas", ov_canvas_group_get_type(), fill_class);
    return type;
}
