/*
 * Ties a plot to the series below it and to the axes and elements of its chart. Series come and go
 * through the callbacks in `roles`, which keep `plot->series` in step with the tree and mark the
 * element count as out of date. ovg_plot_get_cardinality counts again when next asked and hands
 * out the indexes, which carry on from the plots before it in the chart; ovg_plot_foreach_elem
 * relies on that count. Axes are borrowed from the chart, and a plot enters or leaves an axis's
 * contributors whenever its own pointer to that axis changes.
 */
#include "charts/plot.h"

#include "base/property.h"
#include "charts/axis.h"
#include "charts/chart.h"
#include "charts/persist.h"
#include "charts/plot_registry.h"
#include "charts/series.h"
#include "charts/theme.h"
#include "office/maths.h"

#include <glib/gi18n-lib.h>

static OvgPlotClass *class_of(const OvgPlot *plot)
{
    return object_class<OvgPlotClass>(plot);
}

// Casts without a check and drops const, so that one helper serves all the role callbacks. The
// object must really be a plot.
static OvgPlot *plot_of(const OvgObject *obj)
{
    return static_cast<OvgPlot *>(const_cast<OvgObject *>(obj));
}

// Null while the plot has no chart as its parent. Callers must allow for that.
static OvgChart *chart_of(const OvgPlot *plot)
{
    return IS_OVG_CHART(plot->parent) ? static_cast<OvgChart *>(plot->parent) : nullptr;
}

OvgPlot *ovg_plot_new_by_type(const OvgPlotType *type)
{
    g_return_val_if_fail(type != nullptr, nullptr);
    OvgPlot *plot = ovg_plot_new_by_name(type->engine.c_str());
    if (plot)
        for (const auto &[name, value] : type->properties)
            ovg_object_set_arg(name.c_str(), value.c_str(), plot);
    return plot;
}

bool ovg_plot_make_similar(OvgPlot *dst, const OvgPlot *src)
{
    g_return_val_if_fail(IS_OVG_PLOT(dst), true);
    g_return_val_if_fail(IS_OVG_PLOT(src), true);
    return false;
}

OvgSeries *ovg_plot_new_series(OvgPlot *plot)
{
    // The name must match the id of the entry in `roles`, whose `allocate` picks the class of the
    // series.
    return static_cast<OvgSeries *>(ovg_object_add_by_name(plot, "Series", nullptr));
}

const OvgPlotDesc *ovg_plot_description(const OvgPlot *plot)
{
    g_return_val_if_fail(IS_OVG_PLOT(plot), nullptr);
    return &plot->desc;
}

const std::vector<OvgSeries *> &ovg_plot_get_series(const OvgPlot *plot)
{
    return plot->series;
}

bool ovg_plot_supports_vary_style_by_element(const OvgPlot *plot)
{
    g_return_val_if_fail(IS_OVG_PLOT(plot), false);
    return !class_of(plot)->supports_vary_style_by_element || class_of(plot)->supports_vary_style_by_element(plot);
}

// ---- Elements

void ovg_plot_request_cardinality_update(OvgPlot *plot)
{
    g_return_if_fail(IS_OVG_PLOT(plot));
    // Passes on the first request after a count; further ones stop here until somebody counts
    // again. The flag falls before the chart is told, so a call that comes back for this plot ends
    // at once.
    if (!std::exchange(plot->cardinality_valid, false))
        return;
    ovg_object_request_update(plot);
    if (OvgChart *chart = chart_of(plot))
        ovg_chart_request_cardinality_update(chart);
}

// The elements of the plots before it in the chart.
static unsigned elements_before(const OvgPlot *plot)
{
    unsigned count = 0;
    if (const OvgChart *chart = chart_of(plot))
        for (OvgPlot *earlier : ovg_chart_get_plots(chart)) {
            if (earlier == plot)
                break;
            // Asking an earlier plot may make it count too, and it in turn asks those before it.
            // This ends because each looks only towards the front of the list. After plots with 3
            // and 2 elements, the third begins at 5.
            unsigned full;
            ovg_plot_get_cardinality(earlier, &full, nullptr);
            count += full;
        }
    return count;
}

static void count_elements(OvgPlot *plot)
{
    // Set before counting, so that a call coming back for this plot's numbers doesn't start
    // another count. A request that arrives meanwhile clears it again, and the next reader counts
    // afresh.
    plot->cardinality_valid = true;
    plot->index_num = elements_before(plot);
    unsigned index = plot->index_num, points = 0, without_legend = 0;
    // Loops over a copy, which stays valid even if one of the calls below changes the plot's own
    // list.
    for (OvgSeries *series : std::vector(plot->series)) {
        without_legend += !ovg_series_has_legend(series);
        if (plot->vary_style_by_element) {
            // The longest valid series decides: with 4 and 6 points there are 6 elements. All
            // series get the same index here, as the numbers after it belong to points, not to
            // series.
            if (ovg_series_is_valid(series))
                points = std::max(points, ovg_series_num_elements(series));
            ovg_series_set_index(series, int(plot->index_num), false);
        } else
            ovg_series_set_index(series, int(index++), false);
    }
    if (plot->vary_style_by_element) {
        // The points are those of all series.
        plot->full_cardinality = points;
        // Points leave the legend together, when no series has a legend entry; a single series
        // with one keeps them all.
        plot->visible_cardinality = without_legend == plot->series.size() ? 0 : points;
    } else {
        // If the plot begins at 5, three series get 5, 6 and 7 and `index` ends at 8, which makes
        // 3 elements. With one of them not in the legend, 2 are visible.
        plot->full_cardinality = index - plot->index_num;
        plot->visible_cardinality = plot->full_cardinality - without_legend;
    }
}

void ovg_plot_get_cardinality(OvgPlot *plot, unsigned *full, unsigned *visible)
{
    g_return_if_fail(IS_OVG_PLOT(plot));
    if (!plot->cardinality_valid)
        count_elements(plot);
    if (full)
        *full = plot->full_cardinality;
    if (visible)
        *visible = plot->visible_cardinality;
}

// The points of the first series, each with a look of its own.
static bool foreach_point(OvgPlot *plot, bool only_visible, const OvgElemFunc &func)
{
    // The caller has made sure that there is a first series.
    const OvgSeries *series = plot->series[0];
    // Dimension 0 supplies the names, provided that it is a vector.
    OvData *data = plot->desc.num_dim > 0 ? ovg_dataset_get_dim(OVG_DATASET_CONST(series), 0) : nullptr;
    auto *labels = IS_OV_DATA_VECTOR(data) ? static_cast<OvDataVector *>(data) : nullptr;
    const unsigned n_labels = labels ? unsigned(ov_data_vector_get_len(labels)) : 0;
    const unsigned count = only_visible ? plot->visible_cardinality : plot->full_cardinality;
    for (unsigned i = 0; i < count; ++i) {
        const Ref style(ovg_series_point_style(series, i));
        // Without labels a point is named by its number, from 0. Where the labels run out the name
        // is empty: with 3 labels and 5 points, points 3 and 4 have none. The count can exceed the
        // labels because it comes from the longest series.
        const std::string name = !labels ? std::to_string(i) : i < n_labels ? ov_data_vector_get_str(labels, i) : "";
        if (!func(plot->index_num + i, style.get(), name.c_str()))
            return false;
    }
    return true;
}

bool ovg_plot_foreach_elem(OvgPlot *plot, bool only_visible, const OvgElemFunc &func)
{
    g_return_val_if_fail(IS_OVG_PLOT(plot), true);
    // An outdated count would give wrong indexes, so nothing is visited then, and the result is
    // true as if all had been.
    g_return_val_if_fail(plot->cardinality_valid, true);
    // A class with its own operation takes over entirely, even when there are no series.
    if (class_of(plot)->foreach_elem)
        return class_of(plot)->foreach_elem(plot, only_visible, func);
    if (plot->series.empty())
        return true;
    if (plot->vary_style_by_element)
        return foreach_point(plot, only_visible, func);
    unsigned index = plot->index_num;
    for (const OvgSeries *series : plot->series) {
        if (only_visible && !ovg_series_has_legend(series))
            continue;
        const char *name = ovg_object_get_name(series);
        // The number moves on just for series that are passed on, so the numbers given stay
        // consecutive. A missing name arrives as an empty string, not as null.
        if (!func(index++, series->style.get(), name ? name : ""))
            return false;
    }
    return true;
}

// ---- Axes

OvgAxisSet ovg_plot_axis_set_pref(const OvgPlot *plot)
{
    g_return_val_if_fail(IS_OVG_PLOT(plot), OVG_AXIS_SET_NONE);
    return class_of(plot)->axis_set_pref ? class_of(plot)->axis_set_pref(plot) : OVG_AXIS_SET_NONE;
}

bool ovg_plot_axis_set_is_valid(const OvgPlot *plot, OvgAxisSet set)
{
    g_return_val_if_fail(IS_OVG_PLOT(plot), false);
    return class_of(plot)->axis_set_is_valid ? class_of(plot)->axis_set_is_valid(plot, set) : set == OVG_AXIS_SET_NONE;
}

bool ovg_plot_axis_set_assign(OvgPlot *plot, OvgAxisSet set)
{
    g_return_val_if_fail(IS_OVG_PLOT(plot), false);
    const OvgChart *chart = chart_of(plot);
    // Drops axes that the set lacks and fills empty places that it asks for with the chart's first
    // axis of the type. An axis that is held and still wanted stays, even if it isn't the first.
    // Outside a chart, axes can be dropped but not gained.
    for (int type = 0; type < OVG_AXIS_TYPES; ++type)
        if (plot->axis[type] && !ovg_axis_set_has(set, type))
            ovg_plot_axis_clear(plot, 1 << type);
        else if (!plot->axis[type] && ovg_axis_set_has(set, type) && chart) {
            const std::vector<OvgAxis *> axes = ovg_chart_get_axis(chart, OvgAxisType(type));
            // The place stays empty when the chart has no such axis; the remaining types are still
            // dealt with.
            if (axes.empty())
                continue;
            ovg_axis_add_contributor(axes[0], plot);
            plot->axis[type] = axes[0];
        }
    return class_of(plot)->axis_set_assign ? class_of(plot)->axis_set_assign(plot, set) : set == OVG_AXIS_SET_NONE;
}

void ovg_plot_axis_clear(OvgPlot *plot, unsigned filter)
{
    g_return_if_fail(IS_OVG_PLOT(plot));
    // Bits without an axis are passed over. A filter of 5, bits 0 and 2, clears types 0 and 2. The
    // place is emptied before the axis is told, so whatever the axis calls in turn finds the plot
    // already without it.
    for (int type = 0; type < OVG_AXIS_TYPES; ++type)
        if (plot->axis[type] && filter >> type & 1)
            ovg_axis_del_contributor(std::exchange(plot->axis[type], nullptr), plot);
}

OvgAxis *ovg_plot_get_axis(const OvgPlot *plot, OvgAxisType type)
{
    g_return_val_if_fail(IS_OVG_PLOT(plot), nullptr);
    // Both checks keep the type within the array.
    g_return_val_if_fail(OVG_AXIS_UNKNOWN < type, nullptr);
    g_return_val_if_fail(type < OVG_AXIS_TYPES, nullptr);
    return plot->axis[type];
}

void ovg_plot_set_axis(OvgPlot *plot, OvgAxis *axis)
{
    g_return_if_fail(IS_OVG_PLOT(plot));
    g_return_if_fail(IS_OVG_AXIS(axis));
    OvgAxis *&own = plot->axis[ovg_axis_get_atype(axis)];
    // An empty place stays empty: ovg_plot_axis_set_assign has to give the plot an axis of the
    // type before this can exchange it. That holds for the axis properties below too, which come
    // through here.
    if (!own || own == axis)
        return;
    ovg_axis_del_contributor(own, plot);
    own = axis;
    ovg_axis_add_contributor(own, plot);
}

OvData *ovg_plot_get_axis_bounds(OvgPlot *plot, OvgAxisType type, OvgPlotBoundInfo *bounds)
{
    g_return_val_if_fail(IS_OVG_PLOT(plot), nullptr);
    g_return_val_if_fail(bounds != nullptr, nullptr);
    // The caller's format survives the reset. The range starts inside out, so the first value
    // compared with it replaces both ends: after a lone 7, minimum and maximum are both 7.
    OvFormat *fmt = bounds->fmt;
    *bounds = {DBL_MAX, -DBL_MAX, ov_nan, ov_nan, false, false, fmt};
    return class_of(plot)->axis_get_bounds ? class_of(plot)->axis_get_bounds(plot, type, bounds) : nullptr;
}

// Files and copies have it as its number among the chart's axes of the type.
template <OvgAxisType type>
static Property<OvgPlot> axis_number(const char *name)
{
    return {persistent(property_int(name, 0)),
            [](OvgPlot *plot, const GValue *value) {
                // A negative number turns into a huge one here and fails the comparison with the
                // size, like any number past the last axis. The plot then keeps the axis it has.
                const auto number = size_t(g_value_get_int(value));
                const OvgChart *chart = chart_of(plot);
                if (const auto axes = chart ? ovg_chart_get_axis(chart, type) : std::vector<OvgAxis *>();
                    number < axes.size())
                    ovg_plot_set_axis(plot, axes[number]);
            },
            [](OvgPlot *plot, GValue *value) {
                const OvgChart *chart = chart_of(plot);
                // Leaves the value as it came when there is no axis to number.
                if (!plot->axis[type] || !chart)
                    return;
                const std::vector<OvgAxis *> axes = ovg_chart_get_axis(chart, type);
                // The second of three axes gives 1. An axis missing from the list would give 3,
                // which the setter ignores.
                g_value_set_int(value, int(std::ranges::find(axes, plot->axis[type]) - axes.begin()));
            }};
}

// ---- Series

static void series_added(OvgObject *parent, OvgObject *child)
{
    OvgPlot *plot = plot_of(parent);
    auto *series = static_cast<OvgSeries *>(child);
    // Sized before any dimension is set below; there is one place more than the plot has
    // dimensions.
    series->values = std::vector<OvgDatasetElement>(plot->desc.num_dim + 1);
    series->plot = plot;
    // The new series isn't in the list yet, so series[0] is an older one whose shared data it
    // takes over. The very first series has nothing to take.
    if (!plot->series.empty()) {
        const auto *first = OVG_DATASET_CONST(plot->series[0]);
        for (int dim = int(plot->desc.num_dim) - 1; dim >= 0; --dim)
            if (plot->desc.dim[dim].is_shared)
                ovg_dataset_set_dim_internal(OVG_DATASET(series), dim, ovg_dataset_get_dim(first, dim),
                                             ovg_object_get_graph(plot));
        ovg_series_check_validity(series);
    }
    plot->series.push_back(series);
    ovg_plot_request_cardinality_update(plot);
}

static void series_begins(OvgObject *parent, OvgObject *child)
{
    const OvgPlot *plot = plot_of(parent);
    // Unlike shared dimensions, which series_added hands over, these are just a starting point.
    // The series must already be in the list: a first series then finds itself at series[0] and is
    // left alone, while an empty list would have no series[0] to read.
    for (unsigned dim = 0; dim < plot->desc.num_dim; ++dim)
        if (plot->desc.dim[dim].val_type == OVG_DIM_INDEX && plot->series[0] != child)
            ovg_dataset_set_dim_internal(OVG_DATASET(child), int(dim),
                                         ovg_dataset_get_dim(OVG_DATASET_CONST(plot->series[0]), int(dim)),
                                         ovg_object_get_graph(plot));
}

static const OvgObjectRole roles[] = {
    {.id = N_("Series"),
     .child_type = "OvgSeries",
     .priority = 0,
     .allowed_positions = OVG_POS_SPECIAL,
     .initial_position = OVG_POS_SPECIAL,
     .naming_rule = OVG_NAMING_BY_ROLE,
     .may_add =
         [](const OvgObject *parent) { return plot_of(parent)->series.size() < plot_of(parent)->desc.num_series_max; },
     .may_remove =
         [](const OvgObject *child) {
             // A series that belongs to no plot may go. Otherwise the minimum must remain: with a
             // minimum of 1, the second may go but not the last.
             const OvgPlot *plot = static_cast<const OvgSeries *>(child)->plot;
             return !plot || plot->series.size() > plot->desc.num_series_min;
         },
     .allocate =
         [](OvgObject *parent) {
             const GType type = class_of(plot_of(parent))->series_type;
             return static_cast<OvgObject *>(g_object_new(type ? type : ovg_series_get_type(), nullptr));
         },
     .post_add = series_added,
     .begin = series_begins,
     .pre_remove =
         [](OvgObject *parent, OvgObject *child) {
             OvgPlot *plot = plot_of(parent);
             // Taken out before the axes are told, so that a range they ask for then covers the
             // remaining series only.
             std::erase(plot->series, static_cast<OvgSeries *>(child));
             ovg_plot_request_cardinality_update(plot);
             for (OvgAxis *axis : plot->axis)
                 if (axis)
                     ovg_axis_bound_changed(axis, plot);
         }},
};

static void children_reordered(OvgObject *obj)
{
    OvgPlot *plot = plot_of(obj);
    // The children set the order, so the list is made anew from them, leaving out those that
    // aren't series. The number of elements may be the same, but indexes go by position and have
    // to be given out again.
    plot->series.clear();
    for (OvgObject *child : plot->children)
        if (IS_OVG_SERIES(child))
            plot->series.push_back(static_cast<OvgSeries *>(child));
    ovg_plot_request_cardinality_update(plot);
}

// ---- The classes

static void set_vary_style_by_element(OvgPlot *plot, const GValue *value)
{
    // A wish to vary is dropped if the plot doesn't support it. The getter asks once more, since a
    // class may answer differently as the plot changes.
    const bool vary = g_value_get_boolean(value) && ovg_plot_supports_vary_style_by_element(plot);
    if (std::exchange(plot->vary_style_by_element, vary) != vary)
        ovg_plot_request_cardinality_update(plot);
}

static void fill_class(OvgPlotClass *klass)
{
    klass->constructed = [](GObject *object) {
        auto *plot = static_cast<OvgPlot *>(object);
        // Series are given their places by the plot's own copy, so it must be filled before the
        // first one is added.
        plot->desc = class_of(plot)->desc;
    };
    klass->children_reordered = children_reordered;
    ovg_object_register_roles(klass, roles, std::size(roles));
    object_class_properties<OvgPlot>(
        klass,
        {{persistent(property_boolean("vary_style_by_element"), OVG_PARAM_SAVE_ALWAYS), set_vary_style_by_element,
          [](OvgPlot *plot, GValue *value) {
              g_value_set_boolean(value, plot->vary_style_by_element && ovg_plot_supports_vary_style_by_element(plot));
          }},
         axis_number<OVG_AXIS_X>("x-axis"),
         axis_number<OVG_AXIS_Y>("y-axis"),
         axis_number<OVG_AXIS_Z>("z-axis"),
         axis_number<OVG_AXIS_CIRCULAR>("circular-axis"),
         axis_number<OVG_AXIS_RADIAL>("radial-axis")});
}

GType ovg_plot_get_type()
{
    // Registered once, at the first call. The callback takes the plot off every axis it has, as
    // axes would otherwise still list it as a contributor. Its mask has a bit for each type: three
    // types would make 7.
    static const GType type = object_class_register<OvgPlot, OvgPlotFields, OvgPlotClass>(
        "OvgPlot", ovg_object_get_type(), fill_class,
        [](OvgPlot *plot) { ovg_plot_axis_clear(plot, (1 << OVG_AXIS_TYPES) - 1); }, G_TYPE_FLAG_ABSTRACT);
    return type;
}

GType ovg_plot_view_get_type()
{
    static const GType type = object_class_derive<OvgPlotView, OvgPlotViewClass>("OvgPlotView", ovg_view_get_type(),
                                                                                 nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}
