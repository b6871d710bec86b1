// Lines and arrows, which run from corner to corner of the object as its anchor's direction says.

#include "base/property.h"
#include "canvas/line.h"
#include "core/io/xml_node.h"
#include "objects/drawing.h"
#include "objects/object_view.h"
#include "widgets/gdk_color.h"

#include <glib/gi18n-lib.h>

#include <cmath>

namespace
{

// In points: from the tip back to where the line ends, from the tip back to the barbs, and from the line to a barb.
struct ArrowShape {
    double a = 0, b = 0, c = 0; // without `c` there is no head
};
// The barbs lie 10 points back and 3 to each side, but the line ends 8 back, so the head is
// notched by 2 points behind.
constexpr ArrowShape usual_arrow = {8, 10, 3};

// Properties: "is-arrow", with which it is made, "start-arrow" and "end-arrow".
struct QdlSOLineFields {
    // Both are plain values, so copy takes them over by assigning this struct as a whole.
    ArrowShape start_arrow, end_arrow; // only the second one is drawn
};
struct QdlSOLine : SODrawing, QdlSOLineFields {};

// Adds no fields; it exists so that new_view can register a type of its own that is moved by
// place.
struct LineCanvasView : OvCanvasLine {};

} // namespace

static QdlSOLine *line_of(const SheetObject *so)
{
    // The cast isn't checked, so the object must really be of this class. The const goes so that
    // one helper serves both those who read and those who write; print and write are given a const
    // object and must leave it as it is.
    return static_cast<QdlSOLine *>(const_cast<SheetObject *>(so));
}

// ---- On the screen

static void dress(const SheetObject *so, OvCanvasItem *item)
{
    const OvgStyle *style = line_of(so)->style.get();
    const GdkColor color = ov_color_to_gdk(style->line.color);
    const ArrowShape &arrow = line_of(so)->end_arrow;
    static_cast<OvCanvasLine *>(item)->fill.dashes = line_dashes[style->line.dash].lengths;
    // An invisible line passes a null colour instead of an address. The lengths go through a
    // variadic call, where nothing converts them, so they have to be doubles as the fields are.
    ov_canvas_item_set(item, "fill_color_gdk", ovg_style_is_line_visible(style) ? &color : nullptr, "arrow_shape_a",
                       arrow.a, "arrow_shape_b", arrow.b, "arrow_shape_c", arrow.c, nullptr);
    so_drawing_set_width(item, style->line);
}

// The four numbers are the x and y of the start and then of the end. They aren't sorted, since
// their order is what gives the line its direction.
static void place(SheetObjectView *view, const double coords[4], bool visible)
{
    auto *item = reinterpret_cast<OvCanvasItem *>(view);
    if (!visible || !ovg_style_is_line_visible(line_of(sheet_object_view_get_so(view))->style.get())) {
        ov_canvas_item_hide(item);
        return;
    }
    // The pointer pair makes a list of the four numbers, which is two points.
    const Owned<OvCanvasPoints, ov_canvas_points_free> points(ov_canvas_points_from({coords, coords + 4}));
    ov_canvas_item_set(item, "points", points.get(), nullptr);
    ov_canvas_item_show(item);
}

static SheetObjectView *new_view(SheetObject *so, void *container)
{
    static const GType type = object_view_class<place>(
        object_class_derive<LineCanvasView, OvCanvasLineClass>("LineCanvasView", ov_canvas_line_get_type(), nullptr));
    // The head goes to the last point, because place puts the end of the line second.
    return so_drawing_view(so, container,
                           ov_canvas_item_new(static_cast<ObjectPane *>(container)->object_group, type,
                                              "last_arrowhead", line_of(so)->end_arrow.a != 0, nullptr));
}

// ---- On paper

static void print(const SheetObject *so, cairo_t *cr, double width, double height)
{
    const QdlSOLine *line = line_of(so);
    if (!ovg_style_is_line_visible(line->style.get()))
        return;
    const int direction = line->anchor.direction; // an untracked one has both bits: down to the right
    const bool right = direction & SO_DIR_RIGHT, down = direction & SO_DIR_DOWN;
    // The start is the opposite corner: with only the bit for right, the line runs from (0,
    // height) to (width, 0).
    double x = right ? width : 0, y = down ? height : 0; // of its end
    // Cairo's y grows downwards, so a positive height points down here. A box of 30 by 40, down to
    // the right, gives a cosine of 0.6 and a sine of 0.8.
    const double angle = std::atan2(down ? height : -height, right ? width : -width);

    cairo_save(cr);
    // A copy, so that the colour can be changed for head and line together while the object's
    // style stays as it is.
    OvgStyleLine look = line->style->line;
    look.color |= 0xff;
    const ArrowShape &arrow = line->end_arrow;
    if (arrow.c > 0) {
        // The head is built with its tip at the origin and the line along the x axis. Cairo
        // transforms points as they are added and a restore leaves the path alone, so the turned
        // path is still there to be filled below.
        cairo_save(cr);
        cairo_translate(cr, x, y);
        cairo_rotate(cr, angle);
        cairo_move_to(cr, 0, 0);
        cairo_line_to(cr, -arrow.b, arrow.c);
        cairo_line_to(cr, -arrow.a, 0);
        cairo_line_to(cr, -arrow.b, -arrow.c);
        cairo_close_path(cr);
        cairo_restore(cr);
        ov_color_set_source(look.color, cr);
        cairo_fill(cr);
        // The line has to stop at the notch: drawn up to the tip, a wide stroke would stick out on
        // both sides of it. In the box of 30 by 40 the usual arrow moves the end from (30, 40) to
        // (25.2, 33.6).
        x -= arrow.a * std::cos(angle);
        y -= arrow.a * std::sin(angle);
    }
    // With the usual arrow a line of 6 points is all head, as its end would lie behind its start.
    // Without a head a line of any length is stroked.
    if (arrow.c <= 0 || std::hypot(width, height) > arrow.a) { // nothing sticks out behind a short arrow's head
        cairo_move_to(cr, right ? 0 : width, down ? 0 : height);
        cairo_line_to(cr, x, y);
        so_drawing_stroke(cr, look);
    }
    cairo_restore(cr);
}

// ---- Files

static void write(const SheetObject *so, OvgXmlOut &out)
{
    const QdlSOLine *line = line_of(so);
    const ArrowShape &arrow = line->end_arrow;
    const auto write_number = [&](const char *name, double number) {
        out.attribute(name, xml_double_as_text(number, -1).c_str());
    };
    out.attribute("FillColor", xml_ovcolor_as_text(line->style->line.color).c_str());
    write_number("Width", line->style->line.width);
    // The reader below doesn't look at this number; the head comes back from the three lengths
    // alone.
    out.attribute("Type", arrow.c > 0 ? "2" : "1");
    if (arrow.c > 0) {
        write_number("ArrowShapeA", arrow.a);
        write_number("ArrowShapeB", arrow.b);
        write_number("ArrowShapeC", arrow.c);
    }
    so_drawing_write_style(so, out);
}

static Outcome read(SheetObject *so, const char *, const XmlParseContext *, xmlNode *tree)
{
    // All three lengths or none: they are gathered in a local, so a file that lacks one leaves the
    // arrow as it was.
    if (ArrowShape arrow; xml_node_get_double(tree, "ArrowShapeA", &arrow.a) &&
                          xml_node_get_double(tree, "ArrowShapeB", &arrow.b) &&
                          xml_node_get_double(tree, "ArrowShapeC", &arrow.c))
        line_of(so)->end_arrow = arrow;
    return so_drawing_read_style(so, tree);
}

// ---- The class

template <ArrowShape QdlSOLineFields::*arrow>
static Property<QdlSOLine> arrow_property(const char *name)
{
    // The member is a template argument, so the functions need no captures. The getter hands out
    // the address of the object's own field: it holds only as long as the object, and the caller
    // mustn't free it. The setter copies what it is given and ignores null.
    return {g_param_spec_pointer(name, nullptr, nullptr, GParamFlags(0)),
            [](QdlSOLine *line, const GValue *value) {
                if (const void *shape = g_value_get_pointer(value))
                    line->*arrow = *static_cast<const ArrowShape *>(shape);
            },
            [](QdlSOLine *line, GValue *value) { g_value_set_pointer(value, &(line->*arrow)); }};
}

static void fill_class(SODrawingClass *klass)
{
    klass->parts = OVG_STYLE_LINE;
    // N_ only marks the text for translators; it is stored here untranslated.
    klass->dialog_title = N_("Line/Arrow Properties");
    klass->dress = dress;
    // Takes back what write put into the attributes, where the line's colour is called FillColor.
    // A missing width leaves the style's own.
    klass->read_old_style = [](OvgStyle *style, const xmlNode *tree) {
        xml_node_get_ovcolor(tree, "FillColor", &style->line.color);
        if (double width; xml_node_get_double(tree, "Width", &width))
            style->line.width = float(width);
    };
    klass->new_view = new_view;
    klass->read_xml_dom = read;
    sheet_object_write_with<write>(klass);
    klass->print = print;
    klass->copy = [](SheetObject *dst, const SheetObject *src) {
        // The parent's part comes first; the assignment after it covers just the two arrows.
        object_parent_class<QdlSOLine, SODrawingClass>()->copy(dst, src);
        static_cast<QdlSOLineFields &>(*line_of(dst)) = *line_of(src);
    };
    klass->rubber_band_directly = true;
    klass->xml_export_name = "SheetObjectGraphic";

    GParamSpec *is_arrow = property_boolean("is-arrow");
    // GObject sets such a property on each creation, by its default if need be, and before the
    // ordinary ones. So an "end-arrow" given along with it wins, and nothing can reset the arrow
    // later.
    is_arrow->flags = GParamFlags(is_arrow->flags | G_PARAM_CONSTRUCT_ONLY);
    object_class_properties<QdlSOLine>(klass, {{is_arrow,
                                                [](QdlSOLine *line, const GValue *value) {
                                                    line->end_arrow =
                                                        g_value_get_boolean(value) ? usual_arrow : ArrowShape{};
                                                },
                                                nullptr},
                                               arrow_property<&QdlSOLineFields::start_arrow>("start-arrow"),
                                               arrow_property<&QdlSOLineFields::end_arrow>("end-arrow")});
}

GType qdl_so_line_get_type()
{
    // A static local, so the type is registered at the first call and just once.
    static const GType type = object_class_register<QdlSOLine, QdlSOLineFields, SODrawingClass>(
        "QdlSOLine", so_drawing_get_type(), fill_class);
    return type;
}
