/*
 * Puts a chart on a sheet and hands it on to views, printers, pictures and workbooks. Creation,
 * reading, copying and the chart command all change the graph through sheet_object_graph_set_ovg,
 * which keeps three things in step: the graph, its attachment to the sheet's data, and the
 * renderer. The canvas views draw with that one renderer, so exchanging its model is enough to
 * change them. The attachment comes and goes with set_sheet and clear_sheet, while the graph
 * itself stays.
 */
#include "objects/graph_object.h"

#include "charts/control_canvas.h"
#include "charts/persist.h"
#include "charts/renderer_print.h"
#include "charts/renderer_svg.h"
#include "core/command/cmd_chart.h"
#include "core/file/xml_context.h"
#include "core/io/xml_node.h"
#include "objects/object_view.h"
#include "objects/save_image.h"

#include <glib/gi18n-lib.h>

#include <cmath>

void (*sheet_object_graph_edit)(SheetObject *so, SheetControl *sc);

// Casts without a check and drops const, so the caller must already know the class. Class methods
// may rely on it; the public functions test the type first.
static SheetObjectGraph *graph_of(const SheetObject *so)
{
    return static_cast<SheetObjectGraph *>(const_cast<SheetObject *>(so));
}

// ---- Its data

static void attach_data(SheetObjectGraph *sog, Sheet *sheet)
{
    // emplace destroys an earlier attachment before it makes the new one, so two never exist side
    // by side.
    if (sheet && sog->graph)
        sog->data.emplace(sog->graph.get(), sheet);
    else
        sog->data.reset();
}

void sheet_object_graph_set_ovg(SheetObject *so, OvgGraph *graph)
{
    g_return_if_fail(IS_SHEET_OBJECT_GRAPH(so));
    SheetObjectGraph *sog = graph_of(so);
    // Setting the graph that is already there changes nothing. Null doesn't take this way out: it
    // replaces even an empty chart with a fresh one.
    if (graph && graph == sog->graph.get())
        return;
    const Ref given = graph ? Ref<OvgGraph>::share(graph) : Ref(ovg_graph_new());
    // The attachment was made from the old graph's bare pointer, so it has to go while
    // `sog->graph` still holds that graph. Assigning first could free the graph beneath it.
    attach_data(sog, nullptr);
    sog->graph = given;
    attach_data(sog, so->sheet);
    // The views were given this renderer when they were made, so it gets a new model instead of
    // being replaced.
    if (sog->renderer)
        g_object_set(sog->renderer.get(), "model", given.get(), nullptr);
    else
        sog->renderer = Ref(ovg_renderer_pixbuf_new(given.get()));
}

SheetObject *sheet_object_graph_new(OvgGraph *graph)
{
    auto *so = static_cast<SheetObject *>(g_object_new(sheet_object_graph_get_type(), nullptr));
    sheet_object_graph_set_ovg(so, graph);
    return so;
}

OvgGraph *sheet_object_graph_get_ovg(const SheetObject *so)
{
    g_return_val_if_fail(IS_SHEET_OBJECT_GRAPH(so), nullptr);
    return graph_of(so)->graph.get();
}

// ---- Its views

namespace
{
struct SOGraphCanvasView : OvgControlCanvas {};
struct SOGraphCanvasViewClass : OvgControlCanvasClass {};
} // namespace

// The corners may come in either order: with 110 and 10 across, x is 10 and w is 101.
static void set_bounds(SheetObjectView *view, const double coords[4], bool visible)
{
    auto *item = reinterpret_cast<OvCanvasItem *>(view);
    if (!visible) {
        ov_canvas_item_hide(item);
        return;
    }
    // The pixels at both edges belong to it.
    ov_canvas_item_set(item, "x", std::min(coords[0], coords[2]), "y", std::min(coords[1], coords[3]), "w",
                       std::fabs(coords[2] - coords[0]) + 1, "h", std::fabs(coords[3] - coords[1]) + 1, nullptr);
    ov_canvas_item_show(item);
}

static GType graph_canvas_view_get_type()
{
    static const GType type =
        object_view_class<set_bounds>(object_class_derive<SOGraphCanvasView, SOGraphCanvasViewClass>(
            "SOGraphCanvasView", ovg_control_canvas_get_type(), nullptr));
    return type;
}

static SheetObjectView *new_view(SheetObject *so, void *container)
{
    auto *pane = static_cast<ObjectPane *>(container);
    OvCanvasItem *item = ov_canvas_item_new(pane->object_group, graph_canvas_view_get_type(), "renderer",
                                            graph_of(so)->renderer.get(), nullptr);
    pane->make_selectable(so, item, nullptr);
    return object_view_follow(item, so);
}

static void size_in_points(const SheetObject *so, double *width, double *height)
{
    double coords[4];
    sheet_object_position_pts_get(so, coords);
    *width = std::fabs(coords[2] - coords[0]);
    *height = std::fabs(coords[3] - coords[1]);
}

// An object fresh from g_object_new has no renderer until its graph is set, hence the check.
static void bounds_changed(SheetObject *so)
{
    double width, height;
    size_in_points(so, &width, &height);
    if (const auto &renderer = graph_of(so)->renderer)
        g_object_set(renderer.get(), "logical_width_pts", width, "logical_height_pts", height, nullptr);
}

// ---- Pictures and files

static void save_as_image(SheetObject *so, SheetControl *sc)
{
    SheetObjectGraph *sog = graph_of(so);
    if (!sog->graph)
        return;
    std::vector<ImageFormat> formats;
    // image_format_find may return null, and it is dereferenced here, so a name added to this list
    // must be one that it knows.
    for (const char *name : {"svg", "png", "jpeg"})
        formats.push_back(*image_format_find(name));
    // The lambda holds `so`, `sog` and the rest by reference, so it is good only while this
    // function runs. A format without a pixbuf saver is written as SVG, at the chart's size in
    // points.
    image_save(sc, formats, [&](const ImageFormat &format, GsfOutput *output, GError **error) {
        if (format.has_pixbuf_saver)
            return image_save_pixbuf(ovg_renderer_pixbuf_get(sog->renderer.get()), format, output, error);
        double width, height;
        size_in_points(so, &width, &height);
        return ovg_graph_export_to_svg(sog->graph.get(), output, width, height, 1);
    });
}

static Outcome write_xml_dom(const SheetObject *so, const XmlParseContext *ctxt, xmlNode *tree)
{
    if (const auto &graph = graph_of(so)->graph)
        if (xmlNode *element = ovg_object_write_xml(graph.get(), ctxt->document))
            xmlAddChild(tree, element);
    return Outcome::DONE;
}

// The element may describe an object of another class, so the type is tested before the cast. When
// it is absent or isn't a graph, the object keeps what it had, and reading still counts as done.
static Outcome read_xml_dom(SheetObject *so, const char *, const XmlParseContext *, xmlNode *tree)
{
    if (xmlNode *element = e_xml_get_child_by_name(tree, "OvgObject"))
        if (const Ref<OvgObject> graph{ovg_object_new_from_xml(nullptr, element)}; IS_OVG_GRAPH(graph.get()))
            sheet_object_graph_set_ovg(so, static_cast<OvgGraph *>(graph.get()));
    return Outcome::DONE;
}

// ---- The class

static void constructed(GObject *object)
{
    object_parent_class<SheetObjectGraph, GObjectClass>()->constructed(object);
    static_cast<SheetObject *>(object)->anchor.direction = SO_DIR_DOWN_RIGHT;
}

static void fill_class(SheetObjectGraphClass *klass)
{
    klass->constructed = constructed;
    klass->bounds_changed = bounds_changed;
    // A graph that was set before the object had a sheet couldn't be attached then; it is attached
    // here.
    klass->set_sheet = [](SheetObject *so, Sheet *sheet) {
        attach_data(graph_of(so), sheet);
        return Outcome::DONE;
    };
    klass->clear_sheet = [](SheetObject *so) {
        attach_data(graph_of(so), nullptr);
        return Outcome::DONE;
    };
    klass->new_view = new_view;
    klass->populate_menu = [](SheetObject *so, std::vector<SheetObjectAction> &actions) {
        sheet_object_populate_menu(so, actions);
        image_save_add_row(actions, save_as_image);
    };
    klass->user_config = [](SheetObject *so, SheetControl *sc) {
        if (sheet_object_graph_edit)
            sheet_object_graph_edit(so, sc);
    };
    klass->read_xml_dom = read_xml_dom;
    klass->write_xml_dom = write_xml_dom;
    klass->write_xml_sax = [](const SheetObject *so, GsfXMLOut *output) {
        if (const auto &graph = graph_of(so)->graph)
            ovg_object_write_xml_sax(graph.get(), output);
    };
    klass->print = [](const SheetObject *so, cairo_t *cr, double width, double height) {
        if (const auto &graph = graph_of(so)->graph)
            ovg_graph_print(graph.get(), cr, width, height);
    };
    // The copy gets a duplicate, so changing one chart leaves the other alone. The temporary Ref
    // lives until the call has returned, when `dst` has its own hold on the graph.
    klass->copy = [](SheetObject *dst, const SheetObject *src) {
        if (const auto &graph = graph_of(src)->graph)
            sheet_object_graph_set_ovg(dst, Ref(ovg_graph_dup(graph.get())).get());
    };
    // The size is in points: 12 / 2.54 * 72 = 340.157 and 8 / 2.54 * 72 = 226.772.
    klass->default_size = [](const SheetObject *, double *width, double *height) { // 12 by 8 cm
        *width = 340.15748031496065;
        *height = 226.77165354330708;
    };
}

GType sheet_object_graph_get_type()
{
    static const GType type = object_class_register<SheetObjectGraph, SheetObjectGraphFields, SheetObjectGraphClass>(
        "SheetObjectGraph", sheet_object_get_type(), fill_class);
    return type;
}

void sheet_object_graph_init()
{
    // Files name these before anybody makes one.
    sheet_object_graph_get_type();
    qdl_ov_data_scalar_get_type();
    qdl_ov_data_vector_get_type();
    qdl_ov_data_matrix_get_type();
    cmd_so_graph_set = [](SheetObject *so, GObject *graph) {
        sheet_object_graph_set_ovg(so, reinterpret_cast<OvgGraph *>(graph));
    };
}
