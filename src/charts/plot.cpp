#include "charts/plot.h"

#include "charts/axis.h"
#include "charts/chart.h"
#include "charts/series.h"
#include "office/maths.h"

#include <glib/gi18n-lib.h>

static OvgPlotClass *class_of(const OvgPlot *plot)
{
    return object_class<OvgPlotClass>(plot);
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

OvgSeries *ovg_plot_new_series(OvgPlot *plot)
{
    return static_cast<OvgSeries *>(ovg_object_add_by_name(plot, "Series", nullptr));
}

void ovg_plot_request_cardinality_update(OvgPlot *plot)
{
    g_return_if_fail(IS_OVG_PLOT(plot));
    if (!std::exchange(plot->cardinality_valid, false))
        return;
    ovg_object_request_update(plot);
    if (IS_OVG_CHART(plot->parent))
        ovg_chart_request_cardinality_update(static_cast<OvgChart *>(plot->parent));
}

void ovg_plot_get_cardinality(OvgPlot *plot, unsigned *full, unsigned *visible)
{
    g_return_if_fail(IS_OVG_PLOT(plot));
    plot->cardinality_valid = true;
    if (full)
        *full = plot->full_cardinality;
    if (visible)
        *visible = plot->visible_cardinality;
}

bool ovg_plot_foreach_elem(OvgPlot *, bool, const OvgElemFunc &)
{
    return true;
}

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
    const auto *chart = static_cast<const OvgChart *>(plot->parent);
    for (int type = 0; type < OVG_AXIS_TYPES; ++type) {
        if (plot->axis[type] && !ovg_axis_set_has(set, type))
            ovg_plot_axis_clear(plot, 1 << type);
        else if (!plot->axis[type] && ovg_axis_set_has(set, type) && IS_OVG_CHART(chart)) {
            const std::vector<OvgAxis *> axes = ovg_chart_get_axis(chart, OvgAxisType(type));
            if (axes.empty())
                continue;
            ovg_axis_add_contributor(axes[0], plot);
            plot->axis[type] = axes[0];
        }
    }
    return class_of(plot)->axis_set_assign ? class_of(plot)->axis_set_assign(plot, set) : set == OVG_AXIS_SET_NONE;
}

void ovg_plot_axis_clear(OvgPlot *plot, unsigned filter)
{
    g_return_if_fail(IS_OVG_PLOT(plot));
    for (int type = 0; type < OVG_AXIS_TYPES; ++type)
        if (plot->axis[type] && filter >> type & 1)
            ovg_axis_del_contributor(std::exchange(plot->axis[type], nullptr), plot);
}

OvgAxis *ovg_plot_get_axis(const OvgPlot *plot, OvgAxisType type)
{
    g_return_val_if_fail(IS_OVG_PLOT(plot), nullptr);
    g_return_val_if_fail(OVG_AXIS_UNKNOWN < type && type < OVG_AXIS_TYPES, nullptr);
    return plot->axis[type];
}

OvData *ovg_plot_get_axis_bounds(OvgPlot *plot, OvgAxisType type, OvgPlotBoundInfo *bounds)
{
    g_return_val_if_fail(IS_OVG_PLOT(plot), nullptr);
    g_return_val_if_fail(bounds != nullptr, nullptr);
    OvFormat *fmt = bounds->fmt;
    *bounds = {DBL_MAX, -DBL_MAX, ov_nan, ov_nan, false, false, fmt};
    return class_of(plot)->axis_get_bounds ? class_of(plot)->axis_get_bounds(plot, type, bounds) : nullptr;
}

static const OvgObjectRole roles[] = {
    {.id = N_("Series"),
     .child_type = "OvgSeries",
     .priority = 0,
     .allowed_positions = OVG_POS_SPECIAL,
     .initial_position = OVG_POS_SPECIAL,
     .naming_rule = OVG_NAMING_BY_ROLE,
     .allocate =
         [](OvgObject *parent) {
             const GType type = class_of(static_cast<OvgPlot *>(parent))->series_type;
             return static_cast<OvgObject *>(g_object_new(type ? type : ovg_series_get_type(), nullptr));
         },
     .post_add =
         [](OvgObject *parent, OvgObject *child) {
             auto *plot = static_cast<OvgPlot *>(parent);
             auto *series = static_cast<OvgSeries *>(child);
             series->values = std::vector<OvgDatasetElement>(plot->desc.num_dim + 1);
             series->plot = plot;
             plot->series.push_back(series);
             ovg_plot_request_cardinality_update(plot);
         },
     .pre_remove =
         [](OvgObject *parent, OvgObject *child) {
             auto *plot = static_cast<OvgPlot *>(parent);
             std::erase(plot->series, static_cast<OvgSeries *>(child));
             ovg_plot_request_cardinality_update(plot);
         }},
};

GType ovg_plot_get_type()
{
    static const GType type = object_class_register<OvgPlot, OvgPlotFields, OvgPlotClass>(
        "OvgPlot", ovg_object_get_type(),
        [](OvgPlotClass *klass) {
            klass->constructed = [](GObject *object) {
                auto *plot = static_cast<OvgPlot *>(object);
                plot->desc = class_of(plot)->desc;
            };
            ovg_object_register_roles(klass, roles, std::size(roles));
        },
        [](OvgPlot *plot) { ovg_plot_axis_clear(plot, (1 << OVG_AXIS_TYPES) - 1); }, G_TYPE_FLAG_ABSTRACT);
    return type;
}

GType ovg_plot_view_get_type()
{
    static const GType type = object_class_derive<OvgPlotView, OvgPlotViewClass>("OvgPlotView", ovg_view_get_type(),
                                                                                 nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}
