/*
 * Writes a graph as an SVG document by building a libxml2 tree and dumping it to the output. The
 * export function sets up the renderer, the root and a defs element, then lets the view render.
 * The drawing functions add elements below the current node, while gradients, patterns, pictures
 * and clips go into defs and are referred to by id. A map keeps equal gradients, patterns and
 * pictures from being defined twice. The cairo base class still measures and lays out the texts,
 * but is given no context to draw on.
 */
#include "charts/renderer_svg.h"

#include "charts/renderer_cairo.h"
#include "charts/xml_out.h"

#include <gsf/gsf-libxml.h>

#include <cmath>
#include <map>

namespace
{
struct OvgRendererSvgFields {
    // Both nodes belong to the document, which the export function owns, so they are good only
    // until it returns.
    xmlNode *defs = nullptr;                        // what drawings refer to
    xmlNode *current = nullptr;                     // where drawings go: the root, or the group of the innermost clip
    std::map<std::string, std::string> definitions; // gradients, patterns and pictures by what they look like
    // They number the ids. Each kind has its own prefix, so equal numbers don't clash.
    int gradient_count = 0, pattern_count = 0, picture_count = 0, clip_count = 0;
};
// Texts are measured as for paper.
struct OvgRendererSvg : OvgRendererCairo, OvgRendererSvgFields {};
} // namespace

static OvgRendererSvg *of(const OvgRenderer *renderer)
{
    return static_cast<OvgRendererSvg *>(const_cast<OvgRenderer *>(renderer));
}

static const OvgStyle *style_of(const OvgRenderer *renderer)
{
    return renderer->style_stack.back().get();
}

// ---- Elements

static xmlNode *element(xmlNode *parent, const char *name)
{
    // Without a namespace of its own, a new node takes over that of its parent, so elements get
    // the one set on the root.
    return xmlNewChild(parent, nullptr, reinterpret_cast<const xmlChar *>(name), nullptr);
}

static void attribute(xmlNode *node, const char *name, const std::string &value)
{
    // Name and value are copied, and special characters are escaped when the document is written,
    // so values come here as they are.
    xmlSetProp(node, reinterpret_cast<const xmlChar *>(name), reinterpret_cast<const xmlChar *>(value.c_str()));
}

// As "%g" writes it, in any locale.
static std::string number(double value)
{
    char text[G_ASCII_DTOSTR_BUF_SIZE];
    // Keeps six significant digits: 1234.5678 becomes 1234.57.
    return g_ascii_formatd(text, sizeof text, "%g", value);
}

static void attribute(xmlNode *node, const char *name, double value)
{
    attribute(node, name, number(value));
}

static void color(xmlNode *node, const char *name, const char *opacity_name, OvColor color)
{
    char text[8];
    // The shift drops the lowest byte and leaves six digits: 0xff800040 gives #ff8000. With the
    // sign and the final null that fills the buffer exactly.
    g_snprintf(text, sizeof text, "#%06x", color >> 8);
    attribute(node, name, text);
    // Full opacity is the default in SVG and is left out; an alpha of 51 gives 0.2.
    if (ov_color_alpha(color) != 255)
        attribute(node, opacity_name, ov_color_alpha(color) / 255.0);
}

static std::string path_data(const OvgPath &path)
{
    // A start at 0, 0 and a point at 10, 5 give M0 0L10 5. The letters part the points, so no
    // other separator is needed.
    std::string data;
    for (const OvgPathPoint &point : path.points)
        data += (point.is_start ? "M" : "L") + number(point.x) + " " + number(point.y);
    return data;
}

static void dashes(xmlNode *node, const std::vector<double> &lengths)
{
    std::string text;
    for (const double length : lengths)
        text += (text.empty() ? "" : " ") + number(length);
    // Without the attribute the line is solid, which is what an empty list means.
    if (!text.empty())
        attribute(node, "stroke-dasharray", text);
}

// ---- Fills that are defined once

static std::string gradient_id(OvgRendererSvg *renderer, const OvgStyleFill &fill)
{
    const OvColor start = fill.pattern.back, end = fill.pattern.fore;
    char key[64];
    g_snprintf(key, sizeof key, "g_%x_%x_%x", fill.gradient_dir, start, end);
    // Looking up a new key adds an empty string, so an empty id means that nothing is defined yet.
    // The reference stays good while other entries are added, as a std::map doesn't move its
    // elements. The pattern and picture functions work the same way.
    std::string &id = renderer->definitions[key];
    if (!id.empty())
        return id;
    id = "grad" + std::to_string(renderer->gradient_count++);

    static const struct {
        double x1, y1, x2, y2;
    } vectors[] = {{0, 0, 0, 1}, {0, 0, 1, 0}, {0, 0, 1, 1}, {1, 0, 0, 1}};
    // The direction must lie in 0 to 15. Its quotient by 4 picks the vector: down, right, down to
    // the right or down to the left. The remainder is the variant: plain, reversed, mirrored, or
    // both. So 6 is 4 * 1 + 2: to the right, mirrored.
    auto [x1, y1, x2, y2] = vectors[fill.gradient_dir / 4];
    const int variant = fill.gradient_dir % 4;
    const bool mirrored = variant >= 2;
    if (mirrored) {
        // Half the way, which "reflect" then runs back again. The vector from 1, 0 to 0, 1 ends at
        // 0.5, 0.5. Every row has y1 = 0, so halving y2 is enough.
        x2 = x1 + (x2 - x1) / 2;
        y2 /= 2;
    }
    xmlNode *gradient = element(renderer->defs, "linearGradient");
    attribute(gradient, "id", id);
    // Coordinates are fractions of the shape that is filled, so one definition serves shapes of
    // any size.
    attribute(gradient, "gradientUnits", "objectBoundingBox");
    attribute(gradient, "spreadMethod", mirrored ? "reflect" : "pad");
    attribute(gradient, "x1", x1);
    attribute(gradient, "y1", y1);
    attribute(gradient, "x2", x2);
    attribute(gradient, "y2", y2);
    const bool reversed = variant % 2;
    // Reversing swaps the colours and leaves the vector alone.
    for (const auto &[offset, stop_color] : {std::pair("0", reversed ? end : start), {"1", reversed ? start : end}}) {
        xmlNode *stop = element(gradient, "stop");
        attribute(stop, "offset", offset);
        color(stop, "stop-color", "stop-opacity", stop_color);
    }
    return id;
}

// Returns the tile still empty, for the caller to fill. The id goes through the pointer, which for
// pattern_id leads straight into the map.
static xmlNode *new_pattern(OvgRendererSvg *renderer, double width, double height, std::string *id)
{
    *id = "pattern" + std::to_string(renderer->pattern_count++);
    xmlNode *tile = element(renderer->defs, "pattern");
    attribute(tile, "id", *id);
    // Width and height are units of the drawing, not fractions of the filled shape.
    attribute(tile, "patternUnits", "userSpaceOnUse");
    attribute(tile, "width", width);
    attribute(tile, "height", height);
    return tile;
}

// A cell of 8 by 8 units with the pixels that have the fore colour.
static std::string pattern_id(OvgRendererSvg *renderer, const OvPattern &pattern)
{
    char key[64];
    // The prefix keeps a pattern apart from a gradient with the same three numbers, since both
    // share one map.
    g_snprintf(key, sizeof key, "p_%x_%x_%x", pattern.pattern, pattern.fore, pattern.back);
    std::string &id = renderer->definitions[key];
    if (!id.empty())
        return id;

    const Owned<cairo_surface_t, cairo_surface_destroy> cell(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 8, 8));
    const Owned<cairo_t, cairo_destroy> cr(cairo_create(cell.get()));
    // Drawn in white on black whatever the real colours are, so that brightness alone tells fore
    // from back. The real colours are put in below.
    const OvPattern plain = {OV_COLOR_WHITE, OV_COLOR_BLACK, pattern.pattern};
    ov_pattern_set_source(&plain, 0, cr.get());
    cairo_paint(cr.get());
    // Cairo may hold back drawing until this call, so it must come before the bytes are read.
    cairo_surface_flush(cell.get());
    std::string data;
    for (int y = 0; y < 8; ++y) {
        // Rows lie a stride apart, which is for cairo to choose.
        const unsigned char *row =
            cairo_image_surface_get_data(cell.get()) + y * cairo_image_surface_get_stride(cell.get());
        // Pixels are four bytes apart, and in black and white a single byte is enough to tell them
        // apart. A bright one in column 3 of row 1 adds M3 1h1v1h-1z, a square of one unit.
        for (int x = 0; x < 8; ++x)
            if (row[4 * x] >= 128)
                data += "M" + std::to_string(x) + " " + std::to_string(y) + "h1v1h-1z";
    }
    xmlNode *tile = new_pattern(renderer, 8, 8, &id);
    // Comes before the path, as later elements cover earlier ones.
    xmlNode *back = element(tile, "rect");
    attribute(back, "width", 8);
    attribute(back, "height", 8);
    color(back, "fill", "fill-opacity", pattern.back);
    xmlNode *fore = element(tile, "path");
    attribute(fore, "d", data);
    color(fore, "fill", "fill-opacity", pattern.fore);
    return id;
}

// The picture itself. However large it was decoded, it has a unit for each of its pixels.
static std::string picture_id(OvgRendererSvg *renderer, const OvgStyleFill &fill)
{
    char key[32];
    // Fills that share a pixbuf share the picture. The address names it only while it lives, so
    // pixbufs must last until the export is done.
    g_snprintf(key, sizeof key, "%p", static_cast<void *>(fill.image.get()));
    std::string &id = renderer->definitions[key];
    if (!id.empty())
        return id;
    id = "picture" + std::to_string(renderer->picture_count++);

    char *png = nullptr;
    gsize size = 0;
    gdk_pixbuf_save_to_buffer(fill.image.get(), &png, &size, "png", nullptr, nullptr);
    // The size goes along because a PNG contains zero bytes. As base64 it fits into an attribute.
    const OwnedText contents(png), text(g_base64_encode(reinterpret_cast<guchar *>(png), size));
    xmlNode *picture = element(renderer->defs, "image");
    attribute(picture, "id", id);
    attribute(picture, "width", fill.image_width);
    attribute(picture, "height", fill.image_height);
    // Lets the decoded pixels fill width and height exactly, even if their proportions differ a
    // little.
    attribute(picture, "preserveAspectRatio", "none");
    attribute(picture, "xlink:href", std::string("data:image/png;base64,") + text.get());
    return id;
}

// A pattern with the picture: one that fills the box, or tiles. Unless it is stretched, a pixel is a point, as on paper.
static std::string picture_fill_id(OvgRendererSvg *renderer, const OvgStyleFill &fill, const OvgPathBox &box)
{
    const double w = box.x1 - box.x0, h = box.y1 - box.y0, point = ovg_renderer_pt2r(renderer, 1);
    const bool stretched = fill.image_fit == OVG_IMAGE_STRETCHED;
    // An image of 100 by 50 in a box of 300 by 200 is stretched by 3 and 4. Otherwise, with a
    // point of 2 units, it shows as 200 by 100, and in the middle it begins 50 units in and 50
    // down. When stretched, it is as large as the box, so both shifts are 0.
    const double x_scale = stretched ? w / fill.image_width : point, shown_w = x_scale * fill.image_width;
    const double y_scale = stretched ? h / fill.image_height : point, shown_h = y_scale * fill.image_height;
    const bool tiled = fill.image_fit == OVG_IMAGE_TILED;
    const double left = tiled ? 0 : std::max((w - shown_w) / 2, 0.0);
    const double top = tiled ? 0 : std::max((h - shown_h) / 2, 0.0);

    const std::string picture = picture_id(renderer, fill);
    std::string id;
    // A tile the size of the box shows the picture once; one the size of the picture repeats it.
    // It depends on the box, so each polygon gets its own, while the picture in it is shared.
    xmlNode *tile = new_pattern(renderer, tiled ? shown_w : w, tiled ? shown_h : h, &id);
    attribute(tile, "x", box.x0);
    attribute(tile, "y", box.y0);
    xmlNode *shown = element(tile, "use");
    attribute(shown, "xlink:href", "#" + picture);
    // The scale applies first and the shift after it, so left and top are units of the drawing.
    attribute(shown, "transform",
              "translate(" + number(left) + " " + number(top) + ") scale(" + number(x_scale) + " " + number(y_scale) +
                  ")");
    return id;
}

// ---- Drawing

static void clip_push(OvgRenderer *renderer, const OvgViewAllocation *clip)
{
    OvgRendererSvg *self = of(renderer);
    const std::string id = "clip" + std::to_string(++self->clip_count);
    xmlNode *path = element(self->defs, "clipPath");
    attribute(path, "id", id);
    xmlNode *rect = element(path, "rect");
    attribute(rect, "x", clip->x);
    attribute(rect, "y", clip->y);
    attribute(rect, "width", clip->w);
    attribute(rect, "height", clip->h);
    // The group goes inside the one before, so that nested clips narrow each other, as they do in
    // cairo.
    self->current = element(self->current, "g");
    attribute(self->current, "clip-path", "url(#" + id + ")");
}

static void draw_path(OvgRenderer *renderer, const OvgPath &path, const OvgViewAllocation *)
{
    const OvgStyleLine &line = style_of(renderer)->line;
    if (line.dash == OV_LINE_NONE)
        return;
    xmlNode *node = element(of(renderer)->current, "path");
    // The document has no device pixels to go by, so the thinning gets a fixed 0.1 of a unit.
    attribute(node, "d", path_data(path_near(path_thinned(path, 0.1))));
    // SVG fills a path in black unless told otherwise.
    attribute(node, "fill", "none");
    attribute(node, "stroke-width", ovg_renderer_line_size(renderer, line.width));
    dashes(node, renderer->line_dash);
    color(node, "stroke", "stroke-opacity", line.color);
}

static void draw_polygon(OvgRenderer *renderer, const OvgPath &path, bool narrow, const OvgViewAllocation *)
{
    const OvgStyle *style = style_of(renderer);
    const bool outlined = !narrow && style->outline.dash != OV_LINE_NONE;
    if (style->fill.type == OVG_FILL_STYLE_NONE && !outlined)
        return;
    OvgRendererSvg *self = of(renderer);
    const OvgPath near = path_near_closed(path);
    xmlNode *node = element(self->current, "path");
    attribute(node, "d", path_data(near) + "z");
    // An image fill without its picture ends at "none" below, like no fill at all. The variable is
    // read only after ov_pattern_is_solid has said yes; such a pattern needs no definition.
    OvColor solid;
    if (style->fill.type == OVG_FILL_STYLE_GRADIENT)
        attribute(node, "fill", "url(#" + gradient_id(self, style->fill) + ")");
    else if (style->fill.type == OVG_FILL_STYLE_IMAGE && style->fill.image && !near.points.empty())
        attribute(node, "fill", "url(#" + picture_fill_id(self, style->fill, path_box(near)) + ")");
    else if (style->fill.type != OVG_FILL_STYLE_PATTERN)
        attribute(node, "fill", "none");
    else if (ov_pattern_is_solid(&style->fill.pattern, &solid))
        color(node, "fill", "fill-opacity", solid);
    else
        attribute(node, "fill", "url(#" + pattern_id(self, style->fill.pattern) + ")");
    if (!outlined) {
        attribute(node, "stroke", "none");
        return;
    }
    dashes(node, renderer->outline_dash);
    attribute(node, "stroke-width", ovg_renderer_line_size(renderer, style->outline.width));
    color(node, "stroke", "stroke-opacity", style->outline.color);
}

// Whoever shows the document writes the text anew, at its baseline.
static void write_line(OvgRenderer *renderer, std::string text, double x, double baseline, const char *text_anchor)
{
    const OvgStyleFont &font = style_of(renderer)->font;
    const PangoFontDescription *desc = font.font->desc.get();
    xmlNode *node = element(of(renderer)->current, "text");
    std::erase_if(text, [](unsigned char c) { return c < ' ' && c != '\t'; }); // no document may hold them
    xmlNodeAddContent(node, reinterpret_cast<const xmlChar *>(text.c_str()));
    attribute(node, "x", x);
    attribute(node, "y", baseline);
    if (text_anchor)
        attribute(node, "text-anchor", text_anchor);
    attribute(node, "font-family", pango_font_description_get_family(desc));
    // Pango keeps 10 points as 10240.
    const double points = double(pango_font_description_get_size(desc)) / PANGO_SCALE;
    // A size without a unit is in units of the drawing, so the points are converted first.
    attribute(node, "font-size", number(ovg_renderer_pt2r(renderer, points)));
    // Pango's weights are the numbers SVG uses too; 700 is bold.
    const int weight = pango_font_description_get_weight(desc);
    if (weight != PANGO_WEIGHT_NORMAL)
        attribute(node, "font-weight", weight == PANGO_WEIGHT_BOLD ? "bold" : std::to_string(weight));
    const PangoStyle slant = pango_font_description_get_style(desc);
    if (slant != PANGO_STYLE_NORMAL)
        attribute(node, "font-style", slant == PANGO_STYLE_ITALIC ? "italic" : "oblique");
    // Black is what SVG takes by default.
    if (font.color != OV_COLOR_BLACK)
        color(node, "fill", "fill-opacity", font.color);
}

static void draw_text(OvgRenderer *renderer, const char *text, double x, double y, GtkAnchorType anchor,
                      OvgViewAllocation *result)
{
    const OvgViewRequisition size = ovg_renderer_measure_text(renderer, text); // which lays the text out
    const double top = y - anchor_from_top(anchor, size.h), shift = anchor_from_left(anchor, size.w);
    // Each line is placed by its anchor and not by its left edge, so it stays at its place if
    // another font makes it wider. No shift means the start, a shift by the whole width the end,
    // anything between the middle.
    const char *text_anchor = shift == 0 ? nullptr : shift == size.w ? "end" : "middle";
    const Owned<PangoLayoutIter, pango_layout_iter_free> line(pango_layout_get_iter(of(renderer)->layout.get()));
    // A layout has at least one line, even for an empty text, so the body may run before the first
    // test.
    do {
        const PangoLayoutLine *part = pango_layout_iter_get_line_readonly(line.get());
        // Index and length count bytes, as std::string does. The baseline is measured from the top
        // of the whole layout: with a top of 100, 11264 gives 111.
        write_line(renderer, std::string(text + part->start_index, size_t(part->length)), x,
                   top + double(pango_layout_iter_get_baseline(line.get())) / PANGO_SCALE, text_anchor);
    } while (pango_layout_iter_next_line(line.get()));
    // The box begins at its left edge, though the text itself is written at x.
    if (result)
        *result = {size.w, size.h, x - shift, top};
}

static OvgPath marker_path(const OvMarkerPath &lines, double x, double y, double half)
{
    OvgPath path;
    for (const OvMarkerLine &line : lines) {
        // With a half of 5 around 20, 30, the point 0, -1 goes to 20, 25. The first point of each
        // line starts a new piece of the path.
        for (size_t i = 0; i < line.points.size(); ++i)
            path.points.push_back({x + half * line.points[i].first, y + half * line.points[i].second, i == 0});
    }
    return path;
}

static void draw_marker(OvgRenderer *renderer, double x, double y)
{
    const OvMarker *marker = style_of(renderer)->marker.marker_object.get();
    const OvMarkerPaths paths = ov_marker_get_paths(marker);
    // Without an outline the fill is left out as well.
    if (paths.outline->empty())
        return;
    const double half = ovg_renderer_line_size(renderer, ov_marker_get_size(marker)) / 2;
    if (!paths.fill->empty()) {
        xmlNode *fill = element(of(renderer)->current, "path");
        attribute(fill, "d", path_data(marker_path(*paths.fill, x, y, half)) + "z");
        color(fill, "fill", "fill-opacity", ov_marker_get_fill_color(marker));
        attribute(fill, "stroke", "none");
    }
    // Written after the fill, so that it lies on top.
    xmlNode *outline = element(of(renderer)->current, "path");
    attribute(outline, "d", path_data(marker_path(*paths.outline, x, y, half)) + "z");
    attribute(outline, "fill", "none");
    attribute(outline, "stroke-linecap", "round");
    attribute(outline, "stroke-width", ovg_renderer_line_size(renderer, ov_marker_get_outline_width(marker)));
    color(outline, "stroke", "stroke-opacity", ov_marker_get_outline_color(marker));
}

GType ovg_renderer_svg_get_type()
{
    static const GType type = object_class_register<OvgRendererSvg, OvgRendererSvgFields, OvgRendererCairoClass>(
        "OvgRendererSvg", ovg_renderer_cairo_get_type(), [](OvgRendererCairoClass *klass) {
            // Measuring and the two style hooks stay those of the cairo class, so the layout is
            // still dropped when the style changes.
            klass->clip_push = clip_push;
            // Back to the surrounding group. One pop belongs to each push, or later drawings would
            // land in the wrong place.
            klass->clip_pop = [](OvgRenderer *renderer) { of(renderer)->current = of(renderer)->current->parent; };
            klass->draw_path = draw_path;
            klass->draw_polygon = draw_polygon;
            klass->draw_text = draw_text;
            klass->draw_marker = draw_marker;
        });
    return type;
}

// ---- The document

bool ovg_graph_export_to_svg(OvgGraph *graph, GsfOutput *output, double width, double height, double scale)
{
    g_return_val_if_fail(IS_OVG_GRAPH(graph), false);
    ovg_graph_force_update(graph);
    const Ref renderer(
        static_cast<OvgRendererSvg *>(g_object_new(ovg_renderer_svg_get_type(), "model", graph, nullptr)));
    // Units of the drawing per point: 800 by 600 at a scale of 2 is a graph of 400 by 300 points,
    // with texts at 144 units an inch.
    renderer->scale = float(scale);
    renderer->text_dpi = 72 * scale;
    renderer->logical_width_pts = width / scale;
    renderer->logical_height_pts = height / scale;

    const auto text = [](const char *text) { return reinterpret_cast<const xmlChar *>(text); };
    const Owned<xmlDoc, xmlFreeDoc> doc(xmlNewDoc(text("1.0")));
    xmlNewDtd(doc.get(), text("svg"), text("-//W3C//DTD SVG 1.1//EN"),
              text("http://www.w3.org/Graphics/SVG/1.1/DTD/svg11.dtd"));
    xmlNode *root = xmlNewDocNode(doc.get(), nullptr, text("svg"), nullptr);
    xmlDocSetRootElement(doc.get(), root);
    // Set before the root has children, since they take over the namespace when they are made.
    xmlSetNs(root, xmlNewNs(root, text("http://www.w3.org/2000/svg"), nullptr));
    attribute(root, "version", "1.1");
    // Declared before anything is drawn, because xmlSetProp looks up the prefix of xlink:href in
    // the nodes above.
    xmlNewNs(root, text("http://www.w3.org/1999/xlink"), text("xlink"));
    attribute(root, "width", width);
    attribute(root, "height", height);
    // Both nodes must be there before the view renders, as the drawing functions add to them.
    renderer->defs = element(root, "defs");
    renderer->current = root;

    const OvgViewAllocation page = {width, height, 0, 0};
    ovg_view_size_allocate(renderer->view.get(), &page);
    ovg_view_render(renderer->view.get(), nullptr);
    if (!renderer->defs->children) {
        // Taken out of the tree first; otherwise the document would free it a second time.
        xmlUnlinkNode(renderer->defs);
        xmlFreeNode(renderer->defs);
    }
    // A negative count means that writing failed.
    return gsf_xmlDocFormatDump(output, doc.get(), "UTF-8", true) >= 0;
}
