/*
 * Renders a graph once on a cairo context that the caller supplies, through a concrete class that
 * adds nothing of its own to the abstract one.
 */
#include "charts/renderer_print.h"

#include "charts/renderer_cairo.h"

namespace
{
struct OvgRendererPrint : OvgRendererCairo {};
} // namespace

GType ovg_renderer_print_get_type()
{
    static const GType type = object_class_derive<OvgRendererPrint, OvgRendererCairoClass>(
        "OvgRendererPrint", ovg_renderer_cairo_get_type(), nullptr);
    return type;
}

void ovg_graph_print(OvgGraph *graph, cairo_t *cr, double width, double height)
{
    g_return_if_fail(IS_OVG_GRAPH(graph));
    g_return_if_fail(cr != nullptr);
    ovg_graph_force_update(graph);
    const Ref renderer(
        static_cast<OvgRendererPrint *>(g_object_new(ovg_renderer_print_get_type(), "model", graph, nullptr)));
    renderer->cr = cr;
    renderer->logical_width_pts = width;
    renderer->logical_height_pts = height;
    const OvgViewAllocation page = {width, height, 0, 0};
    // Needs the size in points set above, and must come before the rendering, which draws what was
    // laid out here.
    ovg_view_size_allocate(renderer->view.get(), &page);
    // Keeps colours and line settings of the chart from staying in the caller's context.
    cairo_save(cr);
    ovg_view_render(renderer->view.get(), nullptr);
    cairo_restore(cr);
}
