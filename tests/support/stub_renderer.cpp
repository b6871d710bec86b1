/*
 * Turns drawing into text that a test can compare. The renderer's class functions each append a
 * line to `drawn`, and stub_draw updates the graph, lays out its view, renders it and joins those
 * lines. StubChart builds a graph with one chart and feeds it series, and the stub plot draws each
 * of them as a path through axis maps. The axes get their ranges from axis_get_bounds, which
 * update_series asks them to consult again when data changes. Types are registered on first use
 * and kept in function statics.
 */
#include "support/stub_renderer.h"

#include "base/text.h"
#include "charts/axis.h"
#include "charts/chart.h"
#include "charts/plot_registry.h"
#include "charts/series.h"
#include "support/test_book.h"

// The cast is unchecked, which holds because only the StubRenderer class installs the functions
// that call this.
static void note(OvgRenderer *renderer, std::string line)
{
    static_cast<StubRenderer *>(renderer)->drawn.push_back(std::move(line));
}

// Each point brings its own leading space, so the result can follow a word directly. A start after
// the first point is set off by a bar: two strokes give " 0,0 1,1 | 2,2 3,3".
static std::string points_text(const OvgPath &path)
{
    std::string text;
    for (const OvgPathPoint &point : path.points)
        text += text_printf("%s %g,%g", point.is_start && !text.empty() ? " |" : "", point.x, point.y);
    return text;
}

static GType stub_renderer_get_type()
{
    // A GObject type name can be registered only once in a process; the static makes later calls
    // return the same type.
    static const GType type = object_class_register<StubRenderer, StubRendererFields, OvgRendererClass>(
        "StubRenderer", ovg_renderer_get_type(), [](OvgRendererClass *klass) {
            klass->clip_push = [](OvgRenderer *renderer, const OvgViewAllocation *clip) {
                note(renderer, text_printf("clip %g,%g %gx%g", clip->x, clip->y, clip->w, clip->h));
            };
            klass->clip_pop = [](OvgRenderer *renderer) { note(renderer, "unclip"); };
            klass->draw_path = [](OvgRenderer *renderer, const OvgPath &path, const OvgViewAllocation *) {
                note(renderer, "path" + points_text(path));
            };
            klass->draw_polygon = [](OvgRenderer *renderer, const OvgPath &path, bool, const OvgViewAllocation *) {
                note(renderer, "polygon" + points_text(path));
            };
            klass->draw_text = [](OvgRenderer *renderer, const char *text, double x, double y, GtkAnchorType,
                                  OvgViewAllocation *) {
                note(renderer, text_printf("text %g,%g \"%s\"", x, y, text));
            };
            klass->draw_marker = [](OvgRenderer *renderer, double x, double y) {
                note(renderer, text_printf("marker %g,%g", x, y));
            };
            // Counts UTF-8 characters, not bytes, so "Größe" is as wide as "Sales", 30. No font is
            // consulted, which keeps layouts the same on every machine.
            klass->measure_text = [](OvgRenderer *, const char *text) {
                return OvgViewRequisition{6.0 * double(g_utf8_strlen(text, -1)), 10};
            };
        });
    return type;
}

Ref<StubRenderer> stub_renderer(OvgGraph *graph)
{
    return Ref(static_cast<StubRenderer *>(g_object_new(stub_renderer_get_type(), "model", graph, nullptr)));
}

std::string stub_draw(StubRenderer *renderer, double w, double h)
{
    // The order matters: data and axes have to be up to date before the view is laid out, and the
    // layout must stand before it is rendered.
    ovg_graph_force_update(renderer->model);
    // Width and height come first in this struct, then the position.
    const OvgViewAllocation page = {w, h, 0, 0};
    ovg_view_size_allocate(renderer->view.get(), &page);
    // Cleared after the layout and just before rendering, so the text holds this drawing alone,
    // even when the renderer is used again.
    renderer->drawn.clear();
    ovg_view_render(renderer->view.get(), nullptr);
    renderer->update_pending = false;
    std::string text;
    for (const std::string &line : renderer->drawn)
        text += line + "\n";
    return text;
}

// ---- The graph

StubChart::StubChart()
{
    // Has to come before the first graph object is made, as it sets up the libraries these objects
    // belong to.
    core_start();
    graph = Ref(ovg_graph_new());
    chart = static_cast<OvgChart *>(ovg_object_add_by_name(graph.get(), "Chart", nullptr));
    renderer = stub_renderer(graph.get());
}

OvgObject *StubChart::add_title(const char *text)
{
    OvgObject *title = add("Title");
    ovg_dataset_set_dim(OVG_DATASET(title), 0, ov_data_scalar_str_new(text));
    return title;
}

OvgPlot *StubChart::add_plot()
{
    // Made from its type and not looked up by name, so stub_plot_offer need not have been called.
    auto *plot = static_cast<OvgObject *>(g_object_new(stub_plot_get_type(), nullptr));
    return static_cast<OvgPlot *>(ovg_object_add_by_name(chart, "Plot", plot));
}

OvgSeries *StubChart::add_series(OvgPlot *plot, std::vector<double> numbers)
{
    OvgSeries *series = ovg_plot_new_series(plot);
    // The data vector gets a bare pointer and a length, so the numbers are first moved to where
    // they stay. Each vector has its own allocation, and adding further series doesn't move it.
    values.push_back(std::make_unique<std::vector<double>>(std::move(numbers)));
    ovg_series_set_dim(series, 1, ov_data_vector_val_new(values.back()->data(), unsigned(values.back()->size())));
    return series;
}

OvgAxis *StubChart::axis(OvgAxisType type) const
{
    // With several axes of a type the first one counts; with none the result is null.
    const std::vector<OvgAxis *> axes = ovg_chart_get_axis(chart, type);
    return axes.empty() ? nullptr : axes[0];
}

std::string StubChart::draw(double w, double h)
{
    return stub_draw(renderer.get(), w, h);
}

// ---- The plot

namespace
{
// These add no state. What sets the stub apart is only the functions and types put into its
// classes at registration.
struct StubPlot : OvgPlot {};
struct StubPlotView : OvgPlotView {};
struct StubSeries : OvgSeries {};
} // namespace

// Dimension 1 is "Values" in the table of stub_plot_get_type. Callers test for null, as a series
// may have no data yet.
static OvDataVector *values_of(const OvgSeries *series)
{
    return static_cast<OvDataVector *>(ovg_dataset_get_dim(OVG_DATASET_CONST(series), 1));
}

static void render(OvgView *view, const OvgViewAllocation *)
{
    auto *plot = static_cast<OvgPlot *>(view->model);
    const OvgViewAllocation &area = view->allocation;
    const OwnedAxisMap x(ovg_axis_map_new(ovg_plot_get_axis(plot, OVG_AXIS_X), area.x, area.w));
    // Canvas y grows downwards, so this map starts at the bottom edge and runs backwards. In an
    // area 80 high at y 0 it starts at 80 with length -80, which puts larger values higher up.
    const OwnedAxisMap y(ovg_axis_map_new(ovg_plot_get_axis(plot, OVG_AXIS_Y), area.y + area.h, -area.h));
    for (const OvgSeries *series : ovg_plot_get_series(plot)) {
        OvDataVector *values = values_of(series);
        OvgPath path;
        // The index serves as the X value, counted from 0. A series without data skips the loop,
        // and draw_path is still called, with an empty path.
        for (int i = 0; values && i < ov_data_vector_get_len(values); ++i) {
            const double px = ovg_axis_map_to_canvas(x.get(), i);
            const double py = ovg_axis_map_to_canvas(y.get(), ov_data_vector_get_value(values, unsigned(i)));
            i ? path.line_to(px, py) : path.move_to(px, py);
        }
        ovg_renderer_push_style(view->renderer, series->style.get());
        ovg_renderer_draw_path(view->renderer, path);
        ovg_renderer_pop_style(view->renderer);
    }
}

// Only widens the bounds that come in, so several series share one range. Values 4, 9, 2 give X 0
// to 3, the count and not the last index, and Y 2 to 9. A series without data contributes 0 to 0
// on both axes.
static OvData *axis_get_bounds(OvgPlot *plot, OvgAxisType type, OvgPlotBoundInfo *bounds)
{
    for (const OvgSeries *series : ovg_plot_get_series(plot)) {
        OvDataVector *values = values_of(series);
        double min = 0, max = values ? ov_data_vector_get_len(values) : 0;
        if (type == OVG_AXIS_Y && values)
            ov_data_vector_get_minmax(values, &min, &max);
        bounds->minimum = std::min(bounds->minimum, min);
        bounds->maximum = std::max(bounds->maximum, max);
    }
    bounds->is_discrete = type == OVG_AXIS_X;
    bounds->center_on_ticks = true;
    if (type != OVG_AXIS_X || plot->series.empty())
        return nullptr;
    // The labels are shared, so those of the first series stand for the whole X axis.
    return ovg_dataset_get_dim(OVG_DATASET(plot->series[0]), 0);
}

// A series counts its points, and tells the axes, whenever its data changed.
static void update_series(OvgObject *obj)
{
    auto *series = static_cast<OvgSeries *>(obj);
    series->num_elements = unsigned(values_of(series) ? ov_data_vector_get_len(values_of(series)) : 0);
    ovg_plot_request_cardinality_update(series->plot);
    // Slots of the axis table can be null.
    for (OvgAxis *axis : series->plot->axis)
        if (axis)
            ovg_axis_bound_changed(axis, series->plot);
    // The class function was replaced by this one, so the inherited update runs only because it is
    // called here, after the count is set.
    static_cast<OvgObjectClass *>(g_type_class_peek(ovg_series_get_type()))->update(obj);
}

static GType stub_series_get_type()
{
    static const GType type =
        object_class_derive<StubSeries, OvgSeriesClass>("StubSeries", ovg_series_get_type(), [](OvgSeriesClass *klass) {
            klass->element_type = ovg_series_element_get_type();
            klass->update = update_series;
        });
    return type;
}

GType stub_plot_get_type()
{
    // Static because the class description keeps a pointer to this table, and because the lambda
    // below, which captures nothing, can use it only so.
    static const OvgSeriesDimDesc dims[] = {{"Labels", OVG_DIM_OPTIONAL, true, OVG_DIM_LABEL},
                                            {"Values", OVG_DIM_REQUIRED, false, OVG_DIM_VALUE},
                                            {"Sizes", OVG_DIM_OPTIONAL, false, OVG_DIM_VALUE}};
    static const GType view_type = object_class_derive<StubPlotView, OvgPlotViewClass>(
        "StubPlotView", ovg_plot_view_get_type(), [](OvgPlotViewClass *klass) { klass->render = render; });
    static const GType type =
        object_class_derive<StubPlot, OvgPlotClass>("StubPlot", ovg_plot_get_type(), [](OvgPlotClass *klass) {
            klass->view_type = view_type;
            klass->series_type = stub_series_get_type();
            klass->type_name = [](const OvgObject *) { return "Stub"; };
            klass->desc = {0, 100, OVG_STYLE_LINE | OVG_STYLE_MARKER, unsigned(std::size(dims)), dims};
            klass->axis_set_pref = [](const OvgPlot *) { return OVG_AXIS_SET_XY; };
            // X and Y axes are the only set accepted; assigning it needs no work beyond saying
            // yes.
            klass->axis_set_is_valid = [](const OvgPlot *, OvgAxisSet set) { return set == OVG_AXIS_SET_XY; };
            klass->axis_set_assign = [](OvgPlot *, OvgAxisSet set) { return set == OVG_AXIS_SET_XY; };
            klass->axis_get_bounds = axis_get_bounds;
        });
    return type;
}

void stub_plot_offer()
{
    // Lets any number of tests call this; the family and its types are registered just once.
    if (ovg_plot_family_by_name("Stub"))
        return;
    OvgPlotFamily *family = ovg_plot_family_register("Stub", "plot-xy.svg");
    // Called for its effect: the catalogue entries name the plot as the text "StubPlot", which can
    // be resolved only once the type is registered.
    stub_plot_get_type();
    // "Second" in column 2 is registered before "First" in column 1, so the order of registration
    // differs from that of position.
    for (const int col : {2, 1})
        ovg_plot_type_register(family, col, 1, col == 1 ? "First" : "Second", "plot-xy.svg", "", "StubPlot");
}
