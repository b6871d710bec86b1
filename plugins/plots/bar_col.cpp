// Columns and bars: side by side, stacked, or as shares of their sum.

#include "base/property.h"
#include "charts/persist.h"
#include "plots.h"

#include <glib/gi18n-lib.h>

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace
{
enum BarStacking { SIDE_BY_SIDE, STACKED, AS_PERCENTAGE };
const char *const stacking_names[] = {"normal", "stacked", "as_percentage"};

struct BarColPlotFields {
    bool horizontal = false;
    BarStacking stacking = SIDE_BY_SIDE;
    CountedFormat percents{ov_format_new_from_XL("0%", false)}; // for the axis of shares
};
struct BarColPlot : OvgPlot, BarColPlotFields {};
struct BarColView : OvgPlotView {};

// From where to where each value of a series reaches along the value axis.
struct Reach {
    double from, to;
};

// Values on top of those of the series before them; those below zero downwards.
class Stack {
public:
    Stack(const BarColPlot *plot, size_t categories);
    std::vector<Reach> next(std::span<const double> values); // of the series in their order

private:
    const BarStacking stacking;
    std::vector<double> totals, above, below;
};
} // namespace

static const BarColPlot *plot_of(const OvgObject *obj)
{
    return static_cast<const BarColPlot *>(obj);
}

static size_t count_categories(const OvgPlot *plot)
{
    size_t categories = 0;
    for (const OvgSeries *series : ovg_plot_get_series(plot))
        categories = std::max(categories, series_numbers(series, VALUES).size());
    return categories;
}

Stack::Stack(const BarColPlot *plot, size_t categories) : stacking(plot->stacking), above(categories), below(categories)
{
    if (stacking != AS_PERCENTAGE)
        return;
    totals.resize(categories);
    for (const OvgSeries *series : ovg_plot_get_series(plot)) {
        const std::span<const double> values = series_numbers(series, VALUES);
        for (size_t i = 0; i < values.size(); ++i)
            if (std::isfinite(values[i]))
                totals[i] += std::fabs(values[i]);
    }
}

std::vector<Reach> Stack::next(std::span<const double> values)
{
    std::vector<Reach> reaches(values.size());
    for (size_t i = 0; i < values.size(); ++i) {
        double value = std::isfinite(values[i]) ? values[i] : 0;
        if (stacking == SIDE_BY_SIDE) {
            reaches[i] = {0, value};
            continue;
        }
        if (stacking == AS_PERCENTAGE)
            value = totals[i] > 0 ? value / totals[i] : 0;
        double &end = value < 0 ? below[i] : above[i];
        reaches[i] = {end, end + value};
        end += value;
    }
    return reaches;
}

// ---- Axes

static OvData *axis_get_bounds(OvgPlot *base, OvgAxisType type, OvgPlotBoundInfo *bounds)
{
    const BarColPlot *plot = plot_of(base);
    const size_t categories = count_categories(plot);
    if (type == (plot->horizontal ? OVG_AXIS_Y : OVG_AXIS_X)) {
        bounds->is_discrete = true;
        if (categories > 0) {
            bounds->minimum = -0.5;
            bounds->maximum = double(categories) - 0.5;
        }
        return plot->series.empty() ? nullptr : series_vector(plot->series[0], LABELS);
    }
    if (categories == 0)
        return nullptr;
    // Bars begin at zero.
    bounds->minimum = bounds->maximum = 0;
    double lowest_top = HUGE_VAL;
    Stack stack(plot, categories);
    for (const OvgSeries *series : plot->series) {
        for (const Reach &reach : stack.next(series_numbers(series, VALUES))) {
            if (reach.to > 0)
                lowest_top = std::min(lowest_top, reach.to);
            bounds->minimum = std::min(bounds->minimum, reach.to);
            bounds->maximum = std::max(bounds->maximum, reach.to);
        }
        if (plot->stacking != AS_PERCENTAGE)
            bounds_take_format(bounds, series, VALUES);
    }
    if (is_logarithmic(plot, type) && std::isfinite(lowest_top))
        bounds->minimum = 0.99 * lowest_top; // the lowest bar is still seen
    if (plot->stacking == AS_PERCENTAGE) {
        bounds->logical_minimum = -1;
        bounds->logical_maximum = 1;
        if (!bounds->fmt)
            bounds->fmt = plot->percents.get();
    }
    return nullptr;
}

// ---- Drawing

static OvgViewAllocation rectangle(const BarColPlot *plot, double along1, double along2, double across1, double across2)
{
    const OvgViewAllocation rect = {std::fabs(along2 - along1), std::fabs(across2 - across1), std::min(along1, along2),
                                    std::min(across1, across2)};
    return plot->horizontal ? OvgViewAllocation{rect.h, rect.w, rect.y, rect.x} : rect;
}

static void render(OvgView *view, const OvgViewAllocation *)
{
    const BarColPlot *plot = plot_of(view->model);
    const size_t categories = count_categories(plot);
    OvgAxis *category_axis = plot->axis[plot->horizontal ? OVG_AXIS_Y : OVG_AXIS_X];
    OvgAxis *value_axis = plot->axis[plot->horizontal ? OVG_AXIS_X : OVG_AXIS_Y];
    if (categories == 0 || !category_axis || !value_axis)
        return;
    const OvgViewAllocation &area = view->allocation;
    const auto map = [&](OvgAxis *axis) {
        return OwnedAxisMap(axis->type == OVG_AXIS_X ? ovg_axis_map_new(axis, area.x, area.w)
                                                     : ovg_axis_map_new(axis, area.y + area.h, -area.h));
    };
    const OwnedAxisMap along = map(category_axis), across = map(value_axis);
    if (!ovg_axis_map_is_valid(across.get()))
        return;
    double lowest, highest;
    ovg_axis_get_bounds(value_axis, &lowest, &highest);
    // A logarithmic axis has no zero: what begins there begins at its end.
    const auto place = [&](double value) {
        return ovg_axis_map_to_canvas(across.get(), std::clamp(value, lowest, highest));
    };

    const bool beside = plot->stacking == SIDE_BY_SIDE;
    const double lanes = beside ? double(plot->series.size()) : 1, width = 1 / (lanes + 0.8),
                 gap = (1 - lanes * width) / 2;
    // Where categories are thinner than a pixel, those that share one are drawn as one.
    const double pixels = std::fabs(ovg_axis_map_to_canvas(along.get(), 1) - ovg_axis_map_to_canvas(along.get(), 0));
    const size_t group = pixels > 0 && pixels < 1 ? size_t(1 / pixels) : 1;
    Stack stack(plot, categories);
    for (size_t lane = 0; lane < plot->series.size(); ++lane) {
        const std::vector<Reach> reaches = stack.next(series_numbers(plot->series[lane], VALUES));
        StyledPoints points(view->renderer, plot->series[lane]);
        for (size_t i = 0; i < reaches.size(); i += group) {
            const size_t end = std::min(i + group, reaches.size());
            Reach reach = reaches[i];
            for (size_t j = i + 1; j < end; ++j)
                reach = {std::min({reach.from, reaches[j].from, reaches[j].to}),
                         std::max({reach.to, reaches[j].from, reaches[j].to})};
            if (reach.from == reach.to)
                continue;
            const double first = double(i) - 0.5, start = first + gap + (beside ? double(lane) * width : 0);
            const auto [from, to] = group > 1 ? std::pair(first, double(end) - 0.5) : std::pair(start, start + width);
            const OvgViewAllocation rect =
                rectangle(plot, ovg_axis_map_to_canvas(along.get(), from), ovg_axis_map_to_canvas(along.get(), to),
                          place(reach.from), place(reach.to));
            points.use(unsigned(i));
            ovg_renderer_draw_sharp_rectangle(view->renderer, &rect);
        }
    }
}

// ---- The classes

static GType view_get_type()
{
    static const GType type = object_class_derive<BarColView, OvgPlotViewClass>(
        "OvgBarColView", ovg_plot_view_get_type(), [](OvgPlotViewClass *klass) {
            klass->clip = true;
            klass->render = render;
        });
    return type;
}

// The axes change places, or their ranges.
static void layout_changed(BarColPlot *plot)
{
    for (OvgAxis *axis : plot->axis)
        if (axis)
            ovg_axis_bound_changed(axis, plot);
    ovg_object_emit_changed(plot, true);
}

static void set_stacking(BarColPlot *plot, const GValue *value)
{
    const char *name = g_value_get_string(value);
    for (int i = 0; name && i < int(std::size(stacking_names)); ++i)
        if (g_ascii_strcasecmp(name, stacking_names[i]) == 0)
            plot->stacking = BarStacking(i);
}

static void fill_class(OvgPlotClass *klass)
{
    klass->view_type = view_get_type();
    klass->type_name = [](const OvgObject *obj) { return plot_of(obj)->horizontal ? N_("PlotBar") : N_("PlotColumn"); };
    klass->desc = {1, G_MAXINT, OVG_STYLE_OUTLINE | OVG_STYLE_FILL, unsigned(std::size(labels_and_values)),
                   labels_and_values};
    klass->series_type = labelled_series_register("OvgBarColSeries");
    klass->axis_set_pref = [](const OvgPlot *) { return OVG_AXIS_SET_XY; };
    klass->axis_set_is_valid = [](const OvgPlot *, OvgAxisSet set) { return set == OVG_AXIS_SET_XY; };
    klass->axis_set_assign = [](OvgPlot *, OvgAxisSet set) { return set == OVG_AXIS_SET_XY; };
    klass->axis_get_bounds = axis_get_bounds;
    using P = Property<BarColPlot>;
    object_class_properties<BarColPlot>(
        klass,
        {P::field<&BarColPlotFields::horizontal>(persistent(property_boolean("horizontal"))),
         {persistent(g_param_spec_string("type", nullptr, nullptr, stacking_names[SIDE_BY_SIDE], GParamFlags(0))),
          set_stacking,
          [](BarColPlot *plot, GValue *value) { g_value_set_string(value, stacking_names[plot->stacking]); }}},
        layout_changed);
}

GType bar_col_plot_get_type()
{
    static const GType type = object_class_register<BarColPlot, BarColPlotFields, OvgPlotClass>(
        "OvgBarColPlot", ovg_plot_get_type(), fill_class);
    return type;
}
