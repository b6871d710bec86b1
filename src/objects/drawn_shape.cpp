// Rectangles, ellipses and polygons. A rectangle may hold a text.

#include "base/property.h"
#include "base/seen_text.h"
#include "canvas/canvas.h"
#include "canvas/polygon.h"
#include "canvas/shape.h"
#include "canvas/text.h"
#include "charts/renderer_cairo.h"
#include "core/io/xml_node.h"
#include "core/prefs/prefs.h"
#include "core/sheet/sheet.h"
#include "core/style/style_font.h"
#include "objects/drawing.h"
#include "objects/object_view.h"
#include "widgets/gdk_color.h"

#include "base/text.h"

#include <glib/gi18n-lib.h>

#include <cmath>

namespace
{

// Properties: "is-oval", with which it is made, "text" and "markup".
struct QdlSOFilledFields {
    bool is_oval = false; // then it shows no text
    // No text and an empty text differ: only the first goes without a canvas item and a label in
    // the file.
    std::optional<std::string> text;
    Owned<PangoAttrList, pango_attr_list_unref> markup; // of the text; may be null
    struct {
        // Printing turns them into points with the screen's resolution.
        float top = 3, bottom = 3, left = 5, right = 5; // around the text; pixels of a sheet that isn't zoomed
    } margin;
};
struct QdlSOFilled : SODrawing, QdlSOFilledFields {};

struct QdlSOPolygonFields {
    // The default goes round the whole box: top left, top right, bottom right, bottom left.
    // Numbers come in pairs, and whoever changes the list must keep them so.
    std::vector<double> points = {0, 0, 1, 0, 1, 1, 0, 1}; // x and y of each, as fractions of the object's size
};
// It inherits the text as well, but its own functions for the screen and for paper show none.
struct QdlSOPolygon : QdlSOFilled, QdlSOPolygonFields {};

struct FilledCanvasViewFields {
    // Both are children of the group and placed relative to its corner. The shape is there from
    // the start; the text comes and goes in dress_filled.
    OvCanvasItem *shape = nullptr, *text = nullptr; // below it; there may be no text
};
struct FilledCanvasView : OvCanvasGroup, FilledCanvasViewFields {};

struct PolygonCanvasView : OvCanvasPolygon {};

} // namespace

static QdlSOFilled *filled_of(const SheetObject *so)
{
    // Polygons pass here, too, as they derive from this class. The cast isn't checked.
    return static_cast<QdlSOFilled *>(const_cast<SheetObject *>(so));
}

// ---- On the screen

static void dress_shape(OvgStyle *style, OvCanvasItem *shape)
{
    // The background colour to begin with; the test gets its address, and what it leaves there is
    // the colour used below.
    OvColor area = style->fill.pattern.back;
    const bool is_solid = ov_pattern_is_solid(&style->fill.pattern, &area);
    // Rectangles and ellipses only. The item of a polygon gets just the colours and the width
    // further down.
    if (object_is_a(shape, ov_canvas_re_get_type())) {
        auto *re = static_cast<OvCanvasRE *>(shape);
        re->outline.dashes = line_dashes[style->outline.dash].lengths;
        // Cleared first, or a gradient would stay on after the style has become a plain colour.
        re->fill.fill_path = nullptr;
        // The function holds a share of the style, which therefore lives as long as the function
        // may be called. The bare pointer to the item is enough, since the function is a field of
        // that item. The zoom is read at each painting and not kept.
        if (style->fill.type != OVG_FILL_STYLE_PATTERN || !is_solid)
            re->fill.fill_path = [re, kept = Ref<OvgStyle>::share(style)](cairo_t *cr, double x1, double y1, double x2,
                                                                          double y2) {
                ovg_style_fill_path(cr, kept->fill, {x1, y1, x2, y2}, re->canvas->pixels_per_unit);
            };
    }
    const GdkColor fill = ov_color_to_gdk(area), outline = ov_color_to_gdk(style->outline.color);
    // A null colour stands for no fill or no outline.
    ov_canvas_item_set(shape, "fill_color_gdk", style->fill.type == OVG_FILL_STYLE_NONE ? nullptr : &fill,
                       "outline_color_gdk", ovg_style_is_outline_visible(style) ? &outline : nullptr, nullptr);
    so_drawing_set_width(shape, style->outline);
}

// That of the cells, so that the text looks the same on paper.
static OwnedFont font_of(const SheetObject *so)
{
    const QdlAppPrefs &prefs = *qdl_app_prefs;
    // The object must be on a sheet by now, because the font is made in that sheet's context.
    return OwnedFont(style_font_new(so->sheet->context.get(), prefs.defaultfont_name.c_str(), prefs.defaultfont_size, 1,
                                    prefs.defaultfont_bold, prefs.defaultfont_italic));
}

static void dress_filled(const SheetObject *so, OvCanvasItem *item)
{
    const QdlSOFilled *filled = filled_of(so);
    auto *view = reinterpret_cast<FilledCanvasView *>(item);
    dress_shape(filled->style.get(), view->shape);
    // Ellipses and objects without a text lose their text item. The pointer is cleared along with
    // it, so that place_filled doesn't touch a destroyed item and a later text gets a new one.
    if (filled->is_oval || !filled->text) {
        if (view->text)
            ov_canvas_item_destroy(std::exchange(view->text, nullptr));
        return;
    }
    // Anchored by its top left corner and set in by the margins, within the group. Its width and
    // height are left to place_filled.
    if (!view->text)
        view->text = ov_canvas_item_new(view, ov_canvas_text_get_type(), "anchor", GTK_ANCHOR_NORTH_WEST, "clip", true,
                                        "x", double(filled->margin.left), "y", double(filled->margin.top), nullptr);
    // The font is a temporary that lives until this call is over, which is long enough for its
    // description.
    ov_canvas_item_set(view->text, "text", filled->text->c_str(), "attributes", filled->markup.get(), "font_desc",
                       font_of(so)->font_descr, nullptr);
}

static void place_filled(SheetObjectView *view, const double coords[4], bool visible)
{
    auto *group = reinterpret_cast<FilledCanvasView *>(view);
    if (!visible) {
        ov_canvas_item_hide(group);
        return;
    }
    // The corners may come in any order. From (90, 20) and (10, 60) the group goes to (10, 20) and
    // the shape gets a width of 80 and a height of 40.
    const double width = std::fabs(coords[2] - coords[0]), height = std::fabs(coords[3] - coords[1]);
    ov_canvas_item_set(group, "x", std::min(coords[0], coords[2]), "y", std::min(coords[1], coords[3]), nullptr);
    // The first corner stays at 0, 0, where new_filled_view put it; moving the group moves shape
    // and text together.
    ov_canvas_item_set(group->shape, "x2", width, "y2", height, nullptr);
    if (group->text) {
        const auto &margin = filled_of(sheet_object_view_get_so(view))->margin;
        // Never below zero: with margins of 5 and 5 a width of 80 leaves 70, and one of 8 leaves 0
        // instead of -2.
        const double text_width = std::max(0.0, width - margin.left - margin.right);
        // A canvas leaves its texts as large as they are when it zooms.
        ov_canvas_item_set(group->text, "clip_width", text_width, "wrap_width", text_width, "clip_height",
                           std::max(0.0, height - margin.top - margin.bottom), "scale", group->canvas->pixels_per_unit,
                           nullptr);
    }
    ov_canvas_item_show(group);
}

static GType filled_canvas_view_get_type()
{
    static const GType type = object_view_class<place_filled>(
        object_class_register<FilledCanvasView, FilledCanvasViewFields, OvCanvasGroupClass>(
            "FilledCanvasView", ov_canvas_group_get_type(), nullptr));
    return type;
}

static SheetObjectView *new_filled_view(SheetObject *so, void *container)
{
    auto *view = reinterpret_cast<FilledCanvasView *>(ov_canvas_item_new(
        static_cast<ObjectPane *>(container)->object_group, filled_canvas_view_get_type(), "x", 0.0, nullptr));
    // The kind of item is chosen here for good; dressing changes its looks but not whether it is
    // an ellipse. It has to exist before the view is handed on, since dress_filled and
    // place_filled use it without a test.
    view->shape =
        ov_canvas_item_new(view, filled_of(so)->is_oval ? ov_canvas_ellipse_get_type() : ov_canvas_rect_get_type(),
                           "x1", 0.0, "y1", 0.0, nullptr);
    return so_drawing_view(so, container, view);
}

static void place_polygon(SheetObjectView *view, const double coords[4], bool visible)
{
    auto *item = reinterpret_cast<OvCanvasItem *>(view);
    // A copy, which the loop turns from fractions into places on the canvas; the object keeps its
    // fractions.
    std::vector<double> points = static_cast<QdlSOPolygon *>(sheet_object_view_get_so(view))->points;
    // Four numbers are two points, the least that can show a side.
    if (!visible || points.size() < 4) {
        ov_canvas_item_hide(item);
        return;
    }
    for (size_t i = 0; i < points.size(); ++i) {
        // Even places are x and take the first and third coordinate, odd ones are y and take the
        // second and fourth. A fraction of 0.25 between 100 and 20 becomes 20 + 0.25 * 80 = 40,
        // whichever end comes first.
        const double a = coords[i % 2], b = coords[i % 2 + 2];
        points[i] = std::min(a, b) + points[i] * std::fabs(b - a);
    }
    const Owned<OvCanvasPoints, ov_canvas_points_free> placed(ov_canvas_points_from(points));
    ov_canvas_item_set(item, "points", placed.get(), nullptr);
    ov_canvas_item_show(item);
}

static SheetObjectView *new_polygon_view(SheetObject *so, void *container)
{
    static const GType type =
        object_view_class<place_polygon>(object_class_derive<PolygonCanvasView, OvCanvasPolygonClass>(
            "PolygonCanvasView", ov_canvas_polygon_get_type(), nullptr));
    // The item is the view itself, without a group around it, as a polygon shows no text.
    return so_drawing_view(
        so, container,
        ov_canvas_item_new(static_cast<ObjectPane *>(container)->object_group, type, "width_pixels", 1u, nullptr));
}

// ---- On paper

static Ref<PangoLayout> lay_text_out(const QdlSOFilled *filled, PangoContext *context, double width)
{
    Ref layout(pango_layout_new(context));
    pango_layout_set_font_description(layout.get(), font_of(filled)->font_descr);
    // A view into the object's own text, which needn't end in a null; so its length goes along.
    const std::string_view text = text_that_can_be_seen(*filled->text);
    pango_layout_set_text(layout.get(), text.data(), int(text.size()));
    pango_layout_set_attributes(layout.get(), filled->markup.get());
    // Pango counts in units of 1/1024, so a width of 100 is passed as 102400.
    pango_layout_set_width(layout.get(), int(width * PANGO_SCALE));
    return layout;
}

static void print_text(const QdlSOFilled *filled, cairo_t *cr, double width, double height)
{
    // The size of a screen pixel on paper, which turns the margins into points. If a point had 4/3
    // pixels, this would be 0.75 and margins of 5 and 5 would take 7.5 off the width.
    const double pixel = 1 / qdl_app_dpi_to_pixels();
    const auto &margin = filled->margin;
    width -= (margin.left + margin.right) * pixel;
    height -= (margin.top + margin.bottom) * pixel;
    // The margins leave no room, so there is nothing to lay out.
    if (width <= 0 || height <= 0)
        return;
    // Its letters are a bit wider than on the screen, but it takes no more lines.
    const Ref layout = lay_text_out(filled, print_pango_context(cr, 1).get(), width),
              seen = lay_text_out(filled, Ref(qdl_pango_context_get()).get(), width / pixel);
    // The limit ends the loop when the two never agree. With a width of 100 and a pixel of 0.75 it
    // tries up to 110.5, the first step that isn't below 110.
    const double widest = 1.1 * width;
    while (pango_layout_get_line_count(layout.get()) > pango_layout_get_line_count(seen.get()) && width < widest)
        pango_layout_set_width(layout.get(), int((width += pixel) * PANGO_SCALE));
    cairo_translate(cr, margin.left * pixel, margin.top * pixel);
    // Clips to the width as widened by the loop, or the ends of the longer lines would be cut off.
    // The clip and the shift last until the caller restores the context.
    cairo_rectangle(cr, 0, 0, width, height);
    cairo_clip(cr);
    ov_color_set_source(OV_COLOR_BLACK, cr);
    cairo_move_to(cr, 0, 0);
    pango_cairo_show_layout(cr, layout.get());
}

// `trace` makes the path of its edge.
template <class Trace>
static void print_shape(const OvgStyle *style, cairo_t *cr, double width, double height, Trace &&trace)
{
    cairo_save(cr);
    // The edge is traced once for the fill and again for the outline, so that the outline doesn't
    // depend on what filling left of the path.
    trace();
    ovg_style_fill_path(cr, style->fill, {0, 0, width, height}, 1 / qdl_app_dpi_to_pixels());
    trace();
    if (ovg_style_is_outline_visible(style))
        so_drawing_stroke(cr, style->outline);
    // A path isn't part of what cairo restores. Without an outline the traced one would still be
    // there and join whatever is drawn next.
    cairo_new_path(cr);
    cairo_restore(cr);
}

static void print_filled(const SheetObject *so, cairo_t *cr, double width, double height)
{
    const QdlSOFilled *filled = filled_of(so);
    print_shape(filled->style.get(), cr, width, height, [&] {
        // This runs twice for each shape, so it has to begin with an empty path.
        cairo_new_path(cr);
        if (!filled->is_oval) {
            cairo_rectangle(cr, 0, 0, width, height);
        } else if (width > 0 && height > 0) {
            // A circle of radius 1 around (1, 1), stretched by half the size: 60 by 20 gives an
            // ellipse around (30, 10). A size of zero is kept out because cairo fails on a matrix
            // that can't be inverted. The scale is undone before the outline is stroked, or its
            // thickness would be stretched as well.
            cairo_save(cr);
            cairo_scale(cr, width / 2, height / 2);
            cairo_arc(cr, 1, 1, 1, 0, 2 * G_PI);
            cairo_close_path(cr);
            cairo_restore(cr);
        }
    });
    if (!filled->text || filled->is_oval)
        return;
    // The text comes after the shape so that it lies on top of the fill. The pair of calls undoes
    // the shift and the clip of print_text.
    cairo_save(cr);
    print_text(filled, cr, width, height);
    cairo_restore(cr);
}

static void print_polygon(const SheetObject *so, cairo_t *cr, double width, double height)
{
    const auto *polygon = static_cast<const QdlSOPolygon *>(so);
    const std::vector<double> &points = polygon->points;
    print_shape(polygon->style.get(), cr, width, height, [&] {
        // Set within the trace but undone by the restore in print_shape.
        cairo_set_fill_rule(cr, CAIRO_FILL_RULE_EVEN_ODD); // as on the screen, where its sides cross
        cairo_new_path(cr);
        // After a new path the first line_to has no point to start from, and cairo takes it as a
        // move_to.
        for (size_t i = 0; i + 1 < points.size(); i += 2)
            cairo_line_to(cr, points[i] * width, points[i + 1] * height);
        cairo_close_path(cr);
    });
}

// ---- Files

static constexpr int type_rectangle = 101, type_ellipse = 102;

static void write_attributes(const SheetObject *so, OvgXmlOut &out)
{
    // Serves polygons as well; what tells those apart in a file is the export name of their class
    // and not the type.
    const QdlSOFilled *filled = filled_of(so);
    const OvgStyle *style = filled->style.get();
    out.attribute("Type", std::to_string(filled->is_oval ? type_ellipse : type_rectangle).c_str());
    out.attribute("Width", xml_double_as_text(style->outline.width, 2).c_str());
    out.attribute("OutlineColor", xml_ovcolor_as_text(style->outline.color).c_str());
    out.attribute("FillColor", xml_ovcolor_as_text(style->fill.pattern.back).c_str());
    // Left out when there is no text, so that reading the file again gives an object without one.
    if (filled->text)
        out.attribute("Label", filled->text->c_str());
}

static void write_filled(const SheetObject *so, OvgXmlOut &out)
{
    write_attributes(so, out);
    so_drawing_write_style(so, out);
}

static Outcome read_filled(SheetObject *so, const char *, const XmlParseContext *, xmlNode *tree)
{
    QdlSOFilled *filled = filled_of(so);
    // An attribute that is missing leaves the field as it was.
    if (auto label = xml_node_get_cstr(tree, "Label"))
        filled->text = std::move(label);
    // Any number but that of the ellipse makes a rectangle.
    if (int type; xml_node_get_int(tree, "Type", &type))
        filled->is_oval = type == type_ellipse;
    return so_drawing_read_style(so, tree);
}

static void read_old_style(OvgStyle *style, const xmlNode *tree)
{
    // The same names as in write_attributes; each one that is missing leaves its part of the style
    // alone.
    xml_node_get_ovcolor(tree, "OutlineColor", &style->outline.color);
    xml_node_get_ovcolor(tree, "FillColor", &style->fill.pattern.back);
    if (double width; xml_node_get_double(tree, "Width", &width))
        style->outline.width = float(width);
}

static void write_polygon(const SheetObject *so, OvgXmlOut &out)
{
    // Attributes go first, as XML has no place for them once a child element has begun.
    write_attributes(so, out);
    const std::vector<double> &points = static_cast<const QdlSOPolygon *>(so)->points;
    for (size_t i = 0; i + 1 < points.size(); i += 2) {
        out.start("Point");
        out.attribute("x", xml_double_as_text(points[i], -1).c_str());
        out.attribute("y", xml_double_as_text(points[i + 1], -1).c_str());
        out.end();
    }
    so_drawing_write_style(so, out);
}

static Outcome read_polygon(SheetObject *so, const char *name, const XmlParseContext *ctxt, xmlNode *tree)
{
    std::vector<double> &points = static_cast<QdlSOPolygon *>(so)->points;
    // A new polygon already holds the unit square, which would otherwise stay in front of the
    // points from the file.
    points.clear();
    // Points are taken in the order of the file. One that lacks x or y is skipped whole, so the
    // list keeps its pairs; if none is left, the polygon is hidden on the screen.
    for (const xmlNode *child = tree->children; child; child = child->next)
        if (double x, y; child->type == XML_ELEMENT_NODE && xmlStrEqual(child->name, BAD_CAST "Point") &&
                         xml_node_get_double(child, "x", &x) && xml_node_get_double(child, "y", &y))
            points.insert(points.end(), {x, y});
    return read_filled(so, name, ctxt, tree);
}

// ---- The classes

static void fill_filled(SODrawingClass *klass)
{
    klass->parts = OVG_STYLE_OUTLINE | OVG_STYLE_FILL;
    klass->dialog_title = N_("Filled Object Properties");
    klass->dress = dress_filled;
    klass->read_old_style = read_old_style;
    klass->new_view = new_filled_view;
    klass->read_xml_dom = read_filled;
    sheet_object_write_with<write_filled>(klass);
    klass->print = print_filled;
    klass->copy = [](SheetObject *dst, const SheetObject *src) {
        object_parent_class<QdlSOFilled, SODrawingClass>()->copy(dst, src);
        QdlSOFilled *copy = filled_of(dst);
        const QdlSOFilled *filled = filled_of(src);
        copy->is_oval = filled->is_oval;
        // The text is copied, but the attributes are shared: each object holds a reference of its
        // own to the same list, so that list mustn't be changed in place.
        copy->text = filled->text;
        copy->markup.reset(filled->markup ? pango_attr_list_ref(filled->markup.get()) : nullptr);
        copy->margin = filled->margin;
    };
    klass->rubber_band_directly = true;
    klass->xml_export_name = "SheetObjectFilled";

    GParamSpec *is_oval = property_boolean("is-oval");
    // Set only while the object is made, since a view picks its kind of item by it just once.
    is_oval->flags = GParamFlags(is_oval->flags | G_PARAM_CONSTRUCT_ONLY);
    object_class_properties<QdlSOFilled>(
        klass,
        {{is_oval, [](QdlSOFilled *filled, const GValue *value) { filled->is_oval = g_value_get_boolean(value); },
          nullptr},
         {property_string("text"),
          [](QdlSOFilled *filled, const GValue *value) {
              const char *text = g_value_get_string(value);
              filled->text = optional_text(text);
          },
          [](QdlSOFilled *filled, GValue *value) {
              g_value_set_string(value, filled->text ? filled->text->c_str() : nullptr);
          }},
         {property_boxed("markup", PANGO_TYPE_ATTR_LIST),
          [](QdlSOFilled *filled, const GValue *value) {
              // The duplicate belongs to the object, which releases the one it had. The getter
              // gives out a duplicate in turn, so the caller can't free the object's.
              filled->markup.reset(static_cast<PangoAttrList *>(g_value_dup_boxed(value)));
          },
          [](QdlSOFilled *filled, GValue *value) { g_value_set_boxed(value, filled->markup.get()); }}});
}

static void fill_polygon(SODrawingClass *klass)
{
    // What isn't set here, such as the parts, the dialog's title and the reader of old styles,
    // stays as fill_filled set it: GObject starts a class as a copy of its parent's.
    klass->dress = [](const SheetObject *so, OvCanvasItem *item) { dress_shape(filled_of(so)->style.get(), item); };
    klass->new_view = new_polygon_view;
    klass->read_xml_dom = read_polygon;
    sheet_object_write_with<write_polygon>(klass);
    klass->print = print_polygon;
    klass->copy = [](SheetObject *dst, const SheetObject *src) {
        // Named by this class and not by the object's, so the calls go from polygon to filled
        // object to drawing and none calls itself. The text, its markup and the margins are copied
        // on the way.
        object_parent_class<QdlSOPolygon, SODrawingClass>()->copy(dst, src);
        static_cast<QdlSOPolygon *>(dst)->points = static_cast<const QdlSOPolygon *>(src)->points;
    };
    klass->rubber_band_directly = false;
    klass->xml_export_name = "SheetObjectPolygon";
}

GType qdl_so_filled_get_type()
{
    static const GType type = object_class_register<QdlSOFilled, QdlSOFilledFields, SODrawingClass>(
        "QdlSOFilled", so_drawing_get_type(), fill_filled);
    return type;
}

GType qdl_so_polygon_get_type()
{
    // Asking for the parent's type registers that one first if need be.
    static const GType type = object_class_register<QdlSOPolygon, QdlSOPolygonFields, SODrawingClass>(
        "QdlSOPolygon", qdl_so_filled_get_type(), fill_polygon);
    return type;
}
