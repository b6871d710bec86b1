/*
 * Lists the elements of the chart above it as lines of a swatch and a name. Signals from the chart
 * only ask for an update; the update then compares the count of visible elements, looks at the
 * flag for names, and announces a change only if there is one. The view works in two steps:
 * size_request finds the height of a line and the kind of swatch and leaves them in the view, and
 * render reads them, so it relies on an earlier size_request. Both go through the elements with
 * each_element.
 */
#include "charts/legend.h"

#include "base/property.h"
#include "charts/chart.h"
#include "charts/outlined_view.h"
#include "charts/persist.h"
#include "charts/renderer.h"
#include "charts/style_editor.h"
#include "charts/theme.h"

#include <glib/gi18n-lib.h>
#include <gtk/gtk.h>

static OvgLegend *legend_of(const OvgObject *obj)
{
    return static_cast<OvgLegend *>(const_cast<OvgObject *>(obj));
}

static OvgChart *chart_of(const OvgObject *legend)
{
    return static_cast<OvgChart *>(ovg_object_get_parent_typed(legend, ovg_chart_get_type()));
}

// ---- Following the chart

static void cardinality_changed(OvgChart *, GParamSpec *, OvgLegend *legend)
{
    ovg_object_request_update(legend);
}

static void name_changed(OvgChart *, OvgObject *, OvgLegend *legend)
{
    // Only the first rename since the last update asks for one; update clears the flag.
    if (!std::exchange(legend->names_changed, true))
        ovg_object_request_update(legend);
}

static void parent_changed(OvgObject *obj, bool was_set)
{
    OvgLegend *legend = legend_of(obj);
    // This runs again whenever something above the legend gets a parent, as when it joins a chart
    // and that chart then joins a graph. So the old connections are dropped before new ones are
    // made.
    legend->cardinality_notice.disconnect();
    legend->name_notice.disconnect();
    OvgChart *chart = chart_of(obj);
    // On removal the parent is still in place and the chart is found even then; `was_set` keeps
    // the legend from connecting to a chart that it is leaving.
    if (was_set && chart) {
        legend->cardinality_notice =
            Connection(chart, "notify::cardinality-valid", G_CALLBACK(cardinality_changed), legend);
        legend->name_notice = Connection(chart, "child-name-changed", G_CALLBACK(name_changed), legend);
    }
    object_parent_class<OvgLegend, OvgObjectClass>()->parent_changed(obj, was_set);
}

static void update(OvgObject *obj)
{
    OvgLegend *legend = legend_of(obj);
    unsigned visible = 0;
    if (OvgChart *chart = chart_of(obj))
        ovg_chart_get_cardinality(chart, nullptr, &visible);
    // The exchange comes first, so the new count is stored whatever the flag says. A count that
    // stays at 5 with no rename ends here; 5 to 6, or a new name, goes on. Without a chart the
    // count is 0.
    if (std::exchange(legend->cached_count, visible) == visible && !legend->names_changed)
        return;
    legend->names_changed = false;
    ovg_object_emit_changed(legend, true);
}

// ---- The view

namespace
{
struct OvgLegendViewFields {
    double line_height = 0;
    bool uses_lines = false; // swatches are lines, with markers, three times as wide as boxes
};
struct OvgLegendView : OvgOutlinedView, OvgLegendViewFields {};
} // namespace

static const double line_swatch_width = 3; // in boxes
static const double widest_names = 0.4;    // of the page: longer ones end in dots

// An element's swatch, and its name in the legend's font.
static Ref<OvgStyle> shown_style(const OvgLegend *legend, const OvgStyle *element)
{
    // A copy, as render changes its outline too, and the plot's own style must stay as it is.
    Ref style(ovg_style_dup(element));
    style->font = legend->style->font;
    return style;
}

// Calls `func` with the elements that have a line in the legend.
static unsigned each_element(const OvgView *view, const OvgElemFunc &func)
{
    OvgChart *chart = chart_of(view->model);
    // The result counts the visible elements even when `func` ends the walk early, and is 0
    // without a chart.
    unsigned visible = 0;
    if (chart) {
        ovg_chart_get_cardinality(chart, nullptr, &visible);
        ovg_chart_foreach_elem(chart, true, func);
    }
    return visible;
}

static void size_request(OvgView *base, OvgViewRequisition *req)
{
    auto *view = static_cast<OvgLegendView *>(base);
    const OvgLegend *legend = legend_of(view->model);
    OvgRenderer *renderer = view->renderer;
    view->line_height = ovg_renderer_pt2r_y(renderer, legend->swatch_size_pts);
    view->uses_lines = false;

    // A pie over a whole column has more elements than fit on any page: only those that could be seen are measured.
    const double page_height = renderer->view ? renderer->view->allocation.h : 0;
    double widest = 0;
    unsigned measured = 0;
    const unsigned visible = each_element(view, [&](unsigned, OvgStyle *style, const char *name) {
        ovg_renderer_push_style(renderer, shown_style(legend, style).get());
        const OvgViewRequisition size = ovg_renderer_measure_text(renderer, name);
        ovg_renderer_pop_style(renderer);
        widest = std::max(widest, size.w);
        view->line_height = std::max(view->line_height, size.h);
        view->uses_lines = view->uses_lines || style->active_parts & OVG_STYLE_LINE;
        // False ends the walk. The first 100 are measured in any case, and more while their lines
        // fall short of the page: on a page 600 high with lines of 4, the 100th makes 400 and the
        // walk goes on, the 150th makes 600 and it stops.
        return ++measured < 100 || measured * view->line_height < page_height;
    });
    widest = std::min(widest, widest_names * ovg_renderer_pt2r_x(renderer, renderer->logical_width_pts));
    // Render starts the names at the same distance, the swatch and half the padding, so the two
    // must change together. With the default sizes that is 7.09 + 2.83 = 9.92 points for boxes and
    // 21.26 + 2.83 = 24.09 for lines.
    req->w =
        widest + ovg_renderer_pt2r_x(renderer, (view->uses_lines ? line_swatch_width : 1) * legend->swatch_size_pts +
                                                   0.5 * legend->swatch_padding_pts);
    // For all visible elements, measured or not. Width and height are set outright, so the calls
    // below, which work on the same request, must come after.
    req->h = visible * view->line_height;
    ovg_view_size_child_request(view, req);
    outlined_view_size_request(view, req);
}

static void render(OvgView *base, const OvgViewAllocation *bbox)
{
    auto *view = static_cast<OvgLegendView *>(base);
    const OvgLegend *legend = legend_of(view->model);
    OvgRenderer *renderer = view->renderer;
    outlined_view_render(view, bbox);

    const OvgViewAllocation &area = view->residual;
    const double box_w = ovg_renderer_pt2r_x(renderer, legend->swatch_size_pts);
    const double box_h = ovg_renderer_pt2r_y(renderer, legend->swatch_size_pts);
    const double swatch_w = view->uses_lines ? line_swatch_width * box_w : box_w;
    const double name_x = area.x + swatch_w + ovg_renderer_pt2r_x(renderer, legend->swatch_padding_pts) / 2;
    // Whether one more line fits below `lines` others. With a height of 60 and lines of 20 it does
    // below two, as 40 <= 40, but not below three. The small addend saves the last line when
    // rounding makes the sum a hair too large.
    const auto has_room = [&](size_t lines) {
        return area.y + double(lines) * view->line_height <= area.y + area.h - view->line_height + 0.0001;
    };
    // Two walks: the first gathers names for the lines that have room, which are then shortened
    // together in the legend's style. The second pairs them with the styles by their order, so
    // both walks must meet the elements in the same one.
    std::vector<std::string> names;
    each_element(view, [&](unsigned, OvgStyle *, const char *name) {
        if (!has_room(names.size()))
            return false;
        names.emplace_back(name);
        return true;
    });
    ovg_renderer_push_style(renderer, legend->style.get());
    names = ovg_renderer_fit_names(renderer, names, area.x + area.w + 1 - name_x);
    ovg_renderer_pop_style(renderer);
    size_t line_count = 0;
    each_element(view, [&](unsigned, OvgStyle *style, const char *) {
        if (line_count == names.size())
            return false;
        const double y = area.y + double(line_count) * view->line_height;
        const Ref<OvgStyle> shown = shown_style(legend, style);
        const double middle = y + view->line_height / 2;
        if (style->active_parts & OVG_STYLE_LINE) {
            ovg_renderer_push_style(renderer, shown.get());
            OvgPath line;
            line.move_to(area.x, middle);
            line.line_to(area.x + swatch_w, middle);
            ovg_renderer_draw_sharp_path(renderer, line);
            ovg_renderer_draw_marker(renderer, area.x + swatch_w / 2, middle);
        } else {
            shown->outline.width = 0;
            shown->outline.color = OV_COLOR_BLACK;
            ovg_renderer_push_style(renderer, shown.get());
            // The kind of swatch is chosen for each element, but its width for the whole legend.
            // Where both kinds meet, a box stands in the middle of the wide swatch: boxes of 10
            // begin 10 from its left edge.
            const OvgViewAllocation box = {box_w, box_h, area.x + (swatch_w - box_w) / 2, middle - box_h / 2};
            ovg_renderer_draw_sharp_rectangle(renderer, &box);
        }
        ovg_renderer_draw_text(renderer, names[line_count++].c_str(), name_x, y, GTK_ANCHOR_NORTH_WEST);
        ovg_renderer_pop_style(renderer);
        return true;
    });
}

static GType view_get_type()
{
    static const GType type = object_class_register<OvgLegendView, OvgLegendViewFields, OvgOutlinedViewClass>(
        "OvgLegendView", ovg_outlined_view_get_type(), [](OvgOutlinedViewClass *klass) {
            klass->clip = true;
            klass->size_request = size_request;
            klass->render = render;
        });
    return type;
}

// ---- The class

static GtkWidget *editor(OvgObject *obj, OvgDataAllocator *, QdlCmdContext *cc)
{
    static unsigned last_page;
    GtkWidget *notebook = gtk_notebook_new();
    ovg_styled_object_editor(legend_of(obj), cc, notebook);
    ovg_style_handle_notebook(notebook, &last_page);
    return notebook;
}

// Registering keeps pointers to these records and their ids, so the array must last as long as the
// class. The child's type is looked up by its name when a title is made, and must be registered by
// then.
static const OvgObjectRole roles[] = {{.id = N_("Title"),
                                       .child_type = "OvgLabel",
                                       .priority = 0,
                                       .allowed_positions = OVG_POS_COMPASS,
                                       .initial_position = OVG_POS_NORTH | OVG_POS_ALIGN_CENTER,
                                       .naming_rule = OVG_NAMING_BY_ROLE}};

GType ovg_legend_get_type()
{
    static const GType type = object_class_register<OvgLegend, OvgLegendFields, OvgLegendClass>(
        "OvgLegend", ovg_outlined_object_get_type(), [](OvgLegendClass *klass) {
            klass->view_type = view_get_type();
            klass->parent_changed = parent_changed;
            klass->update = update;
            klass->editor = editor;
            klass->init_style = [](OvgStyledObject *obj, OvgStyle *style) {
                style->active_parts = OVG_STYLE_OUTLINE | OVG_STYLE_FILL | OVG_STYLE_FONT;
                ovg_theme_fillin_style(ovg_object_get_theme(obj), style, obj, 0, false);
            };
            ovg_object_register_roles(klass, roles, std::size(roles));
            // The defaults aren't what a new legend has, so a file always says them.
            using P = Property<OvgLegend>;
            object_class_properties<OvgLegend>(
                klass, {P::field<&OvgLegendFields::swatch_size_pts>(
                            persistent(property_double("swatch_size_pts", 0), OVG_PARAM_SAVE_ALWAYS)),
                        P::field<&OvgLegendFields::swatch_padding_pts>(
                            persistent(property_double("swatch_padding_pts", 0), OVG_PARAM_SAVE_ALWAYS))});
        });
    return type;
}
