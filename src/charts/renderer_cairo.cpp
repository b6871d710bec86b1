/*
 * Draws paths, polygons, texts and markers with cairo on a context that a derived class supplies,
 * and installs these functions in an abstract class. Each drawing function takes its look from the
 * top of the style stack, lays a path or a text, then strokes, fills or shows it. The text layout
 * is kept between calls and dropped whenever a style is pushed or popped, because it carries the
 * font of the style it was made for. limit() saves the context, so each call of it needs one
 * cairo_restore, in the same function or in clip_pop.
 */
#include "charts/renderer_cairo.h"

#include "base/seen_text.h"

#include <cmath>
#include <span>

// The cast is unchecked, so the renderer must be of this class or of one derived from it.
static OvgRendererCairo *of(const OvgRenderer *renderer)
{
    return static_cast<OvgRendererCairo *>(const_cast<OvgRenderer *>(renderer));
}

static OvgRendererCairoClass *class_of(const OvgRenderer *renderer)
{
    return object_class<OvgRendererCairoClass>(renderer);
}

static const OvgStyle *style_of(const OvgRenderer *renderer)
{
    // Needs at least one style on the stack, so a style must be pushed before anything is drawn or
    // measured.
    return renderer->style_stack.back().get();
}

// ---- Lines and areas

static void trace(cairo_t *cr, std::span<const OvgPathPoint> points)
{
    cairo_new_path(cr);
    for (const OvgPathPoint &point : points) // the first one always begins a line
        point.is_start ? cairo_move_to(cr, point.x, point.y) : cairo_line_to(cr, point.x, point.y);
}

// Limits what follows to a rectangle, until the context is restored.
static void limit(cairo_t *cr, const OvgViewAllocation *bounds)
{
    // Saved even without bounds, so that callers can restore without asking whether there was a
    // clip.
    cairo_save(cr);
    if (!bounds)
        return;
    // Points left in the current path would otherwise become part of the clip.
    cairo_new_path(cr);
    cairo_rectangle(cr, bounds->x, bounds->y, bounds->w, bounds->h);
    cairo_clip(cr);
}

// The current path.
static void stroke(const OvgRenderer *renderer, const OvgStyleLine &line, const std::vector<double> &dash)
{
    cairo_t *cr = of(renderer)->cr;
    // The pixbuf class strokes a line of 0.3 pixels at 0.3, though its line_size gives 1.
    const double width = class_of(renderer)->stroke_width ? class_of(renderer)->stroke_width(renderer, line.width)
                                                          : ovg_renderer_line_size(renderer, line.width);
    // The path stays behind here, which does no harm because trace() and limit() begin a new one.
    if (width <= 0)
        return;
    ov_color_set_source(line.color, cr);
    cairo_set_line_width(cr, width);
    cairo_set_line_join(cr, CAIRO_LINE_JOIN_MITER);
    cairo_set_line_cap(cr, CAIRO_LINE_CAP_BUTT);
    // At 4, corners sharper than about 29 degrees are cut off instead of ending in a long spike.
    cairo_set_miter_limit(cr, 4);
    // An empty vector means no dashes, which cairo draws as a solid line.
    cairo_set_dash(cr, dash.data(), int(dash.size()), 0.5);
    cairo_stroke(cr);
}

static void draw_path(OvgRenderer *renderer, const OvgPath &path, const OvgViewAllocation *bounds)
{
    const OvgStyle *style = style_of(renderer);
    // Leaves before limit() has saved the context, so there is nothing to restore.
    if (!ovg_style_is_line_visible(style))
        return;
    cairo_t *cr = of(renderer)->cr;
    double pixel = 1, unused = 0;
    // One device pixel in user units, such as 0.5 on a context scaled by 2, so that the thinning
    // follows the real resolution.
    cairo_device_to_user_distance(cr, &pixel, &unused);
    limit(cr, bounds);
    const OvgPath thinned = path_near(path_thinned(path, pixel));
    const std::span points(thinned.points);
    const bool is_tangle = points.size() > 5000;
    if (is_tangle || points.size() < path.points.size()) // so dense that its edges can't be told apart
        cairo_set_antialias(cr, CAIRO_ANTIALIAS_FAST);
    // In parts: cairo looks for each place where a line crosses itself, which would take seconds.
    const size_t at_once = is_tangle ? 500 : points.size();
    // Neighbouring parts share a point, so no segment is lost: of 5001 points the first part takes
    // 0 to 500, the next 500 to 1000, the last 4500 to 5000. An empty path never enters the loop,
    // where a step of 0 would not advance.
    for (size_t first = 0; first + 1 < points.size(); first += at_once) {
        // A part may begin with a point that starts no line; without a current point cairo_line_to
        // acts as cairo_move_to.
        trace(cr, points.subspan(first, std::min(at_once + 1, points.size() - first)));
        stroke(renderer, style->line, renderer->line_dash);
    }
    cairo_restore(cr);
}

// Stretched, as tiles from the top left corner, or in the middle. A pixel of the image is a unit of the zoom.
static void paint_image(cairo_t *cr, const OvgStyleFill &fill, const OvgPathBox &box, double zoom)
{
    const double w = box.x1 - box.x0, h = box.y1 - box.y0;
    if (!fill.image || !(w > 0 && h > 0)) // a scale of 0 would end all drawing
        return;
    const double image_w = fill.image_width, image_h = fill.image_height;
    cairo_save(cr);
    // The current path becomes the clip, so that cairo_paint covers just that shape. This uses the
    // path up.
    cairo_clip(cr);
    cairo_translate(cr, box.x0, box.y0);
    if (fill.image_fit == OVG_IMAGE_STRETCHED)
        cairo_scale(cr, w / image_w, h / image_h);
    else
        cairo_scale(cr, zoom, zoom);
    // Counted after the scaling, hence w / zoom: a box 300 wide at zoom 2 has 150 units, so an
    // image 100 wide begins 25 units in. A larger image begins at the corner and is cut at the
    // right and the bottom.
    if (fill.image_fit == OVG_IMAGE_CENTRED)
        cairo_translate(cr, std::max((w / zoom - image_w) / 2, 0.0), std::max((h / zoom - image_h) / 2, 0.0));
    // The pixbuf may be decoded at another size than the image counts as: 200 pixels for an
    // image_width of 100 are drawn at a scale of 0.5.
    cairo_scale(cr, image_w / gdk_pixbuf_get_width(fill.image.get()),
                image_h / gdk_pixbuf_get_height(fill.image.get()));
    gdk_cairo_set_source_pixbuf(cr, fill.image.get(), 0, 0);
    // The extend belongs to the source pattern, so it can be set only once the source is there.
    // Padding keeps the edges of a stretched image from blending with the transparency around it.
    if (fill.image_fit == OVG_IMAGE_TILED)
        cairo_pattern_set_extend(cairo_get_source(cr), CAIRO_EXTEND_REPEAT);
    else if (fill.image_fit == OVG_IMAGE_STRETCHED)
        cairo_pattern_set_extend(cairo_get_source(cr), CAIRO_EXTEND_PAD);
    cairo_paint(cr);
    cairo_restore(cr);
}

// Patterns and gradients become the source of one cairo_fill; an image is clipped to the path and
// painted instead, so it returns before the fill. Without a fill the path stays as it was.
void ovg_style_fill_path(cairo_t *cr, const OvgStyleFill &fill, const OvgPathBox &box, double zoom)
{
    switch (fill.type) {
    case OVG_FILL_STYLE_NONE:
        return;
    case OVG_FILL_STYLE_PATTERN:
        ov_pattern_set_source(&fill.pattern, 0, cr);
        break;
    case OVG_FILL_STYLE_GRADIENT:
        ov_gradient_set_source(fill.gradient_dir, fill.pattern.back, fill.pattern.fore, box.x0, box.y0, box.x1, box.y1,
                               cr);
        break;
    case OVG_FILL_STYLE_IMAGE:
        paint_image(cr, fill, box, zoom);
        return;
    }
    cairo_fill(cr);
}

static void draw_polygon(OvgRenderer *renderer, const OvgPath &whole, bool narrow, const OvgViewAllocation *bounds)
{
    const OvgPath path = path_near_closed(whole);
    // Returns before limit(), so that no saved state is left over.
    if (path.points.empty())
        return;
    const OvgStyle *style = style_of(renderer);
    cairo_t *cr = of(renderer)->cr;
    limit(cr, bounds);
    trace(cr, path.points);
    cairo_close_path(cr);
    ovg_style_fill_path(cr, style->fill, path_box(path), renderer->zoom);
    if (!narrow && ovg_style_is_outline_visible(style)) {
        // Filling has used up the path, so the outline needs it traced again.
        trace(cr, path.points);
        cairo_close_path(cr);
        stroke(renderer, style->outline, renderer->outline_dash);
    }
    cairo_restore(cr);
}

// ---- Texts

static PangoLayout *layout_of(OvgRenderer *renderer, const char *text)
{
    OvgRendererCairo *self = of(renderer);
    // Made for the first text after a change of style and then reused with another string. Zoom
    // and text_dpi are read only here, so a new value of either counts once the layout has been
    // forgotten. The pointer returned is borrowed, and the next call changes its text.
    if (!self->layout) {
        // Unhinted, so that lines are as long on the screen as on paper.
        const Ref context(pango_font_map_create_context(pango_cairo_font_map_get_default()));
        const Owned<cairo_font_options_t, cairo_font_options_destroy> options(cairo_font_options_create());
        cairo_font_options_set_hint_metrics(options.get(), CAIRO_HINT_METRICS_OFF);
        cairo_font_options_set_antialias(options.get(), CAIRO_ANTIALIAS_GRAY);
        pango_cairo_context_set_font_options(context.get(), options.get());
        // Turns points into units: a font of 12 points is 12 units high at 72 and 16 at 96.
        pango_cairo_context_set_resolution(context.get(), self->text_dpi);
        self->layout = Ref(pango_layout_new(context.get()));
        // A copy, because its size is changed below and the font of the style must keep its own.
        const Owned<PangoFontDescription, pango_font_description_free> desc(
            pango_font_description_copy(style_of(renderer)->font.font->desc.get()));
        const double size = renderer->zoom * double(pango_font_description_get_size(desc.get()));
        // Keeps the font between 1 and 1000 points at any zoom: 10 points at a zoom of 0.05 would
        // be 0.5 and become 1.
        pango_font_description_set_size(desc.get(), int(std::clamp(size, 1.0 * PANGO_SCALE, 1000.0 * PANGO_SCALE)));
        pango_layout_set_font_description(self->layout.get(), desc.get());
    }
    const std::string_view seen = text_that_can_be_seen(text);
    // The length goes along because a string_view need not end in a null byte. Pango keeps its own
    // copy of the text.
    pango_layout_set_text(self->layout.get(), seen.data(), int(seen.size()));
    return self->layout.get();
}

static OvgViewRequisition size_of(PangoLayout *layout)
{
    int w, h;
    pango_layout_get_size(layout, &w, &h);
    // Pango counts in 1024ths of a unit, so 20480 is 20.
    return {double(w) / PANGO_SCALE, double(h) / PANGO_SCALE};
}

static OvgViewRequisition measure_text(OvgRenderer *renderer, const char *text)
{
    const OvgViewRequisition size = size_of(layout_of(renderer, text));
    // Rounded up, so that the text still fits: 20.3 by 11 becomes 21 by 11.
    return class_of(renderer)->whole_pixels ? OvgViewRequisition{std::ceil(size.w), std::ceil(size.h)} : size;
}

static void draw_text(OvgRenderer *renderer, const char *text, double x, double y, GtkAnchorType anchor,
                      OvgViewAllocation *result)
{
    PangoLayout *layout = layout_of(renderer, text);
    // Sets the same text in the same layout again, so the pointer above stays good.
    const OvgViewRequisition size = measure_text(renderer, text);
    x -= anchor_from_left(anchor, size.w);
    y -= anchor_from_top(anchor, size.h);
    // What would begin beyond the left or upper edge begins there.
    const OvgViewAllocation clip = renderer->clip_stack.empty() ? OvgViewAllocation() : renderer->clip_stack.back();
    x = std::max(x, clip.x);
    y = std::max(y, clip.y);
    if (class_of(renderer)->whole_pixels) { // halves all go one way, so that lines of a legend stay equally far apart
        // 2.5 becomes 3 and -2.5 becomes -2, where std::round would give -3.
        x = std::floor(x + 0.5);
        y = std::floor(y + 0.5);
    }
    cairo_t *cr = of(renderer)->cr;
    ov_color_set_source(style_of(renderer)->font.color, cr);
    cairo_move_to(cr, x, y);
    pango_cairo_show_layout(cr, layout);
    if (result)
        *result = {size.w, size.h, x, y};
}

static void forget_layout(OvgRenderer *renderer)
{
    // The next text makes a new layout, from the style that is on top by then.
    of(renderer)->layout = {};
}

// ---- Markers

static void draw_marker(OvgRenderer *renderer, double x, double y)
{
    const OvMarker *marker = style_of(renderer)->marker.marker_object.get();
    // Marker paths are scaled by this: at a size of 10, a point at 1 lies 5 units from the centre.
    const double half = ovg_renderer_line_size(renderer, ov_marker_get_size(marker)) / 2;
    // The negated test also catches a size that is not a number. A scale of 0 would put the
    // context into a lasting error state.
    if (ov_marker_get_shape(marker) == OV_MARKER_NONE || !(half > 0))
        return;
    const OvMarkerPaths paths = ov_marker_get_paths(marker);
    cairo_t *cr = of(renderer)->cr;
    // The scale holds only while points are added. The path outlasts the restore, so the outline
    // is stroked with its own width and not with one multiplied by half.
    const auto trace_marker = [&](const OvMarkerPath *path) {
        cairo_save(cr);
        cairo_new_path(cr);
        cairo_translate(cr, x, y);
        cairo_scale(cr, half, half);
        ov_marker_path_trace(*path, cr);
        cairo_restore(cr);
    };
    trace_marker(paths.fill);
    ov_color_set_source(ov_marker_get_fill_color(marker), cr);
    cairo_fill(cr);
    trace_marker(paths.outline);
    ov_color_set_source(ov_marker_get_outline_color(marker), cr);
    cairo_set_line_width(cr, ovg_renderer_line_size(renderer, ov_marker_get_outline_width(marker)));
    cairo_set_line_cap(cr, CAIRO_LINE_CAP_ROUND);
    // Solid, whatever dash the context had before.
    cairo_set_dash(cr, nullptr, 0, 0);
    cairo_stroke(cr);
}

// ---- The class

GType ovg_renderer_cairo_get_type()
{
    static const GType type = object_class_register<OvgRendererCairo, OvgRendererCairoFields, OvgRendererCairoClass>(
        "OvgRendererCairo", ovg_renderer_get_type(),
        [](OvgRendererCairoClass *klass) {
            klass->push_style = [](OvgRenderer *renderer, OvgStyle *) { forget_layout(renderer); };
            klass->pop_style = forget_layout;
            // Leaves a saved state that clip_pop restores, so the two must come in pairs and
            // properly nested.
            klass->clip_push = [](OvgRenderer *renderer, const OvgViewAllocation *clip) {
                limit(of(renderer)->cr, clip);
            };
            klass->clip_pop = [](OvgRenderer *renderer) { cairo_restore(of(renderer)->cr); };
            klass->draw_path = draw_path;
            klass->draw_polygon = draw_polygon;
            klass->draw_text = draw_text;
            klass->draw_marker = draw_marker;
            klass->measure_text = measure_text;
        },
        nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}
