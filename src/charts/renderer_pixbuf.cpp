/*
 * Keeps a drawing of a graph in an image surface and makes it anew only when the size, the zoom,
 * the layout or a pending update asks for it. The update function settles scale and allocation,
 * then draw() renders the view through the inherited cairo functions, whose context is set just
 * for that time. Functions set in the class bring widths and places to whole pixels. The marker is
 * kept as a surface until the style changes, and the pixbuf is made from the drawing on request
 * and dropped when the next one begins.
 */
#include "charts/renderer_pixbuf.h"

#include "core/prefs/prefs.h"

#include <cmath>

static OvgRendererPixbuf *of(const OvgRenderer *renderer)
{
    return static_cast<OvgRendererPixbuf *>(const_cast<OvgRenderer *>(renderer));
}

// ---- Whole pixels

// Thin lines fade rather than vanish.
static double stroke_width(const OvgRenderer *renderer, double width)
{
    // Zero stands for a line of one pixel, a negative width for none. At a scale of 2, a width of
    // 0.3 gives 0.6, and 1.4 gives 2.8, cut to 2.
    if (width <= 0)
        return width < 0 ? 0 : 1;
    const double pixels = width * renderer->scale;
    return pixels <= 1 ? pixels : std::floor(pixels);
}

static double line_size(const OvgRenderer *renderer, double width)
{
    // A faded line of 0.6 counts as a whole pixel; from 1 on both functions agree.
    return std::ceil(stroke_width(renderer, width));
}

// Lines of an odd width run through the middle of pixels, others between them.
static void sharp_path(OvgRenderer *, OvgPath *path, double line_width)
{
    // At a width of 1, 3.2 and 3.9 both go to 3.5, the middle of pixel 3. At a width of 2, 3.2
    // goes to 3 and 3.5 to 4.
    const bool through_middle = line_width <= 1 || std::fmod(std::rint(line_width), 2) != 0;
    for (OvgPathPoint &point : path->points)
        for (double *place : {&point.x, &point.y})
            *place = through_middle ? std::floor(*place) + 0.5 : std::floor(*place + 0.5);
}

// ---- Markers are drawn once and copied to each point

static void forget_marker(OvgRenderer *renderer)
{
    of(renderer)->marker = nullptr;
    // The style hooks set below replace those of the cairo class, so the layout has to be dropped
    // here too, or texts would keep the old font.
    of(renderer)->layout = {};
}

static void draw_marker(OvgRenderer *renderer, double x, double y)
{
    OvgRendererPixbuf *self = of(renderer);
    GdkPixbuf *picture =
        ov_marker_get_pixbuf(renderer->style_stack.back()->marker.marker_object.get(), renderer->scale);
    if (!picture)
        return;
    // Made at the first point after a change of style and reused for the points that follow.
    if (!self->marker)
        self->marker.reset(gdk_cairo_surface_create_from_pixbuf(picture, 1, nullptr));
    // The centre is rounded first, then the corner: for x = 10.4 and a picture 7 wide, 10 - 3.5 =
    // 6.5 becomes 6. At a whole corner the pixels are copied without blurring.
    const double left = std::floor(std::floor(x + 0.5) - gdk_pixbuf_get_width(picture) * 0.5);
    const double top = std::floor(std::floor(y + 0.5) - gdk_pixbuf_get_height(picture) * 0.5);
    // Also turns away places that are not numbers.
    if (!(std::fabs(left) < G_MAXINT16 && std::fabs(top) < G_MAXINT16))
        return;
    cairo_set_source_surface(self->cr, self->marker.get(), left, top);
    cairo_paint(self->cr);
}

// ---- The drawing

OvgRendererPixbuf *ovg_renderer_pixbuf_new(OvgGraph *graph)
{
    return static_cast<OvgRendererPixbuf *>(g_object_new(ovg_renderer_pixbuf_get_type(), "model", graph, nullptr));
}

static bool draw(OvgRendererPixbuf *renderer)
{
    // The old picture is out of date from here on, even if this drawing fails.
    renderer->pixbuf = {};
    const bool possible = 0 < renderer->w && renderer->w <= G_MAXINT16 && 0 < renderer->h && renderer->h <= G_MAXINT16;
    if (possible && !renderer->surface)
        renderer->surface.reset(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, renderer->w, renderer->h));
    // A permitted size can still fail, for want of memory.
    if (!possible || cairo_surface_status(renderer->surface.get()) != CAIRO_STATUS_SUCCESS) {
        g_warning("Chart is too large");
        renderer->surface = nullptr;
        return false;
    }
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(renderer->surface.get()));
    // The surface is reused while the size stays the same, so the old drawing must be wiped to
    // transparent first.
    cairo_set_operator(cr.get(), CAIRO_OPERATOR_CLEAR);
    cairo_paint(cr.get());
    cairo_set_operator(cr.get(), CAIRO_OPERATOR_OVER);
    renderer->cr = cr.get();
    ovg_view_render(renderer->view.get(), nullptr);
    // The context is destroyed at the end of this function, so no pointer to it may stay.
    renderer->cr = nullptr;
    ++renderer->drawings;
    return true;
}

bool ovg_renderer_pixbuf_update(OvgRendererPixbuf *renderer, int w, int h, double zoom)
{
    g_return_val_if_fail(IS_OVG_RENDERER_PIXBUF(renderer), false);
    g_return_val_if_fail(renderer->view, false);
    // What asks for an update from here on is served by this one: nobody is told.
    bool redraw = std::exchange(renderer->update_pending, true) || !renderer->surface;
    if (!renderer->surface)
        ovg_graph_force_update(renderer->model);

    const OvgViewAllocation page = {double(w), double(h), 0, 0};
    const OvgViewAllocation &current = renderer->view->allocation;
    // The zoom is kept as a float: compared as a double, 0.1 would differ each time and force a
    // new drawing.
    if (w != renderer->w || h != renderer->h || float(zoom) != renderer->zoom) {
        // Pixels per point. A graph of 400 by 300 points at 800 by 300 pixels gets 2 and 1, and
        // the smaller one, 1, becomes the scale.
        renderer->scale_x = float(w / renderer->logical_width_pts);
        renderer->scale_y = float(h / renderer->logical_height_pts);
        renderer->scale = std::min(renderer->scale_x, renderer->scale_y);
        renderer->zoom = float(zoom);
        renderer->text_dpi = qdl_app_display_dpi_get(false);
        renderer->w = w;
        renderer->h = h;
        // It has the old size; draw() makes a new one when there is none.
        renderer->surface = nullptr;
        ovg_view_size_allocate(renderer->view.get(), &page);
        redraw = true;
    } else if (current.w != page.w || current.h != page.h) {
        ovg_view_size_allocate(renderer->view.get(), &page);
        redraw = true;
    } else if (ovg_view_update_sizes(renderer->view.get()))
        redraw = true;
    // False both when nothing had changed and when the drawing failed.
    const bool drawn = redraw && draw(renderer);
    renderer->update_pending = false;
    return drawn;
}

GdkPixbuf *ovg_renderer_pixbuf_get(OvgRendererPixbuf *renderer)
{
    g_return_val_if_fail(IS_OVG_RENDERER_PIXBUF(renderer), nullptr);
    if (!renderer->pixbuf && renderer->surface)
        renderer->pixbuf = Ref(gdk_pixbuf_get_from_surface(renderer->surface.get(), 0, 0, renderer->w, renderer->h));
    return renderer->pixbuf.get();
}

GType ovg_renderer_pixbuf_get_type()
{
    static const GType type = object_class_register<OvgRendererPixbuf, OvgRendererPixbufFields, OvgRendererPixbufClass>(
        "OvgRendererPixbuf", ovg_renderer_cairo_get_type(), [](OvgRendererPixbufClass *klass) {
            klass->whole_pixels = true;
            klass->stroke_width = stroke_width;
            klass->line_size = line_size;
            klass->sharp_path = sharp_path;
            klass->push_style = [](OvgRenderer *renderer, OvgStyle *) { forget_marker(renderer); };
            klass->pop_style = forget_marker;
            klass->draw_marker = draw_marker;
        });
    return type;
}
