/*
 * Gives all drawn objects their shared handling of a style: a default at construction, reading and
 * writing, copying, the dialog and the redressing of views. What differs between kinds comes from
 * the class record, whose dress, read_old_style, parts and dialog_title are used here without a
 * check, so each concrete kind has to fill them. A change of the "style" property reaches the
 * canvas through "notify", on which each view dresses its item again.
 */
#include "objects/drawing.h"

#include "base/property.h"
#include "core/io/xml_node.h"
#include "objects/object_view.h"

#include <glib/gi18n-lib.h>

#include <algorithm>

// Null until someone sets it, and as long as it is, user_config does nothing.
void (*so_drawing_edit_style)(SheetObject *so, SheetControl *sc, OvgStyle *style, OvgStyle *default_style,
                              const char *title);

// ---- Files

Outcome so_drawing_read_style(SheetObject *so, xmlNode *tree)
{
    OvgStyle *style = static_cast<SODrawing *>(so)->style.get();
    if (xmlNode *element = e_xml_get_child_by_name(tree, "Style"))
        return done_if(ovg_persist_dom_load(OVG_PERSIST(style), element));
    // Without a "Style" child the looks are taken from the object's own element, and this way
    // always reports success.
    object_class<SODrawingClass>(so)->read_old_style(style, tree);
    return Outcome::DONE;
}

void so_drawing_write_style(const SheetObject *so, OvgXmlOut &out)
{
    out.start("Style");
    out.persist(OVG_PERSIST(static_cast<const SODrawing *>(so)->style.get()));
    out.end();
}

// ---- Looks

SheetObjectView *so_drawing_view(SheetObject *so, void *container, OvCanvasItem *item)
{
    // Connected without a property name, so it runs for every property of the object. The
    // connection is tied to the item and ends with it, so a closed view isn't dressed any more.
    static constexpr auto changed = +[](SheetObject *so, GParamSpec *, OvCanvasItem *item) {
        object_class<SODrawingClass>(so)->dress(so, item);
        sheet_object_update_bounds(so, nullptr);
    };
    object_class<SODrawingClass>(so)->dress(so, item);
    g_signal_connect_object(so, "notify", G_CALLBACK(changed), item, GConnectFlags(0));
    static_cast<ObjectPane *>(container)->make_selectable(so, item, nullptr);
    return object_view_follow(item, so);
}

void so_drawing_set_width(OvCanvasItem *item, const OvgStyleLine &line)
{
    // The values go through a variable argument list, where nothing converts them to the
    // property's type; hence the cast and the unsigned 1u.
    if (line.width > 0)
        ov_canvas_item_set(item, "width_units", double(line.width), nullptr);
    else
        ov_canvas_item_set(item, "width_pixels", 1u, nullptr);
}

void so_drawing_stroke(cairo_t *cr, const OvgStyleLine &line)
{
    // A width of 2 stays 2 and 0.1 is raised to 0.25, but 0 becomes 0.5. The dashes are measured
    // by the resulting width. The caller must have laid the path, which cairo_stroke uses up.
    const double width = line.width > 0 ? std::max(double(line.width), 0.25) : 0.5;
    cairo_set_line_width(cr, width);
    ov_line_dash_set(line.dash, width, cr);
    ov_color_set_source(line.color, cr);
    cairo_stroke(cr);
}

// ---- The class

static Ref<OvgStyle> default_style(const SODrawing *drawing)
{
    Ref style(ovg_style_new());
    style->active_parts = object_class<SODrawingClass>(drawing)->parts;
    style->outline.dash = style->line.dash = OV_LINE_SOLID;
    style->outline.color = style->line.color = OV_COLOR_BLACK;
    style->fill.type = OVG_FILL_STYLE_PATTERN;
    ov_pattern_set_solid(&style->fill.pattern, OV_COLOR_WHITE);
    return style;
}

static void constructed(GObject *object)
{
    object_parent_class<SODrawing, GObjectClass>()->constructed(object);
    auto *drawing = reinterpret_cast<SODrawing *>(object);
    if (!drawing->style) // it wasn't made with one
        drawing->style = default_style(drawing);
    drawing->anchor.direction = SO_DIR_UP_LEFT;
}

static void user_config(SheetObject *so, SheetControl *sc)
{
    auto *drawing = static_cast<SODrawing *>(so);
    // The dialog takes over the default style, so it gets a reference of its own; the temporary
    // one ends after this call. The object's style is only lent.
    if (so_drawing_edit_style)
        so_drawing_edit_style(so, sc, drawing->style.get(),
                              static_cast<OvgStyle *>(g_object_ref(default_style(drawing).get())),
                              _(object_class<SODrawingClass>(so)->dialog_title));
}

static void fill_class(SODrawingClass *klass)
{
    klass->constructed = constructed;
    klass->user_config = user_config;
    // A duplicate, so that restyling one of the two leaves the other alone.
    klass->copy = [](SheetObject *dst, const SheetObject *src) {
        static_cast<SODrawing *>(dst)->style = Ref(ovg_style_dup(static_cast<const SODrawing *>(src)->style.get()));
    };
    object_class_properties<SODrawing>(
        klass, {{property_object("style", ovg_style_get_type()),
                 [](SODrawing *drawing, const GValue *value) {
                     auto *style = static_cast<OvgStyle *>(g_value_get_object(value));
                     g_return_if_fail(style != nullptr);
                     // The caller's style is shared, not copied, so setting active_parts changes
                     // it for the caller as well. A null is turned away before this, which keeps
                     // the old style in place.
                     drawing->style = Ref<OvgStyle>::share(style);
                     style->active_parts = object_class<SODrawingClass>(drawing)->parts;
                 },
                 [](SODrawing *drawing, GValue *value) { g_value_set_object(value, drawing->style.get()); }}});
}

GType so_drawing_get_type()
{
    static const GType type = object_class_register<SODrawing, SODrawingFields, SODrawingClass>(
        "SODrawing", sheet_object_get_type(), fill_class, nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}
