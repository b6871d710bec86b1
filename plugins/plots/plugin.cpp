#include "core/plugin/module.h"
#include "plots.h"

extern "C" {
QDL_MODULE_HEADER;

// The program finds the classes by their names.
G_MODULE_EXPORT void plugin_init()
{
    bar_col_plot_get_type();
    pie_plot_get_type();
    xy_plot_get_type();
}
}

OvDataVector *series_vector(const OvgSeries *series, int dim)
{
    OvData *data = ovg_dataset_get_dim(OVG_DATASET_CONST(series), dim);
    return IS_OV_DATA_VECTOR(data) ? static_cast<OvDataVector *>(data) : nullptr;
}

std::span<const double> series_numbers(const OvgSeries *series, int dim)
{
    OvDataVector *vec = series_vector(series, dim);
    if (!vec)
        return {};
    const int len = ov_data_vector_get_len(vec);
    const double *values = len > 0 ? ov_data_vector_get_values(vec) : nullptr;
    return values ? std::span(values, size_t(len)) : std::span<const double>();
}

void series_updated(OvgSeries *series, size_t points)
{
    OvgPlot *plot = series->plot;
    series->needs_recalc = false;
    if (std::exchange(series->num_elements, unsigned(points)) != points && plot->vary_style_by_element)
        ovg_plot_request_cardinality_update(plot);
    for (OvgAxis *axis : plot->axis)
        if (axis)
            ovg_axis_bound_changed(axis, plot);
    ovg_object_emit_changed(plot, false);
}

void bounds_take_format(OvgPlotBoundInfo *bounds, const OvgSeries *series, int dim)
{
    if (const OvDataVector *vec = series_vector(series, dim); vec && !bounds->fmt)
        bounds->fmt = ov_data_preferred_fmt(vec);
}

StyledPoints::StyledPoints(OvgRenderer *renderer, const OvgSeries *series)
    : renderer(renderer), series(series), all_differ(series->plot->vary_style_by_element), current(series->style.get())
{
    ovg_renderer_push_style(renderer, current);
}

StyledPoints::~StyledPoints()
{
    ovg_renderer_pop_style(renderer);
}

const OvgStyle *StyledPoints::use(unsigned point)
{
    const bool differs = all_differ || ovg_series_get_element(series, int(point));
    if (!differs && current == series->style.get())
        return current;
    const Ref style = differs ? Ref(ovg_series_point_style(series, point)) : series->style;
    current = style.get();
    ovg_renderer_pop_style(renderer);
    ovg_renderer_push_style(renderer, current);
    return current;
}
