// Pies: a slice for each value, from the top on to the right.

#include "base/property.h"
#include "plots.h"

#include <glib/gi18n-lib.h>

#include <cmath>
#include <numbers>

namespace
{
struct PiePlot : OvgPlot {};
struct PieView : OvgPlotView {};
} // namespace

// A share has no sign.
static double share_of(double value)
{
    return std::isfinite(value) ? std::fabs(value) : 0;
}

static void render(OvgView *view, const OvgViewAllocation *)
{
    const auto *plot = static_cast<const OvgPlot *>(view->model);
    if (plot->series.empty())
        return;
    const OvgSeries *series = plot->series[0];
    const std::span<const double> values = series_numbers(series, VALUES);
    double total = 0;
    for (const double value : values)
        total += share_of(value);
    if (!(total > 0))
        return;

    const OvgViewAllocation &area = view->allocation;
    const double cx = area.x + area.w / 2, cy = area.y + area.h / 2, radius = 0.45 * std::min(area.w, area.h);
    const double finest = 1 / std::max(radius, 1.0); // a unit of the rim
    StyledPoints points(view->renderer, series);
    double start = 0, end = 0;
    for (size_t i = 0; i < values.size(); ++i) {
        end += 2 * std::numbers::pi * share_of(values[i]) / total;
        // What is too thin to be seen goes with the next.
        if (end - start < finest / 4 && i + 1 < values.size())
            continue;
        if (end == start)
            continue;
        const int steps = std::max(2, int(std::ceil((end - start) / std::sqrt(finest) * 2)));
        const bool whole = end - start > 2 * std::numbers::pi - 1e-9;
        OvgPath slice;
        if (!whole)
            slice.move_to(cx, cy);
        for (int k = 0; k <= steps; ++k) {
            const double angle = start + (end - start) * k / steps;
            slice.points.push_back(
                {cx + radius * std::sin(angle), cy - radius * std::cos(angle), slice.points.empty()});
        }
        if (!whole)
            slice.line_to(cx, cy);
        points.use(unsigned(i));
        ovg_renderer_draw_polygon(view->renderer, slice, false);
        start = end;
    }
}

static GType view_get_type()
{
    static const GType type = object_class_derive<PieView, OvgPlotViewClass>(
        "OvgPieView", ovg_plot_view_get_type(), [](OvgPlotViewClass *klass) { klass->render = render; });
    return type;
}

GType pie_plot_get_type()
{
    static const GType type =
        object_class_derive<PiePlot, OvgPlotClass>("OvgPiePlot", ovg_plot_get_type(), [](OvgPlotClass *klass) {
            const static auto constructed = klass->constructed;
            klass->constructed = [](GObject *object) {
                constructed(object);
                static_cast<OvgPlot *>(object)->vary_style_by_element = true; // slices of one colour say nothing
            };
            klass->view_type = view_get_type();
            klass->type_name = [](const OvgObject *) { return N_("PlotPie"); };
            klass->desc = {1, 1, OVG_STYLE_OUTLINE | OVG_STYLE_FILL, unsigned(std::size(labels_and_values)),
                           labels_and_values};
            klass->series_type = labelled_series_register("OvgPieSeries");
        });
    return type;
}
