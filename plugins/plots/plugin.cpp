#include "charts/axis_scale.h"
#include "charts/number_format.h"
#include "core/format/quantity.h"
#include "core/plugin/module.h"
#include "plots.h"

#include <glib/gi18n-lib.h>
#include <gtk/gtk.h>

#include <algorithm>
#include <cmath>

namespace
{
struct LabelledSeries : OvgSeries {};
struct StyledPoint : OvgSeriesElement {};
} // namespace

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
    if (!vec || object_is_a(vec, ov_data_vector_str_get_type()))
        return {};
    const double *values = ov_data_vector_get_len(vec) > 0 ? ov_data_vector_get_values(vec) : nullptr;
    // What stands behind the last value is left out as they are read.
    return values ? std::span(values, size_t(ov_data_vector_get_len(vec))) : std::span<const double>();
}

bool is_logarithmic(const OvgPlot *plot, OvgAxisType type)
{
    const OvgAxis *axis = plot->axis[type];
    return axis && axis->scale && !std::isfinite(axis->scale->straighten(0));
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
    const std::span<const double> numbers = series_numbers(series, dim);
    if (std::ranges::none_of(numbers, [](double number) { return std::isfinite(number); }))
        return;
    OvFormat *wanted = ov_data_preferred_fmt(series_vector(series, dim));
    if (!wanted)
        wanted = ov_format_general();
    const auto is_amount = [](double number) { return std::isfinite(number) && number != 0; };
    if (style_format_is_general(wanted) && std::ranges::none_of(numbers, is_amount))
        return; // no overtime is also 0:00
    const auto rank = [](OvFormat *fmt) {
        const bool is_time = fmt && style_format_is_date_or_time(fmt) && !style_format_is_date(fmt);
        const bool is_share = fmt && quantity_of(fmt, nullptr).kind == QuantityKind::PERCENTAGE;
        return !fmt ? 0 : is_share || is_time ? 1 : style_format_is_general(fmt) ? 2 : 3;
    };
    if (rank(wanted) > rank(bounds->fmt))
        bounds->fmt = wanted;
}

const OvgSeriesDimDesc labels_and_values[] = {{N_("Labels"), OVG_DIM_OPTIONAL, true, OVG_DIM_LABEL},
                                              {N_("Values"), OVG_DIM_REQUIRED, false, OVG_DIM_VALUE}};

GType labelled_series_register(const char *name)
{
    return object_class_derive<LabelledSeries, OvgSeriesClass>(name, ovg_series_get_type(), [](OvgSeriesClass *klass) {
        klass->element_type = styled_point_get_type();
        klass->update = [](OvgObject *obj) {
            auto *series = static_cast<OvgSeries *>(obj);
            series_updated(series, series_numbers(series, VALUES).size());
        };
    });
}

// ---- Points that differ

// "April: 180"
static void name_point(const OvgSeriesElement *element, GParamSpec *, GtkLabel *label)
{
    std::string name;
    for (int dim = 0; dim < 2 && IS_OVG_SERIES(element->parent); ++dim) {
        OvDataVector *vec = series_vector(static_cast<const OvgSeries *>(element->parent), dim);
        const int point = vec ? ov_data_vector_find_place(vec, element->index) : -1;
        if (0 <= point && point < ov_data_vector_get_len(vec))
            name += (name.empty() ? "" : ": ") + ov_data_vector_get_str(vec, unsigned(point));
    }
    gtk_label_set_text(label, name.c_str());
}

GType styled_point_get_type()
{
    static const GType type = object_class_derive<StyledPoint, OvgSeriesElementClass>(
        "OvgStyledPoint", ovg_series_element_get_type(), [](OvgSeriesElementClass *klass) {
            klass->gtk_editor = [](OvgSeriesElement *element, QdlCmdContext *) {
                GtkWidget *label = gtk_label_new(nullptr);
                gtk_label_set_xalign(GTK_LABEL(label), 0);
                gtk_label_set_line_wrap(GTK_LABEL(label), true);
                gtk_widget_show(label);
                name_point(element, nullptr, GTK_LABEL(label));
                g_signal_connect_object(element, "notify::index", G_CALLBACK(name_point), label, GConnectFlags(0));
                return label;
            };
        });
    return type;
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
    const bool differs = all_differ || ovg_series_get_override(series, point);
    if (!differs && current == series->style.get())
        return current;
    const Ref style = differs ? Ref(ovg_series_point_style(series, point)) : series->style;
    current = style.get();
    ovg_renderer_pop_style(renderer);
    ovg_renderer_push_style(renderer, current);
    return current;
}
